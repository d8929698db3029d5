// Where a picture is drawn on: its dots, enlarged, with the lines of tools and selections over
// them.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "design/toolkit/iconeditor/edited_picture.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/views/frames/scrolled_view.h"
#include "toolbox/views/frames/view_scroller.h"

namespace zv {

enum class PictureTool : int16_t {
  kPencil = 1,
  kLine = 2,
  kRectangle = 3,
  kFilledRectangle = 4,
  kOval = 5,
  kFilledOval = 6,
  kText = 7,
  kEraser = 8,
  kPenColour = 9,
  kBucket = 10,
  kSelectRectangle = 11,
  kSelectOval = 12,
  kLasso = 13,
  kZoom = 14,
  kFillColour = 50,
};

// What all tools draw with.
struct PictureInk {
  PictureTool tool = PictureTool::kPencil;
  uint32_t penColour = kBlackDot, fillColour = kWhiteDot;
  Pattern pattern{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};
  int penSize = 1;
  EditedText text = {};  // the last one
};

// The window around the editor.
class PictureHost {
 public:
  // Before the first change: the picture is taken from all others. False: it can't be.
  virtual bool MayChange() { return true; }
  virtual bool AsksFirst() { return false; }  // MayChange asks the user something
  virtual void PictureChanged() {}
  virtual void InkChanged() {}  // a colour was picked, or a tool by a key
  virtual void ShowPlace(std::optional<DotRect> /*shape*/) {}  // under the mouse
  virtual bool AskForText(EditedText& /*text*/) { return false; }

 protected:
  ~PictureHost() = default;
};

class PictureEditorView final : public VScrolledView, private CommandTarget {
 public:
  static constexpr int kLargestZoom = 40;

  PictureEditorView(VView* parent, PictureHost& host);

  PictureInk ink;

  void SetPicture(EditedPicture* picture);  // null: none; it outlives the view, or is taken out
  void SetTool(PictureTool tool);
  void SetZoom(int zoom);  // others than 1 to 40 are left alone
  int GetZoom() const { return fZoom; }
  void ShowGrid(bool shows);
  bool ShowsGrid() const { return fShowsGrid; }
  // Shows one cell after the other.
  void SetPlaying(bool plays);
  bool IsPlaying() const { return fPlays; }
  VRect PlaceOfDot(DotPoint dot) const {
    return fPicture ? Shown({dot.x, dot.y, dot.x + 1, dot.y + 1}) : VRect();
  }
  void PictureHasChanged();  // by somebody else

  // Of the Edit menu.
  void Undo();
  void Redo();
  void Cut();
  bool Copy();  // false: nothing was copied
  void Paste();
  void Clear();
  void SelectAll();
  void StampSelection();
  void PutDownSelection();
  void FillSelectionWithInk();

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  KeyResult HandleKey(VKeySwitch& key) override;
  void MouseWithin(VClic& click) override;
  bool HandleContextClick(VClic& click) override;
  int32_t GetCursorID(const VPoint& point) const override;
  void MouseLeave() override { fHost.ShowPlace({}); }
  void Idle(bool busy) override;
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  int32_t GetEditState() override;
  bool IsEditTarget() const override { return true; }

 private:
  class ToolDragger;
  class SelectionDragger;
  class TextSizer;

  // --- Places: a dot of the picture, and where it shows ---
  DotPoint DotAt(const VPoint& point) const;
  VRect Shown(const DotRect& rect) const;
  Rect InPort(const DotRect& rect) const;  // while it draws
  DotRect VisibleDots() const;
  VPoint Corner() const;  // of the area

  int ZoomToBegin() const;
  void UpdateContentSize(Redraw redraw);
  void DrawDots(const DotRect& part);
  void DrawGrid(const DotRect& part);
  void DrawOutline();
  void ShowChange(const DotRect& changed);

  bool Begin();
  bool BeginPress();
  void EndChange();
  bool ClickSelection(VClic& click, DotPoint dot);
  void DragSelection(VClic& click, DotPoint dot, PictureEdit& edit);
  void TypeTextAnew();
  void UpdateEdges();
  // Of a text, whose size can be changed there: 0 to 3, clockwise from the top left.
  std::optional<int> CornerAt(const VPoint& point) const;
  VRect HandleOf(int corner) const;
  void UseTool(VClic& click, DotPoint dot);
  void LiftBand(const DotRect& band);
  void LiftPath(const std::vector<DotPoint>& path);
  void PickColour(DotPoint dot, bool isFill);
  void FillFrom(DotPoint dot);
  void ZoomWith(const VClic& click, DotPoint dot);
  void MoveSelection(int dx, int dy);
  bool ChooseByKey(const VKeySwitch& key);
  void GoToCell(int columns, int lines);  // from the one that shows

  // Of the menu under the mouse.
  std::optional<CommandState> GetCommandState(int32_t command) override;
  bool DoCommand(int32_t command) override;

  PictureHost& fHost;
  EditedPicture* fPicture = nullptr;
  int fZoom = 1;
  bool fShowsGrid = false, fPlays = false;
  int fCellBefore = kWholePicture;  // it began to play
  struct {
    int32_t h = 0, v = 0;
  } fOriginInPort;
  int fPhase = 0;  // of the marching ants
  uint32_t fNextStep = 0;
  std::vector<DotRect> fEdges;   // of the selection, as lines without a width
  std::optional<DotRect> fBand;  // that a tool draws out
  DotShape fBandShape = DotShape::kRectangle;
  std::vector<DotPoint> fPath;  // of the lasso
};

class PictureEditorPane final : public VViewScroller {
 public:
  PictureEditorPane(VView* parent, PictureHost& host);
  PictureEditorView& GetEditor() const {
    return *static_cast<PictureEditorView*>(GetScrolledView());
  }
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
};

}  // namespace zv
