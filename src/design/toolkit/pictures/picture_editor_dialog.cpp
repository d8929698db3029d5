#include "design/toolkit/pictures/picture_editor_dialog.h"

#include <memory>
#include <string>
#include <utility>

#include "design/toolkit/iconeditor/editor_area.h"
#include "design/toolkit/pictures/picture_dialogs.h"
#include "design/toolkit/pictures/picture_tools.h"
#include "platform/ui/ui_windows.h"
#include "plugins/host_entry.h"
#include "shell/dialog_class.h"
#include "shell/save_question.h"
#include "zvservices.h"

namespace zv {
namespace {

constexpr char kArea[] = "ext";

class PictureEditorDialog final : public ADialZv, private PictureHost {
 public:
  PictureEditorDialog(Dots dots, PView title)
      : ADialZv("ice_EditorAlone"), fPicture(std::move(dots), {}), fTitle(title) {
    constexpr int16_t kMovableDialog = 5;
    SetWindowType(kMovableDialog);
  }
  ~PictureEditorDialog() override { EndDialogAreas(Context()); }  // they show the picture

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    auto* area = new IconEditorArea(place, *this, this);
    area->GetEditor().SetPicture(&fPicture);
    return area;
  }

  OwnedHandle TakeResult() {
    return fPicture.steps.IsSaved() ? nullptr : PictureOfDots(fPicture.GetSeen());
  }

 private:
  IconEditorArea* Area() { return static_cast<IconEditorArea*>(GetArea(kArea)); }
  WindowRef GetWindow() { return Context().form->GetWindow(); }

  void InitObjects() override {
    if (!fTitle.IsEmpty()) SetWTitle(GetWindow(), fTitle);
    PreparePictureTools(Context());
    if (Area()) ShowPictureTools(Context(), Area()->GetEditor());
    ShowSize();
  }

  // Who closes it with changes is asked what becomes of them.
  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended && Area()) TakePictureTool(Context(), hit.object, Area()->GetEditor());
    if (IsHitObject("bSize") && Area()) ChangeSize();
    if (!hit.ended || !hit.cancelled || fPicture.steps.IsSaved())
      return hit.ended && !hit.cancelled;
    const SaveAnswer answer = AskSaveRecord(GetWindow(), "ice_SavePicture");
    hit.ended = answer != SaveAnswer::kCancel;
    hit.cancelled = answer != SaveAnswer::kSave;
    return answer == SaveAnswer::kSave;
  }

  void ChangeSize() {
    PictureSize size = SizeOfCells(fPicture);
    if (AskForSize(size)) ArrangePicture(fPicture, SameCells({}), size);
    Area()->GetEditor().PictureHasChanged();
    ShowSize();
  }
  void ShowSize() {
    SetDialogTextVariable(
        Context(), "vSize",
        std::to_string(fPicture.dots.width) + " x " + std::to_string(fPicture.dots.height));
  }

  void PictureChanged() override { InkChanged(); }
  void InkChanged() override {
    if (!Area()) return;
    BeginDialogUpdate(Context());
    ShowPictureTools(Context(), Area()->GetEditor());
    ShowSize();
    EndDialogUpdate(Context());
    Area()->ShowInk();
  }
  bool AskForText(EditedText& text) override { return zv::AskForText(text); }

  EditedPicture fPicture;
  const PStr<255> fTitle;
};

// The given picture stays the caller's, and the answer, if it is another one, is his, too.
void EditPictureForHost(HostCallBlock& call, int16_t) {
  OwnedHandle edited = EditPicture(reinterpret_cast<Handle>(call.handle), PView(call.text));
  if (edited) call.handle = reinterpret_cast<intptr_t>(edited.release());
}

}  // namespace

OwnedHandle EditPicture(Handle picture, PView title) {
  constexpr int kUsualSize = 100;
  std::optional<Dots> dots = picture ? DotsOfPicture(picture) : Dots(kUsualSize, kUsualSize);
  if (!dots) return nullptr;
  PictureEditorDialog dialog(std::move(*dots), title);
  return dialog.DoModal() ? dialog.TakeResult() : nullptr;
}

void InstallPictureServices() { RegisterHostServices({{{kZvEditPicture, EditPictureForHost}}}); }

}  // namespace zv
