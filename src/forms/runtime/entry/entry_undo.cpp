#include "forms/runtime/entry/entry_undo.h"

#include <utility>

#include "data/records/table_state.h"
#include "forms/model/runtime/form_window.h"
#include "forms/runtime/entry/saisierec.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

// That a field of another table belongs to. The entry's own record is the same for all steps.
int32_t RelatedRecordOf(VFormObject& object) {
  const TableDefinition table = object.GetFieldInfo().definition;
  const bool isRelated = table && table != object.GetContext().GetTable();
  const TableState* state = isRelated ? StateOfTable(table->number) : nullptr;
  return state ? state->record : kNoRecord;
}

// Methods run meanwhile, and what they do to fields is no entry of the user.
PerProcess<bool> gIsExchanging;

class Exchanging {
 public:
  Exchanging() : fBefore(std::exchange(*gIsExchanging, true)) {}
  ~Exchanging() { *gIsExchanging = fBefore; }
  Exchanging(const Exchanging&) = delete;
  Exchanging& operator=(const Exchanging&) = delete;

 private:
  const bool fBefore;
};

class EnteredStep final : public UndoStep {
 public:
  EnteredStep(saisierec& entry, VFormObject_TextEntry& object, EnteredValue other)
      : fEntry(entry),
        fObject(&object),
        fRelatedRecord(RelatedRecordOf(object)),
        fOther(std::move(other)) {}

  Outcome Exchange() override {
    if (!fObject) return kNeverAgain;  // its form was loaded anew
    if (RelatedRecordOf(*fObject.get()) != fRelatedRecord) return kNeverAgain;
    if (!fObject->IsOnCurrentPage()) fEntry.pages.TurnToPage(fObject->GetPart());
    const bool isReached =
        fObject && fEntry.focus.ActivateObject(fObject.get(), FocusReason::kProgram);
    if (!isReached || !fObject || !fObject->IsFocused()) return kNotNow;
    const ObjectClip clip(*fObject.get());
    const Exchanging isNoEntry;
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
  const int32_t fRelatedRecord;
  EnteredValue fOther;
};

}  // namespace

// Rows share their objects, and dialogs have values of their own.
void EntryUndo::Note(VFormObject_TextEntry& object, EnteredValue before) {
  if (*gIsExchanging || fEntry.GetDialogContext() || &object.GetContext() != &fEntry ||
      object.IsInRowBand(false))
    return;
  fSteps.Add({}, std::make_unique<EnteredStep>(fEntry, object, std::move(before)));
}

}  // namespace zv
