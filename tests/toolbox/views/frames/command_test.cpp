/*
 * Checks commands, which hold a value, a name and an enabled state and pass changes on to attached
 * controls, and the manager that loads them from resources. A stub control counts what it is told.
 * Groups tie the value of a leader to those of its members, so the tests set one side and read
 * both. The loading tests build their own resources first, because the manager reads them when it
 * is constructed.
 */
#include "toolbox/views/frames/command.h"

#include <gtest/gtest.h>

#include "platform/base/bytes.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/command_manager.h"

namespace zv {
namespace {

// Stands in for a control and only records calls. It has to outlive the command or be told by
// ForgetCommand, as the command keeps a pointer to it.
struct Control final : CommandControl {
  int changes = 0;
  bool enabled = true, hasCommand = true;
  void ValueChanged(Redraw) override { ++changes; }
  void SetEnabled(bool on, Redraw) override { enabled = on; }
  void ForgetCommand() override { hasCommand = false; }
};

TEST(CommandTest, TellsOthersOfChangesOnly) {
  Control source, other;
  auto command = std::make_unique<VCommand>(5);
  command->AttachControl(&source);
  command->AttachControl(&other);
  // Attaching a control twice must not tell it twice, as the count of 1 below shows.
  command->AttachControl(&other);
  // The control that sends the change is left out, since it has the value already; the second call
  // brings nothing new and tells nobody.
  command->SetLong(&source, 3, Redraw::kLater);
  command->SetLong(&source, 3, Redraw::kLater);
  EXPECT_EQ(source.changes, 0);
  EXPECT_EQ(other.changes, 1);

  command->SetEnabled(false, Redraw::kLater);
  command->SetEnabled(false, Redraw::kLater);
  // Disabling also counts as a change for the other control, but only the first time.
  EXPECT_EQ(other.changes, 2);
  EXPECT_FALSE(source.enabled);

  VStr<31> text;
  text.FromCString("abc");
  command->CopyValueFrom(nullptr, text, Redraw::kLater);
  // Differs only in case, yet it is a new value and is passed on.
  text.FromCString("Abc");
  command->CopyValueFrom(nullptr, text, Redraw::kLater);
  EXPECT_EQ(other.changes, 4);
  VStr<31> now;
  command->GetValueInto(now);
  EXPECT_EQ(now.CompareNoWildcard(text, true), 0);
  command.reset();
  EXPECT_FALSE(source.hasCommand);
}

class GroupTest : public testing::Test {
 protected:
  GroupTest() {
    for (VCommand* member : {&first, &second, &third}) leader.AddMember(*member);
  }
  // Gives the members in order and the leader last: "0 1 0 12 " means that the second is on and
  // the leader holds its number.
  std::string Values() {
    std::string values;
    for (const VCommand* command : {&first, &second, &third, &leader}) {
      values += std::to_string(command->GetLong()) + " ";
    }
    return values;
  }
  VCommand leader{10, VStr<1>(), true}, first{11}, second{12}, third{13};
};

TEST_F(GroupTest, SelectsOneMember) {
  leader.SetLong(nullptr, 12, Redraw::kLater);
  EXPECT_EQ(Values(), "0 1 0 12 ");
  // Any value but 0 selects a member: the 5 is stored as 1, the other members go to 0 and the
  // leader takes the number 13.
  third.SetLong(nullptr, 5, Redraw::kLater);
  EXPECT_EQ(Values(), "0 0 1 13 ");
  // The first is off already, so the selection stays with the third.
  first.SetLong(nullptr, 0, Redraw::kLater);
  EXPECT_EQ(Values(), "0 0 1 13 ");
  // A mixed group has no single choice: the members all show 2 and the leader keeps the special
  // value, -97.
  leader.SetLong(nullptr, VCommand::kMixedGroup, Redraw::kLater);
  EXPECT_EQ(Values(), "2 2 2 -97 ");
}

TEST(CommandTest, TakesValuesFromItsChoices) {
  auto choices = std::make_shared<VArrayLong>(3);
  // Positions count from 1 and hold 10, 20 and 30, so a result of 0 is free to mean that the value
  // is not among them.
  for (int32_t i = 1; i <= 3; ++i) choices->FromLong(i * 10, i);
  VCommand command(1);
  command.SetChoices(choices);
  EXPECT_EQ(command.FindValueInChoices(), 0);
  command.SetValueFromChoice(nullptr, 2, Redraw::kNone);
  EXPECT_EQ(command.GetLong(), 20);
  EXPECT_EQ(command.FindValueInChoices(), 2);
  const VLong absent(7);
  EXPECT_EQ(command.FindValueInChoices(&absent), 0);
}

// Writes the layout the manager reads: a 16-bit count, then for each entry a 32-bit number and a
// string in a slot of 32 bytes. The name of the resource is what ties a group to its leader.
void AddCommands(int16_t id, ConstStr255Param name,
                 const std::vector<std::pair<int32_t, std::string_view>>& entries) {
  ByteWriter bytes;
  bytes.U16(static_cast<uint16_t>(entries.size()));
  for (const auto& [number, text] : entries) {
    bytes.U32(number);
    bytes.PStringSlot(text, 32);
  }
  AddResource(NewHandleOf(bytes.Data(), bytes.Size()), "XCOM"_4, id, name);
}

TEST(CommandManagerTest, LoadsCommandsAndGroups) {
  OpenTestResources();
  AddStringList(300, {"", "Sides"});
  // Number 0 makes no command, and a negative one makes a group leader, here 40. Its name ":300,2"
  // stands for string 2 of list 300, "Sides", which is also the name of the resource with its
  // members.
  AddCommands(100, nullptr, {{3, "Third"}, {0, "nothing"}, {-40, ":300,2"}, {250, "Last"}});
  AddCommands(101, "Sides"_p, {{41, "Left"}, {42, "Right"}});
  VMacResFile file(CurResFile());
  VCommandMgr manager(file, 100);
  // The highest number sets the capacity, not the count of commands.
  EXPECT_EQ(manager.GetCapacity(), 250);
  EXPECT_FALSE(manager.GetCommand(251) || manager.GetCommand(4) || manager.GetCommand(0));
  ASSERT_TRUE(manager.GetCommand(40) && manager.GetCommand(42));
  EXPECT_TRUE(manager.GetCommand(40)->GetNameString().EqualsCString("Sides"));
  EXPECT_EQ(manager.GetCommand(42)->GetGroupLeader(), manager.GetCommand(40));

  manager.DeleteCommand(42);
  // The leader must have let go of the deleted member, or this would reach a command that is gone.
  manager.GetCommand(40)->SetLong(nullptr, 41, Redraw::kNone);
  EXPECT_EQ(manager.GetCommand(41)->GetLong(), 1);
  // Number 3 is taken, so nothing is made; 300 is past the capacity, which has to grow.
  EXPECT_FALSE(manager.CreateCommand(3, VStr<1>()));
  EXPECT_TRUE(manager.CreateCommand(300, VStr<1>()));
}

TEST(CommandManagerTest, KeepsEditCommandsInStep) {
  VCommandMgr manager;
  VStr<31> undo, redo;
  undo.FromCString("Undo Typing");
  redo.FromCString("Can't Redo");
  for (const int32_t number : {kEditUndo, kEditCut, kEditPaste}) {
    manager.CreateCommand(number, VStr<1>());
  }
  const int32_t state = EditBit(kEditUndo) | EditBit(kEditPaste);
  EXPECT_TRUE(manager.UpdateEditCommands(state, undo, redo, Redraw::kNone));
  EXPECT_TRUE(manager.GetCommand(kEditUndo)->IsEnabled());
  EXPECT_FALSE(manager.GetCommand(kEditCut)->IsEnabled());
  // The enabled states are as before, so the result is false, though the name of the undo command
  // still changes.
  EXPECT_FALSE(manager.UpdateEditCommands(state, redo, redo, Redraw::kNone));
  EXPECT_TRUE(manager.GetCommand(kEditUndo)->GetNameString().EqualsCString("Can't Redo"));
}

TEST(CommandManagerTest, GroupsMayNameTheirLeaderAndThemselves) {
  OpenTestResources();
  // The resource has the name its own leader asks for, so loading must not follow it round in a
  // circle, and the leader turns up among its own members.
  AddCommands(100, "Sides"_p, {{-40, "Sides"}, {41, "Left"}});
  VMacResFile file(CurResFile());
  const VCommandMgr manager(file, 100);
  ASSERT_TRUE(manager.GetCommand(40) && manager.GetCommand(41));
  EXPECT_TRUE(manager.GetCommand(40)->IsGroupLeader());
}

}  // namespace
}  // namespace zv
