/*
 * Creates, renames and deletes the project's methods, and keeps a method's list entry, its code
 * and the menus, users and callers that name it in step. The functions that answer the user open a
 * DesignChange, run their steps until one returns an error, and hand that error to Finish, whose
 * result decides what happens afterwards. Functions that take a change are such steps and leave
 * Finish to their caller. Where a menu or a caller is rewritten, it is read again once it is
 * locked, because the first reading may be out of date by then.
 */
#include "design/common/stored_methods.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>
#include <tuple>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/code_owners.h"
#include "design/common/design_document.h"
#include "design/common/name_search.h"
#include "design/common/object_uses.h"
#include "lang/tokens/home_fields.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/published_arguments.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_stream.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"
#include "resources/design/method_editor.h"
#include "resources/design/texts.h"
#include "shell/menus/menu_records.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/name_list.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"
#include "users/access/user_changes.h"

namespace zv {
namespace {

constexpr ResType kCommentType = "CCHE"_4, kArgumentsType = "PrTo"_4;

// A view into the bytes of `list`, so writing to a record changes the list itself. It must not be
// used after the string has grown or lost bytes. Bytes at the end that don't fill a record are
// left out.
std::span<MethodRecord> MethodsIn(std::string& list) {
  return {reinterpret_cast<MethodRecord*>(list.data()), list.size() / sizeof(MethodRecord)};
}

const MethodRecord* FindByName(std::span<const MethodRecord> methods, PView name) {
  const auto found = std::ranges::find_if(methods, [name](const MethodRecord& method) {
    return AreTextsEqual(PView(method.name), name);
  });
  return found == methods.end() ? nullptr : &*found;
}

// Makes one token stream for each line. The loop runs while `at` is no more than the size, so an
// empty text gives one empty line, and a text that ends with a break gets an empty line after it.
OSErr TokenizeLines(std::string_view text, MethodCode& code) {
  for (size_t at = 0; at <= text.size();) {
    const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
    OwnedHandle line = NewTokenStream();
    if (!line || !TokenizeLine({}, line.get(), text.substr(at, end - at), TextEscapes::kRead))
      return LastError;
    code.lines.push_back(std::move(line));
    // A return with a line feed behind it is one break: in "a\r\nb" the first line ends at 1 and
    // the next begins at 3. At the end of the text this steps past the size, which ends the loop.
    at = end + (text.substr(end, 2) == "\r\n" ? 2 : 1);
  }
  return 0;
}

// Entries of users aren't in the structure. Of those whom the designer may not change, the next
// login tells.
void RenameStartMethods(PView before, PView now) {
  // Without user tables the loop has nothing to go through. A user who can't be stored doesn't
  // keep the others from being renamed.
  const auto tables = CurrentUserTables();
  for (int16_t user : tables ? tables->LivingUsers() : std::vector<int16_t>())
    if (AreTextsEqual(PView(tables->User(user)->startupMethod), before))
      std::ignore = StoreUser(user, [now](UserRecord& record) { record.startupMethod = now; });
}

bool NamesMethodInMenu(const StoredMenu& menu, PView method) {
  return std::ranges::any_of(menu.items, [method](const MenuItemRecord& item) {
    return AreTextsEqual(PView(item.method), method);
  });
}

OSErr RenameInMenu(DesignChange& change, int16_t id, PView before, PView name) {
  if (!change.Lock(kMenuType, id)) return kErrBusy;
  std::optional<StoredMenu> menu = ReadMenu(id);  // until now others could store it
  // Somebody may have deleted the menu or taken the method out of it before the lock was got. Then
  // there is nothing to rename, which is no error.
  if (!menu || !NamesMethodInMenu(*menu, before)) return 0;
  for (MenuItemRecord& item : menu->items)
    if (AreTextsEqual(PView(item.method), before)) item.method = name;
  return change.Write(kMenuType, id, PackMenu(*menu));
}

OSErr RenameInMenus(DesignChange& change, PView before, PView name) {
  OSErr error = 0;
  // After the first error the remaining menus are still visited but not changed. An error of the
  // reading itself comes before one of the renaming, as the list of menus was then incomplete.
  const OSErr unread = ForEachStoredMenu([&](int16_t id, const StoredMenu& menu) {
    if (error == 0 && NamesMethodInMenu(menu, before))
      error = RenameInMenu(change, id, before, name);
  });
  return unread != 0 ? unread : error;
}

// Null: it doesn't call it.
Counted<MethodCode> LoadWithRenamedCalls(int16_t code, PView before, PView name) {
  LoadedMethod method = LoadMethodCode(code);
  // The name is replaced in the loaded lines and nothing is stored here. `|=` doesn't stop at the
  // first hit, so the lines after it are renamed as well.
  bool calls = false;
  if (method.code)
    for (const OwnedHandle& line : method.code->lines)
      calls |= RenameCallsInLine(line.get(), before, name);
  return calls ? method.code : Counted<MethodCode>();
}

// What somebody else edits keeps the old name, and comes into `stayed`.
OSErr RenameCalls(DesignChange& change, PView before, PView name, std::string& stayed) {
  // Several places in one method make one caller, as long as they follow each other: places in 3,
  // 3 and 7 give the callers 3 and 7.
  std::vector<int16_t> callers;
  for (const CodePlace& place : FindInCode(before, SearchFor::kName))
    if (callers.empty() || callers.back() != place.code) callers.push_back(place.code);
  // What is being written follows, too.
  change.TakeAlong(before, name, [](PView old, PView now) {
    ForEachDocument([&](DesignDocument& open) {
      if (open.type == kCodeType && open.IsChanged()) open.RenameCalls(old, now);
      return false;
    });
  });
  for (const int16_t caller : callers) {
    // The search finds the name, which need not be a call. Trying it out before the lock avoids
    // locking methods that need no change, or reporting them as keeping the old name.
    if (!LoadWithRenamedCalls(caller, before, name)) continue;
    if (!change.TryLock(kCodeType, caller)) {
      if (const CodeOwner* owner = FindCodeOwner(caller)) AddName(stayed, NameOfCode(*owner));
      continue;
    }
    // Until now others could store it.
    const Counted<MethodCode> code = LoadWithRenamedCalls(caller, before, name);
    // Whoever had it before the lock may have removed the last call.
    if (!code) continue;
    const OSErr error = change.WriteWith(kCodeType, caller, [&] { return SaveMethodCode(*code); });
    if (error != 0) return error;
  }
  return 0;
}

// `store` stores what the entry names, once the name is known to be free.
OSErr AddEntry(DesignChange& change, MethodRecord entry,
               const std::function<OSErr(MethodRecord&)>& store) {
  // The test for the name, the storing and the appending happen in one change of the list. `store`
  // gets the local copy of the entry and may fill it in, such as with the id of the code, before
  // its bytes are appended. If it fails, no entry is added.
  return change.ChangeTable(
      kMethodsType, 0,
      [&](std::string& list) {
        if (FindByName(MethodsIn(list), entry.name)) return kErrExists;
        if (const OSErr error = store(entry); error != 0) return error;
        list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
        return OSErr{0};
      },
      kMethodTable);
}

}  // namespace

bool RenameCallsInLine(Handle tokens, PView before, PView name) {
  std::vector<TokenRecord> line = ReadTokens(tokens);
  TokenWriter renamed;
  bool calls = false;
  for (size_t i = 0; i < line.size(); ++i) {
    if (line[i].kind == kEndOfLine) break;
    // The question is put to `line`, which keeps the old names, while the new name goes into a
    // copy of the token. So a token that is already renamed can't influence the answer for the
    // next one.
    const bool isIt = NamesMethod(line, i, before);
    calls |= isIt;
    TokenRecord token = line[i];
    if (isIt) token.text = name;
    renamed.Append(token);
  }
  // Without a call the stream isn't written. A stream that can't be stored gives false as well.
  return calls && renamed.Store(tokens);
}

void TellWhatKeepsOldName(const std::string& names) {
  if (names.empty()) return;
  const PStr<255> shown(names);
  Alert(FormatIndexedString(kOldNameStaysText, {PView(shown)}));
}

MethodCalls AskForCalls(PView method) {
  const int32_t calls = CountCalls(method), items = CountMenuItemsOf(method),
                users = CountUsersStartingWith(method);
  // What is just being written is all that can call it then.
  if (calls + items + users == 0) return MethodCalls::kFollow;
  // Two texts, so that the question doesn't mention menus and users when there are only calls.
  const bool follow = items + users == 0
                          ? AlertFormat(nullptr, kAskRenameCallsText, {calls})
                          : AlertFormat(nullptr, kAskRenameUsesText, {calls, items, users});
  return follow ? MethodCalls::kFollow : MethodCalls::kStay;
}

PStr<255> FaultOfMethodName(PView name, int16_t code) {
  constexpr size_t kLongestName = 31;
  if (name.empty()) return GetIndexedString(kNameIsEmptyText);
  if (name.size() > kLongestName) return GetIndexedString(kNameIsTooLongText);
  // A method may keep its own name: with `code` 5, an entry of that name with id 5 is no obstacle,
  // one with id 6 is. For a new method `code` is 0, so an entry with any other id takes the name.
  const MethodRecord* other = FindByName(ProjectMethods(), name);
  if (other && other->codeId != code) return GetIndexedString(kMethodNameTakenText);
  // A name that the method already has isn't tested for being one name, so that an old method can
  // keep one that would be refused today.
  return other || IsOneName(name) ? PStr<255>() : GetIndexedString(kMethodNameMisreadText);
}

PStr<31> FindNameForLost(PView method) {
  constexpr size_t kLongest = 31;
  const std::string rescued = TextOf(kRescuedMethodNameText);
  std::string name(method);
  // Tries the name itself, then with " 2", " 3" and so on. The name is cut to leave room for the
  // suffix: one of 31 characters loses its last two for " 2".
  for (int number = 1;; ++number) {
    const std::string suffix = number == 1 ? std::string() : " " + std::to_string(number);
    const PStr<31> free(name.substr(0, kLongest - suffix.size()) + suffix);
    if (FaultOfMethodName(free).IsEmpty()) return free;
    // Some old methods have names that no new one may have.
    if (name == rescued || FindByName(ProjectMethods(), free)) continue;
    // The name is refused though nobody has it, so further numbers wouldn't help. The search
    // starts again with the general name; 0 becomes 1 in the loop's step, which means no suffix.
    name = rescued;
    number = 0;
  }
}

namespace {

// Whoever is writing the method does this when he stores it.
OSErr NameTableInMethod(DesignChange& change, int16_t code, TableDefinition table) {
  OSErr refusal = 0;
  // The caller gets the reason for the refusal. If that is 0, it goes on as if the table had been
  // named.
  if (!change.TryLock(kCodeType, code, &refusal)) return refusal;
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(kCodeType, code);
  if (!stored) return PseudoResError();
  // A copy, so the comparison below doesn't depend on the handle. When the home table makes no
  // difference, nothing is written.
  const std::string before(BytesOfHandle(stored));
  const std::string now = WithHomeTable(table, before);
  return now == before ? OSErr{0} : change.Write(kCodeType, code, now);
}

}  // namespace

bool KeepLostMethod(int16_t code, PView name, TableDefinition table) {
  MethodRecord entry{};
  // Not that of its object's variable, which would call it then.
  entry.name = FindNameForLost(TextOf(kRescuedMethodNameText) + " " + std::string(name));
  entry.codeId = code;
  entry.flags = MethodRecord::kNotForWeb;
  DesignChange change("", nullptr);
  // The code exists already and its id is in the entry, so the step that otherwise stores new code
  // just notes the table in it. An error there keeps the entry out of the list.
  return change.Finish(AddEntry(
      change, entry, [&](MethodRecord&) { return NameTableInMethod(change, code, table); }));
}

std::optional<MethodRecord> FindMethodRecord(int16_t code) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  // The result is a copy of the record, which stays usable when the list changes later.
  const auto found = std::ranges::find(
      methods, code, [](const MethodRecord& method) { return int16_t{method.codeId}; });
  return found == methods.end() ? std::nullopt : std::optional(*found);
}

