#include "objs/app/tuvo_socket.h"
#include "objs/bind/tuvo_bind.h"

#include <cstring>

// up to the first zero byte
static int send_text(Socket *socket, const char *text) {
    return text ? SocketSend(socket, text, strlen(text)) : 0;
}

static const ScriptMember kSocket[] = {
    text("ip", &Socket::ip),
    number("recv_buffer_size", &Socket::recv_buffer_size, kReadOnly),
    number("protocol", &Socket::protocol, kReadOnly),
    number("sck_id", &Socket::sck_id).then(+[](Socket *socket) { socket->is_borrowed = true; }),
    method("Create", [](Socket *, bool tcp) { return SocketInit(tcp); }).expects("bool const"),
    method("Destroy", SocketFree),
    method("GenId", SocketGenId),
    method("Bind", SocketBind),
    method("Accept", SocketAccept),
    method("Connect", SocketConnect),
    method("Close", SocketClose),
    method("SetOption", SocketSetOption),
    method("Recv", SocketRecv),
    method("GetRecvBuffer", [](Socket *socket) -> const char * { return socket->recv_buffer; }),
    method("Send", send_text),
};

// A script may keep the number of a connection and make a socket for it whenever it is needed.
static void drop(void *copy) {
    Socket *socket = static_cast<Socket *>(copy);
    if (socket->is_borrowed) socket->sck_id = -1;
    SocketFree(socket);
}

static const ScriptClass kClasses[] = {
    {.name = "Socket", .type = &script_type<Socket>, .members = kSocket, .destroy = drop}};

static const ScriptConstant kSocketOption[] = {
    {"kNonBlock", kNonBlock},
    {"kTcpNoDelay", kTcpNoDelay},
    {"kSendBufferSize", kSendBufferSize},
    {"kRecvBufferSize", kRecvBufferSize},
    {"kReuseAddress", kReuseAddress},
};

static const ScriptGroup kGroups[] = {{"_kSocketOption", "SocketOption", kSocketOption}};

// How a script gets its first socket: called on the module, as Socket:Create(true).
static int create(lua_State *L, const ScriptMethod *) {
    bool tcp;
    if (lua_gettop(L) != 2 || !ScriptPass<bool>::take(L, 2, 0, &tcp)) {
        ScriptRaise("Write Socket:Create(true) for TCP or Socket:Create(false) for UDP.");
    }
    ScriptPushCopy(L, SocketInit(tcp));
    return 1;
}

static ScriptMember create_row() {
    ScriptMember row = method("Create", SocketInit);
    row.call = create;
    return row;
}

static const ScriptMember kFunctions[] = {create_row()};

extern const ScriptModule kSocketModule = {
    .name = "Socket", .classes = kClasses, .groups = kGroups, .functions = kFunctions};
