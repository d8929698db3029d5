// Pages of the preferences whose settings belong to a room of their own.
//
//   RegisterPreferencePage({.formPage = kWebPreferences, .Load = ShowSettings, .Store = …});
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

struct DialogContext;

// Pages of the form "Database Properties". The list at the left names them in its own order.
enum PreferenceFormPage : int16_t {
  kStartPreferences = 1,
  kEntryPreferences,
  kFormulaPreferences,
  kConnectionPreferences,
  kAccessPreferences,
  kWebPreferences,
  kKeyPreferences,
  kFontPreferences,
  kComparisonPreferences,
  kTemporaryFilePreferences,
  kServerPreferences,
  kProcessPreferences,
  kMemoryPreferences,
  kWebVisitorPreferences,
  kMethodPreferences,
  kBackupPreferences,
  kBackupFilePreferences,
  kFormPreferences,
  kBackupArchivePreferences,
  kWebServicePreferences,
  kAddressPreferences,
};

// All but `Load` and `Store` may be null.
struct PreferencePage {
  int16_t formPage = 0;                                        // listed once it is registered
  void (*Load)(DialogContext& dialog) = nullptr;               // before the user sees the dialog
  void (*Hit)(DialogContext& dialog, PView object) = nullptr;  // an object of any page
  bool (*Check)(DialogContext& dialog) = nullptr;              // false: the dialog stays open
  void (*Store)(DialogContext& dialog) = nullptr;              // not if the user cancelled
};
void RegisterPreferencePage(const PreferencePage& page);

// In the order in which they came.
const std::vector<PreferencePage>& GetPreferencePages();

}  // namespace zv
