/*
 * Turns the text in which a database is authored into a DatabaseText, and reads files of records
 * row by row. ReadDatabaseText loads the file, Scanner cuts it into tokens and holds one of them
 * ahead, and Parser takes one statement after another and fills fDatabase. Order matters in the
 * text: a field or a right goes to the last table, a menu to the last bar, and a list of choices
 * must come before the fields that name it. Relations may point forward, so they are checked when
 * all tables are known. Texts in quotes and values of records change from UTF-8 to MacRoman on the
 * way in, and a problem leaves as a TextFault that names the place.
 */
#include "server/database_text.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <optional>
#include <sstream>
#include <utility>

#include "net/protocol/definition_numbers.h"
#include "net/protocol/object_names.h"
#include "platform/base/text_encodings.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr size_t kLongestDatabaseName = 27;  // clients name files after it

// Searched both ways: ReadField looks for the word, NameOfType for the type.
constexpr struct {
  FieldType type;
  const char* name;
} kTypes[] = {
    {kAlphaField, "alpha"},       {kRealField, "real"},       {kTextField, "text"},
    {kPictureField, "picture"},   {kDateField, "date"},       {kBooleanField, "boolean"},
    {kSubtableField, "subtable"}, {kIntegerField, "integer"}, {kLongintField, "longint"},
    {kTimeField, "time"},         {kInteger64Field, "int64"}, {kBlobField, "blob"},
};

// ReadFieldWord ORs both columns into the field, so a 0 leaves that side as it is, and the words
// may come in any order.
constexpr struct {
  const char* word;
  uint8_t attributes, relation;
} kFieldWords[] = {
    {"indexed", kFieldIndexed, 0},           {"unique", kFieldUnique | kFieldIndexed, 0},
    {"mandatory", kFieldMandatory, 0},       {"invisible", kFieldInvisible, 0},
    {"auto-one", 0, kRelationAutoManyToOne}, {"auto-many", 0, kRelationAutoOneToMany},
    {"copy", 0, kRelationFillsNewRecords},
};

// No token spans lines. The text is empty for braces and ends, but a word has at least one
// character, so callers may look at text[0].
struct Token {
  enum Kind { kWord, kText, kCode, kOpen, kClose, kEnd } kind;  // kEnd: of a statement
  std::string text;
  int line;
};

// Some editors put it in front of UTF-8.
constexpr std::string_view kEncodingMark = "\xEF\xBB\xBF";

std::string PlaceIn(const std::string& path, int line) { return path + ":" + std::to_string(line); }

// MacRoman has one byte for a character, so from here on size() counts characters, and limits such
// as 31 for a name can be compared with it. Composing comes first because MacRoman knows accented
// letters only as a whole: an "e" followed by a combining accent becomes the one letter that it
// has.
std::string ToDatabaseText(std::string_view utf8, const std::string& place) {
  std::u16string unicode;
  std::string text;
  if (!TextToUnicode(utf8, kTextEncodingUTF8, unicode) ||
      !TextFromUnicode(ComposeUnicode(unicode), kTextEncodingMacRoman, text))
    throw TextFault(place + ": \"" + std::string(utf8) +
                    "\" has characters that databases don't know");
  return text;
}

class Scanner {
 public:
  Scanner(std::string path, std::string source)
      : fPath(std::move(path)), fSource(std::move(source)) {
    // Loads the first token, so Peek works from the start. An unclosed quote at the very beginning
    // therefore throws from the constructor already.
    Advance();
  }

  // Names the line of the token ahead, not of the one just taken. The two agree after the last
  // word of a line too, since the token that ends a statement bears the line that it ends.
  [[noreturn]] void Fail(const std::string& problem) const {
    throw TextFault(Place() + ": " + problem);
  }
  std::string Place() const { return PlaceIn(fPath, fToken.line); }

  // The reference shows the token ahead, so its contents change with the next Advance. Copy the
  // text if it's needed for longer.
  const Token& Peek() const { return fToken; }
  // Both conditions are needed: the last word of a file without a final line break also leaves the
  // position at the end, but is still to be taken.
  bool IsAtEnd() const { return fToken.kind == Token::kEnd && fPosition >= fSource.size(); }

