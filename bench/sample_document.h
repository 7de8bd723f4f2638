// A typical document: layers with fixed and animated properties, effects and text.
#pragma once

#include "stage-doc/records/records.h"

// With 5,000 layers, the file has about 10 MB.
inline stage::Project sample_document(size_t layers) {
    using namespace stage;
    Project project;
    project.width = 1920;
    project.height = 1080;
    project.next_id = layers + 1;
    std::vector<LayerPtr> made;
    for (size_t i = 0; i < layers; ++i) {
        std::string number = std::to_string(i);
        auto layer = std::make_shared<DocLayer>();
        layer->id = "layer-" + number;
        // Names and text contain characters of several bytes, and the text below also has
        // quotation marks, which JSON must escape.
        layer->name = "제목 " + number;
        // Starts repeat every 60 layers, so layer 61 lasts from 1 to 13.5.
        layer->range = {double(i % 60), double(i % 60) + 12.5};
        layer->props = {{"fill", Rgba{1, 0.5f, 0.25f, 1}},
                        {"opacity", 0.75},
                        {"position.x", double(i * 37 % 1920)},
                        {"position.y", double(i * 101 % 10800) / 10},
                        {"size.height", 180.0},
                        {"size.width", 320.0},
                        {"text", std::string("가나다라 \"마바사\"")}};
        Channel rotation;
        // Four keys at 0, 0.4, 0.8 and 1.2, alternating between linear and Bezier so that both
        // forms occur in the file.
        for (int k = 0; k < 4; ++k) {
            Interp interp = interp::Linear{};
            if (k % 2) interp = interp::Bezier{0.25, 0.1, 0.25, 1};
            // The value depends on the layer and not on k: layer 5 gets 39595 % 36000 / 100 =
            // 35.95 in each key.
            rotation.keys.push_back({k * 0.4, double(i * 7919 % 36000) / 100, interp});
        }
        layer->channels["rotation"] = std::move(rotation);
        Part blur;
        blur.id = "part-" + number;
        blur.kind = "blur";
        blur.props["radius"] = 12.0;
        layer->parts[PartList::Effects].push_back(std::move(blur));
        made.push_back(std::move(layer));
    }
    DocArtboard artboard;
    artboard.id = "main";
    artboard.layers = std::move(made);
    project.artboards.push_back(std::move(artboard));
    return project;
}
