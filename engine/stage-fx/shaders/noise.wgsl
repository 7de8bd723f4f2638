struct Params {
    seed: u32,
    kind: u32,   // mono, duo, multi
    limit: u32,  // cells with a lower hash get a dot
    all: u32,    // every cell gets a dot
    multi_alpha: f32,
    mode: u32,  // of the blend
    color: vec4f,
    second: vec4f,
    grid_x: vec4f,
    grid_y: vec4f,
}

// Turns a hash into the value of a colour byte. Computes h * 255 / 2^32, rounded, exactly in 32 bits.
fn random_value(h: u32) -> f32 {
    let low = (h & 0xffffu) * 255u;
    let high = (h >> 16u) * 255u + (low >> 16u);
    let byte = (high + 0x8000u) >> 16u;
    return W[u32(H.out_size.x + H.out_size.y) + byte];
}

fn dot_color(cell: vec2i) -> vec4f {
    if P.kind == 2u {
        let r = random_value(hash3(cell.x, cell.y, P.seed ^ 0x9e3779b9u));
        let g = random_value(hash3(cell.x, cell.y, P.seed ^ 0x7f4a7c15u));
        let b = random_value(hash3(cell.x, cell.y, P.seed ^ 0x94d049bbu));
        return vec4f(vec3f(r, g, b) * P.multi_alpha, P.multi_alpha);
    }
    let second = P.kind == 1u && hash3(cell.x, cell.y, P.seed ^ 0x51ed270bu) >= 0x80000000u;
    return select(P.color, P.second, second);
}

@fragment fn noise(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let c = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    if c.a <= 0.0 { return vec4f(0.0); }
    let cell = cell_of(pos);
    if P.all == 0u && hash3(cell.x, cell.y, P.seed) >= P.limit { return work(c); }
    let n = dot_color(cell);
    let m = n * c.a;  // the dot is limited by the layer's alpha
    if P.mode == 0u || n.a <= 0.0 { return work(m + c * (1.0 - m.a)); }
    let straight = n.rgb / n.a;
    let mixed = (1.0 - c.a) * straight + c.a * design_blend(P.mode, c.rgb / c.a, straight);
    return work(vec4f(m.a * mixed + c.rgb * (1.0 - m.a), m.a + c.a * (1.0 - m.a)));
}
