/*
 * Turns a typed line into tokens, along with the stretch of text that each came from. LineLexer
 * moves fPosition through the text: a step looks at the first sign, which selects a special form,
 * an operator or a name, and the form then reads on to its own end. Names are looked up among
 * fields, commands, methods, plug-in commands, keywords and constants, and become variables if
 * nothing claims them. Text that can't be read is kept in unresolved tokens, so faults show up in
 * the tokens and not in a return value. The lookups depend on the global name source, plug-in list
 * and settings.
 */
#include "lang/tokens/line_tokenizer.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <span>

#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/task_user.h"
#include "lang/tokens/name_source.h"
#include "lang/tokens/vocabulary.h"
#include "platform/files/resources.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

// Characters of Mac Roman that mean something in the language.
enum SpecialCharacter : uint8_t {
  kDagger = 0xA0,
  kSectionSign = 0xA4,
  kBullet = 0xA5,  // around unresolved text, where that is shown so
  kPlusMinus = 0xB1,
  kLessOrEqualSign = 0xB2,
  kGreaterOrEqualSign = 0xB3,
  kRightGuillemet = 0xC8,
  kNoBreakSpace = 0xCA,
  kLeftQuote = 0xD4,
  kLozenge = 0xD7,
};

// What one token of text holds. Longer comments and unresolved texts are cut into several tokens,
// longer literals into a sum.
constexpr size_t kMaxLiteral = 80;
constexpr size_t kMaxName = 31;

// What ends a name. Blank, "'", "[", "]" and "." are absent, since names, references and numbers
// may hold them. So is ":", which ends a name just as part of ":=".
constexpr std::string_view kNameStops =
    "\"#$%&()*+-/;<=>\\^`{|}\xA0\xA4\xA5\xB1\xB2\xB3\xC8\xC9\xD4\xD7";
// Letters beyond ASCII that names of variables may hold, and names that begin with one.
constexpr std::string_view kVariableLetters = "\xA7\xAE\xBE\xCE\xCF\xDA\xDB\xDC\xDD\xDE\xDF";

constexpr bool IsDigit(uint8_t c) { return c >= '0' && c <= '9'; }
constexpr bool IsLetter(uint8_t c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
bool Contains(std::string_view characters, uint8_t c) {
  return characters.find(static_cast<char>(c)) != std::string_view::npos;
}

std::string_view WithoutTrailingBlanks(std::string_view text) {
  const size_t last = text.find_last_not_of(" \xCA");
  return text.substr(0, last + 1);  // npos + 1 = 0
}

// What can be typed for a character that few keyboards have, in the resource 'w2mT'.
struct Substitution {
  uint8_t character, filler, length;
  char sequence[3];
};
// The entries are read straight from the resource, so the layout has to match it to the byte.
static_assert(sizeof(Substitution) == 6);

// The list ends at an entry whose character is 0, after ten entries or with the resource,
// whichever comes first. The span points into the resource's block and copies nothing. Without the
// resource there are no substitutions.
std::span<const Substitution> Substitutions() {
  constexpr size_t kMostEntries = 10;
  const Handle table = GetResource("w2mT"_4, 128);
  if (!table) return {};
  const size_t count = std::min(GetHandleSize(table) / sizeof(Substitution), kMostEntries);
  const std::span entries(HPtr<Substitution>(table), count);
  const auto end = std::ranges::find(entries, uint8_t{0}, &Substitution::character);
  return entries.first(end - entries.begin());
}

// Several spellings may share a code: "//" and ">>" both shift to the right.
struct OperatorSign {
  std::string_view text;
  uint8_t code;
};
// Longer ones before those that they begin with.
constexpr OperatorSign kOperators[] = {
    {"//", kShiftRight},     {"/", kDivide},         {"*+", kScaleWidth}, {"*/", kScaleHeight},
    {"*", kMultiply},        {"<=", kLessOrEqual},   {"<<", kShiftLeft},  {"<", kLessThan},
    {">=", kGreaterOrEqual}, {">>", kShiftRight},    {">", kGreaterThan}, {"+", kAdd},
    {"-", kSubtract},        {"=", kEqualTo},        {"#", kNotEqualTo},  {"&", kAnd},
    {"^|", kExclusiveOr},    {"^", kPower},          {"|", kOr},          {"\xB1", 13},
    {"\\\\", kShiftLeft},    {"\\", kIntegerDivide}, {"%", kModulo},      {"~", 19},
    {"?+", kSetBit},         {"?-", kClearBit},      {"??", kTestBit},    {"?", kTestBit},
};

// A number as code holds it everywhere: 12, .5, 1.5e+3.
std::optional<double> PlainReal(std::string_view text) {
  double real = 0;
  const char* const end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, real);
  // The whole text must have been used: of "12abc" from_chars would read 12 and stop, which isn't
  // a number here.
  return read.ec == std::errc() && read.ptr == end ? std::optional(real) : std::nullopt;
}

