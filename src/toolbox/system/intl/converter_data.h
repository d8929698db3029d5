// The Mac and the Windows code page that a family of languages is written with.
#pragma once

#include <cstdint>

#include "toolbox/core/object.h"
#include "toolbox/system/intl/code_page_table.h"

namespace zv {

class VIntlConverterData final : public VObject, public IRefCountable {
 public:
  // From a file in the folder "Language Support" of the extensions folder or, without one, from
  // the program's resources.
  explicit VIntlConverterData(int32_t family);

  const CodePageTable& Table(CharSet charSet) const {
    return charSet == kAnsiCharSet ? fWindows : fMac;
  }
  int16_t GetBytesPerChar() const { return fMac.BytesPerChar(); }
  bool IsFromFile() const { return fIsFromFile; }

 private:
  bool LoadTableFile(int32_t family);
  void LoadTableResources(int32_t family);

  bool fIsFromFile = false;
  CodePageTable fMac, fWindows;
};

}  // namespace zv
