// Commands that are done in a step or two: truth values, texts read as dates and times, the default
// table, and what the methods of a form are told and answer.
#pragma once

namespace zv {

void InstallDispatcherActions();

}  // namespace zv
