#include "forms/runtime/entry/entry_dialog.h"

#include <algorithm>

#include "forms/model/records/form_lookup.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/control.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/object_drag.h"
#include "forms/runtime/entry/saisierec.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialogs.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// It moves to the left by `shift`, and grows that way when its title needs it. Answers by how much.
int16_t RetitleButton(saisierec& entry, PView variable, PView title, int16_t shift) {
  constexpr int kMargins = 30;
  ActiveObjectRecord* button =
      entry.GetForm() ? FormFindActiveObjectByVariable(*entry.GetForm(), variable) : nullptr;
  if (!button) return 0;
  Rect bounds = button->bounds;
  OffsetRect(&bounds, static_cast<int16_t>(-shift), 0);
  int16_t growth = 0;
  if (!title.empty()) {
    const FontSaver font;
    UseFontOf(button->text);
    const int needed = StringWidth(PStr<80>(title)) + kMargins;
    growth = static_cast<int16_t>(std::max(0, needed - (bounds.right - bounds.left)));
    bounds.left = static_cast<int16_t>(bounds.left - growth);
    ObjectOf(button)->SetFormatText(title);
  }
  ObjectOf(button)->SetRect(bounds, true);
  return growth;
}

void RecordEntryRetitleDialogButtons(saisierec& entry, PView okButtonTitle,
                                     PView cancelButtonTitle) {
  RetitleButton(entry, "bCancel", cancelButtonTitle, RetitleButton(entry, "bOK", okButtonTitle, 0));
}

// How much of the value is cut off below, in the texts that grow with the window.
int32_t MissingHeight(VFormObject& object) {
  auto* control = dynamic_cast<VFormObject_Control*>(&object);
  VText text;
  if (!control || !control->Active() || control->Active()->displayType != kShownTextDisplay ||
      !(object.GetRecord().resizeFlags & kGrowsVertically) ||
      !object.FormatValueText(text, nullptr, false))
    return 0;
  const Rect& place = object.GetStoredRect();
  int32_t width, height;
  control->MeasureValueText(text, place, true, width, height);
  return height - (place.bottom - place.top);
}

// Where the user can't do it: messages may be longer than a form expects.
void GrowWindowForTexts(saisierec& entry) {
  constexpr int32_t kMargin = 8;
  const WindowRef window = entry.GetEntryWindow();
  if (!window || !entry.GetForm() || entry.GetForm()->size.isResizable) return;
  int32_t missing = 0;
  entry.ForEachObject([&](VFormObject& object) {
    missing = std::max(missing, MissingHeight(object));
    return false;
  });
  const Rect content = GetWindowGlobalBounds(window);
  missing = std::min(missing, GetMainScreenBounds().bottom - kMargin - content.bottom);
  if (missing <= 0) return;
  SizeWindow(window, static_cast<int16_t>(content.right - content.left),
             static_cast<int16_t>(content.bottom - content.top + missing), true);
  bool& isResizable = entry.GetForm()->size.isResizable;
  isResizable = true;  // the objects follow this once
  entry.window.FitWindow();
  isResizable = false;
}

// What the user may make smaller opens no larger than the screen, with a little room around it.
void FitToScreen(DialogWindowSize& size, const FormSizeRule& rule) {
  constexpr int32_t kTitleBar = 22, kAround = 10;
  Rect free;
  GetAvailableWindowPositioningBounds(nullptr, &free);
  const auto fitted = [](int16_t wanted, int16_t least, int32_t room) {
    return wanted <= room ? wanted : std::max(least, ClampToWord(room - kAround));
  };
  if (!size.hasFixedWidth)
    size.width = fitted(size.width, rule.minimumWidth, free.right - free.left);
  if (!size.hasFixedHeight)
    size.height =
        fitted(size.height, rule.minimumHeight,
               free.bottom - free.top - gWindowHost.ToolBarHeight() - kTitleBar - kAround);
}

class EntryDialogForm final : public DialogForm {
 public:
  explicit EntryDialogForm(DialogContext& dialog) : fEntry(dialog) {
    fEntry.dialogCallback = [this](PView object, int32_t event, bool hasChanged) {
      NoteEvent(object, event, hasChanged);
    };
  }

  bool Load(int16_t formId, int16_t methodId) override {
    OSErr error;
    return fEntry.LoadDialogForm(formId, methodId, error);
  }

