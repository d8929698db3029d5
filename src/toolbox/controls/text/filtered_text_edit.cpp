/*
 * Lets into an entry field only what its mask and its 8-bit set can hold. Free text goes through
 * AsStored, is sifted by the mask's set and cut to the limit before the base class inserts it.
 * With a template the text keeps its length: characters overwrite places, and a selection of one
 * character marks the current place. Edits by the user go to the base class's SetText or
 * HandleKey, not back through the override here, which would fill the template anew.
 * fLacksCharacters remembers that an insertion lost something, until a deletion, typed text or a
 * new text ends it.
 */
#include "toolbox/controls/text/filtered_text_edit.h"

#include <algorithm>
#include <cctype>
#include <optional>
#include <utility>

#include "platform/base/plain_letters.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_caret.h"
#include "resources/toolbox/system.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int16_t kRefusalBeep = 8;

bool IsDeletion(char key) { return key == kBackspaceCharacter || key == kForwardDeleteCharacter; }

bool EditsOrMoves(char key) {
  return IsDeletion(key) || IsNavigationKey(static_cast<uint8_t>(key));
}

VKeySwitch KeyFor(char character) {
  VStr<1> text;
  text.FromChar(character);
  return VKeySwitch(text.GetCharAt(1), 0, false, false, false);
}

std::string MacBytes(const VString& text) {
  return std::string(ByteView(text).operator std::string_view());
}

// Only the first "^" is replaced, and a remark without one comes back unchanged. Callers with
// nothing to name pass an empty text.
std::u16string RemarkWith(TextId text, std::u16string_view inserted) {
  std::u16string remark(VText(GetIndexedString(text).View()).GetView());
  if (const size_t place = remark.find(u'^'); place != remark.npos)
    remark.replace(place, 1, inserted);
  return remark;
}

void Tell(std::u16string_view remark) {
  SysBeep(kRefusalBeep);
  UiShowRemark(remark);
}

// What looks the same in pages and documents, but isn't found by what people type.
std::u16string AsTyped(std::u16string_view text) {
  // A ligature becomes two characters, so the result can be longer than what came in.
  // InsertFiltered therefore measures the room only after this step.
  std::u16string typed;
  for (const char16_t character : text) {
    switch (character) {
      case u'\u00A0': typed += u' '; break;
      case u'\u2019': typed += u'\''; break;
      case u'\uFB01': typed += u"fi"; break;
      case u'\uFB02': typed += u"fl"; break;
      default: typed += character; break;
    }
  }
  return typed;
}

// One that is copied alone may have a line's end behind it.
bool HasClipboardSeveralCells() {
  constexpr std::u16string_view kEnds = u"\r\t";
  VText text;
  if (!GetClipboardText(text)) return false;
  const std::u16string_view cells = text.GetView();
  const size_t first = cells.find_first_not_of(kEnds);
  // "10\t20\r" is several cells: the first end is at 2, before the last other character at 4.
  // "10\r" is one, as its end at 2 lies behind the last digit at 1. With nothing but ends, `first`
  // is npos and the answer is false.
  return cells.find_first_of(kEnds, first) < cells.find_last_not_of(kEnds) && first != cells.npos;
}

// Signs between them don't count.
ptrdiff_t CountLettersAndDigits(std::string_view text) {
  // Bytes from 0x80 up count whatever they are, since std::isalnum knows the accented letters of
  // the Mac set only if the C locale does. The cast is needed because a negative char is no valid
  // argument for it.
  return std::ranges::count_if(text, [](char c) {
    return static_cast<uint8_t>(c) >= 0x80 || std::isalnum(static_cast<unsigned char>(c));
  });
}

ptrdiff_t CountVisible(std::string_view text) {
  // Blanks and control characters are left out, so that sifting "1 250" down to "1250" is no loss.
  return std::ranges::count_if(text, [](char c) { return static_cast<uint8_t>(c) > ' '; });
}

}  // namespace

