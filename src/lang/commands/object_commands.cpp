/*
 * Carries out the commands that change or ask about the objects of the running form. Most of them
 * go through ChangeObjects, which finds the objects named by the first arguments and applies one
 * change to each. Commands about entry and focus ask the form's entry host instead, and those
 * about places use the shared walks over matching objects. Answers go back through the result, the
 * arguments or the OK variable. A command whose form or objects are missing mostly does nothing,
 * so a method may run it anywhere.
 */
#include "lang/commands/object_commands.h"

#include <algorithm>
#include <vector>

#include "data/lists/choice_lists.h"
#include "forms/grid/form_grid.h"
#include "forms/look/look_context.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_context.h"
#include "forms/runtime/entry/object_drag.h"
#include "forms/runtime/list/list_context.h"
#include "lang/commands/object_args.h"
#include "lang/commands/object_measuring.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "platform/draw/fonts.h"
#include "resources/lang/object_commands.h"
#include "toolbox/controls/text/frame_text_edit.h"

namespace zv {
namespace {

// Calls `change(object, reference, first argument behind the objects)` for each of them.
template <class Change>
void ChangeObjects(CommandParams& params, Change change) {
  // Held here until the walk is over, since `change` gets a bare pointer to the reference. The
  // arguments behind the objects are read inside `change`, thus once for each object and not at
  // all when none matches.
  const ObjectDesignation named = ArgObjects(params);
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    change(object, named.objects.get(), named.next);
  });
}

// --- Texts and looks ---

void SetTitle(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    object.SetFormatTextOfPart(ArgText(params, n).substr(0, 255), part);
  });
}

void SetFormat(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    object.SetFormatText(ArgText(params, n).substr(0, 255), part);
  });
}

void GetFormat(CommandParams& params) {
  PStr<255> format;
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int) {
    // Each match overwrites the one before, so the last one answers. Without a match the text
    // stays empty.
    format = object.GetFormatText(part);
  });
  SetResultText(params, format.View());
}

int16_t ArgFont(const CommandParams& params, int n) {
  // An argument without text is taken as a font number, one with text as a font name. A name that
  // GetFNum doesn't know gives 0.
  if (ArgText(params, n).empty()) return ArgInteger(params, n);
  FMFontFamily font = 0;
  GetFNum(PStr<255>(ArgText(params, n)), &font);
  return font;
}

void SetFont(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    object.SetFontNumber(ArgFont(params, n), part);
  });
}

void SetFontSize(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    // Negative sizes count as 0.
    object.SetFontSize(std::max<int16_t>(ArgInteger(params, n), 0), part);
  });
}

void SetFontStyle(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    // The style is a set of bits in one byte; higher bits of the argument are dropped.
    object.SetFontStyle(static_cast<uint8_t>(ArgLongint(params, n)), part);
  });
}

void SetColour(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    const ColourPair colours = DecodeColourCode(ArgLongint(params, n));
    // The second code is optional. Without it the first one serves for both pairs.
    const ColourPair others =
        HasArg(params, n + 1) ? DecodeColourCode(ArgLongint(params, n + 1)) : colours;
    // The two foregrounds come first, then the two backgrounds, not pair by pair.
    object.SetColours(colours.foreground, others.foreground, colours.background, others.background,
                      part);
  });
}

void SetRGBColours(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    const int32_t text = ArgLongint(params, n), background = ArgLongint(params, n + 1);
    // There is one text colour for both foregrounds. The optional third colour is the second
    // background, and without it both backgrounds are the same.
    const int32_t other = HasArg(params, n + 2) ? ArgLongint(params, n + 2) : background;
    object.SetColours(text, text, background, other, part);
  });
}

// The language counts them from 1.
constexpr int16_t kAlignments[] = {kJustOfSystem, kJustLeft, kJustCentre, kJustRight};

void SetAlignment(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    const int32_t code = ArgLongint(params, n);
    // Codes outside 1 to 4 change nothing. 3, for example, is entry 2 of the table, the centre.
    if (code >= 1 && code <= std::ssize(kAlignments))
      object.SetJustification(kAlignments[code - 1], part);
  });
}

