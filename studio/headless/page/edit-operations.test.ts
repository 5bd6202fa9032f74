/*
 * Runs lists of edits through applyEdits on a small project and checks the timeline, the details
 * and the sentences of refusals. The helper loads the same three media each time, so a test can
 * pass a returned project in again to go on from it. Edits of one list run in order, and a later
 * one reaches what an earlier one made through its callerId. Frame counts follow from a timeline
 * of 30 frames a second against a film of 25.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Project, TimelineItem } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import type { SentEdit } from '../records'
import { createProject } from './documents'
import { applyEdits } from './edit-operations'

// The edits with gpu-gaussian-blur name the effect by its id, so the built-in ones are registered
// before the first test.
beforeAll(registerBuiltInEffects)

/**
 * Holds just the fields that the tests read. Details differ by kind of edit and the cast in the
 * helper checks nothing, so a field can be undefined.
 */
interface Detail {
  id: string
  trackId: string
  from: number
}

/**
 * The film's 25 fps differs from the timeline's 30, so a mix-up of source frames and timeline
 * frames shows in the numbers.
 */
const MEDIA = [
  { id: 'film', mimeType: 'video/mp4', fileName: 'film.mp4', duration: 10, fps: 25, audioCodec: 'aac' },
  { id: 'picture', mimeType: 'image/png', fileName: 'picture.png', duration: 0, fps: 0 },
  {
    ...{ id: 'phone', mimeType: 'model/gltf-binary', fileName: 'phone.glb', duration: 0, fps: 0 },
    model: { bounds: { min: [0, 0, 0], max: [1, 2, 0.1] }, animations: [] },
  },
]

async function edit(ops: SentEdit[], project: Project = createProject({ name: 'Test' })) {
  const media = MEDIA.map((metadata) => ({
    mediaId: metadata.id,
    url: `http://127.0.0.1/media/${metadata.id}`,
    metadata: { ...metadata, width: 640, height: 360, tags: [] } as never,
  }))
  const answer = await applyEdits({ project, media, ops })
  const { timeline } = answer.project
  const details = answer.results.map(({ detail }) => detail as Detail)
  // The cast hides a miss: an id that is not on the main timeline gives undefined. Layers in
  // compositions are not searched.
  const item = (id: string) => timeline!.items.find((entry) => entry.id === id) as TimelineItem
  return { ...answer, timeline: timeline!, details, item }
}

const text = (id: string, fields = {}) => ({ op: 'addText', id, ...fields })

it('answers the loaded document when there is nothing to do', async () => {
  const { applied, project, timeline } = await edit([])
  expect(applied).toBe(0)
  expect(project).toMatchObject({ name: 'Test', schemaVersion: 63 })
  expect(timeline).toMatchObject({ tracks: [], items: [] })
})

it('keeps all that the edits do not touch', async () => {
  // Holds view state, markers and an unreadable plan beside empty tracks and items. As toEqual
  // compares the whole object, a field dropped or rewritten between loading and answering fails
  // the test.
  const timeline = {
    tracks: [],
    items: [],
    markers: [{ id: 'm', frame: 3, color: '#ff0000' }],
    inPoint: 1,
    outPoint: 9,
    masterBusDb: -3,
    plan: { unreadable: true },
    currentFrame: 4,
    zoomLevel: 2,
    scrollPosition: 5,
    assetOrganization: { folders: [{ id: 'f', name: 'Shots', parentId: null }], assets: [] },
  }
  const project = { ...createProject({ name: 'Test' }), timeline } as unknown as Project
  expect((await edit([], project)).timeline).toEqual(timeline)
})

it('gives a text the defaults, and places it on a track that was made before', async () => {
  // The pointer bg#/trackId reads trackId from the detail of the edit called bg, so the track must
  // be added before the text that names it.
  const { timeline, item, details } = await edit([
    { op: 'addTrack', name: 'Titles', callerId: 'bg' },
    text('a', { trackId: { $ref: 'bg#/trackId' } }),
    text('b', { from: 30, text: 'Hi' }),
  ])
  expect(item('a')).toEqual({
    id: 'a',
    type: 'text',
    label: 'Text',
    text: 'Text',
    color: '#ffffff',
    fontSize: 80,
    from: 0,
    durationInFrames: 90,
    trackId: details[0]!.trackId,
    transform: { x: 0, y: 0, width: 1536, height: 324, rotation: 0, opacity: 1 },
  })
  expect(item('b').label).toBe('Hi')
  // The first track is taken at these frames, so the text gets one above it.
  const orders = new Map(timeline.tracks.map(({ id, order }) => [id, order]))
  // A lower order stands higher. Text a holds frames 0 to 90 and b starts at 30, so they can't
  // share a track.
  expect(orders.get(item('b').trackId)).toBeLessThan(orders.get(item('a').trackId)!)
})