std::u16string VFilteredTextEdit::AsStored(std::u16string_view text, std::u16string& lost) const {
  int32_t start, end;
  GetSelection(start, end);
  VText before;
  // The character before the selection goes in front as context for PlainTextAt. The loop starts
  // behind it, so it is neither stored again nor reported as lost.
  if (start > 0) GetText(before, start - 1, start);
  const std::u16string whole = std::u16string(before.GetView()) + std::u16string(text);
  const auto isKept = [this](UniChar character) { return HasCode(character); };
  std::u16string stored;
  for (size_t i = whole.size() - text.size(); i < whole.size(); ++i) {
    const std::u16string plain = isKept(whole[i]) ? whole.substr(i, 1) : PlainTextAt(whole, i);
    (std::ranges::all_of(plain, isKept) ? stored += plain : lost += whole[i]);
  }
  if (!lost.empty()) Tell(RemarkWith(kNotStoredHereText, lost));
  return stored;
}

void VFilteredTextEdit::SetMask(EntryMask mask) {
  fMask = std::move(mask);
  // Without a template the present text stays as it is and isn't checked against the new set.
  if (!fMask.IsTemplate()) return;
  VStr<255> text;
  text.SetChars(fMask.GetTemplate(), kMacCharSet);
  VFrameTextEdit::SetText(text);
}

// Without a template the text goes in unsifted and uncut. With one, `part` has no effect: the
// places are always filled from the empty template, and what doesn't fit is dropped without a
// remark.
void VFilteredTextEdit::SetText(const VString& text, TextPart part) {
  fLacksCharacters = false;
  if (!fMask.IsTemplate()) return VFrameTextEdit::SetText(text, part);
  std::string characters = fMask.GetTemplate();
  const int32_t place = fMask.Fill(characters, MacBytes(text));
  VText now;
  now.SetChars(characters, kMacCharSet);
  VFrameTextEdit::SetText(now);
  // Fill answers -1 for a template of fixed characters alone, and then the end of the text is
  // used.
  SelectPlace(place < 0 ? GetLength() : place);
}

void VFilteredTextEdit::ShowStoredText(const VString& text) {
  SetText(text);
  // Read back and counted: "555-0394x7" has nine letters and digits, of which seven digit places
  // hold seven, so the template is given up. The hyphen doesn't count, so "555-0394" keeps it.
  const std::string held = fMask.ReadFilledPlaces(MacText());
  if (CountLettersAndDigits(held) < CountLettersAndDigits(MacBytes(text)))
    SetTextWithoutTemplate(text);
}

void VFilteredTextEdit::ShowStoredNumber(const VString& text) {
  SetText(text);
  if (!fMask.IsTemplate()) return;
  // Counting digits wouldn't do here: "12.50" in digit places reads back as "1250", with as many
  // digits but another value.
  const std::string held = fMask.ReadFilledPlaces(MacText());
  if (ReadTypedNumber(held) != ReadTypedNumber(MacBytes(text))) SetTextWithoutTemplate(text);
}

void VFilteredTextEdit::SetTextWithoutTemplate(const VString& text) {
  // The limit is part of the mask and would go with it. The emptied mask also sends SetText down
  // its plain branch, and it stays empty until SetMask is called again.
  const int32_t limit = fMask.GetLimit();
  fMask = {};
  fMask.SetLimit(limit);
  SetText(text);
}

std::string VFilteredTextEdit::MacText() const {
  VText text;
  GetText(text);
  return MacBytes(text);
}

int32_t VFilteredTextEdit::GetFilledCharacters(VString& text) const {
  GetText(text);
  if (fMask.IsTemplate()) text.SetChars(fMask.ReadFilledPlaces(MacBytes(text)), kMacCharSet);
  return text.GetLength();
}

void VFilteredTextEdit::InsertText(const VString& text, int32_t start) {
  if (fMask.IsTemplate()) return;
  SetSelection(start, start);
  InsertFiltered(text);
}

