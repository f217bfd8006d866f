// Plain IPv4 sockets for scripts. Results are the system's: -1 is a failure.
#pragma once

#include "objs/platform/tuvo_net.h"

#include <cstdint>

enum SocketOption { kNonBlock, kTcpNoDelay, kSendBufferSize, kRecvBufferSize, kReuseAddress };

struct Socket {
    char ip[INET_ADDRSTRLEN] = "";  // the peer that SocketConnect named
    sockaddr_in address = {};       // the latest peer: UDP sends to it
    int32_t sck_id = -1;            // the system's handle; one that a script puts here is open until Close
    bool is_borrowed = false;       // whether a script did, whose connection outlives the record
    int32_t recv_buffer_size = 0;   // bytes, known from the first receive on
    char *recv_buffer = nullptr;    // what the latest receive brought, and a zero behind it
    int32_t wanted_buffer_size = 0; // set by kRecvBufferSize
    bool protocol = false;          // true is TCP, false UDP
};

Socket SocketInit(bool tcp);
void SocketFree(Socket *socket); // all but the record itself

int SocketGenId(Socket *socket);               // comes first: without a handle all else fails
int SocketBind(Socket *socket, uint16_t port); // TCP listens from then on
int SocketAccept(Socket *socket);              // the new connection's handle; kNonBlock holds for it, too
int SocketConnect(Socket *socket, const char *host, uint16_t port);
int SocketRecv(Socket *socket);
int SocketSend(Socket *socket, const void *bytes, size_t length);
int SocketSetOption(Socket *socket, int option, int32_t value);
bool SocketClose(Socket *socket);
