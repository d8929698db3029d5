#include "design/formeditor/form_printing.h"

#include <algorithm>
#include <string>

#include "forms/model/layout/form_preview.h"
#include "forms/model/layout/object_places.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_windows.h"
#include "shell/printing/print_job.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

constexpr int16_t kHeadHeight = 24;

// "1  Form: Entry", with a line below.
void DrawHead(const Rect& sheet, int number, PView title) {
  constexpr int16_t kFont = 1, kSize = 9, kBaseline = 12, kLine = 16;
  const FontSaver font;
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  SetTextFont(kFont);
  TextSize(kSize);
  TextFace(0);
  MoveTo(sheet.left, static_cast<int16_t>(sheet.top + kBaseline));
  DrawString(PStr<255>(std::to_string(number) + "  " + std::string(title)));
  PenNormal();
  MoveTo(sheet.left, static_cast<int16_t>(sheet.top + kLine));
  LineTo(sheet.right, static_cast<int16_t>(sheet.top + kLine));
}

struct Extent {
  int32_t width = 1, height = 1;
};

// Of all that the page shows.
Extent ExtentOf(const LayoutEditor& editor) {
  Extent extent;
  const auto add = [&](const PageObjects& objects) {
    for (const ObjectRef& object : objects) {
      const Rect bounds = NormalisedBounds(*object);
      extent.width = std::max<int32_t>(extent.width, bounds.right);
      extent.height = std::max<int32_t>(extent.height, bounds.bottom);
    }
  };
  add(editor.GetForm().pages[0]);
  add(editor.GetPageObjects());
  return extent;
}

class DesignPrinter {
 public:
  DesignPrinter(const LayoutEditor& editor, FormEditorViewMode texts, PView title)
      : fEditor(editor), fTexts(texts), fTitle(title) {}

  // Row by row; false: stopped.
  bool Print(const Rect& sheet) {
    const Extent whole = ExtentOf(fEditor);
    const int32_t width = std::max(sheet.right - sheet.left, 10);
    const int32_t height = std::max(sheet.bottom - sheet.top - kHeadHeight, 10);
    for (int32_t v = 0; v < whole.height; v += height)
      for (int32_t h = 0; h < whole.width; h += width)
        if (!PrintSheet(sheet, h, v)) return false;
    return true;
  }

 private:
  bool PrintSheet(const Rect& sheet, int32_t h, int32_t v) {
    if (!PrintPageBegin()) return false;
    DrawHead(sheet, ++fNumber, fTitle);
    {
      ClipSaver clip;
      Rect area = sheet;
      area.top = static_cast<int16_t>(area.top + kHeadHeight);
      clip.ClipTo(area);
      const LayoutView view{.table = fEditor.GetTable(),
                            .texts = fTexts,
                            .isForEditing = true,
                            .origin = {ClampToPort(area.top - v), ClampToPort(area.left - h)}};
      DrawFormPage(fEditor.GetForm(), view, fEditor.GetPageNumber());
    }
    PrintPageEnd();
    return !GetPrintProgress().isStopped;
  }

  const LayoutEditor& fEditor;
  const FormEditorViewMode fTexts;
  const PStr<255> fTitle;
  int fNumber = 0;
};

}  // namespace

void PrintDesign(const LayoutEditor& editor, FormEditorViewMode texts, WindowRef window) {
  if (BeginPrintJob() != 0) return;
  LoadFormPrintSettings(editor.GetEntry());
  SetPrintJobNameFromWindow(window);
  PrintRecord& record = GetJobPrintRecord();
  if (PrintDialogAndBegin(record)) {
    Str255 title;
    GetWTitle(window, title);
    DesignPrinter(editor, texts, PView(title)).Print(GetPrintableRect(record));
    EndPrintDocument();
  }
  EndPrintJob();
}

}  // namespace zv
