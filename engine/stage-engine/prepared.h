// A version of a document that is ready to be drawn at any time.
//
//     EngineCaches caches;
//     CheckedDocumentPtr checked = TRY(check_engine_document(session.current, folder));
//     PreparedDocument document = TRY(prepare_engine_document(checked, caches));
//     … frames …
//     caches = prune_engine_caches(std::move(document));
//     checked = TRY(check_engine_document(session.current, folder, caches.document.get()));
//
// Only one thread may use a prepared document at a time.
#pragma once

#include "stage-engine/document/caches.h"

namespace stage {

struct PropOverride {
    std::string prop;
    PropValue value;
};

// An artboard at one moment, which several layers may show.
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
    // Values that a live preview uses instead of the document's own, by layer.
    std::map<std::string, std::vector<PropOverride>, std::less<>> preview_overrides = {};
    std::map<ArtboardMoment, ShownArtboard> shown_artboards = {};  // in the frame being evaluated
    uint64_t generation = 0;  // unique among all prepared documents of this process

    const Project& project() const { return checked->project(); }
};

// After an error, the caches are unchanged; otherwise they are moved into the result.
Result<PreparedDocument, EngineError> prepare_engine_document(CheckedDocumentPtr checked,
                                                              EngineCaches& caches);
// Keeps what the next version can use.
EngineCaches prune_engine_caches(PreparedDocument document);
// Uses files from another folder from now on. Everything read from the old ones is dropped, except for fonts.
PreparedDocument set_engine_media_root(PreparedDocument document, std::filesystem::path folder);

}  // namespace stage
