/*
 * Makes the single objects of a generated form and measures the texts that decide their size.
 * FormMaker keeps its own copy of the recipe and the table, and its methods return new objects
 * that the caller places and collects from back to front. A null result means that there is
 * nothing to show, such as a field without a place or a title without room. Texts are measured
 * with the names they show now, even where a reference is stored in their stead. Methods for head
 * texts are only noted as needs, which are tied to their object by its key and stored later.
 */
#include "design/wizard/object_makers.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "data/assets/default_events.h"
#include "data/assets/picture_cache.h"
#include "data/assets/style_sheets.h"
#include "data/structure/tables.h"
#include "design/formeditor/properties/control_properties.h"
#include "design/wizard/field_sizes.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/text_styles.h"
#include "forms/model/records/standard_action.h"
#include "forms/model/records/text_metrics.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/quickdraw_text.h"
#include "resources/design/form_wizard.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr Pattern kNoPattern{};

// Table 3 and field 5 give "<?[3]5>"; a 0 leaves its part out, so a table alone gives "<?[3]>".
std::string Reference(int16_t table, int16_t field) {
  std::string text = "<?";
  if (table != 0) text += "[" + std::to_string(table) + "]";
  if (field != 0) text += std::to_string(field);
  return text + ">";
}

PStr<255> FormatOf(const FieldRecord& field, const AFormSample& sample) {
  constexpr char kFullYear[] = "\x07", kUntitledBox[] = " ";
  if (field.type == kDateField) return kFullYear;
  if (field.type != kBooleanField) return {};
  // A Boolean's format is the text beside its box: a title made from the field's name, or a single
  // space where boxes have no titles.
  return HasTitledBoxes(sample) ? TitleOfBox(PView(field.name)) : PStr<255>(kUntitledBox);
}

// New records get the next one.
bool IsNumberOfRecords(const FieldRecord& field) {
  // Such a field must be unique, hold whole numbers and have no relation of its own, since a
  // related value comes from another record and can't simply be counted up.
  return (field.attributes & kFieldUnique) != 0 && !field.HasRelation() &&
         (field.type == kIntegerField || field.type == kLongintField ||
          field.type == kInteger64Field);
}

}  // namespace

TextExtent MeasureText(PView text, const StyleElement* style) {
  constexpr int32_t kSpare = 10;  // one part in so many
  const FontSaver saver;
  // Without a style a plain look is measured; a style sheet is laid over the element's own look,
  // as it can change font and size.
  TextLook look = style ? TextLookOf(*style) : TextLook{.font = 1, .size = 12};
  if (style && style->styleSheet) look = LookWithStyle(look, style->styleSheet);
  UseFontOf(look);
  const int32_t width = TextWidth(text.data(), 0, static_cast<int16_t>(text.size()));
  // A text measured as 100 wide gets 100 + 10 + 2 = 112, and an empty one still gets 2.
  return {width + width / kSpare + 2, LineHeight(look)};
}

// --- Many objects ---

void AppendObjects(NewObjects& objects, NewObjects more) {
  std::ranges::move(more, std::back_inserter(objects));
}

void OffsetObjects(NewObjects& objects, int32_t dh, int32_t dv) {
  for (const auto& object : objects) OffsetObject(*object, dh, dv);
}

Rect BoundsOfObjects(const NewObjects& objects) {
  if (objects.empty()) return {};
  // Starting with the first object, not with an empty rectangle, keeps the corner 0, 0 out:
  // objects between 20 and 80 give 20 to 80, not 0 to 80.
  Rect all = NormalisedBounds(*objects.front());
  for (const auto& object : objects) {
    const Rect own = NormalisedBounds(*object);
    all = {std::min(all.top, own.top), std::min(all.left, own.left),
           std::max(all.bottom, own.bottom), std::max(all.right, own.right)};
  }
  return all;
}

// --- Texts and fields ---

const StyleElement* FormMaker::Style(StyleElementNumber element) const {
  return fSample.styles.Find(ElementOfKind(fSample, element));
}

