/*
 * Gives running form objects their common behaviour: settings kept in the record, texts that
 * follow the data, and the object's method. Setters for fonts, justification and colours mark the
 * object for redrawing only when a value changes. CallObjectMethod prepares the record and hands
 * an event to the entry host; RunObjectMethod checks the event against the mask, loads the code if
 * needed and passes it to RunCode. MakeFormObject chooses the class from the registered makers.
 */
#include "forms/model/runtime/form_object.h"

#include <algorithm>
#include <map>
#include <utility>

#include "forms/look/look_manager.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/stored_drawing.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/method_runner.h"
#include "lang/tokens/text_references.h"
#include "lang/tokens/token_stream.h"
#include "resources/lang/dispatcher_actions.h"
#include "resources/lang/state_queries.h"
#include "shell/base/debug_log.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

int32_t ScriptOf(FormObjectRecord& record) {
  if (const ControlRecord* control = AsControlRecord(&record)) return control->script;
  const ListBoxRecord* list = AsListBoxRecord(&record);
  return list ? list->script : 0;
}

struct Makers {
  std::map<FormObjectKind, FormObjectMaker> byKind;
  std::map<DisplayType, FormObjectMaker> byDisplayType;
};
Makers& AllMakers() {
  // Made at the first call, so that kinds can be registered during static initialisation, whatever
  // the order of the source files.
  static Makers makers;
  return makers;
}

template <class Key>
FormObjectMaker Find(const std::map<Key, FormObjectMaker>& makers, Key key) {
  const auto found = makers.find(key);
  return found == makers.end() ? nullptr : found->second;
}

}  // namespace

ObjectGuard::ObjectGuard(VFormObject* object) {
  if (!object) return;
  // All guards of an object share one cell with its address. The cell outlives the object while a
  // guard holds it, and the destructor sets it to null, which empties them all at once.
  if (!object->fSelf) object->fSelf = std::make_shared<VFormObject*>(object);
  fObject = object->fSelf;
}

VFormObject::VFormObject(VFormContext& context, FormObjectRecord& record, int32_t part)
    : fContext(context),
      fRecord(record),
      fPart(part),
      fConverter(GetIntlMgr(std::max(ScriptOf(record), 0))) {
  TextRecord* text = AsTextRecord(&record);
  // The text with its references moves out of the record, whose characters stay empty until
  // RefreshTextReferences first fills them in.
  if (text && HasTextReference(text->characters)) fSourceText = std::exchange(text->characters, {});
}

VFormObject::~VFormObject() {
  if (fSelf) *fSelf = nullptr;
}

EntryHost* VFormObject::GetEntryHost() const { return fContext.GetInputContext(); }

// --- Settings ---

void VFormObject::SetHidden(bool hidden, bool silent, const VFormObjectRef*) {
  if (fRecord.isHidden == hidden) return;
  fRecord.isHidden = hidden;
  // A silent change is only stored: no redrawing and no OnHiddenChanged.
  if (silent) return;
  if (!IsDrawnByRow()) fNeedsRedraw = true;
  OnHiddenChanged(hidden);
}

template <class Value>
void VFormObject::ChangeSetting(Value& stored, Value value) {
  if (stored == value) return;
  // MarkDirty runs while the record still has the old value; an equal value never gets this far
  // and causes no redrawing.
  MarkDirty();
  stored = value;
}

void VFormObject::SetJustification(int16_t justification, const VFormObjectRef*) {
  if (TextRecord* text = AsTextRecord(&fRecord))
    ChangeSetting(text->text.justification, justification);
}

int16_t VFormObject::GetJustification(const VFormObjectRef*) {
  const TextRecord* text = AsTextRecord(&fRecord);
  return text ? text->text.justification : int16_t{kJustOfSystem};
}

void VFormObject::SetFontNumber(int16_t font, const VFormObjectRef*) {
  if (TextRecord* text = AsTextRecord(&fRecord)) ChangeSetting(text->text.font, font);
}

void VFormObject::SetFontSize(int16_t size, const VFormObjectRef*) {
  if (TextRecord* text = AsTextRecord(&fRecord)) ChangeSetting(text->text.size, size);
}

void VFormObject::SetFontStyle(uint8_t face, const VFormObjectRef*) {
  if (TextRecord* text = AsTextRecord(&fRecord)) ChangeSetting(text->text.face, face);
}

void VFormObject::SetColours(int32_t fore, int32_t, int32_t back, int32_t, const VFormObjectRef*) {
  if (TextRecord* text = AsTextRecord(&fRecord)) {
    ChangeSetting(text->text.foreColour, fore);
    ChangeSetting(text->text.backColour, back);
  } else if (ShapeRecord* shape = AsShapeRecord(&fRecord)) {
    ChangeSetting(shape->foreColour, fore);
    ChangeSetting(shape->backColour, back);
  }
}

