/*
 * Turns the settings of a list box and its columns into a run of tagged chunks, and such a run
 * back into settings. Most groups of fields are listed once, in a template that reads with a
 * FieldSource and writes with a FieldSink, so both directions share one order. The whole list
 * comes first as GRID, GFON and GCLR; then each column has several chunks that end with GCLM. The
 * reader takes one chunk per call, moves fExpected along, and gathers a column in fColumn until
 * GCLM adds it to the settings.
 */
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
constexpr uint8_t kOneRow = 1, kSeveralRows = 3;
constexpr uint8_t kNoScope = 10;
constexpr uint8_t kFontAndColoursFollow = 1;

GridFont UsualFont() { return {.colour = kBlack}; }
GridFont UsualHeaderFont() { return {.size = kHeaderFontSize, .colour = kBlack}; }

// Anything but the interprocess value counts as process scope, on reading as on writing, so an odd
// byte never gets into a VariableRef through here.
uint8_t ScopeOf(uint8_t stored) {
  return stored == kInterprocessScope ? kInterprocessScope : kProcessScope;
}

template <class Font, class Chunk>
void FontFields(Font& font, Chunk& chunk) {
  chunk.Word(font.styleSheet);
  chunk.Word(font.font);
  chunk.Word(font.size);
  chunk.Byte(font.face);
  chunk.Byte(font.justification);
  chunk.Long(font.colour);
}

template <class Colours, class Chunk>
void ColourFields(Colours& colours, Chunk& chunk) {
  chunk.Long(colours.even);
  chunk.Long(colours.odd);
}

template <class Format, class Chunk>
void FormatFields(Format& format, Chunk& chunk) {
  chunk.UniText(format.text);
  chunk.UniText(format.number);
  chunk.Byte(format.date);
  chunk.Byte(format.time);
  chunk.Byte(format.picture);
  chunk.Byte(format.booleans);
  chunk.UniText(format.trueText);
  chunk.UniText(format.falseText);
  // A chunk may end before the title; the reader then keeps the default, as it clears the format
  // first.
  if (chunk.More()) chunk.UniText(format.checkBoxTitle);
}

template <class Flag, class Chunk>
void SwitchField(Flag& flag, Chunk& chunk) {
  // Off is stored as 1 and on as 2. When read, a byte other than 2 means off.
  constexpr uint8_t kOff = 1, kOn = 2;
  uint8_t stored = flag ? kOn : kOff;
  chunk.Byte(stored);
  if constexpr (Chunk::kIsReading) flag = stored == kOn;
}

// A scope that is neither of the two, such as kNoScope, gives a variable without a name.
VariableRef PictureVariable(PView name, uint8_t scope) {
  VariableRef variable;
  if (scope == kProcessScope || scope == kInterprocessScope) {
    variable.name = SafeVariableName(name);
    variable.scope = scope;
  }
  return variable;
}

template <class Header, class Chunk>
void HeaderFields(Header& header, Chunk& chunk) {
  chunk.UniText(header.name);
  ScopedVariableFields(header.variable, chunk);
  chunk.UniText(header.title);
  chunk.Gap(1);
  SwitchField(header.isPictureAtRight, chunk);
  if (!chunk.More()) return;
  chunk.Byte(header.pictureSource);
  chunk.UniText(header.pictureName);
  // An empty variable is written with kNoScope, from which the reader makes no variable. When
  // reading, this is only a start value that the next line replaces.
  uint8_t scope = header.pictureVariable.name.IsEmpty() ? kNoScope : header.pictureVariable.scope;
  chunk.Byte(scope);
  if constexpr (Chunk::kIsReading) {
    // The variable's name has no field of its own. It is the picture name, and only for the source
    // kVariable; from the variable itself just the scope is stored.
    if (header.pictureSource == GridHeader::kVariable)
      header.pictureVariable = PictureVariable(header.pictureName, scope);
  }
  if (!chunk.More()) return;
  chunk.Word(header.helpTip.tip);
  chunk.Word(header.helpTip.stringList);
  chunk.Word(header.helpTip.stringItem);
}

template <class Column, class Chunk>
void ColumnFields(Column& column, Chunk& chunk) {
  chunk.UniText(column.name);
  chunk.Byte(column.isVisible);
  chunk.Word(column.width);
  chunk.Word(column.minimumWidth);
  chunk.Word(column.maximumWidth);
  chunk.Byte(column.isResizable);
  chunk.Byte(column.isEnterable);
  // A chunk may stop at this point or at the later checks. The fields behind then keep what
  // fColumn had from ExpectColumns.
  if (!chunk.More()) return;
  chunk.UniText(column.filter);
  chunk.Word(column.choiceList);
  chunk.Word(column.requiredList);
  chunk.Word(column.excludedList);
  if (!chunk.More()) return;
  chunk.EventMask(column.eventMask);
  chunk.Word(column.objectMethod);
  if (chunk.More()) SwitchField(column.showsNumbersAsCheckBoxes, chunk);
}

