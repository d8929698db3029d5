/*
 * Draws designed objects by making running ones for a moment. Show makes a record and its form
 * object, gives it a name or sample as its value, and DrawShown draws it into the current port.
 * Subforms and plug-in areas go other ways: the first show a picture of their list form, the
 * second are drawn by their plug-in or as a placeholder. A context with its own variables holds
 * the samples, so drawing doesn't need a running form.
 */
#include "forms/model/layout/layout_drawing.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "data/structure/tables.h"
#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_manager.h"
#include "forms/look/look_painter.h"
#include "forms/model/layout/form_preview.h"
#include "forms/model/layout/layout_areas.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/records/list_box_settings.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/stored_drawing.h"
#include "lang/tokens/text_references.h"
#include "lang/values/array_value.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "shell/dialogs.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr char kMissing[] = "?";

OwnedValue TextValue(PView text) {
  OwnedValue value;
  SetValueFromPString(text, value);
  return value;
}

// An array whose current element is the name. Without a current element, a menu or list would have
// nothing chosen to show.
OwnedValue ListOfOne(PView text) {
  OwnedValue array;
  InitTextArrayValue(array);
  if (AppendTextArrayElement(array, text)) array.array.current = 1;
  return array;
}

std::string NameOfVariable(const VarObject& object) {
  return (object.isInterprocess ? "<>" : "") + std::string(object.variable.View());
}

std::string NameOfVariable(const VariableRef& variable) {
  // An empty name stays empty and gets no mark, unlike in the overload above. ShowElements relies
  // on this to tell columns without an array.
  const bool isMarked = variable.scope == kInterprocessScope && !variable.name.IsEmpty();
  return (isMarked ? "<>" : "") + std::string(variable.name.View());
}

// For these types the value is what one sees, so the name is given as the value. Others show it as
// their title or as an element.
bool ShowsText(DisplayType type) { return type == kEntryDisplay || type == kShownTextDisplay; }

bool ShowsElement(DisplayType type) {
  constexpr DisplayType kKinds[] = {kPopupDisplay5,   kArrayDisplay,      kPopupListDisplay,
                                    kComboBoxDisplay, kTabControlDisplay, kDropDownListDisplay};
  return std::ranges::find(kKinds, type) != std::end(kKinds);
}

// Nothing of them shows while the form runs, or before they have a value.
bool IsInvisible(DisplayType type) {
  constexpr DisplayType kKinds[] = {kInvisibleButtonDisplay, kHighlightButtonDisplay,
                                    kRadioPictureDisplay, kButtonGridDisplay, kPictureMenuDisplay};
  return std::ranges::find(kKinds, type) != std::end(kKinds);
}

void DrawOutline(const Rect& area, DisplayType type) {
  constexpr RGBColor kGray{0x8888, 0x8888, 0x8888};
  // These two get black outlines and the others grey ones. Picture radio buttons also get a
  // thicker pen, which is set back afterwards.
  const bool lightsUp = type == kHighlightButtonDisplay || type == kRadioPictureDisplay;
  const StPortColors colours(lightsUp ? kBlackRGB : kGray, kWhiteRGB);
  PenNormal();
  if (type == kRadioPictureDisplay) PenSize(2, 2);
  FrameRect(&area);
  PenNormal();
}

void DrawPlaceholder(const Rect& area, PView name) {
  constexpr int16_t kMargin = 4;
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  // Font, clip and colours of the port come back at the end, so the next object isn't drawn with
  // those of the placeholder.
  const FontSaver font;
  ClipSaver clip;
  clip.ClipTo(area);
  PenNormal();
  EraseRect(&area);
  FrameRect(&area);
  SetTextFont(1);
  TextSize(9);
  TextFace(0);
  FontInfo metrics;
  GetFontInfo(&metrics);
  // QuickDraw writes on a baseline, so the ascent is added to get the text below the top edge.
  MoveTo(ClampToWord(area.left + kMargin), ClampToWord(area.top + kMargin + metrics.ascent));
  DrawString(PStr<255>(name));
}

