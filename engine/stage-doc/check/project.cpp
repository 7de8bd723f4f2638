/*
 * Checks the rules that concern the project as a whole: its settings, its IDs, the order and
 * overlap of scenes, and whether artboards and media are used. Each check walks the project by
 * itself and adds what it finds to the issues, so none relies on the result of another. The name
 * tables live for one call at most and refer to strings inside the project, which must not change
 * meanwhile.
 */
#include "stage-doc/check/project.h"

#include <algorithm>
#include <charconv>

#include "base/message.h"
#include "stage-core/id.h"
#include "stage-doc/check/name_table.h"
#include "stage-doc/check/settings.h"
#include "stage-doc/records/find.h"
#include "stage-doc/records/parts.h"

namespace stage {

void check_project_settings(Issues& issues, const Project& project) {
    if (project.format != document_format) {
        push_project_error(issues, "format",
                           fill("형식 버전이 {}인데 {}이어야 한다", project.format, document_format));
    }
    // Zero is refused as well as values above the limit. The pattern takes the value first and
    // then the limit.
    auto check_limit = [&](std::string_view name, uint64_t value, uint64_t limit, std::string_view pattern) {
        if (value < 1 || value > limit) push_project_error(issues, name, fill(pattern, value, limit));
    };
    check_limit("width", project.width, max_frame_side, "{}은(는) 1~{}이어야 한다");
    check_limit("height", project.height, max_frame_side, "{}은(는) 1~{}이어야 한다");
    if (auto checked = check_optics_settings(project.optics); !checked) {
        push_project_error(issues, "optics", std::move(checked).error());
    }
    check_limit("next_id", project.next_id, max_next_id, "next_id {}은(는) 1~{}이어야 한다");

    if (auto checked = check_background(project.background); !checked) {
        push_project_error(issues, "background", std::move(checked).error());
    }
}

void check_auto_id_number(Issues& issues, std::string_view id, uint64_t next_id) {
    if (!is_auto_id(id)) return;
    // The number is what follows the last hyphen, so an ID that ends in "-12" gives 12.
    std::string_view digits = id.substr(id.rfind('-') + 1);
    uint64_t number = 0;
    // The conversion fails if the number doesn't fit in 64 bits. It then can't be compared with
    // next_id, so this case has its own message.
    if (std::from_chars(digits.begin(), digits.end(), number).ec != std::errc()) {
        push_error(issues, id, std::nullopt,
                   "자동 ID 모양인데 번호가 너무 크다. 자동 ID 모양이 아닌 이름을 쓴다");
    } else if (number >= next_id) {
        // With next_id 5, the number 5 is already too high, and the message asks for at least 6.
        // The largest 64-bit number is shown as it is, since adding 1 would wrap to 0.
        push_error(issues, id, "next_id",
                   fill("자동 ID 번호 {}이(가) next_id {} 이상이다. next_id를 {} 이상으로 올린다", number,
                        next_id, number == UINT64_MAX ? number : number + 1));
    }
}

// One table serves all kinds, so a layer and a scene with the same ID clash too. The stored value
// is an index into `kinds`.
void check_ids(Issues& issues, const Project& project) {
    constexpr std::string_view kinds[] = {"미디어", "장면", "그림판", "레이어", "부품"};
    NameTable known;
    auto add = [&](std::string_view id, uint32_t kind) {
        // put also replaces the kind, so each repeat is compared with the one just before it. If a
        // media item, a scene and a layer share an ID, the messages name media and scene, then
        // scene and layer.
        if (auto before = known.put(id, kind)) {
            push_error(issues, id, std::nullopt,
                       fill("ID가 겹친다({}와 {}). ID는 문서 전체에서 하나뿐이어야 한다", kinds[*before],
                            kinds[kind]));
        }
        check_auto_id_number(issues, id, project.next_id);
    };
    for (const DocMedia& media : project.media) add(media.id, 0);
    for (const DocScene& scene : project.scenes) add(scene.id, 1);
    for (const DocArtboard& artboard : project.artboards) add(artboard.id, 2);
    // Layers get a pass of their own after all artboards, so that in a clash between the two the
    // artboard is named first.
    for (const DocArtboard& artboard : project.artboards) {
        for (const LayerPtr& layer : artboard.layers) add(layer->id, 3);
    }
    for (const DocArtboard& artboard : project.artboards) {
        for (const LayerPtr& layer : artboard.layers) {
            // The table refers to the ID in the part itself, not to the temporary list of entries.
            for (const PartWalkEntry& entry : collect_layer_part_ids(*layer)) add(entry.part->id, 4);
        }
    }
}

namespace {

// The frames of a scene, from `first` up to but not including `stop`. Scenes with frames 0..10 and
// 10..20 therefore don't meet, while 0..11 and 10..20 share frame 10. Without a scene, as at the
// start of check_scenes, nothing meets.
struct SceneFrames {
    const DocScene* scene = nullptr;
    int64_t first = 0, stop = 0;

