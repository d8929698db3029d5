/*
 * Makes rows and columns of copies, fills matrices, numbers variables and scales forms.
 * DuplicateMany and FillMatrix share CopyIntoGrid, which stores the sources, reads them back and
 * has GridCopying insert a copy for each cell but the first, where the source stays. All of that
 * is one edit, cancelled if the user stops it. NumberVariables and ScaleForm each open an edit of
 * their own.
 */
#include "design/formeditor/edit/copies.h"

#include <algorithm>
#include <string>
#include <tuple>
#include <utility>

#include "design/formeditor/edit/marker_lines.h"
#include "design/formeditor/edit/object_copier.h"
#include "forms/model/layout/object_places.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

VarObject* AsVariable(LayoutObject& object) { return dynamic_cast<VarObject*>(&object); }

// Its place in the row of numbers, from 1.
int32_t NumberOfCell(const CopyGrid& grid, int column, int row) {
  // In 3 columns and 2 rows, the cell in column 1 and row 0 gets 1 * 2 + 0 + 1 = 3 by columns, and
  // 0 * 3 + 1 + 1 = 2 by rows.
  return grid.numbering == CopyGrid::kByColumns ? column * grid.rows + row + 1
                                                : row * grid.columns + column + 1;
}

// A variable and its object have the same number.
void GiveNumber(LayoutObject& copy, ObjectCopier& copier, int32_t number) {
  VarObject* variable = AsVariable(copy);
  // Objects without a variable keep the name they have, even in a numbered grid.
  if (!variable) return;
  variable->variable = AppendNumberToName(variable->variable, number);
  copier.GiveBackName(copy.name);
  copy.name = copier.MakeName(variable->variable);
}

// False: the user doesn't want so many.
bool IsWanted(int64_t total, int64_t each) {
  // The limit is for all copies together, but the question names the number for each object: 10
  // objects in 12 cells make 120, and the user is asked about 12.
  constexpr int64_t kFew = 100;
  if (total <= kFew) return true;
  std::string question = TextOf(kAskCopyObjectsText);
  const size_t place = question.find('$');
  if (place != std::string::npos) question.replace(place, 1, std::to_string(each));
  return AlertOK(nullptr, question);
}

// Copies for one object after the other. The form changes when all of them are there.
class GridCopying {
 public:
  GridCopying(LayoutEditor& editor, const StoredObjects& objects, const CopyGrid& grid)
      : fEditor(editor), fGrid(grid), fObjects(objects), fCopier(editor, objects) {}

  int32_t CellCount() const { return int32_t{fGrid.columns} * fGrid.rows; }
  // False: the user has stopped it.
  bool MakeCopies(FormEdit& edit, const std::vector<ObjectRef>& sources);

 private:
  void CopyTo(FormEdit& edit, size_t object, int32_t cell, LayoutPlace& behind);

  LayoutEditor& fEditor;
  // The grid and the stored objects are only referred to, so both must outlive the copying.
  const CopyGrid& fGrid;
  const StoredObjects& fObjects;
  ObjectCopier fCopier;
  std::vector<ObjectKey> fSelection;
};

void GridCopying::CopyTo(FormEdit& edit, size_t object, int32_t cell, LayoutPlace& behind) {
  // Cells are counted row by row, whatever the numbering: in 3 columns cell 5 is column 2, row 1,
  // and its copy is moved by 2 * across and 1 * down.
  const int column = cell % fGrid.columns, row = cell / fGrid.columns;
  std::shared_ptr<LayoutObject> copy =
      fCopier.Copy(fObjects.objects[object], column * fGrid.across, row * fGrid.down);
  if (fGrid.numbering) GiveNumber(*copy, fCopier, NumberOfCell(fGrid, column, row));
  fSelection.push_back(copy->key);
  // The caller's place moves on with each copy, so copies follow their source in the order of the
  // cells instead of being inserted in reverse.
  ++behind.position;
  edit.Insert(std::move(copy), behind);
}

