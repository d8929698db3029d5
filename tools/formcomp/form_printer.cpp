/*
 * Turns a form description back into the source text that describes it. Print writes the lines
 * about the form as a whole, then the pages with their items and last the methods. An item takes
 * one line that begins with its kind and name; its members follow on lines of their own. The
 * methods share no state but the text, to which they append in turn, so the order of the calls is
 * the order of the words. Most attributes are compared with what is usual for the kind or for a
 * fresh FormItem and left out when equal, which keeps the text short.
 */
#include <algorithm>
#include <charconv>

#include "tools/formcomp/attribute_words.h"
#include "tools/formcomp/source_lines.h"
#include "tools/formcomp/stored_form.h"

namespace zv {
namespace {

// The text is converted by FromProgramText before it is escaped, so the backslashes added here are
// not converted themselves. A quote or backslash gets a backslash in front, and a carriage return
// becomes the two characters \n, which keeps the text on one line: a"b turns into "a\"b".
std::string Quoted(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : FromProgramText(text)) {
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c == '\r' ? std::string("\\n") : std::string(1, c);
  }
  return quoted + '"';
}

// Writes exactly the given count of digits, with zeros in front, and drops higher bits. The count
// is lowered before the shift is worked out, so the highest digit comes first: 0x1F with two
// digits is shifted by 4 for the 1 and then by 0 for the F.
std::string HexOf(uint32_t number, int digits) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  while (digits-- > 0) text += kDigits[number >> 4 * digits & 15];
  return text;
}

// The first entry with this meaning wins. A number without a word is written in digits, which
// SetAction reads back for actions.
template <class Number, size_t kCount>
std::string WordOf(const NumberWord<Number> (&words)[kCount], Number number) {
  for (const auto& [word, meaning] : words)
    if (meaning == number) return std::string(word);
  return std::to_string(number);
}

// Decides two things: whether PrintItem writes the variable, action, type and shortcut, and, as
// one of several conditions, whether PrintStyle writes a font.
bool ShowsVariable(const ItemKind& kind) {
  return kind.IsActive() || kind.IsColumn() || kind.chunk == kListBoxChunk;
}

// The reverse of UseWordOfPictures: an item that shows pictures holds its format as a single
// character, which is printed as a word without quotes. For other types the same character is an
// ordinary format and stays quoted.
std::string FormatOf(const FormItem& item) {
  constexpr uint8_t kPicture = 3;
  for (const auto& [word, format] : kPictureWords)
    if (item.valueType == kPicture && item.text == std::string(1, format)) return std::string(word);
  return Quoted(item.text);
}

class FormPrinter {
 public:
  explicit FormPrinter(const FormDescription& form) : fForm(form) {}
  std::string Print();

 private:
  void PrintSize();
  void PrintMarkers();
  void PrintItem(const FormItem& item, size_t indent);
  void PrintPlace(const FormItem& item);
  void PrintText(const FormItem& item);
  void PrintStyle(const FormItem& item);
  void PrintGrid(const FormItem& item);
  void PrintShortcut(const ItemShortcut& shortcut);
  void PrintRules(const ItemEntryRules& rules);
  void AddBytes(std::string_view attribute, const std::string& bytes);
  void PrintChoices(const std::vector<std::string>& choices);
  void PrintEvents(uint64_t events);
  void PrintFocus(uint8_t focus, uint8_t usual);
  void PrintResizing(uint8_t flags);
  void PrintFlags(const FormItem& item);

  // Puts a space in front but nothing between attribute and value, so the equals sign or space
  // belongs to the attribute: "pen=" and "2" give " pen=2".
  void Add(std::string_view attribute, const std::string& value) {
    fText += ' ' + std::string(attribute) + value;
  }
  // An attribute that is left out when it is as usual.
  template <class Value>
  void AddUnless(Value usual, Value value, std::string_view attribute, const std::string& text) {
    // Both values must have the same type for the template to be deduced, which is why callers
    // write int16_t{-1} and not just -1.
    if (value != usual) Add(attribute, text);
  }

