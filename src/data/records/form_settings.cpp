/*
 * Keeps a tree of settings for each table of a process, with a node below for each subtable field,
 * at any depth. A subtable has number 0 and is found by searching these trees, and its current
 * record through that of its owner, so lookups climb until they reach a table. Change counts in
 * the trees tell views when to look again.
 */
#include "data/records/form_settings.h"

#include "data/records/record_host.h"
#include "data/structure/tables.h"

namespace zv {
namespace {

FormReference DefaultForm(TableDefinition table, int16_t position) {
  FormReference reference;
  InitFormReference(reference, table);
  if (position > 0) SetFormReferenceFromList(reference, position);
  return reference;
}

// Two for each subtable field, also of the subtables inside.
void ForEachChangeCount(TableFormSettings& settings, const auto& visit) {
  for (FieldSettings& field : settings.fields) {
    if (!field.subtable) continue;
    visit(field.listChangeCount);
    visit(field.currentChangeCount);
    ForEachChangeCount(*field.subtable, visit);
  }
}

}  // namespace

TableFormSettings::TableFormSettings(TableDefinition table) {
  if (const FormListRecord* forms = table.Forms()) {
    inputForm = DefaultForm(table, forms->inputForm);
    outputForm = DefaultForm(table, forms->outputForm);
  }
  // Builds the tree: settings made there for a subtable run this constructor again, down to the
  // innermost.
  SyncTableInfoWithDefinition(*this, table);
}

void SyncTableInfoWithDefinition(TableFormSettings& settings, TableDefinition definition) {
  settings.definition = definition;
  if (definition) settings.name = GetTableName(definition->number);
  // Entries may move or go here, so references to a FieldSettings don't outlast this. The settings
  // of a remaining subtable stay where they are, as they are held by pointer.
  settings.fields.resize(static_cast<size_t>(definition.FieldCount()));
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    std::unique_ptr<TableFormSettings>& inner = settings.Field(i).subtable;
    const TableDefinition subtable = definition.Subtable(i);
    if (!subtable) {
      inner.reset();
    } else if (inner) {
      SyncTableInfoWithDefinition(*inner, subtable);
    } else {
      inner = std::make_unique<TableFormSettings>(subtable);
    }
  }
}

// With a start, only its tree is searched, depth first and from the last field on; without one,
// the trees of the current process are gone through.
SubtablePlace FindFieldInSubtables(TableDefinition subtable, TableFormSettings* start) {
  if (start) {
    for (auto i = static_cast<int16_t>(start->fields.size()); i > 0; --i) {
      TableFormSettings* inner = start->Field(i).subtable.get();
      if (!inner) continue;
      if (inner->definition == subtable) return {start, i};
      if (const SubtablePlace place = FindFieldInSubtables(subtable, inner); place.owner)
        return place;
    }
    return {};
  }
  for (const auto& state : gRecordHost.Current().tables) {
    const SubtablePlace place = FindFieldInSubtables(subtable, state->forms.get());
    if (place.owner) return place;
  }
  return {};
}

TableFormSettings* GetTableStructureRecord(TableDefinition definition) {
  if (!definition) return nullptr;
  if (const int16_t table = definition->number) {
    const TableState* state = StateOfTable(table);
    return state ? state->forms.get() : nullptr;
  }
  const SubtablePlace place = FindFieldInSubtables(definition);
  return place.owner ? place.Settings().subtable.get() : nullptr;
}

// Calls itself through GetSubrecordsAt: for a subtable within a subtable of table 3, it first
// needs the current record of the outer subtable, and for that the one of table 3. Where one on
// the way is missing, the answer is null.
RecordBuffer* GetCurrentRecordBuffer(TableDefinition definition) {
  if (!definition) return nullptr;
  if (const int16_t table = definition->number) {
    const TableState* state = StateOfTable(table);
    return state ? state->buffer.get() : nullptr;
  }
  const SubtablePlace place = FindFieldInSubtables(definition);
  const Subrecords* subrecords = GetSubrecordsAt(place);
  return subrecords ? subrecords->current : nullptr;
}

Subrecords* GetSubrecordsAt(const SubtablePlace& place) {
  if (!place.owner) return nullptr;
  const TableDefinition owner = place.owner->definition;
  return GetSubrecordOfField(owner, GetCurrentRecordBuffer(owner), place.field);
}

void SetCurrentSubrecord(const SubtablePlace& place, RecordBuffer* subrecord) {
  Subrecords* subrecords = GetSubrecordsAt(place);
  // Only a real change counts, so setting the same subrecord again doesn't make views refresh.
  if (!subrecords || subrecords->current == subrecord) return;
  subrecords->current = subrecord;
  ++place.Settings().currentChangeCount;
}

void ResetSubtableCaches(TableDefinition definition) {
  if (TableFormSettings* settings = GetTableStructureRecord(definition))
    ForEachChangeCount(*settings, [](int32_t& count) { ++count; });
}

std::vector<int32_t> GetSubtableChangeCounts(TableFormSettings& settings) {
  std::vector<int32_t> counts;
  ForEachChangeCount(settings, [&](int32_t& count) { counts.push_back(count); });
  return counts;
}

// Relies on ForEachChangeCount going in the same order as when the counts were taken: list,
// current, then the subtables inside. With fewer counts than places, the rest stay as they are.
void SetSubtableChangeCounts(TableFormSettings& settings, const std::vector<int32_t>& counts) {
  size_t next = 0;
  ForEachChangeCount(settings, [&](int32_t& count) {
    if (next < counts.size()) count = counts[next++];
  });
}

}  // namespace zv
