/*
 * Runs custom shaders on a real GPU device and checks the pixels they leave. Each test passes a
 * shader through `admit`, which makes it the one registered record and returns the admission
 * report, and then calls `draw` to apply it to a canvas. The pipeline and the admission are shared
 * by all tests, so a test that changes a pipeline setting has to put it back.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { CustomShaderDefinition, EffectValues, ShaderPass } from '@/document/records'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import { requestCachedDevice } from '@/gpu/device'
import { pixelAt, TEST_SIZE, testCanvas } from '@/gpu/pixels-fixture'
import { getCustomShader, syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { passTimeSlowly } from '@/gpu/shaders/kind-clock-fixture'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'
import { EffectsPipeline } from './pipeline'

const { width, height } = TEST_SIZE
let pipeline: EffectsPipeline
let admission: ShaderAdmission

passTimeSlowly()

beforeAll(async () => {
  pipeline = (await EffectsPipeline.create())!
  admission = ShaderAdmission.forDevice((await requestCachedDevice())!)
})

afterAll(() => {
  syncCustomShaders([])
  pipeline.destroy()
})

/**
 * The defaults come before the spread so that a test can override them, as the generator test does
 * with `kind`. The record has to be synced before `getCustomShader` can find it under the id
 * `test`, to which the type `shader-test` in `draw` refers.
 */
async function admit(shader: Partial<CustomShaderDefinition>) {
  const record = normalizeCustomShader({ id: 'test', name: 'Test', kind: 'effect', ...shader })!
  syncCustomShaders([record])
  return admission.admit(getCustomShader('test')!, width, height, 'preview')
}

/**
 * Controls missing from `params` take the defaults declared in the shader, so `draw({})` tests
 * those.
 */
function draw(params: EffectValues, source = testCanvas('#ff0000')) {
  const effect = { id: 'use', type: 'shader-test', name: '', enabled: true, timeSeconds: 0, params } as const
  return pipeline.applyEffectsToCanvas(source, [effect])!
}

it('draws an effect with its controls', async () => {
  const report = await admit({
    source: 'fn shade() -> vec4f { return mix(source(fx.uv), params.tint, params.amount); }',
    controls: [
      { name: 'tint', type: 'color', default: '#0000ff' },
      { name: 'amount', type: 'number', min: 0, max: 1, default: 1 },
    ],
  })
  expect(report).toMatchObject({ state: 'ready' })
  expect(pixelAt(draw({}))).toEqual([0, 0, 255, 255])
  // Red and green mixed at 0.4: 255 × 0.6 = 153 and 255 × 0.4 = 102.
  expect(pixelAt(draw({ amount: 0.4, tint: '#00ff00' }))).toEqual([153, 102, 0, 255])

  // A higher HDR peak must not change a colour within the ordinary range. The `finally` restores
  // the peak even when the check fails, since later tests use the same pipeline.
  pipeline.setHdrPeak(4)
  try {
    expect(pixelAt(draw({}))).toEqual([0, 0, 255, 255])
  } finally {
    pipeline.setHdrPeak(1)
  }
})

it('runs passes that read one another, over workgroups and at lower resolution', async () => {
  // `spread` swaps each pixel with the one mirrored in its own 8 by 8 block, which works only if
  // the whole row is written before the barrier lets anyone read. Both terms in `finish` carry
  // half the source, so full green comes back as 0.5 + 0.5 = 1.
  const report = await admit({
    source: `
var<workgroup> row: array<vec4f, 64>;
fn small() -> vec4f { return source(fx.uv) * 0.5; }
fn spread() {
  row[fx.index] = pass_small(fx.uv);
  for (var turn = 0; turn < 3; turn++) { workgroupBarrier(); }
  store(fx.px, row[63 - fx.index]);
}
fn finish() -> vec4f { return pass_spread(fx.uv) + pass_small_load(vec2i(fx.coord * 0.5)); }`,
    passes: [
      { name: 'small', kind: 'fragment', scale: 0.5 },
      { name: 'spread', kind: 'compute', region: [8, 8] },
      { name: 'finish', kind: 'fragment' },
    ],
  })
  expect(report).toMatchObject({ state: 'ready' })
  const half = testCanvas((context) => {
    context.fillStyle = '#00ff00'
    context.fillRect(0, 0, width / 2, height)
  })
  const picture = draw({}, half)
  expect(pixelAt(picture, 5, 5)).toEqual([0, 255, 0, 255])
  expect(pixelAt(picture, width - 5, 5)).toEqual([0, 0, 0, 0])
})

it('ends a compute pass in the layer', async () => {
  const source = 'fn flip() { store(fx.px, source(vec2f(1.0 - fx.uv.x, fx.uv.y))); }'
  const report = await admit({ source, passes: [{ name: 'flip', kind: 'compute' }] })
  expect(report).toMatchObject({ state: 'ready' })
  // The fill is the canvas default, black, so only alpha tells the filled half from the empty one.
  // After the flip the left side has to be empty.
  const half = testCanvas((context) => context.fillRect(0, 0, width / 2, height))
  expect([pixelAt(draw({}, half), 5, 5)[3], pixelAt(draw({}, half), width - 5, 5)[3]]).toEqual([0, 255])
})

