// Pages that are kept in records: the area "Page" of a form in the field "Page_" of its table.
#pragma once

#include <cstdint>

#include "chart/document/chart_document.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Of the pictures and BLOBs of the table; 0: none has the name.
int16_t FindPageField(int16_t table, PView area);

// Of the current record. An empty field, or no record, gives an empty page. What can't be read is
// shown as a picture, and the page can't be changed: it stays as it is stored.
void LoadPageOfRecord(ChartDocument& document, int16_t table, int16_t field);
// False: it can't be, and counts as changed still.
bool StorePageInRecord(ChartDocument& document, int16_t table, int16_t field);

}  // namespace zv