  // --- Window ---

  DialogWindowSize GetWindowSize() override {
    const FormPageTable* form = fEntry.GetForm();
    if (!form) return {};
    const VFormContext::Size size = ComputeFormWindowSize(*form, fEntry.CurrentChain());
    const FormSizeRule& rule = form->size;
    DialogWindowSize wanted{static_cast<int16_t>(size.width), static_cast<int16_t>(size.height),
                            !rule.isResizable || rule.hasFixedWidth,
                            !rule.isResizable || rule.hasFixedHeight};
    FitToScreen(wanted, rule);
    return wanted;
  }
  DialogSizeLimits GetSizeLimits() override {
    const EntrySizeLimits limits = fEntry.window.GetSizeLimits();
    return {limits.minimum, limits.maximum};
  }
  PStr<255> GetWindowTitle() override { return fEntry.GetWindowTitle(); }
  void SetWindow(WindowRef window) override {
    fEntry.SetWindow(window ? std::make_unique<VFormWindow>(window) : nullptr);
  }
  WindowRef GetWindow() override { return fEntry.GetEntryWindow(); }

  // --- Events ---

  void SetCallback(DialogFormCallback callback) override { fCallback = std::move(callback); }
  bool HandleEvent(const EventRecord& event) override;
  int32_t GetSleepTicks() override { return fEntry.idle.SleepTicks(); }
  void SetTimer(int32_t ticks, uint32_t since) override { fEntry.idle.SetTimer(ticks, since); }

  PStr<31> GetHitName() override { return fHitName; }
  void ClearHitName() override { fHitName = {}; }
  bool HasEnded() override { return fEntry.entryDone; }
  bool WasCancelled() override { return fEntry.entryCancelled; }
  void SetEnded(bool ended, bool cancelled) override {
    fEntry.entryDone = ended;
    fEntry.entryCancelled = cancelled;
  }

  // --- Pages and focus ---

  int16_t GetPage() override { return static_cast<int16_t>(fEntry.GetCurrentPage()); }
  void SetPage(int16_t page) override {
    if (fEntry.window.IsOpen()) {
      fEntry.pages.RequestPage(page);
    } else {
      fEntry.startPage = page;
      fEntry.SetCurrentPage(page);
    }
  }
  void SetTarget(PView objectName) override {
    fEntry.SetTargetObjectRef(VFormObjectRef::OfName(objectName));
  }
  bool MayMoveFocus() override { return !fEntry.IsBusy(); }

  PStr<31> GetEditedVariable() override {
    VFormObject* focus = fEntry.GetCurrentObject();
    const ActiveObjectRecord* active = focus ? AsActiveRecord(&focus->GetRecord()) : nullptr;
    return active && focus->HasTextEditor() ? active->variable : PStr<31>();
  }
  std::string GetEditedText() override {
    VText edited;
    VFormObject* focus = fEntry.GetCurrentObject();
    return focus && focus->GetEditText(edited) ? std::string(ByteView(edited)) : std::string();
  }
  void SetTextSelection(int32_t start, int32_t end) override {
    if (VFormObject* focus = fEntry.GetCurrentObject()) focus->SetSelection(start, end);
  }
  bool InsertText(std::string_view text) override {
    VFormObject* focus = fEntry.GetCurrentObject();
    VFrameTextEdit* editor = focus ? focus->GetEditFrame() : nullptr;
    if (!editor) return false;
    editor->SetTextFromBytes(text, TextPart::kSelection);
    editor->SetModified(true);  // as if it was typed
    return true;
  }

  DialogDrop GetDrop() override {
    const ObjectDrop* drop = CurrentObjectDrop();
    VFormObject* source = drop ? drop->source.get() : nullptr;
    const ActiveObjectRecord* active = source ? AsActiveRecord(&source->GetRecord()) : nullptr;
    if (!active || &source->GetContext() != &fEntry) return {};
    return {active->variable, drop->targetElement};
  }

  void UpdateMenus() override { fEntry.menus.UpdateMenus(); }
  void SetButtonTitles(PView ok, PView cancel) override {
    RecordEntryRetitleDialogButtons(fEntry, ok, cancel);
  }

  // --- Objects ---

