#include "stage_studio/export_folder.h"

#include "base/files.h"
#include "base/json/value.h"
#include "base/message.h"
#include "base/text/unicode.h"
#include "files/open_file.h"
#include "files/project_files.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

bool is_same_folder(const fs::path& a, const fs::path& b) {
    // Adds "/" to both, because a "/" at the end counts as a component.
    return (a / "").lexically_normal() == (b / "").lexically_normal();
}

ToolResult<fs::path> export_folder_setting_path() {
    const auto data = app_data_dir();
    if (!data) return fail(shape_error(data.error()));
    return *data / "stage-export-folder.json";
}

std::optional<fs::path> read_export_folder_setting(const fs::path& file) {
    const auto text = read_file(file);
    const auto json = text ? parse_json(*text) : fail(JsonFault{});
    const std::string* folder = json ? json->get<std::string>() : nullptr;
    if (!folder || !folder->starts_with('/')) return std::nullopt;
    return *folder;
}

ToolResult<void> write_export_folder_setting(const fs::path& file, const std::optional<fs::path>& folder) {
    if (folder && !is_utf8(folder->native())) {
        return fail(shape_error("path contains invalid UTF-8 characters"));
    }
    std::error_code error;
    fs::create_directories(file.parent_path(), error);
    if (error) return fail(shape_error(io_error_text(error)));
    const auto failed = [](std::error_code error) { return fail(shape_error(io_error_text(error))); };
    auto temporary = TemporaryFile::create(file.parent_path());
    if (!temporary) return failed(temporary.error());
    const JsonValue value = folder ? JsonValue(folder->native()) : JsonValue();
    if (auto written = temporary->write(json_text(value)); !written) return failed(written.error());
    if (auto moved = temporary->move_to(file, true); !moved) {
        return fail(shape_error(fill("failed to persist temporary file: {}", io_error_text(moved.error()))));
    }
    return {};
}

ToolResult<void> check_custom_export_folder(const fs::path& folder) {
    std::error_code error;
    if (fs::is_directory(folder, error) && is_same_folder(fs::canonical(folder, error), folder)) return {};
    return fail(shape_error("저장 폴더가 이동되었거나 연결이 끊겼습니다. 폴더를 다시 선택하세요."));
}

bool is_folder_writable(const fs::path& folder) {
    return TemporaryFile::create(folder).has_value();
}

ToolResult<ExportFolder> current_export_folder(const fs::path& projects) {
    if (auto custom = read_export_folder_setting(TRY(export_folder_setting_path())))
        return ExportFolder{*custom, true};
    return ExportFolder{TRY(stage_project_write_path(projects, "exports"))};
}

}  // namespace app
