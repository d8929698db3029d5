// Pages that are kept in records: the area "Page" of a form in the field "Page_" of its table.
#pragma once

#include <cstdint>
#include <string>

#include "chart/document/chart_document.h"
#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

class ChartArea;

// Of the pictures and BLOBs of the table; 0: none has the name.
int16_t FindPageField(int16_t table, PView area);
// Of all its fields.
int16_t FindFieldOfPage(int16_t table, PView area, bool& canKeepIt);

// Of the current record. An empty field, or no record, gives an empty page. What can't be read is
// shown as a picture, and the page can't be changed: it stays as it is stored. Answers why.
int16_t LoadPageOfRecord(ChartDocument& document, int16_t table, int16_t field);
void TellUnreadPage(int16_t error);
// 0 or an error, and then it counts as changed still. Nothing happens where the record can't be
// changed.
int16_t StorePageInRecord(ChartDocument& document, int16_t table, int16_t field);
// The same for the user, who may keep the page in another form when it fails. He is asked once,
// until the page changes again.
void KeepPageOfRecord(ChartArea& area);

// Any picture of the current record, without what its field adds. Storing gives 0 or an error.
std::string PictureOfRecord(int16_t table, int16_t field);
int16_t StorePictureInRecord(OwnedHandle picture, int16_t table, int16_t field);

// An area without such a field shows one page for all records. It has the area's name, and lies on
// the server or beside the documents of methods. False: there is none, or it can't be read.
struct StoredAreaPage {
  std::string bytes;  // on the server, as they were read or stored last
  int16_t error = 0;  // why they can't be read
};
bool LoadAreaPage(ChartDocument& document, PView area, bool serverComesFirst,
                  StoredAreaPage& stored);

void AskToStoreAreaPage(ChartArea& area);  // when it replaces one
// Asks when it would replace one that the user hasn't seen: another one's, or one that couldn't be
// read. False: it isn't stored, and the user knows.
bool SaveAreaPage(ChartArea& area);

}  // namespace zv
