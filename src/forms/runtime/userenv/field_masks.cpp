#include "forms/runtime/userenv/field_masks.h"

#include "data/records/form_settings.h"
#include "forms/model/runtime/form_loader.h"

namespace zv {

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
  if (text.size() == mask.GetTemplate().size()) return mask.ReadFilledPlaces(text);
  const std::bitset<256> kept = mask.GetFirstCharacterSet();
  std::erase_if(dropped, [&](char c) {
    return !kept[static_cast<uint8_t>(c)] && mask.GetTemplate().find(c) != std::string::npos;
  });
  return dropped;
}

}  // namespace zv