// Data is known only while the form runs; titles of fields and tables always are.
bool RefersToData(const std::string& text) {
  // Steps over each "<?", which stands for a title. The first other "<" hands the whole text to
  // HasTextReference, so a plain "a < b" is judged there and not here.
  for (size_t at = text.find('<'); at != text.npos; at = text.find('<', at + 1))
    if (text.compare(at, 2, "<?") != 0) return HasTextReference(text);
  return false;
}

}  // namespace

// The variables of what is shown are its own, as those of dialogs are.
class LayoutDrawing::Context final : public VFormContext {
 public:
  Context(TableDefinition table, Point origin) : VFormContext(table, false) {
    // The visible place begins at the view's origin and is as large as 16 bits allow.
    SetVisiblePlace(origin.h, origin.v);
    SetVisibleWidth(INT16_MAX);
    SetVisibleHeight(INT16_MAX);
    // Set here because ShowElements creates its sample arrays through the context.
    fDialog->variables = MakeCounted<VZvVariables>();
  }

  DialogContext* GetDialogContext() override { return fDialog.get(); }

 private:
  const Counted<DialogContext> fDialog = MakeCounted<DialogContext>();
};

// An object as it is drawn. The running one goes with its record.
struct LayoutDrawing::Shown {
  std::unique_ptr<FormObjectRecord> record;  // null: nothing shows
  // Not owned: it belongs to the record above and is null when there is none.
  VFormObject* object = nullptr;
  bool keepsText = false;  // with its references
};

// Gives "[Table]Field", or "?" when the field isn't found. Table number 0 means the table of the
// form itself.
std::string NameOfLayoutField(const FieldObject& field, TableDefinition formTable) {
  const TableDefinition table = field.tableNumber ? GetTable(field.tableNumber) : formTable;
  if (!table.HasField(field.fieldNumber)) return kMissing;
  return "[" + std::string(GetTableName(table->number).View()) + "]" +
         std::string(table.Field(field.fieldNumber).name.View());
}

LayoutDrawing::LayoutDrawing(const FormTraits& form, const LayoutView& view)
    : fTraits{form.look, form.isProgramForm, view.texts == FormEditorViewMode::kAsStored},
      fView(view),
      fContext(std::make_unique<Context>(view.table, view.origin)) {}

LayoutDrawing::~LayoutDrawing() = default;

void LayoutDrawing::DrawBackground(const Rect& inPort) {
  DrawLookObject(inPort, &LookManager().GetHandler(fTraits.look));
}

// --- One object ---

