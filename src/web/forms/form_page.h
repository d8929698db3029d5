// The form of a session as a page for browsers. It is written in the process of the session, whose
// records, variables and rights it shows.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "forms/model/runtime/form_context.h"
#include "web/forms/html_writer.h"

namespace zv {

// What browsers send of inputs, by their names. None: that switch is off.
using WebInputValues = std::map<std::string, std::optional<std::string>>;

struct WebFormPage {
  VFormContext& form;

  // Its links lead back to the session. Relative ones need its address in the head of the page.
  bool linksAreRelative = true;
  std::string session;  // "key.stamp"
  std::string baseAddress;

  bool hasStyles = true;              // else the browser knows only tables
  std::string message;                // for the visitor; empty: none
  WebInputValues left{};              // what the visitor has entered and the form hasn't taken
  WebInputValues* taken = nullptr;    // gets what the form has taken, of all inputs
  std::vector<std::string> opened{};  // addresses of pages for other windows
  int32_t refreshTicks = 0;           // until the page asks for itself anew; 0: never

  // "Zvimg/x" as the link to it.
  std::string LinkTo(std::string_view path) const {
    return linksAreRelative ? std::string(path) : "/" + std::string(path) + "/%23%23" + session;
  }
};

// The objects of the current page that browsers can show, in the order of drawing. A picture behind
// all others is the page's background and isn't among them.
std::vector<FormObjectRecord*> WebObjectsOf(const WebFormPage& page);

std::string WebBuildFormPage(const WebFormPage& page);

// A form that waits for the visitor in another window: browsers open that, or show the link to it.
void WriteOpened(const std::string& address, HtmlWriter& html);

// That shows a variable and is of a type; null: there is none on the current page.
VFormObject* FindWebObject(const VFormContext& form, std::string_view inputName, DisplayType type);

// What pages with inputs share. Phones would show them as tiny as a page for desks.
constexpr char kFitsPhones[] =
    "<META NAME=\"viewport\" CONTENT=\"width=device-width, initial-scale=1\">";
void OpenForm(const WebFormPage& page, HtmlWriter& html);  // with the message above all objects
// They tell the session when the browser shows something else, and ask for the page anew when its
// time has come.
void WritePageScripts(const WebFormPage& page, HtmlWriter& html);
// Of a link within the form: what was entered goes with it.
constexpr char kSendsForm[] = "return zvsend(this)";

}  // namespace zv
