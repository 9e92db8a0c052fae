// Automatic exposure, as a single pixel: the factor by which dark places such as tunnels are brightened. Blending makes it adapt slowly.
in vec2 uv;
uniform sampler2D haze;
uniform float usual, level, share; // brightness outdoors at this hour; mip level of haze to measure; blend factor
out vec4 color;

void main() {
    float sum = 0.;
    for (int i = 0; i < 16; i++) sum += dot(textureLod(haze, (vec2(i & 3, i >> 2) + .5) / 4., level).rgb, vec3(.2126, .7152, .0722)) / 16.;
    color = vec4(clamp(pow(usual * .22 / max(sum, 1e-4), .6), 1., 2.6), 0, 0, share);
}
