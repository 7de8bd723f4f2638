struct Params {
    seed: u32,
    clip: u32,  // moved texels stay within the layer's shape
    radius: f32,
    gain: f32,
    axes: vec4f,  // axes of the layer in a transformed picture
    grid_x: vec4f,
    grid_y: vec4f,
}

// One of 2^32 directions. All quarter turns are computed in the same way, using only powers.
fn cell_direction(h: u32) -> vec2f {
    let z = f32(h & 0x3fffffffu) * (1.5707963267948966 / 1073741824.0);
    let q = z * z;
    let s = z * (1.0 + q * (-1.0 / 6.0 + q * (1.0 / 120.0 + q * (-1.0 / 5040.0 + q * (1.0 / 362880.0 +
        q * (-1.0 / 39916800.0))))));
    let c = 1.0 + q * (-0.5 + q * (1.0 / 24.0 + q * (-1.0 / 720.0 + q * (1.0 / 40320.0 + q * (-1.0 / 3628800.0 +
        q * (1.0 / 479001600.0))))));
    switch h >> 30u {
        case 0u: { return vec2f(c, s); }
        case 1u: { return vec2f(-s, c); }
        case 2u: { return vec2f(-c, -s); }
        default: { return vec2f(s, -c); }
    }
}

@fragment fn texture(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let cell = cell_of(pos);
    let h = hash3(cell.x, cell.y, P.seed ^ 0x5bd1e995u);
    let u = (f32(h >> 8u) + f32(h & 0xffu) / 256.0) / 16777216.0;
    // The square root distributes the texels evenly over a disc.
    var d = cell_direction(hash3(cell.x, cell.y, P.seed)) * sqrt(u) * P.radius;
    if P.grid_x.w != 0.0 { d = P.axes.xy * d.x + P.axes.zw * d.y; }
    let i = fx_pixel(pos);
    var c = fx_load0(i + vec2i(floor(d + 0.5)), EDGE_TRANSPARENT);
    if P.clip == 1u { c *= clamp(fx_load0(i, EDGE_TRANSPARENT).a * P.gain, 0.0, 1.0); }
    return work(c);
}
