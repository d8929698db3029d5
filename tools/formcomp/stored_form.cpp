/*
 * Reads a stored form, a nest of chunks that each have an id, a size and data, into a
 * FormDescription. ReadGroup walks the chunks and ReadChunk hands each to the method that knows
 * its layout. Some chunks describe no object but change the reader's state: drawing and font hold
 * for the objects behind them, entry rules wait for the next field or variable, and PAGE gathers
 * the objects before it into a page. The order of the chunks therefore carries meaning, and a
 * reader serves one form. Data in the compact format goes to ReadCompactForm instead.
 */
#include "tools/formcomp/stored_form.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "data/assets/compact_element.h"
#include "tools/formcomp/compact_form.h"
#include "tools/formcomp/stored_list_box.h"
#include "tools/formcomp/stored_parts.h"

namespace zv {
namespace {

// Bounds the recursion of ReadGroup, whose depth the data decides. The outermost group counts as
// 1, so the 64th level throws.
constexpr int kMaxNesting = 63;

class StoredFormReader {
 public:
  FormDescription Read(ByteReader bytes);

 private:
  void ReadGroup(ByteReader& group, std::vector<FormItem>& items);
  void ReadChunk(uint32_t id, ByteReader& chunk, std::vector<FormItem>& items);

  void ReadFlags(ByteReader& chunk);
  void ReadDrawing(ByteReader& chunk);
  void ReadFont(ByteReader& chunk);
  void ReadEntryRules(ByteReader& chunk);
  void ReadChoices(ByteReader& chunk, FormItem& item);

  FormItem ReadItem(uint32_t id, ByteReader& chunk);
  void ReadShape(ByteReader& chunk, FormItem& item);
  void ReadMatrix(ByteReader& chunk, FormItem& item);
  void ReadText(ByteReader& chunk, FormItem& item);
  void ReadPicture(ByteReader& chunk, FormItem& item);
  void ReadLibraryPicture(ByteReader& chunk, FormItem& item);
  void ReadSubform(ByteReader& chunk, FormItem& item);
  void ReadControl(ByteReader& chunk, FormItem& item);
  void ReadVariable(ByteReader& chunk, FormItem& item);
  void ReadField(ByteReader& chunk, FormItem& item);

