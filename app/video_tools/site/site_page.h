// Reads what the video site says about a video, from its page and by yt-dlp. Errors are texts for users.
#pragma once

#include "base/json/value.h"
#include "video_store/query.h"

namespace app {

// Returns whether its page calls the video a paid promotion, or nothing if the page couldn't be read.
std::optional<bool> read_paid_promotion(const std::string& video_id);

struct CommentsError {
    std::string text;
    bool is_lasting = false;  // the video's own, and not that of a missing program, network or model

    CommentsError(std::string text, bool is_lasting = false)
        : text(std::move(text)), is_lasting(is_lasting) {}
    operator std::string() const { return text; }
};
// Returns the numbers of views and likes, and the most popular comments. Takes minutes.
stage::Result<stage::JsonValue, CommentsError> fetch_video_comments(const std::filesystem::path& program,
                                                                    const std::string& address);

}  // namespace app
