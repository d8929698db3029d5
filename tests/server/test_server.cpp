/*
 * Sets the stage for the server tests: a small database built from texts, a server on it in a
 * forked child, and a client that speaks the protocol over a loopback socket. The child reports
 * its port through a pipe, and the clients connect there, so the server object has to be made
 * first. A request runs from Ask through Send, SendMessage and SendPacket to the socket; its
 * answer comes back through ReceiveReply, Receive and ReceiveRaw. Bytes and Hex translate between
 * readable text and raw bytes, so that a failed comparison can be read.
 */
#include "tests/server/test_server.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/base/bytes.h"
#include "server/building.h"
#include "server/record_stream.h"
#include "server/server.h"
#include "tests/support/child_process.h"
#include "tests/support/test_places.h"

namespace zv::server {
namespace {

// The tests count on this design in detail: on table and field numbers, on record counts and on
// the user "Designer". People's "Firm" points to field 1 of table 1.
constexpr char kDatabase[] = R"(
database "Test"
design
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20 indexed
  field 3 "Since" date
  field 4 "Turnover" real
  field 5 "Notes" text
table 2 "People"
  field 1 "ID" longint unique
  field 2 "Firm" longint -> 1.1 auto-one auto-many
  field 3 "Name" alpha 20
  field 4 "Phones" subtable { field 1 "Kind" alpha 10; field 2 "Number" alpha 20 }
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
file 3 "Charts" 'BNDL' 'ZvCh' from firms.csv
)";

// The tests know these as records 0 to 2, so the first firm added becomes record 3.
constexpr char kFirms[] =
    "ID,Name,Since,Turnover,Notes\n"
    "1,Rio,2001-02-03,100.5,ab\n"
    "2,Ávila,1999-12-31,20,\n"
    "3,Oslo,2001-02-03,3000,cold and far away\n";

constexpr char kPeople[] = "ID,Firm,Name\n1,1,Ann\n2,1,Bob\n3,3,Cid\n4,0,Dan\n";

void WriteFile(const std::string& path, std::string_view text) {
  std::ofstream(path, std::ios::binary) << text;
}

std::string PaddedName(std::string_view text, size_t width) {
  ByteWriter bytes;
  bytes.PStringSlot(text, width);
  return std::string(bytes.View());
}

}  // namespace

// Walks through the notation with one position, which the two helpers move on. "0001 'ab' z2"
// becomes 00 01 61 62 00 00. The letters z and p can be marks because neither is a hexadecimal
// digit.
std::string Bytes(std::string_view text) {
  std::string bytes;
  const auto quoted = [&](size_t& at) {
    const size_t end = text.find('\'', at + 1);
    const std::string_view inside = text.substr(at + 1, end - at - 1);
    at = end + 1;
    return inside;
  };
  // Widths and counts are decimal, unlike the bytes around them: z28 means 28 zero bytes, not 40.
  const auto number = [&](size_t& at) {
    size_t value = 0;
    while (at < text.size() && isdigit(text[at])) value = value * 10 + size_t(text[at++] - '0');
    return value;
  };
  for (size_t at = 0; at < text.size();) {
    if (isspace(text[at])) {
      ++at;
    } else if (text[at] == '\'') {
      bytes += quoted(at);
    } else if (text[at] == 'z') {
      bytes.append(number(++at), '\0');
    } else if (text[at] == 'p') {
      // The width has to be read first, since that leaves the position on the opening quote, where
      // quoted() begins.
      const size_t width = number(++at);
      bytes += PaddedName(quoted(at), width);
    } else {
      bytes += char(std::stoi(std::string(text.substr(at, 2)), nullptr, 16));
      at += 2;
    }
  }
  return bytes;
}

std::string Hex(std::string_view bytes) {
  std::string text;
  char digits[4];
  for (const char byte : bytes) {
    // Without the cast a byte such as BF would be extended as a negative number and printed as a
    // cut-off FFFFFFBF.
    std::snprintf(digits, sizeof digits, "%02X", static_cast<unsigned char>(byte));
    text += digits;
  }
  return text;
}

std::string DumpDatabase(const std::string& path) {
  std::ostringstream text;
  DumpDatabase(path, text);
  return std::move(text).str();
}

std::string DumpStoredRows(const std::string& path) {
  std::ostringstream text;
  DumpStoredRows(path, text);
  return std::move(text).str();
}

std::string MakeTestDatabase() {
  const std::string folder = TestHomeFolder() + "/";
  WriteFile(folder + "test.zvt", kDatabase);
  WriteFile(folder + "firms.csv", kFirms);
  WriteFile(folder + "people.csv", kPeople);
  // A database from an earlier call in the same folder goes first; having none to remove is no
  // error.
  std::filesystem::remove(folder + "test.zvdb");
  BuildDatabase(folder + "test.zvt", {}, folder + "test.zvdb");
  return folder + "test.zvdb";
}

