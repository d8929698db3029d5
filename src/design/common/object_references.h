// What objects of forms name outside of their form: text styles, help tips, choice lists, formats
// and pictures of their database. Objects on their way to another form, database or library take
// copies along, and find there what is equal, or put it there:
//
//   const ObjectAssets assets = CollectAssets(objects);     // where they come from
//   AssetNumbers numbers = TakeAssets(assets);              // where they arrive
//   numbers.Apply(objects);
#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "forms/model/layout/form_layout.h"

namespace zv {

struct NamedTable;

struct ObjectReference {
  ResType type = 0;  // 'Stlx', 'HEZv', 'List', 'STZv' or 'PICT'; 'STR#': a text in a list of texts
  int16_t id = 0;
  int16_t item = 0;       // of a list of texts
  bool isInFile = false;  // a picture beside the structure, in place of one of the library
  std::string name;       // of a format, which has no number; in capitals

  auto operator<=>(const ObjectReference&) const = default;
};

// Of the object alone, without a group's members. What `visit` changes the object names from then
// on. A text that it answers takes the place of the reference.
using ReferenceVisitor = std::function<std::optional<std::string>(ObjectReference& reference)>;
void ForEachReference(LayoutObject& object, const ReferenceVisitor& visit);
// The table with its names and numbers; null: it has none.
const NamedTable* TableOfAssets(ResType type);
// All of them, each once.
std::vector<ObjectReference> ListReferences(const std::vector<ObjectRef>& objects);

struct ObjectAsset {
  ObjectReference reference;  // by which the objects know it
  PStr<31> name;
  std::string bytes;     // alike wherever it is stored
  std::string settings;  // of a picture: how it is divided
};

struct ObjectAssets {
  uint64_t origin = 0;  // of the open structure that they are from; 0: from elsewhere
  std::vector<ObjectAsset> assets;

  std::string Write() const;
  static ObjectAssets Read(std::string_view bytes);  // as far as they are sound
};
ObjectAssets CollectAssets(const std::vector<ObjectRef>& objects);

class AssetNumbers {
 public:
  struct Now {
    ObjectReference reference;
    std::optional<std::string> text;
  };
  // Each object becomes its next version.
  void Apply(std::vector<ObjectRef>& objects) const;

  std::map<ObjectReference, Now> now;  // those that have changed
};
// The user has been told what could not be stored; objects name nothing in its place then.
AssetNumbers TakeAssets(const ObjectAssets& assets);

}  // namespace zv
