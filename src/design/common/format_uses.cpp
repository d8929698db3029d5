#include "design/common/format_uses.h"

#include <functional>
#include <memory>
#include <string>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_document.h"
#include "forms/grid/list_box_object.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr char kMark = '|';

// Gets each text that may name a format, and answers whether it has changed that.
using Visit = std::function<bool(PStr<255>& text)>;

bool VisitTexts(LayoutObject& object, const Visit& visit) {
  bool isChanged = false;
  if (auto* control = dynamic_cast<EditableObject*>(&object)) {
    isChanged |= visit(control->format);
    if (control->entry) isChanged |= visit(control->entry->filter);
  } else if (auto* grid = dynamic_cast<VLayoutGrid*>(&object)) {
    for (GridColumn& column : grid->settings.columns) {
      isChanged |= visit(column.format.text);
      isChanged |= visit(column.format.number);
      isChanged |= visit(column.filter);
    }
  }
  return isChanged;
}

// Objects that change are replaced by their next version.
bool VisitObjects(std::vector<ObjectRef>& objects, const Visit& visit) {
  bool isChanged = false;
  for (ObjectRef& object : objects) {
    std::unique_ptr<LayoutObject> next = object->Clone();
    auto* group = dynamic_cast<GroupObject*>(next.get());
    if (!VisitTexts(*next, visit) && !(group && VisitObjects(group->members, visit))) continue;
    object = std::move(next);
    isChanged = true;
  }
  return isChanged;
}

bool VisitPages(PageTable& pages, const Visit& visit) {
  bool isChanged = false;
  for (PageObjects& page : pages) isChanged |= VisitObjects(page, visit);
  return isChanged;
}

bool Names(PView text, PView format) {
  return text.starts_with(kMark) && AreTextsEqual(text.substr(1), format);
}

std::vector<int16_t> AllForms() {
  const StPseudoResFile structure(StructurePseudoResFile());
  return GetPseudoResourceIDs(kFormType);
}

// False: it can't be read whole.
bool ReadForm(int16_t id, FormLayout& form) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(kFormType, id);
  return stored && FormLayout::Read(stored, form) == FormError::kNone;
}

}  // namespace

int32_t CountFormsWithFormat(PView format) {
  int32_t count = 0;
  for (const int16_t id : AllForms()) {
    FormLayout form;
    bool isUsed = false;
    if (ReadForm(id, form))
      VisitPages(form.pages, [&](PStr<255>& text) {
        isUsed |= Names(text, format);
        return false;
      });
    count += isUsed;
  }
  return count;
}

bool RenameFormatInPages(PageTable& pages, PView format, PView name) {
  const std::string renamed = kMark + std::string(name);
  return VisitPages(pages, [&](PStr<255>& text) {
    const bool isIt = Names(text, format);
    if (isIt) text = renamed;
    return isIt;
  });
}

OSErr RenameFormatInForms(DesignChange& change, PView format, PView name) {
  for (const int16_t id : AllForms()) {
    FormLayout form;
    if (!ReadForm(id, form) || !RenameFormatInPages(form.pages, format, name)) continue;
    if (!change.Lock(kFormType, id)) return kErrBusy;
    const OwnedHandle bytes = form.Write();
    if (!bytes) return kErrNoMemory;
    if (const OSErr error = change.Write(kFormType, id, BytesOfHandle(bytes.get()))) return error;
  }
  ForEachDocument([&](DesignDocument& document) {
    if (document.type == kFormType && document.IsChanged()) document.RenameFormat(format, name);
    return false;
  });
  return 0;
}

}  // namespace zv
