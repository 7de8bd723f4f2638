// What a video teaches, by what it is about: a recipe, the data of products, a skill for agents, a template
// or a blueprint of its motion; and for all of them the same neutral facts.
#pragma once

#include "video_steps/step.h"
#include "video_store/transcript.h"

namespace app {

// What is known of a video so far.
struct LearnedVideo {
    stage::JsonValue job;               // its record
    std::vector<TranscriptLine> lines;  // corrected
    std::string domain;
    std::vector<std::string> tags = {};                    // the user's
    stage::JsonValue frame_scan = {};                      // what each picture shows
    stage::JsonValue record = stage::JsonValue::Object();  // one of those below, or products
    stage::JsonValue::Array terms = {};                    // of the dictionary, heard here

    std::string_view title() const;
    // At least `least` seconds.
    double duration(double least) const;
};

AgentAnswer extract_recipe(const AiClient& client, const LearnedVideo& video);
AgentAnswer extract_product_specs(const AiClient& client, const LearnedVideo& video);
AgentAnswer distill_agent_skill(const AiClient& client, const LearnedVideo& video);
AgentAnswer extract_shorts_motion_template(const AiClient& client, const LearnedVideo& video);
AgentAnswer reverse_engineer_motion_blueprint(const AiClient& client, const LearnedVideo& video);
AgentAnswer build_video_dataset(const AiClient& client, const LearnedVideo& video);

// Seconds of a job's record; 10 where it says nothing.
double job_duration(const stage::JsonValue& job);

}  // namespace app
