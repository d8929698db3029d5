/*
 * Works out how large an object is by what it shows (lines of text, cells or frame of a picture,
 * rows of a subform's form) and gives it that size. NaturalSizeOf chooses the measure by kind and
 * answers nothing where there is none; WithSize then turns the answer into a rectangle that keeps
 * the top left corner. UseNaturalSize and UseNaturalSizeOf work through an edit of the editor,
 * while FitToForm and KeepLines change the object they are given directly. KeepLines needs the
 * answer HeightOfLines gave before the look of the text was changed.
 */
#include "design/formeditor/edit/natural_size.h"

#include <algorithm>
#include <cstdlib>

#include "data/assets/picture_library.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/form_reference.h"
#include "design/formeditor/properties/more_properties.h"
#include "forms/look/named_picture.h"
#include "forms/model/layout/form_preview.h"
#include "forms/model/layout/object_properties.h"
#include "forms/model/layout/text_styles.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/picture_grid.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

// Where the contents give no width: for titles that are empty, and as the least width of places
// for entry and fields.
constexpr int kUsualWidth = 100;

// Of all lines; a return at the end begins none.
ObjectSize SizeOfText(std::string_view text, const TextLook& look) {
  // TextWidth measures in the current font, so that of the look is set first; the saver has to
  // come before it to see the font that was in use.
  const FontSaver saver;
  UseFontOf(look);
  // Begins with one line, so an empty text is 0 wide and still one line high.
  ObjectSize size{0, LineHeight(look)};
  // "ab\rc\r" gives "ab" and "c": after the last return `start` is 5, the length of the text, and
  // the loop ends with two lines. A return in the middle counts: "a\r\rb" has three lines.
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find('\r', start), text.size());
    const std::string_view line = text.substr(start, end - start);
    // TextWidth takes a 16-bit count, so of a longer line only the first 32767 bytes are measured.
    const auto length = static_cast<int16_t>(std::min<size_t>(line.size(), INT16_MAX));
    size.width = std::max<int>(size.width, TextWidth(line.data(), 0, length));
    if (start > 0) size.height += LineHeight(look);
    start = end + 1;
  }
  return size;
}

ObjectSize CurrentSize(const LayoutObject& object) {
  const Rect bounds = NormalisedBounds(object);
  return {bounds.right - bounds.left, bounds.bottom - bounds.top};
}

// --- Kinds ---

// Whole cells of the picture.
std::optional<ObjectSize> SizeOfCells(const VarObject& control, ObjectSize now) {
  const VPictureButtonInfoBlock info(control.format, control.displayType == kPictureMenuDisplay);
  const NamedPicture picture = FindNamedPicture(info.picture);
  // Without cells there would be a division by zero columns or rows below.
  if (!picture || info.CellCount() == 0) return {};
  // Rounds down to whole cells, but keeps at least one. A picture 96 wide in 3 columns has cells
  // of 32: an object 100 wide becomes 96, one of 20 becomes 32. If the picture is 97 wide, the
  // single pixel left over is added and 100 becomes 97.
  const auto fit = [](int length, int32_t whole, int32_t cells) {
    const int cell = std::max(whole / cells, 1);
    return cell * std::max(length / cell, 1) + (whole % cells == 1 ? 1 : 0);
  };
  return ObjectSize{fit(now.width, picture.width, info.columns),
                    fit(now.height, picture.height, info.rows)};
}

std::optional<ObjectSize> SizeOfControl(const VarObject& control) {
  constexpr int kAroundTitle = 25, kBesideTitle = 20, kFrame = 5, kLowestSwitch = 18,
                kLowestList = 65, kTabPage = 50;
  const ObjectSize now = CurrentSize(control);
  const TextLook look = *ShownTextLook(control);
  const int line = LineHeight(look);
  // The format holds the title of these controls. A title 60 wide makes a button of 85 or a check
  // box of 80; an empty one gives 100 with nothing added.
  const auto titled = [&](int around) {
    return control.format.IsEmpty() ? kUsualWidth
                                    : SizeOfText(control.format.View(), look).width + around;
  };
  // Buttons and check boxes take exactly the size of their title and may shrink. Places for entry,
  // popups and tabs only grow, and what is already large enough stays.
  switch (control.displayType) {
    case kEntryDisplay:
    case kShownTextDisplay:
      return ObjectSize{std::max(now.width, kUsualWidth), std::max(now.height, line)};
    case kButtonDisplay:
    case kDefaultButtonDisplay: return ObjectSize{titled(kAroundTitle), line + kFrame};
    case kRadioButtonDisplay:
    case kCheckBoxDisplay: return ObjectSize{titled(kBesideTitle), std::max(line, kLowestSwitch)};
    case kPopupDisplay5:
    case kPopupListDisplay:
    case kDropDownListDisplay:
    case kHierarchicalPopupDisplay:
    case kComboBoxDisplay: return ObjectSize{now.width, std::max(now.height, line + kFrame)};
    case kArrayDisplay:
    case kHierarchicalListDisplay: {
      const int height = std::max(now.height, kLowestList);
      // Rounded up, so that no line is cut: with lines of 16, a height of 70 becomes 80. One of 40
      // is first raised to 65 and then becomes 80 too.
      return ObjectSize{now.width, (height + line - 1) / line * line};
    }
    case kTabControlDisplay: return ObjectSize{now.width, std::max(now.height, line + kTabPage)};
    case kPictureMenuDisplay:
    case kPictureButtonDisplay: return SizeOfCells(control, now);
    default: return {};
  }
}

