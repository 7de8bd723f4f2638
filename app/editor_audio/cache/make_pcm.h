// Makes the cache's files with ffmpeg.
#pragma once

#include "editor_audio/cache/pcm_files.h"
#include "media/sound_graph.h"

namespace app {

using AudioClips = std::vector<AudioClip>;
template <class T>
using PcmAnswer = stage::Result<T, std::string>;  // the error is a text for users

// None for a file that can't be found.
std::optional<std::string> media_pcm_key(const std::filesystem::path& media);
// Of clips out of the sound with that key.
std::string warp_pcm_key(std::string_view source_key, const AudioClips& clips);

// Each makes the file unless it is there. The token ends its programs.
using CancelPtr = std::shared_ptr<stage::CancelToken>;
PcmAnswer<void> decode_media(PcmFiles& files, const std::filesystem::path& media, const std::string& name,
                             const CancelPtr& cancel);
// The clips as they sound after each other; second 0 of the file is their second 0.
PcmAnswer<void> render_warp(PcmFiles& files, const std::string& source, const AudioClips& clips,
                            const std::string& name, const CancelPtr& cancel);

}  // namespace app
