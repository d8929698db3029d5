// Pages whose window had to go before the user could be asked, as when the server was lost. The
// next empty page that he opens in the same database is that one again.
#pragma once

#include "toolbox/core/processes.h"

namespace zv {

class ChartArea;

// The window may be gone already. That of a record becomes a page of its own.
void KeepUnsavedPage(const ChartArea& area);
void KeepUnsavedPagesOf(ProcessNumber process);  // that ends, with what is being typed there
bool TakeUnsavedPage(ChartArea& area);           // the last one; false: there is none
bool HasUnsavedPage();                           // of any database
// Those of all others count as pages of the open one: the program ends, and nobody else would ask.
void BringUnsavedPages();

// One that is open, and that its user, its record or its area should still store.
bool HasChangedPage();

}  // namespace zv
