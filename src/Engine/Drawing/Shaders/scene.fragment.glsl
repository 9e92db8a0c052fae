#if defined(LAND) && (defined(_SHADER_QUALITY_LOW) || defined(PROBE)) && !defined(SIMPLE)
#define SIMPLE
#endif
#include "frame.glsl"
#include "sky.glsl"
#include "light.glsl"
#include "matter.glsl"
#include "reflections.glsl"
#if defined(THINGS) || defined(WALLS)
#include "things.glsl"
#elif defined(ROAD)
#include "road.glsl"
#elif defined(LAND)
#include "land.glsl"
#elif defined(LEAVES)
#include "leaves.glsl"
#elif defined(WATER)
#include "water.glsl"
#elif defined(PAINT)
#include "paint.glsl"
#elif defined(PERSON)
#include "person.glsl"
#endif

// Opaque surfaces: the colour, and the fraction of it that is ambient light, which ambient occlusion will darken.
// Transparent surfaces: colour with premultiplied alpha.
out vec4 color;

// ordered dithering: a different threshold from 0 to 1 for each of 4 by 4 pixels
float pattern() {
    ivec2 g = ivec2(gl_FragCoord.xy);
    int e = g.x ^ g.y;
    return (float((e & 1) * 8 + (g.y & 1) * 4 + (e & 2) + (g.y >> 1 & 1)) + .5) / 16.;
}

// Dithered cross-fade between two levels of detail.
void dissolve() {
#ifdef DISSOLVES
    float share = copyNumbers.w;
    if (share > 0. ? pattern() > share : pattern() < 1. + share) discard;
#endif
}

// Wet surfaces: a dark, smooth film of water on everything flat, with puddles where a large-scale noise is low.
void wet(inout Matter m, vec3 n, float flatness) {
#ifdef WET
    float low = texture(detail, vec3(groundAt * .03125, TexturePlaster)).r * 2. + texture(detail, vec3(groundAt.yx * .08203125, TexturePlaster)).r;
    float film = rain * flatness * smoothstep(.6, .8, n.y), puddle = film * smoothstep(1.56, 1.41, low);
    m.color *= mix(1., .55, film);
    m.normal = normalize(mix(m.normal, vec3(0, 1, 0), puddle));
    m.rough = mix(m.rough, mix(.34, .07, puddle), film);
    m.coat = max(m.coat, film * mix(.55, 1., puddle));
    m.coatRough = mix(m.coatRough, mix(.42, .16, puddle), film);
#endif
}

#ifdef LEAVES
// Light that a tree crown scatters into its own shaded parts. Without it, the side away from the sun or moon would be black.
float passedOn(float reaches) { return (1. - reaches) * (1. - .8 * warmth) * (1. - .4 * night); }
#endif