VI_Handler& VFormObject::GetLookHandler() const {
  return fRecord.look ? *fRecord.look : LookManager().GetCurrentHandler();
}

DisplayAttributes* VFormObject::GetOrCreateEditHandle(bool create) {
  ControlRecord* control = AsControlRecord(&fRecord);
  if (!control) return nullptr;
  // The attributes are made with their defaults inside the record, and the pointer leads into it:
  // it is good only as long as that entry exists.
  if (!control->entry && create) control->entry.emplace();
  return control->entry ? &*control->entry : nullptr;
}

void VFormObject::SetScript(int32_t script) {
  if (ControlRecord* control = AsControlRecord(&fRecord)) control->script = script;
  if (ListBoxRecord* list = AsListBoxRecord(&fRecord)) list->script = script;
  // The converter is replaced before the editor takes its character set from it. A negative script
  // counts as 0 here, while OnScriptChanged gets the number as it came.
  fConverter = GetIntlMgr(std::max(script, 0));
  if (VFrameTextEdit* editor = GetEditFrame()) editor->SetCharSet(fConverter->GetScript());
  OnScriptChanged(script);
}

int32_t VFormObject::GetTextEncoding() const {
  return static_cast<int32_t>(fConverter->GetTextEncoding());
}

bool VFormObject::IsSplitter(bool* vertical) const {
  const ActiveObjectRecord* active = AsActiveRecord(&fRecord);
  if (!active) return false;
  const Rect& bounds = fRecord.bounds;
  // Set for any active object, even when the answer is false, and left untouched for others. An
  // area 4 wide and 200 high is vertical; a square isn't.
  if (vertical) *vertical = bounds.bottom - bounds.top > bounds.right - bounds.left;
  return active->displayType == kSplitterDisplay ||
         (active->standardAction == kSplitterAction && CanSplit());
}

bool VFormObject::MatchesReference(const VFormObjectRef* reference) {
  if (!reference) return false;
  if (reference->HasNamePattern())
    return CompareKeyStrings(fRecord.name, reference->GetName()) == kTextsEqual;
  const DataDesignation& data = reference->GetData();
  // Without the test for kNothing, a reference to no data could match objects that show none.
  return data.kind != DataDesignation::kNothing && data == GetDesignation();
}

bool VFormObject::IsPluginArea() const { return IsPluginAreaObject(fRecord); }

bool VFormObject::IsEnterableKind() {
  // Relies on the order of the enumeration: a kind added after kListBoxObject counts as enterable
  // without a change here.
  return fRecord.kind == kFieldObject || fRecord.kind == kActiveObject ||
         fRecord.kind == kSubformObject || fRecord.kind >= kListBoxObject;
}

std::bitset<256> VFormObject::GetKeySet() {
  std::bitset<256> keys;
  for (KeyCharacter key : {kTabCharacter, kReturnCharacter, kEnterCharacter}) keys.set(key);
  return keys;
}

// --- Drawing ---

void VFormObject::Draw(VPainter*, bool) {
  // The answer doesn't matter here, as drawing follows in any case.
  if (AsTextRecord(&fRecord)) RefreshTextReferences();
  DrawStoredObject(*this);
}

// Texts that refer to data show what that is now. True: that has changed.
bool VFormObject::RefreshTextReferences() {
  if (fSourceText.empty()) return false;
  VDBTableContext* records = fContext.GetTableContext();
  std::string text = SubstituteTextReferences(fSourceText, fContext.GetTable(),
                                              records ? records->GetRecordBuffer() : nullptr);
  // Not null, since the constructor fills fSourceText for text records only.
  TextRecord& record = *AsTextRecord(&fRecord);
  if (record.characters == text) return false;
  record.characters = std::move(text);
  return true;
}

bool VFormObject::RefreshValue(bool) {
  if (!RefreshTextReferences()) return false;
  InvalidateVisible(false);
  return true;
}

// --- Methods ---

int16_t VFormObject::GetMethodId() {
  const ControlRecord* control = AsControlRecord(&fRecord);
  return control ? control->objectMethod : int16_t{0};
}

uint64_t VFormObject::GetEventMask() {
  const ControlRecord* control = AsControlRecord(&fRecord);
  return control && control->objectMethod ? control->eventMask : 0;
}

EnabledEvent VFormObject::IsEventEnabled(int32_t event) {
  return EventInMask(GetEventMask(), event);
}

