// Films with many layers, with letters that move one by one, and with lenses, shutters and layers in space.
// `size` sets the amount.
#pragma once

#include "soft_film.h"

namespace stage {

// Everything but the layers, such as size and scenes, comes from the soft film. Each layer is
// copied into a shared object of its own, so the list passed in stays unchanged.
inline Project film_of_layers(const std::vector<DocLayer>& layers) {
    Project project = soft_film();
    project.artboards[0].layers = {};
    for (const DocLayer& layer : layers)
        project.artboards[0].layers.push_back(std::make_shared<const DocLayer>(layer));
    return project;
}

// A rectangle that moves.
inline DocLayer moving_box(int i, double width, double height) {
    DocLayer layer = test_layer(fill("box-{}", i), layer_kind::Solid{});
    // The remainders scatter the boxes without chance, so a film is the same each time: box 10 is
    // at y = 370 % 300 = 70 and moves from x = 130 to 710.
    layer.props = {{"position.y", double(i * 37 % 300)},
                   {"size.width", width},
                   {"size.height", height},
                   {"fill.color", Rgba{i % 7 / 7.f, i % 5 / 5.f, i % 3 / 3.f, 1}}};
    layer.channels = {{"position.x", soft_film_keys(i * 53 % 400, i * 71 % 900)}};
    return layer;
}

inline Project shadowed_layers(int count, double width, double height) {
    std::vector<DocLayer> layers;
    for (int i = 0; i < count; ++i) {
        layers.push_back(moving_box(i, width, height));
        // Assigns the whole list, so the shadow is the only effect of the layer.
        layers.back().parts[PartList::Effects] = {
            test_part(fill("shadow-{}", i), "drop_shadow", {{"distance", 20.0}, {"softness", 40.0}})};
    }
    return film_of_layers(layers);
}
inline Project large_shadowed_layers(int count) {
    return shadowed_layers(count, 1500, 900);
}
inline Project huge_shadowed_layers(int count) {
    return shadowed_layers(count, 3840, 2160);
}

// Rectangles, some of which move, and stars with a shadow.
inline Project mixed_layers(int count) {
    std::vector<DocLayer> layers;
    for (int i = 0; i < count; ++i) {
        DocLayer layer = moving_box(i, 60, 40);
        // The remainder by 3 chooses the kind: 0 is a box that stays, 1 a box that moves, and 2 a
        // moving star.
        if (i % 3 == 1) layer.channels = {{"position.x", soft_film_keys(i * 53 % 1800, i * 71 % 1800)}};
        if (i % 3 == 2) {
            // Replaces the box entirely. The lines below rely on the star's shape having its
            // outline as child 0 and its paint as child 1.
            layer = soft_film_star(i, test_part(fill("shadow-{}", i), "drop_shadow", {{"softness", 8.0}}));
            std::vector<Part>& star = layer.parts[PartList::Shapes][0].children;
            // The channels are cleared so that the fixed radii below aren't animated.
            star[0].channels = {};
            star[0].props = {{"outer", 60.0}, {"inner", 30.0}};
            star[1].props = {{"color", Rgba{1, i % 5 / 5.f, 0.2f, 1}}};
            layer.channels = {{"position.x", soft_film_keys(i * 53 % 1800, i * 71 % 1800)}};
        }
        // Without its channel, the box needs a fixed x instead: box 3 gets 159.
        if (i % 3 == 0) layer.channels = {}, layer.props["position.x"] = double(i * 53 % 1800);
        layer.props["position.y"] = double(i * 37 % 1000);
        layers.push_back(std::move(layer));
    }
    return film_of_layers(layers);
}

// The film needs a font beside it.
inline Project moving_letters(int count) {
    DocLayer text = test_layer("text", layer_kind::Text{});
    std::string letters;
    // Every hundredth character is a line break, beginning with index 99. The others run through
    // the alphabet.
    for (int i = 0; i < count; ++i) letters += i % 100 == 99 ? '\n' : char('a' + i % 26);
    text.props = {{"text", letters}, {"font.size", 10.0}, {"font.family", std::string("Sans")}};
    // The minus applies before the remainder, which keeps its sign: letter 25 moves from -5 to 25.
    // Line breaks get a channel too, so indices and characters stay aligned.
    for (int i = 0; i < count; ++i)
        text.char_channels.push_back(
            {"offset.y", uint32_t(i), uint32_t(i + 1), soft_film_keys(-i % 20, i % 30).keys});
    Project project = film_of_layers({text});
    project.fonts = {{"Sans", "font.ttf"}};
    return project;
}

inline Project layers_in_space(int count) {
    std::vector<DocLayer> layers;
    for (int i = 0; i < count; ++i) {
        layers.push_back(moving_box(i, 700, 500));
        // The turn around y is fixed and differs by one degree from layer to layer, while the one
        // around x is animated from 0 to 40.
        layers.back().transform_3d =
            Transform3D{{{"rotation.y", 20.0 + i}}, {{"rotation.x", soft_film_keys(0, 40)}}};
    }
    return film_of_layers(layers);
}

// Draws several moments for each frame.
inline Project open_shutter(int moments) {
    Project project = soft_film();
    // The number is stored in 8 bits, so it must not exceed 255.
    project.optics.shutter_samples = uint8_t(moments);
    return project;
}

// 1 adds grain, 2 also adds a lens
inline Project film_grain(int steps) {
    // The steps build on each other, and 0 leaves the soft film as it is.
    Project project = soft_film();
    if (steps >= 1) project.optics.grain = 0.3f;
    if (steps >= 2) project.optics.lens_distortion = 0.2f, project.optics.chromatic_aberration = 0.2f;
    return project;
}

}  // namespace stage
