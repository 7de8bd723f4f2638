// What was learned of the library's videos, for people and for other programs.
#pragma once

#include <filesystem>

#include "video_jobs/context.h"

namespace app {

VideoAnswer<std::filesystem::path> dataset_folder();
// A new file there, with a line of JSON for each video with facts.
VideoAnswer<std::filesystem::path> export_video_datasets();

// What knowledge will hold of one video, and what in it shouldn't be told.
struct FinalPreview {
    uint64_t bytes = 0, chunks = 0;
    stage::JsonValue dataset;
    std::vector<std::string> dropped;
    bool polished = false;
    std::string title;
    std::vector<std::string> warnings;
};
constexpr auto json_record(FinalPreview*) {
    using P = FinalPreview;
    using stage::json_member, stage::Required;
    return stage::json_members(
        "FinalPreview", json_member<&P::bytes>("bytes", Required),
        json_member<&P::chunks>("chunks", Required), json_member<&P::dataset>("dataset", Required),
        json_member<&P::dropped>("dropped", Required), json_member<&P::polished>("polished", Required),
        json_member<&P::title>("title", Required), json_member<&P::warnings>("warnings", Required));
}
VideoAnswer<FinalPreview> preview_final_dataset(const std::string& id);

}  // namespace app