  FormDescription fForm;
  size_t fPage = 0;
  int fNesting = 0;
  FormItem fState;  // drawing and font, which hold until they change
  // From the last SATT chunk, until ReadControl takes them for a field or variable.
  std::optional<ItemEntryRules> fRules;
  bool fSelectsSeveral = false;
  ListBoxReader fListBox;
};

// 0: the usual one.
int16_t TakeLookNumber(ByteReader& chunk) {
  constexpr int32_t kUsual = 6, kLast = 7;
  const int32_t look = chunk.S32();
  // What is below 1 or above 7 becomes 0, as 6 does; 3 stays 3.
  return look > 0 && look != kUsual && look <= kLast ? static_cast<int16_t>(look) : int16_t{0};
}

// An object that names the form's own look gets 0: look 3 in a form of look 3 becomes 0, but stays
// 3 in a form of look 2. As ReadFlags sets the form's look, FLAG has to come before the objects.
void TakeLook(ByteReader& chunk, FormItem& item, int16_t lookOfForm) {
  const int16_t look = TakeLookNumber(chunk);
  item.look = look == lookOfForm ? int16_t{0} : look;
  item.border = chunk.S16();
}

void TakeLayerFlags(ByteReader& chunk, FormItem& item) {
  chunk.Skip(2);
  item.isHidden = chunk.U8();
  item.isForUsers = chunk.U8();
}

FormDescription StoredFormReader::Read(ByteReader bytes) {
  if (bytes.U32() != "FORM"_4) throw std::runtime_error("this is no form");
  ByteReader group = bytes.Block(bytes.U32());
  fForm.pages.clear();
  std::vector<FormItem> items;
  ReadGroup(group, items);
  // Objects reach the form only through PAGE chunks, of which it needs at least two.
  if (!bytes.Ok() || fForm.pages.size() < 2) throw std::runtime_error("the form is damaged");
  return std::move(fForm);
}

void StoredFormReader::ReadGroup(ByteReader& group, std::vector<FormItem>& items) {
  if (++fNesting > kMaxNesting) throw std::runtime_error("the form is damaged");
  group.Skip(4);  // its type
  while (group.Left() && group.Ok()) {
    const uint32_t id = group.U32(), size = group.U32();
    ByteReader chunk = group.Block(size);
    // An odd chunk is followed by a byte that its size leaves out: one of 7 bytes takes up 8. The
    // last in a group may lack it.
    if (size % 2 && group.Left()) group.Skip(1);
    // A group inside belongs to the object read just before it, and its objects become that
    // object's members.
    if (id == "FORM"_4 && !items.empty())
      ReadGroup(chunk, items.back().members);
    else
      ReadChunk(id, chunk, items);
    // One check here covers the reads beyond the end in all the methods below, which therefore
    // don't test for it after each value. Bytes left unread are no error.
    if (!chunk.Ok()) throw std::runtime_error("the form is damaged");
  }
  --fNesting;
}

void StoredFormReader::ReadChunk(uint32_t id, ByteReader& chunk, std::vector<FormItem>& items) {
  // No null check is needed, since ReadItem throws rather than return an object without a kind.
  const bool followsListBox = !items.empty() && items.back().kind->chunk == kListBoxChunk;
  // The list box reader is asked first, as GRID behind a list box holds its settings and elsewhere
  // is a matrix. What it doesn't know it leaves to the switch.
  if (followsListBox && fListBox.ReadChunk(id, chunk, items.back())) return;
  switch (id) {
    case "Vers"_4:
    case "KhPr"_4:
    case "Layr"_4:
    case "Nam#"_4:
    case "PAG#"_4: return;
    case "Thm#"_4:
      if (!items.empty()) items.back().themes = chunk.Rest();
      return;
    case "FLAG"_4: return ReadFlags(chunk);
    case "DRAW"_4: return ReadDrawing(chunk);
    case "FONT"_4: return ReadFont(chunk);
    case "SATT"_4: return ReadEntryRules(chunk);
    case "DfSt"_4:
      if (items.empty()) return;
      // One id with two layouts: raw settings behind an area, a counted list of texts behind other
      // objects.
      if (items.back().kind->word == "area")
        items.back().areaSettings = chunk.Rest();
      else
        ReadChoices(chunk, items.back());
      return;
    // The page's objects came before this chunk. The exchange also empties the list for the next
    // page.
    case "PAGE"_4: fForm.pages.push_back(std::exchange(items, {})); return;
    default: items.push_back(ReadItem(id, chunk));
  }
}

void StoredFormReader::ReadFlags(ByteReader& chunk) {
  FormSize& size = fForm.size;
  chunk.Skip(5);
  for (int16_t* const value : {&size.minimumWidth, &size.maximumWidth, &size.minimumHeight,
                               &size.maximumHeight, &size.width, &size.height})
    *value = chunk.S16();
  size.isResizable = chunk.U8() != 0;
  chunk.Skip(2);
  size.object = chunk.PString();
  fForm.title = chunk.PString();
  fForm.look = TakeLookNumber(chunk);
  chunk.Skip(2);
  fForm.inheritedForm = chunk.PString();
  // A chunk may end before the events, which then stay as they are.
  if (chunk.Left() > 0) fForm.events = TakeEvents(chunk);
}

void StoredFormReader::ReadDrawing(ByteReader& chunk) {
  chunk.Skip(16);
  fState.penWidth = chunk.S16();
  chunk.Skip(2);
  fState.colour = chunk.S32();
  fState.background = chunk.S32();
  fState.fillPattern = chunk.U8();
  // The width counts only if this byte isn't 0, so a stored width of 2 can still mean no pen.
  if (chunk.U8() == 0) fState.penWidth = 0;
}

void StoredFormReader::ReadFont(ByteReader& chunk) {
  fState.font.font = chunk.S16();
  fState.font.size = chunk.S16();
  fState.alignment = chunk.S16();
  fState.font.face = chunk.S16();
  // A shorter chunk names no sheet. The -1 then replaces what an earlier FONT chunk left in
  // fState.
  fState.font.sheet = chunk.Left() ? chunk.S16() : int16_t{-1};
}

// The object these belong to hasn't been read yet, so they wait in fRules. A second SATT before it
// replaces the first.
void StoredFormReader::ReadEntryRules(ByteReader& chunk) {
  ItemEntryRules& rules = fRules.emplace(TakeEntryRules(chunk));
  rules.defaultValue = chunk.PString();
  rules.filter = chunk.PString();
  fSelectsSeveral = chunk.Left() && chunk.U8() != 0;
}

void StoredFormReader::ReadChoices(ByteReader& chunk, FormItem& item) {
  // Set even if no choice follows, so that an empty list differs from none.
  item.choices.emplace();
  chunk.Skip(4);
  for (int count = chunk.S16(); count > 0 && chunk.Ok(); --count)
    item.choices->emplace_back(chunk.PString());
}

FormItem StoredFormReader::ReadItem(uint32_t id, ByteReader& chunk) {
  // Starts from the drawing and font in force. The method for the chunk then overrides what the
  // object says for itself, as ReadText does with the colours.
  FormItem item = fState;
  item.frame = TakeFrame(chunk);
  item.kind = FindItemKind(id, 0);
  switch (id) {
    case "TEXT"_4:
    case "GRPB"_4: ReadText(chunk, item); break;
    case "GRID"_4: ReadMatrix(chunk, item); break;
    case "PICT"_4: ReadPicture(chunk, item); break;
    case "SPIC"_4: ReadLibraryPicture(chunk, item); break;
    case "MULT"_4: ReadSubform(chunk, item); break;
    case "VAR "_4: ReadVariable(chunk, item); break;
    case kListBoxChunk: fListBox.Begin(chunk, item); break;
    case "FILD"_4: ReadField(chunk, item); break;
    default: ReadShape(chunk, item); break;
  }
  // Checked only now because ReadVariable looks the kind up again by its type. Columns are refused
  // since they belong inside a list box, whose reader makes them itself.
  if (!item.kind || item.kind->IsColumn())
    throw std::runtime_error("the form has an object that no source can describe");
  return item;
}

void StoredFormReader::ReadShape(ByteReader& chunk, FormItem& item) {
  item.name = chunk.PString();
  TakeLook(chunk, item, fForm.look);
  item.resizeFlags = chunk.U8();
  TakeLayerFlags(chunk, item);
}

void StoredFormReader::ReadMatrix(ByteReader& chunk, FormItem& item) {
  item.name = chunk.PString();
  TakeLook(chunk, item, fForm.look);
  item.resizeFlags = chunk.U8();
  chunk.Skip(4);  // rows and columns
  TakeLayerFlags(chunk, item);
}

void StoredFormReader::ReadText(ByteReader& chunk, FormItem& item) {
  chunk.Skip(9);
  item.text = chunk.Bytes(chunk.U32());
  item.name = chunk.PString();
  item.resizeFlags = chunk.U8();
  item.colour = chunk.S32();
  item.background = chunk.S32();
  TakeLook(chunk, item, fForm.look);
  TakeLayerFlags(chunk, item);
}

void TakePictureOptions(ByteReader& chunk, FormItem& item, int16_t lookOfForm) {
  item.isTransparent = chunk.U8();
  item.resizeFlags = chunk.U8();
  chunk.Skip(1);
  TakeLook(chunk, item, lookOfForm);
  TakeLayerFlags(chunk, item);
}

void StoredFormReader::ReadPicture(ByteReader& chunk, FormItem& item) {
  item.picture = chunk.Bytes(chunk.U32());
  item.name = chunk.PString();
  TakePictureOptions(chunk, item, fForm.look);
}

void StoredFormReader::ReadLibraryPicture(ByteReader& chunk, FormItem& item) {
  item.libraryPicture = chunk.S16();
  // Read only to get past it, as its length stands in the data.
  chunk.PString();
  item.name = chunk.PString();
  TakePictureOptions(chunk, item, fForm.look);
}

void StoredFormReader::ReadSubform(ByteReader& chunk, FormItem& item) {
  item.name = chunk.PString();
  TakeLook(chunk, item, fForm.look);
  constexpr uint8_t kPrinting = 0xE0, kEnterable = 0x10;
  const uint8_t options = chunk.U8();
  item.printing = options & kPrinting;
  // A byte of 0xF0 gives printing 0xE0 and no rules; 0x40 gives printing 0x40 and rules that
  // forbid entry.
  if (!(options & kEnterable)) item.rules = ItemEntryRules{.isEnterable = false};
  chunk.Skip(1);
  // Stored with its sign turned: -5 means table 5. In ReadField the number stands as it is.
  item.table = static_cast<int16_t>(-chunk.S16());
  item.detailForm = chunk.PString();
  item.listForm = chunk.PString();
  item.resizeFlags = chunk.U8();
  chunk.Skip(6);
  item.isHidden = chunk.U8();
  item.isForUsers = chunk.Left() && chunk.U8();
}

void StoredFormReader::ReadControl(ByteReader& chunk, FormItem& item) {
  // Taken out of the reader rather than copied, or the next control without a SATT chunk would get
  // them as well.
  item.rules = std::exchange(fRules, {});
  item.selectsSeveral = std::exchange(fSelectsSeveral, false);
  item.checksSpelling = chunk.U8();
  item.grows = chunk.U8() == 0;
  chunk.Skip(2);
  item.tip = chunk.S16();
  item.methodId = chunk.S16();
  item.text = chunk.PString();
  // The text and its length byte fill an even number of bytes: "Yes" takes 4, while "OK" takes 3
  // and has a byte behind it.
  if (item.text.size() % 2 == 0) chunk.Skip(1);
}

// What fields and variables have behind the name.
void TakeControlOptions(ByteReader& chunk, FormItem& item) {
  chunk.Skip(4);  // the first events, which come again
  item.focus = chunk.U8();
  item.resizeFlags = chunk.U8();
  item.verticalScrollBar = chunk.U8();
  item.tipList = chunk.S16();
  item.tipItem = chunk.S16();
  item.isTransparent = chunk.U8();
  chunk.Skip(4);
}

void StoredFormReader::ReadVariable(ByteReader& chunk, FormItem& item) {
  ReadControl(chunk, item);
  // The name has a block of its own, so whatever the text in it leaves unused is passed over.
  ByteReader name = chunk.Block(chunk.U8());
  item.variable = name.PString();
  const uint32_t type = chunk.U32();
  // Only the low byte selects the kind: 0x0103 finds the same one as 3.
  item.kind = FindItemKind("VAR "_4, static_cast<uint8_t>(type));
  item.action = static_cast<uint8_t>(chunk.U32());
  item.isInterprocess = chunk.U8();
  chunk.Skip(5);
  item.shortcut.character = chunk.U8();
  item.shortcut.keyCode = chunk.U8();
  item.shortcut.modifiers = chunk.U16();
  TakeLook(chunk, item, fForm.look);
  item.name = chunk.PString();
  TakeControlOptions(chunk, item);
  chunk.Skip(2);
  item.horizontalScrollBar = chunk.U8();
  chunk.Skip(1);
  item.events = TakeEvents(chunk);
  chunk.Skip(1);
  item.hasThreeStates = chunk.U8();
  item.isHidden = chunk.U8();
  item.isForUsers = chunk.U8();
  item.autoDrag = chunk.U8();
  item.autoDrop = chunk.U8();
  item.valueType = chunk.U8();
}

void StoredFormReader::ReadField(ByteReader& chunk, FormItem& item) {
  ReadControl(chunk, item);
  // Overrides what ReadControl has just set, so it must stay behind that call.
  item.grows = false;  // as the field's type has it
  item.field = chunk.S16();
  item.table = chunk.S16();
  chunk.Skip(2);
  TakeLook(chunk, item, fForm.look);
  item.name = chunk.PString();
  TakeControlOptions(chunk, item);
  item.horizontalScrollBar = chunk.U8();
  chunk.Skip(1);
  item.events = TakeEvents(chunk);
  chunk.Skip(1);
  item.isHidden = chunk.U8();
  item.isForUsers = chunk.U8();
  item.autoDrag = chunk.U8();
  item.autoDrop = chunk.U8();
}

}  // namespace

// Each form gets a new reader, so no font, rules or list box state carries over from another.
FormDescription ReadStoredForm(std::string_view data) {
  return IsCompactForm(data) ? ReadCompactForm(data) : StoredFormReader().Read(ByteReader(data));
}

}  // namespace zv
