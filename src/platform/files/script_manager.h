#pragma once

// Scripts (writing systems) of 8-bit text, the classes of its characters, their keyboards.
// One script is installed: Roman.

#include "platform/base/text_encodings.h"
#include "platform/base/types.h"
#include "platform/files/intl_records.h"

namespace zv {

// Font families are known by number; fonts.h has their names.
using FMFontFamily = int16_t;

constexpr FMFontFamily kSystemFont = 0;       // stands for the family GetSysFont() answers
constexpr FMFontFamily kApplicationFont = 1;  // stands for the family GetAppFont() answers
constexpr FMFontFamily kInvalidFontFamily = -1;

// Also the numbers of the scripts' Mac encodings, see text_encodings.h.
enum ScriptCode : int16_t {
  kScriptOfFont = -2,  // both stand for the installed script
  kScriptOfSystem = -1,
  kScriptRoman = 0,
  kScriptJapanese = 1,
  kScriptChineseTrad = 2,
  kScriptKorean = 3,
  kScriptArabic = 4,
  kScriptHebrew = 5,
  kScriptGreek = 6,
  kScriptCyrillic = 7,
  kScriptThai = 21,
  kScriptChineseSimp = 25,
  kScriptCentralEuropean = 29,
  kScriptVietnamese = 30,
  kScriptUnicode = 126,
};

TextEncoding EncodingOfScript(int16_t script);

enum CharacterBytes : int16_t {
  kFirstByte = -1,
  kSingleByte = 0,
  kLastByte = 1,
};
// Of the byte at an offset from the text's start.
int16_t CharacterByteType(const void* text, int32_t offset, int16_t script);

enum CharacterClass : int16_t {
  kClassMask = 0x000F,
  kClassPunctuation = 0,
  kClassASCIILetter = 1,
  kClassIdeograph = 2,
  kClassOtherLetter = 7,
  // Kinds of punctuation.
  kPunctuationMask = 0x0F00,
  kPunctuationNormal = 0x0000,
  kPunctuationDigit = 0x0100,
  kPunctuationSymbol = 0x0200,
  kPunctuationBlank = 0x0300,
};
constexpr uint16_t kClassTwoBytes = 0x8000;
uint16_t CharacterType(const void* text, int32_t offset, int16_t script);

// Whether double clicks take the character for a part of a word, in texts of single bytes.
bool IsWordCharacter(uint8_t code);

enum ScriptManagerVariable : int16_t {
  kEnableKeyboards = -7,  // set only
  kEnabledScripts = 4,
  kBidirectional = 6,
  kSystemScript = 18,
  kKeyboardScript = 22,
};
int32_t GetScriptManagerVariable(int16_t variable);  // 0 when unknown
OSErr SetScriptManagerVariable(int16_t variable, int32_t value);

enum ScriptVariable : int16_t {
  kScriptApplicationFont = 14,
  kScriptFlags = 22,
  kScriptKeyboardLayout = 32,  // the only one that can be set
};
constexpr int32_t kOnlySingleBytes = 2;  // bit of kScriptFlags
int32_t GetScriptVariable(int16_t script, int16_t variable);
OSErr SetScriptVariable(int16_t script, int16_t variable, int32_t value);

// Chooses the keyboard's script: a script code, alone or with 0x80, or 254 for Unicode. Negative
// codes choose nothing.
void KeyScript(int16_t code);

int16_t FontToScript(int16_t font);
int16_t FontScript();       // of the current port's font
int16_t GetSysDirection();  // 0 left to right, -1 right to left

enum LineBreakResult : int16_t { kBreakWord = 0, kBreakInsideWord = 1, kBreakOverflow = 2 };

// Where a line ends that starts at `start` and may take `width` pixels, in the port's font: behind
// the last blanks or ideograph that fit, else inside a word, behind one character at least. Blanks
// hang over the edge. kBreakOverflow: all up to `end` fits, and `width` becomes what is left.
int16_t StyledLineBreak(const void* text, int32_t start, int32_t end, Fixed* width,
                        int32_t* offset);

int32_t VisibleLength(const void* text, int32_t length);  // without the blanks at its end

enum TransliterationTarget : int16_t {
  kToASCII = 0,  // changes case alone
  kToOneByteASCII = 2,
  kToTwoByteASCII = 3,
  kToOneByteKatakana = 4,
  kToTwoByteKatakana = 5,
  kToTwoByteHiragana = 7,
  kToLowerCase = 0x4000,
  kToUpperCase = static_cast<int16_t>(0x8000),
};
enum TransliterationMask : int32_t {
  kFromASCII = 0x01,
  kFromNative = 0x02,
  kFromOneByteASCII = 0x04,
  kFromTwoByteASCII = 0x08,
  kFromOneByteKatakana = 0x10,
  kFromTwoByteKatakana = 0x20,
  kFromTwoByteHiragana = 0x80,
  kFromAll = -1,
};
// Resizes the destination. Characters outside the mask, and those whose counterpart the script
// lacks, are copied.
OSErr TransliterateText(Handle source, Handle destination, int16_t target, int32_t mask,
                        int16_t script);

}  // namespace zv
