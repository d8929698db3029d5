#include "shell/preferences/program_pages.h"

namespace zv {

void InstallPreferencePages() {
  InstallKeySettings();
  InstallComparisonSettings();
  InstallFileSettings();
  InstallProcessSettings();
}

}  // namespace zv
