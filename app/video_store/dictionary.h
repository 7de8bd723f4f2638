// The library's one dictionary: fashion brands and terms, with the videos in which they were heard.
#pragma once

#include <span>

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

// Letters and digits alone, in lower case: names with the same key are the same name. Empty for a text that
// has none; an empty key never finds an entry.
std::string comparison_key(std::string_view text);

// Each entry's names as "Korean / English / native", confirmed ones first: hints for prompts.
VideoAnswer<std::vector<std::string>> load_dictionary_names(Database& database, int64_t limit);

// The entry of `kind` ("brand" or "term") that has one of the names in any column or alias.
VideoAnswer<std::optional<int64_t>> find_dict_entry(Database& database, std::string_view kind,
                                                    std::span<const std::string> names);
// Adds what a model answered about a brand or term, or fills the gaps of the entry that is there. Its id.
VideoAnswer<int64_t> upsert_dict_entry(Database& database, const stage::JsonValue& answer, int64_t now);
// `said`: the forms that were heard in the video.
VideoAnswer<void> upsert_video_term(Database& database, const std::string& job, int64_t entry,
                                    std::span<const std::string> said);
// From an entry to one that its meaning names as `label`.
VideoAnswer<void> upsert_dict_link(Database& database, int64_t from, int64_t to, const std::string& label);

// Entries as objects, by kind and name.
VideoAnswer<std::vector<stage::JsonValue>> list_dict_entries(Database& database);
// Those heard in a video, with `said`.
VideoAnswer<std::vector<stage::JsonValue>> load_job_dictionary_terms(Database& database,
                                                                     const std::string& job);

}  // namespace app
