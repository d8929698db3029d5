/*
 * Holds what a break point or catch decides with and how it is stored. ConcernsLine looks through
 * a line's tokens, Matches evaluates where a name isn't enough, and DecidesToStop applies the
 * switch, the condition and the skip count that all descriptors share. Reading and writing start
 * with the part of ATraceDesc and add the fields of the derived class; both sides must keep the
 * same order, as the stream carries no field names. The kind tag of a catch isn't written here:
 * MakeCatchOfKind makes the empty object that ReadFrom can fill.
 */
#include "design/debugger/breaks/trace_descriptors.h"

#include <algorithm>

#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "lang/values/value_kinds.h"
#include "resources/design/debugger/debugger.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int32_t kDamaged = -1;

std::string TextOf(const std::unique_ptr<FrameExpression>& expression) {
  return expression ? TokensToText({}, expression->Tokens()).text : std::string();
}

OwnedHandle CodeOf(std::string_view text) {
  OwnedHandle tokens = NewTokenStream();
  if (!tokens || !TokenizeLine({}, tokens.get(), text, TextEscapes::kRead)) return {};
  return tokens;
}

template <class Test>
bool AnyToken(Handle tokens, const Test& test) {
  return std::ranges::any_of(ReadTokens(tokens), test);
}

// Values of other types than text, number and boolean count as false.
bool IsTrue(const TypedValue& value) {
  if (IsTextType(value.type)) return !ValueText(value).empty();
  if (IsAnyNumber(value.type)) return ValueToReal(value) != 0;
  return value.type == kZvBoolean && value.boolean;
}

int32_t ReadName(VStreamVIT& stream, PStr<31>& name) { return stream.GetPString(name); }

}  // namespace

// A null handle and an empty one are both written as length 0 with no bytes, which ReadCode takes
// as no code.
int32_t WriteCode(VStreamVIT& stream, Handle tokens) {
  const auto size = static_cast<int32_t>(tokens ? GetHandleSize(tokens) : 0);
  const int32_t error = stream.PutLong(size);
  return error || size == 0 ? error : stream.Write(*tokens, size);
}

// The result is emptied first and set only at the end, so it stays empty after an error. Length 0
// is no error and gives no handle.
int32_t ReadCode(VStreamVIT& stream, OwnedHandle& tokens) {
  constexpr int32_t kLongest = 0x10000;
  tokens = {};
  int32_t size = 0;
  int32_t error = stream.GetLong(size);
  if (error || size == 0) return error;
  // Checked before memory is asked for: 65536 still passes, 65537 and negative lengths are
  // damaged.
  if (size < 0 || size > kLongest) return kDamaged;
  OwnedHandle read(NewHandle(size));
  if (!read) return kTypedStreamNoMemory;
  error = stream.Read(*read, size);
  if (error) return error;
  const TokenFault fault = ValidateTokenStream({}, read.get());
  // A field that is gone is an error when its turn comes.
  if (fault != kSoundTokens && fault != kMissingField) return kDamaged;
  tokens = std::move(read);
  return 0;
}

void ATraceDesc::SetSkipCount(int16_t count) {
  // Also starts the counting anew. 1500 becomes 1000, and -3 becomes 0.
  fSkipCount = fSkipLeft = std::clamp(count, int16_t{0}, kMostSkipped);
}

std::string ATraceDesc::GetConditionText() const { return TextOf(fCondition); }

void ATraceDesc::SetConditionFromText(std::string_view text) {
  fCondition.reset();
  fConditionError = 0;
  OwnedHandle tokens = CodeOf(text);
  // Text that can't be turned into tokens ends like empty text: with no condition.
  if (!tokens || TokensOf(tokens.get()).empty()) return;
  fCondition = std::make_unique<FrameExpression>(std::move(tokens));
}

// The condition is moved, so the other one has none afterwards. fSkipLeft goes along, so that the
// count continues where it was.
void ATraceDesc::TakeSettingsOf(ATraceDesc& other) {
  id = other.id;
  isDisabled = other.isDisabled;
  fCondition = std::move(other.fCondition);
  fSkipCount = other.fSkipCount;
  fSkipLeft = other.fSkipLeft;
}

