#include "objs/app/tuvo_socket.h"
#include "objs/base/tuvo_profiler.h"

#include <gtest/gtest.h>
#include <string>
#include <unistd.h>

struct SocketTest : testing::Test {
    ~SocketTest() override {
        for (Socket *socket : {&server, &client}) SocketFree(socket);
    }

    // The system picks a free port.
    uint16_t bind(bool tcp) {
        server = SocketInit(tcp);
        client = SocketInit(tcp);
        EXPECT_GE(SocketGenId(&server), 0);
        EXPECT_GE(SocketGenId(&client), 0);
        EXPECT_EQ(SocketBind(&server, 0), 0);
        sockaddr_in bound;
        socklen_t length = sizeof bound;
        getsockname(server.sck_id, reinterpret_cast<sockaddr *>(&bound), &length);
        return ntohs(bound.sin_port);
    }

    Socket server, client;
};

static int send_text(Socket *socket, std::string_view text) {
    return SocketSend(socket, text.data(), text.size());
}

TEST_F(SocketTest, DatagramsGoToTheNamedPeerAndAnswersToTheLastSender) {
    uint16_t port = bind(false);
    ASSERT_EQ(SocketConnect(&client, "127.0.0.1", port), 0);
    EXPECT_STREQ(client.ip, "127.0.0.1");
    EXPECT_EQ(send_text(&client, "ping, longer"), 12);
    EXPECT_EQ(SocketRecv(&server), 12);
    EXPECT_STREQ(server.recv_buffer, "ping, longer");
    EXPECT_EQ(send_text(&client, "ping"), 4);
    EXPECT_EQ(SocketRecv(&server), 4);
    EXPECT_STREQ(server.recv_buffer, "ping");
    EXPECT_EQ(send_text(&server, "pong"), 4);
    EXPECT_EQ(SocketRecv(&client), 4);
    EXPECT_STREQ(client.recv_buffer, "pong");
}

TEST_F(SocketTest, AClosedPeerIsAnErrorAndNothingMore) {
    uint16_t port = bind(true);
    ASSERT_EQ(SocketConnect(&client, "localhost", port), 0);
    Socket accepted = SocketInit(true);
    accepted.sck_id = SocketAccept(&server);
    ASSERT_GE(accepted.sck_id, 0);
    EXPECT_TRUE(SocketClose(&client));
    EXPECT_FALSE(SocketClose(&client));
    EXPECT_STREQ(client.ip, "");
    EXPECT_EQ(SocketRecv(&accepted), 0);
    int sent = 0;
    for (int i = 0; i < 100 && sent >= 0; ++i) {
        sent = send_text(&accepted, "anyone there?");
        usleep(1000);
    }
    EXPECT_EQ(sent, -1);
    SocketFree(&accepted);
}

TEST_F(SocketTest, NothingWaitsWhereBlockingIsOff) {
    uint16_t port = bind(true);
    EXPECT_EQ(SocketSetOption(&server, kNonBlock, 1), 0);
    EXPECT_EQ(SocketAccept(&server), -1);
    ASSERT_EQ(SocketConnect(&client, "127.0.0.1", port), 0);
    Socket accepted = SocketInit(true);
    while ((accepted.sck_id = SocketAccept(&server)) < 0) usleep(1000);
    EXPECT_EQ(SocketRecv(&accepted), -1);
    EXPECT_STREQ(accepted.recv_buffer, "");
    SocketFree(&accepted);
}

TEST_F(SocketTest, TheReceiveBufferHasTheSizeThatWasAskedFor) {
    uint16_t port = bind(false);
    SocketConnect(&client, "127.0.0.1", port);
    send_text(&client, "0123456789");
    EXPECT_EQ(SocketRecv(&server), 10);
    EXPECT_GT(server.recv_buffer_size, 10);
    for (int size : {65536, 4}) {
        EXPECT_EQ(SocketSetOption(&server, kRecvBufferSize, size), 0);
        EXPECT_EQ(server.recv_buffer, nullptr);
        send_text(&client, "0123456789");
        EXPECT_EQ(SocketRecv(&server), std::min(size, 10));
        EXPECT_EQ(server.recv_buffer_size, size);
    }
    EXPECT_STREQ(server.recv_buffer, "0123");
}

TEST_F(SocketTest, FailuresAreReturned) {
    Socket none = SocketInit(true);
    EXPECT_EQ(none.sck_id, -1);
    EXPECT_EQ(SocketBind(&none, 0), -1);
    EXPECT_EQ(SocketAccept(&none), -1);
    EXPECT_EQ(SocketRecv(&none), -1);
    EXPECT_EQ(send_text(&none, "x"), -1);
    EXPECT_EQ(SocketSetOption(&none, kTcpNoDelay, 1), -1);
    EXPECT_EQ(SocketSetOption(&none, 99, 1), 0);
    EXPECT_FALSE(SocketClose(&none));
    bind(true);
    EXPECT_EQ(SocketConnect(&client, "no.such.host.invalid", 80), -1);
    EXPECT_EQ(client.address.sin_addr.s_addr, INADDR_NONE);
    EXPECT_STREQ(client.ip, "");
}

TEST_F(SocketTest, ClosingANumberThatNamesAFileLeavesTheFileOpen) {
    Socket adopted = SocketInit(true);
    int file = dup(1);
    adopted.sck_id = file;
    EXPECT_TRUE(SocketClose(&adopted));
    EXPECT_EQ(close(file), 0);
}

TEST_F(SocketTest, TrafficIsCountedWhileTheProfilerRecords) {
    uint16_t port = bind(false);
    SocketConnect(&client, "127.0.0.1", port);
    ProfilerStart(9);
    send_text(&client, "before");
    ProfilerFrameBegin();
    send_text(&client, "inside");
    SocketRecv(&server);
    SocketRecv(&server);
    ProfilerFrameEnd();
    EXPECT_EQ(pro->counts[kCountSocketSend].amount, 6u);
    EXPECT_EQ(pro->counts[kCountSocketRecv].amount, 12u);
    ProfilerStop();
}
