/*
 * Imports shader sources in three dialects and checks the pixels they produce, along with the
 * controls, warnings and issues that the import reports. drawImported takes a request the whole
 * way: check it, register the resulting definition, run it over a test picture and return a reader
 * for pixels. The tests for refusals and endless loops stop at the import and draw nothing through
 * the pipeline.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { EffectValues } from '@/document/records'
import { EffectsPipeline } from '@/effects/pipeline'
import { readPixels, TEST_SIZE, testCanvas } from '@/gpu/pixels-fixture'
import { getCustomShader, syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { checkShaderImport, importShaderSource } from '@/gpu/shaders/import/import-shader'
import type { ShaderImportRequest } from '@/gpu/shaders/import/records'

let pipeline: EffectsPipeline

beforeAll(async () => {
  pipeline = (await EffectsPipeline.create())!
})

// The registered shaders live outside this test, so the list is emptied before the shared pipeline
// goes.
afterAll(() => {
  syncCustomShaders([])
  pipeline.destroy()
})

/** Red above, green below, and what the imported shader makes of it. */
async function drawImported(request: Omit<ShaderImportRequest, 'canvas'>, params: EffectValues = {}) {
  const { outcome, probe } = await checkShaderImport({ ...request, canvas: TEST_SIZE })
  // Checked before `ok`, so that a failing import shows its issues in the test output. The throw
  // below only narrows the type.
  expect(outcome.issues).toEqual([])
  expect(probe).toMatchObject({ state: 'ready' })
  if (!outcome.ok) throw new Error()
  const { definition } = outcome
  // Registration has to come before drawing, because the effect refers to the shader by nothing
  // but its id.
  syncCustomShaders([definition])
  // The two bands make a picture of 64 by 36. Row 4 is red and row 30 green, so a result that is
  // upside down shows at once.
  const source = testCanvas((context) => {
    context.fillStyle = '#ff0000'
    context.fillRect(0, 0, 64, 18)
    context.fillStyle = '#00ff00'
    context.fillRect(0, 18, 64, 18)
  })
  const effect = { id: 'use', type: `shader-${definition.id}`, name: '', enabled: true, params } as const
  const drawn = pipeline.applyEffectsToCanvas(source, [{ ...effect, timeSeconds: 0 }])!
  return { definition, outcome, pixel: readPixels(drawn) }
}

it('draws a Shadertoy pass upright, with its picture and its own functions', async () => {
  const { pixel, definition, outcome } = await drawImported({
    dialect: 'shadertoy',
    kind: 'effect',
    source: `// Created by Ada Example
#define PIXEL(uv) texture(iChannel0, uv)
const float buffer = 1.0;
struct Span { float from; };
vec4 read(sampler2D from, vec2 uv) { return texture2D(from, uv) * buffer; }
void mainImage(out vec4 fragColor, in vec2 fragCoord) {
  vec2 uv = fragCoord / iResolution.xy;
  Span self = Span(0.0);
  float mix = self.from;
  for (int i = 0; i < 4; i++) mix += 0.25;
  fragColor = uv.x < 0.5 ? read(iChannel0, uv) : PIXEL(uv);
  fragColor.b = uv.y > 0.5 ? mix : 0.0;
}`,
  })
  // Column 5 goes through `read` and column 60 through the macro, so both ways to sample are
  // covered. The loop adds 0.25 four times, which makes blue full where uv.y is above 0.5. That is
  // the upper half, as y counts upwards in the shader.
  for (const x of [5, 60]) {
    expect(pixel(x, 4)).toEqual([255, 0, 255, 255])
    expect(pixel(x, 30)).toEqual([0, 255, 0, 255])
  }
  const { name, params } = getCustomShader(definition.id)!
  // The request gives no name and the source declares no controls, hence the stand-by name and the
  // empty parameters.
  expect([name, params]).toEqual(['Imported shader', {}])
  expect(definition.origin).toMatchObject({ author: 'Ada Example', dialect: 'shadertoy' })
  expect(outcome.ok && outcome.report.warnings).toMatchObject([{ code: 'license_noncommercial' }])
})

it('turns the inputs of an ISF header into controls', async () => {
  // The last two conditions before the output blank the pixel if the zero alpha of `none` gets
  // lost or the image size does not agree with the render size. The colours expected below
  // therefore cover them as well.
  const request = {
    dialect: 'isf',
    source: `/*{
  "DESCRIPTION": "Tints the layer", "CREDIT": "by Ada Example",
  "INPUTS": [
    { "NAME": "inputImage", "TYPE": "image" },
    { "NAME": "_Amount", "TYPE": "float", "MIN": 0, "MAX": 2, "DEFAULT": 1 },
    { "NAME": "tint", "TYPE": "color", "DEFAULT": [0, 0, 1, 1] },
    { "NAME": "none", "TYPE": "color", "DEFAULT": [1, 0, 0, 0] },
    { "NAME": "mode", "TYPE": "long", "VALUES": [4, 8], "LABELS": ["Off", "On"], "DEFAULT": 8 },
    { "NAME": "center", "TYPE": "point2D", "DEFAULT": [0.25, 0.25] }
  ]
}*/
void main() {
  vec4 color = IMG_THIS_PIXEL(inputImage);
  if (mode == 8) color = mix(color, tint, _Amount / 2.0);
  if (none.a != 0.0) color = vec4(0.0);
  if (distance(isf_FragNormCoord, center) < 0.05) color = vec4(1.0);
  if (__VERSION__ < 100 || _inputImage_imgSize != RENDERSIZE * _inputImage_imgRect.zw) color = vec4(0.0);
  gl_FragColor = color;
}`,
  } as const
  const { pixel, definition } = await drawImported(request)
  // Mode 8 is the default and the amount is 1 of 2, so red and blue are mixed half and half: 0.5 *
  // 255 rounds to 128.
  expect(pixel(60, 4)).toEqual([128, 0, 128, 255])
  // The centre (0.25, 0.25) counts from the bottom left: column 16, and 9 rows up from the bottom,
  // which is row 27.
  expect(pixel(16, 27)).toEqual([255, 255, 255, 255])
  expect(definition).toMatchObject({ kind: 'effect', description: 'Tints the layer' })
  // The image input is the layer itself and gets no control. `_Amount` loses its underscore and
  // its capital.
  expect(definition.controls.map(({ name }) => name)).toEqual(['amount', 'tint', 'none', 'mode', 'center'])
  // Here centerY counts from the top, unlike the default in the header, so 0.25 lands on row 9.
  // Mode 4 leaves out the tint, and the corner stays red.
  const moved = await drawImported(request, { mode: '4', centerX: 0.75, centerY: 0.25 })
  expect(moved.pixel(48, 9)).toEqual([255, 255, 255, 255])
  expect(moved.pixel(4, 4)).toEqual([255, 0, 0, 255])
})

