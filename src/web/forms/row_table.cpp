#include "web/forms/row_table.h"

#include <algorithm>

#include "forms/model/runtime/form_events.h"
#include "forms/runtime/list/subform_object.h"
#include "web/forms/grid_layout.h"
#include "web/forms/html_objects.h"

namespace zv {

void WriteArea(const WebFormPage& page, const WebListArea& area, HtmlWriter& html) {
  if (area.objects.empty()) return;
  if (area.objects.size() == 1)
    WriteObjectAsHtml(page, *area.objects.front(), html);
  else
    WriteObjectTable(page, area.objects, html, {area.bounds.top, area.bounds.left});
}

void WriteRows(const WebFormPage& page, VFormListContext& list, const WebListAreas& areas,
               const DrawnRows& rows, HtmlWriter& html,
               const std::function<void(int32_t row)>& writeFirstCell) {
  html.Line("<TR>");
  if (writeFirstCell) html.Line("<TH></TH>");
  for (const WebListArea& heading : areas.headings) {
    html.Line("<TH ALIGN=\"LEFT\">");
    WriteArea(page, heading, html);
    html.Line("</TH>");
  }
  html.Line("</TR>");
  list.VisitRows(rows, [&](int32_t row) {
    html.Line("<TR>");
    if (writeFirstCell) writeFirstCell(row);
    for (const WebListArea& column : areas.columns) {
      html.Line("<TD>");
      WriteArea(page, column, html);
      html.Line("</TD>");
    }
    html.Line("</TR>");
  });
}

void WriteSubform(const WebFormPage& page, VFormObject& object, HtmlWriter& html) {
  constexpr int32_t kMostRows = 1000;
  auto* subform = dynamic_cast<VFormObject_Subform*>(&object);
  sousrec* list = subform ? subform->GetList() : nullptr;
  if (!list) return;
  const WebFormPage rows{.form = *list,
                         .linksAreRelative = page.linksAreRelative,
                         .session = page.session,
                         .hasStyles = page.hasStyles};
  if (FormHasEventEnabled(list->GetForm(), kEventHeader)) list->ExecuteFormMethod(kEventHeader);
  const int32_t count = list->CountRecords();
  html.Line("<TABLE Cellpadding=\"0\" Cellspacing=\"0\">");
  WriteRows(rows, *list, BuildWebListFormAreas(rows, list->FormBands()),
            {0, std::min(count, kMostRows)}, html);
  html.Line("</TABLE>").Raw(count > kMostRows ? "&hellip;" : "");
}

}  // namespace zv
