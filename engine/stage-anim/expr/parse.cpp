/*
 * Turns the text of an expression into a flat list of nodes by recursive descent. Tokens are read
 * first; then expression(), binary(), prefix() and operand() call each other from the loosest
 * binding to the tightest, and brackets lead back to expression(). They share the position at_ and
 * return the position of the node they added, so operands land in the list before their operator.
 * The first error ends the parse through TRY. A Parser serves for one parse, as its result is
 * moved out.
 */
#include <algorithm>
#include <array>

#include "base/message.h"
#include "stage-anim/expr/expr.h"
#include "stage-anim/expr/functions.h"
#include "stage-anim/expr/token.h"

namespace stage {
namespace {

constexpr size_t max_length = 1000;
constexpr int max_depth = 32;  // limits the recursion of parser and evaluator
// A chain such as 1 + 1 + 1 nests to the left without raising depth_, so there this limit is what
// bounds the evaluator's recursion.
constexpr size_t max_nodes = 256;

using Kind = ExprToken::Kind;
using Node = Result<uint16_t, MotionError>;  // its position in the list

struct BinaryOperator {
    std::string_view sign;
    int level;  // 0 binds loosest
    ExprOp op;
};
// `tightest` must be the highest level in the table below, as binary() goes on to prefix() above
// it.
constexpr int comparison = 2, tightest = 4;
constexpr BinaryOperator binary_operators[] = {
    {"||", 0, ExprOp::Or},
    {"&&", 1, ExprOp::And},
    {"<", comparison, ExprOp::Less},
    {"<=", comparison, ExprOp::LessEqual},
    {">", comparison, ExprOp::Greater},
    {">=", comparison, ExprOp::GreaterEqual},
    {"==", comparison, ExprOp::Equal},
    {"!=", comparison, ExprOp::NotEqual},
    {"+", 3, ExprOp::Add},
    {"-", 3, ExprOp::Subtract},
    {"*", tightest, ExprOp::Multiply},
    {"/", tightest, ExprOp::Divide},
    {"%", tightest, ExprOp::Remainder},
};

constexpr std::pair<std::string_view, ExprOp> variables[] = {
    {"t", ExprOp::Time},      {"frame", ExprOp::Frame}, {"fps", ExprOp::Fps},
    {"value", ExprOp::Value}, {"pi", ExprOp::Pi},
};

class Parser {
  public:
    Parser(std::vector<ExprToken> tokens, std::span<const std::string_view> inputs)
        : tokens_(std::move(tokens)), inputs_(inputs) {}

    Result<AnimExpr, MotionError> parse() {
        expr_.root = TRY(expression());
        // Catches what is left after a complete expression, such as the t in "2t".
        if (token().kind != Kind::End) return wrong(token(), "식이 끝나야 할 곳에 글자가 더 있다");
        // Lists even the names that the text does not use, so that a node's index fits this list
        // as well as the caller's names.
        for (size_t i = 0; i < inputs_.size(); ++i) expr_.inputs.push_back(i);
        return std::move(expr_);
    }

  private:
    // Counts one level of nesting for as long as it exists.
    struct Level {
        explicit Level(int& depth) : depth(depth) { ++depth; }
        // Runs on early returns too, so an error cannot leave the depth too high.
        ~Level() { --depth; }
        int& depth;
    };
    Result<void, MotionError> check_depth() const {
        // Called after the new Level has been counted, so 32 levels pass and the 33rd fails. A
        // bracket costs one level, a function's argument two: one for the call and one for the
        // expression in it.
        if (depth_ <= max_depth) return {};
        return fail(MotionError{MotionError::Limit{fill("식이 {}단계보다 깊다", max_depth)}});
    }

    Node expression() {
        Level level(depth_);
        TRY(check_depth());
        uint16_t condition = TRY(binary(0));
        if (!take("?")) return condition;
        uint16_t yes = TRY(expression());
        TRY(expect(":"));
        // Parsing a full expression here groups chains to the right: "0 ? 1 : 0 ? 2 : 3" is 0 ? 1
        // : (0 ? 2 : 3), which gives 3.
        uint16_t no = TRY(expression());
        return add({ExprOp::Choose}, {condition, yes, no});
    }

    Node binary(int level) {
        if (level > tightest) return prefix();
        uint16_t left = TRY(binary(level + 1));
        while (const BinaryOperator* found = operator_of(level)) {
            ++at_;
            // The right side takes only tighter operators, and the loop makes the result the new
            // left side. So "2 - 3 - 4" is (2 - 3) - 4 = -5.
            uint16_t right = TRY(binary(level + 1));
            left = TRY(add({found->op}, {left, right}));
            // "1 < 2 < 3" would compare the 0 or 1 of the first comparison with 3, so a second
            // comparison is refused.
            if (level == comparison && operator_of(level)) {
                return wrong(token(), "비교는 한 번만 쓴다. &&로 잇는다");
            }
        }
        return left;
    }

    Node prefix() {
        bool plus = token().is("+"), minus = token().is("-");
        if (!plus && !minus && !token().is("!")) return operand();
        ++at_;
        // Each sign is a recursive call, so a long row of signs has to count as nesting.
        Level level(depth_);
        TRY(check_depth());
        uint16_t of = TRY(prefix());
        // A plus changes nothing and adds no node. Signs bind tighter than binary operators, so
        // "-2 * 3" is (-2) * 3.
        return plus ? Node(of) : add({minus ? ExprOp::Negate : ExprOp::Not}, {of});
    }