std::unique_ptr<StaticTextObject> FormMaker::MakeText(PView text, const StyleElement* style) const {
  auto object = std::make_unique<StaticTextObject>();
  object->text = text;
  ApplyStyleElement(*object, style);
  const TextExtent extent = MeasureText(text, style);
  // The text starts at the origin, and callers such as MakeTitle and the list builder then give it
  // its real place.
  object->bounds = {0, 0, ClampToPort(extent.height), ClampToPort(extent.width)};
  return object;
}

std::unique_ptr<StaticTextObject> FormMaker::MakeLabel(ChosenField field, bool isHeading) const {
  const FieldPlace place = PlaceOfChosenField(fTable, field);
  if (!place) return nullptr;
  // The element for a label directly follows the one for its field, hence the + 1.
  const int16_t element = static_cast<int16_t>(ElementOfField(fSample, fTable, field) + 1);
  const std::string end = fSample.Has(kColonLabels) && !isHeading ? ":" : "";
  auto label = MakeText(std::string(place.definition.Field(place.field).name.View()) + end,
                        fSample.styles.Find(element));
  const int16_t table = field.table ? field.table : int16_t{fTable->number};
  // Replaced after measuring, so that the bounds fit the name and colon that users see and not the
  // reference.
  if (fSample.Has(kDynamicNames)) label->text = Reference(table, field.field) + end;
  return label;
}

std::unique_ptr<FieldObject> FormMaker::MakeField(ChosenField field, const Rect& bounds) const {
  const FieldPlace place = PlaceOfChosenField(fTable, field);
  // Callers have to expect null here unless they have checked the field's place themselves.
  if (!place) return nullptr;
  const FieldRecord& record = place.definition.Field(place.field);
  auto object = std::make_unique<FieldObject>();
  object->bounds = bounds;
  object->name = record.name;
  // Chosen fields have table 0 for the form's own table, but the object needs the real number.
  object->tableNumber = field.table ? field.table : int16_t{fTable->number};
  object->fieldNumber = field.field;
  object->eventMask = GetDefaultObjectOptionBits(true);
  object->script = 0;
  object->format = FormatOf(record, fSample);
  ApplyStyleElement(*object, fSample.styles.Find(ElementOfField(fSample, fTable, field)));
  if (record.type == kTextField && fSample.kind == FormKind::kEntry) {
    constexpr int kScrollBar = 16;  // beside the text
    object->verticalScrollBar = true;
    // The bar takes its room from the field: one from 100 to 300 now ends at 284. A field from 100
    // to 110 ends at 101, so at least one pixel of width remains.
    object->bounds.right = ClampToPort(std::max(bounds.right - kScrollBar, bounds.left + 1));
  }
  // It grows on paper, where nobody can scroll.
  if (record.type == kTextField && fSample.IsOnPaper()) object->multiLine = false;
  // Only on the screen and for the form's own table, as new records are entered there;
  // MakeHiddenNumbers comes through here for its fields too.
  if (field.table == 0 && !fSample.IsOnPaper() && IsNumberOfRecords(record)) {
    object->entry.emplace().defaultValue = "#N";
    // Other records name this one by it, and a new number would lose them.
    object->entry->isEnterable = (record.relationFlags & kRelationTarget) == 0;
  }
  // Can't undo the default value set above, because that case needs table 0 and this one another
  // table.
  if (field.table != 0 && !fSample.Has(kEntersRelated)) {
    object->entry.emplace();
    object->entry->isEnterable = false;
  }
  return object;
}

NewObjects FormMaker::MakeHiddenNumbers(std::span<const ChosenField> shown, int16_t top) const {
  NewObjects hidden;
  // On paper the loop doesn't start, as no records are entered there.
  for (int16_t number = 1; !fSample.IsOnPaper() && number <= fTable.FieldCount(); ++number) {
    const ChosenField field{.field = number};
    if (std::ranges::count(shown, field) || !IsNumberOfRecords(fTable.Field(number))) continue;
    // One pixel in size and hidden: the field is there for its default value, not to be seen.
    hidden.push_back(MakeField(field, {top, 0, ClampToPort(top + 1), 1}));
    hidden.back()->isHidden = true;
  }
  return hidden;
}

