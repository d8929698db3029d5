/*
 * Connects forms with the window they show in, for drawing, invalidating, clipping and questions
 * about activity. FindFormWindow climbs from a form through its owners to the first with a window,
 * and most other calls start from it. Without a window, drawing and invalidating do nothing. The
 * scope classes set port and clip, or count drawing, for as long as they live.
 */
#include "forms/model/runtime/form_window.h"

#include "forms/model/runtime/form_context.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// The current one when the form has no window.
CGrafPtr PortOf(VFormContext& context) {
  if (const WindowRef window = FindFormWindowRef(context)) return GetWindowPort(window);
  CGrafPtr port;
  GetPort(&port);
  return port;
}

}  // namespace

void VFormWindow::GetVisibleRegion(VRegion& region) {
  VWindow::GetVisibleRegion(region);
  if (!fContext) return;
  const Rect visible = fContext->GetVisibleRect(false);
  region.IntersectRect(visible.left, visible.top, visible.right - visible.left,
                       visible.bottom - visible.top);
}

// A window that takes no click takes no drop.
DropTarget* VFormWindow::FindDropTarget(const DataDrag& drag, Point local) {
  const WindowRef modal = GetModalWindow();
  if (modal && modal != GetWindowRef()) return nullptr;
  EntryHost* host = fContext ? fContext->GetInputContext() : nullptr;
  // The form's objects are asked first; the window's own search is the fallback.
  if (DropTarget* object = host ? host->FindDropTarget(drag, local) : nullptr) return object;
  return VWindow::FindDropTarget(drag, local);
}

void VFormWindow::DrawForm() {
  if (fContext) DrawFormFrameNow(*fContext);
}

VFormWindow* FindFormWindow(VFormContext& context) {
  for (VFormContext* shown = &context; shown; shown = shown->GetOwner()) {
    if (shown->GetWindow()) return shown->GetWindow();
  }
  return nullptr;
}

WindowRef FindFormWindowRef(VFormContext& context) {
  VFormWindow* window = FindFormWindow(context);
  return window ? window->GetWindowRef() : nullptr;
}

bool IsFormWindowActive(VFormContext& context) {
  VFormContext& top = context.GetTopContext();
  // The order of the tests matters. A form without a window is active even in the background,
  // where all others are inactive, forcedActive or not. Only then do the tool bar and floating
  // windows count as active, whichever window is in front.
  if (!top.GetWindow()) return true;
  if (gSettings.inBackground) return false;
  const WindowRef window = top.GetWindow()->GetWindowRef();
  if (window == gProcessHost.ToolBarWindow() || IsFloatingKindWindow(window)) return true;
  const WindowEntry* entry = FindWindowEntry(window);
  const bool takesItselfForActive = entry && entry->unheard != 0;
  return IsWindowActiveForProcess(window) || takesItselfForActive || top.forcedActive;
}

bool IsFormWindowFrontTarget(VFormContext& context) {
  const WindowRef window = FindFormWindowRef(context);
  // Stricter than IsFormWindowActive: no window means false, and neither floating windows nor
  // forcedActive get an exception.
  return window && IsWindowActiveForProcess(window);
}

bool IsMouseOverFormWindow(VFormContext& context) {
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef under = nullptr;
  FindWindow(mouse, &under);
  // The test for null matters: with no window under the mouse and none for the form, two nulls
  // would compare equal.
  return under && under == FindFormWindowRef(context);
}

bool DrawFormFrameNow(VFormContext& context) {
  // A subform that asks gets the whole window drawn, from the outermost form down.
  VFormContext& top = context.GetTopContext();
  const WindowRef window = FindFormWindowRef(top);
  if (!window) return false;
  const WholePortClip port(top);  // a button that was pressed has its own band
  BeginWindowUpdate(window);
  top.DrawInRect(nullptr);
  EndWindowUpdate(window);
  return true;
}

void FormFrameInvalRect(VFormContext& context, const Rect& area) {
  const WindowRef window = FindFormWindowRef(context);
  if (window && !EmptyRect(&area)) InvalProcessWindowRect(window, area);
}

void FormFrameInvalRgn(VFormContext& context, RgnHandle area) {
  if (const WindowRef window = FindFormWindowRef(context)) InvalProcessWindowRgn(window, area);
}

// fPort is declared before fClip, so the port is switched before the clip is saved, and the two
// are undone in reverse. Swapping them would save the clip of another port.
ObjectClip::ObjectClip(VFormObject& object) : fPort(PortOf(object.GetContext())) {
  const Rect area = object.GetClipRect();
  ClipRect(&area);
}

WholePortClip::WholePortClip(VFormContext& context) : fPort(PortOf(context)) {
  constexpr Rect kWholePlane{INT16_MIN, INT16_MIN, INT16_MAX, INT16_MAX};
  ClipRect(&kWholePlane);
}

FormDrawingScope::FormDrawingScope(VFormContext& context) : fWindow(FindFormWindowRef(context)) {
  // A count and not a flag, so that scopes for the same window can nest.
  if (WindowEntry* entry = FindWindowEntry(fWindow)) ++entry->updateNesting;
}

FormDrawingScope::~FormDrawingScope() {
  // The entry is looked up again, not kept as a pointer, since it may have gone during the
  // drawing.
  if (WindowEntry* entry = FindWindowEntry(fWindow)) --entry->updateNesting;
}

}  // namespace zv
