// Learns from a video. The result depends on its kind: a recipe, product data, a skill for agents, or a
// template or blueprint of its motion. All kinds also get the same neutral facts.
#pragma once

#include "video_steps/chunks.h"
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
    stage::JsonValue record = stage::JsonValue::Object();  // what videos of its kind teach
    stage::JsonValue::Array terms = {};                    // from the dictionary; heard in this video

    std::string_view title() const;
    // Returns at least `least` seconds.
    double duration(double least) const;
};

// What videos of one kind teach. Searches, knowledge servers, exported datasets and the page show it.
struct LearnedRecord {
    std::string_view key;     // its member in the job's data
    std::string_view domain;  // the kind of videos
    AiStep question;
    std::string_view report;   // tells people what is being done
    std::string_view state;    // the same in short, for the job's row
    std::string_view failure;  // a note for people, which gets the reason
    AgentAnswer (*learn)(const AiClient& client, const AiStep& question, const LearnedVideo& video);
    // Adds short texts, by which searches find the record.
    void (*add_chunks)(VideoChunks& chunks, const stage::JsonValue& record);
};
extern const std::span<const LearnedRecord> learned_records;

// The functions of records that are described in motion.cpp.
AgentAnswer extract_shorts_motion_template(const AiClient& client, const AiStep& step,
                                           const LearnedVideo& video);
void add_motion_chunks(VideoChunks& chunks, const stage::JsonValue& motion);
AgentAnswer reverse_engineer_motion_blueprint(const AiClient& client, const AiStep& step,
                                              const LearnedVideo& video);
void add_cine_chunks(VideoChunks& chunks, const stage::JsonValue& analysis);

AgentAnswer build_video_dataset(const AiClient& client, const LearnedVideo& video);

// Returns the length in seconds, or 10 if the record has none.
double job_duration(const stage::JsonValue& job);

}  // namespace app
