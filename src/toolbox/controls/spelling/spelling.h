// Checks the spelling of a text together with the user.
#pragma once

namespace zv {

class VFrameTextEdit;

// Asks only when something is wrong. False: there is no speller, or the user broke it off; the text
// then keeps what was corrected. Other processes run meanwhile, and the editor may go.
bool CheckSpelling(VFrameTextEdit& editor);

}  // namespace zv
