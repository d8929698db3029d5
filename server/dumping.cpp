/*
 * Turns a database into text or into a resource file. DumpDatabase reads the structure first, then
 * prints lists, menus, methods, users and groups, and after them table by table the fields, forms
 * and records. DumpStoredRows prints rows without the structure, and DumpResources packs the
 * structure's resources into bytes. The helpers hand back strings, many of them empty when there
 * is nothing to tell, so that callers can join them without asking. Resource data is read front to
 * back through a ByteReader, so the order of reads and skips is the layout itself.
 */
#include <algorithm>
#include <ostream>
#include <utility>
#include <vector>

#include "net/protocol/resource_types.h"
#include "platform/files/res_file.h"
#include "server/building.h"
#include "server/data_values.h"
#include "server/database_text.h"
#include "server/named_lists.h"
#include "server/options.h"
#include "server/records.h"
#include "server/resources.h"
#include "server/users.h"

namespace zv::server {
namespace {

// As the text of a database reads it.
std::string Quoted(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : FromDatabaseText(text)) {
    // A quote or backslash gets a backslash ahead of it, and a carriage return becomes the two
    // characters \n, so an entry stays on its line: a"b comes out as "a\"b".
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c == '\r' ? std::string("\\n") : std::string(1, c);
  }
  return quoted + '"';
}
// As a data file does.
std::string QuotedValue(std::string_view text) {
  std::string quoted = "\"";
  // Here a quote is doubled instead, a"b giving "a""b", and line ends stay as they are.
  for (const char c : FromDatabaseText(text)) quoted += c == '"' ? "\"\"" : std::string(1, c);
  return quoted + '"';
}

std::string HexText(std::string_view bytes) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  for (const char c : bytes) {
    // Where char is signed, a byte from 0x80 on would be negative and so would its index into
    // kDigits. As unsigned, 0xE9 gives 14 and 9, thus "E9".
    const auto byte = static_cast<unsigned char>(c);
    text += kDigits[byte >> 4];
    text += kDigits[byte & 15];
  }
  return text;
}

// Numbers come out in decimal, bytes in hexadecimal behind an "x", and a value that is neither as
// "null". The prefix keeps the bytes "12", written x3132, apart from the number 12, and an empty
// string, a lone "x", apart from null.
std::string StoredText(const StoredRow::Value& value) {
  if (const auto* number = std::get_if<int64_t>(&value)) return std::to_string(*number);
  const auto* bytes = std::get_if<std::string>(&value);
  return bytes ? "x" + HexText(*bytes) : "null";
}

// The properties of a field, in the words that make it.
std::string FieldWords(const FieldDefinition& field) {
  std::string words;
  if (field.type == kAlphaField) words += " " + std::to_string(field.alphaLength);
  // A subtable field ends here: neither its attributes nor a relation are printed.
  if (field.type == kSubtableField) return words;
  // "unique" takes the place of "indexed", and a field with a relation doesn't show "indexed"
  // either. An indexed field related to field 1 of table 2 gives " -> 2.1"; if it is unique too, "
  // unique -> 2.1".
  if (field.attributes & kFieldUnique)
    words += " unique";
  else if (field.attributes & kFieldIndexed && field.relatedTable == 0)
    words += " indexed";
  if (field.attributes & kFieldMandatory) words += " mandatory";
  if (field.attributes & kFieldInvisible) words += " invisible";
  if (field.relatedTable != 0)
    words += " -> " + std::to_string(field.relatedTable) + "." + std::to_string(field.relatedField);
  if (field.relation & kRelationAutoManyToOne) words += " auto-one";
  if (field.relation & kRelationAutoOneToMany) words += " auto-many";
  if (field.relation & kRelationFillsNewRecords) words += " copy";
  return words;
}

// --- What designers and administrators keep beside tables, in the words that make it ---

class DesignPrinter {
 public:
  explicit DesignPrinter(DatabaseResources& resources) : fResources(resources) {}

