/*
 * Reads the declarations of commands and turns them into names, tips, themes and syntax tables.
 * Names and tips go into the collections as soon as a command is read, while themes and parameter
 * states wait in maps ordered by number. AddTablesTo builds the tables from these maps, so it has
 * to run after all sources are read: only then are the reserved numbers and the list of theme
 * names complete. ParameterCompiler turns a parameter list into a chain of numbered states, which
 * the syntax table stores.
 */
#include "tools/rescomp/commands.h"

#include <algorithm>

#include "platform/base/bytes.h"

namespace zv {
namespace {

constexpr int kHighestCommand = 1999;
// Ids of the string lists in the program that hold the names of commands and of themes.
constexpr int16_t kCommandNames = 8, kThemeNames = 4;
constexpr std::string_view kRepeated = "…";

constexpr struct {
  std::string_view word;
  uint8_t kind;
} kKinds[] = {
    {"number", 1},     {"real", 2},        {"string", 3},       {"text", 4},        {"date", 5},
    {"boolean", 6},    {"time", 7},        {"pointer", 8},      {"any", 9},         {"value", 10},
    {"variable", 11},  {"field", 12},      {"target", 13},      {"tablefield", 14}, {"table", 15},
    {"parameter", 16}, {"fieldtable", 17}, {"targetparam", 18}, {"varparam", 19},   {"star", 20},
    {"greater", 21},   {"less", 22},       {"direction", 30},   {"line", 31},
};

// How a state leads on after a match: to nextA, to itself again until nextB takes over, or back to
// nextB for another round of a group.
enum Transition : uint8_t { kGoOn = 0, kRepeatState = 1, kNextRound = 3 };

// Parses by recursive descent and appends states as it goes. The state at index i has the number i
// + 1, and links are often set to the next number before that state exists. One object compiles
// one list, since Compile moves the states out.
class ParameterCompiler {
 public:
  explicit ParameterCompiler(Source& source) : fSource(source) {}

  std::vector<SyntaxState> Compile() {
    fSource.Expect("(");
    TakeList(")", false);
    const auto count = int16_t(fStates.size());
    for (SyntaxState& state : fStates) {
      // The last parameter links to a state that was never made; such links become -1, the end.
      // Alternatives need no such care, as the state they name is always appended. A repeating
      // state with nothing behind it may end the call, so it is optional.
      for (int16_t* link : {&state.nextA, &state.nextB})
        if (*link > count) *link = -1;
      if (state.transition == kRepeatState) state.optional = state.nextB == -1;
    }
    if (MayBeEmpty()) AddLeadingEnd();
    return std::move(fStates);
  }

 private:
  int16_t NextNumber() const { return int16_t(fStates.size() + 1); }

  // Brackets make everything inside them optional, also in nested groups; a group in braces takes
  // over what holds around it.
  void TakeList(std::string_view end, bool optional) {
    if (fSource.TakeIf(end)) return;
    do {
      if (fSource.TakeIf("["))
        TakeList("]", true);
      else if (fSource.TakeIf("{"))
        TakeRounds(optional);
      else
        TakeParameter(optional);
    } while (fSource.TakeIf(","));
    fSource.Expect(end);
  }

  // x | y | z…
  void TakeParameter(bool optional) {
    const size_t first = fStates.size();
    do {
      // In "number | text" at the start, state 1 gets the alternative 2, and both get nextA 3. The
      // last of a choice keeps -1, so an argument that fits none has nowhere left to go.
      if (fStates.size() > first) fStates.back().alternative = NextNumber();
      fStates.push_back({.kind = TakeKind(), .optional = optional});
    } while (fSource.TakeIf("|"));
    const size_t end = fStates.size();
    Join(first, end, int16_t(end + 1));
    if (fSource.TakeIf(kRepeated)) RepeatParameter(first, end);
  }

  // A state that repeats stays where it is. So the states of a choice lead back to the first of
  // them, and one that comes too late to match anything ends the repetition.
  void RepeatParameter(size_t first, size_t end) {
    // "number…" alone gives state 1 and a repeating state 2. For "number | text…", states 1 and 2
    // take the first argument, 3 and 4 repeat the choice and return to 3, and 5 is a second "text"
    // that is reached only when 4 has failed on the same argument. Its nextB, 6, is what stands
    // behind.
    const int16_t firstAgain = NextNumber();
    for (size_t i = first; end - first > 1 && i < end; ++i) {
      // A copy, since push_back may move the states.
      SyntaxState again = fStates[i];
      again.alternative = int16_t(NextNumber() + 1);
      again.nextA = firstAgain;
      fStates.push_back(again);
    }
    SyntaxState last = fStates[end - 1];
    last.transition = kRepeatState;
    last.nextA = -1;
    last.nextB = int16_t(NextNumber() + 1);
    fStates.push_back(last);
  }

