#include "design/toolkit/pictures/picture_dialogs.h"

#include <algorithm>
#include <utility>

#include "design/common/font_names.h"
#include "design/toolkit/named_objects_page.h"
#include "forms/model/runtime/form_events.h"
#include "platform/base/text_memory.h"
#include "platform/draw/fonts.h"
#include "platform/draw/similar_font.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/toolkit.h"
#include "shell/dialog_class.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

class PictureDialog : public ADialZv {
 protected:
  using ADialZv::ADialZv;

  int Number(PView name) { return GetDialogNumVariable(Context(), name); }
  void SetNumber(PView name, int number) { SetDialogNumVariable(Context(), name, number); }
  // The dialog stays open.
  void Refuse(DialogHit& hit, TextId text) {
    SetDialogTextVariable(Context(), "vFault", GetIndexedString(text));
    hit.ended = false;
  }
};

class PropertiesDialog final : public PictureDialog {
 public:
  PropertiesDialog(PictureProperties& picture, bool isNew)
      : PictureDialog("ice_NewPicture"),
        fPicture(picture),
        fIsNew(isNew),
        fWidth{"vSizeH", "vCol", picture.width, picture.entry.grid.columns},
        fHeight{"vSizeV", "vLine", picture.height, picture.entry.grid.lines} {}

 private:
  void InitObjects() override {
    SetDialogTextVariable(Context(), "vPictName", fPicture.entry.name);
    SetNumber("vPictID", fPicture.entry.id);
    SetNumber("bPictArray", fPicture.entry.grid.Count() > 1);
    EnableObject("vPictID", fIsNew);
    if (!fIsNew) SetWTitle(Context().form->GetWindow(), GetIndexedString(kPictureSettingsText));
    ShowSides();
  }

  // A side of the picture. While there are cells, its size shows as that of one.
  struct Side {
    const char *sizeEntry, *countEntry;
    int size, count;
  };
  bool HasCells() { return Number("bPictArray") != 0; }
  void ShowSides() {
    for (const Side& side : {fWidth, fHeight}) {
      SetNumber(side.countEntry, side.count);
      SetNumber(side.sizeEntry, HasCells() ? side.size / side.count : side.size);
      EnableObject(side.countEntry, HasCells());
    }
  }

  // What is left over behind the cells stays unless the user gives them another size.
  int64_t SizeOf(const Side& side) {
    const int size = Number(side.sizeEntry), count = HasCells() ? Number(side.countEntry) : 1;
    return count > 0 && size == side.size / count ? side.size : int64_t{size} * count;
  }

  // More cells divide the picture, and a cell has a dot at least.
  void HandleDialogEvent(PView object, int32_t event) override {
    if (event != kEventDataChange) return;
    for (Side* side : {&fWidth, &fHeight}) {
      if (DialogNameEquals(object, side->sizeEntry))
        side->size = Number(side->sizeEntry) * (HasCells() ? side->count : 1);
      if (!DialogNameEquals(object, side->countEntry)) continue;
      const int count = Number(side->countEntry);
      const bool isPossible = count >= 1 && count <= side->size;
      isPossible ? void(side->count = count) : SysBeep(1);
      ShowSides();
    }
  }

  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended && IsHitObject("bPictArray")) ShowSides();
    if (!hit.ended || hit.cancelled) return 0;
    const CellGrid grid = HasCells() ? CellGrid{Number("vCol"), Number("vLine")} : CellGrid();
    const int64_t width = SizeOf(fWidth), height = SizeOf(fHeight);
    const int number = Number("vPictID");
    const PStr<255> name = GetDialogTextVariable(Context(), "vPictName");
    if (name.IsEmpty()) return Refuse(hit, kEnterNameText), 0;
    if (fIsNew &&
        (number < 1 || number > INT16_MAX || !IsPictureIdFree(static_cast<int16_t>(number))))
      return Refuse(hit, kPictureNumberTakenText), 0;
    if (grid.columns < 1 || grid.lines < 1 || !AreDotsPossible(width, height))
      return Refuse(hit, kPictureTooLargeText), 0;
    NewLibraryPicture& entry = fPicture.entry;
    entry.name = name.View();
    entry.id = static_cast<int16_t>(number);
    entry.grid = grid;
    fPicture.width = static_cast<int>(width);
    fPicture.height = static_cast<int>(height);
    return 1;
  }

  PictureProperties& fPicture;
  const bool fIsNew;
  Side fWidth, fHeight;
};

class CellsDialog final : public PictureDialog {
 public:
  CellsDialog(CellGrid grid, int current, bool inserts)
      : PictureDialog(inserts ? "ice_Insert" : "ice_Remove"),
        fGrid(grid),
        fCurrent(current),
        fInserts(inserts) {}

  CellPlan plan;

 private:
  void InitObjects() override {
    SetNumber("cLine", 1);
    SetNumber("vInsCombien", 1);
    // Without a cell that is edited, at the end.
    const int end = fInserts ? 1 : 0;
    SetNumber("vLine", fCurrent < 0 ? fGrid.lines + end : fCurrent / fGrid.columns + 1);
    SetNumber("vColone", fCurrent < 0 ? fGrid.columns + end : fCurrent % fGrid.columns + 1);
    if (fInserts) {
      SetNumber("dBlank", 1);
      SetNumber("vLine1", std::min(Number("vLine"), fGrid.lines));
      SetNumber("vColone1", std::min(Number("vColone"), fGrid.columns));
    }
    EnablePlaces();
  }
  void EnablePlaces() {
    const bool hasLine = Number("cColone") == 0, hasColumn = Number("cLine") == 0;
    EnableObject("vLine", hasLine);
    EnableObject("vColone", hasColumn);
    if (!fInserts) return;
    EnableObject("vLine1", hasLine && Copies());
    EnableObject("vColone1", hasColumn && Copies());
  }
  bool Copies() { return fInserts && Number("dCopy") != 0; }

