// Plants and shop awnings: everything that the camera may pass through.
// Plants are cards with an alpha texture: sharp outlines close by; in the distance, the average of leaves and gaps becomes the coverage.

// Opacity: leaves fade out close to the camera, and between it and its subject. For a player on foot, trees beside them stay visible.
float inTheOpen() {
    vec3 way = world - eye;
    float away = length(way), beside = distance(way, sight.xyz * clamp(dot(way, sight.xyz), 0., abs(sight.w)));
    return sight.w > 0. ? smoothstep(2., 4.5, away) * smoothstep(.7, 1.7, beside) : smoothstep(.3, .8, beside);
}

Matter leaves(vec3 v, vec3 n, out float covers) {
    vec4 a = surfaces[surface * 3], c = surfaces[surface * 3 + 2];
    Matter m = Matter(a.rgb * tint.rgb, a.w, 0., 0., .1, n, tint.a, vec3(0));
    covers = 1.;
    // bark is mirrored at each end of its texture, because a plain repeat would show a seam across the trunk
    vec4 t = texture(detail, vec3(is(SurfaceBark) ? vec2(uv.x * .66667, abs(fract(world.y * .4) - .5) * 2.) : uv, max(c.x, 0.)), -.1);
#ifdef _SHADER_QUALITY_LOW
    if (c.w < 0.) {
        covers = t.a * 1.45 - .1;
        m.color *= t.rgb * 2.;
    }
#else
    if (c.w < 0.) {
        float size = max(length(dFdx(uv)), length(dFdy(uv))) * 512.; // texels per pixel
        float sharp = clamp((t.a - .45) / max(fwidth(t.a), .08) + .5, 0., 1.), mean = clamp(t.a * 1.45 - .1, 0., 1.);
        covers = mix(sharp, mean, smoothstep(1.4, 8., size));
        m.color *= t.rgb * 2.;
    }
#endif
    if (is(SurfaceLeaf) || is(SurfaceNeedle)) m.color *= copyTint.rgb;
    if (is(SurfaceCrowd)) m.color *= t.rgb * 1.9; // a picture with the colours of a screen; as light they would all be pastel
    if (is(SurfaceBark)) m.color *= mix(.36, 1.30, smoothstep(.37, .61, t.r));
    if (is(SurfaceBlade)) {
        // grass takes the colour of the ground it stands on
        float low = 1. - max(dot(n, v), 0.);
        m.color = tint.rgb * copyTint.rgb * MeadowTone * (.88 + .32 * low * low * low);
        if (n.y > -.05) {
            covers = smoothstep(.5, 1.4, length(world - eye)); // on a slope the camera may be inside the grass
            return m;
        }
        // the dark core of a tree crown, whose normals point down: it shows twigs between the leaves instead of a solid ball
        covers = clamp(texture(detail, vec3(groundAt.x + groundAt.y, world.y, TextureTwig)).a * 6. - 2., 0., 1.);
        covers = max(covers, smoothstep(90., 200., length(world - eye))); // it fills distant trees, whose crowns would seem to float
    }
    if (is(SurfaceAwning) && dot(n, v) < 0.) m.color *= .45; // seen from below: only the light that passes through the cloth
    covers *= inTheOpen();
    return m;
}
