/* A plug-in with commands, an area for forms and a window. It shows authors how the program calls
 * them and what they can ask of it, and logs what it was told for the tests. */
#include <ctype.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "sample_ask.h"
#include "zvcalls.h"
#include "zvdesign.h"
#include "zvservices.h"

enum { kAdd = 1, kUpper, kArea, kAsk, kSetText, kWindow, kTellLog };

static ZvHostCall gHost;
static char gLog[8192];

/* For tests: one line for each message and each event of an area, as long as there is room. */
ZV_EXPORT const char* SampleLog(void);
const char* SampleLog(void) { return gLog; }

static void Log(const char* text, int32_t number) {
  /* The end is looked up each time, so no position has to be kept. In a full log snprintf has room
     for its zero byte only and adds nothing. */
  const size_t length = strlen(gLog);
  snprintf(gLog + length, sizeof gLog - length, "%s %d\n", text, (int)number);
}

static void LogText(const char* what, const uint8_t* text) {
  const size_t length = strlen(gLog);
  snprintf(gLog + length, sizeof gLog - length, "%s '%.*s'\n", what, text[0],
           (const char*)text + 1);
}

/* The real of the block is a double. */
static void Ask(int16_t selector, HostCallBlock* call) {
  /* Without a host the block stays as the caller filled it, so fields left at zero read as no
     answer. */
  if (gHost) gHost((int16_t)-selector, call);
}

/* --- Texts with their length in front --- */

static void SetText(uint8_t* text, const char* characters, size_t length) {
  /* Longer texts are cut, because one byte holds the length. */
  text[0] = (uint8_t)(length > 255 ? 255 : length);
  memcpy(text + 1, characters, text[0]);
}
static void CopyText(uint8_t* text, const uint8_t* source) {
  SetText(text, (const char*)source + 1, source[0]);
}

/* As large as it fits. */
static void DrawFitting(const uint8_t* text, const ZvRect* box) {
  const int height = box->bottom - box->top, width = box->right - box->left;
  /* Starts at three quarters of the height and shrinks until 4 pixels stay free on either side,
     but not below 6. TextSize has to run before each measuring, as StringWidth goes by the current
     size. */
  int size = height * 3 / 4;
  for (TextSize(size); size > 6 && StringWidth(text) > width - 8; TextSize(size)) --size;
  /* Centres the text by its baseline: in a box 24 high with size 18, it lies (24 + 13) / 2 = 18
     below the top. */
  MoveTo(box->left + 4, box->top + (height + size * 3 / 4) / 2);
  DrawString(text);
}

/* --- What areas and the window have of their own --- */

typedef struct Shown {
  /* Both areas and windows use this type, and a reference alone doesn't tell which it stands for;
     that is what isWindow is for. */
  uint8_t text[256];
  uint8_t variable[32]; /* of the area; redrawing it needs the name */
  int isWindow;         /* only a window has what follows */
  int16_t table, field; /* that the window follows; 0: none */
  uint8_t title[256];
  ZvRect content;
  int32_t reference;
} Shown;

static Shown* Begin(ZvAreaBlock* area, int isWindow) {
  /* Zeroed memory matters: an empty text, and table 0 for a window that follows nothing yet. */
  Shown* shown = calloc(1, sizeof *shown);
  if (!shown) return NULL;
  shown->isWindow = isWindow;
  SetText(shown->variable, (const char*)area->name + 1, area->name[0]);
  /* The program keeps the number, not the pointer. The copy in the struct serves calls that are
     made without an area block at hand. */
  shown->reference = *area->reference = ZvRefMake(shown);
  return shown;
}

static void End(ZvAreaBlock* area, Shown* shown) {
  /* The reference goes before the memory it leads to. */
  ZvRefFree(*area->reference);
  *area->reference = 0;
  free(shown);
}

/* --- The area of forms: it shows a text --- */

/* For browsers. Good until the next event. */
static void GiveHtml(const Shown* shown, ZvEvent* event) {
  /* Room for the worst case: 255 characters of "&amp;" with 5 bytes each, the two tags with 7 and
     the zero byte. It is static because the event takes the pointer with it. */
  static char html[256 * 5 + 8];
  size_t length = (size_t)sprintf(html, "<B>");
  for (int i = 1; i <= shown->text[0]; ++i) {
    const char c = (char)shown->text[i];
    length += (size_t)sprintf(html + length, c == '<' ? "&lt;" : c == '&' ? "&amp;" : "%c", c);
  }
  length += (size_t)sprintf(html + length, "</B>");
  event->when = (uint32_t)length;
  event->message = (intptr_t)html;
  event->modifiers = kZvWebHtml;
}

