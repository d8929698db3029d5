/*
 * Makes the objects that tools draw and puts them into the form. NewObjectOfTool builds one with
 * the settings of its kind, and FitNewObject adds the looks chosen beforehand and the user's
 * template and gives it a place. InsertNewObject does the same and then, within one edit, sets
 * layer, name and variable and hands the object to the form. Until then the object belongs to
 * whoever holds the pointer, and each step may give back another one than it got.
 */
#include "design/formeditor/edit/new_objects.h"

#include <algorithm>
#include <optional>

#include "data/assets/default_events.h"
#include "design/formeditor/edit/kind_templates.h"
#include "design/formeditor/edit/new_looks.h"
#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/properties/control_properties.h"
#include "design/formeditor/properties/more_properties.h"
#include "forms/model/layout/object_kinds.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/object_properties.h"
#include "forms/model/layout/text_styles.h"
#include "forms/model/records/standard_action.h"
#include "forms/model/records/text_metrics.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

// These numbers go into lookVariant as they are, so they can't be renumbered freely.
enum Border : int16_t { kNoBorder = 0, kSunkenBorder = 4, kDoubleBorder = 5, kSystemBorder = 6 };

// What a new control begins with. Without a title none is set, and the border is none unless a row
// names one.
struct ControlTool {
  int16_t tool;
  DisplayType type;
  TextId title = {};
  ObjectSize size;
  Border border = kNoBorder;
};
// Searched in two ways: by tool when a control is made, by type when UsualSize wants its size. A
// second row with the same tool or type would never be found by that key.
constexpr ControlTool kControlTools[] = {
    {kEntryTool, kEntryDisplay, {}, {120, 17}, kSystemBorder},
    {kButtonTool, kButtonDisplay, kNewButtonText, {100, 20}},
    {kBevelButtonTool, kBevelButtonDisplay, kNewButtonText, {100, 32}},
    {kHighlightButtonTool, kHighlightButtonDisplay, {}, {100, 32}},
    {kInvisibleButtonTool, kInvisibleButtonDisplay, {}, {100, 32}},
    {kPictureButtonTool, kPictureButtonDisplay, {}, {32, 32}},
    {kButtonGridTool, kButtonGridDisplay, {}, {120, 60}},
    {kCheckBoxTool, kCheckBoxDisplay, kNewCheckBoxText, {120, 18}},
    {kBevelCheckBoxTool, kBevelCheckBoxDisplay, kNewCheckBoxText, {100, 32}},
    {kRadioButtonTool, kRadioButtonDisplay, kNewRadioButtonText, {120, 18}},
    {kBevelRadioButtonTool, kBevelRadioButtonDisplay, kNewRadioButtonText, {100, 32}},
    {kRadioPictureTool, kRadioPictureDisplay, {}, {32, 32}},
    {kArrayTool, kArrayDisplay, {}, {150, 96}, kSystemBorder},
    {kHierarchicalListTool, kHierarchicalListDisplay, {}, {150, 96}, kSystemBorder},
    {kComboBoxTool, kComboBoxDisplay, {}, {120, 22}},
    {kPopupTool, kDropDownListDisplay, {}, {120, 20}},
    {kHierarchicalPopupTool, kHierarchicalPopupDisplay, {}, {120, 20}},
    {kPictureMenuTool, kPictureMenuDisplay, {}, {40, 40}},
    {kTabsTool, kTabControlDisplay, {}, {240, 160}},
    {kAreaTool, kAreaDisplay, {}, {150, 65}, kSunkenBorder},
    {kThermometerTool, kThermometerDisplay, {}, {150, 40}},
    {kDialTool, kDialDisplay, {}, {100, 65}},
    {kRulerTool, kRulerDisplay, {}, {150, 40}},
    {kSplitterTool, kSplitterDisplay, {}, {5, 100}, kDoubleBorder},
};

const ControlTool* FindControlTool(int16_t tool) {
  const auto found = std::ranges::find(kControlTools, tool, &ControlTool::tool);
  return found == std::end(kControlTools) ? nullptr : found;
}

// Shared by controls and fields; the rest is up to their own functions.
void SetUpControl(EditableObject& control) {
  control.text = UsualText();
  control.eventMask = GetDefaultObjectOptionBits(true);
  control.script = 0;
}

