#include "design/common/table_merge.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/base/bytes.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

std::vector<std::string_view> EntriesOf(std::string_view table, TableShape shape) {
  std::vector<std::string_view> entries;
  for (size_t at = shape.head; at + shape.entry <= table.size(); at += shape.entry)
    entries.push_back(table.substr(at, shape.entry));
  return entries;
}

// The numbers of a head count entries, or name them by their place: they move by what the change
// has moved them.
std::string MergeHead(std::string_view current, std::string_view after, std::string_view before) {
  std::string head(current);
  const auto number = [](std::string_view bytes, size_t at) {
    return static_cast<int16_t>(ByteReader(bytes.substr(at, 2)).S16());
  };
  for (size_t at = 0; at + 2 <= head.size(); at += 2) {
    const auto moved =
        static_cast<uint16_t>(number(current, at) + number(before, at) - number(after, at));
    head[at] = static_cast<char>(moved >> 8);
    head[at + 1] = static_cast<char>(moved);
  }
  return head;
}

std::optional<std::string> MergeByPlace(std::string_view current, std::string_view after,
                                        std::string_view before, TableShape shape) {
  const std::string gap(static_cast<size_t>(shape.entry), '\xFF');
  std::vector<std::string_view> now = EntriesOf(current, shape);
  const std::vector<std::string_view> from = EntriesOf(after, shape), to = EntriesOf(before, shape);
  const auto at = [&gap](const std::vector<std::string_view>& entries, size_t place) {
    return place < entries.size() ? entries[place] : std::string_view(gap);
  };
  for (size_t place = 0; place < std::max(from.size(), to.size()); ++place) {
    if (at(from, place) == at(to, place)) continue;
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
  if (current == after) return std::string(before);
  std::vector<std::string_view> now = EntriesOf(current, shape);
  const std::vector<std::string_view> from = EntriesOf(after, shape), to = EntriesOf(before, shape);

  // What the change has replaced lies between the entries that both begin and end with.
  const auto [fromBegin, toBegin] = std::ranges::mismatch(from, to);
  auto fromEnd = from.end();
  auto toEnd = to.end();
  while (fromEnd != fromBegin && toEnd != toBegin && fromEnd[-1] == toEnd[-1]) --fromEnd, --toEnd;

  auto place = std::search(now.begin(), now.end(), fromBegin, fromEnd);
  if (fromBegin == fromEnd) {  // it comes back behind its neighbour, or where it was
    const auto neighbour =
        fromBegin == from.begin() ? now.end() : std::ranges::find(now, fromBegin[-1]);
    const auto index = std::min<ptrdiff_t>(fromBegin - from.begin(), std::ssize(now));
    place = neighbour == now.end() ? now.begin() + index : neighbour + 1;
  } else if (place == now.end()) {
    return std::nullopt;
  }
  place = now.erase(place, place + (fromEnd - fromBegin));
  now.insert(place, toBegin, toEnd);

  std::string merged = MergeHead(current.substr(0, head), after, before);
  for (const std::string_view entry : now) merged += entry;
  return merged;
}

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
