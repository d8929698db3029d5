/*
 * Reads and writes the chunks that describe layout objects in an IFF stream. Drawing, font and
 * entry rules come as chunks of their own: the reading functions gather them in a shared state,
 * and a map from chunk id to maker creates the objects. The writer remembers the last drawing and
 * font it wrote and writes a new chunk only when they change, so WriteFirstStates supplies the
 * starting point. The first error stays in fStatus and stops further writing.
 */
#include "forms/model/layout/object_stream.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <tuple>
#include <utility>

#include "data/assets/style_sheets.h"
#include "forms/model/layout/layout_object.h"
#include "net/protocol/resource_types.h"
#include "platform/base/numbers.h"
#include "toolbox/core/byte_order.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr size_t kDrawChunkSize = 32;  // older ones have numbers in place of colours
constexpr size_t kFontChunkSize = 8;   // without a style sheet

// Stored by mistake in place of white.
int32_t MendColour(int32_t colour) {
  constexpr int32_t kBadWhite = static_cast<int32_t>(0xFFFF00FF), kWhite = 0x00FFFFFF;
  return colour == kBadWhite ? kWhite : colour;
}

Pattern ReadPattern(ByteReader& chunk) {
  Pattern pattern{};
  std::ranges::copy(chunk.Bytes(sizeof pattern.pat), pattern.pat);
  return pattern;
}

// The value always takes the room of an 80-bit number, whatever the type, so the reader ends at
// the same place each time. An unknown type or missing bytes give a limit of no type.
EntryLimit ReadEntryLimit(ByteReader& chunk, bool isSwapped) {
  EntryLimit limit;
  const uint8_t type = chunk.U8();
  chunk.Skip(1);
  const std::string_view value = chunk.Bytes(sizeof(be80));
  if (value.empty()) return limit;
  if (type == EntryLimit::kReal || type == EntryLimit::kTime) {
    be80 extended;
    std::ranges::copy(value, extended.b);
    // These bytes are fetched raw, so a swapped number has to be turned round here before it is
    // converted.
    if (isSwapped) std::ranges::reverse(extended.b);
    ExtendedsToDoubles(&extended, &limit.number, 1);
    limit.type = static_cast<EntryLimit::Type>(type);
  } else if (type == EntryLimit::kDate) {
    ByteReader numbers(value, isSwapped ? std::endian::little : std::endian::big);
    // Braces evaluate from left to right, so the three parts are read in the order in which they
    // are stored.
    limit.date = {numbers.S16(), numbers.S16(), numbers.S16()};
    limit.type = EntryLimit::kDate;
  }
  return limit;
}

void WriteEntryLimit(FieldSink& chunk, const EntryLimit& limit) {
  chunk.Byte(limit.type);
  chunk.Gap(1);
  if (limit.type == EntryLimit::kDate) {
    for (const int16_t part : {limit.date.day, limit.date.month, limit.date.year}) chunk.Word(part);
    // Fills the date's three words up to the size of an 80-bit number, as ReadEntryLimit expects.
    chunk.Gap(sizeof(be80) - 3 * sizeof(int16_t));
    return;
  }
  be80 number{};
  if (limit.type != EntryLimit::kNone) DoublesToExtendeds(&limit.number, &number, 1);
  for (const uint8_t byte : number.b) chunk.Byte(byte);
}

template <class Object>
std::unique_ptr<LayoutObject> MakeObject() {
  return std::make_unique<Object>();
}

// Not const, because RegisterObjectChunk adds to it. As a local static it exists as soon as anyone
// asks for it.
std::map<int32_t, LayoutObjectMaker>& ObjectChunks() {
  static std::map<int32_t, LayoutObjectMaker> makers = {
      {"RECT"_4, MakeObject<RectObject>},    {"RRCT"_4, MakeObject<RoundRectObject>},
      {"OVAL"_4, MakeObject<OvalObject>},    {"LINE"_4, MakeObject<LineObject>},
      {"GRID"_4, MakeObject<MatrixObject>},  {"TEXT"_4, MakeObject<StaticTextObject>},
      {"GRPB"_4, MakeObject<GroupBoxObj>},   {"PICT"_4, MakeObject<ImageObject>},
      {"GRUP"_4, MakeObject<GroupObject>},   {"SPIC"_4, MakeObject<LibraryImageObject>},
      {"MULT"_4, MakeObject<SubFormObject>}, {"FILD"_4, MakeObject<FieldObject>},
      {"VAR "_4, MakeObject<VarObject>},
  };
  return makers;
}

}  // namespace

