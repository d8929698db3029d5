/*
 * Runs the client program with one more dialog, whose area holds the toolbox's controls, and hands
 * back what was entered there. The test's side compiles the form and starts the client at
 * GalleryMain with a script; the client puts OpenGallery behind the quick report command, and the
 * dialog opened there makes the area. The two sides share files in the test's home folder: the
 * compiled form, the values written at the end, and the file that stops a restless gallery. So the
 * form must exist before the client starts, and the values are read after it has ended.
 */
#include "tests/app/gallery.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>

#include "app/application_main.h"
#include "forms/runtime/userenv/user_commands.h"
#include "net/link/database_steps.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"
#include "toolbox/controls/bars/tool_bar.h"
#include "toolbox/controls/basic/check_box.h"
#include "toolbox/controls/basic/choosers.h"
#include "toolbox/controls/basic/drop_down.h"
#include "toolbox/controls/basic/menu_button.h"
#include "toolbox/controls/basic/push_button.h"
#include "toolbox/controls/basic/small_controls.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {
namespace {

// The numbers from kLoseControl to kLoseArea must stay together and in this order, as
// HandleCommand tests them as a range. kLeft and kRight are values too: a click on Right gives
// kAlignment the value 202.
enum Command : int32_t {
  kWidth = 100,
  kName,
  kBold,
  kSide,
  kKind,
  kAlert,
  kClose,
  kFill,
  kPattern,
  kLine,
  kMenu,
  kLoseControl,  // that has sent it
  kLoseBar,      // where that stands
  kLoseArea,
  kLeft = 201,
  kRight,
  kAlignment = 210,
};

bool gIsRestless = false;

std::string ValuesFile() { return TestHomeFolder() + "/gallery.txt"; }
std::string FormFile() { return TestHomeFolder() + "/gallery.rsrc"; }
// A restless gallery opens again and again, until the script has written this.
std::string EndFile() { return TestHomeFolder() + "/enough"; }

// An empty value gets no line, so a name that is missing from the file stands for an empty one.
void Write(std::ofstream& file, std::string_view name, const VString& value) {
  if (!value.IsEmpty()) file << name << '=' << std::string_view(ByteView(value)) << '\n';
}

void WriteFields(std::ofstream& file, VDialZv& dialog) {
  VText text;
  for (const char* field : {"first", "last"}) {
    dialog.GetTextByName(field, text);
    Write(file, field, text);
  }
}

class GalleryArea final : public VPlugIn {
 public:
  GalleryArea(const AreaPlace& place, VDialZv* dialog) : VPlugIn(place, dialog), fDialog(*dialog) {
    constexpr struct {
      int32_t number;
      const char* name;
    } kCommands[] = {{kWidth, "Width"},         {kName, "Name"},   {kBold, "Bold"},
                     {kSide, "Side"},           {kKind, "Kind"},   {kAlert, "Alert"},
                     {kClose, "Close"},         {kLeft, "Left"},   {kRight, "Right"},
                     {kAlignment, "Alignment"}, {kFill, "Fill"},   {kPattern, "Pattern"},
                     {kLine, "Line"},           {kMenu, "Menu"},   {kLoseControl, "Go"},
                     {kLoseBar, "Clear"},       {kLoseArea, "End"}};
    // The commands must exist before the controls are added, which look them up by number for
    // their names and choices. The names also stand before the values in the file.
    for (const auto& command : kCommands) CreateCommand(command.number, VStr<31>(command.name));
    auto* dock = new VBarDock(this);
    SetContentView(dock);
    fPage = new VDockView(dock);
    dock->SetContentView(fPage);
    AddFields();
    AddButtons();
    AddChoosers();
    AddBars(*dock);
    SetActive(true);
  }

