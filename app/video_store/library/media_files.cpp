/*
 * Finds the films, sound and stills in a job's folder that can be deleted, deletes them and adds
 * up their sizes. The record is searched for stills it refers to, and whatever is left over is
 * listed. Listing deletes nothing, so a caller can show the sum before it passes the same list to
 * remove_files. Doubtful cases lead to a file being kept.
 */
#include "video_store/library/media_files.h"

#include <cmath>

#include "base/message.h"
#include "base/saturate.h"
#include "base/text/number_text.h"
#include "base/text/unicode.h"
#include "media/library.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// Returns the name of the still for a second. Stills are numbered from 1.
std::string frame_name(double second) {
    // For example, 12.4 is rounded to 12 and becomes "000013.jpg", and a negative second becomes
    // "000001.jpg". The size is compared before subtracting, because an unsigned difference would
    // wrap around for numbers of more than six digits.
    const std::string number = fixed_number(std::round(std::max(second, 0.0)) + 1, 0);
    return std::string(number.size() < 6 ? 6 - number.size() : 0, '0') + number + ".jpg";
}

// Searches every level of the record, since stills may be named by second or by path anywhere in
// it.
void collect_kept_frame_names(const JsonValue& value, std::set<std::string>& names) {
    if (const auto* entries = value.get<JsonValue::Array>()) {
        for (const JsonValue& entry : *entries) collect_kept_frame_names(entry, names);
    }
    const auto* members = value.get<JsonValue::Object>();
    if (!members) return;
    if (const JsonValue* second = members->get("frame_second"); second && second->number())
        names.insert(frame_name(*second->number()));
    if (const JsonValue* path = members->get("path"); path && path->get<std::string>()) {
        // Only the file's name counts, so a picture in another folder also protects a still with
        // the same name.
        const std::string name = fs::path(*path->get<std::string>()).filename();
        if (name.ends_with(".jpg")) names.insert(name);
    }
    for (const auto& [name, member] : *members) collect_kept_frame_names(member, names);
}

// A project that was made from a video may play its film. If this can't be found out, assume that it does.
bool is_used(const fs::path& file) {
    return is_editor_media_file(file).value_or(true);
}

}  // namespace

std::set<std::string> kept_frame_names(const JsonValue& record) {
    std::set<std::string> names = {frame_name(0)};
    collect_kept_frame_names(record, names);
    return names;
}

std::vector<CleanupFile> list_job_cleanup_files(const fs::path& folder, const JsonValue& record) {
    std::vector<CleanupFile> files;
    const auto add = [&](const fs::path& path, CleanupFile::Kind kind) {
        std::error_code error;
        // A file whose size can't be read is left out of the list.
        const uintmax_t size = fs::file_size(path, error);
        if (!error) files.push_back({path, size, kind});
    };
    constexpr std::pair<const char*, CleanupFile::Kind> media[] = {{"video.mp4", CleanupFile::Video},
                                                                   {"video_only.mp4", CleanupFile::Video},
                                                                   {"audio.wav", CleanupFile::Audio}};
    std::error_code error;
    for (const auto& [name, kind] : media) {
        const fs::path file = folder / name;  // a link leads to the user's own film
        if (fs::is_regular_file(fs::symlink_status(file, error)) && !is_used(file)) add(file, kind);
    }
    if (fs::is_symlink(folder / "frames", error)) return files;  // pictures of somebody else
    const std::set<std::string> kept = kept_frame_names(record);
    // If the folder is missing or can't be read, the loop ends without an exception and what was
    // found so far is returned.
    for (fs::directory_iterator entry(folder / "frames", error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = to_utf8(entry->path().filename().native());
        // A separate error code, so that one unreadable entry doesn't end the loop, whose
        // condition tests the other one.
        std::error_code unread;
        if (name.ends_with(".jpg") && !kept.contains(name) &&
            fs::is_regular_file(entry->symlink_status(unread)))
            add(entry->path(), CleanupFile::Frames);
    }
    return files;
}

std::vector<CleanupFile> remove_files(const std::vector<CleanupFile>& files) {
    std::vector<CleanupFile> removed;
    for (const CleanupFile& file : files) {
        std::error_code error;
        // The result is false for a file that was already gone, so only files deleted by this call
        // are returned.
        if (fs::remove(file.path, error)) removed.push_back(file);
    }
    return removed;
}

void CleanupSummary::add_job(const std::vector<CleanupFile>& listed) {
    // A job with nothing to delete isn't counted.
    jobs += !listed.empty();
    files += listed.size();
    for (const CleanupFile& file : listed) {
        // Each size is added to the total and to exactly one kind, so "bytes" equals the sum of
        // the three.
        bytes += file.size;
        (file.kind == CleanupFile::Video   ? video
         : file.kind == CleanupFile::Audio ? audio
                                           : frames) += file.size;
    }
}

}  // namespace app
