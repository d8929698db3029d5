#pragma once

// Lists of the structure, in which each entry begins with a name. Behind most names stands the
// number by which forms know the thing.

#include <string>
#include <string_view>
#include <vector>

#include "net/protocol/resource_types.h"
#include "net/protocol/structure_records.h"

namespace zv::server {

class DatabaseResources;

struct NamedList {
  ResType type;
  int16_t id;
  size_t head;  // before the entries; it begins with their count. 0: entries up to the end
  size_t entry;
  size_t nameWidth = 32;
};
constexpr NamedList kMethodList = {kMethodsType, 0, 0, 44};
constexpr NamedList kFormList = {kTableFormsType, 0, sizeof(FormListRecord), sizeof(FormRecord)};
constexpr NamedList kChoiceLists = {kChoiceListsType, 0, 6, 34};
constexpr NamedList kPictureList = {kPicturesType, 128, 2, 34};
constexpr NamedList kStyleList = {kStylesType, 128, 4, 376};
constexpr NamedList kFormatList = {kFormatsType, 0, 2, 114};  // known by their names alone
constexpr NamedList kTipList = {kTipsType, 0, 0, 18, 16};

constexpr NamedList kMenuItems = {kMenuType, 0, 24, 86};  // of each menu. They have no numbers

struct NamedEntry {
  std::string name;
  int16_t id = 0;
  std::string rest;  // behind the name
  bool operator==(const NamedEntry&) const = default;
};
size_t CountEntries(std::string_view bytes, const NamedList& list);
std::vector<NamedEntry> ReadEntries(std::string_view bytes, const NamedList& list);
std::vector<NamedEntry> ReadEntries(DatabaseResources& resources, const NamedList& list);

}  // namespace zv::server