std::unique_ptr<LayoutObject> NewControl(const ControlTool& tool) {
  auto control = std::make_unique<VarObject>();
  SetUpControl(*control);
  control->displayType = tool.type;
  // The titles of buttons are read from the format, so the usual format has to be set before the
  // title, not after it.
  control->format = UsualFormatOf(tool.type);
  if (tool.title) FindObjectProperty(kTitleProperty)->set(*control, TextOf(tool.title), {});
  control->lookVariant = tool.border;
  if (tool.type == kTabControlDisplay) {
    control->standardAction = kTabPageAction;
    control->isTransparent = true;
  }
  return control;
}

// For texts and group boxes, which both have `textLook` and `text`.
template <class Object>
std::unique_ptr<LayoutObject> NewText() {
  auto text = std::make_unique<Object>();
  text->textLook = UsualText();
  text->text = GetIndexedString(kNewTextObjectText).View();
  return text;
}

// Looks through all pages and stops at the first match. A field with table number 0 counts as one
// of the wanted table.
bool HasField(const FormLayout& form, const FieldObject& wanted) {
  return ForEachObject(form.pages, [&](const ObjectRef& object) {
    const auto* field = dynamic_cast<const FieldObject*>(object.get());
    return field && field->fieldNumber == wanted.fieldNumber &&
           (field->tableNumber == 0 || field->tableNumber == wanted.tableNumber);
  });
}

// The first field of the form's table that it doesn't show yet.
std::unique_ptr<LayoutObject> NewField(const LayoutEditor& editor) {
  const TableDefinition table = editor.GetTable();
  auto field = std::make_unique<FieldObject>();
  SetUpControl(*field);
  field->lookVariant = kSystemBorder;
  // Field 1 is what remains if the loop finds nothing to show, as with a table of subtables alone.
  ShowField(*field, table, 1);
  // With three fields, of which 1 is on the form and 2 is a subtable, this ends at 3. If all are
  // shown already, the last one that isn't a subtable stays. ShowField has to come before
  // HasField, which compares the numbers it sets.
  for (int16_t n = 1; n <= table.FieldCount(); ++n) {
    if (table.Field(n).type == kSubtableField) continue;
    ShowField(*field, table, n);
    if (!HasField(editor.GetForm(), *field)) break;
  }
  return field;
}

std::unique_ptr<LayoutObject> NewSubform() {
  auto subform = std::make_unique<SubFormObject>();
  subform->lookVariant = kSystemBorder;
  subform->options = SubformSettings::kVerticalScrollBar | SubformSettings::kHorizontalScrollBar |
                     SubformSettings::kTakesFocus | SubformSettings::kEnterable |
                     SubformSettings::kMayDelete | kPrintedInFull;
  subform->rowAction = kOpenRecordAction;
  subform->selection = SubformSettings::kSeveralRows;
  return subform;
}

// Letters that are larger than usual need more room.
int HigherLine(const LayoutObject& object) {
  const std::optional<TextLook> look = ShownTextLook(object);
  return look ? std::max(LineHeight(*look) - LineHeight(UsualText()), 0) : 0;
}

// With a column to begin with. Its name is the one that methods know it by.
void FillNewListBox(VLayoutGrid& box, const FormLayout& form) {
  constexpr int16_t kListBoxKind = 37;
  box.name =
      ObjectNames(form).MakeUniqueObjectName(std::string(NameOfKind(kListBoxKind).View()) + "1");
  box.variable = {.name = box.name.View(), .scope = kProcessScope};
  box.eventMask = GetDefaultObjectOptionBits(true);
  box.lookVariant = kSystemBorder;
  SetColumnCount(box, 1, form);
}

// For objects that bring no size. A line is 100 wide and 0 high, so it begins level. Controls are
// looked up by display type because the tool is no longer known here; types without a row get 100
// by 20.
ObjectSize UsualSize(const LayoutObject& object) {
  switch (object.GetRecordKind()) {
    case kLineObject: return {100, 0};
    case kTextObject:
    case kFieldObject: return {120, 17};
    case kGroupBoxObject: return {160, 100};
    case kSubformObject: return {240, 120};
    case kListBoxObject: return {240, 160};
    case kActiveObject: {
      const auto type = static_cast<const VarObject&>(object).displayType;
      const auto found = std::ranges::find(kControlTools, type, &ControlTool::type);
      return found == std::end(kControlTools) ? ObjectSize{100, 20} : found->size;
    }
    default: return {100, 100};
  }
}

}  // namespace

