// A long text with a mistake at its end, checked as a field is when it is left, beside the hunspell
// program.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "toolbox/controls/spelling/spell_checker.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/core/window_host.h"
#include "toolbox/views/frames/window.h"

namespace zv {
namespace {

constexpr size_t kTextLength = 750'000;

// Words of the dictionary, ten to a line.
std::string LongText(char endOfLine) {
  std::ifstream dictionary("/usr/share/hunspell/en_US.dic");
  std::vector<std::string> words;
  std::string line;
  std::getline(dictionary, line);  // how many there are
  while (std::getline(dictionary, line)) {
    // A line may have flags after a slash, which are cut off. Without a slash, find gives npos and
    // the smaller value keeps the whole line.
    line.resize(std::min(line.find('/'), line.size()));
    // Keeps words of at least three letters, all lower-case ASCII, which leaves out names and
    // words with apostrophes.
    if (line.find_first_not_of("abcdefghijklmnopqrstuvwxyz") == line.npos && line.size() > 2)
      words.push_back(line);
  }
  std::string text;
  // If the dictionary can't be read, there are no words, and this condition also prevents the
  // remainder by zero below.
  for (size_t i = 0; text.size() < kTextLength && !words.empty(); ++i) {
    // Steps through the list in jumps of 7919, so neighbours in the text come from distant places
    // in the dictionary: words 0, 7919, 15838 and so on, wrapping at its end.
    text += words[i * 7919 % words.size()];
    text += i % 10 == 9 ? endOfLine : ' ';
  }
  // The mistake stands last, so a checker has to pass all the other words before it finds one.
  return text + "misteak";
}

void CheckText(benchmark::State& state) {
  UiTestStart();
  OpenProgramResources();
  VWindow window(nullptr, ToolboxWindow::kDocument);
  const VRect place(10, 10, 400, 200);
  auto* editor = new VFilteredTextEdit(&window, kTextVisible | kTextMultiLine, &place);
  VText text;
  text.SetChars(LongText('\r'), kMacCharSet);
  // Set once, before the clock starts; the loop times making a checker and searching.
  editor->SetText(text);
  for (auto _ : state) {
    VNLSAPISpellChecker checker(*editor, GetSpeller());
    if (!checker.FindNextError()) state.SkipWithError("the mistake was not found");
  }
}
BENCHMARK(CheckText)->Unit(benchmark::kMillisecond);

void CheckText_Hunspell(benchmark::State& state) {
  const std::filesystem::path file = std::filesystem::temp_directory_path() / "zvspelling.txt";
  std::ofstream(file) << LongText('\n');
  // -l prints only the misspelled words, which are thrown away. Each pass also pays for starting
  // the program and loading its dictionary.
  const std::string command = "hunspell -d en_US -l " + file.string() + " > /dev/null";
  for (auto _ : state)
    if (std::system(command.c_str()) != 0) std::abort();
  std::filesystem::remove(file);
}
// Hunspell runs in a process of its own, so the processor time of this one would show almost
// nothing.
BENCHMARK(CheckText_Hunspell)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
