#include "design/explorer/comment_area.h"

#include "data/structure/tables.h"
#include "design/common/design_change.h"
#include "design/common/edited_area.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {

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
  if (object.code != 0) return {CommentOf::kMethod, object.code};
  switch (object.item.kind) {
    case DesignKind::kMethod: return {CommentOf::kMethod, object.item.id};
    case DesignKind::kForm: return {CommentOf::kForm, object.item.id};
    case DesignKind::kTable:
      return {CommentOf::kTable, MakeFieldReference(object.item.table, 1).table};
    default: return {};
  }
}

void CommentArea::Show(const FoundObject& object) {
  const Subject subject = SubjectOf(object);
  if (subject == fSubject && HasFocus()) return;
  Store();
  const ObjectComment comment =
      subject.id != 0 ? LoadDesignComment(subject.kind, subject.id) : ObjectComment();
  fSubject = subject;
  fEditor->SetText(comment.content);
  fEditor->SetReadOnly(subject.id == 0 || !comment.isReadable);
  fStored = fEditor->GetText();
}

void CommentArea::Store() {
  constexpr int16_t kTexts = 310, kChangeName = 5;
  if (fSubject.id == 0) return;
  const StyledMacText text = fEditor->GetText();
  if (text == fStored) return;
  const auto type = static_cast<ResType>(fSubject.kind);
  const std::string packed = PackDesignComment(text);
  DesignChange change(GetIndexedString(kTexts, kChangeName));
  if (change.Finish(packed.empty() ? change.Remove(type, fSubject.id)
                                   : change.Write(type, fSubject.id, packed)))
    fStored = text;
}

std::string CommentArea::Unsaved() {
  const StyledMacText text = fEditor->GetText();
  return fSubject.id == 0 || text == fStored ? std::string() : text.text + '\r';
}

}  // namespace zv