 protected:
  // To delete a bar, this climbs from the button through its parents to the first VToolBar; a
  // sender outside a bar ends at null, and nothing is deleted. After DestroyFrame the area itself
  // may be gone, so it returns at once without touching a member. Only kClose gives false, which
  // leaves it to the dialog's HandleMessage.
  bool HandleCommand(VObject* sender, int32_t command, intptr_t) override {
    auto* frame = dynamic_cast<VFrame*>(sender);
    if (command == kLoseBar)
      while (frame && !dynamic_cast<VToolBar*>(frame)) frame = frame->GetParent();
    if (command == kLoseArea) frame = this;
    if (frame && command >= kLoseControl && command <= kLoseArea) {
      DestroyFrame(frame);
      return true;
    }
    if (command == kAlert) VEngine::Alert(VStr<31>("Still here?"));
    return command != kClose;
  }

  // Its dialog is still whole.
  void CloseArea() override {
    std::ofstream file(ValuesFile());
    WriteFields(file, fDialog);
    VText text;
    for (const int32_t number : {kWidth, kName, kBold, kSide, kKind, kAlignment}) {
      GetCommandText(text, number);
      Write(file, std::string_view(ByteView(*GetCommandNamePtr(number))), text);
    }
  }

 private:
  void AddFields() {
    const VRect width(10, 10, 90, 22), name(110, 10, 140, 22), side(10, 40, 120, 22),
        kind(140, 40, 110, 22);
    (new VEditBox(fPage, kWidth, &width))->SetNumberKind(NumberKind::kInteger);
    new VEditBox(fPage, kName, &name);
    auto choices = std::make_shared<VArrayString>();
    for (const char* choice : {"Top", "Bottom", "Left", "Right"})
      choices->AppendString(VStr<31>(choice));
    // The choices belong to the commands, so the other drop-down for kSide, in bar One, offers the
    // same rows.
    for (const int32_t number : {kSide, kKind}) GetCommand(number)->SetChoices(choices);
    new VTextDropDown(fPage, kSide, false, &side);
    // Here true lets the user enter a text that is in no row, such as "other".
    new VTextDropDown(fPage, kKind, true, &kind);
  }

  void AddButtons() {
    int32_t h = 10;
    for (const int32_t number : {kLeft, kRight, kAlert, kClose}) {
      auto* button = new VPushButton(fPage, number, *GetCommandNamePtr(number));
      button->SetPosition(h, 80, Redraw::kLater);
      if (number == kLeft || number == kRight) button->SetGroupCommand(kAlignment);
      // Each button starts 6 after the end of the one before: a first one 60 wide puts the second
      // at 76.
      h += button->GetWidth() + 6;
    }
    (new VCheckBox(fPage, kBold, VStr<31>("Bold")))->SetPosition(10, 112, Redraw::kLater);
    const auto icon = [](int16_t id) {
      return std::make_shared<VIcon>(VEngine::GetHostResFile(), id);
    };
    // Shares kBold with the check box and the menu's switch, and picks its icon by the command's
    // value, 0 or 1.
    auto* state =
        new VIconControl(fPage, kBold, {{0, icon(14942)}, {1, icon(14939)}}, VStr<31>("State"));
    state->SetPosition(90, 110, Redraw::kLater);
    (new VKeyListener(fPage, VKeyListener::Key::kCapsLock, VStr<31>("Caps Lock")))
        ->SetPosition(190, 110, Redraw::kLater);
  }

  void AddChoosers() {
    const VRect fill(10, 140, 70, 22), pattern(90, 140, 70, 22), line(170, 140, 70, 22);
    new VColorChooser(fPage, kFill, &fill);
    new VPatternChooser(fPage, kPattern, &pattern);
    new VLineWidthChooser(fPage, kLine, &line);
    GetCommand(kFill)->SetLong(nullptr, 0x0000FF, Redraw::kLater);  // red
    GetCommand(kPattern)->SetLong(nullptr, 20, Redraw::kLater);
    GetCommand(kLine)->SetLong(nullptr, 3, Redraw::kLater);
    auto* menu = new VMenuButton(fPage, kMenu, VStr<31>("Menu"), [](VTextMenu& items) {
      items.AddItem({.command = kBold, .isSwitch = true});
      items.AddLine();
      items.AddItem({.command = kAlert});
    });
    menu->SetPosition(250, 140, Redraw::kLater);
  }

