/*
 * Undoes one change of a stored table while keeping what others have done to it since. It compares
 * the table after the change with the one before, finds the changed entries in the current table
 * and puts the former ones in their place. Then the head is recalculated, as its counts and places
 * depend on the merged entries. Tables whose entries are known by place go their own way, without
 * moving any entry.
 */
#include "design/common/table_merge.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/base/bytes.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// The entries are views into `table`, which must outlive them. The entry size must not be 0, or
// the loop wouldn't advance.
std::vector<std::string_view> EntriesOf(std::string_view table, TableShape shape) {
  std::vector<std::string_view> entries;
  for (size_t at = shape.head; at + shape.entry <= table.size(); at += shape.entry)
    entries.push_back(table.substr(at, shape.entry));
  return entries;
}

int16_t WordAt(std::string_view bytes, size_t at) { return ByteReader(bytes.substr(at, 2)).S16(); }

void PutWord(std::string& bytes, size_t at, int word) {
  bytes[at] = static_cast<char>(word >> 8);
  bytes[at + 1] = static_cast<char>(word);
}

// The entry that a word of the head names; 0: none.
int16_t NamedInHead(std::string_view table, size_t word, TableShape shape) {
  const std::vector<std::string_view> entries = EntriesOf(table, shape);
  const int place = WordAt(table, word);
  return place < 1 || place > std::ssize(entries)
             ? int16_t{0}
             : WordAt(entries[static_cast<size_t>(place - 1)], static_cast<size_t>(shape.id));
}

// Numbers of a head count entries: they move by what the change has moved them. An entry that it
// names is the one from before, unless somebody has chosen another since.
void MergeHead(std::string& merged, std::string_view current, std::string_view after,
               std::string_view before, TableShape shape) {
  // With a current count of 6, and 4 after and 5 before the change, the result is 6 + 5 - 4 = 7.
  // If entries have ids, only the first word is such a count.
  const auto head = static_cast<size_t>(shape.head);
  for (size_t at = 0; at + 2 <= (shape.id == 0 ? head : 2); at += 2)
    PutWord(merged, at, WordAt(current, at) + WordAt(before, at) - WordAt(after, at));
  // These views stay valid below, because PutWord overwrites bytes of the head and doesn't change
  // the length.
  const std::vector<std::string_view> entries = EntriesOf(merged, shape);
  const auto placeOf = [&](int16_t id) {
    const auto found = std::ranges::find(entries, id, [&](std::string_view entry) {
      return WordAt(entry, static_cast<size_t>(shape.id));
    });
    return id == 0 || found == entries.end() ? 0 : static_cast<int>(found - entries.begin()) + 1;
  };
  for (size_t at = 2; shape.id != 0 && at + 2 <= head; at += 2) {
    // Places shift, so ids are compared. If the current id differs from the one after the change,
    // somebody has chosen it since, and it stays if its entry still exists. Otherwise the entry
    // from before is looked up.
    const int16_t now = NamedInHead(current, at, shape), old = NamedInHead(before, at, shape);
    const int chosen = now == NamedInHead(after, at, shape) ? 0 : placeOf(now);
    PutWord(merged, at, chosen != 0 ? chosen : placeOf(old));
  }
}

std::optional<std::string> MergeByPlace(std::string_view current, std::string_view after,
                                        std::string_view before, TableShape shape) {
  const std::string gap(static_cast<size_t>(shape.entry), '\xFF');
  std::vector<std::string_view> now = EntriesOf(current, shape);
  const std::vector<std::string_view> from = EntriesOf(after, shape), to = EntriesOf(before, shape);
  // A place behind the end counts as a gap. Undoing an added fourth entry therefore turns it into
  // 255s, and the table keeps its four places.
  const auto at = [&gap](const std::vector<std::string_view>& entries, size_t place) {
    return place < entries.size() ? entries[place] : std::string_view(gap);
  };
  for (size_t place = 0; place < std::max(from.size(), to.size()); ++place) {
    if (at(from, place) == at(to, place)) continue;
    // Somebody else has changed this same place since.
    if (at(now, place) != at(from, place)) return std::nullopt;
    if (place >= now.size()) now.resize(place + 1, gap);
    now[place] = at(to, place);
  }
  ByteWriter merged;
  merged.U16(static_cast<uint16_t>(now.size()));
  for (const std::string_view entry : now) merged.Bytes(entry);
  return std::string(merged.View());
}

}  // namespace

std::optional<std::string> MergeTable(std::string_view current, std::string_view after,
                                      std::string_view before, TableShape shape) {
  if (shape.isByPlace) return MergeByPlace(current, after, before, shape);
  if (current == after) return std::string(before);
  const auto head = static_cast<size_t>(shape.head);
  if (shape.entry == 0) return std::nullopt;
  // A table without entries may be stored as nothing.
  const std::string none(head, '\0');
  for (std::string_view* table : {&current, &after, &before})
    if (table->size() < head) *table = none;
  // Asked again, because a missing table and one with an empty head are equal only now.
  if (current == after) return std::string(before);
  std::vector<std::string_view> now = EntriesOf(current, shape);
  const std::vector<std::string_view> from = EntriesOf(after, shape), to = EntriesOf(before, shape);

  // What the change has replaced lies between the entries that both begin and end with.
  const auto [fromBegin, toBegin] = std::ranges::mismatch(from, to);
  auto fromEnd = from.end();
  auto toEnd = to.end();
  while (fromEnd != fromBegin && toEnd != toBegin && fromEnd[-1] == toEnd[-1]) --fromEnd, --toEnd;

  // The replaced entries must still stand together and unchanged. If one was edited, or another
  // was put between them, the result is nothing.
  auto place = std::search(now.begin(), now.end(), fromBegin, fromEnd);
  if (fromBegin == fromEnd) {  // it comes back behind its neighbour, or where it was
    const auto neighbour =
        fromBegin == from.begin() ? now.end() : std::ranges::find(now, fromBegin[-1]);
    // If the neighbour is gone, the old index is used, but no further than the end of the current
    // entries.
    const auto index = std::min<ptrdiff_t>(fromBegin - from.begin(), std::ssize(now));
    place = neighbour == now.end() ? now.begin() + index : neighbour + 1;
  } else if (place == now.end()) {
    return std::nullopt;
  }
  place = now.erase(place, place + (fromEnd - fromBegin));
  now.insert(place, toBegin, toEnd);

  std::string merged(current.substr(0, head));
  for (const std::string_view entry : now) merged += entry;
  MergeHead(merged, current, after, before, shape);
  return merged;
}

// Entries that the current table has in the same form are passed over, so duplicates that were
// there before don't count. A restored entry finds itself once, hence more than 1.
bool HasNameTwice(std::string_view merged, std::string_view current, TableShape shape) {
  if (shape.nameRoom == 0) return false;
  const auto nameOf = [shape](std::string_view entry) {
    return ByteReader(entry).PStringSlot(static_cast<size_t>(shape.nameRoom));
  };
  const std::vector<std::string_view> entries = EntriesOf(merged, shape),
                                      before = EntriesOf(current, shape);
  return std::ranges::any_of(entries, [&](std::string_view entry) {
    if (std::ranges::find(before, entry) != before.end()) return false;
    return std::ranges::count_if(entries, [&](std::string_view other) {
             return AreTextsEqual(nameOf(other), nameOf(entry));
           }) > 1;
  });
}

}  // namespace zv
