// Bloom, downsampling: halves a picture. In the first step, single bright pixels weigh less, or they would flicker as large spots.
in vec2 uv;
uniform sampler2D source;
uniform float tame;
out vec4 color;

void main() {
    vec2 p = 1. / vec2(textureSize(source, 0));
    vec3 sum = vec3(0);
    float weights = 0.;
    for (int i = 0; i < 4; i++) {
        vec3 c = texture(source, uv + vec2(float(i & 1) * 2. - 1., float(i >> 1) * 2. - 1.) * p).rgb;
        float weight = 1. / (1. + max(c.r, max(c.g, c.b)) * tame);
        if (isnan(weight * (c.r + c.g + c.b))) continue; // a single NaN would spread into a dark square
        sum += c * weight;
        weights += weight;
    }
    color = vec4(sum / max(weights, 1e-4), 1);
}
