// Items named by paths, as methods and plug-ins write them: in Mac Roman, with names that may be
// longer than a file specification takes. Paths of more than 255 characters are refused, not cut.
#pragma once

#include <string>

#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// The host's own paths, which begin with "/", with colons; all others as they are.
std::string ColonPath(std::string_view path);

// The path of an item. A name with letters that paths lack is a short one, which means no other
// item.
std::string NameInPath(const FSRef& item);
std::string PathOfItem(FSRef item);

struct SplitPath {
  PStr<255> folder;  // without the colon behind it
  PStr<255> name;
};
SplitPath SplitPathAtLastColon(PView path);

// A path from the folder on, or a full one with volume and folder 0; FindLastPathColon in
// shell/base/locations.h tells where one begins. All answer an error of the file system: -43 when a
// folder is missing.
OSErr FSSpecToFSRef(int16_t volume, int32_t folder, PView path, FSSpec& file,
                    FSRef* reference = nullptr);
// An existing file is replaced, or else only gets the type and the creator.
OSErr CreateFileWithType(int16_t volume, int32_t folder, PView path, bool replace, OSType type,
                         OSType creator, FSSpec& file);
OSErr CreateFolderUnicode(int16_t volume, int32_t folder, PView path);

}  // namespace zv
