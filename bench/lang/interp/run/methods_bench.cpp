// The same programs as methods, in Lua and in Python.
#include <Python.h>
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <lua.hpp>
#include <string>

#include "lang/interp/process/language_services.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/interpreter.h"
#include "lang/interp/run/line_watch.h"
#include "lang/interp/run/method_runner.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/values/array_value.h"
#include "net/link/process_status.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "tests/lang/interp/process/test_structure.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/text_compare.h"

namespace {

// Each has a function Work, which is called with a size. Its answer must be the same everywhere.
struct Program {
  const char* name;
  // Work's argument, and also the number of elements that the methods' sieve gets.
  int size;
  const char* method;
  const char* lua;
  const char* python;
  const char* helper = "";  // the method Weight, which Work may call
};

// The answers can be worked out by hand: "calls" gives the Fibonacci number 987, "commands" 5000 *
// 4 = 20000, and "texts" 1, since only the second text is "abab". "arrays" counts the 669 primes
// up to 5000. In "mixed" an even $i weighs 10 * 3 + $i, which 5 divides for every tenth number, so
// 200 names of 10 letters make 2000. Python counts from 0, so its sieve needs one element more
// than the size; 5001 and 2001 have to follow when a size changes.
constexpr Program kPrograms[] = {
    {"loops", 20000,
     "$sum:=0\n"
     "For ($i;1;$1)\n"
     "  If ($i%3=0)\n"
     "    $sum:=$sum+$i\n"
     "  Else\n"
     "    $sum:=$sum-1\n"
     "  End if\n"
     "End for\n"
     "$0:=$sum",
     "function Work(n)\n"
     "  local sum = 0\n"
     "  for i = 1, n do\n"
     "    if i % 3 == 0 then sum = sum + i else sum = sum - 1 end\n"
     "  end\n"
     "  return sum\n"
     "end",
     "def Work(n):\n"
     "  total = 0\n"
     "  for i in range(1, n + 1):\n"
     "    if i % 3 == 0:\n"
     "      total = total + i\n"
     "    else:\n"
     "      total = total - 1\n"
     "  return total\n"},
    {"calls", 16,
     "If ($1<2)\n"
     "  $0:=$1\n"
     "Else\n"
     "  $0:=Work($1-1)+(Work($1-2))\n"
     "End if",
     "function Work(n)\n"
     "  if n < 2 then return n end\n"
     "  return Work(n - 1) + Work(n - 2)\n"
     "end",
     "def Work(n):\n"
     "  if n < 2: return n\n"
     "  return Work(n - 1) + Work(n - 2)\n"},
    {"commands", 5000,
     "$text:=\"Anna\"\n"
     "$sum:=0\n"
     "For ($i;1;$1)\n"
     "  $sum:=$sum+Length($text)\n"
     "End for\n"
     "$0:=$sum",
     "function Work(n)\n"
     "  local text, sum, len = 'Anna', 0, string.len\n"
     "  for i = 1, n do sum = sum + len(text) end\n"
     "  return sum\n"
     "end",
     "def Work(n):\n"
     "  text = 'Anna'\n"
     "  total = 0\n"
     "  for i in range(n):\n"
     "    total = total + len(text)\n"
     "  return total\n"},
    {"texts", 2000,
     "$text:=\"\"\n"
     "$count:=0\n"
     "For ($i;1;$1)\n"
     "  $text:=$text+\"ab\"\n"
     "  If ($text=\"abab\")\n"
     "    $count:=$count+1\n"
     "  End if\n"
     "End for\n"
     "$0:=$count",
     "function Work(n)\n"
     "  local text, count = '', 0\n"
     "  for i = 1, n do\n"
     "    text = text .. 'ab'\n"
     "    if text == 'abab' then count = count + 1 end\n"
     "  end\n"
     "  return count\n"
     "end",
     "def Work(n):\n"
     "  text = ''\n"
     "  count = 0\n"
     "  for i in range(n):\n"
     "    text = text + 'ab'\n"
     "    if text == 'abab':\n"
     "      count = count + 1\n"
     "  return count\n"},
    {"arrays", 5000,
     "For ($i;2;$1)\n"
     "  sieve{$i}:=1\n"
     "End for\n"
     "$count:=0\n"
     "For ($i;2;$1)\n"
     "  If (sieve{$i}=1)\n"
     "    $count:=$count+1\n"
     "    For ($j;$i+$i;$1;$i)\n"
     "      sieve{$j}:=0\n"
     "    End for\n"
     "  End if\n"
     "End for\n"
     "$0:=$count",
     "sieve = {}\n"
     "function Work(n)\n"
     "  for i = 2, n do sieve[i] = 1 end\n"
     "  local count = 0\n"
     "  for i = 2, n do\n"
     "    if sieve[i] == 1 then\n"
     "      count = count + 1\n"
     "      for j = i + i, n, i do sieve[j] = 0 end\n"
     "    end\n"
     "  end\n"
     "  return count\n"
     "end",
     "sieve = [0] * 5001\n"
     "def Work(n):\n"
     "  for i in range(2, n + 1):\n"
     "    sieve[i] = 1\n"
     "  count = 0\n"
     "  for i in range(2, n + 1):\n"
     "    if sieve[i] == 1:\n"
     "      count = count + 1\n"
     "      for j in range(i + i, n + 1, i):\n"
     "        sieve[j] = 0\n"
     "  return count\n"},
    {"mixed", 2000,
     "$list:=\"\"\n"
     "For ($i;1;$1)\n"
     "  $name:=\"Anna\"\n"
     "  If ($i%2=0)\n"
     "    $name:=$name+\" Maria\"\n"
     "  End if\n"
     "  sieve{$i}:=Weight($name;$i)\n"
     "  If ((sieve{$i}%5=0) & ($name#\"Anna\"))\n"
     "    $list:=$list+$name\n"
     "  End if\n"
     "End for\n"
     "$0:=Length($list)",
     "sieve = {}\n"
     "function Weight(name, i) return #name * 3 + i end\n"
     "function Work(n)\n"
     "  local list = ''\n"
     "  for i = 1, n do\n"
     "    local name = 'Anna'\n"
     "    if i % 2 == 0 then name = name .. ' Maria' end\n"
     "    sieve[i] = Weight(name, i)\n"
     "    if sieve[i] % 5 == 0 and name ~= 'Anna' then list = list .. name end\n"
     "  end\n"
     "  return #list\n"
     "end",
     "sieve = [0] * 2001\n"
     "def Weight(name, i): return len(name) * 3 + i\n"
     "def Work(n):\n"
     "  names = ''\n"
     "  for i in range(1, n + 1):\n"
     "    name = 'Anna'\n"
     "    if i % 2 == 0: name = name + ' Maria'\n"
     "    sieve[i] = Weight(name, i)\n"
     "    if sieve[i] % 5 == 0 and name != 'Anna': names = names + name\n"
     "  return len(names)\n",
     "$0:=Length($1)*3+$2"},
};

// Ends the whole program at the first failure, so no later benchmark runs after a wrong answer or
// a failed setup.
void Require(bool condition, const char* what) {
  if (condition) return;
  std::fprintf(stderr, "%s\n", what);
  std::exit(1);
}

// Runs a program as methods of one process that all the objects share. Work holds the program,
// Weight its helper, and Start is a single line that calls Work with the size and puts the answer
// into the variable `result`, where Run fetches it. Each new object overwrites the three methods,
// so an older one must not be run after it.
class Methods {
 public:
  explicit Methods(const Program& program) : fSize(program.size) {
    static const bool isReady = Prepare();
    Require(isReady, "no process");
    zv::AddMethods({{"Work", kWork}, {"Start", kWork + 1}, {"Weight", kWork + 2}});
    Write(kWork, program.method);
    Write(kWork + 1, "result:=Work(" + std::to_string(program.size) + ")");
    Write(kWork + 2, program.helper);
    // Work has the same id in every program, so the listeners are told that its resource has been
    // written anew.
    zv::NotifyResourceListeners(kCode, kWork, zv::kResourceWritten);
    // The methods use the sieve without declaring it, so it has to exist in the process before
    // they run. Their indexes end at the size, which is the number of elements here.
    zv::OwnedValue sieve;
    zv::InitRealArrayValue(sieve);
    Require(zv::ResizeArrayValue(sieve, fSize), "no memory");
    zv::SetVariableByName(zv::kProcessScope, "sieve", std::move(sieve));
    // Loaded only after the methods are written, and kept, so that Run doesn't time the loading.
    fStart = zv::LoadMethodCode(kWork + 1).code;
  }

