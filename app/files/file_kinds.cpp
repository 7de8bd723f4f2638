/*
 * Finds the table row for the text after the last dot, ignoring the case of ASCII letters:
 * "a.b/Clip.MOV" gives mov, "a.b/Clip" nothing.
 */
#include "files/file_kinds.h"

#include <algorithm>

#include "base/text/ascii.h"

namespace app {

const FileKind* find_file_kind(std::string_view name) {
    // Without a slash, rfind returns npos, and adding 1 wraps to 0, which keeps the whole name.
    name.remove_prefix(name.rfind('/') + 1);
    const size_t dot = name.rfind('.');
    if (dot == name.npos) return nullptr;
    const auto row =
        std::ranges::find(file_kinds, stage::ascii_lower(name.substr(dot + 1)), &FileKind::extension);
    return row == std::end(file_kinds) ? nullptr : row;
}

}  // namespace app
