/*
 * Makes and shows the debugger rows for variables, parameters, constants and expressions. Tokens,
 * pointers and typed text are each turned into the simplest watch that fits, and text that names
 * no single thing becomes an expression. A variable watch keeps only a name or number and an
 * element, and looks the value up again at every call, so it survives when the variable goes away.
 * An expression watch keeps its tokens and evaluates them in the frame it is given, unless that
 * has to wait for the user. Both can be written to a stream and read back into an empty watch of
 * the same kind.
 */
#include <algorithm>

#include "design/debugger/watches/watch.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/frame_evaluation.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/vocabulary.h"
#include "lang/values/array_value.h"

namespace zv {
namespace {

// Limits the rows made for one blob, array or array row, so that opening a huge one stays quick.
constexpr int32_t kMostElements = 100;

std::string SymbolOf(int16_t symbol) { return std::string(SymbolText(symbol)); }

// Behind the name of a local variable that isn't the shown method's: whose it is.
std::string OwnerOfLocal(int32_t call, const WatchPlace& place) {
  AStack* const stack = CurrentTaskUser() ? CurrentTaskUser()->callStack.get() : nullptr;
  for (int32_t i = 0; call != 0 && stack && i < stack->GetCount(); ++i) {
    const StackEntry* entry = stack->GetEntry(i);
    if (entry->call == call && entry->context != place.frame && entry->descriptor)
      return " (" + std::string(entry->descriptor->GetName().View()) + ")";
  }
  return {};
}

// A variable, a parameter or a constant, or an element of one.
class AWatchVariable final : public AWatch {
 public:
  explicit AWatchVariable(WatchKind kind, PView name = {}, int16_t number = 0, int32_t call = 0)
      : fKind(kind), fName(name), fNumber(number), fCall(call) {}

  ElementOf element;

  WatchKind GetKind() const override { return fKind; }
  int16_t GetIconId() const override {
    return fKind == kConstantWatch ? kConstantIcon : kVariableIcon;
  }
  std::string GetName(const WatchPlace& place) const override {
    return GetCode() + OwnerOfLocal(fCall, place);
  }
  std::string GetCode() const override {
    // Element 5 in row 3 of an array is written as the name with {3}{5} behind it; a negative
    // index adds nothing.
    return BaseName() + Index(element.index) + Index(element.second);
  }

  WatchValue GetValueText(const WatchPlace& place) override {
    const TypedValue* value = Find(place);
    // No variable of that name exists here and now: the text is empty, unlike that of a variable
    // that exists but is undefined, which is shown dimmed.
    if (!value) return {};
    WatchValue shown{FormatValueKindForDisplay(*value, element, place.HowToShow())};
    shown.isDimmed = value->type == kZvUndefined;
    if (value->type == kZvPointer && value->pointer) {
      const auto& pointer = *HPtr<PointerRecord>(value->pointer);
      // Locals of different calls can share a name, so a pointer to one tells which method it
      // belongs to.
      if (pointer.isVariable && pointer.scope == kLocalScope)
        shown.text += OwnerOfLocal(pointer.call, place);
    }
    if (place.Has(kShowTypes)) {
      // A row for one element shows the type of the element, not that of the array it is found in.
      const bool isElement = element.index >= 0 && IsArrayType(value->type);
      const std::string type =
          GetValueKindName(isElement ? ElementTypeOf(value->type) : value->type);
      if (!type.empty()) shown.text += "  (" + type + ")";
    }
    return shown;
  }

  bool HasElements(const WatchPlace& place) override {
    const TypedValue* value = Find(place);
    if (!value) return false;
    // An array of two dimensions opens twice: the whole into its rows, a row into its elements.
    // Other values open only as a whole.
    if (value->type == kZvArray2D)
      return element.index == ElementOf::kWhole ||
             (element.index >= 0 && element.second == ElementOf::kWhole);
    const bool isWhole = element.index == ElementOf::kWhole;
    return isWhole && (IsArrayType(value->type) || value->type == kZvBlob || TargetOf(*value));
  }

