#include "server/file_head.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <optional>
#include <string_view>

#include "platform/base/bytes.h"

namespace zv::server {
namespace {

namespace fs = std::filesystem;

constexpr off_t kPlace = 60;  // one byte marks copies, two hold the log's number, one the format
constexpr char kMarkOfCopy = 0x40;
constexpr std::string_view kKindOfFile = "ZvDB";  // behind them, with four bytes in between
constexpr char kLog[] = "-wal";

std::optional<std::string> ReadBytes(const std::string& path, off_t place, size_t count) {
  std::string bytes(count, '\0');
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  const bool isRead = file >= 0 && pread(file, bytes.data(), count, place) == ssize_t(count);
  if (file >= 0) close(file);
  return isRead ? std::optional(bytes) : std::nullopt;
}

bool WriteBytes(const std::string& path, std::string_view bytes) {
  const int file = open(path.c_str(), O_WRONLY | O_CLOEXEC);
  const bool isWritten =
      file >= 0 && pwrite(file, bytes.data(), bytes.size(), kPlace) == ssize_t(bytes.size()) &&
      fsync(file) == 0;
  if (file >= 0) close(file);
  return isWritten;
}

// In a log's head, a counter and a random number both grow by one whenever it begins anew. So their
// difference stays as long as one server writes it. 0: there is no log.
uint16_t NumberOfLog(const std::string& path) {
  constexpr size_t kHead = 32, kCounter = 12;
  const auto head = ReadBytes(path + kLog, 0, kHead);
  if (!head) return 0;
  ByteReader words(std::string_view(*head).substr(kCounter));
  const uint32_t counter = words.U32(), random = words.U32(), difference = random - counter;
  const auto number = uint16_t(difference ^ difference >> 16);
  return number == 0 ? uint16_t(1) : number;
}

void SyncFolder(const fs::path& folder) {
  const int place = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (place < 0) return;
  fsync(place);
  close(place);
}

}  // namespace

// Files of other programs have neither.
FileHead ReadHead(const std::string& path) {
  constexpr size_t kSize = 12;
  const auto bytes = ReadBytes(path, kPlace, kSize);
  if (!bytes || !bytes->ends_with(kKindOfFile)) return {};
  ByteReader head(*bytes);
  const bool isCopy = head.U8() == kMarkOfCopy;
  return {isCopy, head.U16()};
}

int FormatOf(int64_t userVersion) { return int(userVersion & 0xFF); }

bool MarkAsCopy(const std::string& path) { return WriteBytes(path, {&kMarkOfCopy, 1}); }

// Somebody may still need it: with the file that it belongs to.
void PutLogAside(const std::string& path) {
  std::string aside;
  std::error_code error;
  for (int i = 1; aside.empty() || fs::exists(aside, error); ++i)
    aside = path + kLog + '.' + std::to_string(i);
  if (std::rename((path + kLog).c_str(), aside.c_str()) != 0) return;
  std::fprintf(stderr,
               "%s: another file stood in its place when a server was cut off. The last changes of "
               "that one aren't taken over; they lie in %s\n",
               path.c_str(), aside.c_str());
}

bool HasForeignLog(const std::string& path) {
  const FileHead head = ReadHead(path);
  const uint16_t log = NumberOfLog(path);
  return log != 0 && (head.isCopy || (head.log != 0 && head.log != log));
}

// The head goes last: whatever happens in between, the next opening begins anew.
bool PrepareHead(const std::string& path) {
  const FileHead head = ReadHead(path);
  if (HasForeignLog(path)) PutLogAside(path);
  if (HasForeignLog(path)) return false;
  if (head.isCopy)
    for (const char* part : {"-shm", "-journal"}) unlink((path + part).c_str());
  SyncFolder(fs::absolute(path).parent_path());
  const bool isSettled = NumberOfLog(path) != 0 || (!head.isCopy && head.log == 0);
  return isSettled || WriteBytes(path, std::string_view("\0\0\0", 3));
}

int32_t UserVersionForLog(const std::string& path) { return NumberOfLog(path) << 8 | kFormat; }

}  // namespace zv::server
