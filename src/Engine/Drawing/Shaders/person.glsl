// People: skin, cloth, hair and eyes. The vertex tint holds depth of folds, brightness, redness and ambient occlusion; `material` the colours.
// copyNumbers: how far the eyes are closed (x), and where they look (yz). copyTint.a: how far the mouth is open.

#ifdef DISTANT
// Distant people: the tint is the square root of their colour. No folds, no highlights.
vec4 person(vec3 v, vec3 n) {
    float facing = dot(n, sunDirection);
    vec3 color = tint.rgb * tint.rgb, lamps = vec3(0), shine = vec3(0), ambient = color * skyOn(n) * (tint.a * underCars(world));
    addLamps(world, n, v, .85, 0., lamps, shine);
    vec3 c = color * (sunColor * (facing > 0. ? facing * sunOn(world, n, .012) : 0.) + lamps) + ambient;
    return vec4(c, luminance(ambient) / max(luminance(c), 1e-4));
}
#else
vec3 bump(vec3 n, float h, float hx, float hy) {
    vec3 px = dFdx(world), py = dFdy(world), a = cross(py, n), b = cross(n, px);
    float d = dot(px, a);
    return normalize(abs(d) * n - sign(d) * ((hx - h) * a + (hy - h) * b) + n * 1e-12);
}

float soft(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * f * (f * (f * 6. - 15.) + 10.);
    return mix(mix(chance(i), chance(i + vec2(1, 0)), f.x), mix(chance(i + vec2(0, 1)), chance(i + vec2(1, 1)), f.x), f.y);
}

// Folds in cloth, as soft ridges: across a sleeve or leg where it bunches up, downwards where it hangs from the body.
float across(vec2 p) {
    float warp = soft(p * 9.) * 1.2, a = soft(vec2(p.x * 7. + warp, p.y * 19. + p.x * 3.5)), b = soft(vec2(p.x * 13. - warp, p.y * 31. - p.x * 8. + 7.));
    a = .5 + .5 * cos((a * 2. - 1.) * 4.2);
    b = .5 + .5 * cos((b * 2. - 1.) * 4.2);
    return a * a * .75 + b * b * .25;
}

float falling(vec2 p) {
    float bend = soft(vec2(p.x * 5., p.y * 4.)) * 1.3, a = soft(vec2(p.x * 17. + p.y * 2.6 + bend, p.y * 2.7)), b = soft(vec2(p.x * 31. - p.y * 4. - bend, p.y * 5. + 3.));
    a = .5 + .5 * cos((a * 2. - 1.) * 4.4);
    return a * a * .8 + b * .2;
}

float crease(vec2 p, float falls) { return falls > .95 ? falling(p) : falls < .05 ? across(p) : mix(across(p), falling(p), falls); }

float grain(vec2 p) { return (texture(detail, vec3(p, TexturePlaster)).r - .5) * 9.; }

// height map of hair: locks a finger wide, thinner ones on them, single strands on those; or the fuzz of tight curls
float locks(vec2 p, float frizz, out float id) {
    if (frizz > .5) {
        id = soft(p * 210.);
        return (soft(p * 330.) + soft(p * 700. + 5.) * .6) * .0021;
    }
    float bend = soft(vec2(p.x * 22., p.y * 8.)) * 1.9, x = p.x * 58. + bend + p.y * 3., f = fract(x) * 2. - 1.;
    float y = p.x * 175. + bend * 2. + soft(vec2(p.x * 60., p.y * 20.)) * 1.5, g = fract(y) * 2. - 1.;
    id = chance(vec2(floor(x), 3)) * .5 + chance(vec2(floor(y), 5)) * .5;
    return (1. - f * f * f * f) * .0011 + (1. - g * g) * .0007 + soft(vec2(p.x * 1100. + bend * 9., p.y * 26.)) * .00042;
}

struct Dress { vec3 color, normal, strand; float rough, coat, sheen; };

