// Meadow, rock, scree, sand and snow, chosen by slope and height. The tint gives the wide colour of the meadow.

Matter land(vec3 v, vec3 n) {
    Matter m = Matter(vec3(0), .95, 0., 0., .1, n, 1., vec3(0));
    vec2 q = groundAt;
    float away = length(world - eye), near = clamp(1.25 - away / 90., 0., 1.), low = 1. - max(dot(n, v), 0.);
#ifdef _SHADER_QUALITY_LOW
    near = 0.;
#endif
    low = low * low * low; // blades show their tips to a low eye and their roots to a high one
    vec4 wide = texture(detail, vec3(q * .01953125, TextureMeadow)), close = texture(detail, vec3(q * .30859375 + wide.gb * .05, TextureMeadow), SHARP);

    if (is(SurfaceField)) {
        // crops: rows along uv.y; far away only their mean colour is left
        float row = mix(.5 + .5 * cos(uv.x * 6.2832), .5, smoothstep(.25, .75, fwidth(uv.x)));
        vec3 soil = vec3(.135, .088, .052) * (.7 + .6 * close.r), crop = tint.rgb * (.62 + .76 * close.r);
        m.color = mix(soil, crop, clamp(tint.a * 2. - .5 + row * .9 - .3, 0., 1.)) * (.80 + .40 * wide.r) * (.86 + .28 * row) * (1. + .35 * low);
        return m;
    }

    vec3 grass = tint.rgb * MeadowTone * .333 * mix(1., .60 + .80 * close.r, .30 + .70 * near) * (.62 + .76 * wide.r) * (.88 + .32 * low);
    grass = mix(grass, grass * vec3(1.20, 1.02, .70), smoothstep(.50, .72, wide.a));

    // rock: layers that dip a little, broken by joints; projected from the side on which the wall faces
    bool facesX = abs(n.x) > abs(n.z);
    float side = facesX ? q.y : q.x;
    vec4 face = texture(detail, vec3(side * .01953125, world.y * .034 + side * .00390625, TextureRock)), chip = vec4(.5);
#ifndef _SHADER_QUALITY_LOW
    chip = texture(detail, vec3(vec2(world.y * .11, side * .109375) + face.r * .06, TextureRock), -.5);
#endif
    // from afar the same stones would repeat like cloth: there, much larger ones take over
    vec4 huge = texture(detail, vec3(side * .00390625 + world.y * .0011, world.y * .0058, TextureRock), -1.);
    face = mix(face, huge, smoothstep(120., 700., away) * .85);
    vec3 rock = mix(vec3(.128, .120, .112), vec3(.225, .188, .148), smoothstep(.30, .70, face.r * .7 + face.a * .3));
    rock *= mix(vec3(1), vec3(1.12, .96, .82), smoothstep(.5, .65, chip.a)) * (.42 + 1.16 * face.r) * (.68 + .64 * chip.r);
    float bare = smoothstep(.83, .70, n.y + (close.r - .5) * .16 + (face.r - .5) * .20), scree = smoothstep(.90, .82, n.y + (wide.r - .5) * .2);
#ifndef _SHADER_QUALITY_LOW
    float across = (face.g - .5) * 1.3 + (chip.b - .5) * .5 * near, up = (face.b - .5) * 1.3 + (chip.g - .5) * .5 * near;
    m.normal = normalize(n + vec3(facesX ? 0. : across, up, facesX ? across : 0.) * bare);
#endif

    m.color = mix(grass, vec3(.165, .140, .110) * (.45 + 1.1 * close.r), scree * .55);
    m.color = mix(m.color, rock, bare);
    // plants hold on to ledges
    m.color = mix(m.color, grass * .8, bare * smoothstep(.60, .72, wide.r * .5 + face.r * .5) * smoothstep(.25, .5, n.y) * .8);

    // the beach: dry sand, then a dark wet band
    float height = world.y - seaLevel, sand = smoothstep(2.6, 1.5, height + (wide.r - .5) * 1.6), tide = height + (wide.r - .5) * .35;
    m.color = mix(m.color, vec3(.47, .385, .265) * (.80 + .35 * close.r) * mix(.50, 1., smoothstep(.10, .55, tide)), sand * (1. - bare));
    m.rough = mix(.96, .42, sand * smoothstep(.45, .05, tide));
    m.color = mix(m.color, vec3(.80, .83, .88), smoothstep(330., 420., world.y + wide.r * 90.) * smoothstep(.55, .8, n.y));
    return m;
}
