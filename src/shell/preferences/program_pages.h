// The pages of the preferences that belong to no other room.
#pragma once

namespace zv {

void InstallPreferencePages();

// Each a page, or a part of one.
void InstallKeySettings();
void InstallComparisonSettings();
void InstallFileSettings();
void InstallProcessSettings();
void InstallFontSettings();
void InstallLookSettings();
void InstallMemorySettings();
void InstallPublicationSettings();
void InstallAccessSettings();

}  // namespace zv
