#include "web/forms/entry_checks.h"

#include <cstdio>

#include "lang/values/value_kinds.h"
#include "resources/forms/entry.h"
#include "toolbox/core/indexed_strings.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

// What would end the string, or the script around it, by its number.
std::string ForScript(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    char code[5];
    const auto byte = static_cast<uint8_t>(c);
    const bool isPlain = byte >= ' ' && byte != 0x7F && c != '"' && c != '\\' && c != '<';
    std::snprintf(code, sizeof code, "\\x%02X", byte);
    escaped += isPlain ? std::string(1, c) : std::string(code);
  }
  return escaped;
}

// The number follows.
std::string LimitMessage(TextId message) {
  const PStr<255> text = GetIndexedString(message);
  return ForScript(text.View().substr(0, text.View().find('^')));
}

// Without the quote that the name of a field has in front.
std::string MandatoryMessage() {
  const PStr<255> field = GetIndexedString(kTheFieldText);
  return ForScript(field.View().substr(0, field.View().rfind(' '))) +
         ForScript(GetIndexedString(kMustNotBeEmptyText).View());
}

// With a point, whatever the system's separator is.
std::string CheckOfLimit(const char* function, const EntryLimit& limit) {
  if (limit.type != EntryLimit::kReal) return {};
  char call[80];
  std::snprintf(call, sizeof call, "%s(this,%.15g);", function, limit.number);
  return call;
}

}  // namespace

void WebWriteRangeCheckScript(HtmlWriter& html) {
  html.Line("<SCRIPT>");
  html.Line("function check_min_num(obj,min) { if (parseFloat(obj.value) < min) alert(\"" +
            LimitMessage(kValueTooSmallText) + "\" + min); }");
  html.Line("function check_max_num(obj,max) { if (parseFloat(obj.value) > max) alert(\"" +
            LimitMessage(kValueTooLargeText) + "\" + max); }");
  html.Line("function check_null(obj) { if (obj.value == \"\") alert(\"" + MandatoryMessage() +
            "\"); }");
  html.Line("</SCRIPT>");
}

void WebWriteRangeCheckAttribute(VFormObject& object, const ControlRecord& record, uint8_t type,
                                 HtmlWriter& html) {
  if (gWebSettings.checksWithScripts == 0 || type == kZvUndefined) return;
  const DisplayAttributes entry = record.entry.value_or(DisplayAttributes());
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  const bool isMandatory =
      entry.isMandatory ||
      (info && (info.definition.Field(info.field).attributes & kFieldMandatory) != 0);
  std::string checks;
  if (IsPureNumber(type))
    checks =
        CheckOfLimit("check_min_num", entry.minimum) + CheckOfLimit("check_max_num", entry.maximum);
  if (isMandatory) checks += "check_null(this);";
  if (checks.empty()) return;
  // A message takes the focus from the window, and so from the field that has just got it. That one
  // stays the active element, and would be told of without end.
  html.Attribute("onBlur", "if (document.activeElement != this) { " + checks + " }");
}

}  // namespace zv
