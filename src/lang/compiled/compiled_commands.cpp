// Commands that compiled code calls, its own and those of plug-ins. They take their arguments as an
// interpreted line gives them, so that their syntax is tested, and errors are told, in one place.
#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <unordered_map>

#include "lang/compiled/compiled_operators.h"
#include "lang/compiled/compiled_run.h"
#include "lang/compiled/routine_groups.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/run/command_call.h"
#include "lang/interp/run/expression_parser.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/plugin_call.h"
#include "lang/interp/run/prepared_code.h"
#include "lang/interp/values/field_value.h"
#include "lang/tokens/command_syntax.h"
#include "net/link/process_status.h"
#include "shell/base/debug_log.h"
#include "toolbox/core/value_text.h"
#include "zvcode.h"

namespace zv {
namespace {

struct PlaceFields {
  uint8_t zero, one, kind, mark;
  beu32 variable;
  be32 element, secondElement;
};
static_assert(sizeof(PlaceFields) == sizeof(ZvCodePlace));

constexpr int16_t kMostArguments = 255;

// The arguments of the call that is being read.
struct GivenArguments {
  CompiledRun* run = nullptr;
  std::span<const beu32> addresses;
};
PerProcess<GivenArguments> gGiven;

// What an address stands for; marks follow.
enum ArgumentForm : uint8_t { kValueForm, kVariableForm, kFieldForm, kFormulaForm, kMarkForm };

uint8_t FormOf(CompiledRun& run, WindowAddress address) {
  const WindowValue* const value = run.Values().At(address);
  if (!value || value->flags != 1) return kValueForm;
  if (value->type == kZvField) return kFieldForm;
  const auto* const place = run.Code().Memory().RecordAt<PlaceFields>(address);
  if (value->type != kZvAlpha || !place) return kValueForm;
  if (place->kind == kZvPlaceOfVariable) return kVariableForm;
  if (place->kind == kZvMethodAsFormula) return kFormulaForm;
  if (place->kind != kZvMarkAlone || place->mark > kLastOperator) return kValueForm;
  return static_cast<uint8_t>(kMarkForm + place->mark);
}

// An argument of compiled code, as an expression of a line.
class GivenArgument final : public ReferenceNode {
 public:
  GivenArgument(int32_t index, uint8_t form, CodeTree& tree)
      : fIndex(index),
        fForm(form),
        fTemporary(tree.NewTemporary()),
        fName("$" + std::to_string(index)) {}

  Operand EvalStep(MethodFrame& frame) const override {
    if (fForm == kFieldForm) return ReadField(frame);
    CompiledRun& run = *gGiven->run;
    const WindowAddress address =
        run.Source(fForm == kVariableForm ? WindowAddress{Place().variable} : Address());
    const WindowValue* const value = run.Values().At(address);
    if (!value) return Operand::Undefined();
    switch (value->type) {
      case kZvReal: return Operand::Real(value->real);
      case kZvLongint: return Operand::Longint(value->longint);
      case kZvBoolean: return Operand::Boolean(value->boolean != 0);
      default: break;
    }
    // The memory of a text serves the next one, too.
    OwnedValue& kept = frame.LastTemporary(fTemporary);
    const bool fits = value->type == kZvText && value->text.length > 0 &&
                      WriteInPlace(kept, 0, run.Values().Characters(address));
    if (!fits) kept = run.Values().Read(address);
    return Operand::Temporary(kept);
  }

  bool Designate(MethodFrame& frame, Designation& target) const override {
    CompiledRun& run = *gGiven->run;
    if (fForm == kFieldForm) {
      target.kind = Designation::kField;
      target.field = run.Values().FieldAt(Address());
      return true;
    }
    const PlaceFields& place = Place();
    target.kind = Designation::kVariable;
    const CompiledCode::Place known = run.Code().VariableAt(place.variable);
    target.variable =
        known.block ? run.Code().ReferenceTo(known) : LendLocal(frame, place.variable);
    target.variable.element = place.element;
    target.variable.secondElement = place.secondElement;
    return true;
  }

