// A new structure for a database that is in use.

#include <unistd.h>

#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include "net/protocol/resource_types.h"
#include "platform/base/clock.h"
#include "server/building.h"
#include "server/database_text.h"
#include "server/records.h"
#include "server/resources.h"
#include "server/structure_check.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr size_t kNameWidth = 32;
constexpr int16_t kPicturesID = 128;
constexpr size_t kMethodSize = 44;

constexpr char kNamesOfText[] = "names of text";

// Of these all are replaced: their lists name each other's numbers.
constexpr ResType kTables[] = {kTableNamesType, kTableType},
                  kFormsAndMethods[] = {kTableFormsType, kFormType, kMethodsType, kCodeType,
                                        kDatabaseMethodsType};

// What all forms share, in entries that begin with a name.
struct EntryTable {
  const char* kind;
  ResType type;
  int16_t id;
  size_t head, entry;
  size_t idPlace;       // of the number by which forms know it; 0: they know its name
  ResType content = 0;  // what lies under that number; 0: nothing
};
constexpr EntryTable kEntryTables[] = {{"text style", kStylesType, 128, 4, 376, 32},
                                       {"format", kFormatsType, 0, 2, 114, 0},
                                       {"help tip", kTipsType, 0, 0, 18, 16, kTipType}};

std::string DataOf(DatabaseResources& resources, ResType type, int16_t id) {
  const auto resource = resources.Get(kStructureFile, type, id);
  return resource ? resource->data : std::string();
}

// Names at the beginning of entries of one size.
std::vector<std::string> NamesIn(std::string_view list, size_t entrySize) {
  std::vector<std::string> names;
  for (; list.size() >= entrySize; list.remove_prefix(entrySize))
    names.emplace_back(ByteReader(list).PStringSlot(kNameWidth));
  return names;
}

struct NamedID {
  std::string name;
  int16_t id;
};
// A count, `gap` further bytes, and names with numbers.
std::vector<NamedID> ReadList(const std::string& bytes, size_t gap) {
  ByteReader reader(bytes);
  std::vector<NamedID> entries;
  const int count = reader.S16();
  reader.Skip(gap);
  for (int i = 0; i < count && reader.Ok(); ++i) {
    std::string name(reader.PStringSlot(kNameWidth));
    entries.push_back({std::move(name), reader.S16()});
  }
  return entries;
}

// What forms know by a number: the entries of a table, pictures, and choice lists.
struct NumberedKind {
  const char* kind;
  std::vector<NamedID> entries;
};
std::vector<NumberedKind> NumberedObjects(DatabaseResources& resources) {
  constexpr size_t kChanges = sizeof(int32_t);
  std::vector<NumberedKind> kinds = {
      {"picture", ReadList(DataOf(resources, kPicturesType, kPicturesID), 0)},
      {"choice list", ReadList(DataOf(resources, kChoiceListsType, 0), kChanges)}};
  for (const EntryTable& table : kEntryTables) {
    if (table.idPlace == 0) continue;
    NumberedKind& kind = kinds.emplace_back(table.kind);
    const std::string list = DataOf(resources, table.type, table.id);
    for (size_t at = table.head; at + table.entry <= list.size(); at += table.entry) {
      const std::string_view entry = std::string_view(list).substr(at, table.entry);
      kind.entries.push_back({std::string(ByteReader(entry).PStringSlot(table.idPlace)),
                              ByteReader(entry.substr(table.idPlace)).S16()});
    }
  }
  return kinds;
}

std::string LineOf(const char* kind, const NamedID& entry) {
  return std::string(kind) + ' ' + std::to_string(entry.id) + ' ' + TextKey(entry.name) + '\n';
}

