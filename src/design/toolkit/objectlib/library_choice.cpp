/*
 * Lets a user pick an object from a library in a modal dialog. InstallUserLibraries puts
 * OpenForUsers into the form host; the library it opens shows a LibraryChoice on each Choose and
 * hands back the packed object, or nothing.
 */
#include "design/toolkit/objectlib/library_choice.h"

#include <utility>

#include "design/formeditor/user_form_window.h"
#include "design/toolkit/objectlib/library_chooser.h"
#include "shell/dialog_class.h"

namespace zv {
namespace {

constexpr char kArea[] = "vPlugArea";

class LibraryChoice final : public ADialZv, private CObjectLibPlugIn::Host {
 public:
  explicit LibraryChoice(std::unique_ptr<CObjectLibDoc>& library)
      : ADialZv("ObjectLibrary_Choice"), fLibrary(library) {}
  // The area refers to this dialog as its host, so it is ended while the dialog's members still
  // exist.
  ~LibraryChoice() override { EndDialogAreas(Context()); }

  ObjectParcel chosen;

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    return new CObjectLibPlugIn(place, *this, *this, fLibrary);
  }
  intptr_t HandleMessage(VObject*, int32_t message, intptr_t) override {
    // Opening an object in the grid ends the dialog as accepted, and HandleHit then packs it.
    if (message == kLibraryOpenMessage) Context().form->SetEnded(true, false);
    return 0;
  }

 private:
  int32_t HandleHit(DialogHit& hit) override {
    auto* area = static_cast<CObjectLibPlugIn*>(GetArea(kArea));
    const LibraryObject* object = area ? area->GetChooser().GetSelected() : nullptr;
    // Ending without a selected object counts as no choice: the 0 makes Choose return nullopt.
    if (!hit.ended || hit.cancelled || !object) return 0;
    chosen = fLibrary->Pack(*object);
    return 1;
  }

  // It is only read.
  void TakeParcel(const ObjectParcel&) override {}
  void DeleteSelected() override {}
  void ShowMenu() override {}

  std::unique_ptr<CObjectLibDoc>& fLibrary;
};

class LibraryOfUsers final : public UserLibrary {
 public:
  explicit LibraryOfUsers(std::unique_ptr<CObjectLibDoc> library) : fLibrary(std::move(library)) {}

  std::optional<ObjectParcel> Choose() override {
    LibraryChoice dialog(fLibrary);
    return dialog.DoModal() != 0 ? std::optional(std::move(dialog.chosen)) : std::nullopt;
  }

 private:
  std::unique_ptr<CObjectLibDoc> fLibrary;
};

std::unique_ptr<UserLibrary> OpenForUsers(const FSSpec& document) {
  OSErr error = 0;
  // Opened for reading only, and null is returned if that fails.
  auto library = CObjectLibDoc::Open(document, error, LibraryUse::kRead);
  return library ? std::make_unique<LibraryOfUsers>(std::move(library)) : nullptr;
}

}  // namespace

void InstallUserLibraries() { gUserFormHost.OpenLibrary = OpenForUsers; }

}  // namespace zv
