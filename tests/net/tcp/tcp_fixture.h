/*
 * Gives each test a started host with the TCP component as its default one, and takes the
 * components down again afterwards. The helpers wrap the component's calls: Connect() resolves,
 * connects and frees the address, and Receive() turns a failure into the text "failed", so that
 * tests can compare a single value.
 */
#pragma once


#include <gtest/gtest.h>

#include "net/components/component_table.h"
#include "net/components/network_call.h"
#include "net/components/server_calls.h"
#include "net/crypto/security.h"
#include "net/tcp/tcp_entry.h"
#include "platform/base/bytes.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_host.h"
#include "tests/support/test_places.h"

namespace zv {

// The program with its own network component alone.
class TcpTest : public testing::Test {
 protected:
  void SetUp() override {
    TestClock(nullptr);
    // OpenSSL reads its trusted certificates from the file named here, so the variable is set
    // before the components are loaded.
    setenv("SSL_CERT_FILE", LocalhostFiles().certificate.c_str(), 1);
    HostStart();
    InstallTcpComponent();
    ASSERT_TRUE(LoadNetworkComponents());
    UseNetworkComponent(kZvNetTcpKind);
    fTcp = DefaultNetworkComponent();
  }
  void TearDown() override {
    UnloadNetworkComponents();
    // The settings are global and would otherwise carry over into the next test.
    gEncryption = {};
  }

  // The certificate of "localhost", which only its own file vouches for, and its key.
  static SecurityFiles LocalhostFiles() {
    const std::string data = TestSourceFolder() + "/tests/net/tcp/data/localhost";
    return {data + ".pem", data + ".key"};
  }

  // 0 when it can't be reached; fError says why.
  intptr_t Connect(const std::string& address) {
    intptr_t place, session, connection;
    EXPECT_EQ(ResolveServerAddress(address, place, fTcp), 0);
    fError = ConnectToServerAddress(place, session, connection, fTcp);
    FreeServerAddress(place, fTcp);
    return session;
  }

  // The value goes both ways: it is passed in for setting and replaced by what the call leaves in
  // the block, whatever the result.
  int32_t Option(int32_t selector, uint32_t code, intptr_t& value, intptr_t session = 0) const {
    NetworkCallBlock call{};
    call.selector = selector;
    call.optionCode = code;
    call.optionValue = value;
    call.session = session;
    CallNetworkComponent(call, fTcp);
    value = call.optionValue;
    return call.result;
  }

  // One message, as text.
  std::string Receive(intptr_t session, int32_t length) const {
    std::string message(static_cast<size_t>(length), '\0');
    return ReceiveFromServer(session, message.data(), length, fTcp) == 0 ? message : "failed";
  }

  int16_t fTcp = 0, fError = 0;
};

}  // namespace zv
