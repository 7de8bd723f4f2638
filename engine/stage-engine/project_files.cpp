/*
 * Turns a path written in a document into the identity of a real file inside the project's folder.
 * The text is checked before the disk is touched; then links are followed and the real path is
 * compared with the real folder. The second entry point does the same and puts refusals into error
 * messages.
 */
#include "stage-engine/project_files.h"

#include <algorithm>
#include <array>

#include "base/message.h"

namespace stage {
namespace {

namespace fs = std::filesystem;

// In the order of FileRefusal.
constexpr std::array<std::string_view, 5> refusal_texts = {
    "비었거나 허용하지 않는 글자가 있다",
    "프로젝트 폴더 밖을 가리킨다",
    "파일이 없다",
    "링크가 프로젝트 폴더 밖을 가리킨다",
    "파일이 아니다",
};

// Compares whole path components, so /a/bc isn't in /a/b. Both paths must be canonical.
bool lies_in(const fs::path& folder, const fs::path& file) {
    return std::ranges::mismatch(folder, file).in1 == folder.end();
}

}  // namespace

std::string_view file_refusal_text(FileRefusal refusal) {
    return refusal_texts[size_t(refusal)];
}

Result<FileIdentity, FileRefusal> resolve_project_file(const fs::path& folder, std::string_view path) {
    if (path.empty() || path.find('\\') != path.npos || path.find('\0') != path.npos) {
        return fail(FileRefusal::BadText);
    }
    const fs::path relative(path);
    // An absolute path would replace the root when joined to it. Any ".." is refused, even in
    // "a/../b", which would stay inside.
    if (relative.is_absolute() || std::ranges::find(relative, "..") != relative.end()) {
        return fail(FileRefusal::Climbs);
    }
    std::error_code error;
    // The folder may itself be reached through a link, so it is resolved as well.
    const fs::path root = fs::canonical(folder, error);
    if (error) return fail(FileRefusal::Missing);
    const fs::path file = fs::canonical(root / relative, error);
    if (error) return fail(FileRefusal::Missing);
    if (!lies_in(root, file)) return fail(FileRefusal::LinkedOutside);
    auto identity = identify_file(file);
    if (!identity) return fail(FileRefusal::NotAFile);
    return std::move(*identity);
}

Result<FileIdentity, EngineError> find_project_file(const fs::path& folder, std::string_view label,
                                                    std::string_view path) {
    auto file = resolve_project_file(folder, path);
    if (file) return std::move(*file);
    if (file.error() == FileRefusal::Missing) {
        return fail(
            MediaError(MediaError::Invalid{fill("파일을 찾을 수 없다: {}", (folder / path).native())}));
    }
    return invalid(fill("{}의 경로 {}를 쓸 수 없다: {}", label, path, file_refusal_text(file.error())));
}

}  // namespace stage
