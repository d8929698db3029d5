/*
 * Connects the buttons and the menu of a tool palette with the numbers of tools, in both
 * directions: Show marks the current tool, and ToolOf finds the tool of what was hit. A button has
 * the number in its name, such as "tool12". Rows of the menu follow kMenuTools after a title in
 * row 1, so FillMenu, Show and ToolOf all depend on the order of that table.
 */
#include "design/formeditor/tool_buttons.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <string>
#include <string_view>
#include <utility>

#include "forms/model/layout/object_kinds.h"
#include "forms/model/runtime/form_object.h"
#include "lang/values/array_value.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr std::string_view kToolPrefix = "tool";

// The kind serves only to name the row in the menu.
struct MenuTool {
  int16_t tool, kind;
};
constexpr MenuTool kMenuTools[] = {
    {kTabsTool, 31},
    {kComboBoxTool, 27},
    {kHierarchicalPopupTool, 30},
    {kPictureMenuTool, 29},
    {kArrayTool, 25},
    {kHierarchicalListTool, 26},
    {kGroupBoxTool, 8},
    {kBevelButtonTool, 15},
    {kPictureButtonTool, 18},
    {kButtonGridTool, 19},
    {kHighlightButtonTool, 17},
    {kInvisibleButtonTool, 16},
    {kBevelCheckBoxTool, 21},
    {kBevelRadioButtonTool, 23},
    {kRadioPictureTool, 24},
    {kThermometerTool, 33},
    {kDialTool, 32},
    {kRulerTool, 34},
    {kSplitterTool, 36},
    {kRoundRectTool, 2},
    {kOvalTool, 3},
    {kMatrixTool, 9},
    {kAreaTool, 38},
};

// 0: it is no button of a tool.
int16_t ToolOfButton(PView name) {
  if (!name.starts_with(kToolPrefix)) return 0;
  int16_t tool = kSelectTool;
  // When no number follows the prefix, from_chars leaves the variable alone and the result is
  // kSelectTool.
  std::from_chars(name.data() + kToolPrefix.size(), name.data() + name.size(), tool);
  return tool;
}

}  // namespace

std::unique_ptr<DataDrag> MakeToolDrag(VFormObject& object, int32_t) {
  const int16_t tool = ToolOfButton(object.GetRecord().name);
  // Objects that are no tool buttons give null.
  return tool ? std::make_unique<ToolDrag>(tool) : nullptr;
}

void ToolButtons::FillMenu() {
  OwnedValue names;
  InitTextArrayValue(names);
  AppendTextArrayElement(names, GetIndexedString(kMoreToolsText).View());
  for (const MenuTool& tool : kMenuTools) AppendTextArrayElement(names, NameOfKind(tool.kind));
  names.array.current = 1;
  DefineDialogVariable(fDialog, kMenu, std::move(names), true);
}

void ToolButtons::Set(int16_t tool, bool isOn) {
  const std::string button = std::string(kToolPrefix) + std::to_string(tool);
  // Tools that have no button in this dialog are skipped.
  if (DialogVariableExists(fDialog, button)) SetDialogNumVariable(fDialog, button, isOn);
}

void ToolButtons::Show(int16_t tool) {
  // The old button goes off before the new one goes on. The new one is set even if the tool is the
  // same.
  if (fShown != tool) Set(std::exchange(fShown, tool), false);
  Set(tool, true);
  const auto inMenu = std::ranges::find(kMenuTools, tool, &MenuTool::tool);
  // Positions in the table count from 0 and rows from 1, and the title takes the first row, so the
  // first tool is in row 2. A tool outside the menu puts it back on the title.
  const auto position = static_cast<int32_t>(inMenu - std::begin(kMenuTools)) + 2;
  SetDialogNumVariable(fDialog, kMenu, inMenu == std::end(kMenuTools) ? 1 : position);
}

int16_t ToolButtons::ToolOf(PView hitObject) const {
  if (DialogNameEquals(hitObject, kMenu)) {
    // Takes off the same 2 that Show adds. The title gives -1 and so selects kSelectTool.
    const int32_t choice = GetDialogNumVariable(fDialog, kMenu) - 2;
    const bool isTool = choice >= 0 && choice < std::ssize(kMenuTools);
    return isTool ? kMenuTools[choice].tool : int16_t{kSelectTool};
  }
  return ToolOfButton(hitObject);
}

}  // namespace zv
