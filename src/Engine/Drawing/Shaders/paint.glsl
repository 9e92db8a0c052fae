// Car paint: base colour, metallic flakes, livery, clear coat, damage and dirt. uv is the car's livery space.

struct Paint {
    vec3 color, sheen;
    float metal, smoothness, flakes, coat;
};

// Dirt: dust and mud, mostly low on the car and towards its tail. It hides metal and clear coat.
void soil(inout Paint p) {
    vec4 slow = texture(detail, vec3(uv * 3.1, TextureWear)), fine = texture(detail, vec3(uv * 13., TextureWear));
    float grain = texture(detail, vec3(uv * 53., TextureWear)).g;
    float low = smoothstep(.95, .10, object.y), back = smoothstep(1.0, -2.2, object.z) * .30, cloud = (slow.g + fine.g + grain) * .5 - .75;
    float dust = smoothstep(.22, .95, (low * 1.15 + back + cloud * .55) * _GrimeStrength.x) * .95 * (1. - .4 * max(objectNormal.y, 0.)), mud = 0.;
    // splashes of mud in two sizes
    for (float k = 1.; k < 3.; k++) {
        vec2 cell = uv * 210. * k, id = floor(cell), at = fract(cell) - .5;
        float h = chance(vec3(id, k)), size = .06 + .30 * h * h;
        at += (vec2(chance(vec3(id, 5.)), chance(vec3(id, 7.))) - .5) * (1. - 2. * size);
        float often = smoothstep(.95, .15, object.y + .3 * slow.b) * _GrimeStrength.x * .6;
        mud = max(mud, smoothstep(size, size * .7, length(at)) * step(1. - often, chance(vec3(id, 9.))));
    }
    p.color = mix(p.color, vec3(dot(p.color, vec3(.3, .6, .1))), min(dust * 2.5, 1.)); // thin dust first desaturates the paint
    p.color = mix(p.color * (1. - .4 * dust), vec3(.095, .076, .056) * (.5 + .5 * fine.b + .5 * grain), dust);
    p.color = mix(p.color, vec3(.045, .033, .024), mud * .9);
    dust = max(dust, mud);
    p.smoothness = mix(p.smoothness, .1, dust);
    p.metal *= 1. - dust;
    p.flakes *= 1. - dust;
    p.coat *= 1. - dust;
    p.sheen *= 1. - dust;
}

// Scratches in the clear coat: short, thin, mostly along the car, visible only close by.
void scratch(inout Paint p) {
    float seen = clamp(1.6 - length(fwidth(uv)) * 3000., 0., 1.);
    for (float k = 0.; k < 3.; k++) {
        float turn = (k - 1.) * .22;
        vec2 q = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * uv * vec2(45., 1100.), at = fract(q);
        float line = step(1. - .06 * _ScratchStrength.x, chance(vec3(floor(q), k))) * smoothstep(.5, .1, abs(at.y - .5));
        line *= smoothstep(0., .3, at.x) * smoothstep(1., .5, at.x) * seen;
        p.color = mix(p.color, p.color * .6 + .16, line);
        p.coat *= 1. - line * .8;
    }
}

// Dents, where the vertex tint has less green than red: the clear coat is dull, and thin streaks go through to dull primer and bare metal.
void scrape(inout Paint p, float deep) {
    float streaks = texture(detail, vec3(uv * vec2(5., 60.), TextureWear)).g, flaked = texture(detail, vec3(uv * 14., TextureWear)).a;
    float worn = streaks * .55 + flaked * .35 + deep * .08, edge = smoothstep(.50, .62, worn), bare = smoothstep(.60, .68, worn);
    p.color = mix(mix(p.color * (1. - .25 * deep), vec3(.16, .155, .15), edge * .6), vec3(.30, .305, .31), bare);
    p.metal = mix(p.metal, .1, max(edge * .6, bare));
    p.smoothness = mix(p.smoothness, .3, deep * .8);
    p.flakes *= 1. - deep;
    p.coat *= 1. - .85 * deep;
    p.sheen *= 1. - deep;
}

// Panel gaps, from the vertex tint: 1 in a gap, where blue is half of red; 0.5 on the folds beside it, where it is three quarters.
float seamed() { return clamp(2. * (tint.r - tint.b) / max(tint.r, .01), 0., 1.); }

