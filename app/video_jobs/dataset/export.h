// Exports what was learned from the library's videos, for people and other programs.
#pragma once

#include <filesystem>

#include "video_jobs/context.h"
#include "video_text/leaks.h"

namespace app {

VideoAnswer<std::filesystem::path> dataset_folder();
// Writes a new file into that folder, with a line of JSON for each video that has facts.
VideoAnswer<std::filesystem::path> export_video_datasets();

// Shows the knowledge about a video as it will be published, and what should not be in it.
struct FinalPreview {
    uint64_t bytes = 0, chunks = 0;
    stage::JsonValue dataset;
    std::vector<std::string> dropped;
    bool polished = false;
    std::string title;
    std::vector<DatasetLeak> warnings;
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
