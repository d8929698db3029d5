#include "plugins/services/services.h"

#include <algorithm>
#include <string>
#include <vector>

#include "data/records/selection_arrays.h"
#include "data/structure/method_list.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/expression.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/stack_guard.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_text.h"
#include "lang/values/given_value.h"
#include "net/link/keep_alive.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/text_edit.h"
#include "plugins/services/command_run.h"
#include "plugins/services/external_code.h"
#include "plugins/services/table_service.h"
#include "resources/lang/statistics_commands.h"
#include "resources/lang/variable_commands.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// --- Lines of code ---

// What a plug-in lets run stands on the call stack under its own name, and doesn't see the local
// variables of the method that called the plug-in.
class PluginCode {
 public:
  PluginCode() : fUser(CurrentTaskUser()) {
    if (fUser) fCallersLocals = std::exchange(fUser->localVariables, fLocals.get());
    PushCallbackDescriptor();
  }
  ~PluginCode() {
    PopCodeDescriptor();
    if (fUser) fUser->localVariables = fCallersLocals;
  }
  PluginCode(const PluginCode&) = delete;
  PluginCode& operator=(const PluginCode&) = delete;

 private:
  TaskUser* const fUser;
  const Counted<VZvVariables> fLocals = MakeCounted<VZvVariables>();
  VZvVariables* fCallersLocals = nullptr;
};

StatementContext ContextOfPlugin() {
  if (const StatementContext* running = CurrentStatement()) return *running;
  StatementContext context;
  if (const TaskUser* user = CurrentTaskUser()) context.table = user->defaultTable;
  return context;
}

void Execute(Call& call, Handle line) {
  BeginLanguageWork();
  {
    const PluginCode code;
    Formula(line).Execute(ContextOfPlugin());
  }
  EndLanguageWork(call);
}

void Evaluate(Call& call, Handle line) {
  OwnedValue value;
  BeginLanguageWork();
  {
    const PluginCode code;
    value = ExecuteFormula(line, ContextOfPlugin());
  }
  EndLanguageWork(call);
  GiveValue(std::move(value), *AtAddress<TypedValue>(call.long1));
}

// Null: the line is too long, or there is no memory for it.
OwnedHandle TokensOfGivenText(const Call& call, TextEscapes escapes) {
  const Handle text = HandleOfCall(call);
  OwnedHandle tokens = IsHandleValid(text) ? NewTokenStream() : nullptr;
  const bool isRead =
      tokens && TokenizeLine(ContextOfPlugin().Table(), tokens.get(),
                             {*text, static_cast<size_t>(GetHandleSize(text))}, escapes);
  return isRead ? std::move(tokens) : nullptr;
}

template <void (*kRun)(Call& call, Handle line)>
void RunText(Call& call, int16_t) {
  const OwnedHandle tokens = TokensOfGivenText(call, TextEscapes::kNone);
  tokens ? kRun(call, tokens.get()) : void(call.error = kNotAStatementError);
}

template <void (*kRun)(Call& call, Handle line)>
void RunTokens(Call& call, int16_t) {
  const ExternalLine line = ReadExternalLine(HandleOfCall(call));
  call.error = line.error;
  if (line.tokens) kRun(call, line.tokens.get());
}

void TextToTokens(Call& call, int16_t) {
  const OwnedHandle tokens = TokensOfGivenText(call, TextEscapes::kRead);
  call.long1 = tokens ? GiveAway(MakeExternalLine(tokens.get())) : 0;
}

// --- Tokens as texts ---

// Empty after an error.
std::string TextOfTokens(Call& call) {
  const ExternalLine line = ReadExternalLine(AtAddress<char*>(call.long1));
  call.error = line.error;
  return line.tokens ? TokensToText({}, line.tokens.get()).text : std::string();
}

void TokensToHandle(Call& call, int16_t) {
  call.handle = 0;
  const std::string text = TextOfTokens(call);
  if (call.error != 0) return;
  call.handle = reinterpret_cast<intptr_t>(NewHandleOf(text.c_str(), text.size() + 1));
  if (!call.handle) call.error = kZvNoMemory;
}

void TokensToEditor(Call& call, int16_t) {
  constexpr Rect kPlace{.top = 10, .left = 5, .bottom = 50, .right = 50};
  const std::string text = TextOfTokens(call);
  TextFont(gSettings.interfaceFont);
  TextSize(gSettings.interfaceFontSize);
  TextFace(0);
  const TEHandle editor = TENew(&kPlace, &kPlace);
  if (editor) TEInsert(text.data(), static_cast<int32_t>(text.size()), editor);
  call.handle = reinterpret_cast<intptr_t>(editor);
}

// --- Methods ---

// The parameters stay the plug-in's: the method gets copies.
MethodParameters ParametersOfCall(const Call& call) {
  MethodParameters parameters;
  const Handle values = HandleOfCall(call);
  if (!IsHandleValid(values)) return parameters;
  const auto there = static_cast<intptr_t>(GetHandleSize(values) / sizeof(TypedValue));
  for (intptr_t i = 1; i <= call.long2 && i < there; ++i) {
    TypedValue& value = HPtr<TypedValue>(values)[i];
    parameters.slots.push_back(IsSoundValue(value) ? OwnedValue::CopyOf(value) : OwnedValue());
  }
  return parameters;
}

void CallMethod(Call& call, int16_t) {
  if (call.long1 < 1 || call.long1 > std::ssize(ProjectMethods())) {
    call.error = kNoSuchMethodError;
    return;
  }
  MethodParameters parameters = ParametersOfCall(call);
  BeginLanguageWork();
  if (HasStackFor(kMethodStack)) {
    StatementContext context = ContextOfPlugin();
    context.parameters = parameters.slots;
    const PluginCode code;
    RunProjectMethod(static_cast<int16_t>(call.long1), context);
  }
  EndLanguageWork(call);
  const Handle values = HandleOfCall(call);
  if (IsHandleValid(values) && GetHandleSize(values) >= Size{sizeof(TypedValue)})
    GiveValue(std::move(parameters.slots[0]), *HPtr<TypedValue>(values));
}

