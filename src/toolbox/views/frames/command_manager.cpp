#include "toolbox/views/frames/command_manager.h"

#include <cstdlib>

#include "platform/bytes.h"
#include "toolbox/system/files/resource_file.h"

namespace zv {
namespace {

constexpr ResType kCommandList = "XCOM"_4;
constexpr int32_t kLongestName = 63;

// The next entry's command; null: an empty one.
struct CommandEntry {
  int32_t number;
  PView nameReference;

  static CommandEntry Read(ByteReader& reader) {
    constexpr size_t kNameSlot = 32;
    const int32_t number = reader.S32();
    return {number, reader.PStringSlot(kNameSlot)};
  }
};

}  // namespace

VCommand* VCommandMgr::GetCommand(int32_t number) const {
  return number < 1 || number > GetCapacity() ? nullptr : fCommands[number - 1].get();
}

VCommand* VCommandMgr::CreateCommand(int32_t number, const VString& name) {
  if (number < 1 || number > kGreatestNumber || GetCommand(number)) return nullptr;
  if (number > GetCapacity()) fCommands.resize(number);
  fCommands[number - 1] = std::make_unique<VCommand>(number, name, false);
  return fCommands[number - 1].get();
}

void VCommandMgr::DeleteCommand(int32_t number) {
  if (GetCommand(number)) fCommands[number - 1].reset();
}

void VCommandMgr::LoadCommands(VResourceFile& file, int16_t id) {
  fCommands.clear();
  ReadCommands(file, file.GetResource(kCommandList, id), nullptr);
}

// Numbers below 0 stand for leaders, whose members are in the resource with the leader's name.
void VCommandMgr::ReadCommands(VResourceFile& file, Handle resource, VCommand* leader) {
  if (!resource) return;
  ByteReader reader(*resource, GetHandleSize(resource));
  for (int32_t left = reader.S16(); left > 0; --left) {
    const CommandEntry entry = CommandEntry::Read(reader);
    if (!reader.Ok()) break;
    if (entry.number == 0 || std::abs(int64_t{entry.number}) > kGreatestNumber) continue;
    const int32_t number = std::abs(entry.number);
    const bool isLeader = !leader && entry.number < 0;
    VStr<kLongestName> name;
    file.GetStringByRef(name, entry.nameReference);
    if (number > GetCapacity()) fCommands.resize(number);
    VCommand* command = new VCommand(number, name, isLeader);
    fCommands[number - 1].reset(command);
    if (leader) leader->AddMember(*command);
    if (!isLeader) continue;
    const int16_t group = file.GetIDByName(kCommandList, name);
    ReadCommands(file, file.GetResource(kCommandList, group), command);
  }
  file.ReleaseResource(resource);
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
  if (redraw == Redraw::kNone && now == state) return false;
  for (int32_t number = kEditUndo; number <= kEditSelectAll; ++number) {
    VCommand* command = GetCommand(number);
    if (command) command->SetEnabled((state & EditBit(EditCommand(number))) != 0, redraw);
  }
  return true;
}

}  // namespace zv