  // {x, y}…: after each round a state for x leads back to y, or on to what stands behind it.
  void TakeRounds(bool optional) {
    const size_t first = fStates.size();
    TakeList("}", optional);
    fSource.Expect(kRepeated);
    SyntaxState again = fStates[first];
    // Only the first state is copied for the next round, and its alternative would lead back into
    // the first round.
    if (again.alternative > 0) fSource.Fail("a repeated group can't begin with a choice");
    again.transition = kNextRound;
    // The number of the group's second state, as the copy has already matched the first. {number,
    // text}… at the start gives states 1 and 2, then 3 as another "number" that returns to 2.
    again.nextB = int16_t(first + 2);
    again.nextA = -1;
    fStates.push_back(again);
  }

  void Join(size_t first, size_t end, int16_t next) {
    for (size_t i = first; i < end; ++i) fStates[i].nextA = next;
  }

  uint8_t TakeKind() {
    // Kinds can also be given by number, which reaches those that have no word in the table.
    if (fSource.TakeIf("kind")) return uint8_t(fSource.TakeInteger(1, 31));
    for (const auto& kind : kKinds)
      if (fSource.TakeIf(kind.word)) return kind.kind;
    fSource.Fail("unknown kind of parameter: " + fSource.Peek().text);
  }

  // Walks the states as a call without arguments does.
  bool MayBeEmpty() const {
    for (size_t number = 1; number <= fStates.size();) {
      const SyntaxState& state = fStates[number - 1];
      const bool repeats = state.transition == kRepeatState;
      if (state.alternative > 0)
        number = size_t(state.alternative);
      else if (state.transition == kNextRound)
        ++number;
      else if (!state.optional && !repeats)
        return false;
      else
        number = size_t(state.optional ? state.nextA : state.nextB);  // -1 lies past the end
    }
    return !fStates.empty();
  }

  // Lets the command stand without parentheses.
  void AddLeadingEnd() {
    for (SyntaxState& state : fStates)
      for (int16_t* link : {&state.alternative, &state.nextA, &state.nextB})
        if (*link > 0) ++*link;
    fStates.insert(fStates.begin(), {.kind = 0, .optional = true, .required = false, .nextA = 2});
  }

