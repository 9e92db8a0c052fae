#ifdef LEAVES
#include "frame.glsl"
layout(std140) uniform Surfaces { vec4 surfaces[192]; };
in vec2 uv;
flat in int surface;

void main() {
    vec4 c = surfaces[surface * 3 + 2];
    if (c.w < 0. && texture(detail, vec3(uv, c.x)).a < .42) discard;
}
#else
void main() {}
#endif
