/*
 * Converts between the bytes of a resource file and a ResFile, a flat list of resources. Reader
 * narrows the bytes step by step to the data, the map, the type list and the names, and checks
 * each offset against its section before using it. Writing goes the other way: resources are
 * grouped by type, the four parts are built side by side, and they are joined only when all sizes
 * fit their fields.
 */
#include "platform/res_file.h"

#include <algorithm>
#include <map>

namespace zv {
namespace {

struct Header {
  beu32 dataOffset, mapOffset, dataLength, mapLength;
};

struct MapHeader {
  Header copy;
  unsigned char inMemory[6];  // next map, file number
  beu16 attributes;
  beu16 typeList, nameList;  // from the start of the map
};

struct TypeEntry {
  beu32 type;
  beu16 last;        // number of resources - 1
  beu16 references;  // from the start of the type list
};

struct Reference {
  be16 id;
  beu16 name;  // from the start of the name list
  uint8_t attributes;
  uint8_t dataHigh;  // from the start of the data, 24 bits
  beu16 dataLow;
  unsigned char inMemory[4];
};

// These records are laid directly over the file's bytes and appended as they are, so padding would
// break both directions.
static_assert(sizeof(MapHeader) == 28 && sizeof(TypeEntry) == 8 && sizeof(Reference) == 12);

constexpr size_t kDataOffset = 256;
// Offsets into the data have 24 bits, those into the map 16.
constexpr size_t kDataLimit = 1 << 24;
constexpr size_t kListLimit = 1 << 16;
// Marks a resource without a name. As a count less one it also means that there are no types.
constexpr uint16_t kNone = 0xFFFF;

template <class Record>
const Record* RecordAt(std::string_view bytes, size_t offset, size_t count = 1) {
  // Dividing instead of multiplying keeps a huge count from overflowing: with 100 bytes and offset
  // 40, up to 5 references of 12 bytes fit.
  if (offset > bytes.size() || (bytes.size() - offset) / sizeof(Record) < count) return nullptr;
  return reinterpret_cast<const Record*>(bytes.data() + offset);
}

// Bytes behind a count: the name or the data of a resource.
template <class Count>
bool CountedBytesAt(std::string_view bytes, size_t offset, std::string& out) {
  const auto* count = RecordAt<Count>(bytes, offset);
  // RecordAt has shown that the count itself fits, so the subtraction cannot go below 0.
  if (!count || bytes.size() - offset - sizeof(Count) < *count) return false;
  out = bytes.substr(offset + sizeof(Count), *count);
  return true;
}

template <class Record>
void Append(std::string& bytes, const Record& record) {
  bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
}

class Reader {
 public:
  Reader(std::string_view bytes, ResFile& file) : fBytes(bytes), fFile(file) {}

  bool Read() {
    const auto* header = RecordAt<Header>(fBytes, 0);
    if (!header || !Section(header->dataOffset, header->dataLength, fData) ||
        !Section(header->mapOffset, header->mapLength, fMap))
      return false;
    const auto* map = RecordAt<MapHeader>(fMap, 0);
    if (!map || map->typeList > fMap.size() || map->nameList > fMap.size()) return false;
    fFile.attributes = map->attributes;
    // Both views run on to the end of the map, because the header gives no lengths for them.
    fTypes = fMap.substr(map->typeList);
    fNames = fMap.substr(map->nameList);
    return ReadTypes();
  }

 private:
  bool Section(size_t offset, size_t length, std::string_view& section) const {
    if (!RecordAt<char>(fBytes, offset, length)) return false;
    section = fBytes.substr(offset, length);
    return true;
  }

  bool ReadTypes() {
    const auto* last = RecordAt<beu16>(fTypes, 0);
    if (!last) return false;
    const size_t count = *last == kNone ? 0 : *last + 1u;
    // The entries follow the 2-byte count. With a count of 0 the pointer is still not null, and
    // the file is valid but empty.
    const auto* type = RecordAt<TypeEntry>(fTypes, sizeof *last, count);
    return type && std::all_of(type, type + count, [&](auto& entry) { return ReadType(entry); });
  }

  bool ReadType(const TypeEntry& type) {
    const size_t count = type.last + 1u;
    const auto* reference = RecordAt<Reference>(fTypes, type.references, count);
    // Lists that overlap would let a small file unfold into a huge one.
    if (!reference || fFile.resources.size() + count > fMap.size() / sizeof(Reference))
      return false;
    return std::all_of(reference, reference + count,
                       [&](auto& entry) { return ReadResource(type.type, entry); });
  }

