// Colour of the clear sky in a world-space direction, without clouds. Fog fades into it.
vec3 air(vec3 d) {
    float up = max(d.y, 0.), toSun = max(dot(d, towardsGlow), 0.);
    float near = .5 + .5 * dot(normalize(d.xz + 1e-4), normalize(sunDirection.xz));
    // when the sun is low, the horizon is warm on its side and blue on the opposite one
    vec3 rim = mix(mix(horizon, zenith * 1.8 + vec3(.05, .08, .02) * (1. - night), .78 * warmth), horizon, near * near);
    float toSun2 = toSun * toSun, toSun6 = toSun2 * toSun2 * toSun2;
    return mix(rim, zenith, 1. - exp(-up * 4.2)) + glowOfSun * toSun6 * .32 * exp(-up * 2.2);
}

// Stars of different brightness, at most two pixels wide: one in about every third cell of a grid on the faces of a cube.
float starlight(vec3 d) {
    vec3 a = abs(d);
    vec2 at = a.y > max(a.x, a.z) ? d.xz / a.y : a.x > a.z ? d.yz / a.x + 3. : d.xy / a.z + 7.;
    at *= 70.;
    vec2 cell = floor(at);
    float bright = chance(cell + 11.), size = clamp(length(fwidth(at)) * .42, .014, .09); // limited, because fwidth is huge where two faces of the cube meet
    vec2 off = at - cell - .2 - .6 * vec2(chance(cell + 3.), chance(cell + 5.));
    float crowded = .5 + .5 * sin(d.x * 5.3 + 2. * d.z) * sin(d.z * 4.1 - d.y * 3.); // dense bands, and areas with hardly any stars
    return step(.90 - .38 * crowded, bright) * exp(-dot(off, off) / (size * size)) * (.05 + .22 * pow(bright, 9.) + pow(bright, 90.) * 2.6);
}

vec3 sky(vec3 d, float disc) {
    vec3 c = air(d);
    float veil = 0.;
    float toSun = max(dot(d, towardsGlow), 0.);
    c += glowOfSun * (pow(toSun, 48.) * .55 + pow(toSun, 600.) * 1.5);
    if (d.y > 0.) {
        // the clouds are a round picture of the sky dome, with the horizon as its rim
        vec2 at = d.xz / (1. + d.y) * .4985 + .5;
        vec4 cloud = mix(textureLod(oldClouds, at, 0.), textureLod(clouds, at, 0.), tiling.z);
        cloud *= overheadClouds;
        float clear = mix(smoothstep(.16, .50, d.y), smoothstep(.0, .20, d.y), horizonClouds);
        c = c * (1. - cloud.a * clear) + mix(c * cloud.a, cloud.rgb, .25 + .75 * clear) * clear;
        veil = cloud.a * clear;
        if (stars * night * (1. - rain) > 0.) c += night * (1. - cloud.a) * starlight(d) * vec3(.30, .34, .42) * smoothstep(.02, .3, d.y);
    }
    float behind = 1. - veil;
    c += disc * sunColor * 14. * smoothstep(.99993, .99997, dot(d, sunDirection)) * (1. - night) * behind * behind;
    return mix(c, ground, smoothstep(0., -.10, d.y));
}
