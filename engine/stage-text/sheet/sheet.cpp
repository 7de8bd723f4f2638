// Draws the text features in several scripts: one picture for each group of features, one column for each
// script. Usage: text_sheet <folder>.
#include <cstdio>
#include <functional>

#include "base/files.h"
#include "stage-media/still/encode.h"
#include "stage-paint/painter.h"
#include "stage-text/fonts/fonts.h"

using namespace stage;

namespace {

struct Script {
    std::string family;
    std::string line, list;
};
const Script scripts[] = {
    {"Noto Sans CJK KR", "다람쥐 헌 쳇바퀴에 타고파. 글자를 곱게 놓는 일은 늘 어렵다", "하나\n둘\n셋"},
    {"Noto Sans", "The office waffle, AVATAR and a Quick brown fox jump", "One\nTwo\nThree"},
    {"Noto Sans Arabic", "النص العربي يكتب من اليمين إلى اليسار 123 مع الأرقام", "واحد\nاثنان\nثلاثة"},
    {"Noto Sans Hebrew", "טקסט בעברית נכתב מימין לשמאל 123 עם מספרים", "אחת\nשתיים\nשלוש"},
    {"Noto Sans Thai", "ภาษาไทยไม่มีช่องว่างระหว่างคำจึงต้องใช้พจนานุกรม", "หนึ่ง\nสอง\nสาม"},
    {"Noto Sans Devanagari", "क्षत्रिय हिन्दी में संयुक्त अक्षर होते हैं और मात्राएँ भी", "एक\nदो\nतीन"},
};

struct Cell {
    const char* name;
    std::function<void(TextSource&, const Script&)> set;
};

constexpr uint32_t cell_width = 300, cell_height = 150, text_width = 260, text_height = 90;

TextSource source_of(const Script& script, const std::string& text) {
    TextSource source;
    source.box = TextBox::AutoHeight;
    source.width = text_width;
    source.figma_rules = true;
    TextSpan span;
    span.text = text;
    span.families = {script.family, "Noto Sans"};
    span.size = 20;
    span.fills = {{0.1f, 0.1f, 0.15f, 1}};
    span.line_height = {LineHeight::Kind::Ratio, 1.3};
    source.spans = {span};
    source.paragraphs = {ParagraphStyle{}};
    return source;
}

Cell aligned(const char* name, TextAlign align, bool figma, TextAlign last = TextAlign::Start) {
    return {name, [=](TextSource& source, const Script&) {
                source.figma_rules = figma;
                source.paragraphs[0].align = align;
                source.paragraphs[0].last_line_align = last;
            }};
}

Cell overflowing(const char* name, TextOverflow overflow, bool figma) {
    return {name, [=](TextSource& source, const Script& script) {
                source.figma_rules = figma;
                source.box = TextBox::Fixed;
                source.height = 60;
                source.overflow = overflow;
                source.spans[0].text = script.line + " " + script.line;
            }};
}

Cell animated(const char* name, std::function<void(TextAnimator&)> set, bool whole = false) {
    return {name, [=](TextSource& source, const Script&) {
                RangeSelector half;
                half.shape = whole ? SelectorShape::Square : SelectorShape::RampUp;
                TextAnimator animator;
                animator.selectors = {half};
                set(animator);
                source.animators = {animator};
            }};
}

Cell decorated(const char* name, std::function<void(TextSpan&)> set) {
    return {name, [=](TextSource& source, const Script&) { set(source.spans[0]); }};
}

Cell listed(const char* name, TextList list, uint8_t level) {
    return {name, [=](TextSource& source, const Script& script) {
                source.spans[0].text = script.list;
                source.paragraphs[0].list = list;
                source.paragraphs[0].level = level;
            }};
}

Cell trimmed(const char* name, TextTopTrim top, bool bottom, TextVerticalAlign align, bool figma) {
    return {name, [=](TextSource& source, const Script&) {
                source.figma_rules = figma;
                source.box = TextBox::Fixed;
                source.height = text_height;
                source.top_trim = top;
                source.trim_bottom = bottom;
                source.vertical_align = align;
            }};
}

const std::pair<const char*, std::vector<Cell>> pages[] = {
    {"align",
     {aligned("start", TextAlign::Start, true), aligned("center", TextAlign::Center, true),
      aligned("end", TextAlign::End, true), aligned("justify", TextAlign::Justify, true),
      aligned("own start", TextAlign::Start, false), aligned("own center", TextAlign::Center, false),
      aligned("own end", TextAlign::End, false), aligned("own justify", TextAlign::Justify, false),
      aligned("own justify all", TextAlign::Justify, false, TextAlign::Justify)}},
    {"box",
     {listed("ordered", TextList::Ordered, 1), listed("ordered level 3", TextList::Ordered, 3),
      listed("unordered", TextList::Unordered, 1),
      trimmed("cap top", TextTopTrim::CapHeight, true, TextVerticalAlign::Top, true),
      trimmed("x middle", TextTopTrim::XHeight, true, TextVerticalAlign::Middle, true),
      trimmed("cap bottom", TextTopTrim::CapHeight, true, TextVerticalAlign::Bottom, true),
      trimmed("own cap top", TextTopTrim::CapHeight, true, TextVerticalAlign::Top, false),
      trimmed("own bottom", TextTopTrim::None, false, TextVerticalAlign::Bottom, false)}},
    {"overflow",
     {overflowing("visible", TextOverflow::Visible, true), overflowing("hidden", TextOverflow::Hidden, true),
      overflowing("clip", TextOverflow::Clip, true), overflowing("ellipsis", TextOverflow::Ellipsis, true),
      overflowing("own hidden", TextOverflow::Hidden, false), overflowing("own clip", TextOverflow::Clip, false),
      overflowing("own ellipsis", TextOverflow::Ellipsis, false), overflowing("own fit", TextOverflow::Fit, false),
      overflowing("own fit size", TextOverflow::FitFontSize, false)}},
    {"style",
     {decorated("underline", [](TextSpan& span) { span.underline = true; }),
      decorated("strikethrough", [](TextSpan& span) { span.strikethrough = true; }),
      decorated("upper", [](TextSpan& span) { span.letter_case = TextCase::Upper; }),
      decorated("small caps", [](TextSpan& span) { span.letter_case = TextCase::SmallCaps; }),
      decorated("bold italic", [](TextSpan& span) { span.weight = 700, span.italic = true; }),
      decorated("spaced", [](TextSpan& span) { span.letter_spacing = 4; }),
      decorated("wide", [](TextSpan& span) { span.horizontal_scale = 1.5; }),
      decorated("superscript", [](TextSpan& span) { span.position = TextPosition::Superscript; }),
      decorated("stroke", [](TextSpan& span) { span.strokes = {{{0.9f, 0.3f, 0.2f, 1}, {}}}; }),
      decorated("background",
                [](TextSpan& span) {
                    span.background = TextBackground{{0.8f, 0.9f, 1, 1}, {}, 4, 1};
                })}},
    {"animators",
     {animated("offset", [](TextAnimator& a) { a.position = TextVector{0, 20, {}}; }),
      animated("opacity", [](TextAnimator& a) { a.opacity = 0, a.opacity_mode = OpacityMode::Fade; }),
      animated("scale", [](TextAnimator& a) { a.scale = TextVector{0.3, 0.3, {}}; }),
      animated("rotation", [](TextAnimator& a) { a.rotation = 60; }),
      animated("skew", [](TextAnimator& a) { a.skew = 40; }),
      animated("tracking", [](TextAnimator& a) { a.letter_spacing = 6; }),
      animated("colour", [](TextAnimator& a) { a.fill = ColorAdjust{Rgba{1, 0, 0, 1}, {}, {}, {}, {}}; }),
      animated("blur", [](TextAnimator& a) { a.blur = Point{4, 4}; }),
      animated("character", [](TextAnimator& a) { a.char_offset = 3; }, true),
      {"path", [](TextSource& source, const Script&) {
           TextPathSpec path;
           path.path.points = {{{0, 80}, {}, {60, -90}}, {{260, 60}, {-80, 60}, {}}};
           source.path = path;
           source.spans[0].size = 14;
       }}}},
};

class Sheet {
  public:
    Sheet(uint32_t columns, uint32_t rows)
        : width_(columns * cell_width), height_(rows * cell_height), pixels_(4 * width_ * height_, 255) {}

