/*
 * Runs edit_timeline operations against a small timeline filled anew for each test, and reads the
 * results back from the stores and the receipt. Two tables cover the plain cases: edits that
 * succeed as a single undo step, and edits that are refused without a trace. The tests after them
 * cover what a row cannot show: notes in the summary, ids in the data, and work that spans several
 * calls. Many expected numbers rest on the places of the clips in the shared fixture, so a change
 * there reaches most of the tests.
 */
import { beforeEach, expect, it } from 'vitest'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CompositionNavigationStore, TopLevelSequencesStore } from '@/document/core/navigation-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import { openEditor, startRun } from '../core/editor-fixture'
// Loaded here, as the first test would run out of time on a busy machine.
import './edit-timeline'

/**
 * Ends at frame 90 on V3, which decides where other clips fit on that track. Text and textSpans
 * both have three lines, and the rewording tests rely on that match.
 */
const TITLE = {
  id: 'title',
  type: 'text',
  trackId: 'V3',
  from: 0,
  durationInFrames: 90,
  label: 'Title',
  text: 'One\nTwo\nThree',
  textSpans: [{ text: 'One' }, { text: 'Two' }, { text: 'Three' }],
} as TimelineItem

/**
 * Bound to clip a by source.clipId, which is how operations that name a reach this item. The empty
 * cues and the line in transcript are separate: the correction is read from the transcript.
 */
const CAPTIONS = {
  id: 'captions',
  type: 'subtitle',
  trackId: 'V4',
  from: 0,
  durationInFrames: 100,
  label: 'Captions',
  mediaId: 'media',
  source: { type: 'transcript', mediaId: 'media', clipId: 'a' },
  cues: [],
  transcript: { updatedAt: 1, cues: [{ id: 'cue', startSeconds: 0, endSeconds: 1, text: 'Helo' }] },
  captionPresentation: { recipeId: 'clean-highlight', recipeVersion: 1 },
} as unknown as TimelineItem

// On V1, a fills 0–100 and b 100–200, so they meet at frame 100 for transitions and ripples. The
// clip sound is linked to a and has the same span. V2 is locked for the refusal that needs such a
// track.
beforeEach(() => {
  openEditor()
  // The test that makes sequences ends with an id in this store, which must not reach the next
  // test.
  TopLevelSequencesStore.getState().setTopLevelSequenceIds([])
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, { linkedGroupId: 'pair' }),
      makeClip('b', 'V1', 100, 200),
      makeClip('sound', 'A1', 0, 100, { linkedGroupId: 'pair' }),
      TITLE,
      CAPTIONS,
    ],
    tracks: { V2: { locked: true } },
  })
})

const item = (id: string) => ItemsStore.getState().itemById.get(id)
/**
 * Starts a new run for each call. Tests whose calls build on one another within a run take call
 * from startRun themselves.
 */
const edit = (...operations: object[]) => startRun().call('edit_timeline', { summary: 'Edit', operations })

