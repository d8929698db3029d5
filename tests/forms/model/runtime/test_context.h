// A running form that a test makes object by object, in a window of its own.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "forms/look/look_manager.h"
#include "forms/model/runtime/form_context.h"
#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {

// Notes what the objects ask for.
class TestEntryHost final : public EntryHost {
 public:
  explicit TestEntryHost(VFormContext& context) : fContext(context) {}
  virtual ~TestEntryHost() = default;

  VFormContext& Context() override { return fContext; }
  WindowRef GetEntryWindow() override { return FindFormWindowRef(fContext); }
  VFormObject* GetCurrentObject() override { return current; }
  void SetCurrentObject(VFormObject* object) override { current = object; }
  // Does nothing but report success if the object is already current or can't take the focus. It
  // fails only if the current object refuses to leave. A null object just takes the focus away. It
  // doesn't set current itself; that happens through SetCurrentObject.
  bool ActivateObject(VFormObject* object, FocusReason reason) override {
    if (object && (object == current || !object->CanTakeFocus(reason))) return true;
    if (current && !current->LeaveFocus(true, false)) return false;
    if (object) object->GiveFocus(reason);
    return true;
  }
  void FocusChanged() override {}
  // Each step adds one character, so a test can compare a whole sequence: one step back and two
  // forward read <>>.
  void MoveFocus(bool backwards) override { moves += backwards ? '<' : '>'; }
  void LeaveFullMask() override { MoveFocus(false); }
  void SetTargetObjectRef(Counted<VFormObjectRef> to) override { target = std::move(to); }
  void SetTargetObjectRefAt(Counted<VFormObjectRef> to, int32_t element) override {
    target = std::move(to);
    targetElement = element;
  }
  void ForgetObjects() override { current = nullptr; }
  // The event is noted before the method runs, so events that the method causes come after it in
  // the list. Without an object the result is 0.
  int32_t ExecuteEvent(int32_t event, VFormObject* object, VFormContext*) override {
    events.push_back(event);
    // Stands in for a method that changes the key while it handles kEventBeforeKey.
    if (event == kEventBeforeKey && replacedKey) typedKey = *replacedKey;
    return object ? object->RunObjectMethod(event) : 0;
  }
  bool CommitObject(VFormObject& object, int32_t event) override {
    // The method's result is dropped: committing succeeds whatever it returns.
    ExecuteEvent(event, &object, &fContext);
    return true;
  }
  void ResetModifiedFlags(TableDefinition, RecordBuffer*) override {}
  bool PerformStandardAction(VFormObject&, int32_t) override {
    // Goes into the same list as the events, so that tests can check the order between them.
    events.push_back(kStandardAction);
    return actionSucceeds;
  }
  bool MayModify() override { return mayModify; }
  bool IsLocked() override { return false; }
  bool IsRejectedObject(VFormObject&) override { return false; }
  bool StoreTypedText(VFormObject& object) override {
    VText text;
    object.GetEditText(text);
    // This word plays the part of text that can't be accepted. It is turned down before the
    // object's value is touched.
    if (text.EqualsCString("bad")) return false;
    PStr<255> typed;
    text.ToPString(typed);
    OwnedValue value;
    SetValueFromPString(typed, value);
    object.SetValue(value, false);
    return true;
  }
  bool LookUpRelatedRecord(VFormObject&) override { return true; }
  bool ChooseFromList(VFormObject&) override { return false; }
  uint8_t GetTypedKey() override { return typedKey; }
  void SetTypedKey(uint8_t key) override { typedKey = key; }
  // Stays empty until the entry ends, which keeps a cancelled entry apart from one that is still
  // running.
  void EndEntry(bool accept) override { end = accept; }
  void Redraw() override { fContext.RefreshObjects(); }
  void DrawControls() override {}
  bool HasScrollBarFrame() override { return false; }
  ListHost* GetHighlightList() override { return list; }
  void RegisterSplitterMove(VFormObject&, int16_t) override {}

