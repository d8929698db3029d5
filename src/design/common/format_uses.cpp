#include "design/common/format_uses.h"

#include <functional>
#include <memory>
#include <string>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_document.h"
#include "design/common/stored_layouts.h"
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

bool VisitPages(PageTable& pages, const Visit& visit) {
  return ChangeObjects(pages, [&](LayoutObject& object) { return VisitTexts(object, visit); });
}

bool Names(PView text, PView format) {
  return text.starts_with(kMark) && AreTextsEqual(text.substr(1), format);
}

}  // namespace

int32_t CountFormsWithFormat(PView format) {
  int32_t count = 0;
  ForEachStoredForm([&](int16_t, FormLayout& form) {
    bool isUsed = false;
    VisitPages(form.pages, [&](PStr<255>& text) {
      isUsed |= Names(text, format);
      return false;
    });
    count += isUsed;
  });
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
  OSErr error = 0;
  ForEachStoredForm([&](int16_t id, FormLayout& form) {
    if (error == 0 && RenameFormatInPages(form.pages, format, name))
      error = StoreLayout(change, id, form);
  });
  if (error != 0) return error;
  ForEachDocument([&](DesignDocument& document) {
    if (document.type == kFormType && document.IsChanged()) document.RenameFormat(format, name);
    return false;
  });
  return 0;
}

}  // namespace zv
