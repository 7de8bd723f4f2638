// Multiplies a picture by the alpha or the brightness of another.
@group(0) @binding(0) var<uniform> mode: vec4u;  // x: brightness, y: inverted
@group(0) @binding(1) var src: texture_2d<f32>;
@group(0) @binding(2) var other: texture_2d<f32>;

@fragment fn matte(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2u(at.xy);
    let m = textureLoad(other, i, 0);
    let luma = 0.2126 * m.r + 0.7152 * m.g + 0.0722 * m.b;
    let cover = saturate(select(m.a, luma, mode.x != 0u));
    return work(textureLoad(src, i, 0) * select(cover, 1.0 - cover, mode.y != 0u));
}
