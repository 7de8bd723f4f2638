/*
 * Judges the text of a custom shader without running it. Both public checks split the code into
 * tokens, list its functions and let CostCounter walk from effect through everything it calls.
 * check_shader_subset also limits the words and the total loop turns, while check_software_cost
 * holds four other costs against their limits. The counting rests on a narrow language: for is the
 * only loop, its bounds are constants and its variable stays unchanged in the body, so the number
 * of turns can be read from the header.
 */
#include "stage-fx/custom/check.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/message.h"
#include "stage-fx/custom/tokens.h"

namespace stage {
namespace {

using Tokens = std::vector<ShaderToken>;

// Whole words that are refused wherever they stand. CostCounter counts only for loops, so loop and
// while have to stay out, or their turns would be missing from the cost.
constexpr std::string_view forbidden_words[] = {"H",
                                                "W",
                                                "t0",
                                                "t1",
                                                "t2",
                                                "t3",
                                                "ptr",
                                                "loop",
                                                "while",
                                                "enable",
                                                "atomic",
                                                "storage",
                                                "uniform",
                                                "private",
                                                "override",
                                                "requires",
                                                "workgroup",
                                                "continuing",
                                                "diagnostic",
                                                "storageBarrier",
                                                "textureBarrier",
                                                "workgroupBarrier",
                                                "workgroupUniformLoad"};

// Compared with whole tokens, so == and <= are not taken for assignments.
constexpr std::string_view assignments[] = {
    "=", "+=", "-=", "*=", "/=", "%=", "&=", "|=", "^=", "<<=", ">>=", "++", "--"};

// The tokens of a function's body, from brace to brace.
struct Body {
    // end is the index of the closing brace itself, so a walk from begin is done as soon as it
    // reaches end.
    size_t begin = 0, end = 0;
};
using Functions = std::map<std::string_view, Body>;

// Sticks at the largest number instead of wrapping, so a huge cost can't turn into a small one.
uint64_t add(uint64_t a, uint64_t b) {
    uint64_t sum;
    return __builtin_add_overflow(a, b, &sum) ? UINT64_MAX : sum;
}
// Four nested loops of 65536 turns make 2 to the power of 64, which would wrap to 0 and pass each
// limit; here it becomes UINT64_MAX.
uint64_t multiply(uint64_t a, uint64_t b) {
    uint64_t product;
    return __builtin_mul_overflow(a, b, &product) ? UINT64_MAX : product;
}

Result<void, std::string> check_words(const Tokens& tokens) {
    for (const ShaderToken& token : tokens) {
        if (token.is("@")) return fail(fill("{}줄: @(진입점, 바인딩)은 쓸 수 없다", token.line));
        if (token.kind != ShaderToken::Kind::Word) continue;
        const std::string_view word = token.text;
        // Goes by the beginning of the word, so it refuses textureLoad but also an author's own
        // name such as texture_tint.
        const bool family = word.size() > 5 && (word.starts_with("atomic") || word.starts_with("texture"));
        if (family || std::ranges::find(forbidden_words, word) != std::end(forbidden_words))
            return fail(fill("{}줄: '{}'은(는) 쓸 수 없다", token.line, word));
    }
    return {};
}

// Finds the brace that closes this one, or returns the number of tokens if there is none.
size_t matching_brace(const Tokens& tokens, size_t open) {
    // open must be the index of an opening brace or tokens.size(). The latter is what find_sign
    // gives when there is none, and it comes back unchanged, so callers need only one test for
    // both failures.
    size_t depth = 0;
    for (size_t i = open; i < tokens.size(); ++i) {
        if (tokens[i].is("{")) ++depth;
        if (tokens[i].is("}") && --depth == 0) return i;
    }
    return tokens.size();
}

size_t find_sign(const Tokens& tokens, size_t from, std::string_view sign) {
    while (from < tokens.size() && !tokens[from].is(sign)) ++from;
    return from;
}

// Walks the outermost level only and jumps over each body, so nested braces never look like
// declarations. For fn f() { if x { } } the body opens at token 4 and closes at token 9, and the
// walk goes on at 10. The names are views of the tokens' text, which must outlive the map.
Result<Functions, std::string> list_functions(const Tokens& tokens) {
    Functions functions;
    size_t at = 0;
    while (at < tokens.size()) {
        const ShaderToken& token = tokens[at];
        if (token.is(";")) {
            ++at;
        } else if (token.is_word("const") || token.is_word("alias")) {
            // Without a semicolon this lands beyond the end, which simply ends the loop.
            at = find_sign(tokens, at, ";") + 1;
        } else if (token.is_word("fn") || token.is_word("struct")) {
            const bool function = token.text == "fn";
            if (function && (at + 1 == tokens.size() || tokens[at + 1].kind != ShaderToken::Kind::Word))
                return fail(fill("{}줄: fn 뒤에 이름이 없다", token.line));
            const size_t open = find_sign(tokens, at, "{"), close = matching_brace(tokens, open);
            if (close >= tokens.size()) return fail(fill("{}줄: 닫히지 않은 중괄호", token.line));
            // Structs are skipped like functions but not listed, since they can't be called for a
            // cost.
            if (function) functions[tokens[at + 1].text] = {open, close};
            at = close + 1;
        } else {
            return fail(fill("{}줄: 맨 바깥에는 fn, const, struct, alias만 둔다", token.line));
        }
    }
    return functions;
}

struct CountedLoop {
    std::string_view variable;
    uint64_t count = 0;
    size_t body = 0;  // its opening brace
};

// Reads one token after another. After a mismatch, which is remembered, the rest means nothing.
struct HeaderReader {
    const Tokens& tokens;
    size_t at;
    bool good = true;

