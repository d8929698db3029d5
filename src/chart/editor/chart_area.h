// A page that the user sees: in a form, or in a window of its own.
//
// Methods know areas by references. Whoever has called a method, a dialog or a menu asks afterwards
// whether the area is still there:
//
//   const int32_t reference = area.GetReference();
//   ...
//   if (ChartArea* area = ChartArea::Find(reference)) area->...
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>

#include "chart/document/chart_document.h"
#include "chart/document/objects/common_looks.h"
#include "chart/document/text/reference_list.h"
#include "chart/editor/files/record_pages.h"
#include "chart/editor/view/page_model.h"
#include "chart/editor/view/value_tips.h"
#include "lang/interp/process/document_choice.h"
#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"
#include "toolbox/views/areas/area_view.h"
#include "toolbox/views/canvas/canvas.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {

class CornerEditing;
class MenuStrip;
class PageButton;
class PageRuler;
class PolygonDrawing;
class RulerOrigin;
class TextEditing;
class ToolStrip;

enum class ChartAreaKind : uint8_t {
  kLive,
  kButton,   // too small for a page: opens it
  kPrinted,  // in a form on paper
  kInRows,   // of a list: shows the page of each record as paper does
  kHidden,   // of a method, without a window
};

class ChartArea final : public VPlugIn, public PageModel, private ChartWatcher {
 public:
  struct Start {
    ChartAreaKind kind = ChartAreaKind::kLive;
    bool isWindow = false;
    bool isPlain = false;  // nothing stands around the page, which users only look at
    PStr<255> name;        // of the object in its form
    int16_t table = 0;     // of the form
    int32_t owner = 0;     // of a large window: the area in a form whose page it shows
  };
  ChartArea(const AreaPlace& place, const Start& start,
            std::shared_ptr<ChartDocument> document = ChartDocument::Make());
  ~ChartArea() override;

  // --- Who it is ---

  static ChartArea* Find(int32_t reference);  // null: no such area is open
  // The one that the running process used last; null: none, or it is gone.
  static ChartArea* GetCurrent();
  static void SetCurrent(const ChartArea* area);
  // Page -1 of methods, made when it is first asked for. New pages begin with what methods have set
  // of it.
  static ChartArea& GetDefault();
  static ChartArea* MakeHidden();  // whoever asks for it deletes it
  // All of them: the database closes. Answers whether a method has forgotten one.
  static bool CloseHidden();

  int32_t GetReference() const { return fReference; }
  ChartAreaKind GetKind() const { return fStart.kind; }
  bool IsOwnWindow() const { return fStart.isWindow; }
  int16_t GetTable() const { return fStart.table; }
  int16_t GetField() const { return fField; }  // that the page is kept in; 0: none
  const PStr<255>& GetAreaName() const { return fStart.name; }
  // The window that shows the page of this area, which only looks on then. Null: none is open.
  ChartArea* GetLargeWindow() const { return Find(fLargeWindow); }
  ChartArea* GetOwner() const { return Find(fStart.owner); }  // of a large window
  // The page goes with a record, or with the area whose large window this is.
  bool IsOfRecord() const { return fField != 0 || GetOwner(); }
  // One page for all records of a form; the server keeps it.
  bool IsForAllRecords() const {
    return !fStart.isWindow && !fStart.isPlain && fField == 0 && !fStart.name.IsEmpty();
  }
  // A file has only a copy.
  bool IsKeptElsewhere() const { return IsOfRecord() || IsForAllRecords(); }

  ChartDocument& GetDocument() const { return *fDocument; }
  const std::shared_ptr<ChartDocument>& ShareDocument() const { return fDocument; }

  // --- Its file ---

  ChosenDocument file;  // without a path: it has none
  PStr<255> GetTitle() const;
  void SetTitle(PView title);
  static PStr<255> MakeTitle();  // of a page without a file

  // --- Settings of methods ---

  uint32_t eventMask = 0;  // bit n - 1: ChartEvent n is told
  PStr<31> menuMethod;     // called in place of what the user chooses in a menu
  struct MenuLimits {
    bool areOn = false;
    std::set<int32_t> forbidden;  // commands; item 0 is the whole menu. Below 8: a tool, from 1
  } limits;
  bool IsToolForbidden(int32_t tool) const {
    return limits.areOn && limits.forbidden.contains(tool + 1);
  }
  // Without a field for its page: whether that is saved on the server, and looked for there first.
  std::array<bool, 2> usesServerFiles{true, true};
  // The page is one for all records, and its charts follow them.
  bool chartsFollow = false;
  StoredAreaPage storedForAll;

  // An empty page, or what methods have made of page -1. It counts as saved.
  void BeginAnew();

  void BeginAs(const ChartArea& usual) {
    eventMask = usual.eventMask;
    menuMethod = usual.menuMethod;
    usesServerFiles = usual.usesServerFiles;
  }

  // --- The view ---

  VCanvas& GetCanvas() const;
  void SetTool(ChartTool tool, bool stays = false);
  ChartTool GetTool() const { return static_cast<ChartTool>(fDocument->settings.tool); }
  // To where the page lay at that zoom, unless the user has scrolled since; else into the middle
  // come the selection or the objects that show.
  void SetZoom(double zoom);
  void ShowWholePage();  // as large as it fits, also when the window changes
  void FollowInRulers();
  void LayoutPage();                      // after a change of what is shown around the page
  DocRect GetShownArea() const override;  // empty: there is no view
  VCanvasScroller& GetScroller() const { return *static_cast<VCanvasScroller*>(GetContentView()); }

  // --- Texts ---