  // Only a reference, so the description has to outlive the printer. PrintForm uses both within
  // one expression.
  const FormDescription& fForm;
  std::string fText;
};

std::string FormPrinter::Print() {
  fText = "form " + Quoted(fForm.name) + " id " + std::to_string(fForm.id) + "\n";
  if (!fForm.title.empty()) fText += "title " + Quoted(fForm.title) + "\n";
  if (fForm.look) fText += "look " + std::to_string(fForm.look) + "\n";
  PrintSize();
  // A footer at 0 stands for a form without markers, whatever the other markers hold.
  if (fForm.markers.footer) PrintMarkers();
  if (fForm.events != kUsualFormEvents)
    fText += "on " + ChangesOfBits(kUsualFormEvents, fForm.events) + "\n";
  if (!fForm.inheritedForm.empty()) fText += "inherits " + Quoted(fForm.inheritedForm) + "\n";
  for (size_t page = 0; page < fForm.pages.size(); ++page) {
    // Empty pages are skipped, but the last one is named even when empty, or the count of pages
    // would be lost. Of four pages with items on page 1 alone, the text names page 1 and page 3.
    const bool isNeeded = !fForm.pages[page].empty() || page + 1 == fForm.pages.size();
    if (isNeeded) fText += "page " + std::to_string(page) + "\n";
    for (const FormItem& item : fForm.pages[page]) PrintItem(item, 0);
  }
  for (const FormMethod& method : fForm.methods) {
    // A method without an object has just the brackets behind the word. Its lines are converted
    // but not quoted or indented.
    fText +=
        "method " + (method.object.empty() ? "" : FromProgramText(method.object) + " ") + "<<\n";
    for (const std::string& line : method.lines) fText += FromProgramText(line) + "\n";
    fText += ">>\n";
  }
  return fText;
}

// The size has three forms, tried in this order: that of a named object, a fixed one, and an
// automatic one. The sign of the width alone tells the last two apart: -20 and -10 are printed as
// "size auto 20 10", and a width of 0 counts as automatic too.
void FormPrinter::PrintSize() {
  const FormSize& size = fForm.size;
  const auto number = [](int value) { return std::to_string(value); };
  if (!size.object.empty())
    fText += "size by " + Quoted(size.object) + "\n";
  else if (size.width > 0)
    fText += "size " + number(size.width) + " x " + number(size.height) + "\n";
  else
    fText += "size auto " + number(-size.width) + " " + number(-size.height) + "\n";
  // Limits mean something only for a window that can be resized, so they are left out otherwise.
  if (!size.isResizable) return;
  fText += "limits " + number(size.minimumWidth) + ".." + number(size.maximumWidth) + " x " +
           number(size.minimumHeight) + ".." + number(size.maximumHeight) + "\n";
}

void FormPrinter::PrintMarkers() {
  const ListMarkers& markers = fForm.markers;
  // Joins the places with commas: 10 and 20 become "10,20", and an empty list gives an empty text.
  const auto several = [](const std::vector<int16_t>& places) {
    std::string text;
    for (const int16_t place : places) text += (text.empty() ? "" : ",") + std::to_string(place);
    return text;
  };
  fText += "markers header " + std::to_string(markers.header);
  // Levels may be missing and are then not mentioned, while the break places are written even when
  // there are none.
  if (!markers.levels.empty()) Add("levels ", several(markers.levels));
  Add("detail ", std::to_string(markers.detail));
  Add("break ", several(markers.breaks));
  Add("footer ", std::to_string(markers.footer));
  fText += '\n';
}