std::unique_ptr<StaticTextObject> FormMaker::MakeTitle(const Rect& place) const {
  constexpr int16_t kSmallest = 11;
  if (!fSample.Has(kWithTitle) || place.right <= place.left || place.bottom <= place.top)
    return nullptr;
  const bool isTable = fTable->number != 0;
  // A table with number 0 has no name to show here, so the title is the recipe's name.
  auto title = MakeText(isTable ? GetTableName(fTable->number) : PStr<31>(fSample.name),
                        Style(kTitleElement));
  const int room = place.bottom - place.top;
  // A title with a style sheet keeps its size. Others shrink point by point until a line fits or
  // size 11 is reached, so the title may still be higher than its room.
  if (title->bounds.bottom > room && title->styleSheet == kNoStyleSheet) {
    while (title->textLook.size > kSmallest && LineHeight(title->textLook) > room)
      --title->textLook.size;
    title->bounds.bottom = LineHeight(title->textLook);
  }
  if (isTable && fSample.Has(kDynamicNames)) title->text = Reference(fTable->number, 0);
  const int height = title->bounds.bottom;
  // In a place that starts at 100 and is 40 high, a title of 20 starts at 110. One that is too
  // high starts at the top and reaches out below, which the max ensures.
  const int top = place.top + std::max((room - height) / 2, 0);
  title->bounds = {ClampToPort(top), place.left, ClampToPort(top + height), place.right};
  return title;
}

std::unique_ptr<GroupBoxObj> FormMaker::MakeGroupBox(const Rect& bounds, PView title) const {
  auto box = std::make_unique<GroupBoxObj>();
  box->text = title;
  ApplyStyleElement(*box, Style(kGroupBoxElement));
  box->bounds = bounds;
  return box;
}

// --- Drawings ---

std::unique_ptr<LineObject> FormMaker::MakeLine(const Rect& ends, int32_t colour) const {
  auto line = std::make_unique<LineObject>();
  line->bounds = ends;
  line->drawing.foreColour = colour;
  line->drawing.isHairline = fSample.IsOnPaper();
  return line;
}

std::unique_ptr<RectObject> FormMaker::MakeRect(const Rect& bounds, int32_t colour,
                                                int32_t line) const {
  auto rect = std::make_unique<RectObject>();
  rect->bounds = bounds;
  StoredDrawing& drawing = rect->drawing;
  drawing.foreColour = colour;
  drawing.fillPatternIndex = 1;
  // Becomes 1 with a line and 0 without one.
  drawing.penPatternIndex = line != kNoLine;
  drawing.isHairline = fSample.IsOnPaper();
  if (line == kNoLine) return rect;
  drawing.backColour = line;  // where the pattern of the pen has no dots
  // With no dots in the pen's pattern the line shows backColour alone, which leaves foreColour
  // free for the area inside.
  drawing.penPattern = kNoPattern;
  return rect;
}

std::unique_ptr<RectObject> FormMaker::MakeFrame(const Rect& bounds, int32_t colour,
                                                 int16_t border) const {
  auto frame = std::make_unique<RectObject>();
  frame->bounds = bounds;
  frame->lookVariant = border;
  frame->drawing.foreColour = colour;
  frame->drawing.isHairline = fSample.IsOnPaper();
  return frame;
}

// --- Pictures ---

std::unique_ptr<LibraryImageObject> FormMaker::MakePicture(int16_t number) const {
  // Number -5 is thus entry 5 of the library, and a picture of the program gets a negative id.
  const auto id = static_cast<int16_t>(-number);  // forms count the other way round
  const Counted<const CachedPicture> picture = GetCachedLibraryPicture(id, {});
  if (!picture || !picture->GetHandle()) return nullptr;
  // Frames need not begin at 0, 0, so just their width and height are used below.
  Rect frame{};
  QDGetPictureBounds(reinterpret_cast<PicHandle>(picture->GetHandle()), &frame);
  auto image = std::make_unique<LibraryImageObject>();
  image->libraryId = id;
  image->bounds = {0, 0, ClampToPort(frame.bottom - frame.top),
                   ClampToPort(frame.right - frame.left)};
  return image;
}

std::unique_ptr<LibraryImageObject> FormMaker::MakeBackground(const Rect& bounds) const {
  if (!fSample.Has(kWithPicture) || fSample.picture == 0) return nullptr;
  auto image = MakePicture(fSample.picture);
  if (!image) return nullptr;
  // The picture's own size gives way to the whole area, which tiling fills. The resize flags let
  // it grow with the window both ways.
  image->bounds = bounds;
  image->placement = PictureSettings::kTiled;
  image->resizeFlags = kGrowsHorizontally | kGrowsVertically;
  return image;
}

