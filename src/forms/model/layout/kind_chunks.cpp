// What the chunk of each kind holds, in order.
#include <algorithm>
#include <utility>

#include "data/assets/default_events.h"
#include "forms/model/layout/layout_object.h"
#include "forms/model/records/area_settings.h"
#include "forms/model/records/standard_action.h"
#include "toolbox/core/byte_order.h"

namespace zv {
namespace {

// A length byte and the 31 characters that a variable's name can have.
constexpr size_t kMaxVariableBlock = 32;

// Colours are not part of the stored font, so callers that need them set them afterwards.
TextLook TextLookOf(const StoredFont& font) {
  return {.font = font.font,
          .size = font.fontSize,
          .face = static_cast<uint8_t>(font.face),
          .justification = font.alignment};
}

// The style sheet comes separately because TextLook has no place for it. Readers likewise copy it
// next to the look.
StoredFont StoredFontOf(const TextLook& text, int16_t styleSheet) {
  return {.font = text.font,
          .fontSize = text.size,
          .alignment = text.justification,
          .face = text.face,
          .styleSheet = styleSheet};
}

// Serves both drawn shapes and static texts. Kinds without a case of their own are stored as plain
// text.
int32_t ChunkOf(FormObjectKind kind) {
  switch (kind) {
    case kRectangleObject: return "RECT"_4;
    case kRoundRectObject: return "RRCT"_4;
    case kOvalObject: return "OVAL"_4;
    case kLineObject: return "LINE"_4;
    case kGroupBoxObject: return "GRPB"_4;
    default: return "TEXT"_4;
  }
}

// --- What many kinds share ---

template <class Object, class Chunk>
void NameField(Object& object, Chunk& chunk) {
  // Like the other templates here, this one both reads and writes, depending on the type of
  // `chunk`. One list of calls thus fixes the stored order for both directions, and moving a call
  // changes the format.
  if (chunk.More()) chunk.Text(object.name);
}

template <class Object, class Chunk>
void LookFields(Object& object, Chunk& chunk) {
  // One test covers both fields: a chunk has the look and its variant, or neither.
  if (!chunk.More()) return;
  chunk.Look(object.look);
  chunk.Word(object.lookVariant);
}

// The four that end most chunks.
template <class Object, class Chunk>
void FlagFields(Object& object, Chunk& chunk) {
  chunk.LaterByte(object.layer);
  chunk.LaterByte(object.rowCondition);
  chunk.LaterByte(object.isHidden);
  chunk.LaterByte(object.isUserEditable);
}

// --- Kinds ---

template <class Object, class Chunk>
void ShapeFields(Object& shape, Chunk& chunk) {  // groups have the same
  // Shapes end with fields that shorter chunks may lack. What is missing there keeps the value
  // that the object already had.
  chunk.Bounds(shape.bounds);
  NameField(shape, chunk);
  LookFields(shape, chunk);
  chunk.LaterByte(shape.resizeFlags);
  FlagFields(shape, chunk);
}

// Unlike in shapes, the name, look and resize flags are not optional here, because the rows and
// columns stand behind them.
template <class Object, class Chunk>
void MatrixFields(Object& matrix, Chunk& chunk) {
  chunk.Bounds(matrix.bounds);
  chunk.Text(matrix.name);
  chunk.Look(matrix.look);
  chunk.Word(matrix.lookVariant);
  chunk.Byte(matrix.resizeFlags);
  chunk.Word(matrix.rows);
  chunk.Word(matrix.columns);
  FlagFields(matrix, chunk);
}

template <class Object, class Chunk>
void TextFields(Object& text, Chunk& chunk) {
  chunk.Bounds(text.bounds);
  chunk.Bits(text.fillPattern);
  chunk.Byte(text.fillPatternIndex);
  chunk.LongText(text.text);
  NameField(text, chunk);
  chunk.LaterByte(text.resizeFlags);
  // The two colours come together or not at all. Without them, the text keeps those it had before
  // the chunk was read.
  if (chunk.More()) {
    chunk.Long(text.textLook.foreColour);
    chunk.Long(text.textLook.backColour);
  }
  LookFields(text, chunk);
  FlagFields(text, chunk);
}

template <class Object, class Chunk>
void PictureOptionFields(Object& picture, Chunk& chunk) {
  chunk.LaterByte(picture.resizeFlags);
  chunk.LaterByte(picture.placement);
  LookFields(picture, chunk);
  FlagFields(picture, chunk);
  // Stands behind the four shared flags and not beside the placement, so chunks that end with the
  // flags can still be read.
  chunk.LaterByte(picture.option);
}

// Holds a reference to a picture, by number and name, and no picture data. From the resize flags
// on, it is the same as an embedded picture.
template <class Object, class Chunk>
void LibraryImageFields(Object& picture, Chunk& chunk) {
  chunk.Bounds(picture.bounds);
  chunk.Word(picture.libraryId);
  chunk.Text(picture.libraryName);
  chunk.Text(picture.name);
  chunk.Byte(picture.isTransparent);
  PictureOptionFields(picture, chunk);
}

// The shared flags are split here: layer and row condition come now, the other two in
// SubformFlagFields, because the actions stand between them. FlagFields can't be used for that
// reason.
template <class Object, class Chunk>
void SubformFields(Object& subform, Chunk& chunk) {
  chunk.Bounds(subform.bounds);
  chunk.Text(subform.name);
  chunk.Look(subform.look);
  chunk.Word(subform.lookVariant);
  chunk.Byte(subform.options);
  chunk.Byte(subform.furtherOptions);
  chunk.Word(subform.source);
  chunk.Text(subform.detailForm);
  chunk.Text(subform.listForm);
  chunk.LaterByte(subform.resizeFlags);
  chunk.LaterByte(subform.hasAutoSize);
  chunk.LaterByte(subform.layer);
  chunk.LaterByte(subform.rowCondition);
}

// These have no tests of their own. The reader calls this after it has seen that bytes are left,
// and the writer calls it every time.
template <class Object, class Chunk>
void SubformActionFields(Object& subform, Chunk& chunk) {
  chunk.Byte(subform.rowAction);
  chunk.Byte(subform.emptyAreaAction);
  chunk.Byte(subform.selection);
}

template <class Object, class Chunk>
void SubformFlagFields(Object& subform, Chunk& chunk) {
  chunk.LaterByte(subform.isHidden);
  chunk.LaterByte(subform.isUserEditable);
}

// --- Fields and variables ---

template <class Object, class Chunk>
void ControlHeadFields(Object& control, Chunk& chunk) {
  // Fields and variables both begin with this. Their chunks differ from here on, until
  // ControlOptionFields.
  chunk.Bounds(control.bounds);
  chunk.Byte(control.checksSpelling);
  chunk.Byte(control.multiLine);
  chunk.Word(control.linesSetting);
  chunk.Word(control.helpTip.tip);
  chunk.Word(control.objectMethod);
  chunk.Text(control.format);
  // A text takes its length byte and its characters, so an even length leaves an odd number of
  // bytes. A format of 4 characters takes 5 bytes and gets one more, which keeps what follows on
  // an even offset.
  if (control.format.Length() % 2 == 0) chunk.Gap(1);
}

template <class Object, class Chunk>
void FocusFields(Object& control, Chunk& chunk) {
  if (!chunk.More()) return;
  // Four flags share one byte, from the lowest bit up. An object that takes focus and accepts
  // drops gives 1 + 8 = 9. When reading, this value is replaced by the stored one and then taken
  // apart below.
  uint8_t bits = static_cast<uint8_t>(control.takesFocus | control.isTabStop << 1 |
                                      control.drag.draggable << 2 | control.drag.droppable << 3);
  chunk.Byte(bits);
  if constexpr (Chunk::kIsReading) {
    control.takesFocus = bits & 1;
    control.isTabStop = bits & 2;
    control.drag.draggable = bits & 4;
    control.drag.droppable = bits & 8;
  }
}

// Both in one number.
template <class Tip, class Chunk>
void TipTextFields(Tip& tip, Chunk& chunk) {
  // The list goes into the upper half and the item into the lower one: list 5, item 3 gives
  // 0x00050003. Without the cast to an unsigned word, a negative item would set the bits of the
  // list too.
  int32_t both = tip.stringList << 16 | static_cast<uint16_t>(tip.stringItem);
  chunk.Long(both);
  if constexpr (Chunk::kIsReading) {
    tip.stringList = static_cast<int16_t>(both >> 16);
    tip.stringItem = static_cast<int16_t>(both);
  }
}

template <class Object, class Chunk>
void ControlOptionFields(Object& control, Chunk& chunk) {
  LookFields(control, chunk);
  NameField(control, chunk);
  // The event mask passes twice, here and as EventMask in FieldFields or VariableFields. Chunks
  // that end before the second one have just this part.
  if (chunk.More()) chunk.FirstEvents(control.eventMask);
  FocusFields(control, chunk);
  chunk.LaterByte(control.resizeFlags);
  chunk.LaterByte(control.verticalScrollBar);
  if (chunk.More()) TipTextFields(control.helpTip, chunk);
  chunk.LaterByte(control.isTransparent);
  if (chunk.More()) chunk.Long(control.script);
}

// The tail of a field's chunk. It resembles that of variables, but has no draw option, gap byte,
// three states or value type, so the two can't share one list.
template <class Object, class Chunk>
void FieldFields(Object& field, Chunk& chunk) {
  ControlOptionFields(field, chunk);
  chunk.LaterByte(field.horizontalScrollBar);
  chunk.LaterByte(field.layer);
  if (chunk.More()) chunk.EventMask(field.eventMask);
  chunk.LaterByte(field.rowCondition);
  chunk.LaterByte(field.isHidden);
  chunk.LaterByte(field.isUserEditable);
  chunk.LaterByte(field.drag.autoDrag);
  chunk.LaterByte(field.drag.autoDrop);
  chunk.LaterByte(field.drag.option527);
}

// `isOlder`: it ended before what marks newer ones.
template <class Object, class Chunk>
void VariableFields(Object& variable, Chunk& chunk, bool& isOlder) {
  ControlOptionFields(variable, chunk);
  chunk.LaterByte(variable.drawOption);
  // Must be asked exactly here, between the draw option and the byte that marks newer chunks.
  // VarObject uses the answer to adapt the look of older lists.
  isOlder = !chunk.More();
  if (chunk.More()) chunk.Gap(1, 1);
  chunk.LaterByte(variable.horizontalScrollBar);
  chunk.LaterByte(variable.layer);
  if (chunk.More()) chunk.EventMask(variable.eventMask);
  chunk.LaterByte(variable.rowCondition);
  chunk.LaterByte(variable.hasThreeStates);
  chunk.LaterByte(variable.isHidden);
  chunk.LaterByte(variable.isUserEditable);
  chunk.LaterByte(variable.drag.autoDrag);
  chunk.LaterByte(variable.drag.autoDrop);
  chunk.LaterByte(variable.valueType);
  chunk.LaterByte(variable.drag.option527);
}

// Skipped when it is longer than any name.
void ReadVariableName(ByteReader& chunk, VarObject& variable) {
  // The block is taken whole before its size is judged, so the fields behind it are read from the
  // right place even when the name is skipped.
  const std::string_view block = chunk.Bytes(chunk.U8());
  if (block.size() <= kMaxVariableBlock)
    variable.variable = SafeVariableName(ByteReader(block).PString());
}

template <class Object, class Chunk>
void VariableTypeFields(Object& variable, Chunk& chunk, bool& hasAllEvents) {
  // Type and key have other shapes in the chunk than in the object, so they travel in locals. When
  // writing, these hold the object's values; when reading, they are overwritten and then unpacked
  // below.
  int32_t type = variable.displayType;
  // The character is the upper byte and the key code the lower one: character 0x41 with key code
  // 0x02 gives 0x4102.
  uint16_t key =
      static_cast<uint16_t>(variable.shortcut.character << 8 | variable.shortcut.keyCode);
  chunk.Long(type);
  chunk.Long(variable.standardAction);
  chunk.Byte(variable.isInterprocess);
  chunk.Gap(1);
  chunk.Byte(variable.splitterOption);
  chunk.Gap(1);
  chunk.Byte(hasAllEvents);
  chunk.Gap(1);
  chunk.Word(key);
  chunk.Word(variable.shortcut.modifiers);
  if constexpr (Chunk::kIsReading) {
    // Goes through SetObjectType and not through a plain cast, since a stored number may be no
    // display type.
    variable.SetObjectType(type);
    variable.shortcut.character = static_cast<uint8_t>(key >> 8);
    variable.shortcut.keyCode = static_cast<uint8_t>(key);
  }
}

}  // namespace

// A name with any character below the space counts as damaged and becomes empty as a whole; it is
// not cut or repaired.
PStr<31> SafeVariableName(PView name) {
  return std::ranges::any_of(name, [](uint8_t c) { return c < ' '; }) ? PStr<31>() : PStr<31>(name);
}

// --- Shapes ---

void DrawingObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  // Pen, pattern and colours are not in the shape's chunk. They are those in force in the stream
  // when the chunk comes.
  drawing = state.drawing;
  FieldSource fields(chunk);
  ShapeFields(*this, fields);
}

void DrawingObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  // Has to come before the chunk, because the reader gives a shape the drawing state that it has
  // met by then.
  stream.UseDrawing(drawing);
  stream.Chunk(ChunkOf(fShape), [this](FieldSink& chunk) { ShapeFields(*this, chunk); });
}

void MatrixObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  drawing = state.drawing;
  FieldSource fields(chunk);
  MatrixFields(*this, fields);
  // A grid has at least one cell: zero and negative counts become 1.
  rows = std::max<int16_t>(rows, 1);
  columns = std::max<int16_t>(columns, 1);
}

void MatrixObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  stream.UseDrawing(drawing);
  stream.Chunk("GRID"_4, [this](FieldSink& chunk) { MatrixFields(*this, chunk); });
}

// Reads the group's own fields and leaves `members` alone.
void GroupObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState&) {
  FieldSource fields(chunk);
  ShapeFields(*this, fields);
}

void GroupObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  stream.Chunk("GRUP"_4, [this](FieldSink& chunk) { ShapeFields(*this, chunk); });
  // The members follow the group's chunk and are not nested in it.
  stream.WriteMembers(members);
}

// --- Texts and pictures ---

void StaticTextObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  // TextLookOf makes a whole new look, so it has to run before TextFields. Afterwards, it would
  // wipe out the colours read from the chunk.
  textLook = TextLookOf(state.font);
  styleSheet = state.font.styleSheet;
  FieldSource fields(chunk);
  TextFields(*this, fields);
}

void StaticTextObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  stream.UseFont(StoredFontOf(textLook, styleSheet));
  stream.Chunk(ChunkOf(fKind), [this](FieldSink& chunk) { TextFields(*this, chunk); });
}

void ImageObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  FieldSource fields(chunk);
  fields.Bounds(bounds);
  std::string bytes;
  fields.LongText(bytes);
  // Data no longer than a picture's header draws nothing, so `picture` stays as it was.
  if (bytes.size() > sizeof(Picture)) {
    // The header consists of 16-bit numbers. They are swapped before the bytes move into a
    // constant string, which couldn't be changed any more.
    if (state.isSwapped) SwapShortArray(bytes.data(), sizeof(Picture));
    picture = std::make_shared<const std::string>(std::move(bytes));
  }
  NameField(*this, fields);
  fields.LaterByte(isTransparent);
  PictureOptionFields(*this, fields);
}

void ImageObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  stream.Chunk("PICT"_4, [this](FieldSink& chunk) {
    chunk.Bounds(bounds);
    // Without a picture, an empty text holds its place. The reader finds it too short and sets no
    // picture.
    chunk.LongText(picture ? std::string_view(*picture) : std::string_view());
    chunk.Text(name);
    chunk.Byte(isTransparent);
    PictureOptionFields(*this, chunk);
  });
}

void LibraryImageObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState&) {
  FieldSource fields(chunk);
  LibraryImageFields(*this, fields);
}

void LibraryImageObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  stream.Chunk("SPIC"_4, [this](FieldSink& chunk) { LibraryImageFields(*this, chunk); });
}

// --- Subforms ---

void SubFormObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState&) {
  FieldSource fields(chunk);
  SubformFields(*this, fields);
  // Bytes left at this point tell a newer chunk from an older one, which ends before the actions
  // and keeps them among its option bits.
  if (chunk.Left()) {
    SubformActionFields(*this, fields);
    // Row actions other than none and showing are read as opening the record. For the empty area
    // below, whatever isn't none opens a new one.
    if (rowAction != kNoAction && rowAction != kShowRecordAction) rowAction = kOpenRecordAction;
    if (emptyAreaAction != kNoAction) emptyAreaAction = kOpenNewRecordAction;
    selection = std::min<Selection>(selection, kSeveralRows);
  } else {
    ConvertOlderOptions();
  }
  // Runs for both forms of the chunk. An older one has nothing left here, so its flags keep their
  // values.
  SubformFlagFields(*this, fields);
}

void SubFormObject::ConvertOlderOptions() {
  constexpr uint8_t kOneRowOption = 0x04, kEntryOption = 0x08, kOpenOption = 0x10, kKept = 0xE0;
  // The three upper bits mean the same as before and stay. The lower ones are cleared, because the
  // conversion gives them new meanings below.
  const uint8_t older = std::exchange(options, options & kKept);
  const bool opens = older & kOpenOption;
  furtherOptions = 0;
  // Entry wins over the one-row option. Older options of 0x98 keep 0x80, gain focus and entry, and
  // open records as well as new ones. With neither bit set, 0x10 has no effect.
  if (older & kEntryOption) {
    options |= kTakesFocus | kEnterable;
    rowAction = opens ? kOpenRecordAction : kNoAction;
    emptyAreaAction = opens ? kOpenNewRecordAction : kNoAction;
  } else if (older & kOneRowOption) {
    rowAction = opens ? kShowRecordAction : kNoAction;
    selection = kOneRow;
  }
}