  // What the command has left in a variable of the method itself.
  void TakeBack(MethodFrame& frame, CompiledRun& run, WindowAddress place) const {
    if (frame.locals.GetCount() == 0) return;
    const VariableEntry* const lent = frame.locals.FindVariableEntry(fName);
    const auto* const fields = run.Code().Memory().RecordAt<PlaceFields>(place);
    if (fForm != kVariableForm || !lent || !lent->typed || !fields) return;
    if (lent->value.type == kZvUndefined)
      run.Values().Clear(fields->variable);
    else
      run.Values().Assign(fields->variable, lent->value);
  }

  uint8_t Form() const { return fForm; }

  // Plug-ins give back what they have changed in variables, by their names.
  std::optional<VariableSlot> SlotAt(CompiledRun& run, WindowAddress address) const {
    const auto& place = *run.Code().Memory().RecordAt<PlaceFields>(address);
    if (place.element != kNoElement) return std::nullopt;
    const CompiledCode::Place known = run.Code().VariableAt(place.variable);
    if (!known.block) return VariableSlot{.name = fName, .scope = kLocalScope};
    const VariableRef variable = run.Code().ReferenceTo(known);
    return VariableSlot{.name = variable.name, .scope = variable.scope};
  }
  void Lend(MethodFrame& frame) const {
    Designation target;
    if (fForm == kVariableForm) Designate(frame, target);
  }

 private:
  WindowAddress Address() const { return gGiven->addresses[fIndex]; }
  const PlaceFields& Place() const {
    return *gGiven->run->Code().Memory().RecordAt<PlaceFields>(Address());
  }
  Operand ReadField(MethodFrame& frame) const {
    OwnedValue& value = frame.Temporary(fTemporary);
    ReadFieldForCode(gGiven->run->Values().FieldAt(Address()), value, frame.statement.Table());
    return Operand::Temporary(value);
  }

  // Variables of the method have no name that the command could find: they get one for the time.
  VariableRef LendLocal(MethodFrame& frame, WindowAddress variable) const {
    VariableEntry* const lent =
        frame.locals.CreateVariable(fName, gGiven->run->Values().Read(variable));
    if (lent) lent->typed = true;
    return {.name = fName, .scope = kLocalScope};
  }

  const int32_t fIndex;
  const uint8_t fForm;
  const int32_t fTemporary;
  const PStr<31> fName;  // of a variable that is lent
};

// Calls of one command with arguments of the same forms.
class CallForm : public PreparedCode {
 public:
  CallForm() : PreparedCode(CodeTree::Locals::kOwn) {}

  void MakeCommandCall(int16_t command, std::string_view forms) {
    fCommand = command;
    WrittenCall call{.command = command, .hasParenthesis = !forms.empty(), .arguments = {}};
    for (const char form : forms) {
      const GivenArgument* const argument = MakeArgument(static_cast<uint8_t>(form));
      WrittenArgument& written = call.arguments.emplace_back();
      written.value = Expression(argument);
      const uint8_t kind = static_cast<uint8_t>(form);
      if (kind == kVariableForm || kind == kFieldForm) written.reference = argument;
      if (kind >= kMarkForm) written.mark = static_cast<int16_t>(kind - kMarkForm);
      const bool isLast = call.arguments.size() == forms.size();
      written.endedBy = isLast ? kCloseParenthesis : kSeparator;
    }
    fReadsLine =
        std::ranges::count(SyntaxOfCommand(command), kFormulaParameter, &ParameterState::kind) > 0;
    fCall = CallCommand(fTree, std::move(call));
  }

  // For this call only.
  void MakePluginCall(CompiledRun& run, PView command, const beu32* addresses, int32_t count) {
    std::vector<Term> arguments;
    for (int32_t i = 0; i < count; ++i) {
      const uint8_t form = FormOf(run, addresses[i]);
      const GivenArgument* const argument = MakeArgument(form);
      Term& term = arguments.emplace_back();
      term.value = Expression(argument);
      if (form != kValueForm) term.reference = argument;
      if (form == kVariableForm) term.variable = argument->SlotAt(run, addresses[i]);
    }
    const PluginCallUse use = UseOfPluginCommand(command);
    fHasResult = use == PluginCallUse::kValue;
    fIsPluginCall = true;
    fCall = CallPluginCommand(fTree, command, std::move(arguments), use, 0);
  }

