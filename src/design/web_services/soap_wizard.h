// The window that shows what a web service offers, and makes methods that call it.
#pragma once

namespace zv {

void OpenSoapWizard();  // in the design process; or brings it to the front
void InstallSoapWizard();

}  // namespace zv
