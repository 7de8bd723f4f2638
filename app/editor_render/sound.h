// Finds the files for the sound of an export, and exports sound without pictures.
#pragma once

#include "editor_render/entry.h"

namespace app {

// An item of the media library, even if its file is missing.
struct MediaRow {
    std::string name;
    std::filesystem::path path;
    bool has_audio = false;
};
MediaAnswer<std::optional<MediaRow>> lookup_media_audio_row(const std::string& id);

// Returns the clips that can be heard. If files are missing, the error names them all.
MediaAnswer<std::vector<ResolvedClip>> resolve_sound_sources(std::span<const AudioClip> clips);
inline constexpr std::string_view no_sound_text =
    "내보낼 소리가 없어요. 타임라인에 소리 클립이 있는지, 꺼 두지 않았는지 확인해 주세요";

// How many clips one run of ffmpeg may get, since it opens a file for each.
inline constexpr size_t max_mixed_clips = 64;
// Mixes groups of clips into files in that folder, and returns these in place of the clips.
MediaAnswer<std::vector<ResolvedClip>> premix_sound_groups(const RenderEntry& entry,
                                                           const std::filesystem::path& ffmpeg,
                                                           const std::filesystem::path& folder,
                                                           std::vector<ResolvedClip> clips);

RenderResult export_sound_only(RenderEntry& entry, const std::filesystem::path& ffmpeg,
                               const std::filesystem::path& folder, std::span<const ResolvedClip> clips,
                               const std::filesystem::path& output);

}  // namespace app