  Source& fSource;
  std::vector<SyntaxState> fStates;
};

// "Text to date": kTextToDateCommand
std::string IdentifierOf(std::string_view name) {
  std::string identifier = "k";
  bool isFirst = true;
  // Characters other than ASCII letters and digits are dropped, and a small letter after them
  // becomes a capital. The ranges are compared directly so that the result doesn't depend on the
  // locale.
  for (const char c : name) {
    const bool isSmall = c >= 'a' && c <= 'z';
    const bool isPart = isSmall || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    if (isPart) identifier += isSmall && isFirst ? char(c - 'a' + 'A') : c;
    isFirst = !isPart;
  }
  return identifier + "Command";
}

// Takes a single token. The name and the cells of a plug-in's command stand side by side when
// there is no theme, and must not run together.
std::string TakeOneText(Source& source, size_t longest) {
  if (!source.AtText()) source.Fail("expected a text in double quotes");
  if (source.Peek().text.size() > longest)
    source.Fail("the text is longer than " + std::to_string(longest));
  return source.Take().text;
}

// "Name" with "&L;&T:R" is "Name(&L;&T):R".
std::string DeclarationOf(const std::string& name, const std::string& cells) {
  // Without a colon everything is parameters; with ":R" there are none, which gives "Name:R"
  // without parentheses.
  const size_t end = std::min(cells.find(':'), cells.size());
  const std::string parameters = end > 0 ? "(" + cells.substr(0, end) + ")" : "";
  return name + parameters + cells.substr(end);
}

}  // namespace

std::vector<SyntaxState> CompileParameters(Source& source) {
  return ParameterCompiler(source).Compile();
}

void Commands::CompileCommand(Source& source, Collection& program, Collection& help) {
  const SourcePlace place = source.Place();
  const int number = int(source.TakeInteger(1, kHighestCommand));
  Command command{.name = source.TakeText(31), .place = place};
  if (source.TakeIf("theme")) command.theme = source.TakeText();
  command.states = CompileParameters(source);
  std::string tip = command.name;
  if (source.AtText()) tip += " " + source.TakeText();
  program.AddListItem(kCommandNames, number, command.name, place);
  // A number used twice fails here even if the names are equal, which AddListItem would accept.
  help.Add({"TEXT"_4, 0, 0, {}, tip}, int16_t(number), place);
  fCommands.emplace(number, std::move(command));
}

void Commands::CompileReserved(Source& source) {
  do {
    const auto first = int(source.TakeInteger(1, kHighestCommand));
    // The lower bound is the first number, so a range can't run backwards.
    const int last = source.TakeIf("to") ? int(source.TakeInteger(first, kHighestCommand)) : first;
    for (int number = first; number <= last; ++number) fReserved.insert(number);
  } while (source.TakeIf(","));
  source.Expect(";");
}

void Commands::CompilePluginCommand(Source& source, Collection& program, Collection& help) {
  // With two parentheses the longest declaration has 29 + 200 + 2 = 231 bytes, which fits a string
  // with one length byte.
  constexpr size_t kLongestName = 29, kLongestCells = 200;
  const SourcePlace place = source.Place();
  const auto plugin = int16_t(source.TakeInteger(1, INT16_MAX));
  source.Expect("command");
  // The tip's id is the sum of both numbers and has to fit in int16_t: command 46 of plug-in 14500
  // has the tip 14546, and its highest number is 32767 - 14500 = 18267.
  const auto number = int16_t(source.TakeInteger(1, INT16_MAX - plugin));
  PluginCommand command{.name = TakeOneText(source, kLongestName), .theme = {}};
  if (source.TakeIf("theme")) command.theme = TakeOneText(source, UINT8_MAX);
  program.AddListItem(plugin, number,
                      DeclarationOf(command.name, TakeOneText(source, kLongestCells)), place);
  if (source.AtText())
    help.Add({"TEXT"_4, 0, 0, {}, command.name + " " + source.TakeText()}, int16_t(plugin + number),
             place);
  fPluginCommands[plugin].emplace(number, std::move(command));
}

// Checked at the end, so a reservation also counts when it is read after the command. Numbers of
// plug-in commands are separate and not compared.
void Commands::CheckNumbers() const {
  for (const auto& [number, command] : fCommands)
    if (fReserved.contains(number))
      throw SourceError(command.place, "the number " + std::to_string(number) + " is reserved");
}

std::string Commands::Constants() const {
  std::string constants;
  for (const auto& [plugin, commands] : fPluginCommands)
    for (const auto& [number, command] : commands)
      constants += "constexpr int16_t " + IdentifierOf(command.name) + " = " +
                   std::to_string(number) + ";\n";
  if (fCommands.empty()) return constants;
  // The declaration with a fixed underlying type is enough for the constants, as in "constexpr
  // CommandNumber kRoundCommand{94};".
  constants += "enum class CommandNumber : int16_t;\n";
  for (const auto& [number, command] : fCommands)
    constants += "constexpr CommandNumber " + IdentifierOf(command.name) + "{" +
                 std::to_string(number) + "};\n";
  return constants;
}

// A list of names, and for each command, in their order, the place of its theme there; 0: none.
void Commands::AddPluginThemesTo(Collection& program) const {
  for (const auto& [plugin, commands] : fPluginCommands) {
    std::vector<std::string> names;
    std::string places;
    for (const auto& [number, command] : commands) {
      auto theme = std::ranges::find(names, command.theme);
      // Themes are listed in the order of first use: "Charts", none, "Tools", "Charts" give two
      // names and the places 1, 0, 2, 1. The iterator is set anew because push_back may invalidate
      // it.
      if (theme == names.end() && !command.theme.empty()) {
        names.push_back(command.theme);
        theme = names.end() - 1;
      }
      places += char(command.theme.empty() ? 0 : theme - names.begin() + 1);
    }
    ByteWriter list;
    list.U16(uint16_t(names.size()));
    for (const std::string& name : names) list.PString(name);
    program.Add({"THM#"_4, 0, 0, {}, std::string(list.View())}, plugin, {});
    program.Add({"FON#"_4, 0, 0, {}, places}, plugin, {});
  }
}

void Commands::AddTablesTo(Collection& program) const {
  AddPluginThemesTo(program);
  if (fCommands.empty()) return;
  CheckNumbers();
  const int highest = fCommands.rbegin()->first;
  // One byte for each number up to the highest, used or not, so the byte for command n is at n -
  // 1. Zero means no theme.
  std::string themes(size_t(highest), '\0');
  for (const auto& [number, command] : fCommands) {
    if (command.theme.empty()) continue;
    const int theme = program.FindListItem(kThemeNames, command.theme);
    if (theme == 0) throw SourceError(command.place, "no theme is called " + command.theme);
    themes[size_t(number) - 1] = char(theme);
  }
  program.Add({"FON#"_4, 0, 0, {}, themes}, 4, {});

  // Commands without arguments share the empty entry that stands first.
  ByteWriter table;
  // The table begins with an offset for each number from 0 to the highest, counted from its start.
  // With a highest number of 2 the offsets fill 12 bytes, the empty entry is at 12, and the first
  // entry with states at 16.
  const auto entries = uint32_t(4 * (highest + 1));
  for (int number = 0; number <= highest; ++number) table.U32(entries);
  table.U32(0);
  for (const auto& [number, command] : fCommands) {
    if (command.states.empty()) continue;
    // An entry is a count, two zero bytes and 12 bytes for each state, so two states take 28
    // bytes. Links of -1 are written as 0xFFFF.
    table.SetU32(4 * size_t(number), uint32_t(table.Size()));
    table.U16(uint16_t(command.states.size()));
    table.U16(0);
    for (const SyntaxState& state : command.states) {
      table.U8(state.kind);
      table.U8(0);
      table.U16(uint16_t(state.alternative));
      table.U8(state.optional);
      table.U8(state.transition);
      table.U8(state.required);
      table.U8(0);
      table.U16(uint16_t(state.nextA));
      table.U16(uint16_t(state.nextB));
    }
  }
  program.Add({"SYNT"_4, 0, 0, {}, std::string(table.View())}, 0, {});
}

}  // namespace zv
