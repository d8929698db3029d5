// The names of the resources of a file, which it keeps in a resource of its own.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "data/pseudores/pseudo_res_map.h"
#include "toolbox/core/pstring.h"

namespace zv {

constexpr PseudoResKey kPseudoResNames{"NAM#"_4, 128};

class PseudoResNames {
 public:
  PseudoResNames() = default;
  explicit PseudoResNames(std::string_view stored);  // reads as far as it is sound
  std::string Stored() const;

  PStr<31> Name(PseudoResKey key) const;           // empty: it has none
  int16_t FindID(ResType type, PView name) const;  // 0: none
  void SetName(PseudoResKey key, PView name);      // an empty one is taken out
  bool HasName(PseudoResKey key) const { return !Name(key).IsEmpty(); }

 private:
  struct Record {
    be16 id;
    PStr<31> name;
  };
  static_assert(sizeof(Record) == 34);
  struct Group {
    ResType type;
    std::vector<Record> names;
  };
  const Group* Find(ResType type) const;

  std::vector<Group> fGroups;
};

}  // namespace zv
