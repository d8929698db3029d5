// A method of 32,000 lines in its editor, beside GtkSourceView with the same text and its colours.

#include <benchmark/benchmark.h>
#include <gtksourceview/gtksource.h>

#include <algorithm>

#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/text_search.h"
#include "lang/tokens/code_bytes.h"
#include "lang/tokens/vocabulary.h"
#include "platform/files/resources.h"
#include "tests/lang/interp/process/test_structure.h"

namespace zv {
namespace {

// Times opening, typing, pasting and replacing in a long method, in ME_Document and in a
// GtkSourceBuffer. Text repeats these eight lines; StoredMethod packs the result once, and Open
// unpacks it into each new document. The GTK side loads the same text through PeerBuffer and asks
// for its colours explicitly after each edit, so that highlighting is part of the time. Pastes and
// replacements are undone with the clock stopped, so that each pass meets the same text; typed
// letters stay.
constexpr std::string_view kLines =
    "` Adds what each customer owes\r"
    "For ($i;1;Records in selection([Customers]))\r"
    "$total:=$total+(aAmounts{$i}*1.5)\r"
    "If ($total>1000)\r"
    "Alert(\"Customer \"+[Customers]Name+\" owes \"+String($total))\r"
    "End if\r"
    "Next record([Customers])\r"
    "End for\r";
// With eight lines to a repeat, the method has 4000 * 8 = 32,000 lines and the paste 1250 * 8 =
// 10,000.
constexpr int kRepeats = 4000, kPastedRepeats = 1250;

std::string Text(int repeats) {
  std::string text;
  for (int i = 0; i < repeats; ++i) text += kLines;
  return text;
}

// Makes the packed bytes on the first call and keeps them. The setup comes before the paste
// because the text uses commands and a [Customers] table.
const std::string& StoredMethod() {
  static const std::string stored = [] {
    OpenProgramResources();
    BuildCommandLists();
    AddTestTable();
    ME_Document document;
    PasteText(document, Text(kRepeats));
    StoredCode code;
    code.lines = *document.GetCode();
    std::string bytes;
    PackMethodCode(code, bytes);
    return bytes;
  }();
  return stored;
}

void Open(ME_Document& document) {
  StoredCode code;
  // Zero means that the bytes were unpacked; on another result the document stays as it was made.
  if (UnpackMethodCode(StoredMethod(), code) == 0) document.SetCode(code);
}

void OpenMethod(benchmark::State& state) {
  // Called for its side effect: the first call builds the method, which would otherwise fall into
  // the first timed pass.
  StoredMethod();
  for (auto _ : state) {
    ME_Document document;
    Open(document);
    benchmark::DoNotOptimize(document.CountLines());
  }
}
BENCHMARK(OpenMethod)->Unit(benchmark::kMillisecond);

void TypeInTheMiddle(benchmark::State& state) {
  ME_Document document;
  Open(document);
  document.SetCaret({document.CountLines() / 2, 3});
  for (auto _ : state) TypeText(document, "x");
}
// The letters aren't undone, so the line grows with each pass. A fixed number of passes makes it
// grow by the same 200 letters here and in the GTK benchmark.
BENCHMARK(TypeInTheMiddle)->Unit(benchmark::kMillisecond)->Iterations(200);

void PasteLines(benchmark::State& state) {
  ME_Document document;
  Open(document);
  const std::string text = Text(kPastedRepeats);
  for (auto _ : state) {
    // Set again in each pass, as pasting and undoing may leave the caret elsewhere.
    document.SetCaret({document.CountLines() / 2, 0});
    PasteText(document, text);
    state.PauseTiming();
    document.Undo();
    state.ResumeTiming();
  }
}
BENCHMARK(PasteLines)->Unit(benchmark::kMillisecond);

void ReplaceWords(benchmark::State& state) {
  ME_Document document;
  Open(document);
  int32_t replaced = 0;
  for (auto _ : state) {
    // Each repeat has "total" four times, always behind a $, so there are 16,000 places in all.
    replaced = ReplaceAll(document, {.text = "total", .isWholeWord = false}, "amount");
    state.PauseTiming();
    document.Undo();
    state.ResumeTiming();
  }
  state.counters["words"] = replaced;
}
BENCHMARK(ReplaceWords)->Unit(benchmark::kMillisecond);

// --- The same there ---

std::string PeerText(int repeats) {
  std::string text = Text(repeats);
  // One character takes the place of one, so both sides have texts of the same length.
  std::ranges::replace(text, '\r', '\n');
  return text;
}

// All of it gets its colours, as ours has them at once.
void Colour(GtkSourceBuffer* buffer) {
  GtkTextIter start, end;
  // The bounds are fetched in each call, because changing a buffer makes older iterators invalid.
  gtk_text_buffer_get_bounds(GTK_TEXT_BUFFER(buffer), &start, &end);
  gtk_source_buffer_ensure_highlight(buffer, &start, &end);
}

// The caller owns the buffer and must unref it. The language manager is GTK's shared one and isn't
// released.
GtkSourceBuffer* PeerBuffer() {
  GtkSourceLanguageManager* languages = gtk_source_language_manager_get_default();
  GtkSourceBuffer* buffer = gtk_source_buffer_new_with_language(
      gtk_source_language_manager_get_language(languages, "vbnet"));
  // Kept from the first call on, so later buffers don't pay for making the text.
  static const std::string text = PeerText(kRepeats);
  gtk_text_buffer_set_text(GTK_TEXT_BUFFER(buffer), text.data(), static_cast<int>(text.size()));
  Colour(buffer);
  return buffer;
}

void OpenMethod_GtkSourceView(benchmark::State& state) {
  for (auto _ : state) g_object_unref(PeerBuffer());
}
BENCHMARK(OpenMethod_GtkSourceView)->Unit(benchmark::kMillisecond);

void TypeInTheMiddle_GtkSourceView(benchmark::State& state) {
  GtkSourceBuffer* buffer = PeerBuffer();
  GtkTextIter place;
  for (auto _ : state) {
    // Lines count from 0, so 4 * 4000 = 16,000 is the middle, the first line of a repeat. The
    // insertion moves the iterator behind the new letter, so it is fetched anew each time.
    gtk_text_buffer_get_iter_at_line_offset(GTK_TEXT_BUFFER(buffer), &place, 4 * kRepeats, 3);
    gtk_text_buffer_insert(GTK_TEXT_BUFFER(buffer), &place, "x", 1);
    GtkTextIter start = place;
    // Only the line just typed in is coloured, from its start to its end.
    gtk_text_iter_set_line_offset(&start, 0);
    gtk_text_iter_forward_to_line_end(&place);
    gtk_source_buffer_ensure_highlight(buffer, &start, &place);
  }
  g_object_unref(buffer);
}
BENCHMARK(TypeInTheMiddle_GtkSourceView)->Unit(benchmark::kMillisecond)->Iterations(200);

void PasteLines_GtkSourceView(benchmark::State& state) {
  GtkSourceBuffer* buffer = PeerBuffer();
  const std::string text = PeerText(kPastedRepeats);
  for (auto _ : state) {
    GtkTextIter place;
    gtk_text_buffer_get_iter_at_line(GTK_TEXT_BUFFER(buffer), &place, 4 * kRepeats);
    // Groups the insertion into one user action, which the single undo below takes back.
    gtk_text_buffer_begin_user_action(GTK_TEXT_BUFFER(buffer));
    gtk_text_buffer_insert(GTK_TEXT_BUFFER(buffer), &place, text.data(),
                           static_cast<int>(text.size()));
    gtk_text_buffer_end_user_action(GTK_TEXT_BUFFER(buffer));
    Colour(buffer);
    state.PauseTiming();
    gtk_source_buffer_undo(buffer);
    // Colours the restored text while the clock is stopped, so that the next timed pass doesn't
    // pay for the undo.
    Colour(buffer);
    state.ResumeTiming();
  }
  g_object_unref(buffer);
}
BENCHMARK(PasteLines_GtkSourceView)->Unit(benchmark::kMillisecond);

void ReplaceWords_GtkSourceView(benchmark::State& state) {
  GtkSourceBuffer* buffer = PeerBuffer();
  GtkSourceSearchSettings* settings = gtk_source_search_settings_new();
  // Other settings keep their defaults, so parts of words match too, as with isWholeWord = false
  // above.
  gtk_source_search_settings_set_search_text(settings, "total");
  GtkSourceSearchContext* search = gtk_source_search_context_new(buffer, settings);
  guint replaced = 0;
  for (auto _ : state) {
    // The -1 says that the replacement ends at its null character.
    replaced = gtk_source_search_context_replace_all(search, "amount", -1, nullptr);
    Colour(buffer);
    state.PauseTiming();
    gtk_source_buffer_undo(buffer);
    Colour(buffer);
    state.ResumeTiming();
  }
  state.counters["words"] = replaced;
  g_object_unref(search);
  g_object_unref(settings);
  g_object_unref(buffer);
}
BENCHMARK(ReplaceWords_GtkSourceView)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
