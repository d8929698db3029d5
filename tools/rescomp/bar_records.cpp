/*
 * Describes the records of bar controls as tables, and reads and writes fields of such records at
 * byte offsets. One row of a table serves both ways: the compiler finds an option by its word and
 * fills the field, and the dump reads the field and writes the word. An offset changed here
 * therefore changes both at once. Numbers stand with their high byte first, and texts behind a
 * length byte.
 */
#include "tools/rescomp/bar_records.h"

namespace zv {
namespace {

using enum ControlOption::How;

constexpr ControlOption kWidth = {"width", kNumber, kWidthAt, 4};
constexpr ControlOption kHeight = {"height", kNumber, kHeightAt, 4};

// A row holds the word, how its value is given, the offset, the size and, for a word, its bits.
// The flag words share one byte with a bit each, so they can be combined. The dump writes options
// in the order of the rows.
constexpr ControlOption kButton[] = {
    kWidth,
    kHeight,
    {"title", kText, 20},
    {"icon", kNumber, 52, 2},
    {"repeats", kWord, kButtonFlagsAt, 1, 0x80},
    {"toggles", kWord, kButtonFlagsAt, 1, kButtonToggles},
    {"small", kWord, kButtonFlagsAt, 1, 0x20},
    {"frameless", kWord, kButtonFlagsAt, 1, 0x10},
    {"icons", kWord, kButtonFlagsAt, 1, 0x08},  // the icon's number is that of a set
};
constexpr ControlOption kMenu[] = {
    {"title", kText, 20},
    {"opens", kNumber, 60, 2},
    {"fonts", kWord, kMenuKindAt, 4, "FONT"_4},
    {"colours", kWord, kMenuKindAt, 4, "HCOL"_4},
    {"patterns", kWord, kMenuKindAt, 4, "HPAT"_4},
};
constexpr ControlOption kCheckBox[] = {
    kWidth, kHeight, {"title", kText, 20}, {"mixed", kWord, 54, 1, 0x80}};
// These words are whole values of one field and not flags, so a field takes one of them: 0xFFFE |
// 0xFFFD would be 0xFFFF, which reads as "integer".
constexpr ControlOption kField[] = {kWidth,
                                    kHeight,
                                    {"integer", kWord, 54, 2, 0xFFFF},
                                    {"positive", kWord, 54, 2, 0xFFFE},
                                    {"real", kWord, 54, 2, 0xFFFD},
                                    {"positivereal", kWord, 54, 2, 0xFFFC}};
constexpr ControlOption kTextBox[] = {kWidth, kHeight, {"columns", kNumber, 22, 2}};
constexpr ControlOption kList[] = {
    kWidth,
    kHeight,
    {"integer", kWord, 56, 2, 0xFFFF},  // what can be typed, as in fields
    {"positive", kWord, 56, 2, 0xFFFE},
    {"real", kWord, 56, 2, 0xFFFD},
    {"positivereal", kWord, 56, 2, 0xFFFC},
    {"fonts", kWord, 58, 4, "FONT"_4},
    {"numbers", kWord, 58, 4, "LONG"_4},
    {"texts", kWord, 58, 4, "TEXT"_4},
    {"strings", kWord, 58, 4, "STR#"_4},    // of the list whose number is the first text
    {"resources", kWord, 58, 4, "RES#"_4},  // the names of those of the type
    {"rows", kNumber, 62, 1},               // that show at once
    {"typed", kWord, 63, 1, 0x80},
    {"sorted", kWord, 63, 1, 0x10},
};
constexpr ControlOption kChooser[] = {kWidth, kHeight, {"icon", kNumber, 22, 2}};
constexpr ControlOption kState[] = {kWidth, kHeight, {"title", kText, 22}};

constexpr ControlOption kLight[] = {{"clear", kWord, 3, 1, 0x01}};  // of the keypad

// The numbers are the record's size, the offset of the title and the usual height. Entries are
// appended behind that size, and the last number of such a row is the offset of their count.
// "pattern" and "line" share the record type of "colour", so only the kind in the bar tells them
// apart. The button must stay first, as groups take kControls[0].
constexpr ControlForm kForms[] = {
    {"button", "XBUT"_4, "XBUT"_4, 58, 20, 22, kButton},
    {"menu", "XMBU"_4, "XMBU"_4, 62, 20, 0, kMenu},
    {"check", "XCHK"_4, "XCHK"_4, 56, 20, 22, kCheckBox},
    {"field", "XEDT"_4, "XEDT"_4, 56, 20, 22, kField},
    {"text", "XTXT"_4, "XTXT"_4, 24, 0, 18, kTextBox},
    {"list", "XDRP"_4, "XDRP"_4, 68, 20, 22, kList, Entries::kTexts, 64},
    {"colour", "XCCH"_4, "XCCH"_4, 26, 0, 22, kChooser},
    {"pattern", "XPCH"_4, "XCCH"_4, 26, 0, 22, kChooser},
    {"line", "XLCH"_4, "XCCH"_4, 26, 0, 22, kChooser},
    {"state", "XICO"_4, "XICO"_4, 56, 22, 0, kState, Entries::kPairs, 54},
    {"light", "XKLI"_4, "XKLI"_4, 54, 22, 0, kLight, Entries::kNone, 0, true},
};

}  // namespace

const std::span<const ControlForm> kControls(kForms);

// Read must follow the same order. Only a bar with menus has the two further slots.
void BarHead::Write(ByteWriter& bar, bool hasMenus) const {
  bar.U8(side);
  bar.U8(flags);
  bar.U32(uint32_t(along));
  bar.U32(uint32_t(across));
  bar.PStringSlot(name, kNameSlot);
  if (hasMenus) bar.Zeros(2 * kNameSlot);
}

BarHead BarHead::Read(ByteReader& bar, bool hasMenus) {
  BarHead head;
  head.side = bar.U8();
  head.flags = bar.U8();
  head.along = bar.S32();
  head.across = bar.S32();
  head.name = bar.PStringSlot(kNameSlot);
  if (hasMenus) bar.Skip(2 * kNameSlot);
  return head;
}

void SetNumber(std::string& data, size_t at, size_t size, int64_t value) {
  // Goes from the last byte to the first: 300 in two bytes becomes 0x01, 0x2C. Bits beyond the
  // size are dropped.
  for (size_t i = size; i-- > 0; value >>= 8) data[at + i] = char(value);
}

int64_t GetNumber(std::string_view data, size_t at, size_t size) {
  int64_t value = 0;
  if (at + size > data.size()) return 0;
  // No sign is extended: -900 stored in four bytes comes back as 4294966396, and a caller that
  // wants the sign casts to int32_t.
  for (size_t i = 0; i < size; ++i) value = value << 8 | uint8_t(data[at + i]);
  return value;
}

void SetText(std::string& data, size_t at, std::string_view text) {
  data[at] = char(text.size());
  // Replaces as many bytes as it puts in, so the record keeps its size as long as the text fits
  // behind its length byte.
  data.replace(at + 1, text.size(), text);
}

std::string_view GetText(std::string_view data, size_t at) {
  const size_t length = at < data.size() ? uint8_t(data[at]) : 0;
  // A length that points beyond the end gives an empty text and not a shortened one.
  return at + 1 + length <= data.size() ? data.substr(at + 1, length) : std::string_view();
}

}  // namespace zv
