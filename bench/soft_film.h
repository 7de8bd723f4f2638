// A film with a shadow, a glow and a blur on shapes that rotate within their layers and move with them, so
// that no frame can reuse the pictures of the last one. It needs no files.
#pragma once

#include "base/message.h"
#include "stage-doc/check/test_project.h"

namespace stage {

inline Channel soft_film_keys(double from, double to) {
    return {{{.time = 0, .value = from, .interp = interp::Linear{}},
             {.time = 4, .value = to, .interp = interp::Linear{}}}};
}

// A star 340 pixels wide.
inline DocLayer soft_film_star(int i, Part effect) {
    const std::string id = fill("star-{}", i);
    Part outline = test_part(id + "-outline", "shape_star", {{"outer", 170.0}, {"inner", 80.0}});
    outline.channels = {{"rotation", soft_film_keys(0, 120 + 60 * i)}};
    const Part paint = test_part(id + "-fill", "shape_fill", {{"color", Rgba{1, 0.8f - 0.3f * i, 0.2f, 1}}});
    DocLayer layer = test_layer(id);
    layer.props = {{"position.y", 350.0 + 190 * i}};
    layer.channels = {{"position.x", soft_film_keys(350 + 600 * i, 450 + 500 * i)},
                      {"rotation", soft_film_keys(0, 30)}};
    layer.parts[PartList::Shapes] = {test_part(id + "-shape", "shape", {}, {outline, paint})};
    layer.parts[PartList::Effects] = {std::move(effect)};
    return layer;
}

inline Project soft_film() {
    Project project;
    project.width = 1920, project.height = 1080;
    project.background = {0.1f, 0.15f, 0.3f, 1};
    project.next_id = 1;
    project.scenes = {{.id = "scene", .name = "", .range = {0, 4}, .artboard = "board"}};
    project.artboards = {test_artboard(
        "board",
        {soft_film_star(0, test_part("shadow", "drop_shadow", {{"distance", 20.0}, {"softness", 40.0}})),
         soft_film_star(1, test_part("glow", "glow", {{"glow_radius", 60.0}})),
         soft_film_star(2, test_part("blur", "gaussian_blur", {{"blurriness", 20.0}}))})};
    project.artboards[0].width = 1920, project.artboards[0].height = 1080;
    return project;
}

}  // namespace stage
