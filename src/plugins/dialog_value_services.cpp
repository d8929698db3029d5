// The variables and arrays of dialogs, for plug-ins and the toolbox.
#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "lang/interp/values/dialog_arrays.h"
#include "lang/values/array_value.h"
#include "plugins/array_sorting.h"
#include "plugins/dialog_service_table.h"
#include "toolbox/controls/dialogs/dialog_call.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// The getters below read through this one, naming the variable afresh at each call, so nothing
// from an earlier call is kept.
TypedValue ValueOf(DialogContext& dialog, PView name) {
  TypedValue value;
  GetDialogVariableValue(dialog, name, value);
  return value;
}

// Element numbers use just the low 16 bits of `long2`, with their sign: 65537 becomes 1 and 65535
// becomes -1.
int32_t ElementOf(const HostCallBlock& call) { return static_cast<int16_t>(call.long2); }

DateRecord DateOf(const HostCallBlock& call) {
  return {.day = call.dateDay, .month = call.dateMonth, .year = call.dateYear};
}

// Counterpart of DateOf: a date travels in the same three fields of the block in both directions.
void GetDate(DialogContext& dialog, PView name, HostCallBlock& call) {
  const DateRecord date = GetDialogDateVariable(dialog, name);
  call.dateDay = date.day;
  call.dateMonth = date.month;
  call.dateYear = date.year;
}

// The block keeps the handle, so this suits services that merely read it or write into it. Those
// that take it over use TakeHandle instead.
Handle HandleOf(const HostCallBlock& call) { return reinterpret_cast<Handle>(call.handle); }

// `long2` is the type of the resource and `long3` its id, cut to 16 bits. With a type other than
// these three the array stays as it is.
void FillFromResource(DialogContext& dialog, PView name, HostCallBlock& call) {
  const auto id = static_cast<int16_t>(call.long3);
  switch (static_cast<ResType>(call.long2)) {
    case "STR#"_4: FillTextArrayFromStringList(*dialog.variables, name, id); break;
    case "MENU"_4: FillTextArrayFromMenu(*dialog.variables, name, id); break;
    case "TXT#"_4: FillTextArrayFromTextList(*dialog.variables, name, id); break;
  }
}

// Exactly 911 in `long4` asks for titles. Any other value, 0 included, gives the names of the
// structure.
ListedNames NamesOf(const HostCallBlock& call) {
  constexpr intptr_t kAsTitled = 911;
  return call.long4 == kAsTitled ? ListedNames::kTitles : ListedNames::kOfStructure;
}

// `long2`: the types that are wanted, up to a zero; null: all.
void FillWithFields(DialogContext& dialog, PView name, HostCallBlock& call) {
  const auto* types = reinterpret_cast<const uint8_t*>(call.long2);
  // The list has to end with a zero byte, as its length isn't passed. Null gives a count of 0
  // without being read.
  const size_t count = types ? std::strlen(reinterpret_cast<const char*>(types)) : 0;
  FillTextArrayWithFieldNames(*dialog.variables, name, call.shortArg1, NamesOf(call),
                              {types, count});
}

void FillFromText(DialogContext& dialog, PView name, HostCallBlock& call) {
  const Handle text = HandleOf(call);
  // The array is filled from a copy because the block of a handle may move when memory is
  // allocated. The length comes from the handle, so zero bytes within the text are kept. Without a
  // handle the text is empty.
  const std::string copy =
      text ? std::string(*text, static_cast<size_t>(GetHandleSize(text))) : std::string();
  FillTextArrayFromText(*dialog.variables, name, copy, static_cast<TextPieces>(call.long2));
}

// `handle` points to `long2` ids.
void AppendPictures(DialogContext& dialog, PView name, HostCallBlock& call) {
  // A negative count would turn into a huge size_t below. Here `handle` is the plain address of
  // the ids, not a Handle to go through twice.
  if (!call.handle || call.long2 <= 0) return;
  AppendPicturesFromResources(
      *dialog.variables, name,
      {reinterpret_cast<const int16_t*>(call.handle), static_cast<size_t>(call.long2)});
}

// The type is a template argument so that each instance has the signature the service table wants.
// Arrays that need a slot size as well can't use it.
template <uint8_t kArrayType>
void ResetArray(DialogContext& dialog, PView name, HostCallBlock&) {
  NewNamedArray(*dialog.variables, name, kArrayType);
}

// Searches begin at element 1 or later: 0 and -5 both become 1, while 7 stays 7.
int32_t StartOf(const HostCallBlock& call) { return std::max(static_cast<int32_t>(call.long2), 1); }

// `long2` carries the start in and the result out, so a caller that searches on has to set it
// again before the next call. FindReal and FindNumber do the same.
void FindText(DialogContext& dialog, PView name, HostCallBlock& call) {
  call.long2 = FindInTextArray(ValueOf(dialog, name), PView(call.text), StartOf(call));
}

