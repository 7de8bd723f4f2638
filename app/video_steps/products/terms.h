// Adds fashion brands and terms from videos to the dictionary.
#pragma once

#include "video_steps/learned.h"

namespace app {

// Returns how many entries were linked to the video, including existing ones.
VideoAnswer<size_t> extract_brand_terms(const AiClient& client, const std::string& job,
                                        const LearnedVideo& video);

}  // namespace app
