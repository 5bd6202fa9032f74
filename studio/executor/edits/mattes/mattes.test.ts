/*
 * Runs the matte and occlusion tools by name against a small timeline and checks three things: the
 * fields written to the clips, the summaries put to the person in `asked`, and the wording of
 * refusals. Each test starts from the same five clips, with the object model reported as usable
 * and no desktop global, so a test that needs people or lifted subjects calls `onMac` first. Ports
 * are replaced by assignment, which keeps the models out of the tests.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { SubjectMatte } from '@/document/records'
import { openEditor, startRun } from '../../core/editor-fixture'
import { executorPorts } from '../../core/ports'

// Only the file lookup is replaced; the rest of the module stays real. Without a file
// `read_matte_candidates` would refuse before it reached the port.
vi.mock('@/storage/library/media-lookup', async (original) => ({
  ...(await original<object>()),
  getMediaFileById: async () => new Blob(['film']),
}))

/**
 * With this global the vision check passes. Tests that leave it out show what works, or is
 * refused, without a Mac.
 */
const onMac = () => vi.stubGlobal('quobrixDesktop', { vision: {} })

beforeEach(() => {
  openEditor()
  // Null means that there is no problem. Setting it before each test also undoes the refusal that
  // one test below puts here.
  executorPorts.objectMatteProblem = async () => null
  // V1 is the top layer and V3 the lowest footage. `talk` and `walk` meet at frame 50 on one
  // track, so together they lie under the whole of `title`, with `sea` below them.
  fillTimeline({
    items: [
      makeClip('title', 'V1', 0, 100, { type: 'text', text: 'Behind me' }),
      makeClip('talk', 'V2', 0, 50),
      makeClip('walk', 'V2', 50, 100),
      makeClip('sea', 'V3', 0, 100),
      makeClip('music', 'A1', 0, 100),
    ],
  })
})
afterEach(() => vi.unstubAllGlobals())

/**
 * Reads the store anew at each call, so it shows the clip as the last edit left it.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)!
/**
 * Writes the matte straight into the store, past the tools and their checks, to set up a state.
 */
const give = (id: string, subjectMatte: SubjectMatte) =>
  ItemsStore.getState()._updateItem(id, { subjectMatte })

