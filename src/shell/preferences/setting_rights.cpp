/*
 * Disables in the preferences dialog what the current user may not change. Two tables tie whole
 * pages, or single objects, to a resource type, and the right to change that type decides. Nothing
 * is enabled here, so whatever a page enables must come before this runs.
 */
#include "shell/preferences/setting_rights.h"

#include "net/protocol/data_cache.h"
#include "net/protocol/resource_types.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr ResType kFonts = "xfon"_4, kLooks = "Look"_4, kWeb = "webl"_4;

// By one of the resources that they change. Pages that aren't here belong to this machine.
constexpr struct {
  int16_t page;
  // Several pages can share a type: three hang on kStructureType and three on kWeb, and each three
  // are dimmed together.
  ResType setting;
} kPages[] = {{kStartPreferences, kStructureType},
              {kEntryPreferences, kStructureType},
              {kFormulaPreferences, "FEsu"_4},
              {kAccessPreferences, kStructureType},
              {kWebPreferences, kWeb},
              {kKeyPreferences, "KEYS"_4},
              {kComparisonPreferences, "cmps"_4},
              {kTemporaryFilePreferences, "tmpf"_4},
              {kServerPreferences, "PUBL"_4},
              {kProcessPreferences, "schd"_4},
              {kMemoryPreferences, kDataCacheType},
              {kWebVisitorPreferences, kWeb},
              {kWebServicePreferences, kWeb}};

// Where a page has settings of several kinds.
constexpr struct {
  const char* variable;
  ResType setting;
} kObjects[] = {{"bAutomaticReconnection", "AUre"_4},
                {"AutoRegClient", "creg"_4},
                {"DftDBUser", "dusr"_4},
                {"xusermodepriv", "umod"_4},
                {"xdeffont", kFonts},
                {"regulsize", kFonts},
                {"xinterf", kLooks},
                {"xinterfmac", kLooks},
                {"xinterfwin", kLooks},
                {"bprinttitle", kStructureType}};

}  // namespace

void DimOthersSettings(DialogContext& dialog) {
  for (const auto& [page, setting] : kPages)
    if (!MayChangeResource(setting)) DisableDialogPage(dialog, page);
  // An enabled page can still lose single objects: without the right to "xfon", both xdeffont and
  // regulsize are dimmed.
  for (const auto& [variable, setting] : kObjects)
    if (!MayChangeResource(setting)) EnableDialogVariableObjects(dialog, variable, false);
  // Hangs on being the designer, not on a resource type, so neither table holds it.
  if (!IsCurrentUserDesigner()) EnableDialogVariableObjects(dialog, "xstructpriv", false);
}

}  // namespace zv
