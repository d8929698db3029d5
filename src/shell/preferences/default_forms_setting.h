// What happens to tables without forms when one after the other is opened by an import or a
// designer: a setting of the structure, which the preferences show.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

constexpr ResType kDefaultFormsSetting = "afgn"_4;  // with the number -1
enum DefaultFormsMode : int16_t {
  kNeverMakeDefaultForms = 1,
  kAskForDefaultForms = 2,
  kAlwaysMakeDefaultForms = 3,
};

}  // namespace zv
