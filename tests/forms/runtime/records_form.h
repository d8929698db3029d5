// Forms with fields of a database, in a window.
#pragma once

#include <memory>

#include "forms/model/runtime/control_kinds.h"
#include "tests/data/records/records_fixture.h"
#include "tests/forms/model/runtime/test_context.h"
#include "tests/support/program_place.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {

// Prepares the toolbox, the records and a visible window, and lets a test build a form in memory
// instead of reading one. Fields are added first; OfferForm then gives the form away.
class RecordsFormTest : public RecordsTest {
 protected:
  void SetUp() override {
    UiTestStart();
    OpenTestResources();
    MoveTestProgram();
    InstallLooks();
    InstallLanguages();
    ToolboxInit(nullptr, kAmericanEnglish);
    CreateLookManager();
    InstallFormControls();
    RecordsTest::SetUp();
    const Rect content{100, 100, 400, 500};
    ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &window), 0);
    ShowWindow(window);
    SetPortWindowPort(window);
  }
  // The records go first, while the toolbox that was started before them is still running.
  void TearDown() override {
    RecordsTest::TearDown();
    DeleteLookManager();
    ToolboxShutdown();
  }

  FieldObjectRecord& AddField(PView name, int16_t table, int16_t field) {
    // Each field is 18 high in a step of 24: the first lies from 10 to 28, the second from 34 to
    // 52.
    const auto top = static_cast<int16_t>(10 + 24 * form->parts[1].size());
    return AddField(name, table, field, {top, 10, static_cast<int16_t>(top + 18), 210});
  }
  FieldObjectRecord& AddField(PView name, int16_t table, int16_t field, const Rect& bounds) {
    auto record = std::make_unique<FieldObjectRecord>();
    record->name = name;
    record->bounds = bounds;
    record->table = table;
    record->field = field;
    record->lookVariant = 6;
    record->text = {.font = 0, .size = 13, .foreColour = -1, .backColour = -2};
    form->parts[1].push_back(std::move(record));
    // Each record is allocated on its own, so the reference stays good while more fields are
    // added.
    return static_cast<FieldObjectRecord&>(*form->parts[1].back());
  }
  // The next dialog form that is loaded is this one.
  void OfferForm() {
    static std::unique_ptr<FormPageTable> next;
    // The member form is null from here on, so no field can be added afterwards. The hook gives
    // the form out once; a second loading gets null.
    next = std::move(form);
    AddResource(NewHandle(4), "FOZv"_4, kForm, nullptr);
    gFormReader = [](Handle, bool) { return std::move(next); };
  }

  static constexpr int16_t kForm = 128;
  std::unique_ptr<FormPageTable> form = [] {
    auto empty = std::make_unique<FormPageTable>();
    // Fields go into parts[1], so it has to exist from the start.
    empty->parts.resize(2);
    return empty;
  }();
  WindowRef window = nullptr;
};

}  // namespace zv