  void Run(CompiledRun& run, WindowAddress result, const beu32* given) {
    // Code that the command calls may write over them.
    const std::vector<beu32> kept(given, given + fArguments.size());
    TaskUser& user = *CurrentTaskUser();
    MethodFrame& frame = *TakeFrame();
    frame.Begin(user, run.Context());
    const OwnedHandle line = fReadsLine ? LineOf(run, kept.data()) : nullptr;
    frame.statement.line = line ? line.get() : EmptyLine();
    VZvVariables* const localsBefore = std::exchange(user.localVariables, &frame.locals);
    const GivenArguments before = std::exchange(*gGiven, {&run, kept});
    if (fIsPluginCall)
      for (const GivenArgument* argument : fArguments) argument->Lend(frame);
    const Operand value = fCall.EvalStep(frame);
    *gGiven = before;
    user.localVariables = localsBefore;
    if (result != 0 && fHasResult) {
      // The method may go on then, but the variable can't be empty.
      const bool isStopped = GetLastRequestError() == kStoppedByUser && !HasValue(value);
      if (!frame.HasError() && !isStopped)
        Store(run, result, value);
      else if (OwnedValue answer = fCall.AnswerOfFailure(frame); answer.type != kZvUndefined)
        Store(run, result, Operand::Temporary(answer));  // not what it held before
      else if (frame.HasFailed() || isStopped)
        StoreNone(run, result);
    }
    if (fLendsLocals)
      for (size_t i = 0; i < fArguments.size(); ++i) fArguments[i]->TakeBack(frame, run, kept[i]);
    frame.Leave();
    frame.Empty();
    GiveBack(&frame);
  }

  bool UsesPlaces() const { return fLendsLocals; }

  // Commands that only compute need nothing of all that, once they have taken values of these
  // types: numbers, texts, booleans and dates are given to them as they are. False: they have to be
  // tested.
  bool RunAtOnce(CompiledRun& run, CommandRoutine routine, WindowAddress result,
                 const beu32* addresses) {
    uint64_t types = 0;
    fTried = 0;
    for (size_t i = 0; i < fArguments.size(); ++i) {
      const WindowValue* const value = run.Values().At(run.Source(addresses[i]));
      if (!value || i == sizeof types || !IsTakenAsItIs(value->type)) return false;
      types = types << 8 | value->type;
    }
    if (types != fTaken || fArguments.empty()) {
      fTried = types;
      return false;
    }
    fPlain.resize(fArguments.size());
    fTexts.resize(fArguments.size());
    for (size_t i = 0; i < fArguments.size(); ++i) {
      OwnedValue& kept = fTexts[i];
      const WindowValue& value = *run.Values().At(addresses[i]);
      if (value.type != kZvText || !WriteInPlace(kept, 0, run.Values().Characters(addresses[i])))
        kept = run.Values().Read(addresses[i]);
      CopyValue(kept, fPlain[i].value);
    }
    OwnedValue answer;
    CommandParams params{CommandNumber{fCommand}, answer, &run.Context(), fPlain};
    routine(params);
    if (result != 0 && (PendingRuntimeError() == 0 || answer.type != kZvUndefined))
      Store(run, result, Operand::Temporary(answer));
    return true;
  }
  void NoteTaken() { fTaken = fTried; }

 private:
  static bool IsTakenAsItIs(uint8_t type) {
    return type == kZvReal || type == kZvText || type == kZvBoolean || type == kZvDate;
  }

  const GivenArgument* MakeArgument(uint8_t form) {
    fLendsLocals = fLendsLocals || form == kVariableForm;
    fArguments.push_back(
        fTree.Make<GivenArgument>(static_cast<int32_t>(fArguments.size()), form, fTree));
    return fArguments.back();
  }

  static bool HasValue(Operand value) { return OperandValue(value).type != kZvUndefined; }

  static void Store(CompiledRun& run, WindowAddress result, Operand value) {
    run.Target(result);
    WindowValue* const target = run.Values().At(result);
    if (!target) return;
    if (value.IsReal() && (target->type == kZvReal || target->type == kZvUndefined)) {
      target->type = kZvReal;
      target->real = value.Number();
      return;
    }
    const OperandValue stored(value);
    if (!run.Values().Assign(result, stored)) run.Report(kUnexpectedType);
  }

