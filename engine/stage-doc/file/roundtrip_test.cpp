// Tests random documents made from the descriptions of the records: every record, every optional member.
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "stage-doc/file/file.h"
#include "stage-doc/records/digest.h"
#include "stage-doc/records/normalize.h"
#include "stage-doc/records/schema.h"

namespace stage {
namespace {

// Writes random JSON by following the forms that describe the records, so a member added to a
// description is tested without changes here. The text is deliberately not in the form that files
// have: the order of members, the spelling of colors and the signs of zeros vary.
class Generator {
  public:
    // The seed fixes the sequence of choices, so a failing document comes up again in the next
    // run.
    explicit Generator(unsigned seed) : random_(seed) {}

    std::string document() {
        out_ = JsonWriter({.pretty = one_in(2)});
        value(json_form<Project>);
        return out_.take();
    }

    // How often a member was written and how often it was left out.
    struct Use {
        size_t there = 0, absent = 0;
        bool required = false;
    };
    std::map<std::pair<std::string_view, std::string_view>, Use> uses;

  private:
    // `end` must be at least 1, since 0 - 1 would wrap around to the largest size_t.
    size_t below(size_t end) { return std::uniform_int_distribution<size_t>(0, end - 1)(random_); }
    bool one_in(size_t n) { return below(n) == 0; }
    template <class T, size_t size>
    const T& any(const T (&of)[size]) {
        return of[below(size)];
    }

    double number() {
        // Signed zero, the smallest and very large doubles, and values around the sizes where
        // number formats tend to switch to an exponent.
        constexpr double odd[] = {-0.0, 1e300, 5e-324, 1e16, 1e15, 1e-5, 1e-6, -0.1, 1.0 / 3, 123456.789};
        // Otherwise a multiple of 0.25 from -100 to 399.75, which a double holds exactly.
        return one_in(4) ? any(odd) : double(below(2000)) / 4 - 100;
    }
    std::string text() {
        // Covers characters that need escapes in JSON, a control character and UTF-8 sequences of
        // several bytes. Up to five pieces are joined, so the text can also be empty.
        constexpr std::string_view pieces[] = {"a", "가나", "\"", "\\", "\n", "\x01", "/", "😀", " ", "\x7f"};
        std::string text;
        for (size_t i = below(6); i > 0; --i) text += any(pieces);
        return text;
    }
    // Text from the pieces above wouldn't do, because reading refuses IDs with characters that
    // aren't allowed. The same ID can come up twice, which is fine as these tests skip the
    // document check.
    std::string id() { return "id-" + std::to_string(below(1000)); }

    // Makes values whose form alone doesn't say enough about what is allowed.
    bool special(const AnyJsonForm& form) {
        // Forms are recognized by their address, as each type has one form object. The branch for
        // the Number shape has to stay after those for float and double, which would otherwise get
        // only integers. Returns false if nothing was written, and value() then goes by the shape.
        if (&form == &json_form<PropValue>) {
            prop_value();
        } else if (&form == &json_form<Interp>) {
            const Interp interps[] = {interp::Hold{},
                                      interp::Linear{},
                                      interp::Smooth{},
                                      interp::Bezier{number(), number(), 0.5, -0.0},
                                      interp::ValueCurve{number(), -0.0, 0.5, number()},
                                      interp::Elastic{number(), -0.0, Ease(below(3))},
                                      interp::Spring{number(), 1, -0.0, number()},
                                      interp::SpringFit{number()}};
            write_json(out_, any(interps));
        } else if (&form == &json_form<LayerKind>) {
            const LayerKind kinds[] = {layer_kind::Shape{ShapeKind(below(2))},
                                       layer_kind::Solid{},
                                       layer_kind::Cloud{},
                                       layer_kind::Text{},
                                       layer_kind::Media{id()},
                                       layer_kind::Group{},
                                       layer_kind::Artboard{id()}};
            write_json(out_, any(kinds));
        } else if (&form == &json_form<Transform3D>) {
            out_.begin_object();
            // Properties and the channels member share one object. The generated names end in x or
            // start with "id-", so none of them can be "channels".
            entries(json_form<PropMap>);
            if (one_in(2)) {
                out_.key("channels");
                value(json_form<ChannelMap>);
            }
            out_.end_object();
        } else if (&form == &json_form<PartLists>) {
            out_.begin_object();
            for (std::string_view list : part_list_names) {
                if (one_in(2)) continue;
                out_.key(list);
                value(json_form<std::vector<Part>>);
            }
            out_.end_object();
        } else if (&form == &json_form<Rgba>) {
            // One color without alpha and in mixed case, one with alpha, so both spellings are
            // read.
            out_.text(one_in(2) ? "#12aBfF" : "#00000080");
        } else if (&form == &id_form) {
            out_.text(id());
        } else if (&form == &json_form<std::string>) {
            out_.text(text());
        } else if (&form == &json_form<bool>) {
            out_.boolean(one_in(2));
        } else if (&form == &json_form<float>) {
            out_.number(one_in(9) ? -0.0f : float(below(1000)) * 0.1f);
        } else if (&form == &json_form<double>) {
            // Doubles are sometimes written without a fraction, which reading has to accept as
            // well.
            one_in(4) ? out_.integer(below(100)) : out_.number(number());
        } else if (form.shape == JsonShape::Number) {
            // From 1 to 200, which fits the smallest integer type, a u8, and avoids the 0 that a
            // frame rate refuses.
            out_.integer(below(200) + 1);
        } else {
            return false;
        }
        return true;
    }

