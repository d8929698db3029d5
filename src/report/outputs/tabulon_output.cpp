/*
 * Hands a finished report to the plug-in numbered 13000. Begin and Write gather the report as text
 * in fText, and End alone opens the window and passes that text on. The plug-in is looked up again
 * for each question, and counts only while it is enabled and has an entry.
 */
#include "report/outputs/tabulon_output.h"

#include <algorithm>

#include "net/link/language_host.h"
#include "plugins/external_windows.h"
#include "plugins/plugin_call.h"
#include "plugins/plugin_table.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

constexpr int16_t kTabulonPlugin = 13000;
constexpr int32_t kTakeText = 2000;
constexpr char kWindowCommand[] = "_Tabulon";

PlugInRecord* FindTabulon() {
  const auto isTabulon = [](const PlugInRecord& plugin) {
    return plugin.id == kTabulonPlugin && plugin.isEnabled && plugin.entry;
  };
  const auto plugins = Plugins();
  const auto found = std::ranges::find_if(plugins, isTabulon);
  return found == plugins.end() ? nullptr : &*found;
}

}  // namespace

bool IsTabulonAvailable() { return FindTabulon() != nullptr; }

int16_t CQR_TabulonOutput::End(bool isComplete) {
  if (!isComplete) return 0;
  constexpr int16_t kNotOpened = 43;  // message
  const WindowRef window = OpenExternalWindow(kWindowCommand);
  PlugInRecord* plugin = FindTabulon();
  const OwnedHandle text =
      gMemoryMgr.NewHandleFromData(fText.text.data(), static_cast<Size>(fText.text.size()));
  if (!window || !plugin || !text) {
    gLanguageHost.ShowErrorText(kNotOpened, kMemoryFull);
    return kMemoryFull;
  }
  int32_t reference = GetExternalWindowReference(window), answer = -1;
  // `text` stays the owner and frees the handle when End returns, after the call.
  Handle lent = text.get();
  void* block[] = {&reference, &lent};
  // Plug-ins are numbered from 1 by their place in the table: the third record, at offset 2, gives
  // 3.
  const auto number = static_cast<int16_t>(plugin - Plugins().data() + 1);
  const PluginCallScope scope({number, plugin->id});
  plugin->entry(kTakeText, static_cast<void*>(block), &plugin->data, &answer);
  return 0;
}

}  // namespace zv
