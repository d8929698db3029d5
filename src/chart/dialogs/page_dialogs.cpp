/*
 * Runs small modal dialogs over a chart page and works out where a part of the page stands on
 * screen. Those that edit the page hold a ChartChange as long as they live: a new choice calls
 * Begin, which first puts the page back, then edits and calls Show. Cancel gives the change up;
 * otherwise it is kept when the dialog is destroyed. These dialogs only refer to the document, so
 * the functions that run them hold a shared pointer that outlives the dialog. Font size and line
 * width merely pass a number through and write it back on OK.
 */
#include "chart/dialogs/page_dialogs.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/page_extent.h"
#include "chart/drawing/options/chart_dialog.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/files/page_files.h"
#include "lang/interp/values/dialog_arrays.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialog_class.h"
#include "toolbox/core/number_format.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

void RedrawArea(DialogContext& dialog, PView name) {
  Rect area;
  const WindowRef window = dialog.form ? dialog.form->GetWindow() : nullptr;
  if (window && FindDialogObjectByName(dialog, name, area)) InvalWindowRect(window, &area);
}

// Of the selection.
Rect PlaceOfSelection(const ChartArea& area) {
  const ChartObjectList selected = area.GetDocument().GetSelected();
  return selected.empty() ? Rect{} : PlaceOnScreen(area, ExtentOf(selected));
}

// --- One number ---

class NumberDialog : public ADialZv {
 public:
  NumberDialog(const char* form, const char* entry, double number)
      : ADialZv(form), fEntry(entry), fNumber(number) {}

  double GetNumber() const { return fNumber; }

 protected:
  virtual void NumberChanged() {}

  void InitObjects() override {
    SetDialogRealVariable(Context(), fEntry, fNumber);
    SelectEditedText(Context());
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.cancelled) Take();
    return 1;
  }
  void HandleDialogEvent(PView, int32_t) override { Take(); }

 private:
  // What is being typed counts at once.
  void Take() {
    PStr<255> typed;
    const bool isEdited = GetEditedText(fEntry, typed);
    const double number = isEdited ? ParseReal(typed) : GetDialogRealVariable(Context(), fEntry);
    // A text that gives no finite number leaves the last good one. An equal number isn't reported,
    // so NumberChanged runs once for each new value.
    if (!std::isfinite(number) || number == fNumber) return;
    fNumber = number;
    NumberChanged();
  }

  const char* const fEntry;
  double fNumber;
};

class CornersDialog final : public NumberDialog {
 public:
  CornersDialog(ChartArea& area, double radius)
      : NumberDialog("ct_RoundCorners", "vRound", radius),
        fPlace(PlaceOfSelection(area)),
        fPage(area.GetDocument()),
        fChange(fPage, ChartUndoKind::kLooks) {}

  LookValue GetRadius() const {
    constexpr double kMostRadius = 100;
    // The entry is free text, so the range is kept here: 150 counts as 100, -3 as 0. The result is
    // in page units, not in pixels.
    return {.number = std::lround(std::clamp(GetNumber(), 0.0, kMostRadius) * kUnitsPerPixel)};
  }

 private:
  void BeforeOpen() override {
    ServeDialogArea(Context(), "us1", [this](const AreaPlace& place, ZvEvent event) {
      if (event.what == kZvAreaUpdate) DrawCorner(place.rect);
      return event;
    });
  }
  void InitObjects() override {
    NumberDialog::InitObjects();
    EnableVariable("us1", false);  // a picture has no use for keys
    MoveDialogBeside(Context(), fPlace);
  }
  void NumberChanged() override {
    // Without a selection there is nothing to edit: the sample alone shows the radius, and
    // RunRoundCornersDialog stores it after OK.
    if (!fPage.GetSelection().empty()) {
      // Begin takes back what was typed before, so 1 and then 12 leaves a single edit of the
      // original looks.
      fChange.Begin();
      SetLook(fPage, Look::kCornerRadius, GetRadius());
      fChange.Show();
    }
    RedrawArea(Context(), "us1");
  }
  void AfterClose(bool cancelled) override {
    if (cancelled) fChange.GiveUp();
  }
  void DrawCorner(Rect place) const {
    ClipSaver clip;
    clip.ClipTo(place);
    const StPortColors plain(kBlackRGB, kWhiteRGB);
    EraseRect(&place);
    InsetRect(&place, 6, 6);
    // FrameRoundRect wants the width and height of the whole corner oval, twice the radius: 10
    // pixels give 20.
    const auto diameter = static_cast<int16_t>(2 * GetRadius().number / kUnitsPerPixel);
    PenNormal();
    FrameRoundRect(&place, diameter, diameter);
  }

