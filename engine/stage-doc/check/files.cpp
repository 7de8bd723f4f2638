/*
 * Checks the paths of fonts, media and soundtrack, and the names of fonts, by their text alone,
 * without opening a file. check_file_references tests each path through check_relative_file_path,
 * which splits it at slashes with visit_names and gives every name to find_name_fault. Then
 * check_path_cases compares the paths with one another across all three sources.
 */
#include "stage-doc/check/files.h"

#include <unordered_map>
#include <unordered_set>

#include "base/message.h"
#include "base/text/unicode.h"

namespace stage {
namespace {

bool is_letter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

bool has_foreign_character(std::string_view name) {
    for (size_t at = 0; at < name.size();) {
        // Decodes one character and moves the position behind it, so the loop has no step of its
        // own.
        char32_t c = next_char(name, at);
        // The limit must be tested before the cast, which would cut larger codes: U+013C would
        // become 0x3C, the sign "<".
        if (is_control(c) || (c < 0x80 && std::string_view("<>:\"|?*").contains(char(c)))) return true;
    }
    return false;
}

// Some systems reserve these names for devices, whatever their case and extension.
bool is_device_name(std::string_view name) {
    // Without a dot the whole name is the stem. "lpt9 .png" loses its extension and the blank
    // before it, then matches as LPT9.
    std::string stem(trim_white_space_end(name.substr(0, name.find('.'))));
    for (char& c : stem) {
        if (c >= 'a' && c <= 'z') c = char(c - 'a' + 'A');
    }
    for (std::string_view device : {"CON", "PRN", "AUX", "NUL"}) {
        if (stem == device) return true;
    }
    return stem.size() == 4 && (stem.starts_with("COM") || stem.starts_with("LPT")) && stem[3] >= '1' &&
           stem[3] <= '9';
}

// Returns nullptr if the name is fine.
const char* find_name_fault(std::string_view name) {
    // Must come first, since the test for a dot at the end would refuse both names.
    if (name == "." || name == "..") return nullptr;
    if (name.empty()) return "경로에 빈 이름이 있다(// 이나 끝의 /)";
    if (has_foreign_character(name)) {
        return "윈도우에서 쓸 수 없는 글자(< > : \" | ? * 와 제어 문자)가 있다";
    }
    if (name.ends_with(' ') || name.ends_with('.')) {
        return "윈도우에서는 점이나 빈칸으로 끝나는 이름을 쓸 수 없다";
    }
    if (is_device_name(name)) {
        return "윈도우가 장치 이름으로 쓰는 이름(CON, PRN, AUX, NUL, COM1~9, LPT1~9)이다";
    }
    return nullptr;
}

// Calls visit(name) for each name between slashes until it returns something.
template <class Visit>
auto visit_names(std::string_view path, Visit&& visit) {
    for (size_t at = 0;;) {
        // Without another slash, find gives npos, which this turns into the end of the path.
        size_t end = std::min(path.find('/', at), path.size());
        auto found = visit(path.substr(at, end - at));
        // The end is tested after the visit, so "a/" visits "a" and then an empty name, which is
        // how a slash at the end is noticed.
        if (found || end == path.size()) return found;
        at = end + 1;
    }
}

void check_fonts(Issues& issues, std::span<const DocFont> fonts) {
    std::unordered_set<std::string_view> families;
    for (const DocFont& font : fonts) {
        if (font.family.empty()) {
            // An empty family isn't put in the set, so several of them aren't also reported as
            // repeated.
            push_project_error(issues, "fonts", "글꼴 이름(family)이 비어 있다");
        } else if (!families.insert(font.family).second) {
            push_project_error(issues, "fonts", fill("글꼴 이름이 겹친다: {}", font.family));
        }
        if (auto checked = check_relative_file_path(font.path); !checked) {
            push_project_error(issues, "fonts", fill("{}: {}", font.family, checked.error()));
        }
    }
}

void check_soundtrack(Issues& issues, const std::string& path) {
    if (auto checked = check_relative_file_path(path); !checked) {
        push_project_error(issues, "soundtrack", std::move(checked).error());
        return;
    }
    // A soundtrack has to stay inside the project folder, so the dot names that other paths may
    // use are refused here, "." included.
    if (visit_names(path, [](std::string_view name) { return name == "." || name == ".."; })) {
        push_project_error(issues, "soundtrack", "프로젝트 폴더 안의 소리 파일을 지정하세요");
    }
}

void check_path_cases(Issues& issues, const Project& project) {
    // Leads from a path in lower case to its first spelling. The fonts, media and soundtrack share
    // it, so a font can clash with a media file.
    std::unordered_map<std::string, std::string_view> paths;
    auto meets_other = [&](const std::string& path) {
        std::string_view first = paths.try_emplace(lower_case(path), path).first->second;
        // The same spelling again is one file used twice, which is fine.
        if (first == path) return false;
        push_project_error(issues, "path",
                           fill("대소문자만 다른 경로 둘이 있다: {}, {}. 맥과 윈도우에서는 같은 파일이다",
                                quoted(first), quoted(path)));
        return true;
    };
    // Stops at the first clash, so a document gets at most one message of this kind.
    if (std::ranges::any_of(project.fonts, meets_other, &DocFont::path)) return;
    if (std::ranges::any_of(project.media, meets_other, &DocMedia::path)) return;
    if (project.soundtrack) meets_other(*project.soundtrack);
}

}  // namespace

Result<void, std::string> check_relative_file_path(std::string_view path) {
    auto refuse = [](const char* message) { return fail(std::string(message)); };
    if (path.empty()) return refuse("경로가 비어 있다");
    if (path.contains('\\')) return refuse("경로 구분자는 /만 쓴다");
    // Tested before the single names, so "C:/a" is refused as absolute and not for its colon.
    bool has_drive = path.size() >= 2 && is_letter(path[0]) && path[1] == ':';
    if (path.starts_with('/') || has_drive) {
        return refuse("절대 경로는 쓰지 않는다. 프로젝트 파일이 있는 폴더 기준의 상대 경로를 쓴다");
    }
    if (const char* fault = visit_names(path, find_name_fault)) return refuse(fault);
    return {};
}

void check_file_references(Issues& issues, const Project& project) {
    check_fonts(issues, project.fonts);
    for (const DocMedia& media : project.media) {
        if (auto checked = check_relative_file_path(media.path); !checked) {
            push_error(issues, media.id, "path", std::move(checked).error());
        }
    }
    if (project.soundtrack) check_soundtrack(issues, *project.soundtrack);
    check_path_cases(issues, project);
}

}  // namespace stage
