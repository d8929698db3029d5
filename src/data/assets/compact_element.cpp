/*
 * Reads the elements of a compact form, one for each call of ReadCompactElement. It takes the kind
 * and the bounds, then hands the same reader to the function for that kind. The order of the reads
 * is the layout of the data: a read or skip that is moved or left out shifts everything after it.
 * Matrices begin like shapes, and fields and variables share their last part.
 */
#include "data/assets/compact_element.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "data/assets/default_events.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

void ReadColours(ByteReader& bytes, CompactElement& element) {
  // Read in declarations of their own, because the order in which arguments of a call are
  // evaluated isn't fixed and the colours could be swapped.
  const int16_t foreIndex = bytes.S16(), backIndex = bytes.S16();
  const ColourPair colours = GetColorByIndex(foreIndex, backIndex);
  element.foreColour = colours.foreground;
  element.backColour = colours.background;
}

std::string_view ReadPadded(ByteReader& bytes, size_t length) {
  const std::string_view text = bytes.Bytes(length);
  bytes.Skip(length % 2);
  return text;
}

std::string_view ReadPaddedString(ByteReader& bytes) {
  const std::string_view text = bytes.PString();
  // The length byte counts towards the even size: 4 characters take 5 bytes and need a filler, 5
  // take 6 and need none. An empty string takes 2.
  bytes.Skip(1 - text.size() % 2);
  return text;
}

uint8_t ReadFace(ByteReader& bytes) { return static_cast<uint8_t>(bytes.U16() >> 8); }

void ReadPattern(ByteReader& bytes, Pattern& pattern) {
  std::ranges::copy(bytes.Bytes(sizeof pattern.pat), pattern.pat);
}

void ReadShape(ByteReader& bytes, CompactElement& shape) {
  constexpr uint8_t kWithoutFrame[] = {1, 2, 3, 4};
  shape.penWidth = bytes.S16();
  shape.penHeight = bytes.S16();
  shape.isFilled = bytes.U8() != 0;
  shape.isHairline = bytes.U8() != 0;
  ReadPattern(bytes, shape.fillPattern);
  ReadPattern(bytes, shape.penPattern);
  // Only the first four bytes of the pen pattern are compared; the pattern itself is kept either
  // way.
  shape.hasFrame = !std::ranges::equal(kWithoutFrame, std::span(shape.penPattern.pat).first(4));
  ReadColours(bytes, shape);
}

void ReadMatrix(ByteReader& bytes, CompactElement& matrix) {
  ReadShape(bytes, matrix);
  matrix.rows = std::max<int16_t>(bytes.S16(), 1);
  matrix.columns = std::max<int16_t>(bytes.S16(), 1);
}

void ReadText(ByteReader& bytes, CompactElement& text) {
  ReadPattern(bytes, text.fillPattern);
  text.face = ReadFace(bytes);
  text.font = bytes.S16();
  text.size = bytes.S16();
  text.justification = bytes.S16();
  ReadColours(bytes, text);
  text.text = ReadPadded(bytes, bytes.U16());
}

void ReadSubform(ByteReader& bytes, CompactElement& subform) {
  constexpr size_t kNameWidth = 16;
  subform.options = bytes.U8();
  bytes.Skip(3);
  subform.source = bytes.S16();
  subform.listForm = bytes.PStringSlot(kNameWidth);
  subform.detailForm = bytes.PStringSlot(kNameWidth);
  bytes.Skip(2);
}

// Format, help tip and rules of the entry.
void ReadControlEnd(ByteReader& bytes, CompactElement& control) {
  constexpr int16_t kTipFollows = -2;
  constexpr size_t kRulesSize = 36, kDefaultWidth = 32;
  control.text = ReadPaddedString(bytes);
  // This word is either the flag for rules or -2, which puts a tip number and the real flag after
  // it: -2, 130, 0 means tip 130 and no rules.
  int16_t hasRules = bytes.S16();
  if (hasRules == kTipFollows) {
    control.helpTip = bytes.S16();
    hasRules = bytes.S16();
  }
  if (!hasRules) return;
  control.entryRules = bytes.Bytes(kRulesSize);
  control.defaultValue = bytes.PStringSlot(kDefaultWidth);
  control.filter = ReadPaddedString(bytes);
}

void ReadField(ByteReader& bytes, CompactElement& field) {
  field.face = ReadFace(bytes);
  field.font = bytes.S16();
  field.size = bytes.S16();
  field.field = bytes.S16();
  bytes.Skip(1);
  field.table = bytes.U8();
  field.events = GetDefaultObjectOptionBits(bytes.U8() != 0);
  field.justification = bytes.U8();
  field.isMultiLine = bytes.U8() != 0;
  bytes.Skip(1);
  ReadColours(bytes, field);
  field.method = bytes.S16();
  ReadControlEnd(bytes, field);
}

void ReadVariable(ByteReader& bytes, CompactElement& variable) {
  constexpr size_t kNameWidth = 12;
  variable.variable = bytes.PStringSlot(kNameWidth);
  variable.font = bytes.S16();
  variable.face = ReadFace(bytes);
  const int16_t size = bytes.S16();
  // The sign carries a flag: -12 is an interprocess variable of size 12.
  variable.isInterprocess = size < 0;
  variable.size = static_cast<int16_t>(std::abs(size));
  bytes.Skip(1);
  variable.justification = bytes.U8();
  ReadColours(bytes, variable);
  variable.displayType = bytes.U8();
  variable.standardAction = bytes.U8();
  variable.method = bytes.S16();
  variable.isMultiLine = bytes.U8() != 0;
  // The opposite sense of the byte in ReadField: here zero passes true, there anything but zero
  // does.
  variable.events = GetDefaultObjectOptionBits(bytes.U8() == 0);
  variable.character = bytes.U8();
  variable.keyCode = bytes.U8();
  variable.modifiers = bytes.U16();
  ReadControlEnd(bytes, variable);
}

}  // namespace

bool IsCompactForm(std::string_view data) { return data.starts_with(kCompactFormVersion); }

bool ReadCompactElement(ByteReader& bytes, CompactElement& element) {
  // The kind is the high byte of the word. Assigning a new element also clears what an earlier
  // call left in it, such as rules that this one lacks.
  element = {.kind = static_cast<uint8_t>(bytes.U16() >> 8)};
  if (element.kind == 0) return false;
  element.bounds.top = bytes.S16();
  element.bounds.left = bytes.S16();
  element.bounds.bottom = bytes.S16();
  element.bounds.right = bytes.S16();
  switch (element.kind) {
    case kFieldObject: ReadField(bytes, element); break;
    case kRectangleObject:
    case kRoundRectObject:
    case kOvalObject:
    case kLineObject: ReadShape(bytes, element); break;
    case kTextObject:
    case kGroupBoxObject: ReadText(bytes, element); break;
    case kActiveObject: ReadVariable(bytes, element); break;
    case kPictureObject: element.text = ReadPadded(bytes, bytes.U32()); break;
    case kSubformObject: ReadSubform(bytes, element); break;
    case kMatrixObject: ReadMatrix(bytes, element); break;
    case kGroupObject: break;
    // The length of an unknown kind can't be told, so the reader has no way to reach the element
    // after it.
    default: return false;
  }
  // The single reads aren't checked, so this one answer covers them all. After false the element
  // may be partly filled.
  return bytes.Ok();
}

}  // namespace zv
