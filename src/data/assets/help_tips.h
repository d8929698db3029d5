// The help tips of a database: texts with names, which objects of forms show when the mouse rests
// on them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/text_id.h"

namespace zv {

struct HelpTip {
  PStr<15> name;
  int16_t id = 0;
};
std::vector<HelpTip> ListHelpTips();  // in the order in which they are stored
int16_t FindHelpTip(PView name);      // an id; 0: none

// Mac characters; empty: there is no such tip. `GetHelpTipText` resolves a text that stands for an
// item of a list, ":15000,3".
std::string GetStoredHelpTip(int16_t id);
PStr<255> GetHelpTipText(int16_t id);

// The numbers of such a text. None: it is a plain one.
TextId ParseHelpTipStringRef(std::string_view text);
TextId GetHelpTipStringRef(int16_t id);

// These answer 0 or an error, and wait while another client changes the tips. Id 0: a new one,
// which comes back. A name that another tip has is refused.
[[nodiscard]] OSErr StoreHelpTip(HelpTip& tip, std::string_view text);
// The tip of that name, or a new one with the text. 0: it could not be stored.
int16_t FindOrAddHelpTip(PView name, std::string_view text);

}  // namespace zv
