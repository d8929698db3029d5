/*
 * Picks the number of the style element for a field, from the kind of form and what the field is,
 * and turns element numbers of entry forms into those of other kinds.
 */
#include "design/wizard/form_sample.h"

#include <algorithm>

namespace zv {
namespace {

// By kind; the first one that the set has. Fields of other tables come after what they are.
struct FieldElements {
  int16_t boolean, unique, mandatory, readOnly, related, usual;
};
// The first row is for single records, the second for lists; IsList() is the index. The zeros in
// the paper table are never read, since ElementOfField returns early on paper.
constexpr FieldElements kElements[] = {{35, 31, 27, 23, 13, 1}, {37, 33, 29, 25, 15, 3}};
constexpr FieldElements kPaperElements[] = {{0, 0, 0, 0, 17, 5}, {0, 0, 0, 0, 19, 7}};

}  // namespace

int16_t ElementOfField(const AFormSample& sample, TableDefinition formTable, ChosenField field) {
  const FieldElements& elements =
      (sample.IsOnPaper() ? kPaperElements : kElements)[sample.IsList()];
  const bool isRelated = field.table != 0;
  if (sample.IsOnPaper()) return isRelated ? elements.related : elements.usual;
  const FieldPlace place = PlaceOfChosenField(formTable, field);
  if (!place) return elements.usual;

  const FieldRecord& record = place.definition.Field(place.field);
  const auto has = [&](uint8_t attributes) {
    // All the given attributes have to be set. Subtables have none here and so count as not
    // enterable.
    return !record.IsSubtable() && (record.attributes & attributes) == attributes;
  };
  const bool isEnterable = has(kFieldEnterable) && (!isRelated || sample.Has(kEntersRelated));
  // The order decides: a mandatory Boolean field in an entry form gets 35, or 27 if the set has no
  // 35.
  const std::pair<bool, int16_t> candidates[] = {
      {record.type == kBooleanField, elements.boolean},
      {has(kFieldIndexed | kFieldUnique) && !IsHandleField(record.type), elements.unique},
      {has(kFieldMandatory), elements.mandatory},
      {!isEnterable, elements.readOnly},
      {isRelated, elements.related}};
  for (const auto& [applies, element] : candidates)
    if (applies && sample.styles.Has(element)) return element;
  return elements.usual;
}

int16_t ElementOfKind(const AFormSample& sample, StyleElementNumber element) {
  // The four kinds have numbers in a row, so an entry form adds 0 and a printed list 3.
  return static_cast<int16_t>(element + static_cast<int16_t>(sample.kind) - 1);
}

}  // namespace zv