// Of variables of all processes the name has a mark in front.
void MarkedVariableField(VariableRef& variable, FieldSource& chunk) {
  PStr<255> name;
  chunk.UniText(name);
  const bool isMarked = name.View().starts_with(kAllProcessesMark);
  // The mark is cut off before the name is checked: the mark followed by "abc" becomes "abc" with
  // interprocess scope, while plain "abc" has process scope.
  variable.name = SafeVariableName(name.View().substr(isMarked ? 1 : 0));
  variable.scope = isMarked ? kInterprocessScope : kProcessScope;
}

void MarkedVariableField(const VariableRef& variable, FieldSink& chunk) {
  // An empty name gets no mark, or the field would hold the mark alone and no longer look empty.
  const bool isMarked = variable.scope == kInterprocessScope && !variable.name.IsEmpty();
  chunk.UniText((isMarked ? std::string(1, kAllProcessesMark) : std::string()) +
                std::string(variable.name.View()));
}

template <class Settings, class Chunk>
void SettingsFields(Settings& settings, Chunk& chunk, uint8_t& whatFollows) {
  chunk.Word(settings.rowHeight);
  // Written as a copy of the row height. When read, the value is only taken out of the way of the
  // next field and then dropped.
  int16_t headerHeight = settings.rowHeight;  // which the look decides
  chunk.Word(headerHeight);
  chunk.Byte(settings.showsHeaders);
  chunk.Byte(settings.horizontalScrollBar);
  chunk.Byte(settings.verticalScrollBar);
  chunk.Gap(1);
  chunk.Byte(settings.isSortable);
  int16_t selection = settings.selectsSeveralRows ? kSeveralRows : kOneRow;
  chunk.Word(selection);
  // Only 3 stands for several rows; a list box with another stored number lets one row be
  // selected.
  if constexpr (Chunk::kIsReading) settings.selectsSeveralRows = selection == kSeveralRows;
  chunk.Byte(settings.horizontalLines);
  chunk.Byte(settings.verticalLines);
  chunk.Long(settings.horizontalLineColour);
  chunk.Long(settings.verticalLineColour);
  // Each group of fields came with a later version.
  chunk.LaterByte(settings.hasMovableRows);
  if (chunk.More()) {
    for (auto& array : settings.rowArrays) MarkedVariableField(array, chunk);
  }
  if (chunk.More()) chunk.Long(settings.lockedColumns);
  chunk.LaterByte(whatFollows);
}

GridFont ReadFont(ByteReader& bytes) {
  FieldSource chunk(bytes);
  GridFont font;
  FontFields(font, chunk);
  // The byte comes from the document, so a number beyond the last known justification is turned
  // into the automatic one.
  if (font.justification > GridJustification::kCentre)
    font.justification = GridJustification::kAutomatic;
  return font;
}

GridColours ReadColours(ByteReader& bytes) {
  FieldSource chunk(bytes);
  GridColours colours;
  ColourFields(colours, chunk);
  return colours;
}

}  // namespace

// --- Variables ---

void ScopedVariableFields(VariableRef& variable, FieldSource& chunk) {
  PStr<255> name;
  chunk.UniText(name);
  variable.name = SafeVariableName(name);
  uint8_t scope = 0;
  chunk.Byte(scope);
  variable.scope = ScopeOf(scope);
}

void ScopedVariableFields(const VariableRef& variable, FieldSink& chunk) {
  chunk.UniText(variable.name);
  chunk.Byte(ScopeOf(variable.scope));
}

// --- Reading ---

