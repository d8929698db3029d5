/*
 * Makes the keyboard layout follow the dialect of the text and turns key events into characters.
 * LoadSettings gets the user's choice of layouts from the host; until it has succeeded,
 * SelectKeyboardForScript changes nothing. After that, a dialect is looked up in the entries, its
 * script is prepared and the layout selected. TranslateKey and NoteKeyUp share the dead key state,
 * which only the second one changes.
 */
#include "toolbox/system/intl/keyboard_manager.h"

#include <algorithm>

#include "platform/files/script_manager.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/dialects.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

constexpr int16_t kUnicodeKeyboards = 254, kForceScript = 0x80;

// Its script gets the layout that its resource names. Answers the script.
int16_t PrepareScriptOf(int32_t dialect) {
  // The current script stands in for a dialect without one, and its layout for a dialect whose
  // records name none.
  const auto current = static_cast<int16_t>(GetScriptManagerVariable(kKeyboardScript));
  const int16_t script = DialectToScript(dialect).value_or(current);
  const auto layout = DialectToKeyboardID(dialect);
  const int32_t id = layout ? *layout : GetScriptVariable(current, kScriptKeyboardLayout);
  SetScriptVariable(script, kScriptKeyboardLayout, id);
  // The system's script gets the same layout. The script itself isn't switched here: that is left
  // to the caller.
  SetScriptVariable(kScriptOfSystem, kScriptKeyboardLayout, id);
  return script;
}

void SelectLayout(KeyboardLayoutRef layout) {
  if (layout->script == kScriptUnicode) {
    KLSetCurrentKeyboardLayout(layout);
    KeyScript(kUnicodeKeyboards);
  } else {
    // The added bit goes with the script's number: 7 | 0x80 is 0x87.
    KeyScript(static_cast<int16_t>(layout->script | kForceScript));
  }
  KLSetCurrentKeyboardLayout(layout);  // changing the script may have changed it
}

KeyboardLayoutRef FindLayout(const VKeyboardInfo& info) {
  // Stays null for any other mapping mode, which SelectKeyboardForScript takes as nothing to
  // select.
  KeyboardLayoutRef layout = nullptr;
  if (info.mappingMode == kKeyboardByName) {
    KLGetKeyboardLayoutWithName(UniView(info.keyboardName), &layout);
  } else if (info.mappingMode == kKeyboardByID) {
    KLGetKeyboardLayoutWithIdentifier(info.keyboardID, &layout);
  }
  return layout;
}

int32_t DialectOfDefaultConverter() {
  const Counted<VIntlMgr> converter = GetIntlMgr();
  return converter ? converter->GetDialect() : kAmericanEnglish;
}

// The message of a key event without what marks some of them.
bool IsLeftToOthers(const EventRecord& event) {
  const intptr_t key = event.message & 0x7FFFFFFF;
  return event.modifiers == 0 && (key == 0x5C || key == 0xB4);
}

// The characters of a key with the user's layout; none on a failure.
std::u16string TextOfKey(const EventRecord& event, uint32_t* deadKeyState) {
  KeyboardLayoutRef layout;
  std::u16string text(16, 0);
  size_t length = 0;
  if (KLGetCurrentKeyboardLayout(&layout) != 0 ||
      UCKeyTranslate(layout->keys, static_cast<uint8_t>(event.message >> 8),
                     static_cast<uint8_t>(event.modifiers >> 8), deadKeyState, text.size(), &length,
                     text.data()) != 0) {
    length = 0;
  }
  text.resize(length);
  return text;
}

}  // namespace

void VKeyboardManager::LoadSettings() {
  HostCallBlock block{};
  CallHost(-kGetKeyboardSettings, block);
  const auto* settings = reinterpret_cast<const VKeyboardSettings*>(block.handle);
  // On a failure fSettings stays as it was, which at the first start means that there is no
  // switching.
  if (block.error != 0 || !settings) return;
  // The copy has to be made before the host disposes of its settings, since the pointer leads to
  // those.
  fSettings = *settings;
  CallHost(-kDisposeKeyboardSettings, block);

  // Only the version and the entries are replaced by defaults; other settings, such as
  // enableSwitching, stay as the host gave them.
  if (fSettings->entries.empty() || fSettings->version == kNoKeyboardFile) FillDefaultSettings();
  fKeyboardSync = fSettings->keyboardSync;
}

void VKeyboardManager::FillDefaultSettings() {
  fSettings->version = VKeyboardSettings().version;  // the next start finds a file
  fSettings->entries.clear();
  for (const DefaultKeyboard& row : GetDefaultKeyboardTable()) {
    fSettings->entries.push_back({.keyboardName = VText(row.keyboardName),
                                  .keyboardID = row.keyboardID,
                                  .dialectCode = row.dialectCode,
                                  .dialectName = VText(row.dialectName),
                                  .mappingMode = row.mappingMode});
  }
  HostCallBlock block{};
  // The host gets the address of the object itself, which still belongs to this class.
  block.handle = reinterpret_cast<intptr_t>(&*fSettings);
  CallHost(-kSaveKeyboardSettings, block);
}

void VKeyboardManager::SelectScriptOf(int32_t dialect) { KeyScript(PrepareScriptOf(dialect)); }

bool VKeyboardManager::SelectKeyboardForScript(int32_t dialect, bool force) {
  if (!fSettings || fSettings->enableSwitching == 0) return false;
  // Only -2 is replaced before the comparison. A 0 is remembered as 0 and resolved just for the
  // search below.
  if (dialect == kDefaultDialect) dialect = DialectOfDefaultConverter();
  if (dialect == fCurrentDialect && !force) return false;

  // Noted before the search, so a dialect without an entry or a layout isn't tried again until
  // another one comes between or force is set.
  fCurrentDialect = dialect;
  const int32_t wanted = dialect == 0 ? DialectOfDefaultConverter() : dialect;
  const auto info = std::ranges::find(fSettings->entries, wanted, &VKeyboardInfo::dialectCode);
  if (info == fSettings->entries.end()) {
    // The script still follows the dialect, but the answer is false because no entry named a
    // layout.
    SelectScriptOf(dialect);
    return false;
  }
  const KeyboardLayoutRef layout = FindLayout(*info);
  if (!layout) return false;
  // Sets the layout that the resource names; the user's own is then selected over it.
  PrepareScriptOf(dialect);
  SelectLayout(layout);
  return true;
}

bool VKeyboardManager::TranslateKey(const EventRecord& event, UniChar& character) {
  if (IsLeftToOthers(event)) return false;
  uint32_t deadKeyState = fDeadKeyState;  // only its release changes the real one
  const std::u16string text = TextOfKey(event, &deadKeyState);
  // Empty on a failure and also when the key gives no character yet, as a dead key does.
  if (text.empty()) return false;
  character = text[0];
  return true;
}

bool VKeyboardManager::NoteKeyUp(const EventRecord& event) {
  if (event.what != kKeyUp || event.when == fLastKeyUp.when || event.message == fLastKeyUp.message)
    return false;
  fLastKeyUp = event;
  const uint32_t before = fDeadKeyState;
  // The text is of no interest here, only what the key does to the state: the answer is true if
  // that differs afterwards.
  TextOfKey(event, &fDeadKeyState);
  return fDeadKeyState != before;
}

}  // namespace zv
