// Between the toolbox's values and those of the language, which travel through calls of the
// application.
//
// A record owns its handles: whoever fills one gives it to the application or disposes of it.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/controls/bridge/host_call.h"
#include "toolbox/core/string.h"
#include "toolbox/core/typed_value.h"
#include "toolbox/core/value.h"

namespace zv::VEngine {

// The greatest text that the language takes from here, in bytes.
constexpr int32_t kLongestText = 31999;

std::unique_ptr<VValue> MakeNullValue();   // stands for an undefined one
ValueKind KindOfEngineType(uint8_t type);  // kEmptyValue: none
// A record of type kZvUndefined gets the type that suits the value, another one keeps its own and
// the value is converted. Answers an error, also for types that can't be filled.
OSErr ValueToEngine(const VValue& value, TypedValue& record);
// For variables: false for kinds that a variable can't take this way.
bool ValueToVariable(const VValue& value, TypedValue& record);
// Null for types without a value here, and for an empty BLOB. `takesOver`: the record's handles are
// disposed of and its fields cleared.
std::unique_ptr<VValue> ValueFromEngine(TypedValue& record, bool takesOver = false);
void DisposeEngineValue(TypedValue& record);

// The value of a field, as it lies in the block of a call.
std::unique_ptr<VValue> ValueFromFieldBlock(const HostCall& call);
// False: the field's type can't take the value.
bool ValueToFieldBlock(const VValue& value, int16_t fieldType, HostCall& call);

bool GetBooleanArrayBit(const TypedValue& record, int32_t element);

// As fields and variables hold a picture. Null for an empty one, and for other values.
OwnedHandle PictureHandleFromValue(const VValue& value);

// In the Mac set, cut at kLongestText.
OwnedHandle TextHandleFromString(const VString& text);

}  // namespace zv::VEngine
