// A version of a document, ready to be drawn at any time.
//
//     EngineCaches caches;
//     CheckedDocumentPtr checked = TRY(check_engine_document(session.current, folder));
//     PreparedDocument document = TRY(prepare_engine_document(checked, caches));
//     … frames …
//     caches = prune_engine_caches(std::move(document));
//     checked = TRY(check_engine_document(session.current, folder, caches.document.get()));
//
// One thread at a time uses a prepared document.
#pragma once

#include "stage-engine/document/caches.h"

namespace stage {

struct PropOverride {
    std::string prop;
    PropValue value;
};

// An artboard at one time, which several layers may show.
struct ArtboardMoment {
    const DocArtboard* artboard;
    int64_t frame;
    double offset, time;
    auto operator<=>(const ArtboardMoment&) const = default;
};
struct ShownArtboard {
    ContentPtr content;
    uint32_t depth = 0;
};

struct PreparedDocument {
    CheckedDocumentPtr checked;
    EngineCaches caches;
    // Values that a live preview puts in the place of the document's own, by layer.
    std::map<std::string, std::vector<PropOverride>, std::less<>> preview_overrides = {};
    std::map<ArtboardMoment, ShownArtboard> shown_artboards = {};  // in the frame that is being evaluated
    uint64_t generation = 0;  // no other prepared document of this process has the same

    const Project& project() const { return checked->project(); }
};

// A failure leaves the caches as they were, else they move into the result.
Result<PreparedDocument, EngineError> prepare_engine_document(CheckedDocumentPtr checked,
                                                              EngineCaches& caches);
// What the next version can use.
EngineCaches prune_engine_caches(PreparedDocument document);
// Other files from now on: what was read of the old ones is dropped, but not the fonts.
PreparedDocument set_engine_media_root(PreparedDocument document, std::filesystem::path folder);

}  // namespace stage
