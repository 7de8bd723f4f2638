@vertex fn fullscreen(@builtin(vertex_index) i: u32) -> @builtin(position) vec4f {
    return vec4f(select(-1.0, 3.0, i == 1u), select(-1.0, 3.0, i == 2u), 0.0, 1.0);
}

fn linear(c: vec3f) -> vec3f {
    return select(pow((c + 0.055) / 1.055, vec3f(2.4)), c / 12.92, c <= vec3f(0.04045));
}

fn srgb_encode(x: vec3f) -> vec3f {
    return select(1.055 * pow(x, vec3f(1.0 / 2.4)) - 0.055, 12.92 * x, x <= vec3f(0.0031308));
}

// At least 0 and less than 1.
fn noise(v: u32) -> f32 {
    return f32(pcg(v) >> 8u) / 16777216.0;
}

// Reads between texels, whose centres are at .5. Beyond the picture, its edge is repeated for ever.
fn sample_pixel(t: texture_2d<f32>, position: vec2f) -> vec4f {
    let last = vec2f(textureDimensions(t)) - 1.0;
    let q = clamp(position - 0.5, vec2f(0.0), last);
    let a = vec2i(floor(q));
    let b = min(a + 1, vec2i(last));
    let f = fract(q);
    let top = mix(textureLoad(t, a, 0), textureLoad(t, vec2i(b.x, a.y), 0), f.x);
    let bottom = mix(textureLoad(t, vec2i(a.x, b.y), 0), textureLoad(t, b, 0), f.x);
    return mix(top, bottom, f.y);
}