namespace {

// Texts of fields are those of variables. Boolean fields keep their record: they have buttons.
std::unique_ptr<FormObjectRecord> RecordOfField(const FieldObject& field, const FormTraits& traits,
                                                TableDefinition formTable) {
  auto own = field.MakeRecord(traits);
  const TableDefinition table = field.tableNumber ? GetTable(field.tableNumber) : formTable;
  // Decided by the field's real type in the structure. A field that isn't found falls through and
  // is shown as text.
  if (table.HasField(field.fieldNumber) && table.Field(field.fieldNumber).type == kBooleanField)
    return own;
  auto text = std::make_unique<ActiveObjectRecord>();
  const ControlRecord& control = *AsControlRecord(own.get());
  // Copies just the parts that both records share: place and style first, then the settings of
  // controls. What belongs to fields alone is left behind.
  static_cast<FormObjectHead&>(*text) = control;
  static_cast<ControlSettings&>(*text) = control;
  text->look = control.look;
  text->lookVariant = control.lookVariant;
  text->wrapsOnBackground = control.wrapsOnBackground;
  // Stands for any name and doesn't show: GiveValue puts the field's own name in as the value.
  text->variable = "field";
  text->format = "";  // it is for values
  return text;
}

// There is little room in a field, and most of a form's belong to its own table.
std::string ShownNameOfField(const FieldObject& field, TableDefinition formTable) {
  // A field of the form's own table appears without its table, as "Name" and not "[People]Name". A
  // field that isn't found there takes the long way, which ends in "?".
  const bool isOwn =
      field.tableNumber == 0 || (formTable && field.tableNumber == formTable->number);
  if (!isOwn || !formTable.HasField(field.fieldNumber)) return NameOfLayoutField(field, formTable);
  return std::string(formTable.Field(field.fieldNumber).name.View());
}

// What the variable of an object holds while it is drawn.
void GiveValue(const LayoutObject& object, VFormObject& shown, const LayoutView& view) {
  if (const auto* field = dynamic_cast<const FieldObject*>(&object)) {
    // The variable records made by RecordOfField are active ones and take the name as their value.
    if (AsActiveRecord(&shown.GetRecord()))
      shown.ReplaceValue(TextValue(ShownNameOfField(*field, view.table)));
    return;
  }
  const auto* variable = dynamic_cast<const VarObject*>(&object);
  auto* control = dynamic_cast<VFormObject_Control*>(&shown);
  if (!variable || !control) return;
  const std::string name = NameOfVariable(*variable);
  if (ShowsText(variable->displayType)) {
    shown.ReplaceValue(TextValue(name));
  } else {
    // Comes before the tests below, since it may already give the control a value.
    control->PrepareForPaper();
    if (variable->displayType == kPictureMenuDisplay) {
      OwnedValue first;
      first.type = kZvLongint;
      // Chooses the first picture of the menu; without a number there would be none to show.
      first.longint = 1;
      shown.ReplaceValue(std::move(first));
    }
    // Asked last, so that a value which the control already has, such as its own choices, isn't
    // replaced by the name.
    if (ShowsElement(variable->displayType) && shown.GetValueType() == kZvUndefined)
      shown.ReplaceValue(ListOfOne(name));
  }
}

void ShowNames(const VarObject& variable, ActiveObjectRecord& record, const LayoutView& view) {
  // Treated as a process variable, so its value is sought among those of the drawing's context.
  record.isInterprocess = false;
  if (record.variable.IsEmpty()) record.variable = "variable";
  if (ShowsText(record.displayType)) {
    record.format = "";  // it is for values
  } else if (view.texts == FormEditorViewMode::kNames && !ShowsElement(record.displayType)) {
    record.format = NameOfVariable(variable);
  }
}

// The cells of a list box name the elements of its arrays, in the fonts and colours of its columns.
// The real arrays stay as they are.
void ShowElements(ListBoxRecord& box, VFormContext& context) {
  constexpr int32_t kMostRows = 200;
  ListBoxSettings& settings = *box.settings;
  const int32_t height = box.bounds.bottom - box.bounds.top;
  // One row more than fits, for the one cut off at the bottom: a height of 110 with rows of 20
  // gives 6. The limits keep at least one row in a flat box and at most 200 in a tall one.
  const int32_t rows = std::clamp(height / GridRowHeight(settings.rowHeight) + 1, 1, kMostRows);
  VZvVariables* variables = context.GetVariableTable(kProcessScope);
  box.variable = "rows";
  box.scope = kProcessScope;
  settings.rowArrays = {};
  for (size_t n = 0; n < settings.columns.size(); ++n) {
    GridColumn& column = settings.columns[n];
    // Taken now, because the column's variable is replaced below.
    const std::string name = NameOfVariable(column.variable);
    OwnedValue texts;
    InitTextArrayValue(texts);
    for (int32_t row = 1; row <= rows; ++row)
      AppendTextArrayElement(
          texts,
          PStr<255>(name.empty() ? "Array undefined" : name + "{" + std::to_string(row) + "}"));
    // Numbered names keep the columns apart even when two of them show the same array or have
    // none.
    column.variable = {.name = "column" + std::to_string(n), .scope = kProcessScope};
    if (variables) variables->CreateVariable(column.variable.name, std::move(texts));
    column.header.variable = {};
    // Has to be found before the kind becomes text below. Numbers, dates and times stand on the
    // right by themselves, but their sample texts would not.
    const bool standsRight = column.kind == GridArrayKind::kReal ||
                             column.kind == GridArrayKind::kDate ||
                             column.kind == GridArrayKind::kTime;
    if (standsRight && column.font.justification == GridJustification::kAutomatic)
      column.font.justification = GridJustification::kRight;
    column.kind = GridArrayKind::kText;
    // Formats and lists are meant for the real values and don't fit the sample texts.
    column.format = {};
    column.choiceList = column.requiredList = -1;
  }
}

}  // namespace