std::optional<ObjectSize> SizeOfPicture(const ImageObject& image) {
  // Declared out here because `data` may point into it until the end. A picture of the object's
  // own goes before that of the library; only the copy made for it is owned here.
  OwnedHandle own;
  if (image.picture) own = OwnedHandle(NewHandleOf(image.picture->data(), image.picture->size()));
  const Handle data = own ? own.get() : GetLibraryPicture(image.libraryId);
  if (!data) return {};
  Rect frame{};
  // The frame needn't begin at 0, so the size is the difference of its edges.
  QDGetPictureBounds(reinterpret_cast<PicHandle>(data), &frame);
  return ObjectSize{frame.right - frame.left, frame.bottom - frame.top};
}

// As wide as its form, with whole rows.
std::optional<ObjectSize> SizeOfSubform(const SubFormObject& subform, TableDefinition formTable) {
  constexpr int kBesideRows = 59;
  const TableDefinition table = GetSubformTable(subform, formTable);
  const int16_t position = table ? FormReferenceIndex(GetSubformForm(subform, table)) : int16_t{0};
  // 0 stands for no table or no form: there is nothing to measure then.
  if (position == 0) return {};
  const FormRecord& entry = table.Form(position);
  const Handle stored = GetPseudoResource(kFormType, entry.id);
  FormLayout form;
  // The layout is read for its width alone; the rows come from the markers in `entry`. If it can't
  // be read there is no answer at all, not half of one.
  if (!stored || FormLayout::Read(stored, form) != FormError::kNone) return {};
  const int head = entry.headerEnd, rows = entry.detailEnd, row = rows - head;
  int height = std::max({CurrentSize(subform).height, row + kBesideRows, rows});
  // Cuts off the part of a row at the bottom. With the head ending at 20 and the rows at 36, a row
  // is 16 high: a height of 200 holds 11 of them and becomes 196. As the height is at least `rows`
  // before, one row is left in any case. Rows without height would divide by zero, so they leave
  // the height uncut.
  if (row > 0) height = head + (height - head) / row * row;
  return ObjectSize{ComputeFormSize(form).width, height};
}

// At least one pixel each way. The sums are made as int and clamped, since the edges of a Rect
// have only 16 bits.
Rect WithSize(const LayoutObject& object, ObjectSize size) {
  Rect bounds = NormalisedBounds(object);
  bounds.right = ClampToPort(bounds.left + std::max(size.width, 1));
  bounds.bottom = ClampToPort(bounds.top + std::max(size.height, 1));
  return bounds;
}

}  // namespace

// Only a box with a title has a least width. Its height has room for one line even without a
// title, as SizeOfText counts one for an empty text.
ObjectSize LeastSizeOf(const LayoutObject& object) {
  constexpr int kBesideTitle = 14, kBelowTitle = 5;
  if (object.GetRecordKind() != kGroupBoxObject) return {};
  const std::string& title = static_cast<const StaticTextObject&>(object).text;
  const ObjectSize size = SizeOfText(title, *ShownTextLook(object));
  return {title.empty() ? 0 : size.width + kBesideTitle, size.height + kBelowTitle};
}

