// What designers have changed in the structure, so that they can take it back. Each step keeps the
// resources as they were before and after it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// A table of entries of one size behind a head. When a change of one entry is taken back, what
// others have changed beside it stays.
struct TableShape {
  int32_t head = 0, entry = 0;  // bytes. Entry 0: it is one piece
};

struct DesignStep {
  PStr<63> name;  // as the Edit menu shows it behind "Undo"
  struct Part {
    ResType type;
    int16_t id;
    TableShape shape;
    std::optional<std::string> before, after;  // nothing: there was no such resource
  };
  std::vector<Part> parts;  // in the order in which they were changed
};

class DesignHistory {
 public:
  void Add(DesignStep step);

  // Empty: there is nothing to take back, or to do again.
  PView UndoName() const { return fDone.empty() ? PView() : PView(fDone.back().name); }
  PView RedoName() const { return fUndone.empty() ? PView() : PView(fUndone.back().name); }
  // False: somebody has changed it since, or edits it now, which the user has been told; or there
  // is nothing.
  bool Undo() { return Exchange(fDone, fUndone); }
  bool Redo() { return Exchange(fUndone, fDone); }
  void Clear() { fDone.clear(), fUndone.clear(); }

 private:
  static bool Exchange(std::vector<DesignStep>& from, std::vector<DesignStep>& to);

  std::vector<DesignStep> fDone, fUndone;
};
inline DesignHistory gDesignHistory;  // of the Explorer, and of tools that have none of their own

// The table with the change from `after` back to `before` undone, whatever others have changed
// beside it. Nothing: they have changed the same entries.
std::optional<std::string> MergeTable(std::string_view current, std::string_view after,
                                      std::string_view before, TableShape shape);

}  // namespace zv
