#include "stage_mcp/default_font.h"

#include "files/project_files.h"
#include "stage_session/errors.h"
#include "system/embedded.h"

EMBEDDED_FILE(default_font, "public/variable/PretendardVariable.ttf")
EMBEDDED_FILE(default_font_license, "LICENSE.txt")

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

Result<void, std::string> write_new(const fs::path& folder, const fs::path& target, std::string_view bytes) {
    auto file = TemporaryFile::create(folder);
    if (!file) return fail(io_error_text(file.error()));
    if (auto written = file->write(bytes); !written) return fail(io_error_text(written.error()));
    auto moved = file->move_to(target);
    // Another call may have been faster.
    if (moved || is_there(target)) return {};
    return fail("failed to persist temporary file: " + io_error_text(moved.error()));
}

Result<void, std::string> install(const fs::path& folder, const std::string& name, std::string_view bytes) {
    const fs::path target = folder / name;
    std::error_code error;
    if (!fs::exists(target, error)) TRY(write_new(folder, target, bytes));
    auto file = open_project_file_nofollow(target);
    if (!file) return fail(file.error().text());
    if (!*file) return fail(std::string("기본 글꼴 파일을 찾을 수 없습니다"));
    bool is_same = true;
    auto read = read_pieces(**file, [&](std::string_view piece) {
        is_same = is_same && bytes.starts_with(piece);
        bytes.remove_prefix(std::min(bytes.size(), piece.size()));
    });
    if (!read) return fail(io_error_text(read.error()));
    if (!is_same || !bytes.empty()) return fail("fonts/" + name + "에 다른 파일이 있습니다");
    return {};
}

}  // namespace

Result<std::string, std::string> install_default_font(const fs::path& projects) {
    auto folder = stage_project_write_path(projects, "fonts");
    if (!folder) return fail(folder.error().text());
    TRY(install(*folder, "Pretendard-LICENSE.txt", embedded::default_font_license()));
    TRY(install(*folder, "PretendardVariable.ttf", embedded::default_font()));
    return std::string("fonts/PretendardVariable.ttf");
}

ToolResult<void> bring_font(const StageSession& session, Request& batch) {
    const auto is_text = [](const Command& command) {
        const auto* layer = std::get_if<command::AddLayer>(&command);
        return layer && std::holds_alternative<layer_kind::Text>(layer->kind);
    };
    const auto is_font = [](const Command& command) {
        return std::holds_alternative<command::AddFont>(command);
    };
    const auto text = std::ranges::find_if(batch.commands, is_text);
    if (text == batch.commands.end() || std::any_of(batch.commands.begin(), text, is_font)) return {};
    if (!session.snapshot()->document().fonts.empty()) return {};
    const auto font = install_default_font(session.projects());
    if (!font) return fail(shape_error(font.error()));
    batch.before.push_back(command::AddFont{std::string(default_font_family), *font});
    return {};
}

}  // namespace app
