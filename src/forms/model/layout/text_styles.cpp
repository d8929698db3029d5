/*
 * Works out the font, size and face that an object's text shows with, and fits the object's height
 * to the style it follows. ShownTextLook only reads that look, while LeaveStyle writes it into the
 * object and drops the style; both rely on LookWithStyle. FitToStyle is for an object just read,
 * while the read state still holds the line height stored for its style.
 */
#include "forms/model/layout/text_styles.h"

#include <utility>

#include "data/assets/dialog_styles.h"
#include "data/assets/style_sheets.h"
#include "data/structure/tables.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

struct StyledText {
  const TextLook* look = nullptr;
  int16_t styleSheet = kNoStyleSheet;
};
// Objects that are neither static text nor editable get a null look and kNoStyleSheet, so
// ShownTextLook answers nothing for them and FitToStyle leaves them alone.
StyledText TextOf(const LayoutObject& object) {
  if (const auto* text = dynamic_cast<const StaticTextObject*>(&object))
    return {&text->textLook, text->styleSheet};
  const auto* control = dynamic_cast<const EditableObject*>(&object);
  return control ? StyledText{&control->text, control->styleSheet} : StyledText();
}

enum class Follows : uint8_t { kNothing, kEachLine, kFewLines, kButton, kDropList };

// Some old formats are one character that names a built-in one: these show pictures.
bool ShowsPicture(const VarObject& variable) {
  const std::string_view format = variable.format.View();
  return format.size() == 1 && format[0] >= 16 && format[0] <= 24;
}

Follows HowItFollows(const LayoutObject& object) {
  if (object.GetRecordKind() == kTextObject) return Follows::kEachLine;
  if (const auto* field = dynamic_cast<const FieldObject*>(&object)) {
    const TableDefinition table = GetTable(field->tableNumber);
    // A stored form may name a field that the table lacks, so the number is checked, counting from
    // 1, before the field is asked for. A field that isn't found is treated as text.
    const bool isBoolean = table && field->fieldNumber > 0 &&
                           field->fieldNumber <= table.FieldCount() &&
                           table.Field(field->fieldNumber).type == kBooleanField;
    return isBoolean ? Follows::kNothing : Follows::kFewLines;
  }
  const auto* variable = dynamic_cast<const VarObject*>(&object);
  if (!variable) return Follows::kNothing;
  switch (variable->displayType) {
    case kEntryDisplay:
    case kShownTextDisplay: return ShowsPicture(*variable) ? Follows::kNothing : Follows::kFewLines;
    case kButtonDisplay:
    case kDefaultButtonDisplay: return Follows::kButton;
    case kPopupDisplay5:
    case kDropDownListDisplay: return Follows::kDropList;
    case kRadioButtonDisplay:
    case kCheckBoxDisplay: return Follows::kButton;
    default: return Follows::kNothing;
  }
}

}  // namespace

TextLook LookWithStyle(TextLook own, int16_t styleSheet) {
  if (styleSheet == kNoStyleSheet) return own;
  const SheetFont style = GetStyleSheet(styleSheet);
  own.font = style.font;
  own.size = style.size;
  // The face bits are added, not replaced: what the text sets for itself stays on under a plain
  // style.
  own.face |= style.face;
  return own;
}

std::optional<TextLook> ShownTextLook(const LayoutObject& object) {
  const StyledText text = TextOf(object);
  if (!text.look) return {};
  return LookWithStyle(*text.look, text.styleSheet);
}

void LeaveStyle(LayoutObject& object) {
  const auto leave = [](TextLook& own, int16_t& styleSheet) {
    // The sheet is cleared in the same step that hands its old number on, so the style is merged
    // into the text once and not looked up again later.
    own = LookWithStyle(own, std::exchange(styleSheet, kNoStyleSheet));
  };
  if (auto* text = dynamic_cast<StaticTextObject*>(&object))
    leave(text->textLook, text->styleSheet);
  if (auto* control = dynamic_cast<EditableObject*>(&object))
    leave(control->text, control->styleSheet);
}

void FitToStyle(LayoutObject& object, const ObjectStreamReadState& state) {
  constexpr int kFewLines = 2, kButtonMargin = 2, kDropListMargin = 3;
  const int16_t style = TextOf(object).styleSheet;
  if (style == kNoStyleSheet || !FollowsStyles(state.isProgramForm)) return;
  const int line = GetStyleSheetFontInfo(style), stored = state.font.styleLineHeight;
  const int height = object.bounds.bottom - object.bounds.top;
  // Stored heights of 0 must stop here, since they are divisors below.
  if (line <= 0 || stored <= 0 || line == stored) return;
  int wanted = height;
  switch (HowItFollows(object)) {
    case Follows::kNothing: return;
    // Scales in proportion, also downwards: with 12 stored, 15 now and a height of 24, it becomes
    // 15 * 24 / 12 = 30.
    case Follows::kEachLine: wanted = line * height / stored; break;
    case Follows::kFewLines:
      // The division drops the remainder, so less than three stored lines count as few: with 12
      // stored, a height of 35 follows and one of 36 stays.
      if (height / stored <= kFewLines) wanted = line * height / stored;
      break;
    case Follows::kButton:
      // Controls never shrink, and grow by the difference only when the new line no longer fits.
      // From 12 to 16, a height of 20 stays (16 is not above 18), but 17 becomes 21.
      if (line > stored && line > height - kButtonMargin) wanted += line - stored;
      break;
    case Follows::kDropList:
      if (line > stored && line > height - kDropListMargin) wanted += line - stored;
      break;
  }
  object.bounds.bottom = ClampToPort(object.bounds.top + wanted);
}

}  // namespace zv
