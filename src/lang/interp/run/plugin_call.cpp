/*
 * Turns a plug-in's command in code into an expression node, and carries out the call when that
 * node is evaluated. CallPluginCommand checks the command and pairs its declared parameters with
 * the arguments. On evaluation the arguments are converted into cells, the plug-in gets the
 * addresses of these and of a prepared result cell, and then the result is read and changed
 * variables get their new values before the memory of the cells is released. Handles in the cells
 * are copies, and what comes back is copied again, so neither side depends on how long the other
 * keeps its memory.
 */
#include "lang/interp/run/plugin_call.h"

#include <algorithm>
#include <array>
#include <functional>

#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/stack_guard.h"
#include "lang/tokens/token_text.h"
#include "lang/values/given_value.h"

namespace zv {
namespace {

// What a plug-in finds at the address of a parameter or a result.
union Cell {
  int16_t shortNumber;
  int32_t longNumber;
  int64_t word;
  double real;
  uint8_t extended[10];
  // A Pascal string: the length byte and up to 255 characters.
  uint8_t string[256];
  ZvText text;
  ZvDate date;
  Handle handle;
  PointerRecord pointer;
  TypedValue value;
};

// Of a result of a handle's kind: the plug-in gave none.
constexpr int64_t kNoHandle = 2;

// These cells hold a whole TypedValue, so they are filled, given back and released on paths of
// their own.
bool IsByReference(PluginCell kind) { return kind == kVariableCell || kind == kArrayCell; }
// Text is not among them, because its handle lies in a ZvText beside the length.
bool IsHandle(PluginCell kind) { return kind == kPictureCell || kind == kBlobCell; }

// A handle that isn't valid reads as no bytes, so callers needn't test it first.
std::string_view BytesOf(Handle handle) {
  if (!IsHandleValid(handle)) return {};
  return {*handle, static_cast<size_t>(GetHandleSize(handle))};
}

Handle CopyOf(std::string_view bytes) { return NewHandleOf(bytes.data(), bytes.size()); }

int32_t NumberOf(Operand operand) {
  return operand.IsNumber() ? RoundedLongint(operand.Number())
                            : ValueToLongint(OperandValue(operand));
}

void PutText(Operand argument, ZvText& cell) {
  const OperandValue value(argument);
  cell.characters = CopyOf(ValueText(value));
  // The length comes from the copy, so a failed copy leaves neither characters nor a length.
  cell.length = cell.characters ? static_cast<int16_t>(GetHandleSize(cell.characters)) : 0;
}

// The form of an argument that is missing or of another type is that of an undefined value.
void PutValue(PluginCell kind, Operand argument, Cell& cell) {
  switch (kind) {
    case kShortCell:
      // A boolean goes in as 1 or 0; anything else takes the way through NumberOf.
      cell.shortNumber =
          argument.IsBoolean() ? argument.Holds() : static_cast<int16_t>(NumberOf(argument));
      return;
    case kLongCell: cell.longNumber = NumberOf(argument); return;
    case kDoubleCell: cell.real = ValueToReal(OperandValue(argument)); return;
    case kExtendedCell:
      ZvExtendedFromReal(cell.extended, ValueToReal(OperandValue(argument)));
      return;
    case kStringCell: PBuffer(cell.string).Assign(ValueText(OperandValue(argument))); return;
    case kTextCell: return PutText(argument, cell.text);
    default: break;
  }
  // From here on nothing is converted: a longint 60 for a kTimeCell goes in as 0, because its type
  // is not that of a time.
  const OperandValue value(argument);
  if (kind == kDateCell) {
    cell.date = value.type == kZvDate ? value.date : ZvDate{};
  } else if (kind == kTimeCell) {
    cell.longNumber = value.type == kZvTime ? value.time : 0;
  } else if (kind == kPointerCell) {
    const bool leadsSomewhere = value.type == kZvPointer && value.pointer;
    // The plug-in gets the record itself, not the handle in which a value keeps it. ReadValue puts
    // the record back into a new handle.
    cell.pointer =
        leadsSomewhere ? *HPtr<PointerRecord>(value.pointer) : PointerRecord{.element = kNoElement};
  } else {
    const uint8_t type = kind == kPictureCell ? kZvPicture : kZvBlob;
    // The cell owns this copy; the parameter's variable keeps its own data.
    cell.handle =
        value.type == type && value.bytes.data ? CopyOf(BytesOf(value.bytes.data)) : nullptr;
  }
}

OwnedValue LongintValue(int32_t number) {
  OwnedValue value;
  value.type = kZvLongint;
  value.longint = number;
  return value;
}

OwnedValue RealValue(double number) {
  OwnedValue value;
  value.type = kZvReal;
  value.real = number;
  return value;
}

// Lengths and handles are the plug-in's word only.
OwnedValue ReadText(const ZvText& text) {
  // Cuts at the smaller of the stated length and the size of the handle. Length 10 with a handle
  // of 4 bytes gives 4 characters, and a negative length gives none.
  const std::string_view bytes =
      BytesOf(text.characters).substr(0, static_cast<size_t>(std::max<int16_t>(text.length, 0)));
  OwnedValue value;
  value.type = kZvText;
  value.text = {static_cast<int16_t>(bytes.size()), bytes.empty() ? nullptr : CopyOf(bytes)};
  // A failed copy must not leave a length without characters.
  if (!value.text.characters) value.text.length = 0;
  return value;
}

OwnedValue ReadBytes(uint8_t type, Handle handle) {
  OwnedValue value;
  // The type is set whatever the handle is, so a bad or missing one gives an empty picture or
  // BLOB, not an undefined value.
  value.type = type;
  value.bytes.data = IsHandleValid(handle) ? CopyOf(BytesOf(handle)) : nullptr;
  value.bytes.size = value.bytes.data ? GetHandleSize(value.bytes.data) : 0;
  return value;
}

// Plug-ins may put one handle into several cells, so the value is a copy.
OwnedValue ReadValue(PluginCell kind, const Cell& cell) {
  OwnedValue value;
  switch (kind) {
    case kShortCell: return LongintValue(cell.shortNumber);
    case kLongCell: return LongintValue(cell.longNumber);
    case kDoubleCell: return RealValue(cell.real);
    case kExtendedCell: return RealValue(ZvRealFromExtended(cell.extended));
    case kStringCell: SetValueFromText(PView(cell.string), value); return value;
    case kTextCell: return ReadText(cell.text);
    case kPictureCell: return ReadBytes(kZvPicture, cell.handle);
    case kBlobCell: return ReadBytes(kZvBlob, cell.handle);
    case kDateCell:
      value.type = kZvDate;
      value.date = cell.date;
      return value;
    case kTimeCell:
      value.type = kZvTime;
      value.time = cell.longNumber;
      return value;
    case kPointerCell:
      value.type = kZvPointer;
      value.pointer = NewHandleOf(&cell.pointer, sizeof cell.pointer);
      return value;
    // A command without a result comes here with kNoCell, and its value stays undefined.
    default: return value;
  }
}

// Plug-ins may answer with a field's own text, which stays the record's.
void Release(PluginCell kind, Cell& cell) {
  // Finds the one handle that the cell leads to, whatever its kind, because the host has to be
  // asked about it before anything is disposed of.
  const Handle handle = IsByReference(kind) ? HandleOfValue(cell.value)
                        : kind == kTextCell ? cell.text.characters
                        : IsHandle(kind)    ? cell.handle
                                            : nullptr;
  if (handle && gPluginHost.IsLent(handle)) return;
  if (!IsByReference(kind)) {
    if (IsHandleValid(handle)) DisposeHandle(handle);
  } else if (IsSoundValue(cell.value)) {
    ClearValue(cell.value);
  }
}

// --- The parameters of one call ---

struct PluginParameter {
  PluginCell kind = kNoCell;
  Expression value;  // none: the call is shorter
  // Leads to the variable for a parameter by reference. When it is null, such an argument is only
  // evaluated.
  const ReferenceNode* reference = nullptr;
  std::optional<VariableSlot> variable;  // where the argument is nothing else
};

// Owns the cells of one call from Fill to its own end. Only the first `fFilled` cells have
// content, so the loops after Fill stop there. It refers to the parameters, which must outlive it,
// and relies on no command declaring more than kMostPluginParameters.
class ParameterCells {
 public:
  explicit ParameterCells(const std::vector<PluginParameter>& parameters)
      : fParameters(parameters) {}
  ~ParameterCells() {
    for (size_t i = 0; i < fFilled; ++i) {
      Release(fParameters[i].kind, fCells[i]);
      // If the plug-in has put another handle into the cell, Release has dealt with that one, and
      // the handle that went in is still to be disposed of. If it is the same handle, the test of
      // validity keeps it from being disposed of twice.
      if (IsHandle(fParameters[i].kind) && IsHandleValid(fLent[i])) DisposeHandle(fLent[i]);
    }
  }
  ParameterCells(const ParameterCells&) = delete;
  ParameterCells& operator=(const ParameterCells&) = delete;

