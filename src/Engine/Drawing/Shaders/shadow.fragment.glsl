#ifdef LEAVES
#include "frame.glsl"
layout(std140) uniform Surfaces { vec4 surfaces[256]; };
in vec2 uv;
flat in int surface;
uniform int level; // mip level whose texels are about as large as those of the shadow map

void main() {
    vec4 c = surfaces[surface * 3 + 2];
    if (c.w < 0. && texelFetch(detail, ivec3(fract(uv) * float(GRAIN >> level), c.x), level).a < .42) discard;
}
#else
void main() {}
#endif
