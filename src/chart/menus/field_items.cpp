/*
 * Puts fields and the values of formulas on a page, and changes or dissolves those already there.
 * A value is a ChartReference that covers a stretch of characters in a text; a picture holds its
 * table and field itself. The Has functions decide whether an item can be used. New values go into
 * the text being written or become an object, and changes to old ones go through ChosenValues.
 * Dialogs, alerts and formulas may close the area, so the code keeps its number, pauses the text
 * and finds the area again before going on.
 */
#include "chart/menus/field_items.h"

#include <algorithm>
#include <set>
#include <string>

#include "chart/dialogs/field_dialogs.h"
#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/text/page_text.h"
#include "chart/document/text/reference_list.h"
#include "chart/document/text/reference_values.h"
#include "chart/editor/files/page_files.h"
#include "chart/editor/tools/text_editing.h"
#include "data/structure/tables.h"
#include "forms/print/print_totals.h"
#include "forms/runtime/userenv/user_list.h"
#include "platform/draw/draw_picture.h"
#include "resources/charts/pages.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Handed back as plain numbers, with 0 for success. The two names for 7 give the caller the same
// result.
enum PageFieldError : int16_t {
  kNoSuchTable = 6,
  kOwnField = 7,
  kNoSuchField = 7,
  kIsPicture = 54
};

// Null for a text without references as well as for other objects, so callers need one test.
const ChartObject::Text* TextWithReferences(const ChartObject& object) {
  const auto* text = object.As<ChartObject::Text>();
  return text && !text->references.empty() ? text : nullptr;
}
bool ShowsField(const ChartObject& object) {
  const auto* picture = object.As<ChartObject::Picture>();
  return TextWithReferences(object) || (picture && picture->field > 0);
}
// An empty range takes in everything. Otherwise they must overlap by a character: a value at 5 of
// length 4 is in 8 to 12, but not in 9 to 12.
bool IsIn(const ChartReference& value, const PageTextRange& range) {
  return range.Length() == 0 ||
         (value.start < range.end && value.start + value.length > range.start);
}
// The walk stops at the first object that passes, and the negation turns that stop into true.
// While a text is written the test isn't used: a reference within the selection decides.
template <class Test>
bool HasObject(const PageState& state, const Test& test) {
  if (!state.isEditable) return false;
  if (!state.text)
    return !ForEachObject(state.selected, [&](const ChartObject& one) { return !test(one); });
  const ChartObject::Text* text = TextWithReferences(state.text->GetObject());
  return text && std::ranges::any_of(text->references, [&](const ChartReference& value) {
           return IsIn(value, state.text->GetSelection());
         });
}

// What an item for values is about: those of the selected objects. In a text that is written those
// that are selected there, or all; whoever writes it goes on afterwards.
class ChosenValues {
 public:
  explicit ChosenValues(ChartArea& area)
      : fArea(area.GetReference()),
        fPage(area.ShareDocument()),
        fText(area.PauseText()),
        fIds(fText ? std::vector{fText->id} : fPage->GetSelection()) {}
  // Found by number, as the area may have been closed since. Every way out of a command passes
  // here, so the writer gets his text back after a cancelled dialog too.
  ~ChosenValues() {
    if (ChartArea* open = ChartArea::Find(fArea)) open->ResumeText(fText);
  }
  // A copy would resume the same text a second time.
  ChosenValues(const ChosenValues&) = delete;
  ChosenValues& operator=(const ChosenValues&) = delete;