  // Moves the collected text out at the end, so a printer is good for one call.
  std::string Print() {
    PrintLists();
    PrintMenuBars();
    PrintStyles();
    for (const NamedEntry& format : ReadEntries(fResources, kFormatList))
      Line("format", format.name, " " + Quoted(ByteReader(format.rest).PStringSlot(82)));
    for (const NamedEntry& tip : ReadEntries(fResources, kTipList))
      Line("tip", tip.name, " " + Quoted(fResources.DataOf(kTipType, tip.id)));
    PrintPictures();
    return std::move(fText);
  }

 private:
  void Line(const std::string& word, std::string_view name, const std::string& rest) {
    fText += word + " " + Quoted(name) + rest + "\n";
  }

  // Only the items of the first level.
  void PrintLists() {
    constexpr size_t kHead = 44, kTextWidth = 36;
    for (const NamedEntry& list : ReadEntries(fResources, kChoiceLists)) {
      const std::string data = fResources.DataOf(kChoiceListType, list.id);
      // The smaller of the two keeps substr from throwing when the data is shorter than its head;
      // the reader then starts with nothing.
      ByteReader items(std::string_view(data).substr(std::min(kHead, data.size())));
      std::string texts;
      // The items form a tree written flat: an item with hasMore opens a level below it, and a
      // leading 0 closes the current one. For A with a child B the depth goes 0, 1, then 0 after
      // the first closing 0 and -1 after the second, which ends the loop; only A is printed. Ok()
      // ends it for data that breaks off early.
      for (int depth = 0; depth >= 0 && items.Ok();) {
        if (items.S16() == 0) {
          --depth;
          continue;
        }
        items.Skip(10);
        std::string text(items.PStringSlot(kTextWidth));
        const bool hasMore = items.U8() != 0, isLong = items.U8() != 0;
        items.Skip(2);
        // Has to be read for deeper items too, though they aren't printed: the long text lies
        // between this item and the next one.
        if (isLong) text = items.PString();
        // Ok() is asked after the reads, so an item that the data cuts off isn't printed.
        if (depth == 0 && items.Ok()) texts += " " + Quoted(text);
        depth += hasMore;
      }
      Line("choices", list.name, texts);
    }
  }

  void PrintMenuBars() {
    const std::string list = fResources.DataOf(kMenuBarsType, 0);
    ByteReader bars(list);
    const int16_t count = bars.S16();
    // The number is the place in the list, not the resource's id, and a bar that isn't found still
    // uses up its number: if the second of three is missing, the output has menubar 1 and menubar
    // 3. Left() guards against a count larger than the data.
    for (int number = 1; number <= count && bars.Left() >= 2; ++number) {
      const int16_t id = bars.S16();
      const auto bar = fResources.Get(kStructureFile, kMenuBarType, id);
      if (!bar) continue;
      fText += "menubar " + std::to_string(number) +
               (bar->name.empty() ? "" : " " + Quoted(bar->name)) + "\n";
      ByteReader menus(bar->data);
      const int16_t menuCount = menus.S16();
      menus.Skip(10);
      // An entry takes 6 bytes: the menu's id and 4 that are skipped.
      for (int i = 0; i < menuCount && menus.Left() >= 6; ++i) {
        PrintMenu(fResources.DataOf(kMenuType, menus.S16()));
        menus.Skip(4);
      }
    }
  }

  void PrintMenu(const std::string& menu) {
    // kLine and kHasKey are bits of the first flag byte, kInProcess is one of the second.
    enum : uint8_t { kLine = 2, kHasKey = 4, kInProcess = 1 };
    ByteReader reader(menu);
    const int16_t count = reader.S16();
    fText += "  menu " + Quoted(reader.PStringSlot(16)) + "\n";
    reader.Skip(6);
    // An item has 86 bytes: two slots of 32, two flag bytes, 2 skipped, the key, 3 skipped, group
    // and action with 2 each, 6 skipped and 4 for the picture. A change to the reads below must
    // keep this sum, or the following items are read from the wrong place.
    for (int i = 0; i < count && reader.Left() >= 86; ++i) {
      // Declarators of one declaration are initialized from left to right, so these reads keep
      // their order. As arguments of one function call they wouldn't be bound to it.
      const std::string text(reader.PStringSlot(32)), method(reader.PStringSlot(32));
      const uint8_t flags = reader.U8(), moreFlags = reader.U8();
      reader.Skip(2);
      const char key = static_cast<char>(reader.U8());
      reader.Skip(3);
      const int16_t group = reader.S16(), action = reader.S16();
      reader.Skip(6);
      // Only the lower 16 bits count: 0x00010005 gives picture 5.
      const int32_t picture = reader.S32() & 0xFFFF;
      // The dash of a line has no quotes, which sets it apart from an item whose text is "-".
      fText += "    item " + (flags & kLine ? "-" : Quoted(text));
      if (!method.empty()) fText += " method " + Quoted(method);
      if (moreFlags & kInProcess) fText += " process";
      if (flags & kHasKey) fText += std::string(" key ") + key;
      if (picture) fText += " picture " + std::to_string(picture);
      if (group) fText += " group " + std::to_string(group);
      if (action) fText += " action " + std::to_string(action);
      fText += "\n";
    }
  }

