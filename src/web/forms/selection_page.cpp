/*
 * Writes a selection of records as a whole HTML page: head, area above, table, links to other
 * pages, area below. WebBuildDisplaySelectionPage first brings the first record into range, then a
 * SelectionPage made for this one call writes the parts in order into a single writer. The form
 * that WriteHead opens stays open around everything else and is closed at the end of Write.
 */
#include "web/forms/selection_page.h"

#include <algorithm>

#include "forms/model/runtime/form_events.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "resources/web/server.h"
#include "toolbox/core/indexed_strings.h"
#include "web/forms/input_names.h"
#include "web/forms/row_table.h"
#include "web/forms/style_layout.h"

namespace zv {
namespace {

constexpr int16_t kOpenPicture = 996;  // of the program

class SelectionPage {
 public:
  // Page, list and layout are kept as references and must outlive the object. The areas are built
  // here once and serve the whole page.
  SelectionPage(const WebFormPage& page, VFormListContext& list, const WebSelectionLayout& layout,
                int32_t firstRecord)
      : fPage(page),
        fList(list),
        fLayout(layout),
        fFirst(firstRecord),
        fAreas(BuildWebListFormAreas(page, list.FormBands())) {}

  std::string Write() {
    WriteHead();
    // Must come before the first area and the headings, so that they can show what the method
    // sets.
    if (FormHasEventEnabled(fList.GetForm(), kEventHeader)) fList.ExecuteFormMethod(kEventHeader);
    WriteArea(fPage, fAreas.above, fHtml);
    fHtml.Open("TABLE").Attribute("Class", std::string_view(kRowsClass)).Mark("Border", true);
    fHtml.Attribute("Cellpadding", 4).Attribute("Cellspacing", 0).Close().Line("");
    WriteRows(fPage, fList, fAreas, {fFirst, CountShown()},
              {.writeCell = [this](int32_t row) { WriteLinkToRecord(row); }}, fHtml);
    fHtml.Line("</TABLE>").Line("<BR>");
    WritePageLinks();
    WriteArea(fPage, fAreas.below, fHtml);
    // Just the buttons in the area below count; one above the table doesn't keep this one away.
    if (!fAreas.hasButton) WriteDoneButton();
    return fHtml.Line("</FORM>").Line("</BODY>").Line("</HTML>").Take();
  }

 private:
  // With 45 records, 20 to a page and the first at 40, 5 are shown. A layout without a number of
  // records shows the rest of the list.
  int32_t CountShown() const {
    const int32_t left = fList.CountRecords() - fFirst;
    return fLayout.records > 0 ? std::min(left, fLayout.records) : left;
  }

  void WriteHead() {
    fHtml.Line("<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 4.0 Final//EN\">").Line("<HTML>");
    fHtml.Line("<HEAD>").Line("<META NAME=\"GENERATOR\" CONTENT=\"Zv Studio - Zv\">");
    fHtml.Line(kFitsPhones)
        .Raw("<TITLE>Display Selection: ")
        .Text(fList.GetFormName().View())
        .Line("</TITLE>");
    WriteCommonStyles(fHtml);
    WritePageScripts(fPage, fHtml);
    fHtml.Line("</HEAD>").Line("<BODY>");
    OpenForm(fPage, fHtml);
  }

  void WriteLinkToRecord(int32_t row) {
    fHtml.Line("<TD>").Open("A");
    fHtml.Attribute("Href", fPage.LinkTo("Zvdisprec/" + std::to_string(row))).Close();
    // Picture 0 in the layout means the program's own, which has another path than a picture
    // chosen by number.
    const std::string picture = fLayout.picture == 0 ? "Zvtrueres/" + std::to_string(kOpenPicture)
                                                     : "Zvres/" + std::to_string(fLayout.picture);
    fHtml.Open("IMG").Attribute("Src", "/Zvimg/" + picture).Attribute("Border", 0);
    fHtml.Attribute("alt", std::string_view("Image Field")).Close().Line("</A>").Line("</TD>");
  }

  void WritePageLink(int32_t page) {
    const std::string number = std::to_string(page);
    fHtml.Open("A").Attribute("Href", fPage.LinkTo("ZvDisplaySel/" + number)).Close();
    fHtml.Raw(number).Raw("</A> ");
  }

  // To the pages around this one, and to both ends.
  void WritePageLinks() {
    constexpr std::string_view kGap = "... ";
    const int32_t count = fList.CountRecords(), records = fLayout.records;
    // One page needs no links, and the divisions below need a number of records above 0.
    if (records <= 0 || count <= records || fLayout.links <= 0) return;
    // Rounds up: 45 records at 20 a page make 44 / 20 + 1 = 3 pages, and record 40 is on page 3.
    const int32_t pages = (count - 1) / records + 1, current = fFirst / records + 1;
    const int32_t shown = std::min(pages, fLayout.links);
    // Keeps the current page in the middle where there is room. Of 10 pages with 5 links, page 6
    // gives 4 to 8, and page 10 gives 6 to 10. As no more links than pages are shown, the upper
    // limit is at least 1, which clamp needs.
    const int32_t first = std::clamp(current - shown / 2, 1, pages - shown + 1);
    const int32_t last = first + shown - 1;
    // The ends get links of their own when the run doesn't reach them, and dots only where a page
    // is left out: 4 to 8 of 10 gives 1 ... 4 5 6 7 8 ... 10, but a run from 2 follows 1 directly.
    if (first > 1) WritePageLink(1);
    if (first > 2) fHtml.Raw(kGap);
    for (int32_t page = first; page <= last; ++page)
      page == current ? void(fHtml.Raw(std::to_string(page) + " ")) : WritePageLink(page);
    if (last < pages - 1) fHtml.Raw(kGap);
    if (last < pages) WritePageLink(pages);
    fHtml.Line("<BR><BR>");
  }

  void WriteDoneButton() {
    fHtml.Open("INPUT").Attribute("Type", std::string_view("submit"));
    // Named like a variable, ZvVar.zzzdone, so that IsWebInputName accepts it when it is posted.
    fHtml.Attribute("Name", WebVariableInputName(kWebDoneButton, false));
    fHtml.Attribute("Value", GetIndexedString(kWebDoneText).View()).Close().Line("");
  }

  const WebFormPage& fPage;
  VFormListContext& fList;
  const WebSelectionLayout& fLayout;
  const int32_t fFirst;
  const WebListAreas fAreas;
  HtmlWriter fHtml;
};

}  // namespace

std::string WebBuildDisplaySelectionPage(const WebFormPage& page, VFormListContext& list,
                                         const WebSelectionLayout& layout, int32_t& firstRecord) {
  const StPort port(GetWindowPort(FindFormWindowRef(page.form)));  // texts are measured there
  // The inner max keeps the range valid for an empty list, which gives 0. Of 45 records, 60
  // becomes 44, and the caller gets the corrected value back.
  firstRecord = std::clamp(firstRecord, 0, std::max(list.CountRecords() - 1, 0));
  return SelectionPage(page, list, layout, firstRecord).Write();
}

}  // namespace zv
