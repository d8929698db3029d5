/*
 * Keeps the table of network components and the number of the default one. StartNetwork fills it
 * from files and the built-in component, then picks a default; the rest of the code looks
 * components up by number or by kind. A number is the place in the vector plus one, and 0 means
 * none. Guest streams are held outside the vector under a number of their own, so counting and
 * searching by kind pass over them.
 */
#include "net/components/component_table.h"

#include <vector>

#include "net/components/network_call.h"
#include "net/components/network_host.h"
#include "net/components/network_options.h"
#include "net/crypto/crypto_bundle.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "resources/app/startup.h"
#include "resources/net/tcp.h"
#include "toolbox/core/extensions_folder.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/folder_iterator.h"

namespace zv {
namespace {

std::vector<NetworkComponentRecord> gComponents;
NetworkComponentRecord gGuestStreams;
int16_t gDefaultComponent = 0;

void LoadComponentFile(const VPath& file) {
  auto code = std::make_unique<VLibrary>(file);
  // The entry lies inside the library, so the library is handed on with it and lives as long as
  // the record. A file without this entry is dropped again.
  if (auto* entry = reinterpret_cast<ZvNetEntry>(code->GetProcAddress("ZvFragmentMain")))
    RegisterNetworkComponent(entry, std::move(code));
}

void LoadComponentFiles() {
  FSRef place;
  // If the folder can't be found, no files are loaded and the built-in component can still step
  // in.
  if (FSPathMakeRef(ExtensionsFolder(), &place, nullptr) != 0) return;
  VFileIterator files(VFolder(place), kWalkFiles, "NCZv"_4);
  while (const std::unique_ptr<VPath> file = files.Next()) LoadComponentFile(*file);
}

PStr<63> DisplayName(PView name, bool isFromFile) {
  PStr<63> shown = name;
  if (isFromFile)
    ConcatPascalStrings(shown, {name, " (", GetIndexedString(kExtensionsFolderText), ")"});
  return shown;
}

// As the user's preferences say, or else the program's resources.
void SelectDefaultNetworkComponent() {
  const OwnedHandle preferred = ReadPrefResourceHandle("nCom"_4, 0, kPreferencesFile);
  // The preference's handle belongs to this function and is only borrowed here, so it must stay
  // alive until the number has been read. With neither resource the kind is 0, which leads to the
  // first component unless one has that kind.
  const Handle kind = preferred ? preferred.get() : GetResource("nCom"_4, 0);
  UseNetworkComponent(kind ? ByteReader(*kind, GetHandleSize(kind)).S16() : int16_t{0});
}

}  // namespace

bool LoadNetworkComponents() {
  if (!gComponents.empty()) return true;
  LoadComponentFiles();
  // Files come first, so a TCP component from a file takes the place of the built-in one.
  if (FindNetworkComponent(kZvNetTcpKind) == 0 && gNetworkHost.builtInComponent)
    RegisterNetworkComponent(gNetworkHost.builtInComponent);
  if (gComponents.empty()) StandardAlertMessage(GetIndexedString(kNoNetworkComponentText));
  return !gComponents.empty();
}

int32_t RegisterNetworkComponent(ZvNetEntry entry, std::unique_ptr<VLibrary> code) {
  NetworkCallBlock call{};
  call.selector = kZvNetRegister;
  call.marker = kZvNetMarker;
  call.security = reinterpret_cast<intptr_t>(GetSecurity());
  // This field works both ways: it carries the program's version to the component and, after the
  // call, the component's kind back.
  call.optionValue = gSettings.applicationVersion;
  entry(&call);
  if (call.result != 0) return call.result;

  const auto kind = static_cast<int16_t>(call.optionValue);
  if (FindNetworkComponent(kind) != 0) {
    // The component has accepted its registration by now, so it is told to close. The same block
    // is used because it holds the component's data, and the entry is called directly because
    // there is no record yet.
    call.selector = kZvNetClose;
    entry(&call);
    return kZvNetKindTaken;
  }
  const PView name = call.label ? PView(call.label) : PView();
  // Adding a record may move the others, so pointers from GetNetworkComponent must not be kept
  // across a registration.
  gComponents.push_back(
      {DisplayName(name, code != nullptr), kind, entry, call.componentData, std::move(code)});
  return 0;
}

void UnloadNetworkComponents() {
  for (int16_t component = 1; component <= CountNetworkComponents(); ++component) {
    NetworkCallBlock call{};
    // Closing needs the record and its loaded code, so the table is cleared only after the loop.
    // Guest streams stay set.
    call.selector = kZvNetClose;
    CallNetworkComponent(call, component);
  }
  gComponents.clear();
  gDefaultComponent = 0;
}

int16_t CountNetworkComponents() { return static_cast<int16_t>(gComponents.size()); }

void SetGuestStreams(ZvNetEntry entry) {
  // With this kind SpeaksTcp is true for guest streams as well.
  gGuestStreams.kind = kZvNetTcpKind;
  gGuestStreams.entry = entry;
}

const NetworkComponentRecord* GetNetworkComponent(int16_t component) {
  // This number is far beyond the table's end, so it has to be caught before the range check.
  if (component == kGuestStreams) return gGuestStreams.entry ? &gGuestStreams : nullptr;
  const bool exists = component > 0 && component <= CountNetworkComponents();
  return exists ? &gComponents[static_cast<size_t>(component - 1)] : nullptr;
}

bool SpeaksTcp(int16_t component) {
  const NetworkComponentRecord* record = GetNetworkComponent(component);
  return record && record->kind == kZvNetTcpKind;
}

int16_t FindNetworkComponent(int16_t kind) {
  for (int16_t component = 1; component <= CountNetworkComponents(); ++component)
    if (GetNetworkComponent(component)->kind == kind) return component;
  return 0;
}

int16_t NetworkComponentKindOrDefault(int16_t kind) {
  return FindNetworkComponent(kind) != 0 ? kind : FirstNetworkComponentKind();
}

int16_t FirstNetworkComponentKind() { return gComponents.empty() ? 0 : gComponents.front().kind; }

void GetNetworkComponentName(int16_t component, PBuffer name) {
  const NetworkComponentRecord* record = GetNetworkComponent(component);
  name.Assign(record ? PView(record->name) : PView());
}

int16_t DefaultNetworkComponent() { return gDefaultComponent; }

void UseNetworkComponent(int16_t kind) {
  // An unknown kind is first replaced by that of the first component. With an empty table both
  // steps give 0, so there is no default.
  gDefaultComponent = FindNetworkComponent(NetworkComponentKindOrDefault(kind));
}

void StartNetwork() {
  LoadCryptoBundle();
  if (!LoadNetworkComponents()) return;
  // The default is looked up among the registered components, so they must be loaded before.
  // Without any, the default stays 0 and the timeout isn't applied.
  SelectDefaultNetworkComponent();
  ApplyNetworkTimeout();
}

void ApplyNetworkTimeout() { SetNetworkTimeout(kNetworkTimeoutSetting.Read() * 60); }

}  // namespace zv
