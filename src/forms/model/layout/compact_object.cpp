/*
 * Builds a layout object from a CompactElement whose fields are already read. MakeCompactObject
 * has NewObjectOf choose the builder by kind and then sets the bounds itself, so no builder needs
 * to. The element's `text` has three uses: the words of a text, the bytes of a picture, and the
 * format of a field or variable. Shapes and matrices share AsShape, fields and variables share
 * FillControl. The result is never null, as a kind without a case of its own becomes a drawing
 * object.
 */
#include "forms/model/layout/compact_object.h"

#include <algorithm>

#include "forms/look/look_context.h"

namespace zv {
namespace {

constexpr int32_t kWhiteBackground = 0xFFFFFF;

// Takes over an object that the caller made, so that a matrix can pass through as well. Two flags
// turn into pattern indices: isFilled gives 1 or 0 for the fill, hasFrame the same for the pen.
std::unique_ptr<LayoutObject> AsShape(const CompactElement& element,
                                      std::unique_ptr<DrawingObject> shape) {
  shape->drawing = {.fillPattern = element.fillPattern,
                    .penPattern = element.penPattern,
                    .penWidth = element.penWidth,
                    .penHeight = element.penHeight,
                    .foreColour = element.foreColour,
                    .backColour = element.backColour,
                    .fillPatternIndex = element.isFilled,
                    .penPatternIndex = element.hasFrame,
                    .isHairline = element.isHairline};
  return shape;
}

std::unique_ptr<LayoutObject> AsMatrix(const CompactElement& element) {
  auto matrix = std::make_unique<MatrixObject>();
  // Whatever is stored, at least one row and one column remain: 0 and -3 both give 1.
  matrix->rows = std::max<int16_t>(element.rows, 1);
  matrix->columns = std::max<int16_t>(element.columns, 1);
  return AsShape(element, std::move(matrix));
}

TextLook TextLookOf(const CompactElement& element) {
  return {.font = element.font,
          .size = element.size,
          .face = element.face,
          .justification = element.justification,
          .foreColour = element.foreColour,
          .backColour = element.backColour};
}

std::unique_ptr<LayoutObject> AsText(const CompactElement& element) {
  // The kind handed to the constructor is what tells a group box from a plain text.
  auto object = std::make_unique<StaticTextObject>(static_cast<FormObjectKind>(element.kind));
  object->fillPattern = element.fillPattern;
  object->fillPatternIndex = 1;
  object->textLook = TextLookOf(element);
  // These forms were white. Where the look gives them another background, texts have that too.
  if (element.backColour == kWhiteBackground) object->textLook.backColour = kLookBackColour;
  object->text = element.text;
  return object;
}

std::unique_ptr<LayoutObject> AsPicture(const CompactElement& element) {
  auto image = std::make_unique<ImageObject>();
  // Without bytes the pointer stays null. Else the object gets a copy of its own and doesn't
  // depend on the element, which ReadList fills again for the next object.
  if (!element.text.empty()) image->picture = std::make_shared<const std::string>(element.text);
  return image;
}

std::unique_ptr<LayoutObject> AsSubform(const CompactElement& element) {
  auto subform = std::make_unique<SubFormObject>();
  subform->options = element.options;
  subform->source = element.source;
  subform->listForm = element.listForm;
  subform->detailForm = element.detailForm;
  // Has to come after the stored options are in place, since it is these that it converts.
  subform->ConvertOlderOptions();
  return subform;
}

void FillControl(const CompactElement& element, EditableObject& object) {
  // A white background stays white here, unlike in AsText.
  object.text = TextLookOf(element);
  if (object.text.justification == kJustDefault) object.text.justification = kJustOfSystem;
  object.format = element.text;
  object.objectMethod = element.method;
  object.multiLine = element.isMultiLine;
  object.eventMask = element.events;
  object.helpTip.tip = element.helpTip;
  // Without rules `entry` stays unset, and the element's default value and filter are ignored.
  // IsEntryOrderObject counts a field without `entry` as one that users reach.
  if (!element.entryRules) return;
  ByteReader rules(*element.entryRules);
  object.entry = ReadEntryRules(rules, false);
  object.entry->defaultValue = element.defaultValue;
  object.entry->filter = element.filter;
}

std::unique_ptr<LayoutObject> AsField(const CompactElement& element) {
  auto field = std::make_unique<FieldObject>();
  FillControl(element, *field);
  field->fieldNumber = element.field;
  field->tableNumber = element.table;
  return field;
}

std::unique_ptr<LayoutObject> AsVariable(const CompactElement& element) {
  auto object = std::make_unique<VarObject>();
  FillControl(element, *object);
  object->variable = SafeVariableName(element.variable);
  object->isInterprocess = element.isInterprocess;
  object->SetObjectType(element.displayType);
  object->standardAction = element.standardAction;
  object->shortcut = {element.character, element.keyCode, element.modifiers};
  return object;
}

std::unique_ptr<LayoutObject> NewObjectOf(const CompactElement& element) {
  switch (element.kind) {
    case kFieldObject: return AsField(element);
    case kTextObject:
    case kGroupBoxObject: return AsText(element);
    case kActiveObject: return AsVariable(element);
    case kPictureObject: return AsPicture(element);
    case kSubformObject: return AsSubform(element);
    case kGroupObject: return std::make_unique<GroupObject>();
    case kMatrixObject: return AsMatrix(element);
    default:
      return AsShape(element,
                     std::make_unique<DrawingObject>(static_cast<FormObjectKind>(element.kind)));
  }
}

}  // namespace

std::unique_ptr<LayoutObject> MakeCompactObject(const CompactElement& element) {
  std::unique_ptr<LayoutObject> object = NewObjectOf(element);
  object->bounds = element.bounds;
  return object;
}

}  // namespace zv