// The menu bars by their numbers, or the menus of a bar.
std::vector<int16_t> ReadNumbers(const std::string& bytes, size_t head, size_t entry) {
  ByteReader reader(bytes);
  std::vector<int16_t> numbers(size_t(std::max<int16_t>(reader.S16(), 0)));
  reader.Skip(head);
  for (int16_t& number : numbers) {
    number = reader.S16();
    reader.Skip(entry - sizeof number);
  }
  return reader.Ok() ? numbers : std::vector<int16_t>();
}
std::vector<int16_t> ReadBars(const std::string& list) { return ReadNumbers(list, 0, 2); }
std::vector<int16_t> MenusOf(const std::string& bar) { return ReadNumbers(bar, 10, 6); }

// Whether it reads the same after it has become one of another kind.
bool Survives(const Value& value, const FieldDefinition& before, const FieldDefinition& after) {
  const Value converted = ConvertValue(value, after.type);
  if (after.type == kAlphaField && int(converted.text.size()) > after.alphaLength) return false;
  return after.type == before.type ||
         ConvertValue(converted, before.type).SortKey() == value.SortKey();
}

class Updater {
 public:
  Updater(Store& store, Store& wanted, const DatabaseText& text)
      : fStore(store), fResources(store), fWanted(wanted), fText(text), fRecords(store, fBefore) {}

  void Run() {
    const auto read = [](DatabaseResources& resources) {
      return [&](ResType type, int16_t id) { return DataOf(resources, type, id); };
    };
    if (!fBefore.Read(read(fResources)) || !fAfter.Read(read(fWanted)))
      throw TextFault("the structure can't be read");
    fKeepsForms = fWanted.GetFirst(kStructureFile, kFormType, 1).empty();
    fKeepsMethods = fKeepsForms && !fText.hasFormsOrMethods &&
                    NamesIn(DataOf(fWanted, kMethodsType, 0), kMethodSize).empty();
    FindLosses();
    if (!fLosses.empty()) throw TextFault("nothing was changed:" + fLosses);

    Change change(fStore);
    const std::map<int16_t, int16_t> choices = TakeChoices();
    PutPrefs();
    for (const ResType type : kTables) Replace(type);
    if (fKeepsForms) {
      AddListsOfForms();
      if (!fKeepsMethods) TakeMethods();
    } else {
      for (const ResType type : kFormsAndMethods) Replace(type);
    }
    TakeMenuBars();
    UseChoices(choices);
    TakePictures();
    for (const EntryTable& table : kEntryTables) TakeEntries(table);
    AddUsers(fStore, fText);
    NoteNamesOfText(fStore, fWanted);
    change.Commit();
  }

 private:
  void AddLoss(const std::string& loss) { fLosses += "\n  " + FromDatabaseText(loss); }

  // Tables are known by their places, as fields are.
  void FindMovedTables() {
    for (int table = 1; table <= std::min(fBefore.TableCount(), fAfter.TableCount()); ++table) {
      const std::string &name = fBefore.Table(table).name, &next = fAfter.Table(table).name;
      for (int other = 1; other <= fBefore.TableCount(); ++other)
        if (next != name && fBefore.Table(other).name == next)
          AddLoss(next + " stands in the place of " + name);
    }
  }

