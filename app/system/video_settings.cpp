#include "system/video_settings.h"

#include <mutex>

#include "base/json/file.h"
#include "base/message.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view file_name = "video_settings.json";

JsonValue::Object read_members(const fs::path& file) {
    const auto value = read_json_file_value(file);
    const auto* members = value ? value->get<JsonValue::Object>() : nullptr;
    return members ? *members : JsonValue::Object();
}

}  // namespace

JsonValue read_video_settings() {
    const auto folder = app_data_dir();
    return folder ? read_members(*folder / file_name) : JsonValue::Object();
}

Result<void, std::string> put_video_setting(std::string_view key, JsonValue value) {
    const fs::path file = TRY(make_app_data_dir()) / file_name;
    static std::mutex lock;  // two changes at once would otherwise undo one another
    const std::lock_guard guard(lock);
    JsonValue::Object members = read_members(file);
    members.insert_or_assign(key, std::move(value));
    const auto written = write_file(file, json_text(members, {.pretty = true}));
    return written ? written : fail(fill("{}: {}", file.native(), written.error()));
}

}  // namespace app
