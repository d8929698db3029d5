/*
 * Finds the form objects that a command means and does the work that several commands share.
 * ArgObjects turns the first arguments into a reference, and ForEachMatchingFormObject walks the
 * statement's form and calls an operation for each object that fits it. Selections, bounds and
 * moves are built on that walk, so without a form they find or change nothing. The rest translates
 * between the language and the objects: pointers to an object's data, and colour codes.
 */
#include "lang/commands/object_args.h"

#include <algorithm>
#include <utility>

#include "forms/model/runtime/form_context.h"
#include "lang/commands/argument_text.h"
#include "lang/interp/run/command_args.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// Another kind of argument leaves the designation as it was constructed.
DataDesignation DataOf(const CommandArgument& argument) {
  DataDesignation data;
  if (argument.kind == Designation::kVariable) {
    data.kind = DataDesignation::kVariable;
    data.variable = argument.variable;
  } else if (argument.kind == Designation::kField) {
    data.kind = DataDesignation::kField;
    data.field = argument.field;
  }
  return data;
}

// Its corners run from the beginning of a line to its end.
struct Ends {
  int64_t left, top, right, bottom;
};

// A stored rectangle has no direction, as its edges are in order. The flags of a line tell which
// ends were exchanged, and swapping them back gives its start and end again.
Ends EndsOf(VFormObject& object) {
  const Rect& place = object.GetStoredRect();
  Ends ends{place.left, place.top, place.right, place.bottom};
  const ShapeRecord* line = AsShapeRecord(&object.GetRecord());
  if (line && line->runsLeft) std::swap(ends.left, ends.right);
  if (line && line->runsUp) std::swap(ends.top, ends.bottom);
  return ends;
}

}  // namespace

ObjectDesignation ArgObjects(const CommandParams& params) {
  if (HasStar(params, 1)) {
    constexpr int32_t kLongestName = 31;
    PStr<255> name = GetArgumentText(params, 2).substr(0, 80);
    TruncatePString(name, kLongestName);
    // Star and name take two arguments, so the command's own begin at 3. Behind a field or
    // variable they begin at 2.
    return {VFormObjectRef::OfName(name), 3, nullptr};
  }
  if (!HasArg(params, 1)) return {VFormObjectRef::OfName({}), 2, nullptr};
  const CommandArgument& argument = params.args[0];
  // The pointer leads into `params`, so the result must not outlive them.
  return {VFormObjectRef::OfData(DataOf(argument)), 2, &argument};
}

VFormContext* StatementForm(const CommandParams& params) {
  return params.statementContext ? params.statementContext->form : nullptr;
}

EntryHost* StatementEntry(const CommandParams& params) {
  VFormContext* form = StatementForm(params);
  return form ? form->GetInputContext() : nullptr;
}

void ForEachMatchingFormObject(VFormContext* form, const VFormObjectRef& objects,
                               const ObjectOperation& operation) {
  if (!form) return;
  form->ForEachObject([&](VFormObject& object) {
    if (object.MatchesReference(&objects)) operation(object, object.IsOnCurrentPage());
    return false;
  });
}

std::optional<EditedRange> GetMatchingObjectSelection(VFormContext* form,
                                                      const VFormObjectRef& objects) {
  std::optional<EditedRange> range;
  ForEachMatchingFormObject(form, objects, [&](VFormObject& object, bool isOnShownPage) {
    // Once a range is found, later objects are passed over.
    const VFrameTextEdit* editor = isOnShownPage && !range ? object.GetEditFrame() : nullptr;
    if (!editor) return;
    EditedRange& selection = range.emplace();
    editor->GetSelection(selection.start, selection.end);
    // The editor counts from 0, the language from 1: an insertion point before the first character
    // comes as 0, 0 and leaves as 1, 1.
    ++selection.start;
    ++selection.end;
  });
  return range;
}

ZvPointer GetFormObjectPointer(VFormObject* object) {
  // A null object is treated like one without data, so callers may pass on a missing focus.
  const DataDesignation data = object ? object->GetDesignation() : DataDesignation();
  ZvPointer pointer{};
  pointer.element = kNoElement;
  if (data.kind == DataDesignation::kField) pointer.field = data.field;
  if (data.kind == DataDesignation::kVariable) {
    pointer.isVariable = true;
    pointer.scope = data.variable.scope;
    pointer.element = data.variable.element;
    pointer.call = data.variable.call;
    PBuffer(pointer.name).Assign(data.variable.name);
  }
  return pointer;
}

