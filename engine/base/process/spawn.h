// Starts a child process that dies with this program. Used by process.h.
#pragma once

#include <sys/types.h>

#include <string>
#include <vector>

#include "base/result.h"

namespace stage {

struct ChildPlan {
    std::string program;  // a path
    std::vector<std::string> arguments;
    std::vector<std::string> environment;  // "NAME=value"
    std::string folder;                    // empty: our own folder
    int input, output, errors;             // descriptors above 2 that become 0, 1 and 2
    pid_t group = 0;                       // joins this group and outlives this program
};

// Unless it joins a group, the child leads one of its own, so that a wrapper script can be ended together
// with what it started. The error is an errno.
Result<pid_t, int> spawn(const ChildPlan& plan);

}  // namespace stage
