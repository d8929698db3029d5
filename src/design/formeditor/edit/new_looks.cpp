/*
 * Keeps the looks that are chosen while nothing is selected, by letting the menus edit a rectangle
 * and a text that lie on small forms of their own. FindNewLook makes both models when it is first
 * asked and finds the row of a property in one of them. UseNewLooks later copies to a new object
 * what differs from the model's first state, and does nothing if no model was ever made.
 */
#include "design/formeditor/edit/new_looks.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "design/formeditor/edit/new_objects.h"
#include "design/formeditor/properties/more_properties.h"
#include "design/formeditor/properties/property_texts.h"
#include "forms/model/layout/object_properties.h"

namespace zv {
namespace {

ObjectRef NewUsualText() {
  auto text = std::make_shared<StaticTextObject>();
  text->textLook = UsualText();
  return text;
}

DesignedForm FormWith(ObjectRef object) {
  DesignedForm form;
  // Page 0 stays empty; the model lies on page 1.
  form.layout.pages = {{}, {std::move(object)}};
  return form;
}

// An object that stands for the new ones. Menus change it like any other.
class Model final : private EditorWatcher {
 public:
  explicit Model(const ObjectRef& first)
      : fFirst(first), fEditor(TableDefinition(), 0, FormWith(first)) {
    // It stays the selection, which is what the menus' rows are about.
    fEditor.Select({first->key});
    fEditor.AddWatcher(*this);
  }

  // The answer points into fRows. FormChanged empties these, so it holds only until the model's
  // next change and mustn't be kept.
  const PropertyRow* Find(const std::string& name) {
    if (fRows.empty()) fRows = ListLooks(fEditor);
    const auto row = std::ranges::find(fRows, name, &PropertyRow::name);
    return row == fRows.end() ? nullptr : &*row;
  }
  // What is as it was at first is left to the kind of the object.
  void UseFor(LayoutObject& object, const ObjectProperty& property) const {
    // A value set back to the first one counts as not chosen. A property that the object itself
    // doesn't have is passed over.
    const auto chosen = property.get(*fEditor.FindObject(fFirst->key), {});
    if (chosen && chosen != property.get(*fFirst, {}) && property.get(object, {}))
      property.set(object, *chosen, {});
  }

 private:
  void FormChanged() override { fRows.clear(); }

  // The editor's form begins with this very object, so the comparison in UseFor works only as long
  // as edits put a changed copy in its place.
  const ObjectRef fFirst;
  LayoutEditor fEditor;
  std::vector<PropertyRow> fRows;
};

// The frame comes first: its colours are those of all.
struct Models {
  Model frame{std::make_shared<RectObject>()}, text{NewUsualText()};
};
std::unique_ptr<Models> gModels;  // null: nobody has looked at them

}  // namespace

const PropertyRow* FindNewLook(int16_t property) {
  if (!gModels) gModels = std::make_unique<Models>();
  const std::string name = NameOfProperty(property);
  const PropertyRow* row = gModels->frame.Find(name);
  return row ? row : gModels->text.Find(name);
}

void UseNewLooks(LayoutObject& object) {
  if (!gModels) return;
  constexpr int16_t kOfFrames[] = {kForeColourProperty, kBackColourProperty, kLineWidthProperty,
                                   kFillProperty, kFrameProperty};
  constexpr int16_t kOfTexts[] = {kFontProperty,   kFontSizeProperty,  kBoldProperty,
                                  kItalicProperty, kUnderlineProperty, kOutlineProperty,
                                  kShadowProperty, kAlignmentProperty};
  for (const int16_t number : kOfFrames) gModels->frame.UseFor(object, *FindObjectProperty(number));
  for (const int16_t number : kOfTexts) gModels->text.UseFor(object, *FindObjectProperty(number));
}

}  // namespace zv
