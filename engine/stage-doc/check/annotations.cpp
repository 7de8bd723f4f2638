/*
 * Looks for the first fault in a document's markers, tags and bins and reports it as one project
 * error. check_annotations asks find_fault, which tries the three groups in that order and gets a
 * fixed message or nullptr from each; a fault in one group ends the search. Whether an ID exists
 * is asked through MarkTargets, so nothing here reads the project itself. The name sets hold views
 * into the annotations, which must stay unchanged while a set is in use.
 */
#include "stage-doc/check/annotations.h"

#include <unordered_set>

#include "base/text/unicode.h"
#include "stage-doc/check/settings.h"

namespace stage {
namespace {

using Names = std::unordered_set<std::string_view>;

bool is_color_text(std::string_view text) {
    // The size test limits the text to seven characters, so "#FFF" fails whatever parse_color_hex
    // makes of it.
    return text.size() == 7 && parse_color_hex(text);
}

bool is_title(std::string_view text, size_t max_chars) {
    return !is_all_white_space(text) && count_chars(text) <= max_chars;
}

// Notes and keywords may be empty, but a label of blanks fails in is_title.
bool is_good_marker(const Marker& marker) {
    // Rounding can make the sum of two valid times slightly too large.
    return is_color_text(marker.color) && is_title(marker.label, 160) && count_chars(marker.notes) <= 2000 &&
           count_chars(marker.keywords) <= 256 && is_document_time(marker.time) &&
           is_document_time(marker.duration) && marker.time + marker.duration <= max_document_time + 1e-7;
}

const char* find_marker_fault(std::span<const Marker> markers, const MarkTargets& targets) {
    Names ids;
    for (const Marker& marker : markers) {
        // The insertion comes first in the condition, so each ID is recorded and a second marker
        // with the same one is refused.
        if (!ids.insert(marker.id).second || !is_good_marker(marker)) {
            return "마커 ID, 시각, 길이, 색상 또는 메모가 올바르지 않습니다";
        }
        // An owner is optional. A media ID isn't accepted as one.
        if (marker.owner && !targets.is_layer(*marker.owner) && !targets.is_scene(*marker.owner)) {
            return "마커의 장면 또는 레이어가 없습니다";
        }
    }
    return nullptr;
}

bool is_good_target(const Tag& tag, const MarkTargets& targets) {
    switch (tag.kind) {
        case TagKind::Clip:
            return tag.target && (targets.is_layer(*tag.target) || targets.is_scene(*tag.target));
        case TagKind::Track:
            return tag.target && targets.is_layer(*tag.target);
        case TagKind::Flag:
            return tag.target && targets.is_media(*tag.target);
        case TagKind::Scenes:
        case TagKind::Audio:
            return !tag.target;
    }
    return false;
}

bool are_good_colors(const Tag& tag) {
    // A flag may carry up to 16 colours, while the other kinds need exactly one.
    size_t limit = tag.kind == TagKind::Flag ? 16 : 1;
    if (tag.colors.empty() || tag.colors.size() > limit) return false;
    // A repeated colour makes the set smaller than the list: two equal texts give a size of 1
    // against 2.
    return std::ranges::all_of(tag.colors, is_color_text) &&
           Names(tag.colors.begin(), tag.colors.end()).size() == tag.colors.size();
}

const char* find_tag_fault(std::span<const Tag> tags, const MarkTargets& targets) {
    // One set for each kind, so that a layer may have both a clip tag and a track tag but not two
    // of either.
    std::array<Names, tag_kind_names.size()> tagged;
    for (const Tag& tag : tags) {
        // A missing target counts as an empty one, since no ID in a document is empty.
        bool is_new = tagged[size_t(tag.kind)].insert(tag.target ? *tag.target : std::string_view()).second;
        if (!is_good_target(tag, targets) || !is_new || !are_good_colors(tag)) {
            return "분류 색상 또는 대상이 잘못되었습니다";
        }
    }
    return nullptr;
}

// Files lead from a media ID to a folder and colors from a folder to its colour, so both need
// folders that are in the list.
bool are_good_bins(const Bins& bins, const MarkTargets& targets) {
    Names folders(bins.folders.begin(), bins.folders.end());
    return folders.size() == bins.folders.size() &&
           std::ranges::all_of(folders, [](std::string_view name) { return is_title(name, 60); }) &&
           std::ranges::all_of(
               bins.files,
               [&](auto& file) { return targets.is_media(file.first) && folders.contains(file.second); }) &&
           std::ranges::all_of(bins.colors, [&](auto& color) {
               return folders.contains(color.first) && is_color_text(color.second);
           });
}

const char* find_fault(const Annotations& annotations, const MarkTargets& targets) {
    if (const char* fault = find_marker_fault(annotations.markers, targets)) return fault;
    if (const char* fault = find_tag_fault(annotations.tags, targets)) return fault;
    if (!are_good_bins(annotations.bins, targets)) return "미디어 폴더 또는 색상 정보가 잘못되었습니다";
    return nullptr;
}

}  // namespace

void check_annotations(Issues& issues, const Annotations& annotations, const MarkTargets& targets) {
    if (const char* fault = find_fault(annotations, targets))
        push_project_error(issues, "annotations", fault);
}

}  // namespace stage
