// What pages of the toolkit could not store before they had to go, as when the server was lost. It
// is there again as soon as somebody designs the same database; until then quitting asks about it.
#pragma once

namespace zv {

class ToolKitWindow;

void KeepUnsavedPage(ToolKitWindow& window);
void InstallUnsavedPages();

}  // namespace zv
