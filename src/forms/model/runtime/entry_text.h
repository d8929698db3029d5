// What users type, as a value of the field or variable that it is for.
#pragma once

#include <string>
#include <string_view>

#include "lang/values/value_ops.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/display_attributes.h"
#include "toolbox/core/text_id.h"

namespace zv {

class VFormObject;
class VFilteredTextEdit;
class VFrameTextEdit;
class VIntlMgr;

// Whether a key means the text of an entry. Others move between entries, or leave them.
bool TypesOrDeletes(const EventRecord& event);

// What stands in the editor, in the script of the text that it is for. Of a template only what was
// typed, but dates and times keep its fixed characters.
std::string ReadTypedCharacters(const VFrameTextEdit& editor, uint8_t type, VIntlMgr* converter);
std::string GetTypedCharacters(VFormObject& object, uint8_t type);  // in its own; none: nothing

// Whether the user is told why a text is refused; numbers are held to their limits in any case.
enum class EntryMessages : bool { kNone, kShown };

// The type of the value decides how the text is read; an undefined one becomes a text. Of the
// date before, the century stays where the filter has no room for it. False: the text is no such
// value or beyond the limits, and the value stays as it was.
bool ConvertEntryToValue(std::string_view text, TypedValue& value, const DisplayAttributes* limits,
                         EntryMessages messages);

// In an editor that may have an entry mask. `type`: of the value.
void ShowStoredValue(VFilteredTextEdit& editor, const VString& text, uint8_t type);

// To be called before the object gets the text of a date that may lack its century: the text is
// read into this date.
void KeepCentury(VFormObject& object, const DateRecord& date);

// Shows the message with the text in place of its "^". Answers false, for those who refuse.
bool RefuseEntry(TextId message, PView inserted = {});

// Each tells the user what is wrong. No limits: everything is right.
bool CheckRealEntry(double number, const DisplayAttributes* limits);
bool CheckDateEntry(const DateRecord& date, const DisplayAttributes* limits);
bool CheckTimeEntry(int32_t seconds, const DisplayAttributes* limits);
bool CheckTextEntry(PView text, const DisplayAttributes* limits);

}  // namespace zv
