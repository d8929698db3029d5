/*
 * Judges parsed forms without changing them. CheckForm goes through a form page by page and
 * returns warnings about layout, methods and closing, but throws when names or default buttons
 * clash. FormContracts is filled by Add from contract texts, and its Check then throws at the
 * first thing a form lacks. Both search items through the same helpers, so a change in how these
 * match affects warnings and errors alike.
 */
#include "tools/formcomp/form_checks.h"

#include <algorithm>
#include <set>

#include "tools/formcomp/source_lines.h"

namespace zv {
namespace {

constexpr uint8_t kCancelAction = 1, kAcceptAction = 2;

// Only A to Z change; letters with accents stay as they are, so names that differ in the case of
// such a letter count as different.
std::string Lower(std::string text) {
  for (char& c : text)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return text;
}

// Looks at all pages, page 0 included, and goes on to the end even after a hit.
bool HasItem(const FormDescription& form, const auto& isWanted) {
  bool isFound = false;
  for (const auto& page : form.pages)
    ForEachItem(page, [&](const FormItem& item) { isFound |= isWanted(item); });
  return isFound;
}

bool HasAction(const FormDescription& form, uint8_t action) {
  return HasItem(form, [&](const FormItem& item) { return item.action == action; });
}

// Gets the items of one page at a time, so objects on pages 1 and 2 may share a name. Case doesn't
// tell names apart: bOK and bok clash. Columns of list boxes must still be in the list here, as
// their names count too.
void CheckNames(const ItemList& items) {
  std::set<std::string> names;
  const FormItem* defaultButton = nullptr;
  for (const FormItem* item : items) {
    if (!names.insert(Lower(item->name)).second)
      throw SourceError(item->place,
                        "the page has another object named " + FromProgramText(item->name));
    if (item->kind->word != "default") continue;
    if (defaultButton) throw SourceError(item->place, "the page has another default button");
    defaultButton = item;
  }
}

bool HasObject(const FormDescription& form, const std::string& name) {
  return HasItem(form, [&](const FormItem& item) { return Lower(item.name) == Lower(name); });
}

// Objects are compared exactly as written, case included; an empty one stands for the form itself.
// A repeated method is only a warning.
void CheckMethods(const FormDescription& form, std::vector<std::string>& warnings) {
  std::set<std::string> objects;
  for (const FormMethod& method : form.methods)
    if (!objects.insert(method.object).second)
      AddWarning(warnings, method.place,
                 "this takes the place of another method of " +
                     (method.object.empty() ? "the form" : FromProgramText(method.object)));
}

// Keeps references to the form and the list of warnings, so both must outlive it. What it finds is
// reported as warnings and doesn't stop the compilation.
class LayoutCheck {
 public:
  LayoutCheck(const FormDescription& form, std::vector<std::string>& warnings)
      : fForm(form), fWarnings(warnings) {}

  void CheckPage(const ItemList& items) {
    for (size_t i = 0; i < items.size(); ++i) {
      CheckItem(*items[i], items);
      // Each pair is met once, with the earlier item first: the third item is compared with the
      // first and the second. CheckOverlap relies on this order to tell the lower item from the
      // upper.
      for (size_t j = 0; j < i; ++j) {
        CheckOverlap(*items[j], *items[i]);
        CheckRadioSet(*items[j], *items[i], items);
      }
    }
  }

 private:
  void Warn(const FormItem& item, const std::string& what) {
    AddWarning(fWarnings, item.place, FromProgramText(item.name + " " + what));
  }

  void CheckItem(const FormItem& item, const ItemList& items) {
    // A width or height of 0 sets no limit on that side, but negative positions are still
    // reported. An item may touch the edge: in a window 400 wide, a right side of 400 passes and
    // 401 doesn't.
    const FormSize& size = fForm.size;
    if ((size.width > 0 && item.frame.Right() > size.width) ||
        (size.height > 0 && item.frame.Bottom() > size.height) || item.frame.left < 0 ||
        item.frame.top < 0)
      Warn(item, "lies outside the window");
    if (!HoldsText(item)) Warn(item, "is too small for its text");
    if (item.kind->word == "entry" && !HasLabel(item, items)) Warn(item, "has no label");
  }

