// The controls of bars as resources describe them; `dock` of rescomp writes these.
#pragma once

#include <functional>
#include <string>

#include "platform/base/bytes.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class VResourceFile;

// One behind the other into the bar: `items` stands at their count. What a bar knows better it
// takes itself, with true. Unknown ones are left out; one without a record or a command is dimmed.
using TakesBarItem = std::function<bool(ResType kind, int16_t id)>;
void AddBarItems(VView& bar, VResourceFile& file, ByteReader& items, const TakesBarItem& takes);

std::string ReadBarResource(VResourceFile& file, ResType type, int16_t id);  // empty: there is none
VStr<63> ReadBarText(VResourceFile& file, PView reference);  // itself, or what ":id,item" names

}  // namespace zv
