// Records in the memory of the client, and the subrecords in their subtables. The server keeps the
// records themselves.
#pragma once

#include <bitset>
#include <cstdint>
#include <memory>
#include <vector>

#include "data/structure/table_definition.h"
#include "net/protocol/record_format.h"
#include "platform/base/memory.h"
#include "toolbox/core/typed_value.h"

namespace zv {

struct RecordBuffer;

// Of a subtable field.
struct Subrecords {
  std::vector<std::unique_ptr<RecordBuffer>> all;
  std::vector<RecordBuffer*> selection;                // some of all, in an order of their own
  std::vector<std::unique_ptr<RecordBuffer>> deleted;  // since the record was read or saved
  RecordBuffer* current = nullptr;                     // one of all, or none
};

struct FieldSlot {
  uint8_t type = 0;           // FieldType of the value, which the definition may have changed since
  bool isUnreadable = false;  // a picture that the server holds back
  int32_t offset = 0;         // in the data of the record
  uint16_t changeCount = 0;
  OwnedHandle value;  // texts, pictures and BLOBs; alphas, with a length byte, unless in the data
  std::unique_ptr<Subrecords> subrecords;  // null: none yet
};

// Bit n: field n. Bit 0 belongs to the forms.
using FieldBits = std::bitset<kMaxRecordFields + 1>;

struct RecordBuffer {
  enum Content : uint8_t {
    kLoaded,
    kNotLoaded,   // only `record` is known; the first access to a field reads it from the server
    kPrefetched,  // the prefetcher has the values, in its row
  };

  Content content = kLoaded;
  int32_t record = 0;       // unless it is loaded
  int32_t prefetchRow = 0;  // of a prefetched one

  // Of every buffer that is made or read. Views compare it to notice that another record came.
  uint32_t serial = 0;
  uint32_t origin = 0;         // of a copy: see OriginOf
  bool isNew = false;          // never saved
  int32_t reservedNumber = 0;  // the server keeps it for this new record

  FieldBits changed;             // since the record was read
  FieldBits unsaved;             // since it was read or saved
  FieldBits changedForForms;     // since a form reacted to changes; see ClearFormChangeBits
  std::vector<FieldSlot> slots;  // field n has slot n - 1; fields that were added later have none
  std::vector<char> data;        // numbers and alphas, as they travel
  std::unique_ptr<RecordBuffer> oldValues;  // before the first change; null: there was none
};

uint32_t NextRecordBufferSerial();
// Tells a subrecord, also when a copy has taken its place meanwhile: the serial of the first
// buffer.
inline uint32_t OriginOf(const RecordBuffer& buffer) {
  return buffer.origin != 0 ? buffer.origin : buffer.serial;
}

// Where a definition is asked for, none means: take the buffer's own types for granted.

// Empty; all fields count as changed.
std::unique_ptr<RecordBuffer> NewRecordBuffer(TableDefinition definition);
std::unique_ptr<RecordBuffer> NewRecordStub(int32_t record);

// Fields. The value gets the type of the field, see GetValueTypeOfField, whatever type was stored.
// Texts, pictures and BLOBs stay the buffer's: copy the value to keep it, and never clear it.
// Alphas have at most 80 characters, texts 32767; the handle has all of them. Where there is no
// buffer, the value is empty.
void GetRecordFieldValue(TableDefinition definition, RecordBuffer* buffer, int16_t field,
                         TypedValue& value);
void GetOldFieldValue(TableDefinition definition, RecordBuffer* buffer, int16_t field,
                      TypedValue& value);
// The value must have the type of the field, else nothing happens. What it owns is copied.
void SetRecordFieldValue(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                         const TypedValue& value);
uint8_t GetValueTypeOfField(uint8_t fieldType);
// The slots themselves, for those who store or send them.
PView AlphaOfSlot(const RecordBuffer& buffer, const FieldSlot& slot);  // all characters
// Made when it is missing. It has the type that the field has now; what it held of another is gone.
FieldSlot& SlotOfField(TableDefinition definition, RecordBuffer& buffer, int16_t field);

// Whether any field was changed, also of a subrecord.
bool IsRecordBufferModified(const RecordBuffer& buffer);
// Another number: a field was set since, or a subrecord came or went.
uint32_t CountFieldChanges(const RecordBuffer& buffer);
uint32_t CountSlotChanges(const FieldSlot& slot);           // of one field alone
uint32_t SerialOfStoredValues(const RecordBuffer* buffer);  // 0: it has none beside its own
void MarkFieldChanged(RecordBuffer& buffer, int16_t field);
void MarkAllFieldsChanged(RecordBuffer& buffer);
void ClearFormChangeBits(RecordBuffer& buffer);
void ClearNewRecordMarks(RecordBuffer& buffer);  // of a subrecord that has been entered
// Another number: the field was set, or another record came. 0: there is none.
uint32_t GetFieldChangeStamp(const RecordBuffer* buffer, int16_t field);

// Subtables. Null: the field is no subtable. Good until the record is unloaded or the field gone.
// Those who change the lists raise the counts of FieldSettings.
Subrecords* GetSubrecordOfField(TableDefinition definition, RecordBuffer* buffer, int16_t field);
bool HasCurrentSubrecord(const RecordBuffer& buffer);  // of any field
// Behind all others, selects it too and makes it the current one.
RecordBuffer* AppendSubrecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                              std::unique_ptr<RecordBuffer> subrecord);
// The current one. Does nothing when there is none.
void DeleteSubrecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                     bool clearSelection);
// Takes back the changes of the current subrecord: `saved`, a copy from before them, takes its
// place. Does nothing when another one is current by now.
void ReplaceSubrecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                      std::unique_ptr<RecordBuffer> saved);

// With the same current subrecords. Null: there is no memory for it.
enum class CopyDepth {
  kValues,   // without texts, pictures, BLOBs and subrecords
  kHandles,  // without subrecords
  kAll,
};
std::unique_ptr<RecordBuffer> CopyRecordBuffer(TableDefinition definition,
                                               const RecordBuffer& buffer,
                                               CopyDepth depth = CopyDepth::kAll);

// Reads a buffer that isn't loaded yet. False: it could not be read and is empty now.
[[nodiscard]] bool LoadStubRecordBuffer(TableDefinition definition, RecordBuffer& buffer);

}  // namespace zv
