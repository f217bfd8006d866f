#include "objs/app/tuvo_socket.h"

#include "objs/base/tuvo_profiler.h"
#include "objs/base/tuvo_ref.h"

#include <cstdlib>

Socket SocketInit(bool tcp) {
    Socket socket;
    socket.protocol = tcp;
    return socket;
}

static void free_recv_buffer(Socket *socket) {
    free(socket->recv_buffer);
    socket->recv_buffer = nullptr;
}

void SocketFree(Socket *socket) {
    LvmInvalidate(socket);
    free_recv_buffer(socket);
    SocketClose(socket);
}

int SocketGenId(Socket *socket) {
    socket->is_borrowed = false;
    socket->sck_id = socket->protocol ? ::socket(AF_INET, SOCK_STREAM, IPPROTO_TCP)
                                      : ::socket(AF_INET, SOCK_DGRAM, IPPROTO_UDP);
    return socket->sck_id;
}

static sockaddr *address_of(Socket *socket) { return reinterpret_cast<sockaddr *>(&socket->address); }

static void set_address(Socket *socket, in_addr_t ip, uint16_t port) {
    socket->address = {};
    socket->address.sin_family = AF_INET;
    socket->address.sin_port = htons(port);
    socket->address.sin_addr.s_addr = ip;
}

int SocketBind(Socket *socket, uint16_t port) {
    set_address(socket, htonl(INADDR_ANY), port);
    if (socket->protocol) net_reuse_closed_port(socket->sck_id);
    int result = bind(socket->sck_id, address_of(socket), sizeof socket->address);
    return result == 0 && socket->protocol ? listen(socket->sck_id, 5) : result;
}

int SocketAccept(Socket *socket) { return net_accept(socket->sck_id, &socket->address); }

int SocketConnect(Socket *socket, const char *host, uint16_t port) {
    ProfilerZone zone("SocketConnect");
    in_addr ip = {INADDR_NONE};
    bool found = net_resolve(host, &ip);
    set_address(socket, ip.s_addr, port);
    if (!found) return -1;
    inet_ntop(AF_INET, &ip, socket->ip, sizeof socket->ip);
    return socket->protocol ? connect(socket->sck_id, address_of(socket), sizeof socket->address) : 0;
}

static bool make_recv_buffer(Socket *socket) {
    socklen_t length = sizeof socket->recv_buffer_size;
    if (socket->wanted_buffer_size) {
        socket->recv_buffer_size = socket->wanted_buffer_size;
    } else if (getsockopt(socket->sck_id, SOL_SOCKET, SO_RCVBUF, &socket->recv_buffer_size, &length) != 0) {
        return false;
    }
    socket->recv_buffer = static_cast<char *>(malloc(size_t(socket->recv_buffer_size) + 1));
    return socket->recv_buffer;
}

int SocketRecv(Socket *socket) {
    ProfilerZone zone("SocketRecv");
    if (!socket->recv_buffer && !make_recv_buffer(socket)) return -1;
    size_t size = size_t(socket->recv_buffer_size);
    socklen_t length = sizeof socket->address;
    int received = int(socket->protocol ? recv(socket->sck_id, socket->recv_buffer, size, 0)
                                        : recvfrom(socket->sck_id, socket->recv_buffer, size, 0,
                                                   address_of(socket), &length));
    socket->recv_buffer[received > 0 ? received : 0] = 0;
    if (received > 0) ProfilerCount(kCountSocketRecv, uint32_t(received));
    return received;
}

int SocketSend(Socket *socket, const void *bytes, size_t length) {
    ProfilerZone zone("SocketSend");
    int sent = int(socket->protocol ? send(socket->sck_id, bytes, length, kNetSendFlags)
                                    : sendto(socket->sck_id, bytes, length, kNetSendFlags, address_of(socket),
                                             sizeof socket->address));
    if (sent > 0) ProfilerCount(kCountSocketSend, uint32_t(sent));
    return sent;
}

static int set_option(const Socket *socket, int level, int option, int32_t value) {
    return setsockopt(socket->sck_id, level, option, &value, sizeof value);
}

int SocketSetOption(Socket *socket, int option, int32_t value) {
    switch (option) {
    case kNonBlock:
        return net_set_non_blocking(socket->sck_id, value);
    case kTcpNoDelay:
        return set_option(socket, IPPROTO_TCP, TCP_NODELAY, value);
    case kSendBufferSize:
        return set_option(socket, SOL_SOCKET, SO_SNDBUF, value);
    case kRecvBufferSize: {
        free_recv_buffer(socket);
        int result = set_option(socket, SOL_SOCKET, SO_RCVBUF, value);
        if (result == 0) socket->wanted_buffer_size = value > 0 ? value : 0;
        return result;
    }
    case kReuseAddress:
        return set_option(socket, SOL_SOCKET, SO_REUSEADDR, value);
    default:
        return 0;
    }
}

bool SocketClose(Socket *socket) {
    if (socket->sck_id == -1) return false;
    net_close(socket->sck_id);
    socket->sck_id = -1;
    socket->ip[0] = 0;
    return true;
}
