// Numbers, dates and texts: written, read, compared, converted and drawn, for plug-ins.
#include <algorithm>
#include <cstring>

#include "lang/commands/mac_windows_text.h"
#include "plugins/services/services.h"
#include "plugins/services/table_service.h"
#include "resources/lang/vocabulary.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/string.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"
#include "toolbox/graphics/quickdraw/text_boxes.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// A length byte and up to 80 characters.
constexpr int32_t kNameBytes = 81;

PBuffer NameOf(Call& call) { return {call.name, kNameBytes}; }

// --- Values as texts ---

void FormatNumber(Call& call, double number, bool isWhole) {
  // The pattern arrives in the buffer that is about to receive the number, so it must be copied
  // before the number is written over it.
  const PStr<80> pattern = PView(call.name).substr(0, kNameBytes - 1);
  if (isWhole)
    NumToPString(static_cast<int32_t>(number), NameOf(call));
  else
    FormatReal(number, NameOf(call));
  if (!pattern.IsEmpty()) FormatWithPattern(NameOf(call), pattern, number);
}

void FormatValue(Call& call, int16_t) {
  constexpr intptr_t kFormerNumericDate = 4;
  // Only the low byte of long1 picks the type. A type without a case leaves the call as it came,
  // with no error.
  switch (static_cast<uint8_t>(call.long1)) {
    case kZvAlpha:
      // The text is formatted in place: `name` holds both the characters and the result, and
      // `text` the format. An empty format changes nothing.
      if (call.text[0] != 0) ApplyTextFormat(NameOf(call), PStr<80>(PView(call.text)));
      break;
    case kZvReal: FormatNumber(call, call.real, false); break;
    case kZvInteger: FormatNumber(call, call.shortArg3, true); break;
    case kZvLongint: FormatNumber(call, static_cast<int32_t>(call.long5), true); break;
    case kZvDate:
      // The format number 4 is still accepted and replaced before formatting. The plug-in finds
      // the replacement in long2 afterwards.
      if (call.long2 == kFormerNumericDate) call.long2 = kNumericFullYear;
      FormatDate({call.dateDay, call.dateMonth, call.dateYear}, NameOf(call),
                 static_cast<int32_t>(call.long2));
      break;
    case kZvTime:
      FormatTime(static_cast<int32_t>(call.long5), NameOf(call), static_cast<int32_t>(call.long2));
      break;
  }
}

// The way back from FormatValue: the text in `name` goes to the same members that FormatValue
// takes its values from. Alpha needs no case, as its text is already in place.
void ParseValue(Call& call, int16_t) {
  const PView text(NameOf(call));
  switch (static_cast<uint8_t>(call.long1)) {
    case kZvReal: call.real = ParseReal(text); break;
    // Cut to 16 bits, so a parsed 70000 arrives as 4464.
    case kZvInteger: call.shortArg3 = static_cast<int16_t>(PStringToLong(text)); break;
    case kZvLongint: call.long5 = PStringToLong(text); break;
    case kZvDate: {
      const DateRecord date = ParseDate(text);
      call.dateDay = date.day;
      call.dateMonth = date.month;
      call.dateYear = date.year;
      break;
    }
    case kZvTime: {
      // Stays the answer if ParseTime doesn't write a time.
      int32_t seconds = 0;
      ParseTime(text, seconds);
      call.long5 = seconds;
      break;
    }
  }
}

// The same as routines, for plug-ins that call them often.
constexpr ZvTextRoutines kRoutines{
    .parseDate = [](const uint8_t* text, ZvDate* date) { *date = ParseDate(PView(text)); },
    .formatDate =
        [](const ZvDate* date, uint8_t* text, int32_t format) {
          // The plug-in passes no size, so the text it points to must have room for kNameBytes.
          // The same holds for the other routines that write a text.
          FormatDate(*date, {text, kNameBytes}, format);
        },
    .formatTime =
        [](int32_t seconds, uint8_t* text, int32_t format) {
          FormatTime(seconds, {text, kNameBytes}, format);
        },
    .parseTime =
        [](const uint8_t* text) {
          int32_t seconds = 0;
          ParseTime(PView(text), seconds);
          return seconds;
        },
    .formatNumber =
        [](uint8_t* text, const uint8_t* pattern) {
          // No number is passed here, unlike in FormatNumber: the text is both the input and the
          // place of the result.
          FormatWithPattern({text, kNameBytes}, PView(pattern));
        },
    .formatText =
        [](uint8_t* text, const uint8_t* pattern) {
          ApplyTextFormat({text, kNameBytes}, PView(pattern));
        },
};

// A null address or a length below 1 gives an empty text, so that a negative length never turns
// into a huge unsigned one.
std::string_view TextAt(intptr_t address, intptr_t length) {
  return address && length > 0 ? std::string_view(AtAddress<const char>(address), size_t(length))
                               : std::string_view();
}

