#include "web/forms/row_table.h"

#include <algorithm>

#include "forms/model/runtime/form_events.h"
#include "forms/runtime/list/subform_object.h"
#include "web/forms/grid_layout.h"
#include "web/forms/html_objects.h"
#include "web/forms/html_pictures.h"

namespace zv {
namespace {

bool OpensRecords(const VFormListContext& list) {
  return list.doubleClickAction == kOpenRecordAction || list.doubleClickAction == kShowRecordAction;
}

}  // namespace

void WriteArea(const WebFormPage& page, const WebListArea& area, HtmlWriter& html) {
  if (area.objects.empty()) return;
  if (area.objects.size() == 1)
    WriteObjectAsHtml(page, *area.objects.front(), html);
  else
    WriteObjectTable(page, area.objects, html, {area.bounds.top, area.bounds.left});
}

void WriteRows(const WebFormPage& page, VFormListContext& list, const WebListAreas& areas,
               const DrawnRows& rows, const RowLink& link, HtmlWriter& html) {
  html.Line("<TR>");
  if (link.writeCell) html.Line("<TH></TH>");
  for (const WebListArea& heading : areas.headings) {
    html.Line("<TH ALIGN=\"LEFT\">");
    WriteArea(page, heading, html);
    html.Line("</TH>");
  }
  html.Line("</TR>");
  list.VisitRows(rows, [&](int32_t row) {
    html.Line("<TR>");
    if (link.writeCell) link.writeCell(row);
    for (const WebListArea& column : areas.columns) {
      html.Line("<TD>");
      if (link.address)
        html.Open("A")
            .Attribute("HREF", link.address(row))
            .Attribute("ONCLICK", std::string_view(kSendsForm))
            .Close();
      WriteArea(page, column, html);
      html.Line(link.address ? "</A></TD>" : "</TD>");
    }
    html.Line("</TR>");
  });
}

sousrec* SubformList(VFormObject* object) {
  auto* subform = dynamic_cast<VFormObject_Subform*>(object);
  return subform ? subform->GetList() : nullptr;
}

void WriteSubform(const WebFormPage& page, VFormObject& object, HtmlWriter& html) {
  constexpr int32_t kMostRows = 1000;
  sousrec* list = SubformList(&object);
  if (!list) return;
  const WebFormPage rows{.form = *list,
                         .linksAreRelative = page.linksAreRelative,
                         .session = page.session,
                         .hasStyles = page.hasStyles};
  if (FormHasEventEnabled(list->GetForm(), kEventHeader)) list->ExecuteFormMethod(kEventHeader);
  const int32_t count = list->CountRecords();
  RowLink link;
  if (OpensRecords(*list))
    link.address = [&](int32_t row) {
      return page.LinkTo("Zvdisprec/" + std::to_string(row) + "/" +
                         WebObjectKey(page.form, object.GetRecord()));
    };
  html.Line("<TABLE Cellpadding=\"0\" Cellspacing=\"0\">");
  WriteRows(rows, *list, BuildWebListFormAreas(rows, list->FormBands()),
            {0, std::min(count, kMostRows)}, link, html);
  html.Line("</TABLE>").Raw(count > kMostRows ? "&hellip;" : "");
}

}  // namespace zv
