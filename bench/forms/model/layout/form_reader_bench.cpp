/*
 * Times the reading of a stored form and the opening of one with its running objects, beside
 * QUiLoader building widgets from similar XML. The forms are made in memory, and one function
 * places the objects for both sides. To open such a form, a benchmark points the global form
 * reader at it, and the shared opening code then loads a form resource by its id, whose own
 * contents that reader ignores. The look manager and a current port exist throughout, and the
 * styled variant also needs its structure of text styles to stay open while forms load.
 */
#include "forms/model/layout/form_reader.h"

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <QBuffer>
#include <QUiLoader>
#include <QWidget>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <tuple>

#include "bench/support/hidden_qt.h"
#include "data/assets/style_sheets.h"
#include "data/pseudores/lent_structure.h"
#include "data/pseudores/pseudo_res_chain.h"
#include "forms/look/look_manager.h"
#include "forms/model/runtime/form_context.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/files/catalog.h"
#include "platform/files/resources.h"
#include "tests/forms/model/test_forms.h"

namespace {

using zv::operator""_4;

// Half of the objects are buttons, half are entries.
constexpr int kHeight = 20, kWidth = 100, kColumns = 10;

// Ten objects fill a row without gaps: index 23 is in row 2, column 3, and gets top 40, left 300,
// bottom 60, right 400.
zv::Rect PlaceOf(int index) {
  const auto top = static_cast<int16_t>(index / kColumns * kHeight);
  const auto left = static_cast<int16_t>(index % kColumns * kWidth);
  return {top, left, static_cast<int16_t>(top + kHeight), static_cast<int16_t>(left + kWidth)};
}

// The first EndPage closes a page without objects, so the objects all go to the page after it.
// Even numbers become entries without a title, odd ones buttons.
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

// Keeps a look manager and a current port for as long as it lives. The benchmarks declare it
// first, so it is destroyed after the forms and styles that they declare later. The port is made
// by the member's initializer, before the constructor's body creates the manager.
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
void OpenTheForm(benchmark::State& state) {
  zv::OpenProgramResources();
  // The first form of the program will do: only its id is used, since the reader that the callers
  // set ignores the handle it is given.
  const zv::Handle any = zv::GetIndResource("FOZv"_4, 1);
  int16_t id;
  zv::ResType type;
  zv::Str255 name;
  zv::GetResInfo(any, &id, &type, name);
  for (auto _ : state) {
    // The context is new in each pass and ends with it, so the time includes taking the form down
    // again.
    zv::VFormContext context(zv::TableDefinition(), false);
    zv::OSErr error;
    if (!context.LoadDialogForm(id, 0, error)) state.SkipWithError("no form");
    context.DispatchFormEvent(zv::kEventLoad);
  }
}

void OpenForm(benchmark::State& state) {
  const Looks looks;
  // The reader captures nothing and so can reach only a static. This also keeps the form alive
  // after the benchmark, while the global reader still points to it; the next size replaces it.
  static zv::OwnedHandle form;
  form = StoredForm(state.range(0));
  zv::gFormReader = [](zv::Handle, bool) { return zv::ReadFormFromIFF(form.get(), true); };
  OpenTheForm(state);
}
BENCHMARK(OpenForm)->Arg(200)->Arg(1000)->Unit(benchmark::kMicrosecond);

// The structure of a database with 500 text styles.
class ManyStyles {
 public:
  ManyStyles() {
    constexpr int kStyles = 500;
    zv::ByteWriter table;
    table.U16(kStyles);
    table.U16(kStyles);
    // The ids run from 1 to 500 without gaps. The entries are copies of the first style sheet that
    // differ in id and font size.
    for (int id = 1; id <= kStyles; ++id) {
      zv::StyleSheetEntry style = zv::GetFirstStyleSheet();
      style.id = static_cast<int16_t>(id);
      style.mark = zv::kStyleSheetMark;
      // The sizes go from 9 to 18 and repeat: id 19 gives 18, id 20 gives 9 again.
      for (zv::StoredStyleFont& font : style.fonts) font.size = static_cast<uint8_t>(9 + id % 10);
      table.Put(style);
    }
    char path[] = "/tmp/styles-XXXXXX";
    // A reference can be made only to a file that exists, so an empty one is created first. It is
    // removed once its place is known, which leaves the name free for Create.
    close(mkstemp(path));
    zv::FSRef item;
    zv::FSSpec place;
    zv::FSPathMakeRef(path, &item);
    zv::FSGetCatalogInfo(item, zv::kCatNone, nullptr, nullptr, &place);
    unlink(path);
    auto file = std::make_unique<zv::CPseudoResFile>(place, false);
    if (!file->Create("ZvIN"_4, "ZvLB"_4)) std::abort();
    // The manager owns the file from here on; fFile only borrows it, until Close.
    fFile = &zv::gPseudoResManager.Link(std::move(file));
    std::ignore = fFile->AddResourceData(table.View(), {"Stlx"_4, 128});
    fLent.emplace(fFile->Number());
  }
  ~ManyStyles() {
    // The loan has to end before its file is closed. Left to itself, the member would be destroyed
    // only after this body, and so after Close.
    fLent.reset();
    zv::gPseudoResManager.Close(*fFile, false);
  }

 private:
  zv::CPseudoResFile* fFile = nullptr;
  std::optional<zv::StLentStructure> fLent;
};

// 200 texts, in 20 of them or in none.
void OpenStyledForm(benchmark::State& state) {
  constexpr int kTexts = 200, kStep = 25;
  const Looks looks;
  const ManyStyles styles;
  const auto used = static_cast<int>(state.range(0));
  zv::TestFormWriter writer;
  writer.EndPage();
  for (int n = 0; n < kTexts; ++n) {
    // With 20 styles in use, texts 0, 1 and 19 get ids 1, 26 and 476, and text 20 starts again at
    // 1. The highest id must stay within the 500 that exist. With 0 the test also avoids a
    // remainder by zero, and each text gets 0xFFFF, which is no id of the table.
    const int style = used == 0 ? 0xFFFF : 1 + n % used * kStep;
    writer.Font(0, 13, 0, 0, static_cast<uint16_t>(style));
    writer.Variable({.name = "object" + std::to_string(n),
                     .bounds = PlaceOf(n),
                     .displayType = zv::kEntryDisplay});
  }
  writer.EndPage();
  static zv::OwnedHandle form;
  form = writer.Finish();
  zv::gFormReader = [](zv::Handle, bool) { return zv::ReadFormFromIFF(form.get(), true); };
  OpenTheForm(state);
}
BENCHMARK(OpenStyledForm)->Arg(0)->Arg(20)->Unit(benchmark::kMicrosecond);

// Mirrors StoredForm: odd objects are buttons and even ones line edits, in the same places. The
// width and height in the text repeat kWidth and kHeight and have to change with them.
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
  const zv::HiddenQt qt;
  const std::string form = QtForm(state.range(0));
  QUiLoader loader;
  for (auto _ : state) {
    // A new buffer for each pass lets the loader read from the first byte again. The widget is
    // deleted within the pass, so that is timed too.
    QByteArray bytes(form.data(), static_cast<int>(form.size()));
    QBuffer buffer(&bytes);
    const std::unique_ptr<QWidget> widget(loader.load(&buffer));
    benchmark::DoNotOptimize(widget);
  }
}
BENCHMARK(OpenForm_Qt)->Arg(200)->Arg(1000)->Unit(benchmark::kMicrosecond);

}  // namespace