void FindReal(DialogContext& dialog, PView name, HostCallBlock& call) {
  call.long2 = FindRealInArray(ValueOf(dialog, name), call.real, StartOf(call));
}

// The number to look for comes in `long5`, as `long2` is taken by the start. It is cut to 32 bits
// before the search.
void FindNumber(DialogContext& dialog, PView name, HostCallBlock& call) {
  call.long2 =
      FindLongintInArray(ValueOf(dialog, name), static_cast<int32_t>(call.long5), StartOf(call));
}

// The caller brings the handle for the text. The block itself doesn't change.
void GetElementHandle(DialogContext& dialog, PView name, HostCallBlock& call) {
  GetTextArrayElementHandle(ValueOf(dialog, name), ElementOf(call), HandleOf(call));
}

// This is a host service and gets the bare block, so it looks up the dialog from `long1` itself.
// If there is none, the block goes back unchanged. `inside` has to live until the sort is done,
// because SortArraysOfCall isn't given the dialog.
void SortNamedArrays(HostCallBlock& call, int16_t) {
  DialogContext* dialog = FindDialogContext(call.long1);
  if (!dialog) return;
  const StDialogContext inside(*dialog);
  SortArraysOfCall(call);
}

void DisposeList(DialogContext& dialog, PView name, HostCallBlock&) {
  auto* list = static_cast<HList*>(RefToAddr(GetDialogNumVariable(dialog, name)));
  // The variable is cleared before the list goes, so that it doesn't refer to a deleted list in
  // the meantime. It becomes 0 even if its number stands for no valid list, and then nothing is
  // deleted.
  SetDialogNumVariable(dialog, name, 0);
  if (HListIsValid(list)) delete list;
}

// Moves ownership out of the block: the field becomes 0, so the caller can't dispose of the same
// handle through it later.
OwnedHandle TakeHandle(HostCallBlock& call) {
  return OwnedHandle(reinterpret_cast<Handle>(std::exchange(call.handle, 0)));
}

// Answers go back in the block that brought the question, in a field that depends on the service:
// `long5` for numbers, `real`, `flag1`, `text`, `handle` or the three parts of a date.
constexpr DialogService kVariableServices[] = {
    {kZvGetDialogVariable,
     [](DialogContext& dialog, PView name, Call& call) {
       // `handle` has to be the address of a live TypedValue of the caller. It gets a duplicate,
       // apart from the value that the dialog holds.
       auto& value = *reinterpret_cast<TypedValue*>(call.handle);
       DuplicateValue(ValueOf(dialog, name), value);
     }},
    {kZvDefineVariable,
     [](DialogContext& dialog, PView name, Call& call) {
       const auto& value = *reinterpret_cast<const TypedValue*>(call.handle);
       // The dialog gets its own copy, so the caller goes on owning the value behind `handle`.
       DefineDialogVariable(dialog, name, OwnedValue::CopyOf(value), true);
     }},
    {kZvEnableVariable, [](DialogContext& dialog, PView name,
                           Call& call) { EnableDialogVariable(dialog, name, call.flag1 != 0); }},
    {kZvIsVariableEnabled, [](DialogContext& dialog, PView name,
                              Call& call) { call.flag1 = IsDialogVariableEnabled(dialog, name); }},
    {kZvGetLong, [](DialogContext& dialog, PView name,
                    Call& call) { call.long5 = GetDialogNumVariable(dialog, name); }},
    {kZvSetLong,
     [](DialogContext& dialog, PView name, Call& call) {
       SetDialogNumVariable(dialog, name, static_cast<int32_t>(call.long5));
     }},
    {kZvGetReal, [](DialogContext& dialog, PView name,
                    Call& call) { call.real = GetDialogRealVariable(dialog, name); }},
    {kZvSetReal, [](DialogContext& dialog, PView name,
                    Call& call) { SetDialogRealVariable(dialog, name, call.real); }},
    {kZvGetDate, GetDate},
    {kZvSetDate, [](DialogContext& dialog, PView name,
                    Call& call) { SetDialogDateVariable(dialog, name, DateOf(call)); }},
    {kZvGetText,
     [](DialogContext& dialog, PView name, Call& call) {
       PBuffer(call.text).Assign(GetDialogTextVariable(dialog, name));
     }},
    {kZvSetText, [](DialogContext& dialog, PView name,
                    Call& call) { SetDialogTextVariable(dialog, name, PView(call.text)); }},
    {kZvGetTextHandle,
     [](DialogContext& dialog, PView name, Call& call) {
       // After release() nobody here owns the text: the caller has to dispose of the handle it
       // finds in the block.
       call.handle = reinterpret_cast<intptr_t>(GetDialogTextHandle(dialog, name).release());
     }},
    {kZvSetTextHandle, [](DialogContext& dialog, PView name,
                          Call& call) { SetDialogTextHandle(dialog, name, TakeHandle(call)); }},
    {kZvSetPicture, [](DialogContext& dialog, PView name,
                       Call& call) { SetDialogPictureVariable(dialog, name, TakeHandle(call)); }},
    {kZvDisposeList, DisposeList},
};

