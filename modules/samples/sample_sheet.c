/* A plug-in that shows reports as a spreadsheet: the program opens its window and hands it the
 * report as a text, with tabs between the cells and a return behind each row. */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "zvcalls.h"
#include "zvservices.h"

enum { kWindow = 1, kTakeText = 2000 };
enum { kRowHeight = 18, kColumnWidth = 96 };

/* Owns its text, which has no zero byte at the end. Until the first text comes it is null with
   length 0, and DrawSheet draws no cells. */
typedef struct Sheet {
  char* text;
  int32_t length;
} Sheet;

static ZvHostCall gHost;

static void DrawCell(const char* text, int32_t length, int column, int row, const ZvRect* content) {
  uint8_t shown[256];
  shown[0] = (uint8_t)(length > 255 ? 255 : length);
  memcpy(shown + 1, text, shown[0]);
  while (shown[0] && StringWidth(shown) > kColumnWidth - 8) --shown[0];
  /* Column 1 of row 2 starts at 96 + 4 = 100 across, with its baseline at 36 + 13 = 49 down. */
  MoveTo(content->left + column * kColumnWidth + 4, content->top + row * kRowHeight + 13);
  DrawString(shown);
}

static void DrawSheet(const Sheet* sheet, const ZvRect* content) {
  PenNormal();
  EraseRect(content);
  TextSize(12);
  int column = 0, row = 0;
  /* A cell is drawn when the character that ends it is reached, so text behind the last tab or
     return doesn't appear. "a\tb\r" puts a in column 0 and b in column 1, then goes to row 1. */
  for (int32_t start = 0, at = 0; at < sheet->length; ++at) {
    if (sheet->text[at] != '\t' && sheet->text[at] != '\r') continue;
    DrawCell(sheet->text + start, at - start, column, row, content);
    start = at + 1;
    column = sheet->text[at] == '\t' ? column + 1 : 0;
    row += sheet->text[at] == '\r';
  }
}

/* The title tells how many rows there are. */
static void TakeText(int32_t reference, ZvHandle text) {
  Sheet* sheet = ZvRefGet(reference);
  if (!sheet) return;
  const int32_t length = GetHandleSize(text);
  /* The extra byte keeps the size above 0 for an empty report, for which malloc could otherwise
     answer null. */
  char* copy = malloc((size_t)length + 1);
  if (!copy) return;
  memcpy(copy, *text, (size_t)length);
  /* The old text goes only once the copy exists, so a lack of memory leaves the sheet as it was. */
  free(sheet->text);
  *sheet = (Sheet){copy, length};

  int rows = 0;
  for (int32_t at = 0; at < length; ++at) rows += copy[at] == '\r';
  HostCallBlock call = {0};
  call.handle = reference;
  /* sprintf answers the number of characters, which is just what the length byte needs. */
  call.text[0] = (uint8_t)sprintf((char*)call.text + 1, "Sheet of %d rows", rows);
  gHost(-kZvSetWindowTitle, &call);
}

static void ServeWindow(ZvAreaBlock* area) {
  if (area->event->what == kZvAreaInitialise)
    *area->reference = ZvRefMake(calloc(1, sizeof(Sheet)));
  /* Finds a sheet just made as well as an older one; if calloc failed, there is none to serve. */
  Sheet* sheet = ZvRefGet(*area->reference);
  if (!sheet) return;
  if (area->event->what == kZvAreaUpdate) DrawSheet(sheet, area->rect);
  if (area->event->what != kZvAreaEnd) return;
  ZvRefFree(*area->reference);
  *area->reference = 0;
  free(sheet->text);
  free(sheet);
}

ZV_PLUGIN_ENTRY {
  (void)data;
  void** cells = params;
  switch (selector) {
    case kZvInitialise:
      /* Must be kept before any text comes, since TakeText sets the title through it. */
      gHost = ((ZvInitBlock*)params)->host;
      *(int32_t*)result = 0;
      break;
    case kWindow: ServeWindow(params); break;
    case kTakeText:
      TakeText(*(int32_t*)cells[0], *(ZvHandle*)cells[1]);
      *(int32_t*)result = 0;
      break;
    default: break;
  }
}
