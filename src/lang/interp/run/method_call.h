// Calls of project methods, and of the method that takes the errors of a process.
#pragma once

#include <vector>

#include "lang/interp/run/code_tree.h"

namespace zv {

// Evaluates the arguments and runs the method of that name. The value is what it left in $0.
Expression CallProjectMethod(CodeTree& tree, PView name, std::vector<Expression> arguments,
                             int32_t position);
// Code is kept for its next call as long as the methods of the database don't change.
void ForgetLoadedMethods();

bool IsUnreadable(const LoadedMethod& method);  // there is one
// Code that is to run. Null: there is none, or it can't be read, which has been reported.
Counted<MethodCode> LoadCodeToRun(int16_t id);

// By its number in the method list, for those who have the parameters already. Without `parameters`
// the method has none, nor a result. The user has been tested.
void RunProjectMethod(int16_t method, const StatementContext& context);

// The error method that the process has installed finds the code in ERROR. Without one, or when the
// user may not run it, nothing happens.
void CallErrorHandlerMethod();
// The same for an error that is still pending and that no line of a method will meet: a record that
// could not be saved, or what has ended a compiled method.
void MeetLeftError();
// For what has ended a compiled method of a form, also where another method waits for that form.
void MeetErrorOfForm();

// An error has ended a method that no form runs, also when the error method has met it. Whoever
// asks forgets those of earlier ones first, which would end this one at its first line, too.
bool HasMethodFailed();
void ForgetMethodErrors();

}  // namespace zv