    // Past the end it gives a sign that the parser never expects, so a header that is cut off
    // counts as a mismatch and nothing is read out of bounds.
    const ShaderToken& next() {
        static constexpr ShaderToken nothing{.kind = ShaderToken::Kind::Sign, .text = "."};
        return at < tokens.size() ? tokens[at] : nothing;
    }
    // Moves on only if the text is there, so it also serves for optional parts. word() and
    // integer() move on in any case.
    bool accept(std::string_view text) {
        const bool found = next().is(text) || next().is_word(text);
        at += found;
        return found;
    }
    void expect(std::string_view text) { good &= accept(text); }
    std::string_view word() {
        good &= next().kind == ShaderToken::Kind::Word;
        const std::string_view text = next().text;
        ++at;
        return text;
    }
    ShaderToken integer() {
        good &= next().kind == ShaderToken::Kind::Integer;
        const ShaderToken token = next();
        ++at;
        return token;
    }
};

// Bounds are read as 64-bit numbers, so sums of them need more.
using Wide = __int128;

// Reads a header such as for (var i: u32 = 0; i < 16; i += 2), where `at` is the token for. Names
// must agree in all three places, and bounds and step must be integer literals; an expression or a
// named constant is refused.
Result<CountedLoop, std::string> parse_counted_loop(const Tokens& tokens, size_t at) {
    HeaderReader header{tokens, at + 1};
    const auto bound = [&](bool& is_unsigned) {
        const bool negative = header.accept("-");
        const ShaderToken token = header.integer();
        header.good &= token.value <= uint64_t(INT64_MAX);
        is_unsigned = token.is_unsigned;
        return negative ? -Wide(token.value) : Wide(token.value);
    };

    CountedLoop loop;
    bool is_unsigned = false, unused = false;
    header.expect("(");
    header.expect("var");
    loop.variable = header.word();
    bool typed = false, typed_unsigned = false;
    if (header.accept(":")) {
        typed = true;
        typed_unsigned = header.accept("u32");
        if (!typed_unsigned) header.expect("i32");
    }
    header.expect("=");
    const Wide start = bound(is_unsigned);
    // A written type wins over the suffix of the start value: var i: u32 = 0 is unsigned although
    // the 0 alone is not.
    if (typed) is_unsigned = typed_unsigned;
    header.expect(";");
    header.expect(loop.variable);
    const bool inclusive = header.accept("<=");
    if (!inclusive) header.expect("<");
    // Turns the inclusive end into an exclusive one: i <= 9 becomes 10.
    const Wide end = bound(unused) + inclusive;
    header.expect(";");
    header.expect(loop.variable);
    Wide step = 1;
    if (!header.accept("++")) {
        header.expect("+=");
        step = header.integer().value;
        // A step of 0 would never end and would divide by zero below, which is why the count waits
        // until the header is good.
        header.good &= step >= 1;
    }
    header.expect(")");
    loop.body = header.at;
    header.expect("{");

    if (header.good) {
        // Rounds up: from 0 to 10 by 3 gives 12 / 3 = 4 turns, for 0, 3, 6 and 9. The variable
        // then stands at 12, and this last value must fit its type as well. So i <= 2147483647 is
        // refused for i32, since it could never become false.
        const Wide count = end > start ? (end - start + step - 1) / step : 0;
        loop.count = uint64_t(std::min(count, Wide(UINT64_MAX)));
        // A variable that exceeds the largest number of its type continues from the smallest.
        header.good = start + count * step <= (is_unsigned ? Wide(UINT32_MAX) : Wide(INT32_MAX));
    }
    if (header.good) return loop;
    return fail(
        fill("{}줄: 반복은 for (var i = 0; i < 16; i++) 꼴만 쓴다(정수 상수 범위, 1씩 또는 상수만큼 증가)",
             tokens[at].line));
}

// Tells whether the variable at `at` is assigned or its address taken, even in parentheses: (i) = 0 or
// &((i)).
bool is_changed(const Tokens& tokens, size_t at) {
    // `at` must lie strictly inside a body in braces. The braces stop the widening below, since it
    // goes on only while a pair of parentheses surrounds the variable. For (i) = 0 the first round
    // sees the parentheses and the second finds the equals sign.
    size_t before = at - 1, after = at + 1;
    while (true) {
        // An & between two values looks the same here, so mask & i is refused while i & mask
        // passes.
        if (tokens[before].is("&")) return true;
        if (tokens[after].kind == ShaderToken::Kind::Sign &&
            std::ranges::find(assignments, tokens[after].text) != std::end(assignments))
            return true;
        if (!tokens[before].is("(") || !tokens[after].is(")")) return false;
        --before;
        ++after;
    }
}

struct ShaderCost {
    // The function itself counts as one turn, so calling a function without loops still costs
    // something each time.
    uint64_t turns = 1;       // of all loops
    uint64_t reads = 0;       // of pictures, multiplied by the turns of the loops around them
    uint64_t code_reads = 0;  // as written in the code, including called functions
    uint64_t code_words = 0;
    uint64_t loop_reads = 0;  // the most within any outermost loop
};

// The name alone counts, with or without a call. A function of the author's with such a name is
// costed by its own body when called, since step() looks there first.
bool reads_picture(std::string_view name) {
    constexpr std::string_view readers[] = {"src",      "src_clamp", "src_texel", "backdrop",
                                            "fx_texel", "fx_mix",    "fx_sample", "fx_grid"};
    // Authors may also call the functions that these are built on.
    const bool common = (name.starts_with("fx_at") && name.size() == 6) || name.starts_with("fx_load");
    return common || std::ranges::find(readers, name) != std::end(readers);
}

// Adds up the cost of a function and everything that it calls. Uses its own stack, since a long chain of tiny
// functions would overflow the program's.
class CostCounter {
  public:
    // Keeps references only, so tokens and functions must outlive the counter.
    CostCounter(const Tokens& tokens, const Functions& functions) : tokens_(tokens), functions_(functions) {}

