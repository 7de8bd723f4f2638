# Adds the GPU library, which comes as an npm package, and builds shader texts into libraries.

set(webgpu_folder ${PROJECT_SOURCE_DIR}/node_modules/bun-webgpu-linux-x64)
if(NOT EXISTS ${webgpu_folder}/libwebgpu_wrapper.so)
  message(FATAL_ERROR "The GPU library is missing: run tools/prepare, or `npm ci --ignore-scripts`.")
endif()
# Programs in the build tree find it in its own folder, which CMake adds to their run path.
add_library(webgpu SHARED IMPORTED GLOBAL)
set_target_properties(webgpu PROPERTIES
  IMPORTED_LOCATION ${webgpu_folder}/libwebgpu_wrapper.so
  IMPORTED_NO_SONAME TRUE)

# stage_shaders(<library>) turns each shaders/<name>.wgsl in the current folder into a C++ text:
# #include "<library>/shaders/<name>.wgsl.h" declares stage::shaders::<name>.
function(stage_shaders library)
  set(folder ${PROJECT_BINARY_DIR}/shaders)
  file(GLOB shaders CONFIGURE_DEPENDS shaders/*.wgsl)
  foreach(shader ${shaders})
    get_filename_component(name ${shader} NAME_WE)
    set(header ${folder}/${library}/shaders/${name}.wgsl.h)
    add_custom_command(OUTPUT ${header} DEPENDS ${shader} ${PROJECT_SOURCE_DIR}/cmake/shader_text.cmake
      COMMAND ${CMAKE_COMMAND} -DNAME=${name} -DFROM=${shader} -DTO=${header}
              -P ${PROJECT_SOURCE_DIR}/cmake/shader_text.cmake
      COMMENT "Shader ${name}" VERBATIM)
    target_sources(${library} PRIVATE ${header})
  endforeach()
  target_include_directories(${library} PUBLIC ${folder})
endfunction()