// Sources and stored objects are matched by their index, so both have to be in the same order.
bool GridCopying::MakeCopies(FormEdit& edit, const std::vector<ObjectRef>& sources) {
  const auto total = static_cast<int32_t>(CellCount() * sources.size());
  int32_t done = 0;
  for (size_t object = 0; object < sources.size(); ++object) {
    const ObjectKey source = sources[object]->key;
    fSelection.push_back(source);
    LayoutPlace place = fEditor.FindPlace(source);  // copies are drawn and entered behind it
    // The source is cell 0 and gets number 1 itself; the loop below starts with cell 1.
    if (fGrid.numbering)
      edit.Change(source, [&](LayoutObject& first) { GiveNumber(first, fCopier, 1); });
    for (int32_t cell = 1; cell < CellCount(); ++cell) {
      if (!gDialogHost.UpdateProgress(++done, total)) return false;
      CopyTo(edit, object, cell, place);
    }
  }
  edit.Select(std::move(fSelection));
  return true;
}

bool CopyIntoGrid(LayoutEditor& editor, UndoKind kind, const std::vector<ObjectRef>& sources,
                  const CopyGrid& grid) {
  const int64_t each = int64_t{grid.columns} * grid.rows;
  // Both sides are tested as well as the product, since -2 by -3 would also give 6. A single cell
  // is refused, as the source already fills it.
  if (grid.columns < 1 || grid.rows < 1 || each < 2 || sources.empty()) return false;
  if (!IsWanted(each * std::ssize(sources), each)) return false;
  const OwnedHandle stored = StoreObjects(editor, sources);
  StoredObjects objects;
  if (!stored || StoredObjects::Read(stored.get(), objects) != FormError::kNone) return false;

  gDialogHost.OpenProgress({.title = GetIndexedString(kCopyingObjectsText)});
  FormEdit edit(editor, kind);
  const bool isDone = GridCopying(editor, objects, grid).MakeCopies(edit, sources);
  // Cancelled copies must not reach the form when the edit goes out of scope.
  if (!isDone) edit.Cancel();
  gDialogHost.CloseProgress();
  return isDone;
}

}  // namespace

bool HasVariables(const LayoutEditor& editor) {
  return std::ranges::any_of(editor.GetSelectedObjects(), [](const ObjectRef& object) {
    return object->GetRecordKind() == kActiveObject;
  });
}

bool DuplicateMany(LayoutEditor& editor, const CopyGrid& grid) {
  return CopyIntoGrid(editor, UndoKind::kDuplicate, editor.GetSelectedObjects(), grid);
}

// --- Matrices ---

namespace {

// The matrix isn't owned: it belongs to the list given to FindMatrix, which callers keep as long
// as they use this.
struct FilledMatrix {
  const MatrixObject* matrix = nullptr;
  ObjectRef content;
};

// Needs exactly one matrix and one other object, selected in either order. Two matrices, or none,
// give an empty result.
FilledMatrix FindMatrix(const std::vector<ObjectRef>& selected) {
  if (selected.size() != 2) return {};
  const auto isMatrix = [](const ObjectRef& object) {
    return object->GetRecordKind() == kMatrixObject;
  };
  const size_t first = isMatrix(selected[0]) ? 0 : 1;
  if (!isMatrix(selected[first]) || isMatrix(selected[1 - first])) return {};
  return {static_cast<const MatrixObject*>(selected[first].get()), selected[1 - first]};
}

}  // namespace

// The content has to lie within the top left cell: in a matrix from 100 to 400 with 3 columns it
// may reach from 100 to 200.
bool CanFillMatrix(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  const auto [matrix, content] = FindMatrix(selected);
  if (!matrix) return false;
  const Rect whole = NormalisedBounds(*matrix), inner = NormalisedBounds(*content);
  return inner.left >= whole.left && inner.top >= whole.top &&
         inner.right <= whole.left + (whole.right - whole.left) / matrix->columns &&
         inner.bottom <= whole.top + (whole.bottom - whole.top) / matrix->rows;
}