void GetAlignment(CommandParams& params) {
  int32_t code = 0;
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int) {
    // The way back: kJustRight is found at entry 3 and gives 4. An alignment that the table
    // doesn't hold leaves the code of an earlier object, or 0.
    const auto* found = std::ranges::find(kAlignments, object.GetJustification(part));
    if (found != std::end(kAlignments))
      code = static_cast<int32_t>(found - std::begin(kAlignments)) + 1;
  });
  SetResultNumber(params, code);
  // Not OK means that no object matched or that none had an alignment of the table. The result is
  // 0 then.
  SetOK(code != 0);
}

// --- Entry ---

void SetEntryFilter(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    object.SetEntryFilter(ArgText(params, n).substr(0, 255), part);
  });
}

void SetChoiceList(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    const PView name = ArgText(params, n).substr(0, 255);
    // An empty name takes the list away instead of being looked up.
    object.SetChoiceList(name.empty() ? DisplayAttributes::kNoList : FindChoiceListByName(name),
                         part);
  });
}

// A list form whose table is named: its rows are entered in place.
VFormListContext* NamedList(const CommandParams& params, const ObjectDesignation& named) {
  // The cast fails for a form that isn't a list, and then, as when the reference names something
  // other than its table, the caller gets null and goes on with the objects.
  VFormContext* form = StatementForm(params);
  auto* list = form ? dynamic_cast<VFormListContext*>(form) : nullptr;
  return list && list->RefDesignatesTable(*named.objects) ? list : nullptr;
}

void SetEnterable(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  // Asked first, because a table is no object of the form: the setting belongs to the list as a
  // whole, and no object is touched.
  if (VFormListContext* list = NamedList(params, named)) {
    list->enterRowsInPlace = ArgBoolean(params, named.next);
    return;
  }
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    object.SetEnterable(ArgBoolean(params, n), part);
  });
}

void SetVisible(CommandParams& params) {
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef* part, int n) {
    // The method says whether to show, the object takes whether to hide, hence the negation.
    object.SetHidden(!ArgBoolean(params, n), false, part);
  });
}

void SwitchButton(CommandParams& params) {
  // Both commands are registered with this function, and the command number tells them apart.
  const int32_t value = params.commandNumber == kSwitchButtonOnCommand ? 1 : 0;
  const ObjectDesignation named = ArgObjects(params);
  // A named variable is set itself, without a walk over the objects. A field is left alone, and
  // the return below ends the command for it as well.
  if (named.data && named.data->kind != Designation::kField) {
    OwnedValue number;
    number.type = kZvLongint;
    number.longint = value;
    SetArgumentValue(params, 1, std::move(number));
  }
  if (named.data) return;
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef*, int) {
    // A name can fit objects of other kinds, too, and these are passed over.
    if (dynamic_cast<VFormObject_Control*>(&object)) object.SetLongValue(value);
  });
}

void ToggleMark(CommandParams& params) {
  // Marks belong to entry: in a form that is merely shown the command does nothing.
  if (!StatementEntry(params)) return;
  ChangeObjects(params, [&](VFormObject& object, const VFormObjectRef*, int) {
    ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
    // Objects without an active record have no mark, and display types behind kShownTextDisplay
    // are skipped.
    if (!active || active->displayType > kShownTextDisplay) return;
    active->isMarked = !active->isMarked;
    // The record alone was changed, so the object has to be told to draw itself again.
    object.MarkDirty();
  });
}

// A variable stands for the objects of its name.
void RedrawObject(CommandParams& params) {
  EntryHost* entry = StatementEntry(params);
  if (!entry) return;
  const ObjectDesignation named = ArgObjects(params);
  const bool isVariable = named.data && named.data->kind == Designation::kVariable;
  // A new reference by name replaces the one by data, and `objects` keeps it alive during the
  // walk. A field keeps the reference that it has.
  const Counted<VFormObjectRef> objects =
      isVariable ? VFormObjectRef::OfName(named.data->variable.name) : named.objects;
  ForEachMatchingFormObject(StatementForm(params), *objects,
                            [](VFormObject& object, bool) { object.MarkDirty(); });
  // Follows the marking, and happens even if nothing matched.
  entry->FocusChanged();
}

// --- Focus ---

void GiveFocus(CommandParams& params) {
  EntryHost* entry = StatementEntry(params);
  const ObjectDesignation named = ArgObjects(params);
  if (!entry) return;
  // A field or variable is handed over as it is, and no object is looked up here.
  if (named.data) return entry->SetTargetObjectRef(named.objects);
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    // A name may fit objects that take no entry, so the kind is checked first. The target is then
    // a reference to that one object and not the name, which could fit several.
    const FormObjectKind kind = object.GetKind();
    if (kind == kFieldObject || kind == kActiveObject || kind == kListBoxObject)
      entry->SetTargetObjectRef(VFormObjectRef::OfObject(object));
  });
}

