// Lighting in world space: ambient light from the sky, lamps, contact shadows under cars, fog.
#include "sun.glsl"

// ambient light from the sky on a surface with normal n
vec3 skyOn(vec3 n) {
    vec3 square = n * n;
    return square.x * skylight[n.x < 0. ? 1 : 0].rgb + square.y * skylight[n.y < 0. ? 3 : 2].rgb + square.z * skylight[n.z < 0. ? 5 : 4].rgb;
}

// Cosine between normal and view direction. Rounding errors must not lift it above 1, because the root of 1 - cosine would then be NaN.
float towardsEye(vec3 n, vec3 v, float least) { return clamp(dot(n, v), least, 1.); }

// specular highlight of one light: GGX with a cheap approximation of the visibility term
float highlight(vec3 n, vec3 v, vec3 l, float rough) {
    vec3 h = normalize(v + l);
    float a = rough * rough, a2 = a * a, nh = max(dot(n, h), 0.), lh = max(dot(l, h), .05), d = nh * nh * (a2 - 1.) + 1.;
    return a2 / (d * d * (lh * lh * (rough + .5) * 4.));
}

// Specular antialiasing: the variance of the normal within a pixel, which `bent` adds to the roughness. Otherwise thin edges would break up into dots.
float bend(vec3 n) {
    vec3 across = dFdx(n), up = dFdy(n);
    return min(.5 * (dot(across, across) + dot(up, up)), .18);
}

float bent(float rough, float bend) { return sqrt(sqrt(rough * rough * rough * rough + bend)); }

// fraction of the environment that a surface reflects: an approximation of the integrated BRDF
vec3 mirrored(vec3 f0, float rough, float nv) {
    vec4 r = rough * vec4(-1, -.0275, -.572, .022) + vec4(1, .0425, 1.04, -.04);
    float a = min(r.x * r.x, exp2(-9.28 * nv)) * r.x + r.y;
    vec2 ab = vec2(-1.04, 1.04) * a + r.zw;
    return f0 * ab.x + ab.y;
}

int tileHere() {
    ivec2 at = ivec2(gl_FragCoord.xy / tiling.x);
    return (at.y * int(tiling.y) + at.x) * 3;
}

// contact shadows: the fraction of skylight that cars leave to a position. Each car is a rounded box that fades over 35 cm of height.
float underCars(vec3 at) {
    float open = 1.;
#ifdef CARS
    for (uint left = texelFetch(tiles, tileHere() + 2).r; left != 0u; left &= left - 1u) {
        int i = findLSB(left);
        vec3 d = at - carAt[i].xyz;
        float s = carAt[i].w, c = carSize[i].w;
        vec2 q = abs(vec2(d.x * c - d.z * s, d.x * s + d.z * c)) - carSize[i].xy + .22;
        float away = length(max(q, 0.)) + min(max(q.x, q.y), 0.) - .12;
        open *= 1. - .90 * smoothstep(.42, -.30, away) * (1. - clamp(d.y / .35, 0., 1.));
    }
#endif
    return open;
}

// Fraction of a lamp's light that passes the cars in its way: the longer the ray through their boxes, the less.
float pastCars(vec3 at, vec3 l, float away) {
    float passes = 1.;
#if defined(CARS) && !defined(PAINT) && !defined(LEAVES) && !defined(PROBE)
    for (uint left = texelFetch(tiles, tileHere() + 2).r; left != 0u; left &= left - 1u) {
        int i = findLSB(left);
        vec3 d = at - carAt[i].xyz;
        float s = carAt[i].w, c = carSize[i].w, near = smoothstep(4.5, 2., length(d.xz) - carSize[i].y);
        if (near <= 0.) continue;
        vec3 from = vec3(d.x * c - d.z * s, d.y - .80, d.x * s + d.z * c), along = vec3(l.x * c - l.z * s, l.y, l.x * s + l.z * c);
        // the box is smaller than the car, so that the car's own lamps are outside
        vec3 step_ = 1. / (along + 1e-5), middle = -from * step_, reach = abs(step_) * vec3(carSize[i].x - .12, .46, carSize[i].y - .25);
        vec3 in_ = middle - reach, out_ = middle + reach;
        float through = min(min(min(out_.x, out_.y), out_.z), away) - max(max(max(in_.x, in_.y), in_.z), 0.);
        passes *= 1. - .92 * near * smoothstep(0., .55, through);
    }
#endif
    return passes;
}

