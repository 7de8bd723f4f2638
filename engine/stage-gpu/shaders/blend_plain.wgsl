// Plain source-over doesn't need the mode switch or any other option.
fn blend(s: vec4f, d: vec4f, index: vec2u) -> vec4f {
    if s.a == 0.0 { return d; }
    return s + d * (1.0 - s.a);
}
