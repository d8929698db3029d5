/*
 * Draws the note that stands for a page while its form is designed. NoteOfPage looks for the field
 * that would keep the page and picks the text for what it finds; DrawDesignedPage adds the icon
 * and has it drawn.
 */
#include "chart/editor/designed_page.h"

#include <string>

#include "chart/editor/files/record_pages.h"
#include "chart/editor/page_preferences.h"
#include "data/structure/tables.h"
#include "plugins/designed_area.h"
#include "resources/charts/pages.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// The area "Page" in the field "Page_" of the form's table.
AreaNote NoteOfPage(TableDefinition table, PView area) {
  // The note starts as a fault, so the early return for a missing table or name needs to set only
  // the text.
  AreaNote note{.title = area.empty() ? TextOf(kPageTitleText) : std::string(area),
                .isFault = true};
  if (!table || area.empty()) {
    note.text = TextOf(table ? kPageHasNoVariableText : kFormHasNoTableText);
    return note;
  }
  bool canKeepIt = false;
  // There are three outcomes: a field that can keep the page, a field of that name that can't, and
  // no field. Only the first is no fault.
  const bool hasField = FindFieldOfPage(table->number, area, canKeepIt) != 0;
  note.isFault = !canKeepIt;
  note.text = TextOf(canKeepIt  ? kPageIsKeptText
                     : hasField ? kFieldKeepsNoPageText
                                : kAllShareOnePageText);
  // A sign of 0 gives an empty text, not one that holds a zero character.
  const auto sign = [](PageSign which) {
    const uint8_t character = GetPageSign(which);
    return std::string(character ? 1 : 0, static_cast<char>(character));
  };
  const std::string field = sign(PageSign::kBeforeTable) +
                            std::string(GetTableName(table->number).View()) +
                            sign(PageSign::kBehindTable) + std::string(area) + "_";
  // Only the first $ is replaced. For the table Orders and the area Page it becomes Orders between
  // its two signs, followed by Page_.
  if (const size_t place = note.text.find('$'); place != std::string::npos)
    note.text.replace(place, 1, field);
  return note;
}

}  // namespace

void DrawDesignedPage(const ZvAreaBlock& area) {
  constexpr int16_t kIcon = 14510;
  // For this event the message is the address of a ZvDesignedArea, not a number.
  const ZvAreaDescription& look =
      reinterpret_cast<const ZvDesignedArea*>(area.event->message)->look;
  AreaNote note =
      NoteOfPage(look.table > 0 ? GetTable(look.table) : TableDefinition(), PView(area.name));
  note.icon = kIcon;
  DrawAreaNote(area, note);
}

}  // namespace zv
