// Forms that older versions saved: a list of elements for each page, nothing for all pages.
#pragma once

#include <memory>
#include <string_view>

#include "forms/model/records/form_record.h"

namespace zv {

// Null: it is damaged. The members of groups stand in their page like all others.
std::unique_ptr<FormPageTable> ReadCompactForm(std::string_view data);

}  // namespace zv
