// Which language the program works in, and the converters of all languages in use.
//
// Wherever a dialect is asked for, 0 and below stand for the default one: the user's, or the one
// that the keyboard file forces.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <span>

#include "platform/ui/ui_types.h"
#include "toolbox/system/intl/dialects.h"
#include "toolbox/system/intl/keyboard_manager.h"
#include "toolbox/system/intl/text_converter.h"

namespace zv {

// Enters the language services in the start of the toolbox.
void InstallLanguages();

// Made on first use. Null before the toolbox starts and after it ends.
Counted<VIntlMgr> GetIntlMgr(int32_t dialect = 0);

// False without converters, too.
bool IsTwoByteScript(int32_t dialect);
bool IsComplexScript(int32_t dialect);
bool GetIntlConverterFlag(int32_t dialect);  // whether it is written from right to left

// Tables lent to code outside the program; they last as long as the toolbox runs.
struct ConverterTables {
  bool fromFile;
  // By the byte, or by both bytes of a code with the first in the high half; and by the character.
  const UniChar *macToUnicode, *winToUnicode;
  const uint16_t *unicodeToMac, *unicodeToWin;
};

class VIntlManagerRoot final : public VObject {
 public:
  // Null while the toolbox isn't running.
  static VIntlManagerRoot* Get();

  // Makes the default converter; before any other call. 0 and below: the user's language.
  void SetDefaultDialect(int32_t forced);

  Counted<VIntlMgr> GetIntlMgrForDialect(int32_t dialect);
  Counted<VIntlMgr> FindIntlMgr(int32_t dialect) const;             // null: not in use yet
  Counted<VIntlMgr> GetCurrentIntlMgr() const { return fCurrent; }  // null before the first

  // Makes the dialect's converter the current one, and the keyboard follows. Answers whether a
  // keyboard layout was selected. `force`: also when the dialect has it already.
  bool SetCurrentScript(int32_t dialect, bool force = false);
  // Once the application can be asked for its keyboard settings.
  void StartKeyboard();
  VKeyboardManager& Keyboard() { return fKeyboard; }

  // 0 to 16; null for others.
  Counted<VIntlConverterData> GetConverterData(int32_t family);
  bool CopyConverterTables(int32_t family, ConverterTables& tables);  // false: no such family

 private:
  std::map<int32_t, Counted<VIntlMgr>> fManagers;  // by dialect; 0: the default one
  Counted<VIntlMgr> fCurrent;
  std::array<Counted<VIntlConverterData>, kCodePageFamilies> fFamilies;
  VKeyboardManager fKeyboard;
};

// Composes letters with their accents, in place; answers the new length.
size_t PrecomposeUnicode(std::span<UniChar> text);

}  // namespace zv
