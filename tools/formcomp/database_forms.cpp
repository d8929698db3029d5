/*
 * Turns the text that describes a database into resources, and merges them with what the database
 * already holds. DatabaseCompiler reads the statements first, then compiles the forms and methods
 * they name, and copies over what the text leaves out or says nothing new of. SaidBefore tells a
 * change in the text from a change that designers made in the program, so that the latter can
 * stay. Numbers that stored forms and methods go by are kept where possible, and new ones avoid
 * those in use. DatabaseNames answers the method compiler through a global pointer, so it must be
 * filled before code is compiled.
 */
#include "tools/formcomp/database_forms.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <set>
#include <span>
#include <sstream>

#include "data/assets/object_comments.h"
#include "data/structure/help_topic.h"
#include "data/structure/method_list.h"
#include "data/structure/table_definition.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/vocabulary.h"
#include "net/protocol/definition_numbers.h"
#include "net/protocol/object_names.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/user_form_records.h"
#include "net/protocol/user_records.h"
#include "platform/base/bytes.h"
#include "platform/base/digest.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/graphics/printing/print_record.h"
#include "tools/formcomp/compact_form.h"
#include "tools/formcomp/form_checks.h"
#include "tools/formcomp/form_parser.h"
#include "tools/formcomp/form_writer.h"
#include "tools/formcomp/method_compiler.h"
#include "tools/formcomp/said_before.h"
#include "tools/formcomp/stored_form.h"
#include "tools/rescomp/bodies.h"
#include "tools/rescomp/collection.h"

namespace zv {
namespace {

// Bounds the number in a "method" statement, the array fDatabaseMethods, and the count of 16-bit
// numbers read from and written to their resource, so these change together.
constexpr int kDatabaseMethods = 10;

// What goes by the number of a form, or of code: comments, paper and guides; comments, arguments.
constexpr ResType kPaperOfForm = "PSZv"_4, kArgumentsType = "PrTo"_4,
                  kOfForm[] = {"FOHE"_4, kPaperOfForm, kFormType, "LAYc"_4},
                  kOfCode[] = {"CCHE"_4, kCodeType, kArgumentsType};
// Without those of which the text says something by itself.
constexpr std::span kFormItself = std::span(kOfForm).subspan(2),
                    kCodeItself = std::span(kOfCode).subspan(1);

// As the program tells names apart: without regard to case and accents.
std::string NameKey(std::string_view name) { return UpperCaseStripDiacriticsHandle(name); }
bool SameName(std::string_view a, std::string_view b) { return NameKey(a) == NameKey(b); }

// Searches from the front, so the first of several equal names wins. The answer counts from 1, as
// tables, fields and positions in form lists do, which leaves 0 to mean that there is none.
template <class Items, class Name>
int16_t PositionOf(const Items& items, std::string_view name, const Name& nameOf) {
  for (size_t i = 0; i < items.size(); ++i)
    if (SameName(nameOf(items[i]), name)) return static_cast<int16_t>(i + 1);
  return 0;
}

// The numbers of definitions are not stored here but follow from positions: the first table is 1,
// the first subtable kFirstSubtable. Entries may therefore be appended but not removed or
// reordered.
struct DatabaseNames {
  struct Field {
    std::string name;
    uint8_t type = 0;
    int16_t subtable = 0;  // the definition of its records; 0: it is no subtable
  };
  struct Definition {
    std::string name;  // of a table
    std::vector<Field> fields;
    std::string place = {};  // of a subtable: "2.6" is in field 6 of table 2
  };
  std::vector<Definition> tables;
  std::vector<Definition> subtables;  // in the order in which they begin
  // Holds the methods that have a name: first those of the text, then those that KeepMethods finds
  // in the database alone. Methods of the database itself go by a number and are not in it, so
  // none is called by name.
  std::vector<std::string> methods;

  // Definitions have the numbers under which the structure keeps them. Null: there is none.
  const Definition* Find(int16_t definition) const;
  // From 1; 0: none.
  int16_t FindTable(std::string_view name) const;
  int16_t FindField(int16_t definition, std::string_view name) const;
  // Of a table, or of the subtable that a field belongs to; 0: it is none.
  int16_t DefinitionAt(const ZvFieldReference& place) const;
  int16_t SubtableOf(int16_t definition, int16_t field) const;
  // Of a table its number. That of a subtable changes with those before it.
  std::string PlaceOf(int16_t definition) const;
};

// Table 3 is tables[2], and kFirstSubtable + 1 is subtables[1]. Definition 0 gives place -1 and so
// null, which lets callers pass on a failed search without a check. The pointer leads into a
// vector and is good until the next definition is added.
const DatabaseNames::Definition* DatabaseNames::Find(int16_t definition) const {
  const bool isSubtable = definition >= kFirstSubtable;
  const std::vector<Definition>& definitions = isSubtable ? subtables : tables;
  const int place = definition - (isSubtable ? kFirstSubtable : 1);
  return place >= 0 && place < std::ssize(definitions) ? &definitions[size_t(place)] : nullptr;
}

int16_t DatabaseNames::FindTable(std::string_view name) const {
  return PositionOf(tables, name, [](const Definition& table) { return table.name; });
}

// An unknown definition answers 0, just as an unknown field does.
int16_t DatabaseNames::FindField(int16_t definition, std::string_view name) const {
  const Definition* found = Find(definition);
  if (!found) return 0;
  return PositionOf(found->fields, name, [](const Field& field) { return field.name; });
}

// Answers 0 for an unknown definition, for a field out of range and for a field that is no
// subtable. As 0 is itself an unknown definition, calls can be chained and the first miss carries
// through to the end.
int16_t DatabaseNames::SubtableOf(int16_t definition, int16_t field) const {
  const Definition* found = Find(definition);
  const bool exists = found && field > 0 && field <= std::ssize(found->fields);
  return exists ? found->fields[size_t(field - 1)].subtable : int16_t{0};
}

std::string DatabaseNames::PlaceOf(int16_t definition) const {
  const Definition* found = Find(definition);
  return found && definition >= kFirstSubtable ? found->place : std::to_string(definition);
}

// Goes down one subtable for each step of the path. With table 2, field 6 and a path of just 3, it
// first finds the subtable in field 6, then the one in that subtable's field 3.
int16_t DatabaseNames::DefinitionAt(const ZvFieldReference& place) const {
  if (place.field == 0) return place.table;
  int16_t definition = SubtableOf(place.table, place.field);
  for (int16_t i = 0; i < place.depth; ++i) definition = SubtableOf(definition, place.path[i]);
  return definition;
}

// What methods are compiled against.
const DatabaseNames* gNames = nullptr;

// Sets only a pointer, so names that are read later are found too; Compile calls it before it has
// read a line. The lambdas capture nothing and go through gNames, so the names have to live for as
// long as methods are compiled, and a second call redirects the search.
void OfferNames(const DatabaseNames& names) {
  gNames = &names;
  gNameSource.FindTable = [](PView name) { return gNames->FindTable(name); };
  gNameSource.FindField = [](const ZvFieldReference& place, PView name) {
    const int16_t definition = gNames->DefinitionAt(place);
    const int16_t field = gNames->FindField(definition, name);
    return NamedField{field, gNames->SubtableOf(definition, field) != 0};
  };
  gNameSource.FindMethod = [](PView name, PStr<31>& spelling) {
    const int16_t method =
        PositionOf(gNames->methods, name, [](const std::string& known) { return known; });
    // The search ignores case and accents, so the caller gets the name as it was declared and not
    // as the code wrote it.
    if (method) spelling = gNames->methods[static_cast<size_t>(method - 1)];
    return method != 0;
  };
}

// The words are matched exactly, in small letters. An unknown one fails at the line it stands in.
uint8_t FieldTypeNamed(const std::string& word, const SourceLine& line) {
  static const std::map<std::string_view, uint8_t> kTypes = {
      {"alpha", 0},   {"real", 1},    {"text", 2},     {"picture", 3},
      {"date", 4},    {"boolean", 6}, {"subtable", 7}, {"integer", 8},
      {"longint", 9}, {"time", 11},   {"int64", 25},   {"blob", 30}};
  const auto type = kTypes.find(word);
  if (type == kTypes.end()) line.Fail("unknown type: " + word);
  return type->second;
}

std::vector<std::string> LinesOf(const std::string& text) {
  std::vector<std::string> lines;
  std::istringstream reader{std::string(WithoutByteOrderMark(text))};
  // A line break at the end of the text adds no empty line: "a", "b" with a break after each give
  // two lines, and so do they without the last break.
  for (std::string line; std::getline(reader, line);) {
    if (line.ends_with('\r')) line.pop_back();  // of Windows
    lines.push_back(line);
  }
  return lines;
}

// As old programs store it.
std::string PrintRecordOf(const PageSetup& paper) {
  // The bytes are copied into the string before the handle is released at the end of the function.
  // AddForm puts them into the entry at kPrintRecord.
  const PrintRecord record;
  PMSetOrientation(record.Format(), paper.isLandscape ? kPMLandscape : kPMPortrait);
  PMSetScale(record.Format(), paper.scale);
  const OwnedHandle image = GetOldPrintRecord(record);
  return {*image.get(), static_cast<size_t>(GetHandleSize(image.get()))};
}

constexpr size_t kPrintRecord = 50;  // in the entry of a form

// Lets an entry be changed in place while it stays a string of bytes. The string must hold a whole
// FormRecord, and the reference is lost as soon as the string is replaced or grows.
FormRecord& EntryIn(std::string& bytes) { return *reinterpret_cast<FormRecord*>(bytes.data()); }

std::string BytesOf(const FormDescription& form) {
  return form.isCompact ? WriteCompactForm(form) : WriteForm(form);
}

// Takes the database's own number where one is given, else counts from 1. With the numbers 5 and
// 9, place 1 gives 9 and place 2, for which there is none, gives 3.
int16_t NumberAt(size_t place, const std::vector<int16_t>& numbers) {
  return place < numbers.size() ? numbers[place] : static_cast<int16_t>(place + 1);
}

// The value goes into the entry's usage. The word "none" in the text is stored as kForEntry too,
// but makes the form no usual one of its table.
enum FormUse : int16_t { kForEntry = 1, kForLists = 2, kForPaper = 4 };

// Serves for one run: Compile moves the result out, and the notes and numbers gathered on the way
// belong to one text. The database and its numbers are held by reference and must outlive the
// object.
class DatabaseCompiler {
 public:
  DatabaseCompiler(const std::string& path, const ResFile& before, const NumbersInDatabase& numbers)
      : fPath(path), fBefore(before), fNumbers(numbers), fSaidBefore(before) {}

