/*
 * Gives services about a dialog a common entry: ServeDialog finds the dialog by the reference in
 * long1 and passes it on to the function kept for the selector. RegisterDialogServices stores that
 * function before it registers the entry, so a selector that gets here has one.
 */
#include "plugins/dialog_service_table.h"

#include <array>
#include <cstring>

namespace zv {
namespace {

// By selector: one dialog makes hundreds of calls.
std::array<decltype(DialogService::serve), kLastHostSelector + 1> gDialogServices{};

void ServeDialog(HostCallBlock& call, int16_t selector) {
  if (DialogContext* dialog = FindDialogContext(call.long1)) {
    gDialogServices[selector](*dialog, NameOfCall(call), call);
  } else {
    call.error = kNoSuchService;
  }
}

}  // namespace

void RegisterDialogServices(std::span<const DialogService> services) {
  for (const DialogService& service : services) {
    // Selectors are used as the index unchecked, so they have to lie between 0 and
    // kLastHostSelector.
    gDialogServices[service.selector] = service.serve;
    RegisterHostServices({{{service.selector, ServeDialog}}});
  }
}

PView NameOfCall(const HostCallBlock& call) {
  const auto* name = reinterpret_cast<const char*>(call.name);
  // The search for the zero stops at the size of the field. The view points into the block and
  // changes with it.
  return std::string_view(name, strnlen(name, sizeof call.name));
}

}  // namespace zv
