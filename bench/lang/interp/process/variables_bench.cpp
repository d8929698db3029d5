// Variables of a process, read and assigned by name, beside the globals of Lua.
#include <benchmark/benchmark.h>

#include <lua.hpp>
#include <string>
#include <vector>

#include "lang/interp/process/variable_table.h"

namespace {

constexpr int kVariables = 500;

// Made at the first call and shared by the benchmarks. The names have the same first nine letters
// and differ only in their digits: index 2 is vCustomer15838.
const std::vector<std::string>& Names() {
  static const std::vector<std::string> names = [] {
    std::vector<std::string> made;
    for (int i = 0; i < kVariables; ++i) made.push_back("vCustomer" + std::to_string(i * 7919));
    return made;
  }();
  return names;
}

zv::OwnedValue Number(int32_t number) {
  zv::OwnedValue value;
  value.type = kZvLongint;
  value.longint = number;
  return value;
}

// Owns a Lua state and passes for one in calls to Lua's functions. Closing it frees the globals
// too.
class Lua {
 public:
  Lua() : fState(luaL_newstate()) {}
  ~Lua() { lua_close(fState); }
  operator lua_State*() const { return fState; }

 private:
  lua_State* fState;
};

// A method works with few variables at a time; `range` tells with how many.
template <class Use>
void UseInTurn(benchmark::State& state, Use use) {
  int64_t i = 0;
  for (auto _ : state) {
    use(Names()[i]);
    // With a range of 5, names 0 to 4 come round again and again. The range must lie between 1 and
    // kVariables, because the index isn't checked.
    if (++i == state.range()) i = 0;
  }
}

void Read_variables(benchmark::State& state) {
  zv::VZvVariables variables;
  // All 500 variables exist even when only five are read, so both runs search a table of the same
  // size.
  for (const std::string& name : Names()) variables.CreateVariable(name, Number(1));
  zv::TypedValue value;
  UseInTurn(state, [&](const std::string& name) {
    variables.FindVariable(name, value);
    benchmark::DoNotOptimize(value.longint);
  });
}
BENCHMARK(Read_variables)->Arg(5)->Arg(kVariables);

void Read_lua(benchmark::State& state) {
  const Lua lua;
  // lua_setglobal takes the value off the stack, so the stack is empty again after each name.
  for (const std::string& name : Names()) lua_pushinteger(lua, 1), lua_setglobal(lua, name.c_str());
  UseInTurn(state, [&](const std::string& name) {
    lua_getglobal(lua, name.c_str());
    benchmark::DoNotOptimize(lua_tointeger(lua, -1));
    // lua_getglobal leaves its value on the stack; without this the stack would grow with each
    // pass.
    lua_pop(lua, 1);
  });
}
BENCHMARK(Read_lua)->Arg(5)->Arg(kVariables);

void Assign_variables(benchmark::State& state) {
  zv::VZvVariables variables;
  for (const std::string& name : Names()) variables.CreateVariable(name, Number(1));
  const zv::OwnedValue number = Number(2);
  UseInTurn(state, [&](const std::string& name) {
    variables.AssignVariable(name, number, zv::BooleanNumbers::kKeptApart);
  });
}
BENCHMARK(Assign_variables)->Arg(5)->Arg(kVariables);

void Assign_lua(benchmark::State& state) {
  const Lua lua;
  // The globals don't exist yet: the first round through the names creates them, and later rounds
  // replace their values.
  UseInTurn(state, [&](const std::string& name) {
    lua_pushinteger(lua, 2);
    lua_setglobal(lua, name.c_str());
  });
}
BENCHMARK(Assign_lua)->Arg(5)->Arg(kVariables);

// Each assignment makes a copy of its own.
const std::string kText(100, 'x');

void AssignText_variables(benchmark::State& state) {
  zv::VZvVariables variables;
  zv::OwnedValue text;
  zv::SetValueFromText(kText, text);
  // No variable was created beforehand, so the first assignment to each name meets a table without
  // it.
  UseInTurn(state, [&](const std::string& name) {
    variables.AssignVariable(name, text, zv::BooleanNumbers::kKeptApart);
  });
}
BENCHMARK(AssignText_variables)->Arg(5);

void AssignText_lua(benchmark::State& state) {
  const Lua lua;
  UseInTurn(state, [&](const std::string& name) {
    // Lua copies the bytes into a string of its own, so kText can be pushed again in each pass.
    lua_pushlstring(lua, kText.data(), kText.size());
    lua_setglobal(lua, name.c_str());
  });
}
BENCHMARK(AssignText_lua)->Arg(5);

}  // namespace
