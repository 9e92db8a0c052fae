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

// Solid things: the colour, and how much of it came from the sky, which corners will take away again.
// Clear things: the colour multiplied by how much it covers, and that cover.
out vec4 color;

// 0 to 1, another value for each of 4 by 4 pixels
float pattern() {
    ivec2 g = ivec2(gl_FragCoord.xy);
    int e = g.x ^ g.y;
    return (float((e & 1) * 8 + (g.y & 1) * 4 + (e & 2) + (g.y >> 1 & 1)) + .5) / 16.;
}

// One level of detail gives its pixels to the next.
void dissolve() {
#ifdef DISSOLVES
    float share = copyNumbers.w;
    if (share > 0. ? pattern() > share : pattern() < 1. + share) discard;
#endif
}

// Rain: a dark, smooth film on whatever lies flat, with puddles where a slow noise is low.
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
// By day a crown passes much of its light on into its own shade, or it would be black on the side that one drives past.
float passedOn(float reaches) { return (1. - reaches) * (1. - .8 * warmth) * (1. - night); }
#endif

#if defined(LEAVES) && defined(_SHADER_QUALITY_LOW)
// Leaves hide each other, and nobody looks at one alone: sun, sky and lamps make a tree.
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
    vec3 face = normalize(normal) * sign(dot(normal, m.normal)); // the relief of stones is none for shadows
#else
    vec3 face = m.normal;
#endif
    float reaches = nl > 0. ? sunOn(world, face, .012) * mix(.45, 1., shade) : 0.; // a low sun shines under the car, and it must still stand
    // the grains of a rough surface hide each other's shine, or streets towards the sun would be as pale as sand
    vec3 sun = sunColor * (nl * reaches), sky = skyOn(m.normal) * (m.open * shade * (1. + .3 * wrap)), f0 = mix(vec3(.04 - .028 * smoothstep(.5, .85, m.rough)), m.color, m.metal);
    vec3 diffuse = m.color * (1. - m.metal), lamps = vec3(0), shine = vec3(0);
    addLamps(world, m.normal, v, m.rough, wrap, lamps, shine);
#ifdef LEAVES
    lamps *= vec3(.76, .68, .76); // or the green of leaves would glare in headlights
#endif
    vec3 ambient = diffuse * sky, c = diffuse * (sun + lamps * mix(1., shade, .5)) + ambient;
#ifdef LEAVES
    // leaves glow against the sun, and pass light on to each other; they lie in many layers, so each must be cheap
    c += ambient * ((.8 + (is(SurfaceBark) ? 0. : 2.6 * passedOn(reaches))) * wrap); // blades of grass stand in the open, one layer deep
    float against = max(dot(-v, sunDirection), 0.);
    c += m.color * vec3(1.2, 1.1, .5) * sunColor * (reaches * .55 * against * against * m.open * wrap);
    c += sky * (.02 + .10 * (1. - nv) * (1. - nv)) * wrap;
#elif defined(SIMPLE) && !defined(LAND)
    // no highlights; only glass and metal still show the sky
    if (m.coat > .3 || m.metal > .3) {
        float lean = 1. - nv, lean2 = lean * lean, share = max(.06 + .94 * lean2 * lean2 * lean * m.coat, m.metal * .9);
        c = c * (1. - share) + surroundings(world, reflect(-v, m.normal), 1.) * mix(vec3(1), m.color, m.metal) * share;
    }
#elif defined(LAND) && defined(SIMPLE)
    c += sky * .02; // turf hardly shines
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
    mirror = mix(mirror, vec3(luminance(mirror)), .4 * m.metal * step(.05, m.rough)); // chrome under a blue sky is no blue paint; a true mirror keeps all colours
    c += (sun * highlight(m.normal, v, sunDirection, max(m.rough, .09)) + shine * (.7 - .35 * rain)) * f0;
    vec3 blurred = m.coat > 0. ? sky : mirror;
    c += blurred * mirrored(f0, m.rough, nv);
    // a clear layer takes from below what it mirrors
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
    bool isBack = dot(n, v) < -.15; // thin things show their back; the margin keeps silhouettes clean
#if defined(LEAVES)
    float covers;
    Matter m = leaves(v, n, covers);
    float wrap = is(SurfaceBlade) && n.y > .95 ? .15 : 1.; // grass takes its light as the ground does, or it would stand out at dusk
#ifdef SAMPLES
    if (covers < .08) discard;
    color = vec4(lit(m, v, wrap).rgb, covers); // becomes the share of samples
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
    if (isBack && is(SurfaceLens)) m.rough = .9, m.metal = m.coat = 0.; // whoever sits in a car looks at the lining of its black pillars
    wet(m, n, is(SurfacePavement) || is(SurfaceKerb) ? 1. : .0);
#endif
    color = lit(m, v, 0.);
#endif

#ifdef CLEAR
    color.rgb = clamp(throughAir(color.rgb / max(color.a, .01), world, v), 0., 60.) * color.a;
#else
    vec3 far = throughAir(color.rgb, world, v);
    if (isnan(far.r + far.g + far.b)) far = vec3(0); // it would spread through the blurred copies as a dark square
#if defined(LEAVES) && defined(SAMPLES)
    color.rgb = clamp(far, 0., 60.);
#else
    color = vec4(clamp(far, 0., 60.), clamp(color.a * luminance(color.rgb) / max(luminance(far), 1e-4), 0., 1.));
#endif
#endif
}