void FindMethodId(Call& call, int16_t) {
  const int16_t method = FindProjectMethodByName(PView(call.text), MethodsFound::kAll);
  call.long1 = method ? int16_t{ProjectMethods()[method - 1].codeId} : 0;
}

void TellMethodName(Call& call, int16_t) {
  constexpr int32_t kNameBytes = 81;
  const int16_t method = FindProjectMethodIndexById(call.shortArg3);
  PBuffer(call.name, kNameBytes).Assign(method ? ProjectMethods()[method - 1].name : PStr<31>());
}

// Element 0 of both lists is empty.
void ListMethods(Call& call, int16_t) {
  ByteWriter names, ids;
  constexpr int16_t kNameWidth = 32;
  names.U16(kNameWidth);
  names.PStringSlot({}, kNameWidth);
  ids.U16(0);
  call.long2 = 0;
  for (const MethodRecord& method : ProjectMethods()) {
    if (!IsModuleObjectVisible(kCodeType, method.codeId)) continue;
    names.PStringSlot(method.name.View(), kNameWidth);
    ids.U16(static_cast<uint16_t>(int16_t{method.codeId}));
    ++call.long2;
  }
  OwnedHandle nameList(NewHandleOf(names.Data(), names.Size()));
  OwnedHandle idList(NewHandleOf(ids.Data(), ids.Size()));
  if (!nameList || !idList) {
    call.error = kZvNoMemory;
    call.handle = call.long1 = call.long2 = 0;
    return;
  }
  call.handle = GiveAway(std::move(nameList));
  call.long1 = GiveAway(std::move(idList));
}

// --- Commands ---

void CountField(Call& call, int16_t) {
  call.real = 0;
  const auto command = static_cast<CommandNumber>(call.long1);
  if (command != kSumCommand && command != kAverageCommand && command != kMaximumCommand &&
      command != kMinimumCommand)
    return;
  CommandArgument field;
  field.kind = CommandArgument::kField;
  field.field = {.field = call.shortArg2, .table = call.shortArg1};
  call.real = ValueToReal(RunCommand(command, {&field, 1}));
}

void MakePointer(Call& call, int16_t) {
  call.handle = 0;
  if (call.shortArg1 == 0) {
    CommandArgument name;
    SetValueFromText(PView(call.text).substr(0, 31), name.value);
    OwnedValue pointer = RunCommand(kPointerToVariableCommand, {&name, 1});
    ClearValue(name.value);
    if (pointer.type == kZvPointer)
      call.handle = reinterpret_cast<intptr_t>(std::exchange(pointer.pointer, nullptr));
    return;
  }
  PollServer();
  const TableDefinition definition = GetTable(call.shortArg1);
  if (!definition) {
    call.error = kZvNoSuchTable;
  } else if (call.shortArg2 != 0 && !definition.HasField(call.shortArg2)) {
    call.error = kZvNoSuchField;
  } else {
    ZvPointer pointer{};
    pointer.element = kNoElement;
    pointer.field = {.field = call.shortArg2, .table = call.shortArg1};
    call.handle = reinterpret_cast<intptr_t>(NewHandleOf(&pointer, sizeof pointer));
  }
}

// Fields of a range of the selection into variables.
void FieldsToVariables(Call& call, int16_t) {
  const Handle given = HandleOfCall(call);
  if (!IsHandleValid(given)) return;
  const auto there = static_cast<intptr_t>(GetHandleSize(given) / sizeof(ZvFieldToVariable));
  const std::span fields(HPtr<const ZvFieldToVariable>(given),
                         static_cast<size_t>(std::clamp<intptr_t>(call.long3, 0, there)));
  if (fields.empty()) return;
  ACVCritArray arrays(fields[0].table);
  for (const ZvFieldToVariable& field : fields) {
    if (!GetTable(field.table).HasField(field.field)) {
      call.error = kZvNoSuchField;
      return;
    }
    const VariableRef variable{.name = PView(field.name).substr(0, sizeof field.name - 1),
                               .element = field.element,
                               .scope = field.scope};
    arrays.AddVariableEntry(variable, field.table, field.field);
  }
  BeginLanguageWork();
  arrays.SelectionToArrays(static_cast<int32_t>(call.long1) - 1,
                           static_cast<int32_t>(call.long2) - 1, ACVCritArray::kSilent);
  EndLanguageWork(call);
}

constexpr HostService kServices[] = {
    {kZvExecuteText, RunText<Execute>, true},
    {kZvEvaluateText, RunText<Evaluate>, true},
    {kZvExecuteTokens, RunTokens<Execute>},
    {kZvEvaluateTokens, RunTokens<Evaluate>},
    {kZvTextToTokens, TextToTokens},
    {kZvTokensToEditor, TokensToEditor},
    {kZvTokensToText, TokensToHandle},
    {kZvSwapTokens, [](Call& call, int16_t) { call.error = SwapExternalLine(HandleOfCall(call)); }},

    {kZvCallMethod, CallMethod},
    {kZvMethodId, FindMethodId},
    {kZvMethodName, TellMethodName},
    {kZvMethodList, ListMethods},

    {kZvCountField, CountField},
    {kZvMakePointer, MakePointer},
    {kZvFieldsToVariables, FieldsToVariables, true},
};

}  // namespace

void InstallCodeServices() { RegisterHostServices(kServices); }

}  // namespace zv
