/*
 * Builds a database file from its text form. Both entry points end in the free function Build,
 * which fills a new store beside the output in one change and renames it only when it is complete.
 * Within it Builder goes in a fixed order: resources first, then the schema read back from them,
 * then the empty indexes, and after these the records and users. A fault on the way is thrown, and
 * the unfinished file is removed.
 */
#include "server/building.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "net/protocol/resource_types.h"
#include "platform/base/clock.h"
#include "platform/files/res_file.h"
#include "server/compiled_forms.h"
#include "server/database_text.h"
#include "server/file_head.h"
#include "server/index_building.h"
#include "server/last_text.h"
#include "server/made_tables.h"
#include "server/menu_rights.h"
#include "server/named_lists.h"
#include "server/records.h"
#include "server/resources.h"
#include "server/text_data.h"
#include "server/text_files.h"
#include "server/text_numbers.h"
#include "server/text_settings.h"
#include "server/text_users.h"
#include "server/users.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr size_t kNameWidth = 32;

std::string Zeros(size_t count) { return std::string(count, '\0'); }

// Negative numbers keep their bits: -1 is written as 0xFFFF.
std::string Words(std::initializer_list<int> values) {
  ByteWriter bytes;
  for (const int value : values) bytes.U16(uint16_t(value));
  return std::string(bytes.View());
}

// What the client looks for when it opens a structure; it would make them itself, as somebody's
// change.
std::vector<DatabaseText::PlainResource> UsualResources() {
  // Put before all others, so that resource files and the text can put their own in place of
  // these.
  return {
      {kMethodsType, 0, Zeros(2)},  // project methods
      {kDatabaseMethodsType, 0,
       Words({-1, -1, -1, -1, -1, -1, -1, -1, -1, -1})},  // database methods
      {kMenuBarsType, 0, Zeros(2)},                       // menu bars
      {kMenuBarsType, 1, Zeros(2)},
      {kTipsType, 0, Zeros(2)},  // help tips
      {"Look"_4, 128, "\xFF"},
      {"XXZv"_4, 256, Zeros(2)},
      {"XCXC"_4, 0, Zeros(4)},  // grows with every change of the design
      {"schd"_4, 3, Words({0, 1, 0, 2}) + Zeros(18)},
      // The web server is for this machine alone, and its visitors are guests, until somebody
      // decides otherwise.
      {"webl"_4, -101, Words({0x0100, 0x007F})},
      {"wgen"_4, -101, Zeros(4)},
      {"cmps"_4, -1, Words({0, 1})},  // "@" stands for other characters only at the ends of a text
  };
}

// A header and then one entry for each table, in the order of the text. The table names that
// PutDefinitions writes have the same order, and the two belong together by place.
std::string StructureResource(const DatabaseText& text) {
  constexpr uint8_t kUsualOptions = 0x19, kUsualMoreOptions = 0x0E, kKind = 15;
  StructurePrefs header{};
  header.tableCount = int16_t(text.tables.size());
  // The start takes the two highest bits beside the usual options: 1 gives 0x19 | 0x40 = 0x59, and
  // 2 gives 0x99. More than 3 wouldn't fit into the byte.
  header.options[0] = uint8_t(kUsualOptions | text.start << 6);
  header.options[1] = kUsualMoreOptions;
  header.kind = header.version = kKind;
  header.check = kStructureCheck;
  for (beRect* window : {&header.mainWindow, &header.tableWindow, &header.designWindows[0],
                         &header.designWindows[1], &header.toolWindow})
    *window = Rect{0, 0, -1, -1};
  // A quarter of an hour, 900 seconds, counted in ticks.
  header.saveInterval = 15 * 60 * int32_t(kTicksPerSecond);
  header.designGroup = text.designGroup.value_or(kChiefsGroup);
  header.port = 8080;
  header.sortsUsers = header.startsOldMethods = header.dialogLook = header.defaultLook = 1;
  ByteWriter bytes;
  bytes.Put(header);
  for (const DatabaseText::Table& table : text.tables) {
    // All zero at first: a table for which the text names no access groups keeps zeros there.
    zv::TableEntry entry{};
    entry.definition = table.definition.number;
    if (table.accessGroups) std::ranges::copy(*table.accessGroups, entry.accessGroups);
    bytes.Put(entry);
  }
  return std::string(bytes.View());
}

