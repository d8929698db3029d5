// Typing in the middle of a method of 5000 lines, in the whole program on a real screen, where
// another program owns the clipboard: beside a window of GtkSourceView with the same text.

#include <benchmark/benchmark.h>
#include <gtksourceview/gtksource.h>

#include <cstdlib>
#include <fstream>
#include <sstream>

#include "bench/app/program.h"
#include "bench/support/servers.h"
#include "data/structure/method_list.h"
#include "design/common/design_process.h"
#include "forms/runtime/entry/entry_events.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

constexpr int kKeys = 100;

// bench/run has one. The clipboard belongs to a program that answers.
bool HasScreen(benchmark::State& state) {
  static const bool hasScreen =
      std::getenv("DISPLAY") && std::system("echo text | xclip -selection clipboard") == 0;
  if (!hasScreen) state.SkipWithError("needs a display and xclip");
  return hasScreen;
}

// Until the design process has taken all keys, and what they have changed is on the screen.
void WaitForDesign(saisierec_list& list) {
  const ProcessNumber design = GetDesignProcess();
  const auto isBusy = [design] {
    return HostPeekInput() || TakeProcessEvent(design, kEveryEvent, false) ||
           GetProcessState(design) != kProcessWaitsForEvent;
  };
  // Beside a process that doesn't wait for events, the main loop takes one key a tick.
  do {
    EventRecord event;
    if (ProcGetNextEvent(kEveryEvent, event, 1)) RecordEntryHandleEvent(list, event);
  } while (isBusy() || HostMicrosecondsToPresent() != INT64_MAX);
}

void TypeInMethod(benchmark::State& state) {
  if (!HasScreen(state)) return;
  DoInProgram([&](saisierec_list& list) {
    const HostConfig before = HostCurrentConfig();
    Require(HostStart({.width = before.width, .height = before.height}), "the display");
    const int16_t method = FindProjectMethodByName("Long", MethodsFound::kAll);
    OpenObject(kCodeType, ProjectMethods()[method - 1].codeId, {.line = kMethodLines / 2});
    WaitForDesign(list);
    for (auto _ : state) {
      for (int key = 0; key < kKeys; ++key)
        HostPostInput({.kind = HostInputKind::kKeyDown, .keyCode = 7, .text = u"x"});
      WaitForDesign(list);
    }
    state.SetItemsProcessed(state.iterations() * kKeys);
    HostStart(before);
  });
}
BENCHMARK(TypeInMethod)->UseRealTime()->Unit(benchmark::kMillisecond);

void ServeGtk() {
  while (gtk_events_pending()) gtk_main_iteration();
}

void TypeInMethod_GtkSourceView(benchmark::State& state) {
  if (!HasScreen(state)) return;
  gtk_init(nullptr, nullptr);
  GtkSourceBuffer* buffer = gtk_source_buffer_new_with_language(
      gtk_source_language_manager_get_language(gtk_source_language_manager_get_default(), "vbnet"));
  std::stringstream text;
  text << std::ifstream(Folder() + "/long.txt").rdbuf();
  gtk_text_buffer_set_text(GTK_TEXT_BUFFER(buffer), text.str().c_str(), -1);
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  GtkWidget* scroller = gtk_scrolled_window_new(nullptr, nullptr);
  GtkWidget* view = gtk_source_view_new_with_buffer(buffer);
  gtk_container_add(GTK_CONTAINER(scroller), view);
  gtk_container_add(GTK_CONTAINER(window), scroller);
  gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
  gtk_widget_show_all(window);
  GtkTextIter place;
  gtk_text_buffer_get_iter_at_line(GTK_TEXT_BUFFER(buffer), &place, kMethodLines / 2);
  gtk_text_buffer_place_cursor(GTK_TEXT_BUFFER(buffer), &place);
  gtk_text_view_scroll_mark_onscreen(GTK_TEXT_VIEW(view),
                                     gtk_text_buffer_get_insert(GTK_TEXT_BUFFER(buffer)));
  ServeGtk();
  for (auto _ : state) {
    for (int key = 0; key < kKeys; ++key) {
      gtk_text_buffer_insert_at_cursor(GTK_TEXT_BUFFER(buffer), "x", 1);
      ServeGtk();
    }
  }
  state.SetItemsProcessed(state.iterations() * kKeys);
  gtk_widget_destroy(window);
  g_object_unref(buffer);
}
BENCHMARK(TypeInMethod_GtkSourceView)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
