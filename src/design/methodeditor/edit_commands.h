// What a user does to the text of a method, whichever key, menu or drop asks for it. Nothing
// happens to a method that can only be read; those that answer false may beep.
#pragma once

#include <string>
#include <string_view>

#include "design/methodeditor/caret_moves.h"
#include "design/methodeditor/shared_texts.h"

namespace zv {

// In place of the selection. One letter after the other is one step of Undo.
bool TypeText(ME_Document& document, std::string_view text);
// From the clipboard, from files and other programs: any line ends, and no control characters.
bool PasteText(ME_Document& document, std::string_view text, std::string_view name = "Paste");
// In place of a part of the method. `caret`: where it goes in the text; npos: behind it.
bool InsertText(ME_Document& document, const TextRange& range, std::string_view text,
                std::string_view name, size_t caret = std::string_view::npos);
// The selection, or the character or word beside the caret.
bool DeleteText(ME_Document& document, CaretWay way, CaretUnit unit = CaretUnit::kCharacter);
bool ClearSelection(ME_Document& document, std::string_view name = "Clear");

CopiedCode CopySelection(const ME_Document& document);
// Whole lines are indented by tabs.
std::string CopyForOtherPrograms(const ME_Document& document);

// The selected text goes, or is copied, to another place of the same method.
bool MoveSelection(ME_Document& document, TextPlace to, bool copies);

// Comments the selected lines out, or in when all of them are comments.
bool ToggleComment(ME_Document& document);
// Of a method that has another name now, in all lines. False: none calls it.
bool RenameCalls(ME_Document& document, std::string_view before, std::string_view now);
// The sides of their assignments change places.
bool SwapAssignments(ME_Document& document);

}  // namespace zv
