// Controls in a window: what they show, and what presses and keys do to them.
#pragma once

#include "forms/model/runtime/control_kinds.h"
#include "lang/interp/process/variable_table.h"
#include "lang/values/array_value.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_events.h"
#include "tests/forms/model/runtime/test_context.h"
#include "tests/support/program_place.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {

// Takes a height and a width where Rect wants bottom and right: At(10, 10, 20, 160) gives {10, 10,
// 30, 170}. The sums are ints, and braces don't allow narrowing without the casts.
constexpr Rect At(int16_t top, int16_t left, int16_t height, int16_t width) {
  return {top, left, static_cast<int16_t>(top + height), static_cast<int16_t>(left + width)};
}

using Events = std::vector<int32_t>;

// Sets up the toolbox, the looks and the form controls for each test. Tests call Add for their
// objects, then Show, and then Press, Key or Focus. Values pass through Set and Get, which reach
// the same interprocess variables as the objects.
class ControlTest : public FormTest {
 protected:
  ControlTest() {
    MoveTestProgram();
    InstallLooks();
    InstallLanguages();
    ToolboxInit(nullptr, kAmericanEnglish);
    InstallFormControls();
    // Each yield moves the test clock on, so code that yields while it waits for time to pass gets
    // to its end.
    gProcesses.Yield = [] { TestAdvance(1); };
  }

  ~ControlTest() override { ToolboxShutdown(); }

  // Returns the record so that a test can set more attributes before Show loads the form. The
  // object is interprocess because Set and Get work on that variable table.
  ActiveObjectRecord& Add(DisplayType type, PView variable, const Rect& bounds, PView title = {}) {
    ActiveObjectRecord& record = AddVariable(variable, bounds, type);
    record.isInterprocess = true;
    record.format = title;
    record.text = {.font = 0, .size = 13, .foreColour = -1, .backColour = -2};
    return record;
  }

  // Shows what was added.
  void Show() {
    // A failed assertion leaves Show alone, not the test that called it.
    ASSERT_TRUE(Load());
    context->forcedActive = true;
    context->GetWindow()->SetContext(context.get());
    context->PrepareObjectsForRecord();
    context->ForEachObject([](VFormObject& object) {
      object.Attach(0);
      return false;
    });
    Draw();
    // Loading and attaching can report events of their own. Tests should see just those that
    // follow.
    context->host.events.clear();
  }
  void Draw() {
    SetPortWindowPort(window);
    // Refreshing comes before drawing, so that variables set since the last call show in the
    // objects.
    context->RefreshObjects();
    context->DrawInRect(nullptr);
  }

  // The point is relative to the object's corner: {9, 8} in an object at {10, 10} clicks at {19,
  // 18}. The click is queued before MouseDown runs, so that tracking finds the release.
  void Press(PView name, Point inside) {
    const Rect area = Object(name).GetWindowRect();
    UiClick(window, {static_cast<int16_t>(area.top + inside.v),
                     static_cast<int16_t>(area.left + inside.h)});
    VClic click(Next(1 << kMouseDown), window);
    Object(name).MouseDown(click);
    TakeAll();  // the release
  }
  static void TakeAll() {
    for (EventRecord event; WaitNextEvent(kEveryEvent, &event, 0, nullptr);) {
    }
  }
  // Hands the key straight to the named object, whether or not it has the focus.
  void Key(PView name, std::string_view key) {
    UiKey(key);
    Object(name).HandleKeyDown(Next(1 << kKeyDown));
  }
  // Waits for an event of the given kind but gives up after 100 tries, so that a test can't hang.
  // The caller then gets what the last try left in the event.
  static EventRecord Next(uint16_t mask) {
    EventRecord event;
    for (int tries = 0; tries < 100 && !WaitNextEvent(mask, &event, 6, nullptr); ++tries) {
    }
    return event;
  }

  void Focus(PView name) {
    ASSERT_TRUE(context->host.ActivateObject(&Object(name), FocusReason::kKeyboard));
    // Drops the events of the focus change. Tests that want to see them activate the object
    // themselves.
    context->host.events.clear();
  }
  // Empties the list as well, so each call tells only of what happened since the one before.
  Events TakeEvents() { return std::exchange(context->host.events, {}); }
  std::string EditText(PView name) {
    VText text;
    // Holds at most 255 characters; longer texts need GetEditText itself.
    PStr<255> characters;
    Object(name).GetEditText(text);
    text.ToPString(characters);
    return std::string(characters.View());
  }
  // A hash of the object's area, fit only for telling whether two drawings are the same.
  uint64_t Pixels(PView name) {
    return DrawTestHash(GetWindowPort(window), Object(name).GetWindowRect());
  }

  // Red with a blue disc, with the bytes that follow a picture in a value.
  static OwnedValue Picture(int16_t width, int16_t height, Point offset = {}) {
    const Rect frame{0, 0, height, width};
    const PicHandle picture = OpenPicture(&frame);
    ClipRect(&frame);
    {
      // EraseRect fills with the second colour, red, and PaintOval with the first, blue.
      const StPortColors colours({0, 0, 0xFFFF}, {0xFFFF, 0, 0});
      EraseRect(&frame);
      PaintOval(&frame);
    }
    ClosePicture();
    const Rect all{0, 0, INT16_MAX, INT16_MAX};
    ClipRect(&all);
    // Frees the recorded picture at the end. Its bytes are copied to a new handle that the value
    // owns.
    const OwnedHandle drawn(reinterpret_cast<Handle>(picture));
    ByteWriter bytes;
    bytes.Bytes(*drawn.get(), static_cast<size_t>(GetHandleSize(drawn.get())));
    // The order matters: vertical offset, horizontal offset, transfer mode, 2 bytes each after the
    // picture data.
    for (int16_t word : {offset.v, offset.h, int16_t{kSrcCopy}})
      bytes.U16(static_cast<uint16_t>(word));
    OwnedValue value;
    value.type = kZvPicture;
    value.bytes = {static_cast<int32_t>(bytes.Size()), NewHandleOf(bytes.Data(), bytes.Size())};
    return value;
  }
  static void SetNumber(PView name, double number) {
    OwnedValue value;
    value.type = kZvReal;
    value.real = number;
    Set(name, std::move(value));
  }
  static void Set(PView name, OwnedValue value) {
    // Also used to replace a variable that exists, with its type.
    InterprocessVariables().CreateVariable(name, std::move(value));
  }
  static void SetText(PView name, PView text) {
    OwnedValue value;
    SetValueFromPString(text, value);
    Set(name, std::move(value));
  }
  static void SetTexts(PView name, std::initializer_list<PView> texts, int32_t current = 0) {
    OwnedValue array;
    InitTextArrayValue(array);
    for (PView text : texts) AppendTextArrayElement(array, text);
    array.array.current = current;
    Set(name, std::move(array));
  }
  static TypedValue Get(PView name) {
    TypedValue value;
    InterprocessVariables().FindVariable(name, value);
    return value;
  }
};

}  // namespace zv
