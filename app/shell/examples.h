// The example films that come with the installed program.
#pragma once

#include <filesystem>

namespace app {

// The folder next to the program's own. It doesn't exist if the program runs where it was built.
std::filesystem::path examples_folder();

// Copies them if the projects folder is still empty, so that the first start has something to show.
void copy_examples(const std::filesystem::path& examples, const std::filesystem::path& projects);

}  // namespace app