#if defined(LEAVES) && defined(_SHADER_QUALITY_LOW)
// Cheap lighting for leaves: sun, sky and lamps, without highlights and reflections.
vec4 lit(Matter m, vec3 v, float wrap) {
    float nl = max((dot(m.normal, sunDirection) + .3 * wrap) / (1. + .3 * wrap), 0.), against = max(dot(-v, sunDirection), 0.), up = m.normal.y;
    vec3 sides = (skylight[0].rgb + skylight[1].rgb + skylight[4].rgb + skylight[5].rgb) * .25, lamps = vec3(0), shine = vec3(0);
    vec3 sky = mix(sides, up < 0. ? skylight[3].rgb : skylight[2].rgb, up * up) * (m.open * (1. + .3 * wrap));
    addLamps(world, m.normal, v, m.rough, wrap, lamps, shine);
    float reaches = sunOn(world, m.normal, 0.);
    vec3 sun = sunColor * (reaches * (nl + .55 * against * against * m.open * wrap));
    return vec4(m.color * (sun + lamps * vec3(.76, .68, .76) + sky * (1. + (.8 + 1.2 * passedOn(reaches)) * wrap)) + sky * (.04 * wrap), .5);
}
#elif !defined(PAINT) && !defined(WATER) && !defined(PERSON)
vec4 lit(Matter m, vec3 v, float wrap) {
    float nv = towardsEye(m.normal, v, .001), shade = underCars(world);
    float nl = max((dot(m.normal, sunDirection) + .3 * wrap) / (1. + .3 * wrap), 0.);
#ifdef HARDENS
    vec3 face = normalize(normal) * sign(dot(normal, m.normal)); // shadows use the mesh's normal, without the normal map
#else
    vec3 face = m.normal;
#endif
    float reaches = nl > 0. ? sunOn(world, face, .012) * mix(.45, 1., shade) : 0.; // keeps a contact shadow when a low sun shines under the car
    // f0 is lower for rough surfaces, whose grains shadow each other; otherwise roads towards the sun would look as pale as sand
    vec3 sun = sunColor * (nl * reaches), sky = skyOn(m.normal) * (m.open * shade * (1. + .3 * wrap)), f0 = mix(vec3(.04 - .028 * smoothstep(.5, .85, m.rough)), m.color, m.metal);
    vec3 diffuse = m.color * (1. - m.metal), lamps = vec3(0), shine = vec3(0);
    addLamps(world, m.normal, v, m.rough, wrap, lamps, shine);
#ifdef LEAVES
    lamps *= vec3(.76, .68, .76); // otherwise leaves would be glaring green in headlights
#endif
    vec3 ambient = diffuse * sky, c = diffuse * (sun + lamps * mix(1., shade, .5)) + ambient;
#ifdef LEAVES
    // translucency against the sun, and light scattered between leaves; cheap, because many layers of leaves overlap
    c += ambient * ((.8 + (is(SurfaceBark) ? 0. : 2.6 * passedOn(reaches))) * wrap); // little for grass, which is only one layer deep and has a small wrap
    float against = max(dot(-v, sunDirection), 0.);
    c += m.color * vec3(1.2, 1.1, .5) * sunColor * (reaches * .55 * against * against * m.open * wrap);
    c += sky * (.02 + .10 * (1. - nv) * (1. - nv)) * wrap;
#elif defined(SIMPLE) && !defined(LAND)
    // no highlights; only glass and metal still reflect the sky
    if (m.coat > .3 || m.metal > .3) {
        float lean = 1. - nv, lean2 = lean * lean, share = max(.06 + .94 * lean2 * lean2 * lean * m.coat, m.metal * .9);
        c = c * (1. - share) + surroundings(world, reflect(-v, m.normal), 1.) * mix(vec3(1), m.color, m.metal) * share;
    }
#elif defined(LAND) && defined(SIMPLE)
    c += sky * .02; // grass hardly reflects
#elif defined(LAND) || defined(ROAD) && defined(_SHADER_QUALITY_LOW) && !defined(WET)
    c += sun * highlight(m.normal, v, sunDirection, m.rough) * f0 + sky * mirrored(f0, m.rough, nv);
#else
    float bends = bend(normal);
    m.rough = bent(m.rough, bends);
    if (m.coat > 0.) m.coatRough = bent(m.coatRough, bends);
    nv = max(nv, sqrt(bends));
    vec3 r = reflect(-v, m.normal), mirror = surroundings(world, r, m.coat > 0. ? .5 + 6.9 * m.coatRough : .8 + 6.7 * m.rough) * mix(.3, 1., shade) * m.open;
#if defined(THINGS) && !defined(PROBE)
    if (is(SurfaceMirror)) mirror = inMirror(r, mirror);
#endif
#if defined(WET) && defined(SCREEN_REFLECTIONS)
    if (m.coat > 0. && rain > 0.) {
        vec4 seen = seenBefore(world, r, m.coatRough * 5.);
        mirror = mix(mirror, seen.rgb, seen.a);
    }
#endif
    mirror = mix(mirror, vec3(luminance(mirror)), .4 * m.metal * step(.05, m.rough)); // or chrome under a blue sky would look blue; real mirrors keep all colours
    c += (sun * highlight(m.normal, v, sunDirection, max(m.rough, .09)) + shine * (.7 - .35 * rain)) * f0;
    vec3 blurred = m.coat > 0. ? sky : mirror;
    c += blurred * mirrored(f0, m.rough, nv);
    // clear coat: the light that it reflects is missing from the layers below
    float lean = 1. - nv, lean2 = lean * lean, coat = (.06 + .94 * lean2 * lean2 * sqrt(lean)) * m.coat;
    c = c * (1. - coat) + mirror * coat + sun * highlight(m.normal, v, sunDirection, .075) * (.05 * m.coat);
    ambient *= 1. - coat;
#endif
    c += m.glow;
#ifdef LEAVES
    return vec4(c, 1);
#else
    return vec4(c, luminance(ambient) / max(luminance(c), 1e-4));
#endif
}
#endif