  WatchList GetElements(const WatchPlace& place) override {
    const TypedValue* value = Find(place);
    if (!value || !HasElements(place)) return {};
    // A pointer has just one element, the thing it leads to; this comes first because the rest
    // deals with blobs and arrays.
    if (auto target = TargetOf(*value)) return {target};
    WatchList rows;
    const auto add = [&](ElementOf which) {
      // Copying the watch keeps its kind, name, number and call, so the row finds the same
      // variable and differs only in the element.
      auto row = std::make_shared<AWatchVariable>(*this);
      row->element = which;
      rows.push_back(std::move(row));
    };
    if (value->type == kZvBlob) {
      // Bytes count from 0, so the last is size - 1 and at most 100 rows are made.
      for (int32_t i = 0; i < std::min(value->bytes.size, kMostElements); ++i) add({i});
      return rows;
    }
    if (element.index >= 0) {
      // Only an array of two dimensions gets here with an index, as HasElements turns the others
      // away. A negative size is taken as 0, which leaves element 0 alone.
      const int32_t count = std::max(GetArraySize(RowAt(*value, element.index)), 0);
      for (int32_t i = 0; i <= std::min(count, kMostElements); ++i) add({element.index, i});
      return rows;
    }
    add({ElementOf::kCurrent});
    // Arrays have an element 0 besides the counted ones, hence <=: a count of 5 gives rows 0 to 5,
    // and a count of 250 stops at row 100. The row for kCurrent stands before them.
    for (int32_t i = 0; i <= std::min(value->array.count, kMostElements); ++i) add({i});
    return rows;
  }

  bool CanEditValue(const WatchPlace& place) override {
    const TypedValue* value = Find(place);
    if (!value || fKind == kConstantWatch) return false;
    // Decided before the switch, so this row can be edited in picture, pointer and blob arrays
    // too, whose elements can't.
    if (element.index == ElementOf::kCurrent) return IsArrayType(value->type);
    const bool isWhole = element.index == ElementOf::kWhole;
    switch (value->type) {
      case kZvAlpha:
      case kZvReal:
      case kZvText:
      case kZvDate:
      case kZvBoolean:
      case kZvInteger:
      case kZvLongint:
      case kZvInteger64:
      case kZvTime:
      case kZvString: return isWhole;
      case kZvBlob: return !isWhole;
      case kZvArray2D: return element.second >= 0;
      case kZvPictureArray:
      case kZvPointerArray:
      case kZvBlobArray: return false;
      // What is left are arrays of plain values, edited one element at a time. Pointers and
      // undefined values aren't arrays and end here as not editable.
      default: return IsArrayType(value->type) && !isWhole;
    }
  }
  std::string GetEditedText(const WatchPlace& place) override {
    const TypedValue* value = Find(place);
    // Leaves out the display settings of the place as well as the type and owner that GetValueText
    // adds, since this text goes back through ParseValueText.
    return value ? FormatValueKindForDisplay(*value, element) : std::string();
  }
  bool SetValueFromText(const std::string& text, const WatchPlace& place) override {
    // Variables have an entry around their value, parameters only the value. A constant has
    // neither here, so it is refused even if CanEditValue wasn't asked.
    VariableEntry* entry = FindEntry(place);
    TypedValue* value = entry ? &entry->value : FindParameter(place);
    if (!value || !ParseValueText(text, *value, element)) return false;
    // Raised only after the text was accepted, so a failed edit doesn't make the variable look
    // changed. A parameter has no stamp to raise.
    if (entry) ++entry->changeStamp;
    return true;
  }

