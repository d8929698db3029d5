// The keyboard follows the language in which the user writes: each dialect can name a layout.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/ui/keyboard_layouts.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/object.h"
#include "toolbox/core/string.h"

namespace zv {

enum KeyboardMappingMode : int16_t { kNoKeyboard = 0, kKeyboardByName = 1, kKeyboardByID = 2 };

struct VKeyboardInfo {
  VText keyboardName;
  int32_t keyboardID = 0;
  int32_t dialectCode = 0;
  VText dialectName;  // "DC_FRENCH"
  int16_t mappingMode = kNoKeyboard;
};

constexpr int32_t kNoKeyboardFile = -1;

// What the application keeps in its keyboard file.
struct VKeyboardSettings {
  int32_t version = 2;  // kNoKeyboardFile: it gets the built-in entries
  int32_t enableSwitching = 1;
  int32_t keyboardSync = -1;
  std::vector<VKeyboardInfo> entries;  // the first one of a dialect counts
};

// Calls to the application. kGetKeyboardSettings answers new settings in `handle`, as an address
// which kDisposeKeyboardSettings takes back; kSaveKeyboardSettings borrows those in `handle`.
enum KeyboardSelector : int16_t {
  kSaveKeyboardSettings = 592,
  kGetKeyboardSettings = 598,
  kDisposeKeyboardSettings = 599,
};

// The entries of a new keyboard file.
struct DefaultKeyboard {
  const char* dialectName;
  int32_t dialectCode;
  const char* keyboardName;
  int32_t keyboardID;
  int16_t mappingMode;
};
std::span<const DefaultKeyboard> GetDefaultKeyboardTable();

class VKeyboardManager final : public VObject {
 public:
  // Asks the application for the settings. Without them, switching stays off.
  void LoadSettings();

  // Answers whether a layout was selected for the dialect. `force`: also when it is the last one.
  bool SelectKeyboardForScript(int32_t dialect, bool force);
  // Gives the keyboard the script of a dialect, whatever the settings say.
  static void SelectScriptOf(int32_t dialect);

  // What text editors do with their own switching: -1 nothing, 1 turn it on, else off.
  int32_t GetKeyboardSync() const { return fKeyboardSync; }

  // The character that a key types with the current layout. False: none, or not for us to say.
  bool TranslateKey(const EventRecord& event, UniChar& character);
  // Follows accents that wait for their letter. Answers whether that changed.
  bool NoteKeyUp(const EventRecord& event);
  const EventRecord& GetLastKeyEvent() const { return fLastKeyUp; }

 private:
  void FillDefaultSettings();

  std::optional<VKeyboardSettings> fSettings;
  int32_t fKeyboardSync = -1;
  int32_t fCurrentDialect = 0;

  uint32_t fDeadKeyState = 0;
  EventRecord fLastKeyUp;
};

}  // namespace zv
