#include "forms/runtime/userenv/field_masks.h"

#include <algorithm>
#include <cctype>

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
  std::string dropped(text);
  if (!mask.IsTemplate()) return dropped;
  const std::string filled = mask.ReadFilledPlaces(text);
  if (IsAsShown(text, filled, mask)) return filled;
  const std::bitset<256> kept = mask.GetFirstCharacterSet();
  std::erase_if(dropped, [&](char c) {
    return !kept[static_cast<uint8_t>(c)] && mask.GetTemplate().find(c) != std::string::npos;
  });
  return dropped;
}

void TakeMaskSignsOut(QueryCriterion& criterion, TableDefinition table) {
  const FieldPlace place = ResolveFieldToken(FieldOfCriterion(criterion), table);
  if (!place || place.definition.Field(place.field).type != kAlphaField) return;
  criterion.SetText(DropMaskSigns(GetQueryValueText(criterion), FindFieldMask(place)));
}

}  // namespace zv