it('places media with their sound, one after the other, and stores no address of the session', async () => {
  const { timeline, details, item, project } = await edit([
    { op: 'addClip', mediaId: 'film', sourceRange: [2, 4] },
    { op: 'addClip', mediaId: 'picture', durationInFrames: 15 },
    { op: 'addClip', mediaId: 'film', audio: false },
  ])
  // Without a from, each clip starts where the last one ends: two seconds give 60 frames, and the
  // picture's 15 put the third at 75.
  expect(details.map(({ from }) => from)).toEqual([0, 60, 75])
  // Source bounds count film frames, 2 × 25 = 50 and 4 × 25 = 100, while the duration counts
  // timeline frames, 2 × 30 = 60.
  expect(item(details[0]!.id)).toMatchObject({ sourceStart: 50, sourceEnd: 100, durationInFrames: 60 })
  // With no range the whole film is used, 10 × 30 = 300 frames, and audio: false mutes the clip in
  // place of adding a sound layer.
  expect(item(details[2]!.id)).toMatchObject({ durationInFrames: 300, embeddedAudioMuted: true })
  expect(timeline.items.filter(({ type }) => type === 'audio')).toHaveLength(1)
  expect(JSON.stringify(project)).not.toContain('127.0.0.1')
  expect((await edit([], project)).timeline.items).toEqual(timeline.items)
})

it('places a range of seconds exactly, between two frames of the film too', async () => {
  const { details, item, timeline } = await edit([{ op: 'addClip', mediaId: 'film', sourceRange: [0.5, 1] }])
  // Half a second is film frame 12.5, which is stored as 13 with a remainder of -0.5 so that the
  // exact start can be had back. The end, 25, is whole, and 0.5 × 30 gives 15 frames.
  const exact = { sourceStart: 13, sourceRemainder: -0.5, sourceEnd: 25, durationInFrames: 15 }
  expect(item(details[0]!.id)).toMatchObject(exact)
  expect(timeline.items.find(({ type }) => type === 'audio')).toMatchObject(exact)
})

it('gives a model that comes without a depth its own', async () => {
  // The height doubles as the start, so the two models stand at frames 100 and 200 and don't
  // collide on their one track.
  const model = (id: string, source: object, height: number) => ({
    op: 'addItem',
    item: {
      ...{ id, type: 'model', trackId: { $ref: 'track#/trackId' }, from: height, durationInFrames: 10 },
      ...{ threeD: true, source, transform: { x: 0, y: 0, width: 100, height } },
    },
  })
  const { item } = await edit([
    { op: 'addTrack', callerId: 'track' },
    model('plane', { kind: 'primitive', shape: 'plane' }, 100),
    model('phone', { kind: 'gltf', mediaId: 'phone' }, 200),
  ])
  expect(item('plane').transform?.depth).toBe(1)
  // The phone's bounds are 1 by 2 and it is shown at 100 by 200, a scale of 100, so its depth of
  // 0.1 becomes 10.
  expect(item('phone').transform?.depth).toBe(10)
})

