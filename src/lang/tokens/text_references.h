// Texts of forms, menus and windows can show values: "<name;format>" stands for a field or a
// variable, "<?name>" for the title of a field or a table. Fields are those of a given record, or
// of the current record of the table that is named: "<[Table]Field>". Tables and fields can go by
// their numbers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "data/records/record_buffer.h"
#include "data/structure/table_definition.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Values show as they are: whoever writes "<name>" into a record means just that. What names
// nothing disappears.
std::string SubstituteTextReferences(std::string_view text, TableDefinition definition,
                                     RecordBuffer* record);

enum class ListReferences : bool { kKept, kResolved };
// The same in a length-prefixed text. `lists`: a text like ":15000,3" gives way to the one that it
// names first.
void SubstituteInPString(PBuffer text, int32_t maxLength, TableDefinition definition,
                         RecordBuffer* record, ListReferences lists = ListReferences::kKept);

bool HasTextReference(std::string_view text);

// Default values of fields can hold "#D", "#H" or "#N": the date, the time, or the table's next
// number.
struct StampedText {
  std::string text;
  uint8_t type = kZvText;  // of the value that it stands for; kZvUndefined: the number was refused
};
StampedText InsertDefaultValueStamp(std::string_view text, TableDefinition definition);

}  // namespace zv
