// Pictures from a document's media files.
#pragma once

#include "stage-engine/prepared.h"

namespace stage {

struct MediaFrame {
    ContentPtr content;
    // For a video: when this picture is shown, in seconds of the video.
    std::optional<TimeRange> shown;
};

// Call this before evaluating another moment, which is shown at this time of the project. Pictures and
// decoders that the last moment didn't need are kept as long as there is room. All videos needed now are
// opened in parallel.
void begin_media_moment(PreparedDocument& document, double time);
// Call this when the moment's pictures are complete. While the film plays, this starts to open the videos
// that come next.
void end_media_moment(PreparedDocument& document);

// Returns a still, at any time, or the picture of a video at a time of the video. The same picture is the
// same object for as long as it keeps being requested. A large still is prepared for being shown reduced by
// this factor.
Result<MediaFrame, EngineError> load_layer_media_frame(PreparedDocument& document, std::string_view media,
                                                       double source_time, double times_smaller = 1);

// The current state of a medium's file.
Result<FileIdentity, EngineError> find_media_file(const PreparedDocument& document, const DocMedia& media);

}  // namespace stage