void ReadDrawState(ByteReader& chunk, ObjectStreamReadState& state) {
  StoredDrawing& drawing = state.drawing;
  // Must be asked before anything is read, as the remaining length is the only sign of the form.
  // Two 8-byte patterns, two words, two 4-byte colours and four single bytes make the 32.
  const bool hasColours = chunk.Left() == kDrawChunkSize;
  drawing.fillPattern = ReadPattern(chunk);
  drawing.penPattern = ReadPattern(chunk);
  drawing.penWidth = chunk.S16();
  drawing.penHeight = chunk.S16();
  if (hasColours) {
    drawing.foreColour = chunk.S32();
    drawing.backColour = chunk.S32();
  } else {
    const int16_t fore = chunk.S16(), back = chunk.S16();
    const ColourPair colours = GetColorByIndex(fore, back);
    drawing.foreColour = colours.foreground;
    drawing.backColour = colours.background;
  }
  drawing.foreColour = MendColour(drawing.foreColour);
  drawing.backColour = MendColour(drawing.backColour);
  drawing.fillPatternIndex = chunk.U8();
  drawing.penPatternIndex = chunk.U8();
  drawing.isHairline = chunk.U8() != 0;
}

void ReadFontState(ByteReader& chunk, ObjectStreamReadState& state) {
  StoredFont& font = state.font;
  // Also taken before the first read: the four words that every chunk has fill exactly 8 bytes, so
  // anything more means a style sheet follows.
  const bool hasStyleSheet = chunk.Left() > kFontChunkSize;
  font.font = chunk.S16();
  font.fontSize = chunk.S16();
  font.alignment = chunk.S16();
  font.face = chunk.S16();
  font.styleSheet = hasStyleSheet ? chunk.S16() : int16_t{-1};
  // If the chunk ends earlier, the line height from the previous font state stays.
  if (chunk.Left()) font.styleLineHeight = chunk.S16();
}

DisplayAttributes ReadEntryRules(ByteReader& bytes, bool isSwapped) {
  DisplayAttributes entry;
  entry.choiceList = bytes.S16();
  // The byte after the list number says whether there is a list; at 0 the number just read is
  // dropped.
  if (bytes.U8() == 0) entry.choiceList = DisplayAttributes::kNoList;
  entry.checksSpelling = bytes.U8() != 0;
  entry.requiredList = bytes.S16();
  entry.isMandatory = bytes.U8() != 0;
  entry.verticalScrollBar = bytes.U8() != 0;
  entry.excludedList = bytes.S16();
  entry.maximum = ReadEntryLimit(bytes, isSwapped);
  entry.minimum = ReadEntryLimit(bytes, isSwapped);
  entry.isEnterable = bytes.U8() != 0;
  bytes.Skip(1);
  return entry;
}

// Replaces the whole entry in the state, so nothing is left over from an earlier chunk. The last
// byte may be missing, and the member then keeps its default.
void ReadEntryAttributes(ByteReader& chunk, ObjectStreamReadState& state) {
  DisplayAttributes& entry = state.entry.emplace(ReadEntryRules(chunk, state.isSwapped));
  entry.defaultValue = chunk.PString();
  entry.filter = chunk.PString();
  if (chunk.Left()) entry.selectsSeveralRows = chunk.U8() != 0;
}

// The tag doubles as a byte order mark: read backwards, it shows that the count must be reversed,
// too. The texts are bytes and need no swapping. A count larger than the data ends with the chunk,
// and a negative one gives an empty list.
std::vector<PStr<255>> ReadStringList(ByteReader& chunk) {
  constexpr uint32_t kSwappedTag = "#RTS"_4;
  const bool isSwapped = chunk.U32() == kSwappedTag;
  const int16_t stored = chunk.S16(), count = isSwapped ? ReverseBytes(stored) : stored;
  std::vector<PStr<255>> texts;
  for (int16_t n = 0; n < count && chunk.Left(); ++n) texts.emplace_back(chunk.PString());
  return texts;
}

// --- Writing ---

ObjectStreamWriter::ObjectStreamWriter(IFFContext& group, Luggage luggage)
    : fGroup(&group), fLuggage(std::move(luggage)) {}

void ObjectStreamWriter::WriteFirstStates() {
  WriteDrawing();
  WriteFont();
}

// The object's own chunks come first, followed by what belongs to it: themes, the name of its
// field or table, and its methods. Names and methods are written only if the luggage has a
// function for them, and a method id of 0 means none.
void ObjectStreamWriter::Write(const LayoutObject& object) {
  object.WriteObjectChunks(*this);
  if (!object.themes.empty()) {
    Chunk("Thm#"_4, [&](FieldSink& chunk) {
      chunk.Long(object.themes.size());
      for (const int32_t theme : object.themes | std::views::reverse) chunk.Long(theme);
    });
  }
  const FormObjectKind kind = object.GetRecordKind();  // subforms name their table
  if (fLuggage.fields && (kind == kFieldObject || kind == kSubformObject))
    WriteChunk(kFieldNameChunk, fLuggage.fields(object));
  if (!fLuggage.methods) return;
  for (const int16_t id : object.GetMethods())
    if (id != 0) WriteChunk(kCodeType, fLuggage.methods(id));
}

