// A stored form that is shown: its objects, the page and the part of it that show, and the methods
// that its events run. Entry windows, lists, subforms and printed forms are all form contexts.
//
// All its windows work in the coordinates of the window's port.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>

#include "data/records/table_context.h"
#include "forms/model/records/form_record.h"
#include "forms/model/runtime/entry_host.h"
#include "forms/model/runtime/form_events.h"
#include "forms/model/runtime/form_loader.h"
#include "forms/model/runtime/form_object.h"
#include "forms/model/runtime/form_scroller.h"
#include "forms/model/runtime/form_window.h"
#include "lang/interp/process/code_descriptor.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/method_runner.h"

namespace zv {

struct DialogContext;

// Where the bands of a list form end, in form coordinates.
struct ListMarkers {
  int16_t footer = 0, header = 0, detail = 0, breakEnd = 0;
  bool operator==(const ListMarkers&) const = default;
};

// What lies outside the plane of a window ends at its edge.
constexpr int16_t ClampToWord(int64_t coordinate) {
  return static_cast<int16_t>(std::clamp<int64_t>(coordinate, INT16_MIN, INT16_MAX));
}

class VFormContext : public VObject {
 public:
  VFormContext(TableDefinition table, bool isListForm);      // none: the first table
  VFormContext(VFormContext& owner, TableDefinition table);  // a subform
  ~VFormContext() override;
  VFormContext(const VFormContext&) = delete;
  VFormContext& operator=(const VFormContext&) = delete;

  // --- What it is ---

  VFormContext* GetOwner() const { return fOwner; }  // the form around a subform; null: none
  VFormContext& GetTopContext();
  virtual VFormObject* GetSubformObject() const { return nullptr; }  // in whose area it shows
  virtual EntryHost* GetInputContext();  // its own or that of the form around; null: only shown
  virtual ListHost* AsFormListContext() { return nullptr; }
  virtual DialogContext* GetDialogContext() { return nullptr; }  // of one of the program's dialogs
  bool IsListForm() const { return fIsListForm; }
  TableDefinition GetTable() const { return fTable; }
  int16_t GetTableNumber() const { return fTableNumber; }                   // 0: of a dialog
  TableReference GetTableReference() const;                                 // for the call stack
  VDBTableContext* GetTableContext() const { return fTableContext.get(); }  // null: no records
  TaskUser* GetProcess() const { return fProcess; }

  // --- Loading. False: there is no such form, it can't be read, or its first page is empty. ---

  bool LoadForm(const FormReference& form, bool loadMethods);
  // From the resources of the program. Method 0: none.
  bool LoadDialogForm(int16_t formId, int16_t methodId, OSErr& error);
  // Anew, as it is stored now. While its events run, this waits for their end, and answers true.
  bool ReloadForm();
  bool IsFormLoaded() const { return fForm != nullptr; }
  FormPageTable* GetForm() const { return fForm.get(); }  // null: none is loaded
  int16_t GetFormId() const { return fFormId; }
  const PStr<31>& GetFormName() const { return fFormName; }
  PStr<255> GetWindowTitle() const;  // with the values that it names; empty: none
  bool GetFormProperties(FormRecord& properties) const;  // its entry in the table's list

  int32_t GetCurrentPage() const { return fPage; }
  void SetCurrentPage(int32_t page);  // outside the form: nothing
  FormChain CurrentChain() const { return FormRootGetPart(fForm.get(), fPage); }
  // Every object of every page, once. Survives whatever the visitor does; true ends the walk, and
  // is the answer then.
  bool ForEachObject(const std::function<bool(VFormObject&)>& visit);

  bool HasSizingOptions() const { return fForm && fForm->size.isResizable; }
  bool IsDirectionReversed();

  // --- Window ---

  void SetWindow(std::unique_ptr<VFormWindow> window);      // null: none any more
  VFormWindow* GetWindow() const { return fWindow.get(); }  // its own; see FindFormWindow

  // The part of the form that shows. A subform shows in the area of its object.
  Rect GetVisibleRect(bool intersectOwner) const;
  void SetVisiblePlace(int16_t left, int16_t top);
  void SetVisibleWidth(int16_t width);
  void SetVisibleHeight(int16_t height);
  virtual Rect FormToWindowRect(const Rect& inForm, int32_t row = kNoRow) const;

  // --- Drawing (form_drawing.cpp). The port is the window's. ---

  virtual void DrawInRect(const Rect* area);  // null: all that is invalid
  void DrawObjectsInRegion(RgnHandle area, bool withValues, int32_t filter = kAllObjects);
  void DrawObjectsInRect(const Rect& area, bool withValues, int32_t filter = kAllObjects);
  // What lies under an object: the form's background, and what is drawn before the object.
  void DrawBehind(const VFormObject& object, const Rect& area);
  // Changes wait until the events that made them are over.
  virtual bool IsDrawingDeferred(bool otherwise = false);
  void PrepareObjectsForRecord();
  void RefreshObjects();
  void IncrementChangeCount() { ++fChangeCount; }  // an object was moved or sized

  // --- Scrolling (form_scrolling.cpp) ---

  int32_t GetScrollH() const { return fScrollH; }
  int32_t GetScrollV() const { return fScrollV; }
  int32_t GetMaxScrollH();
  int32_t GetMaxScrollV();
  enum class ScrollDrawing : bool { kLater, kNow };
  void ScrollToH(int32_t position, bool syncBar, ScrollDrawing drawing);
  void ScrollToV(int32_t position, bool syncBar, ScrollDrawing drawing);
  virtual void ScrollRectIntoView(const Rect& inForm, int32_t row = kNoRow);
  bool ScrollHToShow(int32_t left, int32_t right, int32_t visibleLeft, int32_t visibleRight);
  bool ScrollVToShow(int32_t top, int32_t bottom, int32_t visibleTop, int32_t visibleBottom);

