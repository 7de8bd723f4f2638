/*
 * Turns a checked document into one that can be drawn, while keeping whatever the caches hold that
 * is still valid. Fonts and texts come first because they can fail; only then are outdated files
 * and layers dropped and the caches moved into the result. The caches travel with the prepared
 * document until pruning hands them back for the next version. Moving to another media folder
 * replaces the checked document and empties the media caches instead.
 */
#include "stage-engine/prepared.h"

#include <atomic>

#include "stage-engine/document/content_key.h"
#include "stage-engine/support/rules.h"

namespace stage {
namespace {

uint64_t next_generation() {
    // Shared by all threads of the process, so two documents prepared at once still get different
    // numbers.
    static std::atomic<uint64_t> counter = 0;
    return counter++;
}

// A font file that can't be examined may have changed.
bool has_same_fonts(const CheckedDocument& a, const CheckedDocument& b) {
    return a.project().fonts == b.project().fonts && a.fonts == b.fonts &&
           std::ranges::all_of(a.fonts, [](const auto& file) { return file.has_value(); });
}

Result<DocumentFontsPtr, EngineError> prepare_fonts(const CheckedDocument& document,
                                                    const EngineCaches& caches) {
    // Cached fonts imply a cached document, as both are stored together after a successful
    // preparation. Returning the same pointer is also how the caller learns that the fonts haven't
    // changed.
    if (caches.fonts && has_same_fonts(*caches.document, document)) return caches.fonts;
    return resolve_document_fonts(document.project().fonts, document.folder);
}

Result<void, EngineError> check_texts(const CheckedDocument& document, const DocumentFonts& fonts,
                                      const LayerChanges& changes, bool has_new_fonts) {
    std::vector<LayerPtr> layers;
    // With the old fonts, unchanged texts have passed already, so the changed layers are enough.
    // New fonts can break any text, so then the layers of all artboards are checked.
    if (!has_new_fonts) {
        for (const PlacedLayer& placed : changes.after) layers.push_back(*placed.layer);
        return prepare_text_layer(fonts, layers);
    }
    for (const DocArtboard& artboard : document.project().artboards) {
        layers.insert(layers.end(), artboard.layers.begin(), artboard.layers.end());
    }
    return prepare_text_layer(fonts, layers);
}

void drop_changed_files(EngineCaches& caches, const CheckedDocument& document) {
    const std::vector<DocMedia>& media = document.project().media;
    auto is_current = [&](const std::string& id, const FileIdentity& source) {
        // The checked files are in the same order as the project's media, so the position of an
        // entry in one list finds its file in the other. An id that is gone counts as outdated.
        const DocMedia* at = find_media(*document.version, id);
        return at && document.media[size_t(at - media.data())] == source;
    };
    std::erase_if(caches.stills,
                  [&](const auto& still) { return !is_current(still.first, still.second.source); });
    std::erase_if(caches.coming_stills,
                  [&](const auto& still) { return !is_current(still.first, still.second.source); });
    std::erase_if(caches.videos,
                  [&](const auto& video) { return !is_current(video.first, video.second.source); });
}

void drop_changed_layers(EngineCaches& caches, const CheckedDocument& document, const LayerChanges& changes) {
    for (const PlacedLayer& placed : changes.before) {
        const DocLayer& before = **placed.layer;
        auto memory = caches.layers.find(before.id);
        if (memory == caches.layers.end()) continue;
        const CheckedLayer* after = document.find_layer(before.id);
        // A deleted layer loses its whole memory. One whose collected part properties differ loses
        // only the content and keeps the rest of its entry.
        if (!after) {
            caches.layers.erase(memory);
        } else if (collect_part_props(before) != collect_part_props(*after->layer)) {
            memory->second.content.reset();
        }
    }
}

// These layers may be unchanged themselves, but their content was made with the old fonts.
void drop_drawn_texts(EngineCaches& caches, const CheckedDocument& document) {
    for (auto& [id, memory] : caches.layers) {
        const CheckedLayer* layer = document.find_layer(id);
        if (layer && layer_type(layer->layer->kind) == LayerType::Text) memory.content.reset();
    }
}

}  // namespace

Result<PreparedDocument, EngineError> prepare_engine_document(CheckedDocumentPtr checked,
                                                              EngineCaches& caches) {
    // Without an earlier document, the comparison is with an empty project, so every layer counts
    // as new.
    static const Project empty;
    const DocumentFontsPtr fonts = TRY(prepare_fonts(*checked, caches));
    const bool has_new_fonts = fonts != caches.fonts;
    const LayerChanges changes =
        find_layer_changes(caches.document ? caches.document->project() : empty, checked->project());
    // Must stay ahead of the first change to the caches, which the caller keeps using after an
    // error.
    TRY(check_texts(*checked, *fonts, changes, has_new_fonts));

    // Nothing can fail from here on.
    drop_changed_files(caches, *checked);
    drop_changed_layers(caches, *checked, changes);
    if (has_new_fonts) drop_drawn_texts(caches, *checked);
    caches.document = checked;
    caches.fonts = fonts;
    return PreparedDocument{
        .checked = std::move(checked), .caches = std::move(caches), .generation = next_generation()};
}

EngineCaches prune_engine_caches(PreparedDocument document) {
    // The next version's work must not be cancelled by whoever could cancel this one's.
    if (document.caches.ffmpeg) document.caches.ffmpeg->cancel = nullptr;
    return std::move(document.caches);
}

PreparedDocument set_engine_media_root(PreparedDocument document, std::filesystem::path folder) {
    // Renewed even if the folder stays the same.
    document.generation = next_generation();
    if (folder == document.checked->folder) return document;
    // Works on a copy, since others may still hold the old checked document.
    auto checked = std::make_shared<CheckedDocument>(*document.checked);
    // Has to come before the folder is moved from.
    DocumentFiles files = find_document_files(checked->project(), folder);
    checked->folder = std::move(folder);
    checked->media = std::move(files.media);
    document.caches.stills.clear();
    document.caches.coming_stills.clear();
    document.caches.videos.clear();
    // The caches must refer to the new copy too, because the next preparation compares its
    // document with theirs.
    document.checked = document.caches.document = std::move(checked);
    return document;
}

}  // namespace stage
