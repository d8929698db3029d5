// A command of a plug-in, called from a method, beside a C function that Lua calls.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <lua.hpp>

#include "lang/interp/process/language_services.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/run/interpreter.h"
#include "lang/interp/run/method_runner.h"
#include "lang/tokens/line_tokenizer.h"
#include "net/link/database_open.h"
#include "net/link/process_status.h"
#include "platform/files/resources.h"
#include "plugins/plugin_call.h"

namespace {

constexpr int kCalls = 100000;
// The numbers 1 to 100000 add up to 5,000,050,000, and the 2 added in each call makes 200,000
// more: 5,000,250,000. The double constants keep the product out of int, which it would overflow.
constexpr double kSum = kCalls * (kCalls + 1.0) / 2 + 2.0 * kCalls;

void Add(int32_t, void* params, intptr_t*, void* result) {
  // `params` is an array with one pointer for each argument. The second number is widened before
  // the addition, so two large 32-bit numbers can't overflow.
  int32_t** numbers = static_cast<int32_t**>(params);
  *static_cast<int64_t*>(result) = *numbers[0] + int64_t{*numbers[1]};
}

// Sets up the interpreter and one built-in plug-in. The record brings the entry point and the
// definition brings the command's name and parameters; both carry id 1, which ties Plug_Add to
// Add.
void Prepare() {
  zv::OpenProgramResources();
  zv::InstallTaskUsers();
  zv::InstallLanguageServices();
  zv::InstallInterpreter();
  zv::InstallPluginCalls();
  zv::AdoptProcess("bench", zv::kMethodProcess);
  zv::gDatabaseIsOpen = true;
  zv::AddPluginRecord({.name = "Adds", .id = 1, .kind = zv::kBuiltInPlugin, .entry = Add});
  zv::PluginDefinition names{.id = 1, .name = "Adds"};
  names.commands.push_back(zv::ParsePluginCommand("Plug_Add(&L;&L):L", names.faults));
  zv::AddPluginNames(names, 0);
}

void CallPlugin_method(benchmark::State& state) {
  // The library may call this function several times to settle the number of iterations; the
  // static lets Prepare run only at the first.
  static const bool isReady = (Prepare(), true);
  auto code = zv::MakeCounted<zv::MethodCode>();
  for (const char* line :
       {"$sum:=0", "For ($i;1;100000)", "$sum:=$sum+Plug_Add($i;2)", "End for", "vSum:=$sum"}) {
    // Lines are turned into tokens before the clock starts, so the loop times running alone. The
    // 100000 in the method's text has to agree with kCalls.
    code->lines.push_back(zv::NewTokenStream());
    zv::TokenizeLine({}, code->lines.back().get(), line);
  }
  for (auto _ : state) zv::RunMethod(code, {});
  zv::TypedValue sum;
  // vSum carries the result out of the method. Since the method starts with $sum:=0, it holds the
  // sum of the last run and not of all runs.
  zv::GetVariableByName(zv::kProcessScope, "vSum", sum);
  if (!isReady || sum.real != kSum) state.SkipWithError("the sum is wrong");
}
BENCHMARK(CallPlugin_method);

int AddForLua(lua_State* lua) {
  // Arguments lie at 1 and 2 of the Lua stack; one that isn't an integer raises a Lua error. The
  // returned 1 is the number of results left on top.
  lua_pushinteger(lua, luaL_checkinteger(lua, 1) + luaL_checkinteger(lua, 2));
  return 1;
}

void CallPlugin_lua(benchmark::State& state) {
  lua_State* lua = luaL_newstate();
  lua_register(lua, "Add", AddForLua);
  // This only defines Work, and a nonzero result means that the text didn't compile or run. No Lua
  // libraries are opened, as Work needs nothing but Add.
  const int wrong = luaL_dostring(lua,
                                  "function Work()\n"
                                  "  local sum = 0\n"
                                  "  for i = 1, 100000 do sum = sum + Add(i, 2) end\n"
                                  "  return sum\n"
                                  "end");
  double sum = 0;
  for (auto _ : state) {
    lua_getglobal(lua, "Work");
    lua_pcall(lua, 0, 1, 0);
    sum = lua_tonumber(lua, -1);
    // Takes the result off again, so the stack doesn't grow with the iterations.
    lua_pop(lua, 1);
  }
  if (wrong || sum != kSum) state.SkipWithError("the sum is wrong");
  lua_close(lua);
}
BENCHMARK(CallPlugin_lua);

}  // namespace
