// Variables, arrays and objects of dialogs.

#include <cstdlib>
#include <vector>

#include "platform/files/resources.h"
#include "toolbox/controls/bridge/engine_values.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/controls/dialogs/dialog_call.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/system/files/resource_file.h"

namespace zv {
namespace {

// Takes over the text that the application answered.
bool TakeText(const HostCall& call, VString& text) {
  // Owning the handle here disposes of it on each way out. The text is cleared first, so a null
  // handle leaves it empty and gives false.
  const OwnedHandle characters(reinterpret_cast<Handle>(call.handle));
  text.Clear();
  if (!characters) return false;
  text.SetChars({*characters, static_cast<size_t>(GetHandleSize(characters.get()))}, kMacCharSet);
  return true;
}

}  // namespace

// Writes go through here so that BeginUpdate comes before the application changes anything.
// DispatchFormEvent calls EndUpdate once the handler is done. Plain reads call Do directly and
// start no update.
void VDialZv::Change(int16_t selector, DialogCall& call) {
  BeginUpdate();
  call.Do(selector);
}

int32_t VDialZv::GetLongByName(const char* name) {
  DialogCall call(fContext, name);
  call.Do(kZvGetLong);
  // A variable's whole number travels in long5, in both directions. Array elements use long3
  // instead, since long2 holds their index.
  return static_cast<int32_t>(call.long5);
}

void VDialZv::SetLongByName(const char* name, int32_t value) {
  DialogCall call(fContext, name);
  call.long5 = value;
  Change(kZvSetLong, call);
}

double VDialZv::GetRealByName(const char* name) {
  DialogCall call(fContext, name);
  call.Do(kZvGetReal);
  return call.real;
}

void VDialZv::SetRealByName(const char* name, double value) {
  DialogCall call(fContext, name);
  call.real = value;
  Change(kZvSetReal, call);
}

void VDialZv::GetTextByName(const char* name, VString& text) {
  DialogCall call(fContext, name);
  call.Do(kZvGetText);
  text.FromPString(call.text);
}

// Sends a Pascal string, whose length byte allows 255 bytes at most. Longer text has to go through
// SetTextHandleByName.
void VDialZv::SetTextByName(const char* name, const VString& text) {
  DialogCall call(fContext, name);
  text.ToPString(call.Text());
  Change(kZvSetText, call);
}

void VDialZv::SetPStringByName(const char* name, PView text) {
  DialogCall call(fContext, name);
  call.Text().Assign(text);
  Change(kZvSetText, call);
}

void VDialZv::GetTextHandleByName(const char* name, VString& text) {
  DialogCall call(fContext, name);
  call.Do(kZvGetTextHandle);
  // The result isn't needed: when no handle comes back, TakeText has already emptied the text.
  TakeText(call, text);
}

void VDialZv::SetTextHandleByName(const char* name, const VString& text) {
  DialogCall call(fContext, name);
  // Ownership is given up with release(), so nothing here disposes of the handle after the call.
  // Empty text sends no handle at all.
  if (!text.IsEmpty()) call.SetHandle(VEngine::TextHandleFromString(text).release());
  Change(kZvSetTextHandle, call);
}

// Pictures of the language have six more bytes at their end.
void VDialZv::SetPictureHandle(const char* name, OwnedHandle picture) {
  constexpr int32_t kTrailer = 6;
  DialogCall call(fContext, name);
  if (picture) {
    const int32_t size = GetHandleSize(picture.get());
    // The picture grows by cleared bytes, so 100 bytes become 106. If it can't grow, it is dropped
    // and a null handle is sent, rather than a picture without its trailer.
    if (!gMemoryMgr.SetHandleSizeClear(picture.get(), size + kTrailer)) picture.reset();
  }
  call.SetHandle(picture.release());
  Change(kZvSetPicture, call);
}

void VDialZv::SetPictureFromResource(const char* name, VResourceFile* file, int16_t id) {
  // A null file or an id of 0 skips the lookup, and the variable then gets a null picture.
  const Handle resource = file && id ? file->GetResource("PICT"_4, id) : nullptr;
  OwnedHandle copy;
  if (resource) {
    // SetPictureHandle enlarges its handle and gives it away, which mustn't happen to a handle of
    // the resource file. So a copy goes on, and the resource is released at once.
    copy = gMemoryMgr.DuplicateHandle(resource);
    file->ReleaseResource(resource);
  }
  SetPictureHandle(name, std::move(copy));
}

void VDialZv::EnableVariable(const char* name, bool enabled) {
  DialogCall call(fContext, name);
  call.flag1 = enabled;
  Change(kZvEnableVariable, call);
}

bool VDialZv::IsVariableEnabled(const char* name) {
  DialogCall call(fContext, name);
  call.Do(kZvIsVariableEnabled);
  return call.flag1;
}

void VDialZv::EnableObject(const char* name, bool enabled) {
  DialogCall call(fContext, name);
  call.flag1 = enabled;
  Change(kZvEnableObject, call);
}

// Sends two requests for the same name, first kZvShowVariable and then kZvShowObject by way of
// ShowNamedObject. Callers that want just the second call ShowNamedObject themselves.
void VDialZv::ShowObject(const char* name, bool visible) {
  DialogCall call(fContext, name);
  call.long2 = visible;
  Change(kZvShowVariable, call);
  ShowNamedObject(name, visible);
}

void VDialZv::ShowNamedObject(const char* name, bool visible) {
  DialogCall call(fContext, name);
  call.long2 = visible;
  Change(kZvShowObject, call);
}

void VDialZv::SetObjectTitle(const char* name, bool isObjectName, const VString& title) {
  DialogCall call(fContext, name);
  VStr<80> text;
  text = title;
  text.ToPString(call.Text());
  // The flag has the opposite sense of the parameter: it is set when the name is not an object
  // name.
  call.flag1 = !isObjectName;
  Change(kZvSetObjectTitle, call);
}

void VDialZv::SetObjectFormat(const char* name, const VString& format) {
  DialogCall call(fContext, name);
  format.ToPString(call.Text());
  Change(kZvSetObjectFormat, call);
}

void VDialZv::RedrawObject(const char* name) {
  DialogCall call(fContext, name);
  Change(kZvRedrawObject, call);
}

void VDialZv::GotoObject(const char* name) {
  DialogCall call(fContext, name);
  Change(kZvFocusObject, call);
}

void VDialZv::SetTextSelection(const char* name, int32_t start, int32_t end) {
  DialogCall call(fContext, name);
  call.long2 = start;
  call.long3 = end;
  Change(kZvSelectText, call);
}

VRect VDialZv::GetObjectRect(const char* name) {
  // Zeroed, so that a call which writes nothing yields an empty rectangle at 0, 0.
  Rect area{};
  DialogCall call(fContext, name);
  // The application gets the address of this local, so it must be written before Do returns and
  // not kept.
  call.long2 = reinterpret_cast<intptr_t>(&area);
  call.Do(kZvObjectRect);
  // Turns edges into a size: left 10 and right 50 give x 10 and width 40.
  return VRect(area.left, area.top, area.right - area.left, area.bottom - area.top);
}

// Passes no name, as the context alone identifies what is being edited. False means that no text
// handle came back, and the text is then empty.
bool VDialZv::GetEditedText(VString& text) {
  DialogCall call(fContext);
  call.Do(kZvEditedText);
  return TakeText(call, text);
}

int32_t VDialZv::GetArraySize(const char* name) {
  DialogCall call(fContext, name);
  call.Do(kZvArraySize);
  return static_cast<int32_t>(call.long2);
}

// The Reset methods below differ just in the selector, which decides the type of the new array.
void VDialZv::ResetArray(int16_t selector, const char* name) {
  DialogCall call(fContext, name);
  Change(selector, call);
}

void VDialZv::ResetLongArray(const char* name) { ResetArray(kZvNewLongArray, name); }
void VDialZv::ResetStringArray(const char* name) { ResetArray(kZvNewStringArray, name); }
void VDialZv::ResetTextArray(const char* name) { ResetArray(kZvNewTextArray, name); }
void VDialZv::ResetBooleanArray(const char* name) { ResetArray(kZvNewBooleanArray, name); }

void VDialZv::GetArrayElementText(const char* name, int32_t n, VString& text) {
  text.FromPString(GetArrayElementPString(name, n));
}

void VDialZv::SetArrayElementText(const char* name, int32_t n, const VString& text) {
  // Room for the longest Pascal string, so the conversion itself needs no handle.
  PStr<255> bytes;
  text.ToPString(bytes);
  SetArrayElementPString(name, n, bytes);
}

PStr<80> VDialZv::GetArrayElementPString(const char* name, int32_t n) {
  DialogCall call(fContext, name);
  call.long2 = n;
  call.Do(kZvGetElementText);
  return PView(call.text);
}

void VDialZv::SetArrayElementPString(const char* name, int32_t n, PView text) {
  DialogCall call(fContext, name);
  call.long2 = n;
  call.Text().Assign(text);
  Change(kZvSetElementText, call);
}

int32_t VDialZv::GetArrayElementLong(const char* name, int32_t n) {
  DialogCall call(fContext, name);
  call.long2 = n;
  call.Do(kZvGetElementLong);
  return static_cast<int32_t>(call.long3);
}

void VDialZv::SetArrayElementLong(const char* name, int32_t n, int32_t value) {
  DialogCall call(fContext, name);
  call.long2 = n;
  call.long3 = value;
  Change(kZvSetElementLong, call);
}

bool VDialZv::GetArrayElementBoolean(const char* name, int32_t n) {
  DialogCall call(fContext, name);
  call.long2 = n;
  call.Do(kZvGetElementBoolean);
  return call.long3 != 0;
}

void VDialZv::SetArrayElementBoolean(const char* name, int32_t n, bool value) {
  DialogCall call(fContext, name);
  call.long2 = n;
  call.flag3 = value;
  Change(kZvSetElementBoolean, call);
}

// The application fills or reads a handle that stays ours.
void VDialZv::GetTextArrayElementHandle(const char* name, int32_t n, VString& text) {
  DialogCall call(fContext, name);
  call.long2 = n;
  // Starts as an empty handle for the application to fill. TakeText reads it afterwards and
  // disposes of it, so it must not be released here as well.
  call.SetHandle(NewHandle(0));
  Change(kZvGetElementHandle, call);
  TakeText(call, text);
}

void VDialZv::SetTextArrayElementHandle(const char* name, int32_t n, const VString& text) {
  // Stays owned by this method and is disposed of on return. That is why the call gets it with
  // get(), unlike in SetTextHandleByName, where release() gives it away.
  const OwnedHandle characters = VEngine::TextHandleFromString(text);
  DialogCall call(fContext, name);
  call.long2 = n;
  call.SetHandle(characters.get());
  Change(kZvSetElementHandle, call);
}

void VDialZv::DeleteArrayElements(const char* name, int32_t position, int32_t count) {
  DialogCall call(fContext, name);
  call.long2 = position;
  call.long3 = count;
  Change(kZvDeleteElements, call);
}

// On the way in long2 is the element to start from, and on the way out it is the one found. It
// counts as a result just when Do reports success; otherwise the caller gets kNotFound.
int32_t VDialZv::FindInArray(const char* name, const VString& text, int32_t start) {
  DialogCall call(fContext, name);
  text.ToPString(call.Text());
  call.long2 = start;
  return call.Do(kZvFindText) ? static_cast<int32_t>(call.long2) : kNotFound;
}

int32_t VDialZv::FindInArray(const char* name, int32_t value, int32_t start) {
  DialogCall call(fContext, name);
  // The number sought goes in long5, as for a variable, because long2 is taken by the start.
  call.long5 = value;
  call.long2 = start;
  return call.Do(kZvFindLong) ? static_cast<int32_t>(call.long2) : kNotFound;
}

void VDialZv::FillArrayFromResource(const char* name, ResType type, int16_t id) {
  DialogCall call(fContext, name);
  call.long2 = type;
  call.long3 = id;
  Change(kZvFillFromResource, call);
}

// Replaces the whole array: it is reset first, then written from element 1 up to the count. With
// no values it stays as the reset left it.
void VDialZv::FillStringArray(const char* name, const VArrayValue& values) {
  ResetStringArray(name);
  VStr<255> text;
  for (int32_t n = 1; n <= values.GetCount(); ++n) {
    values.GetString(text, nullptr, n);
    SetArrayElementText(name, n, text);
  }
}

// Works like FillStringArray, but each element goes through a handle, so its text isn't bound to
// the length of a Pascal string.
void VDialZv::FillTextArray(const char* name, const VArrayValue& values) {
  ResetTextArray(name);
  VText text;
  for (int32_t n = 1; n <= values.GetCount(); ++n) {
    values.GetString(text, nullptr, n);
    SetTextArrayElementHandle(name, n, text);
  }
}

// Sorts the named arrays in one request that holds a criterion for each name, in the order given.
// Names after the twentieth are ignored, and with no names or no memory nothing happens.
void VDialZv::SortArraysByName(bool descending, std::initializer_list<const char*> names) {
  constexpr size_t kMostArrays = 20;
  constexpr uint8_t kAscending = 3, kDescending = 5;
  const size_t count = std::min(names.size(), kMostArrays);
  // One cleared block holds the header and room for all twenty criteria, whatever the count.
  // Fields that aren't set below therefore stay zero. OwnedPtr frees it after the call.
  const OwnedPtr memory =
      gMemoryMgr.NewPtrClear(sizeof(ZvCriteriaBlock) + kMostArrays * sizeof(ZvCriterion));
  if (!memory || count == 0) return;
  auto* block = reinterpret_cast<ZvCriteriaBlock*>(memory.get());
  block->block.long1 = fContext;
  block->count = static_cast<int16_t>(count);
  ZvCriterion* criterion = block->criteria;
  for (const char* name : names) {
    // Ends the loop once count criteria are filled, which keeps a longer list from writing past
    // the block.
    if (criterion == block->criteria + count) break;
    constexpr int32_t kNameBytes = 32;
    criterion->field = 1;
    criterion->table = -1;
    PBuffer(criterion->value, kNameBytes).Assign(name);
    ++criterion;
  }
  // The direction is stored in the first criterion alone; the op of the others stays zero.
  block->criteria[0].op = descending ? kDescending : kAscending;
  // This request has a block of its own and can't go through Change, so it has to begin the update
  // itself.
  BeginUpdate();
  CallHost(kZvSortDialogArrays, block->block);
}

}  // namespace zv
