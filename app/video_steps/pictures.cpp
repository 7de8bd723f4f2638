/*
 * Spreads a limited number of pictures evenly over a job's stills and leaves out those without a
 * file. The overload for a job reads the folder and the number of stills from its record and
 * passes them on.
 */
#include "video_steps/pictures.h"

#include <algorithm>

#include "base/json/member.h"
#include "base/message.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

std::vector<ReferenceImage> pick_even_frames(const fs::path& frames, uint64_t count, uint64_t most,
                                             std::string_view label) {
    std::vector<ReferenceImage> pictures;
    // Zero stills or a limit of zero end the loop before it divides by this.
    const uint64_t wanted = std::min(count, most);
    for (uint64_t i = 0; i < wanted; ++i) {
        // Takes the middle of each equal part: 10 stills and a limit of 4 give seconds 1, 3, 6 and
        // 8.
        const auto second = uint64_t((double(i) + 0.5) * double(count) / double(wanted));
        const fs::path file = frame_file_path(frames, second);
        std::error_code error;
        if (fs::is_regular_file(file, error)) pictures.push_back({fill(label, second), file});
    }
    return pictures;
}

std::vector<ReferenceImage> pick_even_frames(const JsonValue& job, uint64_t most, std::string_view label) {
    const auto* count = json_at<uint64_t>(job, {"frame_count"});
    return pick_even_frames(fs::path(text_at(job, {"frames_dir"})), count ? *count : 0, most, label);
}

}  // namespace app
