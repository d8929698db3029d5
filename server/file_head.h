#pragma once

// What the server notes in the head of a database file, where SQLite keeps `user_version`: whether
// it is a copy, and which log of changes beside it ("-wal") is its own.
//
// A server that was cut off leaves its last changes in that log, and the next opening takes them
// over. When somebody has put a copy in the place of the database meanwhile, they would ruin it.

#include <cstdint>
#include <string>

namespace zv::server {

constexpr int kFormat = 1;  // grows with every change of the tables

struct FileHead {
  bool isCopy = false;
  uint16_t log = 0;  // 0: whatever log there is belongs to the file
};
FileHead ReadHead(const std::string& path);
int FormatOf(int64_t userVersion);

[[nodiscard]] bool MarkAsCopy(const std::string& path);
bool HasForeignLog(const std::string& path);
void PutLogAside(const std::string& path);
// Before the file is opened to be written: a log that isn't its own is put aside, and the next one
// may be any. False: the file can't be written.
[[nodiscard]] bool PrepareHead(const std::string& path);

// As the head will know the log that is there now, together with the format.
int32_t UserVersionForLog(const std::string& path);

}  // namespace zv::server
