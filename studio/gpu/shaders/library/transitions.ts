/*
 * Holds the transitions of the shader library as records that keep their WGSL as text. Each record
 * goes through ownShader(), which fills in the shared fields, so a record states only what is its
 * own. Each source defines transition(), which works out one pixel by weighing getFromColor()
 * against getToColor() as fx.progress grows. The sources read their controls as fields of params,
 * so renaming a control needs the same change in the WGSL beneath it.
 */
import type { LibraryShader } from '../../records'
import { ownShader } from './own-shader'

/**
 * The front overshoots the picture at both ends, so that for distances from 0 to 1 progress 0
 * shows only the last picture and progress 1 only the next. With an edge of 0.12, Ink Soak's runs
 * from -0.12 to 1.12; with a width of 0.35, Stone in Water's runs from -0.35 to 1.35, where its
 * wave has died down too. Ribbon Pull stretches time instead: at a stagger of 0.6, a ribbon that
 * waits 0.3 moves between progress 0.1875 and 0.8125. Colours are premultiplied, hence ink is
 * multiplied by alpha and lightened colour is clamped to it.
 */
export const transitions: readonly LibraryShader[] = [
  ownShader({
    id: 'ink-soak',
    name: 'Ink Soak',
    kind: 'transition',
    category: 'transitions',
    description: 'The next picture soaks through like ink through paper, dark at its edge.',
    controls: [
      { name: 'ink', type: 'color', default: '#10131c' },
      { name: 'start', type: 'point', default: [0.5, 0.5] },
      { name: 'size', label: 'Blot size', type: 'number', min: 0.2, max: 4, default: 1 },
      { name: 'edge', type: 'number', min: 0.01, max: 0.5, default: 0.12 },
    ],
    preview: {},
    source: `fn transition() -> vec4f {
  let p = fx.coord / min(fx.size.x, fx.size.y);
  let spread = length(fx.coord - params.start) / length(fx.size);
  let paper = fx_fbm(p * 5.0 / params.size);
  let soaked = 0.7 * spread + 0.3 * paper;
  let front = fx.progress * (1.0 + 2.0 * params.edge) - params.edge;
  let wet = 1.0 - smoothstep(front, front + params.edge, soaked);
  let shown = 1.0 - smoothstep(front - params.edge, front, soaked);
  let before = getFromColor(fx.uv);
  let stained = mix(before, params.ink * max(before.a, shown), wet);
  return mix(stained, getToColor(fx.uv), shown);
}
`,
  }),
  ownShader({
    id: 'ribbon-pull',
    name: 'Ribbon Pull',
    kind: 'transition',
    category: 'transitions',
    description: 'Ribbons of the next picture are pulled over the last one, one after another.',
    controls: [
      { name: 'ribbons', type: 'int', min: 2, max: 40, default: 9 },
      { name: 'direction', type: 'angle', default: 0 },
      { name: 'stagger', type: 'number', min: 0, max: 1, default: 0.6 },
      { name: 'shadow', type: 'number', min: 0, max: 1, default: 0.5 },
    ],
    preview: { direction: 20 },
    source: `fn transition() -> vec4f {
  let axis = vec2f(cos(params.direction), sin(params.direction));
  let extent = abs(axis.x) * fx.size.x + abs(axis.y) * fx.size.y;
  let width = abs(axis.y) * fx.size.x + abs(axis.x) * fx.size.y;
  let centred = fx.coord - 0.5 * fx.size;
  let along = dot(centred, axis) / extent + 0.5;
  let across = dot(centred, vec2f(-axis.y, axis.x)) / width + 0.5;
  let ribbon = clamp(floor(across * f32(params.ribbons)), 0.0, f32(params.ribbons) - 1.0);
  let wait = fx_hash(vec2f(ribbon, 11.0)) * params.stagger;
  let time = clamp((fx.progress * (1.0 + params.stagger) - wait), 0.0, 1.0);
  let front = time * time * (3.0 - 2.0 * time);
  let seen = select(along, 1.0 - along, ribbon % 2.0 == 1.0);
  if (seen < front) {
    let slide = axis * (1.0 - front) * 0.25 * extent * select(-1.0, 1.0, ribbon % 2.0 == 1.0);
    return getToColor(clamp((fx.coord - slide) / fx.size, vec2f(0.0), vec2f(1.0)));
  }
  let shade = params.shadow * (1.0 - smoothstep(0.0, 0.08, seen - front)) * step(0.001, front);
  let before = getFromColor(fx.uv);
  return vec4f(before.rgb * (1.0 - shade), before.a);
}
`,
  }),
  ownShader({
    id: 'stone-in-water',
    name: 'Stone in Water',
    kind: 'transition',
    category: 'transitions',
    description: 'A ring runs over the picture like a wave, and leaves the next one behind it.',
    controls: [
      { name: 'center', type: 'point', default: [0.5, 0.5] },
      { name: 'waves', type: 'int', min: 1, max: 12, default: 4 },
      { name: 'height', type: 'number', min: 0, max: 1, default: 0.4 },
    ],
    preview: {},
    source: `fn transition() -> vec4f {
  let fromCenter = fx.coord - params.center;
  let farthest = length(max(params.center, fx.size - params.center));
  let far = length(fromCenter) / farthest;
  let width = 0.35;
  let front = fx.progress * (1.0 + 2.0 * width) - width;
  let inWave = clamp(1.0 - abs(far - front) / width, 0.0, 1.0);
  let swing = sin((far - front) / width * 3.1415927 * f32(params.waves)) * inWave * inWave;
  let push = fromCenter / max(length(fromCenter), 1.0) * swing * params.height * 0.12 * farthest;
  let uv = clamp((fx.coord + push) / fx.size, vec2f(0.0), vec2f(1.0));
  let shown = 1.0 - smoothstep(front - 0.04, front + 0.04, far);
  let color = mix(getFromColor(uv), getToColor(uv), shown);
  let light = 1.0 + 0.35 * swing * params.height;
  return vec4f(clamp(color.rgb * light, vec3f(0.0), vec3f(color.a)), color.a);
}
`,
  }),
]