describe('mattes', () => {
  it('cuts people out of several clips as one step, and gives the shots back whole', async () => {
    onMac()
    const { call, asked } = startRun()
    expect((await call('matte_person', { itemIds: ['talk', 'walk'], cutOut: true })).status).toBe('success')
    expect(asked[0]).toMatchObject({ summary: 'Cut out the people in 2 clips' })
    expect([item('talk'), item('walk')].map(({ subjectMatte }) => subjectMatte)).toEqual([
      { kind: 'person', cutOut: true },
      { kind: 'person', cutOut: true },
    ])
    // The title now names `talk` as its subject, so taking the matte off must clear the title's
    // occlusion too.
    await call('place_behind_subject', { itemIds: ['title'], subjectId: 'talk' })
    await call('remove_matte', { itemIds: ['talk', 'walk'] })
    expect(item('talk')).not.toHaveProperty('subjectMatte')
    expect(item('title')).not.toHaveProperty('occlusion')
  })

  it('lifts the subject that a point names at its moment of the source', async () => {
    onMac()
    const { call, asked } = startRun()
    // The call leaves out `cutOut`, yet the matte has it: defaults are filled in before the
    // handler runs. At 30 frames a second, frame 52 is 52 / 30 = 1.7333 s, stored as 1.733.
    await call('lift_subject', { itemId: 'walk', x: 0.25, y: 0.5, atFrame: 52 })
    expect(item('walk').subjectMatte).toEqual({
      kind: 'subject',
      point: [0.25, 0.5],
      at: 1.733,
      cutOut: true,
    })
    expect(asked[0]!.summary).toBe('Lift the subject at 0.25, 0.50 of walk')
    // `walk` begins at frame 50, so 49 is the nearest frame that must be refused.
    expect((await call('lift_subject', { itemId: 'walk', x: 0, y: 0, atFrame: 49 })).summary).toContain(
      'does not show at frame 49',
    )
  })

  it('picks an object by any two corners, then corrects the mask by brush and by click', async () => {
    const { call } = startRun()
    // The corners come as bottom right, then top left, and are stored as left, top, right, bottom.
    // No Mac is needed for an object matte.
    await call('matte_box', { itemId: 'talk', box: [0.8, 0.9, 0.2, 0.1] })
    const picked = { kind: 'object', at: 0, box: [0.2, 0.1, 0.8, 0.9], cutOut: true }
    expect(item('talk').subjectMatte).toEqual(picked)
    const stroke = { mode: 'add', radius: 0.1, points: [[0.5, 0.5]] }
    await call('refine_matte', { itemId: 'talk', strokes: [stroke] })
    // A second stroke on the same frame is added to the first, and `cutOut` changes alone while
    // the box stays.
    await call('refine_matte', { itemId: 'talk', strokes: [stroke], cutOut: false })
    expect(item('talk').subjectMatte).toEqual({ ...picked, cutOut: false, strokes: [stroke, stroke] })
    // A click replaces the box as the pick. Frame 30 is second 1 while the strokes belong to
    // second 0, so they go; `cutOut` stays false from the step before.
    await call('refine_matte', { itemId: 'talk', x: 0.4, y: 0.6, candidate: 1, atFrame: 30 })
    expect(item('talk').subjectMatte).toEqual({
      kind: 'object',
      at: 1,
      point: [0.4, 0.6],
      candidate: 1,
      cutOut: false,
    })
  })

  // Each row fails for one reason. The tiny box is 0.4 high but only 0.005 wide, under the
  // smallest side of 0.01, and the last row is refused because `onMac` is not called.
  it.each([
    ['a tiny box', 'matte_box', { itemId: 'talk', box: [0.5, 0.5, 0.505, 0.9] }, 'The box is too small'],
    ['sound', 'matte_box', { itemId: 'music', box: [0, 0, 1, 1] }, 'music is not a video clip'],
    ['half a point', 'refine_matte', { itemId: 'talk', x: 0.5 }, 'Give both x and y, or neither.'],
    ['strokes on nothing', 'refine_matte', { itemId: 'talk', cutOut: true }, 'talk has no object matte'],
    ['people off the Mac', 'matte_person', { itemIds: ['talk'] }, 'vision framework of a Mac'],
  ] as const)('refuses %s', async (_, tool, args, reason) => {
    expect((await startRun().call(tool, args)).summary).toContain(reason)
  })
})

it.each([
  ['matte_box', { itemId: 'talk', box: [0, 0, 1, 1] }],
  ['refine_matte', { itemId: 'talk', x: 0.5, y: 0.5 }],
] as const)('%s refuses at once where no model cuts objects out', async (tool, args) => {
  executorPorts.objectMatteProblem = async () => 'Convert the model first.'
  const { call, asked } = startRun()
  expect((await call(tool, args)).summary).toContain('Convert the model first.')
  // The model is checked before a plan is made, so the person is never asked about an edit that
  // could not be worked out.
  expect(asked).toEqual([])
})

