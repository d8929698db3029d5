/*
 * Turns the calls on a text object into work on its settings, selection, styles and undo list,
 * which the object itself keeps. Offsets from callers are first clamped to the text, so the object
 * gets ordered ranges within its length. Keys come in by the window's hook or by an event record
 * and take the same two steps: commands for moving and deleting are tried first, and what is left
 * is typed over the selection. The clipboard calls build on each other, cutting being a copy
 * followed by a clear. Calls that edit the text test the read-only setting before they touch it.
 */
#include "platform/ui/text_object.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/files/text_utils.h"
#include "platform/ui/keyboard_layouts.h"
#include "platform/ui/text_object_view.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_scrap.h"
#include "platform/ui/ui_window_list.h"

namespace zv {
namespace {

// Half-open: `end` is the offset after the last unit, so equal ends mean an empty range.
struct Range {
  int32_t start, end;
};

// The start is clamped first and then bounds the end, so the result is never reversed. In a text
// of 10 units, 4 to kTXNEnd gives 4 to 10, and 8 to 3 gives the empty range at 8.
Range RangeIn(const TextObject& object, int32_t start, int32_t end) {
  start = std::clamp(start, 0, object.Length());
  return {start, std::clamp(end, start, object.Length())};
}

// Ordered even when the selection was extended backwards, since Start and End are the smaller and
// the larger of anchor and caret.
Range SelectionOf(const TextObject& object) {
  return {object.Selection().Start(), object.Selection().End()};
}

// The view points into the object's own text, so it must be used up before that text changes. The
// range has to be clamped already: a start beyond the text would make substr throw.
std::u16string_view TextIn(const TextObject& object, Range range) {
  return std::u16string_view(object.Content().characters)
      .substr(static_cast<size_t>(range.start), static_cast<size_t>(range.end - range.start));
}

// In bytes, as the clipboard and the data calls count: 3 units are 6 bytes.
int32_t SizeOf(std::u16string_view text) {
  return static_cast<int32_t>(text.size() * sizeof(char16_t));
}

// An odd last byte is dropped: 5 bytes give 2 units. Copying the bytes lets the source have any
// alignment.
std::u16string UnicodeOfBytes(const void* bytes, size_t size) {
  std::u16string text(size / sizeof(char16_t), u'\0');
  std::memcpy(text.data(), bytes, text.size() * sizeof(char16_t));
  return text;
}

// Empty when there is no scrap, when it lacks this type or when reading fails; callers can't tell
// these apart.
std::string ClipboardData(uint32_t type) {
  ScrapRef scrap;
  int32_t size = 0;
  if (GetCurrentScrap(&scrap) != 0 || GetScrapFlavorSize(scrap, type, &size) != 0) return {};
  std::string data(static_cast<size_t>(size), '\0');
  if (GetScrapFlavorData(scrap, type, &size, data.data()) != 0) return {};
  return data;
}

// Unicode is preferred, because the other flavor holds only what the system encoding can express.
// That one is converted when there is no Unicode.
std::u16string ClipboardText() {
  const std::string unicode = ClipboardData("utxt"_4);
  if (!unicode.empty()) return UnicodeOfBytes(unicode.data(), unicode.size());
  std::u16string text;
  TextToUnicode(ClipboardData("TEXT"_4), CFStringGetSystemEncoding(), text);
  return text;
}

// Lines and cells are joined by blanks; what has only ended the last one goes.
std::u16string InOneLine(std::u16string_view text) {
  std::u16string line;
  // For a text of nothing but returns and tabs the search gives npos, and adding 1 wraps to 0, so
  // nothing is left to walk over.
  for (const char16_t character : text.substr(0, text.find_last_not_of(u"\r\t") + 1))
    if (character != u'\r' && character != u'\t')
      line += character;
    else if (!line.empty() && line.back() != u' ')
      line += u' ';
  return line;
}

// Works on a copy and leaves alone what `which` doesn't name. An empty font name changes nothing
// even when its bit is set.
ContentStyle Changed(ContentStyle style, uint32_t which, const TXNTypeAttributes& attributes) {
  if (which & kTXNFontName && attributes.fontName[0]) {
    // The name is kept beside the family number, so the name asked for can be answered later
    // whatever font was found for it.
    style.fontName = TextOf(attributes.fontName);
    style.text.font = FMGetFontFamilyFromName(attributes.fontName);
  }
  // The size is 16.16 fixed point and its fraction is cut off: 12.5 is 0x000C8000 and becomes 12.
  if (which & kTXNFontSize) style.text.size = static_cast<int16_t>(attributes.size >> 16);
  if (which & kTXNFace) style.text.face = attributes.face;
  if (which & kTXNColor) style.text.color = attributes.color;
  if (which & kTXNEncoding) style.encoding = attributes.encoding;
  return style;
}

TXNTypeAttributes AttributesOf(const ContentStyle& style) {
  TXNTypeAttributes attributes;
  // A Pascal string: the characters go in from the second byte, and the count that was copied, at
  // most 255, becomes the length byte.
  attributes.fontName[0] = static_cast<unsigned char>(
      style.fontName.copy(reinterpret_cast<char*>(attributes.fontName + 1), 255));
  // Back to 16.16 fixed point: 12 becomes 0x000C0000.
  attributes.size = style.text.size * 0x10000;
  attributes.face = style.text.face;
  attributes.color = style.text.color;
  attributes.encoding = style.encoding;
  return attributes;
}

// Fonts are compared by the name asked for, not by family number, so two names that end in the
// same font still count as different.
uint32_t SharedAttributes(const ContentStyle& a, const ContentStyle& b) {
  uint32_t shared = 0;
  if (a.fontName == b.fontName) shared |= kTXNFontName;
  if (a.text.size == b.text.size) shared |= kTXNFontSize;
  if (a.text.face == b.text.face) shared |= kTXNFace;
  if (a.text.color == b.text.color) shared |= kTXNColor;
  if (a.encoding == b.encoding) shared |= kTXNEncoding;
  return shared;
}

// A selected range goes as it is, whatever the key. Only at a bare caret does the range grow, by a
// character or a word, backwards or forwards.
void Delete(TextObject& object, bool back, bool byWords) {
  Range range = SelectionOf(object);
  const TextLayout& layout = object.Layout();
  if (range.start == range.end && back) {
    range.start = byWords ? layout.PreviousWordStart(range.start)  //
                          : layout.PreviousCharacter(range.start);
  } else if (range.start == range.end) {
    range.end = byWords ? layout.NextWordEnd(range.end) : layout.NextCharacter(range.end);
  }
  // Still empty when there was nothing to delete on that side; then no change is made.
  if (range.start < range.end) object.Replace(range.start, range.end, {}, true);
}

// False when the character is no command of an editor.
bool ObeyKey(TextObject& object, uint8_t character, uint16_t modifiers) {
  const bool extend = modifiers & kShiftModifier;
  const bool command = modifiers & kCommandModifier;
  // For left, right and the deleting keys, Command and Option both mean words. Up, down, Home and
  // End look at Command alone.
  const bool byWords = modifiers & (kCommandModifier | kOptionModifier);
  auto move = [&object, extend](CaretMove to) { object.Move(to, extend); };
  switch (character) {
    case kHomeCharacter: move(command ? CaretMove::kTextStart : CaretMove::kLineStart); break;
    case kEndCharacter: move(command ? CaretMove::kTextEnd : CaretMove::kLineEnd); break;
    case kPageUpCharacter: object.MoveByPage(false, extend); break;
    case kPageDownCharacter: object.MoveByPage(true, extend); break;
    // Counts as obeyed though it does nothing, so the key isn't offered to Type or reported as
    // unused.
    case kEscapeCharacter: break;
    case kLeftArrowCharacter: move(byWords ? CaretMove::kWordLeft : CaretMove::kLeft); break;
    case kRightArrowCharacter: move(byWords ? CaretMove::kWordRight : CaretMove::kRight); break;
    case kUpArrowCharacter: move(command ? CaretMove::kTextStart : CaretMove::kUp); break;
    case kDownArrowCharacter: move(command ? CaretMove::kTextEnd : CaretMove::kDown); break;
    case kBackspaceCharacter:
    case kForwardDeleteCharacter:
      // In a read-only object the key is still taken, but without effect.
      if (!object.settings.readOnly) Delete(object, character == kBackspaceCharacter, byWords);
      break;
    default: return false;
  }
  return true;
}

// False for what isn't text of the object: the window may have another use for it.
bool Type(TextObject& object, std::u16string_view text, const EventRecord& event) {
  const uint16_t modifiers = event.modifiers;
  // The key code is in bits 8 to 15 of the message, the character in the lowest byte.
  if (IsKeyForMenus(static_cast<uint8_t>(event.message >> 8), modifiers, text)) return false;
  // Tab is left out here because it is text in an object of several lines; a return is let through
  // below by `endsLine`.
  const bool isControl = text.size() == 1 && text[0] < 32 && text[0] != kTabCharacter;
  const bool endsLine = text == u"\r";
  if (text.empty() || modifiers & kCommandModifier || object.settings.readOnly) return false;
  if (isControl && !endsLine) return false;
  // A single line has no place for returns and tabs and hands them back to the window. The test
  // for empty text above must come first, as this reads the first unit.
  if (object.IsSingleLine() && (endsLine || text[0] == kTabCharacter)) return false;
  // The last argument is true for typing and for deleting by key, and false for pasting and
  // clearing.
  object.Replace(object.Selection().Start(), object.Selection().End(), text, true);
  return true;
}

// A key that no handler of the window took.
bool TypeIntoWindow(WindowRef window, EventRef event) {
  TextObject* object = TextObject::FocusedIn(window);
  EventRecord record;
  if (!object || !ConvertEventRefToEventRecord(event, &record)) return false;
  return ObeyKey(*object, static_cast<uint8_t>(record.message), record.modifiers) ||
         Type(*object, GetEventText(event, kParamText), record);
}

// GlobalToLocal converts for the current port, so that is switched for the call and then put back.
Point LocalPoint(CGrafPtr port, Point global) {
  CGrafPtr before;
  GetPort(&before);
  SetPort(port);
  GlobalToLocal(&global);
  SetPort(before);
  return global;
}

}  // namespace

OSStatus TXNNewObject(WindowRef window, const Rect* frame, uint32_t options, void* /*refCon*/,
                      TXNObject* object, uint32_t* frameID) {
  // Set again with each object, to the same function; it finds the object by the window's focus,
  // so one hook serves them all.
  gTypeIntoWindow = TypeIntoWindow;
  *object = new TextObject(window, frame ? *frame : Rect{}, options);
  if (frameID) *frameID = 1;
  return 0;
}

void TXNDeleteObject(TXNObject object) { delete object; }

void TXNGetViewRect(TXNObject object, Rect* view) { *view = object->settings.view; }

OSStatus TXNGetRectBounds(TXNObject object, Rect* view, TXNLongRect* destination,
                          TXNLongRect* text) {
  if (view) *view = object->settings.view;
  if (destination) *destination = object->settings.destination;
  if (text) *text = object->Extent();
  return 0;
}

OSStatus TXNSetRectBounds(TXNObject object, const Rect* view, const TXNLongRect* destination,
                          Boolean update) {
  // Both rectangles are stored before the single refresh, so the object is never refreshed with a
  // new view and an old destination.
  if (view) object->settings.view = *view;
  if (destination) object->settings.destination = *destination;
  object->Refresh(update);
  return 0;
}

OSStatus TXNSetData(TXNObject object, const void* text, int32_t bytes, int32_t start, int32_t end) {
  if (object->settings.readOnly) return kTXNRefused;
  const std::u16string characters = UnicodeOfBytes(text, static_cast<size_t>(std::max(bytes, 0)));
  // Only kTXNEnd itself picks the replacement that can't be undone. For a text of 10 units, 0 to
  // 10 covers the same text but goes through Replace.
  if (start <= 0 && end == kTXNEnd) {
    object->ReplaceAll(characters);
  } else {
    const Range range = RangeIn(*object, start, end);
    // One character counts as typed, like a key; anything longer, or nothing, does not.
    object->Replace(range.start, range.end, characters, characters.size() == 1);
  }
  return 0;
}

OSStatus TXNGetData(TXNObject object, int32_t start, int32_t end, Handle* text) {
  const std::u16string_view characters = TextIn(*object, RangeIn(*object, start, end));
  *text = NewHandleOf(characters.data(), characters.size() * sizeof(char16_t));
  return *text ? 0 : MemError();
}

int32_t TXNDataSize(TXNObject object) { return SizeOf(object->Content().characters); }

void TXNGetSelection(TXNObject object, int32_t* start, int32_t* end) {
  const Range selection = SelectionOf(*object);
  *start = selection.start;
  *end = selection.end;
}

OSStatus TXNSetSelection(TXNObject object, int32_t start, int32_t end) {
  // A reversed pair doesn't select backwards: 8 to 3 puts the caret at 8.
  const Range range = RangeIn(*object, start, end);
  object->Select(range.start, range.end);
  return 0;
}

void TXNSelectAll(TXNObject object) { object->Select(0, object->Length()); }

void TXNShowSelection(TXNObject object, Boolean showEnd) {
  const Range selection = SelectionOf(*object);
  object->ShowOffset(showEnd ? selection.end : selection.start);
}

OSStatus TXNSetTypeAttributes(TXNObject object, uint32_t which, const TXNTypeAttributes& attributes,
                              int32_t start, int32_t end) {
  if (object->settings.readOnly) return kTXNRefused;
  const Range range = RangeIn(*object, start, end);
  // Runs for each style in the range, so attributes that `which` leaves out keep their differences
  // from run to run.
  object->ChangeStyles(range.start, range.end, [&](ContentStyle& style) {
    style = Changed(std::move(style), which, attributes);
  });
  return 0;
}

OSStatus TXNGetContinuousTypeAttributes(TXNObject object, uint32_t* continuous,
                                        TXNTypeAttributes* attributes, int32_t start, int32_t end) {
  const Range range = RangeIn(*object, start, end);
  const StyleRuns<ContentStyle>& styles = object->Content().styles;
  uint32_t shared = kTXNFontName | kTXNFontSize | kTXNFace | kTXNColor | kTXNEncoding;
  uint8_t common = 0xFF, any = 0;
  // An empty range has no characters to ask, so it answers with the style that typing would get.
  // The loop is then skipped and everything counts as continuous.
  const ContentStyle& first =
      range.start == range.end ? object->StyleOfInsertion() : styles.At(range.start);
  *attributes = AttributesOf(first);
  // Goes from run to run, not by character: At sets `next` to the end of the run. Comparing each
  // run with the first is enough, since equality with it carries over between the others.
  for (int32_t at = range.start, next; at < range.end; at = next) {
    const ContentStyle& style = styles.At(at, &next);
    shared &= SharedAttributes(first, style);
    common &= style.text.face;
    any |= style.text.face;
  }
  // Faces that some run has but not all. With runs of face 1 and 3, `any` is 3 and `common` is 1,
  // which leaves 2.
  attributes->mixedFace = static_cast<uint8_t>(any & ~common);
  if (continuous) *continuous = shared;
  return 0;
}

OSStatus TXNSetTXNObjectControls(TXNObject object, uint32_t control, int32_t value) {
  TextObject::Settings& settings = object->settings;
  switch (control) {
    // These three return without the refresh below; the controls that break out of the switch need
    // it to show their effect.
    case kTXNReadOnly: settings.readOnly = value; return 0;
    case kTXNNoKeyboardSync: settings.noKeyboardSync = value; return 0;
    case kTXNVisible: object->SetVisible(value); return 0;
    case kTXNNoWrap: settings.noWrap = value; break;
    case kTXNRightToLeft: settings.rightToLeft = value; break;
    case kTXNSelectable: settings.selectable = value; break;
    case kTXNSelectionWhenInactive: settings.marksWhenInactive = value; break;
    case kTXNJustification: settings.justification = value; break;
    default: return kTXNNoSuchControl;
  }
  object->Refresh();
  return 0;
}

OSStatus TXNGetTXNObjectControls(TXNObject object, uint32_t control, int32_t* value) {
  const TextObject::Settings& settings = object->settings;
  switch (control) {
    case kTXNNoWrap: *value = settings.noWrap; return 0;
    case kTXNRightToLeft: *value = settings.rightToLeft; return 0;
    case kTXNReadOnly: *value = settings.readOnly; return 0;
    case kTXNSelectable: *value = settings.selectable; return 0;
    case kTXNSelectionWhenInactive: *value = settings.marksWhenInactive; return 0;
    case kTXNVisible: *value = object->IsVisible(); return 0;
    case kTXNNoKeyboardSync: *value = settings.noKeyboardSync; return 0;
    case kTXNJustification: *value = settings.justification; return 0;
    default: return kTXNNoSuchControl;
  }
}

OSStatus TXNSetBackground(TXNObject object, const RGBColor& color) {
  object->settings.background = color;
  object->Refresh();
  return 0;
}

OSStatus TXNEchoMode(TXNObject object, UniChar echo, Boolean on) {
  // Zero stands for no echo, and TXNCopy reads it that way.
  object->settings.echo = on ? echo : 0;
  object->Refresh();
  return 0;
}

void TXNDraw(TXNObject object, CGrafPtr port) { object->Draw(port ? port : object->WindowPort()); }

OSStatus TXNScroll(TXNObject object, int32_t dv, int32_t dh) {
  // The object takes the horizontal distance first, the reverse of this call.
  object->ScrollBy(dh, dv);
  return 0;
}

OSStatus TXNPointToOffset(TXNObject object, Point point, int32_t* offset) {
  // The text area and not the view, which also holds the scroll bars. Outside it `offset` is left
  // as it was.
  const Rect area = object->TextArea();
  if (!PtInRect(point, &area)) return kTXNOutsideOfView;
  // The origin moves with scrolling, so subtracting it leads to layout coordinates: with the
  // origin at -30, a point at 50 is 80 into the layout.
  const LayoutPoint origin = object->Origin();
  *offset = object->Layout().OffsetAtPoint({point.h - origin.h, point.v - origin.v});
  return 0;
}

OSStatus TXNOffsetToPoint(TXNObject object, int32_t offset, Point* point) {
  // An offset outside the text is taken as its nearest end.
  const LayoutPoint place = object->Layout().PointOfOffset(RangeIn(*object, offset, offset).start);
  const LayoutPoint origin = object->Origin();
  *point = {ClampToShort(int64_t{origin.v} + place.v), ClampToShort(int64_t{origin.h} + place.h)};
  return 0;
}

OSStatus TXNGetLineCount(TXNObject object, uint32_t* count) {
  *count = static_cast<uint32_t>(object->Layout().Lines().size());
  return 0;
}

void TXNFocus(TXNObject object, Boolean on) { object->Focus(on); }

void TXNClick(TXNObject object, const EventRecord* event) {
  const CGrafPtr port = object->WindowPort();
  // The event's place is global and the object works in its window's port. Without a port the
  // click is dropped.
  if (port) object->FollowMouse(LocalPoint(port, event->where), event->modifiers & kShiftModifier);
}

void TXNKeyDown(TXNObject object, const EventRecord* event) {
  // The low byte of the message is one character in the system encoding, so this way in can't
  // bring characters beyond it.
  const auto character = static_cast<char>(event->message);
  if (ObeyKey(*object, static_cast<uint8_t>(character), event->modifiers)) return;
  std::u16string text;
  if (TextToUnicode({&character, 1}, CFStringGetSystemEncoding(), text))
    Type(*object, text, *event);
}

void TXNAdjustCursor(TXNObject object, RgnHandle region) {
  const CGrafPtr port = object->WindowPort();
  if (!port) return;
  Point mouse;
  GetGlobalMouse(&mouse);
  const Point local = LocalPoint(port, mouse);
  const Rect area = object->TextArea();
  // The region is set wherever the mouse is, in the port's local coordinates.
  if (region) RectRgn(region, &area);
  if (PtInRect(local, &area))
    SetCursor(*GetCursor(kCursorIBeam));
  else if (PtInRect(local, &object->settings.view))
    InitCursor();
}

void TXNIdle(TXNObject object) { object->Blink(); }

OSStatus TXNCut(TXNObject object) {
  // Tested before copying, so a refused cut leaves the clipboard as it was.
  if (object->settings.readOnly) return kTXNRefused;
  const OSStatus result = TXNCopy(object);
  // The text is cleared only once it is on the clipboard; with an echo set the copy is refused and
  // so the text stays.
  return result ? result : TXNClear(object);
}

OSStatus TXNCopy(TXNObject object) {
  if (object->settings.echo) return kTXNRefused;
  const std::u16string_view text = TextIn(*object, SelectionOf(*object));
  // An empty selection succeeds without clearing the clipboard.
  if (text.empty()) return 0;
  ScrapRef scrap;
  // Must come before the scrap is fetched, since clearing makes a new scrap and a reference taken
  // earlier would be stale.
  ClearCurrentScrap();
  GetCurrentScrap(&scrap);
  const std::string bytes = BytesOf(text);
  const OSStatus result = PutScrapFlavor(scrap, "utxt"_4, 0, SizeOf(text), text.data());
  if (result) return result;
  return PutScrapFlavor(scrap, "TEXT"_4, 0, static_cast<int32_t>(bytes.size()), bytes.data());
}

std::u16string TXNTextToPaste(TXNObject object) { return TXNAsPasted(object, ClipboardText()); }

std::u16string TXNAsPasted(TXNObject object, std::u16string text) {
  // Nobody could type or see them, and some mean something to methods.
  std::erase_if(text,
                [](char16_t c) { return c < u' ' && c != u'\t' && c != u'\r' && c != u'\n'; });
  // Joining comes after the filter, so removed characters can't stand between separators and leave
  // double blanks.
  return object->IsSingleLine() ? InOneLine(text) : text;
}

OSStatus TXNPaste(TXNObject object) {
  if (object->settings.readOnly) return kTXNRefused;
  const std::u16string text = TXNTextToPaste(object);
  const Range selection = SelectionOf(*object);
  // With nothing to paste the selection stays, instead of being replaced by an empty text.
  if (!text.empty()) object->Replace(selection.start, selection.end, text, false);
  return 0;
}

OSStatus TXNClear(TXNObject object) {
  if (object->settings.readOnly) return kTXNRefused;
  const Range selection = SelectionOf(*object);
  if (selection.start < selection.end) object->Replace(selection.start, selection.end, {}, false);
  return 0;
}

// Asks the same question that callers can ask, so a read-only object also refuses to undo.
void TXNUndo(TXNObject object) {
  if (TXNCanUndo(object)) object->Undo();
}

void TXNRedo(TXNObject object) {
  if (TXNCanRedo(object)) object->Redo();
}

Boolean TXNCanUndo(TXNObject object) {
  return !object->settings.readOnly && object->Changes().CanUndo();
}

Boolean TXNCanRedo(TXNObject object) {
  return !object->settings.readOnly && object->Changes().CanRedo();
}

// Clears the record of changes and leaves the text itself alone.
void TXNForgetChanges(TXNObject object) { object->Changes().Clear(); }

}  // namespace zv
