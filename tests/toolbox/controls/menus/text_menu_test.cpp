/*
 * Builds menu resources in memory, opens them as context menus of a view and checks which command
 * comes out. AddMenu writes a resource into the current file, and Choose lays down the choice and
 * has the area open the menu from that same file. The area looks up the commands in its manager,
 * whose state decides what can be chosen, and notes each message it gets as number and parameter.
 * So a test can check the returned number, the command's new value and what was sent.
 */
#include "toolbox/controls/menus/text_menu.h"

#include "platform/base/bytes.h"
#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/command_manager.h"
#include "toolbox/views/frames/view.h"

namespace zv {
namespace {

// One item of a menu resource. The kind decides what the title means: for HIER it is the number of
// the submenu, and for NAME it is left empty and the command's own name is shown.
struct Entry {
  std::string_view title;
  int32_t command;
  OSType kind;
  bool isSwitch = false;
};

// Writes a head with title and count, then a record for each entry. Order and widths of the fields
// must match what the menu's reader expects. The 7 at the end of a record comes back as the
// parameter of the message, as in "500/7".
void AddMenu(int16_t id, std::string_view title, const std::vector<Entry>& entries) {
  ByteWriter bytes;
  bytes.PStringSlot(title, 32);
  bytes.U32(0);
  bytes.U16(static_cast<uint16_t>(entries.size()));
  for (const Entry& entry : entries) {
    bytes.PStringSlot(entry.title, 32);
    bytes.U32(0);
    bytes.U32(static_cast<uint32_t>(entry.command));
    bytes.U32(entry.kind);
    bytes.U8(entry.isSwitch ? 0x80 : 0);
    bytes.U8(0);
    bytes.U16(7);
  }
  AddResource(NewHandleOf(bytes.Data(), bytes.Size()), "XMNU"_4, id, nullptr);
}

// Has three commands, and notes what it is told.
class TestArea final : public VView {
 public:
  explicit TestArea(VView* parent) : VView(parent) {
    for (const int32_t number : {500, 501, 502, 600}) fCommands.CreateCommand(number, VStr<1>());
    fCommands.GetCommand(500)->SetName(Named("Bold"));
    // Makes 600 the leader of a group with 502 in it, so choosing 502 is reported as a change of
    // 600.
    fCommands.GetCommand(600)->AddMember(*fCommands.GetCommand(502));
  }
  VCommand* GetCommand(int32_t number) override { return fCommands.GetCommand(number); }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override {
    // Positive messages are the commands. They are noted and answered here, others go to the base
    // class.
    if (message <= 0) return VView::HandleMessage(sender, message, parameter);
    told += std::to_string(message) + "/" + std::to_string(parameter) + " ";
    return 1;
  }
  std::string told;

 private:
  static VStr<31> Named(const char* name) {
    VStr<31> text;
    text.FromCString(name);
    return text;
  }
  VCommandMgr fCommands;
};

class TextMenuTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    ServedWindowTest::SetUp();
    OpenTestResources();
    InstallTextMenus();
    area = new TestArea(window.get());
    // The entries cover a switch, a plain command, one the area doesn't have (77), a line and a
    // submenu.
    AddMenu(600, "Text",
            {{"", 500, "NAME"_4, true},
             {"Plain", 501, "TEXT"_4},
             {"Gone", 77, "TEXT"_4},
             {"", 0, "LINE"_4},
             {"601", 0, "HIER"_4}});
    // This menu leads back to 600, so whoever follows submenus without end would never finish.
    AddMenu(601, "Sides", {{"Left", 502, "TEXT"_4}, {"600", 0, "HIER"_4}});
  }
  // Answers the number of the chosen command, or 0 when nothing could be chosen.
  int32_t Choose(std::string_view item, int16_t menu = 600) {
    VMacResFile file(CurResFile());
    UiPopup(item);
    return area->PopUpContextMenu(file, menu, 10, 10);
  }

  TestArea* area;
};

TEST_F(TextMenuTest, ChangesAndSendsTheChosenCommand) {
  EXPECT_EQ(Choose("Bold"), 500);
  EXPECT_EQ(area->GetCommand(500)->GetLong(), 1);
  // A switch turns over each time: the first choice set it to 1, this one sets it back to 0.
  EXPECT_EQ(Choose("Bold"), 500);
  EXPECT_EQ(area->GetCommand(500)->GetLong(), 0);
  EXPECT_EQ(Choose("Plain"), 501);
  EXPECT_EQ(Choose("Left"), 502) << "also in a menu that leads back";
  // The leader holds the number of the chosen member as its value.
  EXPECT_EQ(area->GetCommand(600)->GetLong(), 502);
  EXPECT_EQ(area->told, "500/7 500/7 501/7 600/7 ") << "of a group its leader";
  EXPECT_EQ(Choose(""), 0);
}

TEST_F(TextMenuTest, GivesTheCommandAChosenFont) {
  const OwnedMenu fonts(NewMenu(900, PStr<1>()));
  AppendResMenu(fonts.get(), "FONT"_4);
  Str255 name;
  // Takes whatever font comes first on this system, so the test needs no particular one.
  GetMenuItemText(fonts.get(), 1, name);
  AddMenu(602, "Text", {{"Colour", 501, "HCOL"_4}, {"Font", 500, "FONT"_4}});
  EXPECT_EQ(Choose(PView(name), 602), 500);
  VStr<255> chosen;
  area->GetCommandText(chosen, 500);
  EXPECT_TRUE(chosen.EqualsCString(std::string(PView(name)).c_str()));
  EXPECT_EQ(area->told, "500/7 ");
}

TEST_F(TextMenuTest, ShowsASingleKindOfValuesItself) {
  AddMenu(603, "Pattern", {{"Pattern", 501, "HPAT"_4}});
  VMacResFile file(CurResFile());
  for (int i = 0; i < 2; ++i) {  // once the fourth one, then that again
    // From no value, four steps right reach the fourth pattern. When the menu opens again the
    // first step lands on the present value, so one step is enough to choose 4 once more.
    UiRun(i == 0 ? "key right\nkey right\nkey right\nkey right\nkey return"
                 : "key right\nkey return");
    area->PopUpContextMenu(file, 603, 10, 10);
    EXPECT_EQ(area->GetCommand(501)->GetLong(), 4);
  }
  EXPECT_EQ(area->told, "501/7 ") << "the second choice changed nothing";
}

TEST_F(TextMenuTest, OffersOnlyWhatItsAreaCanDo) {
  // The area has 501 but can't do it now, while it doesn't have 77 at all. Neither may be chosen.
  area->GetCommand(501)->SetEnabled(false, Redraw::kNone);
  EXPECT_EQ(Choose("Plain"), 0);
  EXPECT_EQ(Choose("Gone"), 0);
  AddMenu(603, "Pattern", {{"Pattern", 501, "HPAT"_4}});
  AddMenu(604, "Both", {{"Pattern", 501, "HPAT"_4}, {"Font", 501, "FONT"_4}});
  VMacResFile file(CurResFile());
  // Menu 603 shows its patterns itself, and 604 has them in a submenu beside the fonts. The same
  // keys try to choose in both, and the escapes close what is still open.
  for (const int16_t menu : {603, 604}) {
    UiRun("key down\nkey right\nkey right\nkey return\nkey escape\nkey escape");
    area->PopUpContextMenu(file, menu, 10, 10);
    UiFinish();
  }
  EXPECT_EQ(area->told, "");
}

}  // namespace
}  // namespace zv
