// Looking up the record that a related field means, when its value names several.
#pragma once

#include <cstdint>

#include "data/records/data_host.h"

namespace zv {

// `display`: a field that shows beside the key; 0: the first that can. -1: nobody is asked, and the
// first record counts. The selection of the table is what has been found then.
constexpr int16_t kNobodyIsAsked = -1;
RelatedRecordChoice RunSelectRecordDialog(int16_t table, int16_t keyField, int16_t display,
                                          const TypedValue& key);

// Fields that users fill ask so from then on.
void InstallRecordChoice();

}  // namespace zv
