// Finds things in texts that must not leave this computer.
#pragma once

#include "base/json/record.h"
#include "base/json/value.h"
#include "video_text/hidden_names.h"

namespace app {

struct DatasetLeak {
    std::string kind;  // what it reveals, for people
    std::string path;
    std::string before, words, after;  // an excerpt
    bool operator==(const DatasetLeak&) const = default;
};
constexpr auto json_record(DatasetLeak*) {
    using stage::json_member, stage::Required;
    return stage::json_members("DatasetLeak", json_member<&DatasetLeak::kind>("kind", Required),
                               json_member<&DatasetLeak::path>("path", Required),
                               json_member<&DatasetLeak::before>("before", Required),
                               json_member<&DatasetLeak::words>("words", Required),
                               json_member<&DatasetLeak::after>("after", Required));
}
// Returns a text of `document` for each mention of the videos' site, a broadcast or a hidden name. There are
// at most 60, and the same words are reported once.
std::vector<DatasetLeak> find_dataset_leaks(const stage::JsonValue& document,
                                            const HiddenNameFilter& hidden_names);

}  // namespace app
