// For tests that write files: gives each its own folder, which is removed afterwards.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>

namespace app {

class InFolder : public testing::Test {
  protected:
    InFolder() {
        char name[] = "/tmp/test-XXXXXX";
        folder = ::mkdtemp(name);
    }
    ~InFolder() override { std::filesystem::remove_all(folder); }

    std::filesystem::path folder;
};

}  // namespace app
