// Volumetric light of one headlight at half resolution, by ray marching through its beam; and the glare around the lamp.
in vec2 uv;
uniform sampler2D open;         // ambient occlusion, view depth in metres
uniform mat4 viewToWorld;       // clip space to world-space directions, one metre deep
uniform vec4 place, beam, light; // relative to the camera, range; direction, cosine of half the beam angle; colour
uniform vec3 side;              // offset from the middle between two headlights to one of them
out vec4 color;

const int Steps = 6;
const float Dazzle = 40., DazzlesFrom = 18.; // strength; distance in metres at which it is reached, because close by the glare would hide the car
const float Begins = .3, Full = 2.; // metres from the lamp over which the light fades in, so that it does not veil the bonnet and plate of its own car

#ifdef ADD
void main() {
    // upsampling: the ray marching starts at different offsets within 2 by 2 pixels, which four bilinear reads average
    vec2 p = .5 / vec2(textureSize(open, 0));
    vec3 sum = textureLod(open, uv + p, 0.).rgb + textureLod(open, uv - p, 0.).rgb + textureLod(open, uv + vec2(p.x, -p.y), 0.).rgb + textureLod(open, uv + vec2(-p.x, p.y), 0.).rgb;
    color = vec4(sum * .25, 0);
}
#else
// Glare: a bright halo around a headlight that points at the camera, unless something hides the lamp.
float glare(vec3 lamp, vec3 d) {
    vec3 across = viewToWorld[0].xyz, up = viewToWorld[1].xyz;
    float far = length(lamp), ahead = dot(lamp, viewToWorld[2].xyz), straight = smoothstep(beam.w, 1., -dot(lamp, beam.xyz) / far);
    if (ahead < .3 || straight == 0.) return 0.;
    vec2 at = vec2(dot(lamp, across) / dot(across, across), dot(lamp, up) / dot(up, up)) / ahead, edge = smoothstep(1., .95, abs(at));
    float isSeen = smoothstep(ahead - .6, ahead - .2, textureLod(open, at * .5 + .5, 0.).g) * edge.x * edge.y;
    float wide = .006 + .06 / far, off = length(cross(d, lamp)) / far / wide;
    return isSeen * straight * straight * min(far / DazzlesFrom, 1.) / pow(1. + off * off, 1.5);
}

void main() {
    vec3 d = mat3(viewToWorld) * vec3(uv * 2. - 1., 1);
    float stretch = length(d), last = min(texture(open, uv).g * stretch, length(place.xyz) + place.w);
    d /= stretch;
    // steps of equal angle, seen from the lamp, put most samples where its light is strong
    float nearest = dot(place.xyz, d), away = max(length(place.xyz - d * nearest), .30);
    float from = atan(-nearest / away), to = atan((last - nearest) / away), sum = 0.;
    ivec2 g = ivec2(gl_FragCoord.xy);
    float shift = (float((g.x ^ g.y) & 1) * 2. + float(g.y & 1) + .5) / 4.;
    for (int i = 0; i < Steps; i++) {
        vec3 out_ = d * (nearest + away * tan(mix(from, to, (float(i) + shift) / float(Steps)))) - place.xyz;
        float far = length(out_), rise = out_.y / far - beam.y, fade = max(1. - far / place.w, 0.);
        sum += smoothstep(beam.w, 1., dot(out_, beam.xyz) / far - rise * rise * (rise > 0. ? 4. : .8)) * fade * fade * smoothstep(Begins, Full, far);
    }
    // haze scatters light mostly forwards, so a beam is brightest when it points at the camera
    float ahead = max(dot(-d, beam.xyz), 0.);
    float haze = sum / float(Steps) * (to - from) / away * (.35 + 2.2 * ahead * ahead * ahead);
    color = vec4(light.rgb * (haze + Dazzle * max(glare(place.xyz - side, d), glare(place.xyz + side, d))), 0);
}
#endif
