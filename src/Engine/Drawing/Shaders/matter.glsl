// What a pixel is made of, before light falls on it.
struct Matter {
    vec3 color;
    float rough, metal;
    float coat, coatRough;  // a clear layer on top: how much, and how blurred it mirrors
    vec3 normal;
    float open;             // share of the sky that is not hidden by the thing itself
    vec3 glow;
};

// three vectors for each surface: colour and roughness; metal, clear coat, free, glow; texture, its scale and strength, opacity
layout(std140) uniform Surfaces { vec4 surfaces[256]; };

in vec3 world, normal;
in vec2 uv;
in vec4 tint;
flat in vec4 copyTint, copyNumbers;
flat in int surface;
#if defined(PAINT) || defined(WALLS)
in vec3 object, objectNormal;
#endif

bool is(int wanted) { return surface == wanted; }

const vec3 MeadowTone = vec3(1.08, 1.12, 1.08); // what the sun of the south makes of fresh green
