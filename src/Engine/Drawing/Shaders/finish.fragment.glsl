// Post-processing: ambient occlusion, motion blur, bloom, rain, exposure, tone mapping, vignette.
#include "film.glsl"
in vec2 uv;
uniform sampler2D scene, haze, open, depth, eye;
uniform float bloom, rain, time, vignette, fringes, aspect, keepsAlpha;
uniform vec4 veil;
out vec4 color;

float openAt(vec2 p) {
    // blurs the ambient occlusion: four bilinear reads average its sample pattern, which repeats every 4 by 4 pixels
    vec2 o = 1. / vec2(textureSize(open, 0));
    return .25 * (texture(open, p + o * vec2(-1, -1)).r + texture(open, p + o * vec2(1, -1)).r + texture(open, p + o * vec2(-1, 1)).r + texture(open, p + o).r);
}

// falling rain: three layers of short streaks, finer and fainter with distance
float drops(vec2 p) {
    float sum = 0.;
    for (float k = 0.; k < 3.; k++) {
        vec2 q = (p + vec2(p.y * (.06 - .02 * k), time * (2.6 - .4 * k))) * vec2(95. + 70. * k, 5. + 4. * k);
        q.y += fract(sin(floor(q.x) * 127.1 + k) * 43758.5) * 9.;
        vec2 f = fract(q) - .5;
        float drop = step(.70, fract(sin(dot(floor(q), vec2(127.1, 311.7))) * 43758.5));
        sum += drop * smoothstep(.16, .0, abs(f.x)) * smoothstep(.5, .0, abs(f.y)) * (1. - .28 * k);
    }
    return sum;
}

vec3 lightAt(vec2 p) {
    vec3 c = texture(scene, p).rgb;
#ifdef FRINGES
    vec2 q = p - .5, shift = q * dot(q, q) * fringes * .04;
    c.r = texture(scene, p + shift).r;
    c.b = texture(scene, p - shift).b;
#endif
    return c;
}

#ifdef BLUR
uniform float blur, smears;
uniform mat4 viewToWorld, toOld;    // clip space to world-space directions; position relative to the camera to the previous frame's clip space
uniform vec4 carPlace;              // relative to the camera, in metres; heading in radians
uniform vec2 carSize;

vec3 placeAt(vec2 p) { return mat3(viewToWorld) * vec3(p * 2. - 1., 1) * texture(open, p).g; }

// The followed car moves with the camera, so it stays sharp and must not bleed into the road.
bool isCar(vec3 at) {
    vec3 d = at - carPlace.xyz;
    float s = sin(carPlace.w), c = cos(carPlace.w);
    vec2 q = abs(vec2(d.x * c - d.z * s, d.x * s + d.z * c)) - carSize;
    return max(q.x, q.y) < .30 && d.y > .05 && d.y < 2.4;
}

vec3 smeared(vec2 p) {
    vec3 at = placeAt(p);
    vec4 before = toOld * vec4(at, 1);
    vec2 way = (p - (before.xy / before.w * .5 + .5)) * blur;
    float far = length(way);
    if (before.w <= 0. || far < .0006 || isCar(at)) return lightAt(p);
    way *= min(1., .03 / far);
    float shift = fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(.0671, .00584))));
    vec4 sum = vec4(lightAt(p), 1);
    for (float i = 0.; i < smears; i++) {
        vec2 to = clamp(p + way * ((i + shift) / smears - .5), .001, .999);
        if (!isCar(placeAt(to))) sum += vec4(lightAt(to), 1);
    }
    return sum.rgb / sum.a;
}
#endif

void main() {
    vec4 s = texture(scene, uv);
    vec2 q = uv - .5;
#ifdef BLUR
    s.rgb = smeared(uv);
#else
    s.rgb = lightAt(uv);
#endif
    vec3 c = s.rgb * (1. - s.a * (1. - openAt(uv)) * .8), light = texture(haze, uv).rgb;
    c = mix(c, light, bloom);
#ifdef RAIN
    c += (light * .12 + .030) * drops(uv * vec2(aspect, 1)) * rain; // drops catch the light around them
#endif
    c = mix(c, veil.rgb, veil.a);
    c = film(c * (1. - dot(q, q) * vignette) * texture(eye, vec2(.5)).r);
    c += (fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(.0671, .00584)))) - .5) / 255.;
    color = vec4(c, dot(c, vec3(.299, .587, .114))); // alpha is the brightness, in which the antialiasing pass looks for edges
    if (keepsAlpha > 0.) {
        // transparent where the depth is still 0, because nothing was drawn; with an edge one pixel wide
        vec2 half_ = .5 / vec2(textureSize(depth, 0));
        color.a = .25 * (step(1e-7, texture(depth, uv + half_).r) + step(1e-7, texture(depth, uv - half_).r)
            + step(1e-7, texture(depth, uv + vec2(half_.x, -half_.y)).r) + step(1e-7, texture(depth, uv + vec2(-half_.x, half_.y)).r));
        color.rgb *= color.a;
    }
}
