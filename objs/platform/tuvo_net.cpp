#include "objs/platform/tuvo_net.h"

#include <netdb.h>
#include <sys/ioctl.h>
#include <unistd.h>

int net_close(int handle) { return close(handle); }
int net_set_non_blocking(int handle, int on) { return ioctl(handle, FIONBIO, &on); }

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