describe('occlusion', () => {
  it('finds the subjects under the layers, and gives footage without a matte one', async () => {
    onMac()
    const { call, asked } = startRun()
    const partial = { mode: 'partial', split: 0.4, part: 'lower' }
    await call('occlude_layers', { itemIds: ['title'], ...partial })
    expect(asked[0]!.summary).toBe('Occlude 1 layer by the subject under them (partial)')
    expect(item('title').occlusion).toEqual(partial)
    // No clip had a matte, so the footage on the highest track under the title gets one. `sea`
    // lies under the title too, but a track lower, and stays bare.
    expect(['talk', 'walk', 'sea'].map((id) => item(id).subjectMatte?.kind)).toEqual([
      ...['person', 'person', undefined],
    ])
    // Front is the state without occlusion, so the field is removed and not stored as a mode.
    await call('occlude_layers', { itemIds: ['title'], mode: 'front' })
    expect(item('title')).not.toHaveProperty('occlusion')
  })

  it('needs no Mac for an object matte', async () => {
    // An object matte on the source is what spares this test the `onMac` call; a bare clip would
    // be given a person matte and need it.
    give('sea', { kind: 'object', at: 0, box: [0, 0, 1, 1] })
    const { call, asked } = startRun()
    await call('place_behind_subject', { itemIds: ['title', 'talk'], subjectId: 'sea' })
    expect(item('title').occlusion).toEqual({ mode: 'behind', sourceId: 'sea' })
    await call('place_behind_subject', { itemIds: ['title', 'talk'], subjectId: null })
    expect(asked[1]!.summary).toBe('Bring 2 layers out from behind their subject')
    expect(item('title')).not.toHaveProperty('occlusion')
  })

  // The first two rows are caught by different checks: one compares the clips themselves, the
  // other the keys of their matte sources. In the third, `sea` has no footage below it, and
  // `music` is no video clip.
  it.each([
    ['its own subject', 'place_behind_subject', { itemIds: ['talk'], subjectId: 'talk' }, 'its own subject'],
    [
      'a piece of the same clip',
      'occlude_layers',
      { itemIds: ['talk'], mode: 'behind', sourceId: 'talk' },
      'talk is a piece of talk',
    ],
    [
      'nothing under the layer',
      'occlude_layers',
      { itemIds: ['sea'], mode: 'behind' },
      'No video clip from the library is under sea (sea)',
    ],
  ] as const)('refuses %s', async (_, tool, args, reason) => {
    onMac()
    expect((await startRun().call(tool, args)).summary).toContain(reason)
  })
})

describe('reads', () => {
  it('tells how far each matte is, and who stands behind it', async () => {
    const { call } = startRun()
    // Without ids only clips with a matte are looked at, and at this point there are none.
    const nothing = await call('read_matte_status', {})
    expect(nothing.summary).toBe('No clip has a person matte or a lifted subject.')
    give('talk', { kind: 'person', cutOut: true })
    give('sea', { kind: 'object', at: 0, box: [0, 0, 1, 1], erase: true })
    ItemsStore.getState()._updateItem('title', { occlusion: { mode: 'behind', sourceId: 'talk' } })
    // The key of the job tells the object matte of `sea` from the person matte of `talk`, so one
    // stub can give two states.
    executorPorts.matteJobStatus = async ({ key }) =>
      key.startsWith('matte-object') ? { state: 'working', progress: 40, fps: 3.2 } : { state: 'ready' }
    const { summary, data } = await call('read_matte_status', { itemIds: ['talk', 'sea', 'walk'] })
    // `walk` was asked for by id, so it counts among the three although it has no matte.
    expect(summary).toBe('1 of 3 mattes ready.')
    expect(data).toEqual({
      clips: [
        {
          itemId: 'talk',
          matte: 'person',
          cutOut: true,
          state: 'ready',
          behind: [{ itemId: 'title', mode: 'behind' }],
        },
        {
          itemId: 'sea',
          matte: 'object',
          cutOut: false,
          erase: true,
          state: 'working',
          progress: 40,
          fps: 3.2,
        },
        { itemId: 'walk', matte: null },
      ],
    })
  })
  it('offers the masks of a click under the numbers that refine_matte takes', async () => {
    const box: [number, number, number, number] = [0.1, 0.2, 0.3333333, 0.4]
    // The only mask has number 2, not 0, which shows that the model's number is passed on and not
    // the position in the list.
    const segmentCandidates = vi.fn(async () => [{ candidate: 2, score: 0.98765, box, area: 0.05 }])
    executorPorts.segmentCandidates = segmentCandidates
    const click = { itemId: 'walk', x: 0.2, y: 0.3 }
    const { summary, data } = await startRun().call('read_matte_candidates', click)
    // No frame is given, so the first frame of `walk` is used. The model gets the exact 50 / 30,
    // while the scores and boxes in the answer are rounded to thousandths.
    expect(segmentCandidates).toHaveBeenCalledWith(expect.any(Blob), 50 / 30, [0.2, 0.3])
    expect(summary).toBe('1 mask at 0.20, 0.30; apply one with matte refine --candidate.')
    expect(data).toMatchObject({
      candidates: [{ candidate: 2, score: 0.988, box: [0.1, 0.2, 0.333, 0.4], area: 0.05 }],
    })
  })
})
