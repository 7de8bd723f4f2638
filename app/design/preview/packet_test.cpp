// Tests what packets draw and why they are refused.
#include "design/preview/testing.h"

namespace app::preview {
namespace {

using namespace stage;

// An opaque colour and the letter that stands for it in the expected pictures.
struct Letter {
    char letter;
    int r, g, b;
};
// Two of them are blends over white: p is red at half opacity and h is black at half opacity,
// since 255 / 2 is about 128.
constexpr Letter letters[] = {{'.', 255, 255, 255}, {'r', 255, 0, 0},   {'g', 0, 255, 0},
                              {'b', 0, 0, 255},     {'k', 0, 0, 0},     {'c', 0, 255, 255},
                              {'p', 255, 128, 128}, {'y', 255, 255, 0}, {'h', 128, 128, 128}};

// Writes one letter for each pixel and a slash between rows, so a failed test shows both pictures
// as text. A colour that isn't in the table, such as a partly covered edge, becomes a question
// mark.
std::string picture_text(const Pixels& pixels) {
    std::string text;
    for (uint32_t y = 0; y < pixels.size.height; ++y) {
        for (uint32_t x = 0; x < pixels.size.width; ++x) {
            const uint32_t c = pixels.row(y)[x];
            // Allows a difference of 2 in each channel, because the painter and the engine may
            // round differently. The letters' colours are much further apart than that, so at most
            // one can match.
            const auto near = [&](int shift, int v) { return std::abs(int(c >> shift & 255) - v) <= 2; };
            const auto found = std::ranges::find_if(letters, [&](const Letter& l) {
                return near(0, l.r) && near(8, l.g) && near(16, l.b) && near(24, 255);
            });
            text += found == std::end(letters) ? '?' : found->letter;
        }
        text += '/';
    }
    // Removes the slash after the last row. The picture must have at least one row, or there would
    // be nothing to remove.
    text.pop_back();
    return text;
}

// All tests share a device. It is released before the program ends, because the driver shuts down first.
class Packets : public testing::Test {
  public:
    static void SetUpTestSuite() { renderer = std::make_unique<DesignRenderer>(); }
    static void TearDownTestSuite() { renderer = nullptr; }
    inline static std::unique_ptr<DesignRenderer> renderer;
};

// Returns the picture or, if reading or drawing fails, the reason. Both are plain text, so the
// tests can compare either with one string.
std::string picture_of(const std::string& packet) {
    const auto read = read_packet(packet);
    if (!read) return read.error();
    const auto drawn = render_design_packet(*Packets::renderer, *read);
    return drawn ? picture_text(drawn->pixels) : drawn.error();
}

// Without brackets, because the helpers that build packets put them around the numbers.
constexpr std::string_view red = "1,0,0,1", green = "0,1,0,1", blue = "0,0,1,1", black = "0,0,0,1";
// Covers the usual picture of 8 x 4 pixels completely.
constexpr std::string_view box_path = "M 0 0 L 8 0 L 8 4 L 0 4 Z";

// Makes a single black part, so that it stands out from the red box that carries it. The comma is
// added only with members, as JSON allows none before a closing brace. Lone braces pass through
// fill unchanged, and only {} is replaced.
std::string part(std::string_view members, std::string_view path = box_path) {
    return stage::fill("'parts':[{'path':'{}','color':[0,0,0,1]{}{}}]", path, members.empty() ? "" : ",",
                       members);
}
// Takes one or more scopes separated by commas, with the outermost first.
std::string scoped(std::string_view scopes) {
    return stage::fill("'scopes':[{}]", scopes);
}
// By itself this effect changes nothing, with full opacity and no blur. What a test sees therefore
// comes from the members it adds.
std::string effect(std::string_view members) {
    return stage::fill("{'id':'e','opacity':1,'blur':0{}{}}", members.empty() ? "" : ",", members);
}
std::string effect_scope(std::string_view members) {
    return scoped(stage::fill("{'type':'Effect','fx':{}}", effect(members)));
}

TEST_F(Packets, DrawTheirItems) {
    // Two stops share the position 0.5, which makes a hard edge: red up to the middle and blue
    // after it. Over 8 pixels the colour changes exactly between columns 3 and 4, so no pixel
    // holds a mixture.
    const std::string stops = "'stops':[[0,[1,0,0,1]],[0.5,[1,0,0,1]],[0.5,[0,0,1,1]],[1,[0,0,1,1]]]";
    // Without radius and spread the shadow is an exact copy of the shape. For a 3 x 2 box it
    // covers columns 2 to 4 of rows 1 and 2, and the box hides column 2 of row 1.
    const std::string shadow = "{'offset':[2,1],'color':[0,0,0,1],'radius':0,'spread':0,'behind':false}";
    // In image 8 the view moves the 2 x 1 box by one pixel within a tile of 4 x 2. Repeated, it
    // covers columns 1, 2, 5 and 6 of rows 0 and 2, and an opacity of 0.5 turns its black into h.
    const std::string images =
        // Red and green above blue and white; then a tile with a black square.
        "'width':8,'height':4,'images':[{'id':7,'width':2,'height':2,'data':'/wAA/wD/AP8AAP///////w=='},"
        "{'id':8,'width':4,'height':2,'tile':{'items':[" +
        box(black, "", "1,0,0,1,0,0", "2,1") + "],'views':[[1,0,0,1,1,0]]}}]";
    // The matrix is the identity, so the plane lies flat on the picture, and `depth` holds the
    // factors of x and y and a constant. The planes below have the depths x and 8 - x, which meet
    // at x = 4. At x = 1 they are 1 for red and 7 for blue, and blue is seen, so the larger depth
    // lies in front.
    const auto plane = [](std::string_view id, std::string_view depth) {
        return stage::fill(
            "{'type':'Plane','id':'{}','matrix':[1,0,0,0,1,0,0,0,1],'rect':[0,0,8,4],'depth':[{}]}", id,
            depth);
    };
    // `members` describes the picture itself. A case that gives its own replaces the usual size,
    // so it has to name width and height again.
    struct Case {
        std::string_view name;
        std::vector<std::string> items;
        std::string_view picture;
        std::string_view members = "'width':8,'height':4";
    };
    // The quarter turn maps (x, y) to (4 - y, x), which puts a 4 x 2 box on columns 2 and 3 of all
    // rows. In the fading group, red first hides green and then fades, so no green shows through.
    // Multiplied, yellow leaves green as it is, while red turns it black from column 4 on. For the
    // large circle, replace writes over five characters at position 11 and so depends on the exact
    // text from box. The grey shadow is h because 0.214 in linear light is about 0.5 in sRGB.
    const Case cases[] = {
        {"later items lie above",
         {box(red), box(green, "", "1,0,0,1,2,1", "3,2")},
         "rrrrrrrr/rrgggrrr/rrgggrrr/rrrrrrrr"},
        {"a quarter turn", {box(red, "", "0,1,-1,0,4,0", "4,2")}, "..rr..../..rr..../..rr..../..rr...."},
        {"the edge of a large circle",  // turned by 18 degrees, where curves miss it most
         {box(red, "", "0.9510565163,-0.3090169944,0.3090169944,0.9510565163,-25200.9702,7160.6096",
              "40000,40000")
              .replace(11, 5, "true")},
         "./?/r/r",
         "'width':1,'height':4"},
        {"no colour, nothing to see", {box("1,0,0,0")}, "......../......../......../........"},
        {"parts instead of the box",
         {box(red, part("", "M 0 0 L 2 0 L 2 2 L 0 2 Z"))},
         "kk....../kk....../......../........"},
        {"even-odd",
         {box(red, part("'evenodd':true", "M 0 0 L 8 0 L 8 4 L 0 4 Z M 2 1 L 4 1 L 4 3 L 2 3 Z"))},
         "kkkkkkkk/kk..kkkk/kk..kkkk/kkkkkkkk"},
        {"a gradient whose stops meet",
         {box(red,
              part(stage::fill("'gradient':{'kind':'GRADIENT_LINEAR','matrix':[8,0,0,4,0,0],{}}", stops)))},
         "rrrrbbbb/rrrrbbbb/rrrrbbbb/rrrrbbbb"},
        {"stops in any order",
         {box(red, part("'gradient':{'kind':'GRADIENT_LINEAR','matrix':[8,0,0,4,0,0],'stops':[[1,[1,0,0,1]],["
                        "0,[1,0,0,1]]]}"))},
         "rrrrrrrr/rrrrrrrr/rrrrrrrr/rrrrrrrr"},
        {"a gradient without length is its end",
         {box(red,
              part(stage::fill("'gradient':{'kind':'GRADIENT_RADIAL','matrix':[0,0,0,0,0,0],{}}", stops)))},
         "bbbbbbbb/bbbbbbbb/bbbbbbbb/bbbbbbbb"},
        {"an image once",
         {box(red, part("'pattern':{'id':7,'matrix':[1,0,0,1,1,1],'repeat':false,'opacity':1}"))},
         "......../.rg...../.b....../........",
         images},
        {"an image again and again",
         {box(red, part("'pattern':{'id':7,'matrix':[1,0,0,1,0,0],'repeat':true,'opacity':1}"))},
         "rgrgrgrg/b.b.b.b./rgrgrgrg/b.b.b.b.",
         images},
        {"a pattern of items",
         {box(red, part("'pattern':{'id':8,'matrix':[1,0,0,1,0,0],'repeat':true,'opacity':0.5}"))},
         ".hh..hh./......../.hh..hh./........",
         images},
        {"a clip",
         {box(red, scoped("{'type':'Clip','id':'c','path':'M 0 0 L 2 0 L 2 2 L 0 2 "
                          "Z','matrix':[1,0,0,1,3,1],'evenodd':false}"))},
         "......../...rr.../...rr.../........"},
        {"a group fades as one",
         {box(green, scoped("{'type':'Opacity','id':'o','opacity':0.5}")),
          box(red, scoped("{'type':'Opacity','id':'o','opacity':0.5}"))},
         "pppppppp/pppppppp/pppppppp/pppppppp"},
        {"multiplied",
         {box(green), box("1,1,0,1", scoped("{'type':'Blend','id':'b','mode':'MULTIPLY'}")),
          box(red, scoped("{'type':'Blend','id':'c','mode':'MULTIPLY'}"), "1,0,0,1,4,0")},
         "ggggkkkk/ggggkkkk/ggggkkkk/ggggkkkk"},
        {"multiplied within a clip",
         {box(green), box(red, scoped("{'type':'Clip','id':'c','path':'M 0 0 L 2 0 L 2 2 L 0 2 "
                                      "Z','matrix':[1,0,0,1,3,1],'evenodd':false},"
                                      "{'type':'Blend','id':'b','mode':'MULTIPLY'}"))},
         "gggggggg/gggkkggg/gggkkggg/gggggggg"},
        {"a hard shadow",
         {box(red, effect_scope("'shadow':" + shadow), "1,0,0,1,0,0", "3,2")},
         "rrr...../rrrkk.../..kkk.../........"},
        {"a grey one, in linear light",
         {box(red,
              effect_scope("'shadow':{'offset':[2,1],'color':[0.214,0.214,0.214,1],'radius':0,'spread':0,"
                           "'behind':false}"),
              "1,0,0,1,0,0", "3,2")},
         "rrr...../rrrhh.../..hhh.../........"},
        {"an item's own effect",
         {box(red, "'effect':" + effect("'invert':1"))},
         "cccccccc/cccccccc/cccccccc/cccccccc"},
        {"an effect in a clip",
         {box(red, scoped("{'type':'Clip','id':'c','path':'M 0 0 L 2 0 L 2 2 L 0 2 "
                          "Z','matrix':[1,0,0,1,3,1],'evenodd':false},"
                          "{'type':'Effect','fx':" +
                          effect("'invert':1") + "}"))},
         "......../...cc.../...cc.../........"},
        {"a matte cuts what follows it",
         {box(black, scoped("{'type':'Matte','id':'m','source':true,'luma':false}"), "1,0,0,1,1,1", "2,2"),
          box(red, scoped("{'type':'Matte','id':'m','source':false,'luma':false}")),
          box(blue, "", "1,0,0,1,7,0")},
         ".......b/.rr....b/.rr....b/.......b"},
        {"black covers nothing as a luma matte",
         {box(black, scoped("{'type':'Matte','id':'m','source':true,'luma':true}")),
          box("1,1,1,1", scoped("{'type':'Matte','id':'m','source':true,'luma':true}"), "1,0,0,1,2,0"),
          box(red, scoped("{'type':'Matte','id':'m','source':false,'luma':true}"))},
         "..rrrrrr/..rrrrrr/..rrrrrr/..rrrrrr"},
        {"a matte without a source",
         {box(red, scoped("{'type':'Matte','id':'m','source':false,'luma':false}"))},
         "......../......../......../........"},
        {"planes that cut through each other",
         {box(red, scoped("{'type':'Depth','id':'d'}," + plane("p", "1,0,0"))),
          box(blue, scoped("{'type':'Depth','id':'d'}," + plane("q", "-1,0,8")))},
         "bbbbrrrr/bbbbrrrr/bbbbrrrr/bbbbrrrr"},
    };
    // Draws each case twice and expects the same picture, first by whichever way its items need
    // and then with one more item that mixes with what lies below.
    for (const Case& c : cases) {
        EXPECT_EQ(picture_of(packet_of(c.items, c.members)), c.picture) << c.name;
        // Next to something that only the engine can draw, everything else is drawn by it too.
        std::vector<std::string> more = c.items;
        // In a picture of 8 x 4 this box touches only a thousandth of the last pixel in each
        // direction, far too little to change a letter. It still has to touch the picture, because
        // only shown items decide whether the engine is used. Its id differs from those of the
        // cases, so it joins none of their groups.
        more.push_back(
            box(red, scoped("{'type':'Blend','id':'z','mode':'MULTIPLY'}"), "1,0,0,1,7.999,3.999"));
        EXPECT_EQ(picture_of(packet_of(more, c.members)), c.picture) << c.name << ", by the engine";
    }
}

// A pattern that would take too long is drawn smaller, which can't be seen here.
TEST_F(Packets, MayHoldLargePatterns) {
    // Stacks six green boxes on the left half of the tile and six blue ones on the right. Each has
    // an effect with its own id, so they form twelve groups instead of one.
    std::string items;
    for (int i = 0; i < 12; ++i)
        items +=
            stage::fill("{}{}", i ? "," : "",
                        box(i % 2 ? blue : green,
                            scoped(stage::fill("{'type':'Effect','fx':{'id':'{}','opacity':1,'blur':0}}", i)),
                            i % 2 ? "1,0,0,1,1024,0" : "1,0,0,1,0,0", "1024,1024"));
    // The factor 0.00390625 is 1 / 256, so the tile of 2048 x 1024 shrinks to 8 x 4 and fills the
    // picture once. Its halves of 1024 pixels become 4 columns each.
    const std::string pattern =
        "'pattern':{'id':1,'matrix':[0.00390625,0,0,0.00390625,0,0],'repeat':true,'opacity':1}";
    EXPECT_EQ(
        picture_of(packet_of({box(red, part(pattern))},
                             stage::fill("'width':8,'height':4,'images':[{'id':1,'width':2048,'height':1024,"
                                         "'tile':{'items':[{}],'views':[[1,0,0,1,0,0]]}}]",
                                         items))),
        "ggggbbbb/ggggbbbb/ggggbbbb/ggggbbbb");
}

// Arrays carry no names, so a value's position alone tells which field it is. Here 8 and 1 are the
// picture's size, and the last list holds a red box of 4 x 1 in a group with half opacity.
TEST_F(Packets, MayBeArrays) {
    EXPECT_EQ(picture_of("['a',false,0,false,false,false,false,[],[],null,8,1,[1,0,0,1,0,0],[1,1,1,1],1,"
                         "[[0,[null,[['Opacity','o',0.5]],false,[1,0,0,1,0,0],[4,1],[1,0,0,1]]]]]"),
              "pppp....");
}

// Reasons are compared as whole texts, also those for malformed JSON, numbers and base64, so a
// message that is reworded has to be changed here too.
TEST_F(Packets, AreRefusedWithAReason) {
    // Has to be repeated wherever a case adds members of its own, since those replace the default
    // ones.
    const std::string size = "'width':8,'height':4";
    const auto with = [&](std::string_view item) { return packet_of({std::string(item)}); };
    const auto of_size = [](uint32_t width, uint32_t height) {
        return packet_of({}, stage::fill("'width':{},'height':{}", width, height));
    };
    // The outer braces of {{}} stay as the JSON object, and the inner pair is replaced by the
    // members.
    const auto image = [&](std::string_view members) {
        return packet_of({}, stage::fill("{},'images':[{{}}]", size, members));
    };
    const auto path = [&](std::string_view text) { return with(box(red, part("", text))); };
    const auto shadow = [](std::string_view radius) {
        return stage::fill("{'offset':[0,0],'color':[0,0,0,1],'radius':{},'spread':0,'behind':false}",
                           radius);
    };
    // `outer` goes directly before the plane in the list of scopes, so it must end with a comma
    // unless it is empty.
    const auto plane = [&](std::string_view matrix, std::string_view rect = "0,0,8,4",
                           std::string_view outer = "") {
        return with(box(red, scoped(stage::fill("{}{'type':'Plane','id':'p','matrix':[{}],'rect':[{}]}",
                                                outer, matrix, rect))));
    };
    // Both strings go just past a limit. Thirteen nested blends and the whole picture make 14
    // levels where max_levels allows 13, and the shadow here with the 32 added below makes 33
    // where max_shadows allows 32.
    std::string deep, shadows = shadow("0");
    for (int i = 0; i < 13; ++i)
        deep += stage::fill("{}{'type':'Blend','id':'{}','mode':'SCREEN'}", i ? "," : "", i);
    for (int i = 0; i < 32; ++i) shadows += "," + shadow("0");
    // One scope and 32 more make 33, one above max_scopes. They share an id, but nested scopes are
    // still counted one by one.
    std::string scopes = "{'type':'Opacity','id':'o','opacity':1}";
    for (int i = 0; i < 32; ++i) scopes += ",{'type':'Opacity','id':'o','opacity':1}";
    // Different ids keep these groups apart, so 257 of them exceed max_groups by one.
    std::vector<std::string> groups;
    for (int i = 0; i < 257; ++i)
        groups.push_back(box(red, scoped(stage::fill("{'type':'Blend','id':'{}','mode':'SCREEN'}", i))));

    // Many values lie just past a limit. 8192 x 1465 is 12,001,280 pixels, above max_area. A
    // region from 7 with a width of 2 ends at 9 in a picture 8 wide, and 4294967295 + 2 would wrap
    // to 1 in 32 bits and seem to fit. One region of 8 x 4 uses up the whole buffer, so another
    // pixel is too many. An image of 4096 x 4096 needs 64 MiB where 32 are allowed, and eight
    // base64 characters give 6 bytes where one pixel needs 4. The fields called duplicate are
    // already written by packet_of.
    const std::pair<std::string, std::string_view> cases[] = {
        {"{'session':'a'}", "missing field `width`"},
        {packet_of({}, size + ",'tile':256.0"), "invalid type: floating point `256.0`, expected u32"},
        {packet_of({}, size + ",'count':0"), "duplicate field `count`"},
        {packet_of({}, size + ",'changes':null"), "duplicate field `changes`"},
        {with(box(red, "'scopes':null")), "invalid type: null, expected a sequence"},
        {with(box(red, scoped("{'id':'x'}"))), "missing field `type`"},
        {with(box(red, scoped("{'type':'clip','id':'x'}"))),
         "unknown variant `clip`, expected one of `Depth`, `Plane`, `Matte`, `Effect`, `Opacity`, `Clip`, "
         "`Blend`"},
        {with("[null,[['Effect',['e',1,0,null,[],[],null,null,null,[],null,null]]],false,[1,0,0,1,0,0],[8,4],"
              "[1,0,0,1]]"),
         "missing field `ramp`"},
        {of_size(8192, 1465), "장면 한도 초과"},
        {of_size(0, 4), "장면 한도 초과"},
        {packet_of({}, size + ",'tile':768"), "장면 한도 초과"},
        {packet_of({}, size + ",'transient':true,'base':0"), "장면 한도 초과"},
        {packet_of({}, size + ",'base':999"), "미리보기 동기화 필요"},
        {packet_of({}, size + ",'regions':[[7,0,2,1]]"), "픽셀 읽기 영역이 잘못되었습니다"},
        {packet_of({}, size + ",'regions':[[4294967295,0,2,1]]"), "픽셀 읽기 영역이 잘못되었습니다"},
        {packet_of({}, size + ",'regions':[[0,0,8,4],[0,0,1,1]]"), "픽셀 읽기 영역이 버퍼보다 큽니다"},

        {image("'id':1,'width':8193,'height':1,'data':''"), "이미지 규격 또는 식별자 오류"},
        {image("'id':1,'width':4096,'height':4096,'data':''"), "이미지 캐시 한도 또는 길이 초과"},
        {image("'id':1,'width':1,'height':1,'data':'AAAAAAA'"), "이미지 또는 패턴 원본 오류"},
        {image("'id':1,'width':1,'height':1,'data':'AAAA!A=='"), "Invalid symbol 33, offset 4."},
        {image("'id':1,'width':1,'height':1,'data':'AAAAAAAA'"), "이미지 픽셀 수 불일치"},
        {image("'id':1,'width':1,'height':1,'tile':{'items':[],'views':[[1,0,0,1,0,0]]}"),
         "패턴 항목 또는 배치 한도 초과"},
        {image("'id':1,'width':1,'height':1,'tile':{'items':[" + box(red) + "],'views':[[0,0,0,1,0,0]]}"),
         "패턴 배치 오류"},
        {with(box(red, part("'pattern':{'id':7,'matrix':[1,0,0,1,0,0],'repeat':true,'opacity':1}"))),
         "이미지 동기화 필요"},

        {with(box(red, "", "1,0,0,1,0,0", "0,4")), "도형 값 오류"},
        {with(box("2,0,0,1")), "도형 값 오류"},
        {with(box(red, "", "1e9,0,0,1,0,0")), "도형 값 오류"},
        {with(box(red, scoped(scopes))), "그룹 깊이 한도 초과"},
        {with(box(red, part("'gradient':{'kind':'GRADIENT_LINEAR','matrix':[1,0,0,1,0,0],'stops':[]}"))),
         "그라데이션 오류"},
        {with(box(red, part("'gradient':{'kind':'LINEAR','matrix':[1,0,0,1,0,0],'stops':[[0,[0,0,0,1]],[1,[0,"
                            "0,0,1]]]}"))),
         "그라데이션 종류 오류"},
        {with(box(red, scoped("{'type':'Opacity','id':'o','opacity':2}"))), "그룹 합성 값 오류"},
        {with(box(red, scoped(stage::fill("{'type':'Depth','id':'{}'}", std::string(257, 'x'))))),
         "마스크 ID 한도 초과"},
        {packet_of({box(red)}, size).replace(packet_of({box(red)}, size).find("[[0,"), 4, "[[1,"),
         "도형 순서 오류"},
        {packet_of({}, size).replace(packet_of({}, size).find("'count':0"), 9, "'count':1"), "도형 누락"},

        {path("M0 0 L 1 1"), "경로 형식 오류"},
        {path("M 0,0 L 1 1"), "경로 형식 오류"},
        {path("M 1e3 0"), "경로 형식 오류"},
        {path("M 0"), "Unexpected EOF"},
        {path("M 0 L 1 1"), "Unable to parse a number"},
        {path("M 0 0 Z 1 1"), "Unable to parse a number"},
        {path("M 0 0 L 1000001 0"), "경로 한도 초과"},
        {path("M 0 0 L 0" + std::string(400, '9') + " 0"), "경로 한도 초과"},

        {with(box(red, effect_scope("'gain':0.5"))), "그림자 한도 초과"},
        {with(box(red, effect_scope(stage::fill("'inner':[{}]", shadows)))), "그림자 한도 초과"},
        {with(box(red, effect_scope("'shadow':" + shadow("513")))), "그림자 범위 오류"},
        {with(box(red, effect_scope("'texture':{'size':[1,1],'seed':1,'radius':600,'clip':true}"))),
         "텍스처 반경 오류"},
        {with(box(red, scoped("{'type':'Blend','id':'b','mode':'PASS_THROUGH'}"))), "레이어 혼합 모드 오류"},
        {with(box(red, scoped(deep))), "효과 중첩 한도"},
        {packet_of(groups), "효과 레이어 한도 초과"},
        {plane("1,0,0,0,1,0,0,0,0"), "3D 카메라 경계 오류"},
        {plane("1,0,0,0,1,0,0,0,1", "8,0,8,4"), "3D 투영 범위 오류"},
        {plane("1,0,0,0,1,0,0,0,1", "0,0,8,4", "{'type':'Depth','id':'d'},"), "깊이 식 누락"},
        {with(box(red, scoped("{'type':'Depth','id':'d'}"))), "깊이 평면 누락"},
    };
    // Shows just the start of the packet on failure, as those with hundreds of groups or digits
    // are very long.
    for (const auto& [packet, reason] : cases) EXPECT_EQ(picture_of(packet), reason) << packet.substr(0, 400);
}

}  // namespace
}  // namespace app::preview
