#include "forms/runtime/userenv/field_masks.h"

#include <algorithm>
#include <cctype>
#include <optional>
#include <utility>

#include "data/records/form_settings.h"
#include "data/records/query_run.h"
#include "forms/model/runtime/form_loader.h"

namespace zv {
namespace {

// Other signs in the place of those of the mask are as good. A letter or digit there is none: a
// number may be longer than the mask.
bool IsAsShown(std::string_view text, std::string_view filled, const EntryMask& mask) {
  std::string shown = mask.GetTemplate();
  mask.Fill(shown, filled);
  return std::ranges::equal(text, shown, [](char own, char other) {
    return own == other || !std::isalnum(static_cast<uint8_t>(own));
  });
}

// What the template has in front of the first place: "+49 ".
std::string_view BeginningOf(const EntryMask& mask) {
  std::string filled = mask.GetTemplate();
  return std::string_view(mask.GetTemplate()).substr(0, static_cast<size_t>(mask.Fill(filled, {})));
}

// Nothing: the text has no signs of a mask.
std::optional<QueryCriterion> WithoutSigns(const QueryCriterion& typed, TableDefinition table) {
  const FieldPlace place = ResolveFieldToken(FieldOfCriterion(typed), table);
  if (!place || place.definition.Field(place.field).type != kAlphaField) return {};
  const std::string text = GetQueryValueText(typed),
                    dropped = DropMaskSigns(text, FindFieldMask(place));
  if (dropped == text) return {};
  QueryCriterion bare = typed;
  bare.SetText(dropped);
  return bare;
}

bool LooksForText(const QueryLine& line) {
  return line.comparison == kIsEqual || line.comparison == kContains;
}
bool IsAndLine(const QueryCriterion& criterion) {
  return criterion.line.conjunction == kFirstLine || criterion.line.conjunction == kAndLine;
}

// How a line with the other text follows that one. Nothing: there is no room for two, as each line
// is combined with all that those before it have found.
std::optional<QueryConjunction> JoinOfOther(const QueryCriterion& typed) {
  const QueryLine& line = typed.line;
  if (LooksForText(line)) {
    if (line.conjunction == kAndLine) return {};
    return line.conjunction == kExceptLine ? kExceptLine : kOrLine;
  }
  const bool excludesText = line.comparison == kIsNotEqual || line.comparison == kContainsNot;
  return excludesText && IsAndLine(typed) ? std::optional(kAndLine) : std::nullopt;
}

}  // namespace

EntryMask FindFieldMask(const FieldPlace& place) {
  const TableFormSettings* settings = GetTableStructureRecord(place.definition);
  if (!settings || settings->inputForm.form == 0) return {};
  const auto form = LoadFormDefinition(settings->inputForm.form, FormSource::kStructure).form;
  if (!form) return {};
  const int16_t table = place.definition->number;
  for (const FormPart& part : form->parts) {
    for (const auto& record : part) {
      const FieldObjectRecord* field = AsFieldRecord(record.get());
      if (!field || !field->entry || field->field != place.field) continue;
      if (field->table == 0 || field->table == table) return EntryMask(field->entry->filter);
    }
  }
  return {};
}

std::string DropMaskSigns(std::string_view text, const EntryMask& mask) {
  if (!mask.IsTemplate()) return std::string(text);
  const std::string filled = mask.ReadFilledPlaces(text);
  if (IsAsShown(text, filled, mask)) return filled;
  const std::string_view beginning = BeginningOf(mask);
  std::string dropped(text.substr(text.starts_with(beginning) ? beginning.size() : 0));
  const std::bitset<256> kept = mask.GetFirstCharacterSet();
  std::erase_if(dropped, [&](char c) {
    return !kept[static_cast<uint8_t>(c)] && mask.GetTemplate().find(c) != std::string::npos;
  });
  const bool saysNothing = dropped.find_first_not_of('@') == dropped.npos;
  return saysNothing ? std::string(text) : dropped;
}

void AddTextsWithoutSigns(std::vector<QueryCriterion>& criteria, TableDefinition table) {
  std::vector<QueryCriterion> all;
  for (QueryCriterion& typed : criteria) {
    std::optional<QueryCriterion> bare = WithoutSigns(typed, table);
    auto place = all.end();
    if (bare && !all.empty() && LooksForText(typed.line) && IsAndLine(typed) &&
        std::ranges::all_of(all, IsAndLine)) {  // in front there is room for two
      std::swap(typed.line.conjunction, all.front().line.conjunction);
      place = all.begin();
    }
    if (const auto join = bare ? JoinOfOther(typed) : std::nullopt) {
      bare->line.conjunction = *join;
      all.insert(place, {typed, *bare});
    } else {
      all.push_back(bare ? *bare : typed);
    }
  }
  criteria = std::move(all);
}

}  // namespace zv