  CompiledForms Compile();

 private:
  // Filled in steps: ReadStatements takes the line, ReadForm adds the form, its code and its
  // entry, KeepForms adds what the database has of it, and AddForm turns it all into resources.
  struct FormStatement {
    int16_t definition = 0;  // of the table or subtable whose form it is
    std::string name, use, path, comment;
    int16_t menuBar = 0;
    SourcePlace place;
    FormRecord before = {};  // in the database that gets it
    FormDescription form = {};
    // Runs parallel to form.methods: code[i] belongs to methods[i].
    std::vector<std::string> code = {};  // of its methods
    std::string entry = {};              // in the list of forms
    bool isNew = true;                   // or the text says something new of it
    bool stays = false;                  // as it is in the database
  };
  struct MethodStatement {
    std::string name, path;
    std::string comment = {};
    uint8_t flags = 0;
    int databaseMethod = 0;  // its number among those of the database itself; 0: it has a name
    SourcePlace place;
    // Stays all zero when the database has no such method, so a codeId of 0 means that it is new
    // there. For a method of the database itself only codeId is filled in.
    MethodRecord before = {};
  };

  // Under which what the text says of it is noted.
  std::string KeyOf(const FormStatement& form) const {
    // Uses the place and not the number, as a subtable's number changes when another one is put
    // before it. A form in field 6 of table 2 is noted under "form 2.6" and its name, whose case
    // and accents don't count.
    return "form " + fNames.PlaceOf(form.definition) + ' ' + NameKey(form.name);
  }
  static std::string KeyOf(const MethodStatement& method) {
    return "method " +
           (method.databaseMethod ? std::to_string(method.databaseMethod) : NameKey(method.name));
  }

  // Who may use a form or method, which is set in the program.
  struct Rights {
    int16_t owner = 0, group = 0;
  };
  using RightsByNumber = std::map<int16_t, Rights>;

  void ReadStatements();
  void KeepForms(int16_t before, int16_t definition);
  void KeepObjectMethods(const FormRecord& entry);
  FormDescription StoredFormOf(const FormRecord& entry) const;
  void KeepMethods();
  void KeepCodeOfOpenForms();
  void Keep(std::span<const ResType> types, int16_t id);
  int16_t NextFree(ResType type, int16_t last) const;
  int16_t KnownOrFree(ResType type, int16_t before, int16_t& last) const;
  void ReadComment(SourceLine& line);
  void AddComment(CommentOf kind, int16_t id, const std::string& text, const SourcePlace& place);
  void TakeComment(CommentOf kind, int16_t id, const std::string& text, const std::string& key,
                   int16_t before, const SourcePlace& place);
  void ReadFields(SourceLine& line);
  void ReadMenuItem(SourceLine& line);
  std::string TakeField(SourceLine& line);
  int16_t TakeDefinition(SourceLine& line) const;
  std::string TakePath(SourceLine& line) const;
  // At the end of the line. `cells`: "cells 1x6" may follow.
  std::string TakeFile(SourceLine& line, std::pair<int, int>* cells = nullptr) const;
  FormSettings SettingsOf(int16_t definition) const;
  FormSettings SettingsByNames(int16_t definition) const;
  // `home`: the table or subtable of its form.
  std::string Compile(const FormMethod& method, int16_t home = 0);
  int16_t AddCode(const std::string& code, const std::string& name, const SourcePlace& place,
                  int16_t before = 0);
  void ReadForm(FormStatement& statement);
  void AddForm(FormStatement& statement);
  void AddNewForm(FormStatement& statement);
  std::map<std::string, int16_t> MethodsByObject(const FormRecord& before) const;
  void LeaveToUsers(FormDescription& form, const FormRecord& before) const;
  static std::string EntryOf(const FormDescription& form, FormUse use);
  void CheckNames(const FormStatement& statement);
  void CheckNameOfForm(int16_t definition, const std::string& name, const SourcePlace& place);
  void CheckFormat(const std::string& name, const SourcePlace& place);
  void CheckNumbers(const FormItem& item);
  void AddFormLists();
  void AddProjectMethods();
  uint8_t FlagsOf(const MethodStatement& statement);
  Rights RightsToReturning(const std::string& key, const RightsByNumber& stored) const;
  void AddPictures();
  void CheckMenuItems();
  void NoteFault(const std::string& fault);

