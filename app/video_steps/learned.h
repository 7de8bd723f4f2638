// Learns from a video. The result depends on its kind: a recipe, product data, a skill for agents, or a
// template or blueprint of its motion. All kinds also get the same neutral facts.
#pragma once

#include "video_steps/step.h"
#include "video_store/transcript.h"

namespace app {

// Everything known about the video so far.
struct LearnedVideo {
    stage::JsonValue job;               // the job's record
    std::vector<TranscriptLine> lines;  // with corrections
    std::string domain;
    std::vector<std::string> tags = {};                    // the user's tags
    stage::JsonValue frame_scan = {};                      // descriptions of the pictures
    stage::JsonValue record = stage::JsonValue::Object();  // the result of a function below, or products
    stage::JsonValue::Array terms = {};                    // from the dictionary; heard in this video

    std::string_view title() const;
    // Returns at least `least` seconds.
    double duration(double least) const;
};

AgentAnswer extract_recipe(const AiClient& client, const LearnedVideo& video);
AgentAnswer extract_product_specs(const AiClient& client, const LearnedVideo& video);
AgentAnswer distill_agent_skill(const AiClient& client, const LearnedVideo& video);
AgentAnswer extract_shorts_motion_template(const AiClient& client, const LearnedVideo& video);
AgentAnswer reverse_engineer_motion_blueprint(const AiClient& client, const LearnedVideo& video);
AgentAnswer build_video_dataset(const AiClient& client, const LearnedVideo& video);

// Returns the length in seconds, or 10 if the record has none.
double job_duration(const stage::JsonValue& job);

}  // namespace app