  std::string Take(Token::Kind kind, const char* wanted) {
    if (fToken.kind != kind) Fail(std::string(wanted) + " expected");
    // Copied first, as Advance replaces the token.
    std::string text = fToken.text;
    Advance();
    return text;
  }
  // Takes the word only if it's the one ahead; otherwise nothing moves, and the caller can try
  // another.
  bool TakeWord(std::string_view word) {
    if (fToken.kind != Token::kWord || fToken.text != word) return false;
    Advance();
    return true;
  }
  std::string Text() {
    const std::string place = Place();
    return ToDatabaseText(Take(Token::kText, "a text in quotes"), place);
  }
  // The whole word must be the number: "12a" stops early, "+5" doesn't begin as one, and a number
  // too large for int comes back as an error. Callers that count along pass the same value twice,
  // so that only the next number is accepted.
  int Number(int lowest, int highest) {
    const std::string word = Take(Token::kWord, "a number");
    int number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    if (error != std::errc() || end != word.data() + word.size() || number < lowest ||
        number > highest)
      Fail("a number from " + std::to_string(lowest) + " to " + std::to_string(highest) +
           " expected");
    return number;
  }
  OSType Code() {
    const std::string place = Place(),
                      text = ToDatabaseText(Take(Token::kCode, "a type in single quotes"), place);
    // Counted after the conversion, so an accented letter is one character here although UTF-8
    // needs two bytes for it.
    if (text.size() != 4) Fail("a type has four characters");
    OSType code = 0;
    // The first character ends up in the highest byte: 'schd' gives 0x73636864. Without the cast,
    // a character above 127 could be negative, and its sign bits would overwrite those before it.
    for (const char c : text) code = code << 8 | static_cast<unsigned char>(c);
    return code;
  }
  // Stops at the end token without taking it, because Parse takes one after each statement.
  void SkipStatement() {
    while (fToken.kind != Token::kEnd) Advance();
  }
  void Advance() { fToken = Next(); }

 private:
  Token Next() {
    while (fPosition < fSource.size()) {
      const char c = fSource[fPosition];
      if (c == '#') {
        // The line break stays in place, so it still ends the statement that the comment follows.
        // Without one, the comment reaches to the end of the file.
        fPosition = std::min(fSource.find('\n', fPosition), fSource.size());
      } else if (c == '\n' || c == ';') {
        ++fPosition;
        // The end belongs to the line that it closes, and only then does the count go up. A
        // semicolon ends a statement within the line.
        const int line = c == '\n' ? fLine++ : fLine;
        return {Token::kEnd, {}, line};
      } else if (c == ' ' || c == '\t' || c == '\r') {
        ++fPosition;
      } else {
        return NextWord(c);
      }
    }
    // Comes again and again once the source is used up, so a reader that asks for more gets an end
    // and not a fault.
    return {Token::kEnd, {}, fLine};
  }

  Token NextWord(char first) {
    if (first == '{' || first == '}') {
      ++fPosition;
      return {first == '{' ? Token::kOpen : Token::kClose, {}, fLine};
    }
    if (first == '"') return NextText();
    const bool isQuoted = first == '\'';
    const size_t start = fPosition + (isQuoted ? 1 : 0);
    // A type in single quotes may hold spaces and signs, and knows no backslashes; only the
    // closing quote or the line's end stops it. A word stops before a brace, a semicolon or "#",
    // which Next then sees as its own token.
    const std::string stops = isQuoted ? std::string{first, '\n'} : " \t\r\n;{}#";
    const size_t end = std::min(fSource.find_first_of(stops, start), fSource.size());
    // Checked before the position moves past the closing quote, which must exist for that.
    if (isQuoted && (end == fSource.size() || fSource[end] == '\n'))
      throw TextFault(PlaceIn(fPath, fLine) + ": a quote isn't closed");
    fPosition = end + (isQuoted ? 1 : 0);
    return {isQuoted ? Token::kCode : Token::kWord, fSource.substr(start, end - start), fLine};
  }

  // A backslash stands before a quotation mark within it, and before itself. "\n" ends a line.
  Token NextText() {
    std::string text;
    for (++fPosition; fPosition < fSource.size(); ++fPosition) {
      // For the last character, next is the null character that std::string keeps at index size(),
      // so it counts as no escape.
      const char c = fSource[fPosition], next = fSource[fPosition + 1];
      if (c == '\n') break;
      if (c == '"') {
        ++fPosition;
        return {Token::kText, std::move(text), fLine};
      }
      // A backslash before other characters stays in the text as it is. An escaped n becomes a
      // carriage return, which ends lines in the texts of the database.
      const bool isEscaped = c == '\\' && (next == '"' || next == '\\' || next == 'n');
      if (isEscaped) ++fPosition;
      text += !isEscaped ? c : next == 'n' ? '\r' : next;
    }
    throw TextFault(PlaceIn(fPath, fLine) + ": a quote isn't closed");
  }

  const std::string fPath, fSource;
  size_t fPosition = 0;
  int fLine = 1;
  Token fToken{Token::kEnd, {}, 1};
};

class Parser {
 public:
  // Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the folder is empty and paths
  // are taken as they stand. "db/contacts.txt" gives "db/".
  Parser(const std::string& path, std::string source)
      : fScanner(path, std::move(source)), fFolder(path.substr(0, path.rfind('/') + 1)) {}

