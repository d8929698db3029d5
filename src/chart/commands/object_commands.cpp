// Looks, places and selection of whatever stands on a page.

#include <algorithm>

#include "chart/commands/chart_commands.h"
#include "chart/commands/look_codes.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/editor/chart_call.h"
#include "chart/editor/tools/text_editing.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

constexpr int16_t kOffPage = 23;

// --- Lines and fills. Charts have those of their parts, which have commands of their own. ---

using Wishes = std::vector<std::pair<Look, LookValue>>;

// Parts that are missing from wanted make no wish, so those looks stay as they are. The caller
// names the looks for style and colour, which lets lines and fills share this; a width can only
// mean kLineWidth.
Wishes WishesOf(const WantedLine& wanted, Look style, Look colour) {
  Wishes wishes;
  if (wanted.style) wishes.emplace_back(style, *wanted.style);
  if (wanted.colour) wishes.emplace_back(colour, LookValue{.number = *wanted.colour});
  if (wanted.width) wishes.emplace_back(Look::kLineWidth, LookValue{.number = *wanted.width});
  return wishes;
}

// An empty list is answered before the reference is looked at, so a wrong reference with no wishes
// still gives kNothingToChange. For kNextObjects only the defaults in the page's settings change,
// no object is searched for, and kind plays no part.
int16_t SetLooks(ChartCall& call, int32_t reference, const Wishes& wishes, ChartUndoKind kind) {
  if (wishes.empty()) return kNothingToChange;
  if (reference == kNextObjects) {
    for (const auto& [look, value] : wishes) SetDefaultLook(call.Page().settings, look, value);
    call.Page().MarkChanged();
    return 0;
  }
  return call.ChangeObjects(reference, SearchIn::kGroups, kind, [&](ChartObject& object) {
    return ChangeObject(object, [&](ChartObject& part) {
      // The |= evaluates its right side for every wish, even after one has succeeded; with || the
      // wishes after the first success would be skipped. A chart fails the first half of the &&
      // and so never reaches SetLookOf.
      bool hasChanged = false;
      for (const auto& [look, value] : wishes)
        hasChanged |= !part.GetChart() && SetLookOf(part, look, value);
      return hasChanged;
    });
  });
}

// One line for one reference, shared by the single command and by the one for arrays. The pattern
// number is read against the page's own linePatterns, so the same number can mean another style on
// another page.
int16_t SetPen(ChartCall& call, int32_t reference, int32_t pattern, int32_t colour, double width) {
  const WantedLine wanted = WantedLineOf(pattern, colour, width, call.Page().settings.linePatterns);
  return SetLooks(call, reference, WishesOf(wanted, Look::kLineStyle, Look::kLineColour),
                  ChartUndoKind::kLooks);
}
// WantedFillOf gives the same type as for lines, so WishesOf serves here too, with the fill looks
// in place of the line looks.
int16_t SetFill(ChartCall& call, int32_t reference, int32_t pattern, int32_t colour) {
  const WantedLine wanted = WantedFillOf(pattern, colour, call.Page().settings.fillPatterns);
  return SetLooks(call, reference, WishesOf(wanted, Look::kFillStyle, Look::kFillColour),
                  ChartUndoKind::kLooks);
}

int16_t CtSetPen(ChartCall& call) {
  return SetPen(call, call.Long(2), call.Long(3), call.Long(4), call.Real(5));
}
int16_t CtSetFill(ChartCall& call) {
  return SetFill(call, call.Long(2), call.Long(3), call.Long(4));
}

// Looks that objects have in common. The reference may name what is drawn next.
class LookReader {
 public:
  // Finds the objects once, so that several looks can be read from the same set. For kNextObjects
  // nothing is searched and the error stays 0; Read then turns to the page's defaults.
  explicit LookReader(const ChartCall& call) : fPage(call.Page()) {
    fIsNext = call.Long(2) == kNextObjects;
    ChartObjectList found;
    if (!fIsNext) fError = call.FindObjects(call.Long(2), SearchIn::kGroups, found);
    ForEachObject(found, [&](const ChartObject& object) {
      // Groups and charts are left out, so neither can make a look count as differing. The visitor
      // gets a plain reference while the list holds shared pointers, hence the copy.
      if (!object.GetChart() && !MembersOf(object))
        fObjects.push_back(std::make_shared<const ChartObject>(object));
      return true;
    });
  }

