/*
 * Merges what was made in the program into the structure that comes from a new text.
 * NotePlacesOfText stores the places that a text has as lines of metadata. Keeper reads those
 * lines later, to tell what the text has given up from what it has never known. It goes through
 * the old schema and that of the text side by side, writes merged definitions into `wanted` and
 * collects messages about whatever collides. The notes in `store` must still be those of the text
 * before when Keeper is built; noting the new text first would replace them.
 */
#include "server/made_tables.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/base/clock.h"
#include "server/resources.h"
#include "server/store.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr char kPlacesOfText[] = "places of text";  // each in a line

// "2" is a table, "2.4" its field, "2.4.1" a field of that subtable.
std::string Inside(const std::string& place, size_t number) {
  return place + "." + std::to_string(number);
}
// Noted only where the text itself gives the field a relation. So a relation that the text has
// taken back can be told from one that was made in the program.
std::string RelationOf(const std::string& place) { return place + " related"; }

// Tables and fields are known by their numbers alone: table 3 of the database is compared with
// table 3 of the text, whatever their names. So nothing that stays may move to another number, and
// what the text lacks is appended in its old order.
class Keeper {
 public:
  // The newline in front lets IsOfText find the first place like the others. fTables must be the
  // last one set here, since CountTables needs fNoted and both schemas; members are set in the
  // order of their declaration.
  Keeper(Store& store, Store& wanted, const Schema& before, const Schema& ofText)
      : fNoted("\n" + store.Meta(kPlacesOfText)),
        fStore(wanted),
        fWanted(wanted),
        fBefore(before),
        fOfText(ofText),
        fTables(CountTables()) {}

  // Messages don't end the work: the rest is still merged and committed, and the caller gets them
  // all at the end.
  std::vector<std::string> Run() {
    GetDateTime(&fDate);
    Change change(fStore);
    for (size_t table = 1; table <= size_t(fBefore.TableCount()) && table <= fTables; ++table) {
      const SchemaTable& made = fBefore.Table(int(table));
      // A table that the text doesn't have is taken over whole, under its old name and definition
      // number.
      if (!fOfText.HasTable(int(table))) {
        AddDefinition(made.name, made.definition, made.fields);
        continue;
      }
      const SchemaTable& ofText = fOfText.Table(int(table));
      CompareNames(std::to_string(table), made.name, made.name, ofText.name);
      KeepFields(std::to_string(table), made.name, made.fields, ofText.definition, ofText.fields);
    }
    // Without tables beyond those of the text, the list that the text brought is left as it is.
    if (fTables > size_t(fOfText.TableCount())) PutList();
    change.Commit();
    return std::move(fProblems);
  }

 private:
  // Databases that were built before this was noted keep all.
  bool IsOfText(const std::string& place) const {
    // With a newline on both sides "2" is found neither in "12" nor in "2.4".
    return fNoted.find("\n" + place + "\n") != fNoted.npos;
  }

  // What has left the text stays only where something of the program's stands in it or behind it.
  size_t CountTables() const {
    // Goes back from the last table and ends at the first that must stay, as taking one from the
    // middle would renumber the others. If the text had 3 tables, has 2 now, and table 4 was made
    // in the program, 4 stay: table 3 too, because 4 stands behind it.
    size_t count = size_t(fBefore.TableCount());
    const auto hasLeft = [&](const std::string& place) {
      const size_t fields = fBefore.Table(int(count)).fields.fields.size();
      // Made fields are behind those of the text, so the last field tells whether the table has
      // one.
      return IsOfText(place) && (fields == 0 || IsOfText(Inside(place, fields)));
    };
    while (count > size_t(fOfText.TableCount()) && hasLeft(std::to_string(count))) --count;
    return std::max(count, size_t(fOfText.TableCount()));
  }
  // The same for fields: the text had 4 and now has 3, and a fifth was made. "2.5" isn't noted, so
  // 5 stay. Without the fifth, "2.4" is noted and 3 are left.
  size_t CountFields(const std::string& place, size_t before, size_t ofText) const {
    while (before > ofText && IsOfText(Inside(place, before))) --before;
    return std::max(before, ofText);
  }

  void CompareNames(const std::string& place, const std::string& shown, const std::string& made,
                    const std::string& ofText) {
    // Without notes each place would look as if made in the program, so nothing is reported then.
    const bool isMade = fNoted.size() > 1 && !IsOfText(place);
    if (isMade && TextKey(made) != TextKey(ofText))
      fProblems.push_back(shown + " was made in the program, where the text has " + ofText +
                          ": write it there, before that");
  }

  // Starts with the fields of the text and adds to them. `definition` is the number that the text
  // gives the table or subtable, which may differ from the one it had in the database.
  void KeepFields(const std::string& place, const std::string& name, const TableDefinition& before,
                  int16_t definition, const TableDefinition& ofText) {
    TableDefinition after = ofText;
    after.box = before.box;
    const size_t count = CountFields(place, before.fields.size(), ofText.fields.size());
    for (size_t i = 0; i < std::min(before.fields.size(), count); ++i) {
      const FieldDefinition& field = before.fields[i];
      const std::string fieldPlace = Inside(place, i + 1), fieldName = name + "." + field.name;
      // Reached in order from the first number behind the text's fields, so each appended field
      // gets its old number again.
      if (i >= ofText.fields.size()) {
        AddField(fieldName, field, after);
        continue;
      }
      FieldDefinition& next = after.fields[i];
      CompareNames(fieldPlace, fieldName, field.name, next.name);
      // A subtable on both sides is merged in turn. Otherwise a relation of the database is taken
      // only if the type is the same, the text gives none, its target stays, and the text before
      // had none here.
      const TableDefinition *rows = fBefore.Subtable(field), *nextRows = fOfText.Subtable(next);
      if (rows && nextRows)
        KeepFields(fieldPlace, fieldName, *rows, next.subtable, *nextRows);
      else if (next.type == field.type && next.relatedTable == 0 && Leads(field) &&
               !IsOfText(RelationOf(fieldPlace)))
        TakeRelation(field, next);
    }
    Put(kTableType, definition, WriteTable(after));
  }

