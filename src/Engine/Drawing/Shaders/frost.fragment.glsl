// Background of frosted glass in the interface: the world blurred and more saturated, with bright skies dimmed so that grey text stays readable.
#include "film.glsl"
in vec2 uv;
uniform sampler2D haze;
uniform float level;
out vec4 color;

// bicubic filter: four bilinear reads cover sixteen texels, so that the large texels do not show
vec3 smoothly(vec2 at) {
    vec2 size = vec2(textureSize(haze, int(level)));
    vec2 p = at * size - .5, f = fract(p), base = floor(p) + .5;
    vec2 f2 = f * f, f3 = f2 * f;
    vec2 w0 = (1. - f) * (1. - f) * (1. - f) / 6., w1 = (4. - 6. * f2 + 3. * f3) / 6., w3 = f3 / 6., w2 = 1. - w0 - w1 - w3;
    vec2 low = (base + w1 / (w0 + w1) - 1.) / size, high = (base + w3 / (w2 + w3) + 1.) / size, share = w2 + w3;
    return mix(mix(textureLod(haze, low, level).rgb, textureLod(haze, vec2(high.x, low.y), level).rgb, share.x),
        mix(textureLod(haze, vec2(low.x, high.y), level).rgb, textureLod(haze, high, level).rgb, share.x), share.y);
}

void main() {
    vec3 c = film(smoothly(uv));
    float light = dot(c, vec3(.213, .715, .072));
    color = vec4(clamp(mix(vec3(light), c, 1.5), 0., 1.) / (1. + .55 * light * light), 1);
}