  // May run once only, as it moves the result out. ReadStatement leaves the end token ahead, and
  // taking it here is what refuses surplus words after a complete statement.
  DatabaseText Parse() {
    while (!fScanner.IsAtEnd()) {
      ReadStatement();
      fScanner.Take(Token::kEnd, "the end of the line");
    }
    const bool isNamed = !fDatabase.name.empty();  // older dumps are, and don't count their rows
    if (fStoredRows || (!isNamed && !fDatabase.stored.empty()))
      ExpectAllStoredRows();
    else if (!isNamed)
      fScanner.Fail("the database has no name");
    MarkRelationTargets();
    return std::move(fDatabase);
  }

 private:
  // An empty statement, from a blank line or a comment, returns at once. "design" without a number
  // gives 0, which is everybody; without the statement designGroup stays unset.
  void ReadStatement() {
    if (fScanner.Peek().kind == Token::kEnd) return;
    const std::string word = fScanner.Take(Token::kWord, "a statement");
    if (word == "database")
      ReadName();
    else if (word == "start")
      ReadStart();
    else if (word == "design")
      fDatabase.designGroup =
          fScanner.Peek().kind == Token::kEnd ? int16_t{0} : int16_t(fScanner.Number(1, INT16_MAX));
    else if (word == "table")
      ReadTable();
    else if (word == "field")
      ReadFieldOfTable();
    else if (word == "access")
      ReadAccess();
    else if (word == "choices")
      ReadChoices();
    else if (word == "menubar")
      ReadMenuBar();
    else if (word == "menu")
      ReadMenu();
    else if (word == "item")
      ReadMenuItem();
    else if (word == "stored")
      ReadStoredRow();
    else if (word == "rows")
      fStoredRows = ReadLongNumber();
    else if (word == "classic")
      ReadClassicResources();
    else if (word == "user")
      ReadUser();
    else if (word == "style")
      ReadStyle();
    else if (word == "format")
      fDatabase.formats.push_back(ReadNamedText(fDatabase.formats, kLongestObjectName, 80));
    else if (word == "tip")
      fDatabase.tips.push_back(ReadNamedText(fDatabase.tips, 15, 255));
    else if (word == "group")
      ReadGroup();
    else if (word == "resource")
      ReadResource();
    else if (word == "data")
      ReadData();
    else if (word == "file")
      ReadFile();
    else if (word == "plugin")
      ReadPlugin();
    else if (word == "form" || word == "method" || word == "picture" || word == "comment")
      SkipForCompiler(word);
    else
      fScanner.Fail("\"" + word + "\" begins no statement");
  }

  // The flags tell callers that there is work for the compiler. The words are still cut into
  // tokens, so a quote left open fails here too.
  void SkipForCompiler(const std::string& word) {
    const bool isFormOrMethod = word == "form" || word == "method";
    (isFormOrMethod ? fDatabase.hasFormsOrMethods : fDatabase.hasPicturesOrComments) = true;
    fScanner.SkipStatement();
  }

  void ReadName() {
    fDatabase.name = fScanner.Text();
    if (fDatabase.name.empty() || fDatabase.name.size() > kLongestDatabaseName ||
        fDatabase.name.find_first_of(":/.") != std::string::npos)
      fScanner.Fail("the name has 1 to 27 characters and no colon, slash or full stop");
  }

  void ReadStart() {
    if (fScanner.TakeWord("design"))
      fDatabase.start = DatabaseText::kDesign;
    else if (fScanner.TakeWord("user"))
      fDatabase.start = DatabaseText::kUserEnvironment;
    else if (fScanner.TakeWord("menus"))
      fDatabase.start = DatabaseText::kMenus;
    else
      fScanner.Fail("design, user or menus expected");
  }

  void ReadTable() {
    const int number = int(fDatabase.tables.size()) + 1;
    if (number > kMaxTables) fScanner.Fail("too many tables");
    // Tables are numbered without gaps in the order of the text, so a table's number is always its
    // index plus 1.
    fScanner.Number(number, number);
    TableDefinition table;
    table.number = table.forms = int16_t(number);
    // Side by side in the structure window.
    const int left = 20 + (number - 1) % 4 * 160, top = 20 + (number - 1) / 4 * 120;
    // Four tables to a row, each 130 wide and 80 high: table 6 has the left edge 20 + 1 * 160 =
    // 180 and the top 20 + 1 * 120 = 140, so its box ends at 310 and 220.
    table.box = {int16_t(top), int16_t(left), int16_t(top + 80), int16_t(left + 130)};
    fDatabase.tables.push_back({ReadObjectName(fDatabase.tables), std::move(table), {}});
  }