  virtual Rect GetScrollingRect(bool horizontal, bool vertical) const;
  struct Size {
    int32_t width = 0, height = 0;
  };
  virtual Size GetContentSize();
  virtual int32_t GetHorizontalScrollStep() { return 10; }
  virtual int32_t GetVerticalScrollStep() { return 10; }
  int32_t GetVisibleWidth() const;
  int32_t GetVisibleHeight() const;
  virtual void BeforeLeave() {}
  virtual bool BeforeScroll(bool /*vertical*/) { return true; }  // false: it must not scroll

  void AddScroller(Counted<VFormScroller> scroller) { fScroller = std::move(scroller); }
  const Counted<VFormScroller>& GetScroller() const { return fScroller; }
  void UpdateScrollBars(bool force = false);
  int16_t GetVScrollBarWidth();
  int16_t GetHScrollBarHeight();
  bool IsHorizontalExtentFree() const;
  bool IsVerticalExtentFree() const;

  // --- Events (form_methods.cpp) ---

  // Its objects are in use: whoever wants to delete the form waits.
  bool IsInEvent() const { return fEventNesting > 0; }

  // To the methods of all objects, of the table and of the form. False: the form doesn't want it.
  bool DispatchFormEvent(int32_t event, bool skipTableMethod = false);
  void ExecuteFormMethod(int32_t event, MethodParameters* parameters = nullptr);
  void ExecuteTableMethod(int32_t event, MethodParameters* parameters = nullptr);
  void ExecuteObjectsEvent(int32_t event, int32_t filter = kAllObjects);
  // `begins` is called before each method.
  void ExecuteObjectsInBand(int32_t event, int32_t top, int32_t bottom,
                            const std::function<void()>& begins);
  // Where names in its methods lead. Null: there is no such scope.
  VZvVariables* GetVariableTable(uint8_t scope);

  // --- Navigation (form_navigation.cpp), in the order of entry ---

  void SortPageEntryOrder();
  VFormObject* NextObject(const VFormObject* object, bool wrap);  // null: from the first
  VFormObject* PreviousObject(const VFormObject* object, bool wrap);
  VFormObject* NextEnterableObject(const VFormObject* object, bool wrap);
  VFormObject* PreviousEnterableObject(const VFormObject* object, bool wrap);
  VFormObject* FindObjectAt(Point point, bool enterableOnly);
  VFormObject* FindObjectForKey(const EventRecord& event, bool defaultFirst);

 protected:
  virtual void NormaliseMarkers(ListMarkers& markers) const;
  virtual void Scrolled(int32_t dh, int32_t dv, ScrollDrawing drawing);
  virtual void DrawContent(RgnHandle area);

  const FormRecord& Entry() const { return fEntry; }  // of the list of forms, as it was loaded
  const ListMarkers& Markers() const { return fMarkers; }

 private:
  friend class FormEventScope;

  void BuildObjects(std::unique_ptr<FormPageTable> form);
  bool ShowFirstPage();
  void DrawObjectsUpTo(const VFormObject* end, RgnHandle area, bool withValues, int32_t filter);
  void DrawPendingUpdate(ScrollDrawing drawing);
  bool HasScrollBarFrame();
  std::string DescribeForLog(int32_t event) const;
  void DispatchToObjects(int32_t event, bool skipTableMethod);
  void DispatchToSubrecords(const SubformRecord& subform, int32_t event, bool skipTableMethod);
  void RunObjectMethods(int32_t event, const std::function<bool(VFormObject&)>& takes);
  StatementContext MakeStatement(int32_t event, MethodParameters* parameters);
  using Step = VFormObject* (VFormContext::*)(const VFormObject*, bool);
  VFormObject* FindEnterable(Step step, const VFormObject* object, bool wrap);

  VFormContext* const fOwner = nullptr;
  TableDefinition fTable;
  Counted<VDBTableContext> fTableContext;
  TaskUser* const fProcess;
  const bool fIsListForm;

  std::unique_ptr<FormPageTable> fForm;
  FormRecord fEntry{};
  ListMarkers fMarkers;
  int16_t fFormId = 0, fFormMethodId = 0, fTableNumber = 0;
  FormSource fSource = FormSource::kStructure;
  PStr<31> fFormName;
  Counted<MethodCode> fFormMethod, fTableMethod;
  int32_t fPage = 0;

  std::unique_ptr<VFormWindow> fWindow;
  Counted<VFormScroller> fScroller;
  int32_t fScrollH = 0, fScrollV = 0;
  int16_t fVisibleWidth = 32767, fVisibleHeight = 32767, fVisibleLeft = 0, fVisibleTop = 0;
  int32_t fContentWidth = 0, fContentHeight = 0;
  int32_t fChangeCount = -1, fSeenChangeCount = 0;
  int32_t fRefreshDepth = 0, fEventNesting = 0;
  bool fReloadPending = false;

 public:
  bool forcedActive = false;  // its controls look active whatever the window is
};

// An event of the form is under way: it is not loaded anew meanwhile.
class FormEventScope {
 public:
  explicit FormEventScope(VFormContext& context) : fContext(context) { ++context.fEventNesting; }
  ~FormEventScope();
  FormEventScope(const FormEventScope&) = delete;
  FormEventScope& operator=(const FormEventScope&) = delete;

 private:
  VFormContext& fContext;
};

bool KeyEventMatchesShortcut(const EventRecord& event, const ActiveObjectBody::Shortcut& shortcut);

// The window that a form wants for one of its pages.
VFormContext::Size ComputeFormWindowSize(const FormPageTable& form, const FormChain& page);

}  // namespace zv
