// What a control has in its window, its place there, and what it holds when a record comes.
#include <algorithm>

#include "forms/look/edges.h"
#include "forms/look/look_context.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "lang/tokens/text_references.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/hooks.h"
#include "toolbox/core/window_help.h"

namespace zv {
namespace {

// Areas that are too low for one and a half lines have one line, which doesn't wrap.
bool IsSingleLine(const Rect& area, const TextLook& text) {
  return (area.bottom - area.top) * 2 < LineHeight(text) * 3;
}

bool StartsAtZero(DisplayType type) {
  switch (type) {
    case kEntryDisplay:
    case kShownTextDisplay:
    case kPopupDisplay5:
    case kArrayDisplay:
    case kPluginAreaDisplay:
    case kAreaDisplay:
    case kTabControlDisplay:
    case kPictureMenuDisplay:
    case kPopupListDisplay:
    case kHierarchicalListDisplay:
    case kHierarchicalPopupDisplay:
    case kComboBoxDisplay:
    case kDropDownListDisplay: return false;
    default: return true;
  }
}

bool IsNumber(uint8_t type) {
  return type == kZvReal || type == kZvLongint || type == kZvInteger || type == kZvInteger64;
}

bool LooksLikeNumber(std::string_view text) {
  return !text.empty() && text.find_first_not_of("0123456789+-., ") == text.npos;
}

}  // namespace

// --- The editor ---

bool VFormObject_Control::IsHandledByEditor() {
  if (fActive && fActive->displayType > kShownTextDisplay) return false;
  const uint8_t type = fActive ? GetValueType() : FieldTypeOf();
  return type != kZvPicture && type != kPictureField && type != kBooleanField &&
         type != kSubtableField;
}

bool VFormObject_Control::IsInIdleRow() const {
  if (!IsInRowBand(false)) return false;
  ListHost* list = GetContext().AsFormListContext();
  return list && list->GetEnteredRow() == kNoRow;
}

bool VFormObject_Control::IsInOtherRow() const {
  if (!IsInRowBand(false)) return false;
  ListHost* list = GetContext().AsFormListContext();
  return list && list->GetDrawingRow() != list->GetEnteredRow();
}

TextAlignment VFormObject_Control::AlignmentOf(int16_t justification) const {
  switch (justification) {
    case kJustLeft: return TextAlignment::kLeft;
    case kJustRight: return TextAlignment::kRight;
    case kJustCentre: return TextAlignment::kCenter;
    default:
      return RetainTextConverter()->IsRightToLeft() ? TextAlignment::kRight : TextAlignment::kLeft;
  }
}

uint32_t VFormObject_Control::EditorOptions() const {
  constexpr uint32_t kSeveralLines = kTextMultiLine | kTextVerticalAutoScroll;
  uint32_t options = kTextEnterable | kTextDragAndDrop;
  const DisplayAttributes* entry = fControl.entry ? &*fControl.entry : nullptr;
  const bool vertical = entry && entry->verticalScrollBar;
  const bool horizontal = entry && entry->horizontalScrollBar;
  if (vertical) options |= kTextVerticalScrollBar;
  if (horizontal) options |= kTextHorizontalScrollBar;
  if (vertical || horizontal || !IsSingleLine(GetWindowRect(), fControl.text)) {
    options |= kSeveralLines;
    if (!horizontal) options |= kTextWordWrap;
  } else {
    options |= kTextHorizontalAutoScroll;
  }
  if (fControl.wrapsOnBackground) options |= kTextTransparent;
  if (fControl.text.font == kPasswordFont) options |= kTextPassword;
  if (RetainTextConverter()->IsRightToLeft()) options |= kTextRightToLeft;
  if (!IsHidden()) options |= kTextVisible;
  return options;
}

void VFormObject_Control::MakeEditor(const Rect& area) {
  VFormWindow* window = FindFormWindow(GetContext());
  if (!window || Editor()) return;
  const Rect whole{area.top, area.left,
                   static_cast<int16_t>(area.bottom + GetHorizontalScrollBarHeight()),
                   static_cast<int16_t>(area.right + GetVerticalScrollBarWidth())};
  const VRect bounds({whole.top, whole.left}, {whole.bottom, whole.right});
  fEditor = new VFilteredTextEdit(window, EditorOptions() | kTextNoDrawing, &bounds);
  VFilteredTextEdit& editor = *Editor();
  editor.SetCharSet(RetainTextConverter()->GetScript());
  ApplyTextStyle();
  ApplyEditorColours();
  LoadEditor(IsFocused());
  if (IsFocused()) editor.SetFocusState(true);
  editor.SetOption(kTextNoDrawing, false);
  wantsIdle = true;
}

void VFormObject_Control::DisposeEditor() { DestroyFrame(fEditor.get()); }

void VFormObject_Control::ApplyTextStyle() {
  VFilteredTextEdit* editor = Editor();
  if (!editor) return;
  const VNoDrawFrameTextEdit quiet(editor);
  const TextLook& text = fControl.text;
  editor->SetFont(text.font);
  editor->SetFontSize(text.size);
  editor->SetBold(text.face & kFaceBold);
  editor->SetItalic(text.face & kFaceItalic);
  editor->SetUnderline(text.face & kFaceUnderline);
}

// Colours tell whether the text can be entered; the editor refuses keys by itself when it can't.
void VFormObject_Control::ApplyEditorColours() {
  VFilteredTextEdit* editor = Editor();
  if (!editor) return;
  const VNoDrawFrameTextEdit quiet(editor);
  VIObj look(*this);
  RGBColor fore, back;
  look.GetColours(fore, back);
  editor->SetBackgroundRGB(back);
  editor->SetTextColor(fore);
  const bool mayType = fActive ? IsEnterable() && !IsDisabled() : IsFieldEnterable();
  editor->SetOption(kTextReadOnly, !mayType);
}

void VFormObject_Control::LoadEditor(bool forEntry) {
  VFilteredTextEdit* editor = Editor();
  if (!editor) return;
  const VNoDrawFrameTextEdit quiet(editor);
  VText text, before;
  int16_t justification = GetJustification();
  if (forEntry) {
    GetValueText(text);
  } else {
    FormatValueText(text, &justification);
  }
  editor->GetText(before);
  if (text.CompareNoWildcard(before, true) != 0) editor->SetText(text);
  editor->SetAlignment(AlignmentOf(justification));
  editor->SetModified(false);
}

// --- In the window ---

void VFormObject_Control::AttachToWindow(int32_t) {
  ResetValue(false);
  if (IsInIdleRow()) return;
  if (fActive && fActive->standardAction == kGoToPageAction)
    ChooseElement(*this, GetContext().GetCurrentPage());
  if (!IsHidden() && IsHandledByEditor()) MakeEditor(GetWindowRect());
}

void VFormObject_Control::DetachFromWindow(int32_t) { DisposeEditor(); }

void VFormObject_Control::OnHiddenChanged(bool hidden) {
  if (VFilteredTextEdit* editor = Editor()) {
    editor->SetOption(kTextVisible, !hidden);
  } else if (!hidden && IsOnCurrentPage() && !IsInIdleRow() && IsHandledByEditor()) {
    MakeEditor(GetWindowRect());
  }
}

void VFormObject_Control::OnMoved(const Rect& before, const Rect& now) {
  VFilteredTextEdit* editor = Editor();
  if (!editor) return;
  const bool wasSingle = IsSingleLine(before, fControl.text);
  if (wasSingle != IsSingleLine(now, fControl.text) && !IsFocused()) {
    DisposeEditor();
    return MakeEditor(now);
  }
  const VNoDrawFrameTextEdit quiet(editor);
  editor->SetPosition(now.left, now.top, Redraw::kNone);
  editor->SetSize(now.right - now.left + GetVerticalScrollBarWidth(),
                  now.bottom - now.top + GetHorizontalScrollBarHeight(), Redraw::kNone);
}

// --- Place ---

int16_t VFormObject_Control::GetMinimumWidth() {
  constexpr int16_t kUsual = 10;
  if (!fActive) return 0;
  return fActive->displayType == kArrayDisplay ? GetScrollBarWidth() : kUsual;
}

int16_t VFormObject_Control::GetMinimumHeight() { return fActive ? 10 : 0; }

int16_t VFormObject_Control::GetVerticalScrollBarWidth() {
  return fControl.entry && fControl.entry->verticalScrollBar ? GetScrollBarWidth() : int16_t{0};
}

int16_t VFormObject_Control::GetHorizontalScrollBarHeight() {
  return fControl.entry && fControl.entry->horizontalScrollBar ? GetScrollBarWidth() : int16_t{0};
}

Rect VFormObject_Control::GetDrawRect(bool focusRing) {
  constexpr int kRing = 5;
  Rect area = GetWindowRect();
  area.right = static_cast<int16_t>(area.right + GetVerticalScrollBarWidth());
  area.bottom = static_cast<int16_t>(area.bottom + GetHorizontalScrollBarHeight());
  if (fActive && fActive->displayType > kShownTextDisplay) {
    VIObj look(*this);
    look.AdoptBounds();
    UnionRect(&area, &look.bounds, &area);
  }
  OutsetForBorder(area);
  return focusRing || IsFocused() ? InsetBy(area, -kRing) : area;
}

bool VFormObject_Control::HitTest(Point point) {
  Rect area = GetWindowRect();
  bool isVertical = false;
  if (IsSplitter(&isVertical)) InsetRect(&area, isVertical ? -2 : 0, isVertical ? 0 : -2);
  if (PtInRect(point, &area)) return true;
  const Rect withBars = Editor() ? GetDrawRect() : area;  // beside it are the bars of the editor
  return PtInRect(point, &withBars);
}

// --- Records ---

void VFormObject_Control::PrepareForRecord(bool isNew) {
  if (isNew) ApplyDefaultValue();
  EntryHost* host = GetEntryHost();
  ResetValue(!host || !host->Context().GetDialogContext());
  if (fActive) FillArrayFromChoices(*this);
}

void VFormObject_Control::ResetValue(bool clear) {
  if (!fActive || !StartsAtZero(fActive->displayType)) return;
  const uint8_t type = GetValueType();
  if (clear || !(IsNumber(type) || type == kZvBoolean)) SetLongValue(0);
  if (clear) SetDisabled(false);
}

void VFormObject_Control::ApplyDefaultValue() {
  if (!fControl.entry || fControl.entry->defaultValue.IsEmpty()) return;
  const FieldInfo info = GetFieldInfo();
  if (!fActive && !info.buffer) return;
  const StampedText stamped =
      InsertDefaultValueStamp(fControl.entry->defaultValue.View(),
                              info.definition ? info.definition : GetContext().GetTable());
  uint8_t type = fActive ? GetValueType() : FieldTypeOf();
  if (type == kZvUndefined)
    type =
        stamped.type == kZvText && LooksLikeNumber(stamped.text) ? uint8_t{kZvReal} : stamped.type;
  OwnedValue value;
  value.type = type == kAlphaField ? uint8_t{kZvText} : type;
  if (ConvertEntryToValue(stamped.text, value, nullptr, EntryMessages::kNone))
    SetValue(value, false);
}

}  // namespace zv