  // Roughly: the fonts of the user aren't known here.
  static bool HoldsText(const FormItem& item) {
    constexpr int kButtonEnds = 26;
    const bool isButton = item.kind->word == "button" || item.kind->word == "default";
    if (!isButton && item.kind->word != "text") return true;
    const int size = item.font.size, characters = static_cast<int>(item.text.size());
    // Takes a character as half the font size wide, or 57 percent of it with any face set. Ten
    // plain characters at size 12 make 10 * 12 * 50 / 100 = 60, so a button needs a width of 86.
    const int width = characters * size * (item.font.face ? 57 : 50) / 100;
    if (isButton) return width + kButtonEnds <= item.frame.width;
    // The text 60 wide in a frame of 50 makes 60 / 50 + 1 = 2 lines, which need a height of 24 at
    // size 12. The maximum keeps a frame without width from dividing by zero.
    const int lines = width / std::max(item.frame.width, 1) + 1;
    return lines * size <= item.frame.height;
  }

  static bool HasLabel(const FormItem& entry, const ItemList& items) {
    constexpr int kFarthest = 40;
    return std::ranges::any_of(items, [&](const FormItem* item) {
      // A label may touch the entry but must end less than 40 from it, and must share some height
      // with it, or some width if it lies above. For an entry whose left side is 100, a label
      // ending at 61 counts and one ending at 60 doesn't.
      const ItemFrame &label = item->frame, &frame = entry.frame;
      const std::string_view word = item->kind->word;
      if (word != "text" && word != "show" && word != "radio" && word != "check") return false;
      const bool isBefore = label.Right() <= frame.left && label.Right() + kFarthest > frame.left &&
                            label.top < frame.Bottom() && label.Bottom() > frame.top;
      const bool isAbove = label.Bottom() <= frame.top && label.Bottom() + kFarthest > frame.top &&
                           label.left < frame.Right() && label.Right() > frame.left;
      return isBefore || isAbove;
    });
  }

  // What is hidden at first takes the place of something else later.
  void CheckOverlap(const FormItem& lower, const FormItem& upper) {
    if (lower.isHidden || upper.isHidden || !lower.frame.Overlaps(upper.frame)) return;
    // Holds only when the container comes first. A box listed after the items inside it is
    // reported as overlapping them.
    if (lower.kind->IsContainer() && lower.frame.Contains(upper.frame)) return;
    Warn(upper, "overlaps " + lower.name);
  }

  // In the program's forms, radio buttons whose names begin with the same letter are one set.
  void CheckRadioSet(const FormItem& first, const FormItem& second, const ItemList& items) {
    if (first.kind->word != "radio" || second.kind->word != "radio" || fForm.isOfDatabase) return;
    // Case is ignored here too. Two radio buttons without a variable both give an empty string and
    // so count as one set.
    if (Lower(first.variable.substr(0, 1)) != Lower(second.variable.substr(0, 1))) return;
    // A set is torn when some box or group holds one of the two buttons but not the other. Buttons
    // that both lie outside all boxes are together.
    const bool areApart = std::ranges::any_of(items, [&](const FormItem* item) {
      const bool holds = item->kind->word == "box" || item->kind->word == "group";
      return holds && item->frame.Contains(first.frame) != item->frame.Contains(second.frame);
    });
    if (areApart) Warn(second, "is in one set with " + first.name + ", which lies elsewhere");
  }