  // The descriptor pushed here is popped before the error check, so the two stay paired. The
  // answer is read only once no error is pending.
  double Run() const {
    zv::PushExpressionDescriptor();
    zv::RunMethod(fStart, {});
    zv::PopCodeDescriptor();
    Require(zv::PendingRuntimeError() == 0, "the method failed");
    zv::TypedValue result;
    zv::GetVariableByName(zv::kProcessScope, "result", result);
    return zv::ValueToReal(result);
  }

 private:
  static constexpr int16_t kWork = 1;
  static constexpr zv::ResType kCode = 0x43435A76;  // 'CCZv'

  // Called once, through the static in the constructor. The interpreter is installed before the
  // process is adopted, and the process must also have become the current task's user for this to
  // succeed.
  static bool Prepare() {
    zv::OpenProgramResources();
    zv::InstallTaskUsers();
    zv::InstallLanguageServices();
    zv::InstallInterpreter();
    zv::UseTextLanguage(zv::kUsualTextLanguage);
    // Command 16 is what Length in the methods comes down to: it returns the size of its text.
    zv::RegisterFunction(zv::CommandNumber{16}, [](zv::CommandParams& params) {
      zv::SetResultNumber(params, static_cast<double>(zv::ArgText(params, 1).size()));
    });
    return zv::AdoptProcess("bench", zv::kMethodProcess) == 0 && zv::CurrentTaskUser();
  }