// 1 where a panel gap is thinner than a pixel. Gap and folds are then drawn as one even line, because they would break up into dots.
float seamSeenFromAfar() {
    float pixel = length(fwidth(uv)), seam = seamed();
    return seam > .75 ? smoothstep(.0002, .0006, pixel) : seam > .25 ? smoothstep(.0003, .0007, pixel) : 0.;
}

Paint finish(float nv) {
    float afar = seamSeenFromAfar(), seam = max(step(.75, seamed()), afar), tone = mix(tint.r, .76, afar);
    vec3 own = _Metallic.x > .8 ? vec3(1) : copyTint.rgb; // rims and other bare metal ignore the car's colour
    Paint p = Paint(_BaseColor.rgb * own * tone, vec3(0), _Metallic.x, _Smoothness.x, min(_MicroflakeStrength.x * 4., 1.) * _ClearCoatStrength.x, _ClearCoatStrength.x);
#ifdef USES_BaseMap
    vec4 pattern = texture(_BaseMap, uv * _BaseMap_ST.xy + _BaseMap_ST.zw);
    p.color = p.color * (1. - pattern.a) + pow(pattern.rgb / max(pattern.a, .004), vec3(2.2)) * pattern.a * mix(vec3(1), p.color, .25);
#endif
    // colour-shifting paint: the colour depends on the angle between surface and view
    float lean = pow(1. - nv * nv, _AngleShiftPower.x);
    vec3 turned = lean < .5 ? mix(p.color, _AngleShiftColorMid.rgb, lean * 2.) : mix(_AngleShiftColorMid.rgb, _AngleShiftColorEdge.rgb, lean * 2. - 1.);
    p.sheen = mix(_AngleShiftColorMid.rgb, _AngleShiftColorEdge.rgb, lean) * lean * _AngleShiftSheenStrength.x;
    p.color = mix(p.color, turned, _AngleShiftStrength.x);
#ifdef USES_OverlayMap
    // the livery lies between base colour and clear coat, and hides metal, flakes and colour shift
    vec4 ink = texture(_OverlayMap, uv, -.7) * _OverlayStrength.x;
    p.color = mix(p.color, pow(ink.rgb / max(ink.a, .004), vec3(2.2)), ink.a);
    p.metal *= 1. - ink.a;
    p.flakes *= 1. - ink.a;
    p.sheen *= 1. - ink.a;
#endif
    p.smoothness = mix(p.smoothness, .05, seam);
    p.metal *= 1. - seam + afar; // otherwise distant gaps in chrome would shine like lamps
    p.flakes *= 1. - seam;
    p.coat *= 1. - seam;
    p.sheen *= 1. - seam;
    p.color *= mix(.66, .9, p.metal); // albedo: what a screen shows as white reflects two thirds of the light
    float deep = clamp(2. * (tint.r - tint.g) / max(tint.r, .01), 0., 1.);
    if (deep > .02) scrape(p, deep);
    if (_GrimeStrength.x > 0.) soil(p);
    if (_ScratchStrength.x > 0.) scratch(p);
    return p;
}

