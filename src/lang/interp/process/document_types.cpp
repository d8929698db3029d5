/*
 * Keeps the list of known document types, read from the 'ExtW' resources when it is first needed
 * and extended later from plug-ins. TypesOf turns one resource into entries, and AddFileType
 * appends only what LookupFileType doesn't find, so the first entry for a type stands.
 */
#include "lang/interp/process/document_types.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <vector>

#include "platform/base/memory.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

// In the resources 'ExtW' of the program and of its plug-ins.
struct StoredType {
  beu32 type;
  char extension[3];
  char description[33];  // ends with a zero
};
// 4 + 3 + 33 bytes without padding; TypesOf steps through the raw resource by this size.
static_assert(sizeof(StoredType) == 40);

constexpr ResType kTable = "ExtW"_4;

std::vector<DocumentType> TypesOf(Handle table) {
  std::vector<DocumentType> types;
  if (!table) return types;
  const auto* stored = HPtr<StoredType>(table);
  // Bytes that don't fill an entry are left out: 100 / 40 gives 2. A type of 0 ends the list
  // sooner.
  const auto* end = stored + GetHandleSize(table) / sizeof(StoredType);
  for (; stored != end && stored->type != 0; ++stored) {
    const size_t length = strnlen(stored->description, sizeof stored->description);
    types.push_back({stored->type, std::string_view(stored->extension, 3),
                     std::string_view(stored->description, length)});
  }
  return types;
}

std::vector<DocumentType> LoadFileTypeTable() {
  std::vector<DocumentType> types;
  for (int16_t i = 1; i <= CountResources(kTable); ++i)
    std::ranges::move(TypesOf(GetIndResource(kTable, i)), std::back_inserter(types));
  return types;
}

std::vector<DocumentType>& Types() {
  static std::vector<DocumentType> types = LoadFileTypeTable();
  return types;
}

}  // namespace

const DocumentType* LookupFileType(OSType type) {
  const auto found = std::ranges::find(Types(), type, &DocumentType::type);
  return found == Types().end() ? nullptr : &*found;
}

void AddFileType(const DocumentType& type) {
  if (!LookupFileType(type.type)) Types().push_back(type);
}

void AddFileTypesOfCurrentFile() {
  // These calls look in the current resource file alone, unlike those of LoadFileTypeTable.
  for (int16_t i = 1; i <= Count1Resources(kTable); ++i)
    std::ranges::for_each(TypesOf(Get1IndResource(kTable, i)), AddFileType);
}

}  // namespace zv
