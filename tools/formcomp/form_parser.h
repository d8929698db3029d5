#pragma once

// Reads the sources of forms. Throws SourceError at the first fault.
//
//   form "Name" id 3040
//   title "Window title"
//   opens modal 1                 for the checks; how it opens is told by whoever opens it
//   measures "why"                why it differs from the measures of all dialogs
//   size auto 20 20 | size 480 x 300 | size by "objectName"
//   limits 380..32767 x 350..32767        the user may resize the window
//   inherits "Base Form"          of the same table; its pages 0 and 1 show on every page
//   on +24,-3                     the events that its method gets beside the usual ones, or doesn't
//   look 3                        of the form and its objects; else that of the database
//   help 12                       F1 opens the place "#12" in the database's help page
//   compact                       stored as old databases do, for tests
//   markers header 40 levels 60 detail 76 break 96,116 footer 140     the areas of a list
//   page landscape 80             how it is printed, in percent
//   page 0                        what is on every page
//   page 1
//   kind name "title or text" at X,Y WxH attribute attribute=value ...
//   group name at X,Y WxH
//     members, indented
//   listbox name at X,Y WxH
//     column array "Header" width=W type=real ...
//   method <<                     of the form; with a name, of an object
//   >>
//
// The kinds stand in item_kinds.cpp, the attributes in item_attributes.cpp.

#include <functional>
#include <map>
#include <set>

#include "tools/formcomp/form_description.h"
#include "tools/formcomp/source_lines.h"

namespace zv {

constexpr size_t kLongestName = 31, kLongestText = 255;  // in what is stored

struct FieldPlace {
  int16_t table = 0, field = 0;
  uint8_t type = 0;
};

struct FormSettings {
  FontStyles styles;
  std::string pictureFolder;
  int16_t table = 0;                                      // whose form it is
  std::map<std::string, int16_t> sheets = {}, tips = {};  // numbers of the database's own
  // Only for forms of a database, which may show its fields. They throw for unknown names.
  std::function<FieldPlace(std::string_view name, const SourcePlace&)> findField = {};
  std::function<int16_t(std::string_view name, const SourcePlace&)> findTable = {};
};

// "dialog font=0 size=13 face=1", one a line.
FontStyles ParseFontStyles(const std::string& path, std::string_view text);

FormDescription ParseForm(const std::string& path, std::string_view text,
                          const FormSettings& settings);

// Those before and behind an item's place, which begins with "at".
void ParseItemAttributes(SourceLine& line, const FormSettings& settings, FormItem& item);

}  // namespace zv
