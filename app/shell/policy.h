// Limits what pages may load and run.
#pragma once

#include <span>
#include <string>

namespace app {

// Returns the header "Content-Security-Policy" for a page with these script hashes.
std::string content_policy(std::span<const std::string> script_hashes);

}  // namespace app
