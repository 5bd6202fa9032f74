/*
 * Pins down which layers vanish because others read them, which clip a layer stands behind, how a
 * group orders its layers, and how a matte request turns into a job. The timelines are built by
 * `layer`, which writes the order into the track id, and `orderOf` reads it back, so no track
 * records are needed. A greater order lies lower in the picture. One test adds an effect to the
 * registry before it builds its items, because consumed inputs are looked up there by effect type.
 */
import { describe, expect, it } from 'vitest'
import type { SubjectMatte, TimelineItem } from '../records'
import { drawingGroups } from './drawing-groups'
import { registerCustomGpuEffects } from './effect-registry'
import { matteSourceIds, matteSourceItemAt, occlusionSourceAt } from './matte-sources'
import { segmentationJobFor } from './segmentation-job'
import { makeClip } from './timeline-fixture'

/**
 * `fields` is spread last, so it can replace what the fixture sets, such as the type or the media
 * id.
 */
const layer = (id: string, order: number, from: number, end: number, fields: object = {}) =>
  ({ ...makeClip(id, `V${order}`, from, end), ...fields }) as TimelineItem
/**
 * `V3` gives 3.
 */
const orderOf = (item: TimelineItem) => Number(item.trackId.slice(1))
const matte = { kind: 'person' }

it('follows a matte through its cuts and hides all its pieces, not its sound', () => {
  // The sound shares the origin `o` with both pieces of the shape, so a match by origin alone
  // would hide it too.
  const items = [
    layer('shape', 1, 0, 50, { originId: 'o' }),
    layer('rest', 1, 50, 100, { originId: 'o' }),
    layer('sound', 3, 0, 100, { originId: 'o', type: 'audio' }),
    layer('masked', 2, 0, 100, { trackMatte: { itemId: 'shape', mode: 'alpha' } }),
  ]
  expect(matteSourceIds(items)).toEqual(new Set(['shape', 'rest']))
  expect(matteSourceItemAt(items, 'shape', 20)?.id).toBe('shape')
  // `shape` ends at 50, so frame 70 falls to the other piece of the same origin.
  expect(matteSourceItemAt(items, 'shape', 70)?.id).toBe('rest')
  expect(matteSourceItemAt(items, 'shape', 200)).toBeUndefined()
})

it('hides a layer behind the subject of the nearest clip below it', () => {
  const text = layer('text', 2, 0, 100, { occlusion: { mode: 'behind' } })
  // `bottom` stands before `near` in the list, so taking the first match without sorting would
  // fail.
  const items = [
    layer('above', 1, 0, 100, { subjectMatte: matte }),
    text,
    layer('plain', 3, 0, 100),
    layer('bottom', 5, 0, 100, { subjectMatte: matte }),
    layer('near', 4, 0, 50, { subjectMatte: matte }),
  ]
  const sourceAt = (frame: number, item = text) => occlusionSourceAt(item, items, orderOf, frame)?.id
  // At 10 both `near` (4) and `bottom` (5) lie below the text (2), and the smaller order wins. At
  // 60 `near` has ended, and at 200 nothing covers the frame.
  expect([sourceAt(10), sourceAt(60), sourceAt(200)]).toEqual(['near', 'bottom', undefined])
  // A named source is taken even though it lies above the layer.
  expect(sourceAt(10, { ...text, occlusion: { mode: 'behind', sourceId: 'above' } } as TimelineItem)).toBe(
    'above',
  )
})

