// Variables of a dialog, set and read by code outside the interpreter, beside globals of a Lua
// state.

#include <benchmark/benchmark.h>

#include <lua.hpp>

#include "plugins/dialog_services.h"
#include "plugins/host_entry.h"
#include "toolbox/controls/dialogs/dialog_call.h"
#include "toolbox/core/startup.h"

namespace zv {
namespace {

// Starts the toolbox with the plug-in callback and asks for a new dialog. The answer comes back in
// the call's long1, and later calls name the dialog by it.
intptr_t NewContext() {
  InstallDialogServices();
  ToolboxInit(PluginCallback);
  DialogCall call(0);
  call.Do(kZvNewDialog);
  return call.long1;
}

void DialogNumbers(benchmark::State& state) {
  // Made once, before the loop, and shared by repeated runs of the benchmark.
  static const intptr_t context = NewContext();
  int32_t number = 0;
  for (auto _ : state) {
    DialogCall set(context, "counter");
    // A new number on each pass, so a value left from the pass before would be noticed.
    set.long5 = ++number;
    set.Do(kZvSetLong);
    // A second call block, so the number compared has to come from the dialog and not from what
    // `set` still holds.
    DialogCall get(context, "counter");
    get.Do(kZvGetLong);
    if (get.long5 != number) state.SkipWithError("another value came back");
  }
}
BENCHMARK(DialogNumbers);

void LuaNumbers(benchmark::State& state) {
  lua_State* lua = luaL_newstate();
  lua_Integer number = 0;
  for (auto _ : state) {
    lua_pushinteger(lua, ++number);
    lua_setglobal(lua, "counter");
    lua_getglobal(lua, "counter");
    if (lua_tointeger(lua, -1) != number) state.SkipWithError("another value came back");
    lua_pop(lua, 1);
  }
  lua_close(lua);
}
BENCHMARK(LuaNumbers);

}  // namespace
}  // namespace zv
