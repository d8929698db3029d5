// What can be done with a report in the designer, by numbers that methods, menus and bars share. It
// works on the selection of the area, whether a form shows it or not.
//
//   500 to 513    style, alignment, statistics      2600 to 2611  columns and lines
//   1000 to 1005  font, size, colours               3002, 3003    order of the columns
//   2000 to 2008  document, pages, printing         3006          fixed width
//   2300 to 2399  size of the font                  2500 to 2504  output
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "report/report_area.h"

namespace zv {

// The resources of the designer's bars and keys; the bars have the numbers behind it.
constexpr int16_t kReportBars = 14900;

enum QRCommand : int32_t {
  kQRBold = 500,
  kQRItalic = 501,
  kQRUnderline = 502,
  kQRLeftAligned = 503,
  kQRCentred = 504,
  kQRRightAligned = 505,
  kQRSumCommand = 506,
  kQRAverageCommand = 507,
  kQRMinimumCommand = 508,
  kQRMaximumCommand = 509,
  kQRCountCommand = 510,
  kQRPlain = 511,
  kQRAlignedByValue = 512,
  kQRDeviationCommand = 513,
  kQRFontCommand = 1000,
  kQRSizeCommand = 1001,
  kQRTextColour = 1002,
  kQRGround = 1003,
  kQRSecondGround = 1005,
  kQRNew = 2000,
  kQROpen = 2001,
  kQRSave = 2002,
  kQRSaveAs = 2003,
  kQRRevert = 2004,
  kQRPageTexts = 2005,
  kQRPageSetup = 2006,
  kQRPreview = 2007,
  kQRRun = 2008,
  kQRFirstSize = 2300,
  kQRLastSize = 2399,
  kQRFirstOutput = 2500,
  kQRLastOutput = 2504,
  kQRInsertFormula = 2600,
  kQRDeleteColumns = 2601,
  kQRHideColumns = 2602,
  kQREditFormula = 2603,
  kQRRepeatValues = 2604,
  kQRAutomaticWidth = 2605,
  kQRFormatCommand = 2606,
  kQRHideLines = 2607,
  kQRAddFormula = 2608,
  kQRBorders = 2609,
  kQRGroupSpacing = 2610,
  kQRLooks = 2611,
  kQRMoveLeft = 3002,
  kQRMoveRight = 3003,
  kQRFixedWidth = 3006,
};

// That menus and bars offer.
constexpr int16_t kQRFontSizes[] = {8, 9, 10, 11, 12, 14, 16, 18, 24, 36};

// All of them in the order of their names, for those who show them. Sizes have a command each
// besides, and share the name of kQRSizeCommand.
const std::vector<int32_t>& ReportCommands();
std::string ReportCommandName(int32_t command);  // empty: it has none

struct QRCommandState {
  bool isEnabled = false;
  int32_t value = 0;     // of a switch: 1 while it is on
  std::string text;      // of the font, its size, the format
  bool isMixed = false;  // the selected cells differ, and this is what the first one has
};
QRCommandState GetReportCommand(const QRArea& area, int32_t command);
// Of cross tables each cell belongs to one of the three sources, which have formulas and formats.
// Null: nothing with a source is selected.
const QRColumn* GetSelectedSource(const QRArea& area);

// Without a value a switch is turned. False: there is no such command, or it can't be done now.
// Methods can do also what is taken away from users, who go by GetReportCommand.
struct QRCommandValue {
  std::optional<int32_t> number;
  std::string text;
};
bool DoReportCommand(QRArea& area, int32_t command, const QRCommandValue& value = {});

// --- Places in the grid, whose column and row 0 are names ---

int QRLineOfRow(const CQR_Document& report, int32_t row);  // QRLineCode; 0: the sources
int32_t QRCountGridRows(const CQR_Document& report);
// Of the selected cells, from the first one.
std::vector<QRLook*> QRSelectedLooks(QRArea& area);

}  // namespace zv