  void ReadAccess() {
    if (fDatabase.tables.empty()) fScanner.Fail("access needs a table");
    auto& groups = fDatabase.tables.back().accessGroups;
    // The new array holds zeros, so rights that the statement doesn't name are everybody's. A
    // second statement for the same table adds to the first.
    if (!groups) groups.emplace();
    while (fScanner.Peek().kind == Token::kWord) {
      const std::string word = fScanner.Take(Token::kWord, "a right");
      const auto found = std::ranges::find(kAccessWords, word);
      if (found == std::end(kAccessWords)) fScanner.Fail("read, change, add or delete expected");
      (*groups)[size_t(found - kAccessWords)] = int16_t(fScanner.Number(1, INT16_MAX));
    }
  }

  void ReadFieldOfTable() {
    if (fDatabase.tables.empty()) fScanner.Fail("a field needs a table");
    // The field is complete before it's added. ReadField may make fDatabase.subtables grow, but
    // not the tables, so the reference to the fields stays valid meanwhile.
    FieldDefinition field = ReadField(fDatabase.tables.back().definition.fields, 1);
    fDatabase.tables.back().definition.fields.push_back(std::move(field));
  }

  // Methods don't tell names apart by case or accents.
  std::string ReadObjectName(const auto& others) {
    // Keeps the UTF-8 form for messages, since Text moves on and returns the MacRoman one, by
    // which the length is measured.
    const std::string written = fScanner.Peek().text, name = fScanner.Text();
    if (name.size() > kLongestObjectName)
      fScanner.Fail("the name \"" + written + "\" has more than 31 characters");
    if (!IsPlainObjectName(name) || name.find(']') != name.npos)
      fScanner.Fail("methods can't read the name \"" + written +
                    "\": it holds a sign that means something there, or ends with a space");
    RefuseTaken(others, name);
    return name;
  }

  // Reads the number, the name, the type with what belongs to it, and then the properties. The
  // type has to come first, because the check of choices needs the length of an alpha field. The
  // depth is 1 for a field of a table.
  FieldDefinition ReadField(const std::vector<FieldDefinition>& before, int depth) {
    const int number = int(before.size()) + 1;
    if (number > kMaxRecordFields) fScanner.Fail("too many fields");
    fScanner.Number(number, number);
    FieldDefinition field;
    field.name = ReadObjectName(before);
    const std::string type = fScanner.Take(Token::kWord, "a type");
    const auto* found = std::find_if(std::begin(kTypes), std::end(kTypes),
                                     [&](const auto& entry) { return entry.name == type; });
    if (found == std::end(kTypes)) fScanner.Fail("\"" + type + "\" is no type");
    field.type = found->type;
    if (field.type == kAlphaField) field.alphaLength = int16_t(fScanner.Number(2, 80));
    if (field.type == kSubtableField) field.subtable = ReadSubtable(depth + 1);
    while (fScanner.Peek().kind == Token::kWord) ReadFieldWord(field);
    // Has to follow the properties, since "unique" and "->" set the index bit as well. A unique
    // text field keeps that property but loses the index bit.
    if (IsHandleField(field.type)) {
      field.attributes = uint8_t(field.attributes & ~kFieldIndexed);
      if (field.type != kTextField && field.attributes & kFieldUnique)
        fScanner.Fail("a " + type + " can't be unique");
    }
    return field;
  }

  // Subtables of all depths share one list, and the id is kFirstSubtable plus the place there. The
  // entry is added empty at first, to reserve that id: the first subtable gets kFirstSubtable, and
  // one nested in it kFirstSubtable + 1.
  int16_t ReadSubtable(int depth) {
    if (depth > kMaxSubtableDepth) fScanner.Fail("subtables lie too deep");
    const auto place = fDatabase.subtables.size();
    const auto id = int16_t(kFirstSubtable + int(place));
    fDatabase.subtables.push_back({id, {}});
    fScanner.Take(Token::kOpen, "{");
    TableDefinition table;
    table.forms = id;
    while (fScanner.Peek().kind != Token::kClose) {
      if (fScanner.Peek().kind != Token::kEnd) {
        if (!fScanner.TakeWord("field")) fScanner.Fail("field expected");
        table.fields.push_back(ReadField(table.fields, depth));
      }
      // Line breaks and semicolons both separate fields, and the last one may stand right before
      // the brace.
      if (fScanner.Peek().kind != Token::kClose) fScanner.Take(Token::kEnd, "; or }");
      // Ends the loop when the brace is missing, as the scanner would go on giving end tokens
      // forever.
      if (fScanner.IsAtEnd()) fScanner.Fail("} expected");
    }
    fScanner.Advance();
    // Goes by the index, because nested subtables may have made the list move in memory since the
    // entry was added.
    fDatabase.subtables[place].definition = std::move(table);
    return id;
  }

