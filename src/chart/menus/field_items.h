// Fields and formulas in pages: what the menu Fields does.
#pragma once

#include "chart/menus/page_state.h"

namespace zv {

bool HasFieldReferences(const PageState& state);  // in what is selected
bool HasFields(const PageState& state);           // the same, with pictures of records
bool HasSelectedText(const PageState& state);     // that can be the name of a value

// Into the text that is written, else as an object of its own in the middle of the view.
void InsertField(ChartArea& area);
void ChooseFieldFormat(ChartArea& area);
void TurnTextIntoValue(ChartArea& area);
void TurnValuesIntoText(ChartArea& area);
void ToggleFieldNames(ChartArea& area);

// The same for methods. 0 or the number of an error in 'STR#' 14521.
int16_t InsertFieldIntoText(ChartArea& area, int16_t table, int16_t field);
int16_t MakeFieldObject(ChartArea& area, int16_t table, int16_t field, ChartObject& object);

}  // namespace zv
