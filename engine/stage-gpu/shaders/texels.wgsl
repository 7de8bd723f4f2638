// Reads a layer's picture in the working space. A shader that uses this must declare `src`, and a function
// `encoding` that tells how its texels are stored.
fn fetch(i: vec2i) -> vec4f {
    let c = textureLoad(src, clamp(i, vec2i(0), vec2i(textureDimensions(src)) - 1), 0);
    if c.a == 0.0 { return vec4f(0.0); }
    switch encoding() {
        case 1u: { return vec4f(linear(saturate(c.rgb / c.a)) * c.a, c.a); }
        case 2u: { return vec4f(linear(c.rgb) * c.a, c.a); }
        case 3u: { return vec4f(min(c.rgb, vec3f(c.a)), c.a); }
        case 4u: { return vec4f(c.rgb * c.a, c.a); }
        case 5u: { return vec4f(sign(c.rgb) * srgb_encode(abs(c.rgb) / c.a) * c.a, c.a); }
        case 6u: { return vec4f(sign(c.rgb) * linear(abs(c.rgb) / c.a) * c.a, c.a); }
        default: { return c; }
    }
}

// Written out, since devices compute mix() in different ways.
fn mixture(a: vec4f, b: vec4f, t: f32) -> vec4f {
    return a * (1.0 - t) + b * t;
}

// Reads at a position where texel i begins at i.
fn bilinear(q: vec2f) -> vec4f {
    let i = vec2i(floor(q));
    let f = q - floor(q);
    if f.x == 0.0 && f.y == 0.0 { return fetch(i); }
    return mixture(mixture(fetch(i), fetch(i + vec2i(1, 0)), f.x),
                   mixture(fetch(i + vec2i(0, 1)), fetch(i + vec2i(1, 1)), f.x), f.y);
}