  // Nothing: they differ, or none of them has it.
  std::optional<LookValue> Read(Look look) {
    // The comma counts the read first and then returns the default. A default therefore always
    // counts as read, and Error stays 0 for what is drawn next.
    if (fIsNext) return ++fRead, GetDefaultLook(fPage.settings, look);
    if (fError != 0) return {};
    const CommonLook common = GetCommonLook(fObjects, look);
    // Once set, this stays set for the reader's life, whichever look differed. It matters only if
    // no look at all can be read.
    fDiffers |= common.state == CommonLook::kMixed;
    if (common.state != CommonLook::kOne) return {};
    ++fRead;
    return common.value;
  }
  // An error only when nothing could be read.
  int16_t Error() const {
    // Ask this after the reads: before them fRead is 0 and a good reference would look like a
    // failure. If three objects share a colour but not a style, the colour raises fRead to 1 and
    // the answer is 0, although the style was mixed.
    if (fError != 0 || fRead > 0) return fError;
    return fDiffers ? kObjectsDiffer : kNoObjectHasIt;
  }

 private:
  const ChartDocument& fPage;
  bool fIsNext = false, fDiffers = false;
  int fRead = 0;
  int16_t fError = 0;
  ChartObjectList fObjects;
};

// A style or colour that can't be read leaves its parameter as the caller had it, whereas the
// width is always written, as -1 if there is no common one. Error comes last because it sums up
// the three reads.
int16_t CtGetPen(ChartCall& call) {
  constexpr double kNoWidth = -1;
  LookReader looks(call);
  if (const auto style = looks.Read(Look::kLineStyle))
    call.Put(3, PatternOfStyle(*style, call.Page().settings.linePatterns));
  if (const auto colour = looks.Read(Look::kLineColour)) call.Put(4, double(colour->number));
  const auto width = looks.Read(Look::kLineWidth);
  // Widths are stored finer than callers see them: a stored width equal to kPixelWidth is answered
  // as 1, half of it as 0.5.
  call.Put(5, width ? double(width->number) / kPixelWidth : kNoWidth);
  return looks.Error();
}

int16_t CtGetFill(ChartCall& call) {
  LookReader looks(call);
  if (const auto style = looks.Read(Look::kFillStyle))
    call.Put(3, PatternOfStyle(*style, call.Page().settings.fillPatterns));
  if (const auto colour = looks.Read(Look::kFillColour)) call.Put(4, double(colour->number));
  return looks.Error();
}

// --- Many at once. All are done, and the first error is told. ---

int16_t CtSetPenArrays(ChartCall& call) {
  const NumberArray objects(call.Array(2)), patterns(call.Array(3)), colours(call.Array(4)),
      widths(call.Array(5));
  // All four checks run while the list is built, and the loop then returns the first error in the
  // order of the parameters. Nothing on the page has been touched by then.
  for (const int16_t error :
       {objects.Check(false), patterns.Check(), colours.Check(false), widths.Check()})
    if (error != 0) return error;
  const int32_t count = objects.Count();
  // Arrays of unequal length are refused as a whole before the first object changes, because the
  // loop reads all four at the same place.
  if (patterns.Count() != count || colours.Count() != count || widths.Count() != count)
    return kWrongArrays;
  // Holds the first error while the loop goes on. If the second of three elements fails, the third
  // is still set and the error of the second is answered. Empty arrays give 0.
  int16_t first = 0;
  for (int32_t i = 1; i <= count; ++i) {
    const int16_t error =
        SetPen(call, objects.Long(i), patterns.Long(i), colours.Long(i), widths.Real(i));
    if (first == 0) first = error;
  }
  return first;
}

// Works as CtSetPenArrays does, without widths. Each element is a change of its own through
// SetFill, so an object named twice ends with the later fill.
int16_t CtSetFillArrays(ChartCall& call) {
  const NumberArray objects(call.Array(2)), patterns(call.Array(3)), colours(call.Array(4));
  for (const int16_t error : {objects.Check(false), patterns.Check(), colours.Check(false)})
    if (error != 0) return error;
  const int32_t count = objects.Count();
  if (patterns.Count() != count || colours.Count() != count) return kWrongArrays;
  int16_t first = 0;
  for (int32_t i = 1; i <= count; ++i) {
    const int16_t error = SetFill(call, objects.Long(i), patterns.Long(i), colours.Long(i));
    if (first == 0) first = error;
  }
  return first;
}

// --- Texts ---