// Makes the record, changes it for display, and then makes the running object from it. That order
// matters: names and sample arrays have to be in the record before the object is made.
LayoutDrawing::Shown LayoutDrawing::Show(const LayoutObject& object) {
  const auto* field = dynamic_cast<const FieldObject*>(&object);
  Shown shown{field ? RecordOfField(*field, fTraits, fContext->GetTable())
                    : object.MakeRecord(fTraits)};
  FormObjectRecord* record = shown.record.get();
  if (!record) return shown;
  // An editor has to show hidden objects too. Elsewhere the flag stays, and Draw leaves them out.
  if (fView.isForEditing) record->isHidden = false;
  ActiveObjectRecord* active = AsActiveRecord(record);
  if (const auto* variable = dynamic_cast<const VarObject*>(&object))
    ShowNames(*variable, *active, fView);
  if (ListBoxRecord* box = AsListBoxRecord(record)) ShowElements(*box, *fContext);

  // What draws itself only while it runs is described here.
  constexpr int32_t kOnEveryPage = 0;
  // Subforms and plug-in areas get a plain form object, which serves for their place and record;
  // their contents are drawn separately.
  const bool isForeign = record->kind == kSubformObject || IsPluginAreaObject(*record);
  const TextRecord* text = AsTextRecord(record);
  // A copy from before the running object is made, since making it may replace the references in
  // the text. It is put back below if they are to stay.
  std::string characters = text ? text->characters : std::string();
  record->running = isForeign ? std::make_unique<VFormObject>(*fContext, *record, kOnEveryPage)
                              : MakeFormObject(*fContext, *record, kOnEveryPage);
  shown.object = ObjectOf(record);
  shown.keepsText = text && (fTraits.keepsReferences || RefersToData(characters));
  if (shown.keepsText) AsTextRecord(record)->characters = std::move(characters);
  if (!isForeign) GiveValue(object, *shown.object, fView);
  // A list box lays out its parts when it is moved, so it is told of a move from an empty
  // rectangle to its own.
  if (record->kind == kListBoxObject) shown.object->OnMoved({}, record->bounds);
  return shown;
}

void LayoutDrawing::Draw(const LayoutObject& object) {
  {
    // The braces end the life of this object's record before the members are drawn, so nested
    // groups don't pile them up. Members are drawn even when the group itself shows nothing.
    const Shown shown = Show(object);
    if (shown.object && !shown.record->isHidden) DrawShown(object, shown);
  }
  if (const auto* group = dynamic_cast<const GroupObject*>(&object)) {
    for (const ObjectRef& member : group->members) Draw(*member);
  }
}

