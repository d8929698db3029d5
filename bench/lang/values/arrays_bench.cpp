// Arrays of a million elements: appending, finding and sorting, beside the containers of the
// standard library and NumPy.
#include <Python.h>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

#include "lang/values/array_value.h"
#include "lang/values/multi_sort.h"

namespace {

// RunPython spells this length out again as 1000000, so a change here has to be made there too, or
// NumPy works on another size.
constexpr int32_t kCount = 1000000;

// Holds 0 to 999999 once each, shuffled on the first call. The fixed seed gives the same order in
// every run, and no number is negative, which Find_array relies on.
const std::vector<int32_t>& Numbers() {
  static const std::vector<int32_t> numbers = [] {
    std::vector<int32_t> made(kCount);
    std::iota(made.begin(), made.end(), 0);
    std::ranges::shuffle(made, std::mt19937(1));
    return made;
  }();
  return numbers;
}

zv::OwnedValue LongArray() {
  zv::OwnedValue array;
  zv::InitLongintArrayValue(array);
  for (const int32_t number : Numbers()) zv::AppendArrayElement(array, number);
  return array;
}

// Takes the first count entries of Numbers(), so count may not exceed kCount.
zv::OwnedValue TextArray(int32_t count) {
  zv::OwnedValue array;
  zv::InitTextArrayValue(array);
  for (int32_t i = 0; i < count; ++i)
    zv::AppendTextArrayElement(array, "Customer " + std::to_string(Numbers()[i]));
  return array;
}

// Statements that see NumPy as np and the numbers as a.
void RunPython(benchmark::State& state, const char* statement) {
  // Python is started once, on the first call, and stays up until the program ends. The dictionary
  // serves as globals and locals, so a statement finds a and b there and leaves its results there.
  static PyObject* const names = [] {
    Py_Initialize();
    PyObject* made = PyDict_New();
    PyRun_String(
        "import numpy as np\n"
        "a = np.random.default_rng(1).permutation(1000000).astype('int32')\n"
        "b = a.copy()\n",
        Py_file_input, made, made);
    return made;
  }();
  // Compiled ahead of the loop, so parsing the statement is not timed.
  PyObject* code = Py_CompileString(statement, "bench", Py_file_input);
  for (auto _ : state) {
    PyObject* result = PyEval_EvalCode(code, names, names);
    if (!result) return state.SkipWithError("NumPy failed");
    Py_DECREF(result);
  }
  Py_DECREF(code);
}

void Append_array(benchmark::State& state) {
  // The temporary array dies at the end of the statement, so each pass pays for freeing as well as
  // for filling.
  for (auto _ : state) benchmark::DoNotOptimize(LongArray().array.elements);
}
BENCHMARK(Append_array)->Unit(benchmark::kMillisecond);

void Append_vector(benchmark::State& state) {
  for (auto _ : state) {
    // Nothing is reserved, so the regrowth of the vector is part of the time.
    std::vector<int32_t> vector;
    for (const int32_t number : Numbers()) vector.push_back(number);
    benchmark::DoNotOptimize(vector.data());
  }
}
BENCHMARK(Append_vector)->Unit(benchmark::kMillisecond);

void Find_array(benchmark::State& state) {
  const zv::OwnedValue array = LongArray();
  // No element is -1, so the search cannot stop early at a match.
  for (auto _ : state) benchmark::DoNotOptimize(zv::FindLongintInArray(array, -1, 1));
}
BENCHMARK(Find_array)->Unit(benchmark::kMicrosecond);

// The comparison makes a whole array of booleans, and argmax then runs through all of it, as none
// is true.
void Find_numpy(benchmark::State& state) { RunPython(state, "i = (a == -1).argmax()"); }
BENCHMARK(Find_numpy)->Unit(benchmark::kMicrosecond);

void Sort_array(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    // Sorting works in place, so each pass needs a fresh shuffled array, built while the clock
    // stands.
    zv::OwnedValue array = LongArray();
    state.ResumeTiming();
    zv::SortArrayValue(array, true);
  }
}
BENCHMARK(Sort_array)->Unit(benchmark::kMillisecond);

void Sort_stable_sort(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    std::vector<int32_t> numbers = Numbers();
    state.ResumeTiming();
    std::ranges::stable_sort(numbers);
  }
}
BENCHMARK(Sort_stable_sort)->Unit(benchmark::kMillisecond);

// np.sort returns a sorted copy and leaves a shuffled, so no pause is needed, but the copying is
// timed.
void Sort_numpy(benchmark::State& state) { RunPython(state, "c = np.sort(a, kind='stable')"); }
BENCHMARK(Sort_numpy)->Unit(benchmark::kMillisecond);

// Two arrays by the first.
void SortRows_arrays(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    zv::OwnedValue keys = LongArray(), others = LongArray();
    state.ResumeTiming();
    zv::SortArrays({{&keys, &others}, {{0, true}}});
  }
}
BENCHMARK(SortRows_arrays)->Unit(benchmark::kMillisecond);

void SortRows_numpy(benchmark::State& state) {
  // The order is worked out once from a and then applied to both arrays.
  RunPython(state, "o = np.argsort(a, kind='stable'); c = a[o]; d = b[o]");
}
BENCHMARK(SortRows_numpy)->Unit(benchmark::kMillisecond);

constexpr int32_t kTexts = 100000;

void SortTexts_array(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    zv::OwnedValue array = TextArray(kTexts);
    state.ResumeTiming();
    zv::SortArrayValue(array, true);
  }
}
BENCHMARK(SortTexts_array)->Unit(benchmark::kMillisecond);

// By bytes, not by the language.
void SortTexts_stable_sort(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    std::vector<std::string> texts;
    for (int32_t i = 0; i < kTexts; ++i)
      texts.push_back("Customer " + std::to_string(Numbers()[i]));
    state.ResumeTiming();
    // Strings compare byte by byte here, so "Customer 10" comes before "Customer 9".
    std::ranges::stable_sort(texts);
  }
}
BENCHMARK(SortTexts_stable_sort)->Unit(benchmark::kMillisecond);

}  // namespace