void ObjectStreamWriter::WriteChunk(int32_t id, std::string_view data) {
  if (!fStatus)
    fStatus = IFFWriteChunk(*fGroup, id, static_cast<int32_t>(data.size()), data.data());
}

// Puts the members in a group of their own. While they are written, fGroup points to the local
// context, so everything Write does lands inside; it must be set back before that context goes out
// of scope.
void ObjectStreamWriter::WriteMembers(const std::vector<ObjectRef>& members) {
  if (fStatus) return;
  IFFContext nested;
  fStatus = IFFBeginGroup(*fGroup, "FORM"_4, kIFFSizeUnknown, "OBJG"_4, nested);
  if (fStatus) return;
  IFFContext* const outer = std::exchange(fGroup, &nested);
  for (const ObjectRef& member : members) Write(*member);
  fGroup = outer;
  // The group is ended even if a member failed, but the earlier error is the one that is kept.
  const int32_t ended = IFFEndGroup(nested);
  if (!fStatus) fStatus = ended;
}

// The remembered drawing carries over from object to object, also into nested groups, so a row of
// objects that look alike shares one chunk.
void ObjectStreamWriter::UseDrawing(const StoredDrawing& drawing) {
  if (drawing == fDrawing) return;
  fDrawing = drawing;
  WriteDrawing();
}

void ObjectStreamWriter::WriteDrawing() {
  Chunk("DRAW"_4, [this](FieldSink& chunk) {
    chunk.Bits(fDrawing.fillPattern), chunk.Bits(fDrawing.penPattern);
    chunk.Word(fDrawing.penWidth), chunk.Word(fDrawing.penHeight);
    chunk.Long(fDrawing.foreColour), chunk.Long(fDrawing.backColour);
    chunk.Byte(fDrawing.fillPatternIndex), chunk.Byte(fDrawing.penPatternIndex);
    chunk.Byte(fDrawing.isHairline);
    chunk.Gap(1);
  });
}

// Font and size of a style sheet are its own.
void ObjectStreamWriter::UseFont(const StoredFont& font) {
  const auto shared = [](const StoredFont& f) {
    return std::tuple(f.styleSheet, f.face, f.alignment);
  };
  // With a style sheet, font and size are left out of the comparison: two objects of the same
  // sheet that differ only in a stored size of 12 and 14 count as the same.
  const bool isSame =
      shared(font) == shared(fFont) &&
      (font.styleSheet != -1 || (font.font == fFont.font && font.fontSize == fFont.fontSize));
  if (isSame) return;
  const int16_t lineHeight = fFont.styleLineHeight;
  fFont = font;
  // The line height of the passed font is never used: it comes from the style sheet or, without
  // one, stays as it was last written.
  fFont.styleLineHeight =
      font.styleSheet == kNoStyleSheet ? lineHeight : GetStyleSheetFontInfo(font.styleSheet);
  WriteFont();
}

void ObjectStreamWriter::WriteFont() {
  Chunk("FONT"_4, [this](FieldSink& chunk) {
    for (const int16_t part : {fFont.font, fFont.fontSize, fFont.alignment, fFont.face,
                               fFont.styleSheet, fFont.styleLineHeight})
      chunk.Word(part);
  });
}

// The order and the gaps must match ReadEntryRules and ReadEntryAttributes, which read by
// position. The byte after the choice list is the flag that tells them whether there is one.
void ObjectStreamWriter::WriteEntryAttributes(const DisplayAttributes& entry) {
  Chunk("SATT"_4, [&](FieldSink& chunk) {
    chunk.Word(entry.choiceList);
    chunk.Byte(entry.choiceList != DisplayAttributes::kNoList);
    chunk.Byte(entry.checksSpelling);
    chunk.Word(entry.requiredList);
    chunk.Byte(entry.isMandatory);
    chunk.Byte(entry.verticalScrollBar);
    chunk.Word(entry.excludedList);
    WriteEntryLimit(chunk, entry.maximum);
    WriteEntryLimit(chunk, entry.minimum);
    chunk.Byte(entry.isEnterable);
    chunk.Gap(1);
    chunk.Text(entry.defaultValue);
    chunk.Text(entry.filter);
    chunk.Byte(entry.selectsSeveralRows);
    chunk.Byte(entry.filter.Length());
  });
}

// Null for an id that no maker is entered for.
std::unique_ptr<LayoutObject> NewObjectForChunk(int32_t chunkId) {
  const auto found = ObjectChunks().find(chunkId);
  return found == ObjectChunks().end() ? nullptr : found->second();
}

// An id that is already there gets the new maker in place of the old, including the built-in ones.
void RegisterObjectChunk(int32_t chunkId, LayoutObjectMaker make) {
  ObjectChunks()[chunkId] = make;
}

}  // namespace zv
