// Controls in a window: what they show, and what presses and keys do to them.
#pragma once

#include "forms/model/runtime/control_kinds.h"
#include "lang/interp/process/variable_table.h"
#include "lang/values/array_value.h"
#include "platform/clock.h"
#include "platform/draw_test.h"
#include "platform/ui_events.h"
#include "tests/forms/model/runtime/test_context.h"
#include "tests/support/program_place.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {

class ControlTest : public FormTest {
 protected:
  ControlTest() {
    MoveTestProgram();
    InstallLooks();
    InstallLanguages();
    ToolboxInit(nullptr, kAmericanEnglish);
    InstallFormControls();
    gProcesses.Yield = [] { TestAdvance(1); };
  }

  ~ControlTest() override { ToolboxShutdown(); }

  ActiveObjectRecord& Add(DisplayType type, PView variable, const Rect& bounds, PView title = {}) {
    ActiveObjectRecord& record = AddVariable(variable, bounds, type);
    record.isInterprocess = true;
    record.format = title;
    record.text = {.font = 0, .size = 13, .foreColour = -1, .backColour = -2};
    return record;
  }

  // Shows what was added.
  void Show() {
    ASSERT_TRUE(Load());
    context->forcedActive = true;
    context->GetWindow()->SetContext(context.get());
    context->PrepareObjectsForRecord();
    context->ForEachObject([](VFormObject& object) {
      object.Attach(0);
      return false;
    });
    Draw();
    context->host.events.clear();
  }
  void Draw() {
    SetPortWindowPort(window);
    context->RefreshObjects();
    context->DrawInRect(nullptr);
  }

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
  void Key(PView name, std::string_view key) {
    UiKey(key);
    Object(name).HandleKeyDown(Next(1 << kKeyDown));
  }
  static EventRecord Next(uint16_t mask) {
    EventRecord event;
    for (int tries = 0; tries < 100 && !WaitNextEvent(mask, &event, 6, nullptr); ++tries) {
    }
    return event;
  }

  static void Set(PView name, OwnedValue value) {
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
