// The tools of the label editor, and the areas in which patterns, colours and widths are chosen.
#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "labels/label_design.h"
#include "shell/dialog_class.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

// Commands that the dialog gets: this one, whose parameter is that of a drawing tool, and above it
// one for each tool.
constexpr int32_t kLabelToolCommands = 1000;

class LabelToolBar final : public VPlugIn {
 public:
  LabelToolBar(const AreaPlace& place, LabelDesign& design, MessageTarget* dialog);

  void ShowTool();  // that is in hand
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;

 private:
  void PlaceButtons();  // closer together when there is little room

  LabelDesign& fDesign;
};

// Null: the name is none of theirs.
VPlugIn* NewLookChooser(std::string_view area, const AreaPlace& place, LabelDesign& design,
                        MessageTarget* dialog);
void ShowLookChoosers(ADialZv& dialog, const LabelLook& look);
// What the user has chosen with this command goes into the look. None: it is none of theirs.
std::optional<LabelProperty> TakeLookChoice(ADialZv& dialog, int32_t command, LabelLook& look);

}  // namespace zv
