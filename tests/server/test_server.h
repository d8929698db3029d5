#pragma once

// A server in a process of its own on a small database, and clients that speak to it byte by byte.

#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "server/options.h"

namespace zv::server {

// Bytes as text: pairs of hexadecimal digits, 'characters', p32'a length-prefixed text in 32
// bytes', z28 for 28 zero bytes. Blanks don't count.
std::string Bytes(std::string_view text);
std::string Hex(std::string_view bytes);

// As texts.
std::string DumpDatabase(const std::string& path);
std::string DumpStoredRows(const std::string& path);

// Three firms and four people, in the test's own folder.
std::string MakeTestDatabase();

class TestServer {
 public:
  explicit TestServer(std::string database = MakeTestDatabase(), Options options = {});
  ~TestServer();  // it must still run, and end in order
  TestServer(const TestServer&) = delete;

  uint16_t Port() const { return fPort; }
  void Kill();  // at once, without a chance to write anything

 private:
  int fProcess = -1;
  uint16_t fPort = 0;
};

struct Pushed {
  int16_t status;
  int32_t length;
  std::string block;
};

struct Reply {
  int16_t status = 0;
  std::string body;
  std::vector<Pushed> pushed;  // ahead of it
};

class TestClient {
 public:
  // Connects, opens channel 1 and says who it is; `user` empty: no more than at connecting.
  explicit TestClient(const TestServer& server, std::string_view user = "Designer");
  // A bare connection, from which nothing has been read.
  struct Bare {
    uint32_t from = 0;  // an address of this machine; 0: any
  };
  TestClient(const TestServer& server, Bare bare);
  ~TestClient();
  TestClient(const TestClient&) = delete;

  void SendRaw(std::string_view bytes);
  // The packet again and again, until so many bytes are sent or nobody has taken any for a second.
  size_t SendUntilRefused(std::string_view packet, size_t most);
  std::string ReceiveRaw(size_t count);  // fewer when the connection ends
  bool IsClosed();                       // by the server; waits for it

  void SendPacket(uint8_t kind, uint16_t channel, uint32_t length, std::string_view bytes = {});
  void SendMessage(std::string_view bytes, uint16_t channel = 1);
  // One whole message of the channel; the test fails when it has another size.
  std::string Receive(size_t size, uint16_t channel = 1);

  int16_t Open(uint16_t channel);  // the first word
  Reply Identify(uint16_t channel, std::string_view user, std::string_view scrambledPassword = {},
                 std::string_view process = "Test");

  void Send(int16_t code, std::string_view body, uint16_t channel = 1);
  Reply ReceiveReply(uint16_t channel = 1);
  Reply Ask(int16_t code, std::string_view body = {}, uint16_t channel = 1);
  // For requests with an exchange: answers every header with 0.
  Reply AskPatiently(int16_t code, std::string_view body, uint16_t channel = 1);

 private:
  int fSocket;
};

// One step of a conversation: what is asked, and the bytes of the answer.
struct Step {
  int16_t code;
  const char* body;
  const char* reply = "";
  int16_t status = 0;
};
void Play(TestClient& client, const std::vector<Step>& steps);

// The stream of a record of the test database.
std::string Firm(int32_t id, std::string_view name, std::string_view notes = {});
std::string Person(int32_t id, int32_t firm, std::string_view name);

}  // namespace zv::server