void CompareTextsOfCall(Call& call, int16_t) {
  // The sign of long3 is a flag and its size the length: -5 means a query of 5 bytes. The result
  // then replaces the first text's address in long1.
  const bool isQuery = call.long3 < 0;
  call.long1 = CompareTextBytes(TextAt(call.long1, isQuery ? -call.long3 : call.long3),
                                TextAt(call.long2, call.long4), isQuery);
}

// --- Conversion ---

enum TextConversion : intptr_t {
  kWideToMac = 0,
  kMacToWide = 1,
  kMacToWindows = 2,
  kWindowsToMac = 3,
  kPlainCopy = 4,
  kCopyToHandle = 5,
};

// Between UTF-16 in this machine's order and the program's characters.
std::string ConvertWide(TextConversion kind, std::string_view text) {
  VText converted;
  if (kind == kMacToWide) {
    converted.SetChars(text, kMacCharSet);
  } else {
    // Whole units only: 5 bytes give 2 characters and the last byte is dropped. The bytes are
    // copied because the source may lie at an address that isn't aligned for UniChar.
    std::u16string wide(text.size() / sizeof(UniChar), 0);
    std::memcpy(wide.data(), text.data(), wide.size() * sizeof(UniChar));
    converted.SetUniChars(wide);
  }
  // An empty string also stands for a handle that couldn't be made.
  const OwnedHandle bytes =
      converted.ToNewHandle(kind == kMacToWide ? kUniCharSet : kMacCharSet, false);
  return bytes ? std::string(*bytes, static_cast<size_t>(GetHandleSize(bytes.get())))
               : std::string();
}

// The converters of texts cut long ones.
std::string ConvertInPieces(std::string_view text, std::string (*convert)(std::string_view)) {
  constexpr size_t kPiece = 8000;
  std::string result;
  // A text of 20000 bytes is converted as 8000, 8000 and 4000. The converter sees each piece
  // without its neighbours.
  for (size_t i = 0; i < text.size(); i += kPiece) result += convert(text.substr(i, kPiece));
  return result;
}

std::string Convert(intptr_t kind, std::string_view text) {
  switch (kind) {
    case kWideToMac:
    case kMacToWide: return ConvertWide(static_cast<TextConversion>(kind), text);
    case kMacToWindows: return ConvertInPieces(text, MacToWindowsText);
    case kWindowsToMac: return ConvertInPieces(text, WindowsToMacText);
    // Serves kPlainCopy and kCopyToHandle, whose bytes stay as they are.
    default: return std::string(text);
  }
}

// From one address to another. The length byte of a wide text counts bytes.
void ConvertBuffer(Call& call) {
  // The form stands in long2. Forms 1 and 2 read a source with a length byte, 3 and 4 one that
  // ends with a zero; 1 and 3 write a length byte, 2 and 4 a closing zero.
  enum Form : intptr_t { kToLength = 1, kToZero = 2, kZeroToLength = 3, kZeroToZero = 4 };
  const auto* source = AtAddress<const char>(call.long3);
  auto* target = AtAddress<uint8_t>(call.long4);
  // Returns without an error and with the target untouched. kCopyToHandle is turned away too, as
  // it needs a handle and not a buffer.
  if (!source || !target || call.long1 > kPlainCopy) return;
  const bool isWide = call.long1 <= kMacToWide;
  // Wide conversions ignore the form and use a length byte on both sides, since UTF-16 text can
  // contain zero bytes.
  const bool endsWithZero = !isWide && call.long2 >= kZeroToLength;
  const std::string text =
      Convert(call.long1, endsWithZero ? std::string_view(source)
                                       : PView(reinterpret_cast<const unsigned char*>(source)));
  constexpr size_t kLongest = 255;
  if (isWide || call.long2 == kToLength || call.long2 == kZeroToLength) {
    // Wide characters take two bytes each, so the limit is 254 bytes, or 127 characters; 255 would
    // cut the last one in half.
    const size_t longest = call.long1 == kMacToWide ? kLongest - 1 : kLongest;
    const size_t length = std::min(text.size(), longest);
    *target = static_cast<uint8_t>(length);
    std::memcpy(target + 1, text.data(), length);
  } else {
    // The extra byte is the closing zero. Nothing is cut here, so the target must have room for
    // the whole converted text and that byte.
    std::memcpy(target, text.c_str(), text.size() + 1);
  }
}

void ReplaceHandle(Call& call, Handle handle, std::string_view text) {
  SetHandleSize(handle, static_cast<Size>(text.size()));
  // MemError tells of the latest memory call, so no other may come between it and SetHandleSize.
  if (MemError() != 0)
    call.error = kZvNoMemory;
  else
    std::memcpy(*handle, text.data(), text.size());
}

void AnswerNewHandle(Call& call, std::string_view text) {
  call.handle = reinterpret_cast<intptr_t>(NewHandleOf(text.data(), text.size()));
  if (!call.handle) call.error = kZvNoMemory;
}