// Blanks may part thousands, where the desktop writes them so.
bool HoldsTwoNumbers(std::string_view text) {
  constexpr std::string_view kBlanks = " \xCA";
  constexpr size_t kGroup = 3;
  const bool arePartedByBlanks = Contains(kBlanks, gSettings.thousandsSeparator);
  for (size_t blank = 0; (blank = text.find_first_of(kBlanks, blank)) != text.npos;) {
    // Each blank must be followed by exactly three digits. Where blanks part thousands, "1 234" is
    // one number, but "1 23" holds two.
    const size_t group = ++blank;
    const size_t end = std::min(text.find_first_not_of("0123456789", group), text.size());
    if (!arePartedByBlanks || end - group != kGroup) return true;
  }
  return false;
}

// Numbers with these signs between them; nothing else may stand in the text.
std::optional<std::vector<int32_t>> NumbersBetween(std::string_view text, std::string_view signs) {
  constexpr size_t kLongest = 11;
  std::vector<int32_t> numbers;
  if (text.size() > kLongest) return std::nullopt;
  bool isInNumber = false;
  for (const char c : text) {
    if (!IsDigit(c) && !Contains(signs, c) && c != ' ') return std::nullopt;
    // The first digit after something else begins a number, so "3/2/2026" gives 3, 2 and 2026.
    // Blanks part numbers just as the signs do, and several signs in a row add nothing.
    if (IsDigit(c) && !isInNumber) numbers.push_back(0);
    isInNumber = IsDigit(c);
    if (isInNumber) numbers.back() = numbers.back() * 10 + (c - '0');
  }
  if (numbers.empty()) return std::nullopt;
  return numbers;
}

// Month, day and year. Nothing for what is no day of the calendar, nor with points: whoever writes
// "3.2.2026" means the 3rd of February.
std::optional<DateRecord> DateOfCode(std::string_view text) {
  const auto numbers = NumbersBetween(text, "/-");
  if (!numbers) return std::nullopt;
  // Zeros alone, as in "00/00/00", stand for the empty date, which the tests below would refuse.
  if (std::ranges::count(*numbers, 0) == std::ssize(*numbers)) return DateRecord{};
  // Tested before the numbers are narrowed to 16 bits.
  if (numbers->size() != 3 || (*numbers)[0] > 12 || (*numbers)[1] > 31 || (*numbers)[2] > kLastYear)
    return std::nullopt;
  DateRecord date;
  date.month = static_cast<int16_t>((*numbers)[0]);
  date.day = static_cast<int16_t>((*numbers)[1]);
  const int32_t year = (*numbers)[2];
  // Years below 100 are short forms that still need their century.
  date.year = static_cast<int16_t>(year < 100 ? YearInCenturyWindow(year) : year);
  return IsValidDate(date) ? std::optional(date) : std::nullopt;
}

// Where fields can be named without their table.
struct HomeTable {
  TableDefinition definition;
  ZvFieldReference place{};  // in place of the definition: a table, or the field of a subtable
  int16_t number = 0;        // that references to its fields carry

  // The path leads into its subtables.
  NamedField Find(const ZvFieldReference& path, std::string_view name) const {
    if (name.empty()) return {};
    if (place.table != 0) return FindByPlace(path, name);
    TableDefinition owner = definition;
    if (path.field != 0) owner = owner.Subtable(path.field);
    for (int16_t i = 0; i < path.depth; ++i) owner = owner.Subtable(path.path[i]);
    // Runs from the last field down to 0, which means that none was found; of equal names the last
    // one wins.
    int16_t field = owner.FieldCount();
    while (field > 0 && !AreTextsEqual(name, PView(owner.Field(field).name))) --field;
    return {field, field > 0 && owner.Field(field).IsSubtable()};
  }

 private:
  NamedField FindByPlace(const ZvFieldReference& path, std::string_view name) const {
    ZvFieldReference whole = place;
    // The first step fills the field itself, later ones lengthen the path. What exceeds
    // kMaxFieldPath is ignored.
    const auto descend = [&whole](int16_t field) {
      if (whole.field == 0)
        whole.field = field;
      else if (whole.depth < kMaxFieldPath)
        whole.path[whole.depth++] = field;
    };
    if (path.field != 0) descend(path.field);
    for (int16_t i = 0; i < path.depth; ++i) descend(path.path[i]);
    return gNameSource.FindField(whole, name);
  }
};

