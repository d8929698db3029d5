#include <algorithm>

#include "data/assets/picture_library.h"
#include "forms/look/look_manager.h"
#include "forms/model/layout/layout_object.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/records/standard_action.h"
#include "lang/interp/values/string_list_reference.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

constexpr size_t kMaxReferenceLength = 39;

// Only what resolves is replaced: a text may begin with ":" for itself.
PStr<255> ResolveFormat(PView format) {
  if (!format.starts_with(':') || format.size() > kMaxReferenceLength) return format;
  return ResolveStringListReference(format);
}

Rect Normalised(const Rect& rect) {
  return {std::min(rect.top, rect.bottom), std::min(rect.left, rect.right),
          std::max(rect.top, rect.bottom), std::max(rect.left, rect.right)};
}

bool IsSplitterAction(const ActiveObjectBody& object) {
  return object.displayType == kSplitterDisplay || (object.displayType == kInvisibleButtonDisplay &&
                                                    object.standardAction == kSplitterAction);
}

// Those that open or change records of a subform leave the focus there.
bool LeavesFocusAlone(uint8_t standardAction) {
  constexpr uint8_t kActions[] = {
      kOpenRecordAction, kDeleteHighlightedAction, kOpenNewRecordAction, kOpenNewRecordAction2,
      kEnterRowAction,   kShowRecordAction,        kAddRowAction};
  return std::ranges::find(kActions, standardAction) != std::end(kActions);
}

}  // namespace

void LayoutObject::FillHead(FormObjectRecord& record) const {
  static_cast<FormObjectHead&>(record) = *this;
  if (look == 0 && lookVariant == 0) return;
  record.look = &LookManager().GetHandler(look);
  record.lookVariant = lookVariant;
}

void DrawingObject::FillShape(ShapeRecord& record) const {
  FillHead(record);
  static_cast<ShapeSettings&>(record) = *this;
  record.bounds = Normalised(bounds);
  if (fShape != kLineObject) return;
  record.runsLeft = bounds.right < bounds.left;
  record.runsUp = bounds.bottom < bounds.top;
  if (lookVariant != 0) return;
  Rect& line = record.bounds;
  if (line.left == line.right) {
    line.right = static_cast<int16_t>(line.right + penWidth);
  } else if (line.top == line.bottom) {
    line.bottom = static_cast<int16_t>(line.bottom + penHeight);
  }
}

std::unique_ptr<FormObjectRecord> DrawingObject::MakeRecord() {
  auto record = std::make_unique<ShapeRecord>(fShape);
  FillShape(*record);
  return record;
}

std::unique_ptr<FormObjectRecord> MatrixObject::MakeRecord() {
  auto record = std::make_unique<MatrixRecord>();
  FillShape(*record);
  record->rows = rows;
  record->columns = columns;
  return record;
}

std::unique_ptr<FormObjectRecord> StaticTextObject::MakeRecord() {
  constexpr size_t kMaxReferencedText = 255;
  auto record = std::make_unique<TextRecord>(fKind);
  FillHead(*record);
  record->text = textLook;
  record->backPattern = fillPattern;
  record->isPainted = fillPatternIndex != 0;
  record->hasLookBackground =
      std::all_of(fillPattern.pat, fillPattern.pat + 4, [](uint8_t row) { return row == 0xFF; });
  if (text.size() > 1 && text.size() <= kMaxReferencedText && text.starts_with(':')) {
    record->characters = ResolveStringListReference(text).View();
  } else {
    record->characters = std::move(text);
  }
  return record;
}

std::unique_ptr<FormObjectRecord> ImageObject::MakeRecord() {
  auto record = std::make_unique<PictureRecord>(kPictureObject);
  FillHead(*record);
  static_cast<PictureSettings&>(*record) = *this;
  record->picture = std::move(picture);
  return record;
}

std::unique_ptr<FormObjectRecord> LibraryImageObject::MakeRecord() {
  auto record = std::make_unique<PictureRecord>(kLibraryPictureObject);
  FillHead(*record);
  static_cast<PictureSettings&>(*record) = *this;
  if (const Handle stored = GetLibraryPicture(libraryId)) record->picture = CopyHandleErr(stored);
  return record;
}

std::unique_ptr<FormObjectRecord> GroupObject::MakeRecord() {
  auto record = std::make_unique<GroupRecord>();
  FillHead(*record);
  return record;
}

std::unique_ptr<FormObjectRecord> SubFormObject::MakeRecord() {
  auto record = std::make_unique<SubformRecord>();
  FillHead(*record);
  static_cast<SubformSettings&>(*record) = *this;
  return record;
}

void EditableObject::FillControl(ControlRecord& record) const {
  FillHead(record);
  static_cast<ControlSettings&>(record) = *this;
  const bool hasBars = verticalScrollBar || horizontalScrollBar;
  record.wrapsOnBackground = isTransparent && !hasBars;
  if (!hasBars) return;
  if (!record.entry) record.entry.emplace();
  if (verticalScrollBar) record.entry->verticalScrollBar = true;
  if (horizontalScrollBar) record.entry->horizontalScrollBar = true;
}

std::unique_ptr<FormObjectRecord> FieldObject::MakeRecord() {
  auto record = std::make_unique<FieldObjectRecord>();
  FillControl(*record);
  record->format = ResolveFormat(format);
  if (isTransparent) record->text.backColour = kTransparentColour;
  record->table = tableNumber;
  record->field = fieldNumber;
  return record;
}

std::unique_ptr<FormObjectRecord> VarObject::MakeRecord() {
  auto record = std::make_unique<ActiveObjectRecord>();
  FillControl(*record);
  static_cast<ActiveObjectBody&>(*record) = *this;
  ApplyDisplayType(*record);
  return record;
}

void VarObject::ApplyDisplayType(ActiveObjectRecord& record) const {
  const bool isText = displayType == kEntryDisplay || displayType == kShownTextDisplay;
  const bool isBevel =
      displayType >= kBevelButtonDisplay && displayType <= kBevelRadioButtonDisplay;
  if (!isBevel) record.format = ResolveFormat(format);
  if (isText && isTransparent) record.text.backColour = kTransparentColour;
  if (!isText) record.multiLine = true;
  if (displayType != kCheckBoxDisplay) record.hasThreeStates = false;
  if (!IsSplitterAction(*this)) record.splitterOption = 0;
  record.showsScrollBar =
      displayType == kArrayDisplay || displayType == kHierarchicalListDisplay || verticalScrollBar;

  if (displayType == kComboBoxDisplay) record.takesFocus = true;
  if (displayType == kDropDownListDisplay && !IsPopupListRecord(record)) record.takesFocus = false;
  const bool isList = displayType == kPopupListDisplay || displayType == kDropDownListDisplay ||
                      displayType == kHierarchicalListDisplay || displayType == kComboBoxDisplay;
  record.listTakesFocus = isList && record.takesFocus;
  if (LeavesFocusAlone(standardAction)) record.takesFocus = false;
}

}  // namespace zv
