/*
 * Reads the index of cached archives from its XML file into a list. The XML reader works through a
 * node class that maps field numbers to element names and keeps the values; the resulting records
 * are then turned into entries. Both names pass through SafeFileName on the way, since they come
 * from the server and are meant as parts of paths.
 */
#include "net/link/cache_index.h"

#include "shell/base/xml_prefs.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/safe_file_name.h"

namespace zv {
namespace {

constexpr const char* kFields[] = {"ArchiveName", "Name", "Type", "Contents"};
// Field numbers count from 1 and follow the order of kFields, hence the "field - 1" at each array
// access: kName is 2 and finds "Name" at index 1. A new field needs an entry in both, and Has must
// know the last one.
enum Field { kArchiveName = 1, kName, kType, kContents };

class VXmlCSCacheNode final : public VXmlComplexNode {
 public:
  VXmlCSCacheNode() : VXmlComplexNode("File", std::size(kFields)) {}

  std::unique_ptr<VXmlComplexNode> NewNode() const override {
    return std::make_unique<VXmlCSCacheNode>();
  }
  bool GetFieldName(int32_t field, VString& name) const override {
    if (!Has(field)) return false;
    name = VText(kFields[field - 1]);
    return true;
  }
  bool GetFieldValue(int32_t field, VString& value) const override {
    if (!Has(field)) return false;
    value = fValues[field - 1];
    return true;
  }
  bool SetFieldValue(int32_t field, const VString& value) override {
    if (!Has(field)) return false;
    fValues[field - 1] = value;
    return true;
  }
  const VText& Value(Field field) const { return fValues[field - 1]; }

 private:
  static bool Has(int32_t field) { return field >= kArchiveName && field <= kContents; }

  VText fValues[std::size(kFields)];
};

}  // namespace

std::vector<CachedArchive> ReadCacheIndex(SpecialLocation location) {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(location, false);
  if (!folder) return {};
  VFile file(*folder, VText(kCacheIndexName));
  VXmlPrefsFile document(file);
  XmlRecords records;
  if (!document.Load()) return {};
  document.ReadComplexNodes("/CacheFiles", VXmlCSCacheNode(), records);
  std::vector<CachedArchive> archives;
  for (const auto& record : records) {
    // The cast relies on the records being made by NewNode of the pattern node passed above.
    const auto& node = static_cast<const VXmlCSCacheNode&>(*record);
    // Any type other than "File", a missing one included, counts as a folder.
    archives.push_back({SafeFileName(node.Value(kArchiveName)), SafeFileName(node.Value(kName)),
                        node.Value(kType).EqualsPString("File")});
  }
  return archives;
}

}  // namespace zv
