// What a surface mirrors: the surroundings from a cube, and on wet ground what the last picture showed.

vec3 surroundings(vec3 at, vec3 r, float blur) {
    // the cube was taken 1 m above the road: a sill is lower, and sees more of the asphalt and less of the grass behind it
    if (r.y < 0.) r.xz *= clamp(at.y - roadLevel, .1, 1.5);
    return textureLod(around, r, blur).rgb * picture.w;
}

#if defined(WET) && defined(SCREEN_REFLECTIONS)
// Follows the ray through the last picture until it passes behind something. Alpha tells how sure it is.
vec4 seenBefore(vec3 at, vec3 r, float blur) {
    vec4 from = oldViewProjection * vec4(at, 1), along = oldViewProjection * vec4(r, 0);
    float reach = .25 + chance(gl_FragCoord.xy) * .25, step_ = 1.34;
    vec4 found = vec4(0);
    for (int i = 0; i < REFLECTION_STEPS; i++) {
        vec4 p = from + along * reach;
        vec2 spot = p.xy / p.w * .5 + .5, rim = abs(spot * 2. - 1.);
        float behind = p.w - textureLod(oldDepth, spot, 0.).g; // metres
        if (found.a == 0. && p.w > 0. && max(rim.x, rim.y) < 1. && behind > 0. && behind < reach * .34 + .3) {
            float sure = smoothstep(1., .82, rim.x) * smoothstep(1., .9, rim.y);
            found = vec4(textureLod(oldPicture, spot, blur).rgb, max(sure, .001));
        }
        reach *= step_;
    }
    return found;
}
#endif
