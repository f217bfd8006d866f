// Berkeley sockets, and the few points in which operating systems differ about them.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <string>
#include <sys/socket.h>

inline constexpr int kNetSendFlags =
    MSG_NOSIGNAL; // sending to a closed peer fails; it doesn't end the process

void net_close(int handle); // and nothing else that has this number, such as a file
int net_set_non_blocking(int handle, int on);
int net_accept(int handle, sockaddr_in *peer); // the new connection blocks only when the listener does
void net_reuse_closed_port(int handle);        // a server that restarts gets its port back at once

bool net_resolve(const char *host, in_addr *address); // by name or in dotted form
std::string net_local_address(); // dotted; empty when the host's own name doesn't resolve
