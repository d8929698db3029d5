set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# Paths relative to the checkout, so that another checkout finds the same objects.
find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER
      env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_MAXSIZE=20G CCACHE_INODECACHE=1
          CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()

find_program(LLD ld.lld)
if(LLD)
  add_link_options(-fuse-ld=lld)
endif()

# Sizes and counters wrap as the stored formats expect, and records are laid over bytes.
add_compile_options(-fwrapv -fno-strict-aliasing)

# The compiler takes an empty std::optional for an uninitialised value.
set(ZV_WARNINGS
    -Wall -Wextra -Werror -Wformat=2 -Wfloat-conversion -Wduplicated-cond -Wlogical-op
    -Wno-missing-field-initializers -Wno-maybe-uninitialized
    $<$<COMPILE_LANGUAGE:CXX>:-Wsuggest-override>
    $<$<COMPILE_LANGUAGE:CXX>:-Woverloaded-virtual>
    $<$<COMPILE_LANGUAGE:CXX>:-Wnon-virtual-dtor>)
add_compile_options("${ZV_WARNINGS}")

# Most of what the compiler reads are the headers of the standard library: it reads them once.
set(ZV_COMMON_HEADERS <algorithm> <cstdint> <cstring> <functional> <map> <memory> <optional> <span>
                      <string> <string_view> <utility> <vector>)
list(TRANSFORM ZV_COMMON_HEADERS PREPEND "#include " OUTPUT_VARIABLE common_headers)
list(JOIN common_headers "\n" common_headers)
set(ZV_COMMON_HEADER_FILE ${CMAKE_BINARY_DIR}/common_headers.h)
file(CONFIGURE OUTPUT ${ZV_COMMON_HEADER_FILE} CONTENT "${common_headers}\n")
add_compile_definitions(_REENTRANT)  # as some host libraries ask: it must be the same everywhere

if(ZV_SANITIZE)
  set(CMAKE_CXX_FLAGS_DEBUG "-O1 -g1")
  set(CMAKE_C_FLAGS_DEBUG "-O1 -g1")
  add_compile_options(
    -fsanitize=address,undefined,float-cast-overflow -fno-sanitize-recover=all
    -fno-omit-frame-pointer -D_GLIBCXX_ASSERTIONS)
  add_link_options(-fsanitize=address,undefined)
endif()

# Conversions of reals follow the rounding direction that the program sets.
set_source_files_properties(src/platform/base/numbers.cpp PROPERTIES COMPILE_OPTIONS -frounding-math)