VFormObject* FocusObject(const CommandParams& params) {
  EntryHost* entry = StatementEntry(params);
  return entry ? entry->GetCurrentObject() : nullptr;
}

void PointerToFocusObject(CommandParams& params) {
  // Without a focus the pointer is nil.
  params.result = PointerValue(GetFormObjectPointer(FocusObject(params)));
}

// While something is dragged onto an object, that is what they tell of.
void GetFocusObject(CommandParams& params) {
  // The arguments are filled in the same order in both cases: object, element, process.
  if (const ObjectDrop* drop = CurrentObjectDrop()) {
    SetArgumentValue(params, 1, PointerValue(GetFormObjectPointer(drop->source.get())));
    SetArgumentLongint(params, 2, drop->sourceElement);
    SetArgumentLongint(params, 3, drop->sourceProcess);
    return;
  }
  VFormObject* focus = FocusObject(params);
  SetArgumentValue(params, 1, PointerValue(GetFormObjectPointer(focus)));
  // kNoElement goes with an object in focus, 0 with none, so a method can tell the two apart by
  // this argument as well.
  SetArgumentLongint(params, 2, focus ? kNoElement : 0);
  SetArgumentLongint(params, 3, 0);
}

// The variable gets the column of a list box onto which something is dragged.
void FocusElement(CommandParams& params) {
  const ObjectDrop* drop = CurrentObjectDrop();
  SetResultNumber(params, drop ? drop->targetElement : kNoElement);
  // With neither a drop nor a focus the variable keeps its value. With a focus alone it gets
  // kNoElement.
  if (HasArg(params, 1) && (drop || FocusObject(params)))
    SetArgumentLongint(params, 1, drop ? drop->targetColumn : kNoElement);
}

void EditedText(CommandParams& params) {
  VFormObject* focus = FocusObject(params);
  VText text;
  if (focus) focus->GetEditText(text);
  // Room for two bytes for each unit of the text, so 5 units get 10 bytes. ToBlock returns how
  // many it has used, and the rest is cut off. Without a focus the text is empty, and so is the
  // result.
  std::string characters(static_cast<size_t>(text.GetLength()) * 2, '\0');
  characters.resize(static_cast<size_t>(text.ToBlock(characters, kMacCharSet)));
  SetResultText(params, characters);
}

// --- Places ---

void MoveObject(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  const int n = named.next;
  // The star stands behind the four numbers: at argument 7 when the objects are named, as `next`
  // is 3 then, and at 6 behind a field or variable. It makes the numbers edges instead of
  // distances.
  const bool isAbsolute = HasStar(params, n + 4);
  const ObjectMove move{ArgLongint(params, n), ArgLongint(params, n + 1), ArgLongint(params, n + 2),
                        ArgLongint(params, n + 3), isAbsolute};
  MoveMatchingFormObjects(StatementForm(params), *named.objects, move);
}

void GetObjectRectangle(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  const Rect all = GetMatchingObjectsBounds(StatementForm(params), *named.objects);
  int n = named.next;
  // The language wants left before top, while a Rect begins with top, so the edges are listed one
  // by one. If nothing matched, all four are 0.
  for (const int16_t edge : {all.left, all.top, all.right, all.bottom})
    SetArgumentLongint(params, n++, edge);
}

void GetBestSize(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  const int n = named.next;
  ObjectSize size;
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    if (auto* grid = dynamic_cast<VFormGrid*>(&object)) {
      // A grid gets the reference, too, as the name may mean a part of it. The optional argument
      // at n + 2 is read for the other objects alone.
      grid->GetBestSize(size.width, size.height, *named.objects);
    } else {
      size = GetBestObjectSize(object, ArgLongint(params, n + 2));
    }
  });
  // One size is returned however many objects match, and it is that of the last one.
  SetArgumentLongint(params, n, size.width);
  SetArgumentLongint(params, n + 1, size.height);
}

// --- All objects ---

std::vector<VFormObject*> ObjectsOf(VFormContext& form, bool onShownPageOnly) {
  // Collected once, so that the arrays filled from it have the same length and order, and element
  // 3 of each tells of the same object. The pointers are bare and hold as long as the form keeps
  // its objects.
  std::vector<VFormObject*> objects;
  form.ForEachObject([&](VFormObject& object) {
    if (!onShownPageOnly || object.IsOnCurrentPage()) objects.push_back(&object);
    return false;
  });
  return objects;
}