    // The name must be a listed function. The top of calls_ is worked on until its body ends; its
    // cost is then kept and the caller goes on. Each function is walked once, however often it is
    // called.
    Result<ShaderCost, std::string> shader_cost(std::string_view name) {
        enter(name);
        while (!calls_.empty()) {
            Call& call = calls_.back();
            if (call.at >= call.end) {
                leave_loops(call);
                // Adds the function's own tokens to those of its calls. A function that is called
                // twice counts twice, as if its code stood in both places.
                call.cost.code_words = add(call.cost.code_words, call.end - functions_.at(call.name).begin);
                costs_[call.name] = call.cost;
                // From here on it may be called again: only a function that is still being walked
                // makes a call recursive.
                active_.erase(call.name);
                calls_.pop_back();
            } else {
                TRY(step(call));
            }
        }
        return costs_[name];
    }

  private:
    struct OpenLoop {
        size_t end;
        // The turns of this loop multiplied by those of all loops around it, so the innermost open
        // loop alone tells how often a token runs.
        uint64_t factor;
    };
    struct Call {
        std::string_view name;
        size_t at, end;
        ShaderCost cost = {};
        std::vector<OpenLoop> loops = {};
        uint64_t loop_reads = 0;  // within the outermost loop that is open
    };

    // Closes the loops whose closing brace has been reached. Only when none is left open is an
    // outermost loop complete, so its reads are compared with the largest so far and the sum
    // starts again at 0.
    static void leave_loops(Call& call) {
        while (!call.loops.empty() && call.at >= call.loops.back().end) call.loops.pop_back();
        if (!call.loops.empty()) return;
        call.cost.loop_reads = std::max(call.cost.loop_reads, std::exchange(call.loop_reads, 0));
    }

    // With a factor of 16, a function with 1 turn and 2 reads adds 16 turns and 32 reads, but only
    // 2 code_reads. In an open loop all its written reads count towards that loop, not just those
    // in its own loops.
    static void add_call(Call& call, uint64_t factor, const ShaderCost& called) {
        ShaderCost& cost = call.cost;
        cost.turns = add(cost.turns, multiply(factor, called.turns));
        cost.reads = add(cost.reads, multiply(factor, called.reads));
        cost.code_reads = add(cost.code_reads, called.code_reads);
        cost.code_words = add(cost.code_words, called.code_words);
        cost.loop_reads = std::max(cost.loop_reads, called.loop_reads);
        if (!call.loops.empty()) call.loop_reads = add(call.loop_reads, called.code_reads);
    }

