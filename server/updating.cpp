// A new structure for a database that is in use.

#include <unistd.h>

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <sstream>

#include "net/protocol/resource_types.h"
#include "net/protocol/user_form_records.h"
#include "platform/base/clock.h"
#include "platform/files/res_file.h"
#include "server/building.h"
#include "server/compiled_forms.h"
#include "server/database_text.h"
#include "server/last_text.h"
#include "server/made_tables.h"
#include "server/menu_rights.h"
#include "server/named_lists.h"
#include "server/records.h"
#include "server/resources.h"
#include "server/retyping.h"
#include "server/structure_check.h"
#include "server/text_data.h"
#include "server/text_files.h"
#include "server/text_numbers.h"
#include "server/text_settings.h"
#include "server/text_users.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

// Of these all are replaced: their lists name each other's numbers.
constexpr ResType kTables[] = {kTableNamesType, kTableType},
                  kFormsAndMethods[] = {kTableFormsType, kFormType, kMethodsType, kCodeType,
                                        kDatabaseMethodsType, kSaidByTextType,
                                        // What goes by their numbers.
                                        "FOHE"_4, "PSZv"_4, "LAYc"_4, "CCHE"_4, "PrTo"_4};
// What runs in the place of the methods: their code, its variables and its order.
constexpr ResType kMachineCode[] = {"MPPC"_4, "VART"_4, "CRCM"_4};

// A definition that can't be read counts as no fields, so UseChoices leaves the list numbers of
// such a table alone.
size_t CountFields(const StoredResource& table) {
  const auto definition = ReadTable(table.data);
  return definition ? definition->fields.size() : 0;
}

// Empty for a bar that isn't there as well as for one without a name. IsMadeBar relies on this.
std::string NameOfBar(DatabaseResources& resources, int16_t bar) {
  const auto resource = resources.Get(kStructureFile, kMenuBarType, bar);
  return resource ? resource->name : std::string();
}

// Brings an open database to the structure that was built from the text into a store of its own.
// Run reads both, lets FindLosses collect all that would be lost, and throws if there is anything;
// only then does it open a Change and take over settings, tables, records, forms and lists, one
// after the other. fResources stands for the database and fWanted for the built structure.
// fLastText tells what the text said the last time: what it says unchanged doesn't overwrite what
// was done in the program since.
class Updater {
 public:
  // The members are set up in the order of their declarations, so the stores and resources must
  // stand before what is built from them. fRecords gets fBefore while that is still empty; Run has
  // to read the structure into it before a record is loaded.
  Updater(Store& store, Store& wanted, const DatabaseText& text, bool hasForms)
      : fStore(store),
        fWantedStore(wanted),
        fResources(store),
        fWanted(wanted),
        fText(text),
        fLastText(store, fWanted),
        fMenuRights(store, fResources),
        fRecords(store, fBefore),
        fKeepsForms(!hasForms) {}

  void Run() {
    const auto read = [](DatabaseResources& resources) {
      return [&](ResType type, int16_t id) { return resources.DataOf(type, id); };
    };
    // The structure as the text alone has it, read before KeepMadeTables. fAfter is read behind
    // that and has the tables and fields made in the program too. NotePlacesOfText needs the
    // first, the comparisons the second.
    Schema ofText;
    if (!fBefore.Read(read(fResources)) || !ofText.Read(read(fWanted)))
      throw TextFault("the structure can't be read");
    // Counted before KeepMadeTables, so that only the text's own fields are in the numbers. Later
    // these couldn't be told from the fields that were made in the program.
    for (const StoredResource& table : fWanted.GetFirst(kStructureFile, kTableType, INT16_MAX))
      fFieldsOfText[table.id] = CountFields(table);
    for (const std::string& problem : KeepMadeTables(fStore, fWantedStore, fBefore, ofText))
      AddLoss(problem);
    if (!fAfter.Read(read(fWanted)))
      throw TextFault("there are too many tables or fields, with those made in the program");
    for (int table = fAfter.TableCount() + 1; table <= fBefore.TableCount(); ++table)
      fWanted.Remove(kStructureFile, kTableFormsType, int16_t(table));  // it goes with its forms
    // All losses are gathered before anything is thrown, so that the author sees the whole list at
    // once. No Change has begun by then.
    FindLosses();
    if (!fLosses.empty()) throw TextFault("nothing was changed:" + fLosses);

    // Commit is reached only if none of the steps below throws. Their order matters: PutPrefs
    // needs the old settings, and RetypeRecords finds the new tables in place.
    Change change(fStore);
    const std::map<int16_t, int16_t> choices = TakeChoices();
    PutPrefs();
    for (const ResType type : kTables) Replace(type);
    RetypeRecords(fStore, fRecords, fBefore, fAfter);
    if (fKeepsForms) {
      AddListsOfForms();
    } else {
      for (const ResType type : kFormsAndMethods) Replace(type);
      for (const ResType type : kMachineCode) Replace(type);
    }
    TakeMenuBars();
    // Replace has brought the tables with the list numbers of the text. The right ones can be set
    // only behind it, as it would overwrite them again.
    UseChoices(choices);
    TakePictures();
    for (const NamedList& list : {kStyleList, kFormatList, kTipList}) TakeEntries(list);
    TakeTableComments();
    // The settings count for the whole process, so they are switched around the step: the new
    // records are added under those of the database, and the names of users and groups are
    // compared under those of the text.
    ReadTextSettings(fResources);
    AddRecordsOfNewTables();
    ReadTextSettings(fWanted);
    uint32_t date;
    GetDateTime(&date);
    fResources.PutNames(date);
    AddUsers(fStore, fText);
    PutFiles(fStore, fText, date);
    // The notes for the next update are written behind the steps that compare this text with the
    // last one.
    NoteNumbersOfText(fStore, fWanted, choices);
    LastText::Note(fStore, fWanted);
    fMenuRights.Note(fStore, fWanted);
    NotePlacesOfText(fStore, ofText);
    change.Commit();
  }