  bool FindObject(ObjectsBy by, PView name, Rect& bounds) override {
    bool isFound = false;
    ForEach(by, name, [&](VFormObject& object) {
      if (!std::exchange(isFound, true)) bounds = object.GetStoredRect();
    });
    return isFound;
  }
  bool FindRow(ObjectsBy by, PView name, PView row, Rect& bounds) override {
    bool isFound = false;
    ForEach(by, name, [&](VFormObject& object) { isFound |= object.FindRow(row, bounds); });
    return isFound || fEntry.ForEachObject([&](VFormObject& object) {
      return object.FindPart(name, row, bounds);  // a column of a list box
    });
  }
  void EnableObjects(ObjectsBy by, PView name, bool enable) override {
    ForEach(by, name, [=](VFormObject& object) { object.SetDisabled(!enable); });
  }
  void DisablePage(int16_t page) override {
    for (const auto& record : fEntry.GetForm()->parts[static_cast<size_t>(page)])
      if (VFormObject* object = AsActiveRecord(record.get()) ? ObjectOf(record.get()) : nullptr)
        object->SetDisabled(true);
  }
  void ShowObjects(ObjectsBy by, PView name, bool show) override {
    ForEach(by, name, [=](VFormObject& object) { object.SetHidden(!show); });
  }
  void SetObjectText(ObjectsBy by, PView name, PView text) override {
    ForEach(by, name, [=](VFormObject& object) {
      if (TextRecord* record = AsTextRecord(&object.GetRecord())) {
        record->characters = text;
        object.MarkDirty(true);
      } else {
        object.SetFormatText(text);
      }
    });
  }
  void SetObjectName(PView variable, PView objectName) override {
    ForEach(ObjectsBy::kVariable, variable,
            [=](VFormObject& object) { object.GetRecord().name = objectName; });
  }

  void SetEntryFormat(PView variable, PView format) override {
    ForEach(ObjectsBy::kVariable, variable,
            [=](VFormObject& object) { object.SetFormatText(format); });
  }
  void SetEntryFilter(PView variable, PView filter) override {
    ForEach(ObjectsBy::kVariable, variable,
            [=](VFormObject& object) { object.SetEntryFilter(filter); });
  }
  void SetEntryLimit(PView variable, Limit which, const EntryLimit& limit) override {
    ForEach(ObjectsBy::kVariable, variable, [&](VFormObject& object) {
      DisplayAttributes* entry = object.GetOrCreateEditHandle(true);
      if (entry) (which == Limit::kMinimum ? entry->minimum : entry->maximum) = limit;
    });
  }

 private:
  template <class Work>
  void ForEach(ObjectsBy by, PView name, const Work& work) {
    fEntry.ForEachObject([&](VFormObject& object) {
      const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
      if (by == ObjectsBy::kVariable && !active) return false;
      const PView own = by == ObjectsBy::kName ? object.GetRecord().name : active->variable;
      if (CompareKeyStrings(own, name) == kTextsEqual) work(object);
      return false;
    });
  }
  void NoteEvent(PView object, int32_t event, bool hasChanged);

  saisierec fEntry;
  DialogFormCallback fCallback;
  PStr<31> fHitName;
};

bool EntryDialogForm::HandleEvent(const EventRecord& event) {
  const bool answer = RecordEntryHandleEvent(fEntry, event);
  if (event.what == kFormOpened || event.what == kFormRedraw) GrowWindowForTexts(fEntry);
  if (event.what != kUpdateEvent) fEntry.window.DrawNow();  // what the dialog's code has changed
  return answer;
}

// Only objects that were pressed or changed count as hit. Callbacks hear of all others too.
void EntryDialogForm::NoteEvent(PView object, int32_t event, bool hasChanged) {
  constexpr int32_t kHits[] = {kEventClick,      kEventDoubleClick, kEventPlugin,
                               kEventDataChange, kEventLongClick,   kEventArrowClick};
  if (!object.empty() && std::ranges::find(kHits, event) != std::end(kHits)) fHitName = object;
  const DialogFormCallback callback = fCallback;  // it may set another one
  if (!callback) return;
  const StProcessVariables variables;  // as for the rest of the code that opened the dialog
  callback(object, event, hasChanged);
}

}  // namespace

void InstallDialogForms() {
  gDialogForms.Make = [](DialogContext& dialog) -> std::unique_ptr<DialogForm> {
    return std::make_unique<EntryDialogForm>(dialog);
  };
}

}  // namespace zv
