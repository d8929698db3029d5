#include "toolbox/core/dialog_host.h"

#include <cstdio>

namespace zv {
namespace {

// A dialog that nobody sees.
class PrintedDialog final : public Dialog {
 public:
  void SetText(const char*, PView text) override { DialogHost::Print(text); }
  PStr<255> GetText(const char*) override { return {}; }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char*, bool) override {}
  bool Step(PStr<31>&) override { return false; }
  bool WasCancelled() override { return true; }
};

}  // namespace

std::unique_ptr<Dialog> DialogHost::OpenNone(const char*, WindowRef) {
  return std::make_unique<PrintedDialog>();
}

void DialogHost::Print(PView message) {
  std::fprintf(stderr, "%.*s\n", static_cast<int>(message.size()), message.data());
}

}  // namespace zv
