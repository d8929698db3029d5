/*
 * Writes a list box as a run of chunks and reads such a run back. PutListBox writes the box's
 * head, settings, font and background, then a group of chunks for each column that ends with the
 * column itself. ListBoxReader gets the chunks one by one: until the first background or header
 * they describe the box, afterwards they fill fColumn, which the column chunk completes and moves
 * into the box's members. The order of the chunks is thus part of the format, and the Put
 * functions and their Take counterparts have to change together.
 */
#include "tools/formcomp/stored_list_box.h"

#include <algorithm>
#include <utility>

#include "platform/base/text_encodings.h"
#include "tools/formcomp/stored_parts.h"

namespace zv {
namespace {

constexpr uint8_t kOfProcess = 1, kOfAllProcesses = 2, kNoScope = 10;
constexpr uint16_t kOneRow = 1, kSeveralRows = 3;
constexpr uint16_t kNone = 0xFFFF;  // in place of a list
// As a signed number this is -2, so it reads back as a colour below 0, which OtherWayRound leaves
// alone.
constexpr uint32_t kNoBackground = 0xFFFFFFFE;

// By the numbers that columns have for them.
constexpr int16_t kAlignments[] = {0, 8, 9, 11};
constexpr uint8_t kAlpha = 0, kReal = 1, kText = 2, kPicture = 3, kDate = 4, kBoolean = 6,
                  kLongint = 9, kTime = 11;
// The place in this table is the number stored, so kReal is 3. kText stands here twice: it is
// written as 0, but 2 reads as text too.
constexpr uint8_t kValueTypes[] = {kText, kAlpha, kText, kReal, kDate, kTime, kPicture, kBoolean};

constexpr uint8_t kTypesWithFormats[] = {kDate, kTime, kPicture};  // built-in ones

template <class Number, size_t kCount>
uint8_t NumberIn(const Number (&table)[kCount], Number value) {
  // A value that isn't in the table is found at kCount, which the remainder turns into 0, the
  // first entry. Among the alignments 9 gives 2, and 10 gives 4 % 4 = 0.
  return static_cast<uint8_t>((std::ranges::find(table, value) - table) % kCount);
}

bool ShowsNumbers(const FormItem& column) {
  return column.valueType == kReal || column.valueType == kLongint;
}

// Columns have red in the low byte. Those below 0 stand for the look's.
int32_t OtherWayRound(int32_t colour) {
  // Swaps the outer two of three bytes: 0x112233 becomes 0x332211. Doing it twice gives the colour
  // back, so reading and writing share it.
  return colour < 0 ? colour : (colour & 0xFF) << 16 | (colour & 0xFF00) | colour >> 16;
}

// UTF-16 with the number of units in front and a zero unit behind, which the number leaves out.
// "Hi" takes 4 + 4 + 2 bytes; an empty text is the number alone.
void PutText(ByteWriter& out, std::string_view text) {
  std::u16string unicode;
  TextToUnicode(text, kTextEncodingMacRoman, unicode);
  out.U32(static_cast<uint32_t>(unicode.size()));
  for (const char16_t unit : unicode) out.U16(unit);
  if (!unicode.empty()) out.U16(0);
}

std::string TakeText(ByteReader& bytes) {
  std::u16string unicode;
  // Ok ends the loop when the count promises more than the chunk holds; otherwise a wrong count
  // could keep it going for billions of rounds.
  for (uint32_t left = bytes.U32(); left > 0 && bytes.Ok(); --left) unicode += bytes.U16();
  if (!unicode.empty()) bytes.Skip(2);
  std::string text;
  TextFromUnicode(unicode, kTextEncodingMacRoman, text);
  return text;
}

void PutVariable(ByteWriter& out, const FormItem& item) {
  PutText(out, item.variable);
  out.U8(item.isInterprocess ? kOfAllProcesses : kOfProcess);
}

void TakeVariable(ByteReader& bytes, FormItem& item) {
  item.variable = TakeText(bytes);
  item.isInterprocess = bytes.U8() == kOfAllProcesses;
}

void PutFont(ByteWriter& stream, const FormItem& item) {
  PutChunk(stream, "GFON"_4, [&](ByteWriter& out) {
    out.U16(static_cast<uint16_t>(item.font.sheet));
    out.U16(static_cast<uint16_t>(item.font.font));
    out.U16(static_cast<uint16_t>(item.font.size));
    out.U8(static_cast<uint8_t>(item.font.face));
    out.U8(NumberIn(kAlignments, item.alignment));
    out.U32(static_cast<uint32_t>(OtherWayRound(item.colour)));
  });
}

void TakeFont(ByteReader& chunk, FormItem& item) {
  // The sheet comes first in the chunk but last among the members, and initialisers are evaluated
  // in the members' order. So it has to be read beforehand.
  const int16_t sheet = chunk.S16();
  item.font = {.font = chunk.S16(), .size = chunk.S16(), .face = chunk.U8(), .sheet = sheet};
  // The remainder keeps any stored number inside the table.
  item.alignment = kAlignments[chunk.U8() % std::size(kAlignments)];
  item.colour = OtherWayRound(chunk.S32());
}

// Behind even rows, and odd ones.
void PutBackground(ByteWriter& stream, const FormItem& item) {
  const auto stored = [](int32_t colour) {
    return colour < 0 ? kNoBackground : static_cast<uint32_t>(OtherWayRound(colour));
  };
  // Without a second colour, even rows get the same as odd ones.
  const int32_t even = item.secondBackground < 0 ? item.background : item.secondBackground;
  PutChunk(stream, "GCLR"_4,
           [&](ByteWriter& out) { out.U32(stored(even)), out.U32(stored(item.background)); });
}

void TakeBackground(ByteReader& chunk, FormItem& item) {
  const int32_t even = OtherWayRound(chunk.S32());
  item.background = OtherWayRound(chunk.S32());
  // Two equal colours mean that there is no second one, as PutBackground writes it.
  if (even != item.background) item.secondBackground = even;
}

// ListBoxReader::Begin reads this back from the name on, since ReadItem has taken the frame by
// then.
void PutHead(ByteWriter& out, const FormItem& box, int16_t look) {
  PutFrame(out, box.frame);
  out.PString(box.name);
  out.U16(static_cast<uint16_t>(look));
  out.U16(static_cast<uint16_t>(box.border));
  out.U8(box.resizeFlags);
  out.U8(0);
  PutVariable(out, box);
  out.U8((box.focus & kIsDragged) != 0);
  out.U8((box.focus & kTakesDrops) != 0);
  out.U8(0);
  PutEvents(out, box.events);
  out.U16(static_cast<uint16_t>(box.methodId));
  out.U8(box.isHidden);
  out.U32(0);
}

void PutSettings(ByteWriter& out, const FormItem& box) {
  out.U32(static_cast<uint32_t>(box.members.size()));
  // Rows and header get the same height; TakeSettings keeps the first and skips the second.
  for (int rowsAndHeader = 0; rowsAndHeader < 2; ++rowsAndHeader)
    out.U16(static_cast<uint16_t>(box.rowHeight));
  out.U8(!box.hidesHeaders);
  out.U8(box.horizontalScrollBar);
  out.U8(box.verticalScrollBar);
  out.U8(0);
  out.U8(!box.keepsOrder);  // a click in a header sorts
  out.U16(box.selectsSeveral ? kSeveralRows : kOneRow);
  out.U8((box.lines & kRowLines) != 0), out.U8((box.lines & kColumnLines) != 0);
  // Both directions get the one colour that a box has, and again only the first is read back.
  for (int direction = 0; direction < 2; ++direction)
    out.U32(static_cast<uint32_t>(OtherWayRound(box.lineColour)));
  out.U8(box.hasMovableRows);
  for (const std::string& array : box.rowArrays) PutText(out, array);
  out.U32(static_cast<uint32_t>(box.lockedColumns));
  out.U8(1);  // font and colours follow
}

void TakeSettings(ByteReader& chunk, FormItem& box) {
  // The number of columns isn't needed, as each column chunk adds its own member.
  chunk.Skip(4);
  box.rowHeight = chunk.S16();
  chunk.Skip(2);
  box.hidesHeaders = chunk.U8() == 0;
  box.horizontalScrollBar = chunk.U8();
  box.verticalScrollBar = chunk.U8();
  chunk.Skip(1);
  box.keepsOrder = chunk.U8() == 0;
  box.selectsSeveral = chunk.U16() == kSeveralRows;
  const bool hasRowLines = chunk.U8() != 0, hasColumnLines = chunk.U8() != 0;
  box.lines =
      static_cast<uint8_t>((hasRowLines ? kRowLines : 0) | (hasColumnLines ? kColumnLines : 0));
  box.lineColour = OtherWayRound(chunk.S32());
  chunk.Skip(4);
  // The chunk may end here or at either check below. Reading on regardless would go past its end,
  // and ReadGroup would call the form damaged.
  box.hasMovableRows = chunk.Left() && chunk.U8() != 0;
  if (chunk.Left()) {
    for (std::string& array : box.rowArrays) array = TakeText(chunk);
  }
  if (chunk.Left()) box.lockedColumns = static_cast<int16_t>(chunk.S32());
}

// Without a picture or a tip. It and its variable are called after the column.
void PutHeader(ByteWriter& out, const FormItem& column) {
  constexpr size_t kLongestName = 31;
  // With "h_" in front, 29 characters of the column's name are left at most.
  const std::string name = ("h_" + column.name).substr(0, kLongestName);
  PutText(out, name);
  PutText(out, name);
  out.U8(kOfProcess);
  PutText(out, column.header);
  out.U8(0);
  out.U8(1), out.U8(1);
  PutText(out, "");
  out.U8(kNoScope);
  out.Zeros(6);
}

void PutFormat(ByteWriter& out, const FormItem& column) {
  // Formats of numbers have a text of their own, so one of the two is empty. TakeFormat takes
  // whichever isn't.
  PutText(out, ShowsNumbers(column) ? "" : column.text);
  PutText(out, ShowsNumbers(column) ? column.text : "");
  // Date, time and picture have a byte each, in this order. A time column puts its format into the
  // second, and the others get the default of a new FormItem.
  for (const uint8_t type : kTypesWithFormats)
    out.U8(column.valueType == type ? column.builtInFormat : FormItem().builtInFormat);
  constexpr uint8_t kAsTexts = 1, kAsCheckBox = 2;
  out.U8(column.trueText.empty() && column.falseText.empty() ? kAsCheckBox : kAsTexts);
  PutText(out, column.trueText);
  PutText(out, column.falseText);
  PutText(out, "");
}

void PutColumnItself(ByteWriter& out, const FormItem& column, const FormItem& box) {
  const ItemEntryRules rules = column.rules.value_or(ItemEntryRules());
  PutText(out, column.name);
  out.U8(!column.isHidden);
  // The plus makes ints of the narrower limits, because a list in braces needs elements of one
  // type.
  for (const int width : {column.frame.width, +column.minimumWidth, +column.maximumWidth})
    out.U16(static_cast<uint16_t>(width));
  out.U8(1);  // the user may change its width
  // A column can be entered only if its box can be, too.
  out.U8(rules.isEnterable && box.IsEnterable());
  PutText(out, rules.filter);
  out.U16(rules.choiceList ? static_cast<uint16_t>(rules.choiceList) : kNone);
  out.U16(kNone), out.U16(kNone);
  PutEvents(out, column.events);
  out.U16(static_cast<uint16_t>(column.methodId));
  out.U8(1);  // numbers show as texts
}

void TakeColumnItself(ByteReader& chunk, FormItem& column) {
  column.kind = FindItemKind("column");
  column.name = TakeText(chunk);
  column.isHidden = chunk.U8() == 0;
  column.frame.width = chunk.S16();
  column.minimumWidth = chunk.S16();
  column.maximumWidth = chunk.S16();
  chunk.Skip(1);
  ItemEntryRules& rules = column.rules.emplace();
  rules.isEnterable = chunk.U8();
  if (!chunk.Left()) return;
  rules.filter = TakeText(chunk);
  // No list is stored as 0xFFFF, which reads as -1 and becomes 0 again here.
  rules.choiceList = std::max<int16_t>(chunk.S16(), 0);
  chunk.Skip(4);
  if (!chunk.Left()) return;
  column.events = TakeEvents(chunk);
  column.methodId = chunk.S16();
}

// Headers stand as the values below them do. Those of numbers, dates and times stand right.
FormItem HeaderOf(const FormItem& column, const FormItem& box) {
  constexpr int16_t kLeft = 8, kRight = 9;
  const bool standsRight =
      ShowsNumbers(column) || column.valueType == kDate || column.valueType == kTime;
  // The copy of the box supplies font and colour; only the alignment follows the column. With
  // alignment 0, a date column's header gets 9 and a text column's gets 8.
  FormItem header = box;
  header.alignment = column.alignment != 0 ? column.alignment : standsRight ? kRight : kLeft;
  return header;
}

// The header's font comes first because the reader puts both fonts into fColumn, where the
// column's own must be the one that stays. The format comes before the value type, for which
// TakeFormat keeps its bytes, and the column chunk closes the group.
void PutColumn(ByteWriter& stream, const FormItem& column, const FormItem& box) {
  PutFont(stream, HeaderOf(column, box));
  PutChunk(stream, "GHDR"_4, [&](ByteWriter& out) { PutHeader(out, column); });
  PutFont(stream, column);
  PutChunk(stream, "GFOR"_4, [&](ByteWriter& out) { PutFormat(out, column); });
  const bool isColoured = column.background >= 0 || column.secondBackground >= 0;
  // A column without any colour is written with the box's colours, so it has them as its own when
  // read back.
  PutBackground(stream, isColoured ? column : box);
  PutChunk(stream, "GVDT"_4, [&](ByteWriter& out) {
    PutVariable(out, column);
    // The table has no entry for kLongint, so whole numbers are stored as kReal and come back as
    // that.
    out.U8(NumberIn(kValueTypes, ShowsNumbers(column) ? kReal : column.valueType));
  });
  PutChunk(stream, kColumnChunk, [&](ByteWriter& out) { PutColumnItself(out, column, box); });
}

}  // namespace

void PutListBox(ByteWriter& stream, const FormItem& box, int16_t look) {
  PutChunk(stream, kListBoxChunk, [&](ByteWriter& out) { PutHead(out, box, look); });
  PutChunk(stream, "GRID"_4, [&](ByteWriter& out) { PutSettings(out, box); });
  PutFont(stream, box);
  PutBackground(stream, box);
  for (const FormItem& column : box.members) PutColumn(stream, column, box);
}

// Starts from a clean state, or fBoxIsRead and parts of a column from an earlier list box would
// reach this one.
void ListBoxReader::Begin(ByteReader& chunk, FormItem& box) {
  *this = {};
  box.name = chunk.PString();
  chunk.Skip(2);
  box.border = chunk.S16();
  box.resizeFlags = chunk.U8();
  chunk.Skip(1);
  TakeVariable(chunk, box);
  if (chunk.U8()) box.focus |= kIsDragged;
  if (chunk.U8()) box.focus |= kTakesDrops;
  chunk.Skip(1);
  box.events = TakeEvents(chunk);
  box.methodId = chunk.S16();
  box.isHidden = chunk.Left() && chunk.U8();
}

void ListBoxReader::TakeFormat(ByteReader& chunk) {
  fColumn.text = TakeText(chunk);
  const std::string ofNumbers = TakeText(chunk);
  if (fColumn.text.empty()) fColumn.text = ofNumbers;
  // Which of the three applies depends on the value type, which only the later GVDT chunk tells.
  // So all are kept until then.
  for (uint8_t& format : fBuiltInFormats) format = chunk.U8();
  chunk.Skip(1);
  fColumn.trueText = TakeText(chunk);
  fColumn.falseText = TakeText(chunk);
}

bool ListBoxReader::ReadChunk(uint32_t id, ByteReader& chunk, FormItem& box) {
  switch (id) {
    case "GRID"_4:
      if (fBoxIsRead) return false;  // a matrix behind it
      TakeSettings(chunk, box);
      break;
    case "GFON"_4: TakeFont(chunk, fBoxIsRead ? fColumn : box); break;
    // The exchange gives the old value: the first background goes to the box and ends its part,
    // and later ones go to the column.
    case "GCLR"_4: TakeBackground(chunk, std::exchange(fBoxIsRead, true) ? fColumn : box); break;
    case "GHDR"_4:
      // A header begins the columns even if the box had no background chunk. Otherwise the
      // column's font would overwrite the box's.
      fBoxIsRead = true;
      TakeText(chunk), TakeText(chunk), chunk.Skip(1);
      fColumn.header = TakeText(chunk);
      break;
    case "GFOR"_4: TakeFormat(chunk); break;
    case "GVDT"_4:
      TakeVariable(chunk, fColumn);
      // Without a number the column holds text, entry 0.
      fColumn.valueType = kValueTypes[chunk.Left() ? chunk.U8() % std::size(kValueTypes) : 0];
      for (size_t i = 0; i < fBuiltInFormats.size(); ++i)
        if (fColumn.valueType == kTypesWithFormats[i]) fColumn.builtInFormat = fBuiltInFormats[i];
      break;
    case kColumnChunk:
      TakeColumnItself(chunk, fColumn);
      // Leaves an empty fColumn behind, so that a column that lacks a chunk doesn't inherit from
      // the one before.
      box.members.push_back(std::exchange(fColumn, {}));
      break;
    default: return false;
  }
  return true;
}

}  // namespace zv