// Each row gives a name, an operation, a reader and what it should find. The reader is a function
// because it has to run after the edit. Trimming 30 frames off a leaves 0–70 and pulls b to
// 70–170; at half speed the 100 frames of a last 200, which pushes b to 200–300. Captions are
// addressed through clip a, not by their own id, and T3 finds the track V3.
it.each<[string, object, () => unknown, unknown]>([
  [
    'moves a clip up to the next one, on a track named as in the snapshot',
    { type: 'move_clip', itemId: 'b', atFrame: 90, trackId: 'T3' },
    () => item('b'),
    { trackId: 'V3', from: 90 },
  ],
  [
    'splits linked clips together',
    { type: 'split_clip', itemId: 'a', atFrame: 40 },
    () => spansOnTrack('A1'),
    [
      [0, 40],
      [40, 100],
    ],
  ],
  [
    'trims a clip and moves later ones up',
    { type: 'trim_clip', itemId: 'a', edge: 'end', frames: 30, ripple: true },
    () => spansOnTrack('V1'),
    [
      [0, 70],
      [70, 170],
    ],
  ],
  [
    'plays a clip at half its speed, and later ones make room',
    { type: 'set_speed', itemId: 'a', speed: 0.5 },
    () => spansOnTrack('V1'),
    [
      [0, 200],
      [200, 300],
    ],
  ],
  [
    'keys the source time, the last frame included',
    {
      type: 'set_time_remap',
      itemId: 'b',
      keys: [
        { frame: 99, seconds: 1 },
        { frame: 0, seconds: 4, easing: 'ease-out' },
      ],
    },
    () => KeyframesStore.getState().getKeyframesForItem('b')?.properties[0]?.keyframes,
    [
      { frame: 0, value: 4, easing: 'ease-out' },
      { frame: 99, value: 1 },
    ],
  ],
  [
    'ramps the speed',
    { type: 'set_speed_ramp', itemId: 'b', keys: [{ frame: 10, speed: 2 }] },
    () => KeyframesStore.getState().getKeyframesForItem('b')?.properties,
    [{ property: 'speedRamp', keyframes: [{ frame: 10, value: 2 }] }],
  ],
  [
    'blends frames',
    { type: 'set_frame_blending', itemId: 'b', mode: 'interpolate' },
    () => item('b'),
    { frameBlending: 'interpolate' },
  ],
  [
    'rewords a text whose parts keep their lines',
    { type: 'update_text', itemId: 'title', text: 'A\nB\nC' },
    () => item('title'),
    { text: 'A\nB\nC', textSpans: [{ text: 'A' }, { text: 'B' }, { text: 'C' }] },
  ],
  [
    'corrects a caption line',
    { type: 'set_caption_text', itemId: 'a', cueId: 'cue', text: 'Hello' },
    () => item('captions'),
    { transcript: { cues: [{ text: 'Hello' }] } },
  ],
  [
    'restyles the captions of a clip',
    { type: 'set_caption_style', itemIds: ['a'], casing: 'upper', writingMode: 'vertical-rl' },
    () => item('captions'),
    { captionPresentation: { casing: 'upper', writingMode: 'vertical-rl' } },
  ],
  [
    'hides the captions of a clip',
    { type: 'set_captions_enabled', itemIds: ['a'], enabled: false },
    () => item('captions'),
    { hidden: true },
  ],
  [
    'joins clips by a transition',
    {
      type: 'add_transition',
      leftItemId: 'a',
      rightItemId: 'b',
      presentation: 'dissolve',
      durationFrames: 20,
    },
    () => TransitionsStore.getState().transitions,
    [{ leftClipId: 'a', rightClipId: 'b', durationInFrames: 20 }],
  ],
])('%s, as one undo step', async (_, operation, read, expected) => {
  // Kept from before the edit, to compare with what the undo brings back.
  const { items } = ItemsStore.getState()
  const receipt = await edit(operation)
  expect(receipt).toMatchObject({ status: 'success' })
  expect(read()).toMatchObject(expected as object)
  // One step even where an operation touches several items, such as a split that also cuts the
  // linked sound.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items).toEqual(items)
})

// Several rows sit just past a limit. The title ends at 90, so b overlaps it at 89, while the
// table above moves it to 90. A clip of 100 frames has 99 as its last, so a time key at 100 lies
// outside. Two lines of text cannot fill three parts.
it.each<[string, object, string]>([
  ['one frame too many', { type: 'move_clip', itemId: 'b', atFrame: 89, trackId: 'V3' }, 'overlaps a clip'],
  [
    'captions without their clip',
    { type: 'move_clip', itemId: 'captions', atFrame: 500 },
    'follow their clip',
  ],
  [
    'a title among sounds',
    { type: 'add_title', text: 'x', trackId: 'A1', atFrame: 500, durationFrames: 9 },
    'Choose an unlocked compatible track.',
  ],
  [
    'a title on a locked track',
    { type: 'add_title', text: 'x', trackId: 'V2', atFrame: 500, durationFrames: 9 },
    'Choose an unlocked compatible track.',
  ],
  [
    'a source time past the clip',
    { type: 'set_time_remap', itemId: 'b', keys: [{ frame: 100, seconds: 0 }] },
    'Time-remap key frames must be inside the clip, counted from its start.',
  ],
  [
    'two speeds at a frame',
    {
      type: 'set_speed_ramp',
      itemId: 'b',
      keys: [
        { frame: 3, speed: 1 },
        { frame: 3, speed: 2 },
      ],
    },
    'Give each speed-ramp key one frame.',
  ],
  [
    'a part without its line',
    { type: 'update_text', itemId: 'title', text: 'A\nB' },
    'This text is laid out in 3 parts, one per line: give update_text 3 lines of text',
  ],
  [
    'captions as a title',
    { type: 'update_text', itemId: 'captions', text: 'A' },
    'Use set_caption_text for captions; update_text applies only to native text layers.',
  ],
  [
    'a longer transition than the handles allow',
    {
      type: 'add_transition',
      leftItemId: 'a',
      rightItemId: 'b',
      presentation: 'dissolve',
      durationFrames: 250,
    },
    'The transition needs more source handles for that duration.',
  ],
  [
    'a composition with another transition',
    {
      type: 'add_transition',
      leftItemId: 'a',
      rightItemId: 'b',
      compositionId: 'x',
      presentation: 'dissolve',
      durationFrames: 20,
    },
    "compositionId goes with presentation 'composition' only.",
  ],
  ['nothing to restyle', { type: 'set_caption_style', itemIds: ['a'] }, 'Specify a caption style'],
  ['a sequence there is not', { type: 'rename_sequence', sequenceId: 'x', name: 'y' }, 'No sequence "x"'],
  ['the end of Main', { type: 'delete_sequence', sequenceId: 'main' }, 'Main always stays'],
  ['a plain clip', { type: 'dissolve_compound_clip', itemId: 'b' }, 'Choose a compound clip wrapper'],
])('refuses %s and leaves all as it was', async (_, operation, message) => {
  const { items } = ItemsStore.getState()
  // A valid volume change goes first, so the refusal of the second operation also has to leave the
  // first without effect.
  const receipt = await edit({ type: 'set_volume', itemIds: ['b'], volumeDb: -6 }, operation)
  expect(receipt).toMatchObject({ status: 'invalid', summary: expect.stringContaining(message) })
  // Compares by identity, which is stricter than equal contents: the store must hold the very same
  // array as before.
  expect(ItemsStore.getState().items).toBe(items)
})

