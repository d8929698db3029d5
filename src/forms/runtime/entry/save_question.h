// What becomes of changed records that the user leaves without a button that says so.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

class saisierec;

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
