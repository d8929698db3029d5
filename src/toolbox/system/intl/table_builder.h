// Makes the tables of conversion files out of what the system knows about encodings.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "toolbox/system/intl/conversion_file.h"

namespace zv {

struct TableRequest {
  int32_t dialect;  // the tables are those of its family
  bool forMac = false;
  TextEncoding encoding = 0;      // 0: the family's own
  bool dropIrreversible = false;  // leave out what the way back turns into another character
  bool fixEuro = false;           // put the euro where both systems have their currency sign
};

// None: the dialect has no family. The log tells of characters that don't come back as themselves.
std::optional<ConversionTables> BuildConversionTables(const TableRequest& request,
                                                      std::string& log);

}  // namespace zv
