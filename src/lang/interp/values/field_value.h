// Fields of the current records, as expressions read them and assign to them.
#pragma once

#include <cstdint>

#include "data/records/record_buffer.h"
#include "data/structure/table_definition.h"
#include "lang/values/value_ops.h"

namespace zv {

// What a field reference means in the running process. Table 0 stands for `defaultTable`.
struct RecordField {
  TableDefinition definition;
  RecordBuffer* buffer = nullptr;
  int16_t field = 0;
  explicit operator bool() const { return field != 0; }
};
// None: the reference leads nowhere, or no record of the table is loaded.
RecordField ResolveFieldReference(const ZvFieldReference& reference,
                                  TableDefinition defaultTable = {});

// Numbers are read as reals, whole ones that no real can hold as what they are, and alphas as
// texts. Into a variable that keeps its type, they are read as what it is, reals truncated.
enum class FieldRead { kPlain, kKeepType };

// The value has memory of its own. 0, or the error of the memory: then it is empty. Without a
// buffer it is the empty value of the field.
int16_t GetFieldValueAsValue(TableDefinition definition, RecordBuffer* buffer, int16_t field,
                             OwnedValue& value, FieldRead how = FieldRead::kPlain);
int16_t ReadFieldReference(const ZvFieldReference& reference, OwnedValue& value,
                           TableDefinition defaultTable = {}, FieldRead how = FieldRead::kPlain);
// The same for running code. Where the user may not read the record, that is reported: the code
// would take the empty value for the record's own, and store what comes of it.
int16_t ReadFieldForCode(const ZvFieldReference& reference, OwnedValue& value,
                         TableDefinition defaultTable, FieldRead how = FieldRead::kPlain);

bool CanBecomeFieldValue(uint8_t valueType, uint8_t fieldType);
// Converts. What can't become a value of the field changes nothing, but the record counts as
// changed.
void AssignFieldReference(const ZvFieldReference& reference, const TypedValue& value,
                          TableDefinition defaultTable = {});
// A value of the field's own type; alphas are cut to its length. False: it has another type.
bool StoreValueInField(TableDefinition definition, RecordBuffer* buffer, int16_t field,
                       const TypedValue& value);

// Characters between fields and behind records in imported and exported texts: the variables
// FLDdelimit and RECdelimit of the process.
struct Delimiters {
  uint8_t field = '\t', record = '\r';
};
Delimiters GetDelimiterParameters();
void SetDelimiterParameters(const Delimiters& delimiters);

}  // namespace zv