bool VFormObject::AsksForEvent() {
  const int16_t method = GetMethodId();
  // Loaded at first need and kept; RunObjectMethod uses the same copy.
  if (!fMethod && method != 0) fMethod = LoadCodeToRun(method);
  if (!fMethod) return false;
  return std::ranges::any_of(fMethod->lines, [](const OwnedHandle& line) {
    TokenRecord token;
    int32_t offset = 0;
    // The offset moves through the tokens of one line and starts again at 0 for the next. A line
    // has to close with kEndOfLine, which alone ends a search without a match.
    do {
      ReadNextToken(line.get(), token, offset);
      const CommandNumber command{token.number};
      if (token.kind == kCommandToken &&
          (command == kFormEventCommand || command == kInHeaderEventCommand))
        return true;
    } while (token.kind != kEndOfLine);
    return false;
  });
}

int32_t VFormObject::RunObjectMethod(int32_t event) {
  const int16_t method = GetMethodId();
  const EnabledEvent enabled = EventInMask(GetEventMask(), event);
  if (method == 0 || !enabled) return 0;
  if (!fMethod) fMethod = LoadCodeToRun(method);
  // The method is told the effective event from the mask check, not the number that came in.
  return fMethod ? RunCode(fMethod, method, fRecord.name, enabled.effective) : 0;
}

// The object may go while it runs; the code is the caller's and stays.
int32_t VFormObject::RunCode(Counted<MethodCode> code, int16_t id, PView name, int32_t event) {
  MethodParameters parameters;
  // These three events get no parameter slots and so answer 0, whatever the method does.
  const bool asksForAnswer =
      event != kEventLoad && event != kEventValidate && event != kEventUnload;
  VDBTableContext* records = fContext.GetTableContext();
  // PopCodeDescriptor has to take this off again after the run, so no return may come between
  // them.
  PushScriptDescriptor(fContext.GetTableReference(), fContext.GetFormId(), id, name);
  const LoggedCall logged(
      gDebugLogIsOn, "obj",
      gDebugLogIsOn ? std::string(name) + "; event: " + NameOfFormEvent(event) : std::string());
  RunMethod(code, {.records = records,
                   .table = fContext.GetTableNumber(),
                   .form = &fContext,
                   .object = this,
                   .formEvent = static_cast<uint8_t>(event),
                   .parameters = SlotsOf(asksForAnswer ? &parameters : nullptr)});
  // From here on only locals are used, as the run may have destroyed the object.
  PopCodeDescriptor();
  return asksForAnswer ? ValueToLongint(parameters.slots[0]) : 0;
}

int32_t VFormObject::CallObjectMethod(int32_t event, Preparation preparation) {
  // Without a host there is no preparation, no method runs and the answer is 0.
  EntryHost* host = GetEntryHost();
  if (!host) return 0;
  VDBTableContext* records = host->Context().GetTableContext();
  RecordBuffer* buffer = records ? records->GetRecordBuffer() : nullptr;
  if (buffer && preparation == Preparation::kClearFieldMarks) ClearFormChangeBits(*buffer);
  if (records && preparation == Preparation::kResetModifiedFlags) {
    // An object that shows a field resets the flags of that field's table and buffer, which
    // needn't be the form's; others use the form's table and the host's current record.
    const FieldInfo info = GetFieldInfo();
    host->ResetModifiedFlags(info ? info.definition : fContext.GetTable(),
                             info ? info.buffer : buffer);
  }
  // The preparation comes before this, so that it can't wipe out changes made during the event.
  // Nothing of the object is used afterwards, since the call may end it.
  return host->ExecuteEvent(event, this, &fContext);
}

// --- Kinds ---

void RegisterFormObjectKind(FormObjectKind kind, FormObjectMaker make) {
  AllMakers().byKind[kind] = make;
}

void RegisterDisplayType(DisplayType type, FormObjectMaker make) {
  AllMakers().byDisplayType[type] = make;
}

std::unique_ptr<VFormObject> MakeFormObject(VFormContext& context, FormObjectRecord& record,
                                            int32_t part) {
  // The display type goes before the kind: an active object whose type has no maker gets that of
  // its kind, and if that is missing too, it becomes a plain VFormObject.
  FormObjectMaker make = nullptr;
  if (const ActiveObjectRecord* active = AsActiveRecord(&record))
    make = Find(AllMakers().byDisplayType, active->displayType);
  if (!make) make = Find(AllMakers().byKind, record.kind);
  return make ? make(context, record, part) : std::make_unique<VFormObject>(context, record, part);
}

}  // namespace zv
