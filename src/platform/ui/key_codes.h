// The virtual key codes: which key gives which code, and what a U.S. keyboard types with it.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"

namespace zv {

// Codes name keys, not characters, and stay below 128, since KeyTranslate keeps only the low seven
// bits of a code.
enum KeyCode : uint8_t {
  kKeyReturn = 36,
  kKeyTab = 48,
  kKeySpace = 49,
  kKeyBackspace = 51,
  kKeyEscape = 53,
  // The modifier keys, 55 to 62, are in neither table below, so they give no text by themselves.
  kKeyCommand = 55,
  kKeyShift = 56,
  kKeyCapsLock = 57,
  kKeyOption = 58,
  kKeyControl = 59,
  kKeyRightShift = 60,
  kKeyRightOption = 61,
  kKeyRightControl = 62,
  kKeyClear = 71,
  kKeyEnter = 76,
  kKeyHelp = 114,
  kKeyHome = 115,
  kKeyF10 = 109,
  kKeyPageUp = 116,
  kKeyForwardDelete = 117,
  kKeyEnd = 119,
  kKeyPageDown = 121,
  kLeftArrowKey = 123,
  kRightArrowKey = 124,
  kDownArrowKey = 125,
  kUpArrowKey = 126,
  // The highest code that fits in seven bits. Neither table has it, so looking it up gives no
  // character.
  kNoKey = 127,
};

// Keys that type a character, each with Shift too.
struct TypingKey {
  // Has to be unique in the table, for BuiltInText takes the first entry with the code.
  uint8_t code;
  // Single Mac Roman bytes, which is how BuiltInText decodes them; this matters for values above
  // 0x7F.
  char plain, shifted;
};
// The order counts for a search by character: the keypad, from code 65 on, comes last, so '0' is
// found at 29 before 82. Keypad keys have the same character with and without Shift.
inline constexpr TypingKey kTypingKeys[] = {
    {0, 'a', 'A'},   {11, 'b', 'B'}, {8, 'c', 'C'},        {2, 'd', 'D'},         {14, 'e', 'E'},
    {3, 'f', 'F'},   {5, 'g', 'G'},  {4, 'h', 'H'},        {34, 'i', 'I'},        {38, 'j', 'J'},
    {40, 'k', 'K'},  {37, 'l', 'L'}, {46, 'm', 'M'},       {45, 'n', 'N'},        {31, 'o', 'O'},
    {35, 'p', 'P'},  {12, 'q', 'Q'}, {15, 'r', 'R'},       {1, 's', 'S'},         {17, 't', 'T'},
    {32, 'u', 'U'},  {9, 'v', 'V'},  {13, 'w', 'W'},       {7, 'x', 'X'},         {16, 'y', 'Y'},
    {6, 'z', 'Z'},   {29, '0', ')'}, {18, '1', '!'},       {19, '2', '@'},        {20, '3', '#'},
    {21, '4', '$'},  {23, '5', '%'}, {22, '6', '^'},       {26, '7', '&'},        {28, '8', '*'},
    {25, '9', '('},  {27, '-', '_'}, {24, '=', '+'},       {33, '[', '{'},        {30, ']', '}'},
    {42, '\\', '|'}, {41, ';', ':'}, {39, '\'', '"'},      {43, ',', '<'},        {47, '.', '>'},
    {44, '/', '?'},  {50, '`', '~'}, {10, '\xA4', '\xAC'}, {kKeySpace, ' ', ' '}, {65, '.', '.'},
    {67, '*', '*'},  {69, '+', '+'}, {75, '/', '/'},       {78, '-', '-'},        {81, '=', '='},
    {82, '0', '0'},  {83, '1', '1'}, {84, '2', '2'},       {85, '3', '3'},        {86, '4', '4'},
    {87, '5', '5'},  {88, '6', '6'}, {89, '7', '7'},       {91, '8', '8'},        {92, '9', '9'},
};

// Keys whose character is no text, with the names that scripts give them.
struct NamedKey {
  const char* name;
  uint8_t code;
  // Must not be 0, which CharacterOfKey returns for keys that aren't listed.
  uint8_t character;
};
// Characters aren't unique here: "clear" shares that of "escape", and "f1" to "f15" have a single
// one between them. Only the code tells such keys apart. A code must not be in kTypingKeys as
// well, because TextOfKey asks this table first and would never reach the typed character.
inline constexpr NamedKey kNamedKeys[] = {
    {"return", kKeyReturn, kReturnCharacter},
    {"tab", kKeyTab, kTabCharacter},
    {"backspace", kKeyBackspace, kBackspaceCharacter},
    {"escape", kKeyEscape, kEscapeCharacter},
    {"clear", kKeyClear, kEscapeCharacter},
    {"enter", kKeyEnter, kEnterCharacter},
    {"help", kKeyHelp, kHelpCharacter},
    {"home", kKeyHome, kHomeCharacter},
    {"end", kKeyEnd, kEndCharacter},
    {"pageup", kKeyPageUp, kPageUpCharacter},
    {"pagedown", kKeyPageDown, kPageDownCharacter},
    {"delete", kKeyForwardDelete, kForwardDeleteCharacter},
    {"left", kLeftArrowKey, kLeftArrowCharacter},
    {"right", kRightArrowKey, kRightArrowCharacter},
    {"up", kUpArrowKey, kUpArrowCharacter},
    {"down", kDownArrowKey, kDownArrowCharacter},
    {"f1", 122, kFunctionKeyCharacter},
    {"f2", 120, kFunctionKeyCharacter},
    {"f3", 99, kFunctionKeyCharacter},
    {"f4", 118, kFunctionKeyCharacter},
    {"f5", 96, kFunctionKeyCharacter},
    {"f6", 97, kFunctionKeyCharacter},
    {"f7", 98, kFunctionKeyCharacter},
    {"f8", 100, kFunctionKeyCharacter},
    {"f9", 101, kFunctionKeyCharacter},
    {"f10", kKeyF10, kFunctionKeyCharacter},
    {"f11", 103, kFunctionKeyCharacter},
    {"f12", 111, kFunctionKeyCharacter},
    {"f13", 105, kFunctionKeyCharacter},
    {"f14", 107, kFunctionKeyCharacter},
    {"f15", 113, kFunctionKeyCharacter},
};

// 0 for keys that type a character.
constexpr uint8_t CharacterOfKey(uint8_t keyCode) {
  for (const NamedKey& key : kNamedKeys)
    if (key.code == keyCode) return key.character;
  // Modifier keys and kNoKey end here, too, so 0 alone doesn't prove that a key types something.
  return 0;
}

}  // namespace zv