// Gives each list its place, from 1 on, as its number. PutDefinitions stores the lists themselves
// under the same numbers, so both have to go through text.choices in the same order.
std::string ChoiceTable(const DatabaseText& text) {
  constexpr size_t kEmptyTable = 50;
  if (text.choices.empty()) return Zeros(kEmptyTable);
  ByteWriter bytes;
  bytes.U16(uint16_t(text.choices.size()));
  bytes.U32(1);  // changes so far
  for (size_t i = 0; i < text.choices.size(); ++i) {
    bytes.PStringSlot(text.choices[i].name, kNameWidth);
    bytes.U16(uint16_t(i + 1));
  }
  bytes.Zeros(4);
  return std::string(bytes.View());
}

// Each item has a fixed part, with its text in a slot if that has at most 31 bytes. A text of 32
// leaves the slot empty, sets the flag to 1 and follows behind the fixed part. A reader has to
// heed the flag, or it takes that text for the next item.
std::string ChoiceList(const DatabaseText::ChoiceList& list) {
  constexpr size_t kItemTextWidth = 36, kLongestInside = 31;
  ByteWriter bytes;
  bytes.Zeros(36);
  bytes.U16(0xFF01);  // users may change it
  bytes.Zeros(6);
  for (const std::string& item : list.items) {
    const bool isInside = item.size() <= kLongestInside;
    bytes.U16(1);
    bytes.Zeros(9);
    bytes.U8(1);  // editable
    bytes.PStringSlot(isInside ? item : std::string(), kItemTextWidth);
    bytes.U8(0);  // no list below it
    bytes.U8(!isInside);
    bytes.U16(0);
    if (!isInside) bytes.PString(item);
  }
  // Each item begins with 1; a 0 in that place ends the list.
  bytes.U16(0);
  return std::string(bytes.View());
}

// A title and count, then the items, all of one length. An item without text is a dividing line.
std::string MenuResource(const DatabaseText::Menu& menu) {
  enum : uint8_t { kEnabled = 1, kLine = 2, kHasKey = 4, kInProcess = 1 };
  ByteWriter bytes;
  bytes.U16(uint16_t(menu.items.size()));
  bytes.PStringSlot(menu.title, 16);
  bytes.Zeros(6);
  for (const DatabaseText::MenuItem& item : menu.items) {
    bytes.PStringSlot(item.text.empty() ? "-" : item.text, kNameWidth);
    bytes.PStringSlot(item.method, kNameWidth);
    // An item with text and a key gets 1 | 4 = 5, a line without a key 2: a line is never enabled.
    bytes.U8(uint8_t((item.text.empty() ? kLine : kEnabled) | (item.key ? kHasKey : 0)));
    bytes.U8(item.isInProcess ? kInProcess : 0);
    bytes.U16(0);  // its icon
    bytes.U8(uint8_t(item.key));
    bytes.Zeros(3);
    bytes.U16(uint16_t(item.group));
    bytes.U16(uint16_t(item.action));
    bytes.Zeros(6);
    constexpr int32_t kOfLibrary = 0x20000;
    // Picture 7 becomes 0x20007. Without a picture it has to stay 0, as the offset alone would
    // look like a reference.
    bytes.U32(uint32_t(item.picture ? kOfLibrary + item.picture : 0));
  }
  return std::string(bytes.View());
}