  // Variables of compiled code can't be empty, and a record would be stored with the 0 in place of
  // a sum that the server has refused. So the run ends, as with a wrong index. For other commands,
  // such as those for documents, the method looks at OK.
  static void StoreNone(CompiledRun& run, WindowAddress result) {
    run.Values().Clear(run.Target(result));
    if (PendingRuntimeError() == 0) PendingRuntimeError() = GetLastRequestError();
    if (PendingRuntimeError() == GetLastRequestError()) run.Abort();
  }

  // Messages show the line that runs: compiled code has none.
  static Handle EmptyLine() {
    static const Handle line = NewTokenStream().release();
    return line;
  }

  // Queries, sorts and the like read the rest of the line that runs, behind their table. Here that
  // is made of the arguments. A formula is the call of a method by its name: no address of code
  // ever leaves the window.
  OwnedHandle LineOf(CompiledRun& run, const beu32* addresses) const {
    TokenWriter line;
    for (size_t i = 0; i < fArguments.size(); ++i) {
      const TokenRecord token = TokenOf(run, addresses[i], fArguments[i]->Form());
      const bool isTable = token.kind == kFieldToken && token.field.field == 0;
      if (i == 0 && isTable) continue;
      line.Append(token);
      if (i + 1 < fArguments.size()) line.Append({.kind = kSeparator});
    }
    OwnedHandle stored = NewTokenStream();
    return stored && line.Store(stored.get()) ? std::move(stored) : nullptr;
  }

  static TokenRecord TokenOf(CompiledRun& run, WindowAddress address, uint8_t form) {
    constexpr int16_t kTrue = 214, kFalse = 215;
    if (form >= kMarkForm)
      return {.kind = kOperatorToken, .operatorCode = static_cast<uint8_t>(form - kMarkForm)};
    if (form == kFormulaForm || form == kVariableForm)
      address = run.Code().Memory().RecordAt<PlaceFields>(address)->variable;
    run.Source(address);
    if (form == kFormulaForm)
      return {.kind = kMethodToken, .text = run.Values().Characters(address).substr(0, 31)};
    const OwnedValue value = run.Values().Read(address);
    if (value.type == kZvField) return {.kind = kFieldToken, .field = value.field};
    if (value.type == kZvBoolean)
      return {.kind = kCommandToken, .number = value.boolean ? kTrue : kFalse};
    TokenRecord token{.kind = kLiteralToken, .text = ValueText(value).substr(0, 255)};
    if (!IsPlainType(value.type) || value.type == kZvUndefined) return token;
    token.literal = value.type;
    if (value.type == kZvReal)
      token.real = value.real;
    else if (value.type == kZvDate)
      token.date = value.date;
    else
      token.longint = value.longint;
    return token;
  }

