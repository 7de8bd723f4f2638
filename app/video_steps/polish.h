// Separates what is really knowledge about a video from what was only said.
#pragma once

#include <span>

#include "video_steps/step.h"
#include "video_store/transcript.h"

namespace app {

struct PolishedDataset {
    std::string title, summary, category;
    stage::JsonValue::Array dropped;  // numbers of facts that aren't worth keeping
};
// `dataset` contains the neutral facts. The answer may mention people and channels.
VideoAnswer<PolishedDataset> polish_dataset(const AiClient& client, std::string_view domain,
                                            const stage::JsonValue& dataset);

// Lines that teach nothing, including the first and the last, and the reason.
struct SkipRange {
    uint64_t from = 0, to = 0;
    std::string why;
    auto operator<=>(const SkipRange&) const = default;
};
VideoAnswer<std::vector<SkipRange>> find_useless_lines(const AiClient& client, std::string_view category,
                                                       std::span<const TranscriptLine> lines);

}  // namespace app
