/*
 * Reads and edits tables that consist of an optional head followed by entries of one fixed size,
 * laid out as a NamedTable describes. The functions that add, change or remove go through
 * ChangeEntries: it stores the table's first content if need be, splits the bytes into entries,
 * lets a callback alter that list and then writes head and entries back. The raw bytes of an entry
 * are what gets written; the parsed name and number serve to find and compare. Listing shows the
 * first content as long as nothing is stored.
 */
#include "design/common/named_tables.h"

#include <algorithm>
#include <type_traits>

#include "data/assets/style_sheets.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr size_t kWord = 2;

// High byte first, and the low 16 bits of `value` alone: 258 becomes 01 02. The string must
// already hold both bytes.
void PutWord(std::string& bytes, size_t at, int value) {
  bytes[at] = static_cast<char>(value >> 8);
  bytes[at + 1] = static_cast<char>(value);
}

// The entries as they are, without what is damaged behind them.
std::vector<std::string_view> EntriesOf(const NamedTable& table, std::string_view bytes) {
  const auto head = static_cast<size_t>(table.shape.head);
  const auto size = static_cast<size_t>(table.shape.entry);
  // The results are views into `bytes`, which must outlive them.
  std::vector<std::string_view> entries;
  if (bytes.size() < head) return entries;
  // The count in the head is an upper limit beside the length. With a head of 2 and entries of
  // 114, 250 bytes that claim 5 entries yield 2, and the last 20 bytes are left out.
  const int32_t most = head == 0 ? INT32_MAX : ByteReader(bytes).S16();
  for (size_t at = head; at + size <= bytes.size() && std::ssize(entries) < most; at += size)
    entries.push_back(bytes.substr(at, size));
  return entries;
}

NamedEntry ReadEntry(const NamedTable& table, std::string_view bytes) {
  ByteReader reader(bytes);
  NamedEntry entry{
      .id = 0, .name = reader.PStringSlot(table.shape.nameRoom), .bytes = std::string(bytes)};
  if (table.idPlace != 0) entry.id = ByteReader(bytes.substr(table.idPlace)).S16();
  return entry;
}

// By number where the table has one, so that an entry is still found after someone has renamed it.
bool IsSame(const NamedTable& table, const NamedEntry& a, const NamedEntry& b) {
  return table.idPlace != 0 ? a.id == b.id : a.name.View() == b.name.View();
}

// So that taking back the first change doesn't take these, too.
OSErr StoreFirst(const NamedTable& table) {
  const StPseudoResFile structure(StructurePseudoResFile());
  if (!table.makeFirst || GetPseudoResource(table.type, table.id)) return 0;
  const std::string first = table.makeFirst();  // before the table exists, which begins empty
  return ChangeStoredTable(table.type, table.id, [&](std::string& bytes) {
    // Looks again inside the change, so that a table stored in the meantime isn't overwritten.
    if (bytes.empty()) bytes = first;
    return OSErr{0};
  });
}

// Replaces four bytes in place, so the head keeps its length and must reach that far: for choice
// lists these are bytes 2 to 5 of 6.
void RaiseStamp(std::string& head, size_t at) {
  ByteWriter number;
  number.U32(ByteReader(std::string_view(head).substr(at)).U32() + 1);
  head.replace(at, number.View().size(), number.View());
}

// `change` gets the entries, and the head if it wants, and answers 0 or an error.
template <class Change>
OSErr ChangeEntries(DesignChange& design, const NamedTable& table, const Change& change) {
  if (const OSErr error = StoreFirst(table)) return error;
  return design.ChangeTable(
      table.type, table.id,
      [&](std::string& bytes) {
        std::vector<NamedEntry> entries = ReadNamedEntries(table, bytes);
        std::string head = bytes.substr(0, static_cast<size_t>(table.shape.head));
        // An empty or short table gets a head of zeros, which gives the count and the stamp their
        // room.
        head.resize(static_cast<size_t>(table.shape.head));
        OSErr error = 0;
        if constexpr (std::is_invocable_v<Change, std::vector<NamedEntry>&, std::string&>)
          error = change(entries, head);
        else
          error = change(entries);
        // Before `bytes` is touched: a callback may leave its list half changed when it fails.
        if (error != 0) return error;
        bytes = head;
        // Callbacks needn't care for the count, as it is taken from the list here. Damaged bytes
        // behind the last entry vanish with this rewriting.
        if (table.shape.head != 0) PutWord(bytes, 0, static_cast<int>(entries.size()));
        if (table.stampPlace != 0) RaiseStamp(bytes, static_cast<size_t>(table.stampPlace));
        for (const NamedEntry& entry : entries) bytes += entry.bytes;
        return OSErr{0};
      },
      table.shape);
}

// `except` is told by its address, so it must point into `entries` itself, not to a copy. Null
// excepts none.
bool IsNameTaken(const std::vector<NamedEntry>& entries, PView name, const NamedEntry* except) {
  return std::ranges::any_of(entries, [&](const NamedEntry& entry) {
    return &entry != except && AreTextsEqual(entry.name.View(), name);
  });
}

}  // namespace

