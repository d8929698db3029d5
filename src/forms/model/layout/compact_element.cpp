/*
 * Turns the bytes of one stored element into a newly made layout object. ReadCompactElement picks
 * the class and the reader by the kind code, and Read makes the object and runs that reader on it.
 * The readers take their fields strictly in stored order from one shared ByteReader, so a changed
 * order or a dropped Skip shifts everything behind it. Null stands for an unknown kind. Input that
 * runs short isn't reported here, so the caller has to ask the ByteReader.
 */
#include "forms/model/layout/compact_element.h"

#include <algorithm>
#include <cstdlib>

#include "data/assets/default_events.h"
#include "data/structure/tables.h"
#include "forms/look/look_context.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int32_t kWhiteBackground = 0xFFFFFF;

void ReadBounds(ByteReader& bytes, LayoutObject& object) {
  object.bounds.top = bytes.S16();
  object.bounds.left = bytes.S16();
  object.bounds.bottom = bytes.S16();
  object.bounds.right = bytes.S16();
}

void ReadColours(ByteReader& bytes, int32_t& fore, int32_t& back) {
  // The initialisers of one declaration are evaluated in order, so the foreground index is the one
  // stored first.
  const int16_t foreIndex = bytes.S16(), backIndex = bytes.S16();
  const ColourPair colours = GetColorByIndex(foreIndex, backIndex);
  fore = colours.foreground;
  back = colours.background;
}

// A filler byte follows an odd length and keeps what comes next on an even offset: 5 bytes of text
// skip 1, 4 skip none.
std::string_view ReadPadded(ByteReader& bytes, size_t length) {
  const std::string_view text = bytes.Bytes(length);
  bytes.Skip(length % 2);
  return text;
}

// Here the length byte counts as well, so the filler follows an even length: 4 letters take 5
// bytes and skip 1, 5 letters take 6 and skip none.
std::string_view ReadPaddedString(ByteReader& bytes) {
  const std::string_view text = bytes.PString();
  bytes.Skip(1 - text.size() % 2);
  return text;
}

// The face is the high byte of its word: 0x0100 gives 1.
uint8_t ReadFace(ByteReader& bytes) { return static_cast<uint8_t>(bytes.U16() >> 8); }

void ReadShape(ByteReader& bytes, DrawingObject& shape) {
  constexpr uint8_t kWithoutFrame[] = {1, 2, 3, 4};
  ReadBounds(bytes, shape);
  shape.penWidth = bytes.S16();
  shape.penHeight = bytes.S16();
  shape.isFilled = bytes.U8() != 0;
  shape.isHairline = bytes.U8() != 0;
  std::ranges::copy(bytes.Bytes(sizeof shape.fillPattern.pat), shape.fillPattern.pat);
  std::ranges::copy(bytes.Bytes(sizeof shape.penPattern.pat), shape.penPattern.pat);
  // A pen pattern that begins with the bytes 1, 2, 3, 4 marks a shape without a frame. The bytes
  // behind these four don't matter.
  shape.hasFrame = !std::ranges::equal(kWithoutFrame, std::span(shape.penPattern.pat).first(4));
  ReadColours(bytes, shape.foreColour, shape.backColour);
}

void ReadMatrix(ByteReader& bytes, MatrixObject& matrix) {
  ReadShape(bytes, matrix);
  // Zero and negative counts become 1, so a matrix has at least one row and one column.
  matrix.rows = std::max<int16_t>(bytes.S16(), 1);
  matrix.columns = std::max<int16_t>(bytes.S16(), 1);
}

void ReadText(ByteReader& bytes, StaticTextObject& object) {
  ReadBounds(bytes, object);
  std::ranges::copy(bytes.Bytes(sizeof object.fillPattern.pat), object.fillPattern.pat);
  object.fillPatternIndex = 1;
  object.textLook.face = ReadFace(bytes);
  object.textLook.font = bytes.S16();
  object.textLook.size = bytes.S16();
  object.textLook.justification = bytes.S16();
  ReadColours(bytes, object.textLook.foreColour, object.textLook.backColour);
  // These forms were white. Where the look gives them another background, texts have that too.
  if (object.textLook.backColour == kWhiteBackground) object.textLook.backColour = kLookBackColour;
  object.text = ReadPadded(bytes, bytes.U16());
}

void ReadPicture(ByteReader& bytes, ImageObject& image) {
  ReadBounds(bytes, image);
  const std::string_view picture = ReadPadded(bytes, bytes.U32());
  // Without any bytes the pointer stays null.
  if (!picture.empty()) image.picture.reset(NewHandleOf(picture.data(), picture.size()));
}

