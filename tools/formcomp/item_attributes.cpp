/*
 * Reads the attributes on an item's line of source and stores them in the item.
 * ParseItemAttributes takes word after word: one with an equals sign is looked up in kAttributes,
 * whose functions check the value and set the members, and the others are flags, words about focus
 * or a few special cases. The words are applied from left to right, so a later one can replace
 * what an earlier one set. Mistakes are thrown as errors that carry the place in the source.
 */
#include <algorithm>
#include <charconv>
#include <filesystem>
#include <tuple>

#include "net/protocol/structure_records.h"
#include "tools/formcomp/attribute_words.h"
#include "tools/formcomp/form_parser.h"
#include "tools/rescomp/bodies.h"

namespace zv {
namespace {

// One attribute while it is being read. Name and value only point into the word that
// ParseItemAttributes holds for this round, so a function that keeps them has to copy them.
struct Attribute {
  std::string_view name, value;
  const SourcePlace& place;
  const FormSettings& settings;

  [[noreturn]] void Fail(std::string_view message) const {
    throw SourceError(place, std::string(name) + ": " + std::string(message));
  }
  int Number(int lowest, int highest) const { return NumberOf(value, lowest, highest, place); }
  std::string Text(size_t longest) const {
    // The length is checked after the conversion, as it is the converted text that gets stored.
    std::string text = ToProgramText(value, place);
    if (text.size() > longest) Fail("the text is longer than " + std::to_string(longest));
    return text;
  }