    void enter(std::string_view name) {
        const Body& body = functions_.at(name);
        calls_.push_back({name, body.begin, body.end});
        active_.insert(name);
    }

    // Handles one token. It moves on by one except when a loop begins, which jumps to the body, or
    // when a function must be costed first.
    Result<void, std::string> step(Call& call) {
        leave_loops(call);
        const uint64_t factor = call.loops.empty() ? 1 : call.loops.back().factor;
        const ShaderToken& token = tokens_[call.at];
        if (token.is_word("for")) return enter_loop(call, factor);

        const bool called = token.kind == ShaderToken::Kind::Word && functions_.contains(token.text) &&
                            tokens_[call.at + 1].is("(");
        if (called && !costs_.contains(token.text)) {
            // An active function has no cost yet, so without this test recursion would push calls
            // forever.
            if (active_.contains(token.text))
                return fail(fill("{}: 함수가 자기 자신을 다시 부른다", token.text));
            // This may move the elements of calls_, so `call` must not be used after it.
            enter(token.text);  // comes back to this token when the cost is known
            return {};
        }
        if (called)
            add_call(call, factor, costs_[token.text]);
        else if (token.kind == ShaderToken::Kind::Word && reads_picture(token.text))
            add_call(call, factor, {.turns = 0, .reads = 1, .code_reads = 1});
        ++call.at;
        return {};
    }

    Result<void, std::string> enter_loop(Call& call, uint64_t factor) {
        const CountedLoop loop = TRY(parse_counted_loop(tokens_, call.at));
        const size_t end = matching_brace(tokens_, loop.body);
        if (end >= tokens_.size()) return fail(std::string("닫히지 않은 중괄호"));
        // Goes by the name alone, so an inner loop or a new variable of the same name is refused
        // too. A change of the variable would make the count from the header wrong.
        for (size_t i = loop.body; i < end; ++i) {
            if (tokens_[i].is_word(loop.variable) && is_changed(tokens_, i))
                return fail(
                    fill("{}줄: 반복 변수 {}을(를) 몸통에서 바꿀 수 없다", tokens_[i].line, loop.variable));
        }
        // A loop of 8 within one of 16 adds 128 turns to the 16 of the outer one; with the
        // function's own turn that makes 145.
        const uint64_t turns = multiply(factor, loop.count);
        call.cost.turns = add(call.cost.turns, turns);
        call.loops.push_back({end, turns});
        call.at = loop.body;
        return {};
    }

    const Tokens& tokens_;
    const Functions& functions_;
    std::vector<Call> calls_;
    // The names in calls_, kept apart for a quick test.
    std::set<std::string_view> active_;
    // Holds finished functions only; step() takes a missing entry to mean that the function still
    // has to be walked.
    std::map<std::string_view, ShaderCost> costs_;
};

}  // namespace

Result<void, std::string> check_shader_subset(std::string_view code) {
    const Tokens tokens = TRY(read_shader_tokens(code));
    // Must come before the counting, which knows nothing of other kinds of loops.
    TRY(check_words(tokens));
    const Functions functions = TRY(list_functions(tokens));
    // The counter looks the function up with at(), which throws if there is none.
    if (!functions.contains("effect")) return fail(std::string("fn effect(p: vec2f) -> vec4f 가 없다"));
    const uint64_t cost = TRY(CostCounter(tokens, functions).shader_cost("effect")).turns;
    if (cost <= max_shader_iterations) return {};
    return fail(fill("픽셀 하나에 반복이 {}번 돈다. {}번까지 받는다", cost, max_shader_iterations));
}

// Expects code that has passed check_shader_subset: it neither checks the words nor tests whether
// effect exists.
Result<void, std::string> check_software_cost(std::string_view code) {
    const Tokens tokens = TRY(read_shader_tokens(code));
    const Functions functions = TRY(list_functions(tokens));
    const ShaderCost cost = TRY(CostCounter(tokens, functions).shader_cost("effect"));
    const struct {
        std::string_view what;
        uint64_t count, most;
    } limits[] = {{"반복 하나의 몸통에서 그림을 {}번 읽는다", cost.loop_reads, max_loop_reads},
                  {"코드에서 그림을 {}번 읽는다", cost.code_reads, max_code_reads},
                  {"부르는 함수까지 코드가 {}낱말이다", cost.code_words, max_code_words},
                  {"픽셀 하나에 그림을 {}번 읽는다", cost.reads, max_pixel_reads}};
    // Reports the first limit that is exceeded, in the order above; a count equal to its limit
    // passes.
    for (const auto& [what, count, most] : limits)
        if (count > most)
            return fail(
                fill("GPU가 없는 장치에는 셰이더가 너무 무겁다. {}({}까지)", fill(what, count), most));
    return {};
}

}  // namespace stage