  // False: an error is pending, and the call doesn't take place.
  bool Fill(MethodFrame& frame) {
    for (const PluginParameter& parameter : fParameters) {
      const size_t i = fFilled;
      if (IsByReference(parameter.kind)) {
        CopyVariable(parameter, frame, i);
      } else {
        // A borrowed operand is good only until other code runs, so it is put into its cell before
        // the next argument is evaluated.
        const Operand value =
            parameter.value ? parameter.value.EvalStep(frame) : Operand::Undefined();
        PutValue(parameter.kind, value, fCells[i]);
        if (IsHandle(parameter.kind)) fLent[i] = fCells[i].handle;
        fBefore[i].reset();
        if (parameter.variable && OperandValue(value).type != kZvUndefined)
          fBefore[i] = Fingerprint(parameter.kind, fCells[i]);
      }
      fAddresses[i] = &fCells[i];
      // Counted before the test for errors, so that the destructor also releases the cell whose
      // argument failed.
      ++fFilled;
      if (frame.HasError()) return false;
    }
    return true;
  }

  void** Addresses() { return fAddresses.data(); }

  // Variables get what the plug-in has changed, and those without a value whatever it answers.
  // Other code may have run in the meantime, so those that it left alone keep what they have.
  void GiveBack() {
    // Must run before the cells are released, as it reads the handles in them.
    for (size_t i = 0; i < fFilled; ++i) {
      const PluginParameter& parameter = fParameters[i];
      // An empty `fBefore` equals no fingerprint, so a variable that was undefined gets the
      // content of its cell even if the plug-in left it alone.
      if (!parameter.variable || IsByReference(parameter.kind) ||
          Fingerprint(parameter.kind, fCells[i]) == fBefore[i])
        continue;
      const OwnedValue value = ReadValue(parameter.kind, fCells[i]);
      // The variables are looked up only now, as they may have changed during the call. If the
      // scope has none any more, the value is dropped.
      if (VZvVariables* variables = GetVariablesOfScope(parameter.variable->scope))
        variables->AssignVariable(parameter.variable->name, value, BooleanNumbers::kConverted);
    }
    // No fingerprints are compared here: a variable by reference gets a copy of its cell whether
    // it changed or not, and becomes undefined if the plug-in left something unsound.
    for (auto& [i, variable] : fReferences) {
      TypedValue& given = fCells[i].value;
      SetParameterValueOfRef(variable,
                             IsSoundValue(given) ? OwnedValue::CopyOf(given) : OwnedValue());
    }
  }

