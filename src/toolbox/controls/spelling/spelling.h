// Checks the spelling of a text together with the user.
#pragma once

#include <cstdint>

namespace zv {

class VFrameTextEdit;

// Asks only when something is wrong. False: there is no speller, or the user broke it off; the text
// then keeps what was corrected. Other processes run meanwhile, and the editor may go. `dialect`:
// that the text is written in; 0: in the speller's language.
bool CheckSpelling(VFrameTextEdit& editor, int32_t dialect = 0);

}  // namespace zv