// Forks, and returns in the parent only after the child has written its port or has ended. So a
// client can connect as soon as the object exists.
TestServer::TestServer(std::string database, Options options) {
  int ready[2];
  if (pipe(ready) != 0) std::abort();
  options.database = std::move(database);
  // With port 0 the system picks a free one, and servers of several tests don't collide.
  options.port = 0;
  options.readyDescriptor = ready[1];
  fProcess = ForkChild();
  if (fProcess == 0) {
    close(ready[0]);
    try {
      Server(options).Run();
      // The child must not return from here, or it would carry on with the tests as a second
      // runner. _exit also skips the exit handlers it has inherited.
      _exit(0);
    } catch (const std::exception& error) {
      std::fprintf(stderr, "server: %s\n", error.what());
      _exit(1);
    }
  }
  // While the parent holds the writing end, a child that dies early would leave the read below
  // waiting for good. With it closed the read returns 0 and the expectation fails.
  close(ready[1]);
  char port[16] = {};
  EXPECT_GT(read(ready[0], port, sizeof port - 1), 0) << "the server doesn't start";
  close(ready[0]);
  fPort = uint16_t(std::atoi(port));
}

TestServer::~TestServer() {
  if (fProcess < 0) return;
  kill(fProcess, SIGTERM);
  kill(fProcess, SIGINT);  // the second request doesn't wait for clients
  int status = 0;
  waitpid(fProcess, &status, 0);
  EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 0) << "the server ended by itself";
}

// Collects the child as well, and sets -1 so that the destructor doesn't complain about a server
// that was ended on purpose.
void TestServer::Kill() {
  kill(fProcess, SIGKILL);
  waitpid(fProcess, nullptr, 0);
  fProcess = -1;
}

