// The commands of a dialog or of an area.
#pragma once

#include <memory>
#include <vector>

#include "toolbox/views/frames/command.h"

namespace zv {

class VResourceFile;

class VCommandMgr : public VObject {
 public:
  VCommandMgr() = default;
  VCommandMgr(VResourceFile& file, int16_t id) { LoadCommands(file, id); }

  VCommand* GetCommand(int32_t number) const;                    // null: there is none
  VCommand* CreateCommand(int32_t number, const VString& name);  // null: there is one already
  void DeleteCommand(int32_t number);
  // Puts those of an 'XCOM' resource in place of all there are.
  void LoadCommands(VResourceFile& file, int16_t id);
  int32_t GetCapacity() const { return static_cast<int32_t>(fCommands.size()); }

  // For the standard edit commands; `state`: EditBits of those that can be used. False: nothing to
  // do but the names.
  bool UpdateEditCommands(int32_t state, const VString& undoName, const VString& redoName,
                          Redraw redraw);

  static constexpr int32_t kGreatestNumber = 32767;

 private:
  void ReadCommands(VResourceFile& file, int16_t id, VCommand* leader);

  std::vector<std::unique_ptr<VCommand>> fCommands;  // from number 1
};

}  // namespace zv
