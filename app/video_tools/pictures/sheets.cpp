/*
 * Plans short stretches spread evenly over a film and has ffmpeg turn each into one picture made
 * of tiles. `build_sheets` takes the times from `plan_sheets`, makes the sheets one after another
 * and leaves out those that fail. If none succeeds, it lists the files of an earlier run instead.
 */
#include "video_tools/pictures/sheets.h"

#include "base/message.h"
#include "system/run_tool.h"
#include "video_tools/split.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// 12 tiles at 10 fps last 1.2 seconds, so `filter`, `seconds`, `fps`, `grid` and the texts have to
// be changed together.
const SheetKind cine_sheets = {
    .folder = "cine_sheets",
    .file = "cine_sheet_{}.jpg",
    .seconds = 1.2,
    .read_seconds = "1.25",
    .filter = "fps=10,scale=340:-2,tile=4x3:padding=6:margin=6",
    .run = "10fps 4x3 모션 전문가 컨택트 시트 추출",
    .label = "모션 컨택트 시트 #{} ({}s ~ {}s · 10fps 4x3 연속 12프레임 궤적)",
    .kept = "보존된 10fps 모션 컨택트 시트 #{}",
    .more_from = {4, 9},
    .counts = {2, 3, 5},
    .fps = 10,
    .grid = "4x3",
};

// 8 tiles at 12 fps last about 0.67 seconds.
const SheetKind motion_strips = {
    .folder = "motion_strips",
    .file = "strip_{}.jpg",
    .seconds = 0.68,
    .read_seconds = "0.72",
    .filter = "fps=12,scale=320:-2,tile=4x2:padding=6:margin=6",
    .run = "12fps 모션 필름 스트립 추출",
    .label = "구간 #{} ({}s ~ {}s · 12fps 4x2 연속 8프레임)",
    .kept = "보존된 12fps 모션 스트립 #{}",
    .more_from = {4, 8},
    .counts = {2, 3, 4},
    .fps = 12,
    .grid = "4x2",
};

namespace {

fs::path sheet_file(const SheetKind& kind, const fs::path& folder, int number) {
    return folder / fill(kind.file, fill("0{}", number));
}

// After the end of a film, ffmpeg writes nothing and reports success, so an old sheet must be removed first.
bool make_sheet(const SheetKind& kind, const fs::path& film, double start, const fs::path& to) {
    auto command = film_command(film, {"-y", "-ss", fixed_number(start, 2), "-t", kind.read_seconds});
    if (!command) return false;
    const fs::path made = to.parent_path() / "new.jpg";
    std::error_code error;
    fs::remove(made, error);
    command->add({"-vf", kind.filter, "-frames:v", "1", "-q:v", "3", made.native()});
    if (!run_tool_capture(*std::move(command), kind.run)) return false;
    // Fails if ffmpeg wrote nothing, and then the sheet from an earlier run stays as it was.
    fs::rename(made, to, error);
    return !error;
}

// The real times aren't stored with the files, so sheet 2 is given as 1 to 2 seconds.
std::vector<MotionSheet> find_kept_sheets(const SheetKind& kind, const fs::path& folder) {
    std::vector<MotionSheet> sheets;
    for (int number = 1; number <= kind.counts[2]; ++number) {
        const fs::path file = sheet_file(kind, folder, number);
        std::error_code error;
        if (fs::is_regular_file(file, error))
            sheets.push_back({fill(kind.kept, number), number - 1.0, double(number), file});
    }
    return sheets;
}

}  // namespace

// The first sheet starts at 0 and the last ends with the film. For 5 seconds there are 3
// `cine_sheets`, whose starts spread over 5 - 1.2 = 3.8 seconds: 0, 1.9 and 3.8. The counts must
// be at least 2, because the distance is divided by one less.
std::vector<SheetTime> plan_sheets(const SheetKind& kind, double duration) {
    const double span = duration >= 1.5 ? duration : 1.5;
    const int count = kind.counts[span < kind.more_from[0] ? 0 : span < kind.more_from[1] ? 1 : 2];
    const double reach = span - kind.seconds;
    std::vector<SheetTime> times;
    for (int i = 0; i < count; ++i) {
        const double start = std::min(reach * i / (count - 1), reach);
        times.push_back({start, std::min(start + kind.seconds, span)});
    }
    return times;
}

std::vector<MotionSheet> build_sheets(const SheetKind& kind, const fs::path& job, double duration) {
    if (!job.is_absolute()) return {};
    const fs::path folder = job / kind.folder;
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    std::vector<MotionSheet> sheets;
    if (const auto film = find_job_video_file(job)) {
        int number = 0;
        for (const auto& [start, end] : plan_sheets(kind, duration)) {
            // The number grows even if a sheet fails, so a file name keeps its position in the
            // plan.
            const fs::path file = sheet_file(kind, folder, ++number);
            if (!make_sheet(kind, *film, start, file)) continue;
            const std::string label = fill(kind.label, number, fixed_number(start, 2), fixed_number(end, 2));
            sheets.push_back({label, start, end, file});
        }
    }
    return sheets.empty() ? find_kept_sheets(kind, folder) : sheets;
}

}  // namespace app
