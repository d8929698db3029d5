/*
 * Holds copied code in memory: numbered clipboards, a history with the newest first, and a
 * companion to the system's clipboard. PutCodeOnClipboard fills both that clipboard and its
 * companion. GetCodeOfClipboard uses the companion while the texts still match, and otherwise
 * returns what another program or copy put there.
 */
#include "design/methodeditor/shared_texts.h"

#include <algorithm>
#include <array>

#include "lang/tokens/method_line.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

std::array<CopiedCode, kNumberedClipboards> gClipboards;
std::vector<CopiedCode> gCopied;

CopiedCode gOnClipboard;  // as long as that holds the same text

bool IsClipboard(int32_t number) { return number >= 0 && number < kNumberedClipboards; }

// One line of 40 characters.
std::string ShortenForMenu(std::string_view text) {
  constexpr size_t kMost = 40;
  std::string line;
  for (const char c : text) {
    // One character beyond the limit is enough to know that the text must be cut. A line end
    // counts as the four characters put in its place.
    if (line.size() > kMost) break;
    c == '\r' ? line += " \\n " : line += c;
  }
  return line.size() > kMost ? line.substr(0, kMost) + "..." : line;
}

}  // namespace

const std::string& CopiedCode::For(const ZvFieldReference& otherHome) const {
  return named.empty() || DefinitionOfHome(home) == DefinitionOfHome(otherHome) ? text : named;
}

CopiedCode GetNumberedClipboard(int32_t number) {
  return IsClipboard(number) ? gClipboards[static_cast<size_t>(number)] : CopiedCode();
}

void SetNumberedClipboard(int32_t number, const CopiedCode& code) {
  if (IsClipboard(number)) gClipboards[static_cast<size_t>(number)] = code;
}

void PushCopyHistory(const CopiedCode& code) {
  constexpr size_t kMost = 10;
  const auto isSame = [&](const CopiedCode& other) {
    return other.text == code.text && other.named == code.named;
  };
  // The home isn't compared, so equal code from another table counts as the same and the older
  // entry keeps its own.
  if (code.text.empty() || std::ranges::any_of(gCopied, isSame)) return;
  gCopied.insert(gCopied.begin(), code);
  if (gCopied.size() > kMost) gCopied.pop_back();
}

std::vector<KeptText> ListKeptTexts() {
  std::vector<KeptText> texts;
  for (const CopiedCode& code : gCopied) texts.push_back({ShortenForMenu(code.text), code});
  // Titles count from 1, so clipboard 0 is offered as "1:".
  for (int32_t number = 0; number < kNumberedClipboards; ++number)
    if (const CopiedCode code = GetNumberedClipboard(number); !code.text.empty())
      texts.push_back({std::to_string(number + 1) + ":  " + ShortenForMenu(code.text), code});
  return texts;
}

void PutCodeOnClipboard(const CopiedCode& code, const VString& plain) {
  ClearClipboard();
  PutClipboardText(plain);
  gOnClipboard = code;
  // Takes the text just put there, because GetCodeOfClipboard compares with it to see whether the
  // clipboard is still ours.
  gOnClipboard.text = std::string(ByteView(plain));
}

std::string GetCodeOfClipboard(const ZvFieldReference& home) {
  VText text;
  if (!GetClipboardText(text)) return {};
  std::string code{std::string_view(ByteView(text))};
  return code == gOnClipboard.text ? gOnClipboard.For(home) : code;
}

}  // namespace zv
