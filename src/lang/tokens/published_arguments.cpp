/*
 * Finds out what a method takes and answers from the declarations in its code, and stores the
 * result as bytes. MethodScanner is given the code line by line; TakeLine collects one call at a
 * time in a Declaration, and Complete merges it into the arguments known so far. Later lines
 * therefore add to earlier ones or replace them. SavePublishedArguments and LoadPublishedArguments
 * write and read the same list as zero-terminated strings.
 */
#include "lang/tokens/published_arguments.h"

#include <algorithm>
#include <bitset>

#include "lang/tokens/name_source.h"
#include "platform/base/bytes.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr size_t kMostParameters = 100, kLongestName = 31;

// What the commands that declare variables make of them.
uint8_t DeclaredType(int16_t command) {
  switch (command) {
    case 282:
    case 283: return kZvLongint;
    case 284:
    case 293: return kZvText;
    case 285: return kZvReal;
    case 305: return kZvBoolean;
    case 306: return kZvTime;
    case 307: return kZvDate;
    case 604: return kZvBlob;
    default: return kZvUndefined;
  }
}

// Whole number of a literal or a named constant; reals lose their fraction. 0 stands for a
// constant that isn't found and for literals that are no numbers.
int32_t NumberOf(const TokenRecord& token) {
  if (token.kind == kConstantToken) {
    TypedValue value{kZvUndefined};
    if (!gNameSource.ReadConstant(token.text, value)) return 0;
    return value.type == kZvReal ? static_cast<int32_t>(value.real) : value.longint;
  }
  return token.literal == kZvReal      ? static_cast<int32_t>(token.real)
         : token.literal == kZvLongint ? token.longint
                                       : 0;
}

// -1: it is the name of a variable.
int16_t ParameterOf(std::string_view variable) {
  // "$1" gives 1 and "$0" gives 0, but "$total" gives -1, as a digit must follow the sign.
  const bool isParameter =
      variable.size() > 1 && variable[0] == '$' && variable[1] >= '0' && variable[1] <= '9';
  return isParameter ? static_cast<int16_t>(PStringToLong(variable.substr(1))) : int16_t{-1};
}

// A new entry is still blank, so the caller has to fill in what it was searched by. The reference
// holds only until the list grows again.
template <class Matches>
PublishedArgument& FindOrAdd(PublishedArguments& arguments, Matches matches) {
  const auto found = std::ranges::find_if(arguments, matches);
  return found == arguments.end() ? arguments.emplace_back() : *found;
}

}  // namespace

// A name that was given wins. Without one the number makes it, and with neither the answer is
// empty.
std::string PublishedArgument::PublishedName() const {
  return !name.empty() || number < 0 ? name : "Quill_arg" + std::to_string(number);
}
std::string PublishedArgument::VariableText() const {
  return !variable.empty() || number < 0 ? variable : "$" + std::to_string(number);
}

// State of one call. A plain declaration sets `type` at its command and leaves `step` at kNone;
// kDeclareSoapArgument sets `step` to kVariable, and the arguments then move it through type,
// direction and name.
struct MethodScanner::Declaration {
  enum Step : uint8_t { kNone, kVariable, kType, kDirection, kName };
  uint8_t type = kZvUndefined;
  Step step = kNone;  // what of the declaration comes next
  std::bitset<kMostParameters> parameters;
  std::string variable, name;
  bool isOutput = false;

  void TakeParameter(int16_t number);
  void TakeConstant(const TokenRecord& token);
};

void MethodScanner::Declaration::TakeParameter(int16_t number) {
  if (number < 0 || number >= static_cast<int16_t>(kMostParameters)) return;
  // Outside a declaration a parameter is mere use of a value. Inside a plain one several may
  // follow each other, as in a call with $1 and $2, and each sets its bit.
  if (type == kZvUndefined && step != kVariable) return;
  parameters.set(static_cast<size_t>(number));
  if (step == kVariable) step = kType;
}

void MethodScanner::Declaration::TakeConstant(const TokenRecord& token) {
  switch (step) {
    case kType:
      type = static_cast<uint8_t>(NumberOf(token));
      // Integers count as long integers, as they do in DeclaredType.
      if (type == kZvInteger) type = kZvLongint;
      step = kDirection;
      break;
    case kDirection:
      // 2 means output; other numbers, and a constant that can't be read, mean input.
      isOutput = NumberOf(token) == 2;
      step = kName;
      break;
    case kName: name = token.text.View().substr(0, kLongestName); break;
    default: break;
  }
}