it('draws the layers of a group inside it, bottom first', () => {
  const group = { type: 'controller', controllerKind: 'group' }
  const inGroup = { transformParent: { parentItemId: 'group' } }
  const items = [
    layer('group', 1, 0, 9, group),
    layer('upper', 2, 0, 9, inGroup),
    layer('lower', 3, 0, 9, inGroup),
    layer('hidden', 4, 0, 9, inGroup),
    layer('free', 5, 0, 9),
  ]
  const groups = (isGroupDrawn: boolean) =>
    drawingGroups(items, {
      isDrawn: (item) => item.id !== 'hidden',
      isGroupDrawn: () => isGroupDrawn,
      orderOf,
    })
  // Order 3 lies below order 2, so `lower` comes first.
  expect(
    groups(true)
      ?.layersOf('group')
      .map((item) => item.id),
  ).toEqual(['lower', 'upper'])
  expect([groups(true)?.groupOf('upper')?.id, groups(true)?.groupOf('free')]).toEqual(['group', undefined])
  expect(groups(false)?.groupOf('upper')).toBeUndefined()
  // Without the group item the layers point to a parent that is not in the list, which leaves no
  // groups.
  expect(drawingGroups(items.slice(1), { isDrawn: () => true, isGroupDrawn: () => true, orderOf })).toBeNull()
})

it('takes away the layers that others read, but never the reader or the group around it', () => {
  // One input takes its layer away, the other merely looks at it. The cast lets the entry carry
  // just the fields this test needs.
  registerCustomGpuEffects([
    {
      id: 'test-reader',
      params: {},
      custom: { inputs: [{ name: 'eats', consume: true }, { name: 'sees' }] },
    } as never,
  ])
  const effect = (enabled: boolean, eats: string) => ({
    effects: [{ id: 'e', enabled, effect: { gpuEffectType: 'test-reader', params: { eats, sees: 'seen' } } }],
  })
  // `off` would eat `seen`, but its effect is disabled. `self` names itself and `member` names the
  // group around it, so `eaten` is the one id left.
  const items = [
    layer('reader', 1, 0, 9, effect(true, 'eaten')),
    layer('off', 1, 0, 9, effect(false, 'seen')),
    layer('self', 1, 0, 9, effect(true, 'self')),
    layer('member', 1, 0, 9, { ...effect(true, 'group'), transformParent: { parentItemId: 'group' } }),
    layer('group', 1, 0, 9, { type: 'controller', controllerKind: 'group' }),
    layer('eaten', 1, 0, 9),
    layer('seen', 1, 0, 9),
  ]
  expect(matteSourceIds(items)).toEqual(new Set(['eaten']))
})

describe('segmentationJobFor', () => {
  // 60 frames at 30 per second make the job's end of 2 seconds.
  const job = (subjectMatte: SubjectMatte, fields: object = {}) =>
    segmentationJobFor(layer('clip', 1, 0, 60, { subjectMatte, ...fields }), 30)

  it('asks for persons and subjects, with a point only where one was picked', () => {
    // A person gets no point in the job, even when the matte carries one.
    expect(job({ kind: 'person', point: [0.5, 0.5] })?.job).toEqual({
      op: 'matte',
      kind: 'person',
      start: 0,
      end: 2,
    })
    expect(job({ kind: 'subject', point: [0.1, 0.2] })?.job).toMatchObject({ point: [0.1, 0.2], at: 0 })
    expect(job({ kind: 'person' })?.key).toMatch(/^matte-person-[0-9a-f]{16}$/)
  })

  it('finds a stored result by all that shapes it, and by nothing else', () => {
    const object: SubjectMatte = { kind: 'object', point: [0.5, 0.5], at: 1 }
    const key = job(object)?.key
    // Cutting out and moving the clip along the timeline leave the stored result valid, so the key
    // must stay.
    expect(job({ ...object, cutOut: true }, { from: 500 })?.key).toBe(key)
    const others = [
      job({ ...object, candidate: 1 }),
      job({ ...object, strokes: [{ mode: 'add', radius: 0.1, points: [] }] }),
      job(object, { sourceEnd: 50 }),
    ]
    // Four different keys: the first, another candidate, added strokes and a shorter source range.
    expect(new Set([key, ...others.map((other) => other?.key)]).size).toBe(4)
  })

  it.each([
    ['an object that nobody picked', { kind: 'object' }, {}],
    ['a still', matte, { type: 'image' }],
    ['no medium', matte, { mediaId: undefined }],
  ])('has no work for %s', (_, subjectMatte, fields) => {
    expect(job(subjectMatte as SubjectMatte, fields)).toBeUndefined()
  })
})
