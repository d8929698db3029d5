// What a label prints of records, and what the editor shows in its place.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "data/records/selection_arrays.h"
#include "labels/label.h"
#include "toolbox/core/typed_value.h"

namespace zv {

// "[People]Name+[People]Phone"; fields that begin a line stand behind a line end.
std::string NameLabelFields(const std::vector<LabelFieldRef>& fields);

// `format` is the pattern of a number, or the number of a format for dates and times. Empty for
// what has no text.
std::string FormatLabelValue(const TypedValue& value, PView format);

// The texts of an element's fields, in their lines. An empty value that ends a line leaves no empty
// line behind.
std::string JoinLabelValues(const std::vector<LabelFieldRef>& fields,
                            const std::vector<std::string>& texts);

// A field that the structure doesn't have any more, or has as a subtable, isn't one.
bool IsLabelField(const LabelFieldRef& field);
int16_t TypeOfLabelField(const LabelFieldRef& field);  // of one that is there
// Whether records of the table lead to its value. Else it shows what a method has loaded.
bool IsRelatedLabelField(const LabelFieldRef& field, int16_t table);

// The values of a selection for the elements of a label. Where it can it asks the server for those
// of thousands of records at once, and no record is loaded.
class LabelValues {
 public:
  LabelValues(const Label& label, int16_t table);

  // For values that don't come that way, such as pictures: the caller loads the records, too.
  bool NeedsRecords() const { return fNeedsRecords; }
  // The record at a position of the selection, and how many of them there are in all. False: it is
  // gone, or its values didn't come, which has been reported.
  bool MoveTo(int32_t position, int32_t count);

  std::string GetText(const LabelElement& element) const;
  // Of an element whose first field is one. Null: it is empty.
  LabelPicture GetPicture(const LabelElement& element) const;
  static bool ShowsPicture(const LabelElement& element);

 private:
  struct Column {
    int16_t table, field;
    int32_t entry;  // in fColumns; below 0: the value is that of the current record
  };

  bool Fetch(int32_t first, int32_t count);
  std::string TextOf(const LabelFieldRef& field, PView format) const;

  const int16_t fTable;
  std::vector<Column> fSources;  // that the user may see
  bool fNeedsRecords = false;
  std::unique_ptr<ACVCritArray> fColumns;
  int32_t fFirst = 0, fCount = 0, fRow = 0;  // positions that they hold; from 1
};

}  // namespace zv
