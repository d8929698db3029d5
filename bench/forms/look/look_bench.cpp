/*
 * Times the drawing of a grid of 200 controls, push buttons and check boxes in turn, through the
 * look manager and through Qt's own styles. Both sides share the grid constants, the title and the
 * enabled, active and checked state, so they paint comparable pictures. Port, look, style and
 * image are prepared before the timed loop; each pass then builds every control afresh and paints
 * over the pass before.
 */
#include <benchmark/benchmark.h>

#include <QImage>
#include <QPainter>
#include <QStyleFactory>
#include <QStyleOptionButton>

#include "bench/support/hidden_qt.h"
#include "forms/look/look_context.h"
#include "forms/look/look_manager.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"

namespace {

// A form with 200 controls, in each look.
constexpr int kRows = 25, kColumns = 8, kWidth = 100, kHeight = 24, kButtonHeight = 20;

void Controls(benchmark::State& state) {
  zv::CreateLookManager();
  // The benchmark's argument is the number of the look, so each registered argument is a run of
  // its own.
  zv::SelectLook(static_cast<int16_t>(state.range(0)));
  const zv::CGrafPtr port = zv::DrawMakeWindowPort(kColumns * kWidth, kRows * kHeight);
  zv::DrawSetPortVisible(port, nullptr);
  zv::SetPort(port);
  for (auto _ : state) {
    for (int i = 0; i < kRows * kColumns; ++i) {
      zv::VIObj control;
      control.SetKind(i % 2 ? zv::kKindCheckBox : zv::kKindPushButton);
      control.SetTitle("Control");
      // SetRect takes left, top, right, bottom: control 10 is in column 2 of row 1 and gets 200,
      // 24, 300, 44.
      zv::SetRect(&control.bounds, i % kColumns * kWidth, i / kColumns * kHeight,
                  (i % kColumns + 1) * kWidth, i / kColumns * kHeight + kButtonHeight);
      control.enabled = true;
      control.value = 1;
      control.Draw(zv::kDrawActive);
    }
  }
  zv::DisposePort(port);
  zv::DeleteLookManager();
}
BENCHMARK(Controls)
    ->DenseRange(1, 4)
    ->Arg(zv::kThemeLook)
    ->Arg(zv::kPrinterLook)
    ->Unit(benchmark::kMillisecond);

void Controls_Qt(benchmark::State& state, const char* styleName) {
  const zv::HiddenQt qt;
  QStyle* style = QStyleFactory::create(styleName);
  QImage image(kColumns * kWidth, kRows * kHeight, QImage::Format_RGB32);
  QPainter painter(&image);
  for (auto _ : state) {
    for (int i = 0; i < kRows * kColumns; ++i) {
      QStyleOptionButton option;
      // QRect wants width and height instead of right and bottom; control 10 gets 200, 24, 100,
      // 20, the same place.
      option.rect = QRect(i % kColumns * kWidth, i / kColumns * kHeight, kWidth, kButtonHeight);
      option.text = "Control";
      option.state = QStyle::State_Enabled | QStyle::State_Active | QStyle::State_On;
      style->drawControl(i % 2 ? QStyle::CE_CheckBox : QStyle::CE_PushButton, &option, &painter);
    }
  }
  painter.end();
  // The factory hands the style over to its caller, and the painter has ended by now.
  delete style;
}
BENCHMARK_CAPTURE(Controls_Qt, Windows, "Windows")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Controls_Qt, Fusion, "Fusion")->Unit(benchmark::kMillisecond);

}  // namespace