 private:
  void AddLoss(const std::string& loss) { fLosses += "\n  " + FromDatabaseText(loss); }

  // Tables are known by their places, as fields are.
  void FindMovedTables() {
    const auto has = [](const Schema& schema, const std::string& name) {
      for (int table = 1; table <= schema.TableCount(); ++table)
        if (TextKey(schema.Table(table).name) == TextKey(name)) return true;
      return false;
    };
    // Another name at the same place is a mere renaming, as long as the new name is new and the
    // old one is gone. With tables A, B before, the text C, B renames A. The text C, A, B has A at
    // another place, and B, A has swapped them: both would put records under a wrong name, and are
    // losses.
    for (int table = 1; table <= std::min(fBefore.TableCount(), fAfter.TableCount()); ++table) {
      const std::string &name = fBefore.Table(table).name, &next = fAfter.Table(table).name;
      if (TextKey(next) != TextKey(name) && (has(fBefore, next) || has(fAfter, name)))
        AddLoss(next + " stands in the place of " + name);
    }
  }

  void FindLosses() {
    FindMovedTables();
    ReadTextSettings(fResources);  // records compare as in the database, names as in the text
    // Compares the records with the new structure as a whole. If that fails, the one loss with the
    // field's name is enough, and the values of the single fields aren't looked through.
    const StructureCheck check = CheckRecordsFit(fRecords, fBefore, fAfter);
    ReadTextSettings(fWanted);
    if (check.result == kDuplicateValue)
      AddLoss(check.field + " can't be unique: records share a value");
    else if (check.result != kDone)
      AddLoss(check.field +
              " is missing or stands elsewhere in the text, and its table has records");
    else
      fBefore.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
        FindMovedValues(table, path, field);
        FindLostValues(table, path, field);
      });
    FindTakenNumbers();
    // Forms that stay in the database depend on the numbers of subtables, which therefore mustn't
    // move. If the text brings forms and methods, they replace the old ones, and what it lacks
    // would be gone.
    if (fKeepsForms)
      FindMovedSubtables();
    else
      FindLostObjects("method", kMethodList, kMethodList.id);
    for (int table = 1; table <= fBefore.TableCount(); ++table) {
      // Where the forms are kept, only tables that go away lose theirs: with 5 tables before and 3
      // after, those of 4 and 5 are looked up.
      if (fKeepsForms && table <= fAfter.TableCount()) continue;
      NamedList forms = kFormList;
      forms.id = int16_t(table);
      FindLostObjects(fBefore.Table(table).name + " form", forms, forms.id);
    }
    if (fKeepsForms) return;
    FindLostUserForms();
    fBefore.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
      const FieldDefinition* after = fAfter.Field(table, path);
      // A subtable may have another number in the text. So its old forms are read by the old
      // number and looked for under the new one.
      if (field.type != kSubtableField || !after || after->type != kSubtableField) return;
      NamedList forms = kFormList;
      forms.id = field.subtable;
      FindLostObjects(fBefore.Table(table).name + "." + field.name + " form", forms,
                      after->subtable);
    });
  }

  // What was made in the program keeps its number. The author of the text may give other names to
  // what came from there.
  void FindTakenNumbers() {
    for (const NumberedKind& kind : kNumberedKinds) {
      const bool areChoices = kind.list.type == kChoiceListsType;
      if (areChoices && fKeepsForms) continue;
      const std::vector<NamedEntry> wanted = ReadEntries(fWanted, kind.list);
      for (const NamedEntry& entry : ReadEntries(fResources, kind.list)) {
        // Entries meet by number. A number that the text doesn't use, or uses for the same name,
        // is no conflict.
        const auto next = std::ranges::find(wanted, entry.id, &NamedEntry::id);
        if (next == wanted.end() || TextKey(next->name) == TextKey(entry.name)) continue;
        // For choice lists the note of the text's name must lead to this very entry. For the
        // others it is enough that the text says the same as last time: then the other name was
        // given in the program.
        const bool isRenamed = areChoices
                                   ? NumberOfChoices(fStore, next->name) == entry.id
                                   : fLastText.SaidTheSame(KeyOfThing(kind.list.type, entry.id));
        if (isRenamed) continue;
        // Methods may put any picture under a number. Styles and tips get none that another had.
        const bool wasRenamed =
            !areChoices && kind.list.type != kPicturesType && WasInText(fStore, kind, *next);
        // If the text had its entry before, the program has merely renamed it, and that is a
        // conflict only when another entry bears the name by now. Otherwise an entry that the text
        // never had was made in the program. Say style 5 is \"Note\" there and a new \"Title\" in
        // the text: taking it over would replace \"Note\", so the author is told to write that one
        // down first.
        if (wasRenamed) {
          if (HasName(kind, next->name))
            AddLoss("the " + kind.name + " \"" + next->name + "\" is \"" + entry.name +
                    "\" in the program, where another one has its name: rename that one there");
        } else if (areChoices || !WasInText(fStore, kind, entry)) {
          AddLoss("the " + kind.name + " \"" + entry.name + "\" has the number of \"" + next->name +
                  "\" in the text: write it there, before that");
        }
      }
    }
    const std::vector<int16_t> bars = ReadBars(fResources), wantedBars = ReadBars(fWanted);
    // Bars are compared place by place. Behind the shorter list there is nothing that could
    // collide.
    for (size_t i = 0; i < std::min(wantedBars.size(), bars.size()); ++i) {
      if (fLastText.SaidTheSame(KeyOfBar(i)) || !IsMadeBar(i, bars[i], wantedBars[i])) continue;
      if (!HaveSameName(bars[i], wantedBars[i]))
        AddLoss("the menu bar \"" + NameOfBar(fResources, bars[i]) +
                "\" has the number of another one in the text: write it there, before that, as " +
                "--dump shows it");
    }
  }

  bool HasName(const NumberedKind& kind, const std::string& name) {
    return std::ranges::any_of(ReadEntries(fResources, kind.list), [&](const NamedEntry& entry) {
      return TextKey(entry.name) == TextKey(name);
    });
  }

  bool HaveSameName(int16_t bar, int16_t barOfText) {
    return TextKey(NameOfBar(fResources, bar)) == TextKey(NameOfBar(fWanted, barOfText));
  }

  // In the program, so that the text has never had it. Those of the text may have got any name.
  bool IsMadeBar(size_t place, int16_t bar, int16_t barOfText) {
    // Only the first place goes to another bar, with another id, when its own is deleted.
    const bool isOfText = fLastText.Had(KeyOfBar(place)) &&
                          (place > 0 || bar == barOfText || HaveSameName(bar, barOfText));
    // A bar that isn't there or has no name never counts as made in the program, so the text may
    // fill its place.
    return !isOfText && !NameOfBar(fResources, bar).empty();
  }

  // Their forms go by the number of the subtable.
  void FindMovedSubtables() {
    fBefore.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
      const FieldDefinition* after = fAfter.Field(table, path);
      // If a new subtable pushes number 4 to 5, the forms kept under 4 would belong to another
      // subtable.
      if (field.type == kSubtableField && after && after->subtable != field.subtable)
        AddLoss("new subtables stand before " + fBefore.Table(table).name + "." + field.name);
    });
  }

  // Reads by the old structure, as the records haven't been changed yet. It counts values and not
  // records, since a record can give several for one path. Each record of the table is loaded, so
  // the callers first rule out the fields that need no count.
  int CountValues(int table, const FieldPath& path,
                  const std::function<bool(const Value&)>& counts) {
    int count = 0;
    for (const int32_t record : fRecords.All(table)) {
      const LoadedRecord loaded(fRecords.Load(table, record));
      const std::vector<Value> values = ReadValues(loaded.view, fBefore, table, path);
      count += int(std::ranges::count_if(values, counts));
    }
    return count;
  }

  // Its values would stand under the name of a new one.
  void FindMovedValues(int table, const FieldPath& path, const FieldDefinition& field) {
    // Looks through the fields of the same level, from the first on, for the old name. It ends
    // without one if the field was renamed or left out, and at the old place if it stayed; neither
    // is a move. If the field at place 2 is found at 3, its values that aren't empty are counted.
    FieldPath place = path;
    place.back() = 1;
    const FieldDefinition* after = fAfter.Field(table, place);
    while (after && TextKey(after->name) != TextKey(field.name)) {
      ++place.back();
      after = fAfter.Field(table, place);
    }
    if (!after || place == path) return;
    const int count = CountValues(table, path, [&](const Value& value) {
      // Entries of a subtable count whatever is in them.
      return field.type == kSubtableField || !IsEmptyValue(value, field.type);
    });
    if (count > 0)
      AddLoss(fBefore.Table(table).name + "." + field.name + " has " + std::to_string(count) +
              " values, and stands elsewhere in the text");
  }

  void FindLostValues(int table, const FieldPath& path, const FieldDefinition& field) {
    const FieldDefinition* after = fAfter.Field(table, path);
    // A field that is gone isn't judged here. An alpha field that grows from 20 to 30 holds all
    // that it had. From 30 to 20, or with another type, RetypedValue has to try each value.
    const bool isSame =
        !after || (after->type == field.type &&
                   (field.type != kAlphaField || after->alphaLength >= field.alphaLength));
    if (isSame || field.type == kSubtableField) return;
    const int lost = CountValues(
        table, path, [&](const Value& value) { return !RetypedValue(value, field, *after); });
    if (lost > 0)
      AddLoss(fBefore.Table(table).name + "." + field.name + " has " + std::to_string(lost) +
              " values that don't fit into the new field");
  }

  // Compares by name only, since numbers may differ between the database and the text. The list of
  // the text can have another id than that of the database, as with subtables.
  void FindLostObjects(const std::string& kind, const NamedList& list, int16_t idInText) {
    NamedList listInText = list;
    listInText.id = idInText;
    const std::vector<NamedEntry> wanted = ReadEntries(fWanted, listInText);
    for (const NamedEntry& entry : ReadEntries(fResources, list))
      if (std::ranges::none_of(wanted, [&](const NamedEntry& other) {
            return TextKey(other.name) == TextKey(entry.name);
          }))
        AddLoss("the " + kind + " \"" + entry.name + "\" isn't in the text");
  }

  // Users have made them of a form, and they go out of date with it.
  void FindLostUserForms() {
    for (const StoredResource& list : fResources.GetFirst(kCustomFile, kUserFormsType, INT16_MAX)) {
      const std::string form = fResources.DataOf(kFormType, list.id);
      // A form without a stamp, or one that comes back byte for byte, puts no user's form out of
      // date.
      const int32_t stamp = UserStampOf(form);
      if (stamp == 0 || fWanted.DataOf(kFormType, list.id) == form) continue;
      std::string names;
      for (const UserFormEntry& entry : ReadUserFormDirectory(list.data)) {
        const auto copy = fResources.Get(kCustomFile, kFormType, entry.id);
        // A copy with another stamp belongs to an earlier state of the form and is out of date
        // already, so nothing more is lost with it.
        if (copy && UserStampOf(copy->data) == stamp)
          names += (names.empty() ? "\"" : ", \"") + std::string(entry.name.View()) + "\"";
      }
      if (!names.empty())
        AddLoss(NameOfForm(list.id) + " is another one in the text, and users have made forms of " +
                "it: " + names);
    }
  }

  std::string NameOfForm(int16_t id) {
    // Only the number is known here, so the lists of all tables are searched. A list whose number
    // is no table's, as with subtables, gives just the name of the form.
    for (const StoredResource& list :
         fResources.GetFirst(kStructureFile, kTableFormsType, INT16_MAX))
      for (const NamedEntry& form : ReadEntries(list.data, kFormList))
        if (form.id == id)
          return (fBefore.HasTable(list.id) ? fBefore.Table(list.id).name + " form" : "the form") +
                 " \"" + form.name + "\"";
    return "a form";
  }

  // Clients know a change by another date.
  void Put(ResType type, int16_t id, std::string_view data) {
    uint32_t date;
    GetDateTime(&date);
    const auto before = fResources.Get(kStructureFile, type, id);
    // Equal data keeps its date, so clients needn't fetch again what hasn't changed. The other
    // steps lean on this and put without comparing.
    if (before && before->data == data) return;
    // The date has to grow even within one second or after the clock was set back: with 1000
    // stored, both 1000 and 900 on the clock give 1001.
    fResources.Put(kStructureFile, type, id, data,
                   before ? std::max(date, before->date + 1) : date);
  }

  // Afterwards the database has the same ids of this type as the built structure. Those that the
  // structure lacks are removed, and Put writes the others.
  void Replace(ResType type) {
    std::vector<int16_t> gone;
    for (const StoredResource& resource : fResources.GetFirst(kStructureFile, type, INT16_MAX))
      if (!fWanted.Has(kStructureFile, type, resource.id)) gone.push_back(resource.id);
    for (const int16_t id : gone) fResources.Remove(kStructureFile, type, id);
    for (const StoredResource& resource : fWanted.GetFirst(kStructureFile, type, INT16_MAX)) {
      // The stored places go only if the form really changes. The comparison must come before Put,
      // behind which both would be equal.
      constexpr ResType kPlacesOfWindows = "POSW"_4;  // of each user, as large as the form was
      if (type == kFormType && fResources.Has(kStructureFile, kPlacesOfWindows, resource.id) &&
          fResources.DataOf(type, resource.id) != resource.data)
        fResources.Remove(kStructureFile, kPlacesOfWindows, resource.id);
      Put(type, resource.id, resource.data);
      // Without a name in the structure the one in the database stays.
      if (!resource.name.empty()) fResources.SetName(type, resource.id, resource.name);
    }
  }

  // Those that are there stay, with the forms that were made in the program.
  void AddListsOfForms() {
    for (const StoredResource& list : fWanted.GetFirst(kStructureFile, kTableFormsType, INT16_MAX))
      if (!fResources.Has(kStructureFile, kTableFormsType, list.id))
        Put(kTableFormsType, list.id, list.data);
  }

  // The settings stay, and who may use the tables that are there, unless the text says it.
  void PutPrefs() {
    const std::string before = fResources.DataOf(kStructureType, 0),
                      after = fWanted.DataOf(kStructureType, 0);
    // The head and the entries of tables in both structures come from the database, the rest from
    // the text. With 3 tables before and 5 after, entries 1 to 3 are kept and 4 and 5 are new;
    // with 5 before and 3 after, the last two are cut off.
    const size_t kept =
        sizeof(StructurePrefs) +
        size_t(std::min(fBefore.TableCount(), fAfter.TableCount())) * sizeof(zv::TableEntry);
    std::string prefs = before.substr(0, kept) + after.substr(std::min(kept, after.size()));
    prefs.replace(0, sizeof(int16_t), after, 0, sizeof(int16_t));  // the number of tables
    if (fText.designGroup)
      reinterpret_cast<StructurePrefs*>(prefs.data())->designGroup = *fText.designGroup;
    // Taken only when the string has its final length, as a change of size could move its bytes.
    // The entries follow the order of the tables in the text, so the pointer goes on for each of
    // them, also for one that says nothing about access.
    auto* entry = reinterpret_cast<zv::TableEntry*>(prefs.data() + sizeof(StructurePrefs));
    for (const DatabaseText::Table& table : fText.tables) {
      if (table.accessGroups) std::ranges::copy(*table.accessGroups, entry->accessGroups);
      ++entry;
    }
    Put(kStructureType, 0, prefs);
  }

  // Users change the lists that are there; new ones are added. Answers which number stands for each
  // of the text's lists.
  std::map<int16_t, int16_t> TakeChoices() {
    std::vector<NamedEntry> lists = ReadEntries(fResources, kChoiceLists);
    const size_t before = lists.size();
    std::map<int16_t, int16_t> numbers;
    for (const NamedEntry& wanted : ReadEntries(fWanted, kChoiceLists)) {
      // The noted number comes first, as it finds a list that was renamed in the program. Only
      // without it does the name decide. If the text's list 3 is number 7 in the database,
      // numbers[3] becomes 7 and the list itself stays as the users have left it.
      auto known = std::ranges::find(lists, NumberOfChoices(fStore, wanted.name), &NamedEntry::id);
      if (known == lists.end())
        known = std::ranges::find_if(lists, [&](const NamedEntry& list) {
          return TextKey(list.name) == TextKey(wanted.name);
        });
      if (known != lists.end()) {
        numbers[wanted.id] = known->id;
        continue;
      }
      const int16_t id = FreeOr(wanted.id, kChoiceListType);
      Put(kChoiceListType, id, fWanted.DataOf(kChoiceListType, wanted.id));
      lists.push_back({wanted.name, id, {}});
      numbers[wanted.id] = id;
    }
    // Lists are only added here, so an equal count means that there is nothing to write and the
    // counter needn't grow.
    if (lists.size() == before) return numbers;
    ByteWriter table;
    table.U16(uint16_t(lists.size()));
    const std::string stored = fResources.DataOf(kChoiceListsType, 0);
    ByteReader head(stored);
    // The old count, which is written anew above. The counter of changes follows it.
    head.Skip(2);
    table.U32(head.U32() + 1);  // grows with each change
    WriteEntries(lists, table);
    table.Zeros(4);
    Put(kChoiceListsType, 0, table.View());
    return numbers;
  }

  // The id of the text, unless it is taken.
  int16_t FreeOr(int16_t idInText, ResType type) {
    const bool isTaken = fResources.Has(kStructureFile, type, idInText);
    // Callers must put something under the id before they ask for the next, or they would get the
    // same one again.
    return isTaken ? fResources.FreeID(kStructureFile, type).value() : idInText;
  }

  // TakePictures writes its list by this too, so its entries have the same layout: a name as wide
  // as in the lists of choices, and the id behind it.
  static void WriteEntries(const std::vector<NamedEntry>& entries, ByteWriter& out) {
    for (const NamedEntry& entry : entries) {
      out.PStringSlot(entry.name, kChoiceLists.nameWidth);
      out.U16(uint16_t(entry.id));
    }
  }

  void UseChoices(const std::map<int16_t, int16_t>& numbers) {
    for (const StoredResource& resource :
         fResources.GetFirst(kStructureFile, kTableType, INT16_MAX)) {
      auto table = ReadTable(resource.data);
      if (!table) continue;
      // Fields behind those of the text were made in the program and name lists by the database's
      // numbers already. With 4 fields from the text and 6 in all, the last two are left alone. A
      // table that the text lacks has no count here and gets 0.
      for (size_t i = 0; i < std::min(table->fields.size(), fFieldsOfText[resource.id]); ++i) {
        int16_t& choices = table->fields[i].choices;
        if (const auto number = numbers.find(choices); number != numbers.end())
          choices = number->second;
      }
      Put(kTableType, resource.id, WriteTable(*table));
    }
  }

  // Those behind the text's were made in the program. A bar that the text has changed keeps the
  // menus that were added there.
  void TakeMenuBars() {
    constexpr size_t kBarHead = 12;
    const std::vector<int16_t> ofText = ReadBars(fWanted);
    std::vector<int16_t> bars = ReadBars(fResources);
    // A text without bars says nothing about them, and all stay.
    if (ofText.empty()) return;
    // Places that only the text has get -1, which marks a bar that is still to be made.
    bars.resize(std::max(bars.size(), ofText.size()), -1);
    for (size_t i = 0; i < ofText.size(); ++i) {
      if (fLastText.SaidTheSame(KeyOfBar(i))) continue;
      if (IsMadeBar(i, bars[i], ofText[i])) continue;  // its author has only written it down
      const std::vector<int16_t> menus = JoinMenus(i, ofText[i], bars[i]);
      const bool isNew = bars[i] < 0;
      std::string settings = fResources.DataOf(kMenuBarType, bars[i]);  // the text has none
      if (isNew) bars[i] = FreeOr(ofText[i], kMenuBarType);
      // Brings the settings to the length of the head, with zeros for a new bar.
      settings.resize(kBarHead);
      ByteWriter bar;
      bar.U16(uint16_t(menus.size()));
      // The count of menus replaces the first 2 bytes, and the other 10 of the head are kept. Each
      // menu takes 6 bytes more, so a bar with 3 menus has 12 + 18 = 30.
      bar.Bytes(std::string_view(settings).substr(sizeof(int16_t)));
      for (const int16_t menu : menus) {
        bar.U16(uint16_t(menu));
        bar.Zeros(4);
      }
      Put(kMenuBarType, bars[i], bar.View());
      if (isNew) fResources.SetName(kMenuBarType, bars[i], NameOfBar(fWanted, ofText[i]));
    }
    // Must follow the loop above, as it reads the bars in their new state. A menu that none of
    // them names any more is removed.
    std::set<int16_t> used;
    for (const int16_t bar : bars)
      for (const int16_t menu : MenusOf(fResources, bar)) used.insert(menu);
    for (const StoredResource& menu : fResources.GetFirst(kStructureFile, kMenuType, INT16_MAX))
      if (!used.contains(menu.id)) fResources.Remove(kStructureFile, kMenuType, menu.id);
    ByteWriter list;
    list.U16(uint16_t(bars.size()));
    for (const int16_t bar : bars) list.U16(uint16_t(bar));
    Put(kMenuBarsType, 0, list.View());
  }

  // The menus of the text, and behind them those that it never had.
  std::vector<int16_t> JoinMenus(size_t place, int16_t barOfText, int16_t bar) {
    // Keys tell which menu of the text is which in the database, where the ids may differ.
    const KeyedMenus ofText = MenusByKey(fWanted, place, barOfText),
                     stored = MenusByKey(fResources, place, bar);
    std::vector<int16_t> menus;
    for (const auto& [key, menu] : ofText) {
      const auto known = std::ranges::find(stored, key, &KeyedMenus::value_type::first);
      const bool isSame = fLastText.SaidTheSame(key), isThere = known != stored.end();
      if (isSame && isThere) menus.push_back(known->second);
      // In a bar that is there, an unchanged menu that is missing was deleted by designers and
      // isn't brought back. A new bar gets it all the same.
      if (isSame && bar >= 0) continue;  // it stays as designers have left it, or deleted
      // A changed menu is written in place only if no other bar uses it. Else this bar gets a copy
      // under a free id, and the other bar keeps the menu as it was.
      const bool isOwn = isThere && !IsInOtherBar(known->second, bar);
      menus.push_back(isOwn ? known->second : fResources.FreeID(kStructureFile, kMenuType).value());
      Put(kMenuType, menus.back(), fMenuRights.WithGroups(key, fWanted.DataOf(kMenuType, menu)));
    }
    for (const auto& [key, menu] : stored) {
      // What the text had once and has no more is left out. Only menus that it never had are added
      // behind its own.
      const bool isOfText = std::ranges::count(ofText, key, &KeyedMenus::value_type::first) > 0;
      if (!isOfText && !fLastText.Had(key)) menus.push_back(menu);
    }
    return menus;
  }

  // The bars of designers share menus with those of the text.
  bool IsInOtherBar(int16_t menu, int16_t bar) {
    return std::ranges::any_of(ReadBars(fResources), [&](int16_t other) {
      return other != bar && std::ranges::count(MenusOf(fResources, other), menu) > 0;
    });
  }

  // What forms may name is there again, though designers have deleted it.
  bool StaysAsItIs(const std::string& key, bool isThere) const {
    // An unchanged entry that was deleted stays so only while the database keeps its own forms. If
    // the text brings forms, they may name it, and it is put back.
    return fLastText.SaidTheSame(key) && (isThere || fKeepsForms);
  }

  // Those of the text take the place of others with their numbers, by which forms know them.
  void TakePictures() {
    std::vector<NamedEntry> pictures = ReadEntries(fResources, kPictureList);
    for (const NamedEntry& picture : ReadEntries(fWanted, kPictureList)) {
      const auto known = std::ranges::find(pictures, picture.id, &NamedEntry::id);
      if (StaysAsItIs(KeyOfThing(kPicturesType, picture.id), known != pictures.end())) continue;
      Put("PICT"_4, picture.id, fWanted.DataOf("PICT"_4, picture.id));
      const std::string cells = fWanted.DataOf(kPictureSettingsType, picture.id);
      // If the text has no settings for the picture, those stored under its number stay.
      if (!cells.empty()) Put(kPictureSettingsType, picture.id, cells);
      if (known == pictures.end())
        pictures.push_back(picture);
      else
        *known = picture;
    }
    if (pictures.empty()) return;
    ByteWriter list;
    list.U16(uint16_t(pictures.size()));
    WriteEntries(pictures, list);
    Put(kPictureList.type, kPictureList.id, list.View());
  }

  // The same for lists of whole entries. Those that the text lacks stay.
  void TakeEntries(const NamedList& list) {
    const std::string ofText = fWanted.DataOf(list.type, list.id);
    std::string merged = fResources.DataOf(list.type, list.id);
    // A list with less than one whole entry is brought to its bare head. With a head of 4 bytes
    // and entries of 20, an empty list grows to 4 and one of 10 bytes shrinks to 4. The offsets
    // below count on a complete head.
    merged.resize(merged.size() < list.head + list.entry ? list.head : merged.size());
    // Formats are known by their names, the others by the 2 bytes of the id behind the name. These
    // are compared as they are stored.
    const auto keyOf = [&](const std::string& bytes, size_t at) {
      return list.type != kFormatsType
                 ? bytes.substr(at + list.nameWidth, sizeof(int16_t))
                 : TextKey(
                       ByteReader(std::string_view(bytes).substr(at)).PStringSlot(list.nameWidth));
    };
    for (size_t at = list.head; at + list.entry <= ofText.size(); at += list.entry) {
      // Without a match this ends behind the last whole entry, and the replacement below then
      // appends the new one there.
      size_t place = list.head;
      while (place + list.entry <= merged.size() && keyOf(merged, place) != keyOf(ofText, at))
        place += list.entry;
      ByteReader entry(std::string_view(ofText).substr(at));
      const std::string name(entry.PStringSlot(list.nameWidth));
      const int16_t id = entry.S16();
      const std::string key =
          list.type == kFormatsType ? KeyOfFormat(name) : KeyOfThing(list.type, id);
      if (StaysAsItIs(key, place + list.entry <= merged.size())) continue;
      merged.replace(place, list.entry, ofText, at, list.entry);
      if (list.type == kTipsType) Put(kTipType, id, fWanted.DataOf(kTipType, id));
    }
    if (merged.size() <= list.head) return;
    // Lists without a head have no count to keep up to date.
    if (list.head != 0) {
      ByteWriter count;
      count.U16(uint16_t((merged.size() - list.head) / list.entry));
      merged.replace(0, sizeof(int16_t), count.View());
    }
    // The 2 bytes are compared as text, the first one first: 01 02 beats 00 09. The higher one
    // stays, so that a number used on either side isn't forgotten.
    if (list.head > sizeof(int16_t) && ofText.size() >= list.head)  // the highest number so far
      merged.replace(2, sizeof(int16_t), std::max(merged.substr(2, 2), ofText.substr(2, 2)));
    Put(list.type, list.id, merged);
  }

  // The server completes their indexes when it starts.
  void AddRecordsOfNewTables() {
    // By the new structure, as the old one doesn't know the tables that are filled here.
    Records records(fStore, fAfter);
    Indexes& indexes = records.GetIndexes();
    for (const DatabaseText::Data& data : fText.data) {
      // Tables that were there keep the records they have, and the text's data for them is passed
      // over.
      if (fBefore.HasTable(data.table)) continue;
      fAfter.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
        const bool isUnique = table == data.table && field.attributes & kFieldUnique;
        // Unique fields have their index before AddRecords runs. One that exists already isn't
        // added twice.
        if (isUnique && !indexes.Find(table, path)) indexes.Add(table, path, field.type, isUnique);
      });
      AddRecords(records, fResources, fAfter, data);
    }
  }

  void TakeTableComments() {
    for (const StoredResource& comment :
         fWanted.GetFirst(kStructureFile, kTableCommentType, INT16_MAX))
      if (!fLastText.SaidTheSame(KeyOfThing(kTableCommentType, comment.id)))
        Put(kTableCommentType, comment.id, comment.data);
  }

  Store &fStore, &fWantedStore;
  DatabaseResources fResources, fWanted;
  const DatabaseText& fText;
  const LastText fLastText;
  const MenuRights fMenuRights;
  Schema fBefore, fAfter;
  Records fRecords;
  std::map<int16_t, size_t>
      fFieldsOfText;  // by definitions. Others name lists by their own numbers
  // Empty as long as nothing would be lost; Run goes by that alone.
  std::string fLosses;
  const bool fKeepsForms;  // and methods: the text has none
};

