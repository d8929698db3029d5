#include "server/text_users.h"

#include <algorithm>
#include <optional>
#include <string>
#include <tuple>

#include "platform/base/bytes.h"
#include "server/database_text.h"
#include "server/options.h"
#include "server/store.h"
#include "server/users.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr char kUsersOfText[] = "users of text";  // all that it has had, each in a line

// These hold the number that somebody has, or a group, whatever the name is by now.
std::string NoteOfUser(const std::string& nameInText) { return "user of text " + nameInText; }
std::string NoteOfGroup(const std::string& nameInText) { return "group of text " + nameInText; }
// All that the text has ever put into the group, behind an empty line.
std::string NoteOfMembers(int16_t group) { return "members of text " + std::to_string(group); }

bool HasLine(const std::string& lines, const std::string& line) {
  return ("\n" + lines).find("\n" + line + "\n") != lines.npos;
}

// None: he has been deleted, or nobody knows any more who he is.
std::optional<int16_t> FindUserOfText(Store& store, const Users& users, const std::string& name) {
  const std::string noted = store.Meta(NoteOfUser(name).c_str());
  const UserRecord* user = noted.empty() ? nullptr : users.User(int16_t(std::stoi(noted)));
  if (user && !user->IsDeleted()) return int16_t(std::stoi(noted));
  return users.FindUser(name);
}

void NoteUserOfText(Store& store, const Users& users, const std::string& name) {
  const std::string note = NoteOfUser(name);
  const auto number = users.FindUser(name);
  if (number && store.Meta(note.c_str()).empty())
    store.SetMeta(note.c_str(), std::to_string(*number));
}

// Groups that are there get those whom the text hasn't put into them before. Who has left one in
// the program stays outside.
void AddGroups(Store& store, Users& users, const DatabaseText& text,
               const std::vector<int16_t>& addedUsers) {
  std::vector<Group> groups;
  users.ForEachGroup([&](int16_t id, const Group& group) {
    if (id > 0) groups.push_back(group);
  });
  const std::vector<Group> before = groups;
  const std::vector<int16_t> numbers = NumbersOfGroups(store, text);
  for (size_t i = 0; i < numbers.size(); ++i) {
    const DatabaseText::Group& ofText = text.groups[i];
    const bool isNew = size_t(numbers[i]) > groups.size();
    if (isNew) groups.push_back({ofText.name, kDesignerUser, {}});
    std::vector<int16_t>& members = groups[size_t(numbers[i]) - 1].members;
    std::string noted = store.Meta(NoteOfMembers(numbers[i]).c_str());
    const bool isNoted = !noted.empty();
    if (!isNoted) noted = "\n";
    for (const std::string& name : ofText.members) {
      NoteUserOfText(store, users, name);
      const auto user = FindUserOfText(store, users, name);
      if (!user && isNew && !HasLine(store.Meta(kUsersOfText), name) &&
          store.Meta(NoteOfUser(name).c_str()).empty())
        throw TextFault("there is no user \"" + FromDatabaseText(name) + "\"");
      const bool wasMember = HasLine(noted, name);
      if (!wasMember) noted += name + "\n";
      const bool joins =
          user && (isNew || std::ranges::count(addedUsers, *user) > 0 || (isNoted && !wasMember));
      if (joins && std::ranges::count(members, *user) == 0) members.push_back(*user);
    }
    store.SetMeta(NoteOfMembers(numbers[i]).c_str(), noted);
    store.SetMeta(NoteOfGroup(ofText.name).c_str(), std::to_string(numbers[i]));
  }
  if (groups == before) return;
  ByteWriter list;
  list.U16(uint16_t(groups.size()));
  for (const Group& group : groups) WriteGroup(list, group);
  ByteReader reader(list.View());
  std::ignore = users.SetGroups(Users::kDesigners, reader);
}

}  // namespace

std::vector<int16_t> NumbersOfGroups(Store& store, const DatabaseText& text) {
  std::vector<std::string> names;
  Users(store, Options().scramblingKey).ForEachGroup([&](int16_t id, const Group& group) {
    if (id > 0) names.push_back(TextKey(group.name));
  });
  const size_t before = names.size();
  std::vector<int16_t> numbers;
  for (const DatabaseText::Group& group : text.groups) {
    const std::string name = TextKey(group.name);
    size_t number = size_t(std::ranges::find(names, name) - names.begin()) + 1;
    if (number > names.size()) {
      const size_t noted = std::stoul(store.Meta(NoteOfGroup(group.name).c_str(), "0"));
      if (noted > 0 && noted <= before)
        number = noted;  // it has got another name since
      else
        names.push_back(name);
    }
    numbers.push_back(int16_t(number));
  }
  return numbers;
}

void AddUsers(Store& store, const DatabaseText& text) {
  Users users(store, Options().scramblingKey);
  // Those that the text had before may have been renamed or deleted, and stay so. Older databases
  // don't tell whom it had: who has a number has come from there.
  std::string noted = store.Meta(kUsersOfText);
  const bool isOlder = noted.empty();
  if (isOlder) noted = "\n";  // also of a text without users
  std::vector<int16_t> added;
  for (size_t i = 0; i < text.users.size(); ++i) {
    const DatabaseText::User& user = text.users[i];
    const bool isKnown =
        isOlder ? users.User(int16_t(i + 1)) != nullptr : HasLine(noted, user.name);
    if (isOlder || !isKnown) noted += user.name + "\n";
    if (!isKnown && !users.FindUser(user.name)) {
      UserRecord record{};
      record.name = user.name;
      record.password = users.Scramble(user.password);
      constexpr Rect kNoPlace{-1, -1, -1, -1};
      record.mainWindow = user.window.value_or(kNoPlace);
      record.tableWindow = kNoPlace;
      if (users.SetUser(-1, record)) added.push_back(users.FindUser(user.name).value_or(kNoUser));
    }
    NoteUserOfText(store, users, user.name);
  }
  store.SetMeta(kUsersOfText, noted);
  AddGroups(store, users, text, added);
}

}  // namespace zv::server
