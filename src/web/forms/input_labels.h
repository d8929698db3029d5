// What stands beside an input tells people what it is for. Screen readers need it said.
#pragma once

#include <string>

#include "forms/model/records/form_record.h"

namespace zv {

// The text to the left of the object, else above it; without one its name.
std::string WebLabelOf(const FormChain& objects, const FormObjectRecord& input);

}  // namespace zv
