#include "frame.glsl"
layout(location = 0) in vec3 inPosition;
layout(location = 2) in vec2 inUv;
layout(location = 4) in float inSurface;
uniform int firstCopy;
#ifdef LEAVES
out vec2 uv;
flat out int surface;
#endif

void main() {
    int place = int(inSurface + .5), at = firstCopy + (gl_InstanceID + (place >> 10)) * 5; // lower 10 bits: surface; above: part of a joined mesh
    vec4 p = vec4(inPosition, 1);
    gl_Position = viewProjection * vec4(dot(texelFetch(numbers, at), p), dot(texelFetch(numbers, at + 1), p), dot(texelFetch(numbers, at + 2), p), 1);
#ifdef LEAVES
    uv = inUv;
    surface = place & 1023;
#endif
}
