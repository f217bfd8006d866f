// Berkeley sockets, and the few points in which operating systems differ about them.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <string>
#include <sys/socket.h>

inline constexpr int kNetSendFlags =
    MSG_NOSIGNAL; // sending to a closed peer fails; it doesn't end the process

int net_close(int handle);
int net_set_non_blocking(int handle, int on);

bool net_resolve(const char *host, in_addr *address); // by name or in dotted form
std::string net_local_address(); // dotted; empty when the host's own name doesn't resolve