/* In the form editor. What the designer enters there is what the area begins with. */
static uint8_t gFirstText[256];

static void ReadSettings(const ZvDesignedArea* look, uint8_t* text) {
  /* Without settings the text becomes empty, not undefined. */
  SetText(text, look->settings ? look->settings : "",
          look->settings ? (size_t)look->settingsSize : 0);
}

static void AskSettings(ZvEvent* event) {
  /* The answer has to outlive this call, since the settings point into it afterwards. The next
     question overwrites it. */
  static uint8_t kQuestion[256], kOk[16], kCancel[16], answer[256];
  ZvDesignedArea* look = (ZvDesignedArea*)event->message;
  SetText(kQuestion, "What does the area show at first?", 33);
  SetText(kOk, "OK", 2);
  SetText(kCancel, "Cancel", 6);
  ReadSettings(look, answer);
  HostCallBlock call = {0};
  call.long1 = (intptr_t)kQuestion;
  call.long2 = (intptr_t)answer;
  call.long3 = (intptr_t)kOk;
  call.long4 = (intptr_t)kCancel;
  Ask(kZvRequest, &call);
  /* If the request was not confirmed, the settings stay as they were and the event isn't marked. */
  if (!call.flag1) return;
  look->settings = answer + 1;
  look->settingsSize = answer[0];
  event->modifiers = kZvHasSettings;
}

/* Answers 1 if the event was one of the form editor's. ServeArea then stops before it looks for a
   Shown, which these events don't use. */
static int ServeDesigner(ZvAreaBlock* area) {
  ZvEvent* event = area->event;
  uint8_t text[256];
  switch (event->what) {
    case kZvDesignDraw:
      ReadSettings((const ZvDesignedArea*)event->message, text);
      /* Only for drawing in the editor; the settings themselves stay empty. */
      if (!text[0]) SetText(text, "Sample", 6);
      EraseRect(area->rect);
      FrameRect(area->rect);
      DrawFitting(text, area->rect);
      event->message = kZvHasDrawn;
      return 1;
    case kZvDesignHasSettings: event->message = kZvDesignHasSettings; return 1;
    case kZvDesignAskSettings: AskSettings(event); return 1;
    case kZvDesignSettingsTaken: return 1;
    default: return 0;
  }
}

static void ServeArea(ZvAreaBlock* area) {
  const int what = area->event->what;
  if (ServeDesigner(area)) return;
  /* Keeps the text until kZvAreaInitialise copies it into the new area. The buffer is shared by
     all areas, so the description has to come right before the initialising it belongs to. */
  if (what == kZvAreaDescription) /* the program is as new as this plug-in */
    ReadSettings((const ZvDesignedArea*)area->event->message, gFirstText);
  /* Leaves the events named here out of the log, so they don't use up its room. */
  if (what != kZvAreaIdle && what != kZvAreaMouseMoved && what != kZvAreaEditMenu &&
      what != kZvAreaMustRedraw && what != kZvAreaRecordChanged)
    Log("area", what);
  /* Only the first event makes a Shown; the others find it through the reference. */
  Shown* shown = what == kZvAreaInitialise ? Begin(area, 0) : ZvRefGet(*area->reference);
  if (!shown) return;
  switch (what) {
    case kZvAreaInitialise: CopyText(shown->text, gFirstText); break;
    case kZvAreaOpened: area->event->message = kZvTakesFocus; break;
    case kZvAreaMouseDown: {
      HostCallBlock call = {0};
      Ask(kZvStartDrag, &call);
      break;
    }
    case kZvAreaKeyDown:
      /* Characters below the blank, such as Tab (9) or Return (13), are handed back as not done. */
      if ((area->event->message & 0xFF) < ' ') area->event->message = kZvNotDone;
      break;
    case kZvAreaPrintHeight: area->event->message = area->rect->bottom - area->rect->top; break;
    case kZvAreaUpdate:
    case kZvAreaPrint:
      PenNormal();
      EraseRect(area->rect);
      DrawFitting(shown->text, area->rect);
      break;
    case kZvAreaHtml: GiveHtml(shown, area->event); break;
    case kZvAreaEnd: End(area, shown); break;
    default: break;
  }
}

