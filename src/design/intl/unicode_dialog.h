// For developers: how the program's conversion files are made, looked through and tried. It opens
// when the toolkit is asked for with the option and command keys held.
#pragma once

namespace zv {

// In the design process; once.
void OpenUnicodeDialog();

void InstallUnicodeDialog();

}  // namespace zv