bool CreateMethodFromText(PView name, std::string_view text, int16_t& code) {
  if (const PStr<255> fault = FaultOfMethodName(name); !fault.IsEmpty()) {
    Alert(fault);
    return false;
  }
  DesignChange change(kNewMethodStepText);
  const auto made = MakeCounted<MethodCode>();
  OSErr error = TokenizeLines(text, *made);
  MethodRecord entry{};
  entry.name = name;
  // The error of the tokenizer skips the adding but still goes through Finish. `code` is set in
  // either case and means something only when the result is true.
  if (error == 0) error = AddMethod(change, entry, *made);
  code = made->id;
  return change.Finish(error);
}

bool RenameMethod(int16_t code, PView name, MethodCalls calls) {
  if (const PStr<255> fault = FaultOfMethodName(name, code); !fault.IsEmpty()) {
    Alert(fault);
    return false;
  }
  DesignChange change(kRenameMethodStepText);
  if (!change.Lock(kCodeType, code)) return false;
  PStr<31> before;
  // The old name is taken from the entry while it is being changed. The steps below look for
  // exactly this name in calls, menus and users.
  OSErr error = ChangeMethodRecord(change, code, [&](MethodRecord& method) {
    before = method.name;
    method.name = name;
  });
  std::string stayed;
  if (calls == MethodCalls::kFollow) {
    if (error == 0) error = RenameCalls(change, before, name, stayed);
    if (error == 0) error = RenameInMenus(change, before, name);
    if (CountUsersStartingWith(before) > 0) change.TakeAlong(before, name, RenameStartMethods);
  }
  // Names that stayed are told only after the change has succeeded, as otherwise the rename itself
  // didn't happen.
  if (!change.Finish(error)) return false;
  TellWhatKeepsOldName(stayed);
  return true;
}

