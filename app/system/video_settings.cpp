/*
 * Joins the file's name to the data folder and leaves the rest to the functions for settings
 * files; reading never creates the folder.
 */
#include "system/video_settings.h"

#include "system/settings_file.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

constexpr std::string_view file_name = "video_settings.json";

}  // namespace

JsonValue read_video_settings() {
    const auto folder = app_data_dir();
    // Without a data folder, every choice counts as missing.
    return folder ? read_settings(*folder / file_name) : JsonValue::Object();
}

Result<void, std::string> put_video_setting(std::string_view key, JsonValue value) {
    return change_settings(TRY(make_app_data_dir()) / file_name, {{std::string(key), std::move(value)}});
}

}  // namespace app
