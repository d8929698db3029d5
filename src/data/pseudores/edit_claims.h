// Who in this program edits which resource. The server gives the right to edit to the program as a
// whole, so it may go back only when nobody here needs it any more.
#pragma once

#include <cstdint>
#include <vector>

#include "data/pseudores/pseudo_res_map.h"
#include "toolbox/core/processes.h"

namespace zv {

class EditClaims final : public ProcessClaim {
 public:
  enum Kind : uint8_t {
    kOpen,    // until it is given back; once for a process, however often it asks
    kScoped,  // see EditLock
  };
  struct Place {
    int16_t file;
    PseudoResKey key;
    bool operator==(const Place&) const = default;
  };

  void Add(const Place& place, Kind kind);
  // 0 or an error. Gives the right back with the last claim.
  [[nodiscard]] OSErr Remove(const Place& place, Kind kind);
  void ReleaseAllOf(ProcessNumber process) override;

 private:
  struct Claim {
    Place place;
    Kind kind;
    ProcessNumber process;
    bool operator==(const Claim&) const = default;
  };
  bool IsClaimed(const Place& place) const;
  [[nodiscard]] OSErr GiveBackUnlessClaimed(const Place& place) const;

  std::vector<Claim> fClaims;
};
inline EditClaims gEditClaims;

}  // namespace zv
