/*
 * Builds a modal form of labelled rows above buttons and runs it until a button gives an answer.
 * Rows write the user's choices straight into the caller's variables, which must therefore stay
 * alive. Popups report by command, text lines are polled while the form idles, and sliders write
 * while they are dragged; a change ends in TellChange, which calls the caller's function, shows
 * the variables again and redraws. Rows and buttons are added first, then Run sizes and shows the
 * window.
 */
#include "platform/ui/ui_form.h"

#include <algorithm>
#include <utility>

#include "platform/base/core_foundation.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_line_field.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_modal.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr int kMargin = 20, kGap = 10, kLabelWidth = 110, kFieldWidth = 270;
// Comes to 2 * 20 + 110 + 10 + 270 = 430.
constexpr int kWidth = 2 * kMargin + kLabelWidth + kGap + kFieldWidth;
constexpr int kRowHeight = 22, kButtonHeight = 20, kLeastButtonWidth = 80;
// Command 1003 is row 3 and 2001 is button 1, so row indexes must stay below 1000.
constexpr uint32_t kRowCommand = 1000, kButtonCommand = 2000;  // + index

const TextStyle kLabelStyle{.font = kSystemFont, .size = 13};

ControlRef MakeControl(WindowRef window, const Rect& bounds, std::u16string_view title, int value,
                       int minimum, int maximum, int16_t definition, size_t command) {
  Str255 name;
  CopyToPString(title, name);
  const ControlRef control =
      NewControl(window, &bounds, name, true, static_cast<int16_t>(value),
                 static_cast<int16_t>(minimum), static_cast<int16_t>(maximum), definition, 0);
  SetControlCommandID(control, static_cast<uint32_t>(command));
  return control;
}

}  // namespace

// Something to set. `box` is its place beside the label.
struct UiForm::Row {
  virtual ~Row() = default;
  virtual void Show() {}                 // the variable
  virtual void Draw() const {}           // what is no control
  virtual bool Take() { return false; }  // the user's choice; true: it is another
  virtual bool Press(Point, const EventRecord&) { return false; }  // local; true: it was here
  virtual LineField* Field() { return nullptr; }
  virtual ControlRef Control() { return nullptr; }

  WindowRef window = nullptr;
  std::u16string label;
  Rect box{};
};

namespace {

struct PopupRow : UiForm::Row {
  PopupRow(WindowRef in, const Rect& place, size_t command,
           const std::vector<std::u16string>& items, int* chosen)
      : index(chosen) {
    // Buttons find their menu among those that are installed.
    constexpr int16_t kPopupID = -16481;
    CreateNewMenu(kPopupID, 0, &menu);
    for (const std::u16string& item : items) {
      const auto text =
          CFStringCreateWithCharacters(item.data(), static_cast<int32_t>(item.size()));
      AppendMenuItemTextWithCFString(menu, text.get(), kItemIgnoreMeta, 0, nullptr);
    }
    // The menu is installed only while the control is made; taking it out again frees the ID for
    // the next popup. The row keeps its own reference until the destructor.
    InsertMenu(menu, kHierarchicalMenu);
    const Rect bounds = RectOf(place.left, place.top + 1, place.right, place.top + 21);
    popup = MakeControl(in, bounds, {}, 1, kPopupID, 0, kPopupButtonFixedProc, command);
    DeleteMenu(kPopupID);
    SetControl32BitMaximum(popup, static_cast<int32_t>(items.size()));
  }
  ~PopupRow() override { ReleaseMenu(menu); }

  // The control counts from 1 and the variable from 0: index 2 shows as value 3.
  void Show() override { SetControlValue(popup, static_cast<int16_t>(*index + 1)); }
  bool Take() override {
    const int now = GetControlValue(popup) - 1;
    return std::exchange(*index, now) != now;
  }
  ControlRef Control() override { return popup; }

  int* index;
  MenuRef menu = nullptr;
  ControlRef popup;
};

struct TextRow : UiForm::Row {
  TextRow(WindowRef in, const Rect& place, std::u16string* shown) : text(shown), field(in, place) {}

