// Uniforms shared by all shaders: camera, daylight, shadow maps, lamps and cars. Uploaded for each view.
layout(std140) uniform Frame {
    mat4 viewProjection;
    mat4 oldViewProjection;     // of the previous frame, for screen-space reflections
    vec4 eyeAndTime;            // world space; seconds, which wrap around at 6000, a whole number of periods of every animation
    vec4 forwardAndNight;
    vec4 sunAndRain;            // direction towards the sun, at night the moon; 0 dry to 1 wet
    vec4 sunColorAndFog;        // fog density: the fraction of light lost per metre
    vec4 zenithAndSea;          // sky colour overhead; sea level in metres
    vec4 horizonAndWarmth;      // sky colour at the horizon; 1: the sun is low
    vec4 glowAndClouds;
    vec4 groundAndRoad;         // colour below the horizon; height of the road where the environment cube map was drawn
    vec4 skylight[6];           // ambient light on a white surface that faces +x, -x, +y, -y, +z, -z; w: see stars, horizonClouds, overheadClouds, towardsGlow
    mat4 cascades[4];           // world space to shadow map, for each cascade
    vec4 cascadeEnds;           // view depth in metres at which each cascade ends
    vec4 cascadeTexels;         // size of a shadow map texel in metres
    vec4 tiling;                // tile size in pixels, tiles per row, blend factor of the two cloud pictures, start of the tile table
    vec4 origin;                // x, z: offset of the floating origin in metres, modulo 2048; y: 1 outdoors, 0 in a studio; w: fraction of the street lamps that are on
    vec4 picture;               // width and height in pixels; index of the first lamp in `numbers`; strength of reflections
    vec4 carAt[32], carSize[32];// world position, sine of the heading; half width, half length, speed, cosine of the heading
    vec4 behindRight, behindUp, behindForward; // axes of the rear view that is drawn for a car's mirrors; w: 1 while there is one
    vec4 sight;                 // direction and distance from the camera to the subject that must stay visible; negative on foot, 0 without a subject
};

#define eye eyeAndTime.xyz
#define time eyeAndTime.w
#define night forwardAndNight.w
#define sunDirection sunAndRain.xyz
#define rain sunAndRain.w
#define sunColor sunColorAndFog.rgb
#define zenith zenithAndSea.rgb
#define seaLevel zenithAndSea.w
#define horizon horizonAndWarmth.rgb
#define warmth horizonAndWarmth.w
#define glowOfSun glowAndClouds.rgb
#define cloudiness glowAndClouds.w
#define ground groundAndRoad.rgb
#define roadLevel groundAndRoad.w
#define stars skylight[0].w
#define horizonClouds skylight[1].w
#define overheadClouds skylight[2].w
#define towardsGlow vec3(skylight[3].w, skylight[4].w, skylight[5].w) // the sun, also after sunset, when sunDirection points to the moon

const float Turn = 6.2831853;

uniform samplerBuffer numbers;          // mesh instances and lamps
uniform usamplerBuffer tiles;           // the lamps and cars that affect each screen tile
uniform sampler2DArray detail;          // detail textures of all surfaces
uniform sampler2DArrayShadow shadowMap;
uniform sampler2DArray shadowDepth;     // the same maps as plain depths; greater is nearer to the sun
uniform samplerCube around;             // environment cube map, for paint and chrome
uniform sampler2D behind;               // rear view for the mirrors of the player's car
uniform sampler2D clouds, oldClouds;
uniform sampler2D oldPicture, oldDepth;

// Ground position in metres for texture lookups. Textures whose size divides 2048 m do not jump when the floating origin moves.
#define groundAt (world.xz + origin.xz)

// Brightness of the street lamps at a position, 0 to 1. At dusk, streets light up one after another. Must match SharesOn in LampTiles.
float lampsOn(vec2 at) {
    vec2 q = (at + origin.xz) * .024543693;
    float late = .5 + .25 * sin(9. * q.x + 4. * q.y) + .25 * sin(7. * q.y - 5. * q.x + 2.);
    return clamp((origin.w - .88 * late) / .12, 0., 1.);
}

float luminance(vec3 c) { return dot(c, vec3(.25, .6, .15)); }

// cheap hash: a pseudo-random number from 0 to 1 for each position
float chance(vec2 p) {
    vec3 q = fract(vec3(p.xyx) * .1031);
    q += dot(q, q.yzx + 33.33);
    return fract((q.x + q.y) * q.z);
}

float chance(vec3 p) {
    p = fract(p * .1031);
    p += dot(p, p.zyx + 31.32);
    return fract((p.x + p.y) * p.z);
}
