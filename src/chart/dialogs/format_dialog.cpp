/*
 * Keeps a list of usual formats and a text for others in step, for each format that a dialog
 * edits. A pick from a list writes that format's text into its variable before ChartDialog handles
 * the hit. UpdateObjects goes the other way: from the stored text it finds the list item and
 * derives the rest of the format. Both ways count items alike: item 1 is the empty text, item 5
 * the fourth text of the table.
 */
#include "chart/dialogs/format_dialog.h"

#include "lang/interp/values/dialog_arrays.h"
#include "resources/app/startup.h"
#include "resources/charts/pages.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kFormatCount = 29;
constexpr int32_t kNoFormat = 1;  // the first item: as such values usually look

void FillFormats(VZvVariables& variables, const char* list) {
  NewNamedTextArray(variables, list);
  AppendToNamedTextArray(variables, list, kNoFormat, GetIndexedString(kUsualFormatText));
  for (int16_t i = 1; i <= kFormatCount; ++i)
    AppendToNamedTextArray(variables, list, kNoFormat + i, GetIndexedString(kChartFormatTexts[i]));
}

// 0: one that the user has thought of himself.
int32_t ItemOfFormat(const std::string& format) {
  if (format.empty()) return kNoFormat;
  int16_t place = kFormatCount;
  while (place > 0 && GetIndexedString(kChartFormatTexts[place]).View() != format) --place;
  return place > 0 ? kNoFormat + place : 0;
}

}  // namespace

void FormatDialog::InitObjects() {
  for (const FormatEntry& one : fFormats) FillFormats(*Context().variables, one.list);
  ChartDialog::InitObjects();
}

int32_t FormatDialog::HandleHit(DialogHit& hit) {
  for (const FormatEntry& one : fFormats) {
    if (!IsHitObject(one.list)) continue;
    const int32_t item = GetDialogNumVariable(Context(), one.list);
    SetDialogTextVariable(
        Context(), one.text,
        item > kNoFormat ? GetIndexedString(kChartFormatTexts[item - kNoFormat]) : PStr<255>());
  }
  return ChartDialog::HandleHit(hit);
}

void FormatDialog::UpdateObjects() {
  bool hasChanged = false;
  for (const FormatEntry& one : fFormats) {
    SetDialogNumVariable(Context(), one.list, ItemOfFormat(one.format->text));
    // The text is what counts: the rest of the format is derived from it again, and Layout runs
    // once if something differed.
    ValueFormat known = FormatFromText(one.format->text);
    hasChanged |= known != *one.format;
    *one.format = std::move(known);
  }
  if (hasChanged) Chart().Layout();
}

}  // namespace zv
