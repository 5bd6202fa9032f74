/*
 * Checks which requests the engine's schemas accept and what they say about the others. Nearly all
 * cases go through `faultsOf`, which runs `validate` and turns its error into short "path:
 * message" texts, so that an empty list stands for an accepted request. The remaining cases look
 * at the value that `validate` returns, with its defaults and conversions, or at how option texts
 * become typed values before a schema sees them.
 */
import { graphicValuesSchema } from '@quobrix/agent-core/graphics/controls'
import { describe, expect, it } from 'vitest'
import { z } from 'zod'
import { createProject } from '../page/documents'
import {
  type ContractValidationError,
  callRequestSchema,
  frameRequestSchema,
  renderRequestSchema,
  validate,
} from './contract'
import {
  editRequestSchema,
  lifecycleEditRequestSchema,
  mediaProbeRequestSchema,
  projectCreateRequestSchema,
  projectSaveRequestSchema,
  projectUpdateRequestSchema,
} from './lifecycle-requests'
import { fieldValue, renderInput } from './option-values'

/** Without the field's name, with which a sentence may begin. */
function faultsOf(schema: z.ZodType, request: unknown): string[] {
  // An error of another class has no `fields`, so reading them throws and the test fails instead
  // of passing for a refusal.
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
  // An undefined fault means that the request passes, as the first entry of an empty list is
  // undefined. The first row sits on both limits of a side, 16 and 16384, and the row with 15
  // falls just below.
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
    // The row's fields are laid over a request that already names a project, which is why adding
    // `projectObject` alone makes two of them. Only the first fault is compared.
    expect(faultsOf(renderRequestSchema, { project: 'p', ...fields })[0]).toEqual(fault)
  })

  it('comes from option texts', () => {
    // Each text is converted by the field it belongs to: '1.5' turns into a number for inSec,
    // while '12' remains text for out, which takes a path.
    const options = { 'in-sec': '1.5', 'audio-only': true, lufs: '-14', quality: 'high', out: '12' }
    expect(renderInput(options)).toEqual({
      inSec: 1.5,
      audioOnly: true,
      lufs: -14,
      quality: 'high',
      out: '12',
    })
    // The field takes words as well as numbers, so a word must come through unchanged where '-14'
    // became a number.
    expect(renderInput({ lufs: 'social' })).toEqual({ lufs: 'social' })
  })
})

it('tells what is wrong with a request as a whole', () => {
  // The error's own message holds the first fault, here the sentence that lists the methods.
  // 'editorTool' is a method in the command table but not one that this request may call.
  expect(() => validate(callRequestSchema, { method: 'editorTool' })).toThrow(
    /^Request validation failed: .*describeVoices/,
  )
  // A fault of the request itself has no field to name, so its path is "$".
  expect(faultsOf(callRequestSchema, 7)).toEqual([expect.stringMatching(/^\$: /)])
  expect(validate(callRequestSchema, { method: 'describeVoices' })).toEqual({
    method: 'describeVoices',
    input: {},
  })
})

