// Tests what is kept between the frames of a canvas.
#include <random>

#include "design/preview/lookahead.h"
#include "design/preview/testing.h"

namespace app::preview {
namespace {

using namespace stage;

// Acts like a page: after its first frame it only sends changes.
struct Page {
    std::vector<std::string> items;
    std::string view = "1,0,0,1,0,0", more = "'tile':256", session = "a";
    uint32_t width = 1000, height = 600;
    // Sent as the base of the next packet. 0 means that there is no frame to build on: all items
    // are then sent, with a base of null.
    uint64_t stamp = 0;
    // Only referenced, so that several pages can share one renderer.
    DesignRenderer& renderer;
    std::vector<double> numbers = {};  // of the last reply

    explicit Page(DesignRenderer& r) : renderer(r) {}

    // Returns the picture, or the reason why there is none.
    Drawn<Pixels> send(const std::vector<size_t>& changed = {}) {
        std::string changes;
        const bool whole = stamp == 0;
        // Only the items named in changed are sent after the first frame, each with its index.
        // With an empty list, a packet still carries the view, the size and the count.
        for (size_t i = 0; i < items.size(); ++i)
            if (whole || std::ranges::find(changed, i) != changed.end())
                changes += stage::fill("{}[{},{}]", changes.empty() ? "" : ",", i, items[i]);
        const std::string base = whole ? "null" : std::to_string(stamp);
        const auto packet = read_packet(stage::fill(
            "{'session':'{}','view':[{}],'background':[1,1,1,1],'width':{},'height':{},'count':{},'base':{},"
            "'changes':[{}],'metrics':true,'profile_pan':true,{}}",
            session, view, width, height, items.size(), base, changes, more));
        if (!packet) return refuse(packet.error());
        auto drawn = render_design_packet(renderer, *packet);
        // A frame that the renderer refuses sets this back to 0, so the next send starts over. A
        // packet that can't even be read returns earlier and leaves the stamp alone.
        stamp = drawn ? drawn->stamp : 0;
        if (!drawn) return refuse(drawn.error());
        // Reads the head as a row of doubles, from which found and drawn pick entries 5 and 6.
        const auto* begin = reinterpret_cast<const double*>(drawn->head.data());
        numbers.assign(begin, begin + drawn->head.size() / sizeof(double));
        return std::move(drawn->pixels);
    }
    void move_to(int x, int y) { view = stage::fill("1,0,0,1,{},{}", x, y); }
    double found() const { return numbers.at(5); }
    double drawn() const { return numbers.at(6); }
};

// The fixed seed keeps the boxes the same from run to run. They start between -500 and 1499 across
// and -400 and 1099 down, so some lie outside the view, and their alpha of 0.7 makes a wrong order
// visible. Every third one, from the first on, also has an opacity scope.
std::vector<std::string> many_boxes(int count) {
    std::mt19937 random(3);
    const auto number = [&](int most) { return int(random() % uint32_t(most)); };
    std::vector<std::string> items;
    for (int i = 0; i < count; ++i)
        items.push_back(box(stage::fill("0.{},0.{},0.{},0.7", number(10), number(10), number(10)),
                            i % 3 ? "" : "'scopes':[{'type':'Opacity','id':'o','opacity':0.8}]",
                            stage::fill("0.9,0.2,-0.2,0.9,{},{}", number(2000) - 500, number(1500) - 400),
                            stage::fill("{},{}", 5 + number(120), 5 + number(90))));
    return items;
}

int largest_difference(const Pixels& a, const Pixels& b) {
    // Bytes differ by at most 255, so 256 fails any limit the tests set.
    if (!(a.size == b.size)) return 256;
    int largest = 0;
    for (size_t i = 0; i < a.byte_count(); ++i)
        largest = std::max(largest, std::abs(int(a.bytes.get()[i]) - b.bytes.get()[i]));
    return largest;
}

TEST(Frames, ReuseTheirTiles) {
    DesignRenderer renderer;
    Page page(renderer);
    page.items = many_boxes(300);
    ASSERT_TRUE(page.send());
    EXPECT_EQ(page.found(), 0);
    // 1000 by 600 pixels need 4 columns and 3 rows of tiles of 256.
    EXPECT_EQ(page.drawn(), 12);
    const auto whole = [&] {  // the same picture, drawn without tiles
        Page once(renderer);
        once.items = page.items, once.view = page.view, once.more = "'transient':true";
        return once.send().value();
    };
    // The view now shows x from 300 to 1300 and y from -40 to 560, which is columns 1 to 5 and
    // rows -1 to 2, or 20 tiles. Columns 1 to 3 of rows 0 to 2 were there before, so 9 are found
    // and 11 drawn.
    page.move_to(-300, 40);
    EXPECT_LE(largest_difference(page.send().value(), whole()), 2);
    EXPECT_EQ(page.found(), 9);
    EXPECT_EQ(page.drawn(), 11);
    page.view = "1,0,0,1,-300.0000001,39.9999999";  // adding up small steps rarely gives a whole number
    ASSERT_TRUE(page.send());
    EXPECT_EQ(page.found(), 20);

    // Only the tiles that an item touches are redrawn, both where it was and where it is.
    page.items[7] = box("0,0,0,1", "", "1,0,0,1,310,10", "20,20");
    ASSERT_TRUE(page.send({7}));
    // The box leaves column 1 (310 / 256) for column 2 (610 / 256), both in row 0, so exactly two
    // tiles are outdated.
    page.items[7] = box("0,0,0,1", "", "1,0,0,1,610,10", "20,20");
    EXPECT_LE(largest_difference(page.send({7}).value(), whole()), 2);
    EXPECT_EQ(page.drawn(), 2);
    // No item is sent as changed: the smaller count alone has to remove the last 100.
    page.items.resize(200);
    EXPECT_LE(largest_difference(page.send().value(), whole()), 2);

    // Tiles drawn during a zoom aren't kept.
    page.view = "1.5,0,0,1.5,0,0", page.more = "'tile':256,'zooming':true";
    ASSERT_TRUE(page.send());
    page.more = "'tile':256";
    // Same view as the frame before, so finding nothing shows that the zoom's tiles were not
    // stored.
    ASSERT_TRUE(page.send());
    EXPECT_EQ(page.found(), 0);
    // Tiles can't be reused after a move by half a pixel.
    page.view = "1.5,0,0,1.5,0.5,0";
    ASSERT_TRUE(page.send());
    EXPECT_EQ(page.found(), 0);
}

TEST(Frames, BatchWhatLiesTogether) {
    std::vector<TilePlace> missing;
    for (int64_t row = 0; row < 3; ++row)
        for (int64_t column = 0; column < 20; ++column) missing.push_back({column, row});
    // A row of 20 tiles is cut after 16, which is 4096 pixels, and the three equal rows are joined
    // into one batch for each part.
    EXPECT_EQ(batch_tiles(missing, 256), (std::vector<TileBatch>{{{0, 0}, 16, 3}, {{16, 0}, 4, 3}}));
    // The second row has only column 2, so it can't be joined with the two tiles above it.
    EXPECT_EQ(batch_tiles(std::vector<TilePlace>{{1, 0}, {2, 0}, {2, 1}}, 1024),
              (std::vector<TileBatch>{{{1, 0}, 2, 1}, {{2, 1}, 1, 1}}));
}

TEST(Frames, KeepWhatLiesBehindGlass) {
    DesignRenderer renderer;
    Page page(renderer);
    page.items = many_boxes(100);
    // A blurred backdrop makes the canvas depend on what lies behind, so it is kept as one
    // picture. In this test found is 1 if that picture was reused, and drawn counts the pieces.
    page.items.push_back(box("1,1,1,0.2",
                             "'scopes':[{'type':'Effect','fx':{'id':'e','opacity':1,'blur':0,'gain':5,"
                             "'backdrop':{'radius':6,'rect':[400,200,600,300]}}}]",
                             "1,0,0,1,400,200", "200,100"));
    const auto matches = [&](const Pixels& drawn) {
        Page once(renderer);
        once.items = page.items, once.view = page.view, once.more = "'transient':true";
        return largest_difference(drawn, once.send().value()) <= 2;
    };
    EXPECT_TRUE(matches(page.send().value()));
    EXPECT_EQ(page.found(), 0);
    EXPECT_TRUE(matches(page.send().value()));
    EXPECT_EQ(page.found(), 1);
    // Neither the view nor an item changed, so the kept picture is returned without drawing.
    EXPECT_EQ(page.drawn(), 0);
    // The strip is the bottom 20 rows. The glass now covers rows 180 to 280, far from it, so the
    // strip doesn't have to grow.
    page.move_to(0, -20);  // only a strip comes into view
    EXPECT_TRUE(matches(page.send().value()));
    EXPECT_EQ(page.drawn(), 1);
    EXPECT_EQ(page.found(), 1);
    for (const std::string_view place :
         {"1,0,0,1,40,40", "1,0,0,1,450,250", "1,0,0,1,370,250"}) {  // beside the glass, behind it, and both
        page.items[0] = box("0,0,0,1", "", place, "30,30");
        EXPECT_TRUE(matches(page.send({0}).value())) << place;
        // Even if a piece grows to take in the glass, 200 by 100 plus margins is far below half of
        // 1000 by 600, so the picture is still reused.
        EXPECT_EQ(page.found(), 1) << place;
    }
}

TEST(Frames, HaveGlassAtAnyZoom) {
    DesignRenderer renderer;
    Page page(renderer);
    page.items = {box("1,1,1,0.2",
                      "'scopes':[{'type':'Effect','fx':{'id':'e','opacity':1,'blur':0,'backdrop':{'radius':8,"
                      "'rect':[0,0,80,40],'glass':{'depth':200,'refraction':0.5,'dispersion':0,'angle':45,"
                      "'intensity':0.5,'splay':0}}}}]",
                      "1,0,0,1,0,0", "80,40")};
    page.width = 300, page.height = 200;
    // At 64 times, the depth of 200 comes to 12800 pixels, more than the engine accepts, so the
    // frame depends on the builder cutting it.
    for (const std::string_view view : {"64,0,0,64,0,0", "0.01,0,0,0.01,500,300"}) {
        page.view = view;
        const auto drawn = page.send();
        EXPECT_TRUE(drawn) << view << ": " << drawn.error();
    }
}

// Effects are drawn as pictures among the drawings, or as layers if something mixes with what lies below.
TEST(Frames, LookAlikeOnBothRoads) {
    DesignRenderer renderer;
    Page page(renderer);
    page.items = many_boxes(40);
    const std::string shadow = "{'offset':[3,9],'color':[0.2,0,0,0.6],'radius':14,'spread':2,'behind':true}";
    const std::string effects[] = {stage::fill("'shadow':{}", shadow), stage::fill("'inner':[{}]", shadow),
                                   "'ramp':{'radius':0,'start':[0,0],'end':[900,500]}"};
    // Every third box gets a clip and an effect. i / 3 % 3 goes through the three effects in turn,
    // and even indexes also get a blur of 5: box 0 has a shadow with blur, box 3 an inner shadow
    // without.
    for (size_t i = 0; i < page.items.size(); i += 3) {
        const std::string fx =
            stage::fill("{'id':'{}','opacity':0.9,'blur':{},{}}", i, i % 2 ? 0 : 5, effects[i / 3 % 3]);
        page.items[i] = box("0.2,0.5,0.9,0.8",
                            "'scopes':[{'type':'Clip','id':'c','path':'M 0 0 L 800 0 L 800 500 L 0 500 Z',"
                            "'matrix':[1,0,0,1,90,40],'evenodd':false},{'type':'Effect','fx':" +
                                fx + "}]",
                            stage::fill("0.9,0.3,-0.3,0.9,{},{}", 60 + i * 22, 30 + i * 11), "90,60");
    }
    page.view = "1.3,0,0,1.3,-20.4,-7.7", page.more = "'transient':true";
    const Pixels pictures = page.send().value();
    // Too small to be seen, but its blend mode mixes with what lies below, which sends the whole
    // frame down the other road.
    page.items.push_back(box("1,0,0,1", "'scopes':[{'type':'Blend','id':'b','mode':'MULTIPLY'}]",
                             "1,0,0,1,50,50", "0.001,0.001"));
    // Makes the page send all its items again. Otherwise a send without indexes would leave out
    // the box just added.
    page.stamp = 0;
    EXPECT_LE(largest_difference(pictures, page.send().value()), 4);
}

TEST(Frames, BelongToTheirSession) {
    DesignRenderer renderer;
    Page first(renderer);
    first.items = {box("1,0,0,1")};
    ASSERT_TRUE(first.send());
    const uint64_t old = first.stamp;
    ASSERT_TRUE(first.send());
    EXPECT_EQ(first.stamp, old + 1);
    // The renderer has moved on by one frame, so changes based on the older stamp no longer fit
    // its scene.
    first.stamp = old;
    EXPECT_EQ(first.send().error(), "미리보기 동기화 필요");
    ASSERT_TRUE(first.send());  // the page starts over

    // If a frame fails, its scene is dropped.
    const std::string good = std::exchange(first.items[0], box("1,0,0,1", "", "1,0,0,1,0,0", "0,0"));
    const uint64_t before = first.stamp;
    EXPECT_EQ(first.send({0}).error(), "도형 값 오류");
    // Puts the item and the stamp back as they were before the failure. That this is still refused
    // shows that the scene itself is gone.
    first.items[0] = good, first.stamp = before;
    EXPECT_EQ(first.send().error(), "미리보기 동기화 필요");
    ASSERT_TRUE(first.send());

    // Four sessions are kept.
    for (const char* name : {"b", "c", "d", "e"}) {
        Page other(renderer);
        other.session = name;
        ASSERT_TRUE(other.send());
    }
    // The four other sessions take all the places, so the first one, which was used longest ago,
    // had to go.
    EXPECT_EQ(first.send().error(), "미리보기 동기화 필요");
}

TEST(Frames, AreDrawnAheadOfAPan) {
    DesignRenderer renderer;
    Page page(renderer);
    page.items = many_boxes(60);
    page.width = 900, page.height = 500;
    ASSERT_TRUE(page.send());
    const auto look = [&](PanDirection direction) {
        // Pretends that a frame came just now and the next is a second away, so that a slow
        // machine can't make the lookahead run out of time.
        renderer.scenes.at("a").timing = {.previous = Clock::now(), .hold_until = {}, .interval = 1'000'000};
        return run_lookahead(renderer, "a", page.stamp, direction);
    };
    EXPECT_FALSE(look({1, 0}));  // nothing has moved yet
    const auto pan = [&](int x) {
        page.move_to(x, 0);
        ASSERT_TRUE(page.send());
    };
    pan(-10);
    EXPECT_FALSE(look({-1, 0}));
    EXPECT_FALSE(look({1, 0}));  // only one tile is drawn ahead per frame
    pan(-20);
    EXPECT_TRUE(look({1, 0}));
    pan(-30);
    EXPECT_TRUE(look({1, 0}));
    pan(-40);
    EXPECT_FALSE(look({1, 0}));  // the strip is full
    // 130 to 1030 is now visible, which reaches 6 pixels into column 4, starting at 1024. At 500
    // pixels high it has two tiles, and both were drawn ahead: drawn is 0 and entry 8 of the reply
    // is 2.
    pan(-130);                   // and comes into view
    EXPECT_EQ(page.drawn(), 0);
    EXPECT_EQ(page.numbers.at(8), 2);
}

TEST(Frames, LeaveTimeForOthers) {
    using std::chrono::microseconds;
    const Clock::time_point start = Clock::now();
    FrameTiming timing;
    // Times are counted from a fixed start, so the test doesn't depend on how fast it runs.
    const auto frame = [&](int at) { timing.note_frame(start + microseconds(at), false); };
    frame(0);
    EXPECT_EQ(timing.interval, 0u);
    // Each pair is the time of a frame and the interval expected after it, in microseconds. The
    // second gap of 16000 raises the interval only from 9833 to 11333, a gap of 4000 sets it to 0,
    // and the gap of 64000 after that gives 8333.
    for (const auto& [at, interval] :
         {std::pair{16'000, 9'833u}, {32'000, 11'333u}, {36'000, 0u}, {100'000, 8'333u}}) {
        frame(at);
        EXPECT_EQ(timing.interval, interval) << at;
    }
    const auto now = start + microseconds(100'000);
    // With an interval of 8333, there is time 4000 after the frame but not 4400 after it, so the
    // limit is near the middle.
    EXPECT_TRUE(timing.has_time(now + microseconds(4'000)));
    EXPECT_FALSE(timing.has_time(now + microseconds(4'400)));
    timing.note_lookahead(microseconds(4'500), true, now);
    EXPECT_FALSE(timing.hold_until);
    // One microsecond above 4500 is enough to set hold_until. After that there is no time even at
    // the moment of the frame itself.
    timing.note_lookahead(microseconds(4'501), true, now);
    EXPECT_FALSE(timing.has_time(now));
    // Counts the two calls of has_time that returned false.
    EXPECT_EQ(timing.refused_for_time, 2u);
}

}  // namespace
}  // namespace app::preview
