// Volumetric sunlight at half resolution: shafts between leaves and houses, by ray marching through the shadow maps.
#include "frame.glsl"
#include "sun.glsl"
in vec2 uv;
uniform sampler2D open;         // ambient occlusion, view depth in metres
uniform mat4 viewToWorld;       // clip space to world-space directions, one metre deep
uniform vec3 light;             // scattered by a metre of sunlit air when the camera looks into the sun
out vec4 color;

const float Reach = 110.;       // metres

void main() {
    vec3 d = mat3(viewToWorld) * vec3(uv * 2. - 1., 1);
    float stretch = length(d), last = min(texture(open, uv).g * stretch, Reach), sum = 0.;
    d /= stretch;
    float ahead = max(.5 + .5 * dot(d, sunDirection), 0.);
    ivec2 g = ivec2(gl_FragCoord.xy);
    float shift = (float((g.x ^ g.y) & 1) * 2. + float(g.y & 1) + .5) / 4.;
    for (int i = 0; i < SHAFT_STEPS; i++) {
        float a = (float(i) + shift) / float(SHAFT_STEPS); // shorter steps close to the camera
        sum += a * sunOn(eye + d * (last * a * a), vec3(0), 0.);
    }
    // the fog already contains the light scattered in the open, so only the difference made by shadows is added; its lower limit keeps a valley in the
    // shade of a hill from turning black
    color = vec4(light * (max(sum * 2. / float(SHAFT_STEPS) - .9, -.10) * last * (.04 + .96 * pow(ahead, 8.))), 0);
}
