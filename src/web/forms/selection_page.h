// The selection that a method shows in an output form, as a page with a table of its records.
#pragma once

#include <cstdint>
#include <string>

#include "forms/runtime/list/list_context.h"
#include "web/forms/form_page.h"
#include "web/server/web_process.h"

namespace zv {

// `firstRecord`: of the page, from 0. Beyond the end it becomes the last one.
std::string WebBuildDisplaySelectionPage(const WebFormPage& page, VFormListContext& list,
                                         const WebSelectionLayout& layout, int32_t& firstRecord);

}  // namespace zv
