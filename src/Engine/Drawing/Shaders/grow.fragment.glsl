// Bloom, upsampling: blends the next smaller picture into this one, so that light spreads wide.
in vec2 uv;
uniform sampler2D source;
uniform float share;
out vec4 color;

void main() {
    // four bilinear reads between the texels cover nine of them
    vec2 p = .5 / vec2(textureSize(source, 0));
    vec3 sum = texture(source, uv + p).rgb + texture(source, uv - p).rgb + texture(source, uv + vec2(p.x, -p.y)).rgb + texture(source, uv + vec2(-p.x, p.y)).rgb;
    color = vec4(sum / 4., share);
}