  void Show() override {
    // TellChange shows the rows after a keystroke. Setting equal text again would select all of
    // it, as UiFocus does with this same call.
    if (field.Text() != *text) field.SetText(*text, text->size());
  }
  void Draw() const override { field.Draw(); }
  bool Take() override {
    std::u16string now = field.Text();
    if (now == *text) return false;
    *text = std::move(now);
    return true;
  }
  bool Press(Point, const EventRecord& press) override { return field.Press(press); }
  LineField* Field() override { return &field; }

  std::u16string* text;
  LineField field;
};

// Draws over what the row showed before.
void EraseRow(const Rect& box) {
  SetThemeBackground(1, ThemeDepth(), true);
  EraseRect(&box);
}

struct SliderRow : UiForm::Row {
  SliderRow(int most, int* number) : greatest(most), value(number) {}

  ThemeTrackDrawInfo Track() const {
    return {.kind = kThemeSliderTrack,
            .bounds = box,
            .max = greatest,
            .value = *value,
            .attributes = kTrackHorizontal | kTrackShowThumb};
  }
  void Draw() const override {
    const NormalDrawing normal;
    EraseRow(box);
    const ThemeTrackDrawInfo track = Track();
    DrawThemeTrack(&track, nullptr, nullptr, 0);
  }
  // The thumb jumps to the mouse and follows it.
  bool Press(Point at, const EventRecord&) override {
    if (!PtInRect(at, &box)) return false;
    // The first pass uses the press itself. The distance from the thumb's middle gives the new
    // value: a thumb from 100 to 116 has its middle at 108, so a mouse at 150 asks for 42 to the
    // right. The track is built anew in each pass because the value may have changed.
    for (uint16_t result = kMouseTrackingDown; result != kMouseTrackingUp;) {
      const ThemeTrackDrawInfo track = Track();
      Rect thumb;
      GetThemeTrackThumbRect(&track, &thumb);
      const int now = GetThemeTrackLiveValue(&track, at.h - (thumb.left + thumb.right) / 2);
      if (std::exchange(*value, now) != now) moved();
      // A null port means the current one, which HandlePress has set to the window's. An error
      // ends the drag and keeps the value reached.
      if (TrackMouseLocation(nullptr, &at, &result)) break;
    }
    return true;
  }

  int greatest;
  int* value;
  std::function<void()> moved;
};

struct PictureRow : UiForm::Row {
  explicit PictureRow(std::function<void(const Rect&)> function) : draw(std::move(function)) {}
  void Draw() const override {
    const NormalDrawing normal;
    EraseRow(box);
    const NormalDrawing sample;
    draw(box);
  }
  std::function<void(const Rect&)> draw;
};

Rect FieldBox(int top, int height) {
  const int left = kMargin + kLabelWidth + kGap;
  return RectOf(left, top, left + kFieldWidth, top + height);
}

}  // namespace

// The height of 100 is provisional; Run sets the real one. The handler is given `this`, so the
// form must stay at its address. It isn't removed by hand but goes with the window's event target.
UiForm::UiForm(ConstStr255Param title) : fBottom(kMargin) {
  const Rect content = RectOf(0, 0, kWidth, 100);
  CreateNewWindow(kMovableModalWindow, kWindowStandardHandler, &content, &fWindow);
  SetThemeWindowBackground(fWindow, 1, false);
  SetWTitle(fWindow, title);
  constexpr EventTypeSpec kTypes[] = {{kMouseEvents, kMouseEventDown},
                                      {kTextEvents, kTextEventUnicodeForKey},
                                      {kCommandEvents, kCommandProcess},
                                      {kWindowEvents, kWindowDrawContent}};
  InstallEventHandler(GetWindowEventTarget(fWindow), HandleEvent, kTypes, this);
}

UiForm::~UiForm() {
  // Rows go while the window that their fields were made in still exists.
  fRows.clear();
  DisposeWindow(fWindow);
}

void UiForm::AddPopup(std::u16string label, const std::vector<std::u16string>& items, int* index) {
  // fRows.size() is the index that Add will give this row, and HandleCommand finds the row by it.
  auto row = std::make_unique<PopupRow>(fWindow, FieldBox(fBottom, kRowHeight),
                                        kRowCommand + fRows.size(), items, index);
  row->label = std::move(label);
  Add(std::move(row), kRowHeight);
}

void UiForm::AddText(std::u16string label, std::u16string* text) {
  auto row = std::make_unique<TextRow>(fWindow, FieldBox(fBottom, kRowHeight), text);
  row->label = std::move(label);
  Add(std::move(row), kRowHeight);
}

