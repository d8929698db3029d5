// What the chunk of each kind holds, in order. A test for what is left stands where older chunks
// end.
#include <algorithm>

#include "data/assets/default_events.h"
#include "data/structure/tables.h"
#include "forms/look/format_parts.h"
#include "forms/model/layout/layout_object.h"
#include "forms/model/records/standard_action.h"
#include "toolbox/core/byte_order.h"

namespace zv {
namespace {

constexpr size_t kMaxVariableBlock = 32;

bool ReadFlag(ByteReader& chunk) { return chunk.U8() != 0; }

void ReadFlagIfAny(ByteReader& chunk, bool& flag) {
  if (chunk.Left()) flag = ReadFlag(chunk);
}

TextLook TextLookOf(const StoredFont& font) {
  return {.font = font.font,
          .size = font.fontSize,
          .face = static_cast<uint8_t>(font.face),
          .justification = font.alignment};
}

}  // namespace

PStr<31> SafeVariableName(PView name) {
  return std::ranges::any_of(name, [](uint8_t c) { return c < ' '; }) ? PStr<31>() : PStr<31>(name);
}

void LayoutObject::ReadBounds(ByteReader& chunk) {
  bounds.top = chunk.S16();
  bounds.left = chunk.S16();
  bounds.bottom = chunk.S16();
  bounds.right = chunk.S16();
}

void LayoutObject::ReadName(ByteReader& chunk) {
  if (chunk.Left()) name = chunk.PString();
}

void LayoutObject::ReadLook(ByteReader& chunk) {
  if (!chunk.Left()) return;
  SetLook(chunk.S32());
  lookVariant = chunk.S16();
}

void LayoutObject::SetLook(int32_t stored) {
  constexpr int32_t kFirstLook = -3, kLastLook = 7;
  look = stored < kFirstLook || stored > kLastLook ? int16_t{-1} : static_cast<int16_t>(stored);
}

void LayoutObject::ReadFlags(ByteReader& chunk) {
  if (chunk.Left()) layer = chunk.U8();
  if (chunk.Left()) rowCondition = static_cast<RowCondition>(chunk.U8());
  ReadFlagIfAny(chunk, isHidden);
  ReadFlagIfAny(chunk, isUserEditable);
}

void DrawingObject::TakeState(const StoredDrawing& state) {
  fillPattern = state.fillPattern;
  penPattern = state.penPattern;
  penWidth = state.penWidth;
  penHeight = state.penHeight;
  foreColour = state.foreColour;
  backColour = state.backColour;
  isFilled = state.fillPatternIndex != 0;
  hasFrame = state.penPatternIndex != 0;
  isHairline = state.isHairline;
}

void DrawingObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  TakeState(state.drawing);
  ReadBounds(chunk);
  ReadName(chunk);
  ReadLook(chunk);
  if (chunk.Left()) resizeFlags = chunk.U8();
  ReadFlags(chunk);
}

void MatrixObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  TakeState(state.drawing);
  ReadBounds(chunk);
  ReadName(chunk);
  ReadLook(chunk);
  resizeFlags = chunk.U8();
  rows = std::max<int16_t>(chunk.S16(), 1);
  columns = std::max<int16_t>(chunk.S16(), 1);
  ReadFlags(chunk);
}

void StaticTextObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  textLook = TextLookOf(state.font);
  styleSheet = state.font.styleSheet;
  ReadBounds(chunk);
  std::ranges::copy(chunk.Bytes(sizeof fillPattern.pat), fillPattern.pat);
  fillPatternIndex = chunk.U8();
  text = chunk.Bytes(chunk.U32());
  ReadName(chunk);
  if (chunk.Left()) resizeFlags = chunk.U8();
  if (chunk.Left()) {
    textLook.foreColour = chunk.S32();
    textLook.backColour = chunk.S32();
  }
  ReadLook(chunk);
  ReadFlags(chunk);
}

void ImageObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  ReadBounds(chunk);
  const std::string_view bytes = chunk.Bytes(chunk.U32());
  if (bytes.size() > sizeof(Picture)) {
    picture.reset(NewHandleOf(bytes.data(), bytes.size()));
    if (picture && state.isSwapped) SwapShortArray(*picture, sizeof(Picture));
  }
  ReadName(chunk);
  ReadFlagIfAny(chunk, isTransparent);
  ReadPictureOptions(chunk);
}

void ImageObject::ReadPictureOptions(ByteReader& chunk) {
  if (chunk.Left()) resizeFlags = chunk.U8();
  if (chunk.Left()) placement = static_cast<Placement>(chunk.U8());
  ReadLook(chunk);
  ReadFlags(chunk);
  if (chunk.Left()) option = chunk.U8();
}

void LibraryImageObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState&) {
  ReadBounds(chunk);
  libraryId = chunk.S16();
  libraryName = chunk.PString();
  name = chunk.PString();
  isTransparent = ReadFlag(chunk);
  ReadPictureOptions(chunk);
}

void GroupObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState&) {
  ReadBounds(chunk);
  ReadName(chunk);
  ReadLook(chunk);
  if (chunk.Left()) resizeFlags = chunk.U8();
  ReadFlags(chunk);
}

void SubFormObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState&) {
  ReadBounds(chunk);
  ReadName(chunk);
  ReadLook(chunk);
  options = chunk.U8();
  furtherOptions = chunk.U8();
  source = chunk.S16();
  if (-source > CountTables()) source = 1;
  detailForm = chunk.PString();
  listForm = chunk.PString();
  if (chunk.Left()) resizeFlags = chunk.U8();
  ReadFlagIfAny(chunk, hasAutoSize);
  if (chunk.Left()) layer = chunk.U8();
  if (chunk.Left()) rowCondition = static_cast<RowCondition>(chunk.U8());
  if (chunk.Left()) {
    ReadActions(chunk);
  } else {
    ConvertOlderOptions();
  }
  options |= kVerticalScrollBar;
  ReadFlagIfAny(chunk, isHidden);
  ReadFlagIfAny(chunk, isUserEditable);
}

void SubFormObject::ReadActions(ByteReader& chunk) {
  rowAction = chunk.U8();
  if (rowAction != kNoAction && rowAction != kShowRecordAction) rowAction = kOpenRecordAction;
  emptyAreaAction = chunk.U8() == kNoAction ? kNoAction : kOpenNewRecordAction;
  selection = static_cast<Selection>(std::min<uint8_t>(chunk.U8(), kSeveralRows));
}

void SubFormObject::ConvertOlderOptions() {
  constexpr uint8_t kOneRowOption = 0x04, kEntryOption = 0x08, kOpenOption = 0x10, kKept = 0xE0;
  const uint8_t older = std::exchange(options, options & kKept);
  const bool opens = older & kOpenOption;
  furtherOptions = 0;
  if (older & kEntryOption) {
    options |= kTakesFocus | kEnterable;
    rowAction = opens ? kOpenRecordAction : kNoAction;
    emptyAreaAction = opens ? kOpenNewRecordAction : kNoAction;
  } else if (older & kOneRowOption) {
    rowAction = opens ? kShowRecordAction : kNoAction;
    selection = kOneRow;
  }
}

void EditableObject::ReadHead(ByteReader& chunk, const ObjectStreamReadState& state) {
  entry = state.entry;
  text = TextLookOf(state.font);
  if (text.justification == kJustDefault) text.justification = kJustOfSystem;
  text.foreColour = state.drawing.foreColour;
  text.backColour = state.drawing.backColour;
  styleSheet = state.font.styleSheet;

  ReadBounds(chunk);
  checksSpelling = ReadFlag(chunk);
  multiLine = ReadFlag(chunk);
  linesSetting = chunk.S16();
  helpTip.tip = chunk.S16();
  objectMethod = chunk.S16();
  format = chunk.PString();
  if (format.Length() % 2 == 0) chunk.Skip(1);
}

void EditableObject::ReadFocusBits(ByteReader& chunk) {
  if (!chunk.Left()) return;
  const uint8_t bits = chunk.U8();
  takesFocus = bits & 1;
  isTabStop = bits & 2;
  drag.draggable = bits & 4;
  drag.droppable = bits & 8;
}

void EditableObject::ReadHelpTipPair(ByteReader& chunk, const ObjectStreamReadState& state) {
  if (!chunk.Left()) return;
  const uint32_t pair = chunk.U32();
  if (!state.isProgramForm) return;
  helpTip.stringList = static_cast<int16_t>(pair >> 16);
  helpTip.stringItem = static_cast<int16_t>(pair);
}

void EditableObject::ReadEventMask(ByteReader& chunk) {
  if (!chunk.Left()) return;
  ByteReader mask = chunk.Block(chunk.U32());
  const uint64_t low = mask.U32();
  eventMask = low | uint64_t{mask.U32()} << 32;
}

void FieldObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  ReadHead(chunk, state);
  fieldNumber = chunk.S16();
  tableNumber = chunk.S16();
  const bool withoutLoadAndSave = ReadFlag(chunk);
  chunk.Skip(1);
  ReadLook(chunk);
  ReadName(chunk);
  eventMask = chunk.Left() ? chunk.U32() : GetDefaultObjectOptionBits(withoutLoadAndSave);
  ReadFocusBits(chunk);
  if (chunk.Left()) resizeFlags = chunk.U8();
  ReadFlagIfAny(chunk, verticalScrollBar);
  ReadHelpTipPair(chunk, state);
  ReadFlagIfAny(chunk, isTransparent);
  if (chunk.Left()) script = chunk.S32();
  ReadFlagIfAny(chunk, horizontalScrollBar);
  if (chunk.Left()) layer = chunk.U8();
  ReadEventMask(chunk);
  if (chunk.Left()) rowCondition = static_cast<RowCondition>(chunk.U8());
  ReadFlagIfAny(chunk, isHidden);
  ReadFlagIfAny(chunk, isUserEditable);
  ReadFlagIfAny(chunk, drag.autoDrag);
  ReadFlagIfAny(chunk, drag.autoDrop);
  if (chunk.Left()) drag.option527 = chunk.U8();

  if (verticalScrollBar || horizontalScrollBar) isTransparent = false;
  if (tableNumber < 0 || tableNumber > CountTables()) tableNumber = 0;
}

void FieldObject::AdaptToStreamVersion(const ObjectStreamReadState& state) {
  if (state.version <= 0) takesFocus = isTabStop = true;
  if (state.version < 3) isTabStop = takesFocus;
}

void VarObject::ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) {
  ReadHead(chunk, state);
  ReadVariable(chunk);
  const bool withoutLoadAndSave = ReadTypeBlock(chunk);
  ReadLook(chunk);
  ReadName(chunk);
  eventMask = chunk.Left() ? chunk.U32() : GetDefaultObjectOptionBits(withoutLoadAndSave);
  ReadFocusBits(chunk);
  if (chunk.Left()) resizeFlags = chunk.U8();
  ReadFlagIfAny(chunk, verticalScrollBar);
  ReadHelpTipPair(chunk, state);
  ReadFlagIfAny(chunk, isTransparent);
  if (chunk.Left()) script = chunk.S32();
  if (chunk.Left()) chunk.Skip(1);  // an option of the editor
  const bool isOlder = !chunk.Left();
  if (chunk.Left()) chunk.Skip(1);  // says only that the chunk is no older one
  ReadFlagIfAny(chunk, horizontalScrollBar);
  if (chunk.Left()) layer = chunk.U8();
  ReadEventMask(chunk);
  if (chunk.Left()) rowCondition = static_cast<RowCondition>(chunk.U8());
  ReadFlagIfAny(chunk, hasThreeStates);
  ReadFlagIfAny(chunk, isHidden);
  ReadFlagIfAny(chunk, isUserEditable);
  ReadFlagIfAny(chunk, drag.autoDrag);
  ReadFlagIfAny(chunk, drag.autoDrop);
  if (chunk.Left()) chunk.Skip(1);  // the type of the value
  if (chunk.Left()) drag.option527 = chunk.U8();

  if (isOlder && displayType == kHierarchicalListDisplay && lookVariant == 0) lookVariant = 1;
  if (verticalScrollBar || horizontalScrollBar) isTransparent = false;
}

void VarObject::ReadVariable(ByteReader& chunk) {
  const std::string_view block = chunk.Bytes(chunk.U8());
  if (block.size() <= kMaxVariableBlock) variable = SafeVariableName(ByteReader(block).PString());
}

// Answers which events objects of chunks without a mask don't get.
bool VarObject::ReadTypeBlock(ByteReader& chunk) {
  SetObjectType(chunk.S32());
  standardAction = static_cast<uint8_t>(chunk.S32());
  isInterprocess = ReadFlag(chunk);
  chunk.Skip(1);
  splitterOption = chunk.U8();
  chunk.Skip(1);
  const bool hasAllEvents = ReadFlag(chunk);
  chunk.Skip(1);
  const uint16_t key = chunk.U16();
  shortcut.character = static_cast<uint8_t>(key >> 8);
  shortcut.keyCode = static_cast<uint8_t>(key);
  shortcut.modifiers = chunk.U16();
  return !hasAllEvents;
}

void VarObject::CompleteBevelFormat() {
  constexpr int32_t kParts = 12, kPlacePart = 7;
  if (displayType < kBevelButtonDisplay || displayType > kBevelRadioButtonDisplay) return;
  const int32_t count = CountFormatParts(format);
  if (count <= 1) {
    format = SetFormatPartNumber(format, 1, kPlacePart, kParts);
  } else if (count != kParts) {
    format = SetFormatPartNumber(format, 0, kParts, kParts);
  }
}

void VarObject::AdaptToStreamVersion(const ObjectStreamReadState& state) {
  CompleteBevelFormat();
  if (state.version <= 0) takesFocus = true;
  if (state.version >= 3) return;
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
  const bool isKnown = type >= 0 && type <= kLast && type != kUnused;
  displayType = isKnown ? static_cast<DisplayType>(type) : kEntryDisplay;
}

}  // namespace zv
