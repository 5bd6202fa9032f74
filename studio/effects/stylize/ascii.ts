/*
 * Redraws a picture as a grid of cells, each filled with a glyph from an atlas texture or with a
 * shape computed in the shader. The string from glyphsOf decides between the two: it feeds the
 * atlas, its cache key and the glyph count, and when it is empty the shader draws shapes instead.
 * For each pixel the shader averages the colour of its cell, turns that into a level from 0 to 1,
 * looks up how much the glyph or shape covers the pixel, and lays the result over the original and
 * the background. The packed uniforms, the Text struct and uniformSize describe the same 96 bytes
 * and have to change together.
 */
import type { RgbaUnit } from '@/base/color'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { ensureAsciiMonospaceFontLoaded, isAsciiMonospaceFontReady } from '@/text/fonts/ascii-face'
import { finiteOr, hexColorToRgba } from '../packing'
import { booleanParam, colorParam, numberParam, pixelParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'
import { ASCII_GLYPH_CELL_PX, buildAsciiGlyphAtlas, GLYPH_FONT_PX } from './glyph-atlas'
import { asciiShapeSetIndex, patternIndex, resolveAsciiGlyphs } from './patterns'

/**
 * Fallback for textColor, equal to its default #ffffff.
 */
const WHITE: RgbaUnit = [1, 1, 1, 1]
/**
 * Fallback for bgColor, the same colour as its default #0a0a0f: hexadecimal 0a is 10 and 0f is 15.
 */
const NIGHT: RgbaUnit = [10 / 255, 10 / 255, 15 / 255, 1]

/** Draws the picture as characters or small shapes, each as dense as its cell is bright. */
export const ascii: GpuEffectDefinition = {
  id: 'gpu-ascii',
  name: 'ASCII',
  category: 'stylize',
  params: {
    charSet: selectParam('Character Set', [
      ['ascii', 'ASCII Ramp'],
      ['dense', 'Dense'],
      ['binary', 'Binary'],
      ['symbols', 'Symbols'],
      ['custom', 'Custom'],
      ['standard', 'Standard (shapes)'],
      ['simple', 'Simple (shapes)'],
      ['blocks', 'Blocks (shapes)'],
      ['dots', 'Dots (shapes)'],
      ['minimal', 'Minimal (shapes)'],
    ]),
    customChars: {
      type: 'text',
      label: 'Custom Characters',
      default: 'QUOBRIX 01',
      visibleWhen: ({ charSet }) => charSet === 'custom',
    },
    font: {
      ...selectParam('Font (Monospace is bundled)', [
        ['monospace', 'Monospace'],
        ['courier', 'Courier'],
        ['consolas', 'Consolas'],
        ['lucida', 'Lucida Console'],
      ]),
      // Shapes are computed from distances and use no font, so the choice would do nothing for
      // them.
      visibleWhen: (values) => glyphsOf(values) !== '',
    },
    fontSize: pixelParam('Font Size', 8, 4, 24),
    letterSpacing: numberParam('Letter Spacing', 0, -2, 5, 0.1),
    lineHeight: numberParam('Line Height', 1, 0.5, 2, 0.1),
    matchSourceColor: booleanParam('Match Source Color', true),
    textColor: {
      ...colorParam('Text Color', '#ffffff'),
      // When the source colour is matched, the shader replaces this colour altogether, its alpha
      // included.
      actsWhen: ({ matchSourceColor }) => matchSourceColor !== true,
    },
    bgColor: {
      ...colorParam('Background', '#0a0a0f'),
      // A transparent background gets alpha 0 in the shader, whatever its colour. Otherwise its
      // alpha is multiplied by that of the source pixel, so the background does not spill into
      // transparent parts of the picture.
      visibleWhen: ({ transparentBg }) => transparentBg !== true,
    },
    transparentBg: booleanParam('Transparent Background', false),
    edgeDetect: booleanParam('Edge Detection', false),
    colorSaturation: {
      ...numberParam('Saturation', 100, 0, 200),
      // The shader reads saturation only while it tints glyphs from their cell. It first lifts the
      // tint, so a grey of 0.5 becomes 0.5 to the power 0.3, about 0.81. Then 0 gives grey, 100
      // keeps the lifted tint, and 200 goes as far again beyond it, cut to the range 0 to 1.
      actsWhen: ({ matchSourceColor }) => matchSourceColor === true,
    },
    asciiOpacity: numberParam('ASCII Opacity', 100, 0, 100),
    originalOpacity: numberParam('Original Opacity', 0, 0, 100),
    contrast: numberParam('Contrast', 100, 50, 200),
    brightness: numberParam('Brightness', 0, -100, 100),
    invert: booleanParam('Invert', false),
  },
  entryPoint: 'asciiFragment',
  uniformSize: 96,
  dataTexture: {
    dimension: '2d',
    // Names everything that the atlas depends on. Font size, spacing and colours are left out
    // because the shader applies them, so changing them needs no new atlas.
    key(values) {
      const glyphs = glyphsOf(values)
      if (glyphs === '') return ''
      // Readiness is part of the key because the same glyphs and font give a blank atlas before
      // the face has loaded and a drawn one after. The last part turning from 0 to 1 is what tells
      // the two apart.
      return [glyphs, fontOf(values), isFontReady(values) ? 1 : 0].join('|')
    },
    build(values) {
      const glyphs = glyphsOf(values)
      // The shader declares glyphAtlas even when it draws shapes, so one RGBA texel of 4 bytes
      // fills the binding.
      if (glyphs === '') return { width: 1, height: 1, depth: 1, data: new Uint8Array(4) }
      // Glyphs must lie side by side in string order, as the shader finds glyph n at n + 0.5 cells
      // along the atlas. It picks n from the level: of 10 glyphs, level 1 takes glyph 0, level 0.5
      // takes floor(0.5 * 9 + 0.5) = 5, and level 0 takes glyph 9.
      const atlas = buildAsciiGlyphAtlas(glyphs, fontOf(values))
      // Until the bundled face is there, the atlas keeps its size but holds only zeros. Every
      // glyph then covers nothing, and just the background and the original show, instead of
      // letters in some other font.
      return isFontReady(values) ? atlas : { ...atlas, data: new Uint8Array(atlas.data.length) }
    },
  },
  // The order is that of the Text struct: 16 numbers fill 64 bytes, which puts the two colours on
  // the 16-byte boundaries that vec4f needs, and 24 floats make 96 bytes. Percentages become
  // factors and brightness a fraction of 255. With contrast 150 and brightness -51, a level of 0.7
  // becomes 0.2 * 1.5 + 0.5 - 0.2 = 0.6. Spreading the glyph string counts whole code points, so a
  // character made of two UTF-16 units counts once.
  packUniforms: (values, width, height) =>
    new Float32Array([
      finiteOr(values.fontSize, 8),
      finiteOr(values.letterSpacing, 0),
      finiteOr(values.lineHeight, 1),
      patternIndex(asciiShapeSetIndex, values.charSet, 'standard'),
      values.matchSourceColor === false ? 0 : 1,
      values.invert === true ? 1 : 0,
      finiteOr(values.asciiOpacity, 100) / 100,
      finiteOr(values.originalOpacity, 0) / 100,
      finiteOr(values.contrast, 100) / 100,
      finiteOr(values.brightness, 0) / 255,
      finiteOr(values.colorSaturation, 100) / 100,
      width,
      height,
      values.transparentBg === true ? 1 : 0,
      values.edgeDetect === true ? 1 : 0,
      [...glyphsOf(values)].length,
      ...hexColorToRgba(values.textColor, WHITE),
      ...hexColorToRgba(values.bgColor, NIGHT),
    ]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Text {
  fontSize: f32, letterSpacing: f32, lineHeight: f32, shapeSet: f32,
  matchesSource: f32, invert: f32, opacity: f32, originalOpacity: f32,
  contrast: f32, brightness: f32, saturation: f32, width: f32,
  height: f32, hasNoBackground: f32, findsEdges: f32, glyphCount: f32,
  color: vec4f, background: vec4f,
}
@group(0) @binding(2) var<uniform> text: Text;
@group(0) @binding(3) var glyphAtlas: texture_2d<f32>;

/** Of a monospace letter, in font sizes. */
const LETTER_WIDTH = 0.6;
/** Letter spacing counts pixels at this size, so that it grows with the letters. */
const SPACING_FONT_SIZE = 8.0;

/** In pixels of the atlas, without what the next glyph would bleed in. */
const HALF_GLYPH = ${ASCII_GLYPH_CELL_PX / 2 - 0.5};
/** Thin strokes of small letters would fade into the background. */
const BOLDNESS = 1.6;
/** Brightness shows in how dense the glyphs are, so their colours only carry some of it. */
const TINT_LIFT = 0.3;

fn cellSize() -> vec2f {
  let spacing = text.letterSpacing / SPACING_FONT_SIZE;
  let width = select(1.0, LETTER_WIDTH, text.glyphCount > 0.5) + spacing;
  return max(text.fontSize * vec2f(width, text.lineHeight), vec2f(1));
}

/** The premultiplied average of a cell. */
fn cellColor(cell: vec2f, size: vec2f) -> vec4f {
  var sum = vec4f(0);
  for (var tap = 0; tap < 9; tap++) {
    let place = (cell + (vec2f(f32(tap % 3), f32(tap / 3)) + 0.5) / 3.0) * size;
    let color = inputAt(place / vec2f(text.width, text.height));
    sum += vec4f(color.rgb * color.a, color.a);
  }
  return sum / 9.0;
}

fn cellLevel(cell: vec2f, size: vec2f) -> f32 {
  return luminance(cellColor(cell, size).rgb);
}

fn cellEdge(cell: vec2f, size: vec2f) -> f32 {
  let across = cellLevel(cell + vec2f(1, 0), size) - cellLevel(cell - vec2f(1, 0), size);
  let down = cellLevel(cell + vec2f(0, 1), size) - cellLevel(cell - vec2f(0, 1), size);
  return clamp(length(vec2f(across, down)) * 2.0, 0.0, 1.0);
}

/** The sets run from the densest glyph to the lightest. */
fn glyphCover(level: f32, fromCenter: vec2f) -> f32 {
  let last = text.glyphCount - 1.0;
  let glyph = floor((1.0 - level) * last + 0.5);
  let texelsPerPixel = ${GLYPH_FONT_PX}.0 / text.fontSize;
  // Letters of a small preview would lose thin strokes between two taps.
  let taps = clamp(i32(ceil(texelsPerPixel / 2.0)), 2, 8);
  var cover = 0.0;
  for (var tap = 0; tap < taps * taps; tap++) {
    let corner = (vec2f(f32(tap % taps), f32(tap / taps)) + 0.5) / f32(taps) - 0.5;
    let place = (fromCenter + corner) * texelsPerPixel;
    let inside = clamp(place, vec2f(-HALF_GLYPH), vec2f(HALF_GLYPH));
    if (any(place != inside)) { continue; }
    let texel = place + (vec2f(glyph, 0) + 0.5) * ${ASCII_GLYPH_CELL_PX}.0;
    cover += textureSampleLevel(glyphAtlas, inputSampler, texel / vec2f(textureDimensions(glyphAtlas)), 0.0).r;
  }
  return min(cover / f32(taps * taps) * BOLDNESS, 1.0);
}

/** Inside a shape the distance is negative; all lengths are in font sizes. */
fn shapeCover(level: f32, fromCenter: vec2f) -> f32 {
  let place = fromCenter / text.fontSize;
  let square = max(abs(place.x), abs(place.y));
  let plus = max(min(abs(place.x), abs(place.y)) - 0.08, square - 0.4);
  let dash = max(abs(place.y) - 0.08, abs(place.x) - 0.36);
  let slash = max(abs(place.x + place.y) * 0.7071 - 0.07, square - 0.4);
  let backslash = max(abs(place.x - place.y) * 0.7071 - 0.07, square - 0.4);
  let dot = length(place) - 0.12;
  var distance = 1.0;
  switch i32(text.shapeSet + 0.5) {
    case 1: {
      if (level > 0.7) { distance = plus; }
      else if (level > 0.4) { distance = dash; }
      else if (level > 0.12) { distance = dot; }
    }
    case 2: { distance = square - 0.5 * ceil(level * 4.0 - 0.3) / 4.0; }
    case 3: { distance = length(place) - 0.52 * sqrt(level); }
    case 4: {
      if (level > 0.55) { distance = slash; }
      else if (level > 0.2) { distance = dot; }
    }
    default: {
      if (level > 0.85) { distance = square - 0.44; }
      else if (level > 0.7) { distance = min(min(plus, slash), backslash); }
      else if (level > 0.55) { distance = min(slash, backslash); }
      else if (level > 0.4) { distance = plus; }
      else if (level > 0.25) { distance = dash; }
      else if (level > 0.1) { distance = dot; }
    }
  }
  return clamp(0.5 - distance * text.fontSize, 0.0, 1.0);
}

fn over(front: vec4f, back: vec4f) -> vec4f {
  return front + back * (1.0 - front.a);
}

fn premultiplied(color: vec4f) -> vec4f {
  return vec4f(color.rgb * color.a, color.a);
}

@fragment fn asciiFragment(input: VertexOutput) -> @location(0) vec4f {
  let source = inputAt(input.uv);
  let size = cellSize();
  let position = input.uv * vec2f(text.width, text.height);
  let cell = floor(position / size);
  let average = cellColor(cell, size);
  let cellTint = average.rgb / max(average.a, 0.0001);

  var level = luminance(cellTint);
  if (text.findsEdges > 0.5) { level = cellEdge(cell, size); }
  level = clamp((level - 0.5) * text.contrast + 0.5 + text.brightness, 0.0, 1.0);
  level = select(level, 1.0 - level, text.invert > 0.5);

  let fromCenter = position - (cell + 0.5) * size;
  var cover = 0.0;
  if (text.glyphCount > 0.5) { cover = glyphCover(level, fromCenter); }
  else { cover = shapeCover(level, fromCenter); }

  var color = text.color;
  if (text.matchesSource > 0.5) {
    let strongest = max(cellTint.r, max(cellTint.g, cellTint.b));
    let lit = cellTint * pow(max(strongest, 0.0001), TINT_LIFT - 1.0);
    let saturated = mix(vec3f(luminance(lit)), lit, text.saturation);
    color = vec4f(clamp(saturated, vec3f(0), vec3f(1)), 1);
  }
  color.a *= cover * text.opacity * average.a;
  var background = text.background;
  background.a *= select(source.a, 0.0, text.hasNoBackground > 0.5);
  let original = vec4f(source.rgb, source.a * text.originalOpacity);

  let result = over(premultiplied(color), over(premultiplied(original), premultiplied(background)));
  return vec4f(result.rgb / max(result.a, 0.0001), result.a);
}
`,
}

/** Empty where the cells hold shapes. */
function glyphsOf({ charSet, customChars }: EffectValues): string {
  // The fallbacks repeat the parameter defaults, so values saved without these keys draw the same
  // as fresh ones. A set without glyphs comes back as null or undefined and turns into the empty
  // string that callers test for.
  return resolveAsciiGlyphs(String(charSet ?? 'ascii'), String(customChars ?? 'QUOBRIX 01')) ?? ''
}

function fontOf({ font }: EffectValues): string {
  // A missing font counts as the bundled one, so it also waits for that face in isFontReady.
  return String(font ?? 'monospace')
}

/** Asking for the shipped face starts to load it. */
function isFontReady(values: EffectValues): boolean {
  // Only the bundled face is loaded from here; the other choices count as ready at once.
  if (fontOf(values) !== 'monospace') return true
  // Nobody waits for the promise, since key and build have to answer at once.
  void ensureAsciiMonospaceFontLoaded()
  // Usually still false right after the first request. Nothing here asks for a redraw, so the
  // letters appear when the key is next computed after loading.
  return isAsciiMonospaceFontReady()
}
