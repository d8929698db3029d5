/*
 * Edits the text of a field and, when a number kind is set, turns down typed and pasted text that
 * could not become such a number. HandleKey first gives up the keys that belong to the control,
 * then asks MayInsert about those that add text; InsertAsPaste asks it too. Menu commands get
 * their state from GetEditState through GetCommand and are carried out in HandleMessage. Dropped
 * text waits in fDrop until Idle takes it.
 */
#include "toolbox/controls/text/edit_frame.h"

#include "platform/ui/sound.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/command.h"
#include "toolbox/views/frames/key_switch.h"
#include "toolbox/views/frames/view.h"

namespace zv {
namespace {

constexpr uint32_t kUsualOptions = kTextEnterable | kTextVisible | kTextHorizontalAutoScroll |
                                   kTextDragAndDrop | kTextSelectionWhenInactive;
constexpr uint32_t kOfSeveralLines = kTextMultiLine | kTextWordWrap | kTextVerticalAutoScroll;

// True leaves the key to the control. The keys listed are settled before the command key is looked
// at, so Command-Left stays in the editor while Command with a letter goes out.
bool IsForControl(const VKeySwitch& key, bool multiLine) {
  switch (key.GetKey()) {
    case kTabKey:
    case kEnterKey:
    case kEscapeKey: return true;
    case kReturnKey:
    case kUpKey:
    case kDownKey:
    case kPageUpKey:
    case kPageDownKey: return !multiLine;
    case kLeftKey:  // by words with the command key, as in fields
    case kRightKey:
    case kDeleteKey:
    case kForwardDeleteKey: return false;
    default: return key.HasCommandKey();
  }
}

// Deletions are told by their key, as a delete character can be 127, which is above the space.
// They aren't tested against the number kind.
bool ChangesText(const VKeySwitch& key) {
  return key.GetCharacter() >= u' ' && key.GetKey() != kDeleteKey &&
         key.GetKey() != kForwardDeleteKey;
}

}  // namespace

VNatifEditFrame::VNatifEditFrame(VView* parent, const VRect* bounds, bool multiLine)
    : VFrameTextEdit(parent, kUsualOptions | (multiLine ? kOfSeveralLines : 0), bounds) {
  VStr<255> font;
  int16_t size = 0;
  bool bold = false, italic = false;
  const VNoDrawFrameTextEdit quiet(this);
  if (GetLookFont(kButtonFont, font, size, bold, italic)) {
    // GetFNum gives 0 for a font it doesn't know, and 0 then stands for the system font.
    int16_t number = 0;
    PStr<255> name;
    font.ToPString(name);
    GetFNum(name, &number);
    SetFont(number);
    SetFontSize(size);
    SetBold(bold);
    SetItalic(italic);
  }
  SetDropOwner(*this);
}

void VNatifEditFrame::SetValue(const VValue& value) {
  VText text;
  value.GetString(text);
  SetText(text);
  SetModified(false);
}

void VNatifEditFrame::GetValue(VValue& value) const {
  VText text;
  GetText(text);
  value.FromString(text);
}

bool VNatifEditFrame::MayInsert(std::u16string_view text) const {
  if (fNumbers == NumberKind::kNone) return true;
  int32_t start, end;
  GetSelection(start, end);
  VText before, behind;
  GetText(before, 0, start);
  GetText(behind, end);
  // The text as it would be afterwards: with "1234", a selection from 1 to 3 and ".5" typed, "1" +
  // ".5" + "4" is judged, so "1.54".
  std::u16string then{UniView(before)};
  then.append(text).append(UniView(behind));
  return MayBecomeNumber(then, fNumbers);
}

KeyResult VNatifEditFrame::HandleKey(VKeySwitch& key) {
  if (IsForControl(key, GetOption(kTextMultiLine))) return kKeyNotUsed;
  if (ChangesText(key) && !MayInsert(key.GetTypedText())) {
    SysBeep(1);
    // Used although refused, so that the key doesn't go on to the control.
    return kKeyUsed;
  }
  return VFrameTextEdit::HandleKey(key);
}

bool VNatifEditFrame::HandleClick(VClic& click) {
  Click(click);
  return true;
}

// A press beside the selection takes the caret there.
bool VNatifEditFrame::HandleContextClick(VClic& click) {
  constexpr int16_t kEditMenu = 540;
  int32_t start, end;
  GetSelection(start, end);
  const int32_t place = OffsetAtPoint(click.GetX(), click.GetY());
  // With 3 to 7 selected, a press at 7 keeps the selection and one at 8 moves the caret; a
  // negative offset changes nothing.
  if (place >= 0 && (place < start || place > end)) SetSelection(place, place);
  if (VMacResFile* file = VEngine::GetHostResFile())
    PopUpContextMenu(*file, kEditMenu, click.GetX(), click.GetY());
  return true;
}

VCommand* VNatifEditFrame::GetCommand(int32_t number) {
  if (number < kEditUndo || number > kEditSelectAll) return VFrameTextEdit::GetCommand(number);
  // Indexed by the number less kEditUndo, so the order must follow the command numbers without a
  // gap. The editors share the table, so a command's state is that of the editor asked last.
  static VCommand commands[] = {VCommand(kEditUndo),     VCommand(kEditRedo),  VCommand(kEditCut),
                                VCommand(kEditCopy),     VCommand(kEditPaste), VCommand(kEditClear),
                                VCommand(kEditSelectAll)};
  VCommand& command = commands[number - kEditUndo];
  command.SetEnabled(GetEditState() & EditBit(static_cast<EditCommand>(number)), Redraw::kNone);
  return &command;
}

void VNatifEditFrame::Paste() {
  if (!GetOption(kTextReadOnly))
    InsertAsPaste(VText(std::u16string_view(GetContentObject().GetTextToPaste())));
}

void VNatifEditFrame::InsertAsPaste(const VString& text) {
  if (MayInsert(UniView(text)))
    VFrameTextEdit::InsertAsPaste(text);
  else
    SysBeep(1);
}

void VNatifEditFrame::Idle(bool busy) {
  VFrameTextEdit::Idle(busy);
  // Emptied before the drop is taken, so that it isn't inserted twice if Idle runs again
  // meanwhile.
  if (const std::optional<TextDrop> drop = std::exchange(fDrop, {})) {
    RequestFocus();
    TakeDrop(*drop);
  }
}

// --- Editing ---

intptr_t VNatifEditFrame::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kEditUndo: Undo(); return 1;
    case kEditRedo: Redo(); return 1;
    case kEditCut: Cut(); return 1;
    case kEditCopy: Copy(); return 1;
    case kEditPaste: Paste(); return 1;
    case kEditClear: Clear(false); return 1;
    case kEditSelectAll: SelectAll(); return 1;
    default: return VFrameTextEdit::HandleMessage(sender, message, parameter);
  }
}

int32_t VNatifEditFrame::GetEditState() {
  int32_t start, end;
  GetSelection(start, end);
  const bool mayChange = !GetOption(kTextReadOnly), hasSelection = end > start;
  int32_t state = 0;
  const auto allow = [&](EditCommand command, bool isPossible) {
    if (isPossible) state |= EditBit(command);
  };
  allow(kEditUndo, CanUndo());
  allow(kEditRedo, CanRedo());
  allow(kEditCut, hasSelection && mayChange);
  allow(kEditCopy, hasSelection);
  allow(kEditPaste, mayChange && MayPaste({"utxt"_4, "TEXT"_4}));
  allow(kEditClear, hasSelection && mayChange);
  // Off when the whole text is selected or there is none: with 10 characters and 10 selected, 10 >
  // 10 fails.
  allow(kEditSelectAll, GetLength() > end - start);
  return state;
}

}  // namespace zv
