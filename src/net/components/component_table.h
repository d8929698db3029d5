// The network components: the program's own, which speaks TCP, and those in the extensions folder.
// They are numbered from 1 and keep their numbers until the program ends.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/core/pstring.h"
#include "toolbox/system/files/code_library.h"
#include "zvnet.h"

namespace zv {

struct NetworkComponentRecord {
  PStr<63> name;  // as the user sees it
  int16_t kind = 0;
  ZvNetEntry entry = nullptr;
  intptr_t data = 0;               // the component's own
  std::unique_ptr<VLibrary> code;  // null: the component is part of the program
};

// False: there is none, and the program runs without a network. The user has been told.
[[nodiscard]] bool LoadNetworkComponents();
// 0, the component's own refusal, or kZvNetKindTaken.
int32_t RegisterNetworkComponent(ZvNetEntry entry, std::unique_ptr<VLibrary> code = nullptr);
void UnloadNetworkComponents();

// Streams that a plug-in carries in place of the program's: no server is reached by them. Null:
// none does.
constexpr int16_t kGuestStreams = INT16_MAX;
void SetGuestStreams(ZvNetEntry entry);

int16_t CountNetworkComponents();
const NetworkComponentRecord* GetNetworkComponent(int16_t component);  // null: no such number
bool SpeaksTcp(int16_t component);
int16_t FindNetworkComponent(int16_t kind);           // 0: none
int16_t NetworkComponentKindOrDefault(int16_t kind);  // another one's when there is none of it
int16_t FirstNetworkComponentKind();                  // 0: there are no components
void GetNetworkComponentName(int16_t component, PBuffer name);

// The one that the program uses: that of the program's settings at first, then that of the server
// last connected to. 0: none.
int16_t DefaultNetworkComponent();
void UseNetworkComponent(int16_t kind);  // the first component when there is none of the kind
// Loads the cryptography bundle and the components, and chooses the first default.
void StartNetwork();
void ApplyNetworkTimeout();  // as the preferences of this machine have it

}  // namespace zv
