#include "frame.glsl"
#include "sky.glsl"
#include "light.glsl"
in vec3 world;
in vec2 uv;
in vec4 tint;
flat in float seed; // random number of a particle
out vec4 color; // premultiplied alpha

void main() {
    vec4 c = _BaseColor * tint;
#ifdef USES_BaseMap
    vec4 map = texture(_BaseMap, uv * _BaseMap_ST.xy + _BaseMap_ST.zw);
    c.rgb *= map.rgb * map.rgb / max(map.a * map.a, .004);
    c.a *= map.a;
#endif
    vec3 v = normalize(eye - world);
#ifdef LIT
    vec3 n = v;
#ifndef USES_BaseMap
    // particles without a texture are puffs of smoke: noisy, ragged at the edge, and shaded like a ball
    vec2 q = uv * 2. - 1., at = uv * .30 + seed * vec2(3.7, 7.3);
    float r = dot(q, q), curl = texture(detail, vec3(at, TextureWear)).g * .6 + texture(detail, vec3(at * 2.7 + .5, TextureWear)).a * .4;
    curl = smoothstep(.30, .70, curl);
    c.a *= smoothstep(.95, .05, r + (curl - .5) * .9) * (.35 + .65 * curl);
    vec3 right = dFdx(world) * dFdx(q.x) + dFdy(world) * dFdy(q.x), up = dFdx(world) * dFdx(q.y) + dFdy(world) * dFdy(q.y);
    n = normalize(normalize(right + 1e-9) * q.x + normalize(up + 1e-9) * q.y + v * (.35 + sqrt(max(1. - r, 0.)) * curl * 1.6));
    // soft particles: fade out where they touch the ground or a car, and close to the camera
    float here = dot(world - eye, forwardAndNight.xyz), behind = texture(oldDepth, gl_FragCoord.xy / picture.xy).g;
    if (behind > 0.) c.a *= clamp((behind - here) * 2.5, 0., 1.);
    c.a *= smoothstep(.6, 5., here);
#endif
    vec3 lamps = vec3(0), shine = vec3(0);
    addLamps(world, v, v, 1., 1., lamps, shine);
    c.rgb *= skyOn(n) * .8 + sunColor * sunOn(world, v, 0.) * (.22 + .22 * dot(n, sunDirection)) + lamps;
#endif
    c.rgb = throughAir(c.rgb, world, v) * c.a;
    color = vec4(c.rgb, c.a * (1. - _Additive.x));
}
