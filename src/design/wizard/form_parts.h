// Puts made objects together to a form that can be shown and stored.
#pragma once

#include <vector>

#include "design/wizard/build_form.h"
#include "design/wizard/object_makers.h"

namespace zv {

// Where the parts of a list end, from the top.
struct FormLines {
  int32_t header = 0, detail = 0, afterRows = 0, footer = 0;
};

struct PartsOfForm {
  std::vector<NewObjects> pages;  // page 0 shows behind every other one
  int32_t width = 0, height = 0;  // of the window or page; 0: as the objects need
  FormLines lines;
  bool isLandscape = false;
};

// Gives names to the objects and sets size and settings. Needs of objects that were given up go.
void PutIntoForm(FormMaker& maker, PartsOfForm parts, BuiltForm& built);

}  // namespace zv
