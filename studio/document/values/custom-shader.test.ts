/*
 * Checks how stored shader records are cleaned and how names, controls and compute regions are
 * judged. Cleaning either refuses a record as a whole or repairs its parts with defaults, whereas
 * the judging functions answer with an issue, or with null if there is none. The shared samples
 * below are chosen so that their names collide.
 */
import { describe, expect, it } from 'vitest'
import type { CustomShaderDefinition, ShaderControl } from '../records'
import {
  checkShaderNames,
  controlIssue,
  controlNameIssue,
  controlToEffectParams,
  normalizeCustomShader,
  regionIssue,
} from './custom-shader'

/**
 * The least that is accepted. The fields come last, so a case can replace a value, even by
 * undefined.
 */
const raw = (fields: object = {}) => ({ id: 'glow', kind: 'effect', source: 'fn shade() {}', ...fields })
/**
 * A point is stored as two numbers, offsetX and offsetY, so it also occupies the name of the
 * control below.
 */
const point = { name: 'offset', type: 'point', default: [0.5, 0.5] }
const amount = { name: 'offsetX', type: 'number', min: 0, max: 1, default: 0 }
const input = (name: string) => ({ name, required: true, consume: true, filter: 'linear', wrap: 'clamp' })

describe('normalizeCustomShader', () => {
  // Without a proper id, a source text or a known kind there is nothing to repair, and the record
  // is dropped.
  it.each([[{ id: 'a b' }], [{ id: undefined }], [{ source: 7 }], [{ kind: 'filter' }]])(
    'drops a record with %j',
    (fields) => {
      expect(normalizeCustomShader(raw(fields))).toBeNull()
    },
  )

  // offsetX loses to the point before it, and the input offset to the control of that name. Values
  // out of place, such as the space log or a loop budget of 5.5, give way to defaults.
  it('fills in the rest and lets each name stand once', () => {
    const shader = normalizeCustomShader(
      raw({
        name: '  ',
        space: 'log',
        controls: [point, amount, { name: 'Bad', type: 'checkbox', default: true }],
        inputs: [{ name: 'offset' }, { name: 'map', consume: 1, wrap: 'twist' }],
        loopBudget: 5.5,
        origin: { url: 'javascript:alert(1)', author: '' },
      }),
    )
    expect(shader).toEqual({
      ...raw(),
      name: 'Shader',
      description: '',
      form: 'function',
      space: 'display',
      alpha: 'premultiplied',
      controls: [point],
      inputs: [input('map')],
      loopBudget: 1024,
    })
  })

  it('gives transitions neither inputs nor passes, others at most four passes', () => {
    const passes = ['a', 'b', 'c', 'd', 'e'].map((name) => ({
      name,
      kind: 'other',
      scale: 2,
      region: [8, 8],
    }))
    const effect = normalizeCustomShader(raw({ passes }))
    // The fifth pass is cut off. An unknown kind becomes fragment, and the scale and region of
    // these passes do not survive.
    expect(effect?.passes).toEqual(['a', 'b', 'c', 'd'].map((name) => ({ name, kind: 'fragment' })))
    const transition = normalizeCustomShader(raw({ kind: 'transition', passes, inputs: [{ name: 'map' }] }))
    expect(transition).toMatchObject({ inputs: [] })
    // toMatchObject lets additional keys pass, so the absence of passes needs its own check.
    expect(transition).not.toHaveProperty('passes')
    // 4 × 4 is only 16, below the least region of 64; the pass stays and its region goes.
    const compute = normalizeCustomShader(raw({ passes: [{ name: 'a', kind: 'compute', region: [4, 4] }] }))
    expect(compute?.passes).toEqual([{ name: 'a', kind: 'compute' }])
  })
})