// Reads one line, once: Read hands its result over. The text is a view, so it has to outlive the
// lexer.
class LineLexer {
 public:
  LineLexer(const HomeTable& home, std::string_view text, TextEscapes escapes,
            Notation notation = Notation::kOfCode, UnresolvedMarks marks = UnresolvedMarks::kShown)
      : fHome(home), fText(text), fEscapes(escapes), fNotation(notation), fMarks(marks) {}

  LexedLine Read() {
    while (fPosition < fText.size()) TokenizeNext();
    return std::move(fLine);
  }

 private:
  // Characters. Substituted ones may stand for several.
  struct Sign {
    uint8_t code = 0;  // 0: the line has ended
    size_t length = 0;
  };

  uint8_t ByteAt(size_t position) const {
    if (position >= fText.size()) return 0;
    // A zero byte within the text counts as 1, because 0 is reserved for the end of the line.
    return fText[position] ? static_cast<uint8_t>(fText[position]) : uint8_t{1};
  }

  Sign SignAt(size_t position) const {
    const std::string_view rest = fText.substr(std::min(position, fText.size()));
    // Typed sequences go before plain bytes, and the first entry that fits wins. The length tells
    // how many bytes to skip, which is why callers add it instead of 1.
    for (const Substitution& entry : fSubstitutions) {
      if (rest.starts_with(std::string_view(entry.sequence, std::min<size_t>(entry.length, 3))))
        return {entry.character, entry.length};
    }
    return {ByteAt(position), 1};
  }
  uint8_t Peek() const { return SignAt(fPosition).code; }

  bool TakeIf(std::string_view sign) {
    if (!fText.substr(fPosition).starts_with(sign)) return false;
    fPosition += sign.size();
    return true;
  }

  void TokenizeNext() {
    // fTokenStart stays at the first sign while the form reads on, so the token's run covers its
    // opening mark, too.
    const size_t start = fTokenStart = fPosition;
    const Sign c = SignAt(start);
    fPosition += c.length;
    switch (c.code) {
      case ' ':
      case '\t':
      case kNoBreakSpace: return;
      case '`': return TakeComment();
      case '"': return TakeText();
      case '!': return TakeDate();
      case '$': return TakeDollarName();
      case '(': return Append(kOpenParenthesis);
      case ')': return Append(kCloseParenthesis);
      case ';': return Append(kSeparator);
      case '{': return Append(kOpenBrace);
      case '}': return Append(kCloseBrace);
      case kSectionSign: return Append(kNamedVariable);
      case kLessOrEqualSign: return Append(kOpenCharacterIndex);
      case kGreaterOrEqualSign: return Append(kCloseCharacterIndex);
      case kRightGuillemet: return Append(kDereference);
      case kLozenge: return TakeInterprocessName();
      case kLeftQuote: return TakeNumberedName();
      case kDagger: return TakeBitOperatorOrTime();
      case kBullet: return TakeBullet();
      case ':':
        // Assignment is tested first; a ":" without "=" is the keyword that begins a case.
        if (TakeIf("=")) return Append(kAssignment);
        if (const uint8_t keyword = FindKeyword(":"); keyword != kEndOfLine) return Append(keyword);
        break;
      case '-':
        if (TakeIf(">")) return Append(kDereference);
        break;
      default: break;
    }
    // Operators and names are compared with the raw text, including their first sign, so the
    // position goes back to it.
    fPosition = start;
    if (!TakeOperator()) IsNameStart(c.code) ? TakeName() : TakeUnknownSigns(c);
  }

  // Stays as it was typed, and counts as a fault.
  void TakeUnknownSigns(const Sign& first) {
    fPosition += first.length;
    // A first sign that would end a name is left on its own. Otherwise everything up to the next
    // such sign goes into one fault.
    if (!Contains(kNameStops, first.code))
      while (fPosition < fText.size() && !IsNameStop()) ++fPosition;
    AppendUnresolved(WithoutTrailingBlanks(fText.substr(fTokenStart, fPosition - fTokenStart)));
  }

