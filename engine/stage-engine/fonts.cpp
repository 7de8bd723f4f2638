/*
 * Registers the fonts of a document, then tests that its text layers can be set with them. Each
 * font file is read, registered and reduced to one family, which is stored under the document's
 * name for it; once all are in, the families become the registry's fallbacks and the registry
 * turns const. The layer check needs that finished result and shares it between parallel tasks. It
 * lays out each text that a layer's keys or its fixed value can show and passes on the characters
 * that no font has.
 */
#include "stage-engine/fonts.h"

#include "base/files.h"
#include "base/message.h"
#include "base/parallel.h"
#include "stage-engine/project_files.h"
#include "stage-engine/scene/drawing/text_source.h"
#include "stage-text/fonts/fonts.h"

namespace stage {
namespace {

// This is 512 MiB. A file of exactly this size is still read, since only larger ones are refused.
constexpr uint64_t max_font_bytes = uint64_t(1) << 29;  // three times the size of the largest collections

// ---- Registering fonts

Result<SharedBytes, TextError> read_font(const std::filesystem::path& folder, const std::string& path) {
    auto unreadable = [&](std::string_view reason) {
        return fail(TextError{TextError::Kind::Font, fill("{}: {}", (folder / path).native(), reason)});
    };
    auto file = resolve_project_file(folder, path);
    if (!file) return unreadable(file_refusal_text(file.error()));
    // The size is known from resolving the path, so a file that is too large is refused before its
    // contents take up memory.
    if (file->size > max_font_bytes) return unreadable("파일이 너무 크다");
    auto bytes = read_file(file->path.native());
    if (!bytes) return unreadable(bytes.error());
    const auto* begin = reinterpret_cast<const uint8_t*>(bytes->data());  // equal types are copied at once
    return std::make_shared<const std::vector<uint8_t>>(begin, begin + bytes->size());
}

// Chooses the family that represents the document's font.
Result<std::string, std::string> choose_family(const DocFont& font, std::span<const FontFaceInfo> faces) {
    if (faces.empty()) return fail(fill("{}에 등록된 글꼴이 없다", font.path));
    auto is_named = [&](std::string_view family) {
        return [family](const FontFaceInfo& face) { return face.family == family; };
    };
    // If all faces share one family, it is used even if the document calls the font something
    // else; the alias map connects the two names. The document's name decides only for a file with
    // several families, and must then match one of them exactly.
    if (std::ranges::all_of(faces, is_named(faces[0].family))) return faces[0].family;
    if (std::ranges::any_of(faces, is_named(font.family))) return font.family;
    return fail(fill("{}에 가족이 여러 개이고 {}을 찾을 수 없다", font.path, font.family));
}

// ---- Checking texts

std::vector<std::string_view> shown_texts(const DocLayer& layer) {
    std::vector<std::string_view> texts;
    auto add = [&](const PropValue& value) {
        if (auto* text = std::get_if<std::string>(&value)) texts.push_back(*text);
    };
    const Channel* channel = layer.channels.get("text");
    // Keys replace the fixed value, so the property is read only if the channel is missing or has
    // no keys. The views point into the layer's own strings and must not outlive it.
    if (channel && !channel->keys.empty()) {
        for (const Key& key : channel->keys) add(key.value);
    } else if (const PropValue* text = layer.props.get("text")) {
        add(*text);
    }
    return texts;
}

// Returns the characters that are missing from all fonts.
Result<std::string, TextError> set_plain_text(const DocumentFonts& fonts, const DocLayer& layer,
                                              const std::string& family, std::string_view text) {
    TextLayoutRequest request;
    request.families = {family};
    auto layout = layer.char_channels.empty() ? layout_text_uniform(*fonts.registry, text, request)
                                              : layout_text_ranged(*fonts.registry, text, request);
    if (!layout) return fail(std::move(layout).error());
    return missing_characters(text, *layout);
}

Result<void, EngineError> check_text_layer(const DocumentFonts& fonts, const DocLayer& layer) {
    const EvaluatedLayerProps props = {.layer = &layer};
    const bool is_boxed = TRY(is_text_boxed(props));
    // The value is dropped; the read is here for its error, so that a bad setting refuses the
    // layer even if it has no text to set.
    TRY(read_text_prop(props, "text.missing"));
    const PropValue* own = layer.props.get("font.family");
    const std::string* name = own ? std::get_if<std::string>(own) : nullptr;
    // A layer without its own family looks up "", which stands for the document's first font. The
    // lookup comes before the loop, so an unknown family also refuses boxed layers, which don't
    // use the result below.
    const std::string family = TRY(find_document_font(fonts, name ? *name : ""));

    for (std::string_view text : shown_texts(layer)) {
        Result<std::string, TextError> missing;
        if (is_boxed) {
            TextSource source = TRY(build_text_source(fonts, props, text));
            auto composed = compose_text(*fonts.registry, source);
            missing = composed ? Result<std::string, TextError>(std::move(composed->missing))
                               : fail(std::move(composed).error());
        } else {
            missing = set_plain_text(fonts, layer, family, text);
        }
        if (!missing) return fail(text_layer_error(layer, std::move(missing).error()));
        TRY(check_missing_characters(props, *missing));
    }
    return {};
}

}  // namespace

Result<DocumentFontsPtr, EngineError> resolve_document_fonts(std::span<const DocFont> fonts,
                                                             const std::filesystem::path& folder) {
    FontRegistry registry = new_font_registry();
    auto resolved = std::make_shared<DocumentFonts>();
    for (const DocFont& font : fonts) {
        auto refuse = [&](const TextError& error) {
            return invalid(fill("글꼴 {} ({}). {}", font.family, font.path, fmt_text_error(error)));
        };
        auto bytes = read_font(folder, font.path);
        if (!bytes) return refuse(bytes.error());
        auto faces = register_font_data(registry, std::move(*bytes));
        if (!faces) return refuse(faces.error());
        auto family = choose_family(font, *faces);
        if (!family) return invalid(std::move(family).error());

        // Only the first font's round has an effect here, because try_emplace keeps an existing
        // entry. The next line does the opposite: if two fonts have the same name, the later one
        // wins.
        resolved->aliases.try_emplace("", *family);
        resolved->aliases.insert_or_assign(font.family, *family);
        if (std::ranges::find(resolved->families, *family) == resolved->families.end()) {
            resolved->families.push_back(*family);
        }
    }
    // This has to wait until all fonts are registered, and has to come before the registry is
    // moved into a const pointer. The families are in the order in which they first appeared in
    // the document.
    TRY(set_fallback_families(registry, resolved->families));
    resolved->registry = std::make_shared<const FontRegistry>(std::move(registry));
    return resolved;
}

Result<void, EngineError> prepare_text_layer(const DocumentFonts& fonts, std::span<const LayerPtr> layers) {
    auto results = parallel_map<Result<void, EngineError>>(layers.size(), [&](size_t i) {
        const bool is_text = layer_type(layers[i]->kind) == LayerType::Text;
        return is_text ? check_text_layer(fonts, *layers[i]) : Result<void, EngineError>();
    });
    // Results are stored by layer index, so the error returned doesn't depend on which task
    // finished first.
    for (auto& result : results) TRY(std::move(result));
    return {};
}

}  // namespace stage
