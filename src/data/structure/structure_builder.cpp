/*
 * Adds tables, subtables, fields and relations to a structure by editing copies of its resources
 * as byte strings. The Create functions first make the structure file the current one, since Read,
 * Add and the lookups work on whichever is current. Then the way divides: the open database on a
 * server gets a new table by request and changed definitions through ChangeStoredTable, while a
 * file is read, changed and written here. Change hides that difference from the code for fields
 * and relations, which hands it a function that edits the bytes.
 */
#include "data/structure/structure_builder.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <optional>
#include <string>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/pseudores/pseudo_res_store.h"
#include "data/pseudores/stored_table.h"
#include "data/structure/design_stamp.h"
#include "data/structure/structure_metrics.h"
#include "data/structure/table_definition.h"
#include "net/link/keep_alive.h"
#include "net/link/request_link.h"
#include "net/protocol/object_names.h"
#include "net/protocol/resource_order.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/draw/fonts.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int16_t kMostTables = 255, kMostFields = 101, kMostLevels = 4;
constexpr size_t kNameSize = 32;
constexpr int16_t kNone = -1, kUsualDisplay = 0x4000;  // of new fields

int16_t ErrorOr(int16_t otherwise) { return PseudoResError() != 0 ? PseudoResError() : otherwise; }

bool IsOnServer(int16_t file) {
  return file == StructurePseudoResFile() && !IsLocalPseudoResFile(file);
}

// The reference points into the string's own buffer and is good only until the string is resized
// or assigned. The caller makes sure that a whole record lies at that place.
template <class Record>
Record& RecordIn(std::string& bytes, size_t place = 0) {
  return *reinterpret_cast<Record*>(bytes.data() + place);
}

// A definition as it lies in a resource, while fields are added.
struct StoredDefinition {
  // Held by reference, and every accessor looks the buffer up anew. So a StoredDefinition stays
  // good when the bytes are resized, but a record taken from it before does not.
  std::string& bytes;

  TableRecord& Head() const { return RecordIn<TableRecord>(bytes); }
  int16_t FieldCount() const { return Head().fieldCount; }
  FieldRecord& Field(int16_t number) const {
    return RecordIn<FieldRecord>(bytes,
                                 sizeof(TableRecord) + size_t(number - 1) * sizeof(FieldRecord));
  }
  bool HasField(int16_t number) const { return number > 0 && number <= FieldCount(); }
};

std::optional<std::string> Read(ResType type, int16_t id) {
  const Handle resource = GetPseudoResource(type, id);
  return resource ? std::optional<std::string>(BytesOfHandle(resource)) : std::nullopt;
}

// The resource as it is now, changed and stored. On the server others may be at it, too.
int16_t Change(int16_t file, ResType type, int16_t id, const TableChange& change) {
  if (IsOnServer(file)) return ChangeStoredTable(type, id, change);
  std::optional<std::string> bytes = Read(type, id);
  if (!bytes) return ErrorOr(kPseudoResNotFound);
  if (const int16_t error = change(*bytes); error != 0) return error;
  return PutPseudoResource(*bytes, type, id) ? int16_t{0} : ErrorOr(kErrReadOnly);
}

// Of the open database: every process, and every other client, takes it over.
void NoteChange() {
  TablesHaveChanged();
  IncrementDesignStamp();
}

// Methods don't tell names apart by case or accents.
bool IsSameName(PView a, PView b) {
  return UpperCaseStripDiacriticsHandle(a) == UpperCaseStripDiacriticsHandle(b);
}

int16_t Add(ResType type, std::string_view bytes, int16_t& id) {
  id = UniquePseudoResID(type);
  return id != 0 && PutPseudoResource(bytes, type, id) ? int16_t{0} : ErrorOr(kErrReadOnly);
}

// --- Tables ---

std::string NewDefinition(const NewTable& table) {
  constexpr int16_t kHeight = 55, kRoomBesideName = 35;
  TableRecord head{};
  const int width = MeasureStructureText(table.name, kFacePlain) + kRoomBesideName;
  // Top, left, bottom, right. A name 60 wide at left 100 gives a right edge of 100 + 60 + 35 =
  // 195. FitBox adapts the box when fields are added.
  head.box = Rect{table.top, table.left, static_cast<int16_t>(table.top + kHeight),
                  static_cast<int16_t>(table.left + width)};
  return {reinterpret_cast<const char*>(&head), sizeof head};
}

