/*
 * Builds the HTML page for a form that a browser shows, and finds the form object behind an
 * input's name. WebBuildFormPage chooses the objects once and passes the same list to the head,
 * for their styles, and to the body, for their placement or table. In between, OpenForm starts the
 * form element with the hidden button for Return, which must precede the objects. The scripts tell
 * the server when a page is left or shown again, and reload it on the form's timer.
 */
#include "web/forms/form_page.h"

#include <algorithm>
#include <cstdlib>

#include "forms/model/records/form_lookup.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "resources/web/server.h"
#include "toolbox/core/indexed_strings.h"
#include "web/forms/entry_checks.h"
#include "web/forms/form_exits.h"
#include "web/forms/grid_layout.h"
#include "web/forms/html_pictures.h"
#include "web/forms/html_writer.h"
#include "web/forms/input_names.h"
#include "web/forms/style_layout.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

// Active objects of other display types are left out of the page.
bool HasHtml(DisplayType type) {
  switch (type) {
    case kEntryDisplay:
    case kShownTextDisplay:
    case kButtonDisplay:
    case kRadioButtonDisplay:
    case kCheckBoxDisplay:
    case kPopupDisplay5:
    case kArrayDisplay:
    case kPluginAreaDisplay:
    case kAreaDisplay:
    case kTabControlDisplay:
    case kPopupListDisplay:
    case kComboBoxDisplay:
    case kDropDownListDisplay:
    case kDefaultButtonDisplay: return true;
    default: return false;
  }
}

bool IsWebRenderableObject(const WebFormPage& page, const FormObjectRecord& object) {
  constexpr int kLevel = 5;  // a line that is less steep
  if (object.isHidden) return false;
  switch (object.kind) {
    case kTextObject:
    case kFieldObject:
    case kPictureObject:
    case kLibraryPictureObject:
    case kSubformObject:
    case kGroupBoxObject: return true;
    // The height alone decides: a line from 10 to 14 differs by 4 and is shown, one from 10 to 15
    // is dropped, however wide it is.
    case kLineObject: return std::abs(object.bounds.bottom - object.bounds.top) < kLevel;
    // A rectangle surrounds other objects, which needs the placing by styles; the table layout has
    // no room for it.
    case kRectangleObject: return page.hasStyles && !page.form.IsListForm();
    // The kind was just tested, which makes this cast valid.
    case kActiveObject: return HasHtml(static_cast<const ActiveObjectRecord&>(object).displayType);
    default: return false;
  }
}

void WriteHead(const WebFormPage& page, const std::vector<FormObjectRecord*>& objects,
               HtmlWriter& html) {
  html.Line(page.hasStyles ? "<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 4.0 Final//EN\">"
                           : "<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 3.2 Final//EN\">");
  html.Line("<HTML>").Line("<HEAD>");
  // Relative links need a base to be resolved against; without an address the browser uses the
  // page's own.
  if (page.linksAreRelative && !page.baseAddress.empty())
    html.Open("BASE").Attribute("HREF", page.baseAddress).Close().Line("");
  html.Line("<META NAME=\"GENERATOR\" CONTENT=\"Zv Studio - Zv\">");
  html.Line(kFitsPhones).Raw("<TITLE>");
  if (page.form.GetTableNumber() == 0)
    html.Raw("Zv Dialog");
  else
    html.Raw("Data Entry: ").Text(page.form.GetFormName().View());
  html.Line("</TITLE>");
  WriteCommonStyles(html);
  if (page.hasStyles) WriteObjectStyles(objects, html);
  WritePageScripts(page, html);
  html.Line("</HEAD>");
}

// The form's timer runs on the server. A page in which something was entered stays until it is
// sent.
void WriteRefreshScript(const WebFormPage& page, HtmlWriter& html) {
  constexpr int32_t kLeastTicks = kTicksPerSecond;  // for forms that want it all the time
  // Shorter and negative intervals are raised to one second, or 1000 ms below. The 64 bits keep
  // the multiplication by 1000 from overflowing, which 32 bits would do above 2,147,483 ticks.
  const int64_t ticks = std::max(page.refreshTicks, kLeastTicks);
  // Compares the present state with the one that the page was loaded with: the value for text
  // inputs, the check mark, and the options of a select. Elements without options yield an empty
  // list.
  html.Line(
      "function zvchanged(input) { return input.value != input.defaultValue && "
      "/^(text|textarea)$/.test(input.type) || input.checked != input.defaultChecked || "
      "Array.from(input.options || []).some(function(o) { return o.selected != "
      "o.defaultSelected; }); }");
  // One changed element is enough to skip the reload. The interval keeps running and tests again
  // at the next turn.
  html.Line(
      "function fdrefresh() { if (!Array.from(document.forms[0].elements).some(zvchanged)) "
      "location.href = \"" +
      page.LinkTo("ZvREFRESH") + "\"; }");
  html.Line("setInterval(fdrefresh, " + std::to_string(ticks * 1000 / kTicksPerSecond) + ");");
}

}  // namespace

