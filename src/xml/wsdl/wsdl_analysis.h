#pragma once

#include "xml/wsdl/wsdl_documents.h"
#include "xml/wsdl/wsdl_model.h"

namespace zv {

// `address`: of the description, from where its imports are found. Without `fetch` there are none.
WSDL_Definition AnalyzeWsdl(std::string_view bytes, const std::string& address = {},
                            WsdlFetch fetch = {});

}  // namespace zv
