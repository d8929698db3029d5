/*
 * Decides whether a session may write a resource, comparing the stored bytes with the new ones
 * where only a part may change. MayWrite first asks MayWriteSome, which needs no more than the
 * key, then whether the resource or an entry of its list belongs to another group, and last
 * whether the new bytes keep within a partial right. Whom a form or method belongs to is read from
 * the stored lists at every call, so a changed owner counts at once. Nothing is written here.
 */
#include "server/resource_access.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "net/protocol/resource_rights.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/user_form_records.h"
#include "platform/base/bytes.h"
#include "server/logins.h"
#include "server/named_lists.h"
#include "server/server.h"

namespace zv::server {
namespace {

// Everybody chooses the forms that he works with.
bool ChangesOnlyChosenForms(std::string_view before, std::string_view after) {
  // Size, count and all that follows the head have to stay; only the rest of the head, behind the
  // count's two bytes, may differ.
  constexpr size_t kCount = sizeof(int16_t), kHead = sizeof(FormListRecord);
  return before.size() == after.size() && before.size() >= kHead &&
         before.substr(0, kCount) == after.substr(0, kCount) &&
         before.substr(kHead) == after.substr(kHead);
}

// A new entry with the number of another would take its place.
bool OnlyAddsEntries(std::string_view before, std::string_view after, const NamedList& list) {
  // The old entries have to stand at the start, byte for byte and in their order. The test for old
  // > 0 comes before substr, which throws when it starts beyond the end, as it could with an empty
  // list.
  const size_t old = CountEntries(before, list), size = old * list.entry;
  if (CountEntries(after, list) < old ||
      (old > 0 && after.substr(list.head, size) != before.substr(list.head, size)))
    return false;
  const std::vector<NamedEntry> entries = ReadEntries(after, list);
  std::set<int16_t> numbers;
  // Numbers that were double before are left alone: with old entries 1 and 1, a new 2 passes and a
  // new 1 doesn't.
  for (size_t i = 0; i < entries.size(); ++i)
    if (!numbers.insert(entries[i].id).second && i >= old) return false;
  return true;
}

bool OnlyAdds(ResType type, const std::optional<StoredResource>& stored, std::string_view after) {
  if (!stored) return true;
  const std::string_view before = stored->data;
  switch (type) {
    case kStylesType: return OnlyAddsEntries(before, after, kStyleList);
    case kChoiceListsType: return OnlyAddsEntries(before, after, kChoiceLists);
    case kPicturesType: return OnlyAddsEntries(before, after, kPictureList);
    case kTipsType: return before == kNoData || after.starts_with(before);
    default: return false;
  }
}

// Beside the settings, which designers and the Administrator change, it says who may do what.
bool MayChangePrefs(const Session& session, std::string_view before, std::string_view after) {
  ByteReader oldBytes(before), newBytes(after);
  const auto oldPrefs = oldBytes.Get<StructurePrefs>(), newPrefs = newBytes.Get<StructurePrefs>();
  if (oldPrefs.designGroup != newPrefs.designGroup && !IsDesigner(session)) return false;
  if (oldPrefs.externalGroup != newPrefs.externalGroup && !MayChangeUsers(session)) return false;
  bool changesTables = oldPrefs.tableCount != newPrefs.tableCount, changesRights = false;
  // Both readers have to advance together, one entry each per round. If 5 tables become 7, the
  // first 5 are compared, and the different count has already made it a change of tables.
  for (int table = 0; table < std::min<int>(oldPrefs.tableCount, newPrefs.tableCount); ++table) {
    const auto oldEntry = oldBytes.Get<zv::TableEntry>(), newEntry = newBytes.Get<zv::TableEntry>();
    changesTables |=
        oldEntry.definition != newEntry.definition || oldEntry.isInvisible != newEntry.isInvisible;
    changesRights |= oldEntry.ownerGroup != newEntry.ownerGroup ||
                     !std::equal(std::begin(oldEntry.accessGroups), std::end(oldEntry.accessGroups),
                                 std::begin(newEntry.accessGroups));
  }
  // Who changes both tables and groups needs both rights.
  return (!changesTables || MayDesign(session)) && (!changesRights || MayChangeUsers(session));
}

// Beside the structure lie the forms that users make of the designers', and nothing else.
bool IsOfUserForms(ResType type) { return type == kFormType || type == kUserFormsType; }

// Settings of users lie under their numbers, or below 0; the first one's serve those who have none.
bool IsNumberOf(const Session& session, int16_t id) {
  // The sign doesn't matter: user 3 has 3 and -3. A user number of 0 or below also has the
  // negative of the designer's number.
  const auto is = [id](int16_t user) {
    return std::abs(id) == std::abs(user) || (user <= 0 && id == -kDesignerUser);
  };
  if (!session.GetServer().users.NeedsPassword() || is(session.user)) return true;
  const std::set<int16_t>& proven = session.GetClient().provenUsers;
  // A session without a user of its own may use the numbers of those whom its client has proven to
  // be.
  return session.user == kNoUser && std::any_of(proven.begin(), proven.end(), is);
}

// --- Forms and methods that belong to a group ---

struct OwnedList {
  // How a list is laid out, the type of the objects that it names, and where in an entry's rest
  // the owning group stands.
  NamedList list;
  ResType object;
  size_t ownerPlace;  // behind the name
};
constexpr OwnedList kOwnedLists[] = {{kMethodList, kCodeType, 6}, {kFormList, kFormType, 12}};

bool IsMine(const Session& session, const NamedEntry& entry, const OwnedList& owned) {
  // The rest has to reach up to the owner's place, as substr throws beyond the end. Owner 0 means
  // that the entry belongs to no group and is open to everybody.
  const int16_t owner = ByteReader(std::string_view(entry.rest).substr(owned.ownerPlace)).S16();
  return owner == 0 || MayChangeUsers(session) || BelongsTo(session, owner);
}

// A new list has those of others as they were, and no further names for what they stand for.
bool KeepsOthersEntries(const Session& session, ResType type, std::string_view before,
                        std::string_view after) {
  for (const OwnedList& owned : kOwnedLists) {
    if (type != owned.list.type) continue;
    const std::vector<NamedEntry> old = ReadEntries(before, owned.list),
                                  now = ReadEntries(after, owned.list);
    for (const NamedEntry& entry : old) {
      if (IsMine(session, entry, owned)) continue;
      // An entry of others has to be there unchanged, and its number no more often than before: if
      // 5 stood once, a second name for 5 is refused even though the old entry is still there.
      if (std::ranges::count(now, entry) == 0 ||
          std::ranges::count(now, entry.id, &NamedEntry::id) >
              std::ranges::count(old, entry.id, &NamedEntry::id))
        return false;
    }
  }
  return true;
}

// Of what a part of a form describes: a field or variable, a list box or one of its columns. 0: it
// has none.
int16_t MethodIn(uint32_t part, ByteReader chunk) {
  // Lengths are in units of two bytes, with one more unit at the end that an empty text lacks: 3
  // units take 8 bytes behind the length, 0 take none.
  const auto skipText = [&chunk] {
    if (const size_t units = chunk.U32(); units > 0) chunk.Skip(2 * (units + 1));
  };
  const auto skipEvents = [&chunk] { chunk.Skip(chunk.U32()); };
  switch (part) {
    case "FILD"_4:
    case "VAR "_4: chunk.Skip(14); break;
    // Texts and events differ in length, so the method has no fixed place and the parts before it
    // have to be skipped in just this order.
    case "GDTL"_4:
      chunk.Skip(8);  // its place
      chunk.PString();
      chunk.Skip(6);
      skipText();  // its variable
      chunk.Skip(4);
      skipEvents();
      break;
    case "GCLM"_4:
      skipText();  // its name
      chunk.Skip(9);
      skipText();  // its filter
      chunk.Skip(6);
      skipEvents();
      break;
    default: return 0;
  }
  return chunk.S16();
}

bool HasObjectMethod(std::string_view form, int16_t method) {
  constexpr size_t kHead = 8;
  for (ByteReader chunks(form); chunks.Left() >= kHead;) {
    const uint32_t id = chunks.U32();
    const size_t size = chunks.U32();
    // Only the group's own id is skipped, so the loop walks through the inner chunks as if they
    // stood at the top, however deep they are.
    if (id == "FORM"_4) {  // a group: its chunks follow
      chunks.Skip(sizeof id);
      continue;
    }
    // Chunks are padded to an even size: one of 5 bytes takes 6. A size beyond the end is cut to
    // what is left.
    if (MethodIn(id, chunks.Block(std::min(size + size % 2, chunks.Left()))) == method) return true;
  }
  return false;
}

// Methods of forms and their objects belong to whom the form belongs.
bool IsMethodOfOthersForm(const Session& session, int16_t method) {
  constexpr size_t kPlaceOfMethod = 8;  // behind the name
  DatabaseResources& resources = session.GetServer().resources;
  const OwnedList& forms = kOwnedLists[1];
  for (const StoredResource& list :
       resources.GetFirst(kStructureFile, forms.list.type, INT16_MAX)) {
    for (const NamedEntry& entry : ReadEntries(list.data, forms.list)) {
      // Only forms of other groups are looked into. The method may be the form's own, named in its
      // list entry, or one of an object inside the form, for which the form itself is read.
      if (IsMine(session, entry, forms)) continue;
      const auto form = resources.Get(kStructureFile, forms.object, entry.id);
      if (ByteReader(std::string_view(entry.rest).substr(kPlaceOfMethod)).S16() == method ||
          (form && HasObjectMethod(form->data, method)))
        return true;
    }
  }
  return false;
}

}  // namespace

bool MayWrite(const Session& session, const ResourceKey& key,
              std::optional<std::string_view> data) {
  if (!MayWriteSome(session, key)) return false;
  if (key.file == kCustomFile) return true;
  const auto before = session.GetServer().resources.Get(key.file, key.type, key.id);
  // Here the fields that changed decide, not the type's right alone. Without stored or new data
  // there is nothing to compare, and the checks below apply.
  if (key.type == kStructureType && before && data)
    return MayChangePrefs(session, before->data, *data);
  if (BelongsToOthers(session, key)) return false;
  // This stands before the question for design rights, so designers are bound by it too. No data
  // counts as an empty list, which is refused as long as others have entries in it.
  if (before && !KeepsOthersEntries(session, key.type, before->data, data.value_or("")))
    return false;
  const ResourceRight right = RightToResource(key.type);
  const bool isPartial = right == ResourceRight::kWrite || right == ResourceRight::kAdd ||
                         right == ResourceRight::kChooseForms;
  if (!isPartial || MayDesign(session)) return true;
  // A partial right doesn't reach to removing or emptying what is stored.
  if (!data || (before && data->empty())) return false;
  if (right == ResourceRight::kChooseForms)
    return before && ChangesOnlyChosenForms(before->data, *data);
  return right == ResourceRight::kWrite || OnlyAdds(key.type, before, *data);
}

// True means only that the key alone is no reason to refuse; for partial rights MayWrite still has
// to look at the data.
bool MayWriteSome(const Session& session, const ResourceKey& key) {
  if (key.file == kCustomFile) return IsOfUserForms(key.type);
  if (key.file != kStructureFile) return false;
  switch (RightToResource(key.type)) {
    case ResourceRight::kDesign: return MayDesign(session);
    case ResourceRight::kDesignOrAdministration:
      return MayDesign(session) || MayChangeUsers(session);
    case ResourceRight::kAdministration: return MayChangeUsers(session);
    case ResourceRight::kOwn: return IsNumberOf(session, key.id);
    case ResourceRight::kOwnDesign: return IsNumberOf(session, key.id) && MayDesign(session);
    default: return true;
  }
}

bool BelongsToOthers(const Session& session, const ResourceKey& key) {
  if (MayChangeUsers(session) || key.file != kStructureFile) return false;
  for (const OwnedList& owned : kOwnedLists) {
    if (key.type != owned.object) continue;
    for (const StoredResource& list :
         session.GetServer().resources.GetFirst(key.file, owned.list.type, INT16_MAX))
      for (const NamedEntry& entry : ReadEntries(list.data, owned.list))
        if (entry.id == key.id && !IsMine(session, entry, owned)) return true;
  }
  // A method that isn't another group's by its own list entry can still be so through the form
  // that uses it.
  return key.type == kCodeType && IsMethodOfOthersForm(session, key.id);
}

}  // namespace zv::server