  // What stands between two of them is read anew.
  void TakeBullet() {
    // Where marks are shown, bullets count in pairs and leave no tokens themselves. An opening one
    // without a partner further on is unresolved text, as is each bullet where marks aren't shown.
    const bool areMarks = fMarks == UnresolvedMarks::kShown;
    if (areMarks &&
        (fIsBetweenBullets || fText.find(static_cast<char>(kBullet), fPosition) != fText.npos))
      fIsBetweenBullets = !fIsBetweenBullets;
    else
      AppendUnresolved(fText.substr(fTokenStart, 1));
  }

  // "<<" is no shift when ">" follows: then an interprocess variable begins behind the first "<".
  bool TakeOperator() {
    const std::string_view rest = fText.substr(fPosition);
    for (const OperatorSign& sign : kOperators) {
      if (!rest.starts_with(sign.text) || (sign.text == "<<" && rest.starts_with("<<>"))) continue;
      fPosition += sign.text.size();
      AppendOperator(sign.code);
      return true;
    }
    return false;
  }

  // Of tokens that are made of one piece of text the first one has it.
  void Append(const TokenRecord& token) {
    fLine.tokens.Append(token);
    // Tokens and runs are added together and must stay so: run n belongs to token n, which the
    // search for the command at the caret relies on.
    fLine.runs.push_back({static_cast<int32_t>(fTokenStart), static_cast<int32_t>(fPosition),
                          GetTokenDisplayClass(token)});
    fTokenStart = fPosition;
  }
  void Append(uint8_t kind, std::string_view text = {}) {
    TokenRecord token;
    token.kind = kind;
    token.text = text;
    Append(token);
  }
  void AppendPieces(uint8_t kind, std::string_view text) {
    // Runs at least once, so an empty comment still leaves a token. A text of 200 characters
    // becomes pieces of 80, 80 and 40.
    do {
      Append(kind, text.substr(0, kMaxLiteral));
      text.remove_prefix(std::min(text.size(), kMaxLiteral));
    } while (!text.empty());
  }
  void AppendUnresolved(std::string_view text) {
    AppendPieces(kUnresolvedText, WithoutTrailingBlanks(text));
  }
  void AppendOperator(uint8_t code) {
    TokenRecord token;
    token.kind = kOperatorToken;
    token.operatorCode = code;
    Append(token);
  }
  template <class Set>
  void AppendLiteral(uint8_t type, Set set) {
    TokenRecord token;
    token.kind = kLiteralToken;
    token.literal = type;
    set(token);
    Append(token);
  }

  // Everything up to the mark, or to the end of the line.
  std::string_view TakeUpTo(uint8_t mark) {
    const size_t start = fPosition;
    const auto isBehindText = [this] { return fIsBetweenBullets && Peek() == kBullet; };
    while (fPosition < fText.size() && Peek() != mark && !isBehindText()) ++fPosition;
    const std::string_view text = fText.substr(start, fPosition - start);
    if (fPosition < fText.size() && !isBehindText()) fPosition += SignAt(fPosition).length;
    return text;
  }

  void TakeComment() {
    const std::string_view text = fText.substr(fPosition);
    fPosition = fText.size();
    AppendPieces(kComment, text);
  }

  std::string TakeEscapedText() {
    std::string text;
    while (!TakeIf("\"")) {
      // Set anew for each character, so it remains true just when the line ends without the
      // closing quote.
      fLine.hasOpenText = fPosition == fText.size();
      if (fLine.hasOpenText) break;
      text += TakeTextCharacter();
    }
    return text;
  }
  // A backslash in front of anything else stands for itself.
  char TakeTextCharacter() {
    // Both lists go by the same index: the letter found at place 0 or 1 means a line feed, at 2 or
    // 3 a return.
    static constexpr std::string_view kLetters = "nNrRtT\"'?\\", kMeanings = "\n\n\r\r\t\t\"'?\\";
    const char c = fText[fPosition++];
    if (c != '\\' || fPosition == fText.size()) return c;
    if (const size_t letter = kLetters.find(fText[fPosition]); letter != std::string_view::npos) {
      ++fPosition;
      return kMeanings[letter];
    }
    return TakeControlCode().value_or(c);
  }
  // "x1b"
  std::optional<char> TakeControlCode() {
    const std::string_view code = fText.substr(fPosition, 3);
    if (code.size() < 3 || UpperChar(code[0]) != 'X') return std::nullopt;
    const int32_t high = HexDigitValue(code[1]), low = HexDigitValue(code[2]);
    // Limited to 00 to 1F: "x1b" gives 1 * 16 + 11 = 27. For "x41" the backslash stays as it is,
    // and the rest is read as ordinary text.
    if (high < 0 || high > 1 || low < 0) return std::nullopt;
    fPosition += code.size();
    return static_cast<char>(high * 16 + low);
  }