std::vector<NamedEntry> ReadNamedEntries(const NamedTable& table, std::string_view bytes) {
  std::vector<NamedEntry> entries;
  for (const std::string_view entry : EntriesOf(table, bytes))
    entries.push_back(ReadEntry(table, entry));
  return entries;
}

std::vector<NamedEntry> ListNamedEntries(const NamedTable& table) {
  const StPseudoResFile structure(StructurePseudoResFile());
  if (const Handle bytes = GetPseudoResource(table.type, table.id))
    return ReadNamedEntries(table, BytesOfHandle(bytes));
  return ReadNamedEntries(table, table.makeFirst ? table.makeFirst() : std::string());
}

std::string MakeFirstStyles() {
  const std::vector<StyleSheetEntry> styles = ListStyleSheetEntries();
  ByteWriter table;
  table.U16(static_cast<uint16_t>(styles.size()));
  // This is the word that kStyleTable gives as lastIdPlace. With 0 there, AddNumberedEntry goes by
  // the highest number among the entries.
  table.U16(0);
  for (const StyleSheetEntry& style : styles) table.Put(style);
  return std::string(table.View());
}

std::string NewNamedEntry(const NamedTable& table, PView name, int16_t id) {
  std::string entry(static_cast<size_t>(table.shape.entry), '\0');
  SetNameOfEntry(table, entry, name);
  if (table.idPlace != 0) PutWord(entry, static_cast<size_t>(table.idPlace), id);
  return entry;
}

void SetNameOfEntry(const NamedTable& table, std::string& entry, PView name) {
  const auto room = static_cast<size_t>(table.shape.nameRoom);
  ByteWriter slot;
  // The slot begins with a length byte, so a room of 32 takes 31 characters; longer names are cut.
  slot.PStringSlot(name.substr(0, room - 1), room);
  entry.replace(0, room, slot.View());
}

OSErr AddNamedEntry(DesignChange& change, const NamedTable& table, std::string_view entry) {
  return ChangeEntries(change, table, [&](std::vector<NamedEntry>& entries) {
    NamedEntry added = ReadEntry(table, entry);
    if (IsNameTaken(entries, added.name.View(), nullptr)) return kErrExists;
    entries.push_back(std::move(added));
    return OSErr{0};
  });
}

OSErr AddNumberedEntry(DesignChange& change, const NamedTable& table, std::string entry,
                       int16_t& id) {
  // Needs a table that has both a lastIdPlace and an idPlace, since both words are written without
  // a test.
  const auto place = static_cast<size_t>(table.lastIdPlace);
  return ChangeEntries(change, table, [&](std::vector<NamedEntry>& entries, std::string& head) {
    const NamedEntry added = ReadEntry(table, entry);
    if (IsNameTaken(entries, added.name.View(), nullptr)) return kErrExists;
    // The word in the head remembers numbers whose entries are gone: with 12 there and 9 as the
    // highest in use, the new one is 13.
    int32_t last = std::max<int32_t>(ByteReader(std::string_view(head).substr(place)).S16(), 0);
    for (const NamedEntry& other : entries) last = std::max<int32_t>(last, other.id);
    if (last < INT16_MAX) {
      id = static_cast<int16_t>(last + 1);
      PutWord(head, place, id);
    } else {
      // After 32767 there is no higher number, so the lowest free one is taken: 3 if 1, 2 and 4
      // are in use.
      for (id = 1; std::ranges::find(entries, id, &NamedEntry::id) != entries.end();) ++id;
    }
    // The number is known only now; the entry is parsed again so that its bytes and its `id`
    // agree.
    PutWord(entry, static_cast<size_t>(table.idPlace), id);
    entries.push_back(ReadEntry(table, entry));
    return OSErr{0};
  });
}

OSErr ChangeNamedEntry(DesignChange& change, const NamedTable& table, const NamedEntry& entry,
                       const std::function<void(std::string& bytes)>& set) {
  return ChangeEntries(change, table, [&](std::vector<NamedEntry>& entries) {
    const auto found = std::ranges::find_if(
        entries, [&](const NamedEntry& other) { return IsSame(table, other, entry); });
    if (found == entries.end()) return OSErr{kPseudoResNotFound};
    set(found->bytes);
    const NamedEntry changed = ReadEntry(table, found->bytes);
    const bool isRenamed = changed.name.View() != found->name.View();
    // The name is checked only if `set` has changed it, so an entry that already shares its name
    // can still be edited. On an error the altered list is dropped.
    return isRenamed && IsNameTaken(entries, changed.name.View(), &*found) ? kErrExists : OSErr{0};
  });
}

OSErr RemoveNamedEntry(DesignChange& change, const NamedTable& table, const NamedEntry& entry) {
  return ChangeEntries(change, table, [&](std::vector<NamedEntry>& entries) {
    // Takes out all that match, so entries with the same number go together.
    const size_t removed = std::erase_if(
        entries, [&](const NamedEntry& other) { return IsSame(table, other, entry); });
    return removed == 0 ? OSErr{kPseudoResNotFound} : OSErr{0};
  });
}

}  // namespace zv
