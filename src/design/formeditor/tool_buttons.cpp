#include "design/formeditor/tool_buttons.h"

#include <charconv>
#include <string>
#include <string_view>
#include <utility>

namespace zv {
namespace {

constexpr std::string_view kToolPrefix = "tool";

}  // namespace

void ToolButtons::Set(int16_t tool, bool isOn) {
  const std::string button = std::string(kToolPrefix) + std::to_string(tool);
  if (DialogVariableExists(fDialog, button)) SetDialogNumVariable(fDialog, button, isOn);
}

void ToolButtons::Show(int16_t tool) {
  if (fShown != tool) Set(std::exchange(fShown, tool), false);
  Set(tool, true);
}

int16_t ToolButtons::ToolOf(PView hitObject) {
  if (!hitObject.starts_with(kToolPrefix)) return 0;
  int16_t tool = kSelectTool;
  std::from_chars(hitObject.data() + kToolPrefix.size(), hitObject.data() + hitObject.size(), tool);
  return tool;
}

}  // namespace zv
