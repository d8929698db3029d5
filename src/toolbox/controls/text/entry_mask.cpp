/*
 * Reads an entry format and applies it to the text of a field. The parser turns the format into a
 * template and a list of segments, runs of fixed characters or of places to fill, whose bounds are
 * offsets into the template and the edited text alike. Typing, filling, reading back and placing
 * the caret walk these segments. The mask keeps no typed text: callers pass it in, laid out like
 * the template.
 */
#include "toolbox/controls/text/entry_mask.h"

#include <algorithm>

#include "platform/ui/ui_types.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

using Characters = std::bitset<256>;

// A plain char can be negative from code 128 on and would then be no index into a set.
uint8_t CodeOf(char character) { return static_cast<uint8_t>(character); }

void AddRange(Characters& set, char first, char last) {
  for (int code = CodeOf(first); code <= CodeOf(last); ++code) set.set(code);
}

// Items separated by ";": characters and ranges of them.
Characters ReadList(std::string_view list) {
  Characters set;
  while (!list.empty()) {
    const size_t end = std::min(list.find(';'), list.size());
    const std::string_view item = list.substr(0, end);
    for (size_t i = 0; i < item.size();) {
      // Needs a character on both sides: "a-c" is a range, "a-" is the two characters themselves.
      const bool isRange = i + 2 < item.size() && item[i + 1] == '-';
      AddRange(set, item[i], item[isRange ? i + 2 : i]);
      i += isRange ? 3 : 1;
    }
    list.remove_prefix(std::min(end + 1, list.size()));
  }
  return set;
}

}  // namespace

// A class, a placeholder and the upper case hold for the places after them until changed; before a
// class is named, places take any character. "&9##-####" gives the template "__-____" and the
// segments 0 to 1, 2 to 2 and 3 to 6, with digits in the places.
class EntryMask::Parser {
 public:
  Parser(std::string_view format, EntryMask& mask) : fRest(format), fMask(mask) { fAllowed.set(); }

  void Run() {
    while (!fRest.empty()) {
      const char character = Next();
      if (character == '#') {
        AddPlaces(1 + CountAndSkip('#'));
      } else if (character == '!') {
        if (!fRest.empty()) fPlaceholder = Next();
      } else if (character == '&' || character == '~') {
        fUpperCase = character == '~';
        ReadClass();
      } else {
        AddLiteral(character);
      }
    }
    // Neither places nor fixed characters, as in "&9": the bounds of -1 keep SegmentAt from
    // finding this segment at a caret.
    if (fMask.fSegments.empty()) Add(false, kFreeText, kFreeText);
  }

 private:
  static constexpr int32_t kFreeText = -1;

  char Next() {
    const char character = fRest.front();
    fRest.remove_prefix(1);
    return character;
  }

  int32_t CountAndSkip(char character) {
    const size_t count = std::min(fRest.find_first_not_of(character), fRest.size());
    fRest.remove_prefix(count);
    return static_cast<int32_t>(count);
  }

  void ReadClass() {
    // The "#" is left for Run, so "~#" changes the case and keeps the class.
    if (fRest.empty() || fRest.front() == '#') return;
    Characters set;
    switch (Next()) {
      case '9': AddRange(set, '0', '9'); break;
      case 'A': AddRange(set, 'A', 'Z'); break;
      case '@': AddRange(set, '0', '9'); [[fallthrough]];
      case 'a':
        AddRange(set, 'A', 'Z');
        AddRange(set, 'a', 'z');
        break;
      case '"': {
        const size_t end = std::min(fRest.find('"'), fRest.size());
        set = ReadList(fRest.substr(0, end));
        fRest.remove_prefix(std::min(end + 1, fRest.size()));
        break;
      }
      default: return;
    }
    fAllowed = set;
  }

  int32_t End() const { return static_cast<int32_t>(fMask.fTemplate.size()); }

  void AddPlaces(int32_t count) {
    // Before the template grows, as End gives the first new place: with 3 characters there, 4
    // places run from 3 to 6.
    Add(false, End(), End() + count - 1);
    fMask.fTemplate.append(count, fPlaceholder);
  }