void main() {
    dissolve();
    vec3 v = normalize(eye - world), n = normalize(normal);
    bool isBack = dot(n, v) < -.15; // two-sided meshes; the margin keeps silhouettes clean
#if defined(LEAVES)
    float covers;
    Matter m = leaves(v, n, covers);
    float wrap = is(SurfaceBlade) && n.y > .95 ? .15 : 1.; // grass is lit like the ground, or it would stand out at dusk
#ifdef SAMPLES
    if (covers < .08) discard;
    color = vec4(lit(m, v, wrap).rgb, covers); // alpha to coverage
#else
    if (covers < mix(.3, .7, pattern())) discard;
    color = lit(m, v, wrap);
#endif
#elif defined(PAINT)
    if (isBack) n = -n;
#ifdef GLASS
    color = window(v, n, isBack);
#else
    color = painted(v, n, isBack);
#endif
#elif defined(PERSON)
    color = person(v, isBack ? -n : n);
#elif defined(WATER)
    color = vec4(water(v, sunOn(world, n, 0.)), 0);
#elif defined(GLASS)
    if (isBack) n = -n;
    float nv = towardsEye(n, v, .001), lean = 1. - nv, lean2 = lean * lean, coat = .05 + .95 * lean2 * lean2 * lean, opacity = surfaces[surface * 3 + 2].w;
    float covers = isBack ? .12 : mix(opacity, 1., coat);
    if (isBack) coat *= .15;
    vec3 sun = sunColor * max(dot(n, sunDirection), 0.) * sunOn(world, n, .012);
    vec3 c = surfaces[surface * 3].rgb * _BaseColor.rgb * skyOn(n) * .4 + surroundings(world, reflect(-v, n), 1.1) * coat * 1.1;
    color = vec4(c + sun * highlight(n, v, sunDirection, .06) * .05, covers);
#else
    if (isBack) n = -n;
#if defined(ROAD)
    float film;
    Matter m = road(v, n, film);
    wet(m, n, 1.);
#elif defined(LAND)
    Matter m = land(v, n);
#else
    Matter m = things(v, n);
    if (isBack && is(SurfaceLens)) m.rough = .9, m.metal = m.coat = 0.; // from inside a car, its glossy black pillars show their matt lining
    wet(m, n, is(SurfacePavement) || is(SurfaceKerb) ? 1. : .0);
#endif
    color = lit(m, v, 0.);
#endif

#ifdef CLEAR
    color.rgb = clamp(throughAir(color.rgb / max(color.a, .01), world, v), 0., 60.) * color.a;
#else
    vec3 far = throughAir(color.rgb, world, v);
    if (isnan(far.r + far.g + far.b)) far = vec3(0); // bloom would spread a single NaN into a dark square
#if defined(LEAVES) && defined(SAMPLES)
    color.rgb = clamp(far, 0., 60.);
#else
    color = vec4(clamp(far, 0., 60.), clamp(color.a * luminance(color.rgb) / max(luminance(far), 1e-4), 0., 1.));
#endif
#endif
}