// Fills one empty store for one text, and is used once. It keeps references to both, so they have
// to outlive it. The caller holds the change open around it: nothing here commits.
class Builder {
 public:
  Builder(Store& store, const DatabaseText& text, uint32_t date)
      : fStore(store), fText(text), fDate(date), fResources(store), fRecords(store, fSchema) {}

  void Build(const std::vector<std::string>& resourceFiles) {
    // A text with stored rows brings the content of the store as it is. Making anything in
    // addition could contradict these rows, so nothing else is done then.
    for (const StoredRow& row : fText.stored) fStore.AddStoredRow(row);
    if (!fText.stored.empty()) return;
    fStore.SetMeta("name", fText.name);
    PutDefinitions();
    for (const auto& [type, id, data] : UsualResources()) Put(type, id, data);
    for (const std::string& path : resourceFiles) TakeOver(path);
    PutMenuBars();
    PutStyles();
    PutFormatsAndTips();
    // After the resource files and all that is made from the text: what the text gives as a
    // resource outright has the last word.
    for (const auto& [type, id, data] : fText.resources) Put(type, id, data);
    // Read from the store and not taken from fText, so that the records are added by the structure
    // that a server will find. A table that can't be read is a fault now and not when the database
    // is first opened.
    if (!fSchema.Read([&](ResType type, int16_t id) {
          const auto resource = fResources.Get(kStructureFile, type, id);
          return resource ? resource->data : std::string();
        }))
      throw TextFault("the structure can't be read back");
    ReadTextSettings(fResources);
    fStore.SetMeta("order", TextKeysName());
    // Before the first record: an index may be called complete only because there is nothing yet
    // that it lacks, and AddRecords comes after it.
    MakeIndexes();
    for (const DatabaseText::Data& data : fText.data)
      AddRecords(fRecords, fResources, fSchema, data);
    AddUsers(fStore, fText);
    // These go by what is in the store, so they follow once resources, records and users are all
    // there.
    NoteNumbersOfText(fStore, fResources);
    LastText::Note(fStore, fResources);
    MenuRights(fStore, fResources).Note(fStore, fResources);
    NotePlacesOfText(fStore, fSchema);
    PutFiles(fStore, fText, fDate);
  }

 private:
  // All get the date of the source files and not that of the clock, so the same files give the
  // same dates again.
  void Put(ResType type, int16_t id, std::string_view data) {
    fResources.Put(kStructureFile, type, id, data, fDate);
  }

  // The indexes get the numbers that a server would give them.
  void PutDefinitions() {
    // Copies, since the numbers of the indexes are written into them and fText is constant.
    std::vector<DatabaseText::Table> tables = fText.tables;
    std::vector<DatabaseText::Subtable> subtables = fText.subtables;
    int16_t lastIndex = 0;
    // Counts through all tables, and goes into a subtable at the field that holds it, before the
    // next field. A text field uses up a number but isn't given it: an indexed number, text and
    // date field in a row get 1, none and 3. Another order would give other numbers to all that
    // follow.
    const std::function<void(TableDefinition&)> number = [&](TableDefinition& table) {
      for (FieldDefinition& field : table.fields) {
        if (WantsIndex(field)) {
          ++lastIndex;
          if (field.type != kTextField) field.index = lastIndex;
        }
        for (DatabaseText::Subtable& subtable : subtables)
          if (field.type == kSubtableField && subtable.id == field.subtable)
            number(subtable.definition);
      }
    };
    ByteWriter names;
    for (DatabaseText::Table& table : tables) {
      number(table.definition);
      names.PStringSlot(table.name, kNameWidth);
    }
    // Takes the text as it was: it needs the numbers of the tables, not those of the indexes.
    Put(kStructureType, 0, StructureResource(fText));
    Put(kTableNamesType, 0, names.View());
    for (const DatabaseText::Table& table : tables) {
      Put(kTableType, table.definition.number, WriteTable(table.definition));
      Put(kTableFormsType, table.definition.number, Zeros(6));
    }
    for (const DatabaseText::Subtable& subtable : subtables) {
      Put(kTableType, subtable.id, WriteTable(subtable.definition));
      Put(kTableFormsType, subtable.id, Zeros(6));
    }
    Put(kChoiceListsType, 0, ChoiceTable(fText));
    for (size_t i = 0; i < fText.choices.size(); ++i)
      Put(kChoiceListType, int16_t(i + 1), ChoiceList(fText.choices[i]));
  }

