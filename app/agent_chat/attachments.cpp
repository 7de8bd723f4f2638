#include "agent_chat/attachments.h"

#include <algorithm>

#include "agent_chat/store.h"
#include "base/message.h"
#include "base/text/base64.h"
#include "command/page_requests.h"
#include "files/open_file.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::pair<std::string_view, std::string_view> kinds[] = {{"data:image/png", "png"},
                                                                   {"data:image/jpeg", "jpg"},
                                                                   {"data:image/webp", "webp"},
                                                                   {"data:image/gif", "gif"}};

// A number in the name separates pictures that arrive at the same moment.
FileResult<fs::path> keep_file(const fs::path& folder, std::string_view ending, std::string_view bytes) {
    TemporaryFile file = TRY(TemporaryFile::create(folder));
    TRY(file.write(bytes));
    const uint64_t time = unix_time_ms();
    fs::path path = folder / fill("{}.{}", time, ending);
    for (int count = 1;; ++count) {
        const auto moved = file.move_to(path);
        if (moved) return path;
        if (moved.error() != std::errc::file_exists) return fail(moved.error());
        path = folder / fill("{}-{}.{}", time, count, ending);
    }
}

}  // namespace

Result<std::string, std::string> keep_attachment(std::string_view data_url) {
    constexpr std::string_view marker = ";base64,";
    const size_t at = data_url.find(marker);
    if (at == data_url.npos) return fail(std::string("이미지 형식이 이상해요"));
    const auto* kind = std::ranges::find(kinds, data_url.substr(0, at),
                                         &std::pair<std::string_view, std::string_view>::first);
    if (kind == std::end(kinds)) return fail(std::string("PNG · JPG · WebP · GIF 이미지만 붙일 수 있어요"));
    const auto bytes = base64_bytes(data_url.substr(at + marker.size()));
    if (!bytes) return fail(fill("이미지를 읽지 못했어요: {}", bytes.error()));

    const auto path = keep_file(TRY(agent_workspace_dir()) / "attachments", kind->second, *bytes);
    if (!path) return fail(path.error().message());
    return path->native();
}

bool are_attachments(std::span<const std::string> images, const fs::path& workspace) {
    const fs::path folder = workspace / "attachments";
    // Compares part by part, so that doubled separators and "." don't matter and ".." leads nowhere.
    const auto parts = [](const fs::path& path) {
        std::vector<fs::path> parts(path.begin(), path.end());
        std::erase(parts, ".");
        return parts;
    };
    return std::ranges::all_of(images, [&](const fs::path& image) {
        const fs::path name = image.filename();
        return !name.empty() && name != "." && name != ".." && parts(image.parent_path()) == parts(folder);
    });
}

}  // namespace app
