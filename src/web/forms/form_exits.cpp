/*
 * Adds to a form's page the controls by which a visitor can leave the form or turn its pages,
 * where its own objects offer none. ExitsOf scans the current objects, and both public functions
 * decide by its result. WriteReturnButton has to write before any other submit button, because
 * browsers let Return press the first one; WriteMissingExits writes behind the objects.
 */
#include "web/forms/form_exits.h"

#include <algorithm>

#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/form_object.h"
#include "resources/web/server.h"
#include "toolbox/core/indexed_strings.h"
#include "web/forms/html_pictures.h"
#include "web/forms/input_names.h"

namespace zv {
namespace {

bool IsWrittenButton(const ActiveObjectRecord& object) {
  return object.displayType == kButtonDisplay || object.displayType == kDefaultButtonDisplay;
}

// What the page lets the visitor do. A method may do anything.
struct FormExits {
  bool endsForm = false, turnsPages = false;
};

// Goes through the visible objects of the current chain. Buttons and tab controls count by their
// standard action; a button without one but with a method counts for both exits.
FormExits ExitsOf(const WebFormPage& page) {
  FormExits exits;
  const FormChain chain = page.form.CurrentChain();
  for (FormObjectRecord& record : chain) {
    const ActiveObjectRecord* object = AsActiveRecord(&record);
    if (!object || record.isHidden) continue;
    const bool isButton = IsWrittenButton(*object) || IsButtonOverPicture(chain, record);
    const bool isTab = object->displayType == kTabControlDisplay;
    // Other objects may have an action stored too, but it is taken as none here.
    const uint8_t action = isButton || isTab ? object->standardAction : uint8_t{kNoAction};
    const bool runsMethod = isButton && action == kNoAction && object->objectMethod != 0;
    // The ranges here and below rely on the order of the action constants.
    exits.endsForm |= runsMethod || (action >= kAcceptAction && action <= kLastRecordAction);
    exits.turnsPages |= runsMethod || action == kTabPageAction ||
                        (action >= kNextPageAction && action <= kLastPageAction);
  }
  return exits;
}

// Dialogs of the program have their own, and wait for what is pressed there.
bool EndsByItself(const WebFormPage& page) {
  return page.form.IsListForm() || page.form.GetDialogContext() || ExitsOf(page).endsForm;
}

void WriteButton(const char* name, TextId title, HtmlWriter& html) {
  html.Open("INPUT").Attribute("Type", std::string_view("submit"));
  html.Attribute("Name", WebVariableInputName(name, false));
  html.Attribute("Value", GetIndexedString(title).View());
  html.Attribute("Style", std::string_view("width: auto; height: auto")).Close().Line("");
}

void WriteLinksToPages(const WebFormPage& page, HtmlWriter& html) {
  const int32_t pages = page.form.GetForm()->PageCount();
  // A list form, a single page or an object that already turns pages makes the links needless.
  if (pages < 2 || page.form.IsListForm() || ExitsOf(page).turnsPages) return;
  for (int32_t number = 1; number <= pages; ++number) {
    const std::string title = std::to_string(number);
    const bool isCurrent = number == page.form.GetCurrentPage();
    if (!isCurrent)
      html.Open("A")
          .Attribute("HREF", page.LinkTo("ZvDisplaySel/" + title))
          .Attribute("ONCLICK", std::string_view(kSendsForm))
          .Close();
    // The current page is plain text: on page 2 of 3, the 1 and the 3 are links and the 2 is not.
    html.Raw(title).Line(isCurrent ? " " : "</A> ");
  }
}

}  // namespace

void WriteReturnButton(const WebFormPage& page, HtmlWriter& html) {
  // A made-up press of Return lets the form itself tell which object the key belongs to.
  const EventRecord returnKey{.what = kKeyDown, .message = '\r'};
  VFormObject* pressed = page.form.FindObjectForKey(returnKey, true);
  const ActiveObjectRecord* button = pressed ? AsActiveRecord(&pressed->GetRecord()) : nullptr;
  // The button must be drawn as one and be enabled, or Return would press something that the
  // visitor can't.
  const bool isPossible = button && IsWrittenButton(*button) && !pressed->IsDisabled();
  html.Open("INPUT").Attribute("Type", std::string_view("submit"));
  // Three cases: the default button's name makes Return act as that button; a form without exits
  // gets the name of its added OK button; otherwise the button is disabled, and a disabled first
  // submit button keeps browsers from sending the form on Return.
  if (isPossible)
    html.Attribute("Name", WebInputNameOf(*pressed));
  else if (!EndsByItself(page))
    html.Attribute("Name", WebVariableInputName(kWebDoneButton, false));
  else
    html.Mark("disabled", true);
  // Kept out of the tab order and, below, out of sight and away from screen readers, as it exists
  // for the key alone.
  html.Attribute("Value", std::string_view()).Attribute("Tabindex", -1);
  html.Attribute("Aria-hidden", std::string_view("true"));
  html.Attribute("Style", std::string_view("position: absolute; left: -9999px; width: 1px"));
  html.Close().Line("");
}

void WriteMissingExits(const WebFormPage& page, HtmlWriter& html) {
  // Collected apart, so that no empty paragraph is written when nothing is missing.
  HtmlWriter exits;
  WriteLinksToPages(page, exits);
  if (!EndsByItself(page)) {
    WriteButton(kWebDoneButton, kWebOkText, exits);
    WriteButton(kWebCancelButton, kWebCancelText, exits);
  }
  if (!exits.Html().empty()) html.Line("<P>").Raw(exits.Html()).Line("</P>");
}

}  // namespace zv
