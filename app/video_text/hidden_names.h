// Removes the names of channels and presenters, which must never appear in knowledge.
//
//     const HiddenNameFilter filter = compile_hidden_name_filter(TRY(load_hidden_names(database)));
//     text = scrub_hidden_names(filter, text);
#pragma once

#include <optional>
#include <unordered_map>

#include "video_store/query.h"

namespace app {

// Adds names with 2 to 60 characters. `source` is "auto" for names that came with a video, and "mcp" for
// those that the user added.
VideoAnswer<void> add_hidden_names(Database& database, const std::vector<std::string>& names,
                                   const std::string& source);
// Includes the channels of all videos.
VideoAnswer<std::vector<std::string>> load_hidden_names(Database& database);

struct HiddenNameFilter {
    struct Name {
        std::u16string letters;  // in lower case, with blanks between words
        bool is_everyday;        // the name is also an everyday word, such as "하루"
    };
    std::vector<std::string> names;           // longest first
    std::vector<std::string> own_names = {};  // names that a model can be told never to mention
    std::unordered_map<char16_t, std::vector<Name>> folded = {};  // by their first letter; longest first
};
HiddenNameFilter compile_hidden_name_filter(std::vector<std::string> names);

// Returns the first name, which is a part of `text`. It must be a separate word, perhaps with particles. An
// everyday word only counts if the text is about a channel.
std::optional<std::string_view> find_hidden_name(const HiddenNameFilter& filter, std::string_view text);
// Removes the names and what belongs to them: brackets, a remark after them, particles, and the "x" of a
// collaboration.
std::string scrub_hidden_names(const HiddenNameFilter& filter, std::string_view text);

}  // namespace app
