/*
 * Divides the form of a list into columns, headings and the areas above and below, and hands its
 * objects out to them. Rectangles make the areas, upright lines split them, and a sort puts them
 * from left to right. Objects are placed after that, since an object goes to the first area it
 * touches, and at last each area is put in reading order.
 */
#include "web/forms/list_areas.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "platform/draw/draw_geometry.h"

namespace zv {
namespace {

using Areas = std::vector<WebListArea>;

int16_t Word(int32_t coordinate) { return ClampToWord(coordinate); }

bool IsButton(const FormObjectRecord& object) {
  if (object.kind != kActiveObject) return false;
  switch (static_cast<const ActiveObjectRecord&>(object).displayType) {
    case kButtonDisplay:
    case kDefaultButtonDisplay:
    case kInvisibleButtonDisplay:
    case kHighlightButtonDisplay:
    case kBevelButtonDisplay: return true;
    default: return false;
  }
}

// Cuts in two each area that the line's left edge falls into: 0 to 100 with a line at 40 becomes 0
// to 40 and 40 to 100. A line at 2 or 98 is too near the border and changes nothing. Heights
// aren't compared.
void SplitBy(const FormObjectRecord& line, Areas& areas) {
  constexpr int kMargin = 3;
  // Taken before the loop, which appends the right halves; these begin at the line and need no
  // second look.
  const size_t count = areas.size();
  for (size_t i = 0; i < count; ++i) {
    const Rect whole = areas[i].bounds;
    const int16_t place = line.bounds.left;
    if (place <= whole.left + kMargin || place >= whole.right - kMargin) continue;
    areas[i].bounds.right = place;
    areas.push_back({.bounds = {whole.top, place, whole.bottom, whole.right}});
  }
}

// An object that reaches over two areas goes to the left one, as they are sorted by then. The
// pointer holds as long as the vector doesn't grow.
WebListArea* AreaOf(const FormObjectRecord& object, Areas& areas) {
  Rect common;
  const auto found = std::ranges::find_if(areas, [&](const WebListArea& area) {
    return SectRect(&area.bounds, &object.bounds, &common);
  });
  return found == areas.end() ? nullptr : &*found;
}

// b comes first if it ends more than a pixel above a, or if it is further left and starts no lower
// than a.
bool ComesBefore(const Rect& b, const Rect& a) {
  return b.bottom + 1 < a.top || (b.left < a.left && a.top > b.top - 1);
}

// The rule is none that a sort could use, and need not come to an end by itself.
void PutInReadingOrder(WebListArea& area) {
  auto& objects = area.objects;
  bool hasSwapped = true;
  // As many passes as there are objects are the limit, which ends the loop even where the rule
  // goes in a circle.
  for (size_t pass = 0; hasSwapped && pass < objects.size(); ++pass) {
    hasSwapped = false;
    for (size_t i = 1; i < objects.size(); ++i) {
      if (!ComesBefore(objects[i]->bounds, objects[i - 1]->bounds)) continue;
      std::swap(objects[i], objects[i - 1]);
      hasSwapped = true;
    }
  }
}

class Divider {
 public:
  Divider(const WebFormPage& page, const ListBands& bands) : fPage(page), fBands(bands) {}

  WebListAreas Divide() {
    TakeRectangles();
    for (const FormObjectRecord& object : fPage.form.CurrentChain())
      if (object.kind == kLineObject && std::abs(object.bounds.right - object.bounds.left) < 5)
        for (Areas* areas : {&fAreas.columns, &fAreas.headings}) SplitBy(object, *areas);
    // The halves that SplitBy appended stand at the end until now.
    for (Areas* areas : {&fAreas.columns, &fAreas.headings})
      std::ranges::sort(*areas, {}, [](const WebListArea& area) { return area.bounds.left; });
    // Comes after the sort, so that copied headings have the order of the columns; WriteRows pairs
    // the two by their index.
    HeadColumns();
    fAreas.below.bounds.top = Word(fBands.rowsEnd);
    for (FormObjectRecord* object : WebObjectsOf(fPage)) Place(*object);
    for (Areas* areas : {&fAreas.columns, &fAreas.headings})
      std::ranges::for_each(*areas, PutInReadingOrder);
    PutInReadingOrder(fAreas.above);
    PutInReadingOrder(fAreas.below);
    // Moves the result out, so a Divider can divide once.
    return std::move(fAreas);
  }

 private:
  // A rectangle across the end of the header gives two areas: with the header ending at 30 and the
  // rows at 50, one from 10 to 50 becomes a heading from 10 to 30 and a column from 30 to 50.
  void TakeRectangles() {
    const int16_t header = Word(fBands.headerEnd), rows = Word(fBands.rowsEnd);
    for (const FormObjectRecord& object : fPage.form.CurrentChain()) {
      if (object.kind != kRectangleObject) continue;
      Rect bounds = object.bounds;
      if (bounds.bottom > header && bounds.top < rows) {
        bounds.top = std::max(bounds.top, header);
        fAreas.columns.push_back({.bounds = bounds});
      }
      if (object.bounds.top < header) {
        bounds = object.bounds;
        bounds.bottom = std::min(bounds.bottom, header);
        fAreas.headings.push_back({.bounds = bounds});
      }
    }
    // Else the rows would show nothing.
    if (fAreas.columns.empty()) fAreas.columns.push_back({.bounds = {header, 0, rows, INT16_MAX}});
  }

  // Where the form has no areas for that, what stands above a column is its heading.
  void HeadColumns() {
    if (!fAreas.headings.empty()) return;
    for (const WebListArea& column : fAreas.columns)
      fAreas.headings.push_back(
          {.bounds = {0, column.bounds.left, Word(fBands.headerEnd), column.bounds.right}});
  }

  // The top edge alone decides the band. A header object outside the headings goes above the
  // table. One that starts between header and rows' end but touches no column is left out, as is
  // one that starts below the footer. At exactly the rows' end a column is tried first, then the
  // area below.
  void Place(FormObjectRecord& object) {
    if (object.kind == kLineObject) return;  // the table has its own
    const int16_t top = object.bounds.top;
    if (top < fBands.headerEnd) {
      WebListArea* heading = AreaOf(object, fAreas.headings);
      (heading ? *heading : fAreas.above).objects.push_back(&object);
    } else if (WebListArea* column =
                   top <= fBands.rowsEnd ? AreaOf(object, fAreas.columns) : nullptr) {
      column->objects.push_back(&object);
    } else if (top >= fBands.rowsEnd && top <= fBands.footerEnd) {
      fAreas.below.objects.push_back(&object);
      fAreas.hasButton |= IsButton(object);
    }
  }

  const WebFormPage& fPage;
  const ListBands fBands;
  WebListAreas fAreas;
};

}  // namespace

WebListAreas BuildWebListFormAreas(const WebFormPage& page, const ListBands& bands) {
  return Divider(page, bands).Divide();
}

}  // namespace zv
