// Ambient occlusion in view space at half resolution, 1 where nothing is occluded; and the view depth in metres.
in vec2 uv;
uniform sampler2D depth;
uniform vec4 lens; // near plane in metres, 0, tangents of half the horizontal and vertical field of view
uniform float isFlat;
out vec2 openAndDistance;

float distanceAt(vec2 p) { return lens.x / max(texture(depth, p).r, 1e-6); }

vec3 placeAt(vec2 p) {
    float d = distanceAt(p);
    return vec3((p * 2. - 1.) * lens.zw * d, d);
}

void main() {
    // sample the depth at the centre of a texel: on its edge, the normals would show stripes
    vec2 pixel = 1. / vec2(textureSize(depth, 0)), at = (floor(gl_FragCoord.xy) * 2. + .5) * pixel;
    vec3 c = placeAt(at);
    openAndDistance = vec2(1, min(c.z, 60000.));
#ifdef OCCLUSION
    if (c.z > 220. || isFlat > 0.) return;
    vec3 right = placeAt(at + vec2(pixel.x, 0)) - c, left = c - placeAt(at - vec2(pixel.x, 0));
    vec3 up = placeAt(at + vec2(0, pixel.y)) - c, down = c - placeAt(at - vec2(0, pixel.y));
    vec3 n = -normalize(cross(abs(right.z) < abs(left.z) ? right : left, abs(up.z) < abs(down.z) ? up : down));
    // rotate the sample pattern in 16 steps, which finish.fragment.glsl averages over 4 by 4 pixels
    ivec2 g = ivec2(gl_FragCoord.xy);
    int e = g.x ^ g.y;
    float turn = float((e & 1) * 8 + (g.y & 1) * 4 + (e & 2) + (g.y >> 1 & 1)) / 16. * 6.283, radius = .5 + c.z * .018, sum = 0.;
    for (int i = 0; i < 12; i++) {
        float t = (float(i) + .5) / 12., a = turn + float(i) * 2.39996;
        vec2 o = vec2(cos(a), sin(a)) * sqrt(t) * radius / (c.z * lens.zw) * .5;
        vec3 to = placeAt(at + o) - c;
        float away = length(to);
        sum += max(dot(to, n) / max(away, 1e-4) - .18, 0.) * clamp(1.4 - away / radius, 0., 1.);
    }
    openAndDistance.x = clamp(1. - sum / 12. * 2.2, 0., 1.);
#endif
}
