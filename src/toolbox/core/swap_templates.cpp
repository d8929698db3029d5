/*
 * Turns a text description of record layouts into trees of nodes, then walks such a tree along a
 * block of data and reverses its 16-bit and 32-bit numbers in place. Loading fetches the file and
 * the keyword list, and parsing replaces the two global tables that every later swap looks in, so
 * templates must be loaded before data can be swapped. The walk also stores counts in the nodes
 * themselves, where later entries of the same template read them; two walks over one template must
 * therefore not run at the same time.
 */
#include "toolbox/core/swap_templates.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <memory>

#include "platform/files/resources.h"
#include "platform/files/whole_file.h"
#include "resources/toolbox/byte_swap.h"
#include "toolbox/core/extensions_folder.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

constexpr int32_t kHighestNumber = 32767;

// The values are positions in the keyword list, so both must keep the same order. A value without
// a name here is accepted by the parser but does nothing in a walk.
enum Kind : int32_t {
  kBytes = 1,
  kShorts = 2,
  kLongs = 3,
  kPString = 4,
  kSkip = 5,
  kRepeatByEntry = 6,
  kRepeat = 7,
  kEnd = 8,
  kTemplate = 9,  // or a group within one
  kReals = 11,
  kSwitch = 12,
  kCase = 13,
  kEndSwitch = 14,
  kEndCase = 15,
  kEven = 16,
  kQuad = 17,
};

struct Node {
  Kind kind = kTemplate;
  std::string name;
  int32_t number = 1;        // a count, a template's number, a case, or the entry referred to
  // Borrowed from gTemplates, which holds its nodes by pointer, so the address stays good while
  // that vector grows.
  Node* repeated = nullptr;  // an earlier template
  std::vector<std::unique_ptr<Node>> entries;
  // Written by Walker::SwapNumbers and read by Walker::ValueOf for repeats and switches that
  // depend on it.
  int32_t lastValue = 0;  // the last number swapped here, in our order
};

// Templates stay when another takes their number: earlier ones may refer to them.
std::vector<std::unique_ptr<Node>> gTemplates;
// The index is the template's number. Unused numbers are null, and the nodes belong to gTemplates.
std::vector<Node*> gByNumber;

struct Word {
  std::string_view text;
  bool isBracketed = false;
};

// Reads line by line and calls itself for groups. It only borrows the text and the keywords, which
// must outlive it.
class Parser {
 public:
  Parser(std::string_view text, const std::vector<std::string>& keywords)
      : fText(text), fKeywords(keywords) {}

  void Run() {
    while (std::unique_ptr<Node> node = ParseNode()) {
      // A template whose number is missing reads as 0 and is dropped here, so nothing can refer to
      // it later.
      if (node->number < 1 || node->number > kHighestNumber) {
        Complain("a template's number is out of range", node->name);
        continue;
      }
      if (gByNumber.size() <= static_cast<size_t>(node->number)) gByNumber.resize(node->number + 1);
      // Entered only once it is complete. Its own lines therefore can't find it, repeats point to
      // earlier templates only, and the recursion of a walk comes to an end.
      gByNumber[node->number] = node.get();
      gTemplates.push_back(std::move(node));
    }
  }

 private:
  // Null at the end of the text.
  std::unique_ptr<Node> ParseNode() {
    Word first;
    do {
      if (!NextLine()) return nullptr;
      first = NextWord();
    } while (first.text.empty());
    auto node = std::make_unique<Node>();
    const auto keyword = std::ranges::find(fKeywords, first.text);
    // Index 0 is the placeholder for no keyword, so it counts like an unknown word: the line then
    // opens a template or a group with that word as its name.
    node->kind = keyword == fKeywords.end() || keyword == fKeywords.begin()
                     ? kTemplate
                     : static_cast<Kind>(keyword - fKeywords.begin());
    switch (node->kind) {
      case kBytes:
      case kShorts:
      case kLongs:
      case kReals: ReadCountOrName(*node); break;
      case kSkip: node->number = NextNumber(); break;
      case kRepeatByEntry:
        node->number = FindEntry(NextWord().text);
        node->repeated = FindTemplate(NextWord().text);
        break;
      case kRepeat:
        node->number = NextNumber();
        node->repeated = FindTemplate(NextWord().text);
        break;
      case kTemplate:
        node->name = first.text;
        node->number = NextNumber();
        ParseEntries(*node, kEnd);
        break;
      case kSwitch:
        node->number = FindEntry(NextWord().text);
        ParseEntries(*node, kEndSwitch);
        break;
      case kCase:
        node->number = NextNumber();
        ParseEntries(*node, kEndCase);
        break;
      case kPString:
      case kEnd:
      case kEndSwitch:
      case kEndCase:
      case kEven:
      case kQuad: break;
    }
    return node;
  }

