// Full-screen triangle on the far plane.
#ifndef FARTHEST
#define FARTHEST 0.
#endif
out vec2 uv;

void main() {
    uv = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.;
    gl_Position = vec4(uv * 2. - 1., FARTHEST, 1);
}
