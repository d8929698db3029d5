#include "chart/menus/field_items.h"

#include <algorithm>
#include <string>

#include "chart/dialogs/field_dialogs.h"
#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/text/page_text.h"
#include "chart/document/text/reference_values.h"
#include "chart/editor/files/page_files.h"
#include "chart/editor/tools/text_editing.h"
#include "data/structure/tables.h"
#include "forms/runtime/userenv/user_list.h"
#include "platform/draw/draw_picture.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

enum PageFieldError : int16_t {
  kNoSuchTable = 6,
  kOwnField = 7,
  kNoSuchField = 7,
  kIsPicture = 54
};

const ChartObject::Text* TextWithReferences(const ChartObject& object) {
  const auto* text = object.As<ChartObject::Text>();
  return text && !text->references.empty() ? text : nullptr;
}
bool ShowsField(const ChartObject& object) {
  const auto* picture = object.As<ChartObject::Picture>();
  return TextWithReferences(object) || (picture && picture->field > 0);
}
template <class Test>
bool HasObject(const PageState& state, const Test& test) {
  return state.isEditable && !state.text &&
         !ForEachObject(state.selected, [&](const ChartObject& one) { return !test(one); });
}

ChartReference ReferenceTo(int16_t table, int16_t field) {
  constexpr int16_t kTexts = 14512, kBooleanFormat = 15;
  ChartReference reference = MakeFieldReferenceTo(table, field);
  if (GetTable(table).Field(field).type == kBooleanField)
    reference.format = GetIndexedString(kTexts, kBooleanFormat).View();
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
  const auto boundsOf = [](int32_t width, int32_t height) {
    return DocRect{0, 0, -UnitsOfPixels(height), UnitsOfPixels(width)};
  };
  ChartObject object = MakePicture(boundsOf(kUsualSide, kUsualSide), nullptr);
  auto& picture = *object.As<ChartObject::Picture>();
  picture.table = table;
  picture.field = field;
  RefreshObject(object, showsValues);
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
  const int32_t length = state.text ? state.text->GetSelection().Length() : 0;
  return state.isEditable && length > 0 && length <= kLongest;
}

int16_t InsertFieldIntoText(ChartArea& area, int16_t table, int16_t field) {
  if (const int16_t error = CheckField(table, field)) return error;
  const uint8_t type = GetTable(table).Field(field).type;
  if (type == kPictureField || type == kBlobField) return kIsPicture;
  const ChartReference reference = ReferenceTo(table, field);
  const auto shown = ShownText(reference, area.GetDocument().settings.showsValues);
  if (shown && area.GetTextEditing()) area.GetTextEditing()->Insert(*shown, &reference);
  return 0;
}

int16_t MakeFieldObject(ChartArea& area, int16_t table, int16_t field, ChartObject& object) {
  if (const int16_t error = CheckField(table, field)) return error;
  const PageSettings& settings = area.GetDocument().settings;
  if (GetTable(table).Field(field).type == kPictureField) {
    if (table == area.GetTable() && field == area.GetField()) return kOwnField;
    object = MakeFieldPicture(table, field, settings.showsValues);
    return 0;
  }
  constexpr int32_t kWidth = 200;
  const TextStyle style{settings.font, settings.fontSize, static_cast<uint8_t>(settings.fontFace),
                        ColourOfPacked(settings.textColour)};
  ChartReference reference = ReferenceTo(table, field);
  const std::string shown = ShownText(reference, settings.showsValues).value_or(" ");
  reference.length = static_cast<int32_t>(shown.size());
  object = MakeText({0, 0, 0, UnitsOfPixels(kWidth)}, shown, style);
  auto& text = *object.As<ChartObject::Text>();
  text.justification = settings.justification;
  text.references = {reference};
  FitTextHeight(object);
  return 0;
}

void InsertField(ChartArea& area) {
  const int32_t id = area.GetReference();
  const auto text = area.PauseText();
  const auto chosen =
      RunChooseFieldDialog(area.GetTable() != 0 ? area.GetTable() : GetUserTable(), !text);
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

void ChooseFieldFormat(ChartArea& area) {
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  std::optional<std::string> common;
  ForEachObject(page->GetSelected(), [&](const ChartObject& one) {
    const ChartObject::Text* text = TextWithReferences(one);
    for (size_t i = 0; text && i < text->references.size(); ++i) {
      const std::string& format = text->references[i].format;
      if (common && *common != format) return common = "", false;
      common = format;
    }
    return true;
  });
  ValueFormat format{.text = common.value_or("")};
  if (!RunFieldFormatDialog(format)) return;
  ChartChange change(*page, ChartUndoKind::kTextStyle);
  for (const int32_t id : page->GetSelection()) {
    ChartObject& object = *change.Edit(ObjectId(id));
    ChangeObject(object, [&](ChartObject& part) {
      auto* text = part.As<ChartObject::Text>();
      if (!text) return false;
      for (ChartReference& reference : text->references) {
        reference.format = format.text;
        reference.options = {format.date, format.time};
      }
      return !text->references.empty();
    });
    RefreshObject(object, page->settings.showsValues);
  }
}

// He goes on writing.
static void TellWriter(ChartArea& area, PView message) {
  const int32_t reference = area.GetReference();
  const auto text = area.PauseText();
  Alert(message);
  if (ChartArea* open = ChartArea::Find(reference)) open->ResumeText(text);
}

void TurnTextIntoValue(ChartArea& area) {
  constexpr int16_t kMessages = 14510, kMeansNothing = 7;
  const TextEditing* text = area.GetTextEditing();
  if (!text) return;
  const PageTextRange range = text->GetSelection();
  const std::string name = text->GetObject().As<ChartObject::Text>()->text.substr(
      static_cast<size_t>(range.start), static_cast<size_t>(range.Length()));
  const ChartReference reference = MakeReference(name);
  const int32_t id = area.GetReference();
  const auto shown = ShownText(reference, area.GetDocument().settings.showsValues);
  ChartArea* open = ChartArea::Find(id);  // the formula may have run a method that closed it
  if (!open || !open->GetTextEditing()) return;
  if (shown)
    open->GetTextEditing()->Insert(*shown, &reference);
  else
    TellWriter(*open, GetIndexedString(kMessages, kMeansNothing));
}

void TurnValuesIntoText(ChartArea& area) {
  ChartDocument& page = area.GetDocument();
  ChartChange change(page, ChartUndoKind::kLooks);
  for (const int32_t id : page.GetSelection())
    ChangeObject(*change.Edit(ObjectId(id)), [](ChartObject& part) {
      if (!ShowsField(part)) return false;
      if (auto* text = part.As<ChartObject::Text>()) text->references.clear();
      if (auto* picture = part.As<ChartObject::Picture>()) picture->table = picture->field = 0;
      return true;
    });
}

void ToggleFieldNames(ChartArea& area) {
  ChartDocument& page = area.GetDocument();
  area.EndText();
  page.settings.showsValues = !page.settings.showsValues;
  page.MarkChanged();
  RefreshReferences(page);
  area.LayoutPage();
}

}  // namespace zv
