/*
 * Writes the rows of a list as a heading row and one table row for each row that VisitRows
 * reports. Areas and columns come ready from BuildWebListFormAreas, and WriteArea fills the cells.
 * RowLink decides how a row leads to its record: by a cell in front, by links around the cells'
 * contents, or not at all. WriteSubform puts a table around this for a list inside another form.
 */
#include "web/forms/row_table.h"

#include <algorithm>

#include "forms/model/runtime/form_events.h"
#include "forms/runtime/list/subform_object.h"
#include "web/forms/grid_layout.h"
#include "web/forms/html_objects.h"
#include "web/forms/html_pictures.h"
#include "web/forms/style_layout.h"

namespace zv {
namespace {

bool OpensRecords(const VFormListContext& list) {
  return list.doubleClickAction == kOpenRecordAction || list.doubleClickAction == kShowRecordAction;
}

// What the form has at the right of its column stands there on the page, too.
const char* AlignmentOf(const WebListArea& column) {
  // Several objects in a column are laid out as a table of their own, so they stay at the left.
  return column.objects.size() == 1 && StandsRight(*column.objects.front()) ? "RIGHT" : "LEFT";
}

}  // namespace

// An empty area writes nothing, a single object stands in the cell directly, and several need a
// table that starts at the area's corner.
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
  // Stands over the cells of writeCell; without it the headings would be one column off.
  if (link.writeCell) html.Line("<TH></TH>");
  for (size_t i = 0; i < areas.headings.size(); ++i) {
    // A heading is aligned like the column below it, or by its own object where there are more
    // headings than columns.
    const char* side = AlignmentOf((i < areas.columns.size() ? areas.columns : areas.headings)[i]);
    html.Open("TH").Attribute("ALIGN", std::string_view(side)).Close().Line("");
    WriteArea(page, areas.headings[i], html);
    html.Line("</TH>");
  }
  html.Line("</TR>");
  list.VisitRows(rows, [&](int32_t row) {
    html.Line("<TR>");
    if (link.writeCell) link.writeCell(row);
    for (const WebListArea& column : areas.columns) {
      html.Open("TD").Attribute("ALIGN", std::string_view(AlignmentOf(column))).Close().Line("");
      // The link is opened and closed inside each cell, since HTML lets no link reach across
      // cells.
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
  // The cast gives null for a null object as well as for one of another kind.
  auto* subform = dynamic_cast<VFormObject_Subform*>(object);
  return subform ? subform->GetList() : nullptr;
}

void WriteSubform(const WebFormPage& page, VFormObject& object, HtmlWriter& html) {
  // With 1500 records, the first 1000 rows are written, and an ellipsis after the table shows that
  // there are more.
  constexpr int32_t kMostRows = 1000;
  sousrec* list = SubformList(&object);
  if (!list) return;
  // The list takes the place of the form here, while session, kind of links and styles are those
  // of the outer page.
  const WebFormPage rows{.form = *list,
                         .linksAreRelative = page.linksAreRelative,
                         .session = page.session,
                         .hasStyles = page.hasStyles};
  // Runs before the records are counted and the headings written.
  if (FormHasEventEnabled(list->GetForm(), kEventHeader)) list->ExecuteFormMethod(kEventHeader);
  const int32_t count = list->CountRecords();
  RowLink link;
  // Otherwise the address stays empty, and WriteRows writes no links.
  if (OpensRecords(*list))
    link.address = [&](int32_t row) {
      // Row, key of the subform and record number together: row 4 with record 17 ends in 4/key.17.
      return page.LinkTo("Zvdisprec/" + std::to_string(row) + "/" +
                         WebObjectKey(page.form, object.GetRecord()) + "." +
                         std::to_string(list->GetTableContext()->IdentityAt(row).record));
    };
  html.Open("TABLE").Attribute("Class", std::string_view(kRowsClass));
  html.Attribute("Cellpadding", 2).Attribute("Cellspacing", 0).Close().Line("");
  WriteRows(rows, *list, BuildWebListFormAreas(rows, list->FormBands()),
            {0, std::min(count, kMostRows)}, link, html);
  html.Line("</TABLE>").Raw(count > kMostRows ? "&hellip;" : "");
}

}  // namespace zv
