/*
 * Reads and changes the horizontal lines that divide a list form, which are stored as places in
 * its FormRecord. ListMarkerLines gives them in order with names and signs, and MoveMarker and
 * ScaleMarkers work from that list. Lines are known by number; the numbers of breaks and of head
 * levels run on without gaps, so removing or duplicating one renumbers those behind it. Each
 * function changes the entry passed to it, and callers see to undo.
 */
#include "design/formeditor/edit/marker_lines.h"

#include <algorithm>

#include "forms/print/printing_context.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// The numbers are also offsets: PlaceOf counts that many 16-bit values on from headerLevels. They
// must therefore match the layout of FormRecord. Breaks take 4 to 13 and head levels start at 14.
enum MarkerNumber : int { kFoot = 1, kHead = 2, kRows = 3, kFirstBreak = 4, kFirstHeadLevel = 14 };

// Both kinds of groups have room for ten lines behind each other.
be16& PlaceOf(FormRecord& entry, int number) { return (&entry.headerLevels)[number]; }

// Each new line starts at the place of the one before it: from 2 to 4 fills the third and fourth
// with the place of the second. If `to` isn't above `from`, nothing happens.
void CopyLast(FormRecord& entry, int first, int from, int to) {
  for (int n = from; n < to; ++n)
    PlaceOf(entry, first + n) = int16_t{PlaceOf(entry, first + std::max(n - 1, 0))};
}

std::string NameOfMarker(int number) {
  return TextOf(number == kFoot                                ? kMarkerFootText
                : number == kRows                              ? kMarkerRowsText
                : number == kHead || number >= kFirstHeadLevel ? kMarkerHeadText
                                                               : kMarkerBreakText);
}

// Breaks count down to the last one, heads of groups up from the first.
std::string SignOfMarker(const FormRecord& entry, int number) {
  // With three breaks, numbers 4, 5 and 6 get the figures 2, 1 and 0, while head level 14 gets 1.
  // Foot, head and rows have the letter alone.
  std::string sign = NameOfMarker(number).substr(0, 1);
  if (number >= kFirstHeadLevel) return sign + std::to_string(number - kFirstHeadLevel + 1);
  if (number < kFirstBreak) return sign;
  return sign + std::to_string(int16_t{entry.breakCount} - 1 - (number - kFirstBreak));
}

// The places of one kind, from the one behind `first` on, move by one.
void ShiftPlaces(FormRecord& entry, int first, int last, int by) {
  // Going up, the last one moves first, and going down the first one, so no place is overwritten
  // before it has been copied. Only the sign of `by` counts.
  if (by > 0)
    for (int n = last; n >= first; --n) PlaceOf(entry, n + 1) = int16_t{PlaceOf(entry, n)};
  else
    for (int n = first; n <= last; ++n) PlaceOf(entry, n - 1) = int16_t{PlaceOf(entry, n)};
}

}  // namespace

bool HasMarkers(const FormRecord& entry) {
  constexpr int16_t kAnything = 0, kScreenList = 2, kPaperList = 4;
  const bool hasLines = entry.footerEnd != 0 || entry.detailEnd != 0;
  return entry.usage == kScreenList || entry.usage == kPaperList ||
         (entry.usage == kAnything && hasLines);
}

void SetUsage(FormRecord& entry, int16_t usage) {
  constexpr int16_t kHeadOfList = 22, kEndOfRow = 42;
  entry.usage = usage;
  // Lines that are there already are kept. Only a list without them gets the first set, with rows
  // from 22 to 42 and the break and the foot right at their end.
  if (!HasMarkers(entry) || entry.footerEnd != 0 || entry.detailEnd != 0) return;
  entry.headerEnd = kHeadOfList;
  entry.detailEnd = entry.breakEnd = entry.footerEnd = kEndOfRow;
}

std::vector<MarkerLine> ListMarkerLines(const FormRecord& entry) {
  const PrintMarkers markers(entry);
  std::vector<MarkerLine> lines;
  for (const int number : markers.InOrder()) {
    const std::string sign = SignOfMarker(entry, number);
    // The figure of the sign, if it has one, also tells lines of the same name apart.
    const std::string which = sign.size() > 1 ? " " + sign.substr(1) : std::string();
    lines.push_back(
        {number, markers.at[static_cast<size_t>(number)], NameOfMarker(number) + which, sign});
  }
  return lines;
}

