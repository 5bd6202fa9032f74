/*
 * Describes shaders that make a picture from coordinates, time and controls alone; none of them
 * samples a layer. As the source reads each control as a member of `params`, the names in
 * `controls`, `preview` and the WGSL text have to change together. Silk Folds, Poured Ink and
 * Orbit Rings scale by the shorter side of the picture, so their shapes aren't stretched by its
 * proportions, while Dot Swell takes its cell from the width. Colours carry premultiplied alpha: a
 * shape is faded by multiplying all four channels, and the sheen of Silk Folds blends towards the
 * alpha value as its white.
 */
import type { LibraryShader } from '../../records'
import { ownShader } from './own-shader'

/**
 * The lower limits of `size`, `columns`, `rings` and `dashes` keep divisors above zero, and the
 * loop in Silk Folds starts at 1 because it divides by its counter. In Orbit Rings, 7 rings and
 * radius 0.5 give 3.5, so ring 3 exactly at its middle, with 9 + 3 = 12 dashes; a whole number is
 * needed for the dashes to join where atan2 jumps. Radii beyond the last ring return transparent.
 * In Dot Swell, 32 columns on 1920 pixels make cells of 60, and `most` at 0.85 a radius of at most
 * 25.5, so a dot stays inside its cell.
 */
export const generators: readonly LibraryShader[] = [
  ownShader({
    id: 'silk-folds',
    name: 'Silk Folds',
    kind: 'generator',
    category: 'textures',
    description: 'Soft cloth that drifts in slow folds. A calm ground for titles.',
    controls: [
      { name: 'shade1', label: 'Folds', type: 'color', default: '#3a1c71' },
      { name: 'shade2', label: 'Ridges', type: 'color', default: '#ff9a76' },
      { name: 'size', type: 'number', min: 0.2, max: 4, default: 1 },
      { name: 'sheen', type: 'number', min: 0, max: 1, default: 0.35 },
      { name: 'direction', type: 'angle', default: 25 },
      { name: 'speed', type: 'number', min: 0, max: 4, default: 1 },
    ],
    preview: { shade1: '#27145e', shade2: '#ff8f70', sheen: 0.5 },
    source: `fn shade() -> vec4f {
  let centred = (fx.coord - 0.5 * fx.size) / min(fx.size.x, fx.size.y);
  let time = fx.time * params.speed * 0.3;
  var p = fx_rotate(centred, params.direction) * 2.2 / params.size;
  for (var i = 1; i < 5; i++) {
    let k = f32(i);
    p += vec2f(sin(p.y * 1.4 * k + time + k), cos(p.x * 1.1 * k - time)) * 0.5 / k;
  }
  let fold = 0.5 + 0.5 * sin(p.x * 2.4 + p.y * 1.2);
  let ridge = smoothstep(0.78, 1.0, fold) * params.sheen;
  let color = mix(params.shade1, params.shade2, fold);
  return vec4f(mix(color.rgb, vec3f(color.a), ridge), color.a);
}
`,
  }),
  ownShader({
    id: 'poured-ink',
    name: 'Poured Ink',
    kind: 'generator',
    category: 'textures',
    description: 'Three inks poured into one another, with fine veins where they meet.',
    controls: [
      { name: 'ink1', label: 'First ink', type: 'color', default: '#0b1d3a' },
      { name: 'ink2', label: 'Second ink', type: 'color', default: '#1e8a9e' },
      { name: 'ink3', label: 'Third ink', type: 'color', default: '#f4e7d0' },
      { name: 'size', type: 'number', min: 0.2, max: 4, default: 1 },
      { name: 'swirl', type: 'number', min: 0, max: 4, default: 1.6 },
      { name: 'speed', type: 'number', min: 0, max: 4, default: 0.6 },
    ],
    preview: {},
    source: `fn shade() -> vec4f {
  let p = fx.coord / min(fx.size.x, fx.size.y) * 2.5 / params.size;
  let drift = vec2f(fx.time * params.speed * 0.08, fx.time * params.speed * -0.05);
  let first = vec2f(fx_fbm(p + drift), fx_fbm(p + vec2f(5.2, 1.3) - drift));
  let second = vec2f(
    fx_fbm(p + params.swirl * first + vec2f(1.7, 9.2)),
    fx_fbm(p + params.swirl * first + vec2f(8.3, 2.8) + drift),
  );
  let flow = fx_fbm(p + params.swirl * second);
  let body = mix(params.ink1, params.ink2, smoothstep(0.3, 0.62, flow));
  let vein = (1.0 - smoothstep(0.0, 0.06, abs(second.x - 0.52))) * 0.55;
  return mix(body, params.ink3, clamp(smoothstep(0.52, 0.75, second.y) + vein, 0.0, 1.0));
}
`,
  }),
  ownShader({
    id: 'orbit-rings',
    name: 'Orbit Rings',
    kind: 'generator',
    category: 'shapes',
    description: 'Dashed rings that turn against each other on a clear ground.',
    controls: [
      { name: 'inner', label: 'Inner colour', type: 'color', default: '#ffd166' },
      { name: 'outer', label: 'Outer colour', type: 'color', default: '#ef476f' },
      { name: 'rings', type: 'int', min: 1, max: 16, default: 7 },
      { name: 'dashes', type: 'int', min: 1, max: 48, default: 9 },
      { name: 'thickness', type: 'number', min: 0.05, max: 1, default: 0.35 },
      { name: 'center', type: 'point', default: [0.5, 0.5] },
      { name: 'speed', type: 'number', min: -4, max: 4, default: 1 },
    ],
    preview: {},
    source: `fn shade() -> vec4f {
  let reach = 0.48 * min(fx.size.x, fx.size.y);
  let p = (fx.coord - params.center) / reach;
  let spacing = 1.0 / f32(params.rings);
  let radius = length(p);
  let ring = floor(radius / spacing);
  if (ring >= f32(params.rings)) { return vec4f(0.0); }
  let soft = 1.0 / reach;
  let across = abs(radius / spacing - ring - 0.5) * spacing;
  let band = smoothstep(-soft, soft, 0.5 * spacing * params.thickness - across);
  let turn = (fx_hash(vec2f(ring, 3.0)) - 0.5) * 2.0 * fx.time * params.speed;
  let count = f32(params.dashes) + ring;
  let along = fract((atan2(p.y, p.x) + turn) / 6.2831853 * count);
  let arc = 6.2831853 * max(radius, 0.001) / count;
  let dash = smoothstep(-soft, soft, (0.32 - abs(along - 0.5)) * arc);
  return mix(params.inner, params.outer, ring * spacing) * band * dash;
}
`,
  }),
  ownShader({
    id: 'dot-swell',
    name: 'Dot Swell',
    kind: 'generator',
    category: 'shapes',
    description: 'A field of dots that a wave passes through.',
    controls: [
      { name: 'ink', label: 'Colour', type: 'color', default: '#ffffff' },
      { name: 'columns', type: 'int', min: 4, max: 96, default: 32 },
      { name: 'least', label: 'Smallest dot', type: 'number', min: 0, max: 1, default: 0.08 },
      { name: 'most', label: 'Largest dot', type: 'number', min: 0, max: 1, default: 0.85 },
      { name: 'direction', type: 'angle', default: 30 },
      { name: 'speed', type: 'number', min: -4, max: 4, default: 1 },
    ],
    preview: { ink: '#7ae7c7' },
    source: `fn shade() -> vec4f {
  let cell = fx.size.x / f32(params.columns);
  let index = floor(fx.coord / cell);
  let place = (index + 0.5) / f32(params.columns);
  let path = fx_rotate(place, -params.direction);
  let bend = 0.12 * sin(path.y * 9.0 + fx.time * 0.7);
  let wave = 0.5 + 0.5 * sin((path.x + bend) * 12.0 - fx.time * params.speed * 2.0);
  let radius = 0.5 * cell * mix(params.least, params.most, wave * wave);
  let edge = fx_sdf_circle(fx.coord - (index + 0.5) * cell, radius);
  return params.ink * smoothstep(-0.75, 0.75, -edge);
}
`,
  }),
]
