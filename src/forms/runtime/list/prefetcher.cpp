/*
 * Fetches the cells of a page of list rows with one server request and answers field reads from
 * them. The constructor works out which tables the rows may need and takes over the stored pairs
 * of table and field; AddField adds further pairs, and the destructor stores the list if it has
 * grown. Prefetch sends the pairs and fills fRows, InstallRow hands out placeholders with a key
 * for each row, and Read finds the cell again by that key. The cells of a row stand in the order
 * of fPairs, to which pairs are only ever appended.
 */
#include "forms/runtime/list/prefetcher.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "forms/runtime/list/list_context.h"
#include "net/link/request_link.h"

namespace zv {
namespace {

constexpr ResType kStoredList = "LAYc"_4;  // with the id of the form
constexpr int16_t kVersion = 1;
constexpr size_t kPairSize = 6;
constexpr uint8_t kPictureCell = 10;

PerProcess<RecordPrefetcher*> gCurrent;

bool MayNotBeLoaded(int16_t table) { return gRecordHost.Current().tablesLeftAlone.Has(table); }

// Hands out a run of numbers and returns its first: after a call for 20 rows that got 0, the next
// call gets 20. Two pages thus don't share a key.
int32_t NextKeys(int32_t count) {
  static int32_t next = 0;
  return std::exchange(next, next + count);
}

OwnedValue ReadBytes(ByteReader& reader, uint8_t type) {
  OwnedValue value;
  const int32_t length = reader.S32();
  // The length comes from the reply, so it is checked before that many bytes are taken. A negative
  // one counts as empty.
  if (length > 0 && !reader.Expect(length)) return value;
  const std::string_view bytes = reader.Bytes(static_cast<size_t>(std::max(length, 0)));
  value.type = type;
  const Handle handle = bytes.empty() ? nullptr : NewHandleOf(bytes.data(), bytes.size());
  // The length of a text is 16 bits wide and is capped at INT16_MAX, though the handle holds all
  // the bytes.
  if (type == kZvText)
    value.text = {static_cast<int16_t>(std::min<size_t>(bytes.size(), INT16_MAX)), handle};
  else
    value.bytes = {static_cast<int32_t>(bytes.size()), handle};
  return value;
}

// Undefined: there are no such cells.
OwnedValue ReadCell(ByteReader& reader, uint8_t type) {
  if (type == kZvText || type == kZvBlob) return ReadBytes(reader, type);
  if (type == kPictureCell) return ReadBytes(reader, kZvPicture);
  OwnedValue value;
  value.type = type;
  switch (type) {
    case kZvAlpha: PBuffer(value.alpha).Assign(reader.PString().substr(0, kMaxAlphaLength)); break;
    case kZvReal: value.real = std::bit_cast<double>(reader.U64()); break;
    case kZvDate:
      value.date.day = reader.S16();
      value.date.month = reader.S16();
      value.date.year = reader.S16();
      break;
    case kZvBoolean: value.boolean = reader.U8() != 0; break;
    case kZvInteger: value.integer = reader.S16(); break;
    case kZvLongint:
    case kZvTime: value.longint = reader.S32(); break;
    case kZvInteger64: value.integer64 = reader.Get<be64>(); break;
    // The size of an unknown cell can't be told, so nothing after it could be read in the right
    // place. Failing the reader makes ReadRows give up the whole page.
    default: reader.Fail(); MakeUndefined(value);
  }
  return value;
}

}  // namespace

bool IsValidPrefetchDescription(std::string_view stored, int16_t table) {
  ByteReader reader(stored);
  // Four 16-bit numbers come first: pairs, tables, main table, version. A negative count of pairs
  // is taken as 0, so that it can't become a huge size below.
  const int16_t pairs = std::max<int16_t>(reader.S16(), 0), tables = reader.S16();
  const bool isOurs = reader.S16() == table && reader.S16() == kVersion && reader.Ok();
  const auto isTable = [](int number) { return number >= 1 && number <= CountTables(); };
  if (!isOurs || !isTable(table) || !isTable(tables)) return false;
  // The rest must fit exactly: 2 tables and 3 pairs need 2 * 2 + 3 * 6 = 22 bytes. The loops below
  // can therefore read without checking again.
  const size_t size = static_cast<size_t>(tables) * sizeof(int16_t) + size_t(pairs) * kPairSize;
  if (reader.Left() != size) return false;
  // The sign of a table number is ignored here. Widening to int first lets even -32768 be negated
  // without overflow.
  for (int16_t i = 0; i < tables; ++i)
    if (!isTable(std::abs(int{reader.S16()}))) return false;
  for (int16_t i = 0; i < pairs; ++i) {
    const int16_t owner = reader.S16(), field = reader.S16();
    reader.Skip(sizeof(int16_t));
    if (!isTable(owner) || field < 0 || field > GetTable(owner).FieldCount()) return false;
  }
  return true;
}

// Becomes the current prefetcher at once and remembers the one before. Prefetchers of nested lists
// must therefore be destroyed in reverse order, or the wrong one would be put back.
VDBPrefetcher::VDBPrefetcher(VFormListContext& list, DrawnRecords::Related related)
    : fFormId(list.GetFormId()),
      fMainTable(list.GetTableContext()->OwnerTable()),
      fBefore(std::exchange(*gCurrent, this)) {
  fTables.Add(fMainTable);
  if (related == DrawnRecords::Related::kYes) MarkRelatedTables(fTables, GetTable(fMainTable));
  // The server would follow relations through the record that is being entered.
  TableSet throughEntered;
  // Collects the tables that must be left alone, together with those reached through them.
  for (int16_t table = 1; table <= CountTables(); ++table) {
    if (table == fMainTable || !fTables.Has(table) || !MayNotBeLoaded(table)) continue;
    throughEntered.Add(table);
    MarkRelatedTables(throughEntered, GetTable(table));
  }
  // If table 2 is left alone and leads to table 3, both are removed. When 3 may itself be loaded,
  // the rows still need it but can't get it this way, so fIsIncomplete makes Prefetch refuse.
  for (int16_t table = 1; table <= CountTables(); ++table) {
    if (table == fMainTable || !throughEntered.Has(table) || !fTables.Has(table)) continue;
    fTables.Remove(table);
    fIsIncomplete |= !MayNotBeLoaded(table);
  }
  for (FormObjectRecord& record : list.CurrentChain()) {
    const FieldObjectRecord* field = AsFieldRecord(&record);
    if (field) fShown.push_back({field->table ? int16_t{field->table} : fMainTable, field->field});
  }
  // Needs fTables and fShown to be complete, since AddField turns away pairs by both.
  ReadStoredList();
  // With one field of each table the numbers of its records come, too.
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (fTables.Has(table) && table != fMainTable) AddField(table, 1);
}

VDBPrefetcher::~VDBPrefetcher() {
  *gCurrent = fBefore;
  if (fIsDirty && !fPairs.empty()) StoreList();
}

// --- What is fetched ---

// The tables follow from the pairs.
void VDBPrefetcher::ReadStoredList() {
  const Handle stored = GetPseudoResource(kStoredList, fFormId);
  if (!stored) return;
  const std::string_view bytes(*stored, static_cast<size_t>(GetHandleSize(stored)));
  if (!IsValidPrefetchDescription(bytes, fMainTable)) return;
  ByteReader reader(bytes);
  const int16_t pairs = reader.S16(), tables = reader.S16();
  reader.Skip((static_cast<size_t>(tables) + 2) * sizeof(int16_t));
  for (int16_t i = 0; i < pairs; ++i) {
    const int16_t table = reader.S16(), field = reader.S16();
    reader.Skip(sizeof(int16_t));
    AddField(table, field);
  }
  // These pairs came from the store, so adding them was no news. Pairs added after this set the
  // flag again.
  fIsDirty = false;
}

void VDBPrefetcher::StoreList() const {
  // The main table leads the list, and each further table is named once. The layout must match
  // what IsValidPrefetchDescription and ReadStoredList expect.
  std::vector<int16_t> tables{fMainTable};
  for (const Pair& pair : fPairs)
    if (std::ranges::count(tables, pair.table) == 0) tables.push_back(pair.table);
  ByteWriter list;
  for (const size_t number : {fPairs.size(), tables.size(), size_t(fMainTable), size_t(kVersion)})
    list.U16(static_cast<uint16_t>(number));
  for (const int16_t table : tables) list.U16(static_cast<uint16_t>(table));
  for (const Pair& pair : fPairs) {
    list.U16(static_cast<uint16_t>(pair.table));
    list.U16(static_cast<uint16_t>(pair.field));
    list.U16(0);
  }
  // Without it the next display learns anew.
  std::ignore = PutPseudoResource(list.View(), kStoredList, fFormId);
}

bool VDBPrefetcher::Shows(int16_t table, int16_t field) const {
  return std::ranges::count(fShown, Pair{table, field}) > 0;
}

// A pair added while a page is in memory has no cell there yet. It stays unloaded, so Read refuses
// it until the next Prefetch asks for it.
void VDBPrefetcher::AddField(int16_t table, int16_t field) {
  const TableDefinition definition = GetTable(table);
  if (!fTables.Has(table) || !definition.HasField(field) || definition.Field(field).IsSubtable())
    return;
  const uint8_t type = definition.Field(field).type;
  // What a method has looked at once must not make every page long.
  const bool isLarge = type == kPictureField || type == kBlobField;
  if ((isLarge && !Shows(table, field)) || !MayAccessRecords(table, RecordAccess::kLoad)) return;
  if (std::ranges::count(fPairs, Pair{table, field}) > 0) return;
  fPairs.push_back({table, field});
  fIsDirty = true;
}

// --- Fetching ---

bool VDBPrefetcher::Prefetch(int32_t firstRow, int32_t rowCount) {
  // The old page goes first, so that after any early return below no reads are answered from it.
  ClearRows();
  const TableState& state = *StateOfTable(fMainTable);
  // Cut at the end of the selection: with 100 records, 20 rows from row 95 on become 5. A start
  // behind the end gives a count of 0 or less and is refused.
  rowCount = std::min(rowCount, state.selectionCount - firstRow);
  if (fIsIncomplete || fPairs.empty() || firstRow < 0 || rowCount <= 0) return false;
  // Rows of a table that the user may not read stay empty.
  if (!MayAccessRecords(fMainTable, RecordAccess::kLoad)) return false;

  // The main table must come first, even if no pair names it yet: records[0] is used below as the
  // number of the row's own record.
  fFetchedTables = {fMainTable};
  ByteWriter body;
  body.U16(static_cast<uint16_t>(fPairs.size()));
  body.U16(static_cast<uint16_t>(fMainTable));
  body.U32(static_cast<uint32_t>(firstRow));
  body.U32(static_cast<uint32_t>(rowCount));
  for (const Pair& pair : fPairs) {
    body.U16(static_cast<uint16_t>(pair.table));
    body.U16(static_cast<uint16_t>(pair.field));
    if (std::ranges::count(fFetchedTables, pair.table) == 0) fFetchedTables.push_back(pair.table);
  }
  const ServerReply reply = sendxrequest(req_getcacheddisplay_new, body.View());
  // A reply that breaks off may have filled some rows already, so all are dropped and the caller
  // loads the rows singly.
  if (reply.Error() != 0 || !ReadRows(reply.Reader(ServerByteOrder()), rowCount)) {
    ClearRows();
    return false;
  }
  fFirstRow = firstRow;
  fFirstKey = NextKeys(rowCount);
  // Set only once the whole page has been read, since Read relies on it to know that the cell
  // exists.
  for (Pair& pair : fPairs) pair.isLoaded = true;
  for (int32_t i = 0; i < rowCount; ++i) {
    const int32_t record = fRows[i].records[0];  // below 0: others have deleted it
    if (record >= 0) NoteSelectedRecordNumber(firstRow + i, fMainTable, record);
  }
  return true;
}

// Changes of other selections would follow, but the server makes none.
bool VDBPrefetcher::ReadRows(ByteReader reader, int32_t rowCount) {
  // One type byte for each pair comes before the rows and holds for its whole column.
  const std::string_view types = reader.Bytes(fPairs.size());
  // Checked before the rows are allocated: the record numbers alone take 4 bytes for each table,
  // so 20 rows with 2 tables need at least 160.
  if (!reader.Expect(rowCount, fFetchedTables.size() * sizeof(int32_t))) return false;
  fRows.resize(static_cast<size_t>(rowCount));
  for (Row& row : fRows) {
    for (size_t i = 0; i < fFetchedTables.size(); ++i) row.records.push_back(reader.S32());
    for (const char type : types)
      row.values.push_back(ReadCell(reader, static_cast<uint8_t>(type)));
    if (!reader.Ok()) return false;
  }
  return true;
}

void VDBPrefetcher::ClearRows() {
  fRows.clear();
  for (Pair& pair : fPairs) pair.isLoaded = false;
}

// The key carries the position within the page: with fFirstRow 40 and fFirstKey 100, row 43 has
// index 3 and gets key 103.
bool VDBPrefetcher::InstallRow(int32_t row, DrawnRecords& records) {
  const int32_t index = row - fFirstRow;
  if (index < 0 || index >= std::ssize(fRows)) return false;
  for (size_t i = 0; i < fFetchedTables.size(); ++i)
    records.ShowPlaceholder(fFetchedTables[i], fRows[index].records[i], row, fFirstKey + index);
  return true;
}

// Takes the key from InstallRow, not a row number: 103 less fFirstKey 100 is index 3 again. Keys
// of another list or of an earlier page fall outside the range and are refused, so the caller must
// get the value elsewhere.
bool VDBPrefetcher::Read(int16_t table, int16_t field, int32_t key, TypedValue& value) {
  const int32_t index = key - fFirstKey;
  const auto found = std::ranges::find(fPairs, Pair{table, field});
  if (found == fPairs.end() || !found->isLoaded || index < 0 || index >= std::ssize(fRows))
    return false;
  // The position of the pair is also that of its cell, so fPairs must not be reordered while rows
  // are held.
  CopyValue(fRows[index].values[static_cast<size_t>(found - fPairs.begin())], value);
  return true;
}

void InstallPrefetcher() {
  // Looks up the current prefetcher at each call, as it differs between processes and changes with
  // nested lists.
  gDataHost.Prefetcher = [] { return *gCurrent; };
}

}  // namespace zv