  void AddLiteral(char character) {
    if (!fMask.fSegments.empty() && fMask.fSegments.back().isLiteral) {
      ++fMask.fSegments.back().last;
    } else {
      Add(true, End(), End());
    }
    fMask.fTemplate += character;
  }

  void Add(bool isLiteral, int32_t first, int32_t last) {
    // Fixed characters get an empty set, so that Accept refuses whatever is typed on them.
    fMask.fSegments.push_back(
        {isLiteral, first, last, fPlaceholder, isLiteral ? Characters() : fAllowed, fUpperCase});
  }

  std::string_view fRest;
  EntryMask& fMask;
  char fPlaceholder = '_';
  Characters fAllowed;
  bool fUpperCase = false;
};

EntryMask::EntryMask(PView format) {
  // Has to outlive the branch below, as format then points into it.
  PStr<81> stored;
  if (format.starts_with('|')) format = stored = ResolveNamedFormat(format);
  if (!format.empty()) Parser(format, *this).Run();
}

std::optional<char> EntryMask::Segment::Accept(char character) const {
  // Before the test, so that "~A" takes a typed "b" as "B".
  if (upperCase) character = static_cast<char>(UpperCharKeepDiacritics(CodeOf(character)));
  return allowed[CodeOf(character)] ? std::optional(character) : std::nullopt;
}

int32_t EntryMask::CountPlaces() const {
  if (!IsTemplate()) return -1;
  int32_t count = 0;
  for (const Segment& segment : fSegments) {
    if (!segment.isLiteral) count += segment.last - segment.first + 1;
  }
  return count;
}

const EntryMask::Segment* EntryMask::SegmentAt(int32_t position) const {
  for (const Segment& segment : fSegments) {
    if (segment.first <= position && position <= segment.last) return &segment;
  }
  return nullptr;
}

const EntryMask::Segment* EntryMask::NextPlaces(const Segment* from) const {
  const Segment* end = fSegments.data() + fSegments.size();
  for (from = from ? from + 1 : fSegments.data(); from < end; ++from) {
    if (!from->isLiteral) return from;
  }
  return nullptr;
}

const EntryMask::Segment* EntryMask::PreviousPlaces(const Segment* from) const {
  if (!from) from = fSegments.data() + fSegments.size();
  while (from-- > fSegments.data()) {
    if (!from->isLiteral) return from;
  }
  return nullptr;
}

int32_t EntryMask::LastPlace(int32_t otherwise) const {
  const Segment* last = PreviousPlaces(nullptr);
  return last ? last->last : otherwise;
}

std::bitset<256> EntryMask::GetFirstCharacterSet() const {
  for (const Segment& segment : fSegments)
    if (!segment.isLiteral) return segment.allowed;
  return std::bitset<256>().set();
}

int32_t EntryMask::Fill(std::string& text, std::string_view characters) const {
  const Segment* segment = NextPlaces(nullptr);
  if (!segment) return -1;
  const int32_t caret = segment->first;
  int32_t place = caret;
  for (const char character : characters) {
    if (!segment || place >= static_cast<int32_t>(text.size())) break;
    const std::optional<char> accepted = segment->Accept(character);
    // A refused character uses up no place: "12-3456" put into "__-____" fills in the digits and
    // drops its own hyphen, as the template has one.
    if (!accepted) continue;
    text[place++] = *accepted;
    if (place <= segment->last) continue;
    segment = NextPlaces(segment);
    if (segment) place = segment->first;
  }
  return caret;
}

std::string EntryMask::ReadFilledPlaces(std::string_view text) const {
  if (!IsTemplate()) return std::string(text);
  std::string characters;
  size_t filled = 0;
  for (const Segment& segment : fSegments) {
    const int32_t end = std::min(segment.last + 1, static_cast<int32_t>(text.size()));
    for (int32_t place = segment.first; !segment.isLiteral && place < end; ++place) {
      const char character = text[place];
      // A placeholder that is a digit counts as filled, so the zeros in a mask of zeros are read
      // back.
      const bool isOpen = character == segment.placeholder && (character < '0' || character > '9');
      if (!isOpen || segment.allowed[CodeOf(character)]) characters += character;
      if (!isOpen) filled = characters.size();
    }
  }
  // Cuts off the open places at the end. "1_-23__" gives "123" if the class is digits, and "1_23"
  // if it takes the underscore as well.
  return characters.substr(0, filled);
}

