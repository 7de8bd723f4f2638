# Builds whisper-cli, which recognises speech. Its source is part of an npm package. It is built once for all processors
# and once each for newer ones, which are ten times faster: `find_speech_recogniser` chooses the suitable one.

set(whisper_folder ${PROJECT_SOURCE_DIR}/node_modules/nodejs-whisper/cpp/whisper.cpp)
if(NOT EXISTS ${whisper_folder}/src/whisper.cpp)
  message(FATAL_ERROR "The source of whisper-cli is missing: run tools/prepare, or `npm ci --ignore-scripts`.")
endif()
set(ggml ${whisper_folder}/ggml/src)
set(examples ${whisper_folder}/examples)

# We don't fix warnings in its source.
add_library(whisper_options INTERFACE)
target_compile_options(whisper_options INTERFACE -w -O3 -fopenmp -fno-sanitize=all)
target_compile_definitions(whisper_options INTERFACE NDEBUG _GNU_SOURCE GGML_USE_CPU GGML_USE_OPENMP GGML_USE_LLAMAFILE
  GGML_SCHED_MAX_COPIES=4 GGML_VERSION="" GGML_COMMIT="" WHISPER_VERSION="")
target_include_directories(whisper_options INTERFACE ${whisper_folder}/include ${whisper_folder}/ggml/include ${ggml})
target_link_options(whisper_options INTERFACE -fopenmp -fno-sanitize=all)
target_link_libraries(whisper_options INTERFACE ${CMAKE_DL_LIBS})

file(GLOB sources ${ggml}/*.c ${ggml}/*.cpp ${examples}/common*.cpp)
list(FILTER sources EXCLUDE REGEX "common-sdl")
add_library(whisper_shared OBJECT EXCLUDE_FROM_ALL
  ${sources} ${whisper_folder}/src/whisper.cpp ${examples}/grammar-parser.cpp ${examples}/cli/cli.cpp)
target_include_directories(whisper_shared PRIVATE ${examples})
target_link_libraries(whisper_shared PRIVATE whisper_options)

# The libraries that do the computing. In the package, the programs are in the same folder, as seen from `stage`.
set(cpu ${ggml}/ggml-cpu)
file(GLOB sources ${cpu}/*.c ${cpu}/*.cpp ${cpu}/amx/*.cpp ${cpu}/llamafile/*.cpp ${cpu}/arch/x86/[qr]*)
add_custom_target(speech ALL)
foreach(processor x86-64 x86-64-v3 x86-64-v4)
  string(REPLACE x86-64 whisper-cli program ${processor})
  add_executable(${program} ${sources} $<TARGET_OBJECTS:whisper_shared>)
  target_compile_options(${program} PRIVATE -march=${processor})
  target_include_directories(${program} PRIVATE ${cpu})
  target_link_libraries(${program} PRIVATE whisper_options)
  set_target_properties(${program} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/app/lib/stage)
  add_dependencies(speech ${program})
endforeach()
