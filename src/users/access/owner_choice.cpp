/*
 * Fills a menu with the groups that the server names if a password module is active, or else with
 * those of the user tables.
 */
#include "users/access/owner_choice.h"

#include "net/link/request_link.h"
#include "platform/base/bytes.h"
#include "resources/users/access.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/password_module.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

// Index 0 becomes group 1, or -1 with the negative sign, so 0 stays free for the first element.
void AddGroups(NameChoice& choice, const std::vector<UserGroup>& groups, int sign) {
  for (size_t i = 0; i < groups.size(); ++i)
    choice.Add(groups[i].name, static_cast<int16_t>(sign * static_cast<int>(i + 1)));
}

// With a password module the server alone knows them.
void AddGroupsOfServer(NameChoice& choice) {
  const ServerReply reply = sendxrequest(req_GetListOfGroupsAndUsers);
  ByteReader names = reply.Reader();
  for (int32_t left = names.S16(); left > 0; --left) {
    const std::string_view name = names.PString();
    const int16_t id = names.S16();
    // A reply that breaks off ends the list before the broken entry.
    if (!names.Ok()) return;
    choice.Add(name, id);
  }
}

}  // namespace

NameChoice MakeOwnerChoice(int16_t owner) {
  RefreshPasswordTableIfStale();
  NameChoice choice;
  choice.Add(GetIndexedString(kAllGroupsText), 0);
  if (IsPasswordModuleActive()) {
    AddGroupsOfServer(choice);
  } else if (const std::shared_ptr<const UserTables> tables = CurrentUserTables()) {
    AddGroups(choice, tables->FirstGroups(), 1);
    AddGroups(choice, tables->SecondGroups(), -1);
  }
  // Offered only when it is the owner already, so that SelectNumber can find it.
  if (owner == kChiefsGroup) choice.Add(GetIndexedString(kChiefsText), kChiefsGroup);
  choice.SelectNumber(owner);
  return choice;
}

}  // namespace zv
