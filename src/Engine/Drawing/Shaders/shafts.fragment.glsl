// Sunlight that the air throws back on the way to what stands behind it: shafts between leaves and houses.
#include "frame.glsl"
#include "sun.glsl"
in vec2 uv;
uniform sampler2D open;         // openness, distance along the view
uniform mat4 viewToWorld;       // from the corners of the picture to directions one metre ahead
uniform vec3 light;             // what a metre of sunlit air sends to an eye that looks into the sun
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
        float a = (float(i) + shift) / float(SHAFT_STEPS); // close by the steps are short
        sum += a * sunOn(eye + d * (last * a * a), vec3(0), 0.);
    }
    // the fog has its share of an open place already: what is left is the difference that leaves and houses make; a whole valley in the shade of its
    // hill must not turn black
    color = vec4(light * (max(sum * 2. / float(SHAFT_STEPS) - .9, -.10) * last * (.04 + .96 * pow(ahead, 8.))), 0);
}