// Writes the actions every time. A subform converted from an older chunk is therefore stored as a
// newer one and isn't converted again.
void SubFormObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  stream.Chunk("MULT"_4, [this](FieldSink& chunk) {
    SubformFields(*this, chunk);
    SubformActionFields(*this, chunk);
    SubformFlagFields(*this, chunk);
  });
}

// --- Fields and variables ---

void EditableObject::ReadHead(ByteReader& chunk, const ObjectStreamReadState& state) {
  // Entry attributes, font and colours come from the stream's state and not from the chunk.
  entry = state.entry;
  text = TextLookOf(state.font);
  if (text.justification == kJustDefault) text.justification = kJustOfSystem;
  text.foreColour = state.drawing.foreColour;
  text.backColour = state.drawing.backColour;
  styleSheet = state.font.styleSheet;
  // This source and the one that the caller makes next share `chunk`, so the caller goes on
  // reading where the head ends.
  FieldSource fields(chunk);
  ControlHeadFields(*this, fields);
}

// Of the drawing, only the colours are theirs.
void EditableObject::WriteStates(ObjectStreamWriter& stream) const {
  // Starts from the stream's present drawing, so pen and patterns stay as they are for the objects
  // that follow.
  StoredDrawing drawing = stream.Drawing();
  drawing.foreColour = text.foreColour;
  drawing.backColour = text.backColour;
  stream.UseDrawing(drawing);
  stream.UseFont(StoredFontOf(text, styleSheet));
  if (entry) stream.WriteEntryAttributes(*entry);
}

void FieldObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  ReadHead(chunk, state);
  FieldSource fields(chunk);
  fields.Word(fieldNumber);
  fields.Word(tableNumber);
  bool withoutLoadAndSave = false;
  fields.Byte(withoutLoadAndSave);
  fields.Byte(fieldOption);
  // A default from the older flag, set before FieldFields so that a mask stored in the chunk can
  // replace it.
  eventMask = GetDefaultObjectOptionBits(withoutLoadAndSave);
  FieldFields(*this, fields);
  // Scroll bars rule out transparency, whatever the chunk says.
  if (verticalScrollBar || horizontalScrollBar) isTransparent = false;
}