 private:
  // Of what the cell holds and leads to.
  static uint64_t Fingerprint(PluginCell kind, const Cell& cell) {
    const auto hash = [](const void* bytes, size_t size) {
      return std::hash<std::string_view>()({static_cast<const char*>(bytes), size});
    };
    switch (kind) {
      case kShortCell: return static_cast<uint16_t>(cell.shortNumber);
      case kLongCell:
      case kTimeCell: return static_cast<uint32_t>(cell.longNumber);
      case kDoubleCell: return std::bit_cast<uint64_t>(cell.real);
      case kExtendedCell: return hash(cell.extended, sizeof cell.extended);
      // Only the length byte and the characters in use count: three characters are hashed as 4
      // bytes, since what lies behind them has no set content.
      case kStringCell: return hash(cell.string, size_t{1} + cell.string[0]);
      case kDateCell: return hash(&cell.date, sizeof cell.date);
      case kPointerCell: return hash(&cell.pointer, sizeof cell.pointer);
      case kTextCell:
        // The length is added because a plug-in may shorten a text by changing that number alone,
        // with the same handle and bytes.
        return std::hash<std::string_view>()(BytesOf(cell.text.characters)) +
               static_cast<uint16_t>(cell.text.length);
      // The bytes are hashed, not the address, so changes within the same handle are noticed and
      // another handle with equal bytes counts as unchanged.
      default: return std::hash<std::string_view>()(BytesOf(cell.handle));
    }
  }