// Where the text comes from and goes to depends on the kind. Kinds 3 and 5 read long4 bytes at
// long3 and answer a new handle. The others read the call's handle: 0 and 1 replace its contents,
// 2 and 4 copy the result to the address in long3. Except for 0 and 1, long4 ends as the length of
// the result.
void ConvertHandle(Call& call) {
  constexpr size_t kLongestText = 32000;
  if (call.long1 == kWindowsToMac || call.long1 == kCopyToHandle) {
    const std::string text = Convert(call.long1, TextAt(call.long3, call.long4));
    // Only kWindowsToMac has a limit: 40000 converted bytes are cut to 32000, and long4 tells the
    // cut length.
    const size_t longest = call.long1 == kWindowsToMac ? kLongestText : text.size();
    AnswerNewHandle(call, std::string_view(text).substr(0, longest));
    call.long4 = static_cast<intptr_t>(std::min(text.size(), longest));
    return;
  }
  const Handle handle = HandleOfCall(call);
  if (!IsHandleValid(handle)) {
    call.error = kZvNoSuchService;
    return;
  }
  // The result is a string of its own, so ReplaceHandle can resize the handle without losing it.
  const std::string text =
      Convert(call.long1, {*handle, static_cast<size_t>(GetHandleSize(handle))});
  if (call.long1 <= kMacToWide) return ReplaceHandle(call, handle, text);
  // Set before long3 is tested, so a call with a null address just learns the length. The plug-in
  // can then bring a buffer that is large enough, as the copy below isn't limited.
  call.long4 = std::ssize(text);
  if (call.long3) std::memcpy(AtAddress<char>(call.long3), text.data(), text.size());
}

void ConvertText(Call& call, int16_t) {
  // Any form but 0 means plain addresses; with 0, handles take part. The range of kinds is checked
  // here for handles only, as ConvertBuffer has its own test.
  if (call.long2 != 0) return ConvertBuffer(call);
  if (call.long1 < kWideToMac || call.long1 > kCopyToHandle)
    call.error = kZvNoSuchService;
  else
    ConvertHandle(call);
}

// --- The marks of the language ---

void TellHostString(Call& call, int16_t) {
  // Numbers 1 to 46 pick whole symbols from kSymbolTexts, while 47 answers just one character out
  // of the text of the assignment sign.
  constexpr int16_t kLastSymbol = 46, kOneCharacter = 47;
  if (call.long1 < 1 || call.long1 > kOneCharacter)
    call.error = kZvNoSuchService;
  else if (call.long1 > kLastSymbol)
    PBuffer(call.text).Assign(GetIndexedString(kAssignmentSignText).View().substr(1, 1));
  else
    PBuffer(call.text).Assign(GetIndexedString(kSymbolTexts[call.long1]));
}

// --- Texts on the screen ---

std::string_view TextOfCall(const Call& call) {
  const Handle text = AtAddress<char*>(call.valueHandle);
  if (!IsHandleValid(text)) return {};
  const int32_t size = GetHandleSize(text);
  // A negative length means the whole handle, and a larger one is cut: 50 on a handle of 20 bytes
  // gives 20. The view points into the handle's block, so it holds only as long as that block
  // neither moves nor shrinks.
  return {*text, static_cast<size_t>(
                     call.valueLength < 0 ? size : std::min<int32_t>(call.valueLength, size))};
}

void DrawText(Call& call, int16_t) {
  // The call gives left, top, right and bottom in long1 to long4, not in the order of Rect. Each
  // is cut to 16 bits.
  const Rect box{.top = static_cast<int16_t>(call.long2),
                 .left = static_cast<int16_t>(call.long1),
                 .bottom = static_cast<int16_t>(call.long4),
                 .right = static_cast<int16_t>(call.long3)};
  if (const std::string_view text = TextOfCall(call); !text.empty())
    DrawTextInBox(text, box, call.shortArg3);
}

void MeasureText(Call& call, int16_t) {
  // Cleared first, so that an empty text or an invalid handle answers zeros and not what the
  // plug-in left there.
  call.shortArg1 = call.shortArg2 = 0;
  call.longArg0 = 0;
  const std::string_view text = TextOfCall(call);
  if (text.empty()) return;
  const TextLinesSize size = MeasureTextLines(text, static_cast<int32_t>(call.long1));
  call.shortArg1 = static_cast<int16_t>(size.height);
  call.shortArg2 = static_cast<int16_t>(size.width);
  // The number of lines: a height of 36 with lines of 12 gives 3. The test keeps a line height of
  // 0 from being a divisor.
  call.longArg0 = size.lineHeight > 0 ? size.height / size.lineHeight : 0;
}

// For kZvTextRoutines, the address in long1 must have room for a whole ZvTextRoutines, as the
// table is copied there.
constexpr HostService kServices[] = {
    {kZvFormatValue, FormatValue},
    {kZvParseValue, ParseValue},
    {kZvTextRoutines,
     [](Call& call, int16_t) { *AtAddress<ZvTextRoutines>(call.long1) = kRoutines; }, false,
     &Call::long1},
    {kZvCompareTexts, CompareTextsOfCall},
    {kZvConvertText, ConvertText},
    {kZvHostString, TellHostString},
    {kZvDrawText, DrawText},
    {kZvMeasureText, MeasureText},
};

}  // namespace

void InstallTextServices() { RegisterHostServices(kServices); }

}  // namespace zv
