// A file that another program drops.
#pragma once

#include "platform/files/file_types.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {

class FileDrag final : public DataDrag {
 public:
  explicit FileDrag(const FSSpec& dropped) : file(dropped) {}
  const FSSpec file;
};

}  // namespace zv