  bool Holds(const ChartReference& value) const { return !fText || IsIn(value, fText->selection); }
  // What all of them have. Empty: they differ.
  std::string CommonFormat() const {
    // The result is also empty if there are no values, or if their one common format is empty.
    std::set<std::string> formats;
    ForEach([&](const ChartReference& value) { formats.insert(value.format); });
    return formats.size() == 1 ? *formats.begin() : std::string();
  }
  bool HasNumbers() const {
    bool hasNumbers = false;
    ForEach([&](const ChartReference& value) {
      // Without a table it is no field, and doesn't count as a number here.
      const TableDefinition table = value.table > 0 ? GetTable(value.table) : TableDefinition();
      hasNumbers |=
          table && table.HasField(value.field) && IsNumericField(table.Field(value.field).type);
    });
    return hasNumbers;
  }
  void Change(ChartUndoKind kind, const ObjectChange& change) const {
    // One change spans all the objects, so they belong to a single step. An object is refreshed
    // only if the function says that it changed something, as its text may now read differently.
    ChartChange open(*fPage, kind);
    for (const int32_t id : fIds) {
      ChartObject* object = open.Edit(ObjectId(id));
      if (object && ChangeObject(*object, change))
        RefreshObject(*object, fPage->settings.showsValues);
    }
  }

 private:
  template <class Visit>
  void ForEach(const Visit& visit) const {
    for (const int32_t id : fIds) {
      // Objects that are gone are passed over, and the parts of one are visited with it.
      const ChartObjectRef object = fPage->Find(id, false);
      if (!object) continue;
      ForEachObject(*object, [&](const ChartObject& one) {
        const ChartObject::Text* text = TextWithReferences(one);
        for (size_t i = 0; text && i < text->references.size(); ++i)
          if (Holds(text->references[i])) visit(text->references[i]);
        return true;
      });
    }
  }

  // The order matters: members are set up as declared, and fIds is taken from fText or, without
  // one, from fPage.
  const int32_t fArea;
  const std::shared_ptr<ChartDocument> fPage;
  const std::optional<ChartArea::PausedText> fText;
  const std::vector<int32_t> fIds;
};

// Needs a table and field that exist, so CheckField comes before it.
ChartReference ReferenceTo(int16_t table, int16_t field) {
  ChartReference reference = MakeFieldReferenceTo(table, field);
  if (GetTable(table).Field(field).type == kBooleanField)
    reference.format = GetIndexedString(kBooleanFormatText).View();
  return reference;
}

int16_t CheckField(int16_t table, int16_t field) {
  const TableDefinition definition = table > 0 ? GetTable(table) : TableDefinition();
  if (!definition) return kNoSuchTable;
  return definition.HasField(field) ? int16_t{0} : int16_t{kNoSuchField};
}

// As large as it is, or a small square that waits for one.
ChartObject MakeFieldPicture(int16_t table, int16_t field, bool showsValues) {
  constexpr int16_t kUsualSide = 72;
  // Heights count downwards from 0 as negative numbers in the document, so a picture of 72 pixels
  // has its bottom at -UnitsOfPixels(72).
  const auto boundsOf = [](int32_t width, int32_t height) {
    return DocRect{0, 0, -UnitsOfPixels(height), UnitsOfPixels(width)};
  };
  ChartObject object = MakePicture(boundsOf(kUsualSide, kUsualSide), nullptr);
  auto& picture = *object.As<ChartObject::Picture>();
  picture.table = table;
  picture.field = field;
  // Must follow the table and field, as it fetches the picture by them; its size is read
  // afterwards.
  RefreshObject(object, showsValues);
  // Stays empty if there is no picture, and the object then keeps its square of 72.
  Rect frame{};
  if (picture.picture)
    QDGetPictureBounds(reinterpret_cast<PicHandle>(picture.picture->get()), &frame);
  if (frame.right > frame.left && frame.bottom > frame.top)
    object.bounds = boundsOf(frame.right - frame.left, frame.bottom - frame.top);
  return object;
}

}  // namespace

bool HasFieldReferences(const PageState& state) {
  return HasObject(state,
                   [](const ChartObject& one) { return TextWithReferences(one) != nullptr; });
}
bool HasFields(const PageState& state) { return HasObject(state, ShowsField); }

