/*
 * Asks the server to build and drop indexes, and answers from the local definition which fields
 * have a usable one. A successful creation is also marked in the definition; the functions that
 * remove an index don't change it themselves.
 */
#include "data/records/field_index.h"

#include "data/records/field_path_block.h"
#include "data/structure/tables.h"
#include "net/link/request_link.h"

namespace zv {
namespace {

// Fields of tables that are still being made are named so.
constexpr int16_t kFieldOffset = 10;

struct IndexRequest {
  be16 table, field, kind;
  be16 option;  // 0: none, else counted from 1
};
static_assert(sizeof(IndexRequest) == 8);

}  // namespace

int16_t GetFieldIndexRef(TableDefinition definition, int16_t field) {
  if (!definition.HasField(field)) return -1;
  const FieldRecord& record = definition.Field(field);
  const bool isUsable = IsIndexableType(record.type) && record.IsIndexed() &&
                        !(record.attributes & kFieldIndexUnusable);
  return isUsable ? int16_t{record.index} : int16_t{-1};
}

bool CreateFieldIndex(TableDefinition definition, int16_t field, int16_t kind,
                      std::optional<int16_t> option) {
  // Shifted by one, so that an option of 0, sent as 1, differs from none, sent as 0.
  const auto optionCode = static_cast<int16_t>(option ? *option + 1 : 0);
  const IndexRequest body{be16(GetDefinitionResource(definition)), be16(field), be16(kind),
                          be16(optionCode)};
  if (sendxrequest(req_creindex, BytesOf(body)).Error() != 0) return false;
  // The server got the field as it was named; the definition needs its plain number, so -13
  // becomes 13 - 10 = 3.
  const auto number = static_cast<int16_t>(field < 0 ? -field - kFieldOffset : field);
  if (definition.HasField(number)) definition.Field(number).attributes |= kFieldIndexed;
  return true;
}

int16_t RemoveSubtableFieldIndex(TableDefinition definition, int16_t field) {
  const ZvFieldReference reference = MakeFieldReference(definition, field);
  // Without a table the field can't be named in a request, so none is sent.
  if (reference.table == 0) return kNoReplyError;
  const FieldPathBlock body(reference);
  return sendxrequest(req_curremoveindex, BytesOf(body)).Error();
}

int16_t DropIndex(int16_t reference) {
  const be16 body(reference);
  return sendxrequest(req_dropindex, BytesOf(body)).Error();
}

}  // namespace zv