int16_t AddDefinition(std::string definition, int16_t& id) {
  int16_t formList;
  // The form list comes first, because the definition stores its id. Filled with zeros it has no
  // forms.
  if (const int16_t error =
          Add(kTableFormsType, std::string(sizeof(FormListRecord), '\0'), formList))
    return error;
  RecordIn<TableRecord>(definition).formList = formList;
  return Add(kTableType, definition, id);
}

int16_t CountStoredTables() {
  const Handle prefs = GetPseudoResource(kStructureType, 0);
  return prefs ? int16_t{HPtr<StructurePrefs>(prefs)->tableCount} : int16_t{0};
}

// Without a name the server gives it one.
bool MayNameTable(PView name) {
  const std::string names = Read(kTableNamesType, 0).value_or("");
  for (size_t place = 0; place + kNameSize <= names.size(); place += kNameSize)
    if (IsSameName(name, *reinterpret_cast<const PStr<31>*>(names.data() + place))) return false;
  return name.empty() || IsPlainObjectName(name);
}

// The right to edit the list of tables belongs to all processes of a client.
ProcessLock gAddsTable;
struct StAddsTable {
  const bool isHeld = gAddsTable.Take();
  ~StAddsTable() {
    if (isHeld) gAddsTable.Give();
  }
};

// The server stores everything that belongs to it at once. Nobody else can add one before the
// number of this one is known.
int16_t SendTable(std::string_view definitionAndName, int16_t& number) {
  // The process lock is taken before the edit lock and, as locals go in reverse order, given back
  // after it. The edit lock alone wouldn't keep out another process of the same client.
  const StAddsTable own;
  EditLock lock(kStructureType, 0);
  if (!own.isHeld || (!lock.IsHeld() && !lock.Wait())) return ErrorOr(kErrBusy);
  if (const int16_t error = sendxrequest(req_AddFile, definitionAndName).Error()) return error;
  const EditLock added(kStructureType, 0);  // as it is now
  const Handle prefs = added.Resource();
  const int16_t error = prefs ? int16_t{0} : ErrorOr(kPseudoResNotFound);
  // The new table is the last one, so the count is its number: with 7 tables before, 8.
  number = prefs ? int16_t{HPtr<StructurePrefs>(prefs)->tableCount} : int16_t{0};
  // The server has added the table by now, so this is announced even when the list couldn't be
  // read back.
  NoteChange();
  PollServerNow();
  return error;
}

int16_t AddTableOnServer(const NewTable& table, int16_t& number) {
  std::string body = NewDefinition(table);
  body.append(reinterpret_cast<const char*>(&table.name), sizeof table.name);
  if (const int16_t error = SendTable(body, number)) return error;
  if (table.isVisible) return 0;
  const int16_t error = ChangeStoredTable(kStructureType, 0, [number](std::string& prefs) {
    RecordIn<TableEntry>(prefs, sizeof(StructurePrefs) + size_t(number - 1) * sizeof(TableEntry))
        .isInvisible = 1;
    return OSErr{0};
  });
  if (error == 0) NoteChange();
  return error;
}

// The list of the tables is written last: nothing names what isn't there.
int16_t AddTableInFile(int16_t file, const NewTable& table, int16_t& number) {
  const auto count = static_cast<int16_t>(CountStoredTables() + 1);
  std::string definition = NewDefinition(table);
  RecordIn<TableRecord>(definition).number = count;
  TableEntry entry{};
  int16_t id;
  if (const int16_t error = AddDefinition(definition, id)) return error;
  entry.definition = id;
  entry.isInvisible = !table.isVisible;
  int16_t error = Change(file, kTableNamesType, 0, [&](std::string& names) {
    // Cut or filled with zeros to exactly one slot for each table. For the third table that makes
    // 96 bytes, with its name at 64.
    names.resize(size_t(count) * kNameSize);
    RecordIn<PStr<31>>(names, size_t(count - 1) * kNameSize) = table.name;
    return OSErr{0};
  });
  if (error != 0) return error;
  error = Change(file, kStructureType, 0, [&](std::string& prefs) {
    // First exactly the entries of the older tables, then the new one behind them. Stray bytes at
    // the end would otherwise shift it away from the place where FindDefinition looks.
    prefs.resize(sizeof(StructurePrefs) + size_t(count - 1) * sizeof entry);
    prefs.append(reinterpret_cast<const char*>(&entry), sizeof entry);
    RecordIn<StructurePrefs>(prefs).tableCount = count;
    return OSErr{0};
  });
  if (error == 0) number = count;
  return error;
}