  void ReadFieldWord(FieldDefinition& field) {
    if (fScanner.TakeWord("->")) return ReadRelation(field);
    if (fScanner.TakeWord("choices")) {
      // "choices" without a name sets the attribute but leaves the number 0, so no list of the
      // text belongs to the field.
      field.choices =
          int16_t(fScanner.Peek().kind == Token::kText ? ChoiceNumber(fScanner.Text()) : 0);
      field.attributes |= kFieldHasChoiceList;
      return RefuseLongChoices(field);
    }
    const std::string word = fScanner.Take(Token::kWord, "a property");
    const auto* found = std::find_if(std::begin(kFieldWords), std::end(kFieldWords),
                                     [&](const auto& entry) { return entry.word == word; });
    if (found == std::end(kFieldWords)) fScanner.Fail("\"" + word + "\" is no property of a field");
    field.attributes |= found->attributes;
    field.relation |= found->relation;
  }

  // "1.2": the second field of the first table.
  void ReadRelation(FieldDefinition& field) {
    const std::string place = fScanner.Take(Token::kWord, "table.field");
    std::istringstream reader(place);
    char point = 0;
    // The stream must be used up by the second number: "1.2" is, while "1.2x" leaves a letter
    // behind and fails.
    if (!(reader >> field.relatedTable >> point >> field.relatedField) || point != '.' ||
        !reader.eof())
      fScanner.Fail("table.field expected");
    // Whether the target exists is left to MarkRelationTargets, as its table may still follow.
    field.relation |= kRelationPresent;
    field.attributes |= kFieldIndexed;
  }

  // Counts from 1, since 0 means no list: the second list gives 2. The name must match exactly,
  // including case.
  int ChoiceNumber(const std::string& name) {
    const auto& lists = fDatabase.choices;
    const auto found = std::find_if(lists.begin(), lists.end(),
                                    [&](const auto& list) { return list.name == name; });
    if (found == lists.end()) fScanner.Fail("no list \"" + name + "\" stands above");
    return int(found - lists.begin()) + 1;
  }

  // The items are complete by now, because a list must stand above the field. Both sides count
  // characters in MacRoman.
  void RefuseLongChoices(const FieldDefinition& field) {
    if (field.type != kAlphaField || field.choices == 0) return;
    for (const std::string& item : fDatabase.choices[size_t(field.choices) - 1].items)
      if (std::ssize(item) > field.alphaLength)
        fScanner.Fail("the field has no room for the choice \"" + FromDatabaseText(item) + '"');
  }

  void ReadChoices() {
    DatabaseText::ChoiceList list{ReadNewName(fDatabase.choices, kLongestObjectName), {}};
    while (fScanner.Peek().kind == Token::kText) list.items.push_back(fScanner.Text());
    fDatabase.choices.push_back(std::move(list));
  }

  // Numbers, "x" with bytes, and "null".
  void ReadStoredRow() {
    StoredRow row{fScanner.Take(Token::kWord, "a table of the file"), {}};
    // Checked at once, so that the message names the line of the row.
    if (!Store::IsTable(row.table)) fScanner.Fail("the file has no table \"" + row.table + "\"");
    while (fScanner.Peek().kind == Token::kWord) {
      if (fScanner.TakeWord("null"))
        row.values.emplace_back(nullptr);
      else if (fScanner.Peek().text[0] == 'x')
        row.values.emplace_back(ReadHex(1));
      else
        row.values.emplace_back(ReadLongNumber());
    }
    fDatabase.stored.push_back(std::move(row));
  }

  // Works for texts that hold only stored rows. The count shows a loss in the middle as well, not
  // just a missing end.
  void ExpectAllStoredRows() {
    if (!fStoredRows) fScanner.Fail("the text is cut off: \"rows\" is missing at its end");
    if (*fStoredRows != std::ssize(fDatabase.stored))
      fScanner.Fail("the text has " + std::to_string(fDatabase.stored.size()) + " of its " +
                    std::to_string(*fStoredRows) + " rows");
  }

  // Like Scanner::Number, but with 64 bits and no limits other than those of the type.
  int64_t ReadLongNumber() {
    const std::string word = fScanner.Take(Token::kWord, "a number");
    int64_t number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    if (error != std::errc() || end != word.data() + word.size())
      fScanner.Fail("a number expected");
    return number;
  }

  void ReadMenuBar() {
    const int number = int(fDatabase.menuBars.size()) + 1;
    fScanner.Number(number, number);
    DatabaseText::MenuBar& bar = fDatabase.menuBars.emplace_back();
    // Bars are told apart by number, so names aren't compared, and a missing one stays empty.
    if (fScanner.Peek().kind == Token::kText) bar.name = fScanner.Text();
    if (bar.name.size() > kLongestObjectName)
      fScanner.Fail("the name of a menu bar has up to 31 characters");
  }

  void ReadMenu() {
    constexpr size_t kLongestTitle = 15;
    if (fDatabase.menuBars.empty()) fScanner.Fail("a menu needs a menu bar");
    const std::string title = fScanner.Text();
    if (title.size() > kLongestTitle) fScanner.Fail("the title of a menu has up to 15 characters");
    fDatabase.menuBars.back().menus.push_back({title, {}});
  }