  std::vector<const GivenArgument*> fArguments;
  int16_t fCommand = 0;
  uint64_t fTaken = 0, fTried = 0;  // types of arguments, a byte each
  std::vector<CommandArgument> fPlain;
  std::vector<OwnedValue> fTexts;
  bool fLendsLocals = false, fReadsLine = false, fIsPluginCall = false, fHasResult = true;
  Expression fCall;
};

// By the command, and the forms of its arguments.
CallForm& CommandForm(int16_t command, std::string_view forms) {
  static auto* made = new std::unordered_map<std::string, CallForm>;  // outlives all exits
  std::string key(forms);
  key.push_back(static_cast<char>(command >> 8));
  key.push_back(static_cast<char>(command));
  const auto [found, isNew] = made->try_emplace(std::move(key));
  if (isNew) found->second.MakeCommandCall(command, forms);
  return found->second;
}

std::string FormsOf(CompiledRun& run, const beu32* addresses, int32_t count) {
  std::string forms;
  for (int32_t i = 0; i < count; ++i) forms.push_back(static_cast<char>(FormOf(run, addresses[i])));
  return forms;
}

// The same by the place of the call, which most often calls the same again.
CallForm& CommandFormAt(CompiledRun& run, int16_t command, const beu32* addresses, int32_t count) {
  struct CallSite {
    WindowAddress place = 0;
    int16_t command = 0;
    uint64_t forms = 0;
    CallForm* form = nullptr;
  };
  static std::array<CallSite, 1024> sites;
  constexpr int32_t kMostKept = 7;
  if (count > kMostKept) return CommandForm(command, FormsOf(run, addresses, count));
  auto forms = static_cast<uint64_t>(count);
  for (int32_t i = 0; i < count; ++i) forms = forms << 8 | FormOf(run, addresses[i]);
  CallSite& site = sites[run.ReturnAddress() / 4 % sites.size()];
  if (site.place != run.ReturnAddress() || site.command != command || site.forms != forms ||
      !site.form)
    site = {run.ReturnAddress(), command, forms,
            &CommandForm(command, FormsOf(run, addresses, count))};
  return *site.form;
}

bool TakesAbort(CompiledRun& run) {
  auto& fields = *run.Code().Memory().RecordAt<ProcessFields>(run.Process().variables->Base());
  return std::exchange(fields.abort, uint8_t{0}) != 0;
}

}  // namespace

void ActOnError(CompiledRun& run) {
  const int16_t error = PendingRuntimeError();
  if (error == 0 || run.IsAborted()) return;  // else the error method hears of it behind the run
  const bool isTaken = HasErrorMethod() && error != kShownError && !EndsAllMethods(error);
  if (isTaken) {
    CallErrorHandlerMethod();
    BeginTurnOfCode();  // OK says again that the command has failed
  }
  if (PendingRuntimeError() != 0) run.Abort();
}

int32_t CallOfLocal(CompiledCode& code, PView name) {
  const auto argument = static_cast<size_t>(PStringToLong(name.substr(1)));  // see LendLocal
  const auto* const place = argument < gGiven->addresses.size()
                                ? code.Memory().RecordAt<PlaceFields>(gGiven->addresses[argument])
                                : nullptr;
  if (!place || !code.Values().At(place->variable)) return 0;
  code.NoteLocal(place->variable);
  return -static_cast<int32_t>(uint32_t{place->variable});
}

void StopMethods() { PendingRuntimeError() = kAbortedByCommand; }

void CallCommandOfCode(CompiledRun& run) {
  const int32_t count = run.Number(1);
  if (count < 0 || count > kMostArguments) return;
  // Below 0 others got no turn afterwards, which they do between the lines anyway.
  const int32_t number = run.Number(0);
  const auto command = static_cast<int16_t>(number < 0 ? 0 - number : number);
  const auto* const block = reinterpret_cast<const beu32*>(
      run.Code().Memory().At(run.Argument(2), 4 * (static_cast<uint32_t>(count) + 1)));
  if (!block) return run.Report(kBadAddress);
  if (command >= kFirstOperator && command <= kLastOperatorOfCode) {
    ApplyOperatorOfCode(run, command, block[0], {block + 1, static_cast<size_t>(count)});
    return ActOnError(run);
  }
  CallForm& call = CommandFormAt(run, command, block + 1, count);
  const CommandRoutine function = FunctionRoutine(command);
  const bool onlyComputes = function && !gDebugLogIsOn;
  if (onlyComputes && call.RunAtOnce(run, function, block[0], block + 1)) return ActOnError(run);
  if (!onlyComputes || call.UsesPlaces()) run.Code().HandOver();
  call.Run(run, block[0], block + 1);
  if (!onlyComputes) {
    BeginTurnOfCode();
    run.LookForStop();
  }
  if (PendingRuntimeError() == 0) call.NoteTaken();
  ActOnError(run);
  if (!onlyComputes && TakesAbort(run)) run.Abort();
}

void CallPluginOfCode(CompiledRun& run) {
  const int32_t count = run.Number(1);
  if (count < 0 || count > kMostArguments) return;
  const auto* const block = reinterpret_cast<const beu32*>(
      run.Code().Memory().At(run.Argument(0), 4 * (static_cast<uint32_t>(count) + 2)));
  const char* const name = block ? run.Code().Memory().At(block[0], 32) : nullptr;
  if (!name) return run.Report(kBadAddress);
  run.Code().HandOver();
  CallForm call;  // which plug-ins there are may change with the next database
  call.MakePluginCall(run, PView(reinterpret_cast<ConstStr255Param>(name)).substr(0, 31), block + 2,
                      count);
  call.Run(run, block[1], block + 2);
  BeginTurnOfCode();
  run.LookForStop();
  ActOnError(run);
}

}  // namespace zv
