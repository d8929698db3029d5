// Steps of a script that lead a designer to the forms of the table "Companies".
#pragma once

#include <string>

namespace zv {

inline const std::string kToForms = R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Forms"
    click obj "explo_lh_list" "Companies"
    key right
  )steps";

inline std::string OpenForm(const std::string& name) {
  return kToForms + "click obj \"explo_lh_list\" \"" + name + "\" x2\nwait \"Form: " + name +
         "\"\nidle 10\n";
}

// Steps that write a method of the project as a text, and quit.
inline std::string ExportMethod(const std::string& name, const std::string& file) {
  return kToForms + "click obj \"explo_pages\" \"Methods\"\nclick obj \"explo_lh_list\" \"" + name +
         "\" x2\nwait \"Method: " + name + "\"\nfile \"" + file +
         "\"\nmenu 300 23\nidle 10\nkey cmd+q\n";
}

}  // namespace zv
