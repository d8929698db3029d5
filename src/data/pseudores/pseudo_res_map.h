// What a file of structure resources holds: types and, within each, numbered resources. Both keep
// the order in which they were added.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/base/memory.h"

namespace zv {

enum PseudoResAttribute : uint16_t {
  kPseudoResLocked = 0x8000,
  kPseudoResPurgeable = 0x4000,     // its data may be freed when memory is short
  kPseudoResChanged = 0x2000,       // still to be written, or, of the server's, to be fetched again
  kPseudoResWasPurgeable = 0x1000,  // before the last one who asked for it
  kPseudoResProtected = 0x0800,     // hidden from plug-ins, and scrambled in local files
  kPseudoResKeyVariant = 0x0400,    // of the scrambling
};
constexpr uint16_t kStoredPseudoResAttributes =
    kPseudoResChanged | kPseudoResProtected | kPseudoResKeyVariant;

struct PseudoResKey {
  ResType type = 0;
  int16_t id = 0;
  auto operator<=>(const PseudoResKey&) const = default;
};

struct PseudoResEntry {
  PseudoResKey key;
  uint16_t attributes = 0;
  uint8_t uses = 0;                // counts up with every use, from 254 on
  uint32_t date = 0;               // of the last change, on the server's clock
  int32_t offset = 0, length = 0;  // of its block in a local file

  bool Is(uint16_t attribute) const { return attributes & attribute; }
  void Set(uint16_t attribute, bool on = true) {
    attributes = static_cast<uint16_t>(on ? attributes | attribute : attributes & ~attribute);
  }
  Handle Data() const { return fData.get(); }  // null: not in memory

 private:
  friend class PseudoResMap;
  OwnedHandle fData;
};

// Entries keep their address until they are removed.
class PseudoResMap {
 public:
  struct TypeList {
    ResType type;
    std::vector<std::unique_ptr<PseudoResEntry>> entries;
  };

  std::span<const TypeList> Types() const { return fTypes; }
  const TypeList* FindType(ResType type) const;

  // Null when there is none.
  PseudoResEntry* Find(PseudoResKey key) const;
  PseudoResEntry* FindHandle(Handle data) const;
  PseudoResEntry* At(ResType type, int32_t n) const;  // from 1

  PseudoResEntry& Add(PseudoResKey key);
  void Remove(PseudoResEntry& entry);
  void Clear() { *this = PseudoResMap(); }

  // What was there before is freed.
  void SetData(PseudoResEntry& entry, OwnedHandle data);
  OwnedHandle TakeData(PseudoResEntry& entry);

 private:
  struct Hash {
    size_t operator()(const PseudoResKey& key) const {
      return (size_t{key.type} << 16 | static_cast<uint16_t>(key.id)) * 0x9E3779B97F4A7C15;
    }
  };

  std::vector<TypeList> fTypes;
  std::unordered_map<PseudoResKey, PseudoResEntry*, Hash> fByKey;  // the first of equal ones
  std::unordered_map<Handle, PseudoResEntry*> fByHandle;
};

}  // namespace zv
