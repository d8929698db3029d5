#include "forms/grid/grid_chunks.h"

#include <string>
#include <utility>

#include "forms/model/layout/object_stream.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr int16_t kHeaderFontSize = 11;
constexpr int32_t kBlack = 0;
constexpr char kAllProcessesMark = '\xD7';  // a lozenge
constexpr uint8_t kSeveralRows = 3;

GridFont UsualFont() { return {.colour = kBlack}; }
GridFont UsualHeaderFont() { return {.size = kHeaderFontSize, .colour = kBlack}; }

uint8_t ScopeOf(uint8_t stored) {
  return stored == kInterprocessScope ? kInterprocessScope : kProcessScope;
}

GridFont ReadFont(ByteReader& chunk) {
  GridFont font;
  font.styleSheet = chunk.S16();
  font.font = chunk.S16();
  font.size = chunk.S16();
  font.face = chunk.U8();
  const uint8_t justification = chunk.U8();
  if (justification <= static_cast<uint8_t>(GridJustification::kCentre))
    font.justification = static_cast<GridJustification>(justification);
  font.colour = chunk.S32();
  return font;
}

GridColours ReadColours(ByteReader& chunk) {
  GridColours colours;
  colours.even = chunk.S32();
  colours.odd = chunk.S32();
  return colours;
}

GridFormat ReadFormat(ByteReader& chunk) {
  GridFormat format;
  format.text = ReadUniText(chunk);
  format.number = ReadUniText(chunk);
  format.date = chunk.U8();
  format.time = chunk.U8();
  format.picture = chunk.U8();
  format.booleans = static_cast<GridBooleans>(chunk.U8());
  format.trueText = ReadUniText(chunk);
  format.falseText = ReadUniText(chunk);
  if (chunk.Left()) format.checkBoxTitle = ReadUniText(chunk);
  return format;
}

VariableRef ReadPictureVariable(PView name, uint8_t scope) {
  VariableRef variable;
  if (scope == kProcessScope || scope == kInterprocessScope) {
    variable.name = SafeVariableName(name);
    variable.scope = scope;
  }
  return variable;
}

GridHeader ReadHeader(ByteReader& chunk) {
  GridHeader header;
  header.name = ReadUniText(chunk);
  header.variable = ReadScopedVariable(chunk);
  header.title = ReadUniText(chunk);
  chunk.Skip(1);
  header.isPictureAtRight = chunk.U8() == 2;
  if (!chunk.Left()) return header;
  header.pictureSource = static_cast<GridHeader::PictureSource>(chunk.U8());
  header.pictureName = ReadUniText(chunk);
  const uint8_t scope = chunk.U8();
  if (header.pictureSource == GridHeader::kVariable)
    header.pictureVariable = ReadPictureVariable(header.pictureName, scope);
  if (!chunk.Left()) return header;
  header.helpTip = {.tip = chunk.S16(), .stringList = chunk.S16(), .stringItem = chunk.S16()};
  return header;
}

void ReadColumn(ByteReader& chunk, GridColumn& column) {
  column.name = ReadUniText(chunk);
  column.isVisible = chunk.U8() != 0;
  column.width = std::clamp<int16_t>(chunk.S16(), 0, kWidestGridColumn);
  column.minimumWidth = chunk.S16();
  column.maximumWidth = chunk.S16();
  column.isResizable = chunk.U8() != 0;
  column.isEnterable = chunk.U8() != 0;
  if (!chunk.Left()) return;
  column.filter = ReadUniText(chunk);
  column.choiceList = chunk.S16();
  column.requiredList = chunk.S16();
  column.excludedList = chunk.S16();
  if (!chunk.Left()) return;
  constexpr uint32_t kMaskSize = 8;
  if (chunk.U32() != kMaskSize) return chunk.Fail();
  const uint64_t low = chunk.U32();
  column.eventMask = low | uint64_t{chunk.U32()} << 32;
  column.objectMethod = chunk.S16();
  if (chunk.Left()) column.showsNumbersAsCheckBoxes = chunk.U8() == 2;
}

}  // namespace

PStr<255> ReadUniText(ByteReader& chunk) {
  const uint32_t count = chunk.U32();
  if (count == 0 || !chunk.Expect(int64_t{count} + 1, sizeof(char16_t))) return {};
  std::u16string units(count, 0);
  for (char16_t& unit : units) unit = chunk.U16();
  chunk.Skip(sizeof(char16_t));
  PStr<255> text;
  VText(std::u16string_view(units)).ToPString(text);
  return text;
}