bool DeleteMethod(int16_t code) {
  DesignChange change(kDeleteMethodStepText);
  if (!change.Lock(kCodeType, code)) return false;
  OSErr error = change.ChangeTable(
      kMethodsType, 0,
      [code](std::string& list) {
        const std::span<MethodRecord> methods = MethodsIn(list);
        // The index becomes an offset in bytes: the third record begins at 2 *
        // sizeof(MethodRecord). A missing entry is no error, and the code is removed all the same.
        const auto found = std::ranges::find(
            methods, code, [](const MethodRecord& method) { return int16_t{method.codeId}; });
        if (found != methods.end())
          list.erase(size_t(found - methods.begin()) * sizeof(MethodRecord), sizeof(MethodRecord));
        return OSErr{0};
      },
      kMethodTable);
  if (error == 0) error = DeleteMethodCode(change, code);
  if (!change.Finish(error)) return false;
  // Comes last, so that a deletion that fails leaves the open document alone.
  GiveUpDocument(kCodeType, code);
  return true;
}

OSErr AddMethod(DesignChange& change, MethodRecord entry, MethodCode& code) {
  return AddEntry(change, entry, [&](MethodRecord& added) {
    // The id is known only once the code is saved, so the change hears of the new resource
    // afterwards and the entry gets its id here. On an error AddEntry returns before it appends
    // the entry.
    const OSErr error = SaveMethodCode(code);
    if (error == 0) change.NoteAdded(kCodeType, code.id);
    added.codeId = code.id;
    return error;
  });
}

