// Names of channels and presenters, which knowledge never tells.
//
//     const HiddenNameFilter filter = compile_hidden_name_filter(TRY(load_hidden_names(database)));
//     text = scrub_hidden_names(filter, text);
#pragma once

#include <unordered_map>

#include "video_store/query.h"

namespace app {

// Those of 2 to 60 characters. `source`: "auto" for names that came with a video, "mcp" for the user's own.
VideoAnswer<void> add_hidden_names(Database& database, const std::vector<std::string>& names,
                                   const std::string& source);
// With the channels of all videos.
VideoAnswer<std::vector<std::string>> load_hidden_names(Database& database);

struct HiddenNameFilter {
    std::vector<std::string> names;  // the longest first
    // All are looked for at once, in small letters and without white space: by their first unit, with their
    // places among `names`.
    std::unordered_map<char16_t, std::vector<std::pair<std::u16string, size_t>>> folded;
};
HiddenNameFilter compile_hidden_name_filter(std::vector<std::string> names);

// Removes them with what belongs to them: brackets, a remark behind, a particle, the "x" of a collaboration.
std::string scrub_hidden_names(const HiddenNameFilter& filter, std::string_view text);

}  // namespace app