// A line stays between its neighbours, and unknown numbers are ignored. With `pushes`, all lines
// behind it move by the same amount and keep their distances.
void MoveMarker(FormRecord& entry, int number, int32_t place, bool pushes) {
  const std::vector<MarkerLine> lines = ListMarkerLines(entry);
  const auto line = std::ranges::find(lines, number, &MarkerLine::number);
  if (line == lines.end()) return;
  const int32_t lowest = line == lines.begin() ? 0 : line[-1].place;
  const bool isLast = line + 1 == lines.end();
  int32_t highest = INT16_MAX;
  // When pushing, the last line must still fit into 16 bits: with this one at 100 and the last at
  // 300, the limit is 32567, which takes the last to 32767.
  if (!isLast) highest = pushes ? INT16_MAX - (lines.back().place - line->place) : line[1].place;
  // The inner maximum keeps the upper limit from falling below the lower one, which clamp doesn't
  // allow.
  const int32_t by = std::clamp(place, lowest, std::max(lowest, highest)) - line->place;
  for (auto moved = line; moved != lines.end(); ++moved) {
    PlaceOf(entry, moved->number) = static_cast<int16_t>(moved->place + by);
    if (!pushes) return;
  }
}

bool RemoveMarker(FormRecord& entry, int number) {
  const bool isHead = number >= kFirstHeadLevel;
  be16& count = isHead ? entry.headerLevels : entry.breakCount;
  // Foot, head and rows can't go, nor can the only break. Head levels can go down to none.
  if (number < kFirstBreak || (!isHead && count <= 1)) return false;
  // Uses the old count, so it has to come before the count is lowered. Removing break 4 of three
  // moves 5 and 6 to 4 and 5.
  ShiftPlaces(entry, number + 1, (isHead ? kFirstHeadLevel : kFirstBreak) + count - 1, -1);
  count = static_cast<int16_t>(count - 1);
  return true;
}

// Gives the number of the new line, or 0 if there can't be one: for foot and rows, or when the
// group is full. The head itself counts as a head level here, and its duplicate becomes the first
// one.
int DuplicateMarker(FormRecord& entry, int number) {
  const bool isHead = number == kHead || number >= kFirstHeadLevel;
  be16& count = isHead ? entry.headerLevels : entry.breakCount;
  if ((!isHead && number < kFirstBreak) || count >= (isHead ? kMostHeadLevels : kMostBreaks))
    return 0;
  const int copy = number == kHead ? int{kFirstHeadLevel} : number + 1;
  ShiftPlaces(entry, copy, (isHead ? kFirstHeadLevel : kFirstBreak) + count - 1, 1);
  // Both lines lie on each other until the new one is dragged away.
  PlaceOf(entry, copy) = int16_t{PlaceOf(entry, number)};
  count = static_cast<int16_t>(count + 1);
  return copy;
}

void ScaleMarkers(FormRecord& entry, int32_t percent) {
  // The list holds copies of the places, so writing doesn't disturb the loop. Fractions are
  // dropped: 42 at 150 percent gives 63, and 43 gives 64.
  for (const MarkerLine& line : ListMarkerLines(entry))
    PlaceOf(entry, line.number) =
        static_cast<int16_t>(std::min<int64_t>(int64_t{line.place} * percent / 100, INT16_MAX));
}

void SetBreaks(FormRecord& entry, int count) {
  const PrintMarkers markers(entry);
  const int wanted = std::clamp(count, 1, kMostBreaks);
  // Without any break area so far, the first one starts at the end of the rows, and further ones
  // are copied from it.
  if (markers.breakAreas == 0) entry.breakEnd = int16_t{entry.detailEnd};
  CopyLast(entry, kFirstBreak, std::max<int>(markers.breakAreas, 1), wanted);
  entry.breakCount = static_cast<int16_t>(wanted);
}

void SetHeadLevels(FormRecord& entry, int count) {
  // Element 0 is the number of head levels, not a place. Lowering the count leaves the places
  // behind it in the record; raising it again overwrites them with the last one that still counts.
  const int had = PrintMarkers(entry).at[0], wanted = std::clamp(count, 0, kMostHeadLevels);
  if (had == 0) PlaceOf(entry, kFirstHeadLevel) = int16_t{entry.headerEnd};
  CopyLast(entry, kFirstHeadLevel, std::max(had, 1), wanted);
  entry.headerLevels = static_cast<int16_t>(wanted);
}

}  // namespace zv
