// Dialogs that answer by themselves and remember what they showed.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "toolbox/core/dialog_host.h"

namespace zv {

// The selection stays at -1 until the code under test selects a text; which object was selected is
// not kept.
struct ShownDialog {
  std::string form;
  std::map<std::string, std::string> texts;
  std::map<std::string, bool> enabled;
  int32_t selectionStart = -1, selectionEnd = -1;
};

struct TestDialogs {
  std::vector<ShownDialog> shown;
  std::deque<std::string> hits;  // what the user clicks; then the dialog ends
  void (*whileShown)() = [] {};  // runs once for each dialog
  bool cancels = false;
};
inline TestDialogs gTestDialogs;

class TestDialog final : public Dialog {
 public:
  // fIndex takes the size before the push, so it is the place of the record added here.
  explicit TestDialog(const char* form) : fIndex(gTestDialogs.shown.size()) {
    gTestDialogs.shown.push_back({.form = form});
  }
  void SetText(const char* object, PView text) override { Mine().texts[object] = text; }
  // Asking for a text that was never set adds an empty entry, so a name in `texts` does not prove
  // that SetText ran.
  PStr<255> GetText(const char* object) override { return Mine().texts[object]; }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char* object, bool enabled) override { Mine().enabled[object] = enabled; }
  void SelectText(const char*, int32_t start, int32_t end) override {
    Mine().selectionStart = start;
    Mine().selectionEnd = end;
  }
  // The first call runs whileShown, which can still add hits for this dialog. With hits "a" and
  // "b" the calls return true, true and false. The queue is shared, so hits that one dialog leaves
  // go to the next.
  bool Step(PStr<31>& hit) override {
    if (!std::exchange(fHasRun, true)) gTestDialogs.whileShown();
    if (gTestDialogs.hits.empty()) return false;
    hit = gTestDialogs.hits.front();
    gTestDialogs.hits.pop_front();
    return true;
  }
  bool WasCancelled() override { return gTestDialogs.cancels; }
  PStr<31> GetSelected(const char* object) override { return PStr<31>(Mine().texts[object]); }

 private:
  ShownDialog& Mine() { return gTestDialogs.shown[fIndex]; }

  // An index and not a pointer, since a further dialog makes the vector grow and can move its
  // records.
  size_t fIndex;
  bool fHasRun = false;
};

inline void InstallTestDialogs() {
  gDialogHost.Open = [](const char* form, WindowRef) -> std::unique_ptr<Dialog> {
    return std::make_unique<TestDialog>(form);
  };
}

}  // namespace zv
