// Where the resources of a file lie: in a file on this machine, or on the server.
#pragma once

#include <cstdint>
#include <string_view>

#include "data/pseudores/pseudo_res_map.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Works on the map of the file that it belongs to. Calls with an OSErr answer 0 or an error, and
// then have changed nothing.
class PseudoResStore {
 public:
  explicit PseudoResStore(PseudoResMap& map) : fMap(map) {}
  virtual ~PseudoResStore() = default;
  PseudoResStore(const PseudoResStore&) = delete;
  PseudoResStore& operator=(const PseudoResStore&) = delete;

  virtual bool IsLocal() const = 0;

  // The data is in memory afterwards, and up to date.
  [[nodiscard]] virtual OSErr Load(PseudoResKey key) = 0;
  // The entry owns the data afterwards. `isOurs`: it lies in our byte order.
  [[nodiscard]] virtual OSErr Add(PseudoResKey key, OwnedHandle& data, bool isOurs) = 0;
  // The data in memory is new.
  [[nodiscard]] virtual OSErr Write(PseudoResKey key) = 0;
  [[nodiscard]] virtual OSErr Remove(PseudoResKey key) = 0;

  [[nodiscard]] virtual OSErr SetName(PseudoResKey key, PView name) = 0;
  virtual int16_t GetIDByName(ResType type, PView name) = 0;  // 0: none
  virtual int16_t UniqueID(ResType type) = 0;                 // 0: none

 protected:
  PseudoResEntry& FindOrAdd(PseudoResKey key) {
    PseudoResEntry* entry = fMap.Find(key);
    return entry ? *entry : fMap.Add(key);
  }

  PseudoResMap& fMap;
};

// Now, on the server's clock: dates of resources count in it.
uint32_t PseudoResNow();
inline int32_t gServerClockOffset = 0;  // seconds by which ours is ahead

}  // namespace zv
