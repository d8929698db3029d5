/*
 * Builds from designed objects the records that a form works with, and copies the objects
 * themselves. Each MakeRecord creates a record of its own type and has FillHead set the common
 * part, directly or by way of FillShape or FillControl. Settings are then copied in blocks by
 * assigning to a shared base type, and single fields are corrected after that, so a correction
 * must stay below the block that holds its field. The FormTraits argument carries what depends on
 * the form: its look, whether it is a program form, and whether references stay unresolved.
 */
#include <algorithm>

#include "data/assets/dialog_styles.h"
#include "data/structure/tables.h"
#include "forms/look/format_parts.h"
#include "forms/look/look_manager.h"
#include "forms/model/layout/layout_object.h"
#include "forms/model/layout/text_styles.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/records/standard_action.h"
#include "lang/interp/values/string_list_reference.h"

namespace zv {
namespace {

// The limit is inclusive: a format of 39 characters is still looked up, one of 40 is taken as it
// stands.
constexpr size_t kMaxReferenceLength = 39;

// Only what resolves is replaced: a text may begin with ":" for itself.
PStr<255> ResolveFormat(PView format, const FormTraits& form) {
  // An empty format has no colon in front and comes back unchanged, so callers needn't test for
  // it.
  if (form.keepsReferences || !format.starts_with(':') || format.size() > kMaxReferenceLength)
    return format;
  return ResolveStringListReference(format);
}

// The order is top, left, bottom, right, so {10, 50, 30, 20} becomes {10, 20, 30, 50}.
Rect Normalised(const Rect& rect) {
  return {std::min(rect.top, rect.bottom), std::min(rect.left, rect.right),
          std::max(rect.top, rect.bottom), std::max(rect.left, rect.right)};
}

// There are two ways to be a splitter: by display type, or as an invisible button with the
// splitter action. ApplyDisplayType clears the splitter option of anything else.
bool IsSplitterAction(const ActiveObjectBody& object) {
  return object.displayType == kSplitterDisplay || (object.displayType == kInvisibleButtonDisplay &&
                                                    object.standardAction == kSplitterAction);
}

// With all its parts.
PStr<255> WholeBevelFormat(PView format) {
  constexpr int32_t kParts = 12, kPlacePart = 7;
  // A format of one part or none gets the number 1 at part 7 of 12. With exactly 12 parts it is
  // complete and stays as it is; with any other count the number 0 is set at part 12.
  const int32_t count = CountFormatParts(format);
  if (count <= 1) return SetFormatPartNumber(format, 1, kPlacePart, kParts);
  return count == kParts ? PStr<255>(format) : SetFormatPartNumber(format, 0, kParts, kParts);
}

// Those that open or change records of a subform leave the focus there.
bool LeavesFocusAlone(uint8_t standardAction) {
  // An action listed here overrides the display type: ApplyDisplayType tests it last and clears
  // takesFocus.
  constexpr uint8_t kActions[] = {
      kOpenRecordAction, kDeleteHighlightedAction, kOpenNewRecordAction, kOpenNewRecordAction2,
      kEnterRowAction,   kShowRecordAction,        kAddRowAction};
  return std::ranges::find(kActions, standardAction) != std::end(kActions);
}

}  // namespace

// The first key is 1, which leaves 0 free to mean no object, as in the default argument of the
// ObjectNames constructor.
ObjectKey NewObjectKey() {
  static ObjectKey last = 0;
  return ++last;
}

std::unique_ptr<LayoutObject> DrawingObject::Clone() const {
  return std::make_unique<DrawingObject>(*this);
}
// Needed although the base class has a Clone: that one would make a plain DrawingObject and lose
// the rows and columns. A new subclass needs its own override for the same reason.
std::unique_ptr<LayoutObject> MatrixObject::Clone() const {
  return std::make_unique<MatrixObject>(*this);
}
std::unique_ptr<LayoutObject> StaticTextObject::Clone() const {
  return std::make_unique<StaticTextObject>(*this);
}
std::unique_ptr<LayoutObject> ImageObject::Clone() const {
  return std::make_unique<ImageObject>(*this);
}
std::unique_ptr<LayoutObject> LibraryImageObject::Clone() const {
  return std::make_unique<LibraryImageObject>(*this);
}
std::unique_ptr<LayoutObject> GroupObject::Clone() const {
  return std::make_unique<GroupObject>(*this);
}
std::unique_ptr<LayoutObject> SubFormObject::Clone() const {
  return std::make_unique<SubFormObject>(*this);
}
std::unique_ptr<LayoutObject> FieldObject::Clone() const {
  return std::make_unique<FieldObject>(*this);
}
std::unique_ptr<LayoutObject> VarObject::Clone() const {
  return std::make_unique<VarObject>(*this);
}

// The object's own look wins over that of the form, so look 0 in a form with look 3 gives handler
// 3. If both are 0 and there is no variant, the record's look is left unset; a variant alone still
// fetches handler 0.
void LayoutObject::FillHead(FormObjectRecord& record, const FormTraits& form) const {
  static_cast<FormObjectHead&>(record) = *this;
  const int16_t chosen = look ? look : form.look;
  if (chosen == 0 && lookVariant == 0) return;
  record.look = &LookManager().GetHandler(chosen);
  record.lookVariant = lookVariant;
}

void DrawingObject::FillShape(ShapeRecord& record, const FormTraits& form) const {
  FillHead(record, form);
  static_cast<ShapeSettings&>(record) = {.penWidth = drawing.penWidth,
                                         .penHeight = drawing.penHeight,
                                         .isFilled = drawing.fillPatternIndex != 0,
                                         .hasFrame = drawing.penPatternIndex != 0,
                                         .isHairline = drawing.isHairline,
                                         .fillPattern = drawing.fillPattern,
                                         .penPattern = drawing.penPattern,
                                         .foreColour = drawing.foreColour,
                                         .backColour = drawing.backColour};
  record.bounds = Normalised(bounds);
  if (fShape != kLineObject) return;
  // Normalising has lost the direction of the line, so it is read from the object's own bounds. A
  // line from left 50 to right 20 is recorded as 20 to 50 with runsLeft set.
  record.runsLeft = bounds.right < bounds.left;
  record.runsUp = bounds.bottom < bounds.top;
  if (lookVariant != 0) return;
  Rect& line = record.bounds;
  // An upright or level line has bounds without any area, so it is widened by its pen: left and
  // right at 40 with a pen width of 2 become 40 and 42. Slanting lines keep their bounds, and so
  // do lines with a look variant, which returned above.
  if (line.left == line.right) {
    line.right = static_cast<int16_t>(line.right + drawing.penWidth);
  } else if (line.top == line.bottom) {
    line.bottom = static_cast<int16_t>(line.bottom + drawing.penHeight);
  }
}

std::unique_ptr<FormObjectRecord> DrawingObject::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<ShapeRecord>(fShape);
  FillShape(*record, form);
  return record;
}