  // Menus are numbered on from bar to bar, as they share one type: if the first bar has 3 menus,
  // the second begins with 4. Without any bars the usual resources stay as they are.
  void PutMenuBars() {
    if (fText.menuBars.empty()) return;
    ByteWriter bars;
    bars.U16(uint16_t(fText.menuBars.size()));
    int16_t lastMenu = 0;
    for (size_t i = 0; i < fText.menuBars.size(); ++i) {
      const DatabaseText::MenuBar& ofText = fText.menuBars[i];
      bars.U16(uint16_t(i + 1));
      ByteWriter bar;
      bar.U16(uint16_t(ofText.menus.size()));
      bar.Zeros(10);
      for (const DatabaseText::Menu& menu : ofText.menus) {
        Put(kMenuType, ++lastMenu, MenuResource(menu));
        bar.U16(uint16_t(lastMenu));
        bar.Zeros(4);
      }
      Put(kMenuBarType, int16_t(i + 1), bar.View());
      fResources.SetName(kMenuBarType, int16_t(i + 1), ofText.name);
    }
    Put(kMenuBarsType, 0, bars.View());
    // After the last SetName, so that all names are in what is written.
    fResources.PutNames(fDate);
  }

  // Styles look the same on each kind of desktop.
  void PutStyles() {
    constexpr size_t kFontWidth = 64, kPlatforms = 5;
    constexpr uint16_t kMark = 5;
    if (fText.styles.empty()) return;
    ByteWriter table;
    table.U16(uint16_t(fText.styles.size()));
    // The highest number and not the count: styles 1, 2 and 7 give 3 and 7. There is at least one
    // here, or the iterator would point to nothing.
    const auto last = std::ranges::max_element(fText.styles, {}, &DatabaseText::Style::number);
    table.U16(uint16_t(last->number));  // the highest so far
    for (const DatabaseText::Style& style : fText.styles) {
      table.PStringSlot(style.name, kNameWidth);
      table.U16(uint16_t(style.number));
      table.U16(kMark);
      for (size_t platform = 0; platform < kPlatforms; ++platform) {
        table.PStringSlot(style.font, kFontWidth);
        table.U16(0);
        table.U8(style.size);
        table.U8(style.face);
      }
    }
    Put(kStylesType, 128, table.View());
  }

  // All formats lie in one resource. Tips have a table of names and numbers, and each text lies by
  // itself under its number. If there are none, no table is put, and the usual one for tips stays.
  void PutFormatsAndTips() {
    constexpr size_t kPatternWidth = 82, kTipNameWidth = 16;
    ByteWriter formats, tips;
    formats.U16(uint16_t(fText.formats.size()));
    for (const DatabaseText::NamedText& format : fText.formats) {
      formats.PStringSlot(format.name, kNameWidth);
      formats.PStringSlot(format.text, kPatternWidth);
    }
    if (!fText.formats.empty()) Put(kFormatsType, 0, formats.View());
    for (const DatabaseText::NamedText& tip : fText.tips) {
      tips.PStringSlot(tip.name, kTipNameWidth);
      tips.U16(uint16_t(tip.number));
      Put(kTipType, tip.number, tip.text);
    }
    if (!fText.tips.empty()) Put(kTipsType, 0, tips.View());
  }

  // Takes all resources with their names. The files come one after the other, so of two with the
  // same type and number the later is put last.
  void TakeOver(const std::string& path) {
    ResFile file;
    if (ReadResFiles(ReadWholeFile(path), file) != 0) throw TextFault(path + ": no resource file");
    for (const Resource& resource : file.resources) {
      Put(resource.type, resource.id, resource.data);
      fResources.SetName(resource.type, resource.id, resource.name);
    }
    fResources.PutNames(fDate);
  }