  // A long one becomes a sum of several.
  void TakeText() {
    const std::string whole =
        fEscapes == TextEscapes::kRead ? TakeEscapedText() : std::string(TakeUpTo('"'));
    std::string_view text = whole;
    // The parentheses let the sum act as a single operand beside whatever operators surround it.
    // With 200 characters it has three parts of 80, 80 and 40.
    const bool isSum = text.size() > kMaxLiteral;
    if (isSum) Append(kOpenParenthesis);
    for (;;) {
      AppendLiteral(kZvAlpha,
                    [&](TokenRecord& token) { token.text = text.substr(0, kMaxLiteral); });
      text.remove_prefix(std::min(text.size(), kMaxLiteral));
      // Tested after a part has been added: an empty text still becomes a literal, and one of
      // exactly 80 characters gets no "+" behind it.
      if (text.empty()) break;
      AppendOperator(kAdd);
    }
    if (isSum) Append(kCloseParenthesis);
  }

  void TakeDate() {
    const std::string_view text = TakeUpTo('!');
    const std::optional<DateRecord> date =
        fNotation == Notation::kOfCode ? DateOfCode(text) : ReadTypedDate(text, {});
    // The marks are kept with the text. FindUnknownName in the line check knows a bad date by its
    // leading "!".
    if (!date) return AppendUnresolved(fText.substr(fTokenStart, fPosition - fTokenStart));
    AppendLiteral(kZvDate, [&](TokenRecord& token) { token.date = *date; });
  }

  // The sign behind the dagger decides: "+" sets a bit, "-" clears one, a second dagger tests one.
  // Anything else is a time that reaches up to the next dagger.
  void TakeBitOperatorOrTime() {
    if (TakeIf("+")) return AppendOperator(kSetBit);
    if (TakeIf("-")) return AppendOperator(kClearBit);
    if (Peek() == kDagger) {
      fPosition += SignAt(fPosition).length;
      return AppendOperator(kTestBit);
    }
    int32_t seconds = 0;
    const std::string_view text = TakeUpTo(kDagger);
    // NumbersBetween just filters here: the time may hold digits, colons and blanks, and nothing
    // else gets as far as ParseTime.
    if (!NumbersBetween(text, ":") || !ParseTime(text, seconds))
      return AppendUnresolved(fText.substr(fTokenStart, fPosition - fTokenStart));
    AppendLiteral(kZvTime, [&](TokenRecord& token) { token.longint = seconds; });
  }

  // "k8;3" is a constant, "11000;3" a command of a plug-in.
  void TakeNumberedName() {
    const std::string_view text = TakeUpTo(kLeftQuote);
    const std::string_view separator = SymbolText(kSeparatorSymbol);
    const size_t second = text.find(separator);
    NumberedName name;
    name.list = static_cast<int16_t>(PStringToLong(text.substr(0, second)));
    if (second != std::string_view::npos)
      name.item = static_cast<int16_t>(PStringToLong(text.substr(second + separator.size())));
    // A "k" anywhere between the quotes makes it a constant.
    const bool isConstant = Contains(text, 'k');
    Append(isConstant ? kConstantToken : kPluginCommandToken, EncodeNumberedName(name).View());
  }

  static bool IsVariableCharacter(uint8_t c) {
    // Compared in upper case, so kVariableLetters needs one form of each letter.
    const uint8_t plain = UpperChar(c);
    return IsDigit(plain) || IsLetter(plain) || plain == ' ' || plain == '_' ||
           (plain && Contains(kVariableLetters, plain));
  }

  template <class Belongs>
  std::string_view TakeWhile(Belongs belongs) {
    const size_t start = fPosition;
    while (fPosition < fText.size() && belongs(Peek())) ++fPosition;
    // Reads on to the end of the run but returns 80 characters at most, without the blanks at
    // their end. The surplus is consumed, not read as another token.
    return WithoutTrailingBlanks(fText.substr(start, fPosition - start).substr(0, kMaxLiteral));
  }

  void TakeInterprocessName() {
    Append(kInterprocessVariable, TakeWhile(IsVariableCharacter).substr(0, kMaxName));
  }