std::unique_ptr<FormObjectRecord> MatrixObject::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<MatrixRecord>();
  FillShape(*record, form);
  record->rows = rows;
  record->columns = columns;
  return record;
}

std::unique_ptr<FormObjectRecord> StaticTextObject::MakeRecord(const FormTraits& form) const {
  constexpr size_t kMaxReferencedText = 255;
  auto record = std::make_unique<TextRecord>(fKind);
  FillHead(*record, form);
  // The style sheet is applied while making the record; the object keeps its own text look, so a
  // changed style shows in the next record made.
  record->text = FollowsStyles(form.isProgramForm) ? LookWithStyle(textLook, styleSheet) : textLook;
  record->backPattern = fillPattern;
  record->isPainted = fillPatternIndex != 0;
  // Just the first four rows of the pattern are compared; the others have no influence.
  record->hasLookBackground =
      std::all_of(fillPattern.pat, fillPattern.pat + 4, [](uint8_t row) { return row == 0xFF; });
  // A lone ":" is ordinary text, hence the test for more than one character. The limit is wider
  // than for formats: 255 characters are still looked up, 256 are not.
  if (!form.keepsReferences && text.size() > 1 && text.size() <= kMaxReferencedText &&
      text.starts_with(':')) {
    record->characters = ResolveStringListReference(text).View();
  } else {
    record->characters = text;
  }
  return record;
}

std::unique_ptr<FormObjectRecord> ImageObject::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<PictureRecord>(kPictureObject);
  FillHead(*record, form);
  static_cast<PictureSettings&>(*record) = *this;
  // The record gets a handle of its own, made from the picture's bytes. Without a picture the
  // record's handle stays as it was constructed.
  if (picture) record->picture.reset(NewHandleOf(picture->data(), picture->size()));
  return record;
}

std::unique_ptr<FormObjectRecord> LibraryImageObject::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<PictureRecord>(kLibraryPictureObject);
  FillHead(*record, form);
  static_cast<PictureSettings&>(*record) = *this;
  // The picture is fetched by id and name whenever a record is made, not kept in the object.
  record->libraryPicture = GetCachedLibraryPicture(libraryId, libraryName);
  return record;
}

