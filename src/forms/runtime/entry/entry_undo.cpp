#include "forms/runtime/entry/entry_undo.h"

#include <utility>

#include "forms/model/runtime/form_window.h"
#include "forms/runtime/entry/saisierec.h"

namespace zv {
namespace {

class EnteredStep final : public UndoStep {
 public:
  EnteredStep(saisierec& entry, VFormObject_TextEntry& object, EnteredValue other)
      : fEntry(entry), fObject(&object), fOther(std::move(other)) {}

  Outcome Exchange() override {
    if (!fObject) return kNeverAgain;  // its form was loaded anew
    if (!fObject->IsOnCurrentPage()) fEntry.pages.TurnToPage(fObject->GetPart());
    const bool isReached =
        fObject && fEntry.focus.ActivateObject(fObject.get(), FocusReason::kProgram);
    if (!isReached || !fObject || !fObject->IsFocused()) return kNotNow;
    const ObjectClip clip(*fObject.get());
    static_cast<VFormObject_TextEntry*>(fObject.get())->ExchangeEntered(fOther);
    return kDone;
  }
  size_t GetSize() const override {
    const Handle bytes = fOther.whole.type == kZvPicture ? fOther.whole.bytes.data : nullptr;
    return fOther.text.size() * 2 + (bytes ? static_cast<size_t>(GetHandleSize(bytes)) : 0);
  }

 private:
  saisierec& fEntry;
  const ObjectGuard fObject;
  EnteredValue fOther;
};

}  // namespace

// Rows share their objects, and dialogs have values of their own.
void EntryUndo::Note(VFormObject_TextEntry& object, EnteredValue before) {
  if (fEntry.GetDialogContext() || &object.GetContext() != &fEntry || object.IsInRowBand(false))
    return;
  fSteps.Add({}, std::make_unique<EnteredStep>(fEntry, object, std::move(before)));
}

}  // namespace zv
