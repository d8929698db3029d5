#include "toolbox/controls/bridge/engine.h"

#include <utility>

#include "toolbox/controls/bridge/engine_values.h"
#include "toolbox/controls/bridge/host_call.h"
#include "toolbox/core/value_text.h"
#include "toolbox/system/files/design_resource_file.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/mac_resource_file.h"

namespace zv::VEngine {
namespace {

struct Engine {
  std::unique_ptr<VMacResFile> hostFile, sharedFile;
  std::unique_ptr<VDesignResFile> designFile;
  uint32_t hostFlags = 0;
};
Engine* gEngine = nullptr;  // null: the toolbox isn't running

enum HostFlag : uint32_t {
  kAsksForFolder = 1u << 26,  // of a database that has one of its own
  kKeepsUntyped = 1u << 27,
};
bool HasHostFlag(HostFlag flag) { return gEngine && (gEngine->hostFlags & flag); }

// One call about tables and fields.
struct TableCall : HostCall {
  TableCall(int16_t table, int16_t field, Numbering numbering) {
    shortArg1 = table;
    shortArg2 = field;
    long4 = numbering == kShownStructure ? intptr_t{kZvShownStructure} : 0;
  }
};

int32_t AskNumber(int16_t selector) {
  HostCall call;
  call.Do(selector);
  return static_cast<int32_t>(call.long1);
}

void AskText(int16_t selector, VString& text) {
  HostCall call;
  call.Do(selector);
  text.FromPString(call.text);
}

PStr<255> AsPString(const VString* text) {
  PStr<255> bytes;
  if (text) text->ToPString(bytes);
  return bytes;
}

intptr_t AddressOf(const PStr<255>& text) { return reinterpret_cast<intptr_t>(text.bytes); }

// --- Names of variables ---

enum class Scope { kNone, kProcess, kInterprocess };

// Takes the prefix off.
Scope SplitVariableScope(VString& name, NameScope scope) {
  constexpr UniChar kDiamond = 0x25CA;
  switch (scope) {
    case NameScope::kProcess: return Scope::kProcess;
    case NameScope::kInterprocess: return Scope::kInterprocess;
    case NameScope::kByPrefix: break;
  }
  if (name.RemovePrefixChar(kDiamond)) return Scope::kInterprocess;
  if (name.GetCharAt(1) == u'<' && name.GetCharAt(2) == u'>') {
    name.Remove(1, 2);
    return Scope::kInterprocess;
  }
  return name.GetCharAt(1) == u'$' ? Scope::kNone : Scope::kProcess;
}

struct VariableCall : HostCall {
  VariableCall(const VString& variable, NameScope nameScope) {
    VStr<255> bare;
    bare = variable;
    scope = SplitVariableScope(bare, nameScope);
    bare.ToPString(Text());
  }
  // Of the two services the one for the name.
  bool DoFor(int16_t process, int16_t interprocess) {
    return scope != Scope::kNone && Do(scope == Scope::kProcess ? process : interprocess);
  }
  Scope scope;
};

}  // namespace

void Refresh() {
  HostCall call;
  const bool known = call.Do(kZvHostInformation);
  const int16_t file = known ? static_cast<int16_t>(call.long5) : CurResFile();
  Forget();
  gEngine =
      new Engine{std::make_unique<VMacResFile>(file), nullptr, std::make_unique<VDesignResFile>(),
                 known ? static_cast<uint32_t>(call.long1) : 0};
  gEngine->hostFile->SetSearchChain(true);
}

void Forget() { delete std::exchange(gEngine, nullptr); }

VMacResFile* GetHostResFile() { return gEngine ? gEngine->hostFile.get() : nullptr; }
VDesignResFile* GetDesignResFile() { return gEngine ? gEngine->designFile.get() : nullptr; }

VMacResFile* OpenSharedResFile() {
  HostCall call;
  call.flag1 = 1;
  call.Do(kZvOpenPreferences);
  if (!call.long1 || !gEngine) return nullptr;
  gEngine->sharedFile = std::make_unique<VMacResFile>(static_cast<int16_t>(call.long1));
  return gEngine->sharedFile.get();
}

void CloseSharedResFile() {
  if (gEngine) gEngine->sharedFile.reset();
  HostCall call;
  call.Do(kZvOpenPreferences);
}

bool KeepsUntypedValues() { return HasHostFlag(kKeepsUntyped); }

int16_t CountTables(Numbering numbering) {
  TableCall call(0, 0, numbering);
  call.Do(kZvCountTables);
  return static_cast<int16_t>(call.long1);
}

int16_t CountTableFields(int16_t table, Numbering numbering) {
  TableCall call(table, 0, numbering);
  call.Do(kZvCountFields);
  return static_cast<int16_t>(call.long1);
}

int16_t GetFieldInfo(int16_t table, int16_t field, Numbering numbering) {
  if (!table || !field) return kNoField;
  TableCall call(table, field, numbering);
  return call.Do(kZvFieldInfo) ? static_cast<int16_t>(call.long1) : kNoField;
}

void GetTableName(VString& name, int16_t table, Numbering numbering) {
  TableCall call(table, 0, numbering);
  name.FromPString(call.Do(kZvTableInfo) ? PView(call.text) : PView());
}

void GetFieldName(VString& name, int16_t table, int16_t field, Numbering numbering) {
  TableCall call(table, field, numbering);
  name.FromPString(call.Do(kZvFieldInfo) ? PView(call.text) : PView());
}

void GetFieldLabel(VString& label, int16_t table, int16_t field, Numbering numbering) {
  TableCall tableCall(table, 0, numbering), fieldCall(table, field, numbering);
  label.Clear();
  if (!tableCall.Do(kZvTableInfo) || !fieldCall.Do(kZvFieldInfo)) return;
  label.AppendChar('[');
  label.AppendPString(tableCall.text);
  label.AppendChar(']');
  label.AppendPString(fieldCall.text);
}

void FindField(const VString& name, int16_t& table, int16_t& field, Numbering numbering) {
  TableCall call(0, 0, numbering);
  VStr<80> text;
  text = name;
  text.ToPString(call.Text());
  const bool found = call.Do(kZvFindField);
  table = found ? call.shortArg1 : int16_t{0};
  field = found ? call.shortArg2 : int16_t{0};
}

int16_t FindTable(const VString& name, Numbering numbering) {
  VStr<80> bracketed;
  bracketed.AppendChar('[');
  bracketed.AppendString(name);
  bracketed.AppendChar(']');
  int16_t table, field;
  FindField(bracketed, table, field, numbering);
  return table;
}

bool MapFieldNumber(int16_t& table, int16_t& field) {
  if (!AskNumber(kZvHasTitles)) return true;
  TableCall call(table, field, kRealStructure);
  const bool done = call.Do(kZvShownFieldToReal);
  table = call.shortArg1;
  field = call.shortArg2;
  return done;
}

void CreateRecord(int16_t table) { TableCall(table, 0, kRealStructure).Do(kZvCreateRecord); }
void StoreRecord(int16_t table) { TableCall(table, 0, kRealStructure).Do(kZvStoreRecord); }

int16_t GotoTableRecord(int16_t table, int32_t position, bool loads, bool follows) {
  TableCall call(table, 0, kRealStructure);
  call.longArg0 = position - 1;
  call.flag1 = loads;
  call.flag2 = follows;
  call.Do(kZvGoToPosition);
  return call.error;
}

int32_t GetTableValue(int16_t table) {
  TableCall call(table, 0, kRealStructure);
  call.Do(kZvCountSelection);
  return static_cast<int32_t>(call.long1);
}

int32_t GetTableValue2(int16_t table, int16_t field) {
  TableCall call(table, field, kRealStructure);
  call.Do(kZvCountSubrecords);
  return static_cast<int32_t>(call.long1);
}

std::unique_ptr<VValue> GetFieldValue(int16_t table, int16_t field, Numbering numbering) {
  TableCall call(table, field, numbering);
  return call.Do(kZvReadField) ? ValueFromFieldBlock(call) : nullptr;
}

std::unique_ptr<VValue> GetFieldValueAt(int16_t table, int16_t field, int32_t subfield,
                                        int32_t subrecord, Numbering numbering) {
  TableCall call(table, field, numbering);
  call.long1 = subfield;
  call.long2 = subrecord;
  return call.Do(kZvReadSubfield) ? ValueFromFieldBlock(call) : nullptr;
}

bool SetFieldValue(const VValue& value, int16_t table, int16_t field, Numbering numbering) {
  TableCall call(table, field, numbering);
  return ValueToFieldBlock(value, GetFieldInfo(table, field, numbering), call) &&
         call.Do(kZvWriteField);
}

std::unique_ptr<VValue> GetVariableByName(const VString& name, NameScope scope) {
  VariableCall call(name, scope);
  TypedValue record{};
  record.type = kZvUndefined;
  call.SetHandle(&record);
  if (!call.DoFor(kZvReadVariable, kZvReadInterprocess)) return nullptr;
  auto value = ValueFromEngine(record);
  ReleaseValue(record);
  return value;
}

bool SetVariableByName(const VValue& value, const VString& name, NameScope scope, bool replaces) {
  VariableCall call(name, scope);
  TypedValue record;
  if (call.scope == Scope::kNone || !ValueToVariable(value, record)) return false;
  call.SetHandle(&record);
  call.flag3 = replaces;
  return call.DoFor(kZvWriteVariable, kZvWriteInterprocess);
}

void RedrawVariable(const VString& name, NameScope scope) {
  VariableCall call(name, scope);
  if (call.scope == Scope::kNone) return;
  call.long1 = call.scope == Scope::kInterprocess;
  call.Do(kZvGoToObject);
}

std::unique_ptr<VValue> EvaluateToValue(const VString& formula) {
  const OwnedHandle text = TextHandleFromString(formula);
  constexpr uint8_t kAnyType = 255;
  TypedValue record{};
  record.type = kAnyType;
  HostCall call;
  call.SetHandle(text.get());
  call.long1 = reinterpret_cast<intptr_t>(&record);
  if (!text || !call.Do(kZvEvaluateText)) return nullptr;
  auto value = ValueFromEngine(record);
  ReleaseValue(record);
  return value ? std::move(value) : MakeNullValue();
}

void ReleaseValue(TypedValue& record) {
  HostCall call;
  call.long1 = reinterpret_cast<intptr_t>(&record);
  call.Do(kZvReleaseValue);
}

void Yield(int32_t count) {
  HostCall call;
  if (count < 1) call.Do(kZvYield);
  for (; count > 0; --count) call.Do(kZvYieldIfDue);
}

void DelayProcess(int32_t ticks, ProcessNumber process) {
  HostCall call;
  call.long1 = process ? process : GetCurrentProcess();
  call.long2 = ticks;
  call.Do(kZvDelayProcess);
}

ProcessNumber GetCurrentProcess() { return AskNumber(kZvCurrentProcess); }

int32_t GetFreeStackBytes(int32_t minimum) {
  HostCall call;
  call.long1 = minimum;
  call.Do(kZvFreeStack);
  return static_cast<int32_t>(call.long2);
}

void PostEvent(VObject* event, ProcessNumber process) {
  HostCall call;
  call.SetHandle(event);
  call.long1 = process;
  call.Do(kZvPostEvent);
}

VObject* GetCurrentEvent() {
  HostCall call;
  call.Do(kZvCurrentEvent);
  return reinterpret_cast<VObject*>(call.handle);
}

ProcessNumber GetKeyEventProcess() { return AskNumber(kZvKeyEventProcess); }

void BeginSystemDialog() { HostCall().Do(kZvBeginSystemDialog); }
void EndSystemDialog() { HostCall().Do(kZvEndSystemDialog); }

void Alert(const VString& text) {
  const PStr<255> bytes = AsPString(&text);
  HostCall call;
  call.long1 = AddressOf(bytes);
  call.Do(kZvAlert);
}

bool AlertOK(const VString& question) {
  const PStr<255> bytes = AsPString(&question);
  HostCall call;
  call.long1 = AddressOf(bytes);
  return call.Do(kZvConfirm) && call.long2 == 1;
}

bool AlertOKFromResource(ResourceSource& file, int16_t list, int16_t item) {
  VStr<255> question;
  file.GetString(question, list, item);
  return !question.IsEmpty() && AlertOK(question);
}

bool RequestText(const TextRequest& request, VValue& value) {
  VStr<255> shown;
  if (request.showsValue) value.GetString(shown);
  const PStr<255> prompt = AsPString(&request.prompt), text = AsPString(&shown);
  const PStr<255> confirm = AsPString(request.confirmTitle);
  const PStr<255> cancel = AsPString(request.cancelTitle);
  HostCall call;
  call.long1 = AddressOf(prompt);
  call.long2 = AddressOf(text);
  call.long3 = AddressOf(confirm);
  call.long4 = AddressOf(cancel);
  if (!call.Do(kZvRequest) || !call.flag1) return false;
  shown.FromPString(text.bytes);
  value.FromString(shown);
  return true;
}

void ShowTip(const VString& text, const Rect& area, const Point* point) {
  HostCall call;
  call.long1 = reinterpret_cast<intptr_t>(&area);
  text.ToPString(call.Name());
  if (point) {
    call.long2 = "WHER"_4;
    call.long3 = point->h;
    call.long4 = point->v;
  }
  call.Do(kZvShowTip);
}

void SetMenuEnableBits(int32_t bits, const VString& undo, const VString& redo) {
  HostCall call;
  call.long1 = bits;
  undo.ToPString(call.Text());
  redo.ToPString(call.Name());
  call.Do(kZvEnableMenus);
}

void SetNextWindowClass(HostWindowClass windowClass) {
  HostCall call;
  call.long1 = windowClass;
  call.Do(kZvWindowClass);
}

void SetWindowState(WindowRef window, bool active) {
  HostCall call;
  call.SetHandle(window);
  call.flag1 = active;
  call.Do(kZvSetWindowState);
}

int16_t GetHostState() { return static_cast<int8_t>(AskNumber(kZvLook)); }

void GetToolBarInfo(bool& isShown, int32_t& height) {
  HostCall call;
  call.Do(kZvToolBarInfo);
  isShown = call.long1 != 0;
  height = static_cast<int32_t>(call.long2);
}

int16_t GetCurrentUserId() { return static_cast<int16_t>(AskNumber(kZvUserId)); }
void GetCurrentUserName(VString& name) { AskText(kZvUserName, name); }

VObject* GetHostItem(int32_t kind, bool creates) {
  HostCall call;
  call.long1 = kind;
  call.long2 = creates;
  call.Do(kZvPlace);
  return reinterpret_cast<VObject*>(call.handle);
}

std::unique_ptr<VFolder> GetHostFolder() {
  char path[1024] = {};
  HostCall call;
  call.long2 = "PATH"_4;
  call.SetHandle(path);
  call.long4 = sizeof path;
  call.Do(kZvPreferencesFile);
  path[sizeof path - 1] = 0;
  return std::make_unique<VFolder>(PView(path));
}

void GetHostPath(VString& path) { AskText(kZvDatabasePath, path); }

void GetHostFolderPath(VString& path) {
  AskText(HasHostFlag(kAsksForFolder) ? kZvDatabaseFolder : kZvDatabasePath, path);
  path.KeepSubString(1, path.FindUniChar(u':', path.GetLength(), true));
}

bool IsFullPath(const VString& path) { return path.FindUniChar(u':') != 0; }

bool UsePrintSession(bool waits, bool& owned) {
  const ProcessNumber process = GetCurrentProcess();
  const ProcessNumber before = AskNumber(waits ? kZvWaitForPrintSession : kZvTryPrintSession);
  owned = before == process && (waits || before != 0);
  return waits ? !owned : before == 0;
}

void ReleasePrintSession() { HostCall().Do(kZvReleasePrintSession); }

int32_t ParseTime(const VString& text) {
  HostCall call;
  call.long1 = kZvTime;
  text.ToPString(call.Name());
  call.Do(kZvParseValue);
  return static_cast<int32_t>(call.long5);
}

void FormatReal(double value, const VString& format, VString& text) {
  HostCall call;
  call.long1 = kZvReal;
  call.real = value;
  format.ToPString(call.Name());
  call.Do(kZvFormatValue);
  text.FromPString(call.name);
}

void GetDefaultCentury(int32_t& pivot, int32_t& century) {
  HostCall call;
  const bool known = call.Do(kZvCentury);
  const int32_t first = FirstYearOfTwoDigits();
  pivot = known ? static_cast<int32_t>(call.long1) : first % 100;
  century = known ? static_cast<int32_t>(call.long2) : first / 100;
}

int16_t MeasureTextLines(const VString& text, int32_t lineWidth, int16_t& height, int16_t& width) {
  height = width = 0;
  if (text.IsEmpty()) return 0;
  const OwnedHandle characters = TextHandleFromString(text);
  if (!characters) return 0;
  HostCall call;
  call.SetValueHandle(characters.get(), GetHandleSize(characters.get()));
  call.long1 = lineWidth;
  if (!call.Do(kZvMeasureText)) return 0;
  height = call.shortArg1;
  width = call.shortArg2;
  return static_cast<int16_t>(call.longArg0);
}

bool IsEnvironmentMode2() {
  HostCall call;
  call.long1 = -1;
  return call.Do(kZvEnvironment) && call.long1 == 2;
}

}  // namespace zv::VEngine