  // As they look on this kind of desktop.
  void PrintStyles() {
    // Four bytes and three blocks of 68, together 208, are passed over. What is read after them, a
    // slot of 64, 2 skipped bytes, size and face, makes 68 bytes again.
    constexpr size_t kBeforeFont = 4 + 3 * 68;
    constexpr std::pair<int, const char*> kFaces[] = {
        {1, " bold"}, {2, " italic"}, {4, " underline"}};
    for (const NamedEntry& style : ReadEntries(fResources, kStyleList)) {
      ByteReader font(style.rest);
      font.Skip(kBeforeFont);
      std::string words = " font " + Quoted(font.PStringSlot(64));
      font.Skip(2);
      words += " size " + std::to_string(font.U8());
      const uint8_t face = font.U8();
      // The bits add up, and the words come in the order of kFaces: a face of 3 gives " bold
      // italic". Bits that aren't in the table don't show.
      for (const auto& [bit, word] : kFaces)
        if (face & bit) words += word;
      Line("style", style.name, words);
    }
  }

  void PrintPictures() {
    for (const NamedEntry& picture : ReadEntries(fResources, kPictureList)) {
      const std::string settings = fResources.DataOf(kPictureSettingsType, picture.id);
      ByteReader reader(settings);
      reader.Skip(10);
      const int16_t columns = reader.S16(), lines = reader.S16();
      const bool hasCells = reader.S16() != 0;
      fText += "picture " + std::to_string(picture.id) + " " + Quoted(picture.name);
      // Columns come first, as in the data: 4 columns and 2 lines give " cells 4x2".
      if (hasCells) fText += " cells " + std::to_string(columns) + "x" + std::to_string(lines);
      fText += "\n";
    }
  }

  DatabaseResources& fResources;
  std::string fText;
};

// A comment that a designer has written about an object; its styles don't show.
std::string CommentLine(DatabaseResources& resources, ResType type, int16_t id) {
  const auto comment = resources.Get(kStructureFile, type, id);
  if (!comment) return {};
  ByteReader bytes(comment->data);
  bytes.Skip(4);
  const int32_t length = bytes.S32();
  // The sign is tested before the cast to size_t, which would make a negative length huge, and
  // Expect before the bytes are taken. Either way the object is printed without a comment.
  if (length <= 0 || !bytes.Expect(length, 1)) return {};
  std::string text(bytes.Bytes(static_cast<size_t>(length)));
  // Done ahead of Quoted, which would write each line end as \n; the comment reads as one line
  // with spaces.
  std::ranges::replace(text, '\r', ' ');
  return "  comment " + Quoted(text) + "\n";
}

std::string MethodLines(DatabaseResources& resources) {
  constexpr std::pair<uint8_t, const char*> kWords[] = {
      {8, " noweb"}, {2, " service"}, {4, " wsdl"}};
  constexpr size_t kFlagsPlace = 3;
  std::string text;
  // Has to live as long as `ids`, which only looks into its data.
  const auto ofDatabase = resources.Get(kStructureFile, kDatabaseMethodsType, 0);
  ByteReader ids(ofDatabase ? std::string_view(ofDatabase->data) : std::string_view());
  // The place in the list is the method's number. Ids of 0 or less print nothing but are counted:
  // the ids 0 and 12 give only "method 2".
  for (int number = 1; ids.Left() >= sizeof(int16_t); ++number)
    if (const int16_t id = ids.S16(); id > 0)
      text += "method " + std::to_string(number) + "\n" + CommentLine(resources, "CCHE"_4, id);
  for (const NamedEntry& method : ReadEntries(resources, kMethodList)) {
    text += "method " + Quoted(method.name);
    // The order of kWords, not that of the bits, decides the output: flags of 10 give " noweb
    // service".
    for (const auto& [bit, word] : kWords)
      if (method.rest[kFlagsPlace] & bit) text += word;
    text += "\n" + CommentLine(resources, "CCHE"_4, method.id);
  }
  return text;
}

