#include "frame.glsl"
#include "sky.glsl"
#include "light.glsl"
in vec3 world;
in vec2 uv;
in vec4 tint;
out vec4 color; // multiplied by how much it covers

void main() {
    vec4 c = _BaseColor * tint;
#ifdef USES_BaseMap
    vec4 map = texture(_BaseMap, uv * _BaseMap_ST.xy + _BaseMap_ST.zw);
    c.rgb *= map.rgb * map.rgb / max(map.a * map.a, .004);
    c.a *= map.a;
#endif
    vec3 v = normalize(eye - world);
#ifdef LIT
#ifndef USES_BaseMap
    // without a picture it is a round puff with a soft edge
    vec2 q = uv * 2. - 1.;
    float r = dot(q, q), ragged = texture(detail, vec3(uv * .35 + tint.a, TextureWear)).g;
    c.a *= smoothstep(1., .1, r + (ragged - .5) * .9);
#endif
    vec3 lamps = vec3(0), shine = vec3(0);
    addLamps(world, v, v, 1., 1., lamps, shine);
    c.rgb *= skylight[2].rgb * .8 + sunColor * sunOn(world, v, 0.) * .30 + lamps;
#endif
    c.rgb = throughAir(c.rgb, world, v) * c.a;
    color = vec4(c.rgb, c.a * (1. - _Additive.x));
}