  void ReadMenuItem() {
    // Menus and items carry no number of what they belong to, so they go to the last bar and the
    // last menu.
    if (fDatabase.menuBars.empty() || fDatabase.menuBars.back().menus.empty())
      fScanner.Fail("an item needs a menu");
    DatabaseText::MenuItem item;
    // An item without text is a dividing line, and "-" leaves the text empty.
    if (!fScanner.TakeWord("-")) item.text = fScanner.Text();
    while (fScanner.Peek().kind == Token::kWord) ReadItemWord(item);
    fDatabase.menuBars.back().menus.back().items.push_back(std::move(item));
  }

  void ReadItemWord(DatabaseText::MenuItem& item) {
    constexpr int kActions = 33;
    if (fScanner.TakeWord("method"))
      item.method = fScanner.Text();
    else if (fScanner.TakeWord("process"))
      item.isInProcess = true;
    else if (fScanner.TakeWord("key"))
      item.key = fScanner.Take(Token::kWord, "a key")[0];
    else if (fScanner.TakeWord("picture"))
      item.picture = fScanner.Number(1, INT16_MAX);
    else if (fScanner.TakeWord("group"))
      item.group = int16_t(fScanner.Number(INT16_MIN, INT16_MAX));
    else if (fScanner.TakeWord("action"))
      item.action = int16_t(fScanner.Number(1, kActions));
    else
      fScanner.Fail("method, process, key, picture, group or action expected");
  }

  void ReadClassicResources() {
    if (!fScanner.TakeWord("resources")) fScanner.Fail("resources expected");
    fDatabase.classicResources = ReadPath();
  }

  void ReadUser() {
    const int number = int(fDatabase.users.size()) + 1;
    fScanner.Number(number, number);
    DatabaseText::User user{ReadNewName(fDatabase.users, kLongestObjectName), {}, {}};
    // Password and window are optional but keep this order. A password after the window is left
    // over, and Parse refuses it.
    if (fScanner.TakeWord("password")) user.password = fScanner.Text();
    if (fScanner.TakeWord("window")) user.window = ReadPlace();
    fDatabase.users.push_back(std::move(user));
  }

  void ReadStyle() {
    constexpr size_t kLongestFont = 63;
    enum : uint8_t { kBold = 1, kItalic = 2, kUnderline = 4 };
    DatabaseText::Style style{.name = ReadNewName(fDatabase.styles, kLongestObjectName),
                              .font = {}};
    if (!fScanner.TakeWord("font")) fScanner.Fail("font expected");
    style.font = ReadShortName(kLongestFont);
    if (fScanner.TakeWord("size")) style.size = uint8_t(fScanner.Number(1, 255));
    // The faces are tried once each in this order, so "bold italic" works, while "italic bold"
    // leaves a word that Parse refuses.
    for (const auto& [word, face] : {std::pair{"bold", kBold}, std::pair{"italic", kItalic},
                                     std::pair{"underline", kUnderline}})
      if (fScanner.TakeWord(word)) style.face |= face;
    style.number = int16_t(fDatabase.styles.size() + 1);
    fDatabase.styles.push_back(std::move(style));
  }

  std::string ReadShortName(size_t longest) {
    std::string name = fScanner.Text();
    if (name.empty() || name.size() > longest)
      fScanner.Fail("a text of 1 to " + std::to_string(longest) + " characters expected");
    return name;
  }

  // As the program has it, no two of a kind have one name.
  std::string ReadNewName(const auto& others, size_t longest) {
    std::string name = ReadShortName(longest);
    RefuseTaken(others, name);
    return name;
  }

  // Serves tables, fields, lists and others alike, as long as the entries have a name. The
  // comparison is AreTextsEqual, not that of bytes.
  void RefuseTaken(const auto& others, const std::string& name) {
    for (const auto& other : others)
      if (AreTextsEqual(other.name, name))
        fScanner.Fail("\"" + FromDatabaseText(other.name) + "\" has this name already");
  }

  DatabaseText::NamedText ReadNamedText(const std::vector<DatabaseText::NamedText>& others,
                                        size_t longestName, size_t longestText) {
    std::string name = ReadNewName(others, longestName);
    // The number is the place from 1 among those of the same kind, so formats and tips count
    // separately.
    return {std::move(name), ReadShortName(longestText), int16_t(others.size() + 1)};
  }

  void ReadGroup() {
    // Members are kept as written; whether users of these names exist isn't checked here.
    DatabaseText::Group group{ReadNewName(fDatabase.groups, kLongestObjectName), {}};
    while (fScanner.Peek().kind == Token::kText) group.members.push_back(fScanner.Text());
    fDatabase.groups.push_back(std::move(group));
  }

