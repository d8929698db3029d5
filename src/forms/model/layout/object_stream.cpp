#include "forms/model/layout/object_stream.h"

#include <algorithm>
#include <map>

#include "forms/model/layout/layout_object.h"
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

EntryLimit ReadEntryLimit(ByteReader& chunk, bool isSwapped) {
  EntryLimit limit;
  const uint8_t type = chunk.U8();
  chunk.Skip(1);
  const std::string_view value = chunk.Bytes(sizeof(be80));
  if (value.empty()) return limit;
  if (type == EntryLimit::kReal || type == EntryLimit::kTime) {
    be80 extended;
    std::ranges::copy(value, extended.b);
    if (isSwapped) std::ranges::reverse(extended.b);
    ExtendedsToDoubles(&extended, &limit.number, 1);
    limit.type = static_cast<EntryLimit::Type>(type);
  } else if (type == EntryLimit::kDate) {
    ByteReader numbers(value, isSwapped ? std::endian::little : std::endian::big);
    limit.date = {numbers.S16(), numbers.S16(), numbers.S16()};
    limit.type = EntryLimit::kDate;
  }
  return limit;
}

template <class Object>
std::unique_ptr<LayoutObject> MakeObject() {
  return std::make_unique<Object>();
}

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
  const bool hasStyleSheet = chunk.Left() > kFontChunkSize;
  font.font = chunk.S16();
  font.fontSize = chunk.S16();
  font.alignment = chunk.S16();
  font.face = chunk.S16();
  font.styleSheet = hasStyleSheet ? chunk.S16() : int16_t{-1};
  if (chunk.Left()) font.styleLineHeight = chunk.S16();
}

DisplayAttributes ReadEntryRules(ByteReader& bytes, bool isSwapped) {
  DisplayAttributes entry;
  entry.choiceList = bytes.S16();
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

void ReadEntryAttributes(ByteReader& chunk, ObjectStreamReadState& state) {
  DisplayAttributes& entry = state.entry.emplace(ReadEntryRules(chunk, state.isSwapped));
  entry.defaultValue = chunk.PString();
  entry.filter = chunk.PString();
  if (chunk.Left()) entry.selectsSeveralRows = chunk.U8() != 0;
}

std::vector<PStr<255>> ReadStringList(ByteReader& chunk) {
  constexpr uint32_t kSwappedTag = "#RTS"_4;
  const bool isSwapped = chunk.U32() == kSwappedTag;
  const int16_t stored = chunk.S16(), count = isSwapped ? ReverseBytes(stored) : stored;
  std::vector<PStr<255>> texts;
  for (int16_t n = 0; n < count && chunk.Left(); ++n) texts.emplace_back(chunk.PString());
  return texts;
}

std::unique_ptr<LayoutObject> NewObjectForChunk(int32_t chunkId) {
  const auto found = ObjectChunks().find(chunkId);
  return found == ObjectChunks().end() ? nullptr : found->second();
}

void RegisterObjectChunk(int32_t chunkId, LayoutObjectMaker make) {
  ObjectChunks()[chunkId] = make;
}

}  // namespace zv