// 0 left, 1 centred, 2 right.
constexpr int8_t kJustifications[] = {0, 1, -1};

// The place in kJustifications is the code callers see: a stored -1 stands at place 2 and gives 2,
// a stored 1 gives 1. A stored number that is not in the table gives kNoAnswer.
int32_t CodeOfJustification(int64_t stored) {
  const auto found = std::ranges::find(kJustifications, stored);
  return found == std::end(kJustifications) ? kNoAnswer
                                            : static_cast<int32_t>(found - kJustifications);
}

int16_t CtSetTextStyle(ChartCall& call) {
  const WantedText wanted = WantedTextOf(call, 3);
  Wishes wishes;
  // Takes any optional number and adds a wish only if it is there, so parameters that ask for
  // nothing leave their look alone.
  const auto add = [&](Look look, const auto& value) {
    if (value) wishes.emplace_back(look, LookValue{.number = *value});
  };
  add(Look::kFont, wanted.font);
  add(Look::kFontSize, wanted.size);
  add(Look::kFontFace, wanted.face);
  add(Look::kTextColour, wanted.colour);
  // A code outside 0 to 2 makes no wish, which is how a caller leaves the justification unchanged.
  // Code 2 is stored as -1. The lower bound must be tested too, since the code is then used as an
  // index.
  const int32_t code = call.Long(7);
  if (code >= 0 && code < std::ssize(kJustifications))
    wishes.emplace_back(Look::kJustification, LookValue{.number = kJustifications[code]});
  // Text that is being written is changed through its editing session and not as an object, so
  // SetLooks and its undo kind serve only the other references.
  if (call.Long(2) != kWrittenText)
    return SetLooks(call, call.Long(2), wishes, ChartUndoKind::kTextStyle);
  // SetLooks tests this for objects, but this path doesn't go through it. With no wishes the
  // answer is the same whether or not a text is being written.
  if (wishes.empty()) return kNothingToChange;
  TextEditing* text = call.WrittenText();
  if (!text) return kNoTextWritten;
  for (const auto& [look, value] : wishes) text->SetLook(look, value);
  return 0;
}

int16_t CtGetTextStyle(ChartCall& call) {
  constexpr Look kLooks[] = {Look::kFont, Look::kFontSize, Look::kFontFace, Look::kTextColour};
  // Takes the way of reading as a function, so that written text and objects fill the same
  // parameters. The order of kLooks decides where each goes: kFont at place 0 goes to parameter 3,
  // kTextColour at place 3 to parameter 6.
  const auto put = [&](const auto& read) {
    for (int i = 0; i < 4; ++i)
      if (const auto value = read(kLooks[i])) call.Put(3 + i, double(value->number));
    if (const auto value = read(Look::kJustification))
      call.Put(7, CodeOfJustification(value->number));
  };
  if (call.Long(2) == kWrittenText) {
    const TextEditing* text = call.WrittenText();
    if (!text) return kNoTextWritten;
    put([&](Look look) -> std::optional<LookValue> {
      // Only a look shared by the whole stretch is given on. Otherwise put gets nothing and the
      // parameter keeps what the caller had in it.
      const CommonLook common = text->GetLook(look);
      return common.state == CommonLook::kOne ? std::optional(common.value) : std::nullopt;
    });
    return 0;
  }
  LookReader looks(call);
  put([&](Look look) { return looks.Read(look); });
  // Unlike the commands for lines and fills, this one doesn't treat differing objects as an error;
  // the parameters left unwritten are the only sign. Other errors go through.
  return looks.Error() == kObjectsDiffer ? int16_t{0} : looks.Error();
}

// --- What there is ---

int16_t CtCountObjects(ChartCall& call) {
  const int32_t reference = call.Long(2);
  ChartObjectList found;
  const int16_t error = call.FindObjects(reference, SearchIn::kGroups, found);
  // Only these two errors end the command. After any other the count of what was found is still
  // answered, which may be 0.
  if (error == kNoReference || error == kNoSuchObject) return error;
  // A positive reference names one object. If that is a group, its direct members are counted, so
  // a group of four gives 4; a single plain object gives 1.
  const ChartObjectList* members = reference > 0 ? MembersOf(*found.front()) : nullptr;
  call.Answer(static_cast<int32_t>(members ? members->size() : found.size()));
  return 0;
}

