// The cells of the patterns drawn by `texture` and `noise`. Appended to their sources, whose Params must end
// with `grid_x` and `grid_y`. W begins with the cell column for each column of the output, and the cell row
// for each of its rows.

fn hash3(x: i32, y: i32, seed: u32) -> u32 {
    var h = seed ^ (bitcast<u32>(x) * 0x27d4eb2du) ^ (bitcast<u32>(y) * 0x165667b1u);
    h ^= h >> 16u;
    h *= 0x85ebca6bu;
    h ^= h >> 13u;
    h *= 0xc2b2ae35u;
    return h ^ (h >> 16u);
}

// In a transformed picture, the cells stay fixed to the layer.
fn cell_of(pos: vec4f) -> vec2i {
    if P.grid_x.w != 0.0 {
        let p = vec3f(fx_center(pos), 1.0);
        return vec2i(floor(vec2f(dot(p, P.grid_x.xyz), dot(p, P.grid_y.xyz))));
    }
    let j = vec2i(pos.xy);
    return vec2i(i32(W[j.x]), i32(W[H.out_size.x + j.y]));
}
