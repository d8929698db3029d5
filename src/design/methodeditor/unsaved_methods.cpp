/*
 * Holds on to texts of methods that could not be stored and brings them back when their database
 * is open. KeepUnsavedMethod puts a text into gKept, and InstallUnsavedMethods registers the
 * callbacks that work on it. ShowUnsavedMethods tries the editor of the old method first, then a
 * new method, and otherwise keeps the text on.
 */
#include "design/methodeditor/unsaved_methods.h"

#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/code_owners.h"
#include "design/common/design_process.h"
#include "design/common/stored_methods.h"
#include "design/methodeditor/method_editor.h"
#include "lang/interp/process/task_user.h"
#include "net/link/kept_work.h"
#include "net/link/unsaved_work.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "resources/design/method_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

KeptWork<UnsavedMethod> gKept;

// Renamed, it still has the code that the text belongs to.
bool IsOwner(const CodeOwner& owner, const UnsavedMethod& unsaved) {
  // The same number may stand for another method by now, so either the name or the stored code has
  // to agree with what was kept.
  if (NameOfCode(owner) == unsaved.name) return true;
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(kCodeType, unsaved.code);
  return stored && BytesOfHandle(stored) == unsaved.stored;
}

// Null: it is gone, or can't be read.
MethodEditor* OpenMethodOf(const UnsavedMethod& unsaved) {
  const CodeOwner* owner = FindCodeOwner(unsaved.code);
  if (!owner) return nullptr;
  // A copy, so that the calls below don't depend on what the pointer leads to.
  const CodeOwner known = *owner;
  if (!IsOwner(known, unsaved)) return nullptr;
  // Null as well when the document is no MethodEditor; the caller then stores the text as a new
  // method.
  return dynamic_cast<MethodEditor*>(OpenDocument(kCodeType, unsaved.code, known.AsDesignOwner()));
}

// False: the user knows why not.
bool StoreAnew(const UnsavedMethod& unsaved) {
  int16_t code = 0;
  // The new method is opened without an owner, while the text names fields of its home without
  // their table. WithoutHome is given both to make a text that stands alone.
  const std::string text = WithoutHome(unsaved.text, unsaved.home);
  if (!CreateMethodFromText(FindNameForLost(unsaved.name), text, code)) return false;
  OpenDocument(kCodeType, code, {}, {.error = PStr<255>(TextOf(kMethodKeptAsNewText))});
  return true;
}

void ShowUnsavedMethods() {
  // The texts have left gKept here, so each must end in an editor, in a new method or back in
  // gKept, or it is lost. StoreAnew takes its text by reference, which leaves it whole for Keep
  // after a failure.
  for (UnsavedMethod& unsaved : gKept.TakeThoseOfOpenDatabase()) {
    if (MethodEditor* editor = OpenMethodOf(unsaved))
      editor->ShowUnsaved(std::move(unsaved));
    else if (!StoreAnew(unsaved))
      gKept.Keep(std::move(unsaved), true);
  }
}

bool MayLoseUnsavedMethods() {
  return gKept.MayBeLost(
      kAskQuitUnsavedMethodsText, [](const UnsavedMethod& unsaved) { return unsaved.name.View(); },
      OpenDesign);
}

std::string TextOfUnsavedMethods() {
  std::string texts;
  gKept.ForEach([&](const UnsavedMethod& unsaved) { texts += unsaved.text + '\r'; });
  return texts;
}

}  // namespace

void KeepUnsavedMethod(UnsavedMethod unsaved) { gKept.Keep(std::move(unsaved), false); }

void InstallUnsavedMethods() {
  RegisterUnsavedWork({.whose = WorkOf::kDesigner,
                       .text = TextOfUnsavedMethods,
                       .mayLeave = MayLoseUnsavedMethods,
                       .keep = [](ProcessNumber) { gKept.OfferAgain(); },
                       .showAgain = ShowUnsavedMethods});
}

}  // namespace zv