// The kinds are told apart by class first and by record kind where classes are shared: a group box
// is a StaticTextObject too. A plain text takes the size of its letters and may shrink, while a
// box only grows until its title fits.
std::optional<ObjectSize> NaturalSizeOf(const LayoutObject& object, TableDefinition formTable) {
  constexpr int kAroundText = 4, kBesideBox = 15;
  const ObjectSize now = CurrentSize(object);
  if (const auto* text = dynamic_cast<const StaticTextObject*>(&object)) {
    const ObjectSize size = SizeOfText(text->text, *ShownTextLook(object));
    if (object.GetRecordKind() == kTextObject)
      return ObjectSize{size.width + kAroundText, size.height};
    return ObjectSize{std::max(size.width + kBesideBox, now.width),
                      std::max(size.height, now.height)};
  }
  if (object.GetRecordKind() == kFieldObject)
    return ObjectSize{std::max(now.width, kUsualWidth),
                      std::max<int>(now.height, LineHeight(*ShownTextLook(object)))};
  if (const auto* control = dynamic_cast<const VarObject*>(&object)) return SizeOfControl(*control);
  if (const auto* image = dynamic_cast<const ImageObject*>(&object)) return SizeOfPicture(*image);
  // Whole cells.
  if (const auto* matrix = dynamic_cast<const MatrixObject*>(&object)) {
    // Rounded down, with at least one pixel for each cell: 100 wide with 3 columns gives cells of
    // 33 and a width of 99.
    const int width = std::max(now.width / matrix->columns, 1),
              height = std::max(now.height / matrix->rows, 1);
    return ObjectSize{width * matrix->columns, height * matrix->rows};
  }
  const auto* subform = dynamic_cast<const SubFormObject*>(&object);
  // Asked for by hand, so this doesn't look at hasAutoSize as FitToForm does.
  return subform ? SizeOfSubform(*subform, formTable) : std::nullopt;
}

// Measures in earnest, which for a subform means reading its form, and stops at the first object
// that has a size.
bool HasNaturalSize(const LayoutEditor& editor) {
  return std::ranges::any_of(editor.GetSelectedObjects(), [&](const ObjectRef& object) {
    return NaturalSizeOf(*object, editor.GetTable()).has_value();
  });
}

bool UseNaturalSizeOf(LayoutEditor& editor, ObjectKey key) {
  const ObjectRef object = editor.FindObject(key);
  const auto size = object ? NaturalSizeOf(*object, editor.GetTable()) : std::nullopt;
  if (!size) return false;
  // Users who may not move the object get false as well. Both refusals come before the edit is
  // opened, so they leave none behind.
  if (editor.IsForUsers() && !MayUsersChange(*object, kPlaceForUsersProperty)) return false;
  FormEdit edit(editor, UndoKind::kResize);
  edit.Change(key, [&](LayoutObject& changed) { PlaceObject(changed, WithSize(*object, *size)); });
  return true;
}

void UseNaturalSize(LayoutEditor& editor) {
  // This edit stays open around those that UseNaturalSizeOf opens for the single objects.
  const FormEdit all(editor, UndoKind::kResize);
  // Goes through a copy of the selection, so that nothing the edits do to it can disturb the loop.
  for (const ObjectKey key : std::vector<ObjectKey>(editor.GetSelection()))
    UseNaturalSizeOf(editor, key);
}

// Opens no edit of its own: the caller answers for that. If the form can't be measured, the
// subform stays as it is.
void FitToForm(LayoutObject& object, TableDefinition formTable) {
  const auto* subform = dynamic_cast<const SubFormObject*>(&object);
  if (!subform || !subform->hasAutoSize) return;
  if (const auto size = SizeOfSubform(*subform, formTable))
    PlaceObject(object, WithSize(object, *size));
}

// For controls this relies on the order of the display types: those up to kShownTextDisplay have
// lines. A group box answers 0, although it has a title.
int HeightOfLines(const LayoutObject& object) {
  const auto* control = dynamic_cast<const VarObject*>(&object);
  const bool hasLines =
      control ? control->displayType <= kShownTextDisplay
              : object.GetRecordKind() == kTextObject || object.GetRecordKind() == kFieldObject;
  return hasLines ? LineHeight(*ShownTextLook(object)) : 0;
}

void KeepLines(LayoutObject& object, int heightBefore) {
  const int height = HeightOfLines(object);
  if (heightBefore < 1 || height < 1 || height == heightBefore) return;
  const int now = CurrentSize(object).height;
  Rect bounds = NormalisedBounds(object);
  // What was beyond whole lines is kept as it is. At a height of 50, lines that go from 16 to 20
  // give 3 lines and a rest of 2, so the new height is 62. An object lower than one line counts as
  // one: 10 becomes 20.
  const int lines = std::max(now / heightBefore, 1), rest = std::max(now - lines * heightBefore, 0);
  bounds.bottom = ClampToPort(bounds.top + rest + lines * height);
  PlaceObject(object, bounds);
}

}  // namespace zv
