// Steps of a script that lead a designer to a form of the sample.
#pragma once

#include <string>

namespace zv {

// One of the table "Companies".
inline std::string OpenForm(const std::string& name) {
  return R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Forms"
    click obj "explo_lh_list" "Companies"
    key right
    click obj "explo_lh_list" ")steps" +
         name + "\" x2\nwait \"Form: " + name + "\"\nidle 10\n";
}

}  // namespace zv