  // Collects entries up to the closing line, which is read and dropped; the end of the text closes
  // the group too. fTemplate stays on the outermost node throughout, so references inside nested
  // groups are looked up among the direct entries of the whole template.
  void ParseEntries(Node& node, Kind end) {
    const bool isOutermost = !fTemplate;
    if (isOutermost) fTemplate = &node;
    for (std::unique_ptr<Node> entry; (entry = ParseNode()) && entry->kind != end;)
      node.entries.push_back(std::move(entry));
    if (isOutermost) fTemplate = nullptr;
  }

  // "[4]" means four items without a name, while a bare word names a single item that later lines
  // can refer to.
  void ReadCountOrName(Node& node) {
    const Word word = NextWord();
    if (word.isBracketed) {
      node.number = NumberOf(word.text);
    } else {
      node.name = word.text;
    }
  }

  bool NextLine() {
    const size_t start = fText.find_first_not_of("\r\n");
    if (start == std::string_view::npos) return false;
    fText.remove_prefix(start);
    fLine = fText.substr(0, fText.find_first_of("\r\n"));
    fText.remove_prefix(fLine.size());
    return true;
  }

  // Empty at the end of the line.
  Word NextWord() {
    const size_t start = std::min(fLine.find_first_not_of(" \t[]"), fLine.size());
    Word word;
    // The bracket is looked for among the separators just skipped. With " [4]" left on the line,
    // start is 2, the word is "4" and "]" remains for the next call.
    word.isBracketed = fLine.substr(0, start).find('[') != std::string_view::npos;
    fLine.remove_prefix(start);
    word.text = fLine.substr(0, fLine.find_first_of(" \t[]"));
    fLine.remove_prefix(word.text.size());
    return word;
  }

  int32_t NextNumber() { return NumberOf(NextWord().text); }

  static int32_t NumberOf(std::string_view digits) {
    int32_t number = 0;
    // Digits that can't be read, or a number too large, leave 0; "12x" gives 12.
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
  }

  // -1, and a complaint, for a name that nothing before it has.
  int32_t FindEntry(std::string_view name) const {
    for (size_t i = 0; fTemplate && i < fTemplate->entries.size(); ++i) {
      if (fTemplate->entries[i]->name == name) return static_cast<int32_t>(i);
    }
    Complain("no entry has this name", name);
    // The walker takes -1 as a count of 0 for a repeat, and passes over a switch altogether.
    return -1;
  }

  static Node* FindTemplate(std::string_view name) {
    for (Node* node : gByNumber) {
      if (node && node->name == name) return node;
    }
    Complain("no template before has this name", name);
    return nullptr;
  }

  static void Complain(const char* fault, std::string_view name) {
    std::fprintf(stderr, "ByteSwap.txt: %s: %.*s\n", fault, static_cast<int>(name.size()),
                 name.data());
  }

  std::string_view fText, fLine;
  const std::vector<std::string>& fKeywords;
  Node* fTemplate = nullptr;  // the one whose lines are being read
};

// Moves fPosition through the data and never beyond its end. Once fIsPastEnd is set it stays set,
// and the loops stop.
class Walker {
 public:
  Walker(std::span<char> data, bool isOutgoing) : fData(data), fIsOutgoing(isOutgoing) {}

  void Walk(Node& node, Node& enclosing) {
    switch (node.kind) {
      case kBytes:
      case kSkip: Skip(node.number); break;
      // Each takes ten bytes, which are passed over unchanged. The product is 64 bits wide so that
      // a large count can't overflow.
      case kReals: Skip(int64_t{node.number} * 10); break;
      case kPString:
        // The length byte counts itself out: a length of 3 moves on by 4 bytes.
        if (Has(1)) Skip(1 + static_cast<uint8_t>(fData[fPosition]));
        break;
      case kShorts: SwapNumbers<be16>(node); break;
      case kLongs: SwapNumbers<be32>(node); break;
      case kRepeatByEntry: Repeat(node, ValueOf(node, enclosing)); break;
      case kRepeat: Repeat(node, node.number); break;
      case kTemplate:
      case kCase:
        for (const auto& entry : node.entries) {
          if (fIsPastEnd) return;
          // Groups and cases hand on the same enclosing template, because the entry indexes within
          // them refer to it.
          Walk(*entry, enclosing);
        }
        break;
      case kSwitch: WalkCase(node, ValueOf(node, enclosing), enclosing); break;
      case kEven: Align(2); break;
      case kQuad: Align(4); break;
      case kEnd:
      case kEndSwitch:
      case kEndCase: break;
    }
  }

