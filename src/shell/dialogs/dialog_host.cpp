// The dialogs of the rooms below, which know only texts and numbers by the names of objects.
#include <map>
#include <string>

#include "shell/dialogs/dialog_parts.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/views/lists/list_model.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// What a list is set to, as GetSelected answers it.
void SelectItemWithText(HList& list, PView text) {
  // Rows count from 1, and a null item ends the loop. It does not stop at the first match, so
  // equal texts are selected one after the other.
  for (int32_t row = 1; HListItem* item = HListGetRowItem(&list, row); ++row)
    if (PView(item->text) == text) HListSelectItem(list, *item);
}

// Turns the calls of a room into changes of the variables of one dialog, followed by a redraw
// where the objects show a value. Names that have been through SetList are treated as lists from
// then on.
class FormDialog final : public Dialog {
 public:
  explicit FormDialog(OwnedDialog dialog) : fDialog(std::move(dialog)) {}

  void SetText(const char* object, PView text) override {
    // For a list, the text picks a row and leaves the variable alone, since that refers to the
    // list itself.
    if (const auto list = fLists.find(object); list != fLists.end()) {
      SelectItemWithText(*list->second, text);
    } else {
      SetDialogTextVariable(*fDialog, object, text);
    }
    Redraw();
  }
  PStr<255> GetText(const char* object) override { return GetDialogTextVariable(*fDialog, object); }
  void SetLong(const char* object, int32_t value) override {
    SetDialogNumVariable(*fDialog, object, value);
    Redraw();
  }
  int32_t GetLong(const char* object) override { return GetDialogNumVariable(*fDialog, object); }
  void Enable(const char* object, bool enabled) override {
    EnableDialogVariable(*fDialog, object, enabled);
    Redraw();
  }
  void Show(const char* object, bool visible) override {
    ShowDialogVariableObjects(*fDialog, object, visible);
  }

  void SetList(const char* object, std::span<const PStr<31>> texts) override {
    auto list = std::make_unique<HList>();
    for (const PStr<31>& text : texts) HListAppendNewItem(*list, {.text = text.View()});
    SetDialogNumVariable(*fDialog, object,
                         static_cast<int32_t>(reinterpret_cast<intptr_t>(list.get())));
    // This frees an earlier list of the same object, so the variable has to be set to the new one
    // before.
    fLists[object] = std::move(list);
    Redraw();
  }
  PStr<31> GetSelected(const char* object) override {
    const HListItem* item = GetDialogListSelection(*fDialog, object);
    return item ? PStr<31>(item->text) : PStr<31>();
  }
  void Focus(const char* object) override { GotoDialogObject(*fDialog, object); }
  void SelectText(const char* object, int32_t start, int32_t end) override {
    // The selection takes no name and applies to the text being edited, so the focus has to move
    // first.
    GotoDialogObject(*fDialog, object);
    SetDialogTextSelection(*fDialog, start, end);
  }

  // A pass that only reports a new size is run again, so the room does not hear of it unless the
  // dialog ended in that same pass. The answer is false once the dialog has ended.
  bool Step(PStr<31>& hit) override {
    do fPass = RunModalDialog(*fDialog);
    while (!fPass.ended && fPass.hitName == kDialogResized);
    hit = fPass.hitName;
    return !fPass.ended;
  }
  bool WasCancelled() override { return fPass.cancelled; }

 private:
  void Redraw() {
    // The redraw is sent by EndDialogUpdate; the call before it only keeps the count balanced.
    BeginDialogUpdate(*fDialog);
    EndDialogUpdate(*fDialog);
  }

  // Declared before fDialog and therefore destroyed after it: the form goes while the lists that
  // its objects show still exist.
  std::map<std::string, std::unique_ptr<HList>> fLists;  // by the object that shows one
  OwnedDialog fDialog;
  // Until the first Step, the dialog counts as cancelled.
  DialogPass fPass{.cancelled = true};
};

}  // namespace

std::unique_ptr<Dialog> OpenFormDialog(const char* form, WindowRef parent) {
  constexpr int16_t kMovableModal = 5;
  OwnedDialog dialog = NewDialogContext(DialogVariables::kOwn);
  // Set before opening, which reads it both to place the window and to make it a sheet.
  dialog->parent = parent;
  if (!OpenDialogByName(*dialog, form, {.mode = DialogMode::kModal, .windowType = kMovableModal}))
    return DialogHost::OpenNone(form, parent);
  return std::make_unique<FormDialog>(std::move(dialog));
}

}  // namespace zv