// Keeps the order of the chain. The background is taken out because WebBuildFormPage puts it on
// the BODY tag, and it would otherwise appear twice. The result points to the form's records and
// holds no copies.
std::vector<FormObjectRecord*> WebObjectsOf(const WebFormPage& page) {
  const FormChain chain = page.form.CurrentChain();
  const FormObjectRecord* background = FindWebBackground(chain);
  std::vector<FormObjectRecord*> objects;
  for (FormObjectRecord& object : chain)
    if (&object != background && IsWebRenderableObject(page, object)) objects.push_back(&object);
  return objects;
}

void OpenForm(const WebFormPage& page, HtmlWriter& html) {
  const std::string target = "Zvdataentry/" + std::to_string(page.form.GetTableNumber()) + "/" +
                             std::to_string(page.form.GetFormId()) + "/";
  html.Open("FORM").Attribute("Method", std::string_view("POST"));
  html.Attribute("Accept-Charset", std::string_view("UTF-8"));  // characters that the page lacks
  html.Attribute("Action", page.LinkTo(target)).Close().Line("");
  // Comes before everything else in the form, so that it is the first submit button in it.
  WriteReturnButton(page, html);
  if (!page.message.empty()) html.Raw("<P><B>").Text(page.message).Line("</B></P>");
  for (const std::string& address : page.opened) WriteOpened(address, html);
}

void WritePageScripts(const WebFormPage& page, HtmlWriter& html) {
  // Without a session there is nobody to report to, and the timer is left out as well.
  if (page.session.empty()) return;
  html.Line("<SCRIPT>");
  // Browsers show pages that the visitor goes back to as he has left them, without asking for them.
  const std::string place = "/%23%23" + page.session + "\"); });";
  // A beacon is still delivered while the page is going away, when an ordinary request may be
  // dropped.
  html.Line("addEventListener(\"pagehide\", function() { navigator.sendBeacon(\"/ZvLEFT" + place);
  // This event also comes with a normal load; persisted is true when the page was restored from
  // the browser's memory.
  html.Line(
      "addEventListener(\"pageshow\", function(event) { if (event.persisted) "
      "navigator.sendBeacon(\"/ZvBACK" +
      place);
  // Sends the form to the link's address, so that what was entered goes along. The old action is
  // put back for a page that stays or is returned to, and false keeps the browser from following
  // the link itself.
  html.Line(
      "function zvsend(link) { var form = link.closest(\"form\"), action = form.action; "
      "form.action = link.href; form.submit(); form.action = action; return false; }");
  if (page.refreshTicks != 0) WriteRefreshScript(page, html);
  html.Line("</SCRIPT>");
}

// Returns the first object in the chain whose type and input name both match, or null. The name is
// built by the same function that names the inputs, so the two must stay in step. Plug-in areas
// also match when an area is asked for.
VFormObject* FindWebObject(const VFormContext& form, std::string_view inputName, DisplayType type) {
  for (FormObjectRecord& record : form.CurrentChain()) {
    const ActiveObjectRecord* active = AsActiveRecord(&record);
    const bool isOfType = active && (active->displayType == type ||
                                     (type == kAreaDisplay && IsPluginAreaObject(record)));
    if (isOfType && WebVariableInputName(active->variable, active->isInterprocess) == inputName)
      return ObjectOf(&record);
  }
  return nullptr;
}

std::string WebBuildFormPage(const WebFormPage& page) {
  const StPort port(GetWindowPort(FindFormWindowRef(page.form)));  // texts are measured there
  const std::vector<FormObjectRecord*> objects = WebObjectsOf(page);
  HtmlWriter html;
  WriteHead(page, objects, html);
  html.Open("BODY");
  if (const PictureRecord* background = FindWebBackground(page.form.CurrentChain()))
    html.Attribute("BACKGROUND", LinkToFormPicture(page, *background));
  html.Close().Line("");
  // List forms get no check functions.
  if (gWebSettings.checksWithScripts != 0 && !page.form.IsListForm())
    WebWriteRangeCheckScript(html);
  OpenForm(page, html);
  // Placing by styles relies on the rules that WriteHead wrote for the same objects under the same
  // condition.
  if (page.hasStyles)
    WritePlacedObjects(page, objects, html);
  else
    WriteObjectTable(page, objects, html);
  WriteMissingExits(page, html);
  html.Line("</FORM>").Line("</BODY>").Line("</HTML>");
  return html.Take();
}

// The script opens the address at once; the link remains for browsers that block windows which no
// click has asked for.
void WriteOpened(const std::string& address, HtmlWriter& html) {
  html.Raw("<P>")
      .Open("A")
      .Attribute("HREF", address)
      .Attribute("TARGET", std::string_view("_blank"));
  html.Close().Text(GetIndexedString(kWebNewWindowText).View()).Line("</A></P>");
  html.Line("<SCRIPT>open(\"" + address + "\", \"_blank\");</SCRIPT>");
}

}  // namespace zv
