// The pages of the preferences that belong to no other room.
#pragma once

namespace zv {

void InstallPreferencePages();

// Each a page.
void InstallKeySettings();
void InstallComparisonSettings();
void InstallFileSettings();
void InstallProcessSettings();

}  // namespace zv
