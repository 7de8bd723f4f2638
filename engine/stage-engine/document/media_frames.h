// The pictures of a document's media files.
#pragma once

#include "stage-engine/prepared.h"

namespace stage {

struct MediaFrame {
    ContentPtr content;
    // Of a video: when its picture is shown, in seconds of the video.
    std::optional<TimeRange> shown;
};

// Another moment of the document follows. Of what the last one didn't show, the pictures and decoders stay as
// long as there is room.
void begin_media_moment(EngineCaches& caches);

// A still, whatever the time, or the picture of a video at a time of the video. The same picture is the same
// object as long as it is asked for.
Result<MediaFrame, EngineError> load_layer_media_frame(PreparedDocument& document, std::string_view media,
                                                       double source_time);

// Opens a video, or gives the one that is open.
Result<OpenVideo*, EngineError> open_media_entry(PreparedDocument& document, const DocMedia& media);

}  // namespace stage
