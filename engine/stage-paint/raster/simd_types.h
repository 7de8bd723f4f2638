// Vector types for one instruction set. Included once for each.
namespace stage::raster::SIMD_SET {

constexpr int lanes = SIMD_BYTES / 4;  // one for each pixel

typedef uint32_t Pixels __attribute__((vector_size(SIMD_BYTES)));
typedef int32_t Ints __attribute__((vector_size(SIMD_BYTES)));
typedef uint16_t Halves __attribute__((vector_size(SIMD_BYTES)));  // two for each pixel
typedef float Floats __attribute__((vector_size(SIMD_BYTES)));

template <class V>
struct Packed {
    V value;
} __attribute__((packed, may_alias));

template <class V>
SIMD_INLINE V load(const void* from) {
    return static_cast<const Packed<V>*>(from)->value;
}
template <class V>
SIMD_INLINE void store(void* to, V value) {
    static_cast<Packed<V>*>(to)->value = value;
}
template <class V>
SIMD_INLINE V lesser(V a, V b) {
    return a < b ? a : b;
}
template <class V>
SIMD_INLINE V greater(V a, V b) {
    return a > b ? a : b;
}

// The upper 16 bits of each product.
SIMD_INLINE Halves multiply_high(Halves a, Halves b) {
#if SIMD_BYTES == 16
    return Halves(_mm_mulhi_epu16(__m128i(a), __m128i(b)));
#elif SIMD_BYTES == 32
    return Halves(_mm256_mulhi_epu16(__m256i(a), __m256i(b)));
#else
    return Halves(_mm512_mulhi_epu16(__m512i(a), __m512i(b)));
#endif
}

// For the four pixels in 16 bytes, the position of each one's alpha.
#define alpha_bytes 0x0f0f0f0f, 0x0b0b0b0b, 0x07070707, 0x03030303

// The alpha of each pixel in both halves of its lane; 65535 is opaque.
SIMD_INLINE Halves alpha_of(Pixels pixels) {
#if SIMD_BYTES == 16
    Pixels alpha = pixels >> 24;
    alpha |= alpha << 8;
    return Halves(alpha | alpha << 16);
#elif SIMD_BYTES == 32
    return Halves(_mm256_shuffle_epi8(__m256i(pixels), _mm256_set_epi32(alpha_bytes, alpha_bytes)));
#else
    return Halves(_mm512_shuffle_epi8(__m512i(pixels), _mm512_set4_epi32(alpha_bytes)));
#endif
}

SIMD_INLINE Floats square_root(Floats a) {
#if SIMD_BYTES == 16
    return Floats(_mm_sqrt_ps(__m128(a)));
#elif SIMD_BYTES == 32
    return Floats(_mm256_sqrt_ps(__m256(a)));
#else
    return Floats(_mm512_maskz_sqrt_ps(0xffff, __m512(a)));
#endif
}

SIMD_INLINE Pixels gather(const uint32_t* table, Ints places) {
#if SIMD_BYTES == 16
    return Pixels{table[places[0]], table[places[1]], table[places[2]], table[places[3]]};
#elif SIMD_BYTES == 32
    return Pixels(_mm256_i32gather_epi32(reinterpret_cast<const int*>(table), __m256i(places), 4));
#else
    return Pixels(_mm512_mask_i32gather_epi32(__m512i{}, 0xffff, __m512i(places), table, 4));
#endif
}

// Picks pixels from two vectors. Only the lowest bits of each index are used.
SIMD_INLINE Pixels choose(Pixels first, Pixels second, Ints places) {
    return __builtin_shuffle(first, second, Pixels(places));
}

// 0, 1, 2 …
SIMD_INLINE Floats counting() {
#if SIMD_BYTES == 16
    return Floats{0, 1, 2, 3};
#elif SIMD_BYTES == 32
    return Floats{0, 1, 2, 3, 4, 5, 6, 7};
#else
    return Floats{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
#endif
}

SIMD_INLINE Floats absolute(Floats a) {
    return Floats(Ints(a) & 0x7fffffff);
}
SIMD_INLINE Ints to_ints(Floats a) {  // rounds towards 0
    return __builtin_convertvector(a, Ints);
}
SIMD_INLINE Floats to_floats(Ints a) {
    return __builtin_convertvector(a, Floats);
}
SIMD_INLINE Ints floor_of(Floats a) {
    const Ints near = to_ints(a);
    // True is -1. Numbers beyond the range of integers may wrap around here.
    return Ints(Pixels(near) + Pixels(a < to_floats(near)));
}

// Copies one lane to all of them.
SIMD_INLINE Ints from_lane(Ints v, int32_t lane) {
    return __builtin_shuffle(v, Ints{} + lane);
}

// Each lane becomes the sum of all lanes up to it.
SIMD_INLINE Ints running_sum(Ints v) {
#if SIMD_BYTES == 16
    v += Ints(_mm_slli_si128(__m128i(v), 4));
    v += Ints(_mm_slli_si128(__m128i(v), 8));
#elif SIMD_BYTES == 32
    v += Ints(_mm256_slli_si256(__m256i(v), 4));
    v += Ints(_mm256_slli_si256(__m256i(v), 8));
    v += __builtin_shuffle(v, Ints{0, 0, 0, 0, 3, 3, 3, 3}) & Ints{0, 0, 0, 0, -1, -1, -1, -1};
#else
    v += Ints(_mm512_bslli_epi128(__m512i(v), 4));
    v += Ints(_mm512_bslli_epi128(__m512i(v), 8));
    v += Ints(_mm512_maskz_permutexvar_epi32(
        0xf0f0, _mm512_set_epi32(11, 11, 11, 11, 0, 0, 0, 0, 3, 3, 3, 3, 0, 0, 0, 0), __m512i(v)));
    v += Ints(_mm512_maskz_permutexvar_epi32(0xff00, _mm512_set1_epi32(7), __m512i(v)));
#endif
    return v;
}

}  // namespace stage::raster::SIMD_SET