  // Stores a method as 8 zero bytes, the negated number of lines, and then each line with its
  // length in front. An empty source, such as the helper of most programs, gives a method with a
  // count of 0.
  static void Write(int16_t id, const std::string& source) {
    std::vector<zv::OwnedHandle> lines;
    for (size_t start = 0; start < source.size();) {
      const size_t end = std::min(source.find('\n', start), source.size());
      // The indentation is dropped before the line is tokenized. Each line needs something other
      // than spaces, or the search would run on into the next one.
      const size_t text = source.find_first_not_of(' ', start);
      lines.push_back(zv::NewTokenStream());
      zv::TokenizeLine({}, lines.back().get(), source.substr(text, end - text));
      start = end + 1;
    }
    zv::ByteWriter code;
    code.Zeros(8);
    // The five lines of "calls" are written as -5, which is 0xFFFB in 16 bits.
    code.U16(static_cast<uint16_t>(-std::ssize(lines)));
    for (const zv::OwnedHandle& line : lines) {
      // The 18 bytes beyond the tokens belong to the copy as well, which starts at the beginning
      // of the stream's block.
      const size_t length = zv::TokensOf(line.get()).size() + 18;
      code.U16(static_cast<uint16_t>(length));
      code.Bytes(*line, length);
    }
    zv::AddToStructure(kCode, id, code.View());
  }

  const int fSize;
  // Holds a count on the code of Start, so it stays alive from one Run to the next.
  zv::Counted<zv::MethodCode> fStart;
};

// Runs a program in a state of its own. The constructor runs the source once, which defines the
// global Work and any sieve; Run then only calls it.
class Lua {
 public:
  explicit Lua(const Program& program) : fState(luaL_newstate()), fSize(program.size) {
    // "commands" needs the string library for string.len.
    luaL_openlibs(fState);
    Require(luaL_dostring(fState, program.lua) == 0, "the Lua program is wrong");
  }
  ~Lua() { lua_close(fState); }

