// Reads pictures warped by a mesh, which is drawn by hand, stretched between guides or laid over the visible
// area.
#include <unordered_map>

#include "base/message.h"
#include "stage-shape/mesh/mesh.h"
#include "stage-shape/read/reader.h"

namespace stage {

namespace {

// Gathers the children first and only then picks one of three ways to build the mesh. An object
// serves for a single read, since by_hand moves the finished mesh out.
class MeshReader {
  public:
    MeshReader(const PartNode& part, ShapePicture picture) : part_(part) {
        mesh_.picture = std::move(picture);
    }

    Result<MeshSpec, ShapeError> read() {
        for (const PartNode& child : enabled_children(part_)) TRY(read_child(child));
        // One vertex or triangle is enough to choose the hand-drawn way, where by_hand then
        // refuses any guides. Without children the mesh is generated from the picture.
        if (!mesh_.vertices.empty() || !triangles_.empty()) return by_hand();
        return guides_ ? sliced() : automatic();
    }

  private:
    Result<void, ShapeError> read_child(const PartNode& child) {
        // A second slice fails this test and falls through to the refusal. Even a slice without
        // guides fills guides_, so it counts as the first.
        if (child.kind == "shape_slice" && !guides_) {
            guides_ = TRY(read_slice_guides(child));
        } else if (child.kind == "shape_vertex") {
            TRY(read_vertex(child));
        } else if (child.kind == "shape_triangle") {
            // Corners are resolved in by_hand, after every vertex is known, so a triangle may
            // stand before its vertices.
            triangles_.push_back(&child);
        } else {
            return fail(unwanted_child(part_, child));
        }
        return {};
    }

    Result<void, ShapeError> read_vertex(const PartNode& child) {
        // A vertex's index is its place in mesh_.vertices, so the push below must happen once for
        // each entry in the map.
        const uint32_t index = uint32_t(mesh_.vertices.size());
        // The limit is tested before emplace, and emplace reports a repeated ID by inserting
        // nothing.
        if (index == max_mesh_vertices || !vertex_index_.emplace(child.id, index).second)
            return fail(fmt_part_issue(child, "정점 ID 중복 또는 정점 수 초과"));
        const Point uv = TRY(read_vec2_prop(child, "uv"));
        // The source point is in pixels and may lie on the far edge: in a picture 100 wide, 100
        // passes and 100.001 doesn't. The negated form refuses NaN as well.
        if (!(uv.x >= 0 && uv.x <= mesh_.picture.width && uv.y >= 0 && uv.y <= mesh_.picture.height))
            return fail(fmt_part_issue(child, "이미지 밖의 원본 좌표"));
        mesh_.vertices.push_back({uv, TRY(read_vec2_prop(child, "position"))});
        return {};
    }

    Result<uint32_t, ShapeError> read_vertex_of(const PartNode& triangle, std::string_view corner) const {
        const std::string_view id = TRY(part_prop_text(triangle, corner));
        const auto found = vertex_index_.find(id);
        if (found == vertex_index_.end()) return fail(fmt_part_issue(triangle, fill("정점 {} 없음", id)));
        return found->second;
    }

    Result<MeshSpec, ShapeError> by_hand() {
        if (guides_ || triangles_.empty() || triangles_.size() > max_mesh_triangles)
            return fail(fmt_part_issue(part_, "직접 만든 메시에는 정점과 삼각형만 필요하다"));
        for (const PartNode* triangle : triangles_) {
            const uint32_t a = TRY(read_vertex_of(*triangle, "a")), b = TRY(read_vertex_of(*triangle, "b")),
                           c = TRY(read_vertex_of(*triangle, "c"));
            // Compares indices, so two different vertices at the same position still pass.
            if (a == b || b == c || a == c) return fail(fmt_part_issue(*triangle, "삼각형의 정점 중복"));
            mesh_.triangles.push_back({a, b, c});
        }
        return std::move(mesh_);
    }

    // Adds the part's name to errors about its picture or size.
    template <class T>
    Result<T, ShapeError> blame_part(Result<T, ShapeError> result) const {
        if (result) return result;
        return fail(fmt_part_issue(part_, fmt_shape_part_error(result.error())));
    }

    Result<MeshSpec, ShapeError> sliced() const {
        // The picture is checked before its size is used for the grid, so a bad picture is
        // reported ahead of a bad guide.
        TRY(blame_part(check_mesh_picture(mesh_.picture)));
        // Guide errors go out as they are, without the part's name that blame_part would add.
        const auto columns = TRY(make_grid_lines(guides_->x, mesh_.picture.width));
        const auto rows = TRY(make_grid_lines(guides_->y, mesh_.picture.height));
        return blame_part(nine_slice_mesh(mesh_.picture, columns, rows));
    }

    Result<MeshSpec, ShapeError> automatic() const {
        const uint32_t cell = TRY(part_prop_count(part_, "cell"));
        const uint32_t threshold = TRY(part_prop_count(part_, "threshold"));
        // Capped before the cast, because a threshold of 256 would otherwise wrap to 0.
        return blame_part(make_grid_mesh(mesh_.picture, cell, uint8_t(std::min(threshold, 255u))));
    }

    // Held by reference, as are the triangles below by pointer, so the part tree must outlive the
    // reader.
    const PartNode& part_;
    MeshSpec mesh_;
    // The keys are views and don't own the IDs.
    std::unordered_map<std::string_view, uint32_t> vertex_index_;  // by part ID
    std::vector<const PartNode*> triangles_;                       // may refer to later vertices
    std::optional<path_op::Slice> guides_;
};

}  // namespace

Result<MeshSpec, ShapeError> read_mesh(const PartResources& resources, const PartNode& part) {
    return MeshReader(part, TRY(read_picture_prop(resources, part))).read();
}

}  // namespace stage
