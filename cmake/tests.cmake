# tests/ mirrors src/: the tests of each room are one program that links only what the room may call.
# Tests of the other parts (server, tools, modules) name their libraries in zv_add_tests.

find_package(GTest REQUIRED)

file(GLOB support CONFIGURE_DEPENDS tests/support/*.cpp)
add_library(zv_test_support STATIC ${support})
set_property(SOURCE ${support} PROPERTY COMPILE_DEFINITIONS ZV_SOURCE_DIR="${CMAKE_SOURCE_DIR}"
                                                            ZV_MODULE_DIR="${CMAKE_BINARY_DIR}/modules")
target_include_directories(zv_test_support PUBLIC ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/src
                                                  ${CMAKE_SOURCE_DIR}/include)
target_link_libraries(zv_test_support PUBLIC GTest::gtest)
target_compile_options(zv_test_support PRIVATE -O0)
target_precompile_headers(zv_test_support PRIVATE ${ZV_COMMON_HEADERS} <filesystem> <fstream> <random> <gtest/gtest.h>)

set(ZV_TEST_INDEX "")

# zv_add_tests(<name> SOURCES <files> LIBRARIES <targets>): one program, which runs its cases side by side.
function(zv_add_tests name)
  cmake_parse_arguments(arg "" "" "SOURCES;LIBRARIES" ${ARGN})
  string(REPLACE "/" "_" program test_${name})
  add_executable(${program} ${arg_SOURCES})
  target_link_libraries(${program} PRIVATE ${arg_LIBRARIES} zv_test_support)
  target_compile_options(${program} PRIVATE -O0 -fPIC)  # tests take longer to compile than to run
  target_precompile_headers(${program} REUSE_FROM zv_test_support)
  add_dependencies(${program} resources modules)
  zv_export_module_calls(${program})
  add_test(NAME ${name} COMMAND ${program} --gtest_brief=1)
  list(LENGTH arg_SOURCES files)
  set_tests_properties(${name} PROPERTIES TIMEOUT 3600 COST ${files})  # the longest begin first
  foreach(source ${arg_SOURCES})
    string(APPEND ZV_TEST_INDEX "${program} ${source}\n")
  endforeach()
  set(ZV_TEST_INDEX "${ZV_TEST_INDEX}" PARENT_SCOPE)
endfunction()

file(GLOB_RECURSE tests RELATIVE ${CMAKE_SOURCE_DIR}/tests CONFIGURE_DEPENDS tests/*.cpp)
foreach(test ${tests})
  get_filename_component(folder ${test} DIRECTORY)
  zv_room_of(room ${test})
  if(room)
    list(APPEND tests_of_${room} tests/${test})
  elseif(NOT folder STREQUAL "support")
    string(REGEX REPLACE "/.*" "" part ${folder})
    list(APPEND tests_of_${part} tests/${test})
    list(APPEND other_parts ${part})
  endif()
endforeach()

# From the network upwards, tests talk to a real server. What a room's tests share (files that don't end
# in _test.cpp) serves the tests of higher rooms too.
set(needs_server FALSE)
set(fixtures "")
foreach(room ${ZV_ROOMS})
  set(shared ${tests_of_${room}})
  list(FILTER shared EXCLUDE REGEX "_test\\.cpp$")
  if(shared)
    list(REMOVE_ITEM tests_of_${room} ${shared})
    string(REPLACE "/" "_" library fixtures_${room})
    add_library(${library} STATIC ${shared})
    target_link_libraries(${library} PUBLIC ${ZV_TOP_${room}} zv_test_support)
    list(PREPEND fixtures ${library})
  endif()
  if(room STREQUAL "net/tcp")
    set(needs_server TRUE)
  endif()
  if(tests_of_${room})
    zv_add_tests(${room} SOURCES ${tests_of_${room}} LIBRARIES ${fixtures} ${ZV_TOP_${room}})
    if(needs_server)
      string(REPLACE "/" "_" program test_${room})
      add_dependencies(${program} zvserver)
    endif()
    if(room STREQUAL "app")
      add_dependencies(test_app ZvClient zvpack)
    endif()
  endif()
endforeach()

# Compiled methods are tested with some in C, which a compiler for their processor makes.
find_program(ZV_POWERPC_COMPILER powerpc-linux-gnu-gcc)
function(zv_compile_methods program folder)
  set(made compiled/${program}/resources.zvt)
  file(GLOB sources CONFIGURE_DEPENDS ${folder}/*)
  add_custom_command(
    OUTPUT ${made}
    COMMAND tests/lang/compiled/make_code ${folder} ${CMAKE_BINARY_DIR}/compiled/${program}
    DEPENDS tests/lang/compiled/make_code ${sources} include/zvcode.h
    WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
    COMMENT "Compiling the methods of ${folder} to machine code")
  add_custom_target(compiled_methods_${program} DEPENDS ${CMAKE_BINARY_DIR}/${made})
  add_dependencies(test_${program} compiled_methods_${program})
endfunction()
if(ZV_POWERPC_COMPILER)
  zv_compile_methods(lang_compiled tests/lang/compiled/methods)
  zv_compile_methods(app tests/app/compiled)
else()
  message(STATUS "Tests of compiled methods are left out: gcc-powerpc-linux-gnu isn't installed")
endif()

# server/, tools/ and modules/ say in ZV_TEST_LIBRARIES_<part> (a global property) what their tests link.
list(REMOVE_DUPLICATES other_parts)
foreach(part ${other_parts})
  get_property(libraries GLOBAL PROPERTY ZV_TEST_LIBRARIES_${part})
  zv_add_tests(${part} SOURCES ${tests_of_${part}} LIBRARIES ${libraries})
endforeach()

file(WRITE ${CMAKE_BINARY_DIR}/test_index.txt "${ZV_TEST_INDEX}")

add_test(NAME house:order COMMAND ${CMAKE_SOURCE_DIR}/tools/check_house ${CMAKE_SOURCE_DIR})
