// Volumetric clouds by ray marching, painted into a round picture of the whole sky, one strip per frame. Positions are in kilometres.
#include "frame.glsl"
in vec2 uv;
uniform float drift;
out vec4 color;

const float Base = 1.1, Top = 2.3;
const int Steps = 36;

float noise(vec3 p) {
    vec3 i = floor(p), f = fract(p);
    f = f * f * (3. - 2. * f);
    vec2 e = vec2(0, 1);
    return mix(mix(mix(chance(i), chance(i + e.yxx), f.x), mix(chance(i + e.xyx), chance(i + e.yyx), f.x), f.y),
        mix(mix(chance(i + e.xxy), chance(i + e.yxy), f.x), mix(chance(i + e.xyy), chance(i + e.yyy), f.x), f.y), f.z);
}

// density of cumulus clouds, 0 to 1: flat below, heaped above
float density(vec3 p, int octaves) {
    float height = (p.y - Base) / (Top - Base), shape = 0., heaps = 0., a = .54;
    vec2 g = p.xz * .52 + 2.2 + drift;
    for (int i = 0; i < 4; i++) {
        shape += a * noise(vec3(g, 2. + float(i)));
        g = mat2(1.44, 1.25, -1.25, 1.44) * g + 1.3;
        a *= .46;
    }
    // rising air builds towers, sinking air leaves small puffs
    float rises = sin(p.x * .9 + drift + 1.9 * sin(p.z * .5)) * sin(p.z * 1.1 + 1.4 * sin(p.x * .6 + drift));
    float grown = smoothstep(.98 - cloudiness, 1.34 - cloudiness, shape * 1.03 + .09 * rises - .015); // relative height of this cloud
    if (grown <= 0.) return 0.;
    vec3 q = vec3(p.x * 2.1, p.z * 2.1, p.y * 2.9).xzy + drift * 2.;
    a = .52;
    for (int i = 0; i < octaves; i++) {
        heaps += a * min(abs(3.2 * noise(q) - 1.6), 1.); // round bulges with sharp creases between them, like cauliflower
        q = vec3(q.z * 1.3 + q.x * 1.7, q.y * 2.13, q.z * 1.7 - q.x * 1.3) + 1.7;
        a *= .5;
    }
    return clamp((grown * 1.35 - height) * 1.6 * smoothstep(0., .12, height) - (1. - heaps) * .80, 0., 1.);
}

void main() {
    vec2 p = uv * 2. - 1.;
    float r = dot(p, p);
    if (r > 1.) {
        color = vec4(0);
        return;
    }
    vec3 d = vec3(2. * p.x, 1. - r, 2. * p.y) / (1. + r);
    float slope = d.y + .045 * exp(-d.y * 9.); // curvature of the earth: clouds at the horizon are not infinitely far away
    float from = Base / slope, to = Top / slope, stride = (min(to, from + 7.) - from) / float(Steps), through = 1.;
    vec3 sum = vec3(0);
    from += stride * chance(vec3(gl_FragCoord.xy, 1.)) * .95;
    float silver = .55 + 1.3 * pow(max(dot(d, sunDirection), 0.), 6.);
    for (int i = 0; i < Steps && through > .02; i++) {
        vec3 q = vec3(d.x, slope, d.z) * (from + stride * float(i));
        float k = density(q, 5);
        if (k <= .004) continue;
        float shade = density(q + sunDirection * .10, 2) + density(q + sunDirection * .28, 2) * 1.6, h = (q.y - Base) / (Top - Base);
        vec3 light = sunColor * (.05 + .33 * silver * exp(-shade * 2.9)) + mix(horizon * .42, zenith * .9 + horizon * .30, h) * 1.05;
        float covers = 1. - exp(-k * stride * 16.);
        sum += light * covers * through;
        through *= 1. - covers;
    }
    // cirrus: thin streaks far above
    vec2 c = d.xz / (slope + .05) * vec2(1.1, .5) + 7. + drift * .6;
    float thin = noise(vec3(c, 3.)) * .5 + noise(vec3(c * vec2(2.3, 5.1) + c.yx, 4.)) * .3 + noise(vec3(c * vec2(5., 13.) + c.yx * 2., 5.)) * .2;
    float veil = smoothstep(.50, .86, thin) * .17 * through;
    color = vec4(sum + (sunColor * .20 + horizon * .5) * veil, 1. - through + veil);
}