it('runs each kind of edit as it is asked', async () => {
  // The order counts, as each edit works on what the last one left. Text a starts with 60 frames,
  // the cut at 40 leaves 40 once the right part is removed, and the trims of 10 and 5 leave 25.
  const { item, timeline, details } = await edit([
    text('a', { durationInFrames: 60 }),
    { op: 'split', id: 'a', frame: 40, callerId: 'cut' },
    { op: 'removeItems', ids: [{ $ref: 'cut#/rightId' }] },
    { op: 'trimStart', id: 'a', amount: 10 },
    { op: 'trimEnd', id: 'a', amount: 5 },
    { op: 'moveItem', id: 'a', from: 100 },
    { op: 'setTransform', id: 'a', transform: { x: 50, opacity: 0.5 } },
    { op: 'updateItem', id: 'a', updates: { text: 'Changed', fontWeight: 'bold', transform: { y: 7 } } },
    { op: 'addEffect', itemId: 'a', gpuEffectType: 'gpu-gaussian-blur', callerId: 'blur' },
    { op: 'addEffect', itemId: 'a', gpuEffectType: 'gpu-gaussian-blur' },
    { op: 'removeEffect', itemId: 'a', effectId: { $ref: 'blur#/effectId' } },
    { op: 'addKeyframe', itemId: 'a', property: 'rotation', frame: 5, value: 45, easing: 'ease-in' },
    { op: 'addKeyframe', itemId: 'a', property: 'y', frame: 5, value: 45 },
    { op: 'removeKeyframes', itemId: 'a', property: 'y' },
    text('b', { from: 100 }),
    { op: 'setTransformParent', id: 'b', parentItemId: 'a' },
  ])
  expect(timeline.items).toHaveLength(2)
  expect(item('a')).toMatchObject({ from: 100, durationInFrames: 25, text: 'Changed', fontWeight: 'bold' })
  expect(item('a').transform).toMatchObject({ x: 50, y: 7, width: 1536, opacity: 0.5 })
  // Two blurs were added and the first was removed by its reference, so removal must go by the
  // effect's id and not by its type.
  expect(item('a').effects).toHaveLength(1)
  expect(item('b').transformParent?.parentItemId).toBe('a')
  const [lane, ...others] = timeline.keyframes![0]!.properties
  expect(lane).toMatchObject({
    property: 'rotation',
    keyframes: [{ frame: 5, value: 45, easing: 'ease-in' }],
  })
  // Holds whether the emptied y lane is dropped or kept without keys.
  expect(others.flatMap(({ keyframes }) => keyframes)).toEqual([])
  expect(details.at(-1)).toEqual({ id: 'b', parentItemId: 'a' })
})

it('joins clips by a transition, and tells when a change of it finds no room', async () => {
  // Seconds 2 to 4 of a ten-second film leave recording before and after each clip, which a
  // transition draws on.
  const clips = [
    { op: 'addClip', mediaId: 'film', sourceRange: [2, 4], audio: false, callerId: 'a' },
    { op: 'addClip', mediaId: 'film', sourceRange: [2, 4], audio: false, callerId: 'b' },
  ]
  const fade = { op: 'addTransition', leftClipId: { $ref: 'a#/id' }, rightClipId: { $ref: 'b#/id' } }
  const { timeline, project, details } = await edit([...clips, { ...fade, durationInFrames: 20 }])
  expect(timeline.transitions).toMatchObject([{ durationInFrames: 20, presentation: 'fade' }])

  const { id } = details[2]!
  const update = { op: 'updateTransition', id }
  const slower = await edit([{ ...update, durationInFrames: 30 }], project)
  expect(slower.timeline.transitions![0]!.durationInFrames).toBe(30)
  // The clips last 60 frames each, so 500 can't fit, and the refusal must reach the caller as an
  // error, not as an unchanged project.
  await expect(edit([{ ...update, durationInFrames: 500 }], project)).rejects.toThrow(
    `updateTransition("${id}") was rejected: durationInFrames=500 — the transition is unchanged.`,
  )
  const unknown = edit([{ ...update, presentation: 'zzz' }], project)
  await expect(unknown).rejects.toThrow('Operation 1 (updateTransition): Choose a registered transition')
  // With its last transition gone the timeline has no transitions field at all, so readers must
  // not expect an empty list.
  expect((await edit([{ op: 'removeTransition', id }], project)).timeline.transitions).toBeUndefined()
})

it('names the clip whose recording is too short for a transition, and the way out', async () => {
  const clip = (id: string, sourceRange: [number, number]) => {
    return { op: 'addClip', mediaId: 'film', sourceRange, audio: false, callerId: id }
  }
  const fade = { op: 'addTransition', leftClipId: { $ref: 'a#/id' }, rightClipId: { $ref: 'b#/id' } }
  const ops = (start: number) => [clip('a', [2, 4]), clip('b', [start, 4]), { ...fade, durationInFrames: 20 }]
  // A 20-frame transition takes 10 frames from before the second clip's start, and at 0 there are
  // none. Ten frames at 30 a second are just over 0.333 s, which the hint rounds up to 0.34, as
  // 0.33 would fall short.
  await expect(edit(ops(0))).rejects.toThrow(
    /^Operation 3 \(addTransition\): The transition needs more source handles for that duration\. "[^"]+" lacks 10 frames of its recording: start its sourceRange 0.34 s later\. Frames that fit here: 1\.$/,
  )
  // Following the advice must work: 0.34 s gives 10.2 frames, enough for the 10.
  expect((await edit(ops(0.34))).timeline.transitions).toHaveLength(1)
})