// The line starts with kind, name and title, then the place, then the attributes. Members are
// printed by the same method after the line has ended, two spaces deeper for each level.
void FormPrinter::PrintItem(const FormItem& item, size_t indent) {
  const ItemKind& kind = *item.kind;
  fText += std::string(indent, ' ') + std::string(kind.word) + ' ';
  // Fields are named by the numbers of their table and field, such as [2]5, and not by item.name.
  if (kind.word == "field")
    fText += '[' + std::to_string(item.table) + ']' + std::to_string(item.field);
  else
    fText += FromProgramText(item.name);
  if (kind.text != ItemText::kNone) PrintText(item);
  PrintPlace(item);
  // Kinds with a text of their own had their format handled by PrintText. For the others it is an
  // attribute, and only when it differs from that of the kind.
  if (kind.text == ItemText::kNone && item.text != kind.format) Add("format=", FormatOf(item));

  PrintStyle(item);
  if (ShowsVariable(kind)) {
    // The variable usually bears the name of the item, so it is printed only when the two differ.
    AddUnless(item.name, item.variable, "var=", Quoted(item.variable));
    AddUnless(kind.action, item.action, "action=", WordOf(kActionWords, item.action));
    AddUnless(kind.valueType, item.valueType, "type=", WordOf(kTypeWords, item.valueType));
    if (item.shortcut.character) PrintShortcut(item.shortcut);
  }
  PrintGrid(item);
  if (item.rules) PrintRules(*item.rules);
  if (item.choices) PrintChoices(*item.choices);
  AddBytes("settings=", item.areaSettings);
  PrintEvents(item.events);
  PrintFocus(item.focus, kind.focus);
  PrintResizing(item.resizeFlags);
  // Both kinds of tip use the same attribute. One from a list wins over a plain number, so that
  // tip= stands on the line once: list 5 and item 3 give tip=5,3.
  if (item.tip && !item.tipItem) Add("tip=", std::to_string(item.tip));
  if (item.tipItem) Add("tip=", std::to_string(item.tipList) + "," + std::to_string(item.tipItem));
  PrintFlags(item);
  fText += '\n';
  for (const FormItem& member : item.members) PrintItem(member, indent + 2);
}

void FormPrinter::PrintPlace(const FormItem& item) {
  const ItemFrame& frame = item.frame;
  // A column has no position of its own, only a header and a width.
  if (item.kind->IsColumn())
    return Add("", Quoted(item.header) + " width=" + std::to_string(frame.width));
  Add("at ", std::to_string(frame.left) + "," + std::to_string(frame.top) + " " +
                 std::to_string(frame.width) + "x" + std::to_string(frame.height));
}

// The title; the rest of the format is that of the kind.
void FormPrinter::PrintText(const FormItem& item) {
  std::string_view text = item.text;
  // Reading a bare title puts the kind's format behind it, so only a text that ends in that format
  // can be shortened. With the format ";1", the text "OK;1" is printed as "OK", while "OK;2" is
  // printed whole as format=.
  if (!text.ends_with(item.kind->format)) return Add("format=", Quoted(text));
  text.remove_suffix(item.kind->format.size());
  Add("", Quoted(text));
}

void FormPrinter::PrintStyle(const FormItem& item) {
  const ItemKind& kind = *item.kind;
  // Fonts and pens belong to different kinds of items. Colours are printed for both groups, and
  // for an item in neither they are left out.
  const bool hasFont =
      ShowsVariable(kind) || kind.text == ItemText::kStatic || kind.word == "field";
  const bool hasPen =
      kind.word == "rect" || kind.word == "rrect" || kind.word == "oval" || kind.word == "line";
  if (hasFont) {
    if (item.alignment != 0)
      AddUnless(kind.alignment, item.alignment, "align=", WordOf(kAlignmentWords, item.alignment));
    AddUnless(int16_t{-1}, item.font.sheet, "sheet=", std::to_string(item.font.sheet));
    // The sheet has its own attribute, so it is set to the default in a copy before the
    // comparison. An item that differs only in its sheet then gets sheet= and no font=.
    FontStyle font = item.font;
    font.sheet = FontStyle().sheet;
    AddUnless(FontStyle(), font, "font=",
              std::to_string(item.font.font) + "," + std::to_string(item.font.size) + "," +
                  std::to_string(item.font.face));
  }
  if (hasPen) {
    AddUnless(int16_t{1}, item.penWidth, "pen=", std::to_string(item.penWidth));
    AddUnless(uint8_t{0}, item.fillPattern, "fill=", std::to_string(item.fillPattern));
  }
  AddUnless(kind.border, item.border, "border=", WordOf(kBorderWords, item.border));
  // Negative colours stand for none and have no RRGGBB form, so they are left out.
  if ((hasFont || hasPen) && item.colour >= 0)
    Add("color=", HexOf(static_cast<uint32_t>(item.colour), 6));
  if ((hasFont || hasPen) && item.background >= 0)
    Add("back=", HexOf(static_cast<uint32_t>(item.background), 6));
  if (item.libraryPicture) Add("lib=", std::to_string(item.libraryPicture));
  AddBytes("data=", item.picture);
}

