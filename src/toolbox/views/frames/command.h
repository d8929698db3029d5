// Numbered commands, each with a value, a state and a name that all controls, menus and shortcuts
// of it share.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "toolbox/core/string.h"
#include "toolbox/core/value.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

class VCommand;

// A control that shows a command.
class CommandControl {
 public:
  virtual void ValueChanged(Redraw redraw) = 0;
  virtual void SetEnabled(bool enabled, Redraw redraw) = 0;
  virtual void ForgetCommand() = 0;  // it is being destroyed

 protected:
  ~CommandControl() = default;
};

// A menu that shows a command.
class CommandObserver {
 public:
  virtual void CommandChanged(VCommand& command) = 0;
  virtual void ForgetCommand(VCommand& command) = 0;

 protected:
  ~CommandObserver() = default;
};

// Radio buttons are members of a group: the leader's value is the number of the selected member, or
// kMixedGroup; the values of the members follow, and the other way round.
//
// `source` is the control that caused a change. It shows the value already and is not told.
class VCommand : public VObject {
 public:
  static constexpr int32_t kMixedGroup = -97;
  enum MemberValue : int32_t { kNotSelected = 0, kSelected = 1, kMixed = 2 };

  explicit VCommand(int32_t number) : VCommand(number, VStr<1>(), false) {}
  VCommand(int32_t number, const VString& name, bool isGroupLeader);
  ~VCommand() override;
  VCommand(const VCommand&) = delete;
  VCommand& operator=(const VCommand&) = delete;

  int32_t GetID() const { return fNumber; }
  const VString& GetNameString() const { return fName; }
  void GetName(VString& name) const { name = fName; }
  bool SetName(const VString& name);  // answers whether it changed
  bool IsEnabled() const { return fEnabled; }
  void SetEnabled(bool enabled, Redraw redraw);

  VValue* GetValue() const { return fValue.get(); }  // may be null
  void GetValueInto(VValue& value) const;            // cleared when the command has none
  int32_t GetLong() const;                           // 0: none
  bool IsNull() const { return !fValue; }

  void SetValue(std::unique_ptr<VValue> value, Redraw redraw);
  void SetValue(const VValue& value, Redraw redraw) { SetValue(value.Clone(), redraw); }
  void SetLong(const CommandControl* source, int32_t value, Redraw redraw);
  void CopyValueFrom(const CommandControl* source, const VValue& text, Redraw redraw);
  void SetNull(const CommandControl* source, Redraw redraw);

  // The values that a pop-up offers.
  void SetChoices(std::shared_ptr<VValueMultiple> choices) { fChoices = std::move(choices); }
  VValueMultiple* GetChoices() const { return fChoices.get(); }
  void SetValueFromChoice(const CommandControl* source, int32_t index, Redraw redraw);
  int32_t FindValueInChoices(const VValue* value = nullptr) const;  // null: its own; 0: absent

  VCommand* GetGroupLeader() const { return fLeader; }  // null: not a member
  bool IsGroupLeader() const { return fIsGroupLeader; }
  void AddMember(VCommand& member);

  // Adding what is there already, or removing what is not, changes nothing.
  void AttachControl(CommandControl* control);
  void DetachControl(CommandControl* control) { std::erase(fControls, control); }
  void AddObserver(CommandObserver* observer);
  void RemoveObserver(CommandObserver* observer) { std::erase(fObservers, observer); }
  void NotifyValueChanged(const CommandControl* except, Redraw redraw);

 private:
  void NotifyObservers();
  void SetMembers(int32_t selected);
  void SelectInGroup();
  bool SetOwnLong(int32_t value);  // answers whether it changed

  int32_t fNumber;
  VStr<255> fName;
  bool fEnabled = true, fIsGroupLeader;
  std::unique_ptr<VValue> fValue;
  std::shared_ptr<VValueMultiple> fChoices;
  std::vector<CommandControl*> fControls;
  std::vector<CommandObserver*> fObservers;
  VCommand* fLeader = nullptr;
  std::vector<VCommand*> fMembers;
};

}  // namespace zv
