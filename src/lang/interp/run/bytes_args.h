// Pictures and BLOBs in the fields, variables, elements and parameters that a command is given.
// `kind` is kZvPicture or kZvBlob.
#pragma once

#include "lang/interp/run/dispatcher.h"

namespace zv {

// The target's own bytes, good until the next yield. Null: it has none, or is of another type.
Handle GetArgumentTargetValue(const CommandParams& params, int n, uint8_t kind);
Handle GetArgumentBlob(const CommandParams& params, int n);

// In place of what the target has. One that keeps another type raises an error.
void AssignToArgument(const CommandParams& params, int n, OwnedHandle bytes, uint8_t kind);
void AssignBlobToArgument(const CommandParams& params, int n, OwnedHandle bytes);
// After a command that has failed: whoever goes on would take what the variable had before for the
// command's work. Fields keep what they have, or the record would be stored without it.
void EmptyVariableArgument(const CommandParams& params, int n, uint8_t kind);

// After the command has changed the target's own bytes. False: there is no memory to tell its
// record, which would leave the change out when it is saved.
bool StoreHandleInArgument(const CommandParams& params, int n, uint8_t kind);
bool StoreBlobInArgument(const CommandParams& params, int n);

}  // namespace zv