  Rect ReadPlace() {
    // Half the range, 16383, keeps the sums within int16_t: at most 32766. "window 20 70 720 480"
    // gives top 70, left 20, bottom 550 and right 740.
    const auto number = [&] { return fScanner.Number(0, INT16_MAX / 2); };
    const int left = number(), top = number(), width = number(), height = number();
    return {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
  }

  void ReadResource() {
    const ResType type = fScanner.Code();
    const auto id = int16_t(fScanner.Number(INT16_MIN, INT16_MAX));
    std::string data;
    // The parts join in the order of the text. Eight bytes in hex, "zero 18" and a text of 20
    // characters make 8 + 18 + 21 = 47 bytes.
    while (fScanner.Peek().kind == Token::kWord) {
      if (fScanner.TakeWord("hex"))
        data += ReadHex();
      else if (fScanner.TakeWord("zero"))
        data.append(size_t(fScanner.Number(0, 1 << 20)), '\0');
      else if (fScanner.TakeWord("text"))
        data += ReadShortText();
      else
        fScanner.Fail("hex, text or zero expected");
    }
    fDatabase.resources.push_back({type, id, std::move(data)});
  }

  // With its length byte.
  std::string ReadShortText() {
    const std::string text = fScanner.Text();
    // One byte holds the length, so 255 is the most that it can tell.
    if (text.size() > 255) fScanner.Fail("the text is too long");
    return char(text.size()) + text;
  }

  // Skips the first start characters of the word, such as the "x" of a stored value. Stops at the
  // first pair that isn't hexadecimal.
  std::string ReadHex(size_t start = 0) {
    const std::string digits = fScanner.Take(Token::kWord, "digits").substr(start);
    std::string bytes;
    for (size_t i = 0; i + 1 < digits.size(); i += 2) {
      uint8_t byte = 0;
      const auto [end, error] = std::from_chars(&digits[i], &digits[i] + 2, byte, 16);
      if (error != std::errc() || end != &digits[i] + 2) break;
      bytes += char(byte);
    }
    // Catches both faults at once: "0A1" yields one byte for three digits, and "0G" none for two.
    if (bytes.size() * 2 != digits.size()) fScanner.Fail("pairs of hexadecimal digits expected");
    return bytes;
  }

  void ReadData() {
    // The table must stand above. While there are none, the range from 1 to 0 lets no number
    // through.
    const int table = fScanner.Number(1, int(fDatabase.tables.size()));
    fDatabase.data.push_back({table, ReadPath()});
  }

  void ReadFile() {
    DatabaseText::File file{};
    file.kind = fScanner.Number(0, 15);
    file.name = fScanner.Text();
    file.type = fScanner.Code();
    file.creator = fScanner.Code();
    file.path = ReadPath();
    fDatabase.files.push_back(std::move(file));
  }

  void ReadPlugin() {
    constexpr size_t kLongestName = 26;  // its archive has an ending
    DatabaseText::Plugin plugin{.name = fScanner.Text()};
    if (plugin.name.empty() || plugin.name.size() > kLongestName ||
        plugin.name.find_first_of(":/<>&") != std::string::npos)
      fScanner.Fail("the name is that of a folder, and has 1 to 26 characters");
    plugin.path = ReadPath();
    plugin.isOff = fScanner.TakeWord("off");
    fDatabase.plugins.push_back(std::move(plugin));
  }

  std::string ReadPath() {
    if (!fScanner.TakeWord("from")) fScanner.Fail("from expected");
    // Paths count from the folder of the text, not from the current one: "data/a.csv" in
    // "db/contacts.txt" is "db/data/a.csv". Being a word, a path can't hold spaces, and it keeps
    // its bytes without conversion.
    return fFolder + fScanner.Take(Token::kWord, "a path");
  }

  // Runs after the last statement, so the scanner's line is that of the end; the messages
  // therefore name the field.
  void MarkRelationTargets() {
    const auto mark = [&](const TableDefinition& from) {
      for (const FieldDefinition& field : from.fields) {
        if (field.relatedTable == 0) continue;
        // Numbers count from 1. A 0 for the field wraps to the largest size_t, as negative numbers
        // become huge too, so the test against the size catches both.
        const auto table = size_t(field.relatedTable) - 1, target = size_t(field.relatedField) - 1;
        if (table >= fDatabase.tables.size() ||
            target >= fDatabase.tables[table].definition.fields.size())
          fScanner.Fail("\"" + FromDatabaseText(field.name) +
                        "\" points to a field that isn't there");
        FieldDefinition& related = fDatabase.tables[table].definition.fields[target];
        // A key as long as the target allows has to fit into the field that points to it.
        if (field.type == kAlphaField && related.type == kAlphaField &&
            field.alphaLength < related.alphaLength)
          fScanner.Fail("\"" + FromDatabaseText(field.name) +
                        "\" is shorter than the field that it points to");
        related.relation |= kRelationTarget;
      }
    };
    // Gets a copy, since marking changes fields in fDatabase while the loop runs, even in the same
    // table when a field points to its own, as "Parent" to 1.1 does. Targets are sought in tables
    // only, so subtables need no copy.
    for (size_t i = 0; i < fDatabase.tables.size(); ++i)
      mark(TableDefinition(fDatabase.tables[i].definition));
    for (const DatabaseText::Subtable& subtable : fDatabase.subtables) mark(subtable.definition);
  }

  Scanner fScanner;
  const std::string fFolder;
  DatabaseText fDatabase;
  std::optional<int64_t> fStoredRows;
};

std::string ReadText(const std::string& path) {
  std::string text = ReadWholeFile(path);
  // Otherwise the mark would become part of the first word, and no statement would be recognized
  // there.
  if (text.starts_with(kEncodingMark)) text.erase(0, kEncodingMark.size());
  return text;
}

}  // namespace