// --- Fields ---

bool IsFieldType(uint8_t type) {
  constexpr uint8_t kTypes[] = {kAlphaField,   kRealField,    kTextField,      kPictureField,
                                kDateField,    kBooleanField, kSubtableField,  kIntegerField,
                                kLongintField, kTimeField,    kInteger64Field, kBlobField};
  return std::ranges::find(kTypes, type) != std::end(kTypes);
}

// Id of the table's 'FIZv'; 0: there is no such table.
int16_t FindDefinition(int16_t table) {
  const std::optional<std::string> prefs = Read(kStructureType, 0);
  // The end of the table's entry: for table 2, two entries after the head. A negative number
  // counts as 0 here, so that it doesn't become a huge size, and is refused below.
  const size_t end = sizeof(StructurePrefs) + size_t(std::max<int>(table, 0)) * sizeof(TableEntry);
  if (!prefs || table < 1 || table > CountStoredTables() || prefs->size() < end) return 0;
  return reinterpret_cast<const TableEntry*>(prefs->data() + end - sizeof(TableEntry))->definition;
}

// Where the field goes: into the table, or into one of its subtables.
int16_t FindPlaceOf(const NewField& field, int16_t& definition) {
  definition = FindDefinition(field.table);
  if (definition == 0) return kBadTableNumber;
  // With 0 the table's own definition stays the target. Otherwise it is read only to find the id
  // of the subtable's, which replaces it.
  if (field.subtableField == 0) return 0;
  std::optional<std::string> bytes = Read(kTableType, definition);
  if (!bytes || !IsWholeTable(*bytes)) return ErrorOr(kDamagedPseudoRes);
  const StoredDefinition table{*bytes};
  if (!table.HasField(field.subtableField) || !table.Field(field.subtableField).IsSubtable())
    return kBadSubtableField;
  definition = table.Field(field.subtableField).SubtableResource();
  return 0;
}

bool MayNameField(PView name, const StoredDefinition& table) {
  for (int16_t field = 1; field <= table.FieldCount(); ++field)
    if (IsSameName(name, PStr<31>(table.Field(field).name))) return false;
  return IsPlainObjectName(name);
}

// The high byte goes to the attributes, the low one to the relation flags: 0x8001 becomes 0x80 and
// 0x01. In a subtable field AppendField puts the id of the subtable's definition into the same two
// bytes, so 300, or 0x012C, becomes 0x01 and 0x2C.
void SetAttributes(FieldRecord& record, uint16_t attributes) {
  record.attributes = static_cast<uint8_t>(attributes >> 8);
  record.relationFlags = static_cast<uint8_t>(attributes);
}

// The box in the plan grows with the table, up to 20 fields.
void FitBox(const StoredDefinition& table, PView newName) {
  constexpr int kMostRows = 20, kFrame = 14, kIcon = 23;
  const StructureMetrics& metrics = ComputeStructureMetrics();
  Rect box = table.Head().box;
  // With a title height of 24, rows of 16 and 3 fields, a box at top 10 ends at 10 + 24 + 48 + 14
  // = 96. Beyond 20 fields the bottom stays where it is.
  if (table.FieldCount() <= kMostRows)
    box.bottom = static_cast<int16_t>(box.top + metrics.titleHeight +
                                      metrics.rowHeight * table.FieldCount() + kFrame);
  const int width = MeasureStructureText(newName, kFaceBold) + 2 * metrics.margin + kIcon;
  // The right edge never moves inwards here: just the newest name is measured, and an older one
  // may be longer.
  box.right = std::max(box.right, static_cast<int16_t>(box.left + width));
  table.Head().box = box;
}

