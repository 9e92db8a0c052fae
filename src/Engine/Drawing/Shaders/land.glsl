// Terrain layers. Their weights depend on slope, height above the sea and two baked masks (uv: forest floor, gravel beside roads). Only the two strongest
// are sampled, and blended by height: stones stick out of the soil, tufts of grass out of the sand.

// Bit masks of layers: NORMAL_LAYERS use their normal map, MASK_LAYERS height blending and ambient occlusion. See TerrainShaderQuality.

#if defined(SIMPLE) || !defined(NORMAL_LAYERS)
#undef NORMAL_LAYERS
#undef MASK_LAYERS
#define NORMAL_LAYERS 0
#define MASK_LAYERS 0
#endif
float has(int layers, int layer) { return float(layers >> layer & 1); }

const int Turf = 0, Soil = 1, Pebbles = 2, Sand = 3, Litter = 4, Scree = 5, Shingle = 6, Layers = 7, Furrows = 7; // furrows exist only on fields

// colours of each layer: its low parts, its high parts, and what is scattered on it; grass is coloured by the tint instead
const vec3 lows[Layers] = vec3[](vec3(0), vec3(.040, .030, .019), vec3(.070, .060, .048), vec3(.330, .262, .172), vec3(.026, .018, .010), vec3(.058, .051, .044), vec3(.060, .062, .062));
const vec3 highs[Layers] = vec3[](vec3(0), vec3(.150, .125, .086), vec3(.265, .232, .186), vec3(.560, .465, .325), vec3(.074, .066, .046), vec3(.245, .216, .178), vec3(.300, .292, .275));
const vec3 others[Layers] = vec3[](vec3(0), vec3(.235, .215, .185), vec3(.190, .160, .128), vec3(.680, .620, .520), vec3(.104, .088, .052), vec3(.180, .160, .140), vec3(.235, .200, .165));

vec3 colorOf(int layer, vec4 t, vec3 grass) {
    if (layer == Turf) return mix(vec3(.030, .026, .013), mix(grass, grass * vec3(1.42, 1.12, .74), smoothstep(.62, .80, t.a) * .5) * (.42 + 1.86 * t.r), smoothstep(.0, .16, t.r));
    return mix(mix(lows[layer], highs[layer], t.r), others[layer] * (.35 + 1.1 * t.r), smoothstep(.55, .85, t.a) * .8);
}

