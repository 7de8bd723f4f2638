#include "editor_sound/connection.h"

#include "system/tools.h"

namespace app {

namespace {

bool has_marker(const char* name) {
    const auto folder = app_data_dir();
    std::error_code error;
    return folder && std::filesystem::is_regular_file(*folder / name, error);
}

}  // namespace

bool has_voice_service_key() {
    return has_marker("elevenlabs.saved");
}

bool has_saved_backend_login() {
    return has_marker("mivex_api.saved");
}

bool sound_cloud_enabled() {
    const auto folder = app_data_dir();
    std::error_code error;
    return has_saved_backend_login() && !std::filesystem::exists(*folder / "sound_cloud.off", error);
}

}  // namespace app