// The forms of a table, and of its subtables under "2.6", with what they are for.
std::string FormLines(DatabaseResources& resources, const Schema& schema,
                      const TableDefinition& table, const std::string& place) {
  std::string text;
  if (const auto list = resources.Get(kStructureFile, kTableFormsType, table.forms)) {
    constexpr int16_t kLastOnScreen = 2;
    ByteReader bytes(list->data);
    const auto head = bytes.Get<FormListRecord>();
    for (int16_t position = 1; bytes.Left() >= sizeof(FormRecord); ++position) {
      const auto form = bytes.Get<FormRecord>();
      // Positions count from 1, like the two in the head, which go before the form's own usage. A
      // form that is both output and input form shows as "output", and "paper" or "none" is left
      // for forms that are neither.
      const char* const use = position == head.outputForm  ? "output"
                              : position == head.inputForm ? "input"
                              : form.usage > kLastOnScreen ? "paper"
                                                           : "none";
      text += "  form " + place + " " + Quoted(form.name.View()) + " " + use + "\n" +
              CommentLine(resources, "FOHE"_4, form.id);
    }
  }
  // Goes down into subtables of subtables, adding the field's number, counted from 1, to the
  // place: below "2.6", a subtable in field 1 has its forms under "2.6.1".
  for (size_t i = 0; i < table.fields.size(); ++i)
    if (const TableDefinition* subtable = schema.Subtable(table.fields[i]))
      text += FormLines(resources, schema, *subtable, place + "." + std::to_string(i + 1));
  return text;
}

std::string ChoicesOf(DatabaseResources& resources, const FieldDefinition& field) {
  if (!(field.attributes & kFieldHasChoiceList)) return {};
  for (const NamedEntry& list : ReadEntries(resources, kChoiceLists))
    if (list.id == field.choices) return " choices " + Quoted(list.name);
  // The field has a list by its attributes, but no list bears that id; the bare word still tells
  // so.
  return " choices";
}

std::string DesignText(DatabaseResources& resources, const Users& users) {
  std::string text = DesignPrinter(resources).Print() + MethodLines(resources);
  users.ForEachUser([&](int16_t id, const UserRecord& user) {
    if (user.IsDeleted()) return;
    text += "user " + std::to_string(id) + " " + Quoted(user.name.View());
    if (!user.password.IsEmpty()) text += " password";  // nobody can read it
    if (!user.startupMethod.IsEmpty()) text += " method " + Quoted(user.startupMethod.View());
    text += "\n";
  });
  users.ForEachGroup([&](int16_t, const Group& group) {
    text += "group " + Quoted(group.name);
    for (const int16_t member : group.members) {
      const UserRecord* user = users.User(member);
      // A member without a user record appears as a bare number, which can't be mistaken for a
      // name in quotes.
      text += " " + (user ? Quoted(user->name.View()) : std::to_string(member));
    }
    text += "\n";
  });
  return text;
}

// Declared ahead because the two functions call each other: a record has values, and the value of
// a subtable field has records.
std::string RecordText(const RecordView& record);

std::string ValueText(const RecordView::Field& field) {
  const Value value = ReadValue(field.type, field.value);
  switch (field.type) {
    case kAlphaField:
    case kTextField: return QuotedValue(value.text);
    case kPictureField:
    // Only the size of the stored bytes, not the content.
    case kBlobField: return std::to_string(field.value.size()) + " bytes";
    case kSubtableField: {
      // Two subrecords give "{ (1, 2) (3, 4) }", none gives "{ }".
      std::string text = "{";
      for (const RecordView& subrecord : field.subrecords) text += " " + RecordText(subrecord);
      return text + " }";
    }
    default: return WriteDataValue(FieldType(field.type), value);
  }
}

