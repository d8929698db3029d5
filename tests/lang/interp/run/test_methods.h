// Methods written as text, in a process that runs them.
#pragma once

#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

#include "lang/interp/process/language_services.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/interpreter.h"
#include "lang/interp/run/method_runner.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/vocabulary.h"
#include "net/link/process_status.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/lang/values/test_values.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/containers/resource_listeners.h"

namespace zv {

// Adds the running of methods to any fixture. StartLanguage must come before the other members,
// which need the vocabulary, the task and its variables.
template <class Fixture>
class WithMethods : public Fixture {
 protected:
  static void StartLanguage() {
    OpenTestResources();
    // This file is made current again at the end, whatever the steps between select.
    const int16_t file = CurResFile();
    BuildCommandLists();
    InstallTaskUsers();
    InstallLanguageServices();
    InstallInterpreter();
    AdoptProcess("test", kMethodProcess);
    CurrentTaskUser()->isInteractive = false;  // errors are only kept
    UseResFile(file);
  }

  static std::vector<OwnedHandle> Tokenize(std::string_view source) {
    std::vector<OwnedHandle> lines;
    for (size_t start = 0; start < source.size();) {
      // Without another line break the rest is the last line, and the start then moves past the
      // end. So "a\nb" gives two lines, "a\n" gives one and an empty source none.
      const size_t end = std::min(source.find('\n', start), source.size());
      std::string_view line = source.substr(start, end - start);
      line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
      lines.push_back(NewTokenStream());
      EXPECT_TRUE(TokenizeLine({}, lines.back().get(), line));
      start = end + 1;
    }
    return lines;
  }

  static void Run(std::string_view source) {
    auto code = MakeCounted<MethodCode>();
    code->lines = Tokenize(source);
    // Cleared before the run and not after it, so that ErrorOf can fetch what the run has left.
    PendingRuntimeError() = 0;
    PushExpressionDescriptor();
    RunMethod(code, {});
    PopCodeDescriptor();
  }
  static int ErrorOf(std::string_view source) {
    Run(source);
    return std::exchange(PendingRuntimeError(), int16_t{0});
  }

  static const TypedValue& Variable(PView name) {
    // Static, because the caller gets a reference. A reference to a variable's value likewise
    // shows what later runs make of it.
    static const OwnedValue none;
    const VariableEntry* entry = CurrentTaskUser()->processVariables->FindVariableEntry(name);
    return entry ? entry->value : none;
  }
  static double Number(PView name) { return ValueToReal(Variable(name)); }
  static std::string Text(PView name) { return TextOf(Variable(name)); }
  static void Set(PView name, OwnedValue value) {
    SetVariableByName(kProcessScope, name, std::move(value));
  }
};

class MethodsTest : public WithMethods<testing::Test> {
 protected:
  static constexpr int16_t kFirstMethod = 1000;  // the id of its code

  // Done in the constructor, so that the constructors of derived fixtures can already replace what
  // was installed.
  MethodsTest() { StartLanguage(); }

  // Its name is known to the lines that are written from now on.
  void AddMethod(const char* name, std::string_view source) {
    const auto id = static_cast<int16_t>(kFirstMethod + fMethods.size());
    fMethods.push_back({name, id});
    // The names are made known before the source is tokenized, so a method may call itself.
    AddMethods(fMethods);

    WriteCode(id, source);
  }

  static void WriteCode(int16_t id, std::string_view source) {
    const std::vector<OwnedHandle> lines = Tokenize(source);
    ByteWriter code;
    code.Zeros(8);
    // The number of lines is stored negative: three lines give -3, written as 0xFFFD.
    code.U16(static_cast<uint16_t>(-std::ssize(lines)));
    for (const OwnedHandle& line : lines) {
      // Counts 18 bytes beyond the tokens and leaves out the two of the length itself, so 30 bytes
      // of tokens give 48.
      const auto length = static_cast<uint16_t>(TokensOf(line.get()).size() + 18);
      code.U16(length);
      code.Bytes(*line, length);
    }
    AddToStructure("CCZv"_4, id, code.View());
    // Comes after the code is in place, so that a listener that reads it finds the new lines.
    NotifyResourceListeners("CCZv"_4, id, kResourceWritten);
  }

 private:
  std::vector<TestMethod> fMethods;
};

}  // namespace zv
