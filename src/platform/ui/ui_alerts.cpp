// Alerts are dialogs whose items are made on the spot.
#include <cairo.h>

#include <algorithm>
#include <cstdlib>

#include "platform/base/bytes.h"
#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_dialog_list.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_test.h"

namespace zv {
namespace {

// The text begins at 24 + 56 + 16 = 96, which leaves 440 - 24 - 96 = 320 for its width.
constexpr int kWidth = 440, kMargin = 24, kIconSize = 56, kTextLeft = kMargin + kIconSize + 16;
constexpr int kTextWidth = kWidth - kMargin - kTextLeft;
constexpr int kTextGap = 8, kButtonGap = 20;
constexpr int kButtonHeight = 20, kLeastButton = 80, kButtonPadding = 16, kHelpButtonWidth = 34;
constexpr int16_t kHelpItem = 4;
const TextStyle kMessageStyle{.size = 13, .face = kFaceBold};
const TextStyle kExplanationStyle{.size = 11};
const TextStyle kButtonStyle{.size = 13};

struct AlertTexts {
  int16_t kind;
  std::u16string message, explanation;

  int MessageHeight() const { return WrappedHeight(message, kMessageStyle, kTextWidth); }
  int Height() const {
    // An explanation that measures 0 brings no gap either, so the alert is no taller than its
    // message needs.
    const int more = WrappedHeight(explanation, kExplanationStyle, kTextWidth);
    return MessageHeight() + (more ? more + kTextGap : 0);
  }
};

void DrawSign(cairo_t* cr, int16_t kind, const Rect& box) {
  constexpr uint32_t kColors[] = {0xD9463E, 0x3875D7, 0xF2B72B};
  const double size = WidthOf(box), middle = box.left + size / 2;
  cairo_set_antialias(cr, CAIRO_ANTIALIAS_DEFAULT);
  // `kind` indexes the colours unchecked here; DrawAlert tests its range before calling.
  SetCairoColor(cr, kColors[kind]);
  cairo_set_line_join(cr, CAIRO_LINE_JOIN_ROUND);
  cairo_set_line_width(cr, 8);
  if (kind == kCautionAlert) {
    cairo_move_to(cr, middle, box.top + 6);
    cairo_line_to(cr, box.right - 5, box.bottom - 7);
    cairo_line_to(cr, box.left + 5, box.bottom - 7);
    cairo_close_path(cr);
    // The wide stroke with round joins gives the triangle its rounded corners; the path is kept so
    // that the fill below can close the middle.
    cairo_stroke_preserve(cr);
  } else {
    cairo_arc(cr, middle, box.top + size / 2, size / 2 - 2, 0, 6.2832);
  }
  cairo_fill(cr);

  // An exclamation mark; turned over, it is the sign for a note.
  SetCairoColor(cr, 0xFFFFFF);
  cairo_set_line_cap(cr, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_width(cr, 6);
  // The mark is 26 high. Upright, its bar runs from 0 to 15 with the dot at 25; for a note these
  // are mirrored to 26, 11 and 1.
  const double top = box.top + (kind == kCautionAlert ? 20 : 15), bottom = top + 26;
  const bool note = kind == kNoteAlert;
  cairo_move_to(cr, middle, note ? bottom : top);
  cairo_line_to(cr, middle, note ? top + 11 : top + 15);
  cairo_stroke(cr);
  cairo_arc(cr, middle, note ? top + 1 : bottom - 1, 3.5, 0, 6.2832);
  cairo_fill(cr);
}

void DrawAlert(DialogRef dialog, int16_t) {
  // The window's reference constant holds the address that MakeAlert put there, so the texts must
  // outlive the window.
  const auto& texts = *reinterpret_cast<const AlertTexts*>(GetWRefCon(GetDialogWindow(dialog)));
  const Rect icon = RectOf(kMargin, kMargin, kMargin + kIconSize, kMargin + kIconSize);
  if (texts.kind >= kStopAlert && texts.kind <= kCautionAlert)
    PaintTheme(icon, [&](cairo_t* cr) { DrawSign(cr, texts.kind, icon); });
  const CGrafPtr port = DrawCurrentPort();
  // The bottom is far off so as not to limit the text; MakeAlert has already sized the window by
  // the same measurements.
  Rect box = RectOf(kTextLeft, kMargin, kTextLeft + kTextWidth, 30000);
  DrawWrapped(port, texts.message, kMessageStyle, box);
  // Starts where the message ends by MessageHeight, which Height also uses; changing one without
  // the other would shift the text against the buttons.
  box.top = static_cast<int16_t>(kMargin + texts.MessageHeight() + kTextGap);
  DrawWrapped(port, texts.explanation, kExplanationStyle, box);
}

// Adds the buttons as items 1 to 4; those without a title are there, but never seen.
void AddButtons(DialogRef dialog, const AlertStdAlertParamRec& options, int top) {
  const auto add = [&](const std::string& title, int left, int width) {
    const Rect box = RectOf(left, top, left + width, top + kButtonHeight);
    // A button without a title becomes a user item with an empty box, which keeps the numbers of
    // those after it. It returns a width of 0, so its neighbour moves into its place.
    UiAddDialogItem(dialog, title.empty() ? kUserItem : kButtonItem, title.empty() ? Rect{} : box,
                    title);
    return title.empty() ? 0 : width + 12;
  };
  const auto titleOf = [](ConstStr255Param text, const char* standard) -> std::string {
    // Compares the pointer, not the text: kDefaultAlertText stands for the usual title.
    if (text == kDefaultAlertText) return standard;
    return BytesOf(UnicodeOf(text));
  };
  const auto widthOf = [](const std::string& title) {
    // A label of 60 gives 60 + 32 = 92; one of 40 would give 72 and is widened to 80.
    return std::max(kLeastButton, LabelWidth(UnicodeOf(title), kButtonStyle) + 2 * kButtonPadding);
  };
  const std::string accept = titleOf(options.defaultText, "OK");
  const std::string cancel = titleOf(options.cancelText, "Cancel");
  const std::string other = titleOf(options.otherText, "Don't Save");
  int right = kWidth - kMargin;
  // From the right edge at 416, an accept button of 80 starts at 336, and cancel then ends at 416
  // - 92 = 324. The order of the calls is the order of the item numbers.
  right -= add(accept, right - widthOf(accept), widthOf(accept));
  add(cancel, right - widthOf(cancel), widthOf(cancel));
  add(other, kTextLeft, widthOf(other));
  add(options.helpButton ? "?" : "", kMargin, kHelpButtonWidth);
}

// The front one that the user works in.
WindowRef WindowOfAlert(WindowRef alert) {
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window)) {
    uint32_t windowClass = 0;
    GetWindowClass(window, &windowClass);
    const bool isWorkedIn = windowClass == kDocumentWindow || windowClass == kModalWindow ||
                            windowClass == kMovableModalWindow;
    // The alert is passed over because its own window is already in the list when MakeAlert asks.
    if (window != alert && isWorkedIn && IsWindowVisible(window)) return window;
  }
  return nullptr;
}

// A third down the part of it that shows; the screen's own place without one.
void PlaceOver(WindowRef alert, WindowRef owner) {
  // Done first as the fallback: the alert stays there if there is no owner, its bounds can't be
  // had or no part of it shows.
  RepositionWindow(alert, nullptr, kAlertPositionOnMainScreen);
  Rect free, owned, seen, own;
  GetAvailableWindowPositioningBounds(nullptr, &free);
  if (!owner || GetWindowBounds(owner, kWindowStructureRgn, &owned) ||
      !SectRect(&owned, &free, &seen))
    return;
  GetWindowBounds(alert, kWindowStructureRgn, &own);
  const auto place = [](int start, int room, int first, int last) {
    // The far limit is applied first and the near one last, so an alert too big for the screen
    // keeps its top left corner in view. With a visible part from 100 to 800 and an alert 160
    // high, the top is at 100 + 540 / 3 = 280.
    return static_cast<int16_t>(std::max(std::min(start + room, last), first));
  };
  MoveWindowStructure(
      alert,
      place(seen.left, (WidthOf(seen) - WidthOf(own)) / 2, free.left, free.right - WidthOf(own)),
      place(seen.top, (HeightOf(seen) - HeightOf(own)) / 3, free.top, free.bottom - HeightOf(own)));
}

DialogRef MakeAlert(AlertTexts& texts, const AlertStdAlertParamRec& options) {
  // The sign sets the least height: a short text puts the buttons at 24 + 56 + 20 = 100 and makes
  // the window 140 high.
  const int buttonTop = kMargin + std::max(kIconSize, texts.Height()) + kButtonGap;
  const Rect bounds = RectOf(0, 0, kWidth, buttonTop + kButtonHeight + kMargin - 4);
  WindowRef window;
  if (CreateNewWindow(options.movable ? kMovableAlertWindow : kAlertWindow, 0, &bounds, &window))
    return nullptr;
  // `texts` is kept by address, not copied; the caller must hold on to it until the dialog is
  // disposed of.
  SetWRefCon(window, reinterpret_cast<intptr_t>(&texts));
  const DialogRef dialog = UiMakeDialog(window);
  if (!dialog) {
    // No dialog exists yet to take the window along, so it is disposed of by itself.
    DisposeWindow(window);
    return nullptr;
  }
  // The buttons come first to become items 1 to 4. The item that draws sign and texts covers the
  // whole window and follows them, disabled; `items.back()` below relies on it having just been
  // added.
  AddButtons(dialog, options, buttonTop);
  UiAddDialogItem(dialog, kUserItem | kItemDisabledBit, bounds, "");
  dialog->items.back().drawer = DrawAlert;
  SetDialogDefaultItem(dialog, options.defaultButton);
  SetDialogCancelItem(dialog, options.cancelButton);
  PlaceOver(window, WindowOfAlert(window));
  return dialog;
}

// The texts and buttons of an alert from resources, drawn like all others.
int16_t AlertOfResource(int16_t kind, int16_t id, ModalFilterUPP filter) {
  constexpr size_t kBounds = 8;
  const Handle alert = GetResource("ALRT"_4, id);
  if (!alert) return -1;
  ByteReader in(std::string_view(*alert, static_cast<size_t>(GetHandleSize(alert))));
  // After the bounds comes the number of the item list, which is read below; the rest of the
  // resource isn't used.
  in.Skip(kBounds);
  std::string message;
  std::vector<std::string> buttons;
  const bool read =
      UiReadDialogItems(in.S16(), [&](int16_t type, const Rect&, std::string_view text) {
        // The disabled bit is masked out, so a disabled item is still recognised by its type.
        // Static texts are joined in the order they are found.
        if ((type & ~kItemDisabledBit) == kButtonItem) buttons.emplace_back(text);
        if ((type & ~kItemDisabledBit) == kStaticTextItem) message += text;
      });
  if (!read || !in.Ok()) return -1;
  // Exactly three titles are needed: missing ones become empty and thus unseen buttons, surplus
  // ones are dropped.
  buttons.resize(3);
  Str255 titles[3], text;
  for (size_t i = 0; i < buttons.size(); ++i) CopyToPString(UnicodeOf(buttons[i]), titles[i]);
  CopyToPString(UnicodeOf(UiWithParameters(message)), text);
  // The options point into the local title buffers, which works because StandardAlert returns only
  // after the alert is gone.
  const AlertStdAlertParamRec options{.filterProc = filter,
                                      .defaultText = titles[0],
                                      .cancelText = titles[1],
                                      .otherText = titles[2]};
  int16_t hit = 0;
  // An alert that can't be shown gives -1, like a resource that can't be read.
  return StandardAlert(kind, text, nullptr, &options, &hit) ? int16_t{-1} : hit;
}

}  // namespace

