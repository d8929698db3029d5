// What happens to tables without forms when one after the other is opened by an import or a
// designer: a setting of the structure, which the preferences show.
#pragma once

#include <cstdint>

#include "toolbox/core/stored_settings.h"

namespace zv {

enum DefaultFormsMode : int16_t {
  kNeverMakeDefaultForms = 1,
  kAskForDefaultForms = 2,
  kAlwaysMakeDefaultForms = 3,
};
constexpr StoredSetting kDefaultFormsSetting{"afgn"_4, -1, kAskForDefaultForms};

}  // namespace zv
