// How design tools blend two colours, by the number of the formula. Appended to the sources of effects that
// blend.

fn db_lum(c: vec3f) -> f32 {
    return dot(c, vec3f(0.3, 0.59, 0.11));
}
fn db_max(c: vec3f) -> f32 {
    return max(max(c.r, c.g), c.b);
}
fn db_min(c: vec3f) -> f32 {
    return min(min(c.r, c.g), c.b);
}
fn db_sat(c: vec3f) -> f32 {
    return db_max(c) - db_min(c);
}

// Changes the luminance of a colour, and then moves it back into the range from 0 to 1.
fn db_set_lum(color: vec3f, lum: f32) -> vec3f {
    var c = color + (lum - db_lum(color));
    let l = db_lum(c);
    let low = db_min(c);
    let high = db_max(c);
    if low < 0.0 { c = l + (c - l) * l / (l - low); }
    if high > 1.0 { c = l + (c - l) * (1.0 - l) / (high - l); }
    return c;
}
fn db_set_sat(c: vec3f, sat: f32) -> vec3f {
    let low = db_min(c);
    let range = db_max(c) - low;
    return select(vec3f(0.0), (c - low) * sat / range, range > 0.0);
}

fn db_hard(b: f32, s: f32) -> f32 {
    let t = 2.0 * s - 1.0;
    return select(b + t - b * t, b * 2.0 * s, s <= 0.5);
}
fn db_soft(b: f32, s: f32) -> f32 {
    let d = select(sqrt(b), ((16.0 * b - 12.0) * b + 4.0) * b, b <= 0.25);
    let light = b + (2.0 * s - 1.0) * b * (1.0 - b);
    return clamp(select(light, b - (1.0 - 2.0 * s) * (d - b), s <= 0.5), 0.0, 1.0);
}

fn db_channel(mode: u32, b: f32, s: f32) -> f32 {
    switch mode {
        case 1u: { return b * s; }
        case 2u: { return b + s - b * s; }
        case 3u: { return db_hard(s, b); }
        case 4u: { return min(b, s); }
        case 5u: { return max(b, s); }
        case 6u: {
            if b == 0.0 { return 0.0; }
            if s == 1.0 { return 1.0; }
            return min(1.0, b / (1.0 - s));
        }
        case 7u: {
            if b == 1.0 { return 1.0; }
            if s == 0.0 { return 0.0; }
            return 1.0 - min(1.0, (1.0 - b) / s);
        }
        case 8u: { return db_hard(b, s); }
        case 9u: { return db_soft(b, s); }
        case 10u: { return abs(b - s); }
        case 11u: { return b + s - 2.0 * b * s; }
        case 16u: { return max(0.0, b + s - 1.0); }
        case 17u: { return min(1.0, b + s); }
        default: { return s; }
    }
}

// Takes straight colours: that of the backdrop, and the one drawn over it.
fn design_blend(mode: u32, backdrop: vec3f, source: vec3f) -> vec3f {
    let b = clamp(backdrop, vec3f(0.0), vec3f(1.0));
    let s = clamp(source, vec3f(0.0), vec3f(1.0));
    switch mode {
        case 12u: { return db_set_lum(db_set_sat(s, db_sat(b)), db_lum(b)); }
        case 13u: { return db_set_lum(db_set_sat(b, db_sat(s)), db_lum(b)); }
        case 14u: { return db_set_lum(s, db_lum(b)); }
        case 15u: { return db_set_lum(b, db_lum(s)); }
        default: {
            return vec3f(db_channel(mode, b.r, s.r), db_channel(mode, b.g, s.g), db_channel(mode, b.b, s.b));
        }
    }
}
