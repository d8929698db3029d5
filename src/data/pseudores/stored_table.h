// The one way to change a table of the structure: a resource that says something about many
// objects, such as the names of all lists or the forms of a table, and that several people change.
#pragma once

#include <functional>
#include <string>

#include "platform/base/types.h"

namespace zv {

enum class IfHeld : uint8_t { kWait, kGiveUp };

// Takes the table from everybody else, here and in other programs; reads it anew; lets `change`
// work on its bytes; stores what has changed there; and gives the table back.
//
// `change` gets the bytes big-endian, and none of a table that doesn't exist yet. It answers 0 or
// an error, after which nothing of it is stored. Whether a name or a number is free, and at which
// place an entry stands, holds only inside it: ask there, and ask the bytes. Store there, too, what
// a new entry points to, and remove what an old one did. It may change other tables meanwhile, but
// not the same one; no user should have to answer anything before it ends.
//
// The answer is 0, the error of `change` or of storing, or kErrBusy when the table could not be
// had: somebody holds it and the caller doesn't wait, or the process has been asked to stop.
using TableChange = std::function<OSErr(std::string& table)>;
[[nodiscard]] OSErr ChangeStoredTable(ResType type, int16_t id, const TableChange& change,
                                      IfHeld ifHeld = IfHeld::kWait);

}  // namespace zv