bool HasSelectedText(const PageState& state) {
  constexpr int32_t kLongest = 253;
  // Zero when no text is being written, which rules the item out. A selection of 253 still passes,
  // one of 254 doesn't.
  const int32_t length = state.text ? state.text->GetSelection().Length() : 0;
  return state.isEditable && length > 0 && length <= kLongest;
}

int16_t InsertFieldIntoText(ChartArea& area, int16_t table, int16_t field) {
  if (const int16_t error = CheckField(table, field)) return error;
  const uint8_t type = GetTable(table).Field(field).type;
  // These have no text that could stand among the characters.
  if (type == kPictureField || type == kBlobField) return kIsPicture;
  const ChartReference reference = ReferenceTo(table, field);
  const auto shown = ShownText(reference, area.GetDocument().settings.showsValues);
  if (shown && area.GetTextEditing()) area.GetTextEditing()->Insert(*shown, &reference);
  return 0;
}

// Fills object but leaves the page alone; the caller inserts it. On an error object is unchanged.
int16_t MakeFieldObject(ChartArea& area, int16_t table, int16_t field, ChartObject& object) {
  if (const int16_t error = CheckField(table, field)) return error;
  const PageSettings& settings = area.GetDocument().settings;
  if (GetTable(table).Field(field).type == kPictureField) {
    // The area's own field can't be shown as a picture on its page.
    if (table == area.GetTable() && field == area.GetField()) return kOwnField;
    object = MakeFieldPicture(table, field, settings.showsValues);
    return 0;
  }
  constexpr int32_t kWidth = 200;
  const TextStyle style{settings.font, settings.fontSize, static_cast<uint8_t>(settings.fontFace),
                        ColourOfPacked(settings.textColour)};
  ChartReference reference = ReferenceTo(table, field);
  // A blank stands in where there is nothing to show, so the reference covers at least that one
  // character.
  const std::string shown = ShownText(reference, settings.showsValues).value_or(" ");
  // The reference has to span the whole text, or a later refresh would replace just a part of it.
  reference.length = static_cast<int32_t>(shown.size());
  object = MakeText({0, 0, 0, UnitsOfPixels(kWidth)}, shown, style);
  auto& text = *object.As<ChartObject::Text>();
  text.justification = settings.justification;
  text.references = {reference};
  // Comes last: the text was made with no height, and its style and width decide how many lines it
  // takes.
  FitTextHeight(object);
  return 0;
}

void InsertField(ChartArea& area) {
  const int32_t id = area.GetReference();
  const auto text = area.PauseText();
  const auto chosen =
      RunChooseFieldDialog(area.GetTable() != 0 ? area.GetTable() : GetUserTable(), !text);
  // From here on area may be gone, so just open is used. The text is resumed before the choice is
  // looked at, both for a cancelled dialog and because GetTextEditing below depends on it.
  ChartArea* open = ChartArea::Find(id);
  if (open) open->ResumeText(text);
  if (!chosen || !open) return;
  int16_t error = 0;
  if (open->GetTextEditing()) {
    error = InsertFieldIntoText(*open, chosen->table, chosen->field);
  } else {
    ChartObject object;
    error = MakeFieldObject(*open, chosen->table, chosen->field, object);
    if (error == 0)
      open->GetDocument().Insert({std::make_shared<const ChartObject>(std::move(object))});
  }
  if (error != 0) ShowPageError(error);
}

// The pattern of a number would cut names and dates to pieces.
static bool SuitsValue(const ValueFormat& format, const ChartReference& value, bool isForNumbers) {
  const TableDefinition table = value.table > 0 ? GetTable(value.table) : TableDefinition();
  if (!table || !table.HasField(value.field)) return true;  // formulas may give anything
  const uint8_t type = table.Field(value.field).type;
  // An empty format takes the old one away from a value of whatever type.
  if (format.text.empty()) return true;
  if (type == kDateField) return format.date != 0;
  if (type == kTimeField) return format.time != 0;
  // With a name and a salary selected, a number pattern changes the salary alone; with the name
  // alone it is applied to the name.
  const bool isPattern = format.date == 0 && format.time == 0;
  return isPattern && (IsNumericField(type) || !isForNumbers);
}