  void TakeDollarName() {
    const std::string_view name =
        TakeWhile([](uint8_t c) { return c == '$' || IsVariableCharacter(c); });
    // The first "$" has been read already. "$abc" leaves a letter and is a local variable; "$12"
    // leaves digits and is a parameter.
    if (name.find_first_not_of("$0123456789 ") != std::string_view::npos)
      return Append(kLocalVariable, name.substr(0, kMaxName));
    // "${" is the parameter whose number is computed; a bare "$" becomes number 0.
    if (name.empty()) return AppendParameter(Peek() == '{' ? kIndexedParameter : 0);
    // Another number would not be the one that was typed.
    const std::string_view digits =
        name.substr(std::min(name.find_first_not_of("$ 0"), name.size()));
    // More than five digits count as 32768 without being converted. So "$99999" and "$1234567"
    // both stay unresolved, while "$007" is parameter 7.
    const int32_t number = digits.size() > 5 ? INT16_MAX + 1 : PStringToLong(digits);
    if (number > INT16_MAX) return Append(kUnresolvedText, "$" + std::string(name));
    AppendParameter(static_cast<int16_t>(number));
  }
  void AppendParameter(int16_t number) {
    TokenRecord token;
    token.kind = kParameterToken;
    token.number = number;
    Append(token);
  }

  static bool IsNameStart(uint8_t c) {
    // A blank may stand within a name but not begin one.
    return c == '[' || c == '.' || c == ':' || (c != ' ' && IsVariableCharacter(c));
  }
  bool IsNameStop() const {
    return Contains(kNameStops, Peek()) || fText.substr(fPosition).starts_with(":=");
  }

  void TakeName() {
    // The first character is taken untested. Blanks don't end a name, so "Current date" is read in
    // one piece, and blanks before a following parenthesis are used up as well.
    const size_t start = fPosition++;
    while (fPosition < fText.size() && (!IsNameStop() || TakeIfSignOfExponent(start))) ++fPosition;
    const std::string_view name = WithoutTrailingBlanks(fText.substr(start, fPosition - start));
    if (name.size() > kMaxLiteral) return AppendUnresolved(name);
    const bool isReference = name.find_first_of("'[") != std::string_view::npos;
    // A number goes first, because a typed one may hold a "'" where the desktop parts thousands
    // with it.
    isReference && !RealOf(name) ? TakeFieldReference(name) : TakePlainName(name);
  }
  // That of "1.5e+3", which ends every other name. Leaves the digit behind it.
  bool TakeIfSignOfExponent(size_t start) {
    const std::string_view number = fText.substr(start, fPosition - start);
    const char point = fNotation == Notation::kOfCode ? '.' : gSettings.decimalSeparator;
    // At the "+" of "1.5e+3" the text so far is "1.5e": digits and point, then the E at the very
    // end. In "x1e+3" the x rules that out, and the "+" is an operator.
    const bool isExponent =
        number.size() > 1 && UpperChar(number.back()) == 'E' &&
        number.find_first_not_of(std::string("0123456789") + point) == number.size() - 1;
    const bool isSigned = fText[fPosition] == '+' || fText[fPosition] == '-';
    if (!isExponent || !isSigned || !IsDigit(ByteAt(fPosition + 1))) return false;
    // Steps over the sign; the loop in TakeName then steps over the digit.
    ++fPosition;
    return true;
  }

  // [Table]Field'Subfield'Subfield. Some names of fields hold a "'" themselves.
  void TakeFieldReference(std::string_view name) {
    TokenRecord token;
    token.kind = kFieldToken;
    if (ResolveField(name, token.field)) return Append(token);
    AppendUnresolved(name);
  }

  // A name without brackets is looked up in the home table. On failure the reference may be half
  // filled, so the caller must drop it.
  bool ResolveField(std::string_view name, ZvFieldReference& reference) {
    if (name.starts_with('[')) {
      const size_t close = name.find(']');
      if (close == std::string_view::npos) return false;
      reference.table = gNameSource.FindTable(name.substr(1, close - 1));
      if (reference.table == 0) return false;
      name.remove_prefix(close + 1);
      // "[Table]" alone refers to the table and leaves the field at 0.
      if (name.empty()) return true;
    }
    const auto find = [&](std::string_view field) { return FindSubfield(reference, field); };
    const size_t pathStart = name.find('\'');
    const NamedField whole = find(name);
    // The whole name is tried first, for fields with a "'" in their own name. Only then is it cut
    // at the first "'" and the rest taken as a path.
    const NamedField field = whole.field ? whole : find(name.substr(0, pathStart));
    if (field.field == 0) return false;
    reference.field = field.field;
    if (whole.field == 0 && !ResolvePath(name.substr(pathStart + 1), field.isSubtable, reference))
      return false;
    // Must wait until the path is resolved: as long as the table is 0, FindSubfield searches the
    // home table.
    if (reference.table == 0) reference.table = fHome.number;
    return true;
  }

