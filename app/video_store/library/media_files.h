// Media files that an analysis leaves in its job's folder. They take most of the library's space, and can be
// deleted once everything was learned.
#pragma once

#include <filesystem>
#include <set>

#include "base/json/record.h"
#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

struct CleanupFile {
    std::filesystem::path path;
    uint64_t size = 0;
    enum Kind : uint8_t { Video, Audio, Frames } kind = Video;
};
// Leaves out stills that the record names, and films that a project of the timeline uses.
std::vector<CleanupFile> list_job_cleanup_files(const std::filesystem::path& folder,
                                                const stage::JsonValue& record);
// Returns names such as "000013.jpg". The first still is always included, since the library shows it.
std::set<std::string> kept_frame_names(const stage::JsonValue& record);
// Returns the files that were deleted.
std::vector<CleanupFile> remove_files(const std::vector<CleanupFile>& files);

struct CleanupSummary {
    uint64_t jobs = 0, files = 0;
    uint64_t bytes = 0, video = 0, audio = 0, frames = 0;  // bytes

    void add_job(const std::vector<CleanupFile>& files);
    bool operator==(const CleanupSummary&) const = default;
};
constexpr auto json_record(CleanupSummary*) {
    using S = CleanupSummary;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "CleanupSummary", json_member<&S::jobs>("jobs", Required), json_member<&S::files>("files", Required),
        json_member<&S::bytes>("bytes", Required), json_member<&S::video>("video", Required),
        json_member<&S::audio>("audio", Required), json_member<&S::frames>("frames", Required));
}

}  // namespace app
