// Roads. uv: metres from the centre line, and along the road. The tint holds masks, not a colour: r = skid marks, g = dust, b = age.
// To avoid aliasing, every thin line fades before it is narrower than a pixel.

float stripe(float away, float halfWidth, float pixel) { return clamp((halfWidth - abs(away)) / pixel + .5, 0., 1.) * min(1., halfWidth * 2. / pixel); }

// wheel tracks: tyres run 74 cm to the left and right of the lane's centre
float tracks(float lane, float width) { float d = (abs(lane) - .74) / width; return exp(-d * d); }

Matter road(vec3 v, vec3 n, out float film) {
    Matter m = Matter(vec3(0), .84, 0., 0., .1, n, 1., vec3(0));
    vec2 pixel = fwidth(uv) + .003;
    float side = uv.x < 0. ? -1. : 1., along = uv.y, lane = abs(uv.x) - 1.95, age = tint.b;
#ifdef _SHADER_QUALITY_LOW
    const float fine = 0., coarse = .5; // without the stones in the asphalt and their normals
#else
    float coarse = texture(detail, vec3(uv * .137 + .3, TextureAsphalt), -1.).r;
    float fine = clamp(1.3 - pixel.y * 14., 0., 1.);
#endif

    // each lane was paved separately, in sections of 61 m with slightly different tones and a tarred joint between them
    float beds = along / 61. + side * .31, tone = chance(vec3(floor(beds), side, 1.)), joint = (.5 - abs(fract(beds) - .5)) * 61.;
    vec4 grain = texture(detail, vec3(uv * (is(SurfaceGravel) ? .31 : .83), TextureAsphalt), SHARP * .7);
    vec4 wear = texture(detail, vec3(uv * vec2(.071, .037) + vec2(tone * 7., tone * 3.), TextureWear), SHARP);
    film = wear.g;
#ifndef _SHADER_QUALITY_LOW
    m.normal = normalize(n + vec3(grain.g - .5, 0, grain.b - .5) * (.42 * fine * (1. - .8 * rain)));
#endif
    float stones = mix(1., .36 + 1.32 * grain.r, .4 + .6 * fine) * (1.01 + mix(.46, .12, fine) * (coarse - .5)), stain = .74 + .52 * wear.g;

    if (is(SurfaceGravel)) {
        float rut = tracks(lane + .35, .30), coarser = smoothstep(.47, .60, wear.b + (coarse - .5) * .2) * (1. - rut);
        vec4 small = texture(detail, vec3(uv * .25, TexturePebbles), SHARP), large = texture(detail, vec3(uv * .25, TextureScree), SHARP);
        vec4 t = mix(small, large, smoothstep(-.1, .1, coarser - .5 + (large.r - small.r) * .4));
        m.color = mix(vec3(.100, .086, .068), mix(vec3(.47, .41, .32), vec3(.36, .32, .26), coarser), t.r) * mix(vec3(1), vec3(.84, .80, .76), smoothstep(.6, .9, t.a)) * mix(1., .80, rut) * stain;
        m.normal = normalize(n + vec3(t.g - .5, 0, t.b - .5) * (1.2 * fine * (1. - .6 * rut)));
        m.rough = .95;
        return m;
    }

    // skid marks where drivers brake; wide concrete areas have no lanes, so the marks run in rows 9 m apart
    bool isConcrete = is(SurfaceConcrete);
    float row = isConcrete ? floor(uv.x / 9.) : side, off = isConcrete ? mod(uv.x, 9.) - 4.5 : lane;
    float runs = along / 23. + row * .4, f = fract(runs), k = chance(vec3(floor(runs), row, 4.)), drift = (k - .5) * 1.1 + (f - .5) * (k - .4) * .8;
    float d1 = (abs(off + drift) - .74) / .105, d2 = (abs(off - drift * .6) - .74) / .095;
    float skid = tint.r * (smoothstep(0., .12, f) * smoothstep(1., .55, f) * exp(-d1 * d1 * d1 * d1)
        + .6 * smoothstep(.2, .4, f) * smoothstep(1., .8, f) * exp(-d2 * d2 * d2 * d2));
    skid = min(skid, 1.);

    if (isConcrete) {
        float gap = max(stripe(mod(along, 5.) - 2.5, .022, pixel.y), stripe(mod(uv.x + 2., 4.) - 2., .022, pixel.x));
        float slab = chance(vec3(floor(along / 5. + .5), floor(uv.x / 4.), 5.)), oil = smoothstep(.48, .80, wear.a) * smoothstep(.1, .9, sin(uv.x * .143) * sin(along * .077 + uv.x * .031)); // local oil stains
        m.color = vec3(.158, .153, .141) * mix(1., stones, .35) * stain * (.92 + .16 * slab) * (1. - .7 * gap) * (1. - .45 * oil) * (1. - .45 * skid);
        m.rough = .82;
        return m;
    }

    vec3 fresh = vec3(.064, .065, .068), grey = vec3(.132, .131, .130);
    m.color = mix(fresh, grey, clamp(age * (.52 + .48 * tone), 0., 1.)) * stones * stain;
    // tyres polish two tracks into the lane, and oil drips between them
    float track = tracks(lane, .25), drip = exp(-lane * lane * 14.) * wear.a;
    m.color *= 1. - .20 * track - .26 * drip;
    m.rough -= .14 * track;

    float tar = 0.;
#ifndef _SHADER_QUALITY_LOW
    // repairs: a darker rectangle with a tarred edge
    vec2 cell = vec2(floor(uv.x / 2.05), floor(along / 13.));
    vec3 h = vec3(chance(vec3(cell, 7.)), chance(vec3(cell, 8.)), chance(vec3(cell, 9.)));
    vec2 to = abs(uv - (cell + .5 + (h.yz - .5) * .2) * vec2(2.05, 13.)) - vec2(.50 + .38 * h.y, 1. + 4. * h.z);
    float edge = max(to.x, to.y), soft = to.x > to.y ? pixel.x : pixel.y, isRepaired = step(h.x, .17 * age);
    float repair = isRepaired * clamp(.5 - edge / soft, 0., 1.);
    m.color = mix(m.color, fresh * (1.05 + .5 * h.z) * stones, repair * .85);

    // cracks, sealed with tar where the road is old
    float crack = (1. - wear.r) * .5, sick = age * smoothstep(.46, .58, wear.b) * (1. - repair);
    tar = max(stripe(crack, .019 + .012 * tone, pixel.x) * sick, max(stripe(joint, .028, pixel.y), stripe(edge, .022, soft) * isRepaired));
    tar = max(tar, stripe(uv.x - .10 - .02 * sin(along * .8), .013, pixel.x) * .8 * age);
    m.color = mix(m.color, vec3(.016), tar * .82);
    m.rough = mix(m.rough, .74, tar);
#endif

    m.color *= 1. - skid * (.42 + .30 * grain.r);
    m.rough = mix(m.rough, .86, skid); // burnt rubber is rough; otherwise a low sun would draw bright streaks along it

    float dust = tint.g * smoothstep(.25, .75, wear.g * .6 + grain.r * .5);
    m.color = mix(m.color, vec3(.21, .185, .145), dust * .50);

    if (is(SurfaceLine) || is(SurfaceRaceKerb)) {
        // paint wears off first in the wheel tracks, and on the tops of the stones
        float left = clamp(1.75 - age * (.75 * wear.a + .55 * track + .6 * (1. - grain.r)), 0., 1.);
        vec3 paint = vec3(.66, .655, .62);
        if (is(SurfaceRaceKerb)) {
            paint = mix(vec3(.50, .035, .025), paint, clamp((abs(mod(along, 3.) - 1.5) - .75) / pixel.y + .5, 0., 1.));
            left = max(left, .55);
        }
        m.color = mix(m.color, paint * (.82 + .22 * wear.g) * (1. - .30 * skid), left * (1. - .5 * tar));
        m.rough = mix(m.rough, .60, left);
    }
    return m;
}
