/*
 * Converts between numbers and texts, and cuts, searches, changes and re-cases texts for methods.
 * Each handler takes its arguments from CommandParams, works on a view or a copy of the text and
 * sets a new result; the argument itself is not changed. Places count from 1 for methods and are
 * turned into offsets from 0 inside. How characters are matched and converted depends on
 * gSettings: two-byte scripts, the sort mode and the alternate ordering. Upper and lower case go
 * either to the platform through Transliterate or to byte-by-byte conversion.
 */
#include "lang/commands/text_commands.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "lang/interp/run/command_args.h"
#include "platform/files/script_manager.h"
#include "platform/files/text_utils.h"
#include "resources/lang/text_commands.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/outside_text.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"
#include "web/server/web_process.h"

namespace zv {
namespace {

// Also the number of replacements when none is given, so it must fit in an int16_t.
constexpr size_t kLongestText = 32000;

// Numbers, dates and times as texts, and back.

PStr<255> NumberText(const CommandParams& params) {
  PStr<255> text;
  const TypedValue& number = ArgValue(params, 1);
  // Whole numbers are written from their own fields, since a real would round large ones:
  // 9007199254740993 would come out as 9007199254740992.
  if (number.type == kZvLongint)
    NumToPString(number.longint, text);
  else if (number.type == kZvInteger64)
    text = std::to_string(number.integer64);
  else
    FormatReal(ValueToReal(number), text);

  const uint8_t formatType = ArgValue(params, 2).type;
  // Only a text or string in second place is a pattern; otherwise the plain number stays. The
  // pattern is given the value as a real.
  if (formatType == kZvText || formatType == kZvString)
    FormatWithPattern(text, GetValueText80(ArgValue(params, 2)), ValueToReal(number));
  return text;
}

void NumberToText(CommandParams& params) {
  const TypedValue& value = ArgValue(params, 1);
  // Used by dates and times alone. For numbers, NumberText looks at the second argument again, as
  // a pattern.
  const int16_t format = HasArg(params, 2) ? ArgInteger(params, 2) : int16_t{1};
  PStr<255> text;
  switch (value.type) {
    case kZvDate: FormatDate(value.date, text, format); break;
    case kZvTime: FormatTime(value.time, text, format); break;
    default: text = NumberText(params);
  }
  SetResultText(params, text.View());
}

// A whole number that no real can hold.
std::optional<int64_t> LongNumberIn(PView text) {
  constexpr size_t kSureDigits = 15;
  // A real holds any whole number of fifteen digits exactly, so shorter texts need no second look.
  // 9007199254740993, which is 2^53 + 1, has sixteen digits and no exact real, so it is returned
  // as an integer.
  const auto whole = text.size() > kSureDigits ? ReadTypedInteger64(text) : std::nullopt;
  return whole && !int64::FitsReal(*whole) ? whole : std::nullopt;
}

void TextToNumber(CommandParams& params) {
  const TypedValue& value = ArgValue(params, 1);
  if (value.type == kZvBoolean) return SetResultNumber(params, value.boolean ? 1 : 0);
  const PStr<80> text = GetValueText80(value);
  // The result's type is read here before anything is written to it. If it is already longint, the
  // text is parsed as one, and the 64-bit and real ways are skipped.
  if (params.result.type == kZvLongint) return SetResultLongint(params, PStringToLong(text));
  const std::optional<int64_t> whole = LongNumberIn(text);
  if (whole) return SetResultInteger64(params, *whole);
  const double number = ParseReal(text);
  // A text that parses to no number counts as 0.
  SetResultNumber(params, std::isnan(number) ? 0 : number);
}

// Parts of texts. Places count from 1.

void Subtext(CommandParams& params) {
  const std::string_view text = ArgText(params, 1);
  // Raised to 1 before the subtraction, so that 0 or -5 means the first character and the cast
  // never sees a negative number.
  const auto start = static_cast<size_t>(std::max<int16_t>(ArgInteger(params, 2), 1) - 1);
  const int16_t count = HasArg(params, 3) ? ArgInteger(params, 3) : int16_t{INT16_MAX};
  // Both tests protect substr: it throws for a start past the end, and a negative count would turn
  // into a huge one and take the whole rest.
  if (start >= text.size() || count < 0) return SetResultText(params, {});
  SetResultText(params, text.substr(start, static_cast<size_t>(count)));
}

void Length(CommandParams& params) {
  SetResultNumber(params, static_cast<double>(ArgText(params, 1).size()));
}

void Position(CommandParams& params) {
  // The pattern is the first argument and the searched text the second.
  SetResultNumber(params, MatchTextByOrdering(ArgText(params, 1), ArgText(params, 2)));
}

// Turns a place into an offset that insert and erase accept, as both throw past the end. In a text
// of 5 characters, place 0 gives 0, place 3 gives 2 and place 99 gives 5.
size_t PlaceInText(const CommandParams& params, int n, size_t length) {
  return static_cast<size_t>(
      std::clamp<int32_t>(ArgInteger(params, n) - 1, 0, static_cast<int32_t>(length)));
}

void InsertText(CommandParams& params) {
  std::string text(ArgText(params, 1));
  const std::string_view inserted = ArgText(params, 2);
  // The sum must stay below the limit: 9 characters still go into a text of 31990, but 10 leave it
  // unchanged.
  if (text.size() + inserted.size() < kLongestText)
    text.insert(PlaceInText(params, 3, text.size()), inserted);
  SetResultText(params, text);
}

void DeleteText(CommandParams& params) {
  std::string text(ArgText(params, 1));
  // A negative count would become a huge size_t and erase everything to the end. One that reaches
  // too far is cut by erase itself.
  const int16_t count = std::max<int16_t>(ArgInteger(params, 3), 0);
  text.erase(PlaceInText(params, 2, text.size()), static_cast<size_t>(count));
  SetResultText(params, text);
}

// How much of the text the pattern stands for: in two-byte scripts the two may differ in length.
size_t LengthOfMatch(std::string_view text, std::string_view pattern) {
  // In these cases one byte of the pattern stands for one byte of the text, so the length is that
  // of the pattern, or of what is left.
  const bool matchesEachCharacter =
      !gSettings.twoByteScript || pattern.find(gSettings.wildcard) != pattern.npos;
  if (matchesEachCharacter) return std::min(pattern.size(), text.size());
  // Tries longer and longer beginnings until one compares equal. Each step is at least one byte,
  // so the loop ends whatever CharacterCodeAt reports; if nothing compares equal, the whole text
  // counts as the match.
  for (size_t length = 1; length < text.size();) {
    if (AreTextsEqual(text.substr(0, length), pattern)) return length;
    length += static_cast<size_t>(std::max(CharacterCodeAt(text, length).bytes, 1));
  }
  return text.size();
}

// The view `text` shrinks to what has not been searched yet, so replacements are not searched
// again. Replacing "a" by "aa" twice in "aaa" builds "aa", then "aaaa", and adds the remaining "a"
// to give "aaaaa".
std::string Replaced(std::string_view text, std::string_view pattern, std::string_view replacement,
                     int16_t times) {
  if (pattern.empty() || pattern.size() > text.size()) return std::string(text);
  std::string result;
  for (; times > 0 && !text.empty(); --times) {
    const int32_t place = MatchTextByOrdering(pattern, text);
    if (place < 1) break;
    const std::string_view rest = text.substr(static_cast<size_t>(place) - 1);
    const size_t passed = text.size() - rest.size();
    // `rest` still includes the match, so the sum is never below the new length. Once it passes
    // the limit, replacing stops and the remaining text is added as it is.
    if (result.size() + passed + replacement.size() + rest.size() > kLongestText) break;
    result += text.substr(0, passed);
    result += replacement;
    text = rest.substr(LengthOfMatch(rest, pattern));
  }
  result += text;
  return result.substr(0, kLongestText);
}

void ReplaceText(CommandParams& params) {
  // Without a count, every match may be replaced. A count of zero or less leaves the text as it
  // was.
  const auto times = HasArg(params, 4) ? ArgInteger(params, 4) : static_cast<int16_t>(kLongestText);
  SetResultText(params,
                Replaced(ArgText(params, 1), ArgText(params, 2), ArgText(params, 3), times));
}

void OverwriteText(CommandParams& params) {
  std::string text(ArgText(params, 1));
  const std::string_view written = ArgText(params, 2);
  const int16_t place = ArgInteger(params, 3);
  // A place outside the text changes nothing, and the count ends at the last character, so the
  // length stays the same: "XYZ" written at place 4 of "abcde" gives "abcXY".
  if (place >= 1 && static_cast<size_t>(place) <= text.size()) {
    const auto start = static_cast<size_t>(place) - 1;
    const size_t count = std::min(written.size(), text.size() - start);
    text.replace(start, count, written.substr(0, count));
  }
  SetResultText(params, text);
}

// --- Characters ---

void CharacterOfCode(CommandParams& params) {
  const int32_t code = ArgLongint(params, 1);
  if (gSettings.twoByteScript)
    return SetResultText(params, FourCharCodeToPString(static_cast<uint32_t>(code)).View());
  const char character = static_cast<char>(code);
  // Making this character is itself the signal to the web process. In two-byte scripts the return
  // above comes first, so the mark is not looked for there.
  if (character == kPageFragmentMark) gWebProcess->makesFragments = true;
  SetResultText(params, {&character, 1});
}

void CodeOfCharacter(CommandParams& params) {
  const std::string_view text = ArgText(params, 1);
  SetResultNumber(params, text.empty() ? 0 : CharacterCodeAt(text, 0).code);
}

void Transliterate(CommandParams& params, std::string_view text, int16_t target, int32_t mask) {
  // TransliterateText works on handles, so the text is copied into one and the result out of
  // another. The owners free both on each way out. A failure gives an empty text, not the
  // unchanged one.
  const OwnedHandle source(NewHandleOf(text.data(), text.size()));
  const OwnedHandle changed(NewHandle(0));
  if (!source || !changed ||
      TransliterateText(source.get(), changed.get(), target, mask, kSystemScript) != 0)
    return SetResultText(params, {});
  SetResultText(params, {*changed, static_cast<size_t>(GetHandleSize(changed.get()))});
}

void TransliterateAsAsked(CommandParams& params) {
  Transliterate(params, ArgText(params, 1), ArgInteger(params, 2), ArgLongint(params, 3));
}

// --- Upper and lower case ---

constexpr char kSharpS = '\xA7';

// The database's sort mode may stand for one of the languages whose letters the platform knows.
constexpr int16_t kLanguageOfPlatform = 125, kLanguageOfOneByte = 126, kLanguageOfTwoByte = 127;

// Chooses between the platform and the byte-by-byte conversion. Two-byte scripts always use the
// platform. From kSortByScript up, only German with the alternate ordering doesn't. Of the modes
// below it, those from 125 up lower by the platform but raise by the routines in UpperCase.
bool ConvertsAsPlatform(bool toUpper) {
  const int16_t mode = gSettings.sortMode;
  if (gSettings.twoByteScript) return true;
  if (mode >= kSortByScript) return mode != kSortGerman || !gSettings.alternateOrdering;
  return !toUpper && mode >= kLanguageOfPlatform;
}

int32_t ConvertedCharacters() {
  switch (int16_t{gSettings.sortMode}) {
    case kLanguageOfOneByte: return kFromASCII | kFromOneByteASCII;
    case kLanguageOfTwoByte: return kFromOneByteASCII;
    default: return kFromASCII;
  }
}

void UpperCase(CommandParams& params) {
  std::string text(ArgText(params, 1));
  // Comes before the choice below, so that either conversion gets the changed text, already cut to
  // the limit.
  if (gSettings.sortMode == kSortGerman && !gSettings.twoByteScript)
    text = WithoutSharpS(text).substr(0, kLongestText);
  if (ConvertsAsPlatform(true))
    return Transliterate(params, text, kToUpperCase, ConvertedCharacters());
  const auto length = static_cast<int32_t>(text.size());
  if (gSettings.alternateOrdering)
    UppercaseTextInBuffer(text.data(), length);
  else
    UppercaseStripDiacritics(text.data(), length, kSystemScript);
  SetResultText(params, text);
}

// Only the letters that the database has always lowered: others stay, so that stored texts still
// compare with what methods make.
char LowerLetter(char character) {
  // The two tables are read by the same index, so a letter added to one needs its partner at the
  // same place in the other. Order matters too: entries from index 12 on count only with the
  // alternate ordering.
  constexpr std::string_view kUpper = "\x80\x81\x82\x83\x84\x85\x86\xAE\xAF\xCB\xCD\xCE\xCC\xEF";
  constexpr std::string_view kLower = "\x8A\x8C\x8D\x8E\x96\x9A\x9F\xBE\xBF\x88\x9B\xCF\x8B\x99";
  constexpr size_t kWithoutOrdering = 12;  // the last two need an order of characters of its own
  if (character >= 'A' && character <= 'Z') return static_cast<char>(character + ('a' - 'A'));
  const size_t letter = kUpper.find(character);
  const size_t known = gSettings.alternateOrdering ? kUpper.size() : kWithoutOrdering;
  // A character that isn't in the table gives npos, which is never below `known`, so one
  // comparison covers both strangers and letters held back.
  return letter < known ? kLower[letter] : character;
}

void LowerCase(CommandParams& params) {
  std::string text(ArgText(params, 1));
  if (ConvertsAsPlatform(false))
    return Transliterate(params, text, kToLowerCase, ConvertedCharacters());
  std::ranges::transform(text, text.begin(), LowerLetter);
  SetResultText(params, text);
}

}  // namespace

void InstallTextCommands() {
  RegisterFunction(kNumberToTextCommand, NumberToText);
  RegisterFunction(kTextToNumberCommand, TextToNumber);
  RegisterFunction(kSubtextCommand, Subtext);
  RegisterFunction(kUpperCaseCommand, UpperCase);
  RegisterFunction(kLowerCaseCommand, LowerCase);
  RegisterFunction(kPositionCommand, Position);
  RegisterFunction(kLengthCommand, Length);
  RegisterFunction(kCharacterCommand, CharacterOfCode);
  RegisterFunction(kCharacterCodeCommand, CodeOfCharacter);
  RegisterFunction(kInsertTextCommand, InsertText);
  RegisterFunction(kDeleteTextCommand, DeleteText);
  RegisterFunction(kReplaceTextCommand, ReplaceText);
  RegisterFunction(kOverwriteTextCommand, OverwriteText);
  RegisterFunction(kTransliterateCommand, TransliterateAsAsked);
}

}  // namespace zv
