/*
 * Opens the resource file that belongs to a library document and reads from it the texts and
 * pictures that objects refer to, making it the current resource file until the destructor
 * restores the former one.
 */
#include "design/toolkit/objectlib/companion_file.h"

#include <string>
#include <utility>

#include "platform/base/text_memory.h"
#include "platform/files/resources.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {

CompanionFile::CompanionFile(const FSSpec& document) : fBefore(CurResFile()) {
  std::string name(PView(document.name));
  const size_t end = name.rfind('.');
  constexpr size_t kLongestExtension = 4;
  // The length includes the dot: "Parts.ZIL" has 4 and becomes "Parts", while "Parts.data" has 5
  // and keeps its ending.
  if (end != std::string::npos && name.size() - end <= kLongestExtension) name.resize(end);
  FSSpec beside;
  fFile = FSpOpenResFile(document, kPermRead);
  if (fFile == -1 &&
      FSMakeFSSpec(document.vRefNum, document.parID, PStr<255>(name + ".RSR"), &beside) == 0)
    fFile = OpenResourceForkOfFile(beside, kPermRead);
}

CompanionFile::~CompanionFile() {
  if (fFile != -1) CloseResFile(fFile);
  UseResFile(fBefore);
}

ObjectAssets CompanionFile::Read(const std::vector<ObjectRef>& objects) const {
  ObjectAssets found;
  UseResFile(fFile);
  for (const ObjectReference& named : ListReferences(objects)) {
    ObjectAsset asset{.reference = named, .name = {}, .bytes = {}, .settings = {}};
    // Get1Resource looks in this file alone; without it, GetIndString could find a list with the
    // same id in another open file.
    if (named.type == "STR#"_4 && Get1Resource(named.type, named.id)) {
      Str255 text;
      GetIndString(text, named.id, named.item);
      asset.bytes = PView(text);
    } else if (named.isInFile) {
      if (const Handle picture = Get1Resource(named.type, named.id))
        asset.bytes = BytesOfHandle(picture);
    }
    if (!asset.bytes.empty()) found.assets.push_back(std::move(asset));
  }
  return found;
}

}  // namespace zv
