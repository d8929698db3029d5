/*
 * Reads lists whose entries are records of equal length that begin with a name. ReadEntries cuts
 * as many as CountEntries finds room for, so it doesn't reach beyond the end.
 */
#include "server/named_lists.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "server/resources.h"

namespace zv::server {

size_t CountEntries(std::string_view bytes, const NamedList& list) {
  const size_t room = bytes.size() < list.head ? 0 : (bytes.size() - list.head) / list.entry;
  if (list.head == 0) return room;
  // The count in the head holds only as far as the bytes reach: a menu of 24 + 2 * 86 = 196 bytes
  // that claims 5 items has 2. A negative count gives none.
  return std::min(room, size_t(std::max<int16_t>(ByteReader(bytes).S16(), 0)));
}

std::vector<NamedEntry> ReadEntries(std::string_view bytes, const NamedList& list) {
  std::vector<NamedEntry> entries(CountEntries(bytes, list));
  for (size_t i = 0; i < entries.size(); ++i) {
    const std::string_view entry = bytes.substr(list.head + i * list.entry, list.entry);
    const std::string_view rest = entry.substr(list.nameWidth);
    entries[i] = {std::string(ByteReader(entry).PStringSlot(list.nameWidth)),
                  ByteReader(rest).S16(), std::string(rest)};
  }
  return entries;
}

std::vector<NamedEntry> ReadEntries(DatabaseResources& resources, const NamedList& list) {
  const auto resource = resources.Get(kStructureFile, list.type, list.id);
  return resource ? ReadEntries(resource->data, list) : std::vector<NamedEntry>();
}

}  // namespace zv::server
