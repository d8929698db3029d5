/*
 * Adds one to a big-endian number held in a stored table.
 */
#include "data/structure/design_stamp.h"

#include <cstring>
#include <tuple>

#include "data/pseudores/stored_table.h"

namespace zv {

void IncrementDesignStamp() {
  std::ignore = ChangeStoredTable("XCXC"_4, 0, [](std::string& stamp) {
    // An empty stamp grows to zero bytes here, so the first call stores 1.
    stamp.resize(sizeof(be32));
    be32 number;
    std::memcpy(&number, stamp.data(), sizeof number);
    number = number + 1;
    std::memcpy(stamp.data(), &number, sizeof number);
    return OSErr{0};
  });
}

}  // namespace zv
