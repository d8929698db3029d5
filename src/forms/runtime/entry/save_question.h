// What becomes of changed records that the user leaves without a button that says so.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

class saisierec;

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

// False: the entry goes on. Else whoever opened it saves or drops the record.
bool EndEntryAsAnswered(saisierec& entry, SaveAnswer answer);
// Asks if the user has changed something.
bool LeaveRecord(saisierec& entry);
// Closes the records that were opened from its subforms, the innermost one first.
bool LeaveRecordsBelow(saisierec& entry);

}  // namespace zv