vec4 painted(vec3 v, vec3 n, bool isBack) {
    float afar = seamSeenFromAfar(), bends = bend(n);
    n = normalize(mix(n, v, .9 * afar));
    float nv = towardsEye(n, v, sqrt(bends) + .001), shade = underCars(world), open = tint.a;
    Paint p = finish(nv);
    if (isBack && seamed() < .25) p = Paint(vec3(.26, .245, .225), vec3(0), 0., .1, 0., 0.); // back faces show the lining of the roof; gaps stay dark

    float rough = bent(clamp(1. - p.smoothness, .03, .95), bends), nl = max(dot(n, sunDirection), 0.);
    vec3 sun = sunColor * (nl * (nl > 0. ? sunOn(world + v * .06 * afar, n, .055) : 0.)), sky = skyOn(n) * open * shade, r = reflect(-v, n);
    vec3 lamps = vec3(0), shine = vec3(0);
    addLamps(world, n, v, rough, 0., lamps, shine);
    lamps *= 1. - .5 * afar; // the normal of a distant gap points at the camera, so it would catch the light of lamps beside it
    shine *= 1. - afar;

    vec3 diffuse = p.color * (1. - p.metal) * mix(1., .62, p.flakes), ambient = diffuse * sky;
    vec3 below = diffuse * (sun + lamps) + ambient;

    // metal under the clear coat: reflections in the colour of the paint
    vec3 f0 = mix(vec3(.04), .12 + .82 * p.color, p.metal); // every metal reflects a little of all colours
    vec3 mirror = surroundings(world, r, .5 + pow(rough, .6) * 6.5) * mix(.25, 1., shade) * open;
    below += (mirror * mirrored(f0, rough, nv) + sun * highlight(n, v, sunDirection, max(rough, .08)) * f0 * .5) * mix(1. - p.coat, 1., p.metal);

    // metallic flakes: a wide highlight in the colour of the paint, and sparkles close by
    float near = clamp(1.4 - length(fwidth(object)) * 420., 0., 1.);
    vec3 cell = floor(object * 700.), tone = p.color * 1.5 + .02;
    vec3 turned = normalize(n + (vec3(chance(cell + 3.), chance(cell + 5.), chance(cell)) - .5) * .55 * near);
    vec3 soft = surroundings(world, r, 5.2) * shade;
    float lobe = highlight(n, v, sunDirection, .42) * .16 + highlight(turned, v, sunDirection, .20) * .10 * near;
    below += tone * p.flakes * (sun * lobe + soft * .55 * (.35 + .65 * nv));
    below += p.sheen * (soft * .5 + sun * .06);

    // clear coat: the light that it reflects is missing from the layers below
    float lean = 1. - nv, lean2 = lean * lean, coat = (.065 + .935 * lean2 * lean2 * sqrt(lean)) * p.coat;
    vec3 c = below * (1. - coat) + mirror * coat + sun * highlight(n, v, sunDirection, max(rough, .075)) * .05 * p.coat + shine * mix(.05, .6, p.metal);
    c *= 1. - .35 * afar; // gaps stay darker than the panels beside them in any light
    float hazy = luminance(ambient) * (1. - coat) / max(luminance(c), 1e-4);
    return vec4(c, hazy);
}

// Car windows: tinted, frosted or mirrored, with opaque stickers.
vec4 window(vec3 v, vec3 n, bool isBack) {
    float nv = towardsEye(n, v, .001), nl = max(dot(n, sunDirection), 0.), rough = clamp(1. - _Smoothness.x, .03, .9);
    vec3 sun = sunColor * (nl * (nl > 0. ? sunOn(world, n, .012) : 0.)), light = skyOn(n) + sun, r = reflect(-v, n);
    vec3 mirror = surroundings(world, r, .5 + pow(rough, .6) * 6.5);
    float frost = smoothstep(.5, .8, rough), lean = 1. - nv, lean2 = lean * lean;
    float hides = isBack ? .12 : mix(_BaseColor.a, .96, max(frost, _Metallic.x * .9));
    float coat = mix(.05, .75, step(.5, _Metallic.x));
    coat += (1. - coat) * lean2 * lean2 * lean;
    if (isBack) coat *= .15;
    vec3 lamps = vec3(0), shine = vec3(0);
    float film = isBack ? 0. : smoothstep(.6, 1., _BaseColor.a); // only a dense tint is lit by lamps; clear glass lets their light through
    if (film > 0.) addLamps(world, n, v, rough, 0., lamps, shine);
    vec3 c = _BaseColor.rgb * (light * .4 + lamps * (.2 * film)) + frost * light * .12 + mirror * coat * mix(1.1, .6, frost);
    c += sun * highlight(n, v, sunDirection, max(rough, .06)) * .05;
    float cover = mix(hides, 1., coat);
#ifdef USES_OverlayMap
    vec4 ink = isBack ? vec4(0) : texture(_OverlayMap, uv, -.7) * _OverlayStrength.x; // perforated film, which is invisible from inside
    if (ink.a > 0. && film == 0.) addLamps(world, n, v, rough, 0., lamps, shine);
    c = mix(c, pow(ink.rgb / max(ink.a, .004), vec3(2.2)) * .66 * (light + lamps) + mirror * coat * .6, ink.a);
    cover = mix(cover, 1., ink.a);
#endif
    return vec4(c, cover);
}