// Each array gets an element for each object. False: there is no memory for it.
bool FillArray(const CommandParams& params, int n, uint8_t elementType,
               const std::vector<VFormObject*>& objects, OwnedValue (*valueOf)(VFormObject&)) {
  // An array that was left out, or a star in its place, counts as done, so the caller goes on to
  // the next one. In a call with one array and a star, argument 2 is that star.
  if (!HasArg(params, n) || HasStar(params, n)) return true;
  OwnedValue array;
  if (!DeclareArrayValue(array,
                         {.type = elementType, .count = static_cast<int32_t>(objects.size())}))
    return false;
  int32_t element = 0;
  // Elements count from 1, so the number is raised before it is used: three objects fill 1 to 3,
  // and element 0 isn't written.
  for (VFormObject* object : objects)
    SetArrayElementValue(array, ++element, kNoElement, valueOf(*object));
  // Handed over once it is complete. When the memory runs out above, the argument keeps what it
  // held.
  SetArgumentValue(params, n, std::move(array));
  return true;
}

OwnedValue NameOf(VFormObject& object) {
  OwnedValue name;
  SetValueFromText(object.GetRecord().name.View(), name);
  return name;
}

OwnedValue PageOf(VFormObject& object) {
  OwnedValue page;
  page.type = kZvLongint;
  page.longint = object.GetPart();
  return page;
}

void GetFormObjects(CommandParams& params) {
  VFormContext* form = StatementForm(params);
  if (!form) return SetOK(false);
  // The star is looked for in the last argument, wherever that is, because the arrays before it
  // may be left out. With it, the list is limited to the current page.
  const std::vector<VFormObject*> objects = ObjectsOf(*form, HasStar(params, params.Count()));
  // The first array that fails stops the others and makes OK false. Those filled before it keep
  // their new contents.
  SetOK(
      FillArray(params, 1, kZvText, objects, NameOf) &&
      FillArray(params, 2, kZvPointer, objects,
                [](VFormObject& object) { return PointerValue(GetFormObjectPointer(&object)); }) &&
      FillArray(params, 3, kZvLongint, objects, PageOf));
}

}  // namespace

void InstallObjectCommands() {
  RegisterCommand(kSetTitleCommand, SetTitle);
  RegisterCommand(kSetFormatCommand, SetFormat);
  RegisterCommand(kGetFormatCommand, GetFormat);
  RegisterCommand(kSetFontCommand, SetFont);
  RegisterCommand(kSetFontSizeCommand, SetFontSize);
  RegisterCommand(kSetFontStyleCommand, SetFontStyle);
  RegisterCommand(kSetColourCommand, SetColour);
  RegisterCommand(kSetRGBColoursCommand, SetRGBColours);
  RegisterCommand(kSetAlignmentCommand, SetAlignment);
  RegisterCommand(kGetAlignmentCommand, GetAlignment);
  RegisterCommand(kSetEntryFilterCommand, SetEntryFilter);
  RegisterCommand(kSetChoiceListCommand, SetChoiceList);
  RegisterCommand(kSetEnterableCommand, SetEnterable);
  RegisterCommand(kSetVisibleCommand, SetVisible);
  // Two numbers lead to one function, which reads the command number to learn which it is.
  // Registering it under a further number would switch off.
  RegisterCommand(kSwitchButtonOffCommand, SwitchButton);
  RegisterCommand(kSwitchButtonOnCommand, SwitchButton);
  RegisterCommand(kToggleMarkCommand, ToggleMark);
  RegisterCommand(kRedrawObjectCommand, RedrawObject);
  RegisterCommand(kGiveFocusCommand, GiveFocus);
  RegisterCommand(kPointerToFocusObjectCommand, PointerToFocusObject);
  RegisterCommand(kGetFocusObjectCommand, GetFocusObject);
  RegisterCommand(kFocusElementCommand, FocusElement);
  RegisterCommand(kEditedTextCommand, EditedText);
  RegisterCommand(kMoveObjectCommand, MoveObject);
  RegisterCommand(kGetObjectRectangleCommand, GetObjectRectangle);
  RegisterCommand(kGetBestObjectSizeCommand, GetBestSize);
  RegisterCommand(kGetFormObjectsCommand, GetFormObjects);
}

}  // namespace zv
