/*
 * Makes objects and user actions from one random generator, so that the same seed gives the same
 * page again. Object builds a single object or a group, calling itself for the members, and gives
 * single ones a random look. Act picks one action for the document, often on a selection that an
 * earlier action left behind. Its result tells the caller whether the action was an edit or a walk
 * through undo and redo.
 */
#include "tests/chart/document/random_page.h"

#include "chart/document/chart_change.h"
#include "chart/document/objects/common_looks.h"
#include "chart/document/objects/object_geometry.h"

namespace zv {
namespace {

constexpr uint32_t kColours[] = {0, 0xFFFFFF, 0x0000FF, 0x00C000, 0xC06020, 0x808080};
constexpr int16_t kWidths[] = {256, 1024, 2048, 6144};

}  // namespace

DocPoint RandomPage::Place(const ChartDocument& document) {
  const DocRect& page = document.GetSize().extent;
  return {page.top - Number(0, 400 * kUnitsPerPixel), page.left + Number(0, 600 * kUnitsPerPixel)};
}

ChartObject RandomPage::Object(const ChartDocument& document, int depth) {
  const DocPoint from = Place(document);
  // At least one pixel away in both directions, so bounds are never empty; the added fraction
  // keeps sides off whole pixels.
  const DocPoint to{from.v - Number(1, 120) * kUnitsPerPixel - Number(0, 1023),
                    from.h + Number(1, 160) * kUnitsPerPixel + Number(0, 1023)};
  const DocRect bounds = RectBetween(from, to);
  ChartObject object;
  // Groups are left out below the second level, which ends the recursion: a group may hold groups,
  // but those hold single objects only.
  switch (Number(0, depth > 1 ? 5 : 6)) {
    case 0: object = MakeRectangle(bounds, Chance(50) ? Number(0, 40) * kUnitsPerPixel : 0); break;
    case 1: object = MakeLine(from, to); break;
    case 2: {
      // An extent below 360 can also be zero or negative.
      const int extent = Chance(60) ? 360 : Number(-350, 350);
      object = MakeArc(bounds, static_cast<int16_t>(Number(0, 359)), static_cast<int16_t>(extent));
      break;
    }
    case 3: {
      std::vector<DocPoint> points;
      for (int i = Number(3, 8); i > 0; --i)
        points.push_back({Number(to.v, from.v), Number(from.h, to.h)});
      object = MakePolygon(std::move(points), Chance(50));
      break;
    }
    case 4:
      object = MakeText(bounds, Chance(10) ? "" : "Our customers\rand partners",
                        {.size = static_cast<int16_t>(Number(9, 24))});
      break;
    case 5:
      object = MakeChart(
          RectBetween(from, {from.v - 150 * kUnitsPerPixel, from.h + 200 * kUnitsPerPixel}),
          ChartRecord::Sample(kColumnChart, {0, 0, 150, 200}));
      break;
    default: {
      ChartObjectList members;
      for (int i = Number(1, 4); i > 0; --i)
        members.push_back(std::make_shared<const ChartObject>(Object(document, depth + 1)));
      // Returns before the looks are applied, since each member has got its own already.
      return MakeGroup(std::move(members));
    }
  }
  PageSettings looks;
  looks.line = LineStyle::Solid(OneOf(kColours), OneOf(kWidths));
  looks.fill = Chance(50) ? FillRecord::Solid(OneOf(kColours)) : FillRecord{.kind = kNoStyle};
  looks.lineEnds = static_cast<uint8_t>(Number(0, 3));
  UseSettings(object, looks);
  if (Chance(15)) RotateObject(object, Number(1, 359));
  return object;
}

void RandomPage::SelectSome(ChartDocument& document) {
  std::vector<int32_t> ids;
  // One share holds for the whole selection, so that some pick next to nothing and others about
  // half. Members of groups aren't picked on their own.
  const int share = OneOf(std::array{2, 10, 50});
  for (const ChartObjectRef& object : document.GetObjects())
    if (Chance(share)) ids.push_back(object->id);
  document.Select(ids);
}

bool RandomPage::Act(ChartDocument& document) {
  if (Chance(40)) SelectSome(document);
  const bool isFull = document.GetObjects().size() >= fMostObjects;
  // Numbers from -5 to 0 all mean an insertion, which makes 6 of 20 chances and lets the page
  // grow. A full page starts at 1 and so gets none.
  const int action = Number(isFull ? 1 : -5, 14);
  switch (std::max(action, 0)) {
    case 0: {
      ChartChange change(document, ChartUndoKind::kInsert);
      change.Select({change.Add(Object(document))});
      break;
    }
    case 1: document.DuplicateSelection(); break;
    case 2:
      // Deletes in only 40 of 100 cases, or the page would be emptied too often.
      if (Chance(40)) document.DeleteSelection();
      break;
    case 3:
    case 4:
      // Sideways the move is in whole pixels, up and down in multiples of 300 units. Moves by
      // arrow keys form a series, so neighbouring ones can join into one undo step.
      document.MoveObjects(Number(-50, 50) * kUnitsPerPixel, Number(-50, 50) * 300,
                           Chance(30) ? kArrowKeys : kNoSeries);
      break;
    case 5: document.RotateObjects(Number(-180, 180)); break;
    case 6: document.AlignObjects(Number(0, 3), Number(0, 3)); break;
    case 7: document.MoveInStack(static_cast<StackMove>(Number(0, 3))); break;
    case 8: document.GroupSelection(); break;
    case 9: document.UngroupSelection(Chance(30)); break;
    case 10: SetLook(document, Look::kFillColour, {.number = OneOf(kColours)}); break;
    case 11: SetLook(document, Look::kLineWidth, {.number = OneOf(kWidths)}); break;
    case 12: SetLook(document, Look::kFontSize, {.number = Number(6, 40)}); break;
    case 13: {
      ChartChange change(document, ChartUndoKind::kResize);
      for (const int32_t id : document.GetSelection())
        ResizeObject(*change.Edit(ObjectId(id)), {Number(0, 3), Number(0, 3)},
                     Number(-2, 300) * kUnitsPerPixel, Number(-2, 300) * kUnitsPerPixel,
                     Chance(30));
      // A change that was given up leaves the document as it was, yet Act still returns true;
      // callers have to compare the states themselves.
      if (Chance(20)) change.GiveUp();
      break;
    }
    default: Chance(50) ? document.GetSteps().Undo() : document.GetSteps().Redo(); return false;
  }
  return true;
}

}  // namespace zv
