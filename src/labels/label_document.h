// Labels as documents: files of the type 'ZvET', and what the label editor puts on the clipboard.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "labels/label.h"

namespace zv {

constexpr OSType kLabelDocumentType = "ZvET"_4;

// Empty: there is no memory for it.
std::string WriteLabelDocument(const Label& label);

// Also documents of former versions, and those of machines with the other byte order. An IFFStatus;
// unless it is 0 the label stays as it is. One without print settings keeps those of the label.
int32_t ReadLabelDocument(std::string_view bytes, Label& label);

}  // namespace zv