it('tells which transitions an edit costs', async () => {
  const cut = { leftItemId: 'a', rightItemId: 'b', presentation: 'dissolve', durationFrames: 20 }
  await edit({ type: 'add_transition', ...cut })
  // Nesting b puts a wrapper in its place, so the transition loses one of the two clips it joined.
  const { summary } = await edit({ type: 'create_compound_clip', itemIds: ['b'] })
  expect(summary).toContain('This removed 1 transition whose clips no longer meet.')
})

it('tells that another shape of the canvas leaves the footage as it is', async () => {
  const canvas = { type: 'set_canvas', width: 1080, height: 1920 }
  expect((await edit(canvas)).summary).toContain('quobrix reframe sequence makes it.')
  // 540 × 960 has the same shape as 1080 × 1920, both 0.5625 wide to 1 high, so a change of size
  // alone brings no note.
  expect((await edit({ ...canvas, width: 540, height: 960 })).summary).not.toContain('reframe')
})

it('tells of the silence that another speed leaves between ambience', async () => {
  // The clip street crosses frame 100, where a ends and the slower speed needs 100 more frames.
  // Making room there cuts A2, though the edit names a clip on V1.
  const ambience = [makeClip('street', 'A2', 0, 150), makeClip('office', 'A2', 150, 400)]
  fillTimeline({ items: [...ItemsStore.getState().items, ...ambience] })
  const { summary } = await edit({ type: 'set_speed', itemId: 'a', speed: 0.5 })
  expect(summary).toContain('Also cut: “A2”.')
})

it('keeps text changes that belong to a preset, in the order in which they show', async () => {
  const source = { kind: 'preset', presetId: 'text:decode', applicationId: 'x' }
  // One change is the title's own and the other belongs to a preset, told apart by source.
  const textChanges = [
    { id: 'own', frame: 10, text: 'Old', fontSize: 20 },
    { id: 'preset', frame: 30, text: 'Preset', source },
  ]
  ItemsStore.getState()._updateItem('title', { textSpans: undefined, textChanges } as never)
  const change = { type: 'set_text_changes', itemId: 'title' }
  // Given out of order on purpose: the result must be sorted by frame, with the preset's change at
  // 30 between the two.
  await edit({
    ...change,
    changes: [
      { frame: 40, text: 'Last' },
      { frame: 10, text: 'New' },
    ],
  })
  // The change at frame 10 keeps its id and font size because the frame matches an existing one.
  // The new one at 40 takes over the size 20, though the operation gives none.
  expect(item('title')).toMatchObject({
    textChanges: [
      { id: 'own', frame: 10, text: 'New', fontSize: 20 },
      { id: 'preset', frame: 30 },
      { frame: 40, text: 'Last', fontSize: 20 },
    ],
  })
  // An empty list takes away the title's own changes and leaves the preset's.
  await edit({ ...change, changes: [] })
  expect(item('title')).toMatchObject({ textChanges: [{ id: 'preset' }] })
})

it('tells the id of a new transition, by which later calls change it', async () => {
  const cut = { leftItemId: 'a', rightItemId: 'b' }
  const added = await edit({ type: 'add_transition', ...cut, presentation: 'dissolve', durationFrames: 20 })
  const id = TransitionsStore.getState().transitions[0]?.id
  expect(added.data).toMatchObject({ transitions: [{ transitionId: id, ...cut }] })
  // An edit that adds no transition has no such field at all, rather than an empty list.
  expect((await edit({ type: 'move_clip', itemId: 'title', atFrame: 10 })).data).not.toHaveProperty(
    'transitions',
  )
})

