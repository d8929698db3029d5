// What the list of properties shows, grouped by themes: of the selected objects the properties that
// all of them have, with the value that they have in common; without a selection those of the form.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "design/formeditor/layout_editor.h"

namespace zv {

struct PropertyRow {
  std::string name;
  std::string text = {};  // of its value; a dash when the objects differ
  std::vector<std::string> choices = {};
  // As one step. Why the value can't be taken; empty: done. Null: the row is the title of a theme.
  std::function<std::string(std::string_view typed)> set = {};
};

// They hold until the editor goes.
std::vector<PropertyRow> ListProperties(LayoutEditor& editor);

std::vector<PropertyRow> ListObjectProperties(LayoutEditor& editor);
std::vector<PropertyRow> ListFormProperties(LayoutEditor& editor);
// How objects look, as menus set it: each of those that have the property, members of groups too.
std::vector<PropertyRow> ListLooks(LayoutEditor& editor);

}  // namespace zv
