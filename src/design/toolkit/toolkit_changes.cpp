/*
 * Stores changes to named tables and to the resources that belong to their entries. Each function
 * that changes something opens a DesignChange, stops at the first error and hands that to Finish,
 * whose answer is the result.
 */
#include "design/toolkit/toolkit_changes.h"

namespace zv {

std::vector<PageObject> ListTableObjects(const NamedTable& table) {
  std::vector<PageObject> objects;
  for (const NamedEntry& entry : ListNamedEntries(table))
    objects.push_back({table.idPlace != 0 ? entry.id : NumberOfName(entry.name), entry.name});
  return objects;
}

// Takes the 32-bit FNV-1a hash and sets its lowest bit, so the number is never 0, even for an
// empty name. Two names can come to the same number.
int32_t NumberOfName(PView name) {
  constexpr uint32_t kStart = 2166136261, kFactor = 16777619;
  uint32_t number = kStart;
  for (const char character : name) number = (number ^ static_cast<uint8_t>(character)) * kFactor;
  return static_cast<int32_t>(number | 1);
}

NamedEntry EntryOf(const PageObject& object) {
  return {.id = static_cast<int16_t>(object.id), .name = object.name, .bytes = {}};
}

bool RenameTableObject(const NamedTable& table, TextId what, const PageObject& object, PView name) {
  DesignChange change(what);
  return change.Finish(ChangeNamedEntry(change, table, EntryOf(object), [&](std::string& entry) {
    SetNameOfEntry(table, entry, name);
  }));
}

bool MakeTableObject(const NamedTable& table, TextId what, PView name, ResType type,
                     std::string_view content, int32_t& id) {
  DesignChange change(what);
  int16_t number = 0;
  OSErr error = change.Add(type, content, number);
  // The resource comes first because its number goes into the entry.
  if (error == 0) error = AddNamedEntry(change, table, NewNamedEntry(table, name, number));
  id = number;
  return change.Finish(error);
}

bool DeleteTableObject(const NamedTable& table, TextId what, const PageObject& object,
                       ResType type) {
  DesignChange change(what);
  OSErr error = RemoveNamedEntry(change, table, EntryOf(object));
  if (error == 0) error = change.Remove(type, static_cast<int16_t>(object.id));
  return change.Finish(error);
}

}  // namespace zv