  // Goes by the same WantsIndex as the numbering in PutDefinitions, but over the schema read back.
  void MakeIndexes() {
    Indexes& indexes = fRecords.GetIndexes();
    fSchema.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
      const bool isUnique = (field.attributes & kFieldUnique) != 0;
      if (WantsIndex(field)) indexes.SetComplete(indexes.Add(table, path, field.type, isUnique));
    });
  }

  Store& fStore;
  const DatabaseText& fText;
  const uint32_t fDate;
  DatabaseResources fResources;
  // Declared before fRecords, which is constructed with it. It is still empty then; Build reads it
  // before the first index or record is made.
  Schema fSchema;
  Records fRecords;
};

// Seconds since 1904. A file that can't be asked leaves the zeros and counts as 1970, so it
// doesn't win against newer ones.
uint32_t DateOfFile(const std::string& path) {
  struct stat status {};
  stat(path.c_str(), &status);
  return uint32_t(status.st_mtime + kSecondsFrom1904To1970);
}

// Nothing of it stays when the text has a fault.
struct Unfinished {
  // Runs also after success. The database has its final name by then, so the first unlink finds
  // nothing, and only a log or lock that is left goes.
  ~Unfinished() {
    for (const char* part : {"", "-wal", ".lock"}) unlink((path + part).c_str());
  }
  const std::string path;
};

void Build(const DatabaseText& text, const std::string& source,
           const std::vector<std::string>& resourceFiles, const std::string& output) {
  // The newest of the text, its data and the resource files.
  uint32_t date = DateOfFile(source);
  for (const DatabaseText::Data& data : text.data) date = std::max(date, DateOfFile(data.path));
  for (const std::string& path : resourceFiles) date = std::max(date, DateOfFile(path));

  // Held until the end, over the check for an existing database and the renaming, since it is
  // released after all that is declared below it.
  const DatabaseLock lock(output);
  const Unfinished unfinished{output + ".new"};
  {
    // The block closes the store before the file is renamed or, after a fault, removed.
    Store store(unfinished.path, Store::kCreate);
    Change change(store);
    Builder(store, text, date).Build(resourceFiles);
    change.Commit();
    store.Checkpoint();  // closing it wouldn't tell that the disk is full
  }
  // Renaming would replace an existing database without a word, so this has to come before it.
  // Faults in the text are told first, as all is built by now.
  if (std::filesystem::exists(output))
    throw TextFault(output + " exists already. --update takes the text's tables, forms and " +
                    "methods into it, and keeps its records");
  // A log without its database. Under this name it would be taken for the log of the new one.
  if (std::filesystem::exists(output + "-wal")) PutLogAside(output);
  // Both names are in one folder, so the output appears at once and whole, never half written.
  std::filesystem::rename(unfinished.path, output);
}

}  // namespace

// `forms` has to live until Build has read the files it names. They are handed on in place of
// resourceFiles.
void BuildDatabase(const std::string& source, const std::vector<std::string>& resourceFiles,
                   const std::string& output) {
  const DatabaseText text = ReadDatabaseText(source);
  const CompiledForms forms(text, source, resourceFiles, output);
  Build(text, source, forms.Files(), output);
}

// Takes the text by value, as it empties its own copy: no records, users, groups, files or plugins
// get in. The forms aren't compiled here; resourceFiles are taken as they come.
void BuildStructure(DatabaseText text, const std::string& source,
                    const std::vector<std::string>& resourceFiles, const std::string& output) {
  text.data.clear();
  text.users.clear();
  text.groups.clear();
  text.classicResources.clear();
  text.files.clear();
  text.plugins.clear();
  Build(text, source, resourceFiles, output);
}

}  // namespace zv::server