  // The kind isn't in the stream: the watch must have been made with it, as it decides whether a
  // number or a name follows. The call isn't stored either, so a local variable read back is
  // looked for in the frame that is shown.
  int32_t ReadFrom(VStreamVIT& stream, int32_t) override {
    int32_t error = stream.GetLong(element.index);
    if (!error) error = stream.GetLong(element.second);
    if (error) return error;
    return fKind == kParameterWatch ? stream.GetWord(fNumber) : stream.GetPString(fName);
  }
  int32_t WriteTo(VStreamVIT& stream) const override {
    int32_t error = stream.PutLong(element.index);
    if (!error) error = stream.PutLong(element.second);
    if (error) return error;
    return fKind == kParameterWatch ? stream.PutWord(fNumber) : stream.PutPString(fName);
  }

 private:
  static std::string Index(int32_t index) {
    return index < 0
               ? std::string()
               : SymbolOf(kOpenBraceSymbol) + std::to_string(index) + SymbolOf(kCloseBraceSymbol);
  }
  std::string BaseName() const {
    switch (fKind) {
      case kInterprocessWatch: return SymbolOf(kInterprocessSymbol) + std::string(fName.View());
      case kLocalWatch: return SymbolOf(kLocalSymbol) + std::string(fName.View());
      case kParameterWatch: return SymbolOf(kLocalSymbol) + std::to_string(fNumber);
      default: return std::string(fName.View());
    }
  }

  // Gives null for parameters and constants, for a local without a frame, and for a name that
  // isn't there. The entry is fetched anew each time and not kept, because the variables may
  // change between two looks.
  VariableEntry* FindEntry(const WatchPlace& place) const {
    VZvVariables* variables = nullptr;
    if (fKind == kInterprocessWatch) variables = &InterprocessVariables();
    if (fKind == kProcessVariableWatch) variables = GetVariablesOfScope(kProcessScope);
    if (fKind == kLocalWatch) {
      // A local reached through a pointer is searched in the call the pointer names; one that was
      // typed follows the frame the user looks at.
      if (fCall != 0)
        variables = GetFrameLocals(fCall);
      else
        variables = place.frame ? &place.frame->locals : nullptr;
    }
    return variables ? variables->FindVariableEntry(fName) : nullptr;
  }
  TypedValue* FindParameter(const WatchPlace& place) const {
    return fKind == kParameterWatch && place.frame ? place.frame->Parameter(fNumber) : nullptr;
  }
  const TypedValue* Find(const WatchPlace& place) const {
    if (fKind == kParameterWatch) return FindParameter(place);
    if (fKind == kConstantWatch) {
      const PluginConstant* constant = FindPluginConstant(fName);
      return constant ? &constant->value : nullptr;
    }
    const VariableEntry* entry = FindEntry(place);
    return entry ? &entry->value : nullptr;
  }

  // What a pointer leads to; null: it is none, or leads nowhere.
  static std::shared_ptr<AWatch> TargetOf(const TypedValue& value) {
    if (value.type != kZvPointer || !value.pointer) return nullptr;
    return MakeWatchFromPointer(*HPtr<PointerRecord>(value.pointer));
  }

  const WatchKind fKind;
  PStr<31> fName;
  int16_t fNumber;
  int32_t fCall;  // that a pointer names; 0: the one that is looked at
};

class AWatchExpression final : public AWatch {
 public:
  AWatchExpression() = default;
  AWatchExpression(OwnedHandle tokens, bool isOwn)
      : fExpression(std::make_shared<FrameExpression>(std::move(tokens))), fIsOwn(isOwn) {}

  WatchKind GetKind() const override { return kExpressionWatch; }
  int16_t GetIconId() const override { return kExpressionIcon; }
  std::string GetName(const WatchPlace&) const override { return GetCode(); }
  std::string GetCode() const override {
    return fExpression ? TokensToText({}, fExpression->Tokens()).text : std::string();
  }

