#include "agent_chat/attachments.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>

#include "agent_chat/store.h"
#include "base/base64.h"
#include "base/message.h"
#include "command/page_requests.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

constexpr std::pair<std::string_view, std::string_view> kinds[] = {{"data:image/png", "png"},
                                                                   {"data:image/jpeg", "jpg"},
                                                                   {"data:image/webp", "webp"},
                                                                   {"data:image/gif", "gif"}};

std::string system_text() {
    return std::generic_category().message(errno);
}

Result<void, std::string> write_all(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = ::write(file, bytes.data(), bytes.size());
        if (written < 0 && errno != EINTR) return fail(system_text());
        bytes.remove_prefix(size_t(std::max<ssize_t>(written, 0)));
    }
    return {};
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

    const fs::path folder = TRY(agent_workspace_dir()) / "attachments";
    const uint64_t time = unix_time_ms();
    fs::path path = folder / fill("{}.{}", time, kind->second);
    int file = -1;
    for (int count = 1; (file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600)) < 0;
         ++count) {
        if (errno != EEXIST) return fail(system_text());
        path = folder / fill("{}-{}.{}", time, count, kind->second);
    }
    const auto written = write_all(file, *bytes);
    ::close(file);
    if (!written) return fail(written.error());
    return path.native();
}

bool are_attachments(std::span<const std::string> images, const fs::path& workspace) {
    const fs::path folder = workspace / "attachments";
    // Part by part: doubled separators and "." don't matter, and ".." leads nowhere.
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
