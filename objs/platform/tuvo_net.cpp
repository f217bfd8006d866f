#include "objs/platform/tuvo_net.h"

#include <cerrno>
#include <fcntl.h>
#include <netdb.h>
#include <sys/ioctl.h>
#include <unistd.h>

void net_close(int handle) {
    if (shutdown(handle, SHUT_RDWR) == 0 || errno != ENOTSOCK) close(handle);
}

int net_set_non_blocking(int handle, int on) { return ioctl(handle, FIONBIO, &on); }

int net_accept(int handle, sockaddr_in *peer) {
    socklen_t length = sizeof *peer;
    int flags = fcntl(handle, F_GETFL) & O_NONBLOCK ? SOCK_NONBLOCK : 0;
    return accept4(handle, reinterpret_cast<sockaddr *>(peer), &length, flags);
}

void net_reuse_closed_port(int handle) {
    int on = 1;
    setsockopt(handle, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
}

bool net_resolve(const char *host, in_addr *address) {
    addrinfo wanted = {};
    wanted.ai_family = AF_INET;
    addrinfo *found = nullptr;
    if (getaddrinfo(host, nullptr, &wanted, &found) != 0) return false;
    *address = reinterpret_cast<sockaddr_in *>(found->ai_addr)->sin_addr;
    freeaddrinfo(found);
    return true;
}

std::string net_local_address() {
    char host[256] = "";
    in_addr address;
    if (gethostname(host, sizeof host - 1) != 0 || !net_resolve(host, &address)) return "";
    char text[INET_ADDRSTRLEN];
    return inet_ntop(AF_INET, &address, text, sizeof text);
}
