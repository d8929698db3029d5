// Printing labels for the records of a selection.
#pragma once

#include <cstdint>
#include <optional>

#include "labels/label.h"

namespace zv {

constexpr char kDesignLabels[] = ":::";  // in place of a document: the user makes the label

struct LabelRequest {
  bool withoutDialogs = false;
  bool keepSettings = false;  // the next printing of the process keeps them, too
  // A path; empty: the user chooses one. None: the table's output form is printed in cells, as many
  // beside each other as fit.
  std::optional<PStr<255>> document;
};
// Ends with the OK code 1 when all was printed, else 0. One that is missing opens the editor.
void PrintLabels(int16_t table, const LabelRequest& request);

void InstallLabels();

}  // namespace zv