OSErr StandardAlert(int16_t kind, ConstStr255Param message, ConstStr255Param explanation,
                    const AlertStdAlertParamRec* options, int16_t* button) {
  std::string answer;
  // What can't be asked wasn't allowed.
  *button = options && options->cancelButton ? options->cancelButton : int16_t{kAlertDefault};
  // A prepared answer takes the place of the window; atoi makes 0 of one that isn't a number.
  if (UiTakeAnswer("alert", answer)) {
    *button = static_cast<int16_t>(std::atoi(answer.c_str()));
    return 0;
  }
  const AlertStdAlertParamRec standard;
  // Lives on the stack through ModalDialog and DisposeDialog, as the window refers to it until
  // then.
  AlertTexts texts{kind, UnicodeOf(message), UnicodeOf(explanation)};
  const DialogRef dialog = MakeAlert(texts, options ? *options : standard);
  if (!dialog) return kMemoryFull;
  CGrafPtr port;
  GetPort(&port);
  ShowWindow(GetDialogWindow(dialog));
  ModalDialog(options ? options->filterProc : nullptr, button);
  DisposeDialog(dialog);
  // The port noted before the alert was shown is made current again once the dialog is gone, so
  // the caller goes on drawing where it was.
  SetPort(port);
  return 0;
}

int16_t Alert(int16_t id, ModalFilterUPP filter) {
  return AlertOfResource(kPlainAlert, id, filter);
}

}  // namespace zv