void UiForm::AddSlider(std::u16string label, int greatest, int* value) {
  auto row = std::make_unique<SliderRow>(greatest, value);
  row->label = std::move(label);
  row->moved = [this] { TellChange(); };
  Add(std::move(row), kRowHeight);
}

void UiForm::AddPicture(int height, std::function<void(const Rect&)> draw) {
  Add(std::make_unique<PictureRow>(std::move(draw)), height);
}

void UiForm::Add(std::unique_ptr<Row> row, int height) {
  row->window = fWindow;
  row->box = FieldBox(fBottom, height);
  // fBottom is the top of the next row: a first row at 20, 22 high, puts the second at 52.
  fBottom += height + kGap;
  fRows.push_back(std::move(row));
}

// The first button becomes the default, and answer 0 marks the cancel button. Answers must not be
// negative, as Run waits for 0 or more, and only a button can end it, so a form needs at least
// one.
void UiForm::AddButton(ConstStr255Param title, int answer) {
  const ControlRef button =
      MakeControl(fWindow, RectOf(0, 0, kLeastButtonWidth, kButtonHeight), UnicodeOf(title), 0, 0,
                  1, kThemePushButtonProc, kButtonCommand + fButtons.size());
  fButtons.push_back({button, answer});
}

int UiForm::Run(const std::function<void()>& changed, Point where) {
  // Without a user the answer is 0, the same as cancelling.
  if (!UiHasUser()) return 0;
  PlaceButtons();
  // With two rows of 22, fBottom is 84: the buttons stand at 94 and the height is 134.
  SizeWindow(fWindow, kWidth, static_cast<int16_t>(fBottom + kGap + kButtonHeight + kMargin), true);
  if (where == Point{} || where == Point{-1, -1})
    RepositionWindow(fWindow, nullptr, kAlertPositionOnMainScreen);
  else
    MoveWindow(fWindow, where.h, where.v, false);
  ConstrainWindowToScreen(fWindow, kWindowStructureRgn, 0, nullptr, nullptr);
  for (const auto& row : fRows) row->Show();
  const std::vector<FocusStop> stops = Stops();
  // The projection yields the field pointer, so this finds the first stop that is a line of text.
  // The rows were shown before, so UiFocus selects the current text.
  const auto line = std::ranges::find_if(stops, &FocusStop::field);
  if (line != stops.end()) UiFocus(fWindow, stops, *line);
  fChanged = &changed;
  fAnswer = -1;
  ShowWindow(fWindow);
  SelectWindow(fWindow);
  UiRunModal(
      fWindow, [this] { return fAnswer >= 0; },
      [this](EventRecord&) {
        for (const auto& row : fRows)
          if (LineField* field = row->Field()) {
            field->Idle();
            // Typed text has no command to announce it, so it is fetched here.
            if (row->Take()) TellChange();
          }
      });
  // Fetches what was typed since the last idle pass; the form is closing, so `changed` isn't
  // called.
  for (const auto& row : fRows)
    if (row->Field()) row->Take();
  HideWindow(fWindow);
  return fAnswer;
}

void UiForm::PlaceButtons() {
  // Goes from right to left: the first button added ends at 410, and if it has the least width of
  // 80, the next ends at 320.
  int right = kWidth - kMargin;
  for (const Button& button : fButtons) {
    Str255 title;
    GetControlTitle(button.control, title);
    // A label 40 wide gives 68, raised to 80; one 70 wide gives 98.
    const int width = std::max(LabelWidth(UnicodeOf(title), kLabelStyle) + 28, kLeastButtonWidth);
    const Rect bounds =
        RectOf(right - width, fBottom + kGap, right, fBottom + kGap + kButtonHeight);
    SetControlBounds(button.control, &bounds);
    if (&button == &fButtons.front()) SetWindowDefaultButton(fWindow, button.control);
    if (!button.answer) SetWindowCancelButton(fWindow, button.control);
    right -= width + kGap;
  }
}

