/*
 * Sorts the objects of a page that users reach from top to bottom and from left to right, by
 * exchanging neighbours among them until nothing moves. The order of a page also decides what
 * covers what, so MayExchange can refuse an exchange that the reading order asks for. The result
 * is therefore as near to the reading order as the overlaps allow.
 */
#include "forms/model/layout/entry_order.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace zv {
namespace {

// Bounds may have their corners the wrong way round, and the comparisons in Overlap need them in
// order.
Rect WholeRect(const Rect& bounds) {
  return {std::min(bounds.top, bounds.bottom), std::min(bounds.left, bounds.right),
          std::max(bounds.top, bounds.bottom), std::max(bounds.left, bounds.right)};
}

bool Overlap(const LayoutObject& a, const LayoutObject& b) {
  const Rect first = WholeRect(a.bounds), second = WholeRect(b.bounds);
  // Touching edges don't count: a right edge at 100 and a left edge at 100 are no overlap.
  return first.left < second.right && second.left < first.right && first.top < second.bottom &&
         second.top < first.bottom;
}

// Small differences in height don't make another row.
bool IsReadBefore(const LayoutObject& a, const LayoutObject& b) {
  // The tolerance can make a circle: with (top, left) of A (0, 30), B (4, 20) and C (8, 10), B
  // comes before A and C before B, yet A before C.
  constexpr int kSameRow = 4;
  const int down = a.bounds.top - b.bounds.top;
  return std::abs(down) > kSameRow ? down < 0 : a.bounds.left < b.bounds.left;
}

// Whether two objects of a page can change places without one covering what it didn't.
bool MayExchange(const PageObjects& page, size_t first, size_t second) {
  // Both objects pass everything that lies between them. For places 2 and 5, object 2 is tested
  // against 3 to 5 and object 5 against 2 to 4.
  for (size_t between = first; between <= second; ++between) {
    if (between != first && Overlap(*page[first], *page[between])) return false;
    if (between != second && Overlap(*page[second], *page[between])) return false;
  }
  return true;
}

bool IsReachedVariable(DisplayType type) {
  constexpr DisplayType kTypes[] = {
      kEntryDisplay,    kButtonDisplay,       kRadioButtonDisplay,   kCheckBoxDisplay,
      kArrayDisplay,    kAreaDisplay,         kPopupListDisplay,     kHierarchicalListDisplay,
      kComboBoxDisplay, kDropDownListDisplay, kDefaultButtonDisplay, kSplitterDisplay};
  return std::ranges::find(kTypes, type) != std::end(kTypes);
}

}  // namespace

bool IsEntryOrderObject(const LayoutObject& object) {
  switch (object.GetRecordKind()) {
    case kFieldObject: {
      const auto& entry = static_cast<const FieldObject&>(object).entry;
      return !entry || entry->isEnterable;
    }
    case kActiveObject: return IsReachedVariable(static_cast<const VarObject&>(object).displayType);
    case kSubformObject:
    case kListBoxObject: return true;
    case kGroupObject:
      // A group takes part as a whole as soon as one member does. Sorting doesn't reach inside it.
      return std::ranges::any_of(
          static_cast<const GroupObject&>(object).members,
          [](const ObjectRef& member) { return IsEntryOrderObject(*member); });
    default: return false;
  }
}

void SortEntryOrder(PageObjects& page, const std::function<bool(const LayoutObject&)>& takesPart) {
  // Ascending indices into the page. The chosen objects trade just these places, so with 1, 4 and
  // 6 whatever is at 2, 3 and 5 doesn't move.
  std::vector<size_t> places;
  for (size_t n = 0; n < page.size(); ++n)
    if (IsEntryOrderObject(*page[n]) && takesPart(*page[n])) places.push_back(n);
  // Rows that overlap could go on changing places without end.
  bool hasChanged = true;
  for (size_t pass = 0; hasChanged && pass < places.size(); ++pass) {
    hasChanged = false;
    for (size_t n = 1; n < places.size(); ++n) {
      ObjectRef &object = page[places[n - 1]], &next = page[places[n]];
      if (!IsReadBefore(*next, *object) || !MayExchange(page, places[n - 1], places[n])) continue;
      std::swap(object, next);
      hasChanged = true;
    }
  }
}

void SortEntryOrder(FormLayout& form) {
  if (form.properties.keepsEntryOrder) return;
  for (PageObjects& page : form.pages)
    SortEntryOrder(page, [](const LayoutObject&) { return true; });
}

}  // namespace zv
