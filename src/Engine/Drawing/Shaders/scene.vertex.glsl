#include "frame.glsl"
layout(location = 0) in vec3 inPosition;
layout(location = 1) in vec3 inNormal;
layout(location = 2) in vec2 inUv;
layout(location = 3) in vec4 inTint;
layout(location = 4) in float inSurface;
uniform int firstCopy;

out vec3 world, normal;
out vec2 uv;
out vec4 tint;
flat out vec4 copyTint, copyNumbers;
flat out int surface;
#if defined(PAINT) || defined(WALLS)
out vec3 object, objectNormal;
#endif

void main() {
    int place = int(inSurface + .5), at = firstCopy + (gl_InstanceID + (place >> 10)) * 5; // lower 10 bits: surface; above: part of a joined mesh
    vec4 x = texelFetch(numbers, at), y = texelFetch(numbers, at + 1), z = texelFetch(numbers, at + 2), p = vec4(inPosition, 1);
    world = vec3(dot(x, p), dot(y, p), dot(z, p));
    normal = vec3(dot(x.xyz, inNormal), dot(y.xyz, inNormal), dot(z.xyz, inNormal));
    copyTint = texelFetch(numbers, at + 3);
    copyNumbers = texelFetch(numbers, at + 4);
    uv = inUv;
    tint = inTint;
    surface = place & 1023;
#if defined(PAINT) || defined(WALLS)
    object = inPosition;
    objectNormal = inNormal;
#endif
#ifdef LEAVES
    // a light breeze moves plants, but not awnings, which are fixed to a wall
    if (surface != SurfaceAwning) world.xz += sin(time * vec2(.2705, .207) * Turn + groundAt.yx * .36815539) * .11 * max(inPosition.y, 0.) / (1. + inPosition.y * .9);
#endif
    gl_Position = viewProjection * vec4(world, 1);
    if (surface == SurfaceTailGlow || surface == SurfaceHeadGlow || surface == SurfaceSignalGlow) {
        // At some distance the lines of light in a car's lamps are thinner than a pixel and would break into specks.
        // Their normals lean to both sides, so moving them outwards also widens them.
        float pixel = 2. * gl_Position.w / (picture.y * length(vec3(viewProjection[0].y, viewProjection[1].y, viewProjection[2].y)));
        world += normalize(normal) * clamp(pixel * 1.5 - .012, 0., .2);
        gl_Position = viewProjection * vec4(world, 1);
    }
}