OSErr AddFormMethod(DesignChange& change, std::string_view text, int16_t& code) {
  const auto made = MakeCounted<MethodCode>();
  if (const OSErr error = TokenizeLines(text, *made); error != 0) return error;
  // No entry goes into the method list. The caller has to keep the id, as nothing else here refers
  // to this code.
  const OSErr error = SaveMethodCode(*made);
  if (error == 0) change.NoteAdded(kCodeType, made->id);
  code = made->id;
  return error;
}

OSErr ChangeMethodRecord(DesignChange& change, int16_t code,
                         const std::function<void(MethodRecord&)>& set) {
  // The record is edited in place within the list's bytes. If no entry has this code, `set` isn't
  // called and the result is still 0, so a caller that needs the entry must notice that itself.
  return change.ChangeTable(
      kMethodsType, 0,
      [&](std::string& list) {
        for (MethodRecord& method : MethodsIn(list))
          if (method.codeId == code) set(method);
        return OSErr{0};
      },
      kMethodTable);
}

OSErr PublishArguments(DesignChange& change, int16_t code, std::span<const OwnedHandle> lines) {
  MethodScanner scanner;
  for (const OwnedHandle& line : lines) scanner.TakeLine(TokensOf(line.get()));
  const std::string arguments = SavePublishedArguments(scanner.Arguments());
  {
    // Equal arguments aren't written again, which spares the change a write without effect. The
    // block ends the use of the structure file before Write begins.
    const StPseudoResFile structure(StructurePseudoResFile());
    const Handle stored = GetPseudoResource(kArgumentsType, code);
    if (stored && BytesOfHandle(stored) == arguments) return 0;
  }
  return change.Write(kArgumentsType, code, arguments);
}

OSErr DeleteMethodCode(DesignChange& change, int16_t code) {
  if (code == 0) return 0;
  // The first error keeps the remaining resources from being removed.
  OSErr error = 0;
  for (const ResType type : {kCodeType, kCommentType, kArgumentsType})
    if (error == 0) error = change.Remove(type, code);
  return error;
}

}  // namespace zv