void VFilteredTextEdit::InsertFiltered(const VString& text) {
  constexpr int32_t kLongestName = 80;  // which may stand in a field with room for several lines
  // Text for several lines keeps its typographic characters only when the limit is above 80. A
  // shorter field is treated like a single line and gets them as they would be typed.
  const bool isNote = GetOption(kTextMultiLine) && fMask.GetLimit() > kLongestName;
  std::u16string lost;
  const std::u16string given{std::u16string_view(UniView(text))};
  VText allowed(AsStored(isNote ? given : AsTyped(given), lost));
  fLacksCharacters = !lost.empty();
  if (fMask.IsFree()) {
    const std::string all = MacBytes(allowed), sifted = fMask.Sift(all);
    if (CountVisible(sifted) < CountVisible(all)) {
      fLacksCharacters = true;  // 1250.50 without its point is another number
      Tell(RemarkWith(kNoPlaceHereText, {}));
    }
    allowed.SetChars(sifted, kMacCharSet);
  }
  int32_t start, end;
  // With a limit of 10, a text of 12 and 3 selected, the limit leaves 1, but the 3 selected may be
  // replaced by as many. With nothing selected the room is 0, never negative.
  GetSelection(start, end);
  // A text that is too long already may at least be corrected.
  const int32_t room = std::max(fMask.GetLimit() - (GetLength() - (end - start)), end - start);
  if (allowed.GetLength() > room) {
    allowed.KeepSubString(1, room);
    const VText limit(std::to_string(fMask.GetLimit()));
    const std::u16string remark = RemarkWith(kEndLeftOutText, limit.GetView());
    // AsStored has already told of the lost characters. Both are said together here, so that the
    // second remark still contains the first.
    Tell(lost.empty() ? remark : RemarkWith(kNotStoredHereText, lost) + u' ' + remark);
  }
  // When nothing is left, the selection stays and the text doesn't count as modified.
  if (allowed.IsEmpty()) return;
  VFrameTextEdit::SetText(allowed, TextPart::kSelection);
  SetModified(true);
}

KeyResult VFilteredTextEdit::HandleKey(VKeySwitch& key) {
  const char typed = key.GetCharCode();
  // Moving the caret keeps the mark; deleting or typing text ends it.
  fLacksCharacters &= !IsDeletion(typed) && key.GetTypedText().empty();
  if (!key.GetTypedText().empty() && !key.HasCommandKey()) {
    std::u16string lost;
    const std::u16string stored = AsStored(key.GetTypedText(), lost);
    if (stored.empty()) return kKeyNotUsed;
    // A replacement of several characters can't travel in one key, so it goes in as text. A
    // template has one place per key and takes just the first character.
    if (stored.size() > 1 && !fMask.IsTemplate()) {
      if (GetOption(kTextReadOnly)) return kKeyNotUsed;
      return InsertFiltered(VText(stored)), kKeyUsed;
    }
    if (stored != key.GetTypedText()) key.SetCharacter(stored[0]);
  }
  if (fMask.IsTemplate()) return TypeInTemplate(key);
  if (!HasRoomFor(typed)) {
    SysBeep(kRefusalBeep);
    return kKeyNotUsed;
  }
  if (!fMask.IsFree() || EditsOrMoves(typed)) return VFrameTextEdit::HandleKey(key);
  const std::optional<char> accepted = fMask.Accept(typed);
  if (!accepted) return kKeyNotUsed;
  VKeySwitch changed = KeyFor(*accepted);
  // An unchanged character keeps its original key, because one from KeyFor carries nothing but the
  // character.
  return VFrameTextEdit::HandleKey(*accepted == typed ? key : changed);
}

bool VFilteredTextEdit::HasRoomFor(char key) const {
  int32_t start, end;
  GetSelection(start, end);
  // One character in place of a selection can't make the text longer, so it is allowed even in a
  // full field.
  return start < end || EditsOrMoves(key) || GetLength() < fMask.GetLimit();
}

KeyResult VFilteredTextEdit::TypeInTemplate(VKeySwitch& key) {
  if (GetOption(kTextReadOnly)) return kKeyNotUsed;
  const char typed = key.GetCharCode();
  int32_t start, end;
  GetSelection(start, end);
  // One selected character is just the caret of a template. A wider selection is emptied first,
  // after which the key goes to the place found there.
  if (end - start > 1 && !IsNavigationKey(static_cast<uint8_t>(typed))) {
    // Asked before anything is cleared, so that a refused key doesn't wipe the selection.
    if (!IsDeletion(typed) && !MayReplace(typed, start, end)) return kKeyNotUsed;
    ClearSelectedPlaces();
    if (IsDeletion(typed)) return kKeyUsed;
    GetSelection(start, end);
  }
  const EntryMask::Step step = fMask.TypeKey(typed, start, GetLength());
  // A deletion at a place that is open already would write the placeholder over itself and could
  // pass for a change. Then only the caret moves.
  const bool isOpen = step.write && MacText()[start] == *step.write;
  if (step.write && !(isOpen && IsDeletion(typed))) {
    // The character is selected and typed over, which keeps the length and with it the positions
    // of the template.
    SetSelection(start, start + 1);
    VKeySwitch written = KeyFor(*step.write);
    VFrameTextEdit::HandleKey(written);
  }
  SelectPlace(step.caret);
  if (step.leaves) return kKeyLeavesForward;
  return step.isTaken ? kKeyUsed : kKeyNotUsed;
}