Dress eyeball(Dress d, vec3 iris) {
    // centred on the gaze: white, iris with its dark rim, pupil; the eyelid shades the upper part
    vec2 p = uv - copyNumbers.yz;
    float near = smoothstep(.5, .12, length(fwidth(uv))); // an eye of a few pixels would be only a white dot
    float r = length(p), fibres = texture(detail, vec3(atan(p.y, p.x) * .8, r * .2, TexturePlaster)).r;
    iris = (iris * .85 + .006) * mix(.45, 1.7, smoothstep(.35, .95, r - p.y * .35)) * (.6 + fibres * .9);
    d.color = mix(vec3(.40, .375, .36) * mix(1., .72, smoothstep(1.2, 2.6, length(uv))), iris, smoothstep(1.06, .96, r));
    d.color *= mix(1., .30, smoothstep(.80, .97, r) * smoothstep(1.10, .98, r));
    d.color = mix(vec3(.006), d.color, smoothstep(.42, .50, r)) * mix(1., .34, smoothstep(.15, .95, uv.y)) * mix(.5, 1., near);
    d.color += vec3(.9) * near * smoothstep(.20, .10, length(p - vec2(-.26, .30)));
    d.rough = mix(.6, .12, near);
    d.coat = .16 * near;
    // blinking: the colour of the eyelid, drawn over the eye from above
    if (uv.y > 1.3 - 2.4 * copyNumbers.x) {
        d.color = material[1].rgb * .30;
        d.rough = .6;
        d.coat = 0.;
    }
    return d;
}

Dress dress(int stuff, int region, vec3 n) {
    vec3 color = material[region].rgb;
    Dress d = Dress(color * tint.g * 2., n, vec3(0), .85, 0., 0.);
    vec2 dx = dFdx(uv), dy = dFdy(uv);
    if (surface == 200) { // inside the mouth: teeth show once it is open
        d.color = mix(vec3(.025, .006, .005), vec3(.38, .355, .31), smoothstep(.06, .2, copyTint.a) * smoothstep(.46, .36, uv.y));
        d.rough = .4;
    } else if (stuff == StuffSkin) {
        d.color = mix(vec3(dot(d.color, vec3(.3, .6, .1))), d.color, .70) * (.64 - .28 * sqrt(d.color.g) + grain(uv * 11.) * .025);
        d.color *= mix(vec3(1), vec3(1.06, .62, .58), tint.b);
        d.rough = .52 - tint.r * .08;
        // people with red hair have freckles, mostly where their cheeks are red
        float freckles = smoothstep(.07, .16, material[2].r - material[2].g * 2.2);
        if (freckles > 0. && length(dx) < .0012) {
            vec2 cell = floor(uv * 340.), at = fract(uv * 340.) - .5 - (vec2(chance(cell), chance(cell + 7.)) - .5) * .5;
            d.color *= 1. - vec3(.18, .36, .42) * (freckles * smoothstep(.34, .12, length(at)) * step(.45, chance(cell + 3.)) * min(.15 + tint.b * 2.2, 1.));
        }
    } else if (stuff == StuffEye) d = eyeball(d, color);
    else if (stuff == StuffHair) {
        float id, none, frizz = tint.r, h = locks(uv, frizz, id), grey = dot(d.color, vec3(.3, .6, .1));
        d.normal = bump(n, h, locks(uv + dx, frizz, none), locks(uv + dy, frizz, none));
        d.color = mix(vec3(grey), d.color, .84) * (.52 + id * .52) * mix(.48, 1., smoothstep(.0004, .0017, h));
        d.color *= mix(1.2, .62, smoothstep(.0, .12, grey)); // compensates for highlights, which brighten fair hair more than dark hair
        vec3 down = vec3(0, 1, .35);
        d.strand = normalize(down - d.normal * dot(d.normal, down) + 1e-5);
        d.rough = .55;
        d.sheen = frizz * .5;
    } else {
        // dyed cloth is duller and darker than a colour on a screen
        d.color = mix(vec3(dot(d.color, vec3(.3, .6, .1))), d.color, .80) * .62 + .004;
        if (stuff == StuffGloss) {
            d.rough = .25;
            d.coat = 1.;
            return d;
        }
        float step = max(length(dx), length(dy)), near = smoothstep(.012, .005, step); // folds are invisible from afar
        float h = near > 0. ? crease(uv, tint.b) : 0.;
        if (near > 0.) {
            float depth = tint.r * .0085 * near * (stuff == StuffLeather ? .7 : 1.);
            d.normal = bump(n, 0., dFdx(h) * depth, dFdy(h) * depth); // screen-space derivatives are precise enough, as folds are wider than two pixels
            d.color *= 1. + (h - .35) * .22 * tint.r * near;
            if (step < .0008) d.color *= .94 + .12 * soft(uv * 900.);
        }
        if (stuff == StuffDenim) d.color *= 1. + grain(uv * 3.) * .16;
        if (stuff == StuffLeather) d.rough = .60;
        else d.sheen = stuff == StuffKnit ? .5 : .28;
    }
    return d;
}

