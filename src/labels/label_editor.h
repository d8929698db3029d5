// The dialog in which users design a label and its sheet.
#pragma once

#include <cstdint>

#include "labels/label.h"

namespace zv {

// Changes the label. True: it is to be printed now; false: the user has cancelled, and it is as he
// left it.
bool RunLabelEditor(int16_t table, Label& label);
void InstallLabelEditor();

double PointsToLabelUnit(double points, LabelUnit unit);   // cut to what can be read
int16_t LabelUnitToPoints(double length, LabelUnit unit);  // the nearest one

}  // namespace zv