// Beside the database, and gone with the object.
struct TemporaryDatabase {
  explicit TemporaryDatabase(std::string place) : path(std::move(place)) { Remove(); }
  ~TemporaryDatabase() { Remove(); }
  void Remove() const {  // also what another one has left that was cut off
    // A file that isn't there makes unlink fail without further effect, so this may run before the
    // database exists and again at the end.
    for (const char* part : {"", "-wal", "-shm", ".lock"}) unlink((path + part).c_str());
  }
  const std::string path;
};

// Machine code is made for the methods of the text, by the numbers that they get in a new database.
// In one that has others it would run the wrong ones.
bool HasCodeOfItsMethods(DatabaseResources& wanted, const DatabaseText& text,
                         const std::string& source, const std::vector<std::string>& resourceFiles,
                         const std::string& newDatabase) {
  // Each method of the structure needs machine code under its own number. One without it is enough
  // to give up the whole code.
  for (const StoredResource& method : wanted.GetFirst(kStructureFile, kCodeType, INT16_MAX))
    if (!wanted.Has(kStructureFile, kMachineCode[0], method.id)) return false;
  // Compiles the forms once more as for a new database, and compares the methods byte for byte by
  // their numbers. A file that can't be read counts as a difference, and without files there is
  // none.
  const CompiledForms forms(text, source, resourceFiles, newDatabase);
  return std::ranges::all_of(forms.Files(), [&](const std::string& path) {
    ResFile file;
    return ReadResFiles(ReadWholeFile(path), file) == 0 &&
           std::ranges::all_of(file.resources, [&](const Resource& resource) {
             return resource.type != kCodeType ||
                    wanted.DataOf(kCodeType, resource.id) == resource.data;
           });
  });
}

