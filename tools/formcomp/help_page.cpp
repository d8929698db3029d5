/*
 * Appends tables of numbers and their texts to an HTML page. Each entry of kTables names a list of
 * texts and where to start in it; Write fetches them one by one and makes a heading, an example
 * and rows of them.
 */
#include "tools/formcomp/help_page.h"

#include <stdexcept>
#include <string_view>

#include "resources/app/startup.h"
#include "resources/design/debugger/debugger.h"
#include "resources/design/form_editor.h"
#include "resources/lang/soap_commands.h"
#include "toolbox/core/indexed_strings.h"
#include "tools/formcomp/source_lines.h"

namespace zv {
namespace {

// Title and use go into the page as they are, so they may hold tags; only the fetched texts are
// escaped.
struct NumberTable {
  const char *anchor, *title, *use;
  TextList texts;
  int16_t first;  // the text with the number 0, or what would stand in front of 1
};
constexpr NumberTable kTables[] = {
    {"events", "Events of forms", "<code>Form event</code> answers their numbers to a method.",
     kTracedEventTexts, 0},
    {"dates", "Formats of dates",
     "<code>Number to text(Current date;3)</code> writes the date in the third one.",
     kDateFormatTexts, 0},
    {"times", "Formats of times",
     "<code>Number to text(Current time;2)</code> writes the time in the second one.",
     kTimeFormatTexts, 0},
    {"actions", "Actions of buttons",
     "<code>action=3</code> behind a button in the text of a form has it do the third one.",
     kPropertyChoiceTexts, 57},
    {"types", "Types of values",
     "<code>Declare SOAP argument($1;2;1;\"name\")</code> has a web service take a text.",
     kValueTypeTexts, 0},
};

std::string InHtml(std::string_view text) {
  std::string html;
  for (const char c : text) html += c == '<' ? "&lt;" : c == '&' ? "&amp;" : std::string(1, c);
  return html;
}

std::string Write(const NumberTable& table) {
  constexpr int16_t kLast = 64;  // numbers may be left out, so an empty text isn't the end
  std::string rows;
  for (int16_t number = 1; number <= kLast; ++number) {
    // The number is counted from the table's start: action 3, with a start of 57, is text 60 of
    // its list.
    const auto text = GetIndexedString(table.texts[table.first + number]);
    // A list used from its beginning may have gaps, which are skipped up to kLast. In one that
    // starts further on, the first empty text ends the table.
    if (text.IsEmpty() && table.first != 0) break;  // others follow in the same list
    if (!text.IsEmpty())
      rows += "<tr><td>" + std::to_string(number) + "</td><td>" +
              InHtml(FromProgramText(std::string(text.View()))) + "</td></tr>\n";
  }
  // Texts that can't be found stop the work here, as otherwise the page would get an empty table.
  if (rows.empty()) throw std::runtime_error(std::string(table.title) + ": no texts");
  return "<h2 id=\"" + std::string(table.anchor) + "\">" + table.title + "</h2>\n<p>" + table.use +
         "</p>\n<table>\n" + rows + "</table>\n";
}

}  // namespace

std::string WithTablesOfNumbers(const std::string& page) {
  std::string whole = page;
  for (const NumberTable& table : kTables) whole += Write(table);
  return whole;
}

}  // namespace zv