  // The plug-in works on a copy, since a method that it calls may release the variable.
  void CopyVariable(const PluginParameter& parameter, MethodFrame& frame, size_t i) {
    // Comes first because Release looks at the value even when one of the returns below leaves
    // early.
    MakeUndefined(fCells[i].value);
    Designation target;
    if (parameter.reference) {
      if (!parameter.reference->Designate(frame, target)) return;
    } else if (parameter.value) {
      // The argument leads to no variable, but it is still evaluated for its effects. The cell
      // stays undefined and nothing is given back.
      parameter.value.EvalStep(frame);
    }
    if (target.kind != Designation::kVariable) return;
    TypedValue shared;
    GetParameterValueOfRef(target.variable, shared);
    OwnedValue::CopyOf(shared).GiveTo(fCells[i].value);
    ResetValueForRef(target.variable, shared);
    // Remembers the cell together with its variable, so that GiveBack can do without evaluating
    // the reference a second time.
    fReferences.emplace_back(i, target.variable);
  }

  const std::vector<PluginParameter>& fParameters;
  size_t fFilled = 0;
  std::array<void*, kMostPluginParameters> fAddresses;
  std::array<Cell, kMostPluginParameters> fCells;
  std::array<std::optional<uint64_t>, kMostPluginParameters> fBefore;  // none: it had no value
  std::array<Handle, kMostPluginParameters> fLent;  // pictures and BLOBs as they went in
  std::vector<std::pair<size_t, VariableRef>> fReferences;
};

// --- The result ---

void PrepareResult(PluginCell kind, Cell& cell) {
  // The plug-in may return without writing a result, so the cell gets known content first. For
  // handles this is a marker that TakeResult recognises.
  switch (kind) {
    case kShortCell: cell.word = 1; break;
    case kLongCell:
    case kPictureCell:
    case kBlobCell:
    case kTimeCell: cell.word = kNoHandle; break;
    case kStringCell: cell.string[0] = 0; break;
    case kTextCell: cell.text = {}; break;
    // Sixteen zero bytes, which cover a double as well as the ten bytes of an extended number.
    default: std::fill_n(cell.string, sizeof(double) * 2, uint8_t{0});
  }
}

OwnedValue TakeResult(PluginCell kind, Cell& cell) {
  // Both whole kinds are read as 32 bits and come out as reals, unlike parameters, which come back
  // as longints.
  if (kind == kShortCell || kind == kLongCell) return RealValue(cell.longNumber);
  // The marker is replaced in the cell itself, so that Release doesn't take it for a handle later.
  if (IsHandle(kind) && cell.word == kNoHandle) cell.handle = nullptr;
  return ReadValue(kind, cell);
}

// A plug-in's command: puts the arguments into the cells that it expects, and comes to the result.
class PluginCall final : public ExpressionNode {
 public:
  PluginCall(int16_t command, std::vector<PluginParameter> parameters, int32_t temporary)
      : fCommand(command),
        fResult(gPluginNames.commands[command - 1].result),
        fParameters(std::move(parameters)),
        fTemporary(temporary) {}

