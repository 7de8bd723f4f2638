/*
 * Cuts the requested number of bars into sections, gives each section a kind, and derives the
 * chord and the fill of each bar from that. It also arranges the notes of a chord closely
 * together. Nothing is kept between calls, so equal input gives equal plans.
 */
#include "editor_synth/bars.h"

namespace app {

namespace {

struct Section {
    SectionKind kind;
    bool other = false;
};

// Counts back from the final Peak, so the sections before it cycle through Main, Peak and Build.
// Six sections give Intro, Build, Main, Peak, Build, Peak.
Section plan_section(size_t section, size_t sections) {
    using enum SectionKind;
    if (section == 0) return {Intro};
    if (section + 1 == sections) return {Peak};
    if (sections >= 4 && section == 1) return {sections == 4 ? Main : Build};
    const size_t to_come = (sections - section - 1) % 3;
    if (sections >= 4 && to_come == 1) return {Build, true};
    return {to_come == 2 ? Peak : Main};
}

}  // namespace

std::vector<BarPlan> plan_bars(size_t bars, const MoodStyle& style) {
    const size_t length = bars < 8 ? 2 : bars <= 40 ? 4 : 8;
    const size_t sections = std::max<size_t>(bars / length, 1);
    std::vector<BarPlan> plans;
    for (size_t i = 0; i < bars; ++i) {
        // Bars left over by the division join the last section: 10 bars make two sections, and
        // bars 8 and 9 become bars 4 and 5 of section 1.
        const size_t section = std::min(i / length, sections - 1), bar = i - section * length;
        const bool is_last = section + 1 == sections;
        Section planned = plan_section(section, sections);
        if (sections == 1) planned = {i == 0 ? SectionKind::Build : SectionKind::Main};
        BarPlan plan = {
            .section = section,
            .bar = bar,
            .section_bars = is_last ? bars - section * length : length,
            .chord = i + 1 == bars ? style.last : (planned.other ? style.other : style.main)[bar % 4],
            .kind = planned.kind,
            .other = planned.other};
        // Testing `is_last` first keeps plan_section from being asked about a section past the
        // end.
        plan.fill = bar + 1 == plan.section_bars &&
                    (is_last || plan_section(section + 1, sections).kind > planned.kind);
        plans.push_back(plan);
    }
    return plans;
}

std::vector<int> voice_chord(int pitch, std::span<const int> intervals, int base) {
    std::vector<int> notes;
    for (int interval : intervals) notes.push_back(note_above(base, pitch + interval));
    std::ranges::sort(notes);
    // Two notes a semitone apart sound harsh, so the lower one moves up an octave.
    for (size_t i = 0; i + 1 < notes.size(); ++i) {
        // With base 59, a C major seventh starts as 59, 60, 64, 67. The 59 becomes 71, which is
        // why the notes are sorted again.
        if (notes[i + 1] == notes[i] + 1) notes[i] += 12;
    }
    std::ranges::sort(notes);
    return notes;
}

}  // namespace app
