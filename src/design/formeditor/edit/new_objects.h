// Objects that tools draw. Tools are known by numbers, which buttons, keys and scripts use.
#pragma once

#include <cstdint>
#include <memory>

#include "design/formeditor/layout_editor.h"

namespace zv {

enum EditorTool : int16_t {
  kSelectTool = 10,
  kTextTool = 20,
  kGroupBoxTool = 30,
  kFieldTool = 40,
  kEntryTool = 50,
  kSubformTool = 60,
  kButtonTool = 70,
  kBevelButtonTool = 71,
  kHighlightButtonTool = 72,
  kInvisibleButtonTool = 73,
  kPictureButtonTool = 74,
  kCheckBoxTool = 80,
  kBevelCheckBoxTool = 81,
  kRadioButtonTool = 90,
  kBevelRadioButtonTool = 91,
  kRadioPictureTool = 92,
  kArrayTool = 100,
  kHierarchicalListTool = 101,
  kListBoxTool = 102,
  kComboBoxTool = 110,
  kPopupTool = 111,
  kHierarchicalPopupTool = 112,
  kPictureMenuTool = 113,
  kTabsTool = 120,
  kAreaTool = 130,
  kButtonGridTool = 140,
  kThermometerTool = 150,
  kDialTool = 151,
  kRulerTool = 152,
  kSplitterTool = 160,
  kRectangleTool = 170,
  kLineTool = 171,
  kRoundRectTool = 172,
  kOvalTool = 173,
  kMatrixTool = 174,
  kEntryOrderTool = 180,
  kZoomTool = 181,
  kHandTool = 182,
};

TextLook UsualText();  // as most forms have them
// As new objects do: one that is true or false as a box with its name.
void ShowField(FieldObject& object, TableDefinition table, int16_t field);
// With its title, name and look, as new objects have them. Null: the tool draws none.
std::unique_ptr<LayoutObject> NewObjectOfTool(int16_t tool, const LayoutEditor& editor);
// In its place, with the settings of the user's template. An empty rectangle: the usual size, from
// its corner on.
std::unique_ptr<LayoutObject> FitNewObject(std::unique_ptr<LayoutObject> object, Rect bounds);
// The same as a part of the form, in front of all others and selected.
ObjectKey InsertNewObject(LayoutEditor& editor, std::unique_ptr<LayoutObject> object, Rect bounds);

}  // namespace zv
