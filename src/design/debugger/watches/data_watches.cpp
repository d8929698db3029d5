/*
 * Supplies the rows of the debugger's lists that stand for data: fields, tables, sets, named
 * selections, semaphores, processes and lists of constants, with the groups that gather them. A
 * group makes its rows when GetElements is called, and a row asks the running process or the
 * server for its value when GetValueText is called. Watches are stored through WriteTo;
 * NewDataWatch makes an empty one that ReadFrom then fills, so the two must agree on order and
 * widths. Kinds and groups that have no case here are passed on to the fact watches.
 */
#include <algorithm>
#include <functional>

#include "data/records/current_record.h"
#include "data/records/named_sets.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "design/debugger/watches/fact_watches.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/run/line_watch.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/semaphores.h"
#include "lang/interp/values/field_value.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "net/link/request_link.h"
#include "platform/files/resources.h"
#include "resources/design/debugger/debugger.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

std::string SymbolOf(int16_t symbol) { return std::string(SymbolText(symbol)); }
std::string TableInBrackets(int16_t table) {
  return SymbolOf(kOpenTableSymbol) + std::string(gStructure.TableName(table).View()) +
         SymbolOf(kCloseTableSymbol);
}

// --- Fields and tables ---

class AWatchField final : public AWatch {
 public:
  AWatchField() = default;
  AWatchField(int16_t table, int16_t field) : fField{field, table, 0, {}} {}

  WatchKind GetKind() const override { return kFieldWatch; }
  int16_t GetIconId() const override { return kFieldIcon; }
  // With numbers shown, field 5 of table 2 gets [2]5 behind its code.
  std::string GetName(const WatchPlace& place) const override {
    if (!place.Has(kShowNumbers)) return GetCode();
    return GetCode() + "  [" + std::to_string(fField.table) + "]" + std::to_string(fField.field);
  }
  std::string GetCode() const override {
    TokenRecord token;
    token.kind = kFieldToken;
    token.field = fField;
    return FormatValueForDisplay({}, token).text;
  }
  // The field is resolved anew at each call, as the record may have changed or gone since the
  // last. A failed read gives an empty value. The type shown is that of the field's definition,
  // not of the value read.
  WatchValue GetValueText(const WatchPlace& place) override {
    const RecordField field = ResolveFieldReference(fField);
    if (!field || !field.buffer) return {TextOf(kNoRecordLoadedText), true};
    OwnedValue value;
    if (ReadFieldReference(fField, value) != 0) return {};
    WatchValue shown{FormatValueKindForDisplay(value, {}, place.HowToShow())};
    if (place.Has(kShowTypes)) shown.text += "  (" + GetValueKindName(TypeOf(field)) + ")";
    return shown;
  }
  // Needs a loaded record, as there would be no buffer to write to, and turns down four types of
  // field whatever they hold.
  bool CanEditValue(const WatchPlace&) override {
    const RecordField field = ResolveFieldReference(fField);
    if (!field || !field.buffer) return false;
    const uint8_t type = TypeOf(field);
    return type != kZvPicture && type != kZvSubtable && type != kZvBlob && type != kZvField;
  }
  std::string GetEditedText(const WatchPlace&) override {
    OwnedValue value;
    ReadFieldReference(fField, value);
    return FormatValueKindForDisplay(value);
  }
  // One that somebody else has can't be saved, so it takes nothing.
  bool IsHeldByOther() const override {
    const TableState* state = StateOfTable(fField.table);
    return !state || !IsOurs(*state);
  }
  bool SetValueFromText(const std::string& text, const WatchPlace&) override {
    if (IsHeldByOther()) return false;
    OwnedValue value;
    // ParseValueText gets the value just read, not an empty one, to turn the text into. If reading
    // or parsing fails, the field keeps what it had.
    if (ReadFieldReference(fField, value) != 0 || !ParseValueText(text, value)) return false;
    AssignFieldReference(fField, value);
    return true;
  }

