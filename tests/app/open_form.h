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

}  // namespace zv
