/*
 * Keeps named help texts in two kinds of stored resource: one list of names and ids, and a text
 * for each id. A lookup goes from the name through the list to an id, and from there to the text,
 * which may itself point to an item of an indexed string list. Changes run inside
 * ChangeStoredTable, so that the name check, the text and the list entry belong to one step.
 */
#include "data/assets/help_tips.h"

#include <algorithm>
#include <charconv>
#include <span>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/pseudores/pseudo_res_store.h"
#include "data/pseudores/stored_table.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// In the list 'LiHe' 0; the text is the 'HEZv' of the id.
struct TipEntry {
  PStr<15> name;
  be16 id;
};
static_assert(sizeof(TipEntry) == 18);

// The span looks straight into the string: writing to an entry changes the list, and a string that
// grows makes the span invalid. Bytes behind the last whole entry are left out, so 40 bytes give 2
// entries.
std::span<TipEntry> EntriesIn(std::string& list) {
  return {reinterpret_cast<TipEntry*>(list.data()), list.size() / sizeof(TipEntry)};
}

template <class Entries>
auto FindByName(const Entries& entries, PView name) {
  return std::ranges::find_if(
      entries, [name](const auto& tip) { return AreTextsEqual(PView(tip.name), name); });
}

// Text that doesn't start with a number, or a number too large for 16 bits, gives 0, because
// from_chars then leaves the start value alone.
int16_t NumberIn(std::string_view digits) {
  int16_t number = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  return number;
}

}  // namespace

std::vector<HelpTip> ListHelpTips() {
  std::vector<HelpTip> tips;
  const Handle list = gStructure.GetResource(kTipsType, 0);
  std::string entries(list ? BytesOfHandle(list) : std::string_view());
  for (const TipEntry& entry : EntriesIn(entries)) tips.push_back({entry.name, entry.id});
  return tips;
}

int16_t FindHelpTip(PView name) {
  const std::vector<HelpTip> tips = ListHelpTips();
  const auto found = FindByName(tips, name);
  return found == tips.end() ? int16_t{0} : found->id;
}

std::string GetStoredHelpTip(int16_t id) {
  constexpr std::string_view kNothing("\0\0", 2);  // as the server keeps it
  const Handle text = id == 0 ? nullptr : gStructure.GetResource(kTipType, id);
  const std::string_view bytes = text ? BytesOfHandle(text) : std::string_view();
  return std::string(bytes == kNothing ? std::string_view() : bytes);
}

PStr<255> GetHelpTipText(int16_t id) {
  const std::string text = GetStoredHelpTip(id);
  const TextId reference = ParseHelpTipStringRef(text);
  return reference ? GetIndexedString(reference) : PStr<255>(text);
}

TextId ParseHelpTipStringRef(std::string_view text) {
  // ":15000,3" has its comma at 6, which gives 15000 and 3. Without a colon in front, or with
  // nothing behind the comma, it is plain text.
  const size_t comma = text.find(',');
  if (!text.starts_with(':') || comma == text.npos || comma + 1 == text.size()) return {};
  return {NumberIn(text.substr(1, comma - 1)), NumberIn(text.substr(comma + 1))};
}

TextId GetHelpTipStringRef(int16_t id) { return ParseHelpTipStringRef(GetStoredHelpTip(id)); }

OSErr StoreHelpTip(HelpTip& tip, std::string_view text) {
  return ChangeStoredTable(kTipsType, 0, [&](std::string& list) {
    const auto taken = FindByName(EntriesIn(list), tip.name);
    // An entry with the same id is the tip itself, which may keep its name.
    if (taken != EntriesIn(list).end() && taken->id != tip.id) return kErrExists;
    const bool isNew = tip.id == 0;
    if (isNew) tip.id = UniquePseudoResID(kTipType);
    // The text is stored before the list is touched, so a failure here leaves no entry without a
    // text.
    if (tip.id == 0 || !PutPseudoResource(text, kTipType, tip.id))
      return PseudoResError() != 0 ? PseudoResError() : kErrReadOnly;
    if (isNew) {
      const TipEntry entry{tip.name, be16(tip.id)};
      list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
    } else {
      for (TipEntry& entry : EntriesIn(list))
        if (entry.id == tip.id) entry.name = tip.name;
    }
    return OSErr{0};
  });
}

int16_t FindOrAddHelpTip(PView name, std::string_view text) {
  if (const int16_t known = FindHelpTip(name)) return known;
  HelpTip tip{.name = PStr<15>(name)};
  return StoreHelpTip(tip, text) == 0 ? tip.id : int16_t{0};
}

}  // namespace zv
