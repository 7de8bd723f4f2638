// Names of channels and presenters, which knowledge never tells.
//
//     const HiddenNameFilter filter = compile_hidden_name_filter(TRY(load_hidden_names(database)));
//     text = scrub_hidden_names(filter, text);
#pragma once

#include <optional>
#include <unordered_map>

#include "video_store/query.h"

namespace app {

// Those of 2 to 60 characters. `source`: "auto" for names that came with a video, "mcp" for the user's own.
VideoAnswer<void> add_hidden_names(Database& database, const std::vector<std::string>& names,
                                   const std::string& source);
// With the channels of all videos.
VideoAnswer<std::vector<std::string>> load_hidden_names(Database& database);

struct HiddenNameFilter {
    struct Name {
        std::u16string letters;  // small ones, with a blank between its words
        bool is_everyday;        // also a word that everybody uses: a channel may be called "하루"
    };
    std::vector<std::string> names;           // the longest first
    std::vector<std::string> own_names = {};  // those that a model can be told never to say
    std::unordered_map<char16_t, std::vector<Name>> folded = {};  // by their first letter, the longest first
};
HiddenNameFilter compile_hidden_name_filter(std::vector<std::string> names);

// Where the first one begins, in bytes. It has to stand as a word of its own, perhaps with particles. One
// that is an everyday word counts only where the text speaks of a channel.
std::optional<size_t> find_hidden_name(const HiddenNameFilter& filter, std::string_view text);
// Removes them with what belongs to them: brackets, a remark behind, particles, the "x" of a collaboration.
std::string scrub_hidden_names(const HiddenNameFilter& filter, std::string_view text);

}  // namespace app
