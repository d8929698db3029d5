#pragma once

// What the text of a database said of the things that forms share, when it was taken into the
// database last. Designers change these in the program, and their changes stay as long as the text
// says the same.

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/base/types.h"

namespace zv::server {

class DatabaseResources;
class Store;

// The menu bars by their numbers, or the menus of a bar.
std::vector<int16_t> ReadBars(DatabaseResources& resources);
std::vector<int16_t> MenusOf(DatabaseResources& resources, int16_t bar);

constexpr ResType kTableCommentType = "FIHE"_4;  // by the number of the table

std::string KeyOfThing(ResType type, int16_t id);  // a picture, style, help tip or comment
std::string KeyOfFormat(const std::string& name);
std::string KeyOfBar(size_t place);  // from 0
// The menus of the bar in this place.
using KeyedMenus = std::vector<std::pair<std::string, int16_t>>;
KeyedMenus MenusByKey(DatabaseResources& resources, size_t place, int16_t bar);

class LastText {
 public:
  // `wanted` are the resources of the text as it is now.
  LastText(Store& store, DatabaseResources& wanted);

  bool SaidTheSame(const std::string& key) const;
  bool Had(const std::string& key) const { return fBefore.contains(key); }

  static void Note(Store& store, DatabaseResources& wanted);

 private:
  using Sayings = std::map<std::string, std::string>;  // short ones, by keys
  static Sayings Read(DatabaseResources& wanted);

  Sayings fBefore, fNow;
};

}  // namespace zv::server
