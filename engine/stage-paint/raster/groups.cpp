// Finds out where groups draw, and which of them don't need a canvas of their own.
#include "stage-paint/raster/bands.h"

namespace stage::raster {

namespace {

struct OpenGroup {
    Group& group;
    bool separate = true;  // only contains plain drawings that don't touch each other
};

Box grown(const Box& box, int32_t by) {
    return {box.left - by, box.top - by, box.right + by, box.bottom + by};
}

// Compares with the content before joining the box to it, or each box would overlap itself.
// Content is a single box, so a drawing in a gap counts as touching: after 0 to 10 and 20 to 30,
// one at 12 to 18 ends `separate`.
void add_member(std::vector<OpenGroup>& open, const Box& box, bool plain) {
    if (open.empty() || box.empty()) return;
    OpenGroup& owner = open.back();
    owner.separate = owner.separate && plain && owner.group.content.common(box).empty();
    owner.group.content = owner.group.content.joined(box);
}

// Tells whether the group erases what is below even where it has no pixels.
bool clears_outside(PaintBlend mode) {
    using enum PaintBlend;
    return mode == InBelow || mode == BelowIn || mode == OutsideBelow || mode == BelowAtop;
}

Box group_box(const Group& group, const Plan& plan) {
    const Box& content = group.content;
    switch (group.kind) {
        case Group::Kind::Opacity:
            return group.opacity > 0 ? content : Box{};
        case Group::Kind::Blend:
            return content;
        case Group::Kind::Clip:
            return content.common(plan.drawings[group.open].outline.box);
        case Group::Kind::Blur:
            break;
    }
    // Growing an empty box would make it look filled: 0 to 0 grown by 5 is 10 pixels wide.
    if (content.empty()) return {};
    const Box seen = grown(plan.target, plan.steps.all[group.open].reach);
    return grown(content, blur_reach(group.sigma)).common(seen);
}

// Scales both colour and opacity, since fill_color only uses the first and fill_paint takes the
// second.
void fade(Drawing& drawing, float opacity) {
    const auto part = [&](uint16_t value) { return uint16_t(float(value) * opacity + 0.5f); };
    const Color& color = drawing.color;
    drawing.color = {part(color.r), part(color.g), part(color.b), part(color.a)};
    drawing.opacity = part(drawing.opacity);
}

}  // namespace

// Needs the boxes from measure_groups. Jumps from the start of a group to its end, because the
// group's box already accounts for what is inside.
Box drawn_box(const Plan& plan) {
    Box all;
    for (uint32_t i = 0; i < plan.steps.all.size(); ++i) {
        const Step& step = plan.steps.all[i];
        if (step.kind == Step::Kind::Draw) {
            all = all.joined(plan.drawings[i].outline.box);
        } else {
            const Group& group = plan.steps.groups[step.group];
            all = all.joined(group.box);
            i = group.close;
        }
    }
    return all;
}

void measure_groups(Plan& plan) {
    if (plan.steps.groups.empty()) return;
    std::vector<OpenGroup> open;
    for (uint32_t i = 0; i < plan.steps.all.size(); ++i) {
        const Step& step = plan.steps.all[i];
        if (step.kind == Step::Kind::Draw) {
            add_member(open, plan.drawings[i].outline.box, true);
        } else if (step.kind == Step::Kind::Open) {
            open.push_back({plan.steps.groups[step.group]});
        } else {
            // The copy still refers to the group in the plan, so changes to `group` last.
            const auto [group, separate] = open.back();
            // If the parent has drawn 0 to 100 and this group only 40 to 60, it still has to cover
            // 0 to 100 to erase the rest.
            if (open.size() > 1 && clears_outside(group.mode))
                group.content = group.content.joined(open[open.size() - 2].group.content);
            group.box = group_box(group, plan);
            const bool plain = group.kind == Group::Kind::Opacity ||
                               (group.kind == Group::Kind::Blend && group.mode == PaintBlend::Normal);
            group.needless = separate && plain && !group.box.empty();
            if (group.needless)
                for (uint32_t k = group.open + 1; k < group.close; ++k) fade(plan.drawings[k], group.opacity);
            open.pop_back();
            // Comes after the pop, so that the box goes to the parent. Passing false means that an
            // inner group with a box keeps its parent from being needless, even if it is needless
            // itself.
            add_member(open, group.box, false);
        }
    }
}

}  // namespace stage::raster
