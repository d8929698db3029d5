/* A plug-in with three commands, an area, and a log of what the program told it. */
#include <ctype.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "sample_ask.h"
#include "zvcalls.h"
#include "zvservices.h"

enum { kAdd = 1, kUpper = 2, kArea = 3, kAsk = 4 };

static ZvHostCall gHost;

static char gLog[4096];

/* For tests: one line for each message, as long as there is room. */
ZV_EXPORT const char* SampleLog(void);
const char* SampleLog(void) { return gLog; }

static void Log(const char* text, int32_t number) {
  const size_t length = strlen(gLog);
  snprintf(gLog + length, sizeof gLog - length, "%s %d\n", text, (int)number);
}

static void Initialise(ZvInitBlock* block, int32_t* answer) {
  gLog[0] = 0;
  gHost = block->host;
  Log("start", block->blockVersion);
  HostCallBlock call = {0};
  gHost(-kZvCountTables, &call);
  Log("tables", (int32_t)call.long1);
  call = (HostCallBlock){0};
  gHost(-kZvHostInformation, &call);
  Log("host", call.error);
  block->interfaceVersion = 1616; /* asks for the messages of processes */
  *answer = kZvWantsMemoryShort;
}

static void Upper(const ZvText* text, ZvText* result) {
  result->length = text->length;
  result->characters = NewHandle(text->length);
  if (!result->characters) result->length = 0;
  for (int i = 0; i < result->length; ++i)
    (*result->characters)[i] = (char)toupper((unsigned char)(*text->characters)[i]);
}

static void DrawArea(const ZvRect* rect, int32_t events) {
  char count[13];
  count[0] = (char)snprintf(count + 1, sizeof count - 1, "%d", (int)events);
  PenNormal();
  EraseRect(rect);
  FrameRect(rect);
  MoveTo(rect->left + 6, rect->bottom - 6);
  DrawString((const uint8_t*)count);
}

/* For browsers. */
static void TellCount(ZvEvent* event, int32_t events) {
  static char html[40];
  event->when = (uint32_t)snprintf(html, sizeof html, "<B>%d events</B>", (int)events);
  event->message = (intptr_t)html;
  event->modifiers = kZvWebHtml;
}

/* Shows how many events it got. */
static void ServeArea(ZvAreaBlock* area) {
  int32_t* events = ZvRefGet(*area->reference);
  if (area->event->what == kZvAreaInitialise) {
    events = calloc(1, sizeof *events);
    *area->reference = ZvRefMake(events);
  }
  if (!events) return;
  ++*events;
  if (area->event->what == kZvAreaUpdate) DrawArea(area->rect, *events);
  if (area->event->what == kZvAreaHtml) TellCount(area->event, *events);
  if (area->event->what == kZvAreaEnd) {
    ZvRefFree(*area->reference);
    *area->reference = 0;
    free(events);
  }
}

ZV_PLUGIN_ENTRY {
  (void)data;
  void** cells = params;
  switch (selector) {
    case kZvInitialise: Initialise(params, result); break;
    case kZvProcessStarts: Log("process starts", (int32_t)(intptr_t)params); break;
    case kZvProcessEnds: Log("process ends", (int32_t)(intptr_t)params); break;
    case kZvMemoryShort: Log("memory short", 0); break;
    case kZvEnd: Log("end", 0); break;
    case kAdd: *(int64_t*)result = *(int32_t*)cells[0] + (int64_t) * (int32_t*)cells[1]; break;
    case kUpper: Upper(cells[0], result); break;
    case kArea: ServeArea(params); break;
    case kAsk: AskProgram(gHost, *(int32_t*)cells[0], cells[1], result); break;
  }
}
