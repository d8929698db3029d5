/*
 * Puts a formatted question into a dialog and steps it until it ends, whichever item was hit; only
 * a cancelled dialog answers false.
 */
#include "toolbox/screen/interrupted_work.h"

#include "toolbox/core/dialog_host.h"
#include "toolbox/core/formatted_strings.h"

namespace zv {

bool AskToGoOn(TextId question, std::initializer_list<FormatArgument> arguments) {
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("goon", nullptr);
  dialog->SetText("mess0", FormatIndexedString(question, arguments));
  PStr<31> hit;
  while (dialog->Step(hit)) {
  }
  return !dialog->WasCancelled();
}

}  // namespace zv