// The text counts its own groups. In the database others may stand before them.
void UseGroupsOf(Store& store, DatabaseText& text) {
  const std::vector<int16_t> numbers = NumbersOfGroups(store, text);
  const auto use = [&](int16_t& group) {
    // Groups count from 1. With the numbers 1 and 4, the text's group 2 becomes 4. Zero, negative
    // numbers and those behind the last group stay. This may run only once on a text, as a second
    // pass would translate numbers of the database again.
    if (group > 0 && size_t(group) <= numbers.size()) group = numbers[size_t(group) - 1];
  };
  if (text.designGroup) use(*text.designGroup);
  for (DatabaseText::Table& table : text.tables)
    if (table.accessGroups) std::ranges::for_each(*table.accessGroups, use);
  for (DatabaseText::MenuBar& bar : text.menuBars)
    for (DatabaseText::Menu& menu : bar.menus)
      for (DatabaseText::MenuItem& item : menu.items) use(item.group);
}

}  // namespace

// Reads the text, opens the database, builds the text's structure into a temporary database beside
// it and lets Updater carry the differences over. What fails before Updater has thrown nothing
// away, as the structure is made apart.
void UpdateDatabase(const std::string& source, const std::vector<std::string>& resourceFiles,
                    const std::string& database) {
  DatabaseText text = ReadDatabaseText(source);
  Store store(database, Store::kOpen);  // from now on nobody else changes what is compared
  // Else they know the places in the text.
  if (!HoldForms(resourceFiles)) UseKnownNumbers(store, text);
  const CompiledForms forms(text, source, resourceFiles, database, &store);
  // Declared before the store that opens it, so that the store is closed first at the end and the
  // files go afterwards.
  const TemporaryDatabase structure(database + ".structure");
  // Must come before BuildStructure, which would otherwise write the text's own group numbers into
  // the structure.
  UseGroupsOf(store, text);
  BuildStructure(text, source, forms.Files(), structure.path);
  Store wanted(structure.path, Store::kOpen);
  DatabaseResources resources(wanted);
  if (resources.Has(kStructureFile, kMachineCode[0], 0) &&
      !HasCodeOfItsMethods(resources, text, source, resourceFiles, structure.path + ".new")) {
    // Taken out of the temporary structure only. Where Updater replaces methods, it then finds no
    // such code wanted and removes the old code from the database as well.
    Change change(wanted);
    for (const ResType type : kMachineCode)
      for (const StoredResource& code : resources.GetFirst(kStructureFile, type, INT16_MAX))
        resources.Remove(kStructureFile, type, code.id);
    change.Commit();
  }
  Updater(store, wanted, text, forms.HaveForms()).Run();
}

}  // namespace zv::server
