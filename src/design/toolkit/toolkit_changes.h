// What pages of the toolkit share when they store something.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

#include "design/common/named_tables.h"
#include "design/toolkit/named_objects_page.h"
#include "toolbox/core/formatter.h"

namespace zv {

// Behind "Undo": 'STR#' 356.
enum ToolKitChange : int16_t {
  kNewTip = 1,
  kRenameTip,
  kDeleteTip,
  kChangeTip,
  kNewFormat,
  kRenameFormat,
  kDeleteFormat,
  kChangeFormat,
  kNewStyle,
  kRenameStyle,
  kDeleteStyle,
  kChangeStyle,
  kNewList,
  kRenameList,
  kDeleteList,
  kChangeList,
  kNewMenuBar,
  kRenameMenuBar,
  kDeleteMenuBar,
  kChangeMenu,
  kNewPicture,
  kRenamePicture,
  kDeletePicture,
  kChangePicture,
  kAddUser,
  kChangeUser,
  kDeleteUser,
  kAddGroup,
  kChangeGroup,
  kLoadUsers,
};
PStr<63> NameOfToolKitChange(ToolKitChange change);

// An item of kToolKitTexts with its arguments.
PStr<255> FormatToolKitText(int16_t item, std::initializer_list<FormatArgument> arguments);

// Objects that are entries of a table. Those without numbers are known by what their name comes to.
std::vector<PageObject> ListTableObjects(const NamedTable& table);
int32_t NumberOfName(PView name);
NamedEntry EntryOf(const PageObject& object);
[[nodiscard]] bool RenameTableObject(const NamedTable& table, ToolKitChange what,
                                     const PageObject& object, PView name);

// Of those whose content is a resource of its own, under the number of their entry.
[[nodiscard]] bool MakeTableObject(const NamedTable& table, ToolKitChange what, PView name,
                                   ResType type, std::string_view content, int32_t& id);
[[nodiscard]] bool DeleteTableObject(const NamedTable& table, ToolKitChange what,
                                     const PageObject& object, ResType type);

}  // namespace zv
