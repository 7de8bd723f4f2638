// All blend modes. The formulas of each group are inserted at the lines that begin with "// modes:".
fn over(s: vec4f, d: vec4f) -> vec4f {
    return s + d * (1.0 - s.a);
}

fn dissolve(s: vec4f, d: vec4f, index: vec2u, key: u32) -> vec4f {
    return select(d, vec4f(s.rgb / s.a, 1.0), noise(index.x ^ pcg(index.y ^ key)) < s.a);
}

fn lum(c: vec3f) -> f32 {
    return 0.30 * c.r + 0.59 * c.g + 0.11 * c.b;
}

fn low(c: vec3f) -> f32 {
    return min(c.r, min(c.g, c.b));
}

fn high(c: vec3f) -> f32 {
    return max(c.r, max(c.g, c.b));
}

fn sat(c: vec3f) -> f32 {
    return high(c) - low(c);
}

fn set_sat(c: vec3f, t: f32) -> vec3f {
    if sat(c) == 0.0 { return vec3f(0.0); }
    return (c - low(c)) * t / sat(c);
}

fn set_lum(c: vec3f, l: f32) -> vec3f {
    let delta = c - lum(c);
    var scale = 1.0;
    if low(delta) < -l { scale = -l / low(delta); }
    if high(delta) > 1.0 - l { scale = min(scale, (1.0 - l) / high(delta)); }
    return saturate(l + scale * delta);
}

fn burn(x: vec3f, y: vec3f) -> vec3f {
    return select(saturate(1.0 - (1.0 - x) / max(y, vec3f(1e-30))), vec3f(1.0), x == vec3f(1.0));
}

fn dodge(x: vec3f, y: vec3f) -> vec3f {
    return saturate(x / max(1.0 - y, vec3f(1e-30)));
}

fn soft(x: vec3f, y: vec3f, root: vec3f) -> vec3f {
    return x + (2.0 * y - 1.0) * select(root - x, x * (1.0 - x), y <= vec3f(0.5));
}

fn soft_root(x: vec3f) -> vec3f {
    return select(sqrt(x), ((16.0 * x - 12.0) * x + 4.0) * x, x <= vec3f(0.25));
}

// The non-separable blend modes of the W3C, for straight colours in the working space that are limited to 0
// to 1.
fn mixed(b: vec3f, s: vec3f) -> vec3f {
    let x = saturate(b);
    let y = saturate(s);
    let e = b - x;
    let under = y <= vec3f(0.5);
    switch p.mode {
        // modes: mixed
        default: { return s; }
    }
}

fn composite_color(s: vec4f, d: vec4f, index: vec2u) -> vec4f {
    let luma = saturate(0.2126 * s.r + 0.7152 * s.g + 0.0722 * s.b);
    switch p.mode {
        // modes: stencil
        default: {}
    }
    if s.a == 0.0 { return d; }
    let alpha = s.a + d.a * (1.0 - s.a);
    let base = clamp(d.rgb, vec3f(0.0), vec3f(d.a));
    let outside = s.rgb * (1.0 - d.a) + d.rgb * (1.0 - s.a);
    switch p.mode {
        // modes: premultiplied
        default: {}
    }
    if d.a == 0.0 { return s; }
    let b = d.rgb / d.a;
    let x = saturate(b);
    let part = s.rgb * (1.0 - d.a) + (b - x) * d.a;
    switch p.mode {
        // modes: partial
        default: {}
    }
    return vec4f(outside + s.a * d.a * mixed(b, s.rgb / s.a), alpha);
}

fn blend(s: vec4f, d: vec4f, index: vec2u) -> vec4f {
    if p.preserve == 0u { return composite_color(s, d, index); }
    if d.a == 0.0 || s.a == 0.0 { return d; }
    let c = composite_color(s, vec4f(d.rgb / d.a, 1.0), index);
    if c.a == 0.0 { return d; }
    return vec4f(c.rgb / c.a * d.a, d.a);
}