  // Takes the words in the order in which WriteTo puts them: table, field, depth, then as many
  // path words as depth says. The first error stops the rest, since each later step tests for it.
  int32_t ReadFrom(VStreamVIT& stream, int32_t) override {
    constexpr int32_t kDamaged = -1;
    int32_t error = stream.GetWord(fField.table);
    if (!error) error = stream.GetWord(fField.field);
    if (!error) error = stream.GetWord(fField.depth);
    // Checked before the loop uses it, or a damaged list could write past the end of the path.
    // With depth 2 the loop fills path[0] and path[1]; with 0 it reads nothing.
    if (!error && (fField.depth < 0 || fField.depth > kMaxFieldPath)) error = kDamaged;
    for (int16_t i = 0; i < fField.depth && !error; ++i) error = stream.GetWord(fField.path[i]);
    return error;
  }
  int32_t WriteTo(VStreamVIT& stream) const override {
    int32_t error = stream.PutWord(fField.table);
    if (!error) error = stream.PutWord(fField.field);
    if (!error) error = stream.PutWord(fField.depth);
    for (int16_t i = 0; i < fField.depth && !error; ++i) error = stream.PutWord(fField.path[i]);
    return error;
  }

 private:
  static uint8_t TypeOf(const RecordField& field) {
    return field.definition.Field(field.field).type;
  }
  ZvFieldReference fField{};
};

// Gives the numbers from 1 to count, by name if asked. The names Pear, Apple and Fig give 2, 3, 1
// by name and 1, 2, 3 otherwise. Equal names keep the order of their numbers, as the sort is
// stable. The name function is called again for each comparison, so it should be cheap.
template <class Name>
std::vector<int16_t> InOrder(int32_t count, bool byName, const Name& name) {
  std::vector<int16_t> numbers;
  for (int32_t number = 1; number <= count; ++number)
    numbers.push_back(static_cast<int16_t>(number));
  if (byName)
    std::ranges::stable_sort(numbers, [&](int16_t a, int16_t b) {
      return TextKey(name(a).View()) < TextKey(name(b).View());
    });
  return numbers;
}

class AWatchFile final : public AWatch {
 public:
  explicit AWatchFile(int16_t table = 0) : fTable(table) {}

  WatchKind GetKind() const override { return kTableWatch; }
  int16_t GetIconId() const override { return kTableIcon; }
  std::string GetName(const WatchPlace& place) const override {
    return place.Has(kShowNumbers) ? GetCode() + "  [" + std::to_string(fTable) + "]" : GetCode();
  }
  std::string GetCode() const override { return TableInBrackets(fTable); }
  WatchValue GetValueText(const WatchPlace&) override {
    const TableState* state = StateOfTable(fTable);
    if (!state) return {};
    return {std::to_string(state->selectionCount) + TextOf(kSelectedRecordsText)};
  }
  bool HasElements(const WatchPlace&) override { return static_cast<bool>(GetTable(fTable)); }
  WatchList GetElements(const WatchPlace& place) override {
    const TableDefinition table = GetTable(fTable);
    WatchList fields;
    if (!table) return fields;
    const auto name = [&](int16_t field) { return table.Field(field).name; };
    for (const int16_t field : InOrder(table.FieldCount(), place.Has(kSortByName), name))
      fields.push_back(std::make_shared<AWatchField>(fTable, field));
    return fields;
  }
  int32_t ReadFrom(VStreamVIT& stream, int32_t) override { return stream.GetWord(fTable); }
  int32_t WriteTo(VStreamVIT& stream) const override { return stream.PutWord(fTable); }

 private:
  int16_t fTable;
};

// --- What has a name and a few words about it ---

struct NamedRecords {
  PStr<80> name;
  // 0 stands for not found; AWatchNamed then shows no value.
  int16_t table = 0;
  int32_t count = 0;
};

// A name, its table and how many records, until an empty name comes.
std::vector<NamedRecords> ServersOwn(WatchKind kind) {
  std::vector<NamedRecords> all;
  const ServerReply reply = sendxrequest(kind == kSetWatch ? req_getlistsets : req_getlistsels);
  if (!reply.HasBody()) return all;
  // An entry is a length byte, the name, two bytes of table and four of count, so a name of 3
  // letters takes 10 bytes. An empty name ends the list before table and count are read, and an
  // entry cut short is dropped.
  for (ByteReader reader = reply.Reader(); reader.Left() > 0;) {
    const std::string_view name = reader.Bytes(reader.U8());
    const int16_t table = name.empty() ? int16_t{0} : reader.S16();
    const int32_t count = name.empty() ? 0 : reader.S32();
    if (name.empty() || !reader.Ok()) break;
    all.push_back({PView(name), table, count});
  }
  return all;
}

// Sets with a local name are the process's own.
NamedRecords FindNamedRecords(WatchKind kind, PView name) {
  // The process's own sets come first, so one of them hides a set of the same name at the server.
  // Selections pass through this loop without a match and are looked for in a list that is asked
  // from the server at each call.
  for (const NamedSet& set : CurrentTaskUser()->records.sets)
    if (kind == kSetWatch && set.name == name)
      return {name, set.table, CountRecordsInSet(name).value_or(0)};
  for (const NamedRecords& records : ServersOwn(kind))
    if (records.name == name) return records;
  return {};
}