void ReadSubform(ByteReader& bytes, SubFormObject& subform) {
  constexpr size_t kNameWidth = 16;
  ReadBounds(bytes, subform);
  subform.options = bytes.U8();
  bytes.Skip(3);
  subform.source = bytes.S16();
  // A table is stored as its negative number. With 5 tables, -7 gives 7 > 5 and falls back to 1,
  // while -3 stays. Positive values pass untouched.
  if (-subform.source > CountTables()) subform.source = 1;
  subform.listForm = bytes.PStringSlot(kNameWidth);
  subform.detailForm = bytes.PStringSlot(kNameWidth);
  bytes.Skip(2);
  // The scroll bar bit goes in after the conversion, so that the conversion sees just the stored
  // options.
  subform.ConvertOlderOptions();
  subform.options |= SubformSettings::kVerticalScrollBar;
}

// Format, help tip and rules of the entry.
void ReadControlEnd(ByteReader& bytes, EditableObject& object) {
  constexpr int16_t kTipFollows = -2;
  constexpr size_t kDefaultWidth = 32;
  // Both callers set the justification before they come here. If they read it later, a default
  // would stay unresolved.
  if (object.text.justification == kJustDefault) object.text.justification = kJustOfSystem;
  object.format = ReadPaddedString(bytes);
  // This word is either the flag for the rules or -2, and then the tip and the real flag follow:
  // -2, 130, 1 gives tip 130 and rules. A flag of 0 leaves `entry` unset.
  int16_t hasRules = bytes.S16();
  if (hasRules == kTipFollows) {
    object.helpTip.tip = bytes.S16();
    hasRules = bytes.S16();
  }
  if (!hasRules) return;
  object.entry = ReadEntryRules(bytes, false);
  object.entry->defaultValue = bytes.PStringSlot(kDefaultWidth);
  object.entry->filter = ReadPaddedString(bytes);
}

void ReadField(ByteReader& bytes, FieldObject& field) {
  ReadBounds(bytes, field);
  field.text.face = ReadFace(bytes);
  field.text.font = bytes.S16();
  field.text.size = bytes.S16();
  field.fieldNumber = bytes.S16();
  bytes.Skip(1);
  field.tableNumber = bytes.U8();
  if (field.tableNumber > CountTables()) field.tableNumber = 0;
  // A set byte passes true here, whereas ReadVariable passes true for a zero byte.
  field.eventMask = GetDefaultObjectOptionBits(bytes.U8() != 0);
  field.text.justification = bytes.U8();
  field.multiLine = bytes.U8() != 0;
  bytes.Skip(1);
  ReadColours(bytes, field.text.foreColour, field.text.backColour);
  field.objectMethod = bytes.S16();
  ReadControlEnd(bytes, field);
}

void ReadVariable(ByteReader& bytes, VarObject& object) {
  constexpr size_t kNameWidth = 12;
  ReadBounds(bytes, object);
  object.variable = SafeVariableName(bytes.PStringSlot(kNameWidth));
  object.text.font = bytes.S16();
  object.text.face = ReadFace(bytes);
  // The sign of the size carries a flag: -12 is an interprocess variable in size 12.
  const int16_t size = bytes.S16();
  object.isInterprocess = size < 0;
  object.text.size = static_cast<int16_t>(std::abs(size));
  bytes.Skip(1);
  object.text.justification = bytes.U8();
  ReadColours(bytes, object.text.foreColour, object.text.backColour);
  object.SetObjectType(bytes.U8());
  object.standardAction = bytes.U8();
  object.objectMethod = bytes.S16();
  object.multiLine = bytes.U8() != 0;
  object.eventMask = GetDefaultObjectOptionBits(bytes.U8() == 0);
  // Braces evaluate from left to right, so the three reads keep their stored order. The arguments
  // of a plain call might not.
  object.shortcut = {bytes.U8(), bytes.U8(), bytes.U16()};
  ReadControlEnd(bytes, object);
}

// `Object` follows from the reader's signature. Callers pass an object of their own where one
// class serves several kinds and has to be told which.
template <class Object>
std::unique_ptr<LayoutObject> Read(ByteReader& bytes, void (*read)(ByteReader&, Object&),
                                   std::unique_ptr<Object> object = std::make_unique<Object>()) {
  read(bytes, *object);
  return object;
}

}  // namespace

std::unique_ptr<LayoutObject> ReadCompactElement(uint8_t kind, ByteReader& bytes) {
  switch (kind) {
    case kFieldObject: return Read(bytes, ReadField);
    case kRectangleObject:
    case kRoundRectObject:
    case kOvalObject:
    case kLineObject:
      return Read(bytes, ReadShape,
                  std::make_unique<DrawingObject>(static_cast<FormObjectKind>(kind)));
    case kTextObject: return Read(bytes, ReadText);
    case kActiveObject: return Read(bytes, ReadVariable);
    case kPictureObject: return Read(bytes, ReadPicture);
    case kSubformObject: return Read(bytes, ReadSubform);
    case kMatrixObject: return Read(bytes, ReadMatrix);
    case kGroupBoxObject:
      return Read(bytes, ReadText, std::make_unique<StaticTextObject>(kGroupBoxObject));
    case kGroupObject: {
      auto group = std::make_unique<GroupObject>();
      ReadBounds(bytes, *group);
      return group;
    }
    default: return nullptr;
  }
}

}  // namespace zv
