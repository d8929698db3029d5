#include "server/field_reader.h"

namespace zv::server {

// The structure may change from one record to the next.
std::span<Value> FieldReader::Read(std::string_view stream) {
  const FieldDefinition* definition = fSchema.Field(fTable, fField);
  if (!definition) return {};
  if (fField.size() > 1)
    return fValues = ReadValues(LoadedRecord(std::string(stream)).view, fSchema, fTable, fField);
  fValues.resize(1);
  fValues[0] = ReadField(stream, fField[0], definition->type);
  return fValues;
}

}  // namespace zv::server
