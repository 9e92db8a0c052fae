// What every program knows: the camera, the light of the hour, and where to find things. Filled once for each view.
layout(std140) uniform Frame {
    mat4 viewProjection;
    mat4 oldViewProjection;     // of the last picture, whose pixels wet roads and water mirror
    vec4 eyeAndTime;            // seconds; they begin anew after 6000, when all that moves by them has gone whole rounds
    vec4 forwardAndNight;
    vec4 sunAndRain;            // direction to the sun; 0 dry to 1 wet
    vec4 sunColorAndFog;        // share of light that a metre of air takes
    vec4 zenithAndSea;          // height of the sea
    vec4 horizonAndWarmth;      // 1: the sun is low
    vec4 glowAndClouds;
    vec4 groundAndRoad;         // height of the road where reflections were taken
    vec4 skylight[6];           // what a white surface gets from right, left, up, down, ahead, behind; what the sky shows, and where it glows
    mat4 cascades[4];           // from the world to the shadow map
    vec4 cascadeEnds;           // metres ahead
    vec4 cascadeTexels;         // metres
    vec4 tiling;                // pixels of a tile, tiles in a row, blend of the two cloud pictures, share of old pixels
    vec4 origin;                // where the scene's zero lies on the ground, in metres within a square of 2048 (x, z); 1 under the open sky, 0 in a studio; share of the lamps that are on
    vec4 picture;               // width and height in pixels; first lamp among the numbers; strength of reflections
    vec4 carAt[32], carSize[32];// place, sine of the heading; half width, half length, speed, cosine of the heading
    vec4 behindRight, behindUp, behindForward; // where the finer picture for a car's mirrors looks; 1 while there is one
    vec4 sight;                 // the way to what must stay in sight, and its length, negative for a walker; none: 0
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
#define towardsGlow vec3(skylight[3].w, skylight[4].w, skylight[5].w) // sunDirection leads to the moon when the sun has set

const float Turn = 6.2831853;

uniform samplerBuffer numbers;          // copies of meshes, lamps
uniform usamplerBuffer tiles;           // which lamps and cars touch each tile of the picture
uniform sampler2DArray detail;          // grain of all surfaces
uniform sampler2DArrayShadow shadowMap;
uniform sampler2DArray shadowDepth;     // the same maps: how near to the sun the first thing is
uniform samplerCube around;             // the surroundings, for paint and chrome
uniform sampler2D behind;               // what a driver's mirrors show
uniform sampler2D clouds, oldClouds;
uniform sampler2D oldPicture, oldDepth;

// The ground's textures stay where they are when the origin moves, as long as their sizes divide 2048 m.
#define groundAt (world.xz + origin.xz)

// How bright the lamps of a place are: at dusk, streets light up one after another. LampTiles reckons the same.
float lampsOn(vec2 at) {
    vec2 q = (at + origin.xz) * .024543693;
    float late = .5 + .25 * sin(9. * q.x + 4. * q.y) + .25 * sin(7. * q.y - 5. * q.x + 2.);
    return clamp((origin.w - .88 * late) / .12, 0., 1.);
}

float luminance(vec3 c) { return dot(c, vec3(.25, .6, .15)); }

// cheap chance: the same for the same place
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