  void AddField(const std::string& name, const FieldDefinition& field, TableDefinition& to) {
    const bool isThere = std::ranges::any_of(to.fields, [&](const FieldDefinition& other) {
      return TextKey(other.name) == TextKey(field.name);
    });
    // It is added nevertheless: leaving it out would move the fields behind it to other numbers.
    if (isThere) fProblems.push_back(name + " stands elsewhere in the text");
    to.fields.push_back(field);
    // A relation to something that goes is emptied; the field itself stays.
    if (field.type != kSubtableField && !Leads(field)) TakeRelation({}, to.fields.back());
    if (const TableDefinition* rows = fBefore.Subtable(field))
      AddDefinition(name, field.subtable, *rows);
  }

  void AddDefinition(const std::string& name, int16_t id, const TableDefinition& made) {
    // Asked before Put below, after which the number would be taken in any case.
    if (fWanted.Has(kStructureFile, kTableType, id))
      fProblems.push_back(name + " was made in the program, and has the number of a new subtable");
    TableDefinition after = made;
    // Filled again through AddField, which checks relations and goes down into subtables.
    after.fields.clear();
    for (const FieldDefinition& field : made.fields)
      AddField(name + "." + field.name, field, after);
    Put(kTableType, id, WriteTable(after));
    // A zeroed record counts no forms; a list that is there already is left alone.
    if (!fWanted.Has(kStructureFile, kTableFormsType, id))
      Put(kTableFormsType, id, std::string(sizeof(FormListRecord), '\0'));
  }

  // Whether the field relates to one that stays.
  bool Leads(const FieldDefinition& field) const {
    const int table = field.relatedTable;
    if (field.type == kSubtableField || table < 1 || size_t(table) > fTables) return false;
    const auto fieldsOf = [&](const Schema& schema) {
      return schema.HasTable(table) ? schema.Table(table).fields.fields.size() : 0;
    };
    // Counts as KeepFields and CountTables do, so the answer is right even if the other table
    // hasn't been merged yet.
    return size_t(field.relatedField) <=
           CountFields(std::to_string(table), fieldsOf(fBefore), fieldsOf(fOfText));
  }

  static void TakeRelation(const FieldDefinition& from, FieldDefinition& to) {
    to.relatedTable = from.relatedTable;
    to.relatedField = from.relatedField;
    to.relatedPath = from.relatedPath;
    to.relation = from.relation;
    // Only adds the index, and so takes none away from a field that had one.
    to.attributes |= from.attributes & kFieldIndexed;
  }

  // Needs the structure resource of the text to be there. Its entries are kept and new ones
  // appended, while the names are written anew from the first table on.
  void PutList() {
    std::string structure = fWanted.Get(kStructureFile, kStructureType, 0)->data;
    ByteWriter names;
    for (int table = 1; table <= fOfText.TableCount(); ++table)
      names.PStringSlot(fOfText.Table(table).name, 32);
    for (size_t table = size_t(fOfText.TableCount()) + 1; table <= fTables; ++table) {
      const SchemaTable& made = fBefore.Table(int(table));
      TableEntry entry{};
      entry.definition = made.definition;
      structure.append(reinterpret_cast<const char*>(&entry), sizeof entry);
      names.PStringSlot(made.name, 32);
    }
    // The pointer is taken after the last append, which may have moved the bytes.
    reinterpret_cast<StructurePrefs*>(structure.data())->tableCount = int16_t(fTables);
    Put(kStructureType, 0, structure);
    Put(kTableNamesType, 0, names.View());
  }

  void Put(ResType type, int16_t id, std::string_view data) {
    fWanted.Put(kStructureFile, type, id, data, fDate);
  }

  const std::string fNoted;
  // The same store that fWanted writes to, not the one that the notes come from.
  Store& fStore;
  DatabaseResources fWanted;
  const Schema &fBefore, &fOfText;
  const size_t fTables;  // that there will be
  uint32_t fDate = 0;
  std::vector<std::string> fProblems;
};

}  // namespace

void NotePlacesOfText(Store& store, const Schema& ofText) {
  // With the newline that Keeper puts in front this makes two characters, more than the one that
  // stands for no notes.
  std::string places = "\n";  // also of a text without tables
  for (int table = 1; table <= ofText.TableCount(); ++table) places += std::to_string(table) + "\n";
  ofText.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
    std::string place = std::to_string(table);
    // Table 2 with the path 4, 1 becomes "2.4.1".
    for (const int16_t number : path) place = Inside(place, size_t(number));
    places += place + "\n";
    if (field.relatedTable != 0) places += RelationOf(place) + "\n";
  });
  store.SetMeta(kPlacesOfText, places);
}

std::vector<std::string> KeepMadeTables(Store& store, Store& wanted, const Schema& before,
                                        const Schema& ofText) {
  return Keeper(store, wanted, before, ofText).Run();
}

}  // namespace zv::server
