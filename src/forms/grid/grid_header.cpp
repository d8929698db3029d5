/*
 * Ties a column's header to two variables, one for the sort value and one for the picture, and
 * draws the header cell. VGridHeader keeps a copy of the sort value: SetSortValue writes it out to
 * the variable, and RefreshFromVariable reads it back once the variable has changed. Drawing
 * doesn't go through that class but takes settings and button state from HeaderDrawing. It draws
 * the button first, then the picture, then the title in the room that the picture leaves.
 */
#include "forms/grid/grid_header.h"

#include <algorithm>

#include "lang/interp/values/string_list_reference.h"
#include "toolbox/controls/text/styled_text_box.h"
#include "toolbox/core/settings.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int32_t kMargin = 2, kSortArrowWidth = 14;

// Shifts a rectangle of the view by the port's origin: with an origin of (10, 20), one at (5, 5)
// lands at (15, 25).
Rect InPort(const VPainter& painter, const VRect& rect) {
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  VRect moved = rect;
  moved.SetPosition(rect.GetX() + h, rect.GetY() + v);
  Rect area;
  moved.ToQDRect(area);
  return area;
}

// Answers what it leaves for the title.
VRect DrawHeaderPicture(VPainter& painter, const VRect& room, const GridHeader& header) {
  const NamedPicture picture = LoadHeaderPicture(header);
  if (!picture) return room;
  const int32_t width = std::min(picture.width, room.GetWidth());
  const int32_t height = std::min(picture.height, room.GetHeight());
  const int32_t left = header.isPictureAtRight ? room.GetRight() - width : room.GetX();
  const VRect place(left, room.GetY() + (room.GetHeight() - height) / 2, width, height);
  // The part has the size of the place, so a picture too big for the room is cut at its right or
  // bottom instead of shrinking.
  const Rect part{0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)};
  DrawPicturePart(picture, part, InPort(painter, place), true);
  // In a room 100 wide, a picture of 30 leaves 70 for the title, which starts 30 further right
  // unless the picture is at the right.
  const int32_t rest = header.isPictureAtRight ? room.GetX() : room.GetX() + width;
  return {rest, room.GetY(), room.GetWidth() - width, room.GetHeight()};
}

}  // namespace

VGridHeader::VGridHeader(VFormContext& form, const GridHeader& settings)
    : fVariable(form, settings.variable), fPicture(form, settings.pictureVariable) {}

void VGridHeader::CreateVariableIfUndefined() {
  const auto create = [](BoundVariable& variable, uint8_t type) {
    const VariableEntry* entry = variable.Find();
    // A value that is already there stays, even one of another type.
    if (entry && entry->value.type != kZvUndefined) return;
    OwnedValue value;
    value.type = type;
    value.bytes = {};
    variable.Replace(std::move(value));
  };
  create(fVariable, kZvLongint);
  create(fPicture, kZvPicture);
}

void VGridHeader::SetSortValue(int32_t value) {
  if (value == fSortValue) return;
  fSortValue = value;
  // A missing variable, or one of a type not listed below, doesn't get the value; fSortValue keeps
  // it all the same.
  VariableEntry* entry = fVariable.Find();
  if (!entry) return;
  switch (entry->value.type) {
    case kZvReal: entry->value.real = value; break;
    case kZvInteger: entry->value.integer = static_cast<int16_t>(value); break;
    case kZvLongint: entry->value.longint = value; break;
    default: return;
  }
  fVariable.Changed();
  // Asking at once uses up the change just announced, so that RefreshFromVariable doesn't take it
  // for one made by a method.
  fVariable.HasChanged();
}

bool VGridHeader::RefreshFromVariable() {
  // The picture is asked before the early return, so that its change is noticed even if the sort
  // variable has none.
  const bool hasNewPicture = fPicture.HasName() && fPicture.HasChanged();
  if (!fVariable.HasName() || !fVariable.HasChanged()) return hasNewPicture;
  const VariableEntry* entry = fVariable.Find();
  // A value of another type still counts as a change, but leaves fSortValue as it was.
  if (entry && (entry->value.type == kZvReal || entry->value.type == kZvInteger ||
                entry->value.type == kZvLongint))
    fSortValue = ValueToLongint(entry->value);
  return true;
}

NamedPicture LoadHeaderPicture(const GridHeader& header) {
  PStr<255> reference;
  if (header.pictureSource != GridHeader::kVariable) {
    if (!header.pictureName.IsEmpty())
      ConcatPascalStrings(reference, {":", header.pictureName.View()});
  } else if (header.pictureVariable.scope == kInterprocessScope) {
    ConcatPascalStrings(reference,
                        {PView(gSettings.interprocessPrefix), header.pictureVariable.name.View()});
  } else {
    reference = header.pictureVariable.name;
  }
  return reference.IsEmpty() ? NamedPicture() : FindNamedPicture(reference);
}

PStr<255> HeaderTitle(const GridHeader& header) {
  return header.title.View().starts_with(':') ? ResolveStringListReference(header.title)
                                              : header.title;
}

TextStyle StyleOf(const GridFont& font, int32_t usualColour) {
  const int32_t colour = font.colour < 0 ? usualColour : font.colour;
  const auto part = [&](int shift) {
    // Multiplying by 257 spreads 8 bits over 16: 0x80 becomes 0x8080 and 0xFF becomes 0xFFFF.
    return static_cast<uint16_t>((colour >> shift & 0xFF) * 257);
  };
  return {.font = font.font,
          .size = font.size,
          .face = font.face,
          .color = {part(0), part(8), part(16)}};
}

void DrawGridHeader(VPainter& painter, const VRect& cell, const HeaderDrawing& drawing) {
  DrawHeaderButton(painter, cell, drawing.button);
  if (!drawing.header) return;
  const bool hasArrow = drawing.button.sortsUp || drawing.button.sortsDown;
  // The arrow's strip comes off the right: a sorted cell 100 wide keeps 100 - 4 - 14 = 82 for
  // picture and title.
  VRect room(cell.GetX() + kMargin, cell.GetY() + 1,
             cell.GetWidth() - 2 * kMargin - (hasArrow ? kSortArrowWidth : 0),
             cell.GetHeight() - 2);
  if (room.GetWidth() <= 0) return;
  room = DrawHeaderPicture(painter, room, *drawing.header);
  const PStr<255> title = HeaderTitle(*drawing.header);
  if (title.IsEmpty() || room.GetWidth() <= 0) return;

  const GridFont& font = drawing.header->font;
  StyledTextBox box{.style = StyleOf(font, drawing.textColour)};
  // Apart from kAutomatic, the numbers of GridJustification must agree with those of TextAlignment
  // for this cast to hold.
  box.alignment = font.justification == GridJustification::kAutomatic
                      ? TextAlignment::kCenter
                      : static_cast<TextAlignment>(font.justification);
  const VText text(title.View());
  const UniView characters(text);
  Rect area = InPort(painter, room);
  int32_t width, height;
  box.Measure(characters, area, width, height);
  // Text 12 high in a room of 20 moves down by 4; text taller than the room starts at its top.
  area.top = static_cast<int16_t>(area.top + std::max((area.bottom - area.top - height) / 2, 0));
  if (width > room.GetWidth()) box.alignment = TextAlignment::kLeft;  // its beginning tells most
  const StPort port(painter.GetPort());
  box.Draw(characters, area);
}

}  // namespace zv
