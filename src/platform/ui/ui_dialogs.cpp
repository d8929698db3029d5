/*
 * Builds dialogs from resources, keeps their items and draws them. GetNewDialog reads the window's
 * description, makes the window hidden, attaches a DialogObject and has the item list read entry
 * by entry into controls, texts and resource numbers. An item's number is its place in the vector
 * plus 1, and 0 stands for none. Changes to items mark their area invalid, and UpdateDialog paints
 * it later. The window leads to its dialog through the owner field, and a dialog is disposed of
 * through its window. The four parameter texts are shared by all dialogs.
 */
#include "platform/ui/ui_dialogs.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/draw_icon.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/files/resources.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_control_list.h"
#include "platform/ui/ui_dialog_list.h"
#include "platform/ui/ui_labels.h"

namespace zv {
namespace {

constexpr int kTextInset = 3;            // of an edit text in its frame
// 3 + 4 = 7 pixels. Erasing, invalidating and the test in UpdateDialog must all use this margin,
// or bits of an old focus ring stay behind.
constexpr int kAround = kTextInset + 4;  // an item with frame and ring
constexpr int16_t kDialogBrush = 1;

// Kept between dialogs until ParamText replaces them.
std::array<std::string, 4> gParameters;

// The reader looks into the resource itself without copying, so it is good just as long as the
// handle's data stays in place.
ByteReader ReaderOf(Handle resource) {
  return ByteReader(std::string_view(*resource, static_cast<size_t>(GetHandleSize(resource))));
}

Rect ReadRect(ByteReader& in) {
  const int16_t top = in.S16(), left = in.S16(), bottom = in.S16();
  return {top, left, bottom, in.S16()};
}

// Called for the three control kinds alone, so whatever is neither check box nor radio button is a
// push button.
int16_t ControlProcOf(int kind) {
  return kind == kCheckBoxItem      ? int16_t{kCheckBoxProc}
         : kind == kRadioButtonItem ? int16_t{kRadioButtonProc}
                                    : int16_t{kPushButtonProc};
}

bool HasText(const DialogItem& item) {
  return item.Kind() == kStaticTextItem || item.Kind() == kEditTextItem;
}

std::string TextOf(const DialogText& text) {
  if (!text.te) return text.bytes;
  // The edit record's text has no closing zero; its length has to come from teLength.
  return {*TEGetText(text.te), static_cast<size_t>((*text.te)->teLength)};
}

void StartEditing(DialogObject& dialog, DialogItem& item, std::string_view text) {
  // TENew ties the record to the current port and takes its font from there, so the dialog's port
  // must be set first.
  const InPortOf port(*dialog.window);
  item.text->te = TENew(&item.bounds, &item.bounds);
  if (!item.text->te) return;
  TEAutoView(true, item.text->te);
  TESetText(text.data(), static_cast<int32_t>(text.size()), item.text->te);
}

void Erase(const DialogItem& item) {
  const NormalDrawing normal;
  const Rect area = Outset(item.bounds, kAround);
  SetThemeBackground(kDialogBrush, 32, true);
  EraseRect(&area);
}

void Invalidate(const DialogObject& dialog, const DialogItem& item) {
  const Rect area = Outset(item.bounds, kAround);
  InvalWindowRect(dialog.window, &area);
}

// The edit record has its own copies of the rectangle, so both are set here. A new width moves the
// line breaks, which TECalText works out again.
void PlaceItem(DialogItem& item, const Rect& bounds) {
  item.bounds = bounds;
  if (item.control) SetControlBounds(item.control, &bounds);
  if (!item.text || !item.text->te) return;
  TERec& record = **item.text->te;
  record.destRect = record.viewRect = bounds;
  TECalText(item.text->te);
}

void DrawItemText(const DialogItem& item) {
  const CGrafPtr port = DrawCurrentPort();
  const TextStyle style{.font = port->text.font, .size = port->text.size};
  // Parameters are put in at drawing time. The stored text keeps its ^0, so a later ParamText
  // shows at the next redraw.
  DrawWrapped(port, UnicodeOf(UiWithParameters(item.text->bytes)), style, item.bounds);
}

// The order counts: the wide erase comes first, then frame and ring, and the text last, since
// erasing after it would wipe it out.
void DrawEditText(const DialogObject& dialog, const DialogItem& item, bool focused) {
  Erase(item);  // with the ring that it may have had
  const Rect frame = Outset(item.bounds, kTextInset);
  const NormalDrawing normal;
  EraseRect(&frame);
  DrawThemeEditTextFrame(&frame, dialog.window->hilited ? kThemeStateActive : kThemeStateInactive);
  if (focused) DrawThemeFocusRect(&frame, true);
  if (item.text->te) TEUpdate(&item.bounds, item.text->te);
}

void DrawItemIcon(const DialogItem& item) {
  // The colour icon is tried first. GetCIcon makes a new one at each call, so it is disposed of
  // here; the plain icon is a resource and stays loaded.
  if (const CIconHandle icon = GetCIcon(item.resource)) {
    PlotCIcon(&item.bounds, icon);
    DisposeCIcon(icon);
  } else if (const Handle plain = GetIcon(item.resource)) {
    PlotIcon(&item.bounds, plain);
  }
}

void DrawItemPicture(const DialogItem& item) {
  if (const Handle picture = GetResource("PICT"_4, item.resource))
    DrawPicture(reinterpret_cast<PicHandle>(picture), &item.bounds);
}

// The number must be that of an existing item, as it isn't checked here.
void DrawItem(DialogObject& dialog, int16_t number) {
  const DialogItem& item = *dialog.Item(number);
  if (item.hidden) return;
  switch (item.Kind()) {
    case kUserItem:
      if (item.drawer) item.drawer(&dialog, number);
      break;
    case kStaticTextItem: DrawItemText(item); break;
    case kEditTextItem: DrawEditText(dialog, item, number == dialog.focus); break;
    case kIconItem: DrawItemIcon(item); break;
    case kPictureItem: DrawItemPicture(item); break;
    default: break;  // the window draws its controls
  }
}

// Stores the number in the field that `which` points to and marks the button in the window. Item 0
// clears both, because Item(0) is null; any other number must exist. For an item without a control
// the number is kept but no button is marked.
OSErr SetSpecialItem(DialogRef dialog, int16_t item, int16_t DialogObject::*which,
                     OSStatus (*mark)(WindowRef window, ControlRef button)) {
  if (!LowIsLive(dialog) || (item && !dialog->Item(item))) return kUiParamErr;
  dialog->*which = item;
  const DialogItem* button = dialog->Item(item);
  mark(dialog->window, button ? button->control : nullptr);
  return 0;
}

}  // namespace

DialogObject::~DialogObject() {
  // Deleting a text also disposes of its edit record, in ~DialogText. The controls belong to the
  // window and go with it.
  for (const DialogItem& item : items) LowDelete(item.text);
}

// On null the window is still the caller's to dispose of, as GetNewDialog does.
DialogRef UiMakeDialog(WindowRef window) {
  auto* dialog = LowMake<DialogObject>(window);
  if (!dialog) return nullptr;
  window->owner = dialog;
  window->kind = kDialogKind;
  SetThemeWindowBackground(window, kDialogBrush, false);
  return dialog;
}

void UiAddDialogItem(DialogRef dialog, int16_t type, const Rect& bounds, std::string_view text) {
  DialogItem item{.type = type, .bounds = bounds};
  const auto number = static_cast<int16_t>(dialog->items.size() + 1);
  if (item.IsControl()) {
    Str255 title;
    // A Pascal string holds its length in one byte, so longer titles are cut at 255.
    title[0] = static_cast<unsigned char>(std::min<size_t>(text.size(), 255));
    std::copy_n(text.begin(), title[0], title + 1);
    item.control = NewControl(dialog->window, &bounds, title, true, 0, 0, 1,
                              ControlProcOf(item.Kind()), number);
  } else if (HasText(item)) {
    item.text = LowMake<DialogText>(dialog, std::string(text));
    if (item.text && item.Kind() == kEditTextItem) StartEditing(*dialog, item, text);
  } else if (text.size() >= 2) {
    item.resource = ByteReader(text).S16();
  }
  // The item must be in the list before the two calls below, which look it up by number.
  // DialogItem has no destructor, so the copy shares the text pointer and the local one's end
  // frees nothing.
  dialog->items.push_back(item);
  // The first edit text gets the keys.
  if (item.Kind() == kEditTextItem && !dialog->focus) UiFocusDialogItem(*dialog, number);
  if (number == 1 && item.Kind() == kButtonItem) SetDialogDefaultItem(dialog, 1);
}

// Their number less one, then for each 4 zeros, bounds, type and counted data of even length.
bool UiReadDialogItems(int16_t id, const DialogItemVisitor& visit) {
  const Handle resource = GetResource("DITL"_4, id);
  if (!resource) return false;
  ByteReader in = ReaderOf(resource);
  // A stored 2 means three items, and a stored -1 means none, which still counts as success.
  for (int left = in.S16() + 1; left > 0 && in.Ok(); --left) {
    in.Skip(4);
    const Rect bounds = ReadRect(in);
    // Holds the kind and the disabled bit together: 136 is 128 + 8, a disabled static text.
    const int16_t type = in.U8();
    const std::string_view data = in.PString();
    if (data.size() % 2) in.Skip(1);
    // A damaged entry isn't visited, but those before it have been, so on false the caller must
    // drop what it built. The data points into the resource; a visitor that keeps it has to copy
    // it.
    if (in.Ok()) visit(type, bounds, data);
  }
  return in.Ok();
}

void UiFocusDialogItem(DialogObject& dialog, int16_t item) {
  if (dialog.focus == item) return;
  // Braces evaluate from left to right, so this visits the old item and then the new one, with the
  // focus already changed. From 2 to 4 it deactivates 2 and activates 4. A 0 on either side finds
  // no item and is skipped.
  for (const int16_t changed : {std::exchange(dialog.focus, item), item}) {
    const DialogItem* text = dialog.Item(changed);
    if (!text || !text->text || !text->text->te) continue;
    if (changed == item)
      TEActivate(text->text->te);
    else
      TEDeactivate(text->text->te);
    Invalidate(dialog, *text);
  }
}

std::string UiWithParameters(std::string text) {
  for (size_t at = 0; (at = text.find('^', at)) != text.npos;) {
    const char digit = at + 1 < text.size() ? text[at + 1] : '\0';
    if (digit < '0' || digit > '3') {
      ++at;
      continue;
    }
    const std::string& parameter = gParameters[static_cast<size_t>(digit - '0')];
    text.replace(at, 2, parameter);
    // Goes on after the inserted text, so a ^ within a parameter isn't replaced. With "A^1" for
    // ^0, "Delete ^0?" is found at 7, continues at 10 and ends as "Delete A^1?". A ^ at the end or
    // before another character stays as it is.
    at += parameter.size();
  }
  return text;
}

DialogRef GetNewDialog(int16_t id, void* storage, WindowRef behind) {
  const Handle resource = GetResource("DLOG"_4, id);
  if (!resource) return nullptr;
  ByteReader in = ReaderOf(resource);
  const Rect bounds = ReadRect(in);
  const int16_t definition = in.S16();
  const bool visible = in.U8();
  in.Skip(1);
  const bool closeBox = in.U8();
  in.Skip(1);
  const int32_t refCon = in.S32();
  const int16_t itemsID = in.S16();
  const std::string title(in.PString());
  // One check covers all the reads above, before any window exists that would need disposing of.
  if (!in.Ok()) return nullptr;

  Str255 name;
  // The title was read with a one-byte length, so it fits.
  name[0] = static_cast<unsigned char>(title.size());
  std::copy(title.begin(), title.end(), name + 1);
  // Made invisible whatever the resource says, so that the window isn't seen before its items are
  // complete.
  const WindowRef window =
      NewCWindow(storage, &bounds, name, false, definition, behind, closeBox, refCon);
  if (!window) return nullptr;
  const DialogRef dialog = UiMakeDialog(window);
  const auto add = [dialog](int16_t type, const Rect& box, std::string_view text) {
    UiAddDialogItem(dialog, type, box, text);
  };
  // Either failure disposes of the window, and with it the items already added.
  if (!dialog || !UiReadDialogItems(itemsID, add)) {
    DisposeWindow(window);
    return nullptr;
  }
  if (visible) ShowWindow(window);
  return dialog;
}

void DisposeDialog(DialogRef dialog) {
  if (LowIsLive(dialog)) DisposeWindow(dialog->window);
}

void UiForgetDialog(WindowObject& window) {
  // The owner is cleared before the deletion, so the window no longer leads to a dialog that is
  // being destroyed.
  LowDelete(static_cast<DialogRef>(std::exchange(window.owner, nullptr)));
}

WindowRef GetDialogWindow(DialogRef dialog) { return LowIsLive(dialog) ? dialog->window : nullptr; }

DialogRef GetDialogFromWindow(WindowRef window) {
  return UiIsWindow(window) ? static_cast<DialogRef>(window->owner) : nullptr;
}

void DrawDialog(DialogRef dialog) { UpdateDialog(dialog, nullptr); }

// A null region means the whole dialog. Items are drawn in the order of their numbers, so a later
// one lies over an earlier one, and the controls come last.
void UpdateDialog(DialogRef dialog, RgnHandle local) {
  if (!LowIsLive(dialog) || !UiIsWindow(dialog->window)) return;
  const InPortOf port(*dialog->window);
  for (int16_t number = 1; number <= CountDITL(dialog); ++number) {
    const Rect area = Outset(dialog->Item(number)->bounds, kAround);
    if (!local || RectInRgn(&area, local)) DrawItem(*dialog, number);
  }
  if (local)
    UpdateControls(dialog->window, local);
  else
    DrawControls(dialog->window);
}

int16_t CountDITL(DialogRef dialog) {
  return LowIsLive(dialog) ? static_cast<int16_t>(dialog->items.size()) : int16_t{0};
}

// For a dead dialog or a number out of range the results stay untouched, so callers should set
// them beforehand.
void GetDialogItem(DialogRef dialog, int16_t number, int16_t* type, DialogItemRef* content,
                   Rect* bounds) {
  const DialogItem* item = LowIsLive(dialog) ? dialog->Item(number) : nullptr;
  if (!item) return;
  if (type) *type = item->type;
  if (bounds) *bounds = item->bounds;
  if (!content) return;
  *content = item->control ? static_cast<DialogItemRef>(item->control)
             : item->text  ? static_cast<DialogItemRef>(item->text)
                           : reinterpret_cast<DialogItemRef>(item->drawer);
}

// Content is used for user items alone; other kinds keep their control or text. A new type doesn't
// create either. The bounds can't be null.
void SetDialogItem(DialogRef dialog, int16_t number, int16_t type, DialogItemRef content,
                   const Rect* bounds) {
  DialogItem* item = LowIsLive(dialog) ? dialog->Item(number) : nullptr;
  if (!item) return;
  // Invalidated before and after the move, so that both the old place and the new one are
  // repainted.
  Invalidate(*dialog, *item);
  item->type = type;
  if (item->Kind() == kUserItem) item->drawer = reinterpret_cast<UserItemUPP>(content);
  PlaceItem(*item, *bounds);
  Invalidate(*dialog, *item);
}

// The content must come from GetDialogItem for a text item. One that is no longer live gives an
// empty string, and text beyond 255 bytes is cut off.
void GetDialogItemText(DialogItemRef content, StringPtr text) {
  const std::string bytes = LowIsLive(content) ? TextOf(*static_cast<DialogText*>(content)) : "";
  text[0] = static_cast<unsigned char>(std::min<size_t>(bytes.size(), 255));
  std::copy_n(bytes.begin(), text[0], text + 1);
}

void SetDialogItemText(DialogItemRef content, ConstStr255Param text) {
  if (!LowIsLive(content)) return;
  auto& changed = *static_cast<DialogText*>(content);
  if (changed.te)
    TESetText(text + 1, text[0], changed.te);
  else
    changed.bytes = TextOf(text);
  // A text knows its dialog but not its item, so the item is searched for by its pointer.
  for (const DialogItem& item : changed.dialog->items)
    if (item.text == &changed) Invalidate(*changed.dialog, item);
}

void SelectDialogItemText(DialogRef dialog, int16_t number, int16_t start, int16_t end) {
  if (number == 0 && LowIsLive(dialog)) return UiFocusDialogItem(*dialog, 0);
  const DialogItem* item = LowIsLive(dialog) ? dialog->Item(number) : nullptr;
  if (!item || !item->text || !item->text->te) return;
  // The focus moves first, so the selection is set in an active record.
  UiFocusDialogItem(*dialog, number);
  TESetSelect(start, end, item->text->te);
}

void HideDialogItem(DialogRef dialog, int16_t number) {
  DialogItem* item = LowIsLive(dialog) ? dialog->Item(number) : nullptr;
  // Hiding a second time changes nothing.
  if (!item || std::exchange(item->hidden, true)) return;
  if (item->control) HideControl(item->control);
  if (dialog->focus == number) UiFocusDialogItem(*dialog, 0);
  const InPortOf port(*dialog->window);
  // Erased at once, then invalidated too, so that neighbours the wide erase cut into are drawn
  // again.
  Erase(*item);
  Invalidate(*dialog, *item);
}

int16_t FindDialogItem(DialogRef dialog, Point local) {
  for (int16_t number = 1; number <= CountDITL(dialog); ++number) {
    const DialogItem& item = *dialog->Item(number);
    // Where items overlap, the lowest number wins. Hidden ones let the press through to those
    // below.
    if (!item.hidden && PtInRect(local, &item.bounds)) return static_cast<int16_t>(number - 1);
  }
  return -1;
}

OSErr SetDialogDefaultItem(DialogRef dialog, int16_t item) {
  return SetSpecialItem(dialog, item, &DialogObject::defaultItem, SetWindowDefaultButton);
}

OSErr SetDialogCancelItem(DialogRef dialog, int16_t item) {
  return SetSpecialItem(dialog, item, &DialogObject::cancelItem, SetWindowCancelButton);
}

// Null leaves the earlier text in place, while an empty string clears it. Open dialogs aren't
// redrawn by this.
void ParamText(ConstStr255Param t0, ConstStr255Param t1, ConstStr255Param t2, ConstStr255Param t3) {
  const ConstStr255Param texts[] = {t0, t1, t2, t3};
  for (size_t i = 0; i < gParameters.size(); ++i)
    if (texts[i]) gParameters[i] = TextOf(texts[i]);
}

}  // namespace zv
