// How the program is set up for pages.
#pragma once

namespace zv {

struct PagePreferences {
  bool smallAreasAreButtons = false;  // which open the page in a window
  bool framesTakeTouched = false;     // see CanvasSettings
};
PagePreferences GetPagePreferences();

}  // namespace zv