  Operand EvalStep(MethodFrame& frame) const override {
    if (!HasStackFor(kMethodStack)) return Operand::Undefined();
    ParameterCells cells(fParameters);
    // After an error the plug-in isn't called, and `cells` releases what was filled up to then.
    if (!cells.Fill(frame)) {
      SetOK(false);
      return Operand::Undefined();
    }
    gDebugger.CloseTraceWindow();
    Cell result;
    PrepareResult(fResult, result);
    gPluginHost.CallCommand(fCommand, cells.Addresses(), &result);
    // The plug-in may have called methods meanwhile, so the frame is resumed before values are
    // taken or variables assigned.
    frame.Resume();
    // The order matters, because one handle may lie in the result and in a parameter as well. Both
    // are copied before Release disposes of the result's handle; otherwise GiveBack would read
    // memory that is gone.
    OwnedValue value = TakeResult(fResult, result);
    cells.GiveBack();
    Release(fResult, result);
    // An operand owns nothing, so the value has to pass into the frame before the local one ends.
    return frame.TakeResult(value, fTemporary);
  }

 private:
  const int16_t fCommand;
  const PluginCell fResult;
  const std::vector<PluginParameter> fParameters;
  const int32_t fTemporary;
};

}  // namespace

PluginCallUse UseOfPluginCommand(PView stored) {
  const int16_t number = FindStoredPluginCommand(stored);
  // An unknown command counts as having a result. The error for it comes from CallPluginCommand,
  // which tests for 0 before it looks at the use.
  const bool hasResult = number == 0 || gPluginNames.commands[number - 1].result != kNoCell;
  return hasResult ? PluginCallUse::kValue : PluginCallUse::kStatement;
}

Expression CallPluginCommand(CodeTree& tree, PView stored, std::vector<Term> arguments,
                             PluginCallUse use, int32_t position) {
  const int16_t number = FindStoredPluginCommand(stored);
  if (number == 0) return FaultyExpression(tree, {}, kUndefinedPluginCommandError, position);
  const PluginNames::Command& command = gPluginNames.commands[number - 1];
  const bool hasResult = command.result != kNoCell;
  // A command with a result used as a statement gets kUnusedPluginResultError, and one without a
  // result used as a value gets kNoPluginResultError.
  if (hasResult != (use == PluginCallUse::kValue)) {
    const int16_t error = hasResult ? kUnusedPluginResultError : kNoPluginResultError;
    return FaultyExpression(tree, {}, error, position);
  }
  // There are as many parameters as the command declares. With three declared and one argument
  // given, the other two have a kind but no value and go in as undefined.
  std::vector<PluginParameter> parameters(command.parameters.size());
  for (size_t i = 0; i < parameters.size(); ++i) {
    parameters[i].kind = command.parameters[i];
    if (i >= arguments.size()) continue;
    const Term& argument = arguments[i];
    parameters[i].value = argument.Value(tree);
    parameters[i].reference = argument.reference;
    // An element chosen by an index is passed by value only, since assigning to the name alone
    // would not reach the element.
    if (argument.variable && !argument.index) parameters[i].variable = argument.variable;
  }
  return Expression(tree.Make<PluginCall>(number, std::move(parameters), tree.NewTemporary()));
}

}  // namespace zv
