// For tests: installed Python tools, with stand-ins for the packages and models. Texts with words in common
// have similar vectors.
#pragma once

#include <gtest/gtest.h>

#include "system/run_tool.h"
#include "system/tools.h"

namespace app {

inline void make_python_tools_ready() {
    stage::ChildCommand command{STAGE_SOURCE_DIR "/app/driver/stand_ins/python_packages.py"};
    command.add({"ready", app_data_dir().value().native()});
    const auto made = run_tool_capture(std::move(command), "python");
    ASSERT_TRUE(made) << made.error();
}

}  // namespace app
