// Blends the next smaller picture into this one, so that light spreads wide.
in vec2 uv;
uniform sampler2D source;
uniform float share;
out vec4 color;

void main() {
    vec2 p = 1. / vec2(textureSize(source, 0));
    vec3 sum = texture(source, uv).rgb * 4.;
    sum += (texture(source, uv + vec2(p.x, 0)).rgb + texture(source, uv - vec2(p.x, 0)).rgb + texture(source, uv + vec2(0, p.y)).rgb + texture(source, uv - vec2(0, p.y)).rgb) * 2.;
    sum += texture(source, uv + p).rgb + texture(source, uv - p).rgb + texture(source, uv + vec2(p.x, -p.y)).rgb + texture(source, uv + vec2(-p.x, p.y)).rgb;
    color = vec4(sum / 16., share);
}