  const Rect fPlace;
  ChartDocument& fPage;
  ChartChange fChange;
};

// --- Aligning ---

class AlignDialog final : public ADialZv {
 public:
  explicit AlignDialog(ChartArea& area)
      : ADialZv("ct_AlignObjects"),
        fPlace(PlaceOfSelection(area)),
        fPage(area.GetDocument()),
        fChange(fPage, ChartUndoKind::kAlign) {}

 private:
  void InitObjects() override { MoveDialogBeside(Context(), fPlace); }
  // Nothing is chosen at first. What would take an object off the page isn't done.
  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    const int32_t across = Chosen("h"), down = Chosen("v");
    // Both groups give 0 until something is chosen, as fAcross and fDown do at first, so a hit
    // before that edits nothing.
    if (across == fAcross && down == fDown) return 1;
    fAcross = across;
    fDown = down;
    // Each alignment starts from the places the objects had when the dialog opened; a second
    // choice isn't applied on top of the first.
    fChange.Begin();
    fPage.AlignObjects(across, down);
    fChange.Show();
    return 1;
  }
  void AfterClose(bool cancelled) override {
    if (cancelled) fChange.GiveUp();
  }
  int32_t Chosen(const char* group) {
    for (int32_t i = 1; i <= 3; ++i)
      if (GetDialogNumVariable(Context(), group + std::to_string(i)) != 0) return i;
    return 0;
  }

  const Rect fPlace;
  ChartDocument& fPage;
  ChartChange fChange;
  int32_t fAcross = 0, fDown = 0;
};

// --- The page ---

// In the order of the list.
constexpr int16_t kKinds[] = {kAreaChart,        kColumnChart,  kPictureChart, kLineChart,
                              kPlainLineChart,   kPieChart,     kPolarChart,   kPointChart,
                              kColumnsInSpace,   kLinesInSpace, kAreasInSpace, kSurfaceInSpace,
                              kTrianglesInSpace, kSpikesInSpace};

// Width and height change the page at once through fChange. The alerts, the print order and the
// chart kind are written past it, where Cancel couldn't take them back, so they wait until the
// dialog ends with OK.
class PageSettingsDialog final : public ADialZv {
 public:
  explicit PageSettingsDialog(ChartDocument& page)
      : ADialZv("ct_Preferences"),
        fPage(page),
        fChange(page, ChartUndoKind::kPageSize),
        fWidth(page.GetSize().extent.Width()),
        fHeight(page.GetSize().extent.Height()) {}

 private:
  static constexpr int16_t kCell = 12;

