// Creates the cache's files with ffmpeg.
#pragma once

#include "editor_audio/cache/pcm_files.h"
#include "media/sound_graph.h"

namespace app {

using AudioClips = std::vector<AudioClip>;
template <class T>
using PcmAnswer = stage::Result<T, std::string>;  // the error is a text for users

// Returns nothing if the file can't be found.
std::optional<std::string> media_pcm_key(const std::filesystem::path& media);
// Returns the key for clips that are made from the sound with key `source_key`.
std::string warp_pcm_key(std::string_view source_key, const AudioClips& clips);

// Both functions create the file called `name` unless it exists. The token stops ffmpeg.
using CancelPtr = std::shared_ptr<stage::CancelToken>;
PcmAnswer<void> decode_media(PcmFiles& files, const std::filesystem::path& media, const std::string& name,
                             const CancelPtr& cancel);
// Mixes the clips into one sound, in which each starts at its `at`.
PcmAnswer<void> render_warp(PcmFiles& files, const std::string& source, const AudioClips& clips,
                            const std::string& name, const CancelPtr& cancel);

}  // namespace app