void FieldObject::AdaptToStreamVersion(const ObjectStreamReadState& state) {
  // The order matters: version 0 has neither flag, so both are set, and the next line then copies
  // a takesFocus that is already true.
  if (state.version <= 0) takesFocus = isTabStop = true;
  if (state.version < 3) isTabStop = takesFocus;
}

void FieldObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  WriteStates(stream);
  stream.Chunk("FILD"_4, [this](FieldSink& chunk) {
    ControlHeadFields(*this, chunk);
    chunk.Word(fieldNumber);
    chunk.Word(tableNumber);
    // The reader looks here for its flag about loading and saving. The mask itself is written
    // further on, by FieldFields.
    chunk.Gap(1);
    chunk.Byte(fieldOption);
    FieldFields(*this, chunk);
  });
}

void VarObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  ReadHead(chunk, state);
  // Read straight from `chunk`, between two uses of field sources, because the block's length
  // decides where the next field begins.
  ReadVariableName(chunk, *this);
  FieldSource fields(chunk);
  bool hasAllEvents = false, isOlder = false;
  VariableTypeFields(*this, fields, hasAllEvents);
  eventMask = GetDefaultObjectOptionBits(!hasAllEvents);
  VariableFields(*this, fields, isOlder);
  if (isOlder && displayType == kHierarchicalListDisplay && lookVariant == 0) lookVariant = 1;
  if (verticalScrollBar || horizontalScrollBar) isTransparent = false;
}

void VarObject::AdaptToStreamVersion(const ObjectStreamReadState& state) {
  if (state.version <= 0) takesFocus = true;
  if (state.version >= 3) return;
  // Copied before the focus may be taken away below. A button of version 2 that took focus thus
  // stays a tab stop, though takesFocus becomes false. Program forms keep both.
  isTabStop = takesFocus;
  constexpr DisplayType kFocused[] = {
      kEntryDisplay,       kShownTextDisplay,        kAreaDisplay,
      kPopupListDisplay,   kHierarchicalListDisplay, kComboBoxDisplay,
      kDropDownListDisplay};
  if (!state.isProgramForm && std::ranges::find(kFocused, displayType) == std::end(kFocused))
    takesFocus = false;
}

void VarObject::SetObjectType(int32_t type) {
  constexpr int32_t kUnused = 15, kLast = 31;
  // Numbers from 0 to 31 except 15 are display types. The rest, such as -1, 15 or 40, become entry
  // areas, so the cast gets known values.
  const bool isKnown = type >= 0 && type <= kLast && type != kUnused;
  displayType = isKnown ? static_cast<DisplayType>(type) : kEntryDisplay;
}

void VarObject::WriteObjectChunks(ObjectStreamWriter& stream) const {
  constexpr size_t kShortestBlock = 8;
  const auto length = static_cast<size_t>(variable.Length());
  // Room for the length byte and the name, but at least 8 bytes. A name of 3 characters gives a
  // block of 8 with 4 unused bytes; one of 10 gives 11 with none. The longest gives 32, which
  // ReadVariableName still accepts.
  const size_t block = std::max(kShortestBlock, length + 1);
  WriteStates(stream);
  stream.Chunk("VAR "_4, [&](FieldSink& chunk) {
    ControlHeadFields(*this, chunk);
    chunk.Byte(block);
    chunk.Text(variable);
    chunk.Gap(block - length - 1);
    bool hasAllEvents = false, isOlder = false;  // the mask says it
    VariableTypeFields(*this, chunk, hasAllEvents);
    VariableFields(*this, chunk, isOlder);
  });
  // The default choices follow the variable in a chunk of their own, or not at all. For plug-in
  // areas that chunk holds their settings; for the rest, a count and that many texts.
  if (!choices) return;
  if (displayType == kAreaDisplay) return stream.WriteChunk("DfSt"_4, GetAreaSettings(*this));
  stream.Chunk("DfSt"_4, [this](FieldSink& chunk) {
    chunk.Long("STR#"_4);
    chunk.Word(choices->size());
    for (const PStr<255>& choice : *choices) chunk.Text(choice);
  });
}

}  // namespace zv
