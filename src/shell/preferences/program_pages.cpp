/*
 * Runs one installer for each page or part of one; those for processes and publication register
 * handlers.
 */
#include "shell/preferences/program_pages.h"

namespace zv {

void InstallPreferencePages() {
  InstallKeySettings();
  InstallComparisonSettings();
  InstallFileSettings();
  InstallProcessSettings();
  InstallFontSettings();
  InstallLookSettings();
  InstallMemorySettings();
  InstallPublicationSettings();
  InstallAccessSettings();
}

}  // namespace zv
