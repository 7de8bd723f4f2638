// The library's dictionary of fashion brands and terms, and the videos in which they were heard.
#pragma once

#include <span>

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

// Returns only the letters and digits, in lower case. Names with the same key are treated as the same. A text
// without any has an empty key, which never matches an entry.
std::string comparison_key(std::string_view text);

// Returns each entry's names as "Korean / English / native", confirmed ones first. Prompts use them as hints.
VideoAnswer<std::vector<std::string>> load_dictionary_names(Database& database, int64_t limit);

// Returns the entry of `kind` ("brand" or "term") that has this name in any column or as an alias.
VideoAnswer<std::optional<int64_t>> find_dict_entry(Database& database, std::string_view kind,
                                                    std::span<const std::string> names);
// Adds a model's answer about a brand or term, or fills in what the existing entry lacks. Returns its ID.
VideoAnswer<int64_t> upsert_dict_entry(Database& database, const stage::JsonValue& answer, int64_t now);
// `said` lists the forms that were heard in the video.
VideoAnswer<void> upsert_video_term(Database& database, const std::string& job, int64_t entry,
                                    std::span<const std::string> said);
// Links an entry to another one, which its meaning mentions as `label`.
VideoAnswer<void> upsert_dict_link(Database& database, int64_t from, int64_t to, const std::string& label);

// Returns entries as objects, sorted by kind and name.
VideoAnswer<std::vector<stage::JsonValue>> list_dict_entries(Database& database);
// Returns the entries heard in a video, including `said`.
VideoAnswer<std::vector<stage::JsonValue>> load_job_dictionary_terms(Database& database,
                                                                     const std::string& job);

}  // namespace app