class AWatchNamed final : public AWatch {
 public:
  // Made from a name alone, the watch looks its records up whenever its value is asked for.
  explicit AWatchNamed(WatchKind kind, PView name = {}) : fKind(kind), fName(name) {}
  // Made from an entry of the server's list, the watch keeps table and count, which spares a
  // request per row. They are not renewed, so the row shows how things stood when the list was
  // read.
  AWatchNamed(WatchKind kind, const NamedRecords& records)
      : fKind(kind), fName(records.name), fKnown(records) {}

  WatchKind GetKind() const override { return fKind; }
  int16_t GetIconId() const override {
    return fKind == kSetWatch         ? kSetIcon
           : fKind == kSelectionWatch ? kSelectionIcon
                                      : kSemaphoreIcon;
  }
  std::string GetName(const WatchPlace&) const override { return std::string(fName.View()); }
  WatchValue GetValueText(const WatchPlace&) override {
    if (fKind == kSemaphoreWatch) {
      const TaskUserBasic* owner = GetTaskUserBasic(OwnerOfLocalSemaphore(fName));
      if (!owner || owner->number == 0) return {};
      return {TextOf(kOwnedByText) + std::string(owner->name.View())};
    }
    const NamedRecords records = fKnown ? *fKnown : FindNamedRecords(fKind, fName);
    if (records.table == 0) return {};
    return {std::to_string(records.count) + TextOf(kRecordsInText) +
            TableInBrackets(records.table)};
  }
  // The name is enough: the kind is given at construction, and fKnown stays empty, so a watch read
  // back looks up its records afresh.
  int32_t ReadFrom(VStreamVIT& stream, int32_t) override { return stream.GetPString(fName); }
  int32_t WriteTo(VStreamVIT& stream) const override { return stream.PutPString(fName); }

 private:
  const WatchKind fKind;
  PStr<80> fName;
  std::optional<NamedRecords> fKnown;  // of a list that was just read
};

// --- Processes ---

class AWatchProcess final : public AWatch {
 public:
  explicit AWatchProcess(ProcessNumber process = 0) : fProcess(static_cast<int16_t>(process)) {}

  WatchKind GetKind() const override { return kProcessWatch; }
  int16_t GetIconId() const override { return kProcessIcon; }
  // A process without a record still shows its number: process 3 reads as (3) with no name behind
  // it.
  std::string GetName(const WatchPlace&) const override {
    const TaskUserBasic* user = GetTaskUserBasic(fProcess);
    return "(" + std::to_string(fProcess) + ") " +
           (user ? std::string(user->name.View()) : std::string());
  }
  WatchValue GetValueText(const WatchPlace&) override {
    constexpr int32_t kTicksPerSecond = 60;
    const ProcessState state = GetProcessState(fProcess);
    if (state < 0) return {};
    // Whole seconds: 150 ticks give 2 s. Negative states have returned above, so the index into
    // the texts starts at 1.
    return {std::to_string(GetProcessTicks(fProcess).total / kTicksPerSecond) + " s, " +
            TextOf(kProcessStateTexts[state + 1])};
  }
  int32_t ReadFrom(VStreamVIT& stream, int32_t) override { return stream.GetWord(fProcess); }
  int32_t WriteTo(VStreamVIT& stream) const override { return stream.PutWord(fProcess); }

 private:
  int16_t fProcess;
};

// --- Constants ---

class AWatchConstantGroup final : public AWatch {
 public:
  explicit AWatchConstantGroup(int16_t list = 0) : fList(list) {}
  WatchKind GetKind() const override { return kConstantListWatch; }
  int16_t GetIconId() const override { return kConstantIcon; }
  std::string GetName(const WatchPlace&) const override {
    Str255 name{};
    int16_t id;
    ResType type;
    // The name is that of the list's resource. If there is none, name stays zeroed and the answer
    // is an empty string. The handle belongs to the Resource Manager, so it isn't disposed of
    // here.
    if (const Handle list = GetResource("ZvK#"_4, fList)) GetResInfo(list, &id, &type, name);
    return std::string(PView(name));
  }
  bool HasElements(const WatchPlace&) override { return true; }
  WatchList GetElements(const WatchPlace&) override {
    WatchList rows;
    TokenRecord token;
    token.kind = kConstantToken;
    for (const PluginConstant& constant : PluginConstants()) {
      if (constant.list != fList) continue;
      token.text = constant.name;
      rows.push_back(MakeWatchFromToken(token));
    }
    return rows;
  }
  int32_t ReadFrom(VStreamVIT& stream, int32_t) override {
    const int32_t error = stream.GetWord(fList);
    // The name that WriteTo adds is read and dropped. It has to be consumed all the same, or the
    // next item in the stream would be read from the wrong place.
    PStr<31> name;
    return error ? error : stream.GetPString(name);
  }
  int32_t WriteTo(VStreamVIT& stream) const override {
    const int32_t error = stream.PutWord(fList);
    return error ? error : stream.PutPString(PStr<31>(GetName({})));
  }