  void FindLosses() {
    FindMovedTables();
    const StructureCheck check = CheckRecordsFit(fRecords, fBefore, fAfter);
    if (check.result == kDuplicateValue)
      AddLoss(check.field + " can't be unique: records share a value");
    else if (check.result != kDone)
      AddLoss(check.field + " has values, and is missing or stands elsewhere in the text");
    else
      fBefore.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
        FindLostValues(table, path, field);
      });
    FindTakenNumbers();
    if (!fKeepsMethods)
      FindLostObjects("method", DataOf(fResources, kMethodsType, 0),
                      DataOf(fWanted, kMethodsType, 0), kMethodSize);
    if (fKeepsForms) FindMovedSubtables();
    for (int table = 1; table <= fBefore.TableCount(); ++table) {
      if (fKeepsForms && table <= fAfter.TableCount()) continue;
      const auto forms = [table](DatabaseResources& resources) {
        const std::string list = DataOf(resources, kTableFormsType, int16_t(table));
        return list.substr(std::min(list.size(), sizeof(FormListRecord)));
      };
      FindLostObjects(fBefore.Table(table).name + " form", forms(fResources), forms(fWanted),
                      sizeof(FormRecord));
    }
  }

  // What was made in the program keeps its number. The author of the text may give other names to
  // what came from there.
  void FindTakenNumbers() {
    const std::string ofText = fStore.Meta(kNamesOfText);
    const std::vector<NumberedKind> before = NumberedObjects(fResources),
                                    wanted = NumberedObjects(fWanted);
    for (size_t i = 0; i < wanted.size(); ++i) {
      const bool areChoices = wanted[i].kind == std::string_view("choice list");
      if (areChoices && fKeepsForms) continue;
      for (const NamedID& entry : before[i].entries) {
        const auto next = std::ranges::find(wanted[i].entries, entry.id, &NamedID::id);
        if (next == wanted[i].entries.end() || TextKey(next->name) == TextKey(entry.name)) continue;
        if (areChoices || ofText.find(LineOf(wanted[i].kind, entry)) == ofText.npos)
          AddLoss("the " + std::string(wanted[i].kind) + " \"" + entry.name +
                  "\" has the number of \"" + next->name + "\" in the text");
      }
    }
    const std::vector<int16_t> bars = ReadBars(DataOf(fResources, kMenuBarsType, 0));
    const size_t count = ReadBars(DataOf(fWanted, kMenuBarsType, 0)).size();
    for (size_t i = 0; i < std::min(count, bars.size()); ++i) {
      const auto bar = fResources.Get(kStructureFile, kMenuBarType, bars[i]);
      if (bar && !bar->name.empty())  // those of the text have none
        AddLoss("the menu bar \"" + bar->name + "\" has the number of one in the text");
    }
  }

  // Their forms go by the number of the subtable.
  void FindMovedSubtables() {
    fBefore.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
      const FieldDefinition* after = fAfter.Field(table, path);
      if (field.type == kSubtableField && after && after->subtable != field.subtable)
        AddLoss("new subtables stand before " + fBefore.Table(table).name + "." + field.name);
    });
  }

  void FindLostValues(int table, const FieldPath& path, const FieldDefinition& field) {
    const FieldDefinition* after = fAfter.Field(table, path);
    const bool isSame =
        !after || (after->type == field.type &&
                   (field.type != kAlphaField || after->alphaLength >= field.alphaLength));
    if (isSame || field.type == kSubtableField) return;
    int lost = 0;
    for (const int32_t record : fRecords.All(table)) {
      const LoadedRecord loaded(fRecords.Load(table, record));
      for (const Value& value : ReadValues(loaded.view, fBefore, table, path))
        lost += !Survives(value, field, *after);
    }
    if (lost > 0)
      AddLoss(fBefore.Table(table).name + "." + field.name + " has " + std::to_string(lost) +
              " values that don't fit into the new field");
  }

  void FindLostObjects(const std::string& kind, std::string_view before, std::string_view after,
                       size_t entrySize) {
    const std::vector<std::string> wanted = NamesIn(after, entrySize);
    for (const std::string& name : NamesIn(before, entrySize))
      if (std::find(wanted.begin(), wanted.end(), name) == wanted.end())
        AddLoss("the " + kind + " \"" + name + "\" isn't in the text");
  }

  // Clients know a change by another date.
  void Put(ResType type, int16_t id, std::string_view data) {
    uint32_t date;
    GetDateTime(&date);
    const auto before = fResources.Get(kStructureFile, type, id);
    if (before && before->data == data) return;
    fResources.Put(kStructureFile, type, id, data,
                   before ? std::max(date, before->date + 1) : date);
  }

  void Replace(ResType type) {
    std::vector<int16_t> gone;
    for (const StoredResource& resource : fResources.GetFirst(kStructureFile, type, INT16_MAX))
      if (!fWanted.Has(kStructureFile, type, resource.id)) gone.push_back(resource.id);
    for (const int16_t id : gone) fResources.Remove(kStructureFile, type, id);
    for (const StoredResource& resource : fWanted.GetFirst(kStructureFile, type, INT16_MAX)) {
      Put(type, resource.id, resource.data);
      if (!resource.name.empty()) fResources.SetName(type, resource.id, resource.name);
    }
  }

  // Those that are there stay, with the forms that were made in the program.
  void AddListsOfForms() {
    for (const StoredResource& list : fWanted.GetFirst(kStructureFile, kTableFormsType, INT16_MAX))
      if (!fResources.Has(kStructureFile, kTableFormsType, list.id))
        Put(kTableFormsType, list.id, list.data);
  }

  // Forms know the code of their objects by its number: methods get others beside it.
  void TakeMethods() {
    constexpr size_t kCodePlace = kNameWidth;
    const auto take = [&](int16_t code, std::optional<int16_t> known) {
      const int16_t id = known ? *known : fResources.FreeID(kStructureFile, kCodeType).value();
      Put(kCodeType, id, DataOf(fWanted, kCodeType, code));
      ByteWriter bytes;
      bytes.U16(uint16_t(id));
      return std::string(bytes.View());
    };
    const auto codeAt = [](std::string_view bytes, size_t place) {
      return ByteReader(bytes.substr(std::min(place, bytes.size()))).S16();
    };
    std::map<std::string, int16_t> known;
    const std::string before = DataOf(fResources, kMethodsType, 0);
    const std::vector<std::string> names = NamesIn(before, kMethodSize);
    for (size_t i = 0; i < names.size(); ++i)
      known[names[i]] = codeAt(before, i * kMethodSize + kCodePlace);
    std::string list = DataOf(fWanted, kMethodsType, 0);
    for (size_t at = 0; const std::string& name : NamesIn(list, kMethodSize)) {
      const auto found = known.find(name);
      list.replace(at + kCodePlace, 2,
                   take(codeAt(list, at + kCodePlace),
                        found == known.end() ? std::nullopt : std::optional(found->second)));
      at += kMethodSize;
    }
    Put(kMethodsType, 0, list);
    const std::string own = DataOf(fResources, kDatabaseMethodsType, 0);
    std::string ofDatabase = DataOf(fWanted, kDatabaseMethodsType, 0);
    for (size_t at = 0; at + 2 <= ofDatabase.size(); at += 2) {
      const int16_t code = codeAt(ofDatabase, at), old = codeAt(own, at);
      if (code > 0)
        ofDatabase.replace(at, 2, take(code, old > 0 ? std::optional(old) : std::nullopt));
    }
    Put(kDatabaseMethodsType, 0, ofDatabase);
  }

  // The settings stay, and who may use the tables that are there.
  void PutPrefs() {
    const std::string before = DataOf(fResources, kStructureType, 0),
                      after = DataOf(fWanted, kStructureType, 0);
    const size_t kept =
        sizeof(StructurePrefs) +
        size_t(std::min(fBefore.TableCount(), fAfter.TableCount())) * sizeof(zv::TableEntry);
    std::string prefs = before.substr(0, kept) + after.substr(std::min(kept, after.size()));
    prefs.replace(0, sizeof(int16_t), after, 0, sizeof(int16_t));  // the number of tables
    Put(kStructureType, 0, prefs);
  }

  // Users change the lists that are there; new ones are added. Answers which number stands for each
  // of the text's lists.
  std::map<int16_t, int16_t> TakeChoices() {
    constexpr size_t kChanges = sizeof(int32_t);
    std::vector<NamedID> lists = ReadList(DataOf(fResources, kChoiceListsType, 0), kChanges);
    const size_t before = lists.size();
    std::map<int16_t, int16_t> numbers;
    for (const NamedID& wanted : ReadList(DataOf(fWanted, kChoiceListsType, 0), kChanges)) {
      const auto known = std::find_if(lists.begin(), lists.end(), [&](const NamedID& list) {
        return TextKey(list.name) == TextKey(wanted.name);
      });
      if (known != lists.end()) {
        numbers[wanted.id] = known->id;
        continue;
      }
      const bool isTaken = fResources.Has(kStructureFile, kChoiceListType, wanted.id);
      const int16_t id =
          isTaken ? fResources.FreeID(kStructureFile, kChoiceListType).value() : wanted.id;
      Put(kChoiceListType, id, DataOf(fWanted, kChoiceListType, wanted.id));
      lists.push_back({wanted.name, id});
      numbers[wanted.id] = id;
    }
    if (lists.size() == before) return numbers;
    ByteWriter table;
    table.U16(uint16_t(lists.size()));
    table.U32(ByteReader(DataOf(fResources, kChoiceListsType, 0).substr(2, kChanges)).U32() + 1);
    WriteEntries(lists, table);
    table.Zeros(4);
    Put(kChoiceListsType, 0, table.View());
    return numbers;
  }

  static void WriteEntries(const std::vector<NamedID>& entries, ByteWriter& out) {
    for (const NamedID& entry : entries) {
      out.PStringSlot(entry.name, kNameWidth);
      out.U16(uint16_t(entry.id));
    }
  }

  void UseChoices(const std::map<int16_t, int16_t>& numbers) {
    for (const StoredResource& resource :
         fResources.GetFirst(kStructureFile, kTableType, INT16_MAX)) {
      auto table = ReadTable(resource.data);
      if (!table) continue;
      for (FieldDefinition& field : table->fields)
        if (const auto number = numbers.find(field.choices); number != numbers.end())
          field.choices = number->second;
      Put(kTableType, resource.id, WriteTable(*table));
    }
  }

  // Those behind the text's were made in the program, and keep their menus.
  void TakeMenuBars() {
    const std::vector<int16_t> ofText = ReadBars(DataOf(fWanted, kMenuBarsType, 0));
    std::vector<int16_t> bars = ReadBars(DataOf(fResources, kMenuBarsType, 0));
    if (ofText.empty()) return;
    std::set<int16_t> used;
    for (size_t i = ofText.size(); i < bars.size(); ++i)
      for (const int16_t menu : MenusOf(DataOf(fResources, kMenuBarType, bars[i])))
        used.insert(menu);
    bars.resize(std::max(bars.size(), ofText.size()), -1);
    for (size_t i = 0; i < ofText.size(); ++i) {
      const std::string given = DataOf(fWanted, kMenuBarType, ofText[i]);
      ByteWriter bar;
      bar.Bytes(std::string_view(given).substr(0, 12));
      for (const int16_t menu : MenusOf(given)) {
        int16_t id = menu;
        while (!used.insert(id).second) ++id;
        Put(kMenuType, id, DataOf(fWanted, kMenuType, menu));
        bar.U16(uint16_t(id));
        bar.Zeros(4);
      }
      if (bars[i] < 0)
        bars[i] = fResources.Has(kStructureFile, kMenuBarType, ofText[i])
                      ? fResources.FreeID(kStructureFile, kMenuBarType).value()
                      : ofText[i];
      Put(kMenuBarType, bars[i], bar.View());
    }
    for (const StoredResource& menu : fResources.GetFirst(kStructureFile, kMenuType, INT16_MAX))
      if (!used.contains(menu.id)) fResources.Remove(kStructureFile, kMenuType, menu.id);
    ByteWriter list;
    list.U16(uint16_t(bars.size()));
    for (const int16_t bar : bars) list.U16(uint16_t(bar));
    Put(kMenuBarsType, 0, list.View());
  }

  // Those of the text take the place of others with their numbers, by which forms know them.
  void TakePictures() {
    std::vector<NamedID> pictures = ReadList(DataOf(fWanted, kPicturesType, kPicturesID), 0);
    if (pictures.empty()) return;
    for (const NamedID& picture : pictures) {
      Put("PICT"_4, picture.id, DataOf(fWanted, "PICT"_4, picture.id));
      const std::string cells = DataOf(fWanted, kPictureSettingsType, picture.id);
      if (!cells.empty()) Put(kPictureSettingsType, picture.id, cells);
    }
    const size_t ofText = pictures.size();
    for (const NamedID& picture : ReadList(DataOf(fResources, kPicturesType, kPicturesID), 0)) {
      const auto end = pictures.begin() + ptrdiff_t(ofText);
      if (std::none_of(pictures.begin(), end,
                       [&](const auto& one) { return one.id == picture.id; }))
        pictures.push_back(picture);
    }
    ByteWriter list;
    list.U16(uint16_t(pictures.size()));
    WriteEntries(pictures, list);
    Put(kPicturesType, kPicturesID, list.View());
  }

  // The same for tables of whole entries. Those that the text lacks stay.
  void TakeEntries(const EntryTable& table) {
    const std::string ofText = DataOf(fWanted, table.type, table.id);
    std::string merged = DataOf(fResources, table.type, table.id);
    merged.resize(merged.size() < table.head + table.entry ? table.head : merged.size());
    const auto keyOf = [&](const std::string& list, size_t at) {
      return table.idPlace != 0 ? list.substr(at + table.idPlace, sizeof(int16_t))
                                : TextKey(std::string(ByteReader(list.substr(at)).PStringSlot(32)));
    };
    for (size_t at = table.head; at + table.entry <= ofText.size(); at += table.entry) {
      size_t place = table.head;
      while (place + table.entry <= merged.size() && keyOf(merged, place) != keyOf(ofText, at))
        place += table.entry;
      merged.replace(place, table.entry, ofText, at, table.entry);
      if (table.content == 0) continue;
      const int16_t id = ByteReader(keyOf(ofText, at)).S16();
      Put(table.content, id, DataOf(fWanted, table.content, id));
    }
    if (merged.size() <= table.head) return;
    if (table.head != 0) {
      ByteWriter count;
      count.U16(uint16_t((merged.size() - table.head) / table.entry));
      merged.replace(0, sizeof(int16_t), count.View());
    }
    if (table.head > sizeof(int16_t) && ofText.size() >= table.head)  // the highest number so far
      merged.replace(2, sizeof(int16_t), std::max(merged.substr(2, 2), ofText.substr(2, 2)));
    Put(table.type, table.id, merged);
  }

  Store& fStore;
  DatabaseResources fResources, fWanted;
  const DatabaseText& fText;
  Schema fBefore, fAfter;
  Records fRecords;
  std::string fLosses;
  bool fKeepsForms = false, fKeepsMethods = false;  // made in the program, as the text has none
};

// Beside the database, and gone with the object.
struct TemporaryDatabase {
  ~TemporaryDatabase() {
    for (const char* part : {"", "-wal", "-shm", ".lock"}) unlink((path + part).c_str());
  }
  const std::string path;
};

}  // namespace

void NoteNamesOfText(Store& store, DatabaseResources& wanted) {
  std::string names;
  for (const NumberedKind& kind : NumberedObjects(wanted))
    for (const NamedID& entry : kind.entries) names += LineOf(kind.kind, entry);
  store.SetMeta(kNamesOfText, names);
}

void UpdateDatabase(const std::string& source, const std::vector<std::string>& resourceFiles,
                    const std::string& database) {
  Store store(database, Store::kOpen);
  const TemporaryDatabase structure{database + ".structure"};
  unlink(structure.path.c_str());
  BuildStructure(source, resourceFiles, structure.path);
  Store wanted(structure.path, Store::kOpen);
  Updater(store, wanted, ReadDatabaseText(source)).Run();
}

}  // namespace zv::server