int16_t CtGetGroupMember(ChartCall& call) {
  ChartObjectList found;
  if (const int16_t error = call.FindObjects(call.Long(2), SearchIn::kGroups, found)) return error;
  if (call.Long(2) > 0) {
    // This reference keeps the group alive. The assignment below overwrites found, which may be
    // the last other holder of the group, while the member list is still being copied out of it.
    const ChartObjectRef group = found.front();
    if (!MembersOf(*group)) return kWrongObject;
    found = *MembersOf(*group);
  }
  // Places run from 1 to the size of the list, so 0 and anything past the end are refused before 1
  // is taken off for the index. For references that are not positive, the list is what was found,
  // not the members of a group.
  const int32_t place = call.Long(3);
  if (place < 1 || place > std::ssize(found)) return kNoSuchPlace;
  call.Answer(found[static_cast<size_t>(place - 1)]->id);
  return 0;
}

// Answers what all of them have.
template <class Read>
int16_t AnswerCommon(ChartCall& call, const Read& read) {
  ChartObjectList found;
  if (const int16_t error = call.FindObjects(call.Long(2), SearchIn::kGroups, found)) return error;
  // The first object sets the value that the others are compared with. Taking it without a test
  // relies on FindObjects giving an error when it finds nothing.
  const int32_t first = read(*found.front());
  if (!std::ranges::all_of(found, [&](const auto& object) { return read(*object) == first; }))
    return kObjectsDiffer;
  call.Answer(first);
  return 0;
}

int16_t CtGetObjectType(ChartCall& call) {
  return AnswerCommon(call, [](const ChartObject& object) { return TypeCodeOf(object); });
}

int16_t CtGetOwnerReference(ChartCall& call) {
  // What is drawn next is no object yet; its owner lies in the page's settings, so it is answered
  // from there without a search.
  if (call.Long(2) != kNextObjects)
    return AnswerCommon(call, [](const ChartObject& object) { return object.owner; });
  call.Answer(call.Page().settings.owner);
  return 0;
}

int16_t CtSetOwnerReference(ChartCall& call) {
  const int32_t owner = call.Long(3);
  // kNoAnswer can't be set as an owner: it means that the caller wants no change. This is tested
  // first, so the reference is not looked at.
  if (owner == kNoAnswer) return kNothingToChange;
  if (call.Long(2) != kNextObjects)
    return call.ChangeObjects(call.Long(2), SearchIn::kGroups, ChartUndoKind::kNone,
                              [owner](ChartObject& object) { return object.owner = owner, true; });
  call.Page().settings.owner = owner;
  return 0;
}

int16_t CtGetObjectRect(ChartCall& call) {
  ChartObjectList found;
  if (const int16_t error = call.FindObjects(call.Long(2), SearchIn::kPage, found)) return error;
  call.PutRect(3, ExtentOf(found));
  return 0;
}

int16_t CtSelectObjects(ChartCall& call) {
  enum Mode : int32_t { kDeselect = 0, kToggle = 2 };
  // Writing is ended before the objects are looked up, so the search sees the page as it is
  // afterwards. Without an area there is nothing to end.
  if (ChartArea* area = call.FindArea()) area->EndText();
  ChartObjectList found;
  if (const int16_t error = call.FindObjects(call.Long(2), SearchIn::kPage, found)) return error;
  ChartDocument& page = call.Page();
  // The loop changes this copy, while IsSelected asks the page, which stays as it was until
  // Select. Toggling 5 and 8 with 3 and 5 selected drops 5 and appends 8, which leaves 3 and 8.
  std::vector<int32_t> selection = page.GetSelection();
  for (const ChartObjectRef& object : found) {
    // 0 deselects and 2 toggles; every other mode, such as 1 or 7, selects.
    const bool wasSelected = page.IsSelected(object->id), toggles = call.Long(3) == kToggle,
               isSelected = toggles ? !wasSelected : call.Long(3) != kDeselect;
    if (wasSelected && !isSelected) std::erase(selection, object->id);
    if (!wasSelected && isSelected) selection.push_back(object->id);
  }
  page.Select(selection);
  return 0;
}

// --- Places ---