it('draws plain GLSL with its uniforms', async () => {
  const { pixel, definition } = await drawImported(
    {
      dialect: 'glsl',
      source: `#version 300 es
precision mediump float;
uniform vec2 u_resolution;
uniform float u_time, level, step;
uniform bool lit;
out vec4 color;
void main() {
  vec2 uv = gl_FragCoord.xy / u_resolution;
  float up = dFdy(gl_FragCoord.y);
  color = vec4(step(0.5, uv.y), level + step, lit ? up : 0.0, 1.0);
}`,
    },
    { level: 0.5 },
  )
  // Red is the step at half height, so it is full above and 0 below. Green is full only if `step`,
  // which is not passed in, starts at 0.5 or more. Full blue needs `lit` on by default and a y
  // that grows upwards.
  expect(pixel(5, 4)).toEqual([255, 255, 255, 255])
  expect(pixel(5, 30)).toEqual([0, 255, 255, 255])
  // The source reads no picture, which makes it a generator and not an effect.
  expect(definition.kind).toBe('generator')
})

it('takes functions that the code writes anew under the name of a built-in one', async () => {
  const { pixel } = await drawImported({
    dialect: 'isf',
    source: `/*{ "CREDIT": "by Ada Example" }*/
#ifndef GL_ES
float distance(vec2 a, vec2 b) { return length(a - b) * 2.0; }
#endif
float round(float value) { return floor(value + 0.5); }
float mix(vec2 pair) { return pair.x + pair.y; }
void main() {
  gl_FragColor = vec4(distance(vec2(0.0), vec2(0.5, 0.0)), round(0.4), mix(vec2(0.5)) * mix(0.0, 1.0, 1.0), 1.0);
}`,
  })
  // The source's own distance doubles 0.5 to 1, where the built-in one would give 128. round(0.4)
  // is floor(0.9), so 0. For blue, the one-argument mix returns 1 and the built-in mix with three
  // arguments gives 1 too, so both must work side by side.
  expect(pixel(5, 5)).toEqual([255, 0, 255, 255])
})

it('hands over the colour of what lets everything through', async () => {
  const { pixel } = await drawImported({
    dialect: 'isf',
    source: `/*{ "INPUTS": [{ "NAME": "tint", "TYPE": "color", "DEFAULT": [1, 0.2, 0, 0] }] }*/
void main() { gl_FragColor = vec4(tint.rgb, 1.0 - tint.a); }`,
  })
  // The tint has an alpha of 0, yet its colour must arrive unmultiplied: 0.2 * 255 is 51.
  expect(pixel(5, 5)).toEqual([255, 51, 0, 255])
})

it('ends a loop that would never end', async () => {
  const { outcome, probe } = await checkShaderImport({
    dialect: 'shadertoy',
    canvas: TEST_SIZE,
    source: 'void mainImage(out vec4 c, in vec2 p) { c = vec4(1.0); while (true) { c.x += 0.1; } }',
  })
  expect(outcome.ok).toBe(true)
  // How the loop ends may differ from one run to another, so either a warning of a finished probe
  // or the state of an unfinished one is accepted.
  const verdict = probe?.state === 'ready' ? probe.warnings : [probe?.state]
  expect(verdict.join()).toMatch(/loop_budget_exhausted|too_slow|quarantined/)
})

it.each([
  ['void mainImage(out vec4 c, in vec2 p) {\n\n  c = shine(p);\n}', 'import_parse_error', 3],
  ['void mainImage(out vec4 c, in vec2 p) {}\nuniform float speed;', 'import_unsupported', 2],
  ['vec4 f(vec2 p) { return vec4(1.0); }', 'shader_missing_entry', undefined],
])('refuses %j', async (source, code, line) => {
  const result = await importShaderSource({ dialect: 'shadertoy', source, canvas: TEST_SIZE })
  // Lines count within the source as given. A missing entry point belongs to no line, so in that
  // case the line is left out of the comparison.
  expect(result).toMatchObject({ ok: false, issues: [{ code, ...(line && { line }) }] })
})

it('tells once that an ISF shader needs a vertex shader of its own', async () => {
  const source = '/*{}*/\nvarying vec2 left;\nvarying vec2 right;\nvoid main() {}'
  const result = await importShaderSource({ dialect: 'isf', source, canvas: TEST_SIZE })
  // Both varyings would need the vertex shader, but toMatchObject also compares the length of
  // arrays, so exactly one issue must come back, at the first of them.
  expect(result).toMatchObject({ ok: false, issues: [{ construct: 'custom vertex shader', line: 2 }] })
})