OSStatus UiForm::HandleEvent(EventHandlerCallRef, EventRef event, void* form) {
  auto& self = *static_cast<UiForm*>(form);
  EventRecord record;
  HICommand command;
  bool handled = false;
  switch (GetEventClass(event)) {
    case kMouseEvents:
      handled = ConvertEventRefToEventRecord(event, &record) && self.HandlePress(record);
      break;
    case kTextEvents:
      handled = ConvertEventRefToEventRecord(event, &record) && self.HandleKey(record);
      break;
    case kCommandEvents:
      handled = GetEventValue(event, kParamDirect, "hcmd"_4, command) &&
                self.HandleCommand(command.commandID);
      break;
    // DrawByStandardHandler has set the port by now, and it draws the controls afterwards whatever
    // the answer is.
    default: self.Draw(); break;
  }
  return handled ? 0 : int32_t{kEventNotHandledErr};
}

bool UiForm::HandleCommand(uint32_t command) {
  if (command >= kButtonCommand && command - kButtonCommand < fButtons.size()) {
    fAnswer = fButtons[command - kButtonCommand].answer;
    return true;
  }
  if (command < kRowCommand || command - kRowCommand >= fRows.size()) return false;
  if (fRows[command - kRowCommand]->Take()) TellChange();
  return true;
}

bool UiForm::HandleKey(const EventRecord& key) {
  const auto press = [this](const auto& button) {
    HandleControlKey(button->control, 0, kReturnCharacter, 0);
    fAnswer = button->answer;
  };
  switch (static_cast<uint8_t>(key.message)) {
    case kReturnCharacter:
    case kEnterCharacter: {
      const auto focused = std::ranges::find(fButtons, UiFocusedButton(fWindow), &Button::control);
      press(focused == fButtons.end() ? fButtons.begin() : focused);
      return true;
    }
    case kEscapeCharacter: {
      const auto cancel = std::ranges::find(fButtons, 0, &Button::answer);
      // Without a button of answer 0 the key is swallowed and the form stays.
      if (cancel != fButtons.end()) press(cancel);
      return true;
    }
    case kTabCharacter: UiMoveFocus(fWindow, Stops(), key.modifiers & kShiftModifier); return true;
    default: {
      const auto hasFocus = [](const auto& row) {
        return row->Field() && row->Field()->HasFocus();
      };
      // Keys without a focused line go back unhandled, which lets the window's standard handler
      // offer them to the controls.
      const auto focused = std::ranges::find_if(fRows, hasFocus);
      return focused != fRows.end() && (*focused)->Field()->EditByKey(key);
    }
  }
}

bool UiForm::HandlePress(const EventRecord& press) {
  const StPort port(GetWindowPort(fWindow));
  Point local = press.where;
  GlobalToLocal(&local);
  // Popups and buttons take no press here; it goes back unhandled, and the standard handler passes
  // it to the controls.
  for (const auto& row : fRows) {
    if (!row->Press(local, press)) continue;
    // A line that was pressed takes the focus from the other lines and from the controls; a slider
    // leaves it where it was.
    for (const auto& other : fRows)
      if (other != row && row->Field() && other->Field()) other->Field()->Focus(false);
    if (row->Field()) SetKeyboardFocus(fWindow, nullptr, kNoPart);
    return true;
  }
  return false;
}

// Tab goes down the rows and then through the buttons in the order they were added, so the default
// one comes first.
std::vector<FocusStop> UiForm::Stops() const {
  std::vector<FocusStop> stops;
  for (const auto& row : fRows) {
    if (row->Field()) stops.emplace_back(row->Field());
    if (row->Control()) stops.emplace_back(row->Control());
  }
  for (const Button& button : fButtons) stops.emplace_back(button.control);
  return stops;
}

// Works only once Run has set fChanged. The caller's function may alter the variables of other
// rows, so all rows show theirs again. This runs outside a draw event, hence the port is set here.
void UiForm::TellChange() {
  if (*fChanged) (*fChanged)();
  for (const auto& row : fRows) row->Show();
  const StPort port(GetWindowPort(fWindow));
  Draw();
}

void UiForm::Draw() const {
  const CGrafPtr port = DrawCurrentPort();
  for (const auto& row : fRows) {
    const Rect label = RectOf(kMargin, row->box.top, kMargin + kLabelWidth, row->box.bottom);
    if (!row->label.empty()) DrawLabel(port, row->label, kLabelStyle, label, TextAlign::kRight);
    row->Draw();
  }
}

}  // namespace zv