// A name can fail by its form, by a reserved beginning, as a word of the shader language or as a
// built-in value.
it.each([
  ['glow_size2', null],
  ['Glow', 'Names start with'],
  ['fxGain', 'reserved'],
  ['while', 'while is a WGSL word.'],
  ['progress', 'progress is built in (read fx.progress, source() or params).'],
  ['time', 'time is built in (read fx.time, source() or params).'],
])('judges the name %s', (name, issue) => {
  if (issue) expect(controlNameIssue(name)?.message).toContain(issue)
  else expect(controlNameIssue(name)).toBeNull()
})

// A number needs a real span between min and max, while an int may have both at 3.
it.each([
  [{ type: 'number', min: 3, max: 3, default: 3 }, 'min must be below max.'],
  [{ type: 'number', min: 0, max: 3, default: 4 }, 'default must lie between min and max.'],
  [{ type: 'int', min: 3, max: 3, default: 3 }, null],
  [{ type: 'int', min: 0, max: 3, default: 1.5 }, 'min, max and default must be whole numbers.'],
  [{ type: 'angle', default: 0, range: [90, 10] }, 'range must be "wrap" or [low, high].'],
  [{ type: 'color', default: 'red' }, 'default must be #rrggbb or #rrggbbaa.'],
  [{ type: 'point', default: [11, 0] }, 'default must be [x, y] fractions of the layer.'],
  [
    { type: 'select', default: 'a', options: [{ value: 'a' }, { value: 'a' }] },
    'option values must be unique.',
  ],
  [{ type: 'select', default: 'b', options: [{ value: 'a' }] }, 'default must be one of the option values.'],
])('judges the control %j', (control, issue) => {
  // The cast lets incomplete controls through to the check.
  expect(controlIssue({ name: 'x', ...control } as ShaderControl)).toBe(issue)
})

// The entries are compared in order, X before Y. The label is made from the camel case name, and
// the range of -1 to 2 lets a point lie outside the layer.
it('stores a point as two numbers', () => {
  const params = controlToEffectParams({ name: 'lightCenter', type: 'point', default: [0.5, 0.2] })
  expect(
    Object.entries(params).map(([key, spec]) => [key, spec.label, spec.default, spec.min, spec.max]),
  ).toEqual([
    ['lightCenterX', 'Light Center X', 0.5, -1, 2],
    ['lightCenterY', 'Light Center Y', 0.2, -1, 2],
  ])
})

it('judges a name beside its neighbours', () => {
  const shader = {
    controls: [point, { ...amount, name: 'gain' }],
    inputs: [input('map')],
    passes: [{ name: 'blur', kind: 'fragment' }],
  } as CustomShaderDefinition
  // The index tells which entry bears the name, so that it is not compared with itself. An index
  // past the end, such as 1 with a single pass, stands for an entry still to be added.
  const check = (list: 'controls' | 'inputs' | 'passes', index: number, name: string) =>
    checkShaderNames(shader, { list, index }, name)?.message
  // Taken by the second half of the point.
  expect(check('controls', 1, 'offsetY')).toBe('offsetY is used twice.')
  expect(check('inputs', 0, 'gain')).toBe('gain is used twice.')
  // Its own present name is no clash.
  expect(check('controls', 0, 'offset')).toBeUndefined()
  expect(check('passes', 1, 'blur')).toBe('blur is used twice.')
  // The two endings are refused for a pass even though no other entry has the name.
  expect(check('passes', 1, 'blur_size')).toContain('may not end in _load or _size')
})

// The product of the sides counts: 8 × 8 = 64 and 4096 × 16 = 65536 are just allowed, while 4 × 8
// = 32 and 512 × 256 = 131072 are not.
it.each([
  [[8, 8], null],
  [[4096, 16], null],
  [[4, 8], 'at least 64'],
  [[512, 256], 'at most 65536'],
  [[0, 64], 'whole numbers'],
])('judges the region %j', (region, issue) => {
  // An empty text is contained in every string, so this line proves nothing for the accepted
  // regions; the next one does.
  expect(regionIssue(region) ?? '').toContain(issue ?? '')
  expect(regionIssue(region) === null).toBe(issue === null)
})