  // Appends one resource to the file. The changed bit describes a resource in memory and is
  // dropped here as it is when writing.
  bool ReadResource(ResType type, const Reference& reference) {
    Resource resource{type, reference.id, uint8_t(reference.attributes & ~kResChanged), {}, {}};
    if (reference.name != kNone &&
        !CountedBytesAt<Field<uint8_t, std::endian::big>>(fNames, reference.name, resource.name))
      return false;
    // The high byte and the low word make one offset: 0x01 and 0x0203 give 0x010203, or 66051.
    if (!CountedBytesAt<beu32>(fData, reference.dataHigh << 16 | reference.dataLow, resource.data))
      return false;
    fDataRead += sizeof(beu32) + resource.data.size();
    fFile.resources.push_back(std::move(resource));
    // Resources may not take more bytes together than the data section has, so references that
    // share the same data many times over are refused.
    return fDataRead <= fData.size();
  }

  std::string_view fBytes, fData, fMap, fTypes, fNames;
  ResFile& fFile;
  size_t fDataRead = 0;
};

// The resources type by type, types in the order of their first resource.
std::vector<std::vector<const Resource*>> ByType(const ResFile& file) {
  std::vector<std::vector<const Resource*>> groups;
  std::map<ResType, size_t> groupOf;
  for (const Resource& resource : file.resources) {
    // The number of groups is the index that a new type would get; for a known type emplace
    // changes nothing and returns the old index.
    const auto [group, isNew] = groupOf.emplace(resource.type, groups.size());
    if (isNew) groups.emplace_back();
    groups[group->second].push_back(&resource);
  }
  return groups;
}

}  // namespace

// The first match wins if an id occurs twice. The pointer holds only until `resources` changes.
const Resource* ResFile::Find(ResType type, int16_t id) const {
  const auto found = std::find_if(
      resources.begin(), resources.end(),
      [&](const Resource& resource) { return resource.type == type && resource.id == id; });
  return found == resources.end() ? nullptr : &*found;
}

OSErr ReadResFile(std::string_view bytes, ResFile& file) {
  file = {};
  if (bytes.empty()) return kErrEndOfFile;
  if (Reader(bytes, file).Read()) return 0;
  // The reader fills the file as it goes, so what it gathered before failing is thrown away.
  file = {};
  return kErrResMapDamaged;
}

OSErr WriteResFile(const ResFile& file, std::string& bytes) {
  const auto groups = ByType(file);
  // Offsets are worked out before anything is written. Two types with three resources put the
  // references at 2 + 2 * 8 = 18 in the type list and the names at 28 + 18 + 3 * 12 = 82 in the
  // map.
  const size_t referencesStart = sizeof(beu16) + groups.size() * sizeof(TypeEntry);
  const size_t nameList =
      sizeof(MapHeader) + referencesStart + file.resources.size() * sizeof(Reference);
  if (nameList >= kListLimit) return kErrParameter;

  std::string data, types, references, names;
  // With no groups the subtraction wraps to 0xFFFF, which ReadTypes takes as a count of 0.
  Append(types, beu16(uint16_t(groups.size() - 1)));
  for (const auto& group : groups) {
    Append(types, TypeEntry{beu32(group[0]->type), beu16(uint16_t(group.size() - 1)),
                            beu16(uint16_t(referencesStart + references.size()))});
    for (const Resource* resource : group) {
      // A name that began at 0xFFFF would look like none, but it would also push the list past its
      // limit, and the check after the loop refuses that.
      const size_t dataAt = data.size(), nameAt = resource->name.empty() ? kNone : names.size();
      if (resource->name.size() > 255 || nameAt > kNone ||
          dataAt + sizeof(beu32) + resource->data.size() >= kDataLimit)
        return kErrParameter;
      Append(references, Reference{be16(resource->id),
                                   beu16(uint16_t(nameAt)),
                                   uint8_t(resource->attributes & ~kResChanged),
                                   uint8_t(dataAt >> 16),
                                   beu16(uint16_t(dataAt)),
                                   {}});
      Append(data, beu32(uint32_t(resource->data.size())));
      data += resource->data;
      if (!resource->name.empty()) names += char(resource->name.size()) + resource->name;
    }
  }
  if (names.size() >= kListLimit) return kErrParameter;

  const Header header{beu32(kDataOffset), beu32(uint32_t(kDataOffset + data.size())),
                      beu32(uint32_t(data.size())), beu32(uint32_t(nameList + names.size()))};
  // `bytes` changes only from here on, so a refusal leaves it as it was.
  bytes.clear();
  Append(bytes, header);
  // Fills the space between the header and the data with zeros.
  bytes.resize(kDataOffset);
  bytes += data;
  Append(
      bytes,
      MapHeader{
          header, {}, beu16(file.attributes), beu16(sizeof(MapHeader)), beu16(uint16_t(nameList))});
  bytes += types + references + names;
  return 0;
}

}  // namespace zv