it('reorders tracks among their own kind', async () => {
  const names = async (ops: SentEdit[]) =>
    (await edit(ops)).timeline.tracks.toSorted((a, b) => a.order - b.order).map(({ name }) => name)
  const track = (name: string, fields = {}) => ({ op: 'addTrack', name, callerId: name, ...fields })
  const at = (name: string) => ({ $ref: `${name}#/trackId` })
  const three = [track('a'), track('b'), track('c', { below: at('b') }), track('s', { kind: 'audio' })]
  // A new track without a place goes on top, so b stands above a; c goes right below b, and the
  // audio track comes after the video ones.
  expect(await names(three)).toEqual(['b', 'c', 'a', 's'])
  const move = { op: 'moveTrack', trackId: at('a') }
  expect(await names([...three, { ...move, above: at('b') }])).toEqual(['a', 'b', 'c', 's'])
  await expect(names([...three, { ...move, below: at('s') }])).rejects.toThrow(
    'below: "s" is not a video track in the same group as "a"; a track moves among its own kind (b, c, a).',
  )
  await expect(names([...three, { ...move, below: at('a') }])).rejects.toThrow(
    'A track cannot go next to itself',
  )
})

it('finds layers inside compositions', async () => {
  const project = createProject({ name: 'Test' })
  const track = { id: 't', name: 'V1', kind: 'video', order: 0 }
  const layer = { type: 'text', text: 'In', trackId: 't', from: 0, durationInFrames: 30, label: '' }
  const inner = {
    id: 'c',
    name: 'Intro',
    editorKind: 'composite-2d',
    fps: 30,
    width: 100,
    height: 100,
    durationInFrames: 30,
    tracks: [track],
    items: [{ ...layer, id: 'in' }],
  }
  const nested = {
    ...project,
    timeline: { tracks: [track], items: [{ ...layer, id: 'out' }], compositions: [inner] },
  } as Project

  const changed = await edit([{ op: 'updateItem', id: 'in', updates: { text: 'Changed' } }], nested)
  expect(changed.details).toEqual([{ id: 'in', composition: 'Intro' }])
  expect(changed.timeline.compositions![0]!.items[0]!.text).toBe('Changed')
  const removed = await edit([{ op: 'removeItems', ids: ['out', 'in'] }], nested)
  // The removed ids keep the order of the request, though the composition's layer goes first, and
  // the main timeline is not listed among the compositions.
  expect(removed.details).toEqual([{ removed: ['out', 'in'], compositions: ['Intro'] }])
  expect([...removed.timeline.items, ...removed.timeline.compositions![0]!.items]).toEqual([])
  await expect(edit([{ op: 'setTransformParent', id: 'in', parentItemId: 'out' }], nested)).rejects.toThrow(
    'setTransformParent names layers on different timelines ("in" in Intro; "out" in Main timeline). An op edits one timeline: give each its own op.',
  )
})

it('restyles the captions of clips, with the middle of their lines at a height of the frame', async () => {
  // The link to a clip is source.clipId, and style edits name the clip, not the caption layer.
  const caption = (clipId: string, y: number) => ({
    id: `captions-${clipId}`,
    type: 'subtitle',
    trackId: 'C',
    from: 0,
    durationInFrames: 60,
    label: 'Captions',
    mediaId: 'film',
    source: { type: 'transcript', mediaId: 'film', clipId },
    cues: [],
    transcript: { updatedAt: 1, cues: [{ id: 'cue', startSeconds: 0, endSeconds: 1, text: 'Hello' }] },
    transform: { x: 0, y, width: 900, height: 200, rotation: 0, opacity: 1 },
    captionPresentation: { recipeId: 'clean-highlight', recipeVersion: 1 },
  })
  const clip = (id: string, from: number) => ({
    id,
    type: 'video',
    trackId: 'V',
    from,
    durationInFrames: 60,
    label: id,
    mediaId: 'film',
    sourceStart: 0,
    sourceEnd: 60,
    sourceFps: 30,
  })
  // Caption b is moved to frame 60, to match its clip and to keep clear of caption a on track C.
  const timeline = {
    tracks: ['C', 'V'].map((id, order) => ({ id, name: id, kind: 'video', order })),
    items: [clip('a', 0), clip('b', 60), caption('a', 216), { ...caption('b', 108), from: 60 }],
  }
  const project = { ...createProject({ name: 'Test' }), timeline } as Project
  const style = { op: 'setCaptionStyle', ids: ['a', 'b'], centerYPercent: 80, casing: 'upper' }
  const { details, item } = await edit([style], project)
  // One height of the frame needs a value for each layer, as the boxes stand at y 216 and 108: 80
  // becomes 85 for a and 95 for b, in the order of ids.
  expect(details[0]).toEqual({ ids: ['a', 'b'], centerYPercent: 80, yPercent: [85, 95] })
  expect(item('captions-b')).toMatchObject({
    captionPresentation: { recipeId: 'clean-highlight', casing: 'upper', position: { yPercent: 95 } },
  })
  await expect(edit([{ ...style, yPercent: 3 }], project)).rejects.toThrow('give yPercent or centerYPercent')
  const unknown = { op: 'setCaptionStyle', ids: ['a'], recipeId: 'none' }
  await expect(edit([unknown], project)).rejects.toThrow('no caption style “none”')
})