// Binds the sending address first, with port 0 for any, then fills the same structure with the
// server's address to connect. `bare.from` is in host byte order.
TestClient::TestClient(const TestServer& server, Bare bare)
    : fSocket(socket(AF_INET, SOCK_STREAM, 0)) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(bare.from);
  EXPECT_EQ(0, bind(fSocket, reinterpret_cast<sockaddr*>(&address), sizeof address));
  address.sin_port = htons(server.Port());
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  EXPECT_EQ(0, connect(fSocket, reinterpret_cast<sockaddr*>(&address), sizeof address));
  const int on = 1;
  // A request goes out as several small packets; without this the system might hold one back until
  // the one before is acknowledged.
  setsockopt(fSocket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  // A missing answer ends a read after 20 seconds with too few bytes instead of hanging the test.
  const timeval patience{20, 0};
  setsockopt(fSocket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
}

TestClient::TestClient(const TestServer& server, std::string_view user)
    : TestClient(server, Bare()) {
  // These 72 bytes arrive unasked after connecting. Left unread, they would be taken for the
  // header of Open's answer.
  ReceiveRaw(72);
  EXPECT_EQ(0, Open(1));
  Identify(1, "");
  if (user.empty()) return;
  EXPECT_EQ(0, Identify(1, user).status);
}

TestClient::~TestClient() { close(fSocket); }

void TestClient::SendRaw(std::string_view bytes) {
  while (!bytes.empty()) {
    // One call may take only a part, hence the loop. MSG_NOSIGNAL turns a closed connection into
    // an error, where SIGPIPE would end the test program.
    const ssize_t sent = send(fSocket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent <= 0) return;
    bytes.remove_prefix(size_t(sent));
  }
}

size_t TestClient::SendUntilRefused(std::string_view packet, size_t most) {
  constexpr size_t kAtOnce = 10'000;
  std::string bytes;
  while (bytes.size() < kAtOnce * packet.size()) bytes += packet;
  const timeval patience{1, 0};
  setsockopt(fSocket, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
  size_t all = 0;
  while (all < most) {
    // Goes on in the middle of a packet where the last call stopped: after 100005 bytes of 12-byte
    // packets the next begins at offset 9. The packet must not be empty.
    const std::string_view rest = std::string_view(bytes).substr(all % packet.size());
    const ssize_t sent = send(fSocket, rest.data(), rest.size(), MSG_NOSIGNAL);
    if (sent <= 0) break;
    all += size_t(sent);
  }
  return all;
}

std::string TestClient::ReceiveRaw(size_t count) {
  std::string bytes(count, '\0');
  const ssize_t got = recv(fSocket, bytes.data(), count, MSG_WAITALL);
  // An error gives -1, which must become 0 before it is used as a size.
  bytes.resize(size_t(std::max<ssize_t>(got, 0)));
  return bytes;
}

// Throws away what still arrives, so use it last. A timeout is an error other than ECONNRESET and
// counts as still open.
bool TestClient::IsClosed() {
  char byte;
  ssize_t got;
  while ((got = recv(fSocket, &byte, 1, 0)) > 0) {
  }
  return got == 0 || errno == ECONNRESET;
}

// The length is given apart from the bytes, so a test can announce more than it sends. The header
// has 12 bytes, and Receive expects its last four back unchanged.
void TestClient::SendPacket(uint8_t kind, uint16_t channel, uint32_t length,
                            std::string_view bytes) {
  ByteWriter packet;
  packet.U8(kind);
  packet.U8(0);
  packet.U16(channel);
  packet.U32(length);
  packet.U32(0x01020304);
  packet.Bytes(bytes);
  SendRaw(packet.View());
}

void TestClient::SendMessage(std::string_view bytes, uint16_t channel) {
  SendPacket(3, channel, uint32_t(bytes.size()), bytes);
}

std::string TestClient::Receive(size_t size, uint16_t channel) {
  const std::string header = ReceiveRaw(12);
  ByteWriter wanted;
  wanted.U16(0x0300);
  wanted.U16(channel);
  wanted.U32(uint32_t(size));
  wanted.U32(0x01020304);
  EXPECT_EQ(Hex(wanted.View()), Hex(header));
  // After a wrong header the size can't be relied on, so nothing more is read.
  return Hex(header) == Hex(wanted.View()) ? ReceiveRaw(size) : std::string();
}

int16_t TestClient::Open(uint16_t channel) {
  SendPacket(1, channel, 0);
  const std::string word = Receive(2, channel);
  return ByteReader(word).S16();
}

Reply TestClient::Identify(uint16_t channel, std::string_view user, std::string_view password,
                           std::string_view process) {
  // Four slots of 32 bytes and two zero bytes make 130. An empty user goes out under a name of its
  // own, as the constructor does before it names the real one.
  const std::string body = PaddedName("tester", 32) + PaddedName(user.empty() ? "ZvC" : user, 32) +
                           PaddedName(password, 32) + PaddedName(process, 32) +
                           std::string(2, '\0');
  return Ask(196, body, channel);
}

void TestClient::Send(int16_t code, std::string_view body, uint16_t channel) {
  ByteWriter header;
  header.U16(uint16_t(code));
  header.U32(uint32_t(body.size()));
  SendMessage(header.View(), channel);
  // The header has announced the length already; an empty body gets no message.
  if (!body.empty()) SendMessage(body, channel);
}

Reply TestClient::ReceiveReply(uint16_t channel) {
  Reply reply;
  for (;;) {
    const std::string bytes = Receive(6, channel);
    ByteReader header(bytes);
    reply.status = header.S16();
    const int32_t length = header.S32();
    // Status 4 uses the length field without a block behind it; waiting for one would stall the
    // client. The number itself is kept in Pushed.
    const bool hasBlock = length > 0 && reply.status != 4;
    std::string block = hasBlock ? Receive(size_t(length), channel) : std::string();
    if (reply.status <= 0) {
      reply.body = std::move(block);
      return reply;
    }
    reply.pushed.push_back({reply.status, length, std::move(block)});
  }
}

Reply TestClient::Ask(int16_t code, std::string_view body, uint16_t channel) {
  Send(code, body, channel);
  return ReceiveReply(channel);
}

Reply TestClient::AskPatiently(int16_t code, std::string_view body, uint16_t channel) {
  Reply reply = Ask(code, body, channel);
  // Starts at 0 so that a granted request reads at least one header; a refused one has no
  // exchange. The header with -1 is answered too, and ends it.
  for (int32_t value = 0; reply.status == 0 && value != -1;) {
    const std::string header = Receive(6, channel);
    value = ByteReader(std::string_view(header).substr(2)).S32();
    SendMessage(std::string(2, '\0'), channel);
  }
  return reply;
}

void Play(TestClient& client, const std::vector<Step>& steps) {
  for (const Step& step : steps) {
    SCOPED_TRACE("request " + std::to_string(step.code) + " " + step.body);
    const Reply reply = client.Ask(step.code, Bytes(step.body));
    EXPECT_EQ(step.status, reply.status);
    EXPECT_EQ(Hex(Bytes(step.reply)), Hex(reply.body));
  }
}

std::string Firm(int32_t id, std::string_view name, std::string_view notes) {
  // The fields follow the order of table 1. Date and real are left as 6 and 10 zero bytes.
  RecordWriter record;
  record.Add(kLongintField, ValueBytes(kLongintField, IntegerValue(id)));
  record.Add(kAlphaField, name);
  record.Add(kDateField, std::string(6, '\0'));
  record.Add(kRealField, std::string(10, '\0'));
  record.Add(kTextField, notes);
  return record.Finish();
}

std::string Person(int32_t id, int32_t firm, std::string_view name) {
  RecordWriter record;
  record.Add(kLongintField, ValueBytes(kLongintField, IntegerValue(id)));
  record.Add(kLongintField, ValueBytes(kLongintField, IntegerValue(firm)));
  record.Add(kAlphaField, name);
  record.AddSubtable({});
  return record.Finish();
}

}  // namespace zv::server
