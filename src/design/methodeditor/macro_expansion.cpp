/*
 * Turns a macro into the text that goes into a method, and inserts that text. ExpandMacro fills in
 * the pieces in front of the macro's code and those behind it, runs the code between the two and
 * joins the three parts, while it keeps track of where the caret goes. InsertMacroResult then puts
 * the text in place of a range or of the whole method.
 */
#include "design/methodeditor/macro_expansion.h"

#include <algorithm>

#include "design/methodeditor/caret_moves.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/macro_code.h"
#include "design/methodeditor/shared_texts.h"
#include "lang/tokens/text_escapes.h"
#include "platform/files/date_time.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/value_text.h"
#include "toolbox/system/host/machine_info.h"

namespace zv {
namespace {

// Holds a reference and a view, so it must not outlive the call of ExpandMacro that makes it.
struct Source {
  const ME_Document& document;
  const PView method;
};

std::string SystemClipboard(const ZvFieldReference& home) {
  std::string lines = GetCodeOfClipboard(home);
  std::ranges::replace(lines, '\n', '\r');
  return lines;
}

// Parts that are written into `text` leave the switch and are returned at its end, the others
// return at once.
std::string ValueOf(const MacroPiece& piece, const Source& source) {
  PStr<255> text;
  DateTimeRec now;
  GetTime(&now);
  switch (piece.part) {
    case MacroPart::kText: return piece.text;
    case MacroPart::kSelection:
      return source.document.GetText(
          WithoutLineEnd(source.document, source.document.GetSelection()));
    case MacroPart::kCaret: return {};
    case MacroPart::kUser: {
      VText name;
      VEngine::GetCurrentUserName(name);
      return std::string(ByteView(name));
    }
    case MacroPart::kLogin: GetSystemInfoString(kLoginName, text); break;
    case MacroPart::kDate: FormatDate({now.day, now.month, now.year}, text, piece.number); break;
    case MacroPart::kTime:
      // Seconds since midnight: 01:02:03 gives (1 * 60 + 2) * 60 + 3 = 3723.
      FormatTime((now.hour * 60 + now.minute) * 60 + now.second, text, piece.number);
      break;
    case MacroPart::kMethodName: return std::string(source.method);
    case MacroPart::kClipboard:
      // Numbered clipboards count from 1 in a macro and from 0 here.
      return piece.number == 0 ? SystemClipboard(source.document.Home())
                               : GetNumberedClipboard(piece.number - 1).For(source.document.Home());
  }
  return std::string(text.View());
}

// A caret mark adds no characters but notes how long the text is so far. With several marks the
// last one counts.
void Append(const MacroText& pieces, const Source& source, MacroResult& result) {
  for (const MacroPiece& piece : pieces) {
    if (piece.part == MacroPart::kCaret) result.caret = result.text.size();
    result.text += ValueOf(piece, source);
  }
}

// Whether the last line of the code ends inside a text.
bool IsInsideText(std::string_view code) {
  bool isInside = false;
  // Without a return rfind answers npos, and npos + 1 is 0: the search starts at the beginning.
  for (size_t i = code.rfind('\r') + 1; i < code.size(); ++i) {
    if (isInside && code[i] == '\\')
      ++i;
    else if (code[i] == '"')
      isInside = !isInside;
  }
  return isInside;
}

// What is filled in stays a text there, whatever it holds.
std::string CodeOf(const MacroText& pieces, const Source& source) {
  std::string code;
  for (const MacroPiece& piece : pieces) {
    const std::string value = ValueOf(piece, source);
    // The macro's own text is code and goes in as it is. A value gets quotes of its own unless the
    // code so far has left one open: x+1 becomes "x+1" behind an assignment, but just its escaped
    // characters behind an opening quote.
    if (piece.part == MacroPart::kText)
      code += value;
    else
      code += IsInsideText(code) ? EscapedText(value) : '"' + EscapedText(value) + '"';
  }
  return code;
}

}  // namespace

std::optional<MacroResult> ExpandMacro(const ME_Macro& macro, const ME_Document& document,
                                       PView method) {
  constexpr int16_t kReplaceMethod = 3, kReplaceMethodByBlob = 4;
  const Source source{document, method};
  MacroResult result;
  Append(macro.before, source, result);
  if (macro.hasCode) {
    MacroResult behind;  // the code may close the method
    Append(macro.behind, source, behind);
    const TextRange selection = WithoutLineEnd(document, document.GetSelection());
    MacroCodeResult computed = RunMacroCode(CodeOf(macro.code, source), document.GetText(selection),
                                            document.GetText(document.All()));
    if (computed.action == 0) return std::nullopt;
    result.replacesMethod =
        computed.action == kReplaceMethod || computed.action == kReplaceMethodByBlob;
    // Places are relative to their own part, so the length of what stands in front is added. With
    // "ab" before and a mark at 1 in the computed text the caret goes to 3. A mark behind the code
    // wins over one in the computed text, and that one over a mark in front.
    const size_t caret = TakeCaretMark(computed.text);
    if (caret != computed.text.npos) result.caret = result.text.size() + caret;
    result.text += computed.text;
    if (behind.caret != behind.text.npos) result.caret = result.text.size() + behind.caret;
    result.text += behind.text;
  }
  // An empty text is still a result when it replaces the method: it empties it.
  if (result.text.empty() && !result.replacesMethod) return std::nullopt;
  return result;
}

void InsertMacroResult(ME_Document& document, const TextRange& range, const MacroResult& result) {
  // The end of a line that is selected as a whole stays behind what comes in its place.
  const TextRange replaced =
      result.replacesMethod ? document.All() : WithoutLineEnd(document, range);
  InsertText(document, replaced, result.text, "Macro", result.caret);
}

}  // namespace zv
