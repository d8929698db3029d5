// Dialogs in which the user chooses fields, formats and records for a page.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "chart/drawing/chart_settings.h"

namespace zv {

struct ChosenField {
  int16_t table = 0, field = 0;
};
std::optional<ChosenField> RunChooseFieldDialog(int16_t table, bool withPictures);

// False: cancelled.
bool RunFieldFormatDialog(ValueFormat& format);

// Names of editions. Empty: cancelled.
// `asChart`: whether its values are to be shown as a chart of their own. Null: it is published.
std::string RunEditionNameDialog(bool* asChart = nullptr);
std::string RunEditionDialog(const std::vector<std::string>& names);

// The table whose selection is to be used; the user may search and sort it. 0: cancelled.
int16_t RunRecordsDialog(int16_t table);

}  // namespace zv