it('generates a picture where the layer has one', async () => {
  const source = 'fn shade() -> vec4f { return vec4f(fx.uv.x, fx_luma(vec3f(1.0)), fx.time, 1.0); }'
  expect(await admit({ kind: 'generator', source })).toMatchObject({ state: 'ready', warnings: [] })
  const half = testCanvas((context) => context.fillRect(0, 0, width / 2, height))
  // Red is `fx.uv.x` at the pixel centre: 16.5 / 64 × 255 rounds to 66 on a canvas 64 wide. White
  // has luma 1, and blue is 0 because `draw` fixes the time at 0.
  expect(pixelAt(draw({}, half), 16, 5)).toEqual([66, 255, 0, 255])
  // The generator returns alpha 1 everywhere, yet the empty half of the layer stays empty.
  expect(pixelAt(draw({}, half), width - 5, 5)[3]).toBe(0)
})

it.each<[string, string, ShaderPass[]?]>([
  [
    'a pixel',
    `fn spin() -> f32 { var sum = 0.0; loop { sum += 1.0; if (sum < 0.0) { return sum; } } }
fn shade() -> vec4f { return vec4f(spin(), 0.0, 0.0, 1.0); }`,
  ],
  [
    'a workgroup',
    'fn spin() { loop { workgroupBarrier(); } store(fx.px, vec4f(0.0, 0.0, 0.0, 1.0)); }',
    [{ name: 'spin', kind: 'compute' }],
  ],
])('ends a loop of %s that never would', async (_, source, passes) => {
  // Running out of budget is a warning and not an error, so the shader still draws. In the pixel
  // case red has to be 0: the function that was cut short yields 0, not the sum it had counted up
  // to.
  const report = await admit({ source, passes, loopBudget: 1024 })
  expect(report).toMatchObject({ state: 'ready', warnings: ['loop_budget_exhausted'] })
  expect(pixelAt(draw({}))).toEqual([0, 0, 0, 255])
})

it('tells where the compiler finds fault in the code, and draws the layer without it', async () => {
  const source = 'fn shade() -> vec4f {\n  for (;;) { let wide = 1; return vec4f(widest); }\n}'
  const { state, issues } = await admit({ source })
  // The position counts from 1 within the source as written here: `widest` starts at column 41 of
  // the second line.
  expect({ state, issues }).toMatchObject({
    state: 'error',
    issues: [{ code: 'shader_compile_error', line: 2, column: 41 }],
  })
  expect(pixelAt(draw({}))).toEqual([255, 0, 0, 255])
})

it('leaves the layer alone while a required input lacks its picture, and stops an export', async () => {
  const source = 'fn shade() -> vec4f { return input_map(fx.uv); }'
  const input = { name: 'map', required: true, consume: true, filter: 'linear', wrap: 'clamp' } as const
  expect(await admit({ source, inputs: [input] })).toMatchObject({ state: 'ready' })
  expect(pixelAt(draw({}))).toEqual([255, 0, 0, 255])
  // The same missing input that a preview passes over has to throw in an export. The mode goes
  // back to preview afterwards for the tests that follow.
  pipeline.setShaderMode('export')
  try {
    expect(() => draw({})).toThrow('Test needs a layer for its input "map".')
  } finally {
    pipeline.setShaderMode('preview')
  }
})

it('draws a module that reads the bindings itself and discards pixels', async () => {
  const report = await admit({
    form: 'module',
    source: `struct Block { fx_u: array<vec4<f32>, 4u>, }
@group(0) @binding(0) var x_1: sampler;
@group(0) @binding(1) var x_2: texture_2d<f32>;
@group(0) @binding(2) var<uniform> x_3: Block;
fn fx_shade(p: vec4<f32>) -> vec4<f32> {
  if (p.x > x_3.fx_u[0].x * x_3.fx_u[3].x) { discard; }
  return textureSample(x_2, x_1, p.xy / x_3.fx_u[0].xy).brga;
}`,
    controls: [{ name: 'edge', type: 'number', min: 0, max: 1, default: 0.5 }],
  })
  expect(report).toMatchObject({ state: 'ready', warnings: [] })
  // The control arrives in `fx_u[3].x` and the width in `fx_u[0].x`, so 0.25 discards everything
  // right of a quarter of the width. Pixel 20 would survive with the default of 0.5, which shows
  // that the passed value is used. The `brga` swizzle turns the red source green.
  const picture = draw({ edge: 0.25 })
  expect([pixelAt(picture, 10), pixelAt(picture, 20)]).toEqual([
    [0, 255, 0, 255],
    [0, 0, 0, 0],
  ])
})
