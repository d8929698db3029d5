// Values of fields and variables as texts, the way forms show and enter them.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"
#include "toolbox/core/string.h"
#include "toolbox/core/typed_value.h"
#include "toolbox/system/intl/text_converter.h"

namespace zv {

// All answer false, with an empty text, for values that have none.

// `filter` and `format` are those of the object: they tell how it enters dates.
bool WriteValueAsEntryText(const TypedValue& value, PView filter, PView format,
                           const VIntlMgr& converter, VString& text);

// Whether an entered date has room for two digits of its year only, whatever the year.
bool HidesCentury(PView filter);

// An empty format is none. `justification`: how such values stand unless the object says it.
bool WriteFormattedValue(const TypedValue& value, PView format, const VIntlMgr& converter,
                         VString& text, int16_t* justification = nullptr);

// Formats that the system has for dates, times and pictures are stored as one character.
int32_t BuiltInFormatOf(PView format);

}  // namespace zv