void GridChunkReader::Read(int32_t id, ByteReader& chunk) {
  switch (fExpected) {
    case Expected::kSettings:
      // Only the first chunk must have the right id. After a failure fExpected stays at kSettings,
      // so IsDone remains false.
      if (id != int32_t{"GRID"_4}) return chunk.Fail();
      return ReadSettings(chunk);
    case Expected::kFont:
      // This place and the next go by position: a chunk with another id is passed over but still
      // uses up its turn, and the settings keep the font they had.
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

void GridChunkReader::ReadSettings(ByteReader& bytes) {
  FieldSource chunk(bytes);
  // The count stands in front of the shared fields, where WriteGridChunks puts it, so it has to be
  // taken before SettingsFields runs.
  fColumnCount = bytes.S32();
  if (fColumnCount < 0) return bytes.Fail();
  // Zero until the chunk says otherwise, so without this byte the columns are expected at once.
  uint8_t follows = 0;
  SettingsFields(fSettings, chunk, follows);
  fSettings.rowHeight = GridRowHeight(fSettings.rowHeight);
  fSettings.lockedColumns = std::max(fSettings.lockedColumns, 0);
  // Set before a GFON chunk may come, so the list has a usable font even if none does.
  fSettings.font = UsualFont();
  if (follows == kFontAndColoursFollow) {
    fExpected = Expected::kFont;
  } else {
    ExpectColumns();
  }
}

void GridChunkReader::ExpectColumns() {
  // With a count of 0 there is nothing more to wait for, and IsDone is true at once.
  fExpected = fColumnCount > 0 ? Expected::kColumns : Expected::kNothing;
  // Nothing of one column may leak into the next, so the waiting font and the gathered parts are
  // cleared. The header font is set here for a column that comes without GHDR.
  fFont.reset();
  fColumn = {};
  fColumn.header.font = UsualHeaderFont();
}

// A font belongs to the header or the column that comes next.
void GridChunkReader::ReadColumnPart(int32_t id, ByteReader& chunk) {
  FieldSource fields(chunk);
  switch (id) {
    // Cleared first, so fields that the chunk lacks get their defaults and not those of an earlier
    // GFOR.
    case "GFOR"_4: FormatFields(fColumn.format = {}, fields); return;
    case "GCLR"_4: fColumn.colours = ReadColours(chunk); return;
    case "GFON"_4: fFont = ReadFont(chunk); return;
    case "GVDT"_4:
      ScopedVariableFields(fColumn.variable, fields);
      // The kind is one byte behind the scope. If it is missing, 1 is taken; a number above
      // kBoolean leaves the kind as it was.
      if (const uint8_t kind = chunk.Left() ? chunk.U8() : uint8_t{1};
          kind <= static_cast<uint8_t>(GridArrayKind::kBoolean))
        fColumn.kind = static_cast<GridArrayKind>(kind);
      return;
    case "GHDR"_4:
      HeaderFields(fColumn.header = {}, fields);
      // Clearing the header also wiped its font. The waiting font is taken out here, so that the
      // column does not inherit it when no second GFON comes.
      fColumn.header.font = std::exchange(fFont, {}).value_or(UsualHeaderFont());
      return;
    case "GCLM"_4:
      ColumnFields(fColumn, fields);
      // GCLM closes a column, so all its other parts must have come by now. The width is limited
      // before the column is moved into the settings.
      fColumn.width = std::clamp<int16_t>(fColumn.width, 0, kWidestGridColumn);
      fColumn.font = fFont.value_or(UsualFont());
      fSettings.columns.push_back(std::move(fColumn));
      ExpectColumns();
      // Compares with the size of the whole vector, which therefore has to be empty when reading
      // starts. With a count of 2, the first GCLM leaves kColumns in place and the second ends the
      // reading.
      if (static_cast<int32_t>(fSettings.columns.size()) == fColumnCount)
        fExpected = Expected::kNothing;
      return;
    default: return;  // of a later version
  }
}

// --- Writing ---

namespace {

void WriteFont(const GridFont& font, ObjectStreamWriter& stream) {
  stream.Chunk("GFON"_4, [&](FieldSink& chunk) { FontFields(font, chunk); });
}

void WriteColours(const GridColours& colours, ObjectStreamWriter& stream) {
  stream.Chunk("GCLR"_4, [&](FieldSink& chunk) { ColourFields(colours, chunk); });
}

// The order matters to ReadColumnPart: each GFON has to stand before the GHDR or GCLM that it
// belongs to, and GCLM has to be last.
void WriteColumn(const GridColumn& column, ObjectStreamWriter& stream) {
  WriteFont(column.header.font, stream);
  stream.Chunk("GHDR"_4, [&](FieldSink& chunk) { HeaderFields(column.header, chunk); });
  WriteFont(column.font, stream);
  stream.Chunk("GFOR"_4, [&](FieldSink& chunk) { FormatFields(column.format, chunk); });
  WriteColours(column.colours, stream);
  // Without a variable the kind is left out too, and the reader keeps the defaults for both.
  if (!column.variable.name.IsEmpty()) {
    stream.Chunk("GVDT"_4, [&](FieldSink& chunk) {
      ScopedVariableFields(column.variable, chunk);
      chunk.Byte(column.kind);
    });
  }
  stream.Chunk("GCLM"_4, [&](FieldSink& chunk) { ColumnFields(column, chunk); });
}

}  // namespace

void WriteGridChunks(const ListBoxSettings& settings, ObjectStreamWriter& stream) {
  stream.Chunk("GRID"_4, [&](FieldSink& chunk) {
    chunk.Long(settings.columns.size());
    // Always set, because the two chunks after GRID are always written. The reader would otherwise
    // take them for parts of the first column.
    uint8_t follows = kFontAndColoursFollow;
    SettingsFields(settings, chunk, follows);
  });
  WriteFont(settings.font, stream);
  WriteColours(settings.colours, stream);
  for (const GridColumn& column : settings.columns) WriteColumn(column, stream);
}

}  // namespace zv
