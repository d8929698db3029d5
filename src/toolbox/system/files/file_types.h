// The types of files that the program knows: for each, the platform's type, the extension of names
// and whether it marks stationery.
//
// Extensions are codes of up to four capital letters without the ".", filled up with zeros.
#pragma once

#include <vector>

#include "platform/files/file_types.h"
#include "toolbox/core/string.h"

namespace zv {

class VResourceFile;

constexpr OSType kAnyFileType = "????"_4;  // stands for every type and translates to itself

OSType NormalizeExtensionCode(OSType code);
OSType GetExtensionCodeOfName(const VString& name);  // 0: none of one to five characters

// Where several types fit, the first counts. 0: none.
class FileTypes {
 public:
  void Load(VResourceFile& file);  // adds those of its 'FMAP' resources

  void Register(OSType type, OSType extension, OSType platformType);
  // Types made for a dialog, which lists files that no type of ours fits. Each call needs an
  // Unregister; the same type is given again until the last one.
  OSType RegisterPlatformType(OSType platformType);
  OSType RegisterExtension(OSType extension);
  void Unregister(OSType type);

  bool IsRegistered(OSType type) const;
  bool IsMadeForDialogs(OSType type) const;
  bool IsStationery(OSType type) const;
  OSType PlatformTypeOf(OSType type) const;
  OSType ExtensionOf(OSType type) const;
  OSType TypeOfExtension(OSType extension) const;
  // Text files are told apart by the extensions of their names, when one is given.
  OSType TypeOfPlatformType(OSType platformType, bool stationery = false,
                            const VString* fileName = nullptr) const;
  // Files that were unpacked or downloaded have no platform type: they go by their extension.
  OSType TypeOfFile(const FInfo& info, const VString& name) const;

 private:
  struct Entry {
    OSType type, platformType, extension;
    bool stationery = false;
    int32_t dialogs = 0;  // that use a type made for them
  };
  const Entry* Find(OSType type) const;
  OSType Make(OSType platformType, OSType extension);

  std::vector<Entry> fEntries;
};
inline FileTypes gFileTypes;

}  // namespace zv
