// What users look for in methods. It is kept between searches, and from one method to another.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "design/methodeditor/text_search.h"
#include "lang/values/value_ops.h"

namespace zv {

struct FindState {
  std::string find, replace;
  bool isWholeWord = false, matchesCase = false;
  CaretWay way = CaretWay::kForward;
  bool canReplaceAgain = false;

  SearchPattern Pattern() const { return {find, isWholeWord, matchesCase}; }
};
inline FindState gFindState;

enum class FindAnswer : uint8_t { kCancelled, kFind, kReplaceAll };
// These ask for it. The proposal, if there is any, stands in the dialog in place of the last text.
FindAnswer AskWhatToFind(std::string_view proposal);
FindAnswer AskWhatToReplace(std::string_view proposal);

// A text array whose element 0 is the text; the others are to choose from.
OwnedValue ChoiceOfTexts(std::string_view text, std::span<const PStr<255>> history);

// These answer false when nothing is found. The search begins anew at the other end of the text.
bool FindNext(ME_Document& document, CaretWay way);
bool FindSelection(ME_Document& document, CaretWay way);
bool ReplaceNext(ME_Document& document, CaretWay way);

}  // namespace zv