// Writes two digits for a byte, so 0A and FF become 0AFF, the form that BytesOf reads. An empty
// string adds nothing, not even the attribute.
void FormPrinter::AddBytes(std::string_view attribute, const std::string& bytes) {
  std::string digits;
  for (const char byte : bytes) digits += HexOf(static_cast<uint8_t>(byte), 2);
  if (!digits.empty()) Add(attribute, digits);
}

// Called for items of every kind, not just lists. An item that leaves these members at their
// defaults prints nothing here.
void FormPrinter::PrintGrid(const FormItem& item) {
  const FormItem usual;
  // A pointer to the member lets one lambda read the same number from the item and from the fresh
  // one that holds the usual values.
  const auto addNumber = [&](std::string_view attribute, int16_t FormItem::*number) {
    AddUnless(usual.*number, item.*number, attribute, std::to_string(item.*number));
  };
  const auto addText = [&](std::string_view attribute, const std::string& text) {
    if (!text.empty()) Add(attribute, Quoted(text));
  };
  const auto addColour = [&](std::string_view attribute, int32_t colour) {
    if (colour >= 0) Add(attribute, HexOf(static_cast<uint32_t>(colour), 6));
  };
  addNumber("rowheight=", &FormItem::rowHeight);
  addColour("back2=", item.secondBackground);
  AddUnless(usual.lines, item.lines, "lines=", WordOf(kLineWords, item.lines));
  addColour("linecolor=", item.lineColour);
  // The places in rowArrays are fixed as styles, colours, backgrounds. The table kAttributes fills
  // them by the same indices, so both have to change together.
  addText("rowstyles=", item.rowArrays[0]);
  addText("rowcolors=", item.rowArrays[1]);
  addText("rowbacks=", item.rowArrays[2]);
  addNumber("locked=", &FormItem::lockedColumns);
  addNumber("minwidth=", &FormItem::minimumWidth);
  addNumber("maxwidth=", &FormItem::maximumWidth);
  AddUnless(usual.builtInFormat, item.builtInFormat,
            "builtin=", std::to_string(item.builtInFormat));
  addText("true=", item.trueText);
  addText("false=", item.falseText);
}

void FormPrinter::PrintShortcut(const ItemShortcut& shortcut) {
  std::string key;
  for (const auto& [word, modifier] : kModifierWords)
    if (shortcut.modifiers & modifier) key += word;
  // Character in the high byte and key code in the low one, as kKeyWords holds them: 0x1B and 0x35
  // make 0x1B35. SetShortcut takes them apart again.
  const auto codes = static_cast<uint16_t>(shortcut.character << 8 | shortcut.keyCode);
  // Searches by the second half of the pairs. Without a match the character itself names the key,
  // so the modifier cmd+ and the character N give "cmd+N".
  const auto known = std::ranges::find(kKeyWords, codes, &NumberWord<uint16_t>::second);
  key += known != std::end(kKeyWords) ? std::string(known->first)
                                      : std::string(1, static_cast<char>(shortcut.character));
  Add("key=", Quoted(key));
}

void FormPrinter::PrintRules(const ItemEntryRules& rules) {
  const auto number = [](double value) {
    // Without a precision, to_chars writes the shortest text that reads back as the same number,
    // at most 24 characters, so 32 are enough and the error code needs no check.
    char text[32];
    return std::string(text, std::to_chars(text, std::end(text), value).ptr);
  };
  if (!rules.isEnterable) Add("readonly", "");
  if (!rules.defaultValue.empty()) Add("default=", Quoted(rules.defaultValue));
  if (!rules.filter.empty()) Add("filter=", Quoted(rules.filter));
  // Tests whether there is a limit, not its value, so a minimum of 0 is printed.
  if (rules.minimum) Add("min=", number(*rules.minimum));
  if (rules.maximum) Add("max=", number(*rules.maximum));
  if (rules.choiceList) Add("choices=", std::to_string(rules.choiceList));
}

