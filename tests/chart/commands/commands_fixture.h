// Methods that make and change pages, run as authors write them, on a window with a page.
#pragma once

#include <gtest/gtest.h>

#include <set>
#include <sstream>
#include <string>

#include "chart/commands/chart_commands.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/chart_plugin.h"
#include "chart/menus/page_menus.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/values/value_kinds.h"
#include "platform/dialogs/printing.h"
#include "platform/ui/ui_test.h"
#include "tests/data/records/records_fixture.h"
#include "tests/lang/interp/run/record_methods.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/intl_manager.h"
#include "toolbox/views/frames/window.h"

namespace zv {

// Gives a test the language with its chart commands, the firms' records as the selection, and a
// visible window that holds a chart area. SetUp stores the area's reference in the variable page,
// so lines of the language change the same document that Page() answers. Their plugin calls pass
// through gPluginHost to ChartPluginMain and leave the routine's number in gCalled. Answers then
// turns the variables a to l into one string to compare.
class ChartCommandsTest : public WithRecordMethods<RecordsTest> {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    UiTestStart();
    StartLanguage();
    InstallBridge();
    InstallLooks();
    InstallLanguages();
    ToolboxInit(nullptr);
    PMTestSink(TestHomeFolder());
    // A static local is initialised once in a process, so the first test installs the commands and
    // later ones pass over this line.
    [[maybe_unused]] static const bool isInstalled = (InstallChartCommands(), true);
    InstallPageMenus();
    AddPluginNames(DefineBuiltInPlugin("Zv Chart", kChartPlugin, kChartPlugin), 0);
    LoadPluginConstants(CurResFile());
    gPluginHost.CallCommand = [](int16_t command, void** cells, void* result) {
      // Commands count from 1 and the table from 0, so command 1 is commands[0].
      const int16_t routine = gPluginNames.commands[static_cast<size_t>(command - 1)].routine;
      gCalled.insert(routine);
      ChartPluginMain(routine, cells, nullptr, result);
    };
    SelectAllRecords(kFirms);

    window = std::make_unique<VWindow>(nullptr, ToolboxWindow::kDocument, WindowBoxes{});
    window->SetPosition(100, 100, Redraw::kLater);
    window->SetSize(660, 440, Redraw::kLater);
    window->SetVisible(true);
    area = new ChartArea({window->GetWindowRef(), {0, 0, 440, 660}}, {.isWindow = true});
    Set("page", LongValue(area->GetReference()));
    Set("none", LongValue(12345));
  }
  void TearDown() override {
    // Hidden areas and the window have to go while the toolbox still runs, so both come before
    // ToolboxShutdown.
    ChartArea::CloseHidden();
    window.reset();
    PMTestSink("");
    ToolboxShutdown();
    RecordsTest::TearDown();
  }

  // Runs the lines, and answers what they leave in a, b, c...
  static std::string Answers(const std::string& lines) {
    const std::string names = "abcdefghijkl";
    // Empties the variables first, or a value from an earlier call could pass for an answer of
    // these lines.
    for (const char name : names) Set(PView(std::string_view(&name, 1)), OwnedValue());
    const int error = ErrorOf(lines);
    std::ostringstream answers;
    if (error != 0) answers << "stopped by " << error << " ";
    for (const char name : names) {
      const TypedValue& value = Variable(std::string_view(&name, 1));
      // The first undefined variable ends the answer: with a = 3, b = "x" and d = 4 it is "3 'x'",
      // because c is undefined.
      if (value.type == kZvUndefined) break;
      if (name != 'a') answers << " ";
      if (value.type == kZvDate)
        answers << value.date.day << "/" << value.date.month << "/" << value.date.year;
      else if (IsTextType(value.type))
        answers << "'" << TextOf(value) << "'";
      else if (value.type == kZvPicture)
        answers << (value.bytes.size > 0 ? "picture" : "nothing");
      else
        answers << ValueToReal(value);
    }
    return answers.str();
  }
  ChartDocument& Page() const { return area->GetDocument(); }

  std::unique_ptr<VWindow> window;
  ChartArea* area = nullptr;
  static inline std::set<int16_t> gCalled;
};

}  // namespace zv
