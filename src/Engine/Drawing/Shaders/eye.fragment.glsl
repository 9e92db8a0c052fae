// One pixel: how much wider the eye opens in the dark of a tunnel. It takes its time, which the blending does.
in vec2 uv;
uniform sampler2D haze;
uniform float usual, level, share; // the brightness of an open place at this hour
out vec4 color;

void main() {
    float sum = 0.;
    for (int i = 0; i < 16; i++) sum += dot(textureLod(haze, (vec2(i & 3, i >> 2) + .5) / 4., level).rgb, vec3(.2126, .7152, .0722)) / 16.;
    color = vec4(clamp(pow(usual * .22 / max(sum, 1e-4), .6), 1., 2.6), 0, 0, share);
}
