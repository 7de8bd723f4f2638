// Decides which videos of a document are open, and where they are read.
#pragma once

#include <span>

#include "stage-engine/document/shown_media.h"
#include "stage-engine/prepared.h"

namespace stage {

// Opens a video, or returns it if it is open. `first` is the picture that it is opened for.
Result<OpenVideo*, EngineError> open_media_entry(PreparedDocument& document, const DocMedia& media,
                                                 std::optional<FirstPicture> first = {});
// Opens all videos in the document in parallel. Errors are reported when a video is requested.
void open_all_videos(PreparedDocument& document);

// The picture at a time of the video.
Result<VideoPicture, EngineError> load_video_picture(PreparedDocument& document, const DocMedia& media,
                                                     double source_time);

// Starts everything needed for a video's picture without waiting for it. Returns false until it is ready.
// Errors are reported when the picture is requested. For `threads`, see MediaEntry.
bool read_video_ahead(PreparedDocument& document, const ShownMedia& shown, uint32_t threads = 0);
// The same for those videos that are needed now.
void read_videos_at_once(PreparedDocument& document, std::span<const ShownMedia> media);

// Stops decoders that the last moment didn't need. Returns false if all of them may stay.
bool close_idle_videos(EngineCaches& caches);

}  // namespace stage
