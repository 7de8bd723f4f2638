// The start of a child process that dies with this program. For process.h.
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
    std::string folder;                    // empty: the current one
    int input, output, errors;             // descriptors above 2 that become 0, 1 and 2
    pid_t group = 0;                       // joins that one and outlives this program
};

// Without a group to join, the child leads a process group of its own, so that a wrapper script dies with
// what it started. The error is an errno.
Result<pid_t, int> spawn(const ChildPlan& plan);

}  // namespace stage