    void draw(const FontRegistry& fonts, const TextSource& source, uint32_t x, uint32_t y, double right) {
        const auto text = compose_text(fonts, source);
        if (!text) {
            std::printf("%s\n", fmt_text_error(text.error()).c_str());
            return;
        }
        const PixelTarget target{&pixels_[4 * (y * width_ + x)], uint32_t(right), cell_height - 20,
                                 4 * width_};
        DrawList items;
        if (source.figma_rules || source.box != TextBox::Auto) {
            Path frame;
            frame.move_to({0, 0});
            frame.line_to({text->width, 0});
            frame.line_to({text->width, text->height});
            frame.line_to({0, text->height});
            frame.close();
            items.push_back(FillItem{frame, {}, {0.93f, 0.95f, 0.97f, 1}});
        }
        const DrawList drawn = composed_text_to_draw_items(*text);
        items.insert(items.end(), drawn.begin(), drawn.end());
        if (const auto painted = paint_pixels(painter_, items, target); !painted)
            std::printf("%s\n", fmt_paint_error(painted.error()).c_str());
    }

    void save(const std::string& path) const {
        const auto file = encode_png({uint32_t(width_), uint32_t(height_)}, pixels_);
        if (!file || !write_file(path, *file)) std::printf("%s can't be written\n", path.c_str());
    }