  int32_t HandleHit(DialogHit& hit) override {
    EnablePlaces();
    if (!hit.ended || hit.cancelled) return 0;
    const int count = Number("vInsCombien"), line = Number("vLine") - 1,
              column = Number("vColone") - 1;
    const int spare = fInserts ? 1 : 0;  // behind the last one
    const bool byLines = Number("cLine") != 0, byColumns = Number("cColone") != 0;
    constexpr int kMost = 1000;
    const bool isPlace = (byColumns || (line >= 0 && line < fGrid.lines + spare)) &&
                         (byLines || (column >= 0 && column < fGrid.columns + spare));
    const int likeLine = Copies() ? Number("vLine1") - 1 : 0,
              likeColumn = Copies() ? Number("vColone1") - 1 : 0;
    const bool isSource = (byColumns || (likeLine >= 0 && likeLine < fGrid.lines)) &&
                          (byLines || (likeColumn >= 0 && likeColumn < fGrid.columns));
    if (count < 1 || count > kMost || !isPlace || !isSource)
      return Refuse(hit, kNoSuchPlaceText), 0;
    const int cell = std::min(line * fGrid.columns + column, fGrid.Count() - 1 + spare);
    const auto copied = [this](int place) { return Copies() ? place : kBlankCell; };
    if (fInserts) {
      plan = byLines ? InsertLines(fGrid, line, count, copied(likeLine))
             : byColumns
                 ? InsertColumns(fGrid, column, count, copied(likeColumn))
                 : InsertCells(fGrid, cell, count, copied(likeLine * fGrid.columns + likeColumn));
    } else {
      plan = byLines     ? DeleteLines(fGrid, line, count)
             : byColumns ? DeleteColumns(fGrid, column, count)
                         : DeleteCells(fGrid, cell, count);
    }
    return 1;
  }

  const CellGrid fGrid;
  const int fCurrent;
  const bool fInserts;
};

class SizeDialog final : public PictureDialog {
 public:
  explicit SizeDialog(PictureSize& size) : PictureDialog("ice_ResizePict"), fSize(size) {}

 private:
  void InitObjects() override {
    SetNumber("sizeH", fSize.width);
    SetNumber("sizeV", fSize.height);
    SetNumber("dCorner", 1);
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended || hit.cancelled) return 0;
    const int width = Number("sizeH"), height = Number("sizeV");
    if (!AreDotsPossible(width, height)) {
      Alert(kPictureTooLargeText);
      hit.ended = false;
      return 0;
    }
    fSize = {width, height,
             Number("dScale")    ? CellFit::kScaled
             : Number("dCentre") ? CellFit::kCentred
                                 : CellFit::kTopLeft};
    return 1;
  }

  PictureSize& fSize;
};

class TextDialog final : public PictureDialog {
 public:
  explicit TextDialog(EditedText& text) : PictureDialog("ice_EnterTexte"), fText(text) {}

 private:
  static constexpr struct {
    const char* box;
    uint8_t face;
  } kFaces[] = {{"cbFace405", kFaceBold},
                {"cbFace406", kFaceItalic},
                {"cbFace407", kFaceUnderline},
                {"cbFace408", kFaceOutline},
                {"cbFace409", kFaceShadow}};
  static constexpr struct {
    const char* button;
    int16_t justification;
  } kSides[] = {{"j411", 0}, {"j412", 1}, {"j413", -1}};

  void InitObjects() override {
    Str255 font;
    GetFontName(fText.font, font);
    ShowCombo(Context(), "vFontName", PView(font), InstalledFontNames());
    ShowCombo(Context(), "vFontSize", std::to_string(fText.size), FontSizeNames());
    for (const auto& [box, face] : kFaces) SetNumber(box, (fText.face & face) != 0);
    for (const auto& [button, side] : kSides) SetNumber(button, fText.justification == side);
    SetDialogTextHandle(Context(), "vTexte",
                        OwnedHandle(NewHandleOf(fText.text.data(), fText.text.size())));
    GotoDialogObject(Context(), "vTexte");
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended || hit.cancelled) return 0;
    constexpr int kLargest = 500;
    const int size = PStringToLong(PStr<255>(TextOfCombo(Context(), "vFontSize")));
    fText.font = FindSimilarFont(PStr<255>(TextOfCombo(Context(), "vFontName")));
    fText.size = static_cast<int16_t>(std::clamp(size, 4, kLargest));
    fText.face = 0;
    for (const auto& [box, face] : kFaces)
      if (Number(box)) fText.face |= face;
    for (const auto& [button, side] : kSides)
      if (Number(button)) fText.justification = side;
    const OwnedHandle typed = GetDialogTextHandle(Context(), "vTexte");
    fText.text = typed ? BytesOfHandle(typed.get()) : std::string_view();
    return !fText.text.empty();
  }

  EditedText& fText;
};

}  // namespace

bool AskForPicture(PictureProperties& picture, bool isNew) {
  return PropertiesDialog(picture, isNew).DoModal() != 0;
}

std::optional<CellPlan> AskForCells(CellGrid grid, int current, bool inserts) {
  CellsDialog dialog(grid, current, inserts);
  return dialog.DoModal() != 0 ? std::optional(std::move(dialog.plan)) : std::nullopt;
}

bool AskForSize(PictureSize& size) { return SizeDialog(size).DoModal() != 0; }

bool AskForText(EditedText& text) { return TextDialog(text).DoModal() != 0; }

}  // namespace zv
