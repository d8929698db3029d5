/*
 * Keeps the label that is being edited, with its tool, look and history, and carries out the
 * editor's commands on it. Through two callbacks the history writes the label as a document and
 * reads one back. Commands alter the label first, then Changed records the step and calls
 * `changed`, by which others learn of it. Copy and Paste use the same document format for the
 * clipboard.
 */
#include "labels/label_design.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "labels/label_document.h"
#include "resources/forms/labels/labels.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

constexpr OSType kPictureFlavor = "PICT"_4;

// No key spaces by gaps, Shift by near edges, Option by far edges, and both by centres.
LabelSpacing SpacingOfKeys() {
  if (IsOptionKeyDown()) return IsShiftKeyDown() ? LabelSpacing::kCentres : LabelSpacing::kFarEdges;
  return IsShiftKeyDown() ? LabelSpacing::kNearEdges : LabelSpacing::kGaps;
}

OwnedHandle TakeFromClipboard(OSType flavor) {
  OwnedHandle data(NewHandle(0));
  // Null also when the flavor is there but empty, so Paste goes on to the next one.
  return data && GetClipboardData(data.get(), flavor) > 0 ? std::move(data) : nullptr;
}

std::string NameOfChange(LabelChange change) {
  // The number of the change is the index, so the table must keep the order of LabelChange.
  return TextOf(kLabelStepTexts[static_cast<int>(change)]);
}

}  // namespace

std::string NameOfLabelTool(int16_t tool) { return TextOf(kLabelToolTexts[tool]); }

// `look` is read from the member `label`, which must therefore be declared before it. The
// callbacks hold `this`, so the design has to stay where it was made.
LabelDesign::LabelDesign(int16_t ofTable, Label design)
    : table(ofTable),
      label(std::move(design)),
      look(label.usualLook),
      fHistory({.write = [this] { return WriteLabelDocument(label); },
                .read = [this](std::string_view bytes) { return Read(bytes); }}) {
  DeselectAllLabelElements(label);
}

// Documents don't tell what is selected: it stays so when the same elements are there.
bool LabelDesign::Read(std::string_view bytes) {
  std::vector<bool> wasSelected;
  for (const LabelElement& element : label.elements) wasSelected.push_back(element.isSelected);
  if (ReadLabelDocument(bytes, label) != 0) return false;
  // Only the number of elements is compared: after a change of order, the selection stays with the
  // places in the list.
  if (wasSelected.size() == label.elements.size())
    for (size_t i = 0; i < wasSelected.size(); ++i) label.elements[i].isSelected = wasSelected[i];
  return true;
}

void LabelDesign::Changed(LabelChange change, UndoSeries series) {
  Changed(NameOfChange(change), series);
}

void LabelDesign::Changed(std::string_view name, UndoSeries series) {
  fHistory.Changed(name, series);
  changed();
}

void LabelDesign::SelectionChanged() {
  fHistory.EndSeries();
  changed();
}

// On the other side of opening one are other labels: saving would replace the wrong document.
void LabelDesign::LeaveDocumentWith(std::string_view step) {
  if (step == NameOfChange(LabelChange::kOpen)) documentPath = {};
}

void LabelDesign::Undo() {
  // Asked before the step is undone, since afterwards the history names another one.
  LeaveDocumentWith(fHistory.GetUndoName());
  if (fHistory.Undo()) changed();
}

void LabelDesign::Redo() {
  LeaveDocumentWith(fHistory.GetRedoName());
  if (fHistory.Redo()) changed();
}

bool LabelDesign::UseTool(int16_t number) {
  // Numbers up to the line tool choose what is drawn next; those above act at once and leave the
  // arrow chosen. An arrangement that changes nothing makes no step.
  if (number <= kLineTool) {
    tool = std::max<int16_t>(number, kLabelArrow);
    return true;
  }
  tool = kLabelArrow;
  const bool hasChanged = Arrange(number);
  if (hasChanged) Changed(NameOfLabelTool(number));
  return hasChanged;
}

