// Which windows are in front, of those that the user sees.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

// Each answers the front-most visible one; null: there is none.
WindowRef GetFrontDocumentWindow();         // or dialog, of any process; not collapsed
WindowRef GetFrontVisibleWindow();          // any but the tool bar
WindowRef GetFrontUserWindow();             // a document, a dialog, or one that is marked as such
WindowRef GetFrontWindowOfProcess();        // of the running process, or a document or dialog
WindowRef GetFrontProcessDocumentWindow();  // a document or dialog of the running process

// What tells how far the running process is lies in front of its dialog then, else it is a palette.
bool IsProcessInDialog();

constexpr intptr_t kUserWindowMark = -1111;  // the reference constant of such a window

}  // namespace zv
