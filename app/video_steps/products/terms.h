// The dictionary of fashion brands and terms grows by what videos name.
#pragma once

#include "video_steps/learned.h"

namespace app {

// How many entries the video was linked with, new ones and known ones.
VideoAnswer<size_t> extract_brand_terms(const AiClient& client, const std::string& job,
                                        const LearnedVideo& video);

}  // namespace app