// NewField calls this several times on one object, so each call sets all that depends on the field
// anew.
void ShowField(FieldObject& object, TableDefinition table, int16_t field) {
  object.tableNumber = table ? int16_t{table->number} : int16_t{0};
  object.fieldNumber = field;
  // Reads the numbers of the object, so both must be set by now.
  const int type = TypeOfData(object, table);
  object.checksSpelling = type == kTextField;
  object.format = type == kBooleanField ? TitleOfBox(PView(table.Field(field).name)) : "";
}

TextLook UsualText() {
  constexpr int16_t kFont = 1, kSize = 12;
  return {
      .font = kFont, .size = kSize, .foreColour = kLookForeColour, .backColour = kLookBackColour};
}

// The table of controls is asked first; the switch has the other kinds. Tools that only select,
// zoom or move the view end in null, which callers have to expect.
std::unique_ptr<LayoutObject> NewObjectOfTool(int16_t tool, const LayoutEditor& editor) {
  if (const ControlTool* control = FindControlTool(tool)) return NewControl(*control);
  switch (tool) {
    case kTextTool: return NewText<StaticTextObject>();
    case kGroupBoxTool: return NewText<GroupBoxObj>();
    case kFieldTool: return NewField(editor);
    case kSubformTool: return NewSubform();
    // Its name and first column come later, in InsertNewObject, which needs the form for them.
    case kListBoxTool: return NewObjectForChunk("GDTL"_4);
    case kRectangleTool: return std::make_unique<RectObject>();
    case kLineTool: return std::make_unique<LineObject>();
    case kRoundRectTool: return std::make_unique<RoundRectObject>();
    case kOvalTool: return std::make_unique<OvalObject>();
    case kMatrixTool: return std::make_unique<MatrixObject>();
    default: return nullptr;
  }
}

std::unique_ptr<LayoutObject> FitNewObject(std::unique_ptr<LayoutObject> object, Rect bounds) {
  // The looks come before the template, so where both set something the template wins.
  UseNewLooks(*object);
  object = WithKindTemplate(std::move(object));
  const Rect model = NormalisedBounds(*object);
  ObjectSize usual{model.right - model.left, model.bottom - model.top};
  // A width of 0 or less means that neither the object nor its template has a size. Room for
  // larger letters is added only here; the size of a template is taken as it is.
  if (usual.width <= 0) {
    usual = UsualSize(*object);
    usual.height += HigherLine(*object);
  }
  // Only a rectangle that is empty both ways counts as a click. One that is 0 wide but has a
  // height is a drawn one, such as an upright line, and stays. A click at left 10 and top 20 with
  // a text of 120 by 17 gives right 130 and bottom 37.
  if (bounds.left == bounds.right && bounds.top == bounds.bottom) {
    bounds.right = ClampToPort(bounds.left + usual.width);
    bounds.bottom = ClampToPort(bounds.top + usual.height);
  }
  PlaceObject(*object, bounds);
  return object;
}

ObjectKey InsertNewObject(LayoutEditor& editor, std::unique_ptr<LayoutObject> object, Rect bounds) {
  object = FitNewObject(std::move(object), bounds);
  // After the template, so a list box that got its name there keeps its columns as well.
  if (auto* box = dynamic_cast<VLayoutGrid*>(object.get()); box && box->name.IsEmpty())
    FillNewListBox(*box, editor.GetForm());
  FormEdit edit(editor, UndoKind::kCreate);
  object->layer = editor.GetForm().properties.currentLayer;
  if (editor.IsForUsers()) object->isUserEditable = true;
  AssignKindDefaultName(*object, edit.Counters());
  // The default name is made unique before the variable takes it over; in the other order the two
  // could differ.
  object->name = ObjectNames(editor.GetForm()).MakeUniqueObjectName(object->name);
  auto* variable = dynamic_cast<VarObject*>(object.get());
  if (variable && variable->variable.IsEmpty()) variable->variable = object->name;
  // Read now, because the object is moved into the form on the next line.
  const ObjectKey key = object->key;
  edit.Insert(std::move(object), {.page = editor.GetPageNumber()});
  edit.Select({key});
  return key;
}

}  // namespace zv
