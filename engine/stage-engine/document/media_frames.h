// The pictures of a document's media files.
#pragma once

#include "stage-engine/prepared.h"

namespace stage {

struct MediaFrame {
    ContentPtr content;
    // Of a video: when its picture is shown, in seconds of the video.
    std::optional<TimeRange> shown;
};

// Another moment of the document follows, which is shown at that time of the project. Of what the last one
// didn't show, the pictures and decoders stay as long as there is room. All videos of this one are opened
// side by side.
void begin_media_moment(PreparedDocument& document, double time);
// Its pictures are there. While the film plays, the videos that it shows next are opened meanwhile.
void end_media_moment(PreparedDocument& document);

// A still, whatever the time, or the picture of a video at a time of the video. The same picture is the same
// object as long as it is asked for. A large still is made ready to be shown so many times smaller than it
// is.
Result<MediaFrame, EngineError> load_layer_media_frame(PreparedDocument& document, std::string_view media,
                                                       double source_time, double times_smaller = 1);

// The file of a medium, as it is now.
Result<FileIdentity, EngineError> find_media_file(const PreparedDocument& document, const DocMedia& media);

}  // namespace stage
