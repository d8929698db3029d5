// Ten thousand people, served by zvserver and by PostgreSQL, and clients of both.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <mutex>
#include <string>

#include "bench/support/servers.h"
#include "platform/base/bytes.h"
#include "server/record_stream.h"

namespace zv::server {

// The SQL in PostgresPeople writes this number out as 10000, so the two have to change together.
constexpr int kRecords = 10'000;

// Never the same twice: a store may leave out what changes nothing.
inline std::string Person(int id) {
  // Shared by all threads and atomic, so clients that save at the same time still get different
  // versions.
  static std::atomic<int64_t> version = 0;
  // Fields follow the order of the database text in ZvPeople: ID, Name, Notes. Only the notes
  // differ between two records of one id.
  RecordWriter record;
  record.Add(kLongintField, ValueBytes(kLongintField, IntegerValue(id)));
  record.Add(kAlphaField, "Somebody " + std::to_string(id));
  record.Add(kTextField, std::to_string(++version) + std::string(200, 'x'));
  return record.Finish();
}

inline const ZvServer& ZvPeople() {
  // The function runs as the argument of the constructor, so people.csv is complete before the
  // server builds its database from it.
  static const ZvServer server([] {
    std::ofstream data(Folder() + "/people.csv");
    data << "ID,Name,Notes\n";
    for (int id = 1; id <= kRecords; ++id)
      data << id << ",Somebody " << id << ',' << std::string(200, 'x') << '\n';
    return "database \"People\"\ntable 1 \"People\"\n"
           "field 1 \"ID\" longint unique\nfield 2 \"Name\" alpha 40\n"
           "field 3 \"Notes\" text\ndata 1 from people.csv\n";
  }());
  return server;
}

// A client that has logged in.
class ZvLink {
 public:
  // Goes through the opening exchange in a fixed order. The 72 and the 14 bytes have to be read
  // where they stand, or Ask would take them for the start of its reply.
  ZvLink() {
    static std::mutex mutex;  // the server lets few in who haven't yet
    const std::lock_guard one(mutex);
    Connect(ZvPeople().Port());
    ReceiveRaw(72);
    ByteWriter opening;
    AddPacket(opening, 1, {});
    SendRaw(opening.View());
    ReceiveRaw(14);
    // Identifies itself in two requests, the first with an empty user and the second with two
    // spaces. Ask ends the program if either is refused.
    for (const char* user : {"", "  "}) {
      ByteWriter identity;
      for (const char* text : {"", user, "", ""}) identity.PStringSlot(text, 32);
      identity.Zeros(2);
      Ask(196, identity.View());
    }
  }
  ~ZvLink() { close(fSocket); }
  ZvLink(const ZvLink&) = delete;

  void Load(int id) { Ask(2, Key(id)); }
  void Save(int id) { Ask(4, Key(id) + Person(id)); }

  // Sends one request and waits for its whole answer, so a link has one request under way at a
  // time. A header packet carries the code and the size of the body; the body follows in a packet
  // of its own, or not at all if empty. A result other than 0 ends the program.
  std::string Ask(int16_t code, std::string_view body) {
    ByteWriter header;
    header.U16(uint16_t(code));
    header.U32(uint32_t(body.size()));
    ByteWriter packets;
    AddPacket(packets, 3, header.View());
    if (!body.empty()) AddPacket(packets, 3, body);
    SendRaw(packets.View());
    // 12 bytes of packet header, then 6 of answer: a 16-bit result and the 32-bit size of what
    // follows.
    const std::string reply = ReceiveRaw(12 + 6);
    ByteReader answer(std::string_view(reply).substr(12));
    Require(answer.S16() == 0, "a request");
    const int32_t size = answer.S32();
    // Data comes in another packet, whose header is cut off: for a size of 300, 312 bytes are read
    // and the last 300 returned. They must be read even if the caller drops them, to leave the
    // stream at the next reply.
    return size > 0 ? ReceiveRaw(size_t(size) + 12).substr(12) : std::string();
  }

 private:
  static std::string Key(int id) {
    ByteWriter key;
    // Ids count from 1 and the key from 0: person 1 is record 0, person 10,000 is record 9,999.
    key.U32(uint32_t(id - 1));
    key.U16(1);
    return std::string(key.View());
  }

  void Connect(uint16_t port) {
    fSocket = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    Require(connect(fSocket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0,
            "connecting");
    const int on = 1;
    // Small packets leave at once; otherwise the system could hold them back until earlier ones
    // are acknowledged, and that wait would be measured.
    setsockopt(fSocket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  }

  // Puts the 12-byte header before the message. The kind takes the top byte of the first word, so
  // kind 3 gives 0x03000001; the second word is the length of the message without the header.
  static void AddPacket(ByteWriter& packets, uint8_t kind, std::string_view message) {
    packets.U32(uint32_t(kind) << 24 | 1);
    packets.U32(uint32_t(message.size()));
    packets.U32(0x01020304);
    packets.Bytes(message);
  }

  void SendRaw(std::string_view bytes) {
    // With MSG_NOSIGNAL a closed connection gives an error that Require reports, instead of a
    // signal that ends the program without a word.
    Require(send(fSocket, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size()),
            "sending");
  }

  std::string ReceiveRaw(size_t count) {
    std::string bytes(count, '\0');
    // MSG_WAITALL blocks until all bytes are there. Fewer come if the other end closes, and that
    // counts as a failure.
    Require(recv(fSocket, bytes.data(), count, MSG_WAITALL) == ssize_t(count), "receiving");
    return bytes;
  }

  int fSocket = -1;
};

inline const PostgresServer& PostgresPeople() {
  static const PostgresServer server;
  // Comes after `server`, because the client needs a running PostgreSQL to connect to. As a static
  // it fills the table once, however many links there are.
  static const bool isFilled = [] {
    PostgresClient client;
    client.Run("CREATE TABLE people(id int PRIMARY KEY, name text, notes text)");
    client.Run(
        "INSERT INTO people SELECT i, 'Somebody ' || i, repeat('x', 200) "
        "FROM generate_series(1, 10000) i");
    return true;
  }();
  Require(isFilled, "PostgreSQL");
  return server;
}

class PostgresLink {
 public:
  void Run(const char* sql) { fClient.Run(sql); }
  void Load(int id) { Run(("SELECT * FROM people WHERE id = " + std::to_string(id)).c_str()); }
  void Save(int id) {
    Run(("UPDATE people SET notes = '" + std::to_string(id) + std::string(200, 'y') +
         "' WHERE id = " + std::to_string(id))
            .c_str());
  }

 private:
  // Must stay before fClient: members are initialized in this order, so the server runs and the
  // table is filled before the client connects.
  const PostgresServer& fServer = PostgresPeople();
  PostgresClient fClient;
};

}  // namespace zv::server
