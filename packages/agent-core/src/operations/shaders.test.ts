/*
 * Pins down what the shader operation schema accepts, what it fills in and the exact wording of
 * its refusals. Accepted operations go through `parse`, so the defaults show in the result;
 * refused ones go through `problemsOf`, which flattens the issues to `path: message` lines. The
 * tables sit at the edges of the limits, so a changed bound, message or default shows up here
 * first.
 */
import { expect, it } from 'vitest'
import { shaderOperationSchema } from './shaders'

const shader = {
  type: 'create',
  name: 'Glow',
  description: 'Glows.',
  kind: 'effect',
  source: 'fn shade() {}',
}

/**
 * Joins the path with dots, so an issue on the first pass reads `passes.0.region: ...`. An
 * operation that parses has no error and yields an empty list.
 */
function problemsOf(operation: object): string[] {
  const { error } = shaderOperationSchema.safeParse(operation)
  return error?.issues.map(({ path, message }) => `${path.join('.')}: ${message}`) ?? []
}

it('fills in what a shader leaves out', () => {
  const controls = [{ name: 'turn', type: 'angle', default: 0 }]
  expect(shaderOperationSchema.parse({ ...shader, controls, inputs: [{ name: 'mask' }] })).toEqual({
    ...shader,
    controls: [{ ...controls[0], range: 'wrap' }],
    inputs: [{ name: 'mask', required: true, consume: true, filter: 'linear', wrap: 'clamp' }],
  })
})

it.each(['Glow_1-a', 'client:Glow_1', 'library:film-grain-2'])('takes the shader %s', (shaderId) => {
  expect(shaderOperationSchema.parse({ type: 'remove', shaderId })).toMatchObject({ shaderId, detach: false })
})

// 41 letters are one more than a name may have, and a library id takes no capitals. The last case
// holds because `$` without the `m` flag does not match before a final newline.
it.each(['library:Film', `client:${'a'.repeat(41)}`, 'other:a', 'a:b', 'a\n'])(
  'refuses the shader %j',
  (shaderId) => {
    expect(problemsOf({ type: 'remove', shaderId })).toHaveLength(1)
  },
)

// 256 × 256 is exactly 65,536 and passes, 4 × 8 gives 32 and 512 × 256 gives 131,072. The last
// case expects both faults of one control to be reported together.
it.each([
  [{ passes: [{ name: 'blur', kind: 'compute', region: [256, 256] }] }, []],
  [
    { passes: [{ name: 'blur', kind: 'compute', region: [4, 8] }] },
    ['passes.0.region: A region covers at least 64 texels.'],
  ],
  [
    { passes: [{ name: 'blur', kind: 'compute', region: [512, 256] }] },
    ['passes.0.region: A region covers at most 65,536 texels.'],
  ],
  [
    { controls: [{ name: 'Size', type: 'color', default: '#abc' }] },
    [
      'controls.0.name: Start with a lowercase letter; letters, digits and _.',
      'controls.0.default: A colour is #rrggbb or #rrggbbaa.',
    ],
  ],
])('judges the parts %j', (parts, problems) => {
  expect(problemsOf({ ...shader, ...parts })).toEqual(problems)
})

// The first link passes because it is trimmed before it is checked. `glow` yields one problem, not
// two, since the failed URL check aborts before the pattern runs.
it.each([
  [' https://example.com/glow ', []],
  ['javascript:alert(1)', ['url: A link is an http or https address.']],
  ['glow', ['url: Invalid URL']],
])('judges the link %j', (url, problems) => {
  expect(problemsOf({ type: 'import', dialect: 'isf', source: 'void main() {}', url })).toEqual(problems)
})

it('limits values and unbinds an input with an empty text', () => {
  const numbered = (count: number, value: unknown) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`v${index}`, value]))
  const applied = { type: 'apply', shaderId: 'a', itemIds: ['b'] }
  expect(problemsOf({ ...applied, values: numbered(64, [0, 1]), inputs: numbered(8, '') })).toEqual([])
  expect(problemsOf({ ...applied, values: numbered(65, 0), inputs: numbered(9, '') })).toEqual([
    'values: At most 64 values.',
    'inputs: At most 8 inputs.',
  ])
})
