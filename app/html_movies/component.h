// A small page of HTML, CSS and script that becomes a transparent film. Its record is stored beside that
// film.
#pragma once

#include <filesystem>

#include "stage-doc/records/schema.h"

namespace app {

struct MotionBlur {
    bool enabled = false;
    uint8_t samples = 4;
    uint16_t angle = 180;  // shutter angle in degrees
    bool operator==(const MotionBlur&) const = default;
};

enum class ComponentMode : uint8_t {
    Static,    // has no script or animations, and can be moved as a layer
    Animated,  // has animations
    Linked,    // also reports when and where its events happen
};

// Connects an element of the page with the film.
struct ComponentEvent {
    std::string id, anchor, name;
    double time = 0;
    std::optional<std::array<double, 2>> point = {};  // in the page; missing until it is measured
    bool operator==(const ComponentEvent&) const = default;
};

struct Component {
    std::string name, html, css, script;
    std::optional<std::string> video;  // a file that belongs to the film
    uint32_t width = 0, height = 0;
    stage::FpsParts fps;
    uint32_t frames = 0;
    MotionBlur motion_blur;
    ComponentMode mode = ComponentMode::Animated;
    std::vector<ComponentEvent> events;
    bool operator==(const Component&) const = default;

    double duration() const { return double(frames) * fps.den() / fps.num(); }
    // The moments at which the page is drawn for a frame with motion blur, in seconds from the frame's start.
    std::vector<double> sample_times() const;
};

template <class T>
using HtmlResult = stage::Result<T, std::string>;

constexpr size_t max_component_text = 1 << 20;

bool is_component_id(std::string_view id);
HtmlResult<std::filesystem::path> html_component_path(const std::filesystem::path& projects,
                                                      std::string_view id);
HtmlResult<Component> load_html_component(const std::filesystem::path& projects, std::string_view id);
HtmlResult<void> validate_html_component(const Component& component);
std::string write_html_component_json(const Component& component);

inline constexpr stage::JsonForm<uint16_t> degrees_form = stage::unsigned_form<uint16_t>("u16");
constexpr auto json_record(MotionBlur*) {
    return stage::json_members(
        "MotionBlur", stage::json_member<&MotionBlur::enabled>("enabled", stage::Required),
        stage::json_member<&MotionBlur::samples>("samples", stage::Required),
        stage::json_member<&MotionBlur::angle>("angle", stage::Required, degrees_form));
}

inline constexpr std::string_view component_mode_names[] = {"static", "animated", "linked"};
inline constexpr auto component_mode_form = stage::choice_form<ComponentMode>(component_mode_names);

constexpr auto json_record(ComponentEvent*) {
    return stage::json_members(
        "ComponentEvent", stage::json_member<&ComponentEvent::id>("id", stage::Required),
        stage::json_member<&ComponentEvent::anchor>("anchor", stage::Required),
        stage::json_member<&ComponentEvent::name>("name", stage::Required),
        stage::json_member<&ComponentEvent::time>("time", stage::Required),
        stage::json_member<&ComponentEvent::point>("point", stage::Sparse,
                                                   stage::or_null<stage::json_form<std::array<double, 2>>>));
}

constexpr auto json_record(Component*) {
    return stage::json_members(
        "Component", stage::json_member<&Component::name>("name", stage::Required),
        stage::json_member<&Component::html>("html", stage::Required),
        stage::json_member<&Component::css>("css", stage::Required),
        stage::json_member<&Component::script>("script", stage::Required),
        stage::json_member<&Component::video>("video", stage::Always,
                                              stage::or_null<stage::json_form<std::string>>),
        stage::json_member<&Component::width>("width", stage::Required),
        stage::json_member<&Component::height>("height", stage::Required),
        stage::json_member<&Component::fps>("fps", stage::Required),
        stage::json_member<&Component::frames>("frames", stage::Required),
        stage::json_member<&Component::motion_blur>("motion_blur", stage::Always),
        stage::json_member<&Component::mode>("mode", stage::Sparse, component_mode_form),
        stage::json_member<&Component::events>("events", stage::Sparse));
}

}  // namespace app