  const FormDescription& fForm;
  std::vector<std::string>& fWarnings;
};

// Objects that a word of a contract may mean.
bool IsOfKind(const FormItem& item, std::string_view wanted) {
  static const std::map<std::string_view, std::set<std::string_view>> kFamilies = {
      {"button", {"button", "default", "bevel", "pictbutton", "invisible", "highlight"}},
      {"check", {"check", "bevelcheck"}},
      {"radio", {"radio", "bevelradio"}},
      {"popup", {"popup", "droplist", "hpopup"}},
      {"picture", {"picture", "libpict", "pictbutton", "pictmenu", "show"}},
  };
  // A word without a family, such as entry, means only its own kind. Families may overlap: a
  // pictbutton meets a demand for a button as well as for a picture.
  if (wanted == "any" || item.kind->word == wanted) return true;
  const auto family = kFamilies.find(wanted);
  return family != kFamilies.end() && family->second.contains(item.kind->word);
}

// bat1..3 is bat1, bat2 and bat3.
std::vector<std::string> NamesOf(const std::string& word, const SourcePlace& place) {
  const size_t dots = word.find("..");
  if (dots == word.npos) return {word};
  // In bat1..3 the dots are at 4 and the last character before them that isn't a digit is at 2, so
  // the number starts at 3 and the pair is read from "1..3". Leading zeros are lost: bat01..03
  // also gives bat1, bat2 and bat3.
  const size_t number = word.find_last_not_of("0123456789", dots - 1) + 1;
  const auto [first, last] = PairOf(std::string_view(word).substr(number), "..", 0, 1000, place);
  std::vector<std::string> names;
  for (int n = first; n <= last; ++n) names.push_back(word.substr(0, number) + std::to_string(n));
  return names;
}

// With @ at the end, the rest is a beginning of the item's name, in any case: bOK@ finds bokay.
// Without it, the name or the variable must match exactly, so here case does matter.
bool Names(const std::string& wanted, const FormItem& item) {
  if (wanted.ends_with('@'))
    return Lower(item.name).starts_with(Lower(wanted.substr(0, wanted.size() - 1)));
  return item.name == wanted || item.variable == wanted;
}

}  // namespace

// The warning has the wording of a SourceError, with its place. The same text is kept once, so a
// finding that comes up again on another page isn't repeated.
void AddWarning(std::vector<std::string>& warnings, const SourcePlace& place,
                const std::string& what) {
  const std::string warning = SourceError(place, what).what();
  if (std::ranges::find(warnings, warning) == warnings.end()) warnings.push_back(warning);
}

std::vector<std::string> CheckForm(const FormDescription& form) {
  std::vector<std::string> warnings;
  LayoutCheck layout(form, warnings);
  // Starts at 1, as page 0 isn't a page that the user sees by itself; its items show on every
  // page.
  for (size_t page = 1; page < form.pages.size(); ++page) {
    ItemList items = ItemsOfPage(form, page);
    CheckNames(items);
    // Must follow CheckNames, or two columns of the same name would pass. Columns are left out of
    // the layout checks, where they would be compared with other items as if they stood alone.
    std::erase_if(items, [](const FormItem* item) { return item->kind->IsColumn(); });
    layout.CheckPage(items);
  }
  CheckMethods(form, warnings);
  const std::string& corner = form.size.object;  // may be that of a form that this one inherits
  if (!corner.empty() && form.inheritedForm.empty() && !HasObject(form, corner))
    AddWarning(warnings, form.place, "size by: there is no object " + FromProgramText(corner));
  // One item with either action, on any page, is enough. What a form inherits counts only if the
  // caller has joined it in before.
  if (form.isModal && !HasAction(form, kAcceptAction) && !HasAction(form, kCancelAction))
    warnings.emplace_back(SourceError(form.place, "nothing closes this modal form").what());
  return warnings;
}

// After "form Print", the line "button bOK bat1..3" adds four demands of kind button, and "accept"
// alone adds one without a name. A form line with nothing after it still makes a contract, which
// asks for nothing. A form may have only one contract, even across several files.
void FormContracts::Add(const std::string& path, std::string_view text) {
  LineReader lines(path, text);
  std::vector<Demand>* demands = nullptr;
  while (lines.Peek()) {
    SourceLine line = lines.Take();
    const std::string word = line.TakeWord();
    if (word == "form") {
      const std::string name = line.TakeName();
      if (fForms.contains(name)) line.Fail("there is another contract for this form");
      demands = &fForms[name];
      line.ExpectEnd();
      continue;
    }
    if (!demands) line.Fail("a contract begins with its form");
    if (line.AtEnd()) demands->push_back({word, "", line.Place()});
    while (!line.AtEnd())
      for (const std::string& name : NamesOf(line.TakeWord(), line.Place()))
        demands->push_back({word, name, line.Place()});
  }
}

void FormContracts::Check(const FormDescription& form) const {
  const auto contract = fForms.find(form.name);
  if (contract == fForms.end())
    throw SourceError(form.place, "no contract says what the program expects of this form");
  for (const Demand& demand : contract->second) {
    bool isMet = false;
    // A demand without a name asks for an action, not an object. Other lone words are refused only
    // here, when a form of that contract is checked, not when Add reads them.
    if (demand.name.empty()) {
      if (demand.kind != "accept" && demand.kind != "cancel")
        throw SourceError(demand.place, "unknown word: " + demand.kind);
      isMet = HasAction(form, demand.kind == "accept" ? kAcceptAction : kCancelAction);
    }
    for (const auto& page : form.pages)
      ForEachItem(page, [&](const FormItem& item) {
        // Name and kind must be met by the same item: a text named bOK beside a button of another
        // name doesn't satisfy "button bOK".
        isMet |= !demand.name.empty() && Names(demand.name, item) && IsOfKind(item, demand.kind);
      });
    if (!isMet)
      throw SourceError(form.place, "the form lacks " + demand.kind + " " + demand.name + ", see " +
                                        demand.place.file + ":" +
                                        std::to_string(demand.place.line));
  }
}

}  // namespace zv
