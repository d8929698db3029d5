/*
 * Opens, finds and closes the windows that hold a page, as external windows of the plug-in.
 * Opening runs through a command text that has no place for details, so the owner and the caller's
 * wish wait in two globals while it runs, and the plug-in reads them when it makes the area. They
 * are reset right afterwards.
 */
#include "chart/editor/chart_windows.h"

#include "chart/editor/chart_area.h"
#include "chart/editor/chart_plugin.h"
#include "chart/editor/files/unsaved_pages.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/unsaved_work.h"
#include "plugins/built_in_plugins.h"
#include "plugins/external_windows.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// A reference, 0 for none, so that an owner that closes meanwhile is simply not found.
int32_t gOwner = 0;  // of the window that is being opened
bool gIsForCaller = false;

WindowRef OpenWindow() {
  constexpr int16_t kWindowCommand = 1;
  return OpenExternalWindow(GetIndexedString(kChartPlugin, kWindowCommand));
}

// Pages that nobody has asked for since their window went are shown, so that the user is asked
// about them as about all others.
bool ShowUnsavedPages() {
  // The loop ends when no unsaved page is left or a window can't be opened. The answer is true in
  // both cases.
  BringUnsavedPages();
  while (HasUnsavedPage() && OpenWindow()) continue;
  return true;
}

}  // namespace

ChartArea* OpenChartWindow() {
  gIsForCaller = true;
  const WindowRef window = OpenWindow();
  gIsForCaller = false;
  return FindChartArea(window);
}

bool IsChartWindowForCaller() { return gIsForCaller; }

void OpenLargeWindow(ChartArea& area) {
  const int32_t reference = area.GetReference();
  // An area has one large window at most: a second request brings the open one to the front.
  if (const ChartArea* open = area.GetLargeWindow())
    return SelectWindowEntry(FindExternalWindowByRef(open->GetReference()));
  area.EndDrawing();
  // Set only round the opening. Left in place, it would make the next ordinary window share this
  // area's page.
  gOwner = reference;
  OpenChartWindow();
  gOwner = 0;
}

void CloseLargeWindow(const ChartArea& area) {
  if (const ChartArea* open = area.GetLargeWindow())
    CloseExternalWindow(FindExternalWindowByRef(open->GetReference()), ClosedBy::kProgram);
}

// Does nothing for a page in a form, which has no window of its own to close.
void CloseChartWindow(ChartArea& area) {
  if (area.IsOwnWindow())
    CloseExternalWindow(FindExternalWindowByRef(area.GetReference()), ClosedBy::kUser);
}

ChartArea* GetOwnerOfNewWindow() { return ChartArea::Find(gOwner); }

ChartArea* FindChartArea(WindowRef window) {
  return window ? ChartArea::Find(GetExternalWindowReference(window)) : nullptr;
}

void InstallChartEditor() {
  RegisterBuiltInPlugin({.name = "Zv Chart",
                         .id = kChartPlugin,
                         .commandList = kChartPlugin,
                         .entry = ChartPluginMain,
                         .servesPlainAreas = true});
  // Pages changed in open areas count as unsaved work, and so do those whose window is gone.
  RegisterUnsavedWork({.isThere = [] { return HasChangedPage() || HasUnsavedPage(); },
                       .mayLeave = ShowUnsavedPages,
                       .keep = KeepUnsavedPagesOf});
}

}  // namespace zv