    Node operand() {
        const ExprToken& first = tokens_[at_];
        // The End token is never stepped over, here or elsewhere, which keeps at_ within the list.
        if (first.kind == Kind::End) return wrong(first, "식이 끝나기 전에 값이 와야 한다");
        ++at_;
        if (first.kind == Kind::Number) return add({.op = ExprOp::Number, .number = first.number});
        if (first.kind == Kind::Name) return take("(") ? call(first) : name(first);
        if (!first.is("(")) return wrong(first, fill("{} 자리에 값이 와야 한다", first.text));
        uint16_t inside = TRY(expression());
        TRY(expect(")"));
        return inside;
    }

    Node name(const ExprToken& name) {
        // The order of the lookups decides between equal names: a variable hides an input, and an
        // input hides a function used without brackets.
        for (const auto& [text, op] : variables) {
            if (name.text == text) return add({op});
        }
        if (auto input = find_input(name.text)) return add({.op = ExprOp::Input, .index = *input});
        if (name.text == "value_at" || find_expr_function(name.text)) {
            return wrong(name, fill("{}은(는) 함수다. 괄호와 인자를 붙인다", name.text));
        }
        return wrong(
            name, fill("모르는 이름 {}. inputs에 적은 이름이나 t, frame, fps, value, pi를 쓴다", name.text));
    }

    Node call(const ExprToken& name) {
        Level level(depth_);
        TRY(check_depth());
        // Handled apart from the table because its first argument is the name of an input and not
        // an expression.
        if (name.text == "value_at") return value_at();
        std::optional<uint8_t> row = find_expr_function(name.text);
        if (!row) return wrong(name, fill("모르는 함수 {}", name.text));

        std::vector<uint16_t> args;
        while (!take(")")) {
            // After a comma an expression must follow, so "min(1,)" is refused at the bracket.
            if (!args.empty()) TRY(expect(","));
            args.push_back(TRY(expression()));
        }
        const ExprFunction& function = expr_function(*row);
        if (!function.takes(args.size())) {
            return wrong(name, fill("{}의 인자 수 {}이(가) 맞지 않다", name.text, args.size()));
        }
        // Taken after the arguments are parsed, so inner calls get lower numbers: in
        // random(random(1)) the inner is 0 and the outer 1.
        uint32_t site = sites_;
        if (function.random) ++sites_;
        return add({.op = ExprOp::Call, .function = *row, .index = site}, args);
    }

    Node value_at() {
        // The opening bracket has already been taken by operand().
        const ExprToken& name = token();
        if (name.kind != Kind::Name) return wrong(name, "value_at의 첫 인자는 inputs의 이름이다");
        std::optional<uint32_t> input = find_input(name.text);
        if (!input) return wrong(name, fill("value_at의 첫 인자 {}은(는) inputs에 없다", name.text));
        ++at_;
        TRY(expect(","));
        uint16_t time = TRY(expression());
        TRY(expect(")"));
        return add({.op = ExprOp::ValueAt, .index = *input}, {time});
    }

    Node add(ExprNode node, std::vector<uint16_t> operands = {}) {
        // Checked before adding, so exactly 256 nodes are allowed.
        if (expr_.nodes.size() == max_nodes) {
            return fail(MotionError{MotionError::Limit{fill("식 마디가 {}개를 넘는다", max_nodes)}});
        }
        // Links the operands in order: for "1 ? 2 : 3" with operands 0, 1 and 2, the new node's
        // first is 0, node 0's next is 1 and node 1's next is 2. The last keeps `none`, which ends
        // the list. A node has one `next` and so can be the operand of only one other.
        uint16_t* link = &node.first;
        for (uint16_t operand : operands) {
            *link = operand;
            link = &expr_.nodes[operand].next;
        }
        // Comes after the linking, because growing the vector may move the nodes that `link`
        // points to.
        expr_.nodes.push_back(node);
        return uint16_t(expr_.nodes.size() - 1);
    }

    const ExprToken& token() const { return tokens_[at_]; }
    bool take(std::string_view sign) {
        bool found = token().is(sign);
        // Moves on by one token only if the sign was found.
        at_ += found;
        return found;
    }
    Result<void, MotionError> expect(std::string_view sign) {
        if (take(sign)) return {};
        return wrong(token(), fill("{}이(가) 와야 한다", sign));
    }
    const BinaryOperator* operator_of(int level) const {
        const BinaryOperator* found = std::ranges::find_if(binary_operators, [&](const BinaryOperator& o) {
            return o.level == level && token().is(o.sign);
        });
        return found == std::end(binary_operators) ? nullptr : found;
    }
    std::optional<uint32_t> find_input(std::string_view name) const {
        // If a name occurs twice, the first one is used.
        auto found = std::ranges::find(inputs_, name);
        return found == inputs_.end() ? std::nullopt : std::optional(uint32_t(found - inputs_.begin()));
    }
    static std::unexpected<MotionError> wrong(const ExprToken& token, std::string message) {
        return fail(MotionError{MotionError::Expr{token.at, std::move(message)}});
    }

    std::vector<ExprToken> tokens_;
    // Only a view, so the caller's names must exist until parsing ends.
    std::span<const std::string_view> inputs_;
    AnimExpr expr_;
    size_t at_ = 0;
    int depth_ = 0;
    uint32_t sites_ = 0;
};

}  // namespace

Result<AnimExpr, MotionError> parse_anim_expr(std::string_view text,
                                              std::span<const std::string_view> input_names) {
    // Checked before the tokens are read, so an overlong text reports its length and not a bad
    // character in it.
    if (text.size() > max_length) return fail(MotionError{MotionError::Limit{"식 길이 또는 입력 수 초과"}});
    return Parser(TRY(read_expr_tokens(text)), input_names).parse();
}

}  // namespace stage
