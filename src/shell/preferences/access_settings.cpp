// Which addresses may connect to the database, and to its web server.
#include <algorithm>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "lang/values/array_value.h"
#include "net/components/network_options.h"
#include "net/link/database_settings.h"
#include "net/link/server_code.h"
#include "net/protocol/access_list.h"
#include "resources/forms/shell/preferences.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "toolbox/core/preferences.h"
#include "toolbox/screen/alerts.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// kMay and kAddress are two columns that belong together row by row: whether the address may
// connect, and the address itself.
constexpr char kList[] = "AllowDeny", kMay[] = "_AllowDenyArray", kAddress[] = "_IPAddressArray",
               kNew[] = "AllowDenyNew", kAdd[] = "AllowDenyAdd", kRemove[] = "AllowDenyRemove";
constexpr size_t kLongest = 31;

// Empty differs from an empty list: without a value the controls are disabled and nothing is
// stored.
std::optional<std::vector<std::string>> gStored;  // when the page was opened

void Show(DialogContext& dialog, const std::vector<std::string>& patterns) {
  OwnedValue marks, addresses;
  InitBooleanArrayValue(marks);
  InitTextArrayValue(addresses);
  for (const std::string_view pattern : patterns) {
    // The first character is the sign and the rest the address, so a pattern must not be empty.
    // "+A" becomes a true mark and the text "A".
    AppendBooleanArrayElement(marks, pattern.front() == '+');
    AppendTextArrayElement(addresses, pattern.substr(1));
  }
  DefineDialogVariable(dialog, kMay, std::move(marks), true);
  DefineDialogVariable(dialog, kAddress, std::move(addresses), true);
}

// The inverse of Show: puts sign and address together again from what the dialog holds now, with
// rows counted from 1.
std::vector<std::string> Shown(DialogContext& dialog) {
  std::vector<std::string> patterns;
  TypedValue marks, addresses;
  if (!GetDialogVariableValue(dialog, kMay, marks) ||
      !GetDialogVariableValue(dialog, kAddress, addresses))
    return patterns;
  for (int32_t row = 1; row <= GetArraySize(addresses); ++row)
    patterns.push_back((GetBooleanArrayElement(marks, row) ? '+' : '-') +
                       std::string(ArrayElementText(addresses, row)));
  return patterns;
}

void Load(DialogContext& dialog) {
  gStored = StoredAccessList();
  Show(dialog, gStored.value_or(std::vector<std::string>()));
  for (const char* object : {kList, kMay, kNew, kAdd, kRemove})
    EnableDialogVariableObjects(dialog, object, gStored && MayChangeResource(kAccessListType));
}

// The newest one comes first, since the first that fits decides.
bool Add(DialogContext& dialog) {
  std::string address(GetDialogTextVariable(dialog, kNew).View());
  std::erase(address, ' ');  // as it may have been copied
  // The length is measured without the sign, which is only put in front afterwards.
  if (address.size() > kLongest || !IsAddressPattern(address)) {
    Alert(kAddressMisspeltText);
    return false;
  }
  std::vector<std::string> patterns = Shown(dialog);
  patterns.insert(patterns.begin(), '+' + address);
  Show(dialog, patterns);
  // Without this, Check would find the address still in the field and add it a second time.
  SetDialogTextVariable(dialog, kNew, {});
  return true;
}

void Remove(DialogContext& dialog) {
  std::vector<std::string> patterns = Shown(dialog);
  // The number of the list variable is the selected row, from 1. Anything outside the list removes
  // nothing.
  const int32_t row = GetDialogNumVariable(dialog, kAddress);
  if (row < 1 || row > std::ssize(patterns)) return;
  patterns.erase(patterns.begin() + row - 1);
  Show(dialog, patterns);
}

void Hit(DialogContext& dialog, PView object) {
  if (DialogNameEquals(object, kAdd)) std::ignore = Add(dialog);
  if (DialogNameEquals(object, kRemove)) Remove(dialog);
}

// Nothing: there is nothing to store. A list that couldn't be read stays as it is.
std::optional<std::vector<std::string>> ListToStore(DialogContext& dialog) {
  std::vector<std::string> patterns = Shown(dialog);
  // The comparison is with the list as it was on opening, order included, since order decides
  // which pattern applies.
  if (!gStored || patterns == *gStored) return {};
  return patterns;
}

// What was typed last counts, too. Nobody shuts himself out without a word.
bool Check(DialogContext& dialog) {
  // This has to come before ListToStore, so that the list tested below contains the new address.
  // One that is refused keeps the check from passing.
  if (!GetDialogTextVariable(dialog, kNew).IsEmpty() && !Add(dialog)) return false;
  const auto patterns = ListToStore(dialog);
  if (!patterns) return true;
  uint32_t own[20];
  const int32_t count = GetInterfaceAddresses(own);
  // One address of this machine that may connect is enough. If none can be found out, there is
  // nothing to test and no question is asked.
  const bool mayReturn = count <= 0 || std::any_of(own, own + count, [&](uint32_t address) {
                           return MayConnect(*patterns, address);
                         });
  // The order matters: the user is only asked if the new list admits none of his addresses and the
  // server runs on another machine.
  return mayReturn || IsServerOnThisMachine() || AlertDanger(nullptr, kAskShutOutText);
}

void Store(DialogContext& dialog) {
  // Worked out anew from the dialog, so an unchanged or unreadable list is not written here
  // either.
  const auto patterns = ListToStore(dialog);
  if (!patterns) return;
  const std::string list = WriteAccessList(*patterns);
  WritePrefResource(kAccessListType, kAccessListID, list.data(), static_cast<int32_t>(list.size()),
                    kStructurePreferences);
}

}  // namespace

void InstallAccessSettings() {
  RegisterPreferencePage(
      {.formPage = kAddressPreferences, .Load = Load, .Hit = Hit, .Check = Check, .Store = Store});
}

}  // namespace zv
