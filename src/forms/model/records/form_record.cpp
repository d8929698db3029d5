/*
 * Gives access by index to the objects that a page shows, and casts records to their kinds.
 * FormChain presents part 0 and the page's own part as one sequence. It takes the sizes afresh at
 * each call and keeps no pointers to records, which lets a chain outlive changes to the form. The
 * casts go by `kind`, which is set on construction and can't change.
 */
#include "forms/model/records/form_record.h"

#include <algorithm>
#include <initializer_list>

#include "forms/model/records/list_box_settings.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {
namespace {

// The cast itself checks nothing, so `fits` must be true only for kinds whose records are of that
// class.
template <class Record>
Record* CastIf(bool fits, FormObjectRecord* record) {
  return fits ? static_cast<Record*>(record) : nullptr;
}

// False for a null record, which is how all the casts below come to answer null for it.
bool HasKind(const FormObjectRecord* record, std::initializer_list<FormObjectKind> kinds) {
  return record && std::ranges::find(kinds, record->kind) != kinds.end();
}

}  // namespace

FormObjectRecord::~FormObjectRecord() = default;

// The header only declares HList and ListBoxSettings. Constructors and destructors of the records
// that own them stand here because unique_ptr needs the full types to delete them.
ActiveObjectRecord::ActiveObjectRecord() : ControlRecord(kActiveObject) {}

ActiveObjectRecord::~ActiveObjectRecord() = default;

ListBoxRecord::ListBoxRecord()
    : FormObjectRecord(kListBoxObject), settings(std::make_unique<ListBoxSettings>()) {}

ListBoxRecord::~ListBoxRecord() = default;

const FormPart* FormChain::Part(int32_t part) const {
  // PageCount is one less than the number of parts, so it is itself the last valid index.
  return fForm && part >= 0 && part <= fForm->PageCount() ? &fForm->parts[part] : nullptr;
}

int32_t FormChain::Count() const {
  const FormPart* page = Part(fPage);
  if (!page) return 0;
  // On page 0 the page is the shared part, which must not be counted twice. With 3 shared objects
  // and 4 on page 2, page 2 has 7 and page 0 has 3.
  size_t shared = fPage == 0 ? 0 : fForm->parts[0].size();
  return static_cast<int32_t>(shared + page->size());
}

FormObjectRecord* FormChain::At(int32_t index) const {
  // Count is 0 without a form or for a page outside it, so past this line both parts can be used.
  if (index < 0 || index >= Count()) return nullptr;
  const FormPart& shared = fForm->parts[0];
  size_t n = index;
  // With 3 shared objects, index 5 is number 2 of the page's own. On page 0 each valid index lies
  // in the shared part.
  return n < shared.size() ? shared[n].get() : fForm->parts[fPage][n - shared.size()].get();
}

// Compares addresses only, so a record that has since been deleted may be asked for: it is never
// read.
int32_t FormChain::IndexOf(const FormObjectRecord* record) const {
  for (int32_t n = 0; n < Count(); ++n) {
    if (At(n) == record) return n;
  }
  return -1;
}

ControlRecord* AsControlRecord(FormObjectRecord* record) {
  return CastIf<ControlRecord>(HasKind(record, {kFieldObject, kActiveObject}), record);
}
FieldObjectRecord* AsFieldRecord(FormObjectRecord* record) {
  return CastIf<FieldObjectRecord>(HasKind(record, {kFieldObject}), record);
}
ActiveObjectRecord* AsActiveRecord(FormObjectRecord* record) {
  return CastIf<ActiveObjectRecord>(HasKind(record, {kActiveObject}), record);
}
ShapeRecord* AsShapeRecord(FormObjectRecord* record) {
  // MatrixRecord derives from ShapeRecord, so a matrix can be used as a shape too.
  return CastIf<ShapeRecord>(HasKind(record, {kRectangleObject, kRoundRectObject, kOvalObject,
                                              kLineObject, kMatrixObject}),
                             record);
}
TextRecord* AsTextRecord(FormObjectRecord* record) {
  return CastIf<TextRecord>(HasKind(record, {kTextObject, kGroupBoxObject}), record);
}
SubformRecord* AsSubformRecord(FormObjectRecord* record) {
  return CastIf<SubformRecord>(HasKind(record, {kSubformObject}), record);
}
ListBoxRecord* AsListBoxRecord(FormObjectRecord* record) {
  return CastIf<ListBoxRecord>(HasKind(record, {kListBoxObject}), record);
}

}  // namespace zv