  bool IsPastEnd() const { return fIsPastEnd; }
  int32_t Position() const { return static_cast<int32_t>(fPosition); }

 private:
  bool Has(int64_t count) {
    fIsPastEnd |= count > static_cast<int64_t>(fData.size() - fPosition);
    return !fIsPastEnd;
  }

  void Skip(int64_t count) {
    // When too little data is left the position stays where it is, so the bytes reported as
    // covered end with the last complete step.
    if (count > 0 && Has(count)) fPosition += count;
  }

  // The end of the data is aligned as it is.
  void Align(size_t unit) {
    fPosition += std::min(reinterpret_cast<uintptr_t>(&fData[0] + fPosition) % unit,
                          fData.size() - fPosition);
  }

  template <class Field>
  void SwapNumbers(Node& node) {
    for (int32_t left = node.number; left > 0 && Has(sizeof(Field)); --left) {
      Field& field = reinterpret_cast<Field&>(fData[fPosition]);
      // The value must be taken while the bytes are in our order: before the reversal for data
      // that goes, after it for data that came. Incoming 03 00 becomes 00 03 and is kept as 3. In
      // a run of numbers the last one stays.
      if (fIsOutgoing) node.lastValue = field;
      std::ranges::reverse(field.b);
      if (!fIsOutgoing) node.lastValue = field;
      fPosition += sizeof(Field);
    }
  }

  static int32_t ValueOf(const Node& node, const Node& enclosing) {
    return node.number < 0 ? 0 : enclosing.entries[node.number]->lastValue;
  }

  void Repeat(Node& node, int32_t count) {
    if (!node.repeated) return;
    for (; count > 0 && !fIsPastEnd; --count) {
      const size_t before = fPosition;
      // The repeated template is its own enclosing one, since its indexes count its own entries.
      Walk(*node.repeated, *node.repeated);
      if (fPosition == before) return;  // it would go on so
    }
  }

  void WalkCase(Node& node, int32_t value, Node& enclosing) {
    if (node.number < 0) return;
    const auto found =
        std::ranges::find(node.entries, value, [](auto& entry) { return entry->number; });
    // A value without a case takes up no bytes, and the walk goes on behind the switch.
    if (found != node.entries.end()) Walk(**found, enclosing);
  }

  std::span<char> fData;
  size_t fPosition = 0;
  bool fIsOutgoing;
  bool fIsPastEnd = false;
};

int16_t Swap(int32_t number, std::span<char> data, bool isOutgoing, int32_t* covered) {
  Walker walker(data, isOutgoing);
  const bool isKnown = number > 0 && static_cast<size_t>(number) < gByNumber.size();
  if (Node* node = isKnown ? gByNumber[number] : nullptr) walker.Walk(*node, *node);
  // On kSwapPastEnd the numbers within the covered bytes have already been reversed.
  if (covered) *covered = walker.Position();
  return walker.IsPastEnd() ? kSwapPastEnd : int16_t{0};
}

}  // namespace

OSErr LoadByteSwapTemplates() {
  std::string text;
  if (const OSErr error = ReadWholeFile(ExtensionsFolder() + "/ByteSwap.txt", &text)) return error;
  std::vector<std::string> keywords(1);  // item 1 is none
  Str255 keyword;
  // Item k + 1 lands at index k, matching Kind, and the first empty string ends the list.
  for (int16_t item = 2; GetIndString(keyword, kSwapKeywordTexts.list, item), keyword[0] != 0;
       ++item)
    keywords.emplace_back(PView(keyword));
  ParseByteSwapTemplates(text, keywords);
  return 0;
}

void ParseByteSwapTemplates(std::string_view text, const std::vector<std::string>& keywords) {
  gByNumber.clear();
  gTemplates.clear();
  Parser(text, keywords).Run();
}

int16_t SwapDataByTemplate(int32_t number, std::span<char> data, int32_t* covered) {
  return Swap(number, data, false, covered);
}

int16_t SwapDataByTemplateOut(int32_t number, std::span<char> data, int32_t* covered) {
  return Swap(number, data, true, covered);
}

}  // namespace zv
