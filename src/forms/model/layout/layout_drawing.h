// Draws the objects of a designed form with the looks and controls of running forms, and with names
// in place of data. No method runs, and variables of processes are neither read nor changed.
#pragma once

#include <memory>

#include "data/structure/table_definition.h"
#include "forms/model/layout/form_layout.h"
#include "platform/draw/draw_types.h"

namespace zv {

struct FormLayout;

class VFormObject;

// Which texts objects show.
enum class FormEditorViewMode : uint8_t {
  kAsStored = 0,
  kResolved = 1,  // references to string lists and data are replaced
  kNames = 2,     // controls show the names of their variables
};

// How a form shows.
struct LayoutView {
  TableDefinition table;  // whose form it is; none: the first one
  FormEditorViewMode texts = FormEditorViewMode::kResolved;
  bool isForEditing = false;  // with what is hidden or invisible while the form runs
  Point origin{};             // of the form in the port
  // That subforms show while their own list form isn't stored yet; null: the stored one.
  const FormLayout* newListForm = nullptr;
};

// Draws in the current port.
class LayoutDrawing {
 public:
  LayoutDrawing(const FormTraits& form, const LayoutView& view);
  ~LayoutDrawing();
  LayoutDrawing(const LayoutDrawing&) = delete;
  LayoutDrawing& operator=(const LayoutDrawing&) = delete;

  void DrawBackground(const Rect& inPort);
  void Draw(const LayoutObject& object);  // with its members

 private:
  class Context;
  struct Shown;

  Shown Show(const LayoutObject& object);
  void DrawShown(const LayoutObject& object, const Shown& shown);
  void DrawPluginArea(const LayoutObject& object, FormObjectRecord& record, const Rect& area);
  void DrawSubform(const SubFormObject& subform, VFormObject& object);
  void DrawBars(const Rect& area, bool isVertical, bool isHorizontal);

  const FormTraits fTraits;
  const LayoutView fView;
  const std::unique_ptr<Context> fContext;
};

// As designers see it in lists: "[Table]Field". "?": there is no such field.
std::string NameOfLayoutField(const FieldObject& field, TableDefinition formTable);

}  // namespace zv
