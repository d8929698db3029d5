/*
 * Tells whether the text of a database still says the same of a thing as when it was last noted.
 * Read turns the present resources into a map from keys to digests; Note stores that map as lines
 * under one meta entry, and the constructor loads those lines beside a fresh reading, for
 * SaidTheSame to compare. Note replaces what was stored, so a LastText that is to see the earlier
 * state must be constructed before Note is called.
 */
#include "server/last_text.h"

#include <algorithm>
#include <sstream>

#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/digest.h"
#include "server/named_lists.h"
#include "server/resources.h"
#include "server/store.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr char kSaidByText[] = "said by text";  // lines: a key, "=" and a number for what it said

// The count comes first, then `head` bytes, then entries of `entry` bytes that begin with their
// number. With 10 and 6, the numbers are read at bytes 2 + 10 = 12, 18, 24. A negative count gives
// an empty list, and so does a failed read, rather than a partial one. `entry` must be at least 2,
// or the unsigned subtraction wraps around.
std::vector<int16_t> ReadNumbers(const std::string& bytes, size_t head, size_t entry) {
  ByteReader reader(bytes);
  std::vector<int16_t> numbers(size_t(std::max<int16_t>(reader.S16(), 0)));
  reader.Skip(head);
  for (int16_t& number : numbers) {
    number = reader.S16();
    reader.Skip(entry - sizeof number);
  }
  return reader.Ok() ? numbers : std::vector<int16_t>();
}

}  // namespace

std::vector<int16_t> ReadBars(DatabaseResources& resources) {
  return ReadNumbers(resources.DataOf(kMenuBarsType, 0), 0, 2);
}
std::vector<int16_t> MenusOf(DatabaseResources& resources, int16_t bar) {
  return ReadNumbers(resources.DataOf(kMenuBarType, bar), 10, 6);
}
KeyedMenus MenusByKey(DatabaseResources& resources, size_t place, int16_t bar) {
  KeyedMenus menus;
  std::map<std::string, int> counts;  // several may have one title
  for (const int16_t menu : MenusOf(resources, bar)) {
    const std::string bytes = resources.DataOf(kMenuType, menu);
    ByteReader reader(bytes);
    reader.Skip(2);
    const std::string title = TextKey(std::string(reader.PStringSlot(16)));
    // Counts from 1, so two menus of one title in the same bar get keys that end in 1 and 2.
    const int count = ++counts[title];
    menus.emplace_back(KeyOfBar(place) + ' ' + title + ' ' + std::to_string(count), menu);
  }
  return menus;
}

std::string KeyOfThing(ResType type, int16_t id) {
  return std::to_string(type) + ' ' + std::to_string(id);
}
std::string KeyOfFormat(const std::string& name) { return "format " + TextKey(name); }
std::string KeyOfBar(size_t place) { return "bar " + std::to_string(place); }

LastText::LastText(Store& store, DatabaseResources& wanted) : fNow(Read(wanted)) {
  std::istringstream lines(store.Meta(kSaidByText));
  for (std::string line; std::getline(lines, line);) {
    // Values are numbers and spaces, so the last "=" is the separator even when a title in the key
    // contains one.
    const size_t end = line.rfind('=');
    if (end != line.npos) fBefore[line.substr(0, end)] = line.substr(end + 1);
  }
}

bool LastText::SaidTheSame(const std::string& key) const {
  const auto before = fBefore.find(key), now = fNow.find(key);
  return before != fBefore.end() && now != fNow.end() && before->second == now->second;
}

void LastText::Note(Store& store, DatabaseResources& wanted) {
  std::string lines;
  for (const auto& [key, said] : Read(wanted)) lines += key + '=' + said + '\n';
  store.SetMeta(kSaidByText, lines);
}

LastText::Sayings LastText::Read(DatabaseResources& wanted) {
  Sayings sayings;
  const auto add = [&](const std::string& key, const std::string& bytes) {
    // Appends, so the digests of things that share a key are all compared, in the order they were
    // read.
    sayings[key] += ' ' + std::to_string(DigestOf(bytes));
  };
  for (const NamedList& list : {kPictureList, kStyleList, kTipList}) {
    for (const NamedEntry& entry : ReadEntries(wanted, list)) {
      std::string said = entry.name + entry.rest;
      if (list.type == kTipsType) said += wanted.DataOf(kTipType, entry.id);
      if (list.type == kPicturesType)
        said += wanted.DataOf("PICT"_4, entry.id) + wanted.DataOf(kPictureSettingsType, entry.id);
      add(KeyOfThing(list.type, entry.id), said);
    }
  }
  for (const NamedEntry& format : ReadEntries(wanted, kFormatList))
    add(KeyOfFormat(format.name), format.name + format.rest);
  for (const StoredResource& comment :
       wanted.GetFirst(kStructureFile, kTableCommentType, INT16_MAX))
    add(KeyOfThing(kTableCommentType, comment.id), comment.data);
  const std::vector<int16_t> bars = ReadBars(wanted);
  for (size_t bar = 0; bar < bars.size(); ++bar) {
    // Joins the menus in their order, so swapping two different ones changes the digest of the
    // bar.
    std::string whole;
    for (const auto& [key, menu] : MenusByKey(wanted, bar, bars[bar])) {
      const std::string said = wanted.DataOf(kMenuType, menu);
      add(key, said);
      whole += said;
    }
    add(KeyOfBar(bar), whole);
  }
  return sayings;
}

}  // namespace zv::server