  bool ResolvePath(std::string_view path, bool isSubtable, ZvFieldReference& reference) {
    while (true) {
      // A further step is possible only below a subtable, and only while the path has room.
      if (!isSubtable || reference.depth == kMaxFieldPath) return false;
      const size_t end = path.find('\'');
      const NamedField step = FindSubfield(reference, path.substr(0, end));
      if (step.field == 0) return false;
      reference.path[reference.depth++] = step.field;
      if (end == std::string_view::npos) return true;
      isSubtable = step.isSubtable;
      path = path.substr(end + 1);
    }
  }

  NamedField FindSubfield(const ZvFieldReference& reference, std::string_view name) const {
    return reference.table != 0 ? gNameSource.FindField(reference, name)
                                : fHome.Find(reference, name);
  }

  // The order decides which meaning wins when a name has several; a field of the home table comes
  // before commands and methods.
  void TakePlainName(std::string_view name) {
    if (ReadsAsNumber(name)) return TakeNumber(name);
    TokenRecord token;
    PStr<31> stored;  // the method's own spelling, or what stands for a constant
    // Where a field shares its name with a routine, a parenthesis behind the name selects the
    // routine.
    const bool isCalled = Peek() == '(' && IsRoutine(name);
    if (const NamedField field = fHome.Find({}, name); field.field != 0 && !isCalled) {
      token.kind = kFieldToken;
      token.field = {field.field, fHome.number, 0, {}};
    } else if (const int16_t command = FindCommandByName(name); command != 0) {
      token.kind = kCommandToken;
      token.number = command;
    } else if (gNameSource.FindMethod(name, stored)) {
      const bool isTooLong = name.size() > kMaxName;
      token.kind = isTooLong ? kUnresolvedText : kMethodToken;
      token.text = isTooLong ? PView(name) : PView(stored);
    } else if (const int16_t pluginCommand = FindPluginCommand(name); pluginCommand != 0) {
      token.kind = kPluginCommandToken;
      token.text = EncodePluginCommandName(pluginCommand);
    } else if (const uint8_t keyword = FindKeyword(name); keyword != kEndOfLine) {
      token.kind = keyword;
    } else if (gNameSource.FindConstant(name, stored)) {
      token.kind = kConstantToken;
      token.text = stored;
    } else if (IsDigit(name[0]) || name[0] == '.') {
      // Reached when nothing bears that name, so a method whose name begins with a digit is found
      // before the text is tried as a number in the desktop's notation or as a hexadecimal one.
      return TakeNumber(name);
    } else {
      // Too long for a variable; cutting it could make two names the same.
      token.kind = name.size() > kMaxName ? kUnresolvedText : kProcessVariable;
      token.text = name;
    }
    Append(token);
  }

  // A field may be called "Length" or "If".
  static bool IsRoutine(std::string_view name) {
    PStr<31> stored;
    return FindCommandByName(name) != 0 || gNameSource.FindMethod(name, stored) ||
           FindPluginCommand(name) != 0 || FindKeyword(name) != kEndOfLine;
  }

  // Plug-ins with these ids keep the order of their commands, so that a command can change its
  // name.
  static PStr<31> EncodePluginCommandName(int16_t number) {
    const PluginNames::Command& command = gPluginNames.commands[number - 1];
    const PluginNames::Plugin& plugin = gPluginNames.plugins[command.owner - 1];
    // Ids from 10000 to 14999 are stored by number: if the plug-in's first command is 40, command
    // 43 becomes item 3. The others are stored by name.
    if (plugin.id < 10000 || plugin.id >= 15000) return command.name;
    return EncodeNumberedName({plugin.id, static_cast<int16_t>(number - plugin.firstCommand)});
  }