// Joins the choices with bars, as SetChoices splits them: Red and Blue become values "Red|Blue".
void FormPrinter::PrintChoices(const std::vector<std::string>& choices) {
  std::string texts;
  for (const std::string& choice : choices) texts += (texts.empty() ? "" : "|") + choice;
  Add("values ", Quoted(texts));
}

// Only the changes against the events of a fresh item are printed, in the form that ChangedBits
// applies when the text is read.
void FormPrinter::PrintEvents(uint64_t events) {
  const std::string changes = ChangesOfBits(FormItem().events, events);
  if (!changes.empty()) Add("on=", changes);
}

// Compares the bits for tab and click with those of the kind and prints a word where they differ.
// The word for tabs has to come first: SetFocus applies the words in turn, and a "tab" behind
// "nofocus" would add its bits again.
void FormPrinter::PrintFocus(uint8_t focus, uint8_t usual) {
  if ((focus ^ usual) & kTakesFocusByTab) {
    const bool hasTab = focus & kTakesFocusByTab;
    Add(hasTab ? "tab" : "notab", "");
    // SetFocus adds the whole of kTakesFocus for "tab", so these bits count as usual from here on.
    // A click bit that comes with it needs no "focus", and a missing one is printed as "nofocus".
    if (hasTab) usual |= kTakesFocus;
  }
  if ((focus ^ usual) & kTakesFocusByClick)
    Add(focus & kTakesFocusByClick ? "focus" : "nofocus", "");
  if (focus & kIsDragged) Add("drag", "");
  if (focus & kTakesDrops) Add("drop", "");
}

void FormPrinter::PrintResizing(uint8_t flags) {
  // The bits are the ones that ResizeFlagOf yields, 1 and 2 across, 4 and 8 down. Flags of 9 print
  // h=move and v=grow.
  constexpr NumberWord<uint8_t> kWords[] = {
      {"h=move", 1}, {"h=grow", 2}, {"v=move", 4}, {"v=grow", 8}};
  for (const auto& [word, flag] : kWords)
    if (flags & flag) Add(word, "");
}

void FormPrinter::PrintFlags(const FormItem& item) {
  AddUnless(FormItem().look, item.look, "look=", WordOf(kLookWords, item.look));
  // These words have to match the keys of kFlags. Transparency is printed only for a kind that
  // isn't transparent by itself.
  const std::pair<std::string_view, bool> flags[] = {
      {"hidden", item.isHidden},
      {"transparent", item.isTransparent && !item.kind->isTransparent},
      {"grows", item.grows},
      {"threestate", item.hasThreeStates},
      {"global", item.isInterprocess},
      {"autodrag", item.autoDrag},
      {"autodrop", item.autoDrop},
      {"spelling", item.checksSpelling},
      {"vscroll", item.verticalScrollBar},
      {"hscroll", item.horizontalScrollBar},
      {"noheaders", item.hidesHeaders},
      {"unsorted", item.keepsOrder},
      {"multiselect", item.selectsSeveral},
      {"movablerows", item.hasMovableRows}};
  for (const auto& [word, isSet] : flags)
    if (isSet) Add(word, "");
  // What follows describes the records of a subform. Table and forms are printed there without a
  // comparison, even when they are empty or 0.
  if (item.kind->word != "subform") return;
  Add("table=", std::to_string(item.table));
  Add("list=", Quoted(item.listForm));
  Add("detail=", Quoted(item.detailForm));
  AddUnless(FormItem().printing, item.printing, "prints=", WordOf(kPrintingWords, item.printing));
}

}  // namespace

std::string PrintForm(const FormDescription& form) { return FormPrinter(form).Print(); }

}  // namespace zv