// Fraction of a lamp's light that is not blocked by walls: see LampWalls.
float pastWalls(vec4 walls, vec2 way, vec2 ahead, bool isHeadlight) {
    if (walls == vec4(0)) return 1.;
    float at, away;
    if (isHeadlight) {
        ahead = normalize(ahead);
        away = max(dot(way, ahead), .1);
        at = clamp((way.x * ahead.y - way.y * ahead.x) / away / 1.2 + .5, 0., 1.) * 11.;
    } else {
        away = length(way);
        at = (atan(way.x, way.y) / 6.2831853 + 1.) * 12.;
    }
    int a = int(at) % 12, b = isHeadlight ? min(a + 1, 11) : (a + 1) % 12;
    float low = float(uint(walls[a / 3]) >> (a % 3 * 8) & 255u) / 255., high = float(uint(walls[b / 3]) >> (b % 3 * 8) & 255u) / 255.;
    float ends = 1. / max(mix(low * low, high * high, fract(at)), 1e-4);
    return 1. - smoothstep(ends * 1.06 + .3, ends * 1.13 + 1.2, away);
}

// Adds the light of all lamps and headlights in this screen tile. Wrap lights surfaces that face away, as leaves let light through.
void addLamps(vec3 at, vec3 n, vec3 v, float rough, float wrap, inout vec3 diffuse, inout vec3 shine) {
#ifdef LAMPS
    int tile = tileHere(), first = int(texelFetch(tiles, tile).r), count = int(texelFetch(tiles, tile + 1).r);
    for (int k = 0; k < count; k++) {
        int i = int(picture.z) + int(texelFetch(tiles, first + k).r) * 4;
        vec4 place = texelFetch(numbers, i), beam = texelFetch(numbers, i + 1), light = texelFetch(numbers, i + 2);
        vec3 l = place.xyz - at;
        float d2 = dot(l, l), range2 = place.w * place.w;
        l *= inversesqrt(d2);
#ifdef LEAVES
        d2 = max(d2, 40.); // a lamp inside a tree must not overexpose the nearest leaves
#endif
        float edge = max(1. - d2 / range2, 0.), faces = max((dot(n, l) + wrap) / (1. + wrap), 0.), along = dot(-l, beam.xyz);
        if (light.w < 0.) {
            // headlights aim most of their light far ahead, where it meets the road at a flat angle
            float rise = -l.y - beam.y;
            along -= rise * rise * (rise > 0. ? 4. : .8);
            // and little at house fronts, which face the beam and would be overexposed
            faces = min(sqrt(faces), .36) * mix(.62, .2, smoothstep(.02, .3, rise)) * mix(.4, 1., smoothstep(3., 200., d2));
        }
        // narrow beams have softer edges, so that headlights draw no sharp disc on the road
        float inBeam = smoothstep(beam.w, mix(beam.w, 1., max(.45, beam.w)), along);
        if (light.w < 0.) inBeam *= inBeam;
        float arrives = inBeam * edge * edge * faces;
        if (arrives * light.g < .0012) continue; // invisible, even from a strong lamp
        arrives *= pastWalls(texelFetch(numbers, i + 3), -l.xz * sqrt(d2), beam.xz, light.w < 0.);
        vec3 e = light.rgb * (arrives / (1. + d2 * abs(light.w)) * pastCars(at, l, sqrt(d2)));
        diffuse += e;
        shine += e * highlight(n, v, l, max(rough, .16)) * (light.w < 0. ? .35 : step(0., place.w)); // weak for headlights, or windows would dazzle
    }
#endif
}

// Fog. It has the colour of the sky behind it, so that distant hills blend into the horizon.
vec3 throughAir(vec3 c, vec3 at, vec3 v) {
    float far = length(at - eye) * sunColorAndFog.w * .36;
    float fog = 1. - exp(-far * exp(-max(at.y - seaLevel, 0.) * .006) - far * far * .05);
    fog = max(fog * 1.006 - .006, 0.); // no fog close to the camera, which saves its cost for half of the pixels
    if (fog == 0.) return c;
    return mix(c, air(normalize(vec3(-v.x, max(-v.y, .02) * .5 + .03, -v.z))), fog);
}
