#include "forms/model/layout/form_reader.h"

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QBuffer>
#include <QUiLoader>
#include <QWidget>
#include <memory>
#include <string>

#include "forms/look/look_manager.h"
#include "forms/model/runtime/form_context.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "tests/forms/model/test_forms.h"

namespace {

using zv::operator""_4;

// Half of the objects are buttons, half are entries.
constexpr int kHeight = 20, kWidth = 100, kColumns = 10;

zv::Rect PlaceOf(int index) {
  const auto top = static_cast<int16_t>(index / kColumns * kHeight);
  const auto left = static_cast<int16_t>(index % kColumns * kWidth);
  return {top, left, static_cast<int16_t>(top + kHeight), static_cast<int16_t>(left + kWidth)};
}

zv::OwnedHandle StoredForm(int64_t count) {
  zv::TestFormWriter writer;
  writer.EndPage();
  for (int n = 0; n < count; ++n) {
    const std::string name = "object" + std::to_string(n);
    writer.Variable({.name = name,
                     .bounds = PlaceOf(n),
                     .displayType = n % 2 ? zv::kButtonDisplay : zv::kEntryDisplay,
                     .title = n % 2 ? "Button" : ""});
  }
  writer.EndPage();
  return writer.Finish();
}

class Looks {
 public:
  Looks() {
    zv::CreateLookManager();
    zv::SetPort(fPort);
  }
  ~Looks() {
    zv::DisposePort(fPort);
    zv::DeleteLookManager();
  }

 private:
  zv::CGrafPtr fPort = zv::DrawMakeWindowPort(10, 10);
};

void ReadForm(benchmark::State& state) {
  const Looks looks;
  const zv::OwnedHandle form = StoredForm(state.range(0));
  for (auto _ : state) benchmark::DoNotOptimize(zv::ReadFormFromIFF(form.get(), true));
}
BENCHMARK(ReadForm)->Arg(200)->Arg(1000)->Unit(benchmark::kMicrosecond);

// With its running objects, and one event that all of them get.
void OpenForm(benchmark::State& state) {
  const Looks looks;
  static zv::OwnedHandle form;
  form = StoredForm(state.range(0));
  zv::gFormReader = [](zv::Handle, bool) { return zv::ReadFormFromIFF(form.get(), true); };
  zv::OpenProgramResources();
  const zv::Handle any = zv::GetIndResource("FOZv"_4, 1);
  int16_t id;
  zv::ResType type;
  zv::Str255 name;
  zv::GetResInfo(any, &id, &type, name);
  for (auto _ : state) {
    zv::VFormContext context(zv::TableDefinition(), false);
    zv::OSErr error;
    if (!context.LoadDialogForm(id, 0, error)) state.SkipWithError("no form");
    context.DispatchFormEvent(zv::kEventLoad);
  }
}
BENCHMARK(OpenForm)->Arg(200)->Arg(1000)->Unit(benchmark::kMicrosecond);

std::string QtForm(int64_t count) {
  std::string form = "<ui version=\"4.0\"><widget class=\"QWidget\" name=\"form\">";
  for (int n = 0; n < count; ++n) {
    const zv::Rect place = PlaceOf(n);
    form += "<widget class=\"" + std::string(n % 2 ? "QPushButton" : "QLineEdit") +
            "\" name=\"object" + std::to_string(n) + "\"><property name=\"geometry\"><rect><x>" +
            std::to_string(place.left) + "</x><y>" + std::to_string(place.top) +
            "</y><width>100</width><height>20</height></rect></property>" +
            (n % 2 ? "<property name=\"text\"><string>Button</string></property>" : "") +
            "</widget>";
  }
  return form + "</widget></ui>";
}

void OpenForm_Qt(benchmark::State& state) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  int count = 0;
  const QApplication application(count, nullptr);
  const std::string form = QtForm(state.range(0));
  QUiLoader loader;
  for (auto _ : state) {
    QByteArray bytes(form.data(), static_cast<int>(form.size()));
    QBuffer buffer(&bytes);
    const std::unique_ptr<QWidget> widget(loader.load(&buffer));
    benchmark::DoNotOptimize(widget);
  }
}
BENCHMARK(OpenForm_Qt)->Arg(200)->Arg(1000)->Unit(benchmark::kMicrosecond);

}  // namespace
