/*
 * A floating window that shows the layers of one LayoutEditor and passes clicks back to it. A
 * click goes through HandleHit to the editor, which tells its watchers, and Show then fills the
 * window again from the form. Changes of names and moves between layers go through a FormEdit, so
 * they can be undone; what shows and is active does not. There is at most one window, kept in
 * gOpen, and it can be moved from one editor to another with Follow.
 */
#include "design/formeditor/layer_palette.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "design/formeditor/layout_editor.h"
#include "resources/design/form_editor.h"
#include "shell/dialog_class.h"
#include "toolbox/core/formatted_strings.h"

namespace zv {
namespace {

constexpr char kMoveHere[] = "fe_move2layer", kSelectIts[] = "fe_select_layer";

// "fe_calquev3": what the letter stands for, of the third layer.
std::string NameOf(std::string_view letter, size_t layer) {
  // Layers count from 0 and the objects from 1. Without a letter it is the name field:
  // "fe_calque3" for layer 2.
  return "fe_calque" + std::string(letter) + std::to_string(layer + 1);
}

// "Layer 3" until somebody gives it another name.
PStr<31> NameOfLayer(const FormLayer& layer, size_t place) {
  if (!layer.name.IsEmpty()) return layer.name;
  return std::string(FormatIndexedString(kLayerNumberText, {place + 1}).View());
}

class LayerPalette final : public ADialZv, private EditorWatcher {
 public:
  explicit LayerPalette(LayoutEditor& editor) : ADialZv("layer_palette") { Follow(&editor); }
  // Leaves the editor first, which would otherwise go on calling a watcher that is gone.
  ~LayerPalette() override {
    Follow(nullptr);
    gOpen = nullptr;
  }

  static inline LayerPalette* gOpen = nullptr;

  // Null means no editor. Before the window is open nothing is shown here; InitObjects does that
  // later.
  void Follow(LayoutEditor* editor) {
    if (fEditor == editor) return;
    if (fEditor) fEditor->RemoveWatcher(*this);
    fEditor = editor;
    if (fEditor) fEditor->AddWatcher(*this);
    if (fEditor && Context().isOpen) Show();
  }
  void End() { Context().form->SetEnded(true, true); }

 private:
  void InitObjects() override { Show(); }
  void Show();
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView, int32_t) override { TakeNames(); }
  void FinishTypingInForm();
  void TakeNames();
  void MoveSelection();
  void SelectObjects();

  void FormChanged() override { Show(); }
  void SelectionChanged() override { Show(); }
  // Called from the editor's destructor, while its list of watchers still exists, so the palette
  // can take itself off it.
  void EditorCloses() override {
    Follow(nullptr);
    if (Context().form) End();
  }

  size_t Current() const { return fEditor->GetForm().properties.currentLayer; }
  bool IsOn(std::string_view letter, size_t layer) {
    return GetDialogNumVariable(Context(), NameOf(letter, layer)) != 0;
  }

