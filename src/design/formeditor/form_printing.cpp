/*
 * The form is drawn once into a picture, and that picture is printed in pieces, one sheet after
 * another, each shifted so that its part falls into the printable area. PrintDesign owns the print
 * job around this: it begins the job, puts the form's paper into the job's record, lets the user
 * confirm, and ends it. DesignPrinter holds the picture, the title, the marker lines and the
 * running sheet number.
 */
#include "design/formeditor/form_printing.h"

#include <algorithm>
#include <string>
#include <utility>

#include "design/formeditor/edit/marker_lines.h"
#include "design/formeditor/form_paper.h"
#include "forms/model/layout/form_preview.h"
#include "platform/draw/draw_picture.h"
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

// Kept free at the top of each sheet; the line of the head, 16 below the top, lies within it.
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

// As it shows on the screen: on paper buttons have no looks.
class DesignPrinter {
 public:
  DesignPrinter(OwnedHandle picture, PView title, std::vector<MarkerLine> lines)
      : fPicture(std::move(picture)), fTitle(title), fLines(std::move(lines)) {}

  // Row by row; false: stopped.
  bool Print(const Rect& sheet) {
    Rect whole{};
    QDGetPictureBounds(Picture(), &whole);
    // The least of 10 keeps both steps above zero, without which the loops below would never end.
    const int32_t width = std::max(sheet.right - sheet.left, 10);
    const int32_t height = std::max(sheet.bottom - sheet.top - kHeadHeight, 10);
    // A form 1000 wide and 1500 high on a sheet of 600 by 824 has 800 left below the head: v takes
    // 0 and 800, h takes 0 and 600, which makes four sheets, the upper two first.
    for (int32_t v = 0; v < whole.bottom - whole.top; v += height)
      for (int32_t h = 0; h < whole.right - whole.left; h += width)
        if (!PrintSheet(sheet, whole, h, v)) return false;
    return true;
  }

 private:
  PicHandle Picture() const { return reinterpret_cast<PicHandle>(fPicture.get()); }

  // The place comes by value, because it is moved below and the next sheet must start again from
  // the bounds of the picture.
  bool PrintSheet(const Rect& sheet, Rect place, int32_t h, int32_t v) {
    if (!PrintPageBegin()) return false;
    DrawHead(sheet, ++fNumber, fTitle);
    {
      // Cuts the picture to the area below the head, where its other parts would run over it. The
      // block ends before the page does, so the old clip is back by then.
      ClipSaver clip;
      Rect area = sheet;
      area.top = static_cast<int16_t>(area.top + kHeadHeight);
      clip.ClipTo(area);
      // Moves the whole picture so that the point at h, v lands in the corner of the area: with
      // the area at 20, h at 600 and the picture at 0, its left edge goes to -580.
      OffsetRect(&place, ClampToPort(area.left - h - place.left),
                 ClampToPort(area.top - v - place.top));
      DrawPicture(Picture(), &place);
      DrawLines(place);
    }
    PrintPageEnd();
    // Asked only after the page is closed, so that each page begun is also ended when the user
    // stops.
    return !GetPrintProgress().isStopped;
  }

  void DrawLines(const Rect& form) const {
    Pattern dotted;
    PenPat(GetQDGlobalsGray(&dotted));
    // The lines count from the top of the form, which has moved with the picture; those of other
    // sheets are clipped away.
    for (const MarkerLine& line : fLines) {
      const int16_t v = ClampToPort(form.top + line.place);
      MoveTo(form.left, v);
      LineTo(form.right, v);
    }
    PenNormal();
  }

  const OwnedHandle fPicture;
  const PStr<255> fTitle;
  const std::vector<MarkerLine> fLines;
  int fNumber = 0;
};

}  // namespace

void PrintDesign(const LayoutEditor& editor, const EditorDisplay& display, WindowRef window) {
  const LayoutView view{.table = editor.GetTable(), .texts = display.texts, .isForEditing = true};
  OwnedHandle picture = DrawFormPreview(editor.GetForm(), view, editor.GetPageNumber());
  // The picture is tested first, so that a form that can't be drawn begins no job that would have
  // to be ended.
  if (!picture || BeginPrintJob() != 0) return;
  PrintRecord& record = GetJobPrintRecord();
  // Written through the reference into the job itself, before the dialog, which so opens with the
  // form's paper. The printable area is read from the same record afterwards.
  record = PrintRecordOf(editor);
  SetPrintJobNameFromWindow(window);
  if (PrintDialogAndBegin(record)) {
    Str255 title;
    GetWTitle(window, title);
    // Marker lines are printed only if the editor shows them, and never for page 0.
    const bool hasLines =
        display.bands && HasMarkers(editor.GetEntry()) && editor.GetPageNumber() != 0;
    DesignPrinter(std::move(picture), PView(title),
                  hasLines ? ListMarkerLines(editor.GetEntry()) : std::vector<MarkerLine>())
        .Print(GetPrintableRect(record));
    FinishPrintJob();
  }
  // Belongs to BeginPrintJob and is reached even if the user declines the dialog; FinishPrintJob
  // runs only for printing that has begun.
  EndPrintJob();
}

}  // namespace zv
