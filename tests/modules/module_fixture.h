#pragma once

#include <gtest/gtest.h>

#include <string>

#include "platform/files/modules.h"

namespace zv {

// The extensions folder of the program that the tests run out of.
inline std::string TestExtensionsFolder() {
  return CFBundleGetMainBundle()->path + "/Contents/Zv Extensions";
}

// A bundle whose functions are looked up by name.
class LoadedBundle {
 public:
  explicit LoadedBundle(const std::string& path) {
    CFURL url;
    url.path = path;
    fBundle = CFBundleCreate(&url);
    EXPECT_TRUE(fBundle && CFBundleLoadExecutable(fBundle.get())) << path;
  }

  // Find<decltype(SLRelease)>("SLRelease")
  template <class Function>
  Function* Find(const char* name) const {
    void* function = CFBundleGetFunctionPointerForName(fBundle.get(), CFSTR(name));
    EXPECT_NE(function, nullptr) << name;
    return reinterpret_cast<Function*>(function);
  }

 private:
  CFOwned<CFBundle> fBundle;
};

}  // namespace zv
