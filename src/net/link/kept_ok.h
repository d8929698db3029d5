// OK as the running method knows it, while the program looks for something by itself.
#pragma once

#include <utility>

#include "lang/values/value_ops.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"

namespace zv {

class KeptOK {
 public:
  void BringBack() {
    ProcessOK() = fStatus;
    if (fValue.type == kZvUndefined) return;
    const OwnedValue now = gLanguageHost.GetVariable(kVariable);
    if (ValueToLongint(now) != ValueToLongint(fValue))
      gLanguageHost.SetVariable(kVariable, std::move(fValue));
  }

 private:
  static inline const VariableRef kVariable{.name = "OK", .scope = kProcessScope};

  const int16_t fStatus = ProcessOK();
  OwnedValue fValue = gLanguageHost.GetVariable(kVariable);
};

}  // namespace zv
