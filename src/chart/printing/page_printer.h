// Pages on paper: cut into sheets, of which empty ones are left out.
#pragma once

#include <cstdint>

namespace zv {

class ChartArea;
class ChartDocument;

// --- What the user asks for. He hears of errors; the area may be gone afterwards. ---

void SetUpPage(ChartArea& area);  // the paper
void PrintPage(ChartArea& area);
// Once for each record that he selects. His lists and records are as before.
void PrintPageForRecords(ChartArea& area);

// --- The same for methods. 0, 20 when it was cancelled, or what went wrong. ---

struct PagePrinting {
  int16_t table = 0;     // once for each record of its selection; 0: once
  bool asks = false;     // for printer and range
  bool isQuiet = false;  // without the window that shows how far it is
};
int16_t PrintPages(ChartDocument& document, const PagePrinting& how);

}  // namespace zv
