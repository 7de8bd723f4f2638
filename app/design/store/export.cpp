/*
 * Saves bytes made by a page under a path that the user picks in a dialog. Name, size and content
 * are checked before the dialog opens, so the user isn't asked about data that would be refused
 * anyway. The chosen path must then fit the format found by that first check, and the bytes reach
 * it through a temporary file.
 */
#include "design/store/export.h"

#include <algorithm>

#include "base/message.h"
#include "base/text/ascii.h"
#include "design/store/asset_kind.h"
#include "design/store/names.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Treats "jpeg" like "jpg".
std::string_view plain(std::string_view extension) {
    return extension == "jpeg" ? "jpg" : extension;
}

// Formats that are recognised by their first bytes alone.
constexpr std::pair<std::string_view, std::string_view> marks[] = {
    {"webm", "\x1a\x45\xdf\xa3"}, {"pdf", "%PDF-"}, {"zip", "PK\3\4"}, {"lottie", "PK\3\4"}};
// Formats left to sniff_asset, in the spelling that plain() gives.
constexpr std::string_view media[] = {"png", "jpg", "gif", "svg", "mp4", "webp"};

// The bytes must fit the extension, which has to be in lower case. "jpeg" isn't in `media` itself
// but is looked up and compared as "jpg". An unknown extension is refused whatever the bytes are.
bool is_format(std::string_view extension, std::string_view bytes) {
    if (extension == "json") {
        const auto tree = scan_json(bytes);
        // The top value must be an object; a list or a number isn't accepted as an export.
        return tree && (*tree)[0].kind == JsonKind::Object;
    }
    for (const auto& [name, mark] : marks) {
        if (name == extension) return bytes.starts_with(mark);
    }
    if (std::ranges::find(media, plain(extension)) == std::end(media)) return false;
    const auto sniffed = sniff_asset(bytes);
    return sniffed && extension_of(sniffed->kind) == plain(extension);
}

DesignResult<std::string> check_export(std::string_view name, std::string_view bytes) {
    // The last dot counts: "a.b.PNG" has the name "a.b" and gives the extension "png".
    const size_t dot = name.rfind('.');
    if (dot == name.npos) return fail(DesignError("invalid_name", "파일 확장자가 필요합니다."));
    TRY(check_design_name(name.substr(0, dot)));
    if (bytes.empty() || bytes.size() > max_export_bytes) return fail(export_size_error());
    std::string extension = ascii_lower(name.substr(dot + 1));
    if (is_format(extension, bytes)) return extension;
    return fail(DesignError("bad_format", "내보낸 데이터와 파일 형식이 일치하지 않습니다."));
}

DesignResult<fs::path> check_place(fs::path path, const std::string& extension) {
    if (path.empty()) return fail(DesignError("bad_path", "로컬 저장 위치를 선택하세요."));
    const fs::path name = path.filename();
    if (!path.is_absolute() || name.empty() || name == "." || name == "..") {
        return fail(DesignError("bad_path", "저장할 파일을 선택하세요."));
    }
    // "poster" becomes "poster.png". An ending that the user typed is kept and tested below.
    if (!path.has_extension()) path += "." + extension;
    const std::string chosen = ascii_lower(path.extension().native()).substr(1);
    // Compares without regard to case or to "jpeg" and "jpg", but returns the path as the user
    // spelled it.
    if (plain(chosen) == plain(extension)) return path;
    return fail(DesignError("bad_format", fill("확장자는 .{}이어야 합니다.", extension)));
}

// Gives the file the usual permissions, as any file that the user saves.
FileResult<void> write_export(const fs::path& path, std::string_view bytes, bool replace) {
    // Made in the target's own folder, so that the final move stays on one disk and no
    // half-written file ever has the chosen name.
    TemporaryFile file = TRY(TemporaryFile::create(path.parent_path(), ".tmp-"));
    TRY(file.write(bytes));
    // Must come before the move; after a crash the name could otherwise stand for a file whose
    // bytes never reached the disk.
    TRY(file.sync());
    TRY(file.move_to(path, replace));
    sync_folder(path.parent_path());
    return {};
}

}  // namespace

DesignError export_size_error() {
    return {"bad_size", "내보낼 파일이 비어 있거나 1GB보다 큽니다."};
}

DesignResult<bool> save_export(Platform& platform, const std::string& window, const std::string& name,
                               std::string_view bytes, const ExportDialog& dialog) {
    const std::string extension = TRY(check_export(name, bytes));
    const auto chosen = platform.ask_for_files({.title = dialog.title,
                                                .filters = {{extension, {extension}}},
                                                .name = name,
                                                .folder = dialog.folder,
                                                .kind = FileQuestion::Save,
                                                .window = window});
    // No path means that the user cancelled, which isn't an error.
    if (chosen.empty()) return false;
    const fs::path path = TRY(check_place(chosen[0], extension));
    // The dialog has asked before replacing the chosen file, but not about a name that only got its ending
    // here.
    const auto written = write_export(path, bytes, path == chosen[0]);
    if (written) return true;
    // Only a name completed by check_place is moved without replacing, so this is the case where
    // the user must choose again.
    if (written.error() != std::errc::file_exists) return fail(DesignError(written.error()));
    return fail(DesignError("exists", "같은 이름의 파일이 있습니다. 다른 이름을 선택하세요."));
}

}  // namespace app