void AppendField(std::string& bytes, const NewField& field, int16_t subtable) {
  FieldRecord record{};
  record.name = field.name;
  record.type = field.type;
  record.length = field.length;
  if (record.IsSubtable()) {
    SetAttributes(record, static_cast<uint16_t>(subtable));
  } else {
    record.index = kNone;
    record.choiceList = kNone;
    record.display = kUsualDisplay;
    SetAttributes(record, field.attributes);
  }
  // Whatever lies behind the counted fields is cut off, so that the new record comes right after
  // the last one. The count in the head goes up only after that.
  bytes.resize(sizeof(TableRecord) + size_t(StoredDefinition{bytes}.FieldCount()) * sizeof record);
  bytes.append(reinterpret_cast<const char*>(&record), sizeof record);

  const StoredDefinition table{bytes};
  table.Head().fieldCount = static_cast<int16_t>(table.FieldCount() + 1);
  if (IsHandleField(field.type)) table.Head().hasHandles = 1;
  if (record.IsSubtable()) table.Head().hasSubtables = 1;
  FitBox(table, field.name);
  // ComputeRecordLayout works on a handle, so the bytes go out and back. It sets the offset of
  // every field anew, and the size of a record.
  const OwnedHandle laidOut(NewHandleOf(bytes.data(), bytes.size()));
  ComputeRecordLayout(TableDefinition(laidOut.get()));
  bytes = BytesOfHandle(laidOut.get());
}

// --- Relations ---

bool CanBeRelated(uint8_t type) {
  // The second test goes by the numeric order of the types: those numbered after kTimeField can't
  // carry a relation, even if they can be indexed.
  return IsIndexableType(type) && type <= kTimeField && !IsHandleField(type);
}

uint8_t Comparable(uint8_t type) {  // numbers can be equal, whatever their size
  // An integer field may therefore point to a real or longint field, while a date field needs a
  // date field.
  const bool isNumber = type == kIntegerField || type == kLongintField;
  return isNumber ? uint8_t{kRealField} : type;
}

}  // namespace

int16_t CreateStructureTable(int16_t file, const NewTable& table, int16_t& number) {
  number = 0;
  const StPseudoResFile current(file);
  if (CountStoredTables() >= kMostTables || !MayNameTable(table.name)) return kBadTableNumber;
  return IsOnServer(file) ? AddTableOnServer(table, number) : AddTableInFile(file, table, number);
}

int16_t CreateTableWithFields(std::span<const FieldRecord> fields, int16_t& number) {
  constexpr int16_t kPlace = 55, kWidth = 200;
  number = 0;
  const StPseudoResFile structure(StructurePseudoResFile());
  if (CountStoredTables() >= kMostTables) return kBadTableNumber;
  if (std::ssize(fields) > kMostFields) return kBadFieldNumber;
  std::string definition = NewDefinition({.left = kPlace, .top = kPlace});
  for (const FieldRecord& given : fields) {
    FieldRecord field = given;
    field.filler2 = 0;
    field.related = {};
    field.index = field.choiceList = kNone;
    field.relationFlags &= ~kRelationFillsNewRecords;
    field.relatedDepth = 0;
    field.display = kUsualDisplay;
    field.filler3 = field.relationChoice = 0;
    definition.append(reinterpret_cast<const char*>(&field), sizeof field);
  }
  const StoredDefinition table{definition};
  table.Head().fieldCount = static_cast<int16_t>(fields.size());
  FitBox(table, {});
  // FitBox got an empty name, so no field name has been measured. The width is fixed instead: from
  // left 55 to right 255.
  Rect box = table.Head().box;
  box.right = static_cast<int16_t>(box.left + kWidth);
  table.Head().box = box;
  return SendTable(definition, number);
}

// The definition gets a form list of its own but no entry in the lists of tables and names, and so
// no number. The name serves only to measure the box. Whoever calls this has to store the id in a
// field.
int16_t CreateStructureSubtable(int16_t file, const NewTable& table, int16_t& id) {
  id = 0;
  const StPseudoResFile current(file);
  std::string definition = NewDefinition(table);
  return AddDefinition(std::move(definition), id);
}