void FillMatrix(LayoutEditor& editor, CopyGrid::Numbering numbering) {
  if (!CanFillMatrix(editor)) return;
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  const auto [matrix, content] = FindMatrix(selected);
  const Rect whole = NormalisedBounds(*matrix);
  CopyIntoGrid(editor, UndoKind::kFillMatrix, {content},
               {.columns = matrix->columns,
                .rows = matrix->rows,
                .across = static_cast<int16_t>((whole.right - whole.left) / matrix->columns),
                .down = static_cast<int16_t>((whole.bottom - whole.top) / matrix->rows),
                .numbering = numbering});
}

void NumberVariables(LayoutEditor& editor, int16_t first, int16_t step) {
  std::vector<ObjectRef> variables = editor.GetSelectedObjects();
  std::erase_if(variables,
                [](const ObjectRef& object) { return object->GetRecordKind() != kActiveObject; });
  // Numbers go from top to bottom, and from left to right at the same height. Objects at the very
  // same place keep their order in the selection.
  std::ranges::stable_sort(variables, {}, [](const ObjectRef& object) {
    return std::tuple(object->bounds.top, object->bounds.left);
  });
  FormEdit edit(editor, UndoKind::kProperty);
  // Wider than the first number and the step, so that counting on can go beyond 16 bits.
  int32_t number = first;
  for (const ObjectRef& object : variables) {
    const std::string digits = std::to_string(number);
    edit.Change(object->key, [&](LayoutObject& changed) {
      PStr<31>& name = AsVariable(changed)->variable;
      constexpr size_t kLongest = 31;
      // The name gives way to the digits: one of 31 characters that gets 12 is cut to 29 first.
      name = std::string(name.View().substr(0, kLongest - digits.size())) + digits;
    });
    number += step;
  }
}

// --- Whole forms ---

namespace {

int16_t ScaledBy(int32_t length, int32_t percent) {
  // Multiplied before it is divided, in 64 bits, and cut towards zero: 15 at 50 percent gives 7.
  return ClampToPort(int64_t{length} * percent / 100);
}

void ScaleText(TextLook& text, int16_t styleSheet, int32_t percent) {
  // Text with any other style sheet number keeps its size. A size doesn't fall below 1: 9 at 5
  // percent would be 0.
  if (styleSheet == -1) text.size = std::max<int16_t>(ScaledBy(text.size, percent), 1);
}

ObjectRef Scaled(const ObjectRef& object, int32_t percent, bool scalesPictures) {
  const FormObjectKind kind = object->GetRecordKind();
  std::shared_ptr<LayoutObject> next = object->Clone();
  Rect& own = next->bounds;
  const int width = own.right - own.left, height = own.bottom - own.top;
  // Edges are scaled, not sizes, so objects that touch still touch afterwards. Pictures that
  // aren't scaled get their old width and height back from the new corner.
  own = {ScaledBy(own.top, percent), ScaledBy(own.left, percent), ScaledBy(own.bottom, percent),
         ScaledBy(own.right, percent)};
  const bool isPicture = kind == kPictureObject || kind == kLibraryPictureObject;
  if (isPicture && !scalesPictures) {
    own.right = ClampToPort(own.left + width);
    own.bottom = ClampToPort(own.top + height);
  }
  if (auto* text = dynamic_cast<StaticTextObject*>(next.get()))
    ScaleText(text->textLook, text->styleSheet, percent);
  if (auto* control = dynamic_cast<EditableObject*>(next.get()))
    ScaleText(control->text, control->styleSheet, percent);
  if (auto* group = dynamic_cast<GroupObject*>(next.get()))
    for (ObjectRef& member : group->members) member = Scaled(member, percent, scalesPictures);
  return next;
}

}  // namespace

void ScaleForm(LayoutEditor& editor, int32_t percent, bool scalesPictures) {
  if (percent < 1 || percent == 100) return;
  FormEdit edit(editor, UndoKind::kScale);
  // Goes through all pages, not just the one shown, so that they keep fitting each other.
  for (PageObjects& page : edit.Pages())
    for (ObjectRef& object : page) object = Scaled(object, percent, scalesPictures);
  if (HasMarkers(edit.Entry())) ScaleMarkers(edit.Entry(), percent);
}

}  // namespace zv
