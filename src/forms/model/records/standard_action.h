// What buttons, menu items and double clicks do without a method. The numbers are stored with them.
#pragma once

#include <cstdint>

namespace zv {

enum StandardAction : uint8_t {
  kNoAction = 0,
  kCancelAction = 1,
  kAcceptAction = 2,
  kNextRecordAction = 3,  // these four accept first
  kPreviousRecordAction = 4,
  kFirstRecordAction = 5,
  kLastRecordAction = 6,
  kDeleteRecordAction = 7,
  kNextPageAction = 8,
  kPreviousPageAction = 9,
  kFirstPageAction = 10,
  kLastPageAction = 11,
  kOpenRecordAction = 12,  // the highlighted one of a list
  kDeleteHighlightedAction = 13,
  kOpenNewRecordAction = 14,  // in a row of its own, where rows are entered in place
  kTabPageAction = 15,
  kSplitterAction = 16,
  kUndoAction = 17,
  kCutAction = 18,
  kCopyAction = 19,
  kPasteAction = 20,
  kClearAction = 21,
  kSelectAllAction = 22,
  kShowClipboardAction = 23,
  kDesignEnvironmentAction = 24,
  kUserEnvironmentAction = 25,
  kApplicationModeAction = 26,
  kQuitAction = 27,
  kOpenNewRecordAction2 = 28,  // always in the input form
  kEnterRowAction = 29,
  kShowRecordAction = 30,
  kRedoAction = 31,
  kPreferencesAction = 32,
  kAddRowAction = 33,
};

}  // namespace zv
