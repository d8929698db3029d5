#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

namespace zv::server {

struct Options {
  std::string database;
  std::optional<uint16_t> port;              // 0: any free one; none: that of the database
  bool isLocal = false;                      // serves clients of this machine only
  int readyDescriptor = -1;                  // receives the port as a line of text
  bool keepsCopies = false;                  // of the database file, as they are planned
  bool isOneShot = false;                    // ends when the last client has left
  size_t mostKeptBytes = 512 << 20;          // by all that one client works on
  size_t mostBytesAtOnce = size_t(2) << 30;  // of values, for one request
  size_t longestReply = 250 << 20;           // clients end a connection that brings much more
  // Passwords travel and are kept behind it; client and server agree on it.
  std::string scramblingKey = "\x5A\x76\x2D\x31\x9C\xE4\x17\x6B";

  // Faults and habits of other servers, for tests of the client.
  bool isLittleEndian = false;
  uint32_t mask = 0;
  int busyEvery = 0;           // every n-th request is refused once
  int damageEvery = 0;         // every n-th reply has wrong bytes, or too few
  int16_t damagedCode = 0;     // only replies to requests of this number; 0: any
  std::string refusals;        // a file of them, see refusals.h
  int cutAfter = 0;            // the connection breaks after so many requests
  int delayMilliseconds = 0;   // before every reply
  int identifyingRounds = 0;   // messages of a password module until its user is known
  int16_t identifiedUser = 0;  // 0: the server knows of no such module
  bool pushesNotices = false;
  bool traces = false;
};

}  // namespace zv::server
