// Where the caret goes by character, word, line and text, past what is folded away.
#pragma once

#include "design/methodeditor/method_document.h"

namespace zv {

enum class CaretUnit : uint8_t { kCharacter, kWord };
enum class CaretWay : int8_t { kBack = -1, kForward = 1 };

// The place itself: the text has ended.
TextPlace PlaceBeside(const ME_Document& document, TextPlace place, CaretWay way, CaretUnit unit);
// The word around a place; empty between two signs.
TextRange WordAt(const ME_Document& document, TextPlace place);
// The whole line, with what is folded below it.
TextRange ShownLineAt(const ME_Document& document, TextPlace place);

// A range of whole lines without the end of its last one.
TextRange WithoutLineEnd(const ME_Document& document, const TextRange& range);

// What is around the selection: the text or date that it is in, then its parentheses, then the
// block of lines. Nothing: it has everything.
std::optional<TextRange> EnclosingRange(const ME_Document& document);

// Where a move begins: the end that moves, or else the side of the selection that lies there. A
// line that is selected as a whole ends with its text.
TextPlace StartOfMove(const ME_Document& document, CaretWay way, bool extends);

// These answer false when the caret is there already. `extends`: the selection grows to the place.
bool MoveCaret(ME_Document& document, CaretWay way, CaretUnit unit, bool extends);
bool MoveToEdge(ME_Document& document, CaretWay way, bool ofText, bool extends);
bool MoveTo(ME_Document& document, TextPlace place, bool extends);

}  // namespace zv
