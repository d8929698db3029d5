// Windows with a page each.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

class ChartArea;

// An empty page, where the user sees it. Null: it can't be opened.
ChartArea* OpenChartWindow();
bool IsChartWindowForCaller();  // while OpenChartWindow runs
// The page of an area in a form, beside the form. It closes with the form.
void OpenLargeWindow(ChartArea& area);
void CloseLargeWindow(const ChartArea& area);
// Asks first whether changes are to be kept. The page may be gone afterwards.
void CloseChartWindow(ChartArea& area);
ChartArea* GetOwnerOfNewWindow();  // while OpenLargeWindow runs; null: it doesn't
// Of its window; null: it is no page.
ChartArea* FindChartArea(WindowRef window);

// Enters the plug-in that serves the areas and windows.
void InstallChartEditor();

}  // namespace zv
