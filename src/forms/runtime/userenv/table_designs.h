// What the user designs for a table, such as a report, without putting it into a document. The
// table has it until the program ends; before that he is asked. Each process has its own; what it
// leaves when it ends, as a method's, is there again for the others, also after a lost server.
//
//   TableDesigns gReports(kAskLeaveReportsText);
//   …
//   const TableDesigns::Open open(gReports, table, [&] { return area.IsSaved() ? "" : … });
//   gReports.Keep(table, bytes, DesignState::kChanged);
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "net/link/kept_work.h"
#include "toolbox/core/processes.h"

namespace zv {

enum class DesignState : uint8_t { kAsBefore, kChanged, kInDocument };

class TableDesigns {
 public:
  // The question gets the names of the tables.
  explicit TableDesigns(TextId question) : fQuestion(question) {}

  std::string Find(int16_t table);  // of the running process; empty: there is none
  void Keep(int16_t table, std::string design, DesignState state);

  // While it is being worked on. `getChanged` answers nothing for one that is as it was.
  class Open {
   public:
    Open(TableDesigns& designs, int16_t table, std::function<std::string()> getChanged);
    ~Open();
    Open(const Open&) = delete;
    Open& operator=(const Open&) = delete;

   private:
    friend class TableDesigns;
    TableDesigns& fDesigns;
    const int16_t fTable;
    const std::function<std::string()> fGetChanged;
  };

  // --- For the register of unsaved work ---

  bool IsThere() const;
  bool MayLeave();
  void KeepOf(ProcessNumber process);

  void AtEndOf(ProcessNumber process);

 private:
  struct Design {
    std::string bytes;
    bool isUnsaved = false;
  };
  struct Left {
    int16_t table;
    std::string bytes;
  };
  using Designs = std::map<int16_t, Design>;

  Designs UnsavedOf(ProcessNumber process) const;
  void TakeLeft();

  const TextId fQuestion;
  mutable PerProcess<Designs> fDesigns;
  mutable PerProcess<std::vector<const Open*>> fOpen;
  KeptWork<Left> fLeft;  // by processes that have ended
};

}  // namespace zv
