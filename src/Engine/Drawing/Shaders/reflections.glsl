// Reflections: an environment cube map, and on water and wet ground also screen-space reflections from the previous frame.

vec3 surroundings(vec3 at, vec3 r, float blur) {
#if defined(PROBE) || defined(_SHADER_QUALITY_LOW) || defined(_SHADER_QUALITY_MEDIUM) && !defined(PAINT)
    return r.y < 0. ? ground : air(r); // the cube map cannot be read while it is drawn; low quality does without it
#else
    // the cube map was drawn from 1 m above the road; lower parts, such as sills, reflect more of the asphalt and less of the grass behind it
    if (r.y < 0.) r.xz *= clamp(at.y - roadLevel, .1, 1.5);
    return textureLod(around, r, blur - AROUND_SHIFT).rgb * picture.w;
#endif
}

// The mirrors of the car that the player sits in show a sharper picture of their own.
vec3 inMirror(vec3 r, vec3 blurred) {
    float ahead = dot(r, behindForward.xyz) * behindForward.w;
    if (ahead <= 0.) return blurred;
    vec2 at = vec2(dot(r, behindRight.xyz), dot(r, behindUp.xyz)) / ahead, rim = abs(at);
    return mix(blurred, texture(behind, at * .5 + .5).rgb, smoothstep(1., .94, max(rim.x, rim.y)));
}

#if defined(SCREEN_REFLECTIONS) && (defined(WET) || defined(WATER))
float distanceBefore(vec2 at) { return texelFetch(oldDepth, ivec2(clamp(at, 0., .999) * vec2(textureSize(oldDepth, 0))), 0).g; }

// Screen-space reflection: follows the ray through the previous frame until it passes behind something. Alpha is the confidence in the hit.
vec4 seenBefore(vec3 at, vec3 r, float blur) {
    // metres along the ray
#ifdef WATER
    const float First = 2., Last = 1500.;
#else
    const float First = .2, Last = 60.;
#endif
    vec4 from = oldViewProjection * vec4(at, 1), along = oldViewProjection * vec4(r, 0);
    float growth = pow(Last / First, 1. / float(REFLECTION_STEPS)), reach = First, before = 0., low = 0., high = 0.;
    for (int i = 0; i < REFLECTION_STEPS; i++) {
        vec4 p = from + along * reach;
        float there = distanceBefore(p.xy / p.w * .5 + .5), behind = p.w - there;
#ifdef WATER
        // ignore hits on the sea itself; far out, a pixel covers metres of height
        if (mix(eye.y, at.y + r.y * reach, there / p.w) < at.y + there * .006) behind = 0.;
#endif
        if (high == 0. && behind > 0. && behind < (reach - before) * 1.2 + .25) {
            low = before;
            high = reach;
        }
        before = reach;
        reach *= growth;
    }
    float sure = 1.;
    if (high > 0.) {
        for (int i = 0; i < 4; i++) {
            float middle = (low + high) * .5;
            vec4 p = from + along * middle;
            if (p.w > distanceBefore(p.xy / p.w * .5 + .5)) high = middle;
            else low = middle;
        }
    } else {
        // no hit: perhaps the ray leads to the open sky
        high = 4000.;
        vec4 p = from + along * high;
        sure = step(2000., distanceBefore(p.xy / p.w * .5 + .5)) * step(0., p.w);
    }
    vec4 p = from + along * high;
    vec2 spot = p.xy / p.w * .5 + .5, rim = abs(spot * 2. - 1.), up = vec2(0, .012 * blur);
    sure *= smoothstep(1., .8, rim.x) * smoothstep(1., .85, rim.y);
    // wet roads stretch reflections vertically
    vec3 c = textureLod(oldPicture, spot, blur).rgb * .4 + (textureLod(oldPicture, spot + up, blur).rgb + textureLod(oldPicture, spot - up, blur).rgb) * .3;
    return vec4(c, sure);
}
#endif
