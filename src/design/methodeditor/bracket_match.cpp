#include "design/methodeditor/bracket_match.h"

#include <string_view>

#include "platform/base/clock.h"
#include "toolbox/core/preferences.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr ResType kSetting = "shpr"_4;
constexpr uint32_t kPhase = 15;  // ticks

int16_t SettingOfUser() { return static_cast<int16_t>(-GetCurrentUserId()); }

// Menus ask for it all the time.
struct {
  std::optional<int16_t> user;
  BracketMatch match = BracketMatch::kOpening;
} gMatch;

// Behind a backslash it belongs to the text.
bool IsQuote(std::string_view line, size_t at) {
  return line[at] == '"' && (at == 0 || line[at - 1] != '\\');
}

std::optional<size_t> FindOpeningQuote(std::string_view line, size_t closing) {
  std::optional<size_t> open;
  if (!IsQuote(line, closing)) return open;
  for (size_t i = 0; i < closing; ++i)
    if (IsQuote(line, i)) open = open ? std::nullopt : std::optional(i);
  return open;
}

std::optional<size_t> FindOpeningBracket(std::string_view line, size_t closing, char opener) {
  int depth = 0;
  for (size_t i = closing + 1; i > 0; --i) {
    depth += (line[i - 1] == line[closing]) - (line[i - 1] == opener);
    if (depth == 0) return i - 1;
  }
  return std::nullopt;
}

}  // namespace

BracketMatch GetBracketMatch() {
  if (gMatch.user != SettingOfUser()) {
    const int32_t stored =
        ReadPrefLong(kSetting, SettingOfUser(), static_cast<int32_t>(BracketMatch::kOpening));
    const bool isKnown = stored >= 0 && stored <= static_cast<int32_t>(BracketMatch::kWholeRange);
    gMatch = {SettingOfUser(), isKnown ? static_cast<BracketMatch>(stored) : BracketMatch::kOff};
  }
  return gMatch.match;
}

void SetBracketMatch(BracketMatch match) {
  gMatch = {SettingOfUser(), match};
  WritePrefLong(kSetting, SettingOfUser(), static_cast<int32_t>(match));
}

std::optional<TextPlace> FindOpeningOf(const ME_Document& document, TextPlace behind) {
  constexpr std::string_view kClosing = ")]}", kOpening = "([{";
  if (behind.column == 0) return std::nullopt;
  const std::string_view line = document.TextOf(behind.line);
  const auto closing = static_cast<size_t>(behind.column - 1);
  const size_t kind = kClosing.find(line[closing]);
  const std::optional<size_t> found = kind == kClosing.npos
                                          ? FindOpeningQuote(line, closing)
                                          : FindOpeningBracket(line, closing, kOpening[kind]);
  if (!found) return std::nullopt;
  return TextPlace{behind.line, static_cast<int32_t>(*found)};
}

void MatchFlash::Begin(const TextRange& range) {
  fRange = range;
  fPhases = 4;
  fNext = TickCount() + kPhase;
}

bool MatchFlash::Advance() {
  if (fPhases == 0 || TickCount() < fNext) return false;
  --fPhases;
  fNext = TickCount() + kPhase;
  return true;
}

}  // namespace zv
