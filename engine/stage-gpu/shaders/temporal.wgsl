// Averages four pictures, always adding them in the same order.
@group(0) @binding(0) var a: texture_2d<f32>;
@group(0) @binding(1) var b: texture_2d<f32>;
@group(0) @binding(2) var c: texture_2d<f32>;
@group(0) @binding(3) var d: texture_2d<f32>;

// Looking at the bits of each sum also keeps compilers from reordering the additions.
fn finite(x: vec4f) -> vec4f {
    return select(x, vec4f(0.0), (bitcast<vec4u>(x) & vec4u(0x7fffffffu)) > vec4u(0x7f800000u));
}

@fragment fn average(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2u(at.xy);
    let ab = finite(textureLoad(a, i, 0) + textureLoad(b, i, 0));
    let abc = finite(ab + textureLoad(c, i, 0));
    return work((abc + textureLoad(d, i, 0)) * 0.25);
}
