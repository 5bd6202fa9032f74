/*
 * Runs the admission of custom shaders against the page's GPU and checks the reports, programs and
 * tiles it gives. Each admission sits on its own proxy of the cached device, so that a loss can be
 * staged while the real device lives on. Shaders are compiled from source, admitted at a small
 * frame and then asked for through `drawable`. The quarantine and the count of lost devices are
 * shared between admissions, which is why they are reset after each test.
 */
import { afterEach, expect, it } from 'vitest'
import type { CustomShaderDefinition, ShaderPass } from '@/document/records'
import { requestCachedDevice, shadersDrawingAtLoss } from '../device'
import type { CompiledShader } from '../records'
import { compileShaderEffect } from './custom-shaders'
import { ShaderAdmission } from './shader-admission'
import { shaderQuarantine } from './shader-quarantine'
import {
  liftShaderQuarantine,
  resumeCustomShaders,
  shaderStatus,
  subscribeShaderStatus,
} from './shader-status'

const SIZE = [320, 180] as const

/** A device of its own for the admission, on the page's GPU, that can be lost. */
async function openAdmission(): Promise<{ admission: ShaderAdmission; device: GPUDevice; lose(): void }> {
  const real = (await requestCachedDevice())!
  let lose = () => {}
  const lost = new Promise((resolve) => {
    lose = () => resolve({ reason: 'unknown', message: '' })
  })
  // Admissions are kept by device object, so a new proxy gets a new admission although the GPU
  // device behind it is the same.
  const device = new Proxy(real, {
    get(target, key) {
      if (key === 'lost') return lost
      // The real device is passed as the receiver too, because native getters throw when `this` is
      // a proxy.
      const value = Reflect.get(target, key, target)
      // Native methods check `this` in the same way, so they are bound to the real device before
      // the admission calls them.
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
  return { admission: ShaderAdmission.forDevice(device), device, lose }
}

/**
 * The given fields are spread last, so that a test overrides just what it is about, such as the
 * kind or the passes.
 */
function makeShader(source: string, fields: Partial<CustomShaderDefinition> = {}): CompiledShader {
  return compileShaderEffect({
    id: 'shader',
    name: 'Mist',
    description: '',
    kind: 'effect',
    form: 'function',
    space: 'display',
    alpha: 'premultiplied',
    controls: [],
    inputs: [],
    source,
    ...fields,
  })
}

/**
 * Stays premultiplied: at alpha 1 a red of 0.2 becomes 0.8, and no channel rises above alpha.
 */
const invert = makeShader('fn shade() -> vec4f { let c = source(fx.uv); return vec4f(c.a - c.rgb, c.a); }')

afterEach(() => {
  resumeCustomShaders()
  // The proxies share one adapter text, so a shader stopped in one test would still be stopped in
  // the next.
  for (const { hash, adapter } of shaderQuarantine.entries()) shaderQuarantine.lift(hash, adapter)
})

it('lets a shader draw once it was measured, and measures it again for larger frames', async () => {
  const { admission } = await openAdmission()
  expect(shaderStatus(invert).state).toBe('compiling')
  // This call already starts an admission; the `admit` below waits for that one before it looks at
  // the entry.
  expect(admission.drawable(invert, ...SIZE, 'preview')).toBeNull()
  const report = await admission.admit(invert, ...SIZE, 'preview')
  expect(report).toMatchObject({ state: 'ready', name: 'Mist', shaderId: 'shader' })
  const program = admission.drawable(invert, ...SIZE, 'preview')!
  const tiles = admission.frameRects(program, invert, 'effect', ...SIZE, {})!
  expect(tiles.reduce((sum, tile) => sum + tile.width * tile.height, 0)).toBe(320 * 180)

  const samples = report.probe
  // Identity tells whether the GPU measured again: 160×90 is 14,400 pixels, within the 57,600
  // admitted, so the same array comes back, while the 230,400 pixels of 640×360 need a new probe.
  expect((await admission.admit(invert, 160, 90, 'preview')).probe).toBe(samples)
  expect((await admission.admit(invert, 640, 360, 'preview')).probe).not.toBe(samples)
})

it('tells what is wrong with a shader', async () => {
  const { admission } = await openAdmission()
  const compute = (name: string): ShaderPass => ({ name, kind: 'compute' })
  const finish: ShaderPass = { name: 'finish', kind: 'fragment' }
  // Expectations are matched in part, so a case may bring further warnings without failing.
  const cases: [source: string, fields: Partial<CustomShaderDefinition>, expected: object][] = [
    [
      'fn shade() -> vec4f {\n  return nothing(fx.uv);\n}',
      {},
      { state: 'error', code: 'shader_compile_error' },
    ],
    ['fn shape() -> vec4f { return vec4f(1.0); }', {}, { state: 'error', code: 'shader_missing_entry' }],
    [
      'fn shade() -> vec4f { return source(fx.uv); }',
      {},
      { warnings: expect.arrayContaining(['no_visible_change']) },
    ],
    [
      'fn shade() -> vec4f { return vec4f(0.0); }',
      { kind: 'generator' },
      { warnings: expect.arrayContaining(['empty_output']) },
    ],
    [
      'fn shade() -> vec4f { return vec4f(1.0, 1.0, 1.0, 0.5); }',
      {},
      { warnings: expect.arrayContaining(['output_not_premultiplied']) },
    ],
    [
      'fn shade() -> vec4f { var n = 0.0; loop { n += 1.0; if (n < 0.0) { break; } } return vec4f(0.5); }',
      {},
      { warnings: expect.arrayContaining(['loop_budget_exhausted']) },
    ],
    [
      'fn transition() -> vec4f { return getFromColor(fx.uv); }',
      { kind: 'transition' },
      { warnings: expect.arrayContaining(['no_visible_change']) },
    ],
    [
      'fn spread() { store(fx.px, vec4f(fx.uv, 0.0, 1.0)); }\nfn finish() -> vec4f { return pass_spread(fx.uv); }',
      { passes: [compute('spread'), finish] },
      { state: 'ready' },
    ],
    [
      'fn race() { store(vec2i(0), vec4f(fx.uv, 0.0, 1.0)); }\nfn finish() -> vec4f { return pass_race(fx.uv); }',
      { passes: [compute('race'), finish] },
      { state: 'error', code: 'shader_nondeterministic' },
    ],
  ]
  for (const [source, fields, expected] of cases) {
    // The source is the assertion's message below, so that a failure names its case.
    const report = await admission.admit(makeShader(source, fields), ...SIZE, 'preview')
    expect(report, source).toMatchObject(expected)
  }
  const { issues } = await admission.admit(makeShader(cases[0]![0]), ...SIZE, 'preview')
  expect(issues).toMatchObject([{ severity: 'error', line: 2 }])
})

it('measures what a shader costs at the ends of its controls', async () => {
  const { admission } = await openAdmission()
  // The default of 1 makes the first probe cheap; the cost shows only near 20,000 turns of the
  // loop.
  const loops = makeShader(
    'fn shade() -> vec4f { var s = 0.0; for (var i = 0; i < params.count; i++) { s += sin(f32(i) * fx.uv.x); } return vec4f(fract(s)); }',
    { controls: [{ name: 'count', type: 'int', min: 1, max: 20_000, default: 1 }] },
  )
  const { state } = await admission.admit(loops, ...SIZE, 'preview')
  expect(state).toBe('ready')
  const program = admission.drawable(loops, ...SIZE, 'preview')!
  // The admission stores an envelope for empty values before it reports `ready`, so there is one
  // to read here.
  const [envelope] = program.envelopes.values()
  expect(envelope!.worstRate).toBeGreaterThan(4 * program.rate)
})

it('stops a shader that lost the device, until it is run anyway', async () => {
  const first = await openAdmission()
  await first.admission.admit(invert, ...SIZE, 'preview')
  const program = first.admission.drawable(invert, ...SIZE, 'preview')!
  // Not awaited yet: the tile has to be under watch when the device goes, or its hash would not be
  // held responsible.
  const verdict = first.admission.observe(program, invert, 1, 'effect', {})
  first.lose()
  expect(await verdict).toMatchObject({ verdict: 'lost' })
  expect(first.admission.lostWith).toEqual([invert.custom.hash])
  expect(shadersDrawingAtLoss.get(first.device)).toEqual([invert.custom.hash])
  expect(first.admission.drawable(invert, ...SIZE, 'preview')).toBeNull()

  // Another device with the same adapter text finds the quarantine. One loss alone does not turn
  // custom shaders off, so the state is `quarantined` and not `disabled`.
  const second = await openAdmission()
  expect(await second.admission.admit(invert, ...SIZE, 'export')).toMatchObject({
    state: 'quarantined',
    message: 'Mist is stopped on this GPU: the graphics device was lost while it was drawing',
  })
  let changes = 0
  // Counts the notices of the lift alone; the subscription ends before the next admission sends
  // its own.
  const stop = subscribeShaderStatus(() => changes++)
  liftShaderQuarantine(invert)
  expect(changes).toBe(1)
  stop()
  expect(await second.admission.admit(invert, ...SIZE, 'preview')).toMatchObject({ state: 'ready' })
})

it('turns all custom shaders off after two lost devices, until they are resumed', async () => {
  // Nothing is drawing on these devices, so no shader is quarantined and the two losses count just
  // towards the switch for all shaders.
  for (let count = 0; count < 2; count++) (await openAdmission()).lose()
  const { admission } = await openAdmission()
  expect(await admission.admit(invert, ...SIZE, 'preview')).toMatchObject({
    state: 'disabled',
    code: 'shader_disabled',
  })
  expect(shaderStatus(invert).state).toBe('disabled')
  resumeCustomShaders()
  // Still null, as nothing was compiled while shaders were off; the call starts the admission that
  // the next line waits for.
  expect(admission.drawable(invert, ...SIZE, 'preview')).toBeNull()
  expect(await admission.admit(invert, ...SIZE, 'preview')).toMatchObject({ state: 'ready' })
})
