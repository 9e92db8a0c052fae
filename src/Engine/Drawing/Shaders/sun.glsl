// Sunlight at a world position: cascaded shadow maps with soft edges, and the shadows of clouds.

// Contact hardening: the penumbra grows with the distance to the caster. Not at low quality, where most surfaces read the shadow map only once.
#if defined(CONTACT_HARDENING) && !defined(_SHADER_QUALITY_LOW) && (defined(ROAD) || defined(LAND) || defined(WALLS) || defined(THINGS)) && !defined(INTERIOR) && !defined(PROBE)
#define HARDENS
#ifdef _SHADER_QUALITY_MEDIUM
const int Searches = 4, Reads = SHADOW_READS / 2;
#else
const int Searches = 6, Reads = SHADOW_READS;
#endif
const float Widest = .26, Spread = .015; // largest radius of a penumbra in metres; its growth per metre of distance to the caster

// Percentage-closer soft shadows: sharp where an object touches the ground, soft under a tree crown. All samples lie on the plane of the surface.
float softSun(vec4 q, vec3 n, mat3 toMap, float metre) {
    vec3 right = normalize(vec3(toMap[0].x, toMap[1].x, toMap[2].x)), up = normalize(vec3(toMap[0].y, toMap[1].y, toMap[2].y));
    float deep = length(vec3(toMap[0].z, toMap[1].z, toMap[2].z));
    vec2 slope = clamp(vec2(dot(n, right), dot(n, up)) / -max(dot(n, sunDirection), .05), -6., 6.) * deep;
    float turn = 6.283 * fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(.0671, .00584)))), away = 0., found = 0.;
    for (int i = 0; i < Searches; i++) {
        float a = turn + float(i) * 2.39996;
        vec2 o = vec2(cos(a), sin(a)) * (sqrt((float(i) + .5) / float(Searches)) * Widest);
        float higher = texture(shadowDepth, vec3(q.xy + o * metre, q.z)).r - q.w - dot(o, slope);
        if (higher > .02 * deep) away += higher / deep, found++;
    }
    if (found == 0.) return 1.;
    float wide = clamp(away / found * Spread, 1.2 / metre / float(textureSize(shadowMap, 0).x), Widest), sum = 0.;
    for (int i = 0; i < Reads; i++) {
        float a = turn + float(i) * 2.39996;
        vec2 o = vec2(cos(a), sin(a)) * (sqrt((float(i) + .5) / float(Reads)) * wide);
        sum += texture(shadowMap, q + vec4(o * metre, 0, dot(o, slope)));
    }
    return sum / float(Reads);
}
#endif

// Cloud shadows: the fraction of sunlight that passes the clouds. They are some hundred metres wide and drift over the land.
float underClouds(vec3 at) {
#if defined(CLOUD_SHADOWS) && !defined(PROBE) && !defined(_SHADER_QUALITY_LOW)
    vec4 heaps = textureLod(detail, vec3((at.xz + origin.xz) / 2048. + time * vec2(16, 9) / 6000., TextureWear), 2.);
    return 1. - (.62 - .40 * night) * smoothstep(.50, .66, heaps.g * .7 + heaps.b * .3) * origin.y;
#else
    return 1.;
#endif
}

// Fraction of sunlight that reaches a world position. Slack is an offset along the normal in metres, against self-shadowing of coarse meshes.
float sunOn(vec3 at, vec3 n, float slack) {
#ifdef PROBE
    // the environment cube map looks in all directions, most of which only the largest cascade covers
    const float ahead = 0.;
    const int c = 3;
#else
    float ahead = dot(at - eye, forwardAndNight.xyz);
    int c = int(ahead > cascadeEnds.x) + int(ahead > cascadeEnds.y) + int(ahead > cascadeEnds.z);
#endif
    float graze = 1. - max(dot(n, sunDirection), 0.);
    vec4 s = cascades[c] * vec4(at + n * (cascadeTexels[c] * 2. + slack * graze * graze), 1);
    vec2 texel = vec2(1. / float(textureSize(shadowMap, 0).x));
    vec4 q = vec4(s.xy, float(c), s.z); // with fewer cascades than c, the last one is read
#ifdef HARDENS
    float sum = softSun(q, n, mat3(cascades[c]), texel.x / cascadeTexels[c]);
#elif defined(LEAVES) && SHADOW_SIDE < 3 || defined(PROBE) || defined(_SHADER_QUALITY_LOW) && !defined(ROAD) || SHADOW_SIDE == 1
    float sum = texture(shadowMap, q);
#else
    // percentage-closer filtering; each read blends four texels
    float sum = 0.;
    for (int x = 0; x < SHADOW_SIDE; x++)
        for (int y = 0; y < SHADOW_SIDE; y++) sum += texture(shadowMap, q + vec4(texel * (vec2(x, y) - .5 * float(SHADOW_SIDE - 1)) * 1.1, 0, 0));
    sum /= float(SHADOW_SIDE * SHADOW_SIDE);
#endif
    float beyond = max(step(.499, max(abs(s.x - .5), abs(s.y - .5))), smoothstep(cascadeEnds.w * .8, cascadeEnds.w, ahead));
    return mix(sum, 1., beyond) * underClouds(at);
}