DatabaseText ReadDatabaseText(const std::string& path) {
  return Parser(path, ReadText(path)).Parse();
}

DataFile::DataFile(const std::string& path) : fPath(path), fFile(path, std::ios::binary) {
  if (!fFile) throw TextFault(path + ": can't be read");
  for (const char mark : kEncodingMark)
    if (fFile.peek() == static_cast<unsigned char>(mark)) fFile.get();
  fNames = ReadRow();
  if (fNames.empty()) throw TextFault(path + ": the names of the fields are missing");
}

std::string DataFile::Place() const { return PlaceIn(fPath, fRowLine); }

void DataFile::Fail(const std::string& problem) const { throw TextFault(Place() + ": " + problem); }

std::vector<std::string> DataFile::Next() {
  std::vector<std::string> row = ReadRow();
  // A blank line gives one empty value: a record if there is just one field, and a fault
  // otherwise. An empty row means the end and passes through.
  if (!row.empty() && row.size() != fNames.size())
    Fail("there are " + std::to_string(row.size()) + " values instead of " +
         std::to_string(fNames.size()));
  return row;
}

std::vector<std::string> DataFile::ReadRow() {
  // At the beginning of a value a quotation mark opens it; within a plain value it's a character
  // like others. After the closing one, only spaces may come before the comma or the end of the
  // line.
  enum { kBegins, kPlain, kQuoted, kEnds } state = kBegins;
  std::vector<std::string> row(1);
  // A quoted value may run over several lines, so messages and Place() name the line where the
  // record begins.
  fRowLine = fLine;
  // An int, so that EOF stays apart from all bytes.
  int c;
  for (;;) {
    c = fFile.get();
    // Treats both kinds of line ends as one, within quotation marks too.
    if (c == '\r' && fFile.peek() == '\n') c = fFile.get();
    if (c == '\n') ++fLine;
    if (state == kQuoted) {
      if (c == EOF) Fail("a quote isn't closed");
      // Commas and line breaks are plain content here. A doubled quotation mark gives one: "5""
      // nail" reads as 5" nail.
      if (c != '"')
        row.back() += c == '\n' ? '\r' : char(c);  // which ends the lines of stored texts
      else if (fFile.peek() == '"')
        row.back() += char(fFile.get());
      else
        state = kEnds;
    } else if (c == EOF || c == '\n') {
      break;
    } else if (c == ',') {
      row.emplace_back();
      state = kBegins;
    } else if (c == '"' && state == kBegins) {
      state = kQuoted;
    } else {
      if (c != ' ' && state == kEnds) Fail("a quote within quotation marks must stand there twice");
      // Spaces don't end the beginning, so a quotation mark may still open the value after them;
      // they stay part of it.
      if (c != ' ' && state == kBegins) state = kPlain;
      row.back() += char(c);
    }
  }
  // A final line break leaves nothing behind it, which is no record. A last line without a break
  // still counts if it has content or a comma.
  if (c == EOF && row.size() == 1 && row[0].empty()) return {};
  const std::string place = Place();
  for (std::string& value : row) value = ToDatabaseText(value, place);
  return row;
}

const char* NameOfType(FieldType type) {
  for (const auto& entry : kTypes)
    if (entry.type == type) return entry.name;
  // For a type that the text has no word for.
  return "?";
}

std::string ReadWholeFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::ostringstream bytes;
  // An empty file throws too, because the stream reports a failure when there was nothing to copy.
  if (!file || !(bytes << file.rdbuf()).good()) throw TextFault(path + ": can't be read");
  return std::move(bytes).str();
}

// The way back from ToDatabaseText, for messages: names are kept in MacRoman, while messages are
// in UTF-8.
std::string FromDatabaseText(std::string_view text) {
  std::u16string unicode;
  std::string utf8;
  TextToUnicode(text, kTextEncodingMacRoman, unicode);
  TextFromUnicode(unicode, kTextEncodingUTF8, utf8);
  return utf8;
}

}  // namespace zv::server