static void SetAreaText(int32_t reference, const ZvText* text) {
  Shown* shown = ZvRefGet(reference);
  /* A window is refused too: its text comes from the field that it follows. */
  if (!shown || shown->isWindow) return;
  SetText(shown->text, text->length ? *text->characters : "", (size_t)text->length);
  HostCallBlock call = {0};
  CopyText(call.text, shown->variable);
  /* Nothing is drawn here. The program is asked to redraw the variable by its name, which Begin
     has kept for this. */
  Ask(kZvRedrawVariable, &call);
}

/* --- The window: it follows a field of the record that is being entered --- */

enum { kBarHeight = 24 };

/* Formatted by the program, as its own forms show it. */
static void ReadValue(Shown* shown) {
  /* Cleared first, so a window without a field and a failed reading both show an empty text. */
  shown->text[0] = 0;
  if (!shown->table) return;
  HostCallBlock call = {0};
  call.shortArg1 = shown->table;
  call.shortArg2 = shown->field;
  Ask(kZvReadField, &call);
  if (call.error) return;
  /* A text comes in a handle and needs no formatting. Other kinds stay in the block, which goes on
     to the second call as it is. */
  if (call.long1 == kZvText) {
    if (call.valueHandle)
      SetText(shown->text, *(ZvHandle)call.valueHandle, (size_t)call.valueLength);
    return;
  }
  if (call.long1 != kZvAlpha) call.name[0] = 0; /* no pattern */
  call.text[0] = 0;
  call.long2 = 1;
  Ask(kZvFormatValue, &call);
  /* The formatted value comes back in the name, where the pattern was before. */
  CopyText(shown->text, call.name);
}

static void DrawWindow(const Shown* shown) {
  static const ZvColor kGrey = {0xDDDD, 0xDDDD, 0xDDDD}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};
  ZvRect bar = shown->content, value = shown->content;
  /* The bar ends where the value begins: with a content from 0 to 200 they are 0 to 24 and 24 to
     200. */
  bar.bottom = value.top = (int16_t)(bar.top + kBarHeight);
  PenNormal();
  RGBBackColor(&kGrey);
  EraseRect(&bar);
  TextSize(12);
  MoveTo(bar.left + 8, bar.top + 16);
  DrawString(shown->title);
  /* EraseRect fills with the background colour, so it has to change between the two parts. White
     is also what stays set afterwards. */
  RGBBackColor(&kWhite);
  EraseRect(&value);
  DrawFitting(shown->text, &value);
}

/* The window is the port here, too. */
static void FieldHasChanged(int32_t reference, int32_t* tags, int32_t count) {
  (void)tags;
  (void)count;
  /* The notification brings only a reference; if that leads to nothing, there is no window to
     draw. */
  Shown* shown = ZvRefGet(reference);
  if (!shown) return;
  ReadValue(shown);
  LogText("window", shown->text);
  DrawWindow(shown);
}

static void Follow(Shown* shown, int16_t table, int16_t field) {
  enum { kTag = 1 };
  HostCallBlock call = {0};
  call.handle = shown->reference;
  call.long1 = kTag;
  /* Takes away the notifier of the field before, found by the same reference and tag, so that
     changes of the old field no longer reach this window. */
  Ask(kZvRemoveNotifier, &call);
  shown->table = table;
  shown->field = field;

  Ask(kZvCurrentProcess, &call);
  /* The process is answered in long1, which the next line needs for the function, so it has to
     move first. */
  call.long3 = call.long1;
  call.long1 = (intptr_t)FieldHasChanged;
  call.long2 = kTag;
  call.shortArg1 = table;
  call.shortArg2 = field;
  call.handle = shown->reference;
  Ask(kZvNotifyOfField, &call);
  /* Read at once, or the window would show the old value until the new field changes. */
  ReadValue(shown);
}

