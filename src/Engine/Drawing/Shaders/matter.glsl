// The material of a pixel, before lighting.
struct Matter {
    vec3 color;
    float rough, metal;
    float coat, coatRough;  // clear coat: its strength, and the roughness of its reflections
    vec3 normal;
    float open;             // ambient occlusion by the object itself; 1: open to the whole sky
    vec3 glow;
};

// three vectors per surface: colour, roughness; metalness, clear coat, unused, emission; texture layer, its scale and strength, opacity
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

const vec3 MeadowTone = vec3(1.08, 1.12, 1.08); // makes fresh green look like grass in a southern summer
