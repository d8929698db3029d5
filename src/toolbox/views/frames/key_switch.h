// Keys as frames get them, and shortcuts of commands.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/ui/ui_types.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/object.h"

namespace zv {

class VString;

class VKeySwitch : public VObject {
 public:
  VKeySwitch() = default;
  VKeySwitch(UniChar character, int16_t key, bool command, bool option, bool shift)
      : fKey(key), fCommand{command}, fOption{option}, fShift{shift} {
    SetCharacter(character);
  }
  // `mapKeyboard`: through the user's own keyboard mapping.
  explicit VKeySwitch(const EventRecord& event, bool mapKeyboard = false) {
    SetFromEvent(event, mapKeyboard);
  }

  // False: the event was the first half of a character. Keep the object for the second one.
  virtual bool SetFromEvent(const EventRecord& event, bool mapKeyboard = false);
  virtual char GetCharCode() const;  // in the Mac set
  virtual bool HasEvent() const { return fEvent.has_value(); }
  // Of the key, or of the first half of a character. Null: there is none.
  const EventRecord* GetEvent() const;

  UniChar GetCharacter() const { return fTyped.empty() ? 0 : fTyped[0]; }  // 0 below the space
  void SetCharacter(UniChar character) { fTyped.assign(character ? 1 : 0, character); }
  // One character as a rule; input methods and rare scripts make more of one key.
  const std::u16string& GetTypedText() const { return fTyped; }
  int16_t GetKey() const { return fKey; }  // see ToolboxKey
  bool HasCommandKey() const { return fCommand.down; }
  bool HasOptionKey() const { return fOption.down; }
  bool HasShiftKey() const { return fShift.down; }

  // The same key, with the same of those modifiers that count for either side.
  bool Matches(const VKeySwitch& other) const;

  int16_t GetVirtualKey() const { return CharToVirtualKey(fKey); }  // 0: it has no name
  void GetKeyText(VString& text) const;                             // without modifiers

 protected:
  struct Modifier {
    bool down = false;
    bool counts = false;
    bool Matches(const Modifier& other) const {
      return (!counts && !other.counts) || down == other.down;
    }
  };
  void SetCounting(bool command, bool option, bool shift);

 private:
  std::optional<EventRecord> fEvent, fFirstHalf;
  std::string fPending;  // bytes of a character that is not complete
  std::u16string fTyped;
  int16_t fKey = 0;
  Modifier fCommand, fOption, fShift;
};

// Sends a command when its key is pressed.
class VShortcut : public VKeySwitch {
 public:
  VShortcut(int32_t command, int16_t key, bool withCommand, bool withOption, bool withShift,
            bool toggles)
      : VKeySwitch(0, key, withCommand, withOption, withShift),
        fCommandNumber(command),
        fToggles(toggles) {}
  explicit VShortcut(const KeyShortcut& stored);

  int32_t GetCommandNumber() const { return fCommandNumber; }
  bool Toggles() const { return fToggles; }  // the command's value between 0 and 1, before it goes

  virtual void GetText(VString& text) const;  // with modifiers, as menus and help show it

 private:
  int32_t fCommandNumber;
  bool fToggles;
};

}  // namespace zv
