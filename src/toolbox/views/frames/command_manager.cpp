/*
 * Keeps commands in a vector where number n stands at index n - 1 and gaps are null. LoadCommands
 * destroys what is there and reads a resource list; a negative number makes a leader, and a
 * further list with the leader's name supplies the members. UpdateEditCommands sets the names and
 * states of the standard edit commands.
 */
#include "toolbox/views/frames/command_manager.h"

#include <cstdlib>

#include "platform/base/bytes.h"
#include "toolbox/system/files/resource_file.h"

namespace zv {
namespace {

constexpr ResType kCommandList = "XCOM"_4;
constexpr int32_t kLongestName = 63;

struct CommandEntry {
  int32_t number;
  PStr<31> nameReference;
};

// Without the empty ones.
std::vector<CommandEntry> ReadEntries(VResourceFile& file, int16_t id) {
  constexpr size_t kNameSlot = 32;
  std::vector<CommandEntry> entries;
  const Handle resource = file.GetResource(kCommandList, id);
  if (!resource) return entries;
  ByteReader reader(*resource, GetHandleSize(resource));
  for (int32_t left = reader.S16(); left > 0; --left) {
    const int32_t number = reader.S32();
    const PView name = reader.PStringSlot(kNameSlot);
    // A resource that ends early still yields the entries read before.
    if (!reader.Ok()) break;
    // Widened before abs, as the least 32-bit number has no positive counterpart. 0 is dropped,
    // which keeps number - 1 from falling below the vector.
    if (number != 0 && std::abs(int64_t{number}) <= VCommandMgr::kGreatestNumber)
      entries.push_back({number, name});
  }
  file.ReleaseResource(resource);
  return entries;
}

}  // namespace

VCommand* VCommandMgr::GetCommand(int32_t number) const {
  return number < 1 || number > GetCapacity() ? nullptr : fCommands[number - 1].get();
}

VCommand* VCommandMgr::CreateCommand(int32_t number, const VString& name) {
  if (number < 1 || number > kGreatestNumber || GetCommand(number)) return nullptr;
  // Growing moves the owning pointers, not the commands, so addresses held by controls and groups
  // stay good.
  if (number > GetCapacity()) fCommands.resize(number);
  fCommands[number - 1] = std::make_unique<VCommand>(number, name, false);
  return fCommands[number - 1].get();
}

void VCommandMgr::DeleteCommand(int32_t number) {
  if (GetCommand(number)) fCommands[number - 1].reset();
}

void VCommandMgr::LoadCommands(VResourceFile& file, int16_t id) {
  fCommands.clear();
  ReadCommands(file, id, nullptr);
}

// Numbers below 0 stand for leaders, whose members are in the resource with the leader's name.
void VCommandMgr::ReadCommands(VResourceFile& file, int16_t id, VCommand* leader) {
  for (const CommandEntry& entry : ReadEntries(file, id)) {
    const int32_t number = std::abs(entry.number);
    // Replacing the leader here would destroy it while its members are being added.
    if (leader && number == leader->GetID()) continue;
    // Within a leader's list -5 is an ordinary member 5, so groups do not nest.
    const bool isLeader = !leader && entry.number < 0;
    VStr<kLongestName> name;
    file.GetStringByRef(name, entry.nameReference);
    if (number > GetCapacity()) fCommands.resize(number);
    // If a number comes twice, the later entry wins; the destroyed one takes itself out of its
    // group.
    VCommand& command =
        *(fCommands[number - 1] = std::make_unique<VCommand>(number, name, isLeader));
    if (leader) leader->AddMember(command);
    if (isLeader) ReadCommands(file, file.GetIDByName(kCommandList, name), &command);
  }
}

bool VCommandMgr::UpdateEditCommands(int32_t state, const VString& undoName,
                                     const VString& redoName, Redraw redraw) {
  if (VCommand* undo = GetCommand(kEditUndo)) undo->SetName(undoName);
  if (VCommand* redo = GetCommand(kEditRedo)) redo->SetName(redoName);
  int32_t now = 0;
  for (int32_t number = kEditUndo; number <= kEditSelectAll; ++number) {
    const VCommand* command = GetCommand(number);
    if (command && command->IsEnabled()) now |= EditBit(EditCommand(number));
  }
  // The names are set by now. With other kinds of redraw the answer is true even if no state
  // differs.
  if (redraw == Redraw::kNone && now == state) return false;
  for (int32_t number = kEditUndo; number <= kEditSelectAll; ++number) {
    VCommand* command = GetCommand(number);
    if (command) command->SetEnabled((state & EditBit(EditCommand(number))) != 0, redraw);
  }
  return true;
}

}  // namespace zv
