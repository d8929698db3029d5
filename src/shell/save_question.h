// What becomes of changes that the user leaves without a button that says so.
#pragma once

#include <functional>
#include <optional>

#include "platform/ui/ui_types.h"

namespace zv {

struct DialogContext;

// A wish to quit that leads to a question waits for the answer: it would cancel that, and come
// again for whoever goes on.
class WaitingQuit {
 public:
  WaitingQuit() { Take(); }
  void Take();        // one that came meanwhile, too
  void GoOn() const;  // the answer allows it

 private:
  bool fIsThere = false;
};

enum class SaveAnswer { kSave, kDontSave, kCancel };
// `form`: another one with the same buttons.
SaveAnswer AskSaveRecord(WindowRef window, const char* form = "SaveRecord");

// For those who look after the wish to quit themselves.
struct SaveQuestion {
  const char* form;
  const char* dontSave = "bDontSave";  // the button
  std::function<void(DialogContext& dialog)> fill = nullptr;
};
std::optional<SaveAnswer> AskWhetherToSave(
    WindowRef window, const SaveQuestion& question);  // none: it can't be shown

}  // namespace zv
