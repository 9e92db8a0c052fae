#include "frame.glsl"
#include "sky.glsl"
in vec2 uv;
uniform mat4 viewToWorld; // clip space to world-space directions
uniform float disc;
out vec4 color;

void main() {
    color = vec4(sky(normalize(mat3(viewToWorld) * vec3(uv * 2. - 1., 1)), disc), 0);
}