static void ChooseField(Shown* shown, const ZvAreaBlock* area) {
  /* The lower left corner of the bar, vertical first. The program gets it in coordinates of the
     screen. */
  ZvPoint place = {area->rect->top + kBarHeight, area->rect->left};
  ZvLocalToGlobal(&place);
  HostCallBlock call = {0};
  call.long1 = place.h;
  call.long2 = place.v;
  Ask(kZvChooseTableField, &call);
  /* Table 0 means that nothing was chosen; the window goes on with its former field and title. */
  if (!call.shortArg1) return;
  CopyText(shown->title, call.name);
  Follow(shown, call.shortArg1, call.shortArg2);
  DrawWindow(shown);
}

static void OpenWindow(Shown* shown) {
  static const char kTitle[] = "Sample Window", kPrompt[] = "Choose a field";
  /* Stands in the bar until ChooseField puts the name of a field there. The size minus 1 leaves
     out the zero byte. */
  SetText(shown->title, kPrompt, sizeof kPrompt - 1);
  HostCallBlock call = {0};
  call.handle = shown->reference;
  SetText(call.text, kTitle, sizeof kTitle - 1);
  Ask(kZvSetWindowTitle, &call);
}

static void ServeWindow(ZvAreaBlock* area) {
  Shown* shown =
      area->event->what == kZvAreaInitialise ? Begin(area, 1) : ZvRefGet(*area->reference);
  if (!shown) return;
  /* Taken anew with each event, because FieldHasChanged draws later without an area block and
     needs the present place. */
  shown->content = *area->rect;
  switch (area->event->what) {
    case kZvAreaOpened: OpenWindow(shown); break;
    case kZvAreaMouseDown:
      /* Only the bar reacts to clicks; those on the value do nothing. */
      if (area->event->where.v < kBarHeight) ChooseField(shown, area);
      break;
    case kZvAreaUpdate: DrawWindow(shown); break;
    case kZvAreaEnd:
      Log("window ends", 0);
      End(area, shown);
      break;
    default: break;
  }
}

/* --- Commands --- */

static void GiveText(const char* text, size_t length, ZvText* result) {
  /* The new handle goes to the caller with the result. Without memory the length is 0, so nobody
     reads through the null. */
  result->characters = NewHandle((int32_t)length);
  result->length = result->characters ? (int16_t)length : 0;
  if (result->characters) memcpy(*result->characters, text, length);
}

static void Upper(const ZvText* text, ZvText* result) {
  GiveText(text->length ? *text->characters : "", (size_t)text->length, result);
  /* Works on the copy, so the argument stays as it is. toupper needs the unsigned char, since a
     negative value is outside its range. */
  for (int i = 0; i < result->length; ++i)
    (*result->characters)[i] = (char)toupper((unsigned char)(*result->characters)[i]);
}

/* --- Messages --- */

static void Initialise(ZvInitBlock* block, int32_t* answer) {
  /* Has to come first: Ask does nothing without the host. */
  gHost = block->host;
  gLog[0] = 0; /* another database may have been open before */
  Log("start", block->blockVersion);
  HostCallBlock call = {0};
  Ask(kZvCountTables, &call);
  Log("tables", (int32_t)call.long1);
  block->interfaceVersion = 1616; /* asks for the messages of processes */
  *answer = kZvWantsMemoryShort;
}

/* What params is depends on the selector: a block for the area, the window and the start, the
   number itself for processes, and for the other commands an array of pointers to their arguments. */
ZV_PLUGIN_ENTRY {
  (void)data;
  void** cells = params;
  switch (selector) {
    case kZvInitialise: Initialise(params, result); break;
    case kZvProcessStarts: Log("process starts", (int32_t)(intptr_t)params); break;
    case kZvProcessEnds: Log("process ends", (int32_t)(intptr_t)params); break;
    case kZvMemoryShort: Log("memory short", 0); break;
    case kZvEnd: Log("end", 0); break;
    /* One side is widened before adding, so 2147483647 + 1 gives 2147483648 and doesn't overflow. */
    case kAdd: *(int64_t*)result = *(int32_t*)cells[0] + (int64_t) * (int32_t*)cells[1]; break;
    case kUpper: Upper(cells[0], result); break;
    case kArea: ServeArea(params); break;
    case kAsk: AskProgram(gHost, *(int32_t*)cells[0], cells[1], result); break;
    case kSetText: SetAreaText(*(int32_t*)cells[0], cells[1]); break;
    case kWindow: ServeWindow(params); break;
    case kTellLog: GiveText(gLog, strlen(gLog), result); break;
    default: break;
  }
}
