/*
 * Replaces the real forms of dialogs with one that tests can steer and watch. Install makes
 * gDialogForms build these forms and adds a named resource for each dialog, so that opening by
 * name works as usual. Input comes either as mouse events, which are matched against two fixed
 * buttons, or as queued steps, one of which is taken at each idle event. Both ways record the hit,
 * may mark the form as ended and then call the callback of the dialog. The static members are
 * shared by all forms, so nested dialogs draw on the same queue and write to the same log.
 */
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <utility>

#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialogs.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {

// A form with the button "bOK" at 10, 10 and "bCancel" at 10, 50, each 80 x 20, which end it.
class FakeForm final : public DialogForm {
 public:
  static inline std::string gLog;
  // gOnHit runs after a mouse hit has been reported, but not after a step; gOnOpen runs when the
  // form hears that it is open.
  static inline std::function<void(DialogContext&)> gOnHit, gOnOpen;

  // What the user does, one step whenever the form is idle.
  struct Step {
    const char* object;
    int32_t event = 4;  // a click
    // Runs before the hit is recorded, for changes such as a new window size.
    std::function<void(DialogContext&)> before = nullptr;
    // The event that the dialog shows as its current one while the callback runs.
    EventRecord by{};
  };
  static inline std::deque<Step> gSteps;
  static inline DialogDrop gDrop;
  // Install leaves this and gDrop as they are, so a value set by one test holds for later forms
  // too.
  static inline DialogWindowSize gSize{200, 100, true, true};

  // Dialogs by these names show such forms from now on.
  static void Install(std::initializer_list<const char*> names) {
    gLog.clear();
    // Functions from an earlier test may refer to its local variables, which no longer exist.
    gOnHit = gOnOpen = nullptr;
    gSteps.clear();
    gDialogForms.Make = [](DialogContext& dialog) -> std::unique_ptr<DialogForm> {
      return std::make_unique<FakeForm>(dialog);
    };
    int16_t id = 500;
    // The resource serves to make the name known; Load accepts it without reading its two bytes.
    for (const char* name : names) AddResource(NewHandle(2), "FOZv"_4, id++, PStr<255>(name));
  }

  // Keeps a reference, so the context has to outlive the form.
  explicit FakeForm(DialogContext& dialog) : fDialog(dialog) {}
  ~FakeForm() override { gLog += "gone "; }

  bool Load(int16_t, int16_t) override { return true; }
  DialogWindowSize GetWindowSize() override { return gSize; }
  DialogSizeLimits GetSizeLimits() override { return {{100, 200}, {300, 400}}; }
  PStr<255> GetWindowTitle() override { return {}; }
  void SetWindow(WindowRef window) override { fWindow = window; }
  WindowRef GetWindow() override { return fWindow; }

  DialogDrop GetDrop() override { return gDrop; }
  void SetCallback(DialogFormCallback callback) override { fCallback = std::move(callback); }
  bool HandleEvent(const EventRecord& event) override {
    switch (event.what) {
      case kFormOpened:
        gLog += "open ";
        if (gOnOpen) gOnOpen(fDialog);
        break;
      case kFormClosed: gLog += "close "; break;
      case kUpdateEvent: Draw(); break;
      case kMouseDown: Click(event.where); break;
      case kFormIdle: TakeStep(); break;
    }
    // Events that the switch passes over count as handled too.
    return true;
  }
  int32_t GetSleepTicks() override { return 10; }
  void SetTimer(int32_t, uint32_t) override {}

  PStr<31> GetHitName() override { return fHit; }
  void ClearHitName() override { fHit = {}; }
  bool HasEnded() override { return fEnded; }
  bool WasCancelled() override { return fCancelled; }
  void SetEnded(bool ended, bool cancelled) override { fEnded = ended, fCancelled = cancelled; }

  int16_t GetPage() override { return 1; }
  void SetPage(int16_t) override {}
  void SetTarget(PView) override {}
  bool MayMoveFocus() override { return true; }
  PStr<31> GetEditedVariable() override { return {}; }
  std::string GetEditedText() override { return {}; }
  void SetTextSelection(int32_t, int32_t) override {}
  bool InsertText(std::string_view) override { return false; }
  void UpdateMenus() override {}
  void SetButtonTitles(PView, PView) override {}

  bool FindObject(ObjectsBy, PView name, Rect& bounds) override {
    for (const Button& button : kButtons) {
      // The area is in the coordinates of the window. If no button matches, bounds keeps its old
      // value.
      if (name == button.name) return bounds = button.area, true;
    }
    return false;
  }
  bool FindRow(ObjectsBy, PView, PView, Rect&) override { return false; }
  void EnableObjects(ObjectsBy, PView, bool) override {}
  void DisablePage(int16_t) override {}
  void ShowObjects(ObjectsBy, PView, bool) override {}
  void SetObjectText(ObjectsBy, PView, PView) override {}
  void SetObjectName(PView, PView) override {}
  void SetEntryFormat(PView, PView) override {}
  void SetEntryFilter(PView, PView) override {}
  void SetEntryLimit(PView, Limit, const EntryLimit&) override {}

 private:
  struct Button {
    const char* name;
    Rect area;
    bool cancels;
  };
  // Each area runs top, left, bottom, right, so 10, 10, 30, 90 is 80 wide and 20 high.
  static constexpr Button kButtons[] = {{"bOK", {10, 10, 30, 90}, false},
                                        {"bCancel", {50, 10, 70, 90}, true}};

  void Draw() {
    BeginWindowUpdate(fWindow);
    for (const Button& button : kButtons) FrameRect(&button.area);
    EndWindowUpdate(fWindow);
  }
  void TakeStep() {
    if (gSteps.empty()) return;
    const Step step = std::move(gSteps.front());
    // The step leaves the queue before any of its functions run, so one that makes the form idle
    // again gets the next step and not this one twice.
    gSteps.pop_front();
    if (step.before) step.before(fDialog);
    fHit = step.object;
    // Names that merely begin with bOK end the form as well. Others, such as "bPlain", report a
    // hit and let it go on.
    if (fHit.View().starts_with("bOK")) SetEnded(true, false);
    if (fHit == "bCancel") SetEnded(true, true);
    const EventRecord* const before = std::exchange(fDialog.event, &step.by);
    if (fCallback) fCallback(fHit, step.event, true);
    // The event lives in the local step, so the pointer has to be put back before returning. This
    // writes to the dialog after the callback, which therefore must not dispose of it.
    fDialog.event = before;
  }
  void Click(Point where) {
    // Mouse events bring global coordinates, while the areas of the buttons are local to the
    // window.
    GlobalToLocal(&where);
    for (const Button& button : kButtons) {
      if (!PtInRect(where, &button.area)) continue;
      fHit = button.name;
      SetEnded(true, button.cancels);
      if (fCallback) fCallback(fHit, 4, true);
      // This comes last because a test may dispose of the dialog here. The buttons don't overlap,
      // so the rest of the loop touches no member of the form.
      if (gOnHit) gOnHit(fDialog);
    }
  }

  DialogContext& fDialog;
  WindowRef fWindow = nullptr;
  DialogFormCallback fCallback;
  PStr<31> fHit;
  bool fEnded = false, fCancelled = false;
};

}  // namespace zv