// For single elements `long2` is the element, and the value has a field of its own. The size and
// the three searches answer in `long2` instead.
constexpr DialogService kArrayServices[] = {
    {kZvNewStringArray,
     [](DialogContext& dialog, PView name, Call&) {
       // A string array needs the size of its slots from the start, here for 80 characters. That
       // is why it doesn't go through ResetArray.
       NewNamedArray(*dialog.variables, name, kZvStringArray, SlotSizeOfCapacity(80));
     }},
    {kZvNewTextArray, ResetArray<kZvTextArray>},
    {kZvNewLongArray, ResetArray<kZvLongintArray>},
    {kZvNewRealArray, ResetArray<kZvRealArray>},
    {kZvNewDateArray, ResetArray<kZvDateArray>},
    {kZvNewBooleanArray, ResetArray<kZvBooleanArray>},
    {kZvNewPictureArray, ResetArray<kZvPictureArray>},
    {kZvFillFromResource, FillFromResource},
    {kZvFillFromText, FillFromText},
    {kZvFillWithTables,
     [](DialogContext& dialog, PView name, Call& call) {
       FillTextArrayWithTableNames(*dialog.variables, name, NamesOf(call));
     }},
    {kZvFillWithFields, FillWithFields},
    {kZvAppendPictures, AppendPictures},
    {kZvArraySize,
     [](DialogContext& dialog, PView name, Call& call) {
       // A negative answer becomes 0, so callers can use the size as the end of a loop without a
       // test.
       call.long2 = std::max(GetArraySize(ValueOf(dialog, name)), 0);
     }},
    {kZvGetElementText,
     [](DialogContext& dialog, PView name, Call& call) {
       // The text passes through a PStr<80>, so at most 80 characters reach the caller. The
       // service for element handles has no such step.
       PBuffer(call.text).Assign(
           PStr<80>(ArrayElementText(ValueOf(dialog, name), ElementOf(call))));
     }},
    {kZvSetElementText,
     [](DialogContext& dialog, PView name, Call& call) {
       AppendToNamedTextArray(*dialog.variables, name, ElementOf(call), PView(call.text));
     }},
    {kZvGetElementHandle, GetElementHandle},
    {kZvSetElementHandle,
     [](DialogContext& dialog, PView name, Call& call) {
       SetNamedTextArrayElementHandle(*dialog.variables, name, ElementOf(call), HandleOf(call));
     }},
    {kZvGetElementLong,
     [](DialogContext& dialog, PView name, Call& call) {
       // The answer goes to `long3` so that `long2` still holds the element and a caller can
       // simply count it up in a loop.
       call.long3 = GetArrayElementAsLong(ValueOf(dialog, name), ElementOf(call));
     }},
    {kZvSetElementLong,
     [](DialogContext& dialog, PView name, Call& call) {
       AppendToNamedArrayByIndex(*dialog.variables, name, ElementOf(call),
                                 static_cast<int32_t>(call.long3));
     }},
    {kZvGetElementBoolean,
     [](DialogContext& dialog, PView name, Call& call) {
       call.long3 = GetBooleanArrayElement(ValueOf(dialog, name), ElementOf(call));
     }},
    {kZvSetElementBoolean,
     [](DialogContext& dialog, PView name, Call& call) {
       SetNamedBooleanElement(*dialog.variables, name, ElementOf(call), call.flag3 != 0);
     }},
    {kZvSetElementReal,
     [](DialogContext& dialog, PView name, Call& call) {
       SetNamedNumericElementReal(*dialog.variables, name, ElementOf(call), call.real);
     }},
    {kZvSetElementDate,
     [](DialogContext& dialog, PView name, Call& call) {
       SetNamedDateElement(*dialog.variables, name, ElementOf(call), DateOf(call));
     }},
    {kZvSetElementPicture,
     [](DialogContext& dialog, PView name, Call& call) {
       // Unlike kZvSetPicture, this leaves the handle in the block: it is passed with HandleOf,
       // not taken.
       SetNamedPictureElement(*dialog.variables, name, ElementOf(call), HandleOf(call));
     }},
    {kZvDeleteElements,
     [](DialogContext& dialog, PView name, Call& call) {
       // `long3` is cut to 16 bits like the element: 65537 counts as 1.
       DeleteNamedArrayElements(*dialog.variables, name, ElementOf(call),
                                static_cast<int16_t>(call.long3));
     }},
    {kZvFindText, FindText},
    {kZvFindLong, FindNumber},
    {kZvFindReal, FindReal},
};

}  // namespace

// The functions in both tables expect a dialog and a name that have been worked out already.
// Sorting gets neither, so it is registered with the host services, which pass the block on as it
// is.
void InstallDialogValueServices() {
  RegisterDialogServices(kVariableServices);
  RegisterDialogServices(kArrayServices);
  RegisterHostServices({{{kZvSortDialogArrays, SortNamedArrays}}});
}

}  // namespace zv
