/*
 * Describes shaders that redraw an existing layer, each as settings plus WGSL text. A control's
 * name is the link between the two: the source reads it as a member of `params`, and `preview`
 * sets values under the same name, so a rename has to reach all three places. The code starts in
 * `shade`, or, where `passes` are listed, in one function for each pass, and a later pass samples
 * an earlier one through `pass_` and its name. Colours are premultiplied by alpha, which is why
 * Silver Print divides by alpha before grading and returns early where it is zero.
 */
import type { LibraryShader } from '../../records'
import { ownShader } from './own-shader'

/**
 * Several constants depend on each other. Contour Echo measures sideways at half size, so reach 60
 * takes 30 steps; its second pass snaps to the centres of those rows (y 10.5 gives 11) and adds
 * the vertical part. Drift Blur divides by 25: the centre plus 12 samples each way. Paper Layers
 * weighs its shadow steps 1, 0.75, 0.5 and 0.25, hence the 2.5, and caps tone at 0.999 so that
 * white stays on sheet 4 of 0 to 4; at least two sheets keep its divisor above zero. Glass Pebbles
 * searches the neighbouring cells too, as the nearest stone may lie there.
 */
export const effects: readonly LibraryShader[] = [
  ownShader({
    id: 'contour-echo',
    name: 'Contour Echo',
    kind: 'effect',
    category: 'shape_effects',
    description:
      'Lines that ripple outwards from the outline of a layer. Made for shapes, titles and cut-outs.',
    controls: [
      { name: 'ink', label: 'Colour', type: 'color', default: '#5ee7df' },
      { name: 'reach', type: 'number', min: 1, max: 200, default: 60, unit: 'px' },
      { name: 'lines', type: 'int', min: 1, max: 12, default: 4 },
      { name: 'speed', type: 'number', min: -4, max: 4, default: 1 },
    ],
    passes: [
      { name: 'across', kind: 'fragment', scale: 0.5 },
      { name: 'echo', kind: 'fragment' },
    ],
    preview: { reach: 48 },
    source: `fn across() -> vec4f {
  let reach = 0.5 * params.reach;
  for (var i = 0.0; i < reach; i += 1.0) {
    let side = vec2f(i, 0.0);
    if (max(sourceAt(fx.coord - side).a, sourceAt(fx.coord + side).a) > 0.5) {
      return vec4f(i / reach, 0.0, 0.0, 1.0);
    }
  }
  return vec4f(1.0);
}
fn echo() -> vec4f {
  let layer = source(fx.uv);
  var far = 1.0;
  let row = 2.0 * floor(0.5 * fx.coord.y) + 1.0;
  for (var i = -params.reach; i <= params.reach; i += 2.0) {
    let y = row + 2.0 * round(0.5 * i);
    let beside = pass_across(vec2f(fx.coord.x, y) / fx.size).r;
    far = min(far, length(vec2f(beside, (y - fx.coord.y) / params.reach)));
  }
  let wave = fract(far * f32(params.lines) - fx.time * params.speed * 0.5);
  let line = smoothstep(0.0, 0.3, 0.5 - abs(wave - 0.5)) * (1.0 - far);
  return layer + params.ink * line * (1.0 - layer.a);
}
`,
  }),
  ownShader({
    id: 'silver-print',
    name: 'Silver Print',
    kind: 'effect',
    category: 'adjustments',
    description: 'Keeps the silver in the print: deep contrast, pale colour and a tint in the lights.',
    controls: [
      { name: 'amount', type: 'number', min: 0, max: 1, default: 0.7 },
      { name: 'tint', type: 'color', default: '#fff1d6' },
      { name: 'lift', label: 'Lifted blacks', type: 'number', min: 0, max: 0.3, default: 0.04 },
    ],
    preview: { amount: 0.9 },
    source: `fn shade() -> vec4f {
  let layer = source(fx.uv);
  if (layer.a <= 0.0) { return layer; }
  let color = layer.rgb / layer.a;
  let silver = fx_luma(color);
  let dark = 2.0 * color * silver;
  let light = 1.0 - 2.0 * (1.0 - color) * (1.0 - silver);
  let printed = mix(dark, light, smoothstep(0.35, 0.65, silver)) * mix(vec3f(1.0), params.tint.rgb, silver);
  let graded = mix(color, mix(printed, vec3f(silver), 0.25), params.amount);
  return vec4f(clamp(params.lift + graded * (1.0 - params.lift), vec3f(0.0), vec3f(1.0)) * layer.a, layer.a);
}
`,
  }),
  ownShader({
    id: 'low-sun',
    name: 'Low Sun',
    kind: 'effect',
    category: 'adjustments',
    description: 'Warm haze from a light beside the picture, and cool shadows away from it.',
    controls: [
      { name: 'sun', type: 'point', default: [0.85, 0.15] },
      { name: 'warmth', type: 'color', default: '#ffb35c' },
      { name: 'shadows', type: 'color', default: '#2b3f73' },
      { name: 'haze', type: 'number', min: 0, max: 1, default: 0.55 },
      { name: 'reach', type: 'number', min: 0.1, max: 2, default: 0.9 },
    ],
    preview: { haze: 0.7 },
    source: `fn shade() -> vec4f {
  let layer = source(fx.uv);
  let far = length(fx.coord - params.sun) / (params.reach * max(fx.size.x, fx.size.y));
  let light = exp(-3.0 * far * far) * params.haze;
  let shadow = (1.0 - exp(-far)) * 0.45 * params.haze;
  let cooled = layer.rgb * mix(vec3f(1.0), params.shadows.rgb + 0.35, shadow);
  let warmed = mix(cooled, params.warmth.rgb * layer.a, 0.6 * light);
  let lit = layer.a - (layer.a - warmed) * (1.0 - 0.5 * params.warmth.rgb * light);
  return vec4f(clamp(lit, vec3f(0.0), vec3f(layer.a)), layer.a);
}
`,
  }),
  ownShader({
    id: 'drift-blur',
    name: 'Drift Blur',
    kind: 'effect',
    category: 'blurs',
    description: 'Smears the picture along winding currents, like wet paint.',
    controls: [
      { name: 'strength', type: 'number', min: 0, max: 200, default: 40, unit: 'px' },
      { name: 'size', label: 'Current size', type: 'number', min: 0.1, max: 4, default: 1 },
      { name: 'speed', type: 'number', min: 0, max: 4, default: 0.4 },
    ],
    preview: { strength: 36 },
    source: `fn current(px: vec2f) -> vec2f {
  let p = px / min(fx.size.x, fx.size.y) * 3.0 / params.size;
  let angle = 12.566371 * fx_noise(p + vec2f(0.0, fx.time * params.speed * 0.3));
  return vec2f(cos(angle), sin(angle));
}
fn shade() -> vec4f {
  let stride = params.strength / 12.0;
  var sum = source(fx.uv);
  var ahead = fx.coord;
  var behind = fx.coord;
  for (var i = 0; i < 12; i++) {
    ahead += current(ahead) * stride;
    behind -= current(behind) * stride;
    sum += sourceAt(ahead) + sourceAt(behind);
  }
  return sum / 25.0;
}
`,
  }),
  ownShader({
    id: 'focus-band',
    name: 'Focus Band',
    kind: 'effect',
    category: 'blurs',
    description: 'Sharp along a line and soft away from it, which makes streets look like models.',
    controls: [
      { name: 'center', type: 'point', default: [0.5, 0.55] },
      { name: 'direction', type: 'angle', default: 0 },
      { name: 'band', label: 'Sharp band', type: 'number', min: 0, max: 1, default: 0.15 },
      { name: 'strength', type: 'number', min: 0, max: 100, default: 18, unit: 'px' },
    ],
    preview: { strength: 26 },
    source: `fn shade() -> vec4f {
  let away = abs(fx_rotate(fx.coord - params.center, -params.direction).y) / fx.size.y;
  let radius = params.strength * smoothstep(0.5 * params.band, 0.5 * params.band + 0.35, away);
  if (radius < 0.5) { return source(fx.uv); }
  var sum = vec4f(0.0);
  let turn = 6.2831853 * fx_hash(fx.coord);
  for (var i = 0; i < 32; i++) {
    let angle = f32(i) * 2.3999632 + turn;
    sum += sourceAt(fx.coord + vec2f(cos(angle), sin(angle)) * radius * sqrt((f32(i) + 0.5) / 32.0));
  }
  return sum / 32.0;
}
`,
  }),
  ownShader({
    id: 'engraving',
    name: 'Engraving',
    kind: 'effect',
    category: 'stylize',
    description: 'Cuts the picture in swelling lines, as on a banknote.',
    controls: [
      { name: 'ink', type: 'color', default: '#14213d' },
      { name: 'paper', type: 'color', default: '#f6efe0' },
      { name: 'spacing', type: 'number', min: 2, max: 40, default: 7, unit: 'px' },
      { name: 'direction', type: 'angle', default: 35 },
      { name: 'relief', type: 'number', min: 0, max: 4, default: 1.2 },
    ],
    preview: { spacing: 6 },
    source: `fn shade() -> vec4f {
  let layer = source(fx.uv);
  let tone = fx_luma(layer.rgb) + 1.0 - layer.a;
  let across = fx_rotate(fx.coord, -params.direction).y / params.spacing + tone * params.relief;
  let first = abs(fract(across) - 0.5) * 2.0;
  let hatched = fx_rotate(fx.coord, 1.0471976 - params.direction).y / params.spacing;
  let second = abs(fract(hatched) - 0.5) * 2.0;
  let soft = 1.5 / params.spacing;
  let line = smoothstep(-soft, soft, 1.0 - tone * 1.15 - first);
  let hatch = smoothstep(-soft, soft, 0.55 - tone * 1.6 - second);
  return mix(params.paper, params.ink, max(line, hatch)) * layer.a;
}
`,
  }),
  ownShader({
    id: 'paper-layers',
    name: 'Paper Layers',
    kind: 'effect',
    category: 'stylize',
    description: 'Stacks the picture from sheets of coloured paper that throw shadows on each other.',
    controls: [
      { name: 'sheets', type: 'int', min: 2, max: 10, default: 5 },
      { name: 'low', label: 'Lowest sheet', type: 'color', default: '#1b2a49' },
      { name: 'high', label: 'Highest sheet', type: 'color', default: '#ffdcb0' },
      { name: 'shadow', type: 'number', min: 0, max: 1, default: 0.6 },
      { name: 'depth', type: 'number', min: 1, max: 60, default: 14, unit: 'px' },
    ],
    preview: {},
    source: `fn height(px: vec2f) -> f32 {
  var tone = 0.0;
  for (var i = 0; i < 5; i++) {
    let angle = f32(i) * 1.2566371;
    tone += fx_luma(sourceAt(px + vec2f(cos(angle), sin(angle)) * 2.0 * fx.scale).rgb);
  }
  return floor(min(tone / 5.0, 0.999) * f32(params.sheets));
}
fn shade() -> vec4f {
  let sheet = height(fx.coord);
  var cover = 0.0;
  for (var i = 1; i <= 4; i++) {
    let above = height(fx.coord - vec2f(0.6, 0.8) * params.depth * f32(i) / 4.0);
    cover += step(sheet + 0.5, above) * (1.25 - f32(i) * 0.25) / 2.5;
  }
  let grain = 0.97 + 0.03 * fx_noise(fx.coord / (1.5 * fx.scale));
  let color = mix(params.low, params.high, sheet / (f32(params.sheets) - 1.0));
  return vec4f(color.rgb * grain * (1.0 - 0.7 * params.shadow * cover), color.a) * source(fx.uv).a;
}
`,
  }),
  ownShader({
    id: 'summer-road',
    name: 'Summer Road',
    kind: 'effect',
    category: 'distortions',
    description: 'Hot air that rises and makes the picture tremble, strongest at the bottom.',
    controls: [
      { name: 'strength', type: 'number', min: 0, max: 60, default: 8, unit: 'px' },
      { name: 'size', type: 'number', min: 0.1, max: 4, default: 1 },
      { name: 'horizon', type: 'number', min: 0, max: 1, default: 0.35 },
      { name: 'speed', type: 'number', min: 0, max: 4, default: 1 },
    ],
    preview: { strength: 16 },
    source: `fn shade() -> vec4f {
  let p = fx.coord / min(fx.size.x, fx.size.y) * vec2f(9.0, 18.0) / params.size;
  let rise = vec2f(0.0, fx.time * params.speed * 2.5);
  let air = vec2f(fx_noise(p + rise), fx_noise(p * 1.7 + rise * 1.3 + vec2f(31.0, 7.0))) - 0.5;
  let heat = smoothstep(params.horizon - 0.15, 1.0, fx.uv.y);
  return sourceAt(fx.coord + air * vec2f(2.0, 0.8) * params.strength * heat);
}
`,
  }),
  ownShader({
    id: 'glass-pebbles',
    name: 'Glass Pebbles',
    kind: 'effect',
    category: 'distortions',
    description: 'Shows the picture through a bed of rounded glass stones.',
    controls: [
      { name: 'columns', type: 'int', min: 3, max: 80, default: 18 },
      { name: 'bend', type: 'number', min: 0, max: 2, default: 0.8 },
      { name: 'gloss', type: 'number', min: 0, max: 1, default: 0.35 },
      { name: 'speed', type: 'number', min: 0, max: 4, default: 0 },
    ],
    preview: { columns: 14 },
    source: `fn shade() -> vec4f {
  let cell = fx.size.x / f32(params.columns);
  let p = fx.coord / cell;
  var nearest = 8.0;
  var second = 8.0;
  var toStone = vec2f(0.0);
  for (var y = -1; y <= 1; y++) {
    for (var x = -1; x <= 1; x++) {
      let index = floor(p) + vec2f(f32(x), f32(y));
      let phase = 6.2831853 * vec2f(fx_hash(index), fx_hash(index + vec2f(57.0, 113.0)));
      let stone = index + 0.5 + 0.38 * sin(phase + fx.time * params.speed);
      let away = length(stone - p);
      if (away < nearest) {
        second = nearest;
        nearest = away;
        toStone = stone - p;
      } else {
        second = min(second, away);
      }
    }
  }
  let dome = smoothstep(0.0, 0.45, second - nearest);
  let seen = sourceAt(fx.coord + toStone * cell * params.bend * (1.0 - 0.6 * dome));
  let glint = (1.0 - smoothstep(0.0, 0.16, length(toStone - vec2f(0.14, 0.16)))) * params.gloss;
  let color = seen.rgb * mix(0.55, 1.0, dome);
  return vec4f(mix(color, vec3f(seen.a), glint), seen.a);
}
`,
  }),
]