    bool empty() const { return first >= stop; }
    bool meets(const SceneFrames& other) const {
        return scene && !empty() && !other.empty() && other.first < stop && first < other.stop;
    }
};

void check_scene_times(Issues& issues, const DocScene& scene) {
    auto [start, end] = scene.range;
    // A reversed range or a NaN counts as length 0, so that here only source_in is judged. The
    // small margin below accepts a sum that rounding has pushed just over the maximum.
    double length = end - start > 0 ? end - start : 0;
    if (!is_document_time(scene.source_in) || scene.source_in + length > max_document_time + 1e-6) {
        push_error(issues, scene.id, "source_in", "장면의 그림판 시각이 0~86400초를 벗어난다");
    }
    if (auto checked = check_range(scene.range); !checked) {
        push_error(issues, scene.id, "range", std::move(checked).error());
    }
}

}  // namespace

void check_scenes(Issues& issues, const Project& project) {
    const NameTable artboards = numbers_by_id(project.artboards);

    // This is the scene that ends last, not the previous one, so that a long scene is compared
    // with everything under it. With frames 0..100, 10..20 and 50..60, the third scene doesn't
    // meet the second but is still reported against the first.
    SceneFrames furthest;  // of the scenes so far
    const DocScene* previous = nullptr;
    for (const DocScene& scene : project.scenes) {
        check_scene_times(issues, scene);
        if (!artboards.contains(scene.artboard)) {
            push_error(issues, scene.id, "artboard", fill("없는 그림판을 가리킨다: {}", scene.artboard));
        }
        auto [start, end] = scene.range;
        if (previous && start < previous->range.start) {
            push_error(issues, scene.id, "range",
                       fill("장면은 시작 시각 순서로 적는다. 앞 장면 {}보다 이르다", previous->id));
        }
        // The start order is judged against the direct neighbour, even if that scene draws no
        // frame.
        previous = &scene;

        SceneFrames frames = {&scene, frame_of_bound(project.fps, start), frame_of_bound(project.fps, end)};
        if (furthest.meets(frames)) {
            push_error(issues, scene.id, "range",
                       fill("앞 장면 {}과(와) 겹친다(프레임 {}..{}와 {}..{})", furthest.scene->id,
                            furthest.first, furthest.stop, frames.first, frames.stop));
        }
        // Empty scenes are left out, as they can't overlap anything.
        if (!frames.empty() && (!furthest.scene || furthest.stop < frames.stop)) furthest = frames;
        if (frames.empty() && is_document_time(start) && is_document_time(end)) {
            push_warning(issues, scene.id, "range", "그리는 프레임이 하나도 없는 장면이다");
        }
    }
}

namespace {

// Collects the "image" strings of the parts at every depth. A part without that property, or with
// a value of another type, is passed over.
void add_part_pictures(NameTable& shown, std::span<const Part> parts) {
    for (const Part& part : parts) {
        if (auto* image = std::get_if<std::string>(part.props.get("image"))) shown.put(*image);
        add_part_pictures(shown, part.children);
    }
}

// The caller must make sure that project.overlay is set.
void check_overlay(Issues& issues, const Project& project, const NameTable& nested, const NameTable& staged) {
    const std::string& id = *project.overlay;
    if (!find_doc_artboard(project.artboards, id)) {
        push_error(issues, id, "overlay", "프로젝트 레이어 그림판이 없다");
    } else if (nested.contains(id) || staged.contains(id)) {
        push_error(issues, id, "overlay",
                   "프로젝트 레이어 그림판을 장면이나 중첩 레이어에서 다시 쓸 수 없다");
    }
}

}  // namespace

void check_use(Issues& issues, const Project& project) {
    // Artboards shown by scenes, artboards shown by layers, media on layers, and pictures used by parts.
    NameTable staged, nested, played, pictures;
    for (const DocScene& scene : project.scenes) staged.put(scene.artboard);
    // Use is counted one step deep: if only a layer of A shows B, and nothing shows A, then A gets
    // a warning but B doesn't.
    for (const DocArtboard& artboard : project.artboards) {
        for (const LayerPtr& layer : artboard.layers) {
            if (auto* kind = std::get_if<layer_kind::Artboard>(&layer->kind)) nested.put(kind->artboard);
            if (auto* kind = std::get_if<layer_kind::Media>(&layer->kind)) played.put(kind->media);
            for (const auto& [list, parts] : layer->parts) add_part_pictures(pictures, parts);
        }
    }

    if (project.overlay) check_overlay(issues, project, nested, staged);
    for (const DocArtboard& artboard : project.artboards) {
        const std::string& id = artboard.id;
        // If there is no overlay, the comparison is false for every ID.
        if (id == project.overlay || staged.contains(id) || nested.contains(id) || pictures.contains(id))
            continue;
        push_warning(issues, id, std::nullopt, "어느 장면이나 레이어도 쓰지 않는 그림판이다");
    }
    for (const DocMedia& media : project.media) {
        // The soundtrack is matched by path, the other uses by ID. `pictures` is asked for
        // artboards and media alike, because an image name may match either.
        if (played.contains(media.id) || pictures.contains(media.id) || media.path == project.soundtrack)
            continue;
        push_warning(issues, media.id, std::nullopt, "어느 레이어도 쓰지 않는 미디어다");
    }
}

}  // namespace stage