  VFormObject* current = nullptr;
  ListHost* list = nullptr;
  std::vector<int32_t> events;  // and kStandardAction in their midst
  static constexpr int32_t kStandardAction = 1000;
  bool actionSucceeds = true, mayModify = true;
  std::string moves;               // of the focus, by keys
  Counted<VFormObjectRef> target;  // that a method wants to have the focus
  int32_t targetElement = 0;
  std::optional<uint8_t> replacedKey;  // by the method of the object
  uint8_t typedKey = 0;
  std::optional<bool> end;  // accepted, or cancelled

 private:
  VFormContext& fContext;
};

class TestContext : public VFormContext {
 public:
  TestContext() : VFormContext(TableDefinition(), false) {}
  EntryHost* GetInputContext() override { return &host; }

  // It receives the context while that is still being built, so its constructor may only keep the
  // reference.
  TestEntryHost host{*this};
};

// Gives each test a window and an empty form. A test first adds records, then calls Load to make
// the running objects from them, and only then uses Object.
class FormTest : public MethodsTest {
 protected:
  FormTest() {
    // The setup may switch the current resource file, so it is put back at the end. Load looks up
    // and adds its resource relative to that file.
    const int16_t file = CurResFile();
    UiTestStart();
    CreateLookManager();
    const Rect content{100, 100, 400, 500};
    EXPECT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &window), 0);
    ShowWindow(window);
    SetPortWindowPort(window);
    UseResFile(file);
  }
  ~FormTest() override {
    // The form's objects go first, while the look manager and the window still exist.
    context.reset();
    DeleteLookManager();
    EXPECT_EQ(UiFailure(), "");
  }

  // The record lives on the heap and only its pointer is moved into the form, so the returned
  // reference stays good when parts grows and after Load hands the form over. Tests use it to
  // change a record of a running form.
  template <class Record, class... Arguments>
  Record& Add(int32_t page, PView name, const Rect& bounds, Arguments... arguments) {
    auto record = std::make_unique<Record>(arguments...);
    record->name = name;
    record->bounds = bounds;
    Record& added = *record;
    // Pages index parts directly, so page 1 needs two entries, 0 and 1.
    if (form->PageCount() < page) form->parts.resize(page + 1);
    form->parts[page].push_back(std::move(record));
    return added;
  }
  ActiveObjectRecord& AddVariable(PView name, const Rect& bounds = {0, 0, 20, 100},
                                  DisplayType type = kEntryDisplay, int32_t page = 1) {
    auto& record = Add<ActiveObjectRecord>(page, name, bounds);
    // Object and variable share the name, so that a test can use one name in its code and in
    // Object.
    record.variable = name;
    record.displayType = type;
    return record;
  }

  // From what was added. The objects' methods are in the structure, see WriteCode.
  bool Load(int16_t method = 0) {
    constexpr int16_t kForm = 128;
    // Static, because the reader below captures nothing and still has to reach it. The exchange
    // leaves an empty form behind, to which a test can add records for another Load.
    static std::unique_ptr<FormPageTable> next;
    next = std::exchange(form, std::make_unique<FormPageTable>());
    // The form is looked up as a resource, so one has to exist, but it may be empty: the reader
    // ignores its handle and returns the records built here.
    if (!GetResource("FOZv"_4, kForm)) AddResource(NewHandle(0), "FOZv"_4, kForm, nullptr);
    // Moves the form out, so a second read without another Load would get null.
    gFormReader = [](Handle, bool) { return std::move(next); };
    context = std::make_unique<TestContext>();
    OSErr error;
    const bool isLoaded = context->LoadDialogForm(kForm, method, error);
    context->SetWindow(std::make_unique<VFormWindow>(window));
    return isLoaded;
  }
  // Finds the first object of that name, as returning true ends the walk. The form must be loaded
  // and contain the name, since the result is dereferenced without a check.
  VFormObject& Object(PView name) {
    VFormObject* found = nullptr;
    context->ForEachObject([&](VFormObject& object) {
      const bool isIt = object.GetRecord().name == name;
      if (isIt) found = &object;
      return isIt;
    });
    return *found;
  }

  std::unique_ptr<FormPageTable> form = std::make_unique<FormPageTable>();
  std::unique_ptr<TestContext> context;
  WindowRef window = nullptr;
};

}  // namespace zv
