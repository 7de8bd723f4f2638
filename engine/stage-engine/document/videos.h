// The videos of a document: which are open, and who reads them where.
#pragma once

#include <span>

#include "stage-engine/document/shown_media.h"
#include "stage-engine/prepared.h"

namespace stage {

// Opens a video, or gives the one that is open. `first`: what the video is opened for.
Result<OpenVideo*, EngineError> open_media_entry(PreparedDocument& document, const DocMedia& media,
                                                 std::optional<FirstPicture> first = {});
// All that the document shows, side by side. A failure shows when the video is asked for.
void open_all_videos(PreparedDocument& document);

// The picture at a time of the video.
Result<VideoPicture, EngineError> load_video_picture(PreparedDocument& document, const DocMedia& media,
                                                     double source_time);

// Starts what gives a video's picture, without waiting for it. False while it isn't there. A failure
// shows when the picture is asked for. `threads`: see MediaEntry.
bool read_video_ahead(PreparedDocument& document, const ShownMedia& shown, uint32_t threads = 0);
// The same for the videos among these, which are needed at once.
void read_videos_at_once(PreparedDocument& document, std::span<const ShownMedia> media);

// Ends decoders that the last moment didn't need. False when all of them may stay.
bool close_idle_videos(EngineCaches& caches);

}  // namespace stage