bool LabelDesign::Arrange(int16_t number) {
  // With Shift, an element moves one place forward or backward instead of all the way.
  const bool oneStep = IsShiftKeyDown();
  switch (number) {
    case kAlignRight: return AlignLabelElements(label, LabelEdge::kRight);
    case kAlignLeft: return AlignLabelElements(label, LabelEdge::kLeft);
    case kAlignBottom: return AlignLabelElements(label, LabelEdge::kBottom);
    case kAlignTop: return AlignLabelElements(label, LabelEdge::kTop);
    case kCentreDownwards: return CenterLabelElements(label, false);
    case kCentreSideways: return CenterLabelElements(label, true);
    case kSpaceDownwards: return DistributeLabelElements(label, false, SpacingOfKeys());
    case kSpaceSideways: return DistributeLabelElements(label, true, SpacingOfKeys());
    case kBringToFront:
      return OrderLabelElements(label, oneStep ? LabelOrder::kForward : LabelOrder::kToFront);
    case kSendToBack:
      return OrderLabelElements(label, oneStep ? LabelOrder::kBackward : LabelOrder::kToBack);
    case kDuplicate: return DuplicateLabelElements(label);
    default: return false;
  }
}

// --- The clipboard ---

bool LabelDesign::CanPaste() const {
  return MayPaste({kLabelDocumentType, kPictureFlavor, "TEXT"_4, "utxt"_4});
}

// As a label of its own, which also other labels take.
void LabelDesign::Copy() const {
  Label copy = label;
  std::erase_if(copy.elements, [](const LabelElement& element) { return !element.isSelected; });
  const std::string bytes = WriteLabelDocument(copy);
  // Checked before the clipboard is cleared, so that copying nothing leaves its content alone.
  if (copy.elements.empty() || bytes.empty()) return;
  ClearClipboard();
  PutClipboardData(static_cast<int32_t>(bytes.size()), kLabelDocumentType, bytes.data());
}

void LabelDesign::Paste() {
  bool isPasted = false;
  VText text;
  if (const OwnedHandle stored = TakeFromClipboard(kLabelDocumentType)) {
    // Begins as a copy for ReadLabelDocument to fill; only the elements are taken from it, so size
    // and margins of this label stay.
    Label copied = label;
    const std::string_view bytes(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
    if (ReadLabelDocument(bytes, copied) != 0) return;
    // Pasted whole or not at all: 490 elements and 20 more would pass 500, so none is added.
    if (label.elements.size() + copied.elements.size() > Label::kMostElements)
      return VSystem::Beep();
    // Found out before elements are added, which would otherwise match themselves. If one would
    // exactly cover a known element, all of them move by 10 points and keep their arrangement.
    const bool hidesOthers = std::ranges::any_of(copied.elements, [&](const LabelElement& element) {
      return std::ranges::any_of(label.elements, [&](const LabelElement& known) {
        return EqualRect(&known.bounds, &element.bounds);
      });
    });
    DeselectAllLabelElements(label);
    for (LabelElement& element : copied.elements) {
      constexpr int kBeside = 10;
      if (hidesOthers) OffsetRect(&element.bounds, kBeside, kBeside);
      element.isSelected = true;
      label.elements.push_back(std::move(element));
    }
    isPasted = !copied.elements.empty();
  } else if (OwnedHandle picture = TakeFromClipboard(kPictureFlavor)) {
    // The handle passes to the shared picture, which disposes of it with its last owner.
    isPasted = AddPictureElement(label, look, LabelPicture(picture.release(), HandleDisposer()));
  } else if (GetClipboardText(text) && !text.IsEmpty()) {
    isPasted = AddTextElement(label, look, std::string_view(ByteView(text)));
  }
  if (isPasted)
    Changed(LabelChange::kPaste);
  else
    VSystem::Beep();
}

void LabelDesign::Delete(LabelChange change) {
  // `change` merely names the step; without a selection to remove there is none.
  if (RemoveLabelElements(label)) Changed(change);
}

}  // namespace zv