void ChooseFieldFormat(ChartArea& area) {
  // Lives until the end of the function, so a text being written stays paused during the dialog
  // and the change.
  const ChosenValues values(area);
  const std::string shown = values.CommonFormat();
  ValueFormat format{.text = shown};
  if (!RunFieldFormatDialog(format) || format.text == shown) return;  // values keep what differs
  // Asked once for the whole choice, before values are changed, since SuitsValue must judge them
  // all alike.
  const bool isForNumbers = values.HasNumbers();
  values.Change(ChartUndoKind::kTextStyle, [&](ChartObject& part) {
    auto* text = part.As<ChartObject::Text>();
    bool hasChanged = false;
    for (size_t i = 0; text && i < text->references.size(); ++i) {
      ChartReference& value = text->references[i];
      if (!values.Holds(value) || !SuitsValue(format, value, isForNumbers)) continue;
      value.format = format.text;
      value.options = {format.date, format.time};
      hasChanged = true;
    }
    return hasChanged;
  });
}

// He goes on writing.
static void TellWriter(ChartArea& area, PView message) {
  const int32_t reference = area.GetReference();
  // Paused while the alert is up, then given back to the area if that is still there.
  const auto text = area.PauseText();
  Alert(message);
  if (ChartArea* open = ChartArea::Find(reference)) open->ResumeText(text);
}

void TurnTextIntoValue(ChartArea& area) {
  const TextEditing* text = area.GetTextEditing();
  if (!text) return;
  const PageTextRange range = text->GetSelection();
  // Copied out of the text, as the formula run by ShownText may close the area and the text with
  // it.
  const std::string name = text->GetObject().As<ChartObject::Text>()->text.substr(
      static_cast<size_t>(range.start), static_cast<size_t>(range.Length()));
  const ChartReference reference = MakeReference(name, Notation::kOfDesktop);
  const int32_t id = area.GetReference();
  const auto shown = ShownText(reference, area.GetDocument().settings.showsValues);
  ChartArea* open = ChartArea::Find(id);  // the formula may have run a method that closed it
  if (!open || !open->GetTextEditing()) return;
  // No text means that the selected words are no formula that can be used; they stay as they are.
  if (shown)
    open->GetTextEditing()->Insert(*shown, &reference);
  else
    TellWriter(*open, GetIndexedString(kMeansNothingText));
}

void TurnValuesIntoText(ChartArea& area) {
  const ChosenValues values(area);
  // If values are shown, the text already holds them and it is enough to drop the references.
  // Otherwise the names are written in first.
  const bool showsNames = !area.GetDocument().settings.showsValues;
  values.Change(ChartUndoKind::kLooks, [&](ChartObject& part) {
    if (!ShowsField(part)) return false;
    // Without table and field the picture stays on the page as an ordinary one.
    if (auto* picture = part.As<ChartObject::Picture>()) picture->table = picture->field = 0;
    auto* text = part.As<ChartObject::Text>();
    for (size_t i = 0; text && showsNames && i < text->references.size(); ++i)
      if (values.Holds(text->references[i]))
        ReplaceReferenceText(*text, i, NameOfReference(text->references[i]));
    // Erased after the loop, which needs the references for their places and by index. A text
    // where none was chosen reports no change.
    return !text || std::erase_if(text->references,
                                  [&](const auto& value) { return values.Holds(value); }) > 0;
  });
}

void ToggleFieldNames(ChartArea& area) {
  ChartDocument& page = area.GetDocument();
  // The text is ended, not paused, before the setting changes: the refresh below rewrites the
  // texts of the page by the new setting, and the layout follows their new size.
  area.EndText();
  page.settings.showsValues = !page.settings.showsValues;
  page.MarkChanged();
  RefreshReferences(page);
  area.LayoutPage();
}

}  // namespace zv
