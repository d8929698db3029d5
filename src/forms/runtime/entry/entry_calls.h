// What methods ask of the forms of other processes. These see to it at their next turn.
#pragma once

#include "toolbox/core/processes.h"

namespace zv {

class saisierec;

void CallFormOfProcess(ProcessNumber process);  // its methods get kEventCommit
void RedrawAllForms();

void AnswerFormCalls(saisierec& entry);  // of the running process

}  // namespace zv