// Each row has a name, the edits and a part of the message. The last edit is the refused one,
// apart from the repeated names, which fail before any edit runs. Some sit right on the border: a
// layer of 90 frames covers 0 to 89, so a cut at 90 is outside, a trim of 90 would leave nothing
// and a start at 89 still collides.
it.each<[string, SentEdit[], string]>([
  [
    'a repeated name',
    [
      { ...text('a'), callerId: 'x' },
      { ...text('b'), callerId: 'x' },
    ],
    'Duplicate edit callerId',
  ],
  [
    'an unknown track',
    [text('a', { trackId: 'no' })],
    'trackId: track "no" does not exist. Tracks: none. Add one',
  ],
  [
    'an unknown layer',
    [{ op: 'split', id: 'no', frame: 3 }],
    'Operation 1 (split): Clip no no longer exists.',
  ],
  ['a taken id', [text('a'), text('a', { from: 200 })], 'there is a layer "a" already'],
  [
    'a cut outside the layer',
    [text('a'), { op: 'split', id: 'a', frame: 90 }],
    '2 (split): Split inside the clip',
  ],
  ['too long a trim', [text('a'), { op: 'trimEnd', id: 'a', amount: 90 }], 'Trim fewer frames than'],
  [
    'taken frames',
    [{ ...text('a'), callerId: 'a' }, text('b', { from: 89, trackId: { $ref: 'a#/trackId' } })],
    'already holds "a" at frames 0 to 90',
  ],
  [
    'a field of another type',
    [text('a'), { op: 'updateItem', id: 'a', updates: { speed: 'x' } }],
    'speed="x"',
  ],
  [
    'a field that no layer has',
    [text('a'), { op: 'updateItem', id: 'a', updates: { colour: '#fff', transform: { opcity: 0 } } }],
    'a text layer can\'t have colour="#fff" (did you mean color?), opcity=0 (did you mean opacity?)',
  ],
  ['a field of other layers', [text('a'), { op: 'updateItem', id: 'a', updates: { volume: 2 } }], 'volume=2'],
  [
    'a value out of range',
    [text('a'), { op: 'addEffect', itemId: 'a', gpuEffectType: 'gpu-gaussian-blur', params: { radius: -5 } }],
    'radius must be from',
  ],
  [
    'a property of other layers',
    [text('a'), { op: 'addKeyframe', itemId: 'a', property: 'zoom', frame: 0, value: 1 }],
    'zoom property does not animate on text layers',
  ],
  [
    'to remove keys that are not there',
    [
      text('a'),
      { op: 'addKeyframe', itemId: 'a', property: 'x', frame: 0, value: 1 },
      { op: 'removeKeyframes', itemId: 'a', property: 'position' },
    ],
    'no keys on position. It has them on: x',
  ],
  [
    'a track of another kind',
    [{ op: 'addTrack', kind: 'audio', callerId: 's' }, text('a', { trackId: { $ref: 's#/trackId' } })],
    'track "A1" takes no text layer',
  ],
  [
    'a caption style for a clip without captions',
    [text('a'), { op: 'setCaptionStyle', ids: ['a'], casing: 'upper' }],
    'setCaptionStyle: “a” has no captions yet; caption it first (quobrix caption add --item-ids a).',
  ],
  ['unknown media', [{ op: 'addClip', mediaId: 'no' }], 'the workspace has no media "no"'],
])('refuses %s in a sentence', async (_, ops, message) => {
  await expect(edit(ops)).rejects.toThrow(message)
})
