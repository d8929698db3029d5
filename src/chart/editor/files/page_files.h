// Pages as files: documents of type 'CTDC', and pictures that other programs show.
#pragma once

#include <cstdint>
#include <string_view>

#include "chart/document/chart_document.h"
#include "lang/interp/process/document_choice.h"

namespace zv {

class ChartArea;

// All answer 0, the number of an error in 'STR#' 14521, or one of the file system. On an error the
// page, and the file, are as they were.
constexpr int16_t kPageCancelled = 20;

bool IsPageFile(const ChosenDocument& file);  // and no picture
// From now on the page is saved there. One that is kept elsewhere has only a copy there:
// `isToBeStored` when it differs from what is kept.
void TakePageFile(ChartArea& area, const ChosenDocument& file, bool isToBeStored);

int16_t ReadPageFile(ChartDocument& document, const ChosenDocument& file);
// A picture, or the objects of a page, beside what is there.
int16_t InsertPageFile(ChartDocument& document, const ChosenDocument& file);
int16_t WritePageFile(ChartDocument& document, const ChosenDocument& file);  // without editions
// The same, and takes the file. Editions belong to one page, so a copy publishes none.
int16_t SaveInPageFile(ChartArea& area, const ChosenDocument& file);
// With the objects in it, so that they can be changed again here.
int16_t WritePictureFile(const ChartObjectList& objects, const ChosenDocument& file);
// As other programs read it. `format`: a file type, such as 'PNGf'.
int16_t WriteImageFile(const ChartObjectList& objects, const ChosenDocument& file,
                       OSType format = "PNGf"_4);

// --- What the user asks for. He hears of errors. ---

// Both ask first whether changes are to be kept. Pages that are kept elsewhere have Undo for that.
bool OpenPage(ChartArea& area);
void EmptyPage(ChartArea& area);
bool InsertIntoPage(ChartArea& area);
bool SavePage(ChartArea& area);  // where it is kept; asks for a file if it has none
bool SavePageAs(ChartArea& area);
void ShareEditions(ChartDocument& document);  // of a page that has been saved
bool ExportPage(ChartArea& area, bool onlySelection);
// False: he wants to go on with the page, or the process has to end. One that is kept in a record
// isn't asked for.
enum class PageWindow : bool { kMayStay, kCloses };
bool AskToKeepPage(ChartArea& area, PageWindow window = PageWindow::kMayStay);

PStr<255> TextOfPageError(int16_t error);
void ShowPageError(int16_t error);

}  // namespace zv
