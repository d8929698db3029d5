/*
 * Works on two kinds of stored data: one table that pairs the names of the lists with their ids,
 * and a resource for each list with its tree of items. Lookups decode the table afresh, while
 * changes go through ChangeTable, which decodes it, lets a function alter it and encodes it again.
 * The functions that write and read a list must agree field by field. Saving uses the server's
 * byte order, and loading works out the order from the bytes.
 */
#include "data/lists/choice_lists.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/pseudores/stored_table.h"
#include "net/link/request_link.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/files/file_types.h"
#include "toolbox/containers/row_merge.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/views/lists/icon_ref.h"

namespace zv {
namespace {

constexpr int kLongestName = 31;

struct TableEntry {
  PStr<kLongestName> name;
  be16 id;
};
static_assert(sizeof(TableEntry) == 34);

struct Table {
  int32_t stamp = 0;
  std::vector<TableEntry> entries;

  // Positions count from 1, so that 0 can mean none: the entry at index 2 is answered as 3. Among
  // duplicates the first one counts.
  int16_t PositionOf(int16_t id) const {
    const auto found = std::ranges::find(entries, id, &TableEntry::id);
    return found == entries.end() ? int16_t{0} : static_cast<int16_t>(found - entries.begin() + 1);
  }
  int16_t PositionOf(PView name) const {
    const auto found = std::ranges::find_if(
        entries, [&](const TableEntry& entry) { return AreTextsEqual(PView(entry.name), name); });
    return found == entries.end() ? int16_t{0} : static_cast<int16_t>(found - entries.begin() + 1);
  }
};

// A view into the resource, not a copy: it must not be used once the resource may be purged or
// changed.
std::string_view BytesOfResource(Handle resource) {
  if (!resource) return {};
  return {*resource, static_cast<size_t>(GetHandleSize(resource))};
}

Table ReadTable(std::string_view stored) {
  Table table;
  ByteReader reader(stored);
  // The count and the stamp come first, then 34 bytes for each entry, so two entries end at byte 2
  // + 4 + 68 = 74. A negative count gives no entries.
  const int16_t count = reader.S16();
  table.stamp = reader.S32();
  if (count > 0 && reader.Expect(count, sizeof(TableEntry)))
    while (std::ssize(table.entries) < count) table.entries.push_back(reader.Get<TableEntry>());
  return table;
}
Table ReadTable() {
  return ReadTable(BytesOfResource(gStructure.GetResource(kChoiceListsType, 0)));
}

// `change` answers 0 or an error, and the table is then written.
template <class Change>
OSErr ChangeTable(const Change& change) {
  // An error from `change` leaves `stored` as it was. Otherwise the stamp goes up by one, and four
  // zeros follow the entries, which ReadTable leaves unread.
  return ChangeStoredTable(kChoiceListsType, 0, [&](std::string& stored) -> OSErr {
    Table table = ReadTable(stored);
    if (const OSErr error = change(table); error != 0) return error;
    ByteWriter writer;
    writer.U16(static_cast<uint16_t>(table.entries.size()));
    writer.U32(static_cast<uint32_t>(table.stamp + 1));
    for (const TableEntry& entry : table.entries) writer.Put(entry);
    writer.Zeros(4);
    stored = writer.View();
    return 0;
  });
}

// A list is a stream in the server's byte order: a head, then its items one after the other, each
// announced by a word, and with its sublist behind it.
constexpr size_t kHeadSize = 44, kTextRoom = 36, kLongestInnerText = 31;
// The top level is depth 0, so sublists down to depth 32 are read and a deeper one fails. This
// bounds the recursion when damaged data announces one sublist after another.
constexpr int32_t kDeepest = 32;

void WriteItems(ByteWriter& out, const std::vector<ChoiceItem>& items) {
  for (const ChoiceItem& item : items) {
    // A text of 31 characters still goes into the fixed slot; one of 32 leaves the slot empty,
    // sets the flag and follows in full behind the fixed fields.
    const bool isLong = item.text.View().size() > kLongestInnerText;
    out.U16(1);
    out.U32(static_cast<uint32_t>(item.icon));
    out.U32(static_cast<uint32_t>(item.reference));
    out.U8(item.style);
    out.U8(item.state);
    out.PStringSlot(isLong ? std::string_view() : item.text.View(), kTextRoom);
    out.U8(!item.sublist.empty());
    out.U8(isLong);
    out.U16(0);
    if (isLong) out.PString(item.text.View());
    // A sublist ends with its own zero word before this level goes on: an item A with a single B
    // below it is written as 1 A 1 B 0 0.
    if (!item.sublist.empty()) WriteItems(out, item.sublist);
  }
  out.U16(0);
}

void ReadItems(ByteReader& in, std::vector<ChoiceItem>& items, int32_t depth) {
  if (depth > kDeepest) in.Fail();
  while (in.S16() != 0 && in.Ok()) {
    ChoiceItem item;
    item.icon = in.S32();
    item.reference = in.S32();
    // Some were stored with the reference where the icon belongs.
    if (item.reference == 0 && item.icon != 0 && GetIconRefSize(item.icon).width == 0)
      std::swap(item.icon, item.reference);
    item.style = in.U8();
    item.state = in.U8();
    item.text = in.PStringSlot(kTextRoom);
    const bool hasSublist = in.U8() != 0, isLong = in.U8() != 0;
    in.Skip(2);
    if (isLong) item.text = in.PString();
    if (hasSublist) ReadItems(in, item.sublist, depth + 1);
    items.push_back(std::move(item));
  }
}

// Lists can have been written by a server of either order. The first word behind the head tells.
std::endian OrderOf(std::string_view stored) {
  // An item begins with the word 1, so the bytes 0 1 mean big-endian and 1 0 little-endian. An
  // empty list has 0 0 there, which tells nothing; the server's order is then taken, as for data
  // that is too short.
  if (stored.size() < kHeadSize + 2) return ServerByteOrder();
  const char high = stored[kHeadSize], low = stored[kHeadSize + 1];
  if (high == low) return ServerByteOrder();
  return high == 0 ? std::endian::big : std::endian::little;
}

bool IsTaken(int16_t id) {
  const std::vector<int16_t> ids = GetPseudoResourceIDs(kChoiceListType);
  return std::ranges::find(ids, id) != ids.end();
}

bool AreDetailsSame(const ChoiceItem& one, const ChoiceItem& other) {
  const auto details = [](const ChoiceItem& item) {
    return std::tuple(item.text.View(), item.icon, item.reference, item.style, item.state);
  };
  return details(one) == details(other);
}

bool AreItemsSame(const ChoiceItem& one, const ChoiceItem& other) {
  return AreDetailsSame(one, other) && std::ranges::equal(one.sublist, other.sublist, AreItemsSame);
}

}  // namespace

void LoadChoiceListTable() { gStructure.GetResource(kChoiceListsType, 0); }
int16_t CountChoiceLists() { return static_cast<int16_t>(ReadTable().entries.size()); }

int16_t FindChoiceListIndexByName(PView name) { return ReadTable().PositionOf(name); }

int16_t FindChoiceListByName(PView name) {
  const int16_t position = FindChoiceListIndexByName(name);
  return position == 0 ? int16_t{-1} : int16_t{ReadTable().entries[position - 1].id};
}

int16_t FindChoiceListById(int16_t id) { return ReadTable().PositionOf(id); }

// Position 0, which FindChoiceListById answers for an unknown id, gives an empty name, so its
// result can be passed straight in.
PStr<80> GetChoiceListName(int16_t position) {
  const Table table = ReadTable();
  if (position < 1 || position > std::ssize(table.entries)) return {};
  return table.entries[position - 1].name;
}

Handle GetChoiceListForEdit(PBuffer name, int16_t& id, bool& lockedByOther) {
  lockedByOther = false;
  if (name.Length() == 0) {
    name.Assign(GetChoiceListName(FindChoiceListById(id)));
  } else if ((id = FindChoiceListByName(name)) == -1) {
    id = 0;
    return nullptr;
  }
  const StPseudoResFile structure(StructurePseudoResFile());
  return GetPseudoResourceForEdit(kChoiceListType, id, lockedByOther);
}

ChoiceList MergeChoiceLists(const ChoiceList& before, ChoiceList mine, const ChoiceList& theirs) {
  mine.items = MergeTrees(before.items, mine.items, theirs.items, AreDetailsSame, AreItemsSame);
  // A field left alone in `mine` takes their value, and one changed on both sides keeps mine: with
  // 20 before and 24 in theirs, a 20 in mine becomes 24, but a 22 stays.
  if (mine.mayBeModified == before.mayBeModified) mine.mayBeModified = theirs.mayBeModified;
  if (mine.shortAttribute == before.shortAttribute) mine.shortAttribute = theirs.shortAttribute;
  return mine;
}

// The head takes 32 + 4 + 1 + 1 + 2 + 4 = 44 bytes. That must stay equal to kHeadSize, because
// OrderOf expects the first item's word right behind it.
void WriteStoredList(ByteWriter& out, const ChoiceList& list) {
  out.Zeros(32);
  out.U32(static_cast<uint32_t>(list.attribute));
  out.U8(255);
  out.U8(list.mayBeModified);
  out.U16(static_cast<uint16_t>(list.shortAttribute));
  out.U32(0);
  WriteItems(out, list.items);
}

ChoiceList ReadStoredList(ByteReader& in) {
  ChoiceList list;
  in.Skip(32);
  list.attribute = in.S32();
  in.Skip(1);
  list.mayBeModified = in.U8() != 0;
  list.shortAttribute = in.S16();
  in.Skip(4);
  ReadItems(in, list.items, 0);
  return list;
}

OSErr LoadChoiceList(int16_t id, ChoiceList& list) {
  list = {};
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle resource = GetPseudoResource(kChoiceListType, id);
  if (!resource) return PseudoResError();
  const std::string_view stored = BytesOfResource(resource);
  ByteReader reader(stored, OrderOf(stored));
  list = ReadStoredList(reader);
  // Not earlier, because the reader looks into the resource itself; the list has its own copies by
  // now.
  MakePseudoResourcePurgeable(resource);
  if (reader.Ok()) return 0;
  list = {};
  return kDamagedPseudoRes;
}

OSErr SaveChoiceList(int16_t id, const ChoiceList& list) {
  ByteWriter out(ServerByteOrder());
  WriteStoredList(out, list);
  const StPseudoResFile structure(StructurePseudoResFile());
  return PutPseudoResource(out.View(), kChoiceListType, id) ? OSErr{0} : PseudoResError();
}

OSErr CreateChoiceList(const ChoiceList& list, PView name, int16_t& id, int16_t& position) {
  if (std::ssize(name) > kLongestName) return kErrBadName;
  return ChangeTable([&](Table& table) -> OSErr {
    if (table.PositionOf(name) != 0) return kErrExists;
    // An id that the caller asks for is kept if it is free. A 0 after this line means that no new
    // one was found.
    if (id == 0 || id == -1 || IsTaken(id)) id = UniquePseudoResID(kChoiceListType);
    if (id == 0) return PseudoResError();
    // The list is saved before its entry is added, so a failed save leaves the table unchanged.
    if (const OSErr error = SaveChoiceList(id, list); error != 0) return error;
    table.entries.push_back({name, be16(id)});
    position = static_cast<int16_t>(table.entries.size());
    return 0;
  });
}

OSErr RenameChoiceList(PView name, int16_t id) {
  return ChangeTable([&](Table& table) -> OSErr {
    const int16_t position = table.PositionOf(id);
    if (position == 0) return kPseudoResNotFound;
    table.entries[position - 1].name = PStr<30>(name);
    return 0;
  });
}

OSErr DeleteChoiceList(int16_t id) {
  return ChangeTable([&](Table& table) -> OSErr {
    const int16_t position = table.PositionOf(id);
    if (position == 0) return kPseudoResNotFound;
    // An entry whose list is already gone can still be deleted. The entries behind it move up:
    // once position 2 of 4 is deleted, the former 3 and 4 are 2 and 3.
    if (IsTaken(id) && !RemovePseudoResourceById(kChoiceListType, id)) return PseudoResError();
    table.entries.erase(table.entries.begin() + position - 1);
    return 0;
  });
}

}  // namespace zv
