// Work that isn't stored yet, and that no text can hold: forms, pages and the like. Whoever wants
// to leave a lost server for good is asked about it first.
#pragma once

namespace zv {

void RegisterUnsavedWork(bool (*isThere)());
bool IsThereUnsavedWork();

}  // namespace zv