  void AddBars(VBarDock& dock) {
    const VRect bounds(0, 0, 60, 22);
    for (const char* name : {"One", "Two"}) {
      // Both bars have Go and Clear. Bar One adds Alert and a drop-down, bar Two adds End and a
      // color chooser.
      const bool isFirst = name[0] == 'O';
      auto* bar = new VToolBar(dock, isFirst ? 6701 : 6702, VStr<7>(name));
      for (const int32_t number : {kLoseControl, kLoseBar, isFirst ? kAlert : kLoseArea})
        (new VPushButton(bar, number, *GetCommandNamePtr(number)))->SetRollover(true);
      new VSpace(bar);
      if (isFirst)
        new VTextDropDown(bar, kSide, true, &bounds);
      else
        new VColorChooser(bar, kFill, &bounds);
      dock.InsertToolBar(*bar);
    }
  }

  VDialZv& fDialog;
  VView* fPage = nullptr;
};

class Gallery final : public VDialZv {
 public:
  Gallery() : VDialZv(nullptr, "Gallery") {}

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    return new GalleryArea(place, this);
  }
  intptr_t HandleMessage(VObject*, int32_t message, intptr_t) override {
    if (message == kClose) Accept();
    return 1;
  }
  void Closing() override {  // its area may have ended before
    // A file that exists was written by CloseArea and has the fields already; opening it here
    // would empty it and lose the commands.
    if (std::filesystem::exists(ValuesFile())) return;
    std::ofstream file(ValuesFile());
    WriteFields(file, *this);
  }
};

void OpenGallery(int16_t) {
  FSRef file;
  HFSUniStr255 dataFork;
  FSGetDataForkName(&dataFork);
  // The form's file becomes the current one while the dialog is open, and the former one is put
  // back before that file is closed.
  const int16_t before = CurResFile();
  int16_t forms = -1;
  ASSERT_EQ(FSPathMakeRef(FormFile(), &file), 0);
  ASSERT_EQ(FSOpenResourceFile(file, dataFork, kPermRead, &forms), 0);
  UseResFile(forms);
  // The file is looked for only after a dialog has closed, so there is at least one dialog, and
  // each turn makes a new one.
  do Gallery().Open();
  while (gIsRestless && !std::filesystem::exists(EndFile()));
  UseResFile(before);
  CloseResFile(forms);
}

int GalleryMain(int count, char** arguments) {
  // Has to stand before ApplicationMain, which returns only when the client is done.
  AtDatabaseOpen(kShowDatabase, [] {
    RegisterUserCommand(kQuickReportCommand, OpenGallery);
    return true;
  });
  return ApplicationMain(count, arguments);
}

void CompileForm() {
  // The form compiler is expected beside the running test program, whose path Linux gives as this
  // link.
  const std::string programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  const std::string command = "'" + programs + "/formcomp' build --language '" + programs +
                              "/../Resources/ZvClient.rsrc' -o " + FormFile() + " '" +
                              TestSourceFolder() + "/tests/app/gallery'";
  ASSERT_EQ(std::system(command.c_str()), 0);
}

}  // namespace

ClientRun RunGallery(const ServerProcess& server, std::string_view script) {
  CompileForm();
  return RunClientAs(GalleryMain, server, script);
}

ClientRun RunRestlessGallery(const ServerProcess& server, std::string_view script) {
  gIsRestless = true;
  // A file left by an earlier run would end the loop after the first dialog.
  std::filesystem::remove(EndFile());
  // The file has to be written before the escapes, or the dialog that they close would open again.
  // The script must end with a line break, as this step is appended directly.
  std::string steps = std::string(script) + "tree " + EndFile() + "\n";
  for (int i = 0; i < 8; ++i) steps += "key escape\n";  // menus, texts, alerts, then the dialog
  return RunGallery(server, steps + "gone \"Gallery\"\nkey cmd+q\n");
}

std::string ReadGalleryValues() { return ReadTestFile(ValuesFile()); }

}  // namespace zv