VariableRef ReadMarkedVariable(ByteReader& chunk) {
  const PStr<255> text = ReadUniText(chunk);
  const bool isMarked = text.View().starts_with(kAllProcessesMark);
  VariableRef variable;
  variable.name = SafeVariableName(text.View().substr(isMarked ? 1 : 0));
  variable.scope = isMarked ? kInterprocessScope : kProcessScope;
  return variable;
}

VariableRef ReadScopedVariable(ByteReader& chunk) {
  VariableRef variable;
  variable.name = SafeVariableName(ReadUniText(chunk));
  variable.scope = ScopeOf(chunk.U8());
  return variable;
}

void GridChunkReader::Read(int32_t id, ByteReader& chunk) {
  switch (fExpected) {
    case Expected::kSettings:
      if (id != int32_t{"GRID"_4}) return chunk.Fail();
      return ReadSettings(chunk);
    case Expected::kFont:
      if (id == int32_t{"GFON"_4}) fSettings.font = ReadFont(chunk);
      fExpected = Expected::kColours;
      return;
    case Expected::kColours:
      if (id == int32_t{"GCLR"_4}) fSettings.colours = ReadColours(chunk);
      return ExpectColumns();
    case Expected::kColumns: return ReadColumnPart(id, chunk);
    case Expected::kNothing: return;
  }
}

void GridChunkReader::ReadSettings(ByteReader& chunk) {
  fColumnCount = chunk.S32();
  if (fColumnCount < 0) return chunk.Fail();
  fSettings.rowHeight = GridRowHeight(chunk.S16());
  chunk.Skip(2);  // the height of headers, which the look decides
  fSettings.showsHeaders = chunk.U8() != 0;
  fSettings.horizontalScrollBar = chunk.U8() != 0;
  fSettings.verticalScrollBar = chunk.U8() != 0;
  chunk.Skip(1);
  fSettings.isSortable = chunk.U8() != 0;
  fSettings.selectsSeveralRows = chunk.S16() == kSeveralRows;
  fSettings.horizontalLines = chunk.U8() != 0;
  fSettings.verticalLines = chunk.U8() != 0;
  fSettings.horizontalLineColour = chunk.S32();
  fSettings.verticalLineColour = chunk.S32();
  fSettings.font = UsualFont();
  ReadOlderEnd(chunk);
}

// Each group of fields came with a later version.
void GridChunkReader::ReadOlderEnd(ByteReader& chunk) {
  fSettings.hasMovableRows = chunk.Left() && chunk.U8() != 0;
  if (chunk.Left()) {
    for (VariableRef& array : fSettings.rowArrays) array = ReadMarkedVariable(chunk);
  }
  if (chunk.Left()) fSettings.lockedColumns = std::max(chunk.S32(), 0);
  if (chunk.Left() && chunk.U8() == 1) {
    fExpected = Expected::kFont;
  } else {
    ExpectColumns();
  }
}

void GridChunkReader::ExpectColumns() {
  fExpected = fColumnCount > 0 ? Expected::kColumns : Expected::kNothing;
  fFont.reset();
  fColumn = {};
  fColumn.header.font = UsualHeaderFont();
}

// A font belongs to the header or the column that comes next.
void GridChunkReader::ReadColumnPart(int32_t id, ByteReader& chunk) {
  switch (id) {
    case "GFOR"_4: fColumn.format = ReadFormat(chunk); return;
    case "GCLR"_4: fColumn.colours = ReadColours(chunk); return;
    case "GFON"_4: fFont = ReadFont(chunk); return;
    case "GVDT"_4:
      fColumn.variable = ReadScopedVariable(chunk);
      if (const uint8_t kind = chunk.Left() ? chunk.U8() : uint8_t{1};
          kind <= static_cast<uint8_t>(GridArrayKind::kBoolean))
        fColumn.kind = static_cast<GridArrayKind>(kind);
      return;
    case "GHDR"_4:
      fColumn.header = ReadHeader(chunk);
      fColumn.header.font = std::exchange(fFont, {}).value_or(UsualHeaderFont());
      return;
    case "GCLM"_4:
      ReadColumn(chunk, fColumn);
      fColumn.font = fFont.value_or(UsualFont());
      fSettings.columns.push_back(std::move(fColumn));
      ExpectColumns();
      if (static_cast<int32_t>(fSettings.columns.size()) == fColumnCount)
        fExpected = Expected::kNothing;
      return;
    default: return;  // of a later version
  }
}

}  // namespace zv