std::string RecordText(const RecordView& record) {
  std::string text;
  for (const RecordView::Field& field : record.fields)
    text += (text.empty() ? "" : ", ") + ValueText(field);
  return "(" + text + ")";
}

// The chiefs' group prints no line at all, group 0 the word alone, and another group its number
// too, as in "design 5".
std::string DesignersLine(int16_t group) {
  if (group == kChiefsGroup) return {};
  return "design" + (group == 0 ? std::string() : " " + std::to_string(group)) + "\n";
}

std::string AccessLine(const SchemaTable& table) {
  std::string words;
  // The same index picks the group and its word, so kAccessWords must keep the order of
  // accessGroups. Rights with group 0 are left out, and a table that has no others gets no line.
  for (size_t right = 0; right < table.accessGroups.size(); ++right)
    if (const int16_t group = table.accessGroups[right])
      words += " " + std::string(kAccessWords[right]) + " " + std::to_string(group);
  return words.empty() ? words : "  access" + words + "\n";
}

}  // namespace

void DumpDatabase(const std::string& path, std::ostream& out) {
  Store store(path, Store::kRead);
  DatabaseResources resources(store);
  Schema schema;
  // A missing resource reaches the schema as an empty string. If Read refuses the structure, the
  // exception comes before anything is written to `out`.
  if (!schema.Read([&](ResType type, int16_t id) {
        const auto resource = resources.Get(kStructureFile, type, id);
        return resource ? resource->data : std::string();
      }))
    throw StorageError(path + ": the structure is damaged");
  Records records(store, schema);
  out << "database " << Quoted(store.Meta("name")) << "\n"
      << DesignersLine(schema.DesignGroup())
      << DesignText(resources, Users(store, Options().scramblingKey));
  for (int table = 1; table <= schema.TableCount(); ++table) {
    const SchemaTable& entry = schema.Table(table);
    out << "table " << table << " " << Quoted(entry.name) << "\n"
        << AccessLine(entry) << CommentLine(resources, "FIHE"_4, static_cast<int16_t>(table));
    for (size_t i = 0; i < entry.fields.fields.size(); ++i) {
      const FieldDefinition& field = entry.fields.fields[i];
      out << "  field " << i + 1 << " " << Quoted(field.name) << " " << NameOfType(field.type)
          << FieldWords(field) << ChoicesOf(resources, field) << "\n";
    }
    out << FormLines(resources, schema, entry.fields, std::to_string(table));
    // The view is a member of a temporary that is gone after this statement, so the record is
    // turned into text within it.
    for (const int32_t record : records.All(table))
      out << record << " " << RecordText(LoadedRecord(records.Load(table, record)).view) << "\n";
  }
}

// Reads no Schema, so it doesn't depend on a structure that DumpDatabase would refuse. The last
// line has the number of rows, by which output that was cut short can be told.
void DumpStoredRows(const std::string& path, std::ostream& out) {
  Store store(path, Store::kRead);
  int64_t count = 0;
  store.ForEachStoredRow([&](const StoredRow& row) {
    ++count;
    out << "stored " << row.table;
    for (const StoredRow::Value& value : row.values) out << " " << StoredText(value);
    out << '\n';
  });
  out << "rows " << count << '\n';
}

std::string DumpResources(Store& store) {
  DatabaseResources resources(store);
  ResFile file;
  for (const DatabaseResources::TypeEntry& type : resources.Map(kStructureFile)) {
    // As many as the map lists for this type, so GetFirst is asked for all of them.
    const auto count = static_cast<int>(type.ids.size());
    for (StoredResource& resource : resources.GetFirst(kStructureFile, type.type, count))
      file.resources.push_back({.type = type.type,
                                .id = resource.id,
                                .name = resource.name,
                                .data = std::move(resource.data)});
  }
  std::string bytes;
  // Any answer but 0 ends in the exception, so a caller doesn't get the bytes of a failed write.
  if (WriteResFiles(file, bytes) != 0)
    throw StorageError("one of the database's resources has more than 16 MB");
  return bytes;
}

}  // namespace zv::server
