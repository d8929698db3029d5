// A menu of fields, for the text that is written.
#pragma once

namespace zv {

class ChartArea;

// Of the form's table, or of all tables. The chosen one comes to the place of the caret.
void ChooseFieldForText(ChartArea& area, bool ofAllTables);

}  // namespace zv
