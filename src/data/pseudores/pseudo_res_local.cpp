#include "data/pseudores/pseudo_res_local.h"

#include <cstring>
#include <tuple>

#include "data/pseudores/pseudo_res_error.h"
#include "data/pseudores/pseudo_res_names.h"
#include "net/protocol/resource_order.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "platform/base/text_memory.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr int32_t kEntrySize = 20;
constexpr int32_t kBlockHead = 8;
constexpr uint16_t kBlockTag = 0x4446;
constexpr uint32_t kOpeningDate = 0xFFFFFFFF;

// Keeps protected resources from being read by chance, not from who wants to. Doing it twice gives
// the data back.
void ScramblePseudoResource(const PseudoResEntry& entry, std::span<char> data) {
  constexpr uint32_t kVariantFactor = 0x9E3779B1;
  constexpr uint32_t kWords[16] = {0x6A09E667, 0xBB67AE85, 0x3C6EF372, 0xA54FF53A,
                                   0x510E527F, 0x9B05688C, 0x1F83D9AB, 0x5BE0CD19,
                                   0xCBBB9D5D, 0x629A292A, 0x9159015A, 0x152FECD8,
                                   0x67332667, 0x8EB44A87, 0xDB0C2E0D, 0x47B5481D};
  if (!entry.Is(kPseudoResProtected)) return;
  const uint32_t key = entry.Is(kPseudoResKeyVariant) ? entry.date * kVariantFactor : entry.date;
  for (size_t i = 0; i < data.size() / 4; ++i) {
    beu32& word = reinterpret_cast<beu32&>(data[i * 4]);
    word = word ^ key ^ kWords[i % 16];
  }
}

std::span<char> SpanOfHandle(Handle data) {
  return {*data, static_cast<size_t>(GetHandleSize(data))};
}

// What lies in a file must lie there whole.
bool IsSound(const PseudoResEntry& entry, int64_t fileSize) {
  if (entry.length == 0) return true;
  return entry.length >= kBlockHead && entry.offset >= 0 &&
         int64_t{entry.offset} + entry.length <= fileSize;
}

}  // namespace

OSErr LocalPseudoResStore::ReadMap() {
  std::string bytes;
  if (fBlocks->ReadMap(bytes) != 0) return kDamagedPseudoResMap;
  const int64_t fileSize = fBlocks->FileSize();
  const uint32_t now = PseudoResNow();
  ByteReader reader(bytes, fBlocks->Order());
  for (int32_t types = reader.U16(); types > 0 && reader.Ok(); --types) {
    int32_t count = reader.U16();
    const ResType type = reader.U32();
    if (!reader.Expect(count, kEntrySize)) break;
    for (; count > 0; --count) {
      PseudoResEntry read;
      reader.Skip(4);
      read.offset = reader.S32();
      read.length = reader.S32();
      read.attributes = reader.U16() & kStoredPseudoResAttributes;
      read.key = {type, reader.S16()};
      read.date = reader.U32();
      if (!IsSound(read, fileSize)) reader.Fail();
      if (read.date == kOpeningDate) read.date = now;
      fMap.Add(read.key) = std::move(read);
    }
  }
  if (!reader.Ok()) fMap.Clear();
  return reader.Ok() ? OSErr{0} : OSErr{kDamagedPseudoResMap};
}

OSErr LocalPseudoResStore::WriteMap() {
  ByteWriter map(fBlocks->Order());
  map.U16(static_cast<uint16_t>(fMap.Types().size()));
  for (const PseudoResMap::TypeList& list : fMap.Types()) {
    map.U16(static_cast<uint16_t>(list.entries.size()));
    map.U32(list.type);
    for (const auto& entry : list.entries) {
      map.U32(0);
      map.U32(static_cast<uint32_t>(entry->offset));
      map.U32(static_cast<uint32_t>(entry->length));
      map.U16(entry->attributes & kStoredPseudoResAttributes);
      map.U16(static_cast<uint16_t>(entry->key.id));
      map.U32(entry->date);
    }
  }
  const OSErr error = fBlocks->WriteMap(map.View());
  fMapChanged = error != 0;
  return error;
}

OwnedHandle LocalPseudoResStore::ReadCopy(const PseudoResEntry& entry, OSErr& error) const {
  error = kPseudoResNotFound;
  if (entry.length < kBlockHead) return nullptr;
  OwnedHandle data = NewHandleErr(entry.length - kBlockHead);
  error = data ? fBlocks->Read(entry.offset + kBlockHead, *data, entry.length - kBlockHead)
               : OSErr{kMemoryFull};
  return error == 0 ? std::move(data) : nullptr;
}

OSErr LocalPseudoResStore::Load(PseudoResKey key) {
  PseudoResEntry* entry = fMap.Find(key);
  return entry ? LoadEntry(*entry) : OSErr{kPseudoResNotFound};
}

OSErr LocalPseudoResStore::LoadEntry(PseudoResEntry& entry) {
  constexpr uint8_t kFirstUse = 254;
  if (entry.Data()) return 0;
  OSErr error;
  OwnedHandle data = ReadCopy(entry, error);
  entry.Set(kPseudoResLocked | kPseudoResChanged, false);
  entry.Set(kPseudoResPurgeable, data != nullptr);
  entry.uses = kFirstUse;
  if (!data) return error;
  ScramblePseudoResource(entry, SpanOfHandle(data.get()));
  if (fBlocks->Order() != std::endian::big &&
      SwapResourceData(entry.key.type, SpanOfHandle(data.get())) == SwapResult::kDamaged)
    return kDamagedPseudoRes;
  fMap.SetData(entry, std::move(data));
  return 0;
}