// By an own distance each. Nobody moves when one of them would leave the page.
template <class Distance>
int16_t MoveBy(ChartCall& call, ChartUndoKind kind, const ChartObjectList& objects,
               const Distance& distance) {
  // A rehearsal on copies: each is moved by its own distance and the page is asked about all of
  // them together. The page's objects are still untouched when kOffPage is returned.
  ChartObjectList moved;
  for (const ChartObjectRef& object : objects) {
    auto copy = std::make_shared<ChartObject>(*object);
    const DocPoint by = distance(*object);
    OffsetObject(*copy, by.h, by.v);
    moved.push_back(std::move(copy));
  }
  if (!call.Page().StayOnPage(moved)) return kOffPage;
  // The objects are found again by parameter 2, so the list passed in must come from that same
  // reference and from SearchIn::kPage. Otherwise the objects tested and the objects moved would
  // not be the same.
  return call.ChangeObjects(call.Long(2), SearchIn::kPage, kind, [&](ChartObject& object) {
    // Computed again from the object before it moves, so distance must give the same answer here
    // as in the rehearsal. It may depend on the object's place, but not on how many have moved
    // already.
    const DocPoint by = distance(object);
    OffsetObject(object, by.h, by.v);
    return true;
  });
}

DocPoint Distance(DocPoint from, DocPoint to) {
  // Points are built with v first. The coordinates are widened before the minus, so negating the
  // lowest 32-bit number can't overflow. From v 100, h 20 to v 40, h 50 the distance is v -60, h
  // 30.
  return {AddUnits(to.v, -int64_t{from.v}), AddUnits(to.h, -int64_t{from.h})};
}

int16_t CtMoveObjects(ChartCall& call) {
  ChartObjectList found;
  if (const int16_t error = call.FindObjects(call.Long(2), SearchIn::kPage, found)) return error;
  // The place asked for is that of the top left corner around all objects. One distance then
  // serves for each, so they keep their places relative to each other.
  const DocRect bounds = ExtentOf(found);
  const DocPoint by = Distance({bounds.top, bounds.left}, call.Place(3));
  // Already there: leaving now avoids a change, and an undo step, that would do nothing.
  if (by == DocPoint{}) return 0;
  return MoveBy(call, ChartUndoKind::kMove, found, [by](const ChartObject&) { return by; });
}

int16_t CtAlignObjects(ChartCall& call) {
  ChartObjectList found;
  if (const int16_t error = call.FindObjects(call.Long(2), SearchIn::kPage, found)) return error;
  const ResizeAnchor sides{call.Long(3), call.Long(4)};
  // Fixed before anything moves, so every object heads for the same point. With the left sides
  // chosen and lefts at 10 and 40, the target is 10 and the distances are 0 and -30.
  const DocPoint target = AnchorOf(ExtentOf(found), sides);
  return MoveBy(call, ChartUndoKind::kAlign, found, [&](const ChartObject& object) {
    return Distance(AnchorOf(ExtentOf(object), sides), target);
  });
}

int16_t CtResizeObjects(ChartCall& call) {
  // Both numbers are handed to each object separately; the rectangle around all of them is not
  // what gets sized.
  const int32_t width = call.Units(3), height = call.Units(4);
  return call.ChangeObjects(call.Long(2), SearchIn::kPage, ChartUndoKind::kResize,
                            [=](ChartObject& object) {
                              ResizeObject(object, {}, width, height, false);
                              return true;
                            });
}

// Where an entry has a third value, it is the first parameter that its method writes results to.
// Keep the two in step when parameters move.
constexpr ChartCommand kCommands[] = {
    {kChartGroupMemberCommand, CtGetGroupMember},
    {kChartObjectTypeCommand, CtGetObjectType},
    {kChartObjectOwnerCommand, CtGetOwnerReference},
    {kSetChartObjectOwnerCommand, CtSetOwnerReference},
    {kGetChartObjectRectangleCommand, CtGetObjectRect, 3},
    {kGetChartTextStyleCommand, CtGetTextStyle, 3},
    {kSetChartTextStyleCommand, CtSetTextStyle},
    {kGetChartLineCommand, CtGetPen, 3},
    {kSetChartLineCommand, CtSetPen},
    {kGetChartFillCommand, CtGetFill, 3},
    {kSetChartFillCommand, CtSetFill},
    {kSelectChartObjectsCommand, CtSelectObjects},
    {kMoveChartObjectsCommand, CtMoveObjects},
    {kResizeChartObjectsCommand, CtResizeObjects},
    {kCountChartObjectsCommand, CtCountObjects},
    {kAlignChartObjectsCommand, CtAlignObjects},
    {kSetChartLinesCommand, CtSetPenArrays},
    {kSetChartFillsCommand, CtSetFillArrays},
};

}  // namespace

std::span<const ChartCommand> ObjectCommands() { return kCommands; }

}  // namespace zv
