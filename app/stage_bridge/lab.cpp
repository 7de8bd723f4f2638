// Additional commands for the page that measures the viewer: a film for tests, single frames, and a place for
// its reports.
#include <atomic>

#include "base/files.h"
#include "base/message.h"
#include "command/page_requests.h"
#include "files/open_file.h"
#include "stage_bridge/bridge.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

struct LabFrame {
    uint64_t bytes = 0;
    std::optional<uint32_t> height, width;  // from the PNG's header
};
constexpr auto json_record(LabFrame*) {
    return json_members("LabFrame", json_member<&LabFrame::bytes>("bytes", Always),
                        json_member<&LabFrame::height>("height", Always),
                        json_member<&LabFrame::width>("width", Always));
}

using Done = Result<void, std::string>;
const std::string asset_folder = "stage2-lab-assets", demo_name = "stage2-lab-demo.stage.json";

// A folder that already exists is not an error, so the commands can be repeated.
Done make_folder(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(io_error_text(error));
    return {};
}

// Chooses a different name for each file, even if they come from several folders.
std::string free_name(const fs::path& source, std::map<std::string, fs::path>& taken) {
    std::string name = source.filename();
    // The same source gets its earlier name again. For a/x.png and b/x.png the names are "x.png"
    // and "x 2.png", and a third would be "x 3.png", as the number is added to the original stem.
    // `contains` has to come first, because `[]` would insert an empty entry.
    for (int number = 2; taken.contains(name) && taken[name] != source; ++number) {
        name = fill("{} {}{}", source.stem().native(), number, source.extension().native());
    }
    taken[name] = source;
    return name;
}

Done copy_asset(const fs::path& source, const fs::path& target) {
    const auto bytes = read_file(source);
    if (!bytes) return fail(fill("{}: {}", source.native(), bytes.error()));
    // Compares contents, so a copy that was changed without changing its size is still replaced. A
    // target that can't be read, such as one that doesn't exist yet, counts as different and is
    // written.
    if (read_file(target) == *bytes) return {};
    const auto written = write_file(target, *bytes);
    if (!written) return fail(fill("{}: {}", source.native(), written.error()));
    return {};
}

// Also changes the paths in the document to the copies.
Done copy_assets(JsonValue::Object& document, const fs::path& fixtures, const fs::path& projects) {
    // Shared by both lists, because fonts and media end up in the same folder and must not
    // overwrite each other.
    std::map<std::string, fs::path> taken;
    for (const char* list : {"fonts", "media"}) {
        JsonValue* value = document.get(list);
        auto* entries = value ? value->get<JsonValue::Array>() : nullptr;
        if (!entries) continue;
        for (JsonValue& entry : *entries) {
            auto* members = entry.get<JsonValue::Object>();
            JsonValue* path = members ? members->get("path") : nullptr;
            auto* text = path ? path->get<std::string>() : nullptr;
            // Entries without a text path are left as they are.
            if (!text) continue;
            // Normalizing makes different spellings of a path, such as "a/../x.png" and "x.png",
            // count as one source.
            const fs::path source = (fixtures / *text).lexically_normal();
            // Happens for an empty path or one that ends in a slash, which names a folder.
            if (!source.has_filename()) return fail(fill("{}: 파일 이름이 없다", *text));
            const std::string name = free_name(source, taken);
            // The entry is changed only after its file was copied. The new path is relative to the
            // folder in which the document is written.
            TRY(copy_asset(source, projects / asset_folder / name));
            *text = asset_folder + "/" + name;
        }
    }
    return {};
}

// Copies the test film and its assets into the projects folder and returns only the film's file
// name. Running it again restores files that were changed.
Answer<std::string> stage_lab_demo(Caller&) {
    const fs::path fixtures = STAGE_FIXTURES;
    const auto text = read_file(fixtures / "demo.stage.json");
    if (!text) return fail(Refusal(fill("시험 장면이 없다(소스 트리에서만 쓸 수 있다): {}", text.error())));
    auto document = parse_json(*text);
    if (!document) return fail(Refusal(document.error().message));
    const fs::path projects = TRY(app_data_dir()) / "stage-projects";
    TRY(make_folder(projects / asset_folder));
    if (auto* members = document->get<JsonValue::Object>()) TRY(copy_assets(*members, fixtures, projects));
    // Written last, so that a failed copy doesn't leave a new document that refers to missing
    // files.
    TRY(write_file(projects / demo_name, json_text(*document, {.pretty = true})));
    return demo_name;
}

Answer<LabFrame> stage_lab_png(Caller& caller, int64_t frame, double scale, bool final_quality) {
    const std::string png = TRY(stage_request_frame(caller.app, FrameAt{frame}, final_quality, scale));
    // Reads a big-endian number, or nothing if the data is too short. The bytes 00 00 07 80 give
    // 1920. The cast keeps bytes above 127 from becoming negative.
    const auto number = [&](size_t at) -> std::optional<uint32_t> {
        if (png.size() < at + 4) return std::nullopt;
        uint32_t value = 0;
        for (size_t i = 0; i < 4; ++i) value = value << 8 | uint8_t(png[at + i]);
        return value;
    };
    // In a PNG, the width is at byte 16 and the height at byte 20. The height comes first here
    // because that is the order of the members.
    return LabFrame{png.size(), number(20), number(16)};
}

Answer<std::string> stage_lab_report(Caller&, const JsonValue& report) {
    // Keeps apart reports written in the same millisecond. It restarts at 0 with the program, so
    // the time in the name is needed as well.
    static std::atomic<uint64_t> reports = 0;
    const fs::path folder = TRY(app_data_dir()) / "stage2-lab";
    TRY(make_folder(folder));
    const fs::path file = folder / fill("report-{}-{}.json", unix_time_ms(), reports++);
    TRY(write_file(file, json_text(report, {.pretty = true})));
    return file.string();
}

// The names after each function are the JSON names of its arguments, in the order of its
// parameters without the caller. They must be changed together with the parameters.
constexpr CommandRow rows[] = {
    row<stage_lab_demo>("stage_lab_demo"),
    row<stage_lab_png, "frame", "scale", "finalQuality">("stage_lab_png"),
    row<stage_lab_report, "report">("stage_lab_report"),
};

}  // namespace

const std::span<const CommandRow> stage_lab_commands = rows;

}  // namespace app
