/*
 * Checks what compiling a custom shader yields: its uniform bytes, its place in the registries and
 * its hash. Definitions pass through `normalizeCustomShader` first, as `makeShader` does. The
 * registered set outlives a test, so it is emptied after each one.
 */
import { createHash } from 'node:crypto'
import { afterEach, expect, it } from 'vitest'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { CustomShaderDefinition } from '@/document/records'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import {
  compileShaderEffect,
  getCustomShader,
  shaderTransitionIssue,
  syncCustomShaders,
} from './custom-shaders'
import { sha256Hex } from './sha256'

afterEach(() => syncCustomShaders([]))

function makeShader(fields: object): CustomShaderDefinition {
  const source = 'fn shade() -> vec4f { return source(fx.uv); }'
  return normalizeCustomShader({ id: 'mist', name: 'Mist', kind: 'effect', source, ...fields })!
}

it('packs the frame and the controls as the generated structures lie in memory', () => {
  const option = (value: string) => ({ value, label: value })
  const shader = compileShaderEffect(
    makeShader({
      space: 'linear',
      controls: [
        { name: 'on', type: 'checkbox', default: true },
        { name: 'middle', type: 'point', default: [0.25, 0.75] },
        { name: 'turn', type: 'angle', default: 0 },
        { name: 'tint', type: 'color', default: '#ff000080' },
        { name: 'shape', type: 'select', default: 'b', options: ['a', 'b'].map(option) },
        { name: 'width', type: 'number', min: 10, max: 100, default: 50, unit: 'px' },
        { name: 'count', type: 'int', min: -5, max: 5, default: 0 },
      ],
    }),
  )
  // Each value needs correcting: 450° is a full turn and π/2, `gone` is no option and falls back
  // to `b` at index 1, 400 is cut to 100 and then doubled by `lengthScale` to 200, and -2.6 rounds
  // to -3.
  const values = { turn: 450, shape: 'gone', width: 400, count: -2.6, lengthScale: 2, fxFps: 25 }
  const packed = shader.packUniforms(values, 1920, 1080, 2)!
  expect(packed.byteLength).toBe(shader.uniformSize)
  expect([...packed.subarray(0, 8)]).toEqual([1920, 1080, 2, 2, 2, 50, 25, 0])
  // Integers share the buffer with the floats, so their bits only make sense through this view.
  const whole = new Int32Array(packed.buffer)
  // Index 13 is skipped because a vec2f starts at a multiple of 8 bytes. The point arrives in
  // pixels: 0.25 × 1920 = 480 and 0.75 × 1080 = 810.
  expect([whole[12], ...packed.subarray(14, 16)]).toEqual([1, 480, 810])
  expect(packed[16]).toBeCloseTo(Math.PI / 2)
  // A vec4f starts at a multiple of 16 bytes, hence index 20 after 16. Red is multiplied by the
  // alpha, 128 / 255 = 0.502.
  expect([...packed.subarray(20, 24)].map((value) => value.toFixed(3))).toEqual([
    '0.502',
    '0.000',
    '0.000',
    '0.502',
  ])
  expect([whole[24], packed[25], whole[26]]).toEqual([1, 200, -3])
  expect(compileShaderEffect(makeShader({})).uniformSize).toBe(48)
})

it('replaces the last set and builds again only what changed', () => {
  const [mist, wipe] = [makeShader({}), makeShader({ id: 'wipe', name: 'Wipe', kind: 'transition' })]
  syncCustomShaders([mist, wipe])
  const built = getCustomShader('mist')
  expect(getGpuEffect('shader-mist')).toBe(built)
  expect(shaderTransitionIssue('wipe')).toBeNull()
  expect(shaderTransitionIssue('mist')).toEqual({
    code: 'kind_mismatch',
    message: 'Mist is a effect shader; a transition needs a transition shader.',
  })

  syncCustomShaders([mist, { ...wipe }])
  expect(getCustomShader('mist')).toBe(built)
  // An equal copy is built anew, so it is the definition object's identity that counts, not its
  // content.
  syncCustomShaders([{ ...mist }])
  expect(getCustomShader('mist')).not.toBe(built)
  expect(shaderTransitionIssue('wipe')).toMatchObject({ code: 'shader_not_found' })
})

it('gives shaders that draw alike one hash', () => {
  const control = { name: 'size', type: 'number', min: 0, max: 1, default: 0 }
  const hashOf = (fields: object) => compileShaderEffect(makeShader(fields)).custom.hash
  const hash = hashOf({ controls: [control] })
  expect(hashOf({ id: 'copy', name: 'Copy', controls: [{ ...control, label: 'Size' }] })).toBe(hash)
  expect(hashOf({ controls: [{ ...control, max: 2 }] })).not.toBe(hash)
  // The 28 letters take 56 bytes in UTF-8, which leaves too little of a 64-byte block for
  // SHA-256's padding and forces a second one.
  for (const text of ['', 'é'.repeat(28), 'a'.repeat(1000)]) {
    expect(sha256Hex(text)).toBe(createHash('sha256').update(text).digest('hex'))
  }
})