bool ATraceDesc::DecidesToStop(MethodFrame& frame) {
  if (isDisabled) return false;
  if (fCondition) {
    OwnedValue value;
    fConditionError = fCondition->Evaluate(&frame, value);
    // An error or a boolean that is false lets the process go on before anything is counted; a
    // value of another type counts as holding.
    if (fConditionError || (value.type == kZvBoolean && !value.boolean)) return false;
  }
  // After SetSkipCount(2) the first two visits that get this far pass, and the third stops.
  // fSkipLeft isn't filled up again here, so later ones stop too.
  if (fSkipCount > 0 && fSkipLeft > 0) {
    --fSkipLeft;
    return false;
  }
  return true;
}

int32_t ATraceDesc::ReadFrom(VStreamVIT& stream, int32_t) {
  int16_t disabled = 0, count = 0;
  int32_t error = stream.GetWord(fTag);
  if (!error) error = stream.GetWord(disabled);
  if (!error) error = stream.GetWord(count);
  OwnedHandle condition;
  if (!error) error = ReadCode(stream, condition);
  // Up to here only fTag has been changed, so a failed read leaves the other settings as they
  // were.
  if (error) return error;
  isDisabled = disabled != 0;
  fSkipCount = std::clamp(count, int16_t{0}, kMostSkipped);
  if (condition) fCondition = std::make_unique<FrameExpression>(std::move(condition));
  return 0;
}

int32_t ATraceDesc::WriteTo(VStreamVIT& stream) const {
  int32_t error = stream.PutWord(fTag);
  if (!error) error = stream.PutWord(isDisabled);
  if (!error) error = stream.PutWord(fSkipCount);
  return error ? error : WriteCode(stream, fCondition ? fCondition->Tokens() : nullptr);
}

std::string ABreakDesc::GetTitle() {
  return std::string(code->GetName().View()) + TextOf(kBeforeLineNumberText) + std::to_string(line);
}

std::string ABreakDesc::GetDescription() { return TextOf(kAtBreakPointText); }

int32_t ABreakDesc::ReadFrom(VStreamVIT& stream, int32_t context) {
  int16_t kind = 0;
  int32_t error = ATraceDesc::ReadFrom(stream, context);
  if (!error) error = stream.GetWord(line);
  if (!error) error = stream.GetWord(kind);
  if (!error) error = ReadCodeDescriptor(stream, code);
  // A read that succeeds without a code descriptor is damaged too, since GetTitle and WriteTo use
  // code without asking.
  return error || code ? error : kDamaged;
}

int32_t ABreakDesc::WriteTo(VStreamVIT& stream) const {
  // Takes the place of the word that ReadFrom reads and passes over.
  constexpr int16_t kKind = 1;
  int32_t error = ATraceDesc::WriteTo(stream);
  if (!error) error = stream.PutWord(line);
  if (!error) error = stream.PutWord(kKind);
  return error ? error : WriteCodeDescriptor(stream, *code);
}

std::string ACatchDesc::GetDescription() { return TextOf(kCaughtText) + GetTitle(); }

bool ACatchCommand::ConcernsLine(Handle tokens) const {
  return AnyToken(tokens, [this](const TokenRecord& token) {
    return token.kind == kCommandToken && token.number == command;
  });
}
std::string ACatchCommand::GetTitle() {
  return command > 0 ? std::string(CommandName(command)) : std::string();
}
int32_t ACatchCommand::ReadFrom(VStreamVIT& stream, int32_t context) {
  const int32_t error = ATraceDesc::ReadFrom(stream, context);
  return error ? error : stream.GetWord(command);
}
int32_t ACatchCommand::WriteTo(VStreamVIT& stream) const {
  const int32_t error = ATraceDesc::WriteTo(stream);
  return error ? error : stream.PutWord(command);
}

bool ACatchMethod::ConcernsLine(Handle tokens) const {
  return AnyToken(tokens, [this](const TokenRecord& token) {
    return token.kind == kMethodToken && AreTextsEqual(token.text.View(), methodName.View());
  });
}
int32_t ACatchMethod::ReadFrom(VStreamVIT& stream, int32_t context) {
  const int32_t error = ATraceDesc::ReadFrom(stream, context);
  return error ? error : ReadName(stream, methodName);
}
int32_t ACatchMethod::WriteTo(VStreamVIT& stream) const {
  const int32_t error = ATraceDesc::WriteTo(stream);
  return error ? error : stream.PutPString(methodName);
}

