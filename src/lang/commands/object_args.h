// The objects of the running form that a command works on. They are named by "(*; "name@"", or by
// the field or variable that they show.
//
//   const ObjectDesignation named = ArgObjects(params);
//   const bool isShown = ArgBoolean(params, named.next);
//   ForEachMatchingFormObject(StatementForm(params), *named.objects,
//                             [&](VFormObject& object, bool) { object.SetHidden(!isShown); });
#pragma once

#include <functional>
#include <optional>

#include "forms/model/runtime/form_object_ref.h"
#include "lang/interp/run/dispatcher.h"
#include "platform/draw/draw_types.h"
#include "toolbox/screen/colours.h"

namespace zv {

class EntryHost;
class VFormContext;
class VFormObject;

struct ObjectDesignation {
  Counted<VFormObjectRef> objects;        // never null; it may fit nothing
  int next = 2;                           // the first argument behind it
  const CommandArgument* data = nullptr;  // the field or variable; null: objects are named
};
ObjectDesignation ArgObjects(const CommandParams& params);

// Whose method runs. Null: none.
VFormContext* StatementForm(const CommandParams& params);
// In which the form's objects are entered. Null: the form is only shown, or there is none.
EntryHost* StatementEntry(const CommandParams& params);

// First what is on every page, then page by page. Without a form nothing happens.
using ObjectOperation = std::function<void(VFormObject& object, bool isOnShownPage)>;
void ForEachMatchingFormObject(VFormContext* form, const VFormObjectRef& objects,
                               const ObjectOperation& operation);

// Of the first one on the shown page that has an editor, as places from 1.
struct EditedRange {
  int32_t start = 0, end = 0;
};
std::optional<EditedRange> GetMatchingObjectSelection(VFormContext* form,
                                                      const VFormObjectRef& objects);

// To the field or variable that it shows; nil without one.
ZvPointer GetFormObjectPointer(VFormObject* object);

// All of them; empty: there are none. In form coordinates.
Rect GetMatchingObjectsBounds(VFormContext* form, const VFormObjectRef& objects);

// Absolute: the edges, where lines keep the order of their ends. Else by how much the object moves,
// and then grows. What would leave the plane of the window stays at its edge.
struct ObjectMove {
  int32_t left = 0, top = 0, right = 0, bottom = 0;
  bool isAbsolute = false;
};
bool MoveFormObject(VFormObject& object, const ObjectMove& move);  // false: it is there already
void MoveMatchingFormObjects(VFormContext* form, const VFormObjectRef& objects,
                             const ObjectMove& move);

// Of codes that hold two colour numbers: from 1 on two standard colours, else two of the palette.
ColourPair DecodeColourCode(int32_t code);

}  // namespace zv