// The record gets no more than the common head; members are not turned into records here.
std::unique_ptr<FormObjectRecord> GroupObject::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<GroupRecord>();
  FillHead(*record, form);
  return record;
}

std::unique_ptr<FormObjectRecord> SubFormObject::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<SubformRecord>();
  FillHead(*record, form);
  static_cast<SubformSettings&>(*record) = *this;
  record->options |= kVerticalScrollBar;
  // A negative source is a table number with its sign turned. With 3 tables, -5 gives 5 > 3 and
  // the source becomes 0, while -3 stays. Zero and positive sources pass untouched.
  if (-source > CountTables()) record->source = 0;  // it stays empty
  return record;
}

// The common part of fields and variables. Both callers go on to change what is set here, so it
// must run first in them.
void EditableObject::FillControl(ControlRecord& record, const FormTraits& form) const {
  FillHead(record, form);
  static_cast<ControlSettings&>(record) = *this;
  if (FollowsStyles(form.isProgramForm)) record.text = LookWithStyle(text, styleSheet);
  // References to a string list for help tips are kept in program forms alone; elsewhere both
  // numbers are cleared.
  if (!form.isProgramForm) record.helpTip.stringList = record.helpTip.stringItem = 0;
  const bool hasBars = verticalScrollBar || horizontalScrollBar;
  record.wrapsOnBackground = isTransparent && !hasBars;
  if (!hasBars) return;
  // The scroll bar flags live in the optional entry settings, so these are created if the object
  // has none. Flags are only ever switched on here; those already set in an existing entry remain.
  if (!record.entry) record.entry.emplace();
  if (verticalScrollBar) record.entry->verticalScrollBar = true;
  if (horizontalScrollBar) record.entry->horizontalScrollBar = true;
}

std::unique_ptr<FormObjectRecord> FieldObject::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<FieldObjectRecord>();
  FillControl(*record, form);
  record->format = ResolveFormat(format, form);
  // This has to follow FillControl, which may replace the whole text look with that of a style
  // sheet.
  if (isTransparent) record->text.backColour = kTransparentColour;
  // Table and field are cleared together, so a field number is never left with a table that
  // doesn't exist. With 3 tables, table 4 gives 0 and 0.
  const bool hasTable = tableNumber >= 0 && tableNumber <= CountTables();
  record->table = hasTable ? tableNumber : int16_t{0};
  record->field = hasTable ? fieldNumber : int16_t{0};  // 0: it stays empty
  return record;
}

std::unique_ptr<FormObjectRecord> VarObject::MakeRecord(const FormTraits& form) const {
  auto record = std::make_unique<ActiveObjectRecord>();
  FillControl(*record, form);
  // The body is copied before ApplyDisplayType runs, because that corrects fields of the body and
  // asks IsPopupListRecord about the finished record.
  static_cast<ActiveObjectBody&>(*record) = *this;
  ApplyDisplayType(*record, form);
  return record;
}

void VarObject::ApplyDisplayType(ActiveObjectRecord& record, const FormTraits& form) const {
  const bool isText = displayType == kEntryDisplay || displayType == kShownTextDisplay;
  // This range test relies on the order of the DisplayType values: the bevel types must stay next
  // to each other.
  const bool isBevel =
      displayType >= kBevelButtonDisplay && displayType <= kBevelRadioButtonDisplay;
  // Bevel formats are completed but not looked up as references; the other types go the opposite
  // way.
  record.format = isBevel ? WholeBevelFormat(format) : ResolveFormat(format, form);
  if (isText && isTransparent) record.text.backColour = kTransparentColour;
  if (!isText) record.multiLine = true;
  if (displayType != kCheckBoxDisplay) record.hasThreeStates = false;
  if (!IsSplitterAction(*this)) record.splitterOption = 0;
  record.showsScrollBar =
      displayType == kArrayDisplay || displayType == kHierarchicalListDisplay || verticalScrollBar;

  // Later lines win: a combo box takes the focus, unless its standard action is one that leaves
  // the focus alone. For types and actions not named here the copied setting stands.
  if (displayType == kComboBoxDisplay) record.takesFocus = true;
  if (displayType == kDropDownListDisplay && !IsPopupListRecord(record)) record.takesFocus = false;
  if (LeavesFocusAlone(standardAction)) record.takesFocus = false;
}

}  // namespace zv
