// Tables of documents, each with all the messages of the check in order.
#pragma once

#include <gtest/gtest.h>

#include "stage-doc/check/check.h"
#include "stage-doc/check/test_project.h"

namespace stage {

struct CheckCase {
    const char* what;
    std::function<void(Project&)> change;  // applied to the test project
    std::vector<std::string> issues;
};

inline void expect_issues(std::span<const CheckCase> cases) {
    for (const CheckCase& each : cases) {
        Project project = test_project();
        each.change(project);
        std::string found, expected;
        for (const Issue& issue : check_document(project, test_registry())) found += fmt_issue(issue) + "\n";
        for (const std::string& issue : each.issues) expected += issue + "\n";
        EXPECT_EQ(found, expected) << each.what;
    }
}

// Changes a single layer.
inline auto layer(std::string id, std::function<void(DocLayer&)> change) {
    return [=](Project& project) { edit_layer(project, id, change); };
}

}  // namespace stage