  // Null: nobody writes. The text is on the page only when that ends.
  TextEditing* GetTextEditing() const { return fText.get(); }
  void BeginText(const ChartObject& text);
  void OpenText(const ChartObject& text);  // at any zoom
  void EndText();
  void EndDrawing();  // also of a polygon: before the page is stored, printed or left
  // Around a dialog, for which the writing ends. None: nobody writes.
  struct PausedText {
    int32_t id = 0;
    PageTextRange selection;
  };
  std::optional<PausedText> PauseText();
  void ResumeText(const std::optional<PausedText>& text);
  // For methods: also the text that the user has just left, as for the button whose method runs.
  // Null: there is none.
  TextEditing* TakeUpText();
  void LeaveTakenText();  // once they are done with it

  // Before anybody looks at the page: one for all records has its charts as they were when it was
  // saved. False: formulas have run, and the area is gone.
  [[nodiscard]] bool UpdateOldCharts();

  // --- Edit menu: of the text that is written, else of the objects ---

  int32_t GetEditCommands() const;  // that are possible now, as bits
  void DoEditCommand(EditCommand command);

  // Of the text that is written, else of the selection.
  void SetLook(Look look, const LookValue& value);

  // --- For tools ---

  PagePlace PlaceInWindow() const;  // at 100 %

  DocPoint ToolPoint(const VPoint& inCanvas) const;  // on the grid, if the page has one
  void ShowDrawn(ChartObjectRef object);             // at once; null: nothing is drawn any more
  void InsertDrawn(ChartObject object);              // selects it, and ends the tool
  void EndTool();                                    // unless the user wants to go on with it
  void RefuseOffPage() override;                     // tells the user

  // As plug-ins get them. After kZvAreaEnd the area is gone, unless it answers kZvStaysOpen; after
  // all others it may be.
  ZvEvent HandlePageEvent(const AreaPlace& place, ZvEvent event);

  bool FindPart(PView object, PView, Rect& inWindow) override;
  bool DispatchClick(VClic& click) override;
  bool IsEditable() override { return PageModel::IsEditable() && !GetLargeWindow(); }
  void Layout() override;
  void Draw(VPainter& painter) override;
  void PropagateState(bool busy) override;

 protected:
  void ActivateArea() override;
  void DeactivateArea() override;

 private:
  // A part of the selected chart that is chosen when the button comes up where it went down.
  struct PressedPart {
    ChartObjectRef chart;
    ChartPart part;
  };

  bool HasOwnTitle() const;
  bool Press(VClic& click, const VPoint& onPage) override;
  void DoubleClick(CanvasKey key, VClic& click) override;
  void ShowContextMenu(const VPoint& onPage, Point onScreen) override;
  bool DrawAround(const VPoint& onPage) override;
  void SelectionChanged() override;
  void PageSizeChanged() override;
  void PageReplaced() override;
  void NoteView();
  void FitZoom();
  void ZoomChanged();
  std::optional<VPoint> CornerAtZoom(double zoom);
  bool PressWrittenText(VClic& click, DocPoint point);
  std::optional<int32_t> GetCursor(const VPoint& onPage) override;
  void GiveToBrowser(ZvEvent& event);
  void PageChanged(const DocRect& area) override;
  void RefreshPage(const DocRect& area, Redraw redraw);
  void FitDrag(CanvasChange& change) override;
  void FinishClick();
  bool PressTool(VClic& click, DocPoint point);
  void EndPolygon();
  void PressText(VClic& click, DocPoint point);
  void DrawTool(const ObjectDrawing& drawing, const DocRect& area) override;
  bool TakeToolKey(ZvEvent& event);
  bool TakePageKey(const ZvEvent& event);
  void ShowEditMenu();
  void UpdateMenus();
  int32_t FrameWidth() const;
  int32_t LayoutStrips();
  void ExpectOtherRecords();
  void LoadRecord();
  void StoreRecord();
  void StoreNewValues();
  void LeaveText();
  void ComeToFront();
  void BeginPage();
  void MakePlain();
  ZvEvent Print(const AreaPlace& place, ZvEvent event);
  void DrawInRow(const AreaPlace& place);
  bool LeavePage(ZvEvent& event);
  bool FollowWindow(bool isInFront);

  const int32_t fReference;
  const Start fStart;
  const std::shared_ptr<ChartDocument> fDocument;
  ToolStrip* fTools = nullptr;    // null: there is no view
  PageButton* fButton = nullptr;  // in its place
  MenuStrip* fMenus = nullptr;    // null: the menus stand in the program's bar
  bool fMenusAreOld = true;
  PageRuler *fRuler = nullptr, *fUprightRuler = nullptr;
  RulerOrigin* fRulerOrigin = nullptr;
  std::optional<PressedPart> fPressedPart;
  std::unique_ptr<PolygonDrawing> fPolygon;  // null: none is being drawn
  std::unique_ptr<TextEditing> fText;
  std::optional<PausedText> fLeftText;
  bool fIsTakenUp = false;                  // fText, by a method
  std::unique_ptr<CornerEditing> fCorners;  // null: nobody moves those of a polygon
  ValueTips fTips{*this};
  VKeySwitch fToolKey;  // also the first half of a character
  const int16_t fField;
  OwnedHandle fWebPicture;  // until the next one is asked for
  bool fHasOldCharts = false;
  int64_t fChartsAreOf = -1;  // selections that they have been read from
  int16_t fUnread = 0;        // why the record's page can't be read, until the user has heard of it
  bool fAsksFormulas = false, fIsBehindMessage = false;  // of one of them
  int32_t fLargeWindow = 0;
  std::map<double, VPoint> fCornerAtZoom;
  VPoint fCornerNow;     // since the zoom was changed last: elsewhere, somebody has scrolled
  int32_t fPrinted = 0;  // pixels from the top of the page
};

}  // namespace zv