 private:
  int16_t fList;
};

// --- Groups ---

template <class Table>
WatchList VariablesOf(const Table* variables, uint8_t tokenKind) {
  WatchList rows;
  TokenRecord token;
  token.kind = tokenKind;
  // A null table gives no rows, which is what ACategory relies on for local variables when there
  // is no frame.
  for (int32_t i = 0; variables && i < variables->GetCount(); ++i) {
    token.text = variables->GetAt(i).name;
    rows.push_back(MakeWatchFromToken(token));
  }
  return rows;
}

WatchList ParametersOf(const WatchPlace& place) {
  WatchList rows;
  TokenRecord token;
  token.kind = kParameterToken;
  const size_t count = place.frame ? place.frame->statement.parameters.size() : 0;
  for (size_t i = 0; i < count; ++i) {
    // Parameters are numbered from 0 here: three of them give 0, 1 and 2.
    token.number = static_cast<int16_t>(i);
    rows.push_back(MakeWatchFromToken(token));
  }
  return rows;
}

// What the line that comes next names, and the one before it.
WatchList ObjectsOfLine(const WatchPlace& place) {
  WatchList rows;
  if (!place.frame || !place.frame->code) return rows;
  const int32_t line = LineOfFrame(*place.frame);
  const std::vector<OwnedHandle>& lines = place.frame->code->lines;
  for (const int32_t each : {line, line - 1}) {
    if (each < 1 || each > std::ssize(lines)) continue;
    for (const TokenRecord& token : ReadTokens(lines[size_t(each - 1)].get())) {
      std::shared_ptr<AWatch> watch = MakeWatchFromToken(token);
      const auto isIt = [&](const auto& known) { return known->IsSame(*watch); };
      // The lambda isIt dereferences watch, so the test for null must stay in front of none_of. An
      // object that is named twice keeps its first place.
      if (watch && std::ranges::none_of(rows, isIt)) rows.push_back(std::move(watch));
    }
  }
  return rows;
}

WatchList NamedRecordsOfServer(WatchKind kind) {
  WatchList rows;
  for (const NamedRecords& records : ServersOwn(kind))
    rows.push_back(std::make_shared<AWatchNamed>(kind, records));
  return rows;
}

WatchList Sets() {
  WatchList rows;
  // The process's own sets go in by name and are counted when they are shown; those of the server
  // bring their count with them.
  for (const NamedSet& set : CurrentTaskUser()->records.sets)
    rows.push_back(NewNamedWatch(kSetWatch, set.name));
  for (std::shared_ptr<AWatch>& set : NamedRecordsOfServer(kSetWatch))
    rows.push_back(std::move(set));
  return rows;
}

WatchList ConstantLists() {
  WatchList rows;
  std::vector<int16_t> known;
  // A list appears one time, in the order in which its first constant comes: lists 5, 5, 2, 5 give
  // 5, 2.
  for (const PluginConstant& constant : PluginConstants()) {
    if (std::ranges::find(known, constant.list) != known.end()) continue;
    known.push_back(constant.list);
    rows.push_back(std::make_shared<AWatchConstantGroup>(constant.list));
  }
  return rows;
}

template <class Each>
WatchList RowsOf(const std::vector<Each>& values, const auto& make) {
  WatchList rows;
  for (const Each& value : values) rows.push_back(make(value));
  return rows;
}