    void prop_value() {
        auto point = [&] { return PathPoint{{number(), 1}, {-0.0, number()}, {0, 0}}; };
        // Includes a path and a gradient without any content, besides filled ones with signed
        // zeros and odd numbers.
        const PropValue values[] = {one_in(2),
                                    number(),
                                    Rgba{0.5f, 0, 1, 1},
                                    text(),
                                    PathValue{one_in(2), {point(), point()}},
                                    PathValue{},
                                    GradientValue{{{number(), {}}, {1, {1, 1, 1, 0}}}},
                                    GradientValue{}};
        write_json(out_, any(values));
    }

    void value(const AnyJsonForm& form) {
        if (special(form)) return;
        switch (form.shape) {
            case JsonShape::Value:
            case JsonShape::Flag:
            case JsonShape::Number:
            case JsonShape::Text:
                // Numbers have all been handled by special(). A new form of one of the other
                // shapes needs a branch there, since nothing is written here and its key would be
                // left without a value.
                break;
            case JsonShape::Choice:
                out_.text(form.names[below(form.names.size())]);
                break;
            case JsonShape::Record:
                record(*form.record);
                break;
            case JsonShape::Same:
            case JsonShape::Optional:
                // An optional value is never written as null. Its absence is made in record(), by
                // leaving out the whole member.
                value(*form.inner);
                break;
            case JsonShape::List:
            case JsonShape::Tuple: {
                // A tuple needs its exact length, while a list gets zero to two items, which also
                // keeps nested records small.
                size_t count = form.shape == JsonShape::Tuple ? form.size : below(3);
                out_.begin_array();
                for (; count > 0; --count) value(*form.inner);
                out_.end_array();
                break;
            }
            case JsonShape::Map:
                out_.begin_object();
                entries(form);
                out_.end_object();
                break;
        }
    }

    void entries(const AnyJsonForm& form) {
        std::set<std::string> names;
        // The set drops duplicate names. The added x keeps a name from being empty, as text() may
        // return nothing.
        for (size_t i = below(4); i > 0; --i) names.insert(form.name == &id_form ? id() : text() + "x");
        std::vector<std::string> shuffled(names.begin(), names.end());
        // The set is sorted, so without this step reading would never meet names out of order.
        std::ranges::shuffle(shuffled, random_);
        for (const std::string& name : shuffled) {
            out_.key(name);
            value(*form.inner);
        }
    }

    void record(const JsonRecord& record) {
        std::vector<const JsonMember*> members;
        for (const JsonMember& member : record.members) {
            // Parts contain parts.
            bool there = member.presence == Required || one_in(member.name == "children" ? 4 : 2);
            // Counted per record and member over all documents, for the check at the end of the
            // test.
            Use& use = uses[{record.name, member.name}];
            use.required = member.presence == Required;
            ++(there ? use.there : use.absent);
            if (there) members.push_back(&member);
        }
        // The order of members in a file must not matter for reading.
        std::ranges::shuffle(members, random_);
        out_.begin_object();
        for (const JsonMember* member : members) {
            out_.key(member->name);
            // A random number would be refused as an unknown format before any record is read.
            member->name == "format" ? out_.integer(document_format) : value(*member->form);
        }
        out_.end_object();
    }

    std::mt19937 random_;
    JsonWriter out_;
};

TEST(DocumentText, WritesTheSameAfterReading) {
    Generator generator(1);
    for (int i = 0; i < 4000; ++i) {
        std::string made = generator.document();
        Result<Project, LoadError> first = read_document_text(made);
        ASSERT_TRUE(first) << fmt_load_error(first.error()) << made;
        // The first writing brings the text into the form of files. Reading and writing that once
        // more must then change nothing.
        std::string text = write_document_text(*first).value();
        Result<Project, LoadError> second = read_document_text(text);
        ASSERT_TRUE(second) << fmt_load_error(second.error()) << text;
        ASSERT_EQ(write_document_text(*second).value(), text);

        // Writing normalizes layers with `true` but reading with `false`, so the first document
        // has to catch up before the two can be compared. Zeros that differ only in sign compare
        // equal.
        normalize_doc_layers(first->artboards, true);
        ASSERT_EQ(*first, *second) << made;
        ASSERT_TRUE(text.ends_with("}\n"));
        // The digest covers the same text, provided that no 0 had a sign in the first place.
        JsonWriter compact;
        // Takes the second document, because its text came from the file writer, which has already
        // cleared the signs.
        write_json(compact, *second);
        ASSERT_EQ(hash_project_json(*second).value(), sha256(compact.take()));
    }
    for (const auto& [member, use] : generator.uses) {
        // Guards the test itself: a member that was never written, or an optional one that was
        // never left out, would mean that the round trips above didn't cover it.
        EXPECT_TRUE(use.there > 0 && (use.required || use.absent > 0))
            << member.first << "." << member.second;
    }
}

}  // namespace
}  // namespace stage