void LayoutDrawing::DrawShown(const LayoutObject& object, const Shown& shown) {
  FormObjectRecord& record = *shown.record;
  const Rect area = shown.object->GetWindowRect();
  // Subforms and plug-in areas leave here, before the port's colours are set and the outline and
  // scroll bars are considered.
  if (const auto* subform = dynamic_cast<const SubFormObject*>(&object))
    return DrawSubform(*subform, *shown.object);
  if (IsPluginAreaObject(record)) return DrawPluginArea(object, record, area);

  const StPortColors colours;
  const ActiveObjectRecord* active = AsActiveRecord(&record);
  // A text with references is drawn from its stored characters, because the running object would
  // want values for them.
  if (shown.keepsText) {
    DrawStoredObject(*shown.object);
  } else if (record.kind == kFieldObject) {
    VIObj(*shown.object).Draw();
  } else {
    shown.object->Draw(nullptr, true);
  }
  // Drawn last, on top of the object, and just in the editor: invisible buttons couldn't be found
  // there otherwise.
  if (active && fView.isForEditing && IsInvisible(active->displayType))
    DrawOutline(area, active->displayType);
  const auto* control = dynamic_cast<const EditableObject*>(&object);
  if (control && active && ShowsText(active->displayType))
    DrawBars(area, control->verticalScrollBar, control->horizontalScrollBar);
}

// Its plug-in knows best what it will show.
void LayoutDrawing::DrawPluginArea(const LayoutObject& object, FormObjectRecord& record,
                                   const Rect& area) {
  const VarObject* own = AsDesignedArea(object);
  if (own) {
    DesignedArea designed = DescribeArea(*own, fContext->GetTable());
    // The description has the place in the form, but the plug-in draws in the port.
    designed.rect = area;
    // When the plug-in doesn't draw it, the placeholder below steps in, with the command or, if
    // that is empty, the variable's name.
    if (DrawDesignedArea(designed)) return;
  }
  const PStr<255>& command = AsActiveRecord(&record)->format;
  DrawPlaceholder(area, own && command.IsEmpty() ? PView(own->name) : PView(command));
}

// Outside the object, where the running one has them.
void LayoutDrawing::DrawBars(const Rect& area, bool isVertical, bool isHorizontal) {
  // The bars lie along the outer edges: with a width of 16, an area ending at 100 has its vertical
  // bar from 100 to 116. Sums stay within 16 bits, even at the edge of the coordinates.
  const int width = GetScrollBarWidth();
  VI_Handler& look = LookManager().GetHandler(fTraits.look);
  if (isVertical)
    look.DrawScrollBarInRect({area.top, area.right, area.bottom, ClampToWord(area.right + width)});
  if (isHorizontal)
    look.DrawScrollBarInRect(
        {area.bottom, area.left, ClampToWord(area.bottom + width), area.right});
}

// With the first rows of its list, as far as the list's own form has a place for them.
void LayoutDrawing::DrawSubform(const SubFormObject& subform, VFormObject& object) {
  const Rect area = object.GetWindowRect();
  {
    // The inner block ends this clip before the scroll bars are drawn, as they lie outside the
    // area and would be cut away.
    ClipSaver clip;
    clip.ClipTo(area);
    const TableDefinition table =
        GetSubformTable(*AsSubformRecord(&object.GetRecord()), fContext->GetTable());
    OwnedHandle picture;
    if (table)
      picture = fView.newListForm ? DrawFormPreview(*fView.newListForm, {.table = table})
                                  : DrawSubformPreview(subform, table);
    if (picture) {
      const auto drawn = reinterpret_cast<PicHandle>(picture.get());
      Rect frame;
      QDGetPictureBounds(drawn, &frame);
      // The picture keeps its own size and is moved to the area's corner. What goes beyond the
      // area is clipped and not scaled.
      OffsetRect(&frame, area.left, area.top);
      DrawPicture(drawn, &frame);
    } else if (subform.source != 0 && !table) {
      DrawPlaceholder(area, kMissing);
    } else if (subform.lookVariant == 0) {
      PenNormal();
      FrameRect(&area);
    }
  }
  DrawBars(area, true, subform.options & SubformSettings::kHorizontalScrollBar);
  if (subform.lookVariant == 0) return;
  VIObj border(object);
  border.style = kStyleBorder;
  border.Draw();
}

}  // namespace zv
