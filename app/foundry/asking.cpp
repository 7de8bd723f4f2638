/*
 * Sends questions to a model and collects the pictures that go with them. ask_foundry_model needs
 * a key and a working folder before it can make a client, and stops at the first of these that
 * fails. foundry_job_images looks up a job's frame count and folder, and leaves the choice of
 * pictures to foundry_reference_images.
 */
#include "foundry/asking.h"

#include <algorithm>
#include <cmath>

#include "base/json/member.h"
#include "base/message.h"
#include "system/tools.h"
#include "video_store/jobs.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// Only videos have one.
static SceneAnswer<fs::path> working_folder(const FoundryJob& job) {
    // Takes the error in place of an exception. A job whose folder is missing is no failure: it
    // gets the app's data folder, as does work without a job.
    std::error_code error;
    if (job) {
        auto folder = video_job_dir(*job);
        if (folder && fs::is_directory(*folder, error)) return *std::move(folder);
    }
    return make_app_data_dir();
}

SceneAnswer<JsonValue> ask_foundry_model(App& app, const FoundryJob& job, const AskedStep& step,
                                         const AiRequest& request) {
    const AiClient client =
        TRY(new_ai_client(TRY(load_anthropic_api_key(app)), TRY(working_folder(job)), job.value_or("")));
    return ai_ask_json(ai_client_for_step(client, step.step, step.label), request);
}

std::vector<ReferenceImage> foundry_reference_images(const fs::path& folder, uint32_t frames) {
    std::vector<ReferenceImage> images;
    const auto add = [&](const fs::path& file, std::string label) {
        std::error_code error;
        if (fs::is_regular_file(file, error)) images.push_back({std::move(label), file});
    };
    for (int n = 1; n <= 4; ++n) {
        add(folder / fill("cine_sheets/cine_sheet_0{}.jpg", n), fill("10fps 4x3 모션 컨택트 시트 #{}", n));
    }
    // The kinds are never mixed: one contact sheet is enough to leave out the strips, and one
    // strip to leave out the single frames.
    if (!images.empty()) return images;
    for (int n = 1; n <= 4; ++n) {
        add(folder / fill("motion_strips/strip_0{}.jpg", n), fill("12fps 모션 필름 스트립 #{}", n));
    }
    if (!images.empty()) return images;
    const uint32_t count = std::min<uint32_t>(frames, 6);
    for (uint32_t k = 0; k < count; ++k) {
        // Takes the middle of each of `count` equal parts. For 60 frames these are 5, 15, 25, 35,
        // 45 and 55. File names count from 1, so frame 5 is 000006.jpg. With 0 frames the loop
        // does not run, and nothing is divided by 0.
        const auto frame = uint64_t(std::floor((k + 0.5) * frames / count));
        const std::string number = fill("{}", frame + 1);
        // The size is limited to 6 because the subtraction is unsigned and would wrap for a longer
        // number.
        add(folder / "frames" / (std::string(6 - std::min<size_t>(6, number.size()), '0') + number + ".jpg"),
            fill("{}초 프레임 화면", frame));
    }
    return images;
}

SceneAnswer<std::vector<ReferenceImage>> foundry_job_images(const FoundryJob& job) {
    if (!job) return std::vector<ReferenceImage>();
    Database database = TRY(open_main_db());
    const JsonValue record = TRY(load_video_job(database, *job)).value_or(JsonValue());
    // A negative count would turn into a huge one in the cast to uint32_t below.
    const int64_t frames = std::max<int64_t>(0, whole_at(record, {"frame_count"}));
    return foundry_reference_images(TRY(working_folder(job)), uint32_t(frames));
}

}  // namespace app