// --- Places ---

Rect GetMatchingObjectsBounds(VFormContext* form, const VFormObjectRef& objects) {
  // Its edges stand the wrong way round and at the extremes, so the first object replaces all four
  // by min and max. If it is unchanged at the end, nothing matched.
  constexpr Rect kNothingYet{INT16_MAX, INT16_MAX, -INT16_MAX, -INT16_MAX};
  Rect all = kNothingYet;
  ForEachMatchingFormObject(form, objects, [&](VFormObject& object, bool) {
    const Rect& place = object.GetStoredRect();
    all = {std::min(all.top, place.top), std::min(all.left, place.left),
           std::max(all.bottom, place.bottom), std::max(all.right, place.right)};
  });
  return all == kNothingYet ? Rect{} : all;
}

bool MoveFormObject(VFormObject& object, const ObjectMove& move) {
  Ends ends{move.left, move.top, move.right, move.bottom};
  if (!move.isAbsolute) {
    ends = EndsOf(object);
    ends.left += move.left;
    // The far end moves along and then grows: an object from 100 to 200, moved by 10 and widened
    // by 5, runs from 110 to 215. The sums are made in 64 bits, as two longints could overflow.
    ends.right += int64_t{move.left} + move.right;
    ends.top += move.top;
    ends.bottom += int64_t{move.top} + move.bottom;
  }
  if (ShapeRecord* line = AsShapeRecord(&object.GetRecord()); line && line->kind == kLineObject) {
    // Has to come before the swaps below, which put the edges in order and so lose the direction.
    // Moving the right end beyond the left one thus turns the line round.
    line->runsLeft = ends.right < ends.left;
    line->runsUp = ends.bottom < ends.top;
  }
  if (ends.left > ends.right) std::swap(ends.left, ends.right);
  if (ends.top > ends.bottom) std::swap(ends.top, ends.bottom);
  // Clamped last, so that the 64-bit sums fit the 16-bit edges of a Rect.
  return object.SetRect({ClampToWord(ends.top), ClampToWord(ends.left), ClampToWord(ends.bottom),
                         ClampToWord(ends.right)},
                        true);
}

void MoveMatchingFormObjects(VFormContext* form, const VFormObjectRef& objects,
                             const ObjectMove& move) {
  bool hasChanged = false;
  ForEachMatchingFormObject(form, objects, [&](VFormObject& object, bool) {
    // With |= each object is moved, even after one has reported a change; || would skip the rest.
    hasChanged |= MoveFormObject(object, move);
  });
  // The form isn't null here: without one the walk calls nothing, and hasChanged stays false.
  if (hasChanged && form->IsListForm()) FormFrameInvalRect(*form, form->GetVisibleRect(false));
}

// --- Colours ---

ColourPair DecodeColourCode(int32_t code) {
  constexpr int32_t kStandardColours = 8, kHighestCode = 63;
  if (code > 0) {
    // Code 12 is 12 % 8 = 4 for the foreground and 12 / 8 = 1 for the background. Codes above 63
    // count as 63, so neither number exceeds 7.
    const int32_t numbers = std::min(code, kHighestCode);
    const int32_t foreground = numbers % kStandardColours;
    const bool isBlackOrWhite = foreground <= 1;  // which stand the other way round here
    return GetColorByIndex(isBlackOrWhite ? 1 - foreground : foreground,
                           numbers / kStandardColours);
  }
  // Negated as unsigned, since the lowest longint has no positive counterpart. The remainder is
  // the foreground and the quotient the background, each counted from the start of the palette.
  // Code 0 comes here as well and gives the first palette colour twice.
  const uint32_t numbers = 0 - static_cast<uint32_t>(code);
  return GetColorByIndex(kPaletteColours + static_cast<int32_t>(numbers % kPaletteColours),
                         kPaletteColours + static_cast<int32_t>(numbers / kPaletteColours));
}

}  // namespace zv
