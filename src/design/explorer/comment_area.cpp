/*
 * Loads the comment of the shown object into a text editor and writes it back when another object
 * is shown or the area loses the focus or closes. The text is remembered twice: as the editor
 * gives it back, which tells whether something was typed here, and as the database had it, which
 * tells whether somebody else changed it meanwhile. What couldn't be written goes into a list that
 * all areas share. Show takes it out again by the kind and id of its object, and the next Store
 * tries it anew.
 */
#include "design/explorer/comment_area.h"

#include <tuple>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/common/design_change.h"
#include "design/common/design_process.h"
#include "design/common/edited_area.h"
#include "net/link/keep_alive.h"
#include "net/protocol/resource_types.h"
#include "resources/design/texts.h"

namespace zv {
namespace {

// Style runs count from the start of their own text, so those of the second move by the length of
// the first, with the return that may be added to it. Behind "ab" a run at 0 begins at 3.
StyledMacText Joined(StyledMacText first, const StyledMacText& second) {
  if (!first.text.ends_with('\r')) first.text += '\r';
  const auto start = static_cast<int32_t>(first.text.size());
  for (StyleScrapElement element : second.styles) {
    element.start = element.start + start;
    first.styles.push_back(element);
  }
  first.text += second.text;
  return first;
}

}  // namespace

CommentArea::CommentArea(const AreaPlace& place)
    : VPlugIn(place), fEditor(new VTeTextEditor(this)) {
  SetContentView(fEditor);
  SetActive(true);
}

void CommentArea::ActivateArea() {
  VPlugIn::ActivateArea();
  gEditedAreaWindow = GetWindowRef();
}

void CommentArea::DeactivateArea() {
  VPlugIn::DeactivateArea();
  gEditedAreaWindow = nullptr;
  Store();
}

void CommentArea::CloseArea() {
  gEditedAreaWindow = nullptr;
  Store();
}

CommentArea::Subject CommentArea::SubjectOf(const FoundObject& object) {
  // A code id comes before the kind of the item: a line found in the code of a form is about that
  // code, not about the form. What has no comment ends with id 0, which Show makes read-only and
  // Store skips.
  if (object.code != 0) return {CommentOf::kMethod, object.code};
  switch (object.item.kind) {
    case DesignKind::kMethod: return {CommentOf::kMethod, object.item.id};
    case DesignKind::kForm: return {CommentOf::kForm, object.item.id};
    case DesignKind::kTable:
      return {CommentOf::kTable, MakeFieldReference(object.item.table, 1).table};
    default: return {};
  }
}

void CommentArea::Show(const FoundObject& object, PView name) {
  const Subject subject = SubjectOf(object);
  if (subject == fSubject && HasFocus()) return;
  Store();
  fName = name;
  const ObjectComment comment =
      subject.id != 0 ? LoadDesignComment(subject.kind, subject.id) : ObjectComment();
  fSubject = subject;
  fEditor->SetText(comment.content);
  fEditor->SetReadOnly(subject.id == 0 || !comment.isReadable);
  // Read back from the editor, since Store compares with what the editor gives. A refused text is
  // set after this, so it counts as typed and is stored next time.
  fStored = fEditor->GetText();
  fRead = comment.content.text;
  if (const auto refused = TakeRefused(subject)) fEditor->SetText(*refused);
}

std::optional<StyledMacText> CommentArea::TakeRefused(const Subject& subject) {
  std::optional<StyledMacText> text;
  // The list gives up its entries here, so those about other objects are put back. If several are
  // about this one, the last wins.
  for (Refused& comment : gRefused.TakeThoseOfOpenDatabase()) {
    if (comment.subject == subject)
      text = std::move(comment.text);
    else
      gRefused.Keep(std::move(comment), false);
  }
  return text;
}

// Another designer may have deleted it. Its comment would pass to the next object with its id.
bool CommentArea::Exists(const Subject& subject) {
  const StPseudoResFile structure(StructurePseudoResFile());
  switch (subject.kind) {
    case CommentOf::kMethod: return FindPseudoResFileOfResource(kCodeType, subject.id) != 0;
    case CommentOf::kForm: return FindPseudoResFileOfResource(kFormType, subject.id) != 0;
    case CommentOf::kTable: return true;
  }
  return false;
}

void CommentArea::Store() {
  if (fSubject.id == 0) return;
  StyledMacText text = fEditor->GetText();
  if (text == fStored) return;
  PollServerNow();  // another designer may have stored his a moment ago
  if (!Exists(fSubject)) return;
  // What another designer has written meanwhile stays, above what was typed here.
  const StyledMacText now = LoadDesignComment(fSubject.kind, fSubject.id).content;
  // Read "a", stored by another as "ab", typed here "ac": this stores "ab", a return and "ac". If
  // the other one emptied it or wrote the same, what was typed is stored alone.
  if (now.text != fRead && now.text != text.text && !now.text.empty()) {
    text = Joined(now, text);
    fEditor->SetText(text);
  }
  fStored = fEditor->GetText();  // an alert takes the focus away, which stores, and may end this
  const FrameRef self(this);
  const auto type = static_cast<ResType>(fSubject.kind);
  const std::string packed = PackDesignComment(text);
  // Copies, as the area may be gone when Finish returns. After that only fRead belongs to it, and
  // is set only if it still exists.
  Refused refused{fSubject, fName, std::move(text)};
  DesignChange change(kCommentStepText);
  if (change.Finish(packed.empty() ? change.Remove(type, fSubject.id)
                                   : change.Write(type, fSubject.id, packed))) {
    if (self) fRead = refused.text.text;
    std::ignore = TakeRefused(refused.subject);  // an older one
  } else {
    gRefused.Keep(std::move(refused), false);  // the user knows why, and goes on
  }
}

void CommentArea::Keep() {
  const StyledMacText text = fEditor->GetText();
  if (fSubject.id == 0 || text == fStored) return;
  // A Store that follows while the window closes then finds nothing changed, and doesn't try to
  // write.
  fStored = text;
  gRefused.Keep({fSubject, fName, text}, false);
}

bool CommentArea::MayLoseRefused() {
  return gRefused.MayBeLost(
      kAskQuitUnsavedCommentsText, [](const Refused& comment) { return comment.name.View(); },
      OpenDesign);
}

std::string CommentArea::Unsaved() {
  const StyledMacText text = fEditor->GetText();
  std::string unsaved = fSubject.id == 0 || text == fStored ? std::string() : text.text + '\r';
  gRefused.ForEach([&](const Refused& comment) { unsaved += comment.text.text + '\r'; });
  return unsaved;
}

}  // namespace zv
