/*
 * Turns watches into bytes and back, and compares them by those bytes. A stored watch is its kind
 * followed by what its own WriteTo adds. Reading goes the other way: the kind decides which empty
 * watch is made, and ReadFrom then fills it. A list wraps each watch between a marker byte and its
 * flags.
 */
#include "design/debugger/watches/watch.h"

namespace zv {
namespace {

std::shared_ptr<AWatch> NewWatchOfKind(int32_t kind, int32_t category) {
  switch (kind) {
    case kCategoryWatch: return NewCategory(category);
    case kInterprocessWatch:
    case kProcessVariableWatch:
    case kLocalWatch:
    case kParameterWatch:
    case kExpressionWatch:
    case kConstantWatch: return NewVariableWatch(static_cast<WatchKind>(kind));
    default: return NewDataWatch(static_cast<WatchKind>(kind));
  }
}

std::string BytesOf(const AWatch& watch) {
  VHandleStreamVIT stream;
  if (WriteWatch(watch, stream) != 0) return {};
  const OwnedHandle bytes = stream.DetachHandle();
  return bytes ? std::string(*bytes, static_cast<size_t>(GetHandleSize(bytes.get()))) : "";
}

}  // namespace

// Whatever WriteTo stores takes part in the comparison, so two separate objects are the same if
// they would be stored alike.
bool AWatch::IsSame(const AWatch& other) const {
  return GetKind() == other.GetKind() && BytesOf(*this) == BytesOf(other);
}

int32_t WriteWatch(const AWatch& watch, VStreamVIT& stream) {
  const int32_t error = stream.PutLong(watch.GetKind());
  return error ? error : watch.WriteTo(stream);
}

std::shared_ptr<AWatch> ReadWatch(VStreamVIT& stream) {
  int32_t kind = 0, category = 0;
  int32_t error = stream.GetLong(kind);
  // A category can't be made without its number, so that is taken from the stream here, and
  // ReadFrom goes on behind it.
  if (!error && kind == kCategoryWatch) error = stream.GetLong(category);
  std::shared_ptr<AWatch> watch = error ? nullptr : NewWatchOfKind(kind, category);
  return watch && watch->ReadFrom(stream, 0) == 0 ? watch : nullptr;
}

// Each entry begins with a byte 1; a byte 0 ends the list.
OwnedHandle WriteWatchList(const std::vector<ListedWatch>& list) {
  constexpr uint8_t kNext = 1, kEnd = 0;
  constexpr int32_t kIsOpen = 2;
  VHandleStreamVIT stream;
  for (const ListedWatch& listed : list) {
    stream.Write(&kNext, 1);
    WriteWatch(*listed.watch, stream);
    stream.PutLong(listed.isOpen ? kIsOpen : 0);
  }
  stream.Write(&kEnd, 1);
  return stream.DetachHandle();
}

std::vector<ListedWatch> ReadWatchList(Handle stored) {
  constexpr int32_t kIsOpen = 2;
  std::vector<ListedWatch> list;
  if (!stored) return list;
  VHandleStreamVIT stream;
  // The stream reads a duplicate, so the caller's handle stays his own.
  stream.SetHandle(gMemoryMgr.DuplicateHandle(stored));
  for (uint8_t next = 0; stream.Read(&next, 1) == 0 && next == 1;) {
    std::shared_ptr<AWatch> watch = ReadWatch(stream);
    int32_t flags = 0;
    // Entries carry no length, so after a damaged one the start of the next is unknown. Those read
    // before it are kept.
    if (!watch || stream.GetLong(flags) != 0) break;
    list.push_back({std::move(watch), (flags & kIsOpen) != 0});
  }
  return list;
}

}  // namespace zv