  const std::string fPath;
  const ResFile& fBefore;
  const NumbersInDatabase& fNumbers;
  SaidBefore fSaidBefore;
  DatabaseNames fNames;
  std::vector<int16_t> fOpenSubtables;  // the innermost one is last
  std::vector<FormStatement> fForms;
  std::vector<MethodStatement> fMethods;
  // For a table the number is the real one. For a form or method it is just the position in fForms
  // or fMethods, which serves to show that there is something to comment on.
  std::pair<CommentOf, int16_t> fCommented{};  // what a comment now belongs to; 0: nothing
  struct PictureStatement {
    int16_t id = 0;
    std::string name, path;
    std::pair<int, int> cells{1, 1};
    SourcePlace place;
  };
  std::vector<PictureStatement> fPictures;
  struct MenuItemStatement {
    std::string method;
    SourcePlace place;
  };
  std::vector<MenuItemStatement> fMenuItems;      // that call a method
  std::map<std::string, int16_t> fSheets, fTips;  // numbers
  std::vector<std::string> fFormats;
  int16_t fChoiceLists = 0;  // of the text. They have the first numbers
  // Names are kept instead of positions, because merging the two lists of forms moves the entries.
  struct UsualForm {         // names; empty: none
    std::string ofText, before;
  };
  struct FormList {
    UsualForm output, input;
    std::vector<std::string> entries, kept;  // of the text, and behind them those that were there
  };
  std::map<int16_t, FormList> fLists;  // by definition
  Collection fCollection;
  // The numbers last given out, from which NextFree goes on. A number taken over from the database
  // doesn't move them.
  int16_t fLastForm = 0, fLastCode = 0;
  std::set<std::pair<ResType, int16_t>> fKnown;     // what the text has under their old numbers
  RightsByNumber fRightsToForms, fRightsToMethods;  // in the database
  std::vector<std::string> fKeptMethods;            // entries of their list
  std::array<int16_t, kDatabaseMethods> fDatabaseMethods{};  // their code; -1: none
  std::string fMethodFaults;                                 // so that authors learn of all at once
  CompiledForms fResult;
};

// The order matters. Methods of the database are kept before forms are read, because code in the
// forms may call them. Forms are read before KeepForms, which needs to know whether the text says
// something new. What is kept has its numbers before AddForm gives out others.
CompiledForms DatabaseCompiler::Compile() {
  OfferNames(fNames);
  ReadStatements();
  KeepMethods();
  for (FormStatement& form : fForms) ReadForm(form);
  // What has a number that forms and methods know can't get another one.
  for (int16_t table = 1; fNames.Find(table) || fBefore.Find(kTableType, table); ++table)
    KeepForms(table, table);
  for (FormStatement& form : fForms) AddForm(form);
  // Has to stand between the two steps around it: before, the lists of forms are incomplete, and
  // AddFormLists moves their entries away.
  for (const FormStatement& form : fForms) CheckNames(form);
  AddFormLists();
  AddProjectMethods();
  KeepCodeOfOpenForms();
  AddPictures();
  CheckMenuItems();
  // Faults in methods and menu items have been gathered up to here, so that one run reports them
  // together and yields no resources.
  if (!fMethodFaults.empty()) throw MethodFaults(fMethodFaults);
  // The notes are stored after the steps above, which still add to them.
  fCollection.Add(fSaidBefore.Store(), 0, {fPath, 0});
  fResult.resources = fCollection.Finish();
  return std::move(fResult);
}

// Goes by the first word of each line. Lines that begin with another word than those below are
// passed over without an error, unless a subtable is open.
void DatabaseCompiler::ReadStatements() {
  LineReader lines(fPath, ReadWholeFile(fPath));
  while (lines.Peek()) {
    SourceLine line = lines.Take();
    if (line.TakeIf("table")) {
      // The lower and upper bound are the same, so tables must be numbered without gaps: after two
      // tables only 3 is accepted. Find relies on it.
      line.TakeNumber(int(fNames.tables.size()) + 1, int(fNames.tables.size()) + 1);
      fNames.tables.push_back({.name = line.TakeText()});
      line.ExpectEnd();  // else fields behind a ";" would be missed
      fCommented = {CommentOf::kTable, static_cast<int16_t>(fNames.tables.size())};
    } else if (line.TakeIf("comment")) {
      ReadComment(line);
    } else if (line.At("field") || !fOpenSubtables.empty()) {
      // While a subtable is open, its lines come here whatever they begin with, as a line may hold
      // nothing but the closing brace. Only "table" and "comment" are looked for earlier.
      ReadFields(line);
    } else if (line.TakeIf("form")) {
      FormStatement form{.place = line.Place()};
      // Looks among the definitions read so far, so a form must stand behind its table and the
      // field of its subtable.
      form.definition = TakeDefinition(line);
      form.name = line.TakeText();
      form.use = line.TakeWord();
      if (line.TakeIf("menubar")) form.menuBar = static_cast<int16_t>(line.TakeNumber(1, 1000));
      form.path = TakeFile(line);
      fForms.push_back(form);
      fCommented = {CommentOf::kForm, static_cast<int16_t>(fForms.size())};
    } else if (line.TakeIf("item")) {
      ReadMenuItem(line);
    } else if (line.TakeIf("picture")) {
      PictureStatement picture{.place = line.Place()};
      picture.id = static_cast<int16_t>(line.TakeNumber(1, INT16_MAX));
      picture.name = line.TakeText();
      picture.path = TakeFile(line, &picture.cells);
      fPictures.push_back(picture);
    } else if (line.TakeIf("plugin")) {
      line.TakeText();
      // Opened while the text is read, and so before the first method is compiled.
      OpenPlugin(TakePath(line));
    } else if (line.TakeIf("style")) {
      // Worked out before the name goes into the map, as the size of the map is the place of the
      // style. The same holds for tips below.
      const int16_t number = NumberAt(fSheets.size(), fNumbers.styles);
      fSheets[line.TakeText()] = number;
    } else if (line.TakeIf("tip")) {
      const int16_t number = NumberAt(fTips.size(), fNumbers.tips);
      fTips[line.TakeText()] = number;
    } else if (line.TakeIf("format")) {
      fFormats.push_back(line.TakeText());
    } else if (line.TakeIf("choices")) {
      ++fChoiceLists;
    } else if (line.TakeIf("method")) {
      MethodStatement method{.place = line.Place()};
      // Without a text it is one of the database's own methods, known by its number. It skips the
      // checks of names and is not added to fNames.methods.
      if (!line.AtText()) {
        method.databaseMethod = line.TakeNumber(1, kDatabaseMethods);
        method.path = TakeFile(line);
        fMethods.push_back(method);
        fCommented = {CommentOf::kMethod, static_cast<int16_t>(fMethods.size())};
        continue;
      }
      method.name = line.TakeText();
      if (method.name.size() > kLongestObjectName)
        line.Fail("a method's name has 31 characters at most");
      if (FindCommandByName(method.name)) line.Fail("a command has this name");
      if (!IsOneName(method.name))
        line.Fail("no method could be called by the name \"" + FromProgramText(method.name) + "\"");
      // Compares without regard to case and accents, as calls are resolved that way and would find
      // just the first of two such methods.
      if (std::ranges::any_of(fNames.methods,
                              [&](const auto& name) { return SameName(name, method.name); }))
        line.Fail("there is another method of this name");
      // These words are optional but must come in this order, because TakeFile expects "from"
      // right after them.
      if (line.TakeIf("noweb")) method.flags |= MethodRecord::kNotForWeb;
      if (line.TakeIf("service")) method.flags |= MethodRecord::kService;
      if (line.TakeIf("wsdl")) method.flags |= MethodRecord::kInWsdl;
      method.path = TakeFile(line);
      // Known from here on, while code is compiled only after the whole text is read. So methods
      // can call each other in whichever order they are listed.
      fNames.methods.push_back(method.name);
      fMethods.push_back(method);
      fCommented = {CommentOf::kMethod, static_cast<int16_t>(fMethods.size())};
    }
  }
}

// Of a table and its subtables, whose definitions may have other numbers now.
void DatabaseCompiler::KeepForms(int16_t before, int16_t definition) {
  // Goes through the old definition of the table and calls itself for each subtable, with the old
  // number to find its forms and the new one to store them under. If a new subtable has been put
  // before it, the two differ.
  if (const Resource* fields = fBefore.Find(kTableType, before)) {
    ByteReader reader(fields->data);
    reader.Skip(sizeof(TableRecord));
    for (int16_t i = 1; reader.Left() >= sizeof(FieldRecord); ++i) {
      const auto field = reader.Get<FieldRecord>();
      // An old subtable is matched by the position of its field. If the old field 6 is a subtable
      // and the text has none in field 6, the forms of the old one are not taken over.
      const int16_t subtable = field.IsSubtable() ? fNames.SubtableOf(definition, i) : int16_t{0};
      if (subtable) KeepForms(field.SubtableResource(), subtable);
    }
  }
  const Resource* list = fBefore.Find(kTableFormsType, before);
  if (!list) return;
  ByteReader reader(list->data);
  const auto head = reader.Get<FormListRecord>();
  FormList& kept = fLists[definition];
  for (int16_t position = 1; reader.Left() >= sizeof(FormRecord); ++position) {
    // The raw bytes are held besides the record, so that an entry the text doesn't touch goes back
    // into the list byte for byte.
    const std::string_view bytes = reader.Bytes(sizeof(FormRecord));
    const auto entry = ByteReader(bytes).Get<FormRecord>();
    // The head has positions from 1, which are turned into names here, since entries of the text
    // will go in front of them.
    if (position == head.outputForm) kept.output.before = entry.name.View();
    if (position == head.inputForm) kept.input.before = entry.name.View();
    const auto ofText = std::ranges::find_if(fForms, [&](const FormStatement& form) {
      return form.definition == definition && SameName(form.name, entry.name.View());
    });
    if (ofText == fForms.end()) {
      // Noted for RightsToReturning: a form that the text doesn't know may be one of its own that
      // was renamed in the program.
      fRightsToForms[entry.id] = {entry.owner, entry.accessGroup};
      kept.kept.emplace_back(bytes);
      Keep(kOfForm, entry.id);
      KeepObjectMethods(entry);
      continue;
    }
    ofText->before = entry;
    // Reserved even if the form itself is replaced, so that NextFree gives its number to no other
    // form.
    fKnown.emplace(kFormType, entry.id);
    // Nothing new in the text is not enough: if the form itself is missing from the database, it
    // is made anew from the text.
    ofText->stays = !ofText->isNew && fBefore.Find(kFormType, entry.id);
    if (!ofText->stays) continue;
    // Replaces the entry that ReadForm has made, and with it the methodId, rights and flags are
    // those of the database.
    ofText->entry = bytes;
    // Without comment and paper, which AddForm settles later, as the text may say something new of
    // these alone.
    Keep(kFormItself, entry.id);
    KeepObjectMethods(entry);
  }
}

// And the form's own.
void DatabaseCompiler::KeepObjectMethods(const FormRecord& entry) {
  // Walks the stored form, since its entry names just the form's own method and the objects hold
  // the numbers of theirs.
  Keep(kOfCode, entry.methodId);
  for (const auto& page : StoredFormOf(entry).pages)
    ForEachItem(page, [&](const FormItem& item) { Keep(kOfCode, item.methodId); });
}

// Answers an empty description when the database has no such form, so callers find no pages to
// walk. A damaged form ends the run with its name in the message, except in MethodsByObject, which
// catches the error.
FormDescription DatabaseCompiler::StoredFormOf(const FormRecord& entry) const {
  const Resource* stored = fBefore.Find(kFormType, entry.id);
  try {
    return stored ? ReadStoredForm(stored->data) : FormDescription();
  } catch (const std::runtime_error& error) {
    throw std::runtime_error("the form " + FromProgramText(entry.name.View()) +
                             " of the database: " + error.what());
  }
}

// Sorts the stored methods by name: one that the text has too lends it its record and number,
// while one that only the database has is kept with its code and entry. The database's own methods
// are then matched by number.
void DatabaseCompiler::KeepMethods() {
  if (const Resource* list = fBefore.Find(kMethodsType, 0)) {
    for (ByteReader reader(list->data); reader.Left() >= sizeof(MethodRecord);) {
      const std::string_view bytes = reader.Bytes(sizeof(MethodRecord));
      const auto method = ByteReader(bytes).Get<MethodRecord>();
      const std::string name(method.name.View());
      const auto ofText = std::ranges::find_if(
          fMethods, [&](const MethodStatement& other) { return SameName(other.name, name); });
      if (ofText != fMethods.end()) {
        ofText->before = method;
        fKnown.emplace(kCodeType, method.codeId);
        continue;
      }
      fRightsToMethods[method.codeId] = {method.owner, method.ownerGroup};
      fNames.methods.push_back(name);  // which the text may call
      fKeptMethods.emplace_back(bytes);
      Keep(kOfCode, method.codeId);
    }
  }
  const Resource* own = fBefore.Find(kDatabaseMethodsType, 0);
  ByteReader codes(own ? std::string_view(own->data) : std::string_view());
  for (int16_t i = 0; i < kDatabaseMethods; ++i) {
    const int16_t code = codes.S16();
    const auto ofText = std::ranges::find(fMethods, i + 1, &MethodStatement::databaseMethod);
    const bool isThere = code > 0, isOfText = ofText != fMethods.end();
    // Filled now if the text leaves the method alone. If the text has it, -1 stands until
    // AddProjectMethods puts in the number of its code.
    fDatabaseMethods[size_t(i)] = isThere && !isOfText ? code : int16_t{-1};
    Keep(kOfCode, fDatabaseMethods[size_t(i)]);
    if (!isThere || !isOfText) continue;
    ofText->before.codeId = code;
    fKnown.emplace(kCodeType, code);
  }
}

// No stored form names it yet, or any more: a designer may have one open that does, and store it
// when the server is back.
void DatabaseCompiler::KeepCodeOfOpenForms() {
  // Comes after the steps that add code. If it ran earlier, the old number of a replaced method
  // would be taken already, and KnownOrFree would give the method another one.
  for (const Resource& code : fBefore.resources)
    if (code.type == kCodeType && !fCollection.Has(kCodeType, code.id)) Keep(kOfCode, code.id);
}

// Skips what is already in the collection and what the database doesn't have, so it may be called
// more than once for the same number, and with types that are often absent.
void DatabaseCompiler::Keep(std::span<const ResType> types, int16_t id) {
  for (const ResType type : types) {
    const Resource* resource = fCollection.Has(type, id) ? nullptr : fBefore.Find(type, id);
    if (resource) fCollection.Add(*resource, id, {fPath, 0});
  }
}

// None that something has in the database, whatever becomes of that: open forms know it.
int16_t DatabaseCompiler::NextFree(ResType type, int16_t last) const {
  // Starts behind the last number given. After 3, with 4 in the database and 5 already in the
  // collection, it answers 6.
  do ++last;
  while (fCollection.Has(type, last) || fKnown.contains({type, last}) || fBefore.Find(type, last));
  return last;
}

// `before`: its number in the database, by which users have places of windows there; 0: none.
int16_t DatabaseCompiler::KnownOrFree(ResType type, int16_t before, int16_t& last) const {
  // A number that the collection already has can't be used twice, so the second to ask for it gets
  // a free one.
  if (before > 0 && !fCollection.Has(type, before)) return before;
  return last = NextFree(type, last);
}

// Forms and methods get their numbers later.
void DatabaseCompiler::ReadComment(SourceLine& line) {
  const auto [kind, number] = fCommented;
  if (number == 0) line.Fail("a comment follows a table, a form or a method");
  const std::string text = line.TakeText();
  line.ExpectEnd();
  // The last element is the right one, because fCommented is set together with each push_back and
  // a later table sets it anew. The text waits there until the number is known, which for a table
  // it already is.
  if (kind == CommentOf::kMethod)
    fMethods.back().comment = text;
  else if (kind == CommentOf::kForm)
    fForms.back().comment = text;
  else
    AddComment(kind, number, text, line.Place());
}

void DatabaseCompiler::AddComment(CommentOf kind, int16_t id, const std::string& text,
                                  const SourcePlace& place) {
  // The values of CommentOf serve as resource types. An empty comment makes no resource.
  if (!text.empty())
    fCollection.Add(
        {.type = static_cast<ResType>(kind), .id = id, .data = PackDesignComment({text, {}})}, id,
        place);
}

// `before`: under which the object has its comment in the database; 0: it is new there.
void DatabaseCompiler::TakeComment(CommentOf kind, int16_t id, const std::string& text,
                                   const std::string& key, int16_t before,
                                   const SourcePlace& place) {
  // IsNew stands first so that it is asked for an empty text as well. An empty text then doesn't
  // count as new, and a comment that designers have written stays.
  const bool isNew = fSaidBefore.IsNew(key + " comment", text) && !text.empty();
  if (isNew || before == 0) return AddComment(kind, id, text, place);
  // Copied under the new number, which may differ from the old one. If designers have removed the
  // comment in the program, nothing is added and it stays away.
  if (const Resource* stored = fBefore.Find(static_cast<ResType>(kind), before))
    fCollection.Add({.type = stored->type, .id = id, .data = stored->data}, id, place);
}

void DatabaseCompiler::ReadMenuItem(SourceLine& line) {
  while (!line.AtEnd()) {
    if (line.AtText())
      line.TakeText();
    else if (line.TakeWord() == "method" && line.AtText())
      fMenuItems.push_back({line.TakeText(), line.Place()});
  }
}

// A subtable's fields follow it in braces, in the same line or in the next ones.
void DatabaseCompiler::ReadFields(SourceLine& line) {
  // Braces may close in the same word as a type, so they are counted in the word and not looked
  // for alone: "alpha}}" ends two subtables. An opening brace does nothing here, as the type
  // "subtable" has already opened one.
  while (!line.AtEnd()) {
    if (line.AtText()) {
      line.TakeText();  // of a property
      continue;
    }
    std::string word = line.TakeWord();
    if (word == "field") word = TakeField(line);
    for (auto closed = std::ranges::count(word, '}'); closed > 0; --closed)
      if (!fOpenSubtables.empty()) fOpenSubtables.pop_back();
  }
}

// Answers the word of its type, which a ";" or "}" may follow closely.
std::string DatabaseCompiler::TakeField(SourceLine& line) {
  if (fNames.tables.empty()) line.Fail("a field belongs to a table");
  // The word before the name is passed over: a field's number is its position among the fields of
  // its owner.
  line.TakeWord();
  DatabaseNames::Field field{.name = line.TakeText()};
  const std::string type = line.TakeWord();
  // Cuts off what is written close to the type: "longint;" and "longint}" are both looked up as
  // "longint". The whole word is still returned, since ReadFields counts its braces.
  field.type = FieldTypeNamed(type.substr(0, type.find_first_of(";}")), line);
  if (field.type == kSubtableField)
    field.subtable = static_cast<int16_t>(kFirstSubtable + std::ssize(fNames.subtables));

  const bool isOfTable = fOpenSubtables.empty();
  DatabaseNames::Definition& owner =
      isOfTable ? fNames.tables.back()
                : fNames.subtables[size_t(fOpenSubtables.back() - kFirstSubtable)];
  owner.fields.push_back(field);
  if (field.subtable) {
    const std::string place = isOfTable ? std::to_string(fNames.tables.size()) : owner.place;
    // The owner may itself lie in fNames.subtables, where push_back can move it, so it is not used
    // after this. Its fields are counted after the new one was added: field 3 of the subtable
    // "2.6" gives "2.6.3".
    fNames.subtables.push_back({.place = place + '.' + std::to_string(owner.fields.size())});
    fOpenSubtables.push_back(field.subtable);
  }
  return type;
}

// "2", or "2.6" for the subtable in a field.
int16_t DatabaseCompiler::TakeDefinition(SourceLine& line) const {
  // Splits the word at its dots. The first part must be a table read so far, and each further one
  // a field that is a subtable of the definition reached. The loop ends at the first 0, which then
  // fails.
  std::istringstream numbers(line.TakeWord());
  std::string number;
  std::getline(numbers, number, '.');
  auto definition =
      static_cast<int16_t>(NumberOf(number, 1, int(fNames.tables.size()), line.Place()));
  while (definition && std::getline(numbers, number, '.'))
    definition =
        fNames.SubtableOf(definition, int16_t(NumberOf(number, 1, INT16_MAX, line.Place())));
  if (!definition) line.Fail("this field is no subtable");
  return definition;
}

std::string DatabaseCompiler::TakePath(SourceLine& line) const {
  line.Expect("from");
  // Paths count from the folder of the database's text and not from the current one. An absolute
  // path is taken as it stands, as the operator / of std::filesystem does.
  return (std::filesystem::path(fPath).parent_path() / line.TakeWord()).string();
}

std::string DatabaseCompiler::TakeFile(SourceLine& line, std::pair<int, int>* cells) const {
  std::string path = TakePath(line);
  constexpr int kMostCells = 1000;
  // Without "cells" the caller's value is left alone, which for a picture is 1x1. "cells 1x6"
  // gives the pair 1 and 6.
  if (cells && line.TakeIf("cells")) *cells = line.TakePair("x", 1, kMostCells);
  line.ExpectEnd();
  return path;
}

FormSettings DatabaseCompiler::SettingsOf(int16_t definition) const {
  // 0: the form's own, which has no other number in a subtable
  const int16_t table = definition < kFirstSubtable ? definition : int16_t{0};
  // Styles and tips are copied as they are now, so a form is parsed after the whole text has been
  // read. The functions below hold a pointer to this object, so the settings must not outlive it.
  FormSettings settings{.styles = {{"dialog", {.font = 1, .size = 12}},
                                   {"title", {.font = 1, .size = 12, .face = 1}}},
                        .pictureFolder = std::filesystem::path(fPath).parent_path().string(),
                        .table = table,
                        .sheets = fSheets,
                        .tips = fTips};
  settings.findTable = [this](std::string_view name, const SourcePlace& place) {
    const int16_t found = fNames.FindTable(name);
    if (!found) throw SourceError(place, "there is no table " + FromProgramText(name));
    return found;
  };
  // [Companies]Name, or the name alone for fields of the form's own table
  settings.findField = [this, definition, table](std::string_view name, const SourcePlace& place) {
    // In "[Companies]Name" the bracket closes at 10: the nine characters from 1 are the table, and
    // what begins at 11 is the field. Without a closing bracket the whole name is looked up in the
    // form's own definition.
    const size_t end = name.starts_with('[') ? name.find(']') : name.npos;
    const bool isOwn = end == name.npos;
    const int16_t owner = isOwn ? definition : fNames.FindTable(name.substr(1, end - 1));
    const int16_t field = fNames.FindField(owner, isOwn ? name : name.substr(end + 1));
    if (!field) throw SourceError(place, "there is no field " + FromProgramText(name));
    // An own field gets the table of the settings, which is 0 in a subtable's form, while its type
    // is read from the real definition. Find can't answer null here, since a field was found in
    // it.
    return FieldPlace{isOwn ? table : owner, field,
                      fNames.Find(owner)->fields[size_t(field - 1)].type};
  };
  return settings;
}

// For comparing what a form says: another line of the database's text may give other numbers to
// styles and tips, and several lines to a field.
FormSettings DatabaseCompiler::SettingsByNames(int16_t definition) const {
  // Gives settings just for the digest in ReadForm. A form parsed with them is not stored, as the
  // numbers in it are made up.
  FormSettings settings = SettingsOf(definition);
  for (auto* const numbers : {&settings.sheets, &settings.tips})
    for (auto& [name, number] : *numbers)
      number = static_cast<int16_t>(1 + DigestOf(name) % INT16_MAX);
  // The former function is copied into the new one, as the assignment replaces it.
  settings.findField = [find = settings.findField](std::string_view name,
                                                   const SourcePlace& place) {
    FieldPlace field = find(name, place);
    if (field.type == kTextField) field.type = kAlphaField;
    return field;
  };
  return settings;
}

// Empty: it has faults, which are noted.
std::string DatabaseCompiler::Compile(const FormMethod& method, int16_t home) {
  // A faulty method doesn't stop the run, so that the others are compiled and their faults noted
  // too. The empty code goes no further than the collection, because Compile throws before it
  // finishes.
  try {
    return CompileMethod(method, home);
  } catch (const std::runtime_error& faults) {
    NoteFault(faults.what());
    return {};
  }
}

int16_t DatabaseCompiler::AddCode(const std::string& code, const std::string& name,
                                  const SourcePlace& place, int16_t before) {
  const int16_t id = KnownOrFree(kCodeType, before, fLastCode);
  fCollection.Add({.type = kCodeType, .id = id, .name = name, .data = code}, id, place);
  return id;
}

// Parses the form and compiles its methods, then finds out whether the text says something new of
// it. Numbers of forms and code are given later, by AddNewForm.
void DatabaseCompiler::ReadForm(FormStatement& statement) {
  const std::string text = ReadWholeFile(statement.path);
  statement.form = ParseForm(statement.path, text, SettingsOf(statement.definition));
  const FormDescription& form = statement.form;
  // Compared letter by letter, so a difference in case alone is an error too.
  if (form.name != statement.name)
    throw SourceError(form.place,
                      "the database calls this form " + FromProgramText(statement.name));
  std::ranges::move(CheckForm(form), std::back_inserter(fResult.warnings));
  static const std::map<std::string_view, FormUse> kUses = {
      {"input", kForEntry}, {"output", kForLists}, {"none", kForEntry}, {"paper", kForPaper}};
  const auto use = kUses.find(statement.use);
  if (use == kUses.end())
    throw SourceError(statement.place, "a form is for input, output, paper or none");
  statement.entry = EntryOf(form, use->second);

  std::string methods;
  for (const FormMethod& method : form.methods) {
    statement.code.push_back(Compile(method, statement.definition));
    // The code counts in the digest together with the object that it belongs to. So a form is new
    // as well when just a method changes, or moves to another object.
    methods += method.object + '\n' + statement.code.back();
  }
  const auto digest = [&](const FormDescription& described) {
    return std::to_string(DigestOf(statement.entry + BytesOf(described) + methods));
  };
  const std::string key = KeyOf(statement), olderNote = digest(form);
  // The text is parsed a second time, with numbers made from names, so that a new style elsewhere
  // doesn't make the form look changed.
  const bool isNew = fSaidBefore.IsNew(
      key, digest(ParseForm(statement.path, text, SettingsByNames(statement.definition))));
  // A note that equals the digest of the form with its real numbers counts as the same text too,
  // so such a form isn't replaced.
  statement.isNew = isNew && fSaidBefore.Before(key) != olderNote;
}

// Settles what stands beside the form: paper, menu bar and comment are each compared by
// themselves. So a new menu bar in the text changes the entry of a form that otherwise stays as
// designers have it.
void DatabaseCompiler::AddForm(FormStatement& statement) {
  FormDescription& form = statement.form;
  const std::string key = KeyOf(statement);
  const std::string paper =
      form.paper ? std::to_string(form.paper->scale) + (form.paper->isLandscape ? " landscape" : "")
                 : std::string();
  const bool isNewPaper = fSaidBefore.IsNew(key + " paper", paper) && !paper.empty(),
             hasNewBar =
                 fSaidBefore.IsNew(key + " menubar", std::to_string(statement.menuBar), "0");
  if (!statement.stays) AddNewForm(statement);
  if (form.paper && (isNewPaper || !statement.stays))
    statement.entry.replace(kPrintRecord, kClassicPrintRecordSize, PrintRecordOf(*form.paper));
  // Taken after the replacement above, which may move the bytes of the string.
  FormRecord& entry = EntryIn(statement.entry);
  // If the text says 3 as before and designers have chosen 5 in the program, 5 stays. The text's
  // number counts when it has changed or when the form is new.
  entry.menuBar = hasNewBar || !statement.before.id ? statement.menuBar : statement.before.menuBar;
  // The database's paper goes on with the form under the same number. When the text has new paper,
  // it is left out, and the record put into the entry above holds.
  if (entry.id == statement.before.id && !isNewPaper) Keep({&kPaperOfForm, 1}, entry.id);
  TakeComment(CommentOf::kForm, entry.id, statement.comment, key, statement.before.id,
              statement.place);
  // A later run finds the form by this number, even if it has been renamed in the program.
  fSaidBefore.Note(key + " number", std::to_string(entry.id));

  FormList& list = fLists[statement.definition];
  // The entry is copied here, so its changes must come before this line.
  list.entries.push_back(statement.entry);
  // The first form for output is the table's usual one, and the first for input below likewise.
  // Further ones are just listed.
  if (statement.use == "output" && list.output.ofText.empty()) list.output.ofText = form.name;
  if (statement.use == "input" && list.input.ofText.empty()) list.input.ofText = form.name;
}

void DatabaseCompiler::AddNewForm(FormStatement& statement) {
  FormDescription& form = statement.form;
  FormRecord& entry = EntryIn(statement.entry);
  std::map<std::string, int16_t> known = MethodsByObject(statement.before);
  for (size_t i = 0; i < form.methods.size(); ++i) {
    const FormMethod& method = form.methods[i];
    // An object without a method in the database has no number in the map, which then gives 0, and
    // AddCode takes a free one.
    const int16_t id = AddCode(statement.code[i], method.object.empty() ? form.name : method.object,
                               method.place, known[method.object]);
    if (method.object.empty()) {
      entry.methodId = id;
      // A form's own method of 12 lines is stored as -12.
      entry.objectCount = static_cast<int16_t>(-static_cast<int>(method.lines.size()));
    } else if (!GiveMethod(form, method.object, id)) {
      throw SourceError(method.place, "the form has no object " + FromProgramText(method.object));
    }
  }
  // Must come before the form is turned into bytes below, and so must its number.
  LeaveToUsers(form, statement.before);
  form.id = KnownOrFree(kFormType, statement.before.id, fLastForm);
  fCollection.Add({.type = kFormType, .id = form.id, .name = form.name, .data = BytesOf(form)},
                  form.id, form.place);
  const FormRecord& before = statement.before;
  const Rights rights = before.id ? Rights{before.owner, before.accessGroup}
                                  : RightsToReturning(KeyOf(statement), fRightsToForms);
  entry.id = form.id;
  entry.owner = rights.owner;
  entry.accessGroup = rights.group;
  // Of the old flags, only whether the form was hidden is carried over.
  entry.flags = before.IsHidden();
}

// Their numbers in the database. That of the form itself stands under no name.
std::map<std::string, int16_t> DatabaseCompiler::MethodsByObject(const FormRecord& before) const {
  std::map<std::string, int16_t> methods;
  const auto add = [&](const std::string& object, int16_t id) {
    // The code of a method of the text may be called from an object too. That number belongs to
    // the method, so the object gets 0 here and then a number of its own.
    const bool isOfMethod = fKnown.contains({kCodeType, id});  // that has a name, and keeps it
    // The first entry under a name stays. As the form's own method is put in first, objects
    // without a name can't take its place.
    methods.emplace(object, isOfMethod ? int16_t{0} : id);
  };
  add({}, before.methodId);
  try {
    for (const auto& page : StoredFormOf(before).pages)
      ForEachItem(page, [&](const FormItem& item) { add(item.name, item.methodId); });
  } catch (const std::runtime_error&) {
    // The text replaces a damaged form.
  }
  return methods;
}

// As the designer has it in the program.
void DatabaseCompiler::LeaveToUsers(FormDescription& form, const FormRecord& before) const {
  const Resource* stored = fBefore.Find(kFormType, before.id);
  form.userStamp = stored ? UserStampOf(stored->data) : 0;
  // Without a stamp the form has no settings from users to carry over, and the text's own stand.
  if (form.userStamp == 0) return;
  std::map<std::string, FormItem> items;
  for (const auto& page : StoredFormOf(before).pages)
    ForEachItem(page, [&](const FormItem& item) { items[item.name] = item; });
  for (auto& page : form.pages)
    ForEachItem(page, [&](FormItem& item) {
      const auto known = items.find(item.name);
      // Objects are matched by name, so those without one keep what the text says. Of the others
      // just the two settings below are taken.
      if (item.name.empty() || known == items.end()) return;
      item.isForUsers = known->second.isForUsers;
      item.themes = known->second.themes;
    });
}

// Designers may have renamed it since the text had it. What they have deleted comes back for the
// Designer and the Administrator alone.
DatabaseCompiler::Rights DatabaseCompiler::RightsToReturning(const std::string& key,
                                                             const RightsByNumber& stored) const {
  // If the text's form had number 12 and was renamed, 12 is now stored under the other name, and
  // the returning form gets the same rights.
  const std::string noted = fSaidBefore.Before(key + " number").value_or("");
  if (const auto known = stored.find(int16_t(std::atoi(noted.c_str()))); known != stored.end())
    return known->second;
  // TakeComment asks for a comment with each form and method, even an empty one, so a note of it
  // shows that the text had the object before.
  return fSaidBefore.Before(key + " comment") ? Rights{.group = kChiefsGroup} : Rights();
}

// What the list of a table's forms says of a new one.
std::string DatabaseCompiler::EntryOf(const FormDescription& form, FormUse use) {
  FormRecord entry{};
  entry.name = form.name;
  SetHelpTopic(entry, form.helpTopic);
  entry.usage = use;
  entry.redrawsHighlight = 1;
  const ListMarkers& markers = form.markers;
  entry.breakCount = static_cast<int16_t>(markers.breaks.size());
  entry.headerLevels = static_cast<int16_t>(markers.levels.size());
  entry.footerEnd = markers.footer;
  entry.headerEnd = markers.header;
  entry.detailEnd = markers.detail;
  // There must be at least one break. The first has its own field, and the others follow in
  // breakLevels.
  entry.breakEnd = markers.breaks.front();
  constexpr size_t kLevels = 9;  // behind the breaks
  auto* further = reinterpret_cast<be16*>(entry.breakLevels);
  std::copy(markers.breaks.begin() + 1, markers.breaks.end(), further);
  // With three breaks, two stand at 0 and 1 and the levels begin at 9. So there is room for ten
  // breaks before they would reach the levels.
  std::copy(markers.levels.begin(), markers.levels.end(), further + kLevels);

  // Settings of printing and of the form editor, as new forms have them.
  constexpr std::pair<size_t, uint16_t> kUsual[] = {
      {48, 100}, {172, 10}, {174, 10}, {176, 1}, {178, 12}, {182, 1}, {184, 1}, {188, 1}, {190, 1}};
  constexpr size_t kIsNew = 208, kOptions = 209;
  constexpr uint8_t kEntryOptions = 0xA7, kListOptions = 0x9F;
  ByteWriter bytes;
  bytes.Put(entry);
  // Each is a 16-bit value at its offset in the entry, written over what the record has put there.
  for (const auto& [place, value] : kUsual) bytes.SetU16(place, value);
  std::string data(bytes.View());
  data[kIsNew] = 1;
  // Forms for paper get the same options as those for lists.
  data[kOptions] = static_cast<char>(use == kForEntry ? kEntryOptions : kListOptions);
  return data;
}

// With wrong ones the form would show something else, or nothing, without a word.
void DatabaseCompiler::CheckNames(const FormStatement& statement) {
  // An inherited form is looked for among the forms of the same table or subtable.
  CheckNameOfForm(statement.definition, statement.form.inheritedForm, statement.form.place);
  for (const auto& page : statement.form.pages)
    ForEachItem(page, [&](const FormItem& item) {
      // A format that begins with "|" is called by name: "|Money" looks for "Money".
      if (item.kind->text == ItemText::kNone && item.text.starts_with('|'))
        CheckFormat(item.text.substr(1), item.place);
      CheckNumbers(item);
      if (item.kind->word != "subform") return;
      // A negative table means a field of the form's own definition: -6 is the subtable in field
      // 6. If that field is no subtable, rows becomes 0.
      const int16_t rows = item.table < 0 ? fNames.SubtableOf(statement.definition,
                                                              static_cast<int16_t>(-item.table))
                                          : item.table;
      if (rows == 0) AddWarning(fResult.warnings, item.place, "table= or subtable= is missing");
      CheckNameOfForm(rows, item.listForm, item.place);
      CheckNameOfForm(rows, item.detailForm, item.place);
    });
}

// Of a table or subtable. The program makes the first ones of those that have none.
void DatabaseCompiler::CheckNameOfForm(int16_t definition, const std::string& name,
                                       const SourcePlace& place) {
  const auto list = fLists.find(definition);
  if (name.empty() || list == fLists.end()) return;
  // An entry begins with the form's name, so it can be read without unpacking the record.
  const auto nameOf = [](const std::string& entry) { return ByteReader(entry).PString(); };
  if (!PositionOf(list->second.entries, name, nameOf) &&
      !PositionOf(list->second.kept, name, nameOf))
    AddWarning(fResult.warnings, place, "its table has no form \"" + FromProgramText(name) + "\"");
}

void DatabaseCompiler::CheckFormat(const std::string& name, const SourcePlace& place) {
  constexpr size_t kHead = 2, kNameWidth = 32, kEntry = 114;
  std::vector<std::string> known = fFormats;
  if (const Resource* stored = fBefore.Find(kFormatsType, 0))
    for (size_t at = kHead; at + kEntry <= stored->data.size(); at += kEntry)
      known.emplace_back(
          ByteReader(std::string_view(stored->data).substr(at)).PStringSlot(kNameWidth));
  if (!PositionOf(known, name, [](const std::string& format) { return format; }))
    AddWarning(fResult.warnings, place, "there is no format \"" + FromProgramText(name) + "\"");
}

void DatabaseCompiler::CheckNumbers(const FormItem& item) {
  const int16_t choices = item.rules ? item.rules->choiceList : int16_t{0};
  // Lists of the text are numbered from 1: if it has 4, then 4 is known and 5 must be in the
  // database.
  if (choices > fChoiceLists && !fBefore.Find(kChoiceListType, choices))
    AddWarning(fResult.warnings, item.place, "there is no choice list " + std::to_string(choices));
  const int16_t picture = item.libraryPicture;
  if (picture != 0 && !std::ranges::count(fPictures, picture, &PictureStatement::id) &&
      !fBefore.Find("PICT"_4, picture))
    AddWarning(fResult.warnings, item.place,
               "the library has no picture " + std::to_string(picture));
}

void DatabaseCompiler::AddFormLists() {
  for (auto& [definition, list] : fLists) {
    // The text's forms come first and the kept ones behind them. With two of the text, the first
    // kept form is at position 3.
    std::vector<std::string> entries = std::move(list.entries);
    std::ranges::move(list.kept, std::back_inserter(entries));
    const auto position = [&](const char* use, const UsualForm& form) {
      const bool isNew =
          fSaidBefore.IsNew(use + fNames.PlaceOf(definition), form.ofText) && !form.ofText.empty();
      // The text's choice holds when it is new or when the database had none, else that of the
      // database stays. If the form by that name is gone, the position is 0.
      const std::string& name = isNew || form.before.empty() ? form.ofText : form.before;
      return PositionOf(entries, name,
                        [](const std::string& entry) { return ByteReader(entry).PString(); });
    };
    ByteWriter bytes;
    bytes.U16(static_cast<uint16_t>(entries.size()));
    bytes.U16(static_cast<uint16_t>(position("output ", list.output)));
    bytes.U16(static_cast<uint16_t>(position("input ", list.input)));
    for (const std::string& entry : entries) bytes.Bytes(entry);
    fCollection.Add({.type = kTableFormsType, .id = definition, .data = std::string(bytes.View())},
                    definition, {fPath, 0});
  }
}

// The library: each picture, and the list of their names.
void DatabaseCompiler::AddPictures() {
  constexpr int16_t kList = 128;
  constexpr size_t kNameWidth = 32;
  // A text without pictures writes no list of them.
  if (fPictures.empty()) return;
  ByteWriter list;
  list.U16(static_cast<uint16_t>(fPictures.size()));
  for (const PictureStatement& picture : fPictures) {
    fCollection.Add({.type = "PICT"_4, .id = picture.id, .data = PictureOfImageFile(picture.path)},
                    picture.id, picture.place);
    list.PStringSlot(picture.name, kNameWidth);
    list.U16(static_cast<uint16_t>(picture.id));
    constexpr int kIsDots = 1;
    // For cells of 1x6 the six numbers are 1, 1, 6, 1, 0 and 0; for a single picture they are 1,
    // 1, 1, 0, 0 and 0.
    const bool hasCells = picture.cells != std::pair(1, 1);
    ByteWriter settings;
    settings.U32(kPictureSettingsType);
    settings.U32(1);
    for (const int number :
         {kIsDots, picture.cells.first, picture.cells.second, int{hasCells}, 0, 0})
      settings.U16(static_cast<uint16_t>(number));
    fCollection.Add(
        {.type = kPictureSettingsType, .id = picture.id, .data = std::string(settings.View())},
        picture.id, picture.place);
  }
  fCollection.Add({.type = kPicturesType, .id = kList, .data = std::string(list.View())}, kList,
                  fPictures.front().place);
}

void DatabaseCompiler::CheckMenuItems() {
  if (fForms.empty() && fMethods.empty()) return;  // those of the database are made in the program
  // Methods that only the database has are in fNames.methods too, so menus may call them. A fault
  // is noted and ends the run together with those of the methods.
  for (const MenuItemStatement& item : fMenuItems)
    if (std::ranges::none_of(fNames.methods,
                             [&](const auto& name) { return SameName(name, item.method); }))
      NoteFault(
          SourceError(item.place, "there is no method " + FromProgramText(item.method)).what());
}

void DatabaseCompiler::NoteFault(const std::string& fault) {
  fMethodFaults += (fMethodFaults.empty() ? "" : "\n") + fault;
}

// Writes the code of each method and then two lists: the named methods, with the kept ones behind
// them, and the numbers of the database's own.
void DatabaseCompiler::AddProjectMethods() {
  ByteWriter list;
  for (const MethodStatement& statement : fMethods) {
    const FormMethod method{.lines = LinesOf(ReadWholeFile(statement.path)),
                            .place = {statement.path, 0}};
    const bool isNamed = statement.databaseMethod == 0;
    const std::string key = KeyOf(statement), compiled = Compile(method);
    // Compares the compiled code, not the lines, so a change that compiles to the same code leaves
    // the database's method as it is.
    const bool isNew = fSaidBefore.IsNew(key, std::to_string(DigestOf(compiled))),
               stays = !isNew && fBefore.Find(kCodeType, statement.before.codeId);
    if (stays) Keep(kCodeItself, statement.before.codeId);
    const int16_t code = stays ? int16_t{statement.before.codeId}
                               : AddCode(compiled, isNamed ? statement.name : "Database method",
                                         method.place, statement.before.codeId);
    fSaidBefore.Note(key + " number", std::to_string(code));
    TakeComment(CommentOf::kMethod, code, statement.comment, key, statement.before.codeId,
                statement.place);
    if (!isNamed) {
      fDatabaseMethods[size_t(statement.databaseMethod - 1)] = code;
      continue;
    }
    // Starts from the stored record, so what isn't set below stays as the database has it. Rights
    // are looked up only for a method that is new there, and this must be decided before codeId is
    // overwritten.
    MethodRecord record = statement.before;
    if (!stays) record.name = statement.name;
    if (!record.codeId) {
      const Rights rights = RightsToReturning(key, fRightsToMethods);
      record.owner = rights.owner;
      record.ownerGroup = rights.group;
    }
    record.flags = FlagsOf(statement);
    record.codeId = code;
    // A method that stays has brought its arguments along from the database. They are made from
    // the text when it is replaced, or when it is a service without them.
    if (record.IsService() && !fCollection.Has(kArgumentsType, code))
      fCollection.Add({.type = kArgumentsType, .id = code, .data = ArgumentsOfMethod(method)}, code,
                      method.place);
    list.Put(record);
  }
  if (fMethods.empty() && !fBefore.Find(kMethodsType, 0)) return;
  for (const std::string& entry : fKeptMethods) list.Bytes(entry);
  fCollection.Add({.type = kMethodsType, .id = 0, .data = std::string(list.View())}, 0, {fPath, 0});
  ByteWriter own;
  for (const int16_t code : fDatabaseMethods) own.U16(static_cast<uint16_t>(code));
  fCollection.Add({.type = kDatabaseMethodsType, .id = 0, .data = std::string(own.View())}, 0,
                  {fPath, 0});
}

// Strangers may call only what the text opens anew: what designers have closed in the program stays
// closed, and so does a method that comes back because they have deleted or renamed it.
uint8_t DatabaseCompiler::FlagsOf(const MethodStatement& statement) {
  // Starts from the stored flags, or closed to the web for a new method, then takes each of the
  // three flags from the text only where it says something new of it. Other bits of the stored
  // flags are left alone.
  constexpr uint8_t kClosed = MethodRecord::kNotForWeb;
  const bool isThere = statement.before.codeId != 0;
  uint8_t flags = isThere ? statement.before.flags : kClosed;
  for (const uint8_t door :
       {MethodRecord::kNotForWeb, MethodRecord::kService, MethodRecord::kInWsdl}) {
    const auto word = [&](int bits) { return std::to_string(bits & door); };
    const std::string key = KeyOf(statement) + " flag " + std::to_string(door);
    // For a method that is there, the third argument is the open state of the flag: "0" for
    // kNotForWeb, and the flag's own bit for the other two.
    if (fSaidBefore.IsNew(key, word(statement.flags), isThere ? word(~kClosed) : ""))
      flags = uint8_t((flags & ~door) | (statement.flags & door));
  }
  return flags;
}

}  // namespace

// Throws at the first error in a form or statement, but gathers the faults of methods and menu
// items and throws them together as MethodFaults.
CompiledForms CompileDatabase(const std::string& path, const ResFile& before,
                              const NumbersInDatabase& numbers) {
  return DatabaseCompiler(path, before, numbers).Compile();
}

}  // namespace zv