  std::optional<double> RealOf(std::string_view text) const {
    if (fNotation == Notation::kOfCode) return PlainReal(text);
    // Reads the first character, so the text may not be empty.
    const bool isNumber = IsDigit(text[0]) || text[0] == gSettings.decimalSeparator;
    return isNumber && !HoldsTwoNumbers(text) ? ReadTypedNumber(text) : std::nullopt;
  }
  std::optional<int64_t> WholeNumberOf(std::string_view text) const {
    if (fNotation == Notation::kOfDesktop) return ReadTypedInteger64(text);
    int64_t number = 0;
    const char* const end = text.data() + text.size();
    const auto read = std::from_chars(text.data(), end, number);
    return read.ec == std::errc() && read.ptr == end ? std::optional(number) : std::nullopt;
  }
  void TakeNumber(std::string_view text) {
    if (text.starts_with("0x") || text.starts_with("0X")) return TakeHexNumber(text);
    const std::optional<double> real = RealOf(text);
    if (!real) return TakeNameWithDigits(text);
    // Numbers are normally reals. A whole number that a real can't hold, such as 9007199254740993,
    // which would be rounded, is kept as a 64-bit integer instead.
    if (const std::optional<int64_t> whole = WholeNumberOf(text); whole && !int64::FitsReal(*whole))
      return AppendLiteral(kZvInteger64, [&](TokenRecord& token) { token.integer64 = *whole; });
    AppendLiteral(kZvReal, [&](TokenRecord& token) { token.real = *real; });
  }
  void TakeHexNumber(std::string_view text) {
    constexpr size_t kMostDigits = 8;
    const std::string_view digits = text.substr(2);
    // One to eight digits: "0x1F" is 31. A bare "0x" falls through to the test for names and
    // becomes a variable.
    const bool isNumber =
        !digits.empty() && digits.size() <= kMostDigits &&
        std::ranges::all_of(digits, [](char digit) { return HexDigitValue(digit) >= 0; });
    if (!isNumber) return TakeNameWithDigits(text);
    AppendLiteral(kZvLongint,
                  [&](TokenRecord& token) { token.longint = PStringToHexLong(digits); });
  }
  // "12abc" can be a variable, "1 2" can't.
  void TakeNameWithDigits(std::string_view name) {
    // At least one character must be something other than a digit or blank, and "1.5.2" fails
    // because a variable can't hold a point.
    const bool isName = name.size() <= kMaxName && std::ranges::all_of(name, IsVariableCharacter) &&
                        name.find_first_not_of("0123456789 ") != std::string_view::npos;
    isName ? Append(kProcessVariable, name) : AppendUnresolved(name);
  }

  const HomeTable fHome;
  const std::string_view fText;
  const TextEscapes fEscapes;
  const Notation fNotation;
  const UnresolvedMarks fMarks;
  const std::span<const Substitution> fSubstitutions = Substitutions();
  // The next byte to read, and where the text of the current token begins.
  size_t fPosition = 0, fTokenStart = 0;
  bool fIsBetweenBullets = false;
  LexedLine fLine;
};

}  // namespace

bool ReadsAsNumber(std::string_view name) {
  // The test of the first character keeps out "-1" and "inf", which from_chars would accept.
  return !name.empty() && (IsDigit(name[0]) || name[0] == '.') && PlainReal(name).has_value();
}

bool TokenizeLine(TableDefinition defaultTable, Handle tokens, std::string_view text,
                  TextEscapes escapes, Notation notation) {
  const TaskUser* user = CurrentTaskUser();
  const HomeTable home{.definition = defaultTable,
                       .number = user ? user->defaultTable : int16_t{0}};
  // The result tells whether the tokens could be stored; unresolved names don't make it false.
  return LineLexer(home, text, escapes, notation).Read().tokens.Store(tokens);
}

// Gives no number for the home table, so fields that are named without a table keep table 0 in
// their references.
LexedLine ReadMethodLine(const ZvFieldReference& home, std::string_view text) {
  return LineLexer({.place = home}, text, TextEscapes::kRead, Notation::kOfCode,
                   UnresolvedMarks::kNone)
      .Read();
}

bool IsOneName(PView name) {
  const OwnedHandle line = NewTokenStream();
  if (!line || !TokenizeLine({}, line.get(), name)) return false;
  TokenRecord token, next;
  int32_t offset = 0;
  ReadNextToken(line.get(), token, offset);
  ReadNextToken(line.get(), next, offset);
  const bool isName = token.kind == kProcessVariable || token.kind == kMethodToken;
  // The spelling is compared, too, since reading drops blanks around a name and puts a method's
  // own spelling in place of the typed one.
  return isName && next.kind == kEndOfLine && PView(token.text) == name;
}

TokenRecord TokenizeAndReadFirst(PView text) {
  TokenRecord token;
  const OwnedHandle line = NewTokenStream();
  if (!line || !LineLexer({}, text, TextEscapes::kNone).Read().tokens.Store(line.get()))
    return token;
  int32_t offset = 0;
  ReadNextToken(line.get(), token, offset);
  // For other kinds the field is cleared, so it can be read without looking at the kind first.
  if (token.kind != kFieldToken) token.field = {};
  return token;
}

}  // namespace zv