  double Run() const {
    lua_getglobal(fState, "Work");
    lua_pushinteger(fState, fSize);
    // The call takes the function and its argument off the stack and leaves one result, which is
    // popped after it is read, so each Run starts with an empty stack.
    Require(lua_pcall(fState, 1, 1, 0) == 0, "the Lua program failed");
    const double result = lua_tonumber(fState, -1);
    lua_pop(fState, 1);
    return result;
  }
  lua_State* State() const { return fState; }

 private:
  lua_State* fState;
  const int fSize;
};

// What a debugger costs while it asks before each line whether to stop.
class WatchedMethods {
 public:
  // fMethods is complete before this body runs, so its preparation takes place without the watch.
  explicit WatchedMethods(const Program& program) : fMethods(program) {
    // Says yes for each line, so no line is exempt from the question.
    zv::gLineWatch.Concerns = [](const zv::MethodCode&, int32_t) { return true; };
    zv::RelinkLines();
  }
  ~WatchedMethods() {
    // The watch is global: left in place, it would slow the method benchmarks that come after. The
    // lines are linked again after this change, as after setting it.
    zv::gLineWatch = {};
    zv::RelinkLines();
  }
  double Run() const { return fMethods.Run(); }

 private:
  const Methods fMethods;
};

class WatchedLua {
 public:
  explicit WatchedLua(const Program& program) : fLua(program) {
    // Lua calls the hook whenever it comes to a new line, and the empty function leaves just the
    // cost of that call. The hook belongs to this state and goes when it closes, so no destructor
    // has to remove it.
    lua_sethook(
        fLua.State(), [](lua_State*, lua_Debug*) {}, LUA_MASKLINE, 0);
  }
  double Run() const { return fLua.Run(); }

 private:
  const Lua fLua;
};

// The interpreter is started once and stays up for all the programs. They share the module
// __main__, where each program's Work and sieve replace those of the one before.
class Python {
 public:
  explicit Python(const Program& program) : fSize(program.size) {
    static const bool isReady = (Py_Initialize(), true);
    Require(isReady && PyRun_SimpleString(program.python) == 0, "the Python program is wrong");
    // PyImport_AddModule only lends the module, so nothing is released for it; the function is a
    // new reference, which the destructor gives back.
    fWork = PyObject_GetAttrString(PyImport_AddModule("__main__"), "Work");
  }
  ~Python() { Py_DECREF(fWork); }

  double Run() const {
    // The "i" makes the size the single argument. A null result means that Python raised an
    // exception.
    PyObject* result = PyObject_CallFunction(fWork, "i", fSize);
    Require(result, "the Python program failed");
    // Work returns an int, which converts to a double exactly, as the answers are far below 2 to
    // the 53rd.
    const double number = PyFloat_AsDouble(result);
    Py_DECREF(result);
    return number;
  }

 private:
  PyObject* fWork;
  const int fSize;
};

template <class Language>
void Run(benchmark::State& state, const Program& program) {
  const Language language(program);
  // A plain Lua state gives the answer that all the others have to match, before the timing
  // starts.
  const double expected = Lua(program).Run();
  // Comparing doubles for equality is exact here because the answers are whole numbers: "loops"
  // gives 66663333 - 13334 = 66649999.
  for (auto _ : state) Require(language.Run() == expected, "the answers differ");
}

// Registers five variants of each program while statics are initialized, before main runs them.
// The part of the name after the slash tells them apart, so a filter can pick one language.
const bool kRegistered = [] {
  for (const Program& program : kPrograms) {
    const std::string name = std::string("Run_") + program.name;
    benchmark::RegisterBenchmark((name + "/method").c_str(), Run<Methods>, program);
    benchmark::RegisterBenchmark((name + "/lua").c_str(), Run<Lua>, program);
    benchmark::RegisterBenchmark((name + "/python").c_str(), Run<Python>, program);
    benchmark::RegisterBenchmark((name + "/method_watched").c_str(), Run<WatchedMethods>, program);
    benchmark::RegisterBenchmark((name + "/lua_watched").c_str(), Run<WatchedLua>, program);
  }
  return true;
}();

}  // namespace