it('makes sequences, works on in the last one, renames and deletes them', async () => {
  // The same run serves all the calls here, as the sequence opened by the first is the one the
  // later calls work in.
  const { call } = startRun()
  const run = (...operations: object[]) => call('edit_timeline', { summary: 'Sequences', operations })
  // 'MAIN ' finds the main timeline in spite of its capitals and the space at the end.
  const made = await run(
    { type: 'create_sequence', name: 'Short' },
    { type: 'create_sequence', from: 'MAIN ' },
  )
  expect(made.summary).toBe(
    'Sequences Made "Short", "Main timeline copy 1". Later commands without --sequence work in "Main timeline copy 1".',
  )
  const [shortId, copyId] = (made.data as { sequences: { id: string }[] }).sequences.map(({ id }) => id)
  // The copy holds all five items of the fixture.
  expect(getTimelineForComposition(copyId!).items).toHaveLength(5)

  const listed = await call('list_compositions', { sequences: true })
  expect(CompositionNavigationStore.getState().activeCompositionId).toBe(copyId)
  expect(listed.data).toMatchObject({
    sequences: [{ id: 'main', clipCount: 5 }, { name: 'Short' }, { id: copyId, isOpen: true }],
  })

  // Names the sequence by its name in another case, where the deletions below use ids.
  const rename = { type: 'rename_sequence', sequenceId: 'short' }
  expect(await run({ ...rename, name: 'main' })).toMatchObject({
    summary: 'Another timeline is named "main": choose a name of its own.',
  })
  // A sequence may take its own name in other letters: the check for names in use must not count
  // the sequence itself.
  expect((await run({ ...rename, name: 'SHORT' })).summary).toBe(
    'Sequences Renamed sequence “Short” to “SHORT”.',
  )
  // The copy is still open from the first call, so it cannot be deleted from within.
  expect(await run({ type: 'delete_sequence', sequenceId: copyId! })).toMatchObject({
    summary: expect.stringContaining('is open: delete it from another timeline (add --sequence main).'),
  })
  await run({ type: 'delete_sequence', sequenceId: shortId! })
  // Main is not in this list, so the copy alone remains.
  expect(TopLevelSequencesStore.getState().topLevelSequenceIds).toEqual([copyId])
})

it('nests clips in a compound clip and puts them back', async () => {
  const { call } = startRun()
  const run = (operation: object) => call('edit_timeline', { summary: 'Nest', operations: [operation] })
  const nested = await run({ type: 'create_compound_clip', itemIds: ['b'], name: 'Intro' })
  expect(nested).toMatchObject({ status: 'success' })
  // Found by its type, as the wrapper's id is made during the edit.
  const wrapper = ItemsStore.getState().items.find(({ type }) => type === 'composition')!
  const listed = await call('list_compositions', {})
  expect(listed).toMatchObject({
    summary: '1 compound clips; nesting goes 1 levels below the open timeline.',
    data: { compositions: [{ name: 'Intro', itemCount: 1, wrapperCount: 1 }], total: 1 },
  })
  // An offset past the end gives an empty page, while total still counts them all.
  expect((await call('list_compositions', { offset: 9 })).data).toMatchObject({ compositions: [], total: 1 })
  await run({ type: 'dissolve_compound_clip', itemId: wrapper.id })
  // The wrapper gives b back at its old place, 100–200.
  expect(spansOnTrack('V1')).toEqual([
    [0, 100],
    [100, 200],
  ])
})

