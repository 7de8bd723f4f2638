// The films that come along with the installed program.
#pragma once

#include <filesystem>

namespace app {

// Next to the program's own folder; there are none when it runs where it was built.
std::filesystem::path examples_folder();

// Into a projects folder that is still empty, so that the first start shows something.
void copy_examples(const std::filesystem::path& examples, const std::filesystem::path& projects);

}  // namespace app
