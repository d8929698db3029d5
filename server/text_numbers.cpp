/*
 * Keeps the numbers of named things steady from one reading of the text to the next.
 * NoteNumbersOfText writes names and numbers into meta entries of the store; WasInText,
 * NumberOfChoices and UseKnownNumbers read them back. Names are compared by TextKey, so a change
 * of case or accents doesn't cost a thing its number.
 */
#include "server/text_numbers.h"

#include <algorithm>
#include <set>
#include <sstream>

#include "platform/base/bytes.h"
#include "server/database_text.h"
#include "server/resources.h"
#include "server/store.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr char kNamesOfText[] = "names of text";  // each in a line

std::string LineOf(const NumberedKind& kind, const NamedEntry& entry) {
  return kind.name + ' ' + std::to_string(entry.id) + ' ' + TextKey(entry.name) + '\n';
}

std::string NoteOfChoices(const std::string& nameInText) {
  return "choice list of text " + TextKey(nameInText);
}

// Those that nothing has any more count, too: forms may still name them.
int16_t HighestNumber(DatabaseResources& resources, const NumberedKind& kind) {
  if (kind.list.type == kTipsType)
    return int16_t(resources.FreeID(kStructureFile, kTipType).value_or(1) - 1);
  const std::string styles = resources.DataOf(kind.list.type, kind.list.id);
  return styles.size() < kind.list.head ? int16_t(0) : ByteReader(styles.substr(2)).S16();
}

void UseNumbersOf(Store& store, const NumberedKind& kind, auto& things) {
  std::map<std::string, int16_t> noted, stored;
  std::istringstream lines(store.Meta(kNamesOfText));
  const std::string head = kind.name + ' ';
  for (std::string line; std::getline(lines, line);) {
    // Names of kinds have spaces, so the search starts behind the head. In a line of "text style
    // 12" and a key, the number starts at 11, the space is at 13 and the key starts at 14,
    // whatever spaces it holds itself.
    const size_t name = line.find(' ', head.size());
    if (line.starts_with(head) && name != line.npos)
      noted[line.substr(name + 1)] = int16_t(std::stoi(line.substr(head.size())));
  }
  DatabaseResources resources(store);
  for (const NamedEntry& entry : ReadEntries(resources, kind.list))
    stored[TextKey(entry.name)] = entry.id;
  int16_t last = HighestNumber(resources, kind);
  for (const auto* known : {&noted, &stored})
    for (const auto& [name, number] : *known) last = std::max(last, number);

  std::set<int16_t> used;
  // Noted numbers are given out in a round of their own, so that no thing without one takes a
  // number that belongs to a later thing. 0 marks those that still need one.
  for (auto& thing : things) {
    const auto known = noted.find(TextKey(thing.name));
    thing.number = known == noted.end() ? int16_t(0) : known->second;
    used.insert(thing.number);
  }
  for (auto& thing : things) {
    if (thing.number != 0) continue;
    const auto known = stored.find(TextKey(thing.name));
    // insert tells whether the number is free and takes it in one step. If a thing has the name of
    // stored number 3, but 3 went to a noted thing, it gets the next one above last: 8 when last
    // is 7.
    const bool isFree = known != stored.end() && used.insert(known->second).second;
    thing.number = isFree ? known->second : ++last;
  }
}

}  // namespace

void NoteNumbersOfText(Store& store, DatabaseResources& wanted,
                       const std::map<int16_t, int16_t>& choices) {
  std::string names;
  for (const NumberedKind& kind : kNumberedKinds)
    for (const NamedEntry& entry : ReadEntries(wanted, kind.list)) names += LineOf(kind, entry);
  store.SetMeta(kNamesOfText, names);
  for (const NamedEntry& list : ReadEntries(wanted, kChoiceLists)) {
    const auto number = choices.find(list.id);
    store.SetMeta(NoteOfChoices(list.name).c_str(),
                  std::to_string(number == choices.end() ? list.id : number->second));
  }
}

bool WasInText(Store& store, const NumberedKind& kind, const NamedEntry& entry) {
  // The line break at the end keeps a name from matching a longer one that begins with it.
  return store.Meta(kNamesOfText).find(LineOf(kind, entry)) != std::string::npos;
}

int16_t NumberOfChoices(Store& store, const std::string& nameInText) {
  return int16_t(std::stoi(store.Meta(NoteOfChoices(nameInText).c_str(), "0")));
}

void UseKnownNumbers(Store& store, DatabaseText& text) {
  UseNumbersOf(store, kStyleKind, text.styles);
  UseNumbersOf(store, kTipKind, text.tips);
}

}  // namespace zv::server