vec4 person(vec3 v, vec3 n) {
    int number = surface - 200, stuff = number & 7;
    Dress d = dress(stuff, number / 8, n);
    n = d.normal;
    d.rough = bent(d.rough, bend(n)); // otherwise lips and seams would sparkle in lamplight
    float nv = towardsEye(n, v, .001), facing = dot(n, sunDirection), open = tint.a, shade = underCars(world);
    vec3 sun = sunColor * (max(facing, 0.) * (facing > 0. ? sunOn(world, n, .012) : 0.)), sky = skyOn(n) * open * shade, lamps = vec3(0), shine = vec3(0);
    addLamps(world, n, v, d.rough, 0., lamps, shine);
    vec3 ambient = d.color * sky, c = d.color * (sun + lamps) + ambient, r = reflect(-v, n);
    vec3 gloss = (sun * highlight(n, v, sunDirection, max(d.rough, .09)) + shine * .7) * .04 + sky * mirrored(vec3(.04), d.rough, nv);
    if (stuff == StuffSkin) {
        gloss *= mix(.65, .32, smoothstep(.01, .2, d.color.g));
        // subsurface scattering: skin still glows red just beyond the edge of a shadow
        vec3 seep = max(vec3((facing + .34) / 1.34, (facing + .13) / 1.13, (facing + .07) / 1.07), 0.) - max(facing, 0.);
        c += d.color * sunColor * seep * vec3(.42, .40, .40) * sunOn(world + sunDirection * .09, sunDirection, 0.);
        c += ambient * vec3(.55, .36, .30);
    } else if (stuff == StuffHair) {
        float along = dot(d.strand, normalize(v + sunDirection)), shifted = dot(d.strand, normalize(v + sunDirection + n * .35)), smooth_ = 1. - tint.r;
        float band = smooth_ * pow(sqrt(max(1. - along * along, 0.)), 90.) * .20, wide = smooth_ * pow(sqrt(max(1. - shifted * shifted, 0.)), 16.);
        float lit = smoothstep(-.1, .4, facing) * sunOn(world, n, .012) * open * open * open * open;
        gloss = gloss * .35 + sunColor * lit * (band * .35 + wide * .65 * (d.color + .002)) + ambient * .5;
    } else if (stuff != StuffEye && stuff != StuffGloss) gloss *= .55;
    float lean = 1. - nv;
    c += gloss + d.sheen * (d.color * .7 + .01) * lean * lean * lean * (sky + sun * .25) * open;
    float coat = (.06 + .94 * lean * lean * lean * lean) * d.coat;
    c = c * (1. - coat) + surroundings(world, r, .8) * open * coat + sun * highlight(n, v, sunDirection, .075) * .05 * d.coat;
    return vec4(c, luminance(ambient) / max(luminance(c), 1e-4));
}
#endif