// --- Variables ---

std::unique_ptr<VarObject> FormMaker::MakeHeadText(const Rect& place, int16_t action,
                                                   bool isAtRight) {
  const AButtonAction* known = FindButtonAction(action);
  // Null also for an action that isn't known, since its name and method come from there.
  if (!known || place.right <= place.left || place.bottom <= place.top) return nullptr;
  auto text = std::make_unique<VarObject>();
  text->displayType = kShownTextDisplay;
  text->valueType = kTextField;
  text->name = known->objectName;
  text->eventMask = GetDefaultObjectOptionBits(false);
  text->script = 0;
  const StyleElement* style = Style(kButtonElement);
  ApplyStyleElement(*text, style);
  text->isTransparent = true;
  text->lookVariant = 0;
  text->text.justification = isAtRight ? kJustRight : kJustLeft;
  // One line high, measured with a digit, but no higher than the place: a line of 16 in a place of
  // 30 starts 7 below its top.
  const int height = std::min<int>(MeasureText("0", style).height, place.bottom - place.top);
  const int top = place.top + (place.bottom - place.top - height) / 2;
  text->bounds = {ClampToPort(top), place.left, ClampToPort(top + height), place.right};
  // StoreNeeds finds the object again by this key, after the form is complete. An empty method is
  // skipped there.
  fNeeds.push_back({.object = text->key, .method = MethodOf(*known)});
  return text;
}

std::string FormMaker::MethodOf(const AButtonAction& action) const {
  constexpr std::string_view kTablePlace = "^1";
  std::string text = action.method;
  // A method that doesn't mention its table works for a subtable as well and passes unchanged.
  if (fTable->number == 0 && text.find(kTablePlace) != text.npos) return {};  // a subtable
  const std::string table = "[" + std::string(GetTableName(fTable->number).View()) + "]";
  // For a table Orders each "^1" becomes "[Orders]". The search goes on behind the inserted name,
  // so a table name that contains "^1" itself isn't replaced again without end.
  for (size_t at = 0; (at = text.find(kTablePlace, at)) != text.npos; at += table.size())
    text.replace(at, kTablePlace.size(), table);
  return text;
}

std::unique_ptr<VarObject> FormMaker::MakeDivider(const Rect& place, int16_t column) const {
  constexpr uint64_t kClicks = 16;
  auto divider = std::make_unique<VarObject>();
  divider->displayType = kInvisibleButtonDisplay;
  divider->standardAction = kSplitterAction;
  divider->splitterOption = 1;  // the columns behind it give way
  divider->valueType = kLongintField;
  divider->eventMask = kClicks;
  divider->script = 0;
  divider->bounds = place;
  // The column's number tells the dividers of a form apart by name.
  divider->name = TextOf(kSplitterNameText) + std::to_string(column);
  return divider;
}

std::vector<int16_t> HeadTexts(const AFormSample& sample) {
  // On paper the page number stands alone; the other texts aren't considered then.
  if (sample.IsOnPaper() && sample.Has(kShowsPageNumber)) return {kPageNumberText};
  std::vector<int16_t> texts;
  if (sample.IsList()) return texts;
  // HasOnePage clears kSeveralPages in the maker's own recipe, so this text disappears when that
  // recipe is the one passed.
  if (sample.kind == FormKind::kEntry && sample.Has(kSeveralPages))
    texts.push_back(kPageOfPagesText);
  if (sample.Has(kShowsRecordNumber)) texts.push_back(kRecordNumberText);
  return texts;
}

int16_t DateTextOfHead(const AFormSample& sample) {
  if (!sample.IsOnPaper()) return 0;
  // Tested before the single options, because the test for the date alone would otherwise win and
  // drop the time.
  if (sample.Has(kShowsDate) && sample.Has(kShowsTime)) return kDateAndTimeText;
  if (sample.Has(kShowsDate)) return kDateText;
  return sample.Has(kShowsTime) ? int16_t{kTimeText} : int16_t{0};
}

}  // namespace zv
