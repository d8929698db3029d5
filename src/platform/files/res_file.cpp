/*
 * Turns a ResFile into the flat bytes of a resource file and back. The bytes are a header, padding
 * up to offset 256, the data blocks, then a map with type entries, references and names. Reader
 * follows the offsets from the header down to single resources and gives up at the first one that
 * doesn't fit. WriteResFile fills a buffer per section and joins them once the sizes are known.
 * WriteResFiles and ReadResFiles use these two to spread a large set over several files in a row.
 */
#include "platform/files/res_file.h"

#include <algorithm>
#include <iterator>
#include <map>

#include "platform/base/bytes.h"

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
  beu16 id;
  beu16 name;  // from the start of the name list
  uint8_t attributes;
  uint8_t dataHigh;  // from the start of the data, 24 bits
  beu16 dataLow;
  unsigned char inMemory[4];
};

// The structs mirror the stored bytes, so padding would shift the fields: 16 + 6 + 2 + 2 + 2 = 28
// for the map header.
static_assert(sizeof(MapHeader) == 28 && sizeof(TypeEntry) == 8 && sizeof(Reference) == 12);

constexpr size_t kDataOffset = 256;
constexpr size_t kDataLimit = 1 << 24;
constexpr size_t kListLimit = 1 << 16;
// In the place of a name's offset: the resource has no name.
constexpr uint16_t kNone = 0xFFFF;

class Reader {
 public:
  explicit Reader(ResFile& file) : fFile(file) {}

  bool Read(std::string_view bytes) {
    ByteReader file(bytes);
    const auto header = file.Get<Header>();
    file.Seek(header.dataOffset);
    fData = file.Bytes(header.dataLength);
    file.Seek(header.mapOffset);
    const std::string_view map = file.Bytes(header.mapLength);
    const auto mapHeader = ByteReader(map).Get<MapHeader>();
    // Both lists must start inside the map, because substr throws when its start lies past the
    // end.
    if (!file.Ok() || map.size() < std::max<size_t>(mapHeader.typeList, mapHeader.nameList))
      return false;
    fFile.attributes = mapHeader.attributes;
    fTypes = map.substr(mapHeader.typeList);
    fNames = map.substr(mapHeader.nameList);
    return ReadTypes();
  }

 private:
  bool ReadTypes() {
    ByteReader types(fTypes);
    // The stored number is one less than the count. 0xFFFF stands for no types, and the cast makes
    // 0xFFFF + 1 wrap to 0.
    const auto count = uint16_t(types.U16() + 1);
    for (int i = 0; i < count && types.Ok(); ++i)
      if (!ReadType(types.Get<TypeEntry>())) return false;
    return types.Ok();
  }

  // The references are reached through fTypes because their offset counts from the type list,
  // which here runs on to the end of the map. `last` is inclusive: 0 still reads one resource.
  bool ReadType(const TypeEntry& type) {
    ByteReader references(fTypes);
    references.Seek(type.references);
    for (int i = 0; i <= type.last; ++i)
      if (!ReadResource(type.type, references.Get<Reference>()) || !references.Ok()) return false;
    return true;
  }

  bool ReadResource(ResType type, const Reference& reference) {
    ByteReader data(fData), names(fNames);
    // High byte 0x01 and low part 0x0203 give offset 0x010203. A 32-bit length stands there,
    // before the content.
    data.Seek(size_t(reference.dataHigh << 16 | reference.dataLow));
    const std::string_view content = data.Bytes(data.U32());
    std::string_view name;
    if (reference.name != kNone) {
      names.Seek(reference.name);
      name = names.PString();
    }
    // Resources that overlap would let a small file unfold into a huge one.
    fDataRead += sizeof(beu32) + content.size();
    // Two references to one block of 100 bytes add up to 208, more than the 104 bytes that hold
    // it, and are refused.
    if (!data.Ok() || !names.Ok() || fDataRead > fData.size()) return false;
    fFile.resources.push_back({type, int16_t(reference.id),
                               uint8_t(reference.attributes & ~kResChanged), std::string(name),
                               std::string(content)});
    return true;
  }

  std::string_view fData, fTypes, fNames;
  ResFile& fFile;
  size_t fDataRead = 0;
};

// The resources type by type, types in the order of their first resource.
std::vector<std::vector<const Resource*>> ByType(const ResFile& file) {
  std::vector<std::vector<const Resource*>> groups;
  std::map<ResType, size_t> groupOf;
  for (const Resource& resource : file.resources) {
    // The size of `groups` is the index a new group will get; for a known type emplace keeps the
    // old index. Types A, B, A give group A with two resources, then B with one.
    const auto [group, isNew] = groupOf.emplace(resource.type, groups.size());
    if (isNew) groups.emplace_back();
    groups[group->second].push_back(&resource);
  }
  return groups;
}

}  // namespace