  LayoutEditor* fEditor = nullptr;
  // While it is set, Show and TakeNames return at once. This keeps filling the window from being
  // taken for input.
  bool fIsShowing = false;
};

void LayerPalette::Show() {
  if (!fEditor || fIsShowing) return;
  fIsShowing = true;
  const std::vector<ObjectRef> selected = fEditor->GetSelectedObjects();
  for (size_t layer = 0; layer < kFormLayers; ++layer) {
    const FormLayer& shown = fEditor->GetForm().properties.layers[layer];
    const auto show = [&](std::string_view letter, bool isOn) {
      SetDialogNumVariable(Context(), NameOf(letter, layer), isOn);
    };
    show("v", shown.isVisible);
    show("a", shown.isActive);
    show("n", layer == Current());
    show("s", std::ranges::any_of(selected,
                                  [=](const ObjectRef& object) { return object->layer == layer; }));
    SetDialogTextVariable(Context(), NameOf("", layer), NameOfLayer(shown, layer));
    for (const char* letter : {"v", "a"})  // what is drawn there has to be seen
      EnableObject(NameOf(letter, layer), layer != Current());
    // This one just tells whether a selected object is on the layer, so it can't be clicked.
    EnableObject(NameOf("s", layer), false);
    EnableObject(NameOf("", layer), fEditor->IsEditable());
  }
  EnableObject(kMoveHere, fEditor->IsEditable() && !selected.empty());
  fIsShowing = false;
}

int32_t LayerPalette::HandleHit(DialogHit& hit) {
  if (hit.ended || !fEditor) return 0;
  FinishTypingInForm();
  for (size_t layer = 0; layer < kFormLayers; ++layer) {
    // ShowLayer wants both states, so both are read whichever was hit. With "v" off and "a" still
    // on, the editor makes the layer inactive too.
    if (IsHitObject(NameOf("v", layer)) || IsHitObject(NameOf("a", layer)))
      fEditor->ShowLayer(layer, IsOn("v", layer), IsOn("a", layer));
    if (IsHitObject(NameOf("n", layer))) fEditor->UseLayer(layer);
  }
  if (IsHitObject(kMoveHere)) MoveSelection();
  if (IsHitObject(kSelectIts)) SelectObjects();
  return 0;
}

// What has been chosen here stays meanwhile.
void LayerPalette::FinishTypingInForm() {
  // Setting the typed text can change the form, and FormChanged would call Show. That would
  // overwrite the clicked state with the old one before HandleHit has read it.
  fIsShowing = true;
  fEditor->FinishTyping();
  fIsShowing = false;
}

void LayerPalette::TakeNames() {
  if (!fEditor || fIsShowing || !fEditor->IsEditable()) return;
  for (size_t layer = 0; layer < kFormLayers; ++layer) {
    const PStr<31> typed = GetDialogTextVariable(Context(), NameOf("", layer)).View();
    // Compared with the name as shown, so an untouched "Layer 3" isn't stored as a given name.
    if (typed == NameOfLayer(fEditor->GetForm().properties.layers[layer], layer)) continue;
    FinishTypingInForm();
    // The edit ends with this statement, so each new name is a step of its own.
    FormEdit(*fEditor, UndoKind::kProperty).Properties().layers[layer].name = typed;
  }
}

// Doesn't check whether the form is editable or something is selected: Show enables the button for
// this only if both hold.
void LayerPalette::MoveSelection() {
  const auto layer = static_cast<uint8_t>(Current());
  FormEdit edit(*fEditor, UndoKind::kProperty);
  for (const ObjectKey key : std::vector<ObjectKey>(fEditor->GetSelection()))
    edit.Change(key, [=](LayoutObject& object) { object.layer = layer; });
}

// Takes objects that stand directly in the page; a group counts by its own layer and is selected
// as a whole. It is no edit, as selecting doesn't change the form.
void LayerPalette::SelectObjects() {
  std::vector<ObjectKey> keys;
  for (const ObjectRef& object : fEditor->GetPageObjects())
    if (object->layer == Current() && fEditor->IsLayerActive(*object)) keys.push_back(object->key);
  fEditor->Select(std::move(keys));
}

}  // namespace

void ToggleLayerPalette(LayoutEditor& editor) {
  if (LayerPalette::gOpen) return LayerPalette::gOpen->End();
  auto palette = std::make_unique<LayerPalette>(editor);
  // If the window doesn't open, the pointer still owns the palette and deletes it.
  if (palette->OpenFloating()) LayerPalette::gOpen = palette.release();  // deletes itself
}

bool IsLayerPaletteOpen() { return LayerPalette::gOpen != nullptr; }

void FollowLayers(LayoutEditor& editor) {
  if (LayerPalette::gOpen) LayerPalette::gOpen->Follow(&editor);
}

}  // namespace zv