describe('a lifecycle edit request', () => {
  // The part before the "#" is the caller id of an earlier operation, the part after it points
  // into that operation's answer.
  const reference = { $ref: 't1#/trackId' }
  const add = { op: 'addTrack', callerId: 't1' }
  // `fields` comes last, so a case can put a reference in the place of the plain trackId 'x'.
  const move = (fields: object) => ({ op: 'moveTrack', callerId: 't2', trackId: 'x', ...fields })
  const badReference = 'reference must target a prior callerId from an ID-valued field'

  // Each case has a name, the operations and the complete list of faults. A reference must look
  // back to an operation before its own, stand in a field that takes an ID and have a pointer
  // after the caller id; one case breaks each of these.
  it.each([
    ['a reference to an earlier answer', [add, move({ trackId: reference })], []],
    ['one caller id twice', [add, add], ['ops.1.callerId: callerId must be unique']],
    ['no caller id', [{ op: 'addTrack' }], ['ops.0.callerId: callerId is required and invalid']],
    ['a reference to itself', [{ ...add, above: reference }], [`ops.0.above: ${badReference}`]],
    [
      'one in a name',
      [add, { op: 'addTrack', callerId: 't2', name: reference }],
      [`ops.1.name: ${badReference}`],
    ],
    ['one without a pointer', [add, move({ trackId: { $ref: 't1' } })], [`ops.1.trackId: ${badReference}`]],
  ])('is judged by %s', (_, ops, faults) => {
    // The whole list is compared, so a second fault for the same mistake fails the case too.
    expect(faultsOf(lifecycleEditRequestSchema, { ops })).toEqual(faults)
  })

  // Editing and probing need the revision once they persist, and a probe that does not persist
  // passes without it. An update needs it even though the request says nothing of persisting.
  it('needs the revision that it changes, unless forced', () => {
    const request = { ops: [add], persist: true }
    const fault = expect.stringContaining('expectedRevision is required')
    expect(faultsOf(lifecycleEditRequestSchema, request)).toEqual([fault])
    expect(faultsOf(lifecycleEditRequestSchema, { ...request, force: true })).toEqual([])
    expect(faultsOf(mediaProbeRequestSchema, {})).toEqual([])
    expect(faultsOf(mediaProbeRequestSchema, { persist: true })).toEqual([fault])
    expect(faultsOf(projectUpdateRequestSchema, { updates: { name: 'A' } })).toEqual([fault])
  })
})

it('saves whatever project the studio makes, and nothing that it could not open', () => {
  // Values from the edges of what the studio offers: a very tall canvas, a rate that is no whole
  // number and a colour with its opacity.
  const canvas = { width: 1080, height: 7680, fps: 29.97, backgroundColor: '#10182080' }
  const made = createProject({ name: 'A film', ...canvas, colorSpace: 'display-p3' })
  const project = {
    ...made,
    metadata: { ...made.metadata, scene3d: { exposure: 1 }, loudness: 'web' },
    fonts: [{ family: 'Inter' }],
    timeline: { tracks: [], items: [], markers: [] },
  }
  // `force` keeps the missing revision from counting as a fault. `change` replaces whole top-level
  // fields, so the case with fps 0 has to bring the rest of the metadata along.
  const save = (change: object) =>
    faultsOf(projectSaveRequestSchema, { project: { ...project, ...change }, force: true })
  expect(save({})).toEqual([])
  expect(save({ metadata: { ...made.metadata, fps: 0 } })).toHaveLength(1)
  expect(save({ id: '../elsewhere' })).toHaveLength(1)
  expect(save({ colour: 'red' })).toHaveLength(1)
  // The name loses its outer spaces and the rate is not rounded.
  expect(validate(projectCreateRequestSchema, { name: ' A film ', fps: 23.976 })).toEqual({
    name: 'A film',
    fps: 23.976,
  })
})

it('takes plain edit operations without caller ids, and picture types in any case', () => {
  // The same operation is judged differently by the two kinds of request: a lifecycle edit demands
  // a caller id, a plain edit refuses one as an unknown field.
  expect(faultsOf(editRequestSchema, { project: 'p', ops: [{ op: 'addTrack' }] })).toEqual([])
  expect(
    faultsOf(editRequestSchema, { project: 'p', ops: [{ op: 'addTrack', callerId: 'a' }] }),
  ).toHaveLength(1)
  expect(validate(frameRequestSchema, { project: 'p', format: 'PNG' })).toMatchObject({ format: 'png' })
  expect(faultsOf(frameRequestSchema, { project: 'p', quality: 1.5 })).toHaveLength(1)
})

// Each row holds a schema, the raw option and what should come out. A text that does not fit is
// handed on as it is, so '12px' stays '12px' and the empty text does not turn into 0, which
// `Number` would make of it. In a list each entry is converted by itself: '1, 2,x' gives 1, 2 and
// 'x'. The titles show the row's index.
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
