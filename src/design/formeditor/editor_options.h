// What designers have chosen for the form editor: in the preferences for all forms, and in the
// database for each form that they have worked on.
#pragma once

#include <cstdint>
#include <optional>

#include "forms/model/layout/layout_drawing.h"
#include "platform/draw/draw_types.h"
#include "toolbox/views/canvas/canvas_ruler.h"

namespace zv {

// What the editor marks on each object.
enum ObjectMark : uint8_t {
  kMethodMark = 0x01,
  kTipMark = 0x02,
  kOrderMark = 0x04,
  kResizingMark = 0x08,
  kLayerMark = 0x10,
  kActionMark = 0x20,
  kStyleMark = 0x40,
  kFilterMark = 0x80,
};

// What shows besides the objects of the page.
struct EditorDisplay {
  bool inheritedForm = true, backgroundPage = true;
  bool pageBreaks = true, rulers = true;
  bool bands = true, bandLabels = true;  // the lines of lists, and what they can be dragged by
  bool margin = true;                    // of the desk around the form
  bool entryOrder = false;               // a number on each object that users reach
  bool hiddenColumns = true;             // of list boxes; not kept, so that nobody misses them
  uint8_t marks = 0;                     // ObjectMark
  CanvasUnit unit = CanvasUnit::kPoints;
  FormEditorViewMode texts = FormEditorViewMode::kResolved;  // labels by the names of their fields
};

struct FormEditorOptions {
  bool snaps = true;
  int16_t step = 20;      // of the arrow keys with Shift, and of duplicates
  RGBColor bandColour{};  // of the lines of lists
  EditorDisplay display;  // of a form that its designer opens for the first time
};
// In the menus that choose one of the marks: 1 is none.
uint8_t MarksOfChoice(int32_t choice);
int32_t ChoiceOfMarks(uint8_t marks);

const FormEditorOptions& GetFormEditorOptions();
void SetFormEditorOptions(const FormEditorOptions& options);  // open editors follow

struct FormWindowState {
  Rect content{};  // of the window, on the screen; empty: the usual one
  EditorDisplay display;
};
// As the current user has left the form.
FormWindowState ReadFormWindowState(int16_t form);
void SaveFormWindowState(int16_t form, const FormWindowState& state);

void InstallFormPreferences();  // their page

}  // namespace zv