it('replaces a shot everywhere, with its sound and in compound clips', async () => {
  // The replacement has 25 frames per second against 30, so source frames must be converted, and
  // the short one lasts 2 seconds. A clip of 100 frames at 30 per second plays 3.33 seconds, more
  // than that.
  const film = { mimeType: 'video/mp4', fps: 30, duration: 9, width: 640, height: 360, audioCodec: 'aac' }
  const media = { ...film, id: 'media', fileName: 'old.mp4' }
  const other = { ...film, id: 'other', fileName: 'new.mp4', fps: 25 }
  const short = { ...other, id: 'short', fileName: 'short.mp4', duration: 2 }
  MediaLibraryStore.setState({ mediaById: { media, other, short } as never })
  for (const id of ['media', 'other', 'short']) setServedMediaUrl(id, `http://127.0.0.1/${id}`)
  // Nesting b first puts one of the three uses of the footage inside a compound clip. The other
  // two are a and its linked sound.
  await edit({ type: 'create_compound_clip', itemIds: ['b'], name: 'Scene' })
  const replace = { type: 'replace_media', assetId: 'media' }
  const refused = await edit({ ...replace, replacementAssetId: 'short' })
  expect(refused.summary).toContain('“short.mp4” lasts 2.00 s, but a clip plays 3.33 s of “old.mp4”')
  const replaced = await edit({ ...replace, replacementAssetId: 'other' })
  expect(replaced.summary).toContain('“new.mp4” takes the place of “old.mp4” in 3 clips, 1 of them')
  for (const id of ['a', 'sound']) {
    expect(item(id)).toMatchObject({ mediaId: 'other', from: 0, durationInFrames: 100, sourceFps: 25 })
  }
  // Source frames now count at 25 per second: 100 × 25 / 30 is 83.3, rounded to 83.
  expect(item('a')).toMatchObject({ sourceStart: 0, sourceEnd: 83, linkedGroupId: 'pair' })
  // The captions were transcribed from the old footage, so they go with it.
  expect(item('captions')).toBeUndefined()
  const scene = ItemsStore.getState().items.find(({ type }) => type === 'composition')!
  const [nested] = getTimelineForComposition(scene.compositionId!).items
  // The nested clip played source frames 100 to 200, which become 83.3 and 166.7, rounded to 83
  // and 167.
  expect(nested).toMatchObject({ mediaId: 'other', sourceStart: 83, sourceEnd: 167 })
  const { summary } = await edit({ type: 'delete_clips', itemIds: [nested!.id] })
  expect(summary).toContain('lies on “Scene”, not on the open timeline')
  // The refused deletion left no step of its own, so one undo reaches the replacement and takes it
  // back both inside the compound clip and on the open timeline.
  stepEditorHistory('undo')
  expect(getTimelineForComposition(scene.compositionId!).items[0]?.mediaId).toBe('media')
  expect(item('captions')).toBeDefined()
})

it('writes Chinese letters alone as the language of the film does', async () => {
  // The titles start 30 frames apart and last 20, all past frame 90, so none overlaps another or
  // the fixture's title on V3.
  const addTitle = async (text: string, atFrame: number) => {
    await edit({ type: 'add_title', text, trackId: 'V3', atFrame, durationFrames: 20 })
    return ItemsStore.getState().items.find((title) => title.text === text)!.textLanguage
  }
  // The order of these three matters. The first has Chinese letters alone while no title shows a
  // language yet, and the second has kana, which needs no mark. The third is again Chinese letters
  // alone, but the film now holds kana, so it is marked as Japanese.
  expect(await addTitle('花火', 200)).toBeUndefined()
  expect(await addTitle('はなび', 230)).toBeUndefined()
  expect(await addTitle('大会', 260)).toBe('ja')
})

it('tells of transform values that do not show', async () => {
  const turn = (transform: object) => edit({ type: 'set_transform', itemIds: ['title'], transform })
  // A key on y alone: the note must name y and not x, which is set in the same call.
  KeyframesStore.getState()._addKeyframes([{ itemId: 'title', property: 'y', frame: 0, value: 5 }])
  expect((await turn({ x: 3, y: 9 })).summary).toMatch(/^Edit\.? y of “Title” has keyframes, so its resting/)
  expect((await turn({ rotationY: 9 })).summary).toContain("rotationY needs the layer's 3D switch")
  const flat = { type: 'set_layer_switches', itemIds: ['title'], threeD: true }
  // The switch is set earlier in the same batch, so z already shows when the transform is judged,
  // and the summary stays without a note.
  const { summary } = await edit(flat, { type: 'set_transform', itemIds: ['title'], transform: { z: 9 } })
  expect(summary).toBe('Edit')
})

it('tells that the layers of a group stay where only the group is named', async () => {
  const box = { type: 'controller', controllerKind: 'group' } as object
  // Belongs to the group through its parent, not through its track.
  const held = { type: 'shape', transformParent: { parentItemId: 'box' } } as object
  ItemsStore.getState()._addItems([
    makeClip('box', 'V1', 300, 350, box),
    makeClip('held', 'V3', 300, 350, held),
  ])
  const { summary } = await edit({ type: 'move_clip', itemId: 'box', atFrame: 320 })
  expect(summary).toContain('The layers of the group stay: name them too (held)')
  // With both named no layer is left behind, so the note falls away.
  expect((await edit({ type: 'delete_clips', itemIds: ['box', 'held'] })).summary).toBe('Edit')
})
