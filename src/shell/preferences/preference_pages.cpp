/*
 * Keeps the registered pages in one vector, made at the first call, and hands them out in order.
 */
#include "shell/preferences/preference_pages.h"

namespace zv {
namespace {

std::vector<PreferencePage>& Pages() {
  static std::vector<PreferencePage> pages;
  return pages;
}

}  // namespace

void RegisterPreferencePage(const PreferencePage& page) { Pages().push_back(page); }
const std::vector<PreferencePage>& GetPreferencePages() { return Pages(); }

}  // namespace zv