  WatchValue GetValueText(const WatchPlace& place) override {
    constexpr char kNotYet[] = "\xC9";  // an ellipsis
    if (!fExpression) return {};
    // Once the user has asked for the value, the expression counts as their own and is evaluated
    // at later looks as well.
    if (place.runsAnything) fIsOwn = true;
    // Evaluating might run code with effects of its own, and merely showing the row mustn't do
    // that. Such an expression shows a dimmed placeholder until it is asked for.
    if (!fIsOwn && !fExpression->IsSafe()) return {kNotYet, true};
    OwnedValue value;
    // An error takes the place of the value as dimmed text; the watch itself stays and is tried
    // again at the next look.
    if (const int32_t error = fExpression->Evaluate(place.frame, value, place.limit))
      return {EvaluationErrorText(error), true};
    return {FormatValueKindForDisplay(value, {}, place.HowToShow()), value.type == kZvUndefined};
  }

  int32_t ReadFrom(VStreamVIT& stream, int32_t) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 private:
  // Const and shared, so a copy of the watch can use the same tokens.
  std::shared_ptr<const FrameExpression> fExpression;
  bool fIsOwn = false;  // the user has typed it, or asked for its value
};

// An expression without a table of its own: the reference is a 0 alone.
int32_t AWatchExpression::ReadFrom(VStreamVIT& stream, int32_t) {
  // Both the depth and the size come from the stream and are checked before they steer a loop or
  // an allocation; 0x10000 allows 65536 bytes of tokens.
  constexpr int32_t kLongest = 0x10000, kDamaged = -1;
  int16_t table = 0, ignored = 0, depth = 0;
  int32_t error = stream.GetWord(table);
  // A table other than 0 is followed by one more word, a depth and that many words. They are read
  // only to get past them to the size: depth 2 means four words in all.
  if (!error && table != 0) {
    error = stream.GetWord(ignored);
    if (!error) error = stream.GetWord(depth);
    if (!error && (depth < 0 || depth > kMaxFieldPath)) return kDamaged;
    for (int16_t i = 0; i < depth && !error; ++i) error = stream.GetWord(ignored);
  }
  int32_t size = 0;
  if (!error) error = stream.GetLong(size);
  if (error) return error;
  if (size <= 0 || size > kLongest) return kDamaged;
  OwnedHandle tokens(NewHandle(size));
  if (!tokens) return kTypedStreamNoMemory;
  error = stream.Read(*tokens, size);
  if (error) return error;
  const TokenFault fault = ValidateTokenStream({}, tokens.get());
  // A missing field is let through, so an expression stays in the list although a field it names
  // isn't found. Any other fault counts as damage.
  if (fault != kSoundTokens && fault != kMissingField) return kDamaged;
  // Replaced only after everything has been read and checked; a failed read leaves the old
  // expression in place.
  fExpression = std::make_shared<FrameExpression>(std::move(tokens));
  return 0;
}

int32_t AWatchExpression::WriteTo(VStreamVIT& stream) const {
  const Handle tokens = fExpression ? fExpression->Tokens() : nullptr;
  const auto size = static_cast<int32_t>(tokens ? GetHandleSize(tokens) : 0);
  // A table of 0 makes ReadFrom expect the size at once. The layout is a word of 0, the size as a
  // long, then the bytes of the tokens.
  int32_t error = stream.PutWord(0);
  if (!error) error = stream.PutLong(size);
  return error || size == 0 ? error : stream.Write(*tokens, size);
}

// The number in braces at the place, which moves behind them; -1: there are none.
int32_t TakeIndex(const std::vector<TokenRecord>& line, size_t& at) {
  const bool isIndex = at + 2 < line.size() && line[at].kind == kOpenBrace &&
                       line[at + 1].kind == kLiteralToken && line[at + 1].literal == kZvReal &&
                       line[at + 2].kind == kCloseBrace;
  if (!isIndex) return -1;
  at += 3;
  return static_cast<int32_t>(line[at - 2].real);
}

}  // namespace

std::shared_ptr<AWatch> MakeWatchFromToken(const TokenRecord& token) {
  switch (token.kind) {
    case kProcessVariable:
      return std::make_shared<AWatchVariable>(kProcessVariableWatch, token.text);
    case kInterprocessVariable:
      return std::make_shared<AWatchVariable>(kInterprocessWatch, token.text);
    case kLocalVariable: return std::make_shared<AWatchVariable>(kLocalWatch, token.text);
    case kConstantToken:
      return std::make_shared<AWatchVariable>(kConstantWatch, GetConstantName(token.text));
    case kParameterToken:
      if (token.number < 0) return nullptr;
      return std::make_shared<AWatchVariable>(kParameterWatch, PView(), token.number);
    case kFieldToken: {
      const WatchKind kind = token.field.field == 0 ? kTableWatch : kFieldWatch;
      // Table and field watches take their place from a stream, so the token is written in the
      // layout they read: the table alone, or table, field, depth and path. If ReadFrom refuses
      // it, the answer is null.
      VHandleStreamVIT stream;
      stream.PutWord(token.field.table);
      if (kind == kFieldWatch) {
        stream.PutWord(token.field.field);
        stream.PutWord(token.field.depth);
        for (int16_t i = 0; i < token.field.depth; ++i) stream.PutWord(token.field.path[i]);
      }
      std::shared_ptr<AWatch> watch = NewDataWatch(kind);
      VHandleStreamVIT read;
      // The bytes are handed over to a second stream, which reads them from the start.
      read.SetHandle(stream.DetachHandle());
      return watch->ReadFrom(read, 0) == 0 ? watch : nullptr;
    }
    default: return nullptr;
  }
}

std::shared_ptr<AWatch> MakeWatchFromPointer(const PointerRecord& pointer) {
  if (!pointer.isVariable) {
    TokenRecord token;
    token.kind = kFieldToken;
    token.field = pointer.field;
    // Table 0 means the pointer leads to nothing.
    return pointer.field.table == 0 ? nullptr : MakeWatchFromToken(token);
  }
  // The first byte is the length and the characters follow it. The length is cut to 31, the most
  // that the name of a watch holds.
  const PView name(std::string_view(reinterpret_cast<const char*>(pointer.name + 1),
                                    std::min<size_t>(pointer.name[0], 31)));
  const WatchKind kind = pointer.scope == kInterprocessScope ? kInterprocessWatch
                         : pointer.scope == kLocalScope      ? kLocalWatch
                                                             : kProcessVariableWatch;
  if (name.empty()) return nullptr;
  auto target = std::make_shared<AWatchVariable>(kind, name, int16_t{0}, pointer.call);
  // A pointer to an array element names one index only; the second keeps its default.
  target->element.index = pointer.element;
  return target;
}

std::shared_ptr<AWatch> MakeWatchFromText(std::string_view text, bool isOwn) {
  OwnedHandle tokens = NewTokenStream();
  // Text that can't be made into tokens gives null, as does empty text further down; the caller
  // gets no reason.
  if (!tokens || !TokenizeLine({}, tokens.get(), text, TextEscapes::kRead)) return nullptr;
  const std::vector<TokenRecord> line = ReadTokens(tokens.get());
  if (line.empty()) return nullptr;
  std::shared_ptr<AWatch> named = MakeWatchFromToken(line.front());
  if (named && line.size() == 1) return named;
  // A variable followed by nothing but literal indexes is still a variable that can be opened and
  // edited: a{2}{3} sets index 2 and second 3. In a{2}+1 tokens are left over, so this watch is
  // dropped and the whole line becomes an expression.
  if (auto* variable = dynamic_cast<AWatchVariable*>(named.get())) {
    size_t at = 1;
    variable->element.index = TakeIndex(line, at);
    // A second index is looked for only if the first one was there and moved at on.
    if (at > 1) variable->element.second = TakeIndex(line, at);
    if (at == line.size()) return named;
  }
  return std::make_shared<AWatchExpression>(std::move(tokens), isOwn);
}

// The watch has no name or tokens yet; ReadFrom fills them in. Any kind but kExpressionWatch is
// taken for a variable kind without a check.
std::shared_ptr<AWatch> NewVariableWatch(WatchKind kind) {
  if (kind == kExpressionWatch) return std::make_shared<AWatchExpression>();
  return std::make_shared<AWatchVariable>(kind);
}

}  // namespace zv
