// What designers have written about an object: a method, a form or a table.
#pragma once

#include <cstdint>
#include <string>

#include "platform/base/types.h"
#include "toolbox/controls/text/styled_text.h"

namespace zv {

// By the id of the object's resource.
enum class CommentOf : ResType {
  kMethod = "CCHE"_4,  // the code, whatever it belongs to
  kForm = "FOHE"_4,
  kTable = "FIHE"_4,  // by the number of the table
};

struct ObjectComment {
  StyledMacText content;   // with a return behind each line
  bool isReadable = true;  // false: a drawing, which would be lost if the text were stored
};
ObjectComment LoadDesignComment(CommentOf kind, int16_t id);

// As it is stored. An empty text has no comment: the resource goes.
std::string PackDesignComment(const StyledMacText& text);

}  // namespace zv
