# Tests that code and pages have the form that .clang-format and .prettierrc.json give them.

if(NOT STAGE_SANITIZE)
  add_test(NAME format_code WORKING_DIRECTORY ${PROJECT_SOURCE_DIR} COMMAND sh -c
    "find app bench cmake engine tools -name '*.h' -o -name '*.cpp' | xargs -n 40 -P $(nproc) clang-format --dry-run -Werror")
  add_test(NAME format_pages WORKING_DIRECTORY ${PROJECT_SOURCE_DIR} COMMAND npx prettier --check --log-level warn
    --cache --cache-location ${PROJECT_BINARY_DIR}/prettier . !build !ui/build)
  set_tests_properties(format_code PROPERTIES PROCESSORS 4)
endif()
