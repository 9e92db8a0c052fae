// The sea. tint.r is its depth, 1 for 25 m. The normals of the waves come from one texture, read at two scales.

// Foam around cars in the water. Moving cars leave a wake: two diverging waves, and a churned strip between them.
float wakes() {
    float foam = 0.;
#ifdef CARS
    for (uint left = texelFetch(tiles, tileHere() + 2).r; left != 0u; left &= left - 1u) {
        int i = findLSB(left);
        vec3 d = world - carAt[i].xyz;
        if (d.y < .05 || d.y > 2.) continue;
        float s = carAt[i].w, c = carSize[i].w, speed = carSize[i].z, pace = min(abs(speed) * .14, 1.);
        vec2 q = vec2(abs(d.x * c - d.z * s), (d.x * s + d.z * c) * (speed < 0. ? -1. : 1.)), side = q - carSize[i].xy;
        float away = length(max(vec2(side.x, abs(q.y) - carSize[i].y), 0.)), behind = carSize[i].y - q.y;
        float ring = smoothstep(.30 + .9 * pace, .0, away) * (.55 + .45 * pace);
        float arm = (side.x - behind * .30) / (.22 + behind * .07), fade = smoothstep(0., 1., behind) * smoothstep(12., 2., behind) * pace;
        float churned = smoothstep(.3, -.5, side.x - behind * .10) * smoothstep(8., 1., behind);
        foam = max(foam, max(ring, max(exp(-arm * arm), churned * .8) * fade));
    }
#endif
    return foam;
}

vec3 water(vec3 v, float sun) {
    float away = length(world - eye), depth = tint.r * 25.;
    vec4 a = texture(detail, vec3(groundAt * .0625 + time * vec2(.018, .011), TextureWaves));
    vec4 b = texture(detail, vec3(groundAt.yx * .01171875 - time * vec2(.004, .006), TextureWaves));
    float calm = mix(1., .35, smoothstep(40., 900., away)), shallow = smoothstep(0., 3., depth);
    vec2 slope = (a.gb - .5) * .55 + (b.gb - .5) * .75;
    vec3 n = normalize(vec3(slope.x * (.6 + .4 * shallow), 1. / calm, slope.y * (.6 + .4 * shallow)));
    float lean = 1. - max(dot(n, v), .02), lean2 = lean * lean;
    float mirror = (.02 + .98 * lean2 * lean2 * lean) * mix(1., .72, smoothstep(60., 900., away));

    // light scattered back out of the water: sand in the shallows, then turquoise, then deep blue
    vec3 clear = exp(-depth * vec3(.62, .17, .13)), bed = vec3(.40, .335, .235) * (.8 + .4 * a.r);
    vec3 day = sunColor * (.35 + .65 * sun) * max(sunDirection.y, .05) + skylight[2].rgb * .92;
    vec3 body = day * (bed * clear + (vec3(.004, .034, .050) + vec3(.0, .028, .026) * smoothstep(.45, .8, b.r)) * (1. - clear));
    vec3 r = reflect(-v, n);
    r = normalize(vec3(r.x, abs(r.y) + .03, r.z));
    vec3 above = air(r);
    vec4 cloud = textureLod(clouds, r.xz / (1. + r.y) * .4985 + .5, 2.);
    above = mix(above, cloud.rgb / max(cloud.a, .01), cloud.a * smoothstep(0., .2, r.y));
#ifdef SCREEN_REFLECTIONS
    // screen-space reflection of the coast, with flattened waves: far out, they are too small to be seen and too steep to reflect it
    vec3 still = normalize(mix(n, vec3(0, 1, 0), .75));
    vec4 seen = seenBefore(world, reflect(-v, still), 1.5);
    above = mix(above, seen.rgb, seen.a * .85);
#endif
    vec3 c = mix(body, above, mirror);
    c += sunColor * sun * highlight(n, v, sunDirection, mix(.10, .30, smoothstep(10., 700., away))) * .035 * (1. + 2. * mirror);

    // foam: lines that run up the beach, and a few crests further out, both broken up by small waves
    float torn = smoothstep(.35, .65, texture(detail, vec3(groundAt * .37109375 + a.gb * .1, TextureWaves)).r), swell = sin(depth * 7. - time * .143 * Turn + b.r * 9.);
    float line = smoothstep(.35, .95, swell) * smoothstep(1.5, .3, depth) * .9 + smoothstep(.16, .02, depth);
    float crest = smoothstep(.66, .80, a.r * .45 + b.r * .62) * .75 * calm * shallow;
    return mix(c, day * .60, clamp((line + crest + wakes() * 1.2) * (.25 + torn), 0., 1.) * .9);
}
