import { graphicValuesSchema } from '@quobrix/agent-core/graphics/controls'
import { describe, expect, it } from 'vitest'
import { z } from 'zod'
import { type ContractValidationError, callRequestSchema, renderRequestSchema, validate } from './contract'
import { fieldValue, renderInput } from './option-values'

/** Without the field's name, with which a sentence may begin. */
function faultsOf(schema: z.ZodType, request: unknown): string[] {
  try {
    validate(schema, request)
    return []
  } catch (error) {
    return (error as ContractValidationError).fields.map(
      ({ path, message }) => `${path}: ${message.replace(/^`[^`]+`: /, '')}`,
    )
  }
}

describe('a render request', () => {
  it.each([
    [{ resolution: '16x16384', outSec: 5, lufs: -14, kind: 'promo' }, undefined],
    [{ audioOnly: true }, undefined],
    [{ projectObject: {} }, 'project: provide exactly one of project or projectObject'],
    [{ resolution: '15x100' }, 'resolution: resolution dimensions must be between 16 and 16384'],
    [{ resolution: '1920-1080' }, 'resolution: resolution dimensions must be between 16 and 16384'],
    [{ inSec: 5, outSec: 5 }, 'outSec: outSec must be greater than inSec'],
    [{ outSec: 5, duration: 2 }, 'outSec: outSec and duration are mutually exclusive'],
    [{ audioOnly: true, container: 'mp4' }, 'container: audioOnly requires an audio container'],
    [{ container: 'wav' }, 'container: audio containers require audioOnly'],
    [{ lufs: -3 }, expect.stringContaining('lufs: ')],
    [{ colour: 'red' }, expect.stringContaining('colour')],
  ])('%j is judged', (fields, fault) => {
    expect(faultsOf(renderRequestSchema, { project: 'p', ...fields })[0]).toEqual(fault)
  })

  it('comes from option texts', () => {
    const options = { 'in-sec': '1.5', 'audio-only': true, lufs: '-14', quality: 'high', out: '12' }
    expect(renderInput(options)).toEqual({
      inSec: 1.5,
      audioOnly: true,
      lufs: -14,
      quality: 'high',
      out: '12',
    })
    expect(renderInput({ lufs: 'social' })).toEqual({ lufs: 'social' })
  })
})

it('tells what is wrong with a request as a whole', () => {
  expect(() => validate(callRequestSchema, { method: 'editorTool' })).toThrow('Request validation failed: ')
  expect(faultsOf(callRequestSchema, 7)).toEqual([expect.stringMatching(/^\$: /)])
  expect(validate(callRequestSchema, { method: 'describeVoices' })).toEqual({
    method: 'describeVoices',
    input: {},
  })
})

it.each([
  [z.number(), ' 12 ', 12],
  [z.number(), '', ''],
  [z.number(), '12px', '12px'],
  [z.boolean(), 'false', false],
  [z.boolean(), 'no', 'no'],
  [z.array(z.int()), '1, 2,x', [1, 2, 'x']],
  [z.array(z.string()), 'a, 2', ['a', '2']],
  [z.array(z.object({ code: z.string() })), '[{"code":"a"}]', [{ code: 'a' }]],
  [z.object({ a: z.int() }).optional(), '{"a":1}', { a: 1 }],
  [z.object({ a: z.int() }), '{bad', '{bad'],
  [graphicValuesSchema, '{"a":1}', { a: 1 }],
  [z.string(), '12', '12'],
  [z.string(), true, true],
])('converts a text as the field takes it: %#', (schema, raw, value) => {
  expect(fieldValue(schema, raw)).toEqual(value)
})