int16_t CreateStructureField(int16_t file, const NewField& field, int16_t& number) {
  constexpr int16_t kBeside = 260;
  number = 0;
  if (!IsFieldType(field.type)) return kBadFieldNumber;
  const StPseudoResFile current(file);
  int16_t definition;
  if (const int16_t error = FindPlaceOf(field, definition)) return error;
  // The tests are made on the bytes that Change hands over, not on those that FindPlaceOf has
  // read, which another client may have replaced since.
  const int16_t error = Change(file, kTableType, definition, [&](std::string& bytes) {
    if (!IsWholeTable(bytes)) return OSErr{kDamagedPseudoRes};
    const StoredDefinition table{bytes};
    if (table.FieldCount() >= kMostFields || !MayNameField(field.name, table))
      return OSErr{kBadFieldNumber};
    int16_t subtable = 0;
    // The subtable's definition has to be stored first, because the new field record holds its id.
    // Its box starts 260 to the right of this table's left edge, at the height where this box
    // ends.
    if (field.type == kSubtableField) {
      const Rect box = table.Head().box;
      const NewTable below{
          .name = field.name, .left = static_cast<int16_t>(box.left + kBeside), .top = box.bottom};
      if (const int16_t failed = CreateStructureSubtable(file, below, subtable))
        return OSErr{failed};
    }
    AppendField(bytes, field, subtable);
    number = StoredDefinition{bytes}.FieldCount();
    return OSErr{0};
  });
  // The function may have set a number before storing failed.
  if (error != 0) number = 0;
  if (error == 0 && IsOnServer(file)) NoteChange();
  return error;
}

int16_t CreateStructureRelation(int16_t file, const NewRelation& relation) {
  // The server builds the index before it answers. In a file it is still to be built.
  const bool isBuilt = IsOnServer(file);
  const StPseudoResFile current(file);
  const int16_t own = FindDefinition(relation.table), other = FindDefinition(relation.relatedTable);
  if (own == 0 || other == 0) return kBadTableNumber;
  std::optional<std::string> related = Read(kTableType, other);
  if (!related || !IsWholeTable(*related)) return ErrorOr(kDamagedPseudoRes);
  const StoredDefinition target{*related};
  if (relation.relatedField < 0 || relation.relatedField > target.FieldCount())
    return kBadFieldNumber;
  const uint8_t targetType =
      relation.relatedField > 0 ? target.Field(relation.relatedField).type : uint8_t{0};

  const int16_t error = Change(file, kTableType, own, [&](std::string& bytes) {
    const StoredDefinition table{bytes};
    if (!IsWholeTable(bytes) || !table.HasField(relation.field)) return OSErr{kBadFieldNumber};
    FieldRecord& field = table.Field(relation.field);
    const bool canBeEqual =
        relation.relatedField == 0 || Comparable(field.type) == Comparable(targetType);
    if (!CanBeRelated(field.type) || !canBeEqual) return OSErr{kBadFieldNumber};
    field.related.table = relation.relatedTable;
    field.related.field = relation.relatedField;
    field.attributes |= kFieldIndexed;
    if (isBuilt)
      field.relationFlags |= kRelationPresent;
    else
      field.attributes |= kFieldIndexUnusable;
    // No way through subtables: the relation ends at a field of the related table itself, see
    // FollowFieldRelation.
    field.relatedDepth = 0;
    return OSErr{0};
  });
  if (error == 0 && isBuilt) NoteChange();
  return error;
}

FieldLead FollowFieldRelation(std::string_view definition, int16_t number) {
  std::string bytes(definition);
  if (!IsWholeTable(bytes) || !StoredDefinition{bytes}.HasField(number)) return {};
  const FieldRecord field = StoredDefinition{bytes}.Field(number);
  if (field.IsSubtable()) return {field.SubtableResource(), 0};
  if (IsHandleField(field.type) || !field.HasRelation()) return {};
  FieldLead lead{FindDefinition(field.related.table), field.related.field};
  // The depth comes from stored bytes, so it is tested before the loop uses it to index
  // relatedPath.
  if (field.relatedDepth < 0 || field.relatedDepth > kMostLevels) return {};
  // Each level goes one subtable deeper. With related table 2, field 5, depth 1 and path 3, field
  // 5 must be a subtable, and the lead ends at field 3 of its definition. At depth 0 it stays at
  // field 5 of table 2. A definition of 0 ends the loop and means nowhere.
  for (int16_t level = 0; lead && level < field.relatedDepth; ++level) {
    std::optional<std::string> inner = Read(kTableType, lead.definition);
    if (!inner || !IsWholeTable(*inner)) return {};
    const StoredDefinition table{*inner};
    if (!table.HasField(lead.field) || !table.Field(lead.field).IsSubtable()) return {};
    lead = {table.Field(lead.field).SubtableResource(), field.relatedPath[level]};
  }
  return lead;
}

}  // namespace zv
