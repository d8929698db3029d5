/*
 * Writes the two lists of the break manager to a stream and reads them back. Each list starts with
 * its negated version and the number of elements; a catch also has its kind in front. The first
 * error ends the work and is returned, while the elements read until then stay in the list. Break
 * points that pass with running code are not written.
 */
#include <algorithm>

#include "design/debugger/breaks/break_manager.h"

namespace zv {
namespace {

constexpr int32_t kBreaksVersion = 2, kCatchesVersion = 3;
constexpr int32_t kRefused = -1;

// Answers how many elements follow.
int32_t ReadHead(VStreamVIT& stream, int32_t version, int32_t& count) {
  int32_t stored = 0;
  int32_t error = stream.GetLong(stored);
  // For version 2, -2 and anything below are accepted, while -1, 0 and positive numbers are
  // refused.
  if (!error && stored > -version) error = kRefused;
  return error ? error : stream.GetLong(count);
}

int32_t WriteHead(VStreamVIT& stream, int32_t version, std::ptrdiff_t count) {
  const int32_t error = stream.PutLong(-version);
  return error ? error : stream.PutLong(static_cast<int32_t>(count));
}

// `onlyIn` points to code in memory, which means nothing in a later run.
bool IsStored(const std::shared_ptr<ABreakDesc>& point) { return !point->onlyIn; }

}  // namespace

int32_t ABreakDescArray::ReadFrom(VStreamVIT& stream, int32_t) {
  fList.clear();
  int32_t count = 0;
  int32_t error = ReadHead(stream, kBreaksVersion, count);
  for (int32_t i = 0; i < count && !error; ++i) {
    auto read = std::make_unique<ABreakDesc>();
    error = read->ReadFrom(stream);
    // That of a method that is gone goes, too.
    if (!error && read->line > 0 && read->code->Resolve()) fList.push_back(std::move(read));
  }
  return error;
}

int32_t ABreakDescArray::WriteTo(VStreamVIT& stream) const {
  // The count must match what is written below, since ReadFrom relies on it: of five points with
  // two passing, it is 3.
  int32_t error = WriteHead(stream, kBreaksVersion, std::ranges::count_if(fList, IsStored));
  for (const auto& point : fList)
    if (!error && IsStored(point)) error = point->WriteTo(stream);
  return error;
}

int32_t ACatchDescArray::ReadFrom(VStreamVIT& stream, int32_t) {
  fList.clear();
  int32_t count = 0;
  int32_t error = ReadHead(stream, kCatchesVersion, count);
  for (int32_t i = 0; i < count && !error; ++i) {
    int32_t kind = 0;
    error = stream.GetLong(kind);
    if (error) break;
    std::unique_ptr<ACatchDesc> read = MakeCatchOfKind(static_cast<OSType>(kind));
    // The length of an unknown kind isn't known, so it can't be skipped and reading ends here.
    if (!read) return kRefused;
    error = read->ReadFrom(stream);
    if (!error) fList.push_back(std::move(read));
  }
  return error;
}

int32_t ACatchDescArray::WriteTo(VStreamVIT& stream) const {
  int32_t error = WriteHead(stream, kCatchesVersion, std::ssize(fList));
  for (const auto& caught : fList) {
    // Comes before the contents, because reading needs the kind to make the right object first.
    if (!error) error = stream.PutLong(static_cast<int32_t>(caught->GetKindTag()));
    if (!error) error = caught->WriteTo(stream);
  }
  return error;
}

}  // namespace zv
