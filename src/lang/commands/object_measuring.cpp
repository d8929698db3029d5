/*
 * Works out the width and height that the contents of a form object need. SizeOf sorts the
 * objects: a control with active settings is measured by its display type, as a value or as a
 * title, another control by its formatted value, and a static text by its record. Kinds without a
 * measure of their own give zeros or keep their stored size. The greatest width goes down to the
 * text measuring so that lines can wrap, and GetBestObjectSize applies it once more to the result.
 */
#include "lang/commands/object_measuring.h"

#include <algorithm>

#include "forms/look/look_context.h"
#include "forms/look/look_manager.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/value_object.h"
#include "toolbox/controls/text/shared_text.h"

namespace zv {
namespace {

constexpr int16_t kThemeLook = 5;

ObjectSize SizeOfValue(VFormObject_Control& object, int32_t greatestWidth) {
  constexpr int32_t kUsualWidth = 10, kTextMargin = 3;
  constexpr ObjectSize kOfPictures{100, 100};
  VText text;
  // A value that does not format as text counts as a picture of 100 by 100; an empty text needs no
  // room at all.
  if (!object.FormatValueText(text)) return kOfPictures;
  if (text.IsEmpty()) return {};
  const int32_t lines = greatestWidth > 0 ? 2 : 1;
  // Rect takes the bottom before the right edge and holds 16-bit numbers, hence the clamping. A
  // greatest width of 200 gives a room two lines high and 200 wide; without a limit it is one line
  // high and 10 wide.
  const Rect room{0, 0, ClampToWord(lines * LineHeight(object.Settings().text)),
                  ClampToWord(greatestWidth > 0 ? greatestWidth : kUsualWidth)};
  ObjectSize size;
  object.MeasureValueText(text, room, false, size.width, size.height);
  // A text field measured at 50 ends as 54: 3 for the margin and 1 for the extra pixel.
  if (object.FieldTypeOf() == kTextField) size.width += kTextMargin;
  if (size.width > 0) ++size.width;
  return size;
}

ObjectSize SizeOfText(const TextRecord& record, int32_t greatestWidth) {
  VText text;
  text.SetChars(record.characters, kMacCharSet);
  const FontSaver font;
  UseFontOf(record.text);
  ObjectSize size;
  const VRect room(0, 0, greatestWidth > 0 ? greatestWidth : INT16_MAX, INT16_MAX);
  MeasureStyledTextInRect(nullptr, text, room, {}, size.width, size.height);
  if (size.width > 0) ++size.width;
  return size;
}

// What the looks without a best size of their own draw around a title.
ObjectSize MarginsOf(LookStyle style, int16_t look) {
  const bool isPlain = look == 1;
  switch (style) {
    case kStylePushButton: return isPlain ? ObjectSize{} : ObjectSize{3, 3};
    case kStyleRadioButton:
    case kStyleCheckBox: return isPlain ? ObjectSize{} : ObjectSize{23, 15};
    default: return {35, 4};
  }
}

ObjectSize SizeOfTitle(VFormObject_Control& object, LookStyle style) {
  constexpr int32_t kLowestPopup = 16;
  VIObj look(object);
  const bool isPopup = style == kStylePopup;
  const int16_t lookNumber = GetObjectLook(object.GetRecord().look);
  // Popups skip the look's own best size, because their width depends on the chosen element.
  if (!isPopup && lookNumber == kThemeLook && look.QueryBestRect()) {
    look.GetBestRect();
    return {look.Width(), look.Height()};
  }
  VText title;
  if (TypedValue value; isPopup && object.GetValue(value)) {
    GetElementTitle(object, value, ChosenElement(value), title);
  } else {
    title.FromPString(look.title);
  }
  ObjectSize size;
  object.MeasureValueText(title, {0, 0, INT16_MAX, INT16_MAX}, false, size.width, size.height);
  const ObjectSize margins = MarginsOf(style, lookNumber);
  // A popup title 12 high is raised to 15, and the default margin of 4 makes it 19.
  if (isPopup && size.height < kLowestPopup) size.height = kLowestPopup - 1;
  return {size.width + margins.width, size.height + margins.height};
}

ObjectSize SizeOfActiveObject(VFormObject_Control& object, int32_t greatestWidth,
                              const ObjectSize& now) {
  switch (object.Active()->displayType) {
    case kEntryDisplay:
    case kShownTextDisplay: return SizeOfValue(object, greatestWidth);
    case kButtonDisplay:
    case kDefaultButtonDisplay: return SizeOfTitle(object, kStylePushButton);
    case kRadioButtonDisplay: return SizeOfTitle(object, kStyleRadioButton);
    case kCheckBoxDisplay: return SizeOfTitle(object, kStyleCheckBox);
    case kPopupListDisplay:
    case kHierarchicalPopupDisplay:
    case kComboBoxDisplay:
    case kDropDownListDisplay: return SizeOfTitle(object, kStylePopup);
    default: return now;
  }
}

ObjectSize SizeOf(VFormObject& object, int32_t greatestWidth) {
  const Rect& place = object.GetStoredRect();
  const ObjectSize now{place.right - place.left, place.bottom - place.top};
  auto* control = dynamic_cast<VFormObject_Control*>(&object);
  if (control && control->Active()) return SizeOfActiveObject(*control, greatestWidth, now);
  if (control) return SizeOfValue(*control, greatestWidth);
  switch (object.GetKind()) {
    case kTextObject: return SizeOfText(*AsTextRecord(&object.GetRecord()), greatestWidth);
    case kSubformObject:
    case kGroupObject:
    case kLibraryPictureObject: return {};
    default: return now;
  }
}

}  // namespace

ObjectSize GetBestObjectSize(VFormObject& object, int32_t greatestWidth) {
  ObjectSize size = SizeOf(object, greatestWidth);
  // Titles and stored sizes are found without regard to the limit, so it is enforced here; the
  // height stays as measured.
  if (greatestWidth > 0) size.width = std::min(size.width, greatestWidth);
  return size;
}

}  // namespace zv
