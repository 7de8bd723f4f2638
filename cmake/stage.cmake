# Defines how libraries, their tests and the benchmarks are built.

# Warnings are errors with GCC 12, which builds without any. Warnings of other compilers never stop a build. Programs and
# tests have the same flags, so that neither builds the other's files again.
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_CXX_COMPILER_VERSION MATCHES "^12\\.")
  set(errors -Werror)
endif()

# -ffp-contract=off: a document gives the same numbers on every machine.
# -Wno-restrict, -Wno-maybe-uninitialized: gcc 12 reports them wrongly for plain string sums and moved variants.
add_library(stage_options INTERFACE)
target_compile_options(stage_options INTERFACE
  -Wall -Wextra ${errors} -Wno-restrict -Wno-maybe-uninitialized -ffp-contract=off -fno-math-errno)
target_include_directories(stage_options INTERFACE ${PROJECT_SOURCE_DIR}/engine)

# If a TRY inside braces returns, GCC 12 doesn't destroy the elements before it. A plugin, built right here, finds every
# such place.
if(errors)
  set(plugin_source ${PROJECT_SOURCE_DIR}/tools/held_elements.cpp)
  set(plugin ${PROJECT_BINARY_DIR}/held_elements.so)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${plugin_source})
  if(${plugin_source} IS_NEWER_THAN ${plugin})
    execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=plugin
      OUTPUT_VARIABLE plugin_headers OUTPUT_STRIP_TRAILING_WHITESPACE)
    execute_process(COMMAND ${CMAKE_CXX_COMPILER} -std=c++20 -O2 -shared -fPIC -fno-rtti
      -I${plugin_headers}/include -o ${plugin} ${plugin_source} RESULT_VARIABLE failed)
    if(failed)
      message(FATAL_ERROR "The compiler's plugin can't be built: run tools/prepare, which installs its headers.")
    endif()
  endif()
  target_compile_options(stage_options INTERFACE $<$<COMPILE_LANGUAGE:CXX>:-fplugin=${plugin}>)
endif()

find_package(GTest REQUIRED)
find_package(Threads REQUIRED)

# stage_library(<name> [LINK <libraries>...] [EXCLUDE <pattern>] [TEST_LINK <libraries>...])
# builds all sources in the current folder and below it. Files that end in _test.cpp become <name>_test.
function(stage_library name)
  cmake_parse_arguments(ARG "" "EXCLUDE" "LINK;TEST_LINK" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  if(ARG_EXCLUDE)
    list(FILTER sources EXCLUDE REGEX "${ARG_EXCLUDE}")
  endif()
  set(tests ${sources})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "_test\\.cpp$")

  if(sources)
    add_library(${name} STATIC ${sources})
    target_link_libraries(${name} PUBLIC stage_options ${ARG_LINK})
  else()  # headers alone
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE stage_options ${ARG_LINK})
  endif()
  if(tests)
    stage_test(${name}_test SOURCES ${tests} LINK ${name} ${ARG_TEST_LINK})
  endif()
endfunction()

# stage_test(<name> SOURCES <files>... LINK <libraries>...)
function(stage_test name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LINK" ${ARGN})
  add_executable(${name} ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE stage_options ${ARG_LINK} GTest::gmock GTest::gtest_main)
  target_compile_definitions(${name} PRIVATE STAGE_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
  add_test(NAME ${name} COMMAND ${name} --gtest_brief=1)
endfunction()

# stage_program(<name> SOURCES <files>... LINK <libraries>...)
function(stage_program name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LINK" ${ARGN})
  add_executable(${name} ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE stage_options ${ARG_LINK})
endfunction()

# stage_fuzzer(<name> SOURCES <files>... LINK <library> [COVER <libraries>...])
# adds a program that only tools/fuzz builds. It looks for inputs that reach new places in the covered libraries, by
# default the linked one.
function(stage_fuzzer name)
  if(NOT STAGE_FUZZER)
    return()
  endif()
  cmake_parse_arguments(ARG "" "LINK" "SOURCES;COVER" ${ARGN})
  stage_program(${name} SOURCES ${ARG_SOURCES} ${PROJECT_SOURCE_DIR}/cmake/fuzz_coverage.cpp
    LINK ${ARG_LINK} ${STAGE_FUZZER})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR})
  target_compile_definitions(${name} PRIVATE STAGE_SOURCE_DIR="${PROJECT_SOURCE_DIR}")
  target_link_options(${name} PRIVATE -Wl,--wrap=__sanitizer_cov_trace_pc)
  foreach(library ${ARG_LINK} ${ARG_COVER})
    # With the calls for coverage, gcc 12 wrongly reports that strings outside the heap are freed.
    target_compile_options(${library} PRIVATE -fsanitize-coverage=trace-pc -Wno-free-nonheap-object)
  endforeach()
endfunction()
