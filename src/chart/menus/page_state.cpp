/*
 * Gathers an area's page, written text and selection into one state; GetLook then asks the text
 * first, the selection next, and the page's defaults when both are missing.
 */
#include "chart/menus/page_state.h"

#include "chart/editor/tools/text_editing.h"

namespace zv {

PageState::PageState(ChartArea& shown)
    : area(shown),
      page(shown.GetDocument()),
      text(shown.GetTextEditing()),
      selected(page.GetSelected()),
      chart(selected.size() == 1 ? selected[0]->GetChart() : nullptr),
      isEditable(page.IsEditable() && !shown.GetLargeWindow()) {}

CommonLook PageState::GetLook(Look look) const {
  if (text) return text->GetLook(look);
  if (selected.empty()) return {CommonLook::kOne, GetDefaultLook(page.settings, look)};
  return GetCommonLook(selected, look);
}

}  // namespace zv
