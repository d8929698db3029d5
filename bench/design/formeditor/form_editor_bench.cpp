// A form with 1,000 buttons in its editor, beside Qt's graphics view with as many.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QGraphicsItem>
#include <QGraphicsView>
#include <QStyleOptionButton>
#include <memory>
#include <string>
#include <vector>

#include "bench/support/hidden_qt.h"
#include "design/formeditor/edit/canvas_model.h"
#include "design/formeditor/edit/paste.h"
#include "design/formeditor/properties/more_properties.h"
#include "design/formeditor/properties/property_rows.h"
#include "forms/look/look_manager.h"
#include "forms/model/layout/object_kinds.h"
#include "forms/model/runtime/control_kinds.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/process/task_user.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/dialects.h"
#include "toolbox/system/intl/intl_manager.h"
#include "toolbox/views/canvas/canvas.h"
#include "toolbox/views/frames/window.h"

namespace {

// Times drawing, dragging, pasting and listing properties in the form editor, and the first two in
// a QGraphicsView. LeftOf and TopOf place the buttons on both sides, so the two pictures have the
// same grid. FormWithButtons starts the toolbox through Prepare before it makes a form; Shown then
// joins editor, canvas model, window and scroller, while pasting and listing need an editor
// without a window. QtShown is the counterpart of Shown.
constexpr int kColumns = 20, kWidth = 70, kHeight = 18, kViewWidth = 1400, kViewHeight = 900;
constexpr int kButtons = 1000;

// Button 45 is in column 45 % 20 = 5 and row 45 / 20 = 2, so its left is 350 and its top 36. All
// 1,000 fill 20 * 70 = 1400 by 50 * 18 = 900, just the size of the view.
int LeftOf(int index) { return index % kColumns * kWidth; }
int TopOf(int index) { return index / kColumns * kHeight; }

// --- Ours ---

void Prepare() {
  // The initialiser of a static runs once in the process, however many benchmarks ask for a form.
  static const bool isReady = [] {
    zv::OpenProgramResources();
    zv::InstallTaskUsers();
    zv::InstallLanguageServices();
    zv::AdoptProcess("bench", zv::kMethodProcess);
    // Leaves room for the window of Shown, which starts at 50, 50 and reaches to 1450, 950.
    zv::UiTestStart(kViewWidth + 200, kViewHeight + 100);
    zv::CreateLookManager();
    zv::InstallLooks();
    zv::InstallFormControls();
    zv::InstallLanguages();
    zv::ToolboxInit(nullptr, zv::kAmericanEnglish);
    zv::RegisterMoreProperties();
    return true;
  }();
  benchmark::DoNotOptimize(isReady);
}

zv::DesignedForm FormWithButtons(int count) {
  // Called here so that the toolbox is ready before Shown, whose first member is made from this
  // form, goes on to its window.
  Prepare();
  zv::DesignedForm form;
  for (int n = 0; n < count; ++n) {
    auto button = std::make_shared<zv::VarObject>();
    button->displayType = zv::kButtonDisplay;
    button->name = button->variable = "button" + std::to_string(n);
    button->format = "Button";
    // The order is top, left, bottom, right. Two dots of each column stay free as a gap: button 21
    // gets 18, 70, 36, 138.
    button->bounds = {static_cast<int16_t>(TopOf(n)), static_cast<int16_t>(LeftOf(n)),
                      static_cast<int16_t>(TopOf(n) + kHeight),
                      static_cast<int16_t>(LeftOf(n) + kWidth - 2)};
    form.layout.pages[1].push_back(std::move(button));
  }
  return form;
}

// Takes objects in page order; if the page has fewer than count, all of them are selected.
void SelectFirst(zv::LayoutEditor& editor, int64_t count) {
  std::vector<zv::ObjectKey> keys;
  for (const zv::ObjectRef& object : editor.GetPageObjects())
    if (static_cast<int64_t>(keys.size()) < count) keys.push_back(object->key);
  editor.Select(std::move(keys));
}

struct Shown {
  Shown() {
    window.SetPosition(50, 50, zv::Redraw::kLater);
    window.SetSize(kViewWidth, kViewHeight, zv::Redraw::kLater);
    window.SetVisible(true);
    scroller = new zv::VCanvasScroller(&window, model);
    scroller->SetSize(kViewWidth, kViewHeight, zv::Redraw::kNow);
  }
  // The order of these members matters: the model refers to the editor, and both must outlive the
  // window that shows them.
  zv::LayoutEditor editor{zv::TableDefinition(), 1, FormWithButtons(kButtons)};
  zv::FormCanvasModel model{editor};
  zv::VWindow window{nullptr, zv::ToolboxWindow::kDocument};
  zv::VCanvasScroller* scroller = nullptr;
};

void DrawButtons(benchmark::State& state) {
  const Shown shown;
  for (auto _ : state) shown.scroller->GetCanvas().Refresh(zv::Redraw::kNow);
}
BENCHMARK(DrawButtons)->Unit(benchmark::kMillisecond);

void DragButton(benchmark::State& state) {
  Shown shown;
  SelectFirst(shown.editor, 1);
  // Needs the selection made just before; front() of an empty one is undefined.
  const zv::CanvasKey key = shown.editor.GetSelection().front();
  int32_t left = 0;
  for (auto _ : state) {
    // Runs through 100 places, 3, 6 and so on to 297, then 0, and serves as both left and top, so
    // the button moves diagonally.
    left = (left + 3) % 300;
    shown.scroller->GetCanvas().ShowDrag(
        zv::CanvasChange{.places = {{key, zv::VRect(left, left, kWidth, kHeight)}}});
  }
}
BENCHMARK(DragButton)->Unit(benchmark::kMillisecond);

void Paste(benchmark::State& state) {
  const auto count = static_cast<int>(state.range(0));
  zv::LayoutEditor editor(zv::TableDefinition(), 1, FormWithButtons(count));
  SelectFirst(editor, count);
  // Copied once, outside the loop, so that only pasting is timed.
  zv::CopySelection(editor);
  for (auto _ : state) {
    zv::PasteObjects(editor, {});
    state.PauseTiming();
    // Takes the pasted buttons away again, untimed; otherwise the form would grow and each pass
    // would have more to do than the last.
    editor.Undo();
    state.ResumeTiming();
  }
}
BENCHMARK(Paste)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void ListPropertiesOf(benchmark::State& state) {
  zv::LayoutEditor editor(zv::TableDefinition(), 1, FormWithButtons(kButtons));
  SelectFirst(editor, state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(zv::ListProperties(editor));
}
BENCHMARK(ListPropertiesOf)->Arg(1)->Arg(500)->Unit(benchmark::kMicrosecond);

// --- Qt's ---

class Button final : public QGraphicsItem {
 public:
  // Leaves the same gap of two dots as the bounds in FormWithButtons.
  QRectF boundingRect() const override { return {0, 0, kWidth - 2, kHeight}; }
  void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget* widget) override {
    QStyleOptionButton button;
    button.rect = {0, 0, kWidth - 2, kHeight};
    button.text = "Button";
    button.state = QStyle::State_Enabled | QStyle::State_Raised;
    QApplication::style()->drawControl(QStyle::CE_PushButton, &button, painter, widget);
  }
};

struct QtShown {
  QtShown() {
    for (int n = 0; n < kButtons; ++n) {
      auto* button = new Button;
      button->setPos(LeftOf(n), TopOf(n));
      // The scene takes ownership of the item, so nothing here deletes it.
      scene.addItem(button);
      if (n == 0) first = button;
    }
    view.setScene(&scene);
    view.resize(kViewWidth, kViewHeight);
    view.show();
    QApplication::processEvents();
  }
  // Must stay the first member: Qt's widgets need an application object before they are made and
  // until they are gone.
  zv::HiddenQt qt;
  QGraphicsScene scene{0, 0, kViewWidth, kViewHeight};
  QGraphicsView view;
  QGraphicsItem* first = nullptr;
};

void DrawButtons_Qt(benchmark::State& state) {
  QtShown shown;
  // repaint() paints before it returns, whereas update() would only queue the work.
  for (auto _ : state) shown.view.viewport()->repaint();
}
BENCHMARK(DrawButtons_Qt)->Unit(benchmark::kMillisecond);

void DragButton_Qt(benchmark::State& state) {
  QtShown shown;
  int left = 0;
  for (auto _ : state) {
    left = (left + 3) % 300;
    shown.first->setPos(left, left);
    // setPos() only schedules the repainting; handling the events here brings it into the timed
    // pass.
    QApplication::processEvents();
  }
}
BENCHMARK(DragButton_Qt)->Unit(benchmark::kMillisecond);

}  // namespace
