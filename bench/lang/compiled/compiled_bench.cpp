// The same methods from their tokens, and as machine code.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>

#include "lang/compiled/install_compiled.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/interpreter.h"
#include "lang/interp/run/method_runner.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/values/array_value.h"
#include "net/link/database_steps.h"
#include "net/link/process_status.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "tests/lang/interp/process/test_structure.h"
#include "toolbox/core/text_compare.h"

namespace {

// A method under test and the single line that calls it. The name has to agree with the one in
// `call` and with the list given to AddMethods.
struct Program {
  const char* name;
  const char* method;
  const char* call;
};
// The order decides the ids that Prepare gives out. SumThirds adds the multiples of 3 and takes 1
// off for each other number: for 6 that is 3 + 6 - 4 = 5.
constexpr Program kPrograms[] = {
    {"SumThirds",
     "$sum:=0\n"
     "For ($i;1;$1)\n"
     "If ($i%3=0)\n"
     "$sum:=$sum+$i\n"
     "Else\n"
     "$sum:=$sum-1\n"
     "End if\n"
     "End for\n"
     "$0:=$sum",
     "result:=SumThirds(20000)"},
    {"SumLengths",
     "$sum:=0\n"
     "For ($i;1;$1)\n"
     "$sum:=$sum+Length($2)\n"
     "End for\n"
     "$0:=$sum",
     "result:=SumLengths(5000;\"Anna\")"},
    {"FillList",
     "Declare real array(vList;0)\n"
     "For ($i;1;$1)\n"
     "Append to array(vList;$i)\n"
     "End for\n"
     "$0:=$1",
     "result:=FillList(5000)"},
};

// A failure ends the whole program, so the benchmarks after it don't run either.
void Require(bool holds, const char* problem) {
  if (holds) return;
  std::fprintf(stderr, "%s\n", problem);
  std::exit(1);
}

// Stores a method in the structure: 8 zero bytes, the negated number of lines, then each line's
// length and bytes. SumThirds has 9 lines, so its count is written as 0xFFF7.
void Write(int16_t id, const std::string& source) {
  std::vector<zv::OwnedHandle> lines;
  for (size_t start = 0; start < source.size();) {
    // The last line has no line break, so its end is cut to the size of the source; `start` then
    // passes the size and the loop ends.
    const size_t end = std::min(source.find('\n', start), source.size());
    lines.push_back(zv::NewTokenStream());
    zv::TokenizeLine({}, lines.back().get(), source.substr(start, end - start));
    start = end + 1;
  }
  zv::ByteWriter code;
  code.Zeros(8);
  code.U16(static_cast<uint16_t>(-std::ssize(lines)));
  for (const zv::OwnedHandle& line : lines) {
    // The length counts 18 bytes more than the tokens alone, and the copy below starts at the
    // beginning of the stream's block, so both must use the same sum.
    const size_t length = zv::TokensOf(line.get()).size() + 18;
    code.U16(static_cast<uint16_t>(length));
    code.Bytes(*line, length);
  }
  zv::AddToStructure(zv::ResType{0x43435A76}, id, code.View());  // 'CCZv'
}

// Has a script compile the C methods into the folder, then adds the resulting files to the
// structure. A file's name gives its resource type and, after the space, its id.
void AddCode(const std::string& folder) {
  const std::string command = std::string(ZV_SOURCE_DIR) + "/tests/lang/compiled/make_code " +
                              ZV_SOURCE_DIR + "/bench/lang/compiled/methods " + folder;
  Require(std::system(command.c_str()) == 0, "the methods can't be compiled");
  for (const char* name : {"MPPC 0", "MPPC 1", "MPPC 2", "MPPC 3", "CRCM 0", "VART 0", "VART 1"}) {
    std::ifstream file(folder + "/" + name, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    uint32_t type = 0;
    // Packs the first four letters with the first one highest: "MPPC 3" gives 0x4D505043, and the
    // text from position 5 gives id 3.
    for (int i = 0; i < 4; ++i) type = type << 8 | static_cast<uint8_t>(name[i]);
    zv::AddToStructure(type, static_cast<int16_t>(std::atoi(name + 5)), bytes);
  }
}

// Runs once, for the first benchmark; the others share its process and structure. The services and
// the interpreter are installed before the process is adopted.
bool Prepare() {
  zv::OpenProgramResources();
  zv::InstallTaskUsers();
  zv::InstallLanguageServices();
  zv::InstallInterpreter();
  zv::InstallCompiledCode();
  zv::UseTextLanguage(zv::kUsualTextLanguage);
  // The C methods call these three commands by the same numbers, 16, 219 and 911.
  zv::RegisterFunction(zv::CommandNumber{16}, [](zv::CommandParams& params) {
    zv::SetResultNumber(params, static_cast<double>(zv::ArgText(params, 1).size()));
  });
  zv::RegisterCommand(zv::CommandNumber{219}, [](zv::CommandParams& params) {
    zv::TypedValue* array = zv::ArgTarget(params, 1, zv::TargetUse::kChange);
    zv::DeclareArrayValue(*array, {.type = kZvReal, .recreate = true});
  });
  zv::RegisterCommand(zv::CommandNumber{911}, [](zv::CommandParams& params) {
    zv::AppendValueToArray(*zv::ArgArray(params, 1, zv::TargetUse::kChange),
                           zv::ArgValue(params, 2));
  });
  Require(zv::AdoptProcess("bench", zv::kMethodProcess) == 0, "no process");
  zv::AddMethods({{"SumThirds", 1}, {"SumLengths", 2}, {"FillList", 3}});
  AddCode("/tmp/zv_compiled_bench");
  // The methods get ids 1 to 3, as in the list for AddMethods, and the lines that call them 4 to
  // 6.
  int16_t id = 0;
  for (const Program& program : kPrograms) Write(++id, program.method);
  for (const Program& program : kPrograms) Write(++id, program.call);
  return true;
}

void Run(benchmark::State& state, int program, bool isCompiled) {
  static const bool isReady = Prepare();
  Require(isReady, "not ready");
  // The line that calls has no code of its own: it is a formula of the program.
  const auto call =
      zv::LoadMethodCode(static_cast<int16_t>(std::size(kPrograms) + program + 1)).code;
  call->id = 0;
  // Only the runs with machine code take this step; the close steps at the end follow every run,
  // so the next one begins without it.
  Require(!isCompiled || zv::RunDatabaseOpenStep(zv::kStartCompiledCode), "no code");
  for (auto _ : state) {
    // Each push needs its pop in the same pass, or descriptors would pile up.
    zv::PushExpressionDescriptor();
    zv::RunMethod(call, {});
    zv::PopCodeDescriptor();
  }
  Require(zv::PendingRuntimeError() == 0, "the method failed");
  zv::RunDatabaseCloseSteps(zv::kReleaseCompiledCode, zv::kCloseCompiler, false);
}

// Initializing this constant registers the benchmarks, before main starts to run them.
const bool kRegistered = [] {
  for (int i = 0; i < static_cast<int>(std::size(kPrograms)); ++i) {
    const std::string name = std::string("Compiled_") + kPrograms[i].name;
    benchmark::RegisterBenchmark((name + "/tokens").c_str(), Run, i, false);
    benchmark::RegisterBenchmark((name + "/code").c_str(), Run, i, true);
  }
  return true;
}();

}  // namespace