// Stays where it is while it takes as many blocks as before.
OSErr LocalPseudoResStore::Fit(PseudoResEntry& entry, int64_t dataSize) {
  const int64_t length = dataSize + kBlockHead;
  if (length > INT32_MAX) return kErrDiskFull;
  if (PseudoResBlocks::BlocksFor(length) != PseudoResBlocks::BlocksFor(entry.length)) {
    fBlocks->FreeBlocks(entry.offset, entry.length);
    entry.offset = entry.length = 0;
    if (const OSErr error = fBlocks->AllocateBlocks(length, entry.offset); error != 0) return error;
  }
  NoteMapChange();
  entry.length = static_cast<int32_t>(length);
  return 0;
}

OSErr LocalPseudoResStore::WriteBlock(const PseudoResEntry& entry, std::string data) {
  if (fBlocks->Order() != std::endian::big) SwapResourceDataOut(entry.key.type, data);
  ScramblePseudoResource(entry, data);
  ByteWriter block(fBlocks->Order());
  block.U16(kBlockTag);
  block.U32(entry.key.type);
  block.U16(static_cast<uint16_t>(entry.key.id));
  block.Bytes(data);
  return fBlocks->Write(entry.offset, block.View());
}

OSErr LocalPseudoResStore::Add(PseudoResKey key, OwnedHandle& data, bool) {
  PseudoResEntry& entry = FindOrAdd(key);
  if (const OSErr error = Fit(entry, GetHandleSize(data.get())); error != 0) {
    if (!entry.Data()) Drop(entry);
    return error;
  }
  entry.Set(kPseudoResChanged);
  fMap.SetData(entry, std::move(data));
  return 0;
}

OSErr LocalPseudoResStore::AddData(PseudoResKey key, std::string_view data, uint32_t date) {
  PseudoResEntry added;
  added.key = key;
  added.date = date;
  OSErr error = Fit(added, static_cast<int64_t>(data.size()));
  if (error == 0) error = WriteBlock(added, std::string(data));
  if (error != 0) {
    fBlocks->FreeBlocks(added.offset, added.length);
    return error;
  }
  PseudoResEntry& entry = FindOrAdd(key);
  fBlocks->FreeBlocks(entry.offset, entry.length);
  fMap.SetData(entry, nullptr);
  entry = std::move(added);
  return 0;
}

OSErr LocalPseudoResStore::Write(PseudoResKey key) {
  PseudoResEntry* entry = fMap.Find(key);
  if (!entry || !entry->Data()) return kPseudoResNotFound;
  const OSErr error = Fit(*entry, GetHandleSize(entry->Data()));
  entry->Set(kPseudoResChanged);
  return error;
}

OSErr LocalPseudoResStore::WriteChangedData() {
  for (const PseudoResMap::TypeList& list : fMap.Types()) {
    for (const auto& entry : list.entries) {
      if (!entry->Is(kPseudoResChanged) || !entry->Data()) continue;
      OSErr error = Fit(*entry, GetHandleSize(entry->Data()));
      if (error == 0) error = WriteBlock(*entry, std::string(BytesOfHandle(entry->Data())));
      if (error != 0) return error;
      entry->Set(kPseudoResChanged, false);
    }
  }
  return 0;
}

OSErr LocalPseudoResStore::Update() {
  OSErr error = WriteChangedData();
  if (error == 0 && fMapChanged) error = WriteMap();
  if (error == 0) error = fBlocks->Update();
  fIsWhole = error == 0;
  return error;
}

// A file that isn't whole stays marked, so that nobody trusts it when it is opened again.
OSErr LocalPseudoResStore::Close() { return fIsWhole ? fBlocks->MarkInUse(false) : OSErr{0}; }

void LocalPseudoResStore::Drop(PseudoResEntry& entry) {
  fBlocks->FreeBlocks(entry.offset, entry.length);
  fMap.Remove(entry);
  NoteMapChange();
}

void LocalPseudoResStore::Forget(PseudoResKey key) {
  if (PseudoResEntry* entry = fMap.Find(key)) Drop(*entry);
}

OSErr LocalPseudoResStore::Remove(PseudoResKey key) {
  PseudoResEntry* entry = fMap.Find(key);
  if (!entry) return kPseudoResNotFound;
  Drop(*entry);
  std::ignore = SetName(key, {});
  return 0;
}

PseudoResNames LocalPseudoResStore::Names() {
  if (Load(kPseudoResNames) != 0) return {};
  return PseudoResNames(BytesOfHandle(fMap.Find(kPseudoResNames)->Data()));
}

OSErr LocalPseudoResStore::SetName(PseudoResKey key, PView name) {
  PseudoResNames names = Names();
  if (names.Name(key) == name) return 0;
  names.SetName(key, name);
  const std::string stored = names.Stored();
  OwnedHandle data(NewHandleOf(stored.data(), stored.size()));
  return data ? Add(kPseudoResNames, data, true) : OSErr{kMemoryFull};
}

int16_t LocalPseudoResStore::GetIDByName(ResType type, PView name) {
  return Names().FindID(type, name);
}

// Begins anywhere, so that resources made in copies of a file seldom share their numbers.
int16_t LocalPseudoResStore::UniqueID(ResType type) {
  constexpr int32_t kHighest = 32767;
  const int32_t start = static_cast<uint16_t>(Random()) % kHighest;
  for (int32_t i = 0; i < kHighest; ++i) {
    const auto id = static_cast<int16_t>((start + i) % kHighest + 1);
    if (!fMap.Find({type, id})) return id;
  }
  return 0;
}

}  // namespace zv
