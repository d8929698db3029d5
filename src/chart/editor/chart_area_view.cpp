// What an area shows: the page, and all that stands around it.
#include "chart/editor/chart_area.h"

#include <algorithm>
#include <cmath>

#include "chart/document/objects/attached_charts.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/editor/tools/text_editing.h"
#include "chart/editor/view/menu_strip.h"
#include "chart/editor/view/page_button.h"
#include "chart/editor/view/page_ruler.h"
#include "chart/editor/view/tool_strip.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/frame_places.h"

namespace zv {

// --- The view ---

VCanvas& ChartArea::GetCanvas() const {
  // The cast isn't checked and needs a content view, so whoever calls this has to know that there
  // is one.
  return static_cast<VCanvasScroller*>(GetContentView())->GetCanvas();
}

// In forms; windows have theirs.
int32_t ChartArea::FrameWidth() const {
  return fDocument->settings.framesArea && !IsOwnWindow() ? 1 : 0;
}

// The edge is drawn after everything else, in the one pixel that LayoutStrips and Layout keep free
// by way of FrameWidth.
void ChartArea::Draw(VPainter& painter) {
  constexpr int32_t kEdge = 0xB0B0B0;
  VPlugIn::Draw(painter);
  if (!fTools || FrameWidth() == 0) return;
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineWidth(1);
  painter.SetLineColor(kEdge);
  painter.FrameRect(VRect(0, 0, fWidth, fHeight));
}

// Menus and tools, one below the other. Answers where the page can begin.
int32_t ChartArea::LayoutStrips() {
  const PageSettings& settings = fDocument->settings;
  // With the large window open the menus go and the tools show, whatever the settings say.
  const bool hasMenus = fMenus && settings.showsMenuBar && !GetLargeWindow(),
             hasTools = settings.showsTools || settings.showsChartButton || GetLargeWindow();
  const int32_t frame = FrameWidth();
  int32_t top = frame;
  // A hidden strip gets no height and leaves top where it was, so the next one moves up. With a
  // frame of 1 and menus 20 high, the tools begin at 21, and without menus at 1.
  const auto place = [&](VView* strip, bool isShown, int32_t height) {
    if (!strip) return;
    strip->SetVisible(isShown);
    strip->SetPosition(frame, top, Redraw::kLater);
    strip->SetSize(fWidth - 2 * frame, isShown ? height : 0, Redraw::kLater);
    if (isShown) top += height;
  };
  place(fMenus, hasMenus, fMenus ? fMenus->GetStripHeight() : 0);
  place(fTools, hasTools, ToolStrip::kHeight);
  return top;
}

// Works from top to bottom, with top as the line below all that is placed so far: strips, level
// ruler, then upright ruler and page side by side. Zoom and attached charts come last, because
// they depend on the size the page gets here.
void ChartArea::Layout() {
  if (fButton) fButton->SetSize(fWidth, fHeight, Redraw::kLater);
  VFrame* content = GetContentView();
  if (!fTools || !content) return;
  const PageSettings& settings = fDocument->settings;
  int32_t top = LayoutStrips();
  const int32_t frame = FrameWidth(), right = fWidth - frame, bottom = fHeight - frame,
                left = frame + (settings.showsVerticalRuler ? PageRuler::kWidth : 0);
  fRuler->SetVisible(settings.showsHorizontalRuler);
  fRuler->SetPosition(left, top, Redraw::kLater);
  fRuler->SetSize(right - left, PageRuler::kHeight, Redraw::kLater);
  fRulerOrigin->SetVisible(settings.showsHorizontalRuler && settings.showsVerticalRuler);
  fRulerOrigin->SetPosition(frame, top, Redraw::kLater);
  fRulerOrigin->SetSize(PageRuler::kWidth, PageRuler::kHeight, Redraw::kLater);
  // Only now, as the level ruler and the square in the corner share the line above the page.
  if (settings.showsHorizontalRuler) top += PageRuler::kHeight;
  fUprightRuler->SetVisible(settings.showsVerticalRuler);
  fUprightRuler->SetPosition(frame, top, Redraw::kLater);
  // In a low area the strips can reach below the bottom: with bottom at 39 and top at 60 the
  // height would be -21, so it becomes 0.
  fUprightRuler->SetSize(PageRuler::kWidth, std::max(bottom - top, 0), Redraw::kLater);
  GetScroller().ShowBars(settings.showsHorizontalBar || settings.showsVerticalBar);
  content->SetPosition(left, top, Redraw::kLater);
  content->SetSize(right - left, std::max(bottom - top, 0), Redraw::kLater);
  if (settings.fitsZoom) FitZoom();
  // After FitZoom, since the shown area changes with the zoom.
  FitAttachedCharts(*fDocument, kChartFillsView, GetShownArea());
}

void ChartArea::LayoutPage() {
  if (!GetContentView()) return;
  const PageSettings& settings = fDocument->settings;
  CanvasSettings canvas = GetCanvas().GetSettings();
  // A grid step of less than a pixel would round to 0, so the canvas gets at least 1.
  canvas.gridStep = std::max<int32_t>(PixelsOfUnits(settings.gridStep), 1);
  GetCanvas().SetSettings(canvas);
  Layout();
  Refresh(Redraw::kLater);
}

// None: it is for the first time, or what is selected wouldn't show there.
std::optional<VPoint> ChartArea::CornerAtZoom(double zoom) {
  const VCanvas& canvas = GetCanvas();
  const VPoint corner = canvas.ToPage(VPoint(0, 0));
  // A corner other than the one left by the last zoom means that the page has been scrolled since,
  // and the remembered corners no longer fit. Without scrolling, going from 1 to 2 and back to 1
  // finds the first corner again.
  if (!(corner == fCornerNow)) fCornerAtZoom.clear();
  fCornerAtZoom[canvas.GetZoom()] = corner;
  const auto found = fCornerAtZoom.find(zoom);
  if (found == fCornerAtZoom.end()) return {};
  const ChartObjectList selected = fDocument->GetSelected();
  // The view's size in page pixels at the new zoom: 600 pixels on screen show 300 of the page at
  // zoom 2. A selection must overlap this rectangle for the remembered corner to be used.
  VRect shown(found->second.GetX(), found->second.GetY(),
              static_cast<int32_t>(canvas.GetWidth() / zoom),
              static_cast<int32_t>(canvas.GetHeight() / zoom));
  shown &= ToPage(ExtentOf(selected));
  return selected.empty() || !shown.IsEmpty() ? std::optional(found->second) : std::nullopt;
}

void ChartArea::ShowWholePage() {
  fDocument->settings.fitsZoom = true;
  FitZoom();
}

// Takes the smaller of the two ratios, so the page fits both ways, within the limits. A view 640
// wide with a margin of 20 has room for 600, so a page of 1200 gives 0.5.
void ChartArea::FitZoom() {
  VCanvas& canvas = GetCanvas();
  const VRect page = GetPage();
  const int32_t desk = canvas.GetSettings().margin;
  constexpr double kLeast = 1.0 / 16, kMost = 8;
  const auto fits = [&](int32_t room, int32_t length) {
    return double(room - 2 * desk) / std::max(length, 1);
  };
  const double zoom = std::clamp(std::min(fits(canvas.GetWidth(), page.GetWidth()),
                                          fits(canvas.GetHeight(), page.GetHeight())),
                                 kLeast, kMost);
  // Layout calls this each time while fitsZoom is set. Leaving here when nothing changes keeps a
  // text open that is being written.
  if (zoom == canvas.GetZoom()) return;
  EndText();
  canvas.SetZoom(zoom, VPoint(0, 0), VPoint(desk, desk));
  ZoomChanged();
}

void ChartArea::ZoomChanged() {
  const double zoom = GetCanvas().GetZoom();
  // Kept as a fixed number with 16 bits of fraction: 1.5 becomes 98304. PageReplaced divides it
  // again.
  fDocument->settings.zoom = static_cast<Fixed>(zoom * 65536);
  // Texts can be written only at zoom 1, so the text tool can't stay chosen at another.
  if (GetTool() == kTextTool && zoom != 1) SetTool(kArrowTool);
  fTools->Refresh(Redraw::kLater);
  FollowInRulers();
}

void ChartArea::SetZoom(double zoom) {
  VCanvas& canvas = GetCanvas();
  // Choosing a zoom ends the fitting even if the number is the same; otherwise the next Layout
  // would change it back.
  fDocument->settings.fitsZoom = false;
  if (zoom == canvas.GetZoom()) return;
  EndText();
  const VPoint middle(canvas.GetWidth() / 2, canvas.GetHeight() / 2);
  VPoint onPage = canvas.ToPage(middle);
  const ChartObjectList selected = fDocument->GetSelected();
  // Centers on what is selected, or else on the part of all objects that shows now. If that is
  // empty, the point in the middle of the view stays there.
  VRect place = ToPage(ExtentOf(selected.empty() ? fDocument->GetObjects() : selected));
  if (selected.empty()) {
    const VPoint from = canvas.ToPage(VPoint(0, 0)),
                 to = canvas.ToPage(VPoint(canvas.GetWidth(), canvas.GetHeight()));
    place &= VRect(from.GetX(), from.GetY(), to.GetX() - from.GetX(), to.GetY() - from.GetY());
  }
  if (!place.IsEmpty())
    onPage = VPoint(place.GetX() + place.GetWidth() / 2, place.GetY() + place.GetHeight() / 2);
  // Must be asked before the canvas changes, because it notes the present corner under the present
  // zoom. A remembered corner goes before centering.
  if (const std::optional<VPoint> corner = CornerAtZoom(zoom))
    canvas.SetZoom(zoom, *corner, VPoint(0, 0));
  else
    canvas.SetZoom(zoom, onPage, middle);
  // Read back from the canvas, so that CornerAtZoom compares with the corner it really has.
  fCornerNow = canvas.ToPage(VPoint(0, 0));
  ZoomChanged();
}

// --- What shows ---

void ChartArea::FollowInRulers() {
  for (PageRuler* ruler : {fRuler, fUprightRuler})
    if (ruler && ruler->IsVisible()) ruler->Follow();
}

// The page keeps it, and shows so again.
void ChartArea::NoteView() {
  // While the large window is open the noted origin stays as it was.
  if (!GetContentView() || GetLargeWindow()) return;
  fDocument->settings.origin = ToDocument(GetCanvas().ToPage(VPoint(0, 0)));
}

void ChartArea::PageReplaced() {
  if (!GetContentView()) return;
  const PageSettings& settings = fDocument->settings;
  const DocRect& page = fDocument->GetSize().extent;
  // A page shown from its very start gets the margin around it, which grows with the zoom but
  // doesn't shrink: a margin of 8 is 16 at zoom 2 and still 8 at 0.5. A scrolled page goes exactly
  // to its origin.
  const bool isAtStart = settings.origin == DocPoint{page.top, page.left};
  const VRect place = ToPage(RectBetween(settings.origin, settings.origin));
  const double zoom = double(settings.zoom) / 65536;
  const double grown = GetCanvas().GetSettings().margin * std::max(zoom, 1.0);
  const int32_t desk = isAtStart ? static_cast<int32_t>(std::lround(grown)) : 0;
  GetCanvas().SetZoom(zoom, VPoint(place.GetX(), place.GetY()), VPoint(desk, desk));
  if (GetTool() == kTextTool && zoom != 1) SetTool(kArrowTool);
  fTools->Refresh(Redraw::kLater);
  FollowInRulers();
}

// Crosses where something will be drawn, the usual one of texts where one writes.
std::optional<int32_t> ChartArea::GetCursor(const VPoint& onPage) {
  constexpr int32_t kBeam = 1, kDraws = 14502, kBeginsText = 14503;
  // No answer leaves the choice of cursor to the caller. The text being written comes before the
  // tool, so the beam shows inside it with any tool.
  if (!IsEditable()) return {};
  if (fText && fText->Contains(ToDocument(onPage))) return kBeam;
  if (GetTool() == kArrowTool) return {};
  return GetTool() == kTextTool ? kBeginsText : kDraws;
}

// --- What has changed ---

void ChartArea::SelectionChanged() {
  fMenusAreOld = true;
  if (GetContentView()) GetCanvas().Refresh(Redraw::kLater);
}

void ChartArea::PageSizeChanged() {
  // Charts that fill the page follow its size even when there is no view to lay out.
  FitAttachedCharts(*fDocument, kChartFillsPage, fDocument->GetSize().extent);
  if (GetContentView()) LayoutPage();
}

void ChartArea::RefreshPage(const DocRect& area, Redraw redraw) {
  constexpr int32_t kHandles = 8;
  VRect changed = GetCanvas().ToView(ToPage(area));
  // A negative inset grows the rectangle. The handles stand out beyond an object's bounds by a
  // number of screen pixels, so this happens after the change to view coordinates, whatever the
  // zoom.
  changed.Inset(-kHandles, -kHandles);
  // The rulers beside the page show the same as before.
  changed &= VRect(0, 0, GetCanvas().GetWidth(), GetCanvas().GetHeight());
  GetCanvas().RefreshRect(changed.GetX(), changed.GetY(), changed.GetWidth(), changed.GetHeight(),
                          redraw);
}

DocRect ChartArea::GetShownArea() const {
  if (!GetContentView()) return {};
  const VCanvas& canvas = GetCanvas();
  const DocPoint corner = ToDocument(canvas.ToPage(VPoint(0, 0))),
                 end = ToDocument(canvas.ToPage(VPoint(canvas.GetWidth(), canvas.GetHeight())));
  DocRect shown = fDocument->GetSize().extent;
  // Document coordinates grow upwards, so the lower of two tops and the higher of two bottoms give
  // the overlap: a page from 700 to 0 in a view from 900 to 300 gives 700 to 300.
  shown.top = std::min(shown.top, corner.v);
  shown.left = std::max(shown.left, corner.h);
  shown.bottom = std::max(shown.bottom, end.v);
  shown.right = std::min(shown.right, end.h);
  return shown;
}

void ChartArea::PageChanged(const DocRect& area) {
  if (!GetContentView()) return;
  fMenusAreOld = true;
  RefreshPage(area, Redraw::kLater);
}

bool ChartArea::FindPart(PView object, PView, Rect& inWindow) {
  constexpr std::string_view kTool = "tool", kMenu = "menu",
                             kPage = "page";  // "tool3", "menu1", "page"
  VFrame* frame = nullptr;
  VRect place;
  if (object.starts_with(kTool) && fTools) {
    frame = fTools;
    // Only the last character is read as the number. "tool3" asks the tool strip for 4, while
    // "menu1" asks the menus for 0, as the two count differently.
    place = fTools->RectOf(1 + object.back() - '0');
  } else if (object.starts_with(kMenu) && fMenus) {
    frame = fMenus;
    place = fMenus->RectOf(static_cast<size_t>(object.back() - '1'));
  } else if (object == kPage && GetContentView()) {
    frame = &GetCanvas();
    place = GetCanvas().ToView(GetPage());
  }
  if (!frame) return VPlugIn::FindPart(object, {}, inWindow);
  inWindow = RectInWindow(*frame, place);
  return true;
}

}  // namespace zv
