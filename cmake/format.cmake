# Adds tests that code and pages are formatted as .clang-format and .prettierrc.json say.

if(NOT STAGE_SANITIZE)
  # Each version of clang-format formats differently. The code uses the one of Debian 12.
  find_program(CLANG_FORMAT clang-format)
  if(CLANG_FORMAT)
    execute_process(COMMAND ${CLANG_FORMAT} --version OUTPUT_VARIABLE clang_format_version)
  endif()
  if(clang_format_version MATCHES "version 14\\.")
    add_test(NAME format_code WORKING_DIRECTORY ${PROJECT_SOURCE_DIR} COMMAND sh -c
      "find app bench cmake engine tools -name node_modules -prune -o '(' -name '*.h' -o -name '*.cpp' ')' -print | \
      xargs -n 40 -P $(nproc) clang-format --dry-run -Werror")
    set_tests_properties(format_code PROPERTIES PROCESSORS 4)
  endif()
  add_test(NAME format_pages WORKING_DIRECTORY ${PROJECT_SOURCE_DIR} COMMAND npx prettier --check --log-level warn
    --cache --cache-location ${PROJECT_BINARY_DIR}/prettier . !build !ui/build)
endif()