  void BeforeOpen() override {
    ServeDialogArea(Context(), "us1", [this](const AreaPlace& place, ZvEvent event) {
      if (event.what == kZvAreaUpdate) DrawSheets(place.rect);
      if (event.what == kZvAreaMouseDown) ChooseSheets(place, event.where);
      return event;
    });
  }
  void InitObjects() override {
    constexpr int16_t kKindMenu = 14555;
    const PageSettings& settings = fPage.settings;
    FillTextArrayFromMenu(*Context().variables, "vList", kKindMenu);
    const auto kind = std::ranges::find(kKinds, settings.chartKind);
    // Items count from 1: the third kind in kKinds is item 3. A kind that isn't in the list gives
    // item 0.
    SetDialogNumVariable(
        Context(), "vList",
        kind == std::end(kKinds) ? 0 : static_cast<int32_t>(kind - std::begin(kKinds)) + 1);
    SetDialogNumVariable(Context(), "vAlert", settings.alerts);
    SetDialogNumVariable(Context(), "vPrintH", settings.printsAcrossFirst);
    SetDialogNumVariable(Context(), "vPrintV", !settings.printsAcrossFirst);
    ShowSize();
  }
  void ShowSize() {
    BeginDialogUpdate(Context());
    SetDialogNumVariable(Context(), "vWidth", PixelsOfUnits(fWidth));
    SetDialogNumVariable(Context(), "vHeight", PixelsOfUnits(fHeight));
    EndDialogUpdate(Context());
    RedrawArea(Context(), "us1");
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (hit.cancelled) return 0;
    const int32_t width = GetDialogNumVariable(Context(), "vWidth"),
                  height = GetDialogNumVariable(Context(), "vHeight");
    // Compared in pixels, as shown: a size with a fraction of a pixel would otherwise count as
    // changed, and be rounded, at the first hit on something else.
    if (width != PixelsOfUnits(fWidth) || height != PixelsOfUnits(fHeight))
      SetSize(int64_t{width} * kUnitsPerPixel, int64_t{height} * kUnitsPerPixel);
    if (hit.ended) TakeSettings();
    return 1;
  }
  // No smaller than the objects reach.
  void SetSize(int64_t width, int64_t height) {
    fChange.Begin();
    PageFormat& format = fChange.EditSize();
    // The page may come out larger than asked for, so the numbers are read back from the format
    // and ShowSize corrects the fields.
    SetExtent(format, width, height, fPage.GetObjects());
    fWidth = format.extent.Width();
    fHeight = format.extent.Height();
    fChange.Show();
    ShowSize();
  }
  void TakeSettings() {
    PageSettings& settings = fPage.settings;
    const bool alerts = GetDialogNumVariable(Context(), "vAlert") != 0,
               acrossFirst = GetDialogNumVariable(Context(), "vPrintH") != 0;
    // A negative item becomes a huge size_t and fails the test below, as 0 does; both leave the
    // kind as it is.
    const auto kind = static_cast<size_t>(GetDialogNumVariable(Context(), "vList"));
    const int16_t chartKind =
        kind >= 1 && kind <= std::size(kKinds) ? kKinds[kind - 1] : settings.chartKind;
    const bool isSame = settings.alerts == alerts && settings.printsAcrossFirst == acrossFirst &&
                        settings.chartKind == chartKind;
    settings.alerts = alerts;
    settings.printsAcrossFirst = acrossFirst;
    settings.chartKind = chartKind;
    if (!isSame) fPage.MarkChanged();
  }
  void AfterClose(bool cancelled) override {
    if (cancelled) fChange.GiveUp();
  }

  // --- The sheets, each a cell. A press takes as many as there are up to the mouse. ---

  void DrawSheets(const Rect& place) const {
    constexpr RGBColor kGrey{0xC0C0, 0xC0C0, 0xC0C0}, kLine{0x8080, 0x8080, 0x8080};
    ClipSaver clip;
    clip.ClipTo(place);
    {
      const StPortColors desk(kGrey, kWhiteRGB);
      PaintRect(&place);
    }
    const PageFormat& format = fPage.GetSize();
    // In sheets, with fractions: 2.5 sheets make paper 30 pixels wide, with edges after 12 and 24.
    // The loops below stop at the last whole sheet.
    const double across = double(fWidth) / format.width, down = double(fHeight) / format.height;
    const auto right = static_cast<int16_t>(place.left + std::lround(across * kCell)),
               bottom = static_cast<int16_t>(place.top + std::lround(down * kCell));
    const Rect paper{place.top, place.left, bottom, right};
    const StPortColors plain(kLine, kWhiteRGB);
    EraseRect(&paper);
    PenNormal();
    for (int32_t i = 1; i <= across; ++i) DrawEdge(place.left + i * kCell, paper, true);
    for (int32_t i = 1; i <= down; ++i) DrawEdge(place.top + i * kCell, paper, false);
    FrameRect(&paper);
  }
  static void DrawEdge(int32_t at, const Rect& paper, bool isUpright) {
    // The last pixel inside the cell. At the end of a whole number of sheets the line thus falls
    // on the frame: 2 sheets are 24 pixels wide, and both lines are at 23.
    const auto edge = static_cast<int16_t>(at - 1);
    MoveTo(isUpright ? edge : paper.left, isUpright ? paper.top : edge);
    LineTo(isUpright ? edge : static_cast<int16_t>(paper.right - 1),
           isUpright ? static_cast<int16_t>(paper.bottom - 1) : edge);
  }
  void ChooseSheets(const AreaPlace& place, ZvPoint at) {
    const PageFormat& format = fPage.GetSize();
    // Cells count from 1: a press 30 pixels from the left is in the third, 30 / 12 + 1, and asks
    // for three sheets across.
    const int32_t across = (at.h - place.rect.left) / kCell + 1,
                  down = (at.v - place.rect.top) / kCell + 1;
    SetSize(int64_t{across} * format.width, int64_t{down} * format.height);
  }

