#include "tools/rescomp/collection.h"

#include <fstream>

#include "platform/base/bytes.h"

namespace zv {
namespace {

constexpr ResType kStringList = "STR#"_4;

std::string At(const SourcePlace& place) {
  return " (also at " + place.file + ":" + std::to_string(place.line) + ")";
}

}  // namespace

void Collection::Add(Resource resource, std::optional<int16_t> id, const SourcePlace& place) {
  if (id) {
    resource.id = *id;
    // The index is the size before the push_back below, so nothing may be pushed in between. A
    // duplicate throws before the resource is stored.
    const auto [defined, isNew] =
        fDefined.emplace(std::pair(resource.type, *id), std::pair(fResources.size(), place));
    if (!isNew)
      throw SourceError(place, "this resource exists already" + At(defined->second.second));
  } else {
    fWithoutID.push_back(fResources.size());
  }
  fResources.push_back(std::move(resource));
}

// The reference points into fResources and holds only until the next Add. A list that is in
// fDefined but not in fLists came through Add with its data, so it can't grow.
Resource& Collection::ListResource(int16_t list, const SourcePlace& place) {
  const auto found = fDefined.find({kStringList, list});
  if (found != fDefined.end()) {
    if (!fLists.count(list))
      throw SourceError(place, "this list is defined as a whole" + At(found->second.second));
    return fResources[found->second.first];
  }
  fLists[list];
  Add({kStringList, 0, 0, {}, {}}, list, place);
  return fResources.back();
}

void Collection::AddListItem(int16_t list, int item, std::string text, const SourcePlace& place) {
  ListResource(list, place);
  // The same text given twice for an item is accepted, and the first place is kept.
  const auto [there, isNew] = fLists[list].items.emplace(item, ListItem{text, place});
  if (!isNew && there->second.text != text)
    throw SourceError(place, "item " + std::to_string(item) + " of list " + std::to_string(list) +
                                 " has another text" + At(there->second.place));
}

void Collection::SetListInfo(int16_t list, std::string name, uint8_t attributes,
                             const SourcePlace& place) {
  Resource& resource = ListResource(list, place);
  if (!name.empty()) resource.name = std::move(name);
  resource.attributes |= attributes;
}

void Collection::ForbidGaps(int16_t list, const SourcePlace& place) {
  ListResource(list, place);
  fLists[list].dense = place;
}

void Collection::AddConstant(const std::string& type, const std::string& name,
                             const std::string& value, const SourcePlace& place) {
  // "TextId", "kOpenText" and "{128, 3}" become "constexpr TextId kOpenText{128, 3};".
  const std::string definition = "constexpr " + type + " " + name + value + ";\n";
  if (!fConstants.emplace(name, definition).second)
    throw SourceError(place, "there are two " + name);
}

void Collection::AddStandIn(int32_t command, const std::string& name, const SourcePlace& place) {
  fStandIns.push_back({command, name, place});
}

// 'mcmd' 1: pairs of commands, of which the first one stands for the second.
void Collection::AddStandIns() {
  if (fStandIns.empty()) return;
  ByteWriter pairs;
  for (const StandIn& item : fStandIns) {
    // Names are looked up only now, when the menu items of all sources are known.
    const auto found = fMenuCommands.find(item.name);
    if (found == fMenuCommands.end())
      throw SourceError(item.place, "no menu item is called " + item.name);
    pairs.U32(uint32_t(item.command));
    pairs.U32(uint32_t(found->second));
  }
  Add({"mcmd"_4, 0, 0, {}, std::string(pairs.View())}, 1, fStandIns.front().place);
  fStandIns.clear();
}

bool Collection::HasListItem(int16_t list, int item) const {
  const auto found = fLists.find(list);
  return found != fLists.end() && found->second.items.count(item) > 0;
}

int Collection::FindListItem(int16_t list, std::string_view text) const {
  const auto found = fLists.find(list);
  if (found == fLists.end()) return 0;
  // The map runs by number, so of equal texts the lowest item is found.
  for (const auto& [number, item] : found->second.items)
    if (item.text == text) return number;
  return 0;
}

std::string Collection::ListData(const List& list) const {
  // The count is the highest number. Items 1, 2 and 5 give a count of 5 with 3 and 4 empty; a
  // dense list fails here, since 5 differs from the 3 items present.
  const int count = list.items.empty() ? 0 : list.items.rbegin()->first;
  if (list.dense && size_t(count) != list.items.size())
    throw SourceError(*list.dense,
                      "a list without gaps lacks items before " + std::to_string(count));
  ByteWriter data;
  data.U16(uint16_t(count));
  for (int item = 1; item <= count; ++item) {
    const auto found = list.items.find(item);
    data.PString(found == list.items.end() ? std::string_view() : found->second.text);
  }
  return std::string(data.View());
}

int16_t Collection::FreeID(ResType type) const {
  int16_t id = 128;
  while (Has(type, id)) ++id;
  return id;
}

ResFile Collection::Finish() {
  AddStandIns();
  for (const auto& [id, list] : fLists)
    fResources[fDefined.at({kStringList, id}).first].data = ListData(list);
  for (const size_t index : fWithoutID) {
    Resource& resource = fResources[index];
    resource.id = FreeID(resource.type);
    // Registered at once, so that the next resource of this type gets another id: with 128 taken,
    // two of them become 129 and 130.
    fDefined.emplace(std::pair(resource.type, resource.id), std::pair(index, SourcePlace()));
  }
  fWithoutID.clear();
  return {fFileAttributes, fResources};
}

void WriteResources(const std::string& path, const ResFile& resources, bool mayBeLarge) {
  // The bytes are complete before the file is opened, so passing the limits leaves an existing
  // file as it was.
  std::string bytes;
  if ((mayBeLarge ? WriteResFiles : WriteResFile)(resources, bytes) != 0)
    throw std::runtime_error(path + ": the resources pass the limits of a resource file");
  std::ofstream file(path, std::ios::binary);
  // Without the flush, an error in writing the buffered bytes would show only in the destructor,
  // which reports nothing.
  if (!file.write(bytes.data(), std::streamsize(bytes.size())).flush())
    throw std::runtime_error(path + ": can't be written");
}

}  // namespace zv
