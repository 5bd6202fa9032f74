/*
 * Checks that shader code and its lists of passes, controls and inputs change together. Renames
 * have to go by the role a word has in the code, new passes have to land before the last one, and
 * a second import has to pair old controls with new ones. The cases use plain objects and short
 * source strings.
 */
import { expect, it } from 'vitest'
import type { CustomShaderDefinition, ShaderControl } from '@/document/records'
import { checkShaderNames } from '@/document/values/custom-shader'
import { addShaderPass, remapControlOrigins, renameShaderPass, renameShaderReferences } from './shader-edits'

/**
 * It lists no passes, so the first addShaderPass has to list shade as well.
 */
const shader = {
  kind: 'effect',
  source: 'fn shade() -> vec4f { return source(fx.uv); }',
} as CustomShaderDefinition

// box.size and input_size.x must survive, since only a member of params or a called input_
// function counts. The open quote in the third case can't be tokenized, so that source comes back
// as it was.
it.each([
  ['control', 'let size = params.size + box.size;', 'let size = params.width + box.size;'],
  ['input', 'input_size(uv) + input_size.x + size', 'input_width(uv) + input_size.x + size'],
  ['control', 'params.size + "', 'params.size + "'],
] as const)('renames a %s where it is meant', (area, source, expected) => {
  expect(renameShaderReferences(source, area, 'size', 'width')).toBe(expected)
})

it('puts new passes before the layer, four at most', () => {
  const two = addShaderPass(shader, 'fragment')
  expect(two.passes).toEqual([
    { name: 'stage', kind: 'fragment' },
    { name: 'shade', kind: 'fragment' },
  ])
  expect(
    two.passes?.map(({ name }, index) =>
      checkShaderNames({ ...two, controls: [], inputs: [] }, { list: 'passes', index }, name),
    ),
  ).toEqual([null, null])
  expect(two.source.indexOf('fn stage()')).toBeLessThan(two.source.indexOf('fn shade()'))
  // Two passes become four here; the second fragment pass finds stage taken and becomes stage2.
  const four = addShaderPass(addShaderPass(two, 'compute'), 'fragment')
  expect(four.passes?.map(({ name }) => name)).toEqual(['stage', 'work', 'stage2', 'shade'])
  expect(addShaderPass(four, 'fragment')).toBe(four)
})

it('renames a pass with what reads it', () => {
  // k.blur is a member of something else and keeps its name.
  const source =
    'fn blur() -> vec4f {}\nfn shade() -> vec4f { return pass_blur(uv) + pass_blur_load(p) * k.blur; }'
  const passes = [
    { name: 'blur', kind: 'fragment' },
    { name: 'shade', kind: 'fragment' },
  ] as const
  expect(renameShaderPass({ ...shader, source, passes: [...passes] }, 0, 'soft')).toMatchObject({
    source:
      'fn soft() -> vec4f {}\nfn shade() -> vec4f { return pass_soft(uv) + pass_soft_load(p) * k.blur; }',
    passes: [{ name: 'soft' }, { name: 'shade' }],
  })
})

it('follows controls to their new names after another import', () => {
  const imported = (...controls: [name: string, type: string][]) => ({
    controls: controls.map(([name, type]) => ({ name, type }) as ShaderControl),
    inputs: [],
  })
  const before = imported(['speed', 'number'], ['tint', 'color'], ['level', 'number'])
  // speed and pace share place and type, so they pair up. tint and shade differ in type, and level
  // is still there, so neither is listed.
  const after = imported(['pace', 'number'], ['shade', 'point'], ['level', 'number'])
  expect(remapControlOrigins(before, after)).toEqual({ controls: { speed: 'pace' }, inputs: {} })
})
