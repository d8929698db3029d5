/*
 * Turns the stored names of a file into groups by type and back again. The stored form is a count
 * of groups, then for each its type, a count and records of 34 bytes. Lookups go through the
 * records in order, so the first match counts.
 */
#include "data/pseudores/pseudo_res_names.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "toolbox/core/text_compare.h"

namespace zv {

PseudoResNames::PseudoResNames(std::string_view stored) {
  ByteReader reader(stored);
  for (int32_t left = reader.S32(); left > 0 && reader.Ok(); --left) {
    Group group{reader.U32(), {}};
    // The count comes from the data, so the bytes left are checked as well before each record.
    for (int32_t names = reader.S32(); names > 0 && reader.Left() >= sizeof(Record); --names) {
      Record record = reader.Get<Record>();
      // A larger length byte would make the name reach past its 31 characters.
      record.name.bytes[0] = std::min<unsigned char>(record.name.bytes[0], 31);
      group.names.push_back(record);
    }
    if (reader.Ok()) fGroups.push_back(std::move(group));
  }
}

std::string PseudoResNames::Stored() const {
  ByteWriter writer;
  writer.U32(static_cast<uint32_t>(fGroups.size()));
  for (const Group& group : fGroups) {
    writer.U32(group.type);
    writer.U32(static_cast<uint32_t>(group.names.size()));
    for (const Record& record : group.names) writer.Put(record);
  }
  return std::string(writer.View());
}

const PseudoResNames::Group* PseudoResNames::Find(ResType type) const {
  const auto found = std::ranges::find(fGroups, type, &Group::type);
  return found == fGroups.end() ? nullptr : &*found;
}

PStr<31> PseudoResNames::Name(PseudoResKey key) const {
  if (const Group* group = Find(key.type)) {
    const auto found = std::ranges::find(group->names, key.id, &Record::id);
    if (found != group->names.end()) return found->name;
  }
  return {};
}

int16_t PseudoResNames::FindID(ResType type, PView name) const {
  if (const Group* group = Find(type)) {
    for (const Record& record : group->names)
      if (AreTextsEqual(PView(record.name), name)) return record.id;
  }
  return 0;
}

void PseudoResNames::SetName(PseudoResKey key, PView name) {
  auto group = std::ranges::find(fGroups, key.type, &Group::type);
  if (group == fGroups.end()) {
    // Taking out a name that isn't there must not leave a new, empty group.
    if (name.empty()) return;
    group = fGroups.insert(group, {key.type, {}});
  }
  auto record = std::ranges::find(group->names, key.id, &Record::id);
  if (!name.empty()) {
    // A new record goes to the end, so the older ones keep their order.
    if (record == group->names.end())
      record = group->names.insert(record, Record{be16(key.id), {}});
    record->name = name;
  } else if (record != group->names.end()) {
    // The group stays even when this was its last name, and is then stored with a count of 0.
    group->names.erase(record);
  }
}

}  // namespace zv