void MethodScanner::TakeLine(std::string_view tokens) {
  Declaration declaration;
  int opened = 0, closed = 0;
  int32_t offset = 0;
  for (TokenRecord token;;) {
    ReadNextToken(tokens, token, offset);
    switch (token.kind) {
      case kEndOfLine:
      // An operator ends the reading of the line; declarations completed before it stay.
      case kOperatorToken: return;
      case kCommandToken:
        if (token.number == kDeclareSoapArgument)
          declaration.step = Declaration::kVariable;
        else
          declaration.type = DeclaredType(token.number);
        break;
      case kProcessVariable:
      case kLocalVariable:
      case kInterprocessVariable:
        if (declaration.step != Declaration::kVariable) break;
        declaration.variable = token.text.View();
        declaration.step = Declaration::kType;
        break;
      case kParameterToken: declaration.TakeParameter(token.number); break;
      case kLiteralToken:
      case kConstantToken: declaration.TakeConstant(token); break;
      case kOpenParenthesis: ++opened; break;
      case kCloseParenthesis:
        // Only the parenthesis that balances those opened so far completes a declaration. Each
        // closing one clears the state, so nothing leaks into the next call on the line.
        if (++closed == opened &&
            (declaration.type != kZvUndefined || declaration.step != Declaration::kNone))
          Complete(declaration);
        declaration = {};
        break;
      case kSeparator: break;
      // Other tokens cancel the type, and with it a plain declaration.
      default: declaration.type = kZvUndefined;
    }
  }
}

void MethodScanner::Complete(const Declaration& declaration) {
  for (size_t n = 0; n < kMostParameters; ++n) {
    if (!declaration.parameters[n]) continue;
    PublishedArgument& argument =
        FindOrAdd(fArguments, [&](const PublishedArgument& a) { return a.number == int16_t(n); });
    argument.number = static_cast<int16_t>(n);
    // For numbered parameters the number decides on the direction: $0 is the result, the others
    // are inputs.
    argument.isOutput = n == 0;
    argument.type = declaration.type;
    // A declaration without a name keeps the one known before, so a plain one may follow and
    // change only the type.
    if (!declaration.name.empty()) argument.name = declaration.name;
  }
  if (declaration.parameters.any() || declaration.variable.empty()) return;
  PublishedArgument& argument = FindOrAdd(fArguments, [&](const PublishedArgument& a) {
    return a.PublishedName() == declaration.variable;
  });
  // Unlike a numbered parameter, a variable's entry is replaced as a whole.
  argument = {.name = declaration.name.empty() ? declaration.variable : declaration.name,
              .variable = declaration.variable,
              .number = ParameterOf(declaration.variable),
              .isOutput = declaration.isOutput,
              .type = declaration.type};
}

// Four strings for each argument: direction, name, variable and type as a decimal number. Names
// that come from the number are written out. The direction is never empty, so the single zero at
// the end can't be taken for another argument.
std::string SavePublishedArguments(const PublishedArguments& arguments) {
  std::string bytes;
  for (const PublishedArgument& argument : arguments)
    for (const std::string& text :
         {std::string(argument.isOutput ? "OUT" : "IN"), argument.PublishedName(),
          argument.VariableText(), std::to_string(argument.type)})
      bytes.append(text.substr(0, 255)).push_back('\0');
  bytes += '\0';
  return bytes;
}

PublishedArguments LoadPublishedArguments(std::string_view bytes) {
  PublishedArguments arguments;
  ByteReader reader(bytes);
  while (true) {
    const std::string_view direction = reader.CString();
    if (direction.empty()) return arguments;
    // Unknown strings are passed over one by one until a direction turns up.
    if (direction != "IN" && direction != "OUT") continue;
    // The strings are read in the order of these declarations, which has to match the order of
    // saving.
    const std::string name(reader.CString().substr(0, 255)), variable(reader.CString());
    const std::string type(reader.CString());
    if (name.empty() || variable.empty() || type.empty()) return arguments;
    // Of two entries with the same name the later one replaces the earlier.
    PublishedArgument& argument =
        FindOrAdd(arguments, [&](const PublishedArgument& a) { return a.PublishedName() == name; });
    argument = {.name = name,
                .variable = variable,
                .number = ParameterOf(variable),
                .isOutput = direction == "OUT",
                .type = static_cast<uint8_t>(PStringToLong(type))};
  }
}

}  // namespace zv