bool ACatchVariable::ConcernsLine(Handle tokens) const {
  // The token's kind tells the scope, so a catch of an interprocess variable passes over a process
  // variable of the same name.
  const uint8_t kind = isInterprocess ? kInterprocessVariable : kProcessVariable;
  return AnyToken(tokens, [&](const TokenRecord& token) {
    return token.kind == kind && IsSameVariable(token.text, variableName);
  });
}
std::string ACatchVariable::GetTitle() {
  return std::string(isInterprocess ? SymbolText(kInterprocessSymbol) : "") +
         std::string(variableName.View());
}
int32_t ACatchVariable::ReadFrom(VStreamVIT& stream, int32_t context) {
  uint8_t isShared = 0;
  int32_t error = ATraceDesc::ReadFrom(stream, context);
  // Stored as one byte; any value but 0 means interprocess.
  if (!error) error = stream.Read(&isShared, sizeof isShared);
  isInterprocess = isShared != 0;
  return error ? error : ReadName(stream, variableName);
}
int32_t ACatchVariable::WriteTo(VStreamVIT& stream) const {
  const uint8_t isShared = isInterprocess;
  int32_t error = ATraceDesc::WriteTo(stream);
  if (!error) error = stream.Write(&isShared, sizeof isShared);
  return error ? error : stream.PutPString(variableName);
}

ACatchExpression::ACatchExpression(OwnedHandle tokens)
    : fExpression(std::make_unique<FrameExpression>(std::move(tokens))) {}

bool ACatchExpression::Matches(MethodFrame& frame) {
  OwnedValue value;
  // An expression that can't be evaluated doesn't match, and the error isn't kept.
  return fExpression && fExpression->Evaluate(&frame, value) == 0 && IsTrue(value);
}
std::string ACatchExpression::GetTitle() { return TextOf(fExpression); }
std::string ACatchExpression::GetDescription() { return TextOf(kCaughtText); }
int32_t ACatchExpression::ReadFrom(VStreamVIT& stream, int32_t context) {
  OwnedHandle tokens;
  int32_t error = ATraceDesc::ReadFrom(stream, context);
  if (!error) error = ReadCode(stream, tokens);
  // Without tokens fExpression stays as it was: null in a new object, and ConcernsLine then
  // answers false.
  if (tokens) fExpression = std::make_unique<FrameExpression>(std::move(tokens));
  return error;
}
int32_t ACatchExpression::WriteTo(VStreamVIT& stream) const {
  const int32_t error = ATraceDesc::WriteTo(stream);
  return error ? error : WriteCode(stream, fExpression ? fExpression->Tokens() : nullptr);
}

std::unique_ptr<ACatchDesc> MakeCatchFromText(std::string_view text) {
  OwnedHandle tokens = CodeOf(text);
  if (!tokens) return nullptr;
  const std::vector<TokenRecord> line = ReadTokens(tokens.get());
  if (line.empty()) return nullptr;
  // Anything longer than a single token is an expression: a variable alone is caught by name, the
  // same variable followed by a comparison stops where the comparison holds.
  if (line.size() > 1) return std::make_unique<ACatchExpression>(std::move(tokens));
  const TokenRecord& only = line.front();
  switch (only.kind) {
    case kCommandToken: return std::make_unique<ACatchCommand>(only.number);
    case kMethodToken: return std::make_unique<ACatchMethod>(only.text);
    case kProcessVariable:
    case kInterprocessVariable:
      return std::make_unique<ACatchVariable>(only.text, only.kind == kInterprocessVariable);
    // A single token of another kind, such as a constant, names nothing to wait for.
    default: return nullptr;
  }
}

std::unique_ptr<ACatchDesc> MakeCatchOfKind(OSType kind) {
  // These tags must agree with GetKindTag of the classes, or the object made would not be of the
  // kind its tag names.
  switch (kind) {
    case "Comm"_4: return std::make_unique<ACatchCommand>();
    case "Meth"_4: return std::make_unique<ACatchMethod>();
    case "Vari"_4: return std::make_unique<ACatchVariable>();
    case "Expr"_4: return std::make_unique<ACatchExpression>();
    default: return nullptr;
  }
}

}  // namespace zv