class ACategory final : public AWatch {
 public:
  explicit ACategory(int32_t category) : fCategory(category) {}
  WatchKind GetKind() const override { return kCategoryWatch; }
  bool IsCategory() const override { return true; }
  int16_t GetIconId() const override;
  std::string GetName(const WatchPlace&) const override {
    // Categories below 25 use their own number as the item; from 25 on the items continue at 14,
    // so 25 takes 14 and 27 takes 16. A new category needs its text at the item this yields.
    constexpr int32_t kFirstLater = 25, kItemOfFirstLater = 14;
    const int32_t item =
        fCategory < kFirstLater ? fCategory : fCategory - kFirstLater + kItemOfFirstLater;
    return TextOf(kWatchGroupTexts[item]);
  }
  bool HasElements(const WatchPlace&) override { return true; }
  WatchList GetElements(const WatchPlace& place) override;
  // The member is const, so whoever reads a group back has to take the number from the stream
  // first and pass it to the constructor.
  int32_t WriteTo(VStreamVIT& stream) const override { return stream.PutLong(fCategory); }

 private:
  const int32_t fCategory;
};

int16_t ACategory::GetIconId() const {
  switch (fCategory) {
    case kLineObjects: return kLineObjectsIcon;
    case kFields: return kFieldIcon;
    case kSemaphores: return kSemaphoreIcon;
    case kSets: return kSetIcon;
    case kProcesses: return kProcessIcon;
    case kNamedSelections: return kSelectionIcon;
    case kConstants: return kConstantIcon;
    case kVariables:
    case kInterprocessVariables:
    case kProcessVariables:
    case kLocalVariables:
    case kParameters: return kVariableIcon;
    default: return kInformationIcon;
  }
}

WatchList ACategory::GetElements(const WatchPlace& place) {
  TaskUser* const user = CurrentTaskUser();
  // Sets uses the current user without a test of its own and relies on this one.
  if (!user) return {};
  switch (fCategory) {
    case kLineObjects: return ObjectsOfLine(place);
    case kVariables: {
      WatchList rows;
      // This assigns the whole list, so it has to come before the rows that are appended. With a
      // frame there are five rows, without one just the process and interprocess variables.
      if (place.frame) rows = {NewCategory(kLocalVariables), NewCategory(kParameters)};
      rows.push_back(NewCategory(kProcessVariables));
      rows.push_back(NewCategory(kInterprocessVariables));
      if (place.frame) rows.push_back(NewFactWatch(kSelfWatch));
      return rows;
    }
    case kInterprocessVariables:
      return VariablesOf(&InterprocessVariables(), kInterprocessVariable);
    case kProcessVariables:
      return VariablesOf(GetVariablesOfScope(kProcessScope), kProcessVariable);
    case kLocalVariables:
      return VariablesOf(place.frame ? &place.frame->locals : nullptr, kLocalVariable);
    case kParameters: return ParametersOf(place);
    case kFields: {
      const auto name = [](int16_t table) { return gStructure.TableName(table); };
      return RowsOf(InOrder(CountTables(), place.Has(kSortByName), name),
                    [](int16_t table) { return std::make_shared<AWatchFile>(table); });
    }
    case kSemaphores:
      return RowsOf(LocalSemaphoreNames(), [](const std::string& name) {
        return std::make_shared<AWatchNamed>(kSemaphoreWatch, PView(name));
      });
    case kSets: return Sets();
    case kNamedSelections: return NamedRecordsOfServer(kSelectionWatch);
    case kProcesses: {
      WatchList rows;
      // The numbers may have gaps, so those without a task user are passed over.
      for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process)
        if (GetTaskUser(process)) rows.push_back(std::make_shared<AWatchProcess>(process));
      return rows;
    }
    case kConstants: return ConstantLists();
    default: return FactsOf(fCategory);
  }
}

}  // namespace

std::shared_ptr<AWatch> NewCategory(int32_t category) {
  return std::make_shared<ACategory>(category);
}

std::shared_ptr<AWatch> NewNamedWatch(WatchKind kind, PView name) {
  return std::make_shared<AWatchNamed>(kind, name);
}

// Makes an empty watch of the kind, to be filled by its ReadFrom. One class serves sets,
// selections and semaphores, so it must be told which it is. Kinds without a case, kCategoryWatch
// among them, go on to NewFactWatch.
std::shared_ptr<AWatch> NewDataWatch(WatchKind kind) {
  switch (kind) {
    case kFieldWatch: return std::make_shared<AWatchField>();
    case kTableWatch: return std::make_shared<AWatchFile>();
    case kSetWatch:
    case kSelectionWatch:
    case kSemaphoreWatch: return std::make_shared<AWatchNamed>(kind);
    case kProcessWatch: return std::make_shared<AWatchProcess>();
    case kConstantListWatch: return std::make_shared<AWatchConstantGroup>();
    default: break;
  }
  return NewFactWatch(kind);
}

}  // namespace zv