// Changes nothing itself: the step says what to write at the old caret and where the caret goes.
// In "__-____" a digit typed at 1 moves it to 3, past the hyphen; Backspace at 3 opens that place
// and goes back to 1.
EntryMask::Step EntryMask::TypeKey(char key, int32_t caret, int32_t length) const {
  const bool deletesBack = key == kBackspaceCharacter, deletes = key == kForwardDeleteCharacter;
  const bool goesBack = deletesBack || key == kLeftArrowCharacter;
  const Segment* segment = SegmentAt(caret);
  Step step{{}, caret, true};
  switch (key) {
    case kHomeCharacter:
      if (const Segment* first = NextPlaces(nullptr)) step.caret = first->first;
      return step;
    case kEndCharacter: step.caret = LastPlace(caret); return step;
    case kPageUpCharacter:
    case kPageDownCharacter:
    case kUpArrowCharacter:
    case kDownArrowCharacter: return step;
    default: break;
  }
  // Behind the last segment there is nothing to write on: keys that go back land on the last
  // place, others are refused.
  if (!segment) return goesBack ? Step{{}, LastPlace(0), true} : Step{{}, caret, false, true};

  if (deletesBack || deletes) {
    if (!segment->isLiteral) step.write = segment->placeholder;
  } else if (!goesBack && key != kRightArrowCharacter) {
    step.write = segment->Accept(key);
    if (!step.write) return {{}, caret, false};
  }

  if (goesBack) {
    if (caret > segment->first) {
      --step.caret;
    } else if (const Segment* previous = PreviousPlaces(segment)) {
      step.caret = previous->last;
    }
  } else if (deletes) {
    return step;  // what is typed next belongs into the place that is open now
  } else if (caret < segment->last) {
    ++step.caret;
  } else if (const Segment* next = NextPlaces(segment)) {
    step.caret = next->first;
  } else {
    step.caret = length;
    step.leaves = true;
  }
  return step;
}

int32_t EntryMask::PlaceNear(int32_t caret, std::string_view text) const {
  const auto length = static_cast<int32_t>(text.size());
  const Segment* segment = SegmentAt(caret);
  if (segment && segment->isLiteral) segment = NextPlaces(segment);
  const int32_t place = segment ? std::max(caret, segment->first) : LastPlace(length);
  // Not beyond the open end: in "12-3___" a caret wanted at 6 goes to 4, and one on the hyphen at
  // 2 goes to 3.
  return std::min(place, FirstOpenPlace(text));
}

// Walks back from the end and stops at a filled place, so gaps further left don't count: "1_-23__"
// gives 5, a full text its length.
int32_t EntryMask::FirstOpenPlace(std::string_view text) const {
  auto open = static_cast<int32_t>(text.size());
  for (const Segment* segment = PreviousPlaces(nullptr); segment;
       segment = PreviousPlaces(segment)) {
    for (int32_t place = std::min(segment->last, static_cast<int32_t>(text.size()) - 1);
         place >= segment->first; --place) {
      if (text[place] != segment->placeholder) return open;
      open = place;
    }
  }
  return open;
}

// The end is exclusive and the length stays the same: clearing 1 to 4 in "12-3456" gives
// "1_-_456".
void EntryMask::ClearPlaces(std::string& text, int32_t start, int32_t end) const {
  end = std::min(end, static_cast<int32_t>(text.size()));
  for (; start < end; ++start) {
    const Segment* segment = SegmentAt(start);
    if (segment && !segment->isLiteral) text[start] = segment->placeholder;
  }
}

// With a template the place decides, so the character passes here and Fill and TypeKey test it.
std::optional<char> EntryMask::Accept(char character) const {
  return IsFree() ? fSegments[0].Accept(character) : character;
}

std::string EntryMask::Sift(std::string_view characters) const {
  std::string sifted;
  for (const char character : characters)
    if (const std::optional<char> accepted = Accept(character)) sifted += *accepted;
  return sifted;
}

}  // namespace zv
