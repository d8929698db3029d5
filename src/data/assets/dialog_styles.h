// A resource file can bring text styles for its dialogs, a table for each 3,000 ids.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/base/types.h"

namespace zv {

// While this holds, style_sheets.h finds the styles of this dialog in place of the database's. A
// table without any changes nothing.
struct StyleSheetTable;
class StDialogStyleSheets {
 public:
  explicit StDialogStyleSheets(int16_t dialog);
  ~StDialogStyleSheets();
  StDialogStyleSheets(const StDialogStyleSheets&) = delete;
  StDialogStyleSheets& operator=(const StDialogStyleSheets&) = delete;

 private:
  const std::shared_ptr<StyleSheetTable> fBefore;
};

// Whether texts look as their style says. Those of dialogs do when these bring styles.
bool FollowsStyles(bool isDialog);
// The styles that are found now, as the table of that id in the current resource file.
OSErr SaveStyleSheetTable(int16_t id);

}  // namespace zv
