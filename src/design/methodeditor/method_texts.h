// What the method editor tells its user.
#pragma once

#include <cstdint>
#include <string>

#include "toolbox/core/indexed_strings.h"

namespace zv {

// Names the places of the editor's texts in one indexed list, from which TextOf fetches them.
constexpr int16_t kMethodTexts = 311;
// The values are places in that list, so both change together; 12 to 14 belong to the texts behind
// kRunHereText.
enum MethodText : int16_t {
  kReadOnlyText = 1,
  kIsGoneText = 2,
  kTooLongText = 3,
  kNoServiceNameText = 5,
  kStoreDeletedText = 6,
  kWriteOverText = 7,
  kStoreAsNewText = 8,
  kRescuedName = 9,
  kIsBusyText = 10,
  kRunHereText = 11,  // and the three behind it
  kEmptyClipboardText = 15,
  kTooManyLinesText = 16,
  kIsBackText = 17,
  kIsNewText = 18,
  kCloseUnsavedText = 19,
  kQuitUnsavedText = 20,
  kTextFileText = 21,
  kStoredFileText = 22,
  kIsFreeText = 23,
  kIsFlowchartText = 24,
  kWaitsText = 25,
};
// Makes a string of its own, independent of the one fetched.
inline std::string TextOf(MethodText text) {
  return std::string(GetIndexedString(kMethodTexts, text).View());
}

}  // namespace zv