  private:
    size_t width_, height_;
    std::vector<uint8_t> pixels_;
    VectorPainter painter_;
};

}  // namespace

int main(int count, char** arguments) {
    const std::string folder = count > 1 ? arguments[1] : ".";
    FontRegistry fonts;
    const std::string noto = "/usr/share/fonts/truetype/noto/NotoSans";
    for (const std::string& file :
         {std::string("/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc"), noto + "-Regular.ttf",
          noto + "Arabic-Regular.ttf", noto + "Hebrew-Regular.ttf", noto + "Thai-Regular.ttf",
          noto + "Devanagari-Regular.ttf"}) {
        const auto bytes = read_file(file);
        if (!bytes) continue;
        const auto faces = register_font_data(
            fonts, std::make_shared<const std::vector<uint8_t>>(bytes->begin(), bytes->end()));
        if (!faces) std::printf("%s: %s\n", file.c_str(), fmt_text_error(faces.error()).c_str());
    }
    for (const auto& [name, cells] : pages) {
        Sheet sheet(std::size(scripts), uint32_t(cells.size()));
        for (uint32_t row = 0; row < cells.size(); ++row)
            for (uint32_t column = 0; column < std::size(scripts); ++column) {
                const uint32_t x = column * cell_width, y = row * cell_height;
                TextSource label = source_of(scripts[1], cells[row].name);
                label.spans[0].size = 11;
                label.spans[0].fills = {{0.6f, 0.3f, 0.1f, 1}};
                sheet.draw(fonts, label, x + 20, y + 4, cell_width - 20);
                TextSource source = source_of(scripts[column], scripts[column].line);
                cells[row].set(source, scripts[column]);
                sheet.draw(fonts, source, x + 20, y + 20, cell_width - 20);
            }
        sheet.save(folder + "/text_" + name + ".png");
    }
}
