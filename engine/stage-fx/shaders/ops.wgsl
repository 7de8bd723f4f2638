// Operations shared by many effects.

struct Params {
    edge: u32,
    axis: u32,
    radius: i32,
    flag: u32,
    a: vec4f,
    b: vec4f,
}

// Moves a picture without resampling it.
@fragment fn pad(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    return work(fx_load0(fx_pixel(pos), P.edge));
}

// Averages a.x by a.y texels. Output texel (i, j) begins at (i, j) multiplied by these factors.
@fragment fn reduce(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let factor = vec2i(P.a.xy);
    let first = fx_pixel(pos) * factor - H.src[0].xy;
    let inside = all(first >= vec2i(0)) && all(first + factor <= H.src[0].zw);
    var total = vec4f(0.0);
    for (var y = 0; y < factor.y; y++) {
        for (var x = 0; x < factor.x; x++) {
            if inside {
                total += textureLoad(t0, first + vec2i(x, y), 0);
            } else {
                total += fx_texel(t0, first + vec2i(x, y), P.edge);
            }
        }
    }
    return work(total / f32(factor.x * factor.y));
}

// Enlarges such a reduced grid again, with smooth steps between its texels.
@fragment fn enlarge(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let last = vec2f(H.src[0].zw - 1);
    let q = clamp(fx_center(pos) / P.a.xy - 0.5 - vec2f(H.src[0].xy), vec2f(0.0), last);
    let a = vec2i(q);
    let b = min(a + 1, vec2i(last));
    let f = q - vec2f(a);
    let top = mix(textureLoad(t0, a, 0), textureLoad(t0, vec2i(b.x, a.y), 0), f.x);
    let bottom = mix(textureLoad(t0, vec2i(a.x, b.y), 0), textureLoad(t0, b, 0), f.x);
    return work(mix(top, bottom, f.y));
}

// Converts sRGB to linear light with the 256 values in W. The flag means that colours aren't premultiplied.
@fragment fn decode(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let c = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    if c.a <= 0.0 { return vec4f(0.0); }
    let straight = select(c.rgb / c.a, c.rgb, P.flag == 1u);
    let x = clamp(straight, vec3f(0.0), vec3f(1.0)) * 255.0;
    let k = vec3u(min(floor(x), vec3f(254.0)));
    let low = vec3f(W[k.r], W[k.g], W[k.b]);
    let high = vec3f(W[k.r + 1u], W[k.g + 1u], W[k.b + 1u]);
    return work(vec4f(mix(low, high, x - vec3f(k)) * c.a, c.a));
}

// Draws an adjusted picture over the original where the mask in t2 allows it.
@fragment fn adjust(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let before = fx_load0(i, EDGE_TRANSPARENT);
    let after = fx_load1(i, EDGE_TRANSPARENT);
    return work(before + (after - before) * (fx_load2(i, EDGE_TRANSPARENT).a * P.a.x));
}

// W has `count` + 1 values from `base` on, for the range from 0 to 1. Beyond that, the curve continues in the
// same direction.
fn curve_at(base: i32, count: i32, x: f32) -> f32 {
    let n = f32(count);
    if x <= 0.0 { return W[base] + x * (W[base + 1] - W[base]) * n; }
    let last = base + count;
    if x >= 1.0 { return W[last] + (x - 1.0) * (W[last] - W[last - 1]) * n; }
    let u = x * n;
    let k = min(i32(floor(u)), count - 1);
    return mix(W[base + k], W[base + k + 1], u - f32(k));
}

// Applies curves to red, green and blue, and also to alpha if the flag is set.
@fragment fn curve(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let c = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    if c.a <= 0.0 { return vec4f(0.0); }
    let s = c.rgb / c.a;
    let n = P.radius;
    let rgb = vec3f(curve_at(0, n, s.r), curve_at(n + 1, n, s.g), curve_at(2 * (n + 1), n, s.b));
    var a = c.a;
    if P.flag == 1u { a = clamp(curve_at(3 * (n + 1), n, c.a), 0.0, 1.0); }
    return work(vec4f(max(rgb, vec3f(0.0)) * a, a));
}

// A picture of the canvas, seen from the layer's grid. If the flag is set, it is only moved by b.zw in whole
// steps, otherwise transformed.
@fragment fn to_layer(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    if P.flag == 1u { return work(fx_load0(fx_pixel(pos) + vec2i(P.b.zw), EDGE_CLAMP)); }
    let p = fx_center(pos);
    return work(fx_at0(P.a.xy * p.x + P.a.zw * p.y + P.b.xy, EDGE_CLAMP));
}