// Of several with the same type and id, the first. The pointer holds until `resources` changes.
const Resource* ResFile::Find(ResType type, int16_t id) const {
  const auto found = std::find_if(
      resources.begin(), resources.end(),
      [&](const Resource& resource) { return resource.type == type && resource.id == id; });
  return found == resources.end() ? nullptr : &*found;
}

OSErr ReadResFile(std::string_view bytes, ResFile& file) {
  file = {};
  if (bytes.empty()) return kErrEndOfFile;
  if (Reader(file).Read(bytes)) return 0;
  // Resources read before the damage was met are already in `file`, so they are dropped again.
  file = {};
  return kErrResMapDamaged;
}

OSErr WriteResFile(const ResFile& file, std::string& bytes) {
  const auto groups = ByType(file);
  // References are located from the start of the type list, names from the start of the map. One
  // type with one resource: references at 2 + 8 = 10, names at 28 + 10 + 12 = 50.
  const size_t referencesStart = sizeof(beu16) + groups.size() * sizeof(TypeEntry);
  const size_t nameList =
      sizeof(MapHeader) + referencesStart + file.resources.size() * sizeof(Reference);
  // This also bounds the counts and reference offsets, so the 16-bit casts below lose nothing.
  if (nameList >= kListLimit) return kErrParameter;

  ByteWriter data, types, references, names;
  // Without resources this wraps to 0xFFFF, which ReadTypes takes as no types.
  types.U16(uint16_t(groups.size() - 1));
  for (const auto& group : groups) {
    types.Put(TypeEntry{beu32(group[0]->type), beu16(uint16_t(group.size() - 1)),
                        beu16(uint16_t(referencesStart + references.Size()))});
    for (const Resource* resource : group) {
      const size_t dataAt = data.Size(), nameAt = resource->name.empty() ? kNone : names.Size();
      if (resource->name.size() > 255 || nameAt > kNone ||
          dataAt + sizeof(beu32) + resource->data.size() >= kDataLimit)
        return kErrParameter;
      references.Put(Reference{beu16(uint16_t(resource->id)),
                               beu16(uint16_t(nameAt)),
                               uint8_t(resource->attributes & ~kResChanged),
                               uint8_t(dataAt >> 16),
                               beu16(uint16_t(dataAt)),
                               {}});
      data.U32(uint32_t(resource->data.size()));
      data.Bytes(resource->data);
      if (!resource->name.empty()) names.PString(resource->name);
    }
  }
  // It also catches a name that would start at 0xFFFF and read as none: with its length byte the
  // list then reaches the limit.
  if (names.Size() >= kListLimit) return kErrParameter;

  // An unnamed resource of 10 bytes makes 14 bytes of data, a map of 50 at offset 270, and 320
  // bytes in all.
  const Header header{beu32(kDataOffset), beu32(uint32_t(kDataOffset + data.Size())),
                      beu32(uint32_t(data.Size())), beu32(uint32_t(nameList + names.Size()))};
  ByteWriter out;
  out.Put(header);
  out.Zeros(kDataOffset - sizeof header);
  out.Bytes(data.View());
  out.Put(MapHeader{
      header, {}, beu16(file.attributes), beu16(sizeof(MapHeader)), beu16(uint16_t(nameList))});
  // This order must match the offsets computed above.
  for (const ByteWriter* part : {&types, &references, &names}) out.Bytes(part->View());
  bytes = out.View();
  return 0;
}

OSErr WriteResFiles(const ResFile& file, std::string& bytes) {
  const size_t count = file.resources.size();
  // A set that doesn't fit is halved, 5 resources into 2 and 3, until the parts fit or a single
  // one fails. `bytes` changes only when both halves succeed.
  if (const OSErr error = WriteResFile(file, bytes); error == 0 || count < 2) return error;
  const auto middle = file.resources.begin() + ptrdiff_t(count / 2);
  std::string first, second;
  OSErr error = WriteResFiles({file.attributes, {file.resources.begin(), middle}}, first);
  if (error == 0) error = WriteResFiles({file.attributes, {middle, file.resources.end()}}, second);
  if (error == 0) bytes = first + second;
  return error;
}

OSErr ReadResFiles(std::string_view bytes, ResFile& file) {
  ResFile all;
  OSErr error = 0;
  do {
    const auto header = ByteReader(bytes).Get<Header>();  // the map lies last
    // Added in 64 bits, as the sum of two 32-bit numbers can overflow. A size of 0 leaves
    // ReadResFile no bytes, and its error ends the loop.
    const uint64_t size = uint64_t{header.mapOffset} + header.mapLength;
    ResFile part;
    error = ReadResFile(bytes.substr(0, size), part);
    // The attributes of the last file win; WriteResFiles gives its files the same ones.
    all.attributes = part.attributes;
    std::ranges::move(part.resources, std::back_inserter(all.resources));
    bytes.remove_prefix(std::min<uint64_t>(size, bytes.size()));
  } while (error == 0 && ByteReader(bytes).Get<Header>().dataOffset == kDataOffset);
  file = error == 0 ? std::move(all) : ResFile();
  return error;
}

}  // namespace zv