std::string VFilteredTextEdit::TextWithout(int32_t start, int32_t end) const {
  std::string characters = MacText();
  fMask.ClearPlaces(characters, start, end);
  return characters;
}

bool VFilteredTextEdit::MayReplace(char typed, int32_t start, int32_t end) const {
  // Tried on a copy with the selection emptied, since the first open place may then be another
  // one.
  const int32_t place = fMask.PlaceNear(start, TextWithout(start, end));
  return fMask.TypeKey(typed, place, GetLength()).write.has_value();
}

void VFilteredTextEdit::ClearSelectedPlaces() {
  if (GetOption(kTextReadOnly)) return;
  int32_t start, end;
  GetSelection(start, end);
  const std::string characters = TextWithout(start, end);
  VText cleared;
  // The piece is as long as the selection it replaces, so the characters behind it stay in their
  // positions.
  cleared.SetChars(std::string_view(characters).substr(start, end - start), kMacCharSet);
  VFrameTextEdit::SetText(cleared, TextPart::kSelection);
  SetModified(true);
  SelectPlace(fMask.PlaceNear(start, characters));
}

void VFilteredTextEdit::Cut() {
  if (!fMask.IsTemplate()) return VFrameTextEdit::Cut();
  if (GetOption(kTextReadOnly) || GetOption(kTextPassword)) return;
  // Copied first, while the characters are still there. A password never gets this far.
  Copy();
  ClearSelectedPlaces();
}

void VFilteredTextEdit::Clear(bool all) {
  if (!fMask.IsTemplate()) return VFrameTextEdit::Clear(all);
  if (all) SelectAll();
  ClearSelectedPlaces();
}

void VFilteredTextEdit::Click(const VClic& click) {
  VFrameTextEdit::Click(click);
  if (!fMask.IsTemplate()) return;
  int32_t start, end;
  GetSelection(start, end);
  // A selection drawn over several characters is kept, for deleting or copying; a mere click is
  // moved to a place.
  if (end - start <= 1) SelectPlace(fMask.PlaceNear(start, MacText()));
}

void VFilteredTextEdit::Undo() {
  VFrameTextEdit::Undo();
  // Remembers one step: after a lossy paste, Undo clears the mark and Redo brings it back. A
  // second Undo in a row overwrites the memory with false.
  fLackedBeforeUndo = std::exchange(fLacksCharacters, false);
}

void VFilteredTextEdit::Redo() {
  VFrameTextEdit::Redo();
  fLacksCharacters = std::exchange(fLackedBeforeUndo, false);
}

void VFilteredTextEdit::Paste() {
  if (GetOption(kTextReadOnly)) return;
  // Must come before the test of the cells, because InsertFiltered sets fLacksCharacters afresh.
  InsertAsPaste(VText(std::u16string_view(GetContentObject().GetTextToPaste())));
  // In one line only blanks part them: "10 20" would be 1020.
  if (!fMask.IsTemplate() && !GetOption(kTextMultiLine) && HasClipboardSeveralCells())
    fLacksCharacters = true;
}

// The characters fill all places anew, whatever stands between them: "555-0394" is a phone, too.
void VFilteredTextEdit::InsertAsPaste(const VString& text) {
  if (!fMask.IsTemplate()) return InsertFiltered(text);
  // Filling starts from emptied places, so a short paste leaves nothing of the old entry behind
  // it. If the result equals the emptied text, nothing fitted, and the entry is left alone.
  const std::string open = TextWithout(0, GetLength());
  std::string filled = open;
  const std::string given = MacBytes(text);
  fMask.Fill(filled, given);
  const bool isNothing = filled == open;
  if (isNothing ||
      CountLettersAndDigits(fMask.ReadFilledPlaces(filled)) < CountLettersAndDigits(given))
    Tell(RemarkWith(kNoPlaceHereText, {}));
  if (isNothing) return;
  SelectAll();
  VText now;
  now.SetChars(filled, kMacCharSet);
  VFrameTextEdit::SetText(now, TextPart::kSelection);
  SetModified(true);
  SelectPlace(fMask.FirstOpenPlace(filled));
}

}  // namespace zv