Matter land(vec3 v, vec3 n) {
    Matter m = Matter(vec3(0), .95, 0., 0., .1, n, 1., vec3(0));
    vec2 q = groundAt;
    float away = length(world - eye), low = 1. - max(dot(n, v), 0.), height = world.y - seaLevel;
    low = low * low * low; // at a flat angle one sees the tips of the grass, from above its darker roots
    vec4 wide = texture(detail, vec3(q * .01953125, TextureMeadow));
#ifdef SIMPLE
    vec4 middle = wide.gbra;
#else
    vec4 middle = texture(detail, vec3(q.yx * .07421875 + wide.gb * .08, TextureMeadow));
#endif
    bool isField = is(SurfaceField);
    vec2 at = (isField ? uv : q) * .25, dx = dFdx(at) * exp2(SHARP), dy = dFdy(at) * exp2(SHARP);

    float dry = clamp((tint.r / max(tint.g, .01) - .55) / .48, 0., 1.), gravel = clamp(uv.y + (wide.b - .5) * 1.5 * smoothstep(0., .25, uv.y), 0., 1.), patchy = wide.r * .5 + middle.r * .5;
    vec3 grass = tint.rgb * MeadowTone * .333 * (.66 + .68 * wide.r) * (.80 + .40 * middle.r) * (.88 + .32 * low);
    grass = mix(grass, grass * vec3(1.20, 1.02, .70), smoothstep(.50, .72, wide.a));

    // weight of each layer; towards a beach, the grass gets drier and sparser
    float steep = n.y + (middle.r - .5) * .12, shore = height + (wide.r - .5) * .8 + (middle.r - .5) * .9;
    grass *= mix(vec3(1), vec3(1.75, 1.30, 1.), smoothstep(3.9, 2.3, shore));
    // finds the two strongest without an array, which is slow in software rendering when the index differs between pixels
    int first = Turf, second = Soil;
    float most = 1., more = -1.;
    #define LAYER(layer, amount) { float a = amount; if (a > most) second = first, more = most, first = layer, most = a; else if (a > more) second = layer, more = a; }
    LAYER(Soil, max(smoothstep(.50, .66, patchy * .7 + dry * .22 + (middle.a - .5) * .3) * .86, smoothstep(.92, .82, steep) * .9) + gravel * .8 * smoothstep(.15, .5, gravel))
    LAYER(Pebbles, smoothstep(.30, .95, gravel + (middle.r - .5) * .5) * 4.)
    LAYER(Sand, smoothstep(2.8, 1.5, shore) * 2.6)
    LAYER(Litter, uv.x * uv.x * smoothstep(.40, .62, patchy) * 1.5)
    LAYER(Scree, smoothstep(.87, .75, steep) * 2.4)
    LAYER(Shingle, smoothstep(1.9, .9, shore) * smoothstep(.46, .62, wide.a) * 4.)
    float lead = (more - most) / (most + more);
    vec4 one = textureGrad(detail, vec3(at, isField ? TextureFurrows : TextureTurf + first), dx, dy), other = one;

    if (isField) {
        // the texture holds four rows of plants, which run along uv.y; its alpha says where they cover the soil
        vec3 soil = mix(vec3(.046, .034, .022), vec3(.200, .160, .108), one.r) * (.85 + .30 * middle.r), crop = tint.rgb * (.40 + 1.25 * one.r);
        float covers = clamp(tint.a * 1.7 - .45 + (smoothstep(.40, .66, one.a) - .4) * 1.1, 0., 1.);
        m.color = mix(soil, crop, covers) * (.76 + .48 * wide.r) * (1. + .35 * low);
#if NORMAL_LAYERS != 0
        vec2 slope = (one.gb - .5) * (1.3 * has(NORMAL_LAYERS, Furrows));
        m.normal = normalize(n + vec3(.342, 0, -.940) * slope.x + vec3(.940, 0, .342) * slope.y);
#endif
#if MASK_LAYERS != 0
        m.open = mix(1., .6 + .4 * smoothstep(.05, .5, one.r), clamp(1.4 - away / 60., 0., 1.) * has(MASK_LAYERS, Furrows));
#endif
        return m;
    }

    float share = smoothstep(-.45, .45, lead);
#ifdef SIMPLE
    if (share > .02) m.color = colorOf(second, one, grass); // reuses the texture read of the first layer
#else
    if (share > .02) {
        other = textureGrad(detail, vec3(at, TextureTurf + second), dx, dy);
        m.color = colorOf(second, other, grass);
#if MASK_LAYERS != 0
        share = mix(share, smoothstep(-.14, .14, lead * 1.15 + (other.r - one.r) * .8), has(MASK_LAYERS, first));
#endif
    }
#endif
    m.color = mix(colorOf(first, one, grass), m.color, share);
    vec4 t = mix(one, other, share);
#if NORMAL_LAYERS != 0
    m.normal = normalize(n + vec3(t.g - .5, 0, t.b - .5) * (1.25 * has(NORMAL_LAYERS, share < .5 ? first : second)));
#endif
#if MASK_LAYERS != 0
    m.open = mix(1., .55 + .45 * smoothstep(.05, .45, t.r), clamp(1.4 - away / 60., 0., 1.) * has(MASK_LAYERS, share < .5 ? first : second));
#endif

    // the asphalt's edge has crumbled
    if (is(SurfaceVerge)) {
        float inwards = (1. - uv.y) * 2.5 + (middle.r - .5) * .30 + (t.r - .5) * .16;
        m.color = mix(vec3(.105, .104, .103) * (.62 + .9 * t.r), m.color, smoothstep(.04, .10, inwards));
    }

    // rock faces: slightly tilted strata, broken by joints; projected along the x or z axis, whichever they face
    float bare = smoothstep(.80, .68, n.y + (middle.r - .5) * .22 + (t.r - .5) * .10);
    bool facesX = abs(n.x) > abs(n.z);
    float side = facesX ? q.y : q.x;
    vec2 wall = vec2(side, world.y), wallX = dFdx(wall), wallY = dFdy(wall);
    if (bare > 0.) {
        #define ON_WALL(scaleX, scaleY) wallX * vec2(scaleX, scaleY), wallY * vec2(scaleX, scaleY)
        vec4 face = textureGrad(detail, vec3(side * .01953125, world.y * .034 + side * .00390625, TextureRock), ON_WALL(.0195, .034)), chip = vec4(.5);
#ifndef SIMPLE
        chip = textureGrad(detail, vec3(vec2(world.y * .11, side * .109375) + face.r * .06, TextureRock), ON_WALL(.09, .09));
#endif
        // in the distance, the repetition would show, so a much larger scale takes over
        vec4 huge = textureGrad(detail, vec3(side * .00390625 + world.y * .0011, world.y * .0058, TextureRock), ON_WALL(.002, .003));
        face = mix(face, huge, smoothstep(120., 700., away) * .85);
        vec3 rock = mix(vec3(.128, .120, .112), vec3(.225, .188, .148), smoothstep(.30, .70, face.r * .7 + face.a * .3));
        rock *= mix(vec3(1), vec3(1.12, .96, .82), smoothstep(.5, .65, chip.a)) * (.42 + 1.16 * face.r) * (.68 + .64 * chip.r);
        // plants grow on ledges
        rock = mix(rock, grass * .8, smoothstep(.60, .72, wide.r * .5 + face.r * .5) * smoothstep(.25, .5, n.y) * .8);
        m.color = mix(m.color, rock, bare);
#ifndef SIMPLE
        float across = (face.g - .5) * 1.3 + (chip.b - .5) * .5, up = (face.b - .5) * 1.3 + (chip.g - .5) * .5;
        m.normal = normalize(mix(m.normal, n + vec3(facesX ? 0. : across, up, facesX ? across : 0.), bare));
#endif
    }

    // wet ground where the waves reach: darker and smoother
    float tide = height + (wide.r - .5) * .35, soaked = smoothstep(2.7, 1.6, shore) * smoothstep(.55, .10, tide);
    m.color *= 1. - .5 * soaked;
    m.rough = mix(.96, .42, soaked);
    return m;
}
