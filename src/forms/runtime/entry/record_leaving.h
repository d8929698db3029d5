// What becomes of changed records that the user leaves without a button that says so.
#pragma once

#include "shell/save_question.h"

namespace zv {

class saisierec;

// False: the entry goes on. Else whoever opened it saves or drops the record.
bool EndEntryAsAnswered(saisierec& entry, SaveAnswer answer);
// For a record in which the user has changed nothing. Its rows may have changed, which are stored
// already: then it is saved as with OK, since the methods that validate may sum them up.
SaveAnswer AnswerForUnchanged(saisierec& entry);
// Asks if the user has changed something.
bool LeaveRecord(saisierec& entry);
// Closes the records that were opened from its subforms, the innermost one first.
bool LeaveRecordsBelow(saisierec& entry);

}  // namespace zv
