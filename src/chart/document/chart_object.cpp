/*
 * Makes the kinds of page objects and reaches the parts that several kinds have in common, such as
 * lines, fills and members. What kind an object is depends on which alternative its content holds.
 * Groups make a tree: ForEachObject walks it for reading, while ChangeObject copies each object on
 * the way to a changed member and updates the bounds of its groups on the way back. Whatever
 * wasn't changed stays shared between the old tree and the new one.
 */
#include "chart/document/chart_object.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "chart/document/objects/object_geometry.h"
#include "chart/document/storage/object_stream.h"

namespace zv {

const ChartRecord* ChartObject::GetChart() const {
  const auto* chart = As<Chart>();
  return chart ? chart->record.get() : nullptr;
}

// Copies of an object share one record, so it is replaced by a copy of its own before anyone
// writes to it. Each call makes another copy: a pointer from an earlier call may no longer be
// valid.
ChartRecord* ChartObject::EditChart() {
  auto* chart = As<Chart>();
  if (!chart) return nullptr;
  auto own = std::make_shared<ChartRecord>(*chart->record);
  ChartRecord* record = own.get();
  chart->record = std::move(own);
  return record;
}

// --- New ones ---

namespace {

// Sets bounds and content only; the id is still to be given when the object comes to a page.
template <class Content>
ChartObject Made(const DocRect& bounds, Content content) {
  ChartObject object;
  object.bounds = bounds;
  object.content = std::move(content);
  return object;
}

constexpr FillRecord kEmptyFill{.kind = kNoStyle};
constexpr LineStyle kNoLine{{.kind = kNoStyle}};

}  // namespace

ChartObject MakeText(const DocRect& bounds, std::string text, const TextStyle& style) {
  ChartObject::Text content;
  content.text = std::move(text);
  content.styles = {{.style = style}};
  ChartObject object = Made(bounds, std::move(content));
  // Comes last, when text and style are both in place.
  UpdateBounds(object);
  return object;
}

ChartObject MakePicture(const DocRect& bounds, OwnedHandle picture) {
  return Made(bounds, ChartObject::Picture{
                          .picture = std::make_shared<const OwnedHandle>(std::move(picture))});
}

ChartObject MakeChart(const DocRect& bounds, ChartRecord chart) {
  ChartObject object =
      Made(bounds, ChartObject::Chart{std::make_shared<const ChartRecord>(std::move(chart))});
  SetObjectBounds(object, bounds);
  return object;
}

ChartObject MakeRectangle(const DocRect& bounds, int32_t cornerRadius) {
  return Made(bounds, ChartObject::Rectangle{kNoLine, kEmptyFill, cornerRadius});
}

ChartObject MakePolygon(std::vector<DocPoint> points, bool isClosed) {
  // Has to be worked out before the points are moved away in the next statement.
  const DocRect bounds = BoundsOf(points);
  return Made(bounds, ChartObject::Polygon{kNoLine, kEmptyFill, std::move(points), isClosed});
}

ChartObject MakeArc(const DocRect& bounds, int16_t start, int16_t extent) {
  // The rectangle is that of the whole oval. With top 100, bottom 20, left 100 and right 300 the
  // centre is v 60, h 200, and the radii are 40 and 100; abs makes them positive whichever way v
  // grows.
  const DocPoint centre = bounds.Centre();
  ChartObject object =
      Made(bounds, ChartObject::Arc{kNoLine, kEmptyFill, std::abs(bounds.top - centre.v),
                                    std::abs(bounds.right - centre.h), centre, start, extent});
  UpdateBounds(object);
  return object;
}

ChartObject MakeLine(DocPoint from, DocPoint to) {
  // The bounds lose the direction of the line, so both ends are kept as they were given.
  return Made(RectBetween(from, to), ChartObject::Line{.line = kNoLine, .from = from, .to = to});
}

ChartObject MakeGroup(ChartObjectList members) {
  // Starts with blank bounds, which UpdateBounds then replaces once the members are in.
  ChartObject object = Made({}, ChartObject::Group{std::move(members)});
  UpdateBounds(object);
  return object;
}

// --- Looks ---

const LineStyle* LineOf(const ChartObject& object) {
  return std::visit(
      [](const auto& content) -> const LineStyle* {
        // Chosen for each kind at compile time by the names of its fields, so a new kind with a
        // `line` or `frame` needs nothing here. Where there are both, `line` wins.
        if constexpr (requires { content.line; })
          return &content.line;
        else if constexpr (requires { content.frame; })
          return &content.frame;
        else
          return nullptr;
      },
      object.content);
}

const FillRecord* FillOf(const ChartObject& object) {
  return std::visit(
      [](const auto& content) -> const FillRecord* {
        if constexpr (requires { content.fill; })
          return &content.fill;
        else
          return nullptr;
      },
      object.content);
}

LineStyle* LineOf(ChartObject& object) {
  // as_const picks the other overload; without it this would call itself for ever. Casting const
  // away is allowed because the object came in as one that can be changed.
  return const_cast<LineStyle*>(LineOf(std::as_const(object)));
}

FillRecord* FillOf(ChartObject& object) {
  return const_cast<FillRecord*>(FillOf(std::as_const(object)));
}

// --- Groups ---

const ChartObjectList* MembersOf(const ChartObject& object) {
  const auto* group = object.As<ChartObject::Group>();
  return group ? &group->members : nullptr;
}

// A group comes before its members. False from `visit` ends the whole walk, not just this branch,
// and is passed on to the caller.
bool ForEachObject(const ChartObject& object,
                   const std::function<bool(const ChartObject&)>& visit) {
  if (!visit(object)) return false;
  const ChartObjectList* members = MembersOf(object);
  return !members || ForEachObject(*members, visit);
}

bool ForEachObject(const ChartObjectList& list,
                   const std::function<bool(const ChartObject&)>& visit) {
  return std::ranges::all_of(
      list, [&](const ChartObjectRef& object) { return ForEachObject(*object, visit); });
}

// `change` gets the objects inside a group, at any depth, but not the group itself. It has to
// answer whether it changed something, as bounds and copies depend on that.
bool ChangeObject(ChartObject& object, const ObjectChange& change) {
  auto* group = object.As<ChartObject::Group>();
  if (!group) return change(object);
  bool hasChanged = false;
  // With |= each member gets its turn; || would stop at the first one that changed.
  for (ChartObjectRef& member : group->members) hasChanged |= ChangeObject(member, change);
  if (hasChanged) UpdateBounds(object);
  return hasChanged;
}

bool ChangeObject(ChartObjectRef& object, const ObjectChange& change) {
  auto copy = std::make_shared<ChartObject>(*object);
  // Without a change the copy is dropped and the pointer stays, so comparing pointers shows no
  // difference. In a group of A and B where only B changes, the group and B are new and A is still
  // shared.
  if (!ChangeObject(*copy, change)) return false;
  object = std::move(copy);
  return true;
}

ChartObjectRef FindObject(const ChartObjectList& list, int32_t id, bool inGroups) {
  const auto found = std::ranges::find(list, id, [](const auto& object) { return object->id; });
  // Objects of this level go first, before any group is searched.
  if (found != list.end()) return *found;
  for (const ChartObjectRef& object : list) {
    const ChartObjectList* members = inGroups ? MembersOf(*object) : nullptr;
    if (ChartObjectRef inside = members ? FindObject(*members, id, true) : nullptr) return inside;
  }
  return nullptr;
}

int16_t TypeCodeOf(const ChartObject& object) {
  // Places follow the order of the alternatives in content, so the two must change together. Codes
  // 2 and 8 are missing from the list because they are chosen below: a whole arc gives 8, but 2 if
  // it has a link. Code 0 stays 0 even with a link.
  constexpr int16_t kCodes[] = {0, 1, 3, 5, 4, 6, 7, 9, 10, 11}, kLinked = 2, kOval = 8;
  const auto* arc = object.As<ChartObject::Arc>();
  const int16_t code = arc && arc->IsWhole() ? kOval : kCodes[object.content.index()];
  return code != 0 && object.link ? kLinked : code;
}

bool IsSameObject(const ChartObject& a, const ChartObject& b) {
  const auto textsOf = [](const ChartObject& object) {
    std::vector<std::string> texts;
    ForEachObject(object, [&](const ChartObject& part) {
      if (part.GetChart()) texts.push_back(part.GetChart()->TextInstead());
      return true;
    });
    return texts;
  };
  // Compares what would be stored, and besides that the texts of all charts, those in groups
  // included, in the order of the walk.
  return StoredObject(a) == StoredObject(b) && textsOf(a) == textsOf(b);
}

}  // namespace zv
