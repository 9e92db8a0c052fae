#include "frame.glsl"
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec2 inUv;
layout(location = 3) in vec4 inTint;
uniform int firstCopy;
out vec3 world;
out vec2 uv;
out vec4 tint;
flat out float seed;

void main() {
    int at = firstCopy + gl_InstanceID * 5;
    vec4 p = vec4(inPosition, 1);
    world = vec3(dot(texelFetch(numbers, at), p), dot(texelFetch(numbers, at + 1), p), dot(texelFetch(numbers, at + 2), p));
    tint = inTint * texelFetch(numbers, at + 3);
    uv = inUv;
    seed = texelFetch(numbers, at + 4).x;
    gl_Position = viewProjection * vec4(world, 1);
}