  // Takes the words from a table of pairs and yields the meaning of the one that matches exactly.
  // Fail doesn't return, so no value is needed behind it.
  template <class T, size_t kCount>
  T OneOf(const std::pair<std::string_view, T> (&words)[kCount]) const {
    for (const auto& [word, meaning] : words)
      if (word == value) return meaning;
    Fail("unknown word \"" + std::string(value) + "\"");
  }
};

double RealOf(const Attribute& attribute) {
  double number = 0;
  const char* const end = attribute.value.data() + attribute.value.size();
  const auto result = std::from_chars(attribute.value.data(), end, number);
  // The number has to fill the whole value: "1.5x" stops before the x and fails, and so does an
  // empty value.
  if (result.ec != std::errc() || result.ptr != end) attribute.Fail("this is no number");
  return number;
}

int32_t ColourOf(const Attribute& attribute) {
  int32_t colour = 0;
  const char* const end = attribute.value.data() + attribute.value.size();
  const auto result = std::from_chars(attribute.value.data(), end, colour, 16);
  // With six characters the value is at most FFFFFF, which fits, so overflow needs no check.
  // FF8000 yields 16744448.
  if (attribute.value.size() != 6 || result.ptr != end) attribute.Fail("a colour is RRGGBB");
  return colour;
}

// Creates the rules on first use. An item without such attributes keeps none, by which the printer
// and the writer tell that there is nothing to write.
ItemEntryRules& RulesOf(FormItem& item) { return item.rules ? *item.rules : item.rules.emplace(); }

// The bit for growing is the one above that for moving: "h" passes 1 and gets 1 or 2, "v" passes 4
// and gets 4 or 8. The bits of both directions can thus share one number.
uint8_t ResizeFlagOf(const Attribute& attribute, uint8_t moves) {
  const std::pair<std::string_view, uint8_t> words[] = {{"move", moves},
                                                        {"grow", static_cast<uint8_t>(moves * 2)}};
  return attribute.OneOf(words);
}

void SetStyle(FormItem& item, const Attribute& attribute) {
  const auto style = attribute.settings.styles.find(attribute.value);
  if (style == attribute.settings.styles.end()) attribute.Fail("there is no such style");
  // Replaces the whole font including its sheet, so sheet= and font= have to stand behind style=
  // to have an effect.
  item.font = style->second;
}

// Of a style or tip of the database, by its name or number.
int16_t NumberOfShared(const Attribute& attribute, const std::map<std::string, int16_t>& known) {
  const std::string name = ToProgramText(attribute.value, attribute.place);
  // Names are tried before numbers, so one that begins with a digit is found as well. Only an
  // unknown value that starts with a digit is read as a number.
  if (const auto found = known.find(name); found != known.end()) return found->second;
  if (name.empty() || !std::isdigit(static_cast<unsigned char>(name[0])))
    attribute.Fail("the database has nothing of this name");
  return static_cast<int16_t>(attribute.Number(0, INT16_MAX));
}

void SetSheet(FormItem& item, const Attribute& attribute) {
  item.font.sheet = NumberOfShared(attribute, attribute.settings.sheets);
}

void SetAlignment(FormItem& item, const Attribute& attribute) {
  item.alignment = attribute.OneOf(kAlignmentWords);
}

void SetBorder(FormItem& item, const Attribute& attribute) {
  item.border = attribute.OneOf(kBorderWords);
}

void SetAction(FormItem& item, const Attribute& attribute) {
  // Digits are accepted beside words because many actions may have no word; the printer writes
  // those as numbers.
  const bool isNumber = !attribute.value.empty() && std::isdigit(attribute.value[0]);
  item.action =
      isNumber ? static_cast<uint8_t>(attribute.Number(0, 255)) : attribute.OneOf(kActionWords);
}

void SetType(FormItem& item, const Attribute& attribute) {
  item.valueType = attribute.OneOf(kTypeWords);
}

// [cmd+][shift+][opt+][ctrl+] and a character or the name of a key
void SetShortcut(FormItem& item, const Attribute& attribute) {
  std::string_view key = attribute.value;
  // Goes through the modifiers again until a whole round finds none, so their order is free. Of
  // "shift+cmd+K" both are taken off and K is left.
  for (bool isFound = true; isFound;) {
    isFound = false;
    for (const auto& [word, modifier] : kModifierWords) {
      if (!key.starts_with(word)) continue;
      item.shortcut.modifiers |= modifier;
      key.remove_prefix(word.size());
      isFound = true;
    }
  }
  // Names of keys come first, as they are longer than the one character that is accepted below.
  // The high byte is the character and the low byte the key code, the way PrintShortcut puts them
  // together.
  for (const auto& [word, codes] : kKeyWords) {
    if (word != key) continue;
    item.shortcut.character = static_cast<uint8_t>(codes >> 8);
    item.shortcut.keyCode = static_cast<uint8_t>(codes);
    return;
  }
  const std::string character = ToProgramText(key, attribute.place);
  // Counted after the conversion, so a character that takes several bytes in the source is one
  // here. Modifiers without a key leave nothing and fail too.
  if (character.size() != 1) attribute.Fail("there is no such key");
  item.shortcut.character = static_cast<uint8_t>(character[0]);
}

// +17,-20: the numbers of events that the object's method gets besides the usual ones, or doesn't.
void SetEvents(FormItem& item, const Attribute& attribute) {
  // Starts from the events that the item already has, so a second on= adds to the first.
  item.events = ChangedBits(item.events, attribute.value, attribute.place);
}

void SetPictureFile(FormItem& item, const Attribute& attribute) {
  // A relative name is looked for in the folder of the settings. An absolute one replaces that
  // folder, as the path operator does.
  const auto path = std::filesystem::path(attribute.settings.pictureFolder) / attribute.value;
  item.picture = PictureOfImageFile(path.string());
}

// Number, size and face, for fonts without a style.
void SetFont(FormItem& item, const Attribute& attribute) {
  // Without a comma, find yields npos, which is cut to the length, so the whole value is the
  // number of the font. For "3,12,1" the end is 1: the font is 3, and "12,1" is left for size and
  // face.
  const size_t end = std::min(attribute.value.find(','), attribute.value.size());
  item.font.font =
      static_cast<int16_t>(NumberOf(attribute.value.substr(0, end), 0, INT16_MAX, attribute.place));
  // The start is cut to the length as well, since substr throws beyond it. A value without a comma
  // thus passes an empty text to PairOf.
  std::tie(item.font.size, item.font.face) =
      PairOf(attribute.value.substr(std::min(end + 1, attribute.value.size())), ",", 0, 255,
             attribute.place);
}

std::string BytesOf(const Attribute& attribute) {
  std::string bytes;
  for (size_t at = 0; at < attribute.value.size(); at += 2) {
    uint8_t byte = 0;
    const char* const digits = attribute.value.data() + at;
    const char* const end = attribute.value.data() + attribute.value.size();
    // An odd count of digits leaves one at the end and fails, as does a pair of which only the
    // first character is a digit. "0AFF" yields two bytes.
    if (end - digits < 2 || std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2)
      attribute.Fail("this is no hexadecimal number");
    bytes += static_cast<char>(byte);
  }
  return bytes;
}

void SetChoices(FormItem& item, std::string_view texts) {
  // Drops choices from an earlier "values" on the same line, so the last one counts.
  item.choices.emplace();
  // Runs on while the start equals the length, so an empty text gives one empty choice and a bar
  // at the end gives an empty last one: "A|B|" yields A, B and an empty text.
  for (size_t at = 0; at <= texts.size();) {
    const size_t end = std::min(texts.find('|', at), texts.size());
    item.choices->emplace_back(texts.substr(at, end - at));
    at = end + 1;
  }
}

// One field can show several times in a form.
void SetName(FormItem& item, const Attribute& attribute) {
  // Items that aren't fields have the field number 0 and are refused.
  if (item.field == 0) attribute.Fail("only fields have another name beside their own");
  item.name = item.variable = attribute.Text(kLongestName);
}

using SetAttribute = void (*)(FormItem&, const Attribute&);
// The upper limit for numbers that are stored in 16 bits. Because Number checks it, the casts in
// the table lose nothing.
constexpr int kMost = INT16_MAX;

// Finds the function for the name in front of the equals sign. Most replace the old value, but
// "data" appends, so long pictures can be split over several attributes, and "h" and "v" add their
// bits. The lambdas capture nothing, without which they wouldn't convert to SetAttribute.
const std::map<std::string_view, SetAttribute> kAttributes = {
    {"style", SetStyle},
    {"sheet", SetSheet},
    {"align", SetAlignment},
    {"border", SetBorder},
    {"look", [](FormItem& item, const Attribute& a) { item.look = a.OneOf(kLookWords); }},
    {"action", SetAction},
    {"type", SetType},
    {"key", SetShortcut},
    {"on", SetEvents},
    {"file", SetPictureFile},
    {"data", [](FormItem& item, const Attribute& a) { item.picture += BytesOf(a); }},
    {"settings", [](FormItem& item, const Attribute& a) { item.areaSettings = BytesOf(a); }},
    {"font", SetFont},
    {"color", [](FormItem& item, const Attribute& a) { item.colour = ColourOf(a); }},
    {"back", [](FormItem& item, const Attribute& a) { item.background = ColourOf(a); }},
    {"pen", [](FormItem& item, const Attribute& a) { item.penWidth = int16_t(a.Number(0, 100)); }},
    {"fill",
     [](FormItem& item, const Attribute& a) { item.fillPattern = uint8_t(a.Number(0, 255)); }},
    {"lib",
     [](FormItem& item, const Attribute& a) { item.libraryPicture = int16_t(a.Number(1, kMost)); }},
    {"width", [](FormItem& item, const Attribute& a) { item.frame.width = a.Number(1, kMost); }},
    {"rowheight",
     [](FormItem& item, const Attribute& a) { item.rowHeight = int16_t(a.Number(1, kMost)); }},
    {"back2", [](FormItem& item, const Attribute& a) { item.secondBackground = ColourOf(a); }},
    {"lines", [](FormItem& item, const Attribute& a) { item.lines = a.OneOf(kLineWords); }},
    {"linecolor", [](FormItem& item, const Attribute& a) { item.lineColour = ColourOf(a); }},
    {"rowstyles",
     [](FormItem& item, const Attribute& a) { item.rowArrays[0] = a.Text(kLongestName); }},
    {"rowcolors",
     [](FormItem& item, const Attribute& a) { item.rowArrays[1] = a.Text(kLongestName); }},
    {"rowbacks",
     [](FormItem& item, const Attribute& a) { item.rowArrays[2] = a.Text(kLongestName); }},
    {"locked",
     [](FormItem& item, const Attribute& a) { item.lockedColumns = int16_t(a.Number(1, kMost)); }},
    {"minwidth",
     [](FormItem& item, const Attribute& a) { item.minimumWidth = int16_t(a.Number(0, kMost)); }},
    {"maxwidth",
     [](FormItem& item, const Attribute& a) { item.maximumWidth = int16_t(a.Number(0, kMost)); }},
    {"builtin",
     [](FormItem& item, const Attribute& a) { item.builtInFormat = uint8_t(a.Number(1, 255)); }},
    {"true", [](FormItem& item, const Attribute& a) { item.trueText = a.Text(kLongestName); }},
    {"false", [](FormItem& item, const Attribute& a) { item.falseText = a.Text(kLongestName); }},
    {"var", [](FormItem& item, const Attribute& a) { item.variable = a.Text(kLongestName); }},
    {"name", SetName},
    {"format", [](FormItem& item, const Attribute& a) { item.text = a.Text(kLongestText); }},
    {"filter",
     [](FormItem& item, const Attribute& a) { RulesOf(item).filter = a.Text(kLongestText); }},
    {"default",
     [](FormItem& item, const Attribute& a) { RulesOf(item).defaultValue = a.Text(kLongestName); }},
    {"min", [](FormItem& item, const Attribute& a) { RulesOf(item).minimum = RealOf(a); }},
    {"max", [](FormItem& item, const Attribute& a) { RulesOf(item).maximum = RealOf(a); }},
    {"choices", [](FormItem& item,
                   const Attribute& a) { RulesOf(item).choiceList = int16_t(a.Number(1, kMost)); }},
    {"h", [](FormItem& item, const Attribute& a) { item.resizeFlags |= ResizeFlagOf(a, 0x01); }},
    {"v", [](FormItem& item, const Attribute& a) { item.resizeFlags |= ResizeFlagOf(a, 0x04); }},
    {"list", [](FormItem& item, const Attribute& a) { item.listForm = a.Text(kLongestName); }},
    {"prints", [](FormItem& item, const Attribute& a) { item.printing = a.OneOf(kPrintingWords); }},
    {"detail", [](FormItem& item, const Attribute& a) { item.detailForm = a.Text(kLongestName); }},
    {"table",
     [](FormItem& item, const Attribute& a) {
       // The function is empty when no database is given, and calling it then would throw an error
       // without a place in the source.
       if (!a.settings.findTable) a.Fail("only forms of a database show records");
       item.table = a.settings.findTable(a.Text(kLongestName), a.place);
     }},
    {"subtable",
     [](FormItem& item, const Attribute& a) {
       if (!a.settings.findField) a.Fail("only forms of a database show records");
       const FieldPlace field = a.settings.findField(a.Text(kLongestName), a.place);
       if (field.type != kSubtableField) a.Fail("this field is no subtable");
       // A negative number marks a subtable and is that of its field, so it can't be mistaken for
       // a table. WriteSubform relies on this sign.
       item.table = static_cast<int16_t>(-field.field);
     }},
    {"cells",
     [](FormItem& item, const Attribute& a) {
       // Columns and rows are kept in the text of the item: "3x2" becomes "3;2".
       const auto [columns, rows] = PairOf(a.value, "x", 1, 100, a.place);
       item.text = std::to_string(columns) + ";" + std::to_string(rows);
     }},
    {"tip",
     [](FormItem& item, const Attribute& a) {
       // A comma decides: "5,3" is item 3 of list 5, anything else the name or number of a tip. A
       // name with a comma in it can't be used here.
       const bool isInList = a.value.find(',') != std::string::npos;
       if (isInList)
         std::tie(item.tipList, item.tipItem) = PairOf(a.value, ",", 1, kMost, a.place);
       else
         item.tip = NumberOfShared(a, a.settings.tips);
     }},
};

// Flags can only be switched on from the source, as there is no word that clears one. PrintFlags
// writes the same words.
const std::map<std::string_view, bool FormItem::*> kFlags = {
    {"hidden", &FormItem::isHidden},
    {"transparent", &FormItem::isTransparent},
    {"grows", &FormItem::grows},
    {"threestate", &FormItem::hasThreeStates},
    {"global", &FormItem::isInterprocess},
    {"autodrag", &FormItem::autoDrag},
    {"autodrop", &FormItem::autoDrop},
    {"spelling", &FormItem::checksSpelling},
    {"vscroll", &FormItem::verticalScrollBar},
    {"hscroll", &FormItem::horizontalScrollBar},
    {"noheaders", &FormItem::hidesHeaders},
    {"unsorted", &FormItem::keepsOrder},
    {"multiselect", &FormItem::selectsSeveral},
    {"movablerows", &FormItem::hasMovableRows},
};

// What a word does to the focus bits: some are added, then others removed.
constexpr struct {
  std::string_view word;
  uint8_t added, removed;
} kFocusWords[] = {{"tab", kTakesFocus, 0},  // what can't be clicked into, tabs skip
                   {"notab", 0, kTakesFocusByTab},
                   {"focus", kTakesFocusByClick, 0},
                   {"nofocus", 0, kTakesFocusByClick},
                   {"drag", kIsDragged, 0},
                   {"drop", kTakesDrops, 0}};

// Answers false for an unknown word and leaves the error to the caller, which tries this last.
bool SetFocus(FormItem& item, std::string_view word) {
  for (const auto& known : kFocusWords) {
    if (known.word != word) continue;
    // Changes only the bits of this word and keeps the rest, so words add up in their order: "tab
    // nofocus" leaves an item that tabs reach but clicks don't.
    item.focus = static_cast<uint8_t>((item.focus | known.added) & ~known.removed);
    return true;
  }
  return false;
}

// Only all attributes together say that the item shows pictures.
void UseWordOfPictures(FormItem& item) {
  constexpr uint8_t kPicture = 3;
  // With other types the same word is an ordinary format and has to stay as it is.
  if (item.valueType != kPicture) return;
  for (const auto& [word, format] : kPictureWords)
    if (item.text == word) item.text = format;
}

}  // namespace

// The item comes with its values from before, and only what the line mentions is changed. Reading
// stops in front of "at", which is left on the line for the caller.
void ParseItemAttributes(SourceLine& line, const FormSettings& settings, FormItem& item) {
  while (!line.AtEnd() && !line.At("at")) {
    const std::string word = line.TakeWord();
    const size_t middle = word.find('=');
    // Splits at the first equals sign, so a value may contain further ones.
    if (middle != word.npos) {
      const Attribute attribute{std::string_view(word).substr(0, middle),
                                std::string_view(word).substr(middle + 1), line.Place(), settings};
      const auto known = kAttributes.find(attribute.name);
      if (known == kAttributes.end()) line.Fail("unknown attribute: " + word);
      known->second(item, attribute);
    } else if (const auto flag = kFlags.find(word); flag != kFlags.end()) {
      item.*flag->second = true;
    } else if (word == "values") {
      // The choices are a separate text behind the word, not a value joined by an equals sign, so
      // they are taken from the line here.
      SetChoices(item, line.TakeText());
    } else if (word == "readonly") {
      RulesOf(item).isEnterable = false;
    } else if (!SetFocus(item, word)) {
      line.Fail("unknown attribute: " + word);
    }
  }
  // Has to wait for the end of the loop, since type= may stand behind format= on the line.
  UseWordOfPictures(item);
}

}  // namespace zv