  ChartDocument& fPage;
  ChartChange fChange;
  int64_t fWidth, fHeight;
};

class AboutDialog final : public ADialZv {
 public:
  AboutDialog() : ADialZv("ct_About") {}

 private:
  int32_t HandleHit(DialogHit&) override { return 1; }
};

}  // namespace

Rect PlaceOnScreen(const ChartArea& area, const DocRect& onPage) {
  if (!area.GetContentView()) return {};
  VCanvas& canvas = area.GetCanvas();
  const VRect inView = canvas.ToView(area.ToPage(onPage));
  int32_t h = 0, v = 0;
  canvas.GetOrigin(h, v);
  const Rect window = GetWindowGlobalBounds(canvas.GetWindowRef());
  // Rect holds 16-bit numbers, while a part of a large or enlarged page can reach far beyond them.
  // Each edge is clamped on its own, so 100 + 40000 becomes 32767 instead of turning negative.
  const auto place = [](int64_t start, int64_t offset) {
    return static_cast<int16_t>(std::clamp<int64_t>(start + offset, INT16_MIN, INT16_MAX));
  };
  const Rect whole{place(window.top, v + inView.GetY()), place(window.left, h + inView.GetX()),
                   place(window.top, v + inView.GetY() + inView.GetHeight()),
                   place(window.left, h + inView.GetX() + inView.GetWidth())};
  Rect seen{};
  return SectRect(&whole, &window, &seen) ? seen : Rect{};
}

void RunRoundCornersDialog(ChartArea& area) {
  // Keeps the page for the dialog and for SetLook after it, even if the area goes while the dialog
  // is open.
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  // Objects with different radii have no common one, so the dialog begins with the default. OK
  // with that number unchanged edits none of them.
  const CommonLook common = GetCommonLook(page->GetSelected(), Look::kCornerRadius);
  const LookValue before = common.state == CommonLook::kOne
                               ? common.value
                               : GetDefaultLook(page->settings, Look::kCornerRadius);
  CornersDialog dialog(area, PixelsOfUnits(before.number));
  if (dialog.DoModal() != 0 && page->GetSelection().empty())
    SetLook(*page, Look::kCornerRadius, dialog.GetRadius());
}

void RunAlignDialog(ChartArea& area) {
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  // The dialog is a temporary that goes at the end of this statement; its change is kept there,
  // while the page still lives.
  AlignDialog(area).DoModal();
}

void RunPageSettingsDialog(ChartArea& area) {
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  PageSettingsDialog(*page).DoModal();
}

bool RunFontSizeDialog(int64_t& points) {
  constexpr double kLeast = 4, kMost = 255;
  NumberDialog dialog("ct_FontSize", "vSize", static_cast<double>(points));
  if (dialog.DoModal() == 0) return false;
  // Whole points only: 10.5 gives 11, and 2 is raised to 4.
  points = std::lround(std::clamp(dialog.GetNumber(), kLeast, kMost));
  return true;
}

// In quarters of a point.
bool RunLineWidthDialog(int64_t& units) {
  constexpr double kMost = 30;
  NumberDialog dialog("ct_LineWidth", "vWidth", static_cast<double>(units) / kPixelWidth);
  if (dialog.DoModal() == 0) return false;
  // At least one hairline, then rounded to whole ones: a width of 5.2 hairlines becomes 5.
  const double points = std::clamp(dialog.GetNumber(), double(kHairline) / kPixelWidth, kMost);
  units = std::lround(points * kPixelWidth / kHairline) * kHairline;
  return true;
}

void RunAboutChartsDialog() { AboutDialog().DoModal(); }

}  // namespace zv
