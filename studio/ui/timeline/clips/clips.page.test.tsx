/*
 * Drives the whole timeline panel in a real browser with mouse moves, presses and drags, and
 * checks the stored items, the undo steps and what is drawn. Before each test the same five clips
 * are laid out on three tracks at a fixed zoom, so that a frame number converts directly into a
 * place on the screen. Drags go through a mouse helper whose beforeRelease hook looks at the
 * preview while the document is still unchanged. The stores outlive a test, so settings changed
 * within one are put back there.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { HistoryStore, registerEditFollowUp, stepEditorHistory } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { TimelineItem } from '@/document/records'
import { requestReverseItems } from '@/editing/clips/clip-modes'
import { splitItem } from '@/editing/clips/split'
import { EditModePreviewStore } from '@/editing/interaction/edit-previews'
import { reverseConformService } from '@/media/reverse/reverse-conform-service'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { keepSubtitlesOnFilm } from '@/text/captions/imported-subtitles'
import '@/ui/kit/theme.css'
import { WordsRequestStore } from '@/ui/panels/inspector/words-request'
import { TimelinePanel } from '../timeline-panel'
import { dragMouse, moveMouse, nextFrame } from './mouse-fixture'
import { previewedClip } from './previewed-clip'

/**
 * The zoom set below matches this: a drag over 30 frames covers 60 pixels.
 */
const PIXELS_PER_FRAME = 2

let root: Root

const element = (selector: string) => document.querySelector<HTMLElement>(selector)!
/**
 * The type hides that the result may be null, which the test of the far clip relies on.
 */
const clip = (id: string) => element(`[data-item-id="${id}"]`)
/**
 * Each committed edit should add one, so this tells a single commit from several, and a refused
 * edit from a made one.
 */
const steps = () => HistoryStore.getState().undoStack.length
const item = (id: string) => ItemsStore.getState().itemById.get(id)!

/** A place over a lane: `share` counts down its height. */
function at(trackId: string, frame: number, share = 0.6): { x: number; y: number } {
  const { top, height } = element(
    `#timeline-track-sections [data-track-id="${trackId}"]`,
  ).getBoundingClientRect()
  const scroller = element('[data-timeline-scroll-container]')
  const { left } = scroller.getBoundingClientRect()
  // With nothing scrolled, frame 90 lies 180 pixels from the left side of the scroller.
  return { x: left + frame * PIXELS_PER_FRAME - scroller.scrollLeft, y: top + height * share }
}

async function openTimeline(items: Parameters<typeof fillTimeline>[0]): Promise<void> {
  fillTimeline(items)
  SelectionStore.getState().setActiveTool('select')
  useTimelineStore.setState({ scrollPosition: 0, snapEnabled: true })
  // Gives 0.6, which is 60 pixels a second at 30 frames a second.
  TimelineZoomStore.getState().setLevel((PIXELS_PER_FRAME * 30) / 100)
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { position: 'fixed', inset: '0' })
  root = createRoot(host)
  root.render(<TimelinePanel />)
  // The first render is not finished when render returns, and the places are measured from the
  // page.
  await expect.element(page.getByRole('toolbar')).toBeVisible()
  await nextFrame()
}

beforeAll(async () => {
  // The tests with subtitles of a film depend on this: it fits the lines to their film as part of
  // the edit.
  registerEditFollowUp('imported-subtitles', keepSubtitlesOnFilm)
  await openTestWorkspace()
})
beforeEach(async () => {
  await page.viewport(1000, 500)
  // On V1 the first two clips touch at 100 and a gap runs from 200 to 260. The shot and the sound
  // are linked; the title has no source end and so does not count as media.
  await openTimeline({
    items: [
      makeClip('title', 'V2', 60, 120, { type: 'text', sourceEnd: undefined }),
      makeClip('shot', 'V1', 0, 100, { linkedGroupId: 'pair' }),
      makeClip('next', 'V1', 100, 200),
      makeClip('later', 'V1', 260, 340),
      makeClip('sound', 'A1', 0, 100, { linkedGroupId: 'pair' }),
    ],
  })
})
afterEach(() => {
  // React has to let go of its nodes before the body is emptied.
  root.unmount()
  document.body.replaceChildren()
})

describe('a clip that is dragged', () => {
  test('snaps to the start of the next one and commits once, on release', async () => {
    // Its end would lie 3 frames short of 260.
    await dragMouse(at('V2', 90), at('V2', 227), {
      // The drag covers 137 frames, which would put the title at 197 to 257. Snapping its end to
      // 260 moves it to 200.
      beforeRelease() {
        // Until the release the move exists as a preview alone.
        expect(item('title').from).toBe(60)
        expect(SelectionStore.getState().activeSnapTarget?.frame).toBe(260)
      },
    })
    expect(spansOnTrack('V2')).toEqual([[200, 260]])
    expect(steps()).toBe(1)
    expect(SelectionStore.getState().selectedItemIds).toEqual(['title'])
    stepEditorHistory('undo')
    expect(spansOnTrack('V2')).toEqual([[60, 120]])
  })

  test('takes its linked sound along and stops where something is in the way', async () => {
    // Sixty frames to the left close the gap exactly, so the clip comes to lie against the one
    // that ends at 200.
    await dragMouse(at('V1', 300), at('V1', 240))
    expect(spansOnTrack('V1')).toEqual([
      [0, 100],
      [100, 200],
      [200, 280],
    ])
    // The linked pair moves by 300 frames, past the clip that now ends at 280.
    await dragMouse(at('V1', 50), at('V1', 350))
    expect([item('shot').from, item('sound').from]).toEqual([300, 300])
    // One step for each drag: the linked sound does not add its own.
    expect(steps()).toBe(2)
  })

  test('goes to another track, or above the first one to a new one', async () => {
    await dragMouse(at('V1', 300), at('V2', 300))
    expect(item('later').trackId).toBe('V2')
    const { top } = element('[data-timeline-ruler]').getBoundingClientRect()
    // A few pixels below the top of the ruler is above the first lane, which asks for a new track.
    await dragMouse(at('V2', 300), { x: at('V2', 300).x, y: top + 4 })
    const { tracks } = ItemsStore.getState()
    expect(tracks).toHaveLength(4)
    // An order below zero puts the new track before the first one.
    expect(tracks.find((track) => track.id === item('later').trackId)?.order).toBeLessThan(0)
  })

  test('keeps its track where another one has no room in view', async () => {
    // The next clip now reaches to 260, where a very long one begins, so V1 has no room near the
    // pointer. The title still moves by the 200 frames of the drag, on its own track.
    ItemsStore.getState()._updateItem('next', { durationInFrames: 160 })
    ItemsStore.getState()._updateItem('later', { durationInFrames: 100_000 })
    await dragMouse(at('V2', 90), at('V1', 290))
    expect(spansOnTrack('V2')).toEqual([[260, 320]])
  })

  test('leaves a copy behind with Alt held', async () => {
    // The drag covers 100 frames: one clip stays at 260 and the other lies at 360.
    await dragMouse(at('V1', 300), at('V1', 400), { modifier: 'alt' })
    expect(spansOnTrack('V1').slice(-2)).toEqual([
      [260, 340],
      [360, 440],
    ])
    expect(steps()).toBe(1)
  })

  test('changes places with the one beside it, which shows that already', async () => {
    // Ninety frames to the left would put the clip at 10, in the middle of the shot. Instead the
    // two trade places, and the linked sound follows the shot to 100.
    await dragMouse(at('V1', 150), at('V1', 60), {
      async beforeRelease() {
        // The preview is in the store at once but in the page after the next render.
        await nextFrame()
        expect(clip('shot').style.getPropertyValue('--clip-from')).toBe('100')
      },
    })
    expect([item('next').from, item('shot').from, item('sound').from]).toEqual([0, 100, 100])
    expect(steps()).toBe(1)
  })

  test('without its linked sound tells how far out of step both come', async () => {
    // Unlinked, so that the sound moves away from its shot.
    useTimelineStore.setState({ linkedSelectionEnabled: false })
    await dragMouse(at('A1', 50), at('A1', 80), {
      async beforeRelease() {
        await nextFrame()
        const badges = [...document.querySelectorAll('.quobrix-clip-sync-badge')].map(
          (badge) => badge.textContent,
        )
        // Thirty frames are one second, hence 00:01:00; the sign tells the direction.
        expect(badges.toSorted()).toEqual(['+00:01:00', '+00:01:00', '-00:01:00'])
      },
    })
    // The store is shared with the tests that follow.
    useTimelineStore.setState({ linkedSelectionEnabled: true })
  })

  test('stays where it was after Escape', async () => {
    await dragMouse(at('V1', 300), at('V1', 400), {
      // The button is still down when Escape arrives, so the release that comes after it must not
      // commit.
      beforeRelease: () => userEvent.keyboard('{Escape}'),
    })
    expect(item('later').from).toBe(260)
    expect(steps()).toBe(0)
    expect(document.querySelector('.quobrix-clip-ghosts')).toBeNull()
  })
})

describe('an edge', () => {
  test('is trimmed as far as its neighbour lets it, and shows where it will be', async () => {
    // The pointer asks for 112 frames to the left, but the neighbour ends at 200, so the edge
    // stops after 60.
    await dragMouse(at('V1', 262), at('V1', 150), {
      beforeRelease() {
        const { left } = clip('later').getBoundingClientRect()
        expect(left).toBeCloseTo(at('V1', 200).x, 0)
        // Two texts run together: the clip grows by 60 frames, 00:02:00, to 140 frames, 00:04:20.
        expect(element('.quobrix-floating-label').textContent).toBe('+00:02:0000:04:20')
        expect(document.body.className).toContain('timeline-cursor-trim-left')
        expect(getComputedStyle(document.body).cursor).toMatch(/ 18 12, ew-resize$/)
        // With the pointer captured by the body, the drag goes on wherever the pointer moves.
        expect(document.body.hasPointerCapture(1)).toBe(true)
      },
    })
    // The start of the source moves back by the same 60 frames, so the rest of the picture keeps
    // its time.
    expect(item('later')).toMatchObject({ from: 200, durationInFrames: 140, sourceStart: 200 })
    expect(steps()).toBe(1)
    expect(document.body.className).not.toContain('timeline-cursor')
    expect(document.querySelector('.quobrix-floating-label')).toBeNull()
  })

  test('moves with those of selected layers that end there too', async () => {
    // Both layers now end at 360, while the third selected clip ends at 200. Pulling the shared
    // end by 30 frames makes 60 into 90 and 40 into 70 and leaves the 100 alone.
    ItemsStore.getState()._updateItem('later', { from: 300, durationInFrames: 60 })
    ItemsStore.getState()._updateItem('title', { from: 320, durationInFrames: 40 })
    SelectionStore.getState().selectItems(['next', 'later', 'title'])
    await nextFrame()
    await dragMouse(at('V1', 359), at('V1', 389))
    expect([item('later'), item('title'), item('next')].map((clip) => clip.durationInFrames)).toEqual([
      90, 70, 100,
    ])
  })

  test('that two clips share is rolled, and the trim tool takes later clips along', async () => {
    // Frame 101 is just right of the cut at 100. Rolling moves the cut by 20 and leaves the outer
    // ends in place.
    await dragMouse(at('V1', 101), at('V1', 121))
    expect(spansOnTrack('V1').slice(0, 2)).toEqual([
      [0, 120],
      [120, 200],
    ])
    SelectionStore.getState().setActiveTool('trim-edit')
    // Near the outer end at 200 the trim tool ripples: the clip gets 20 frames shorter and the
    // later one moves from 260 to 240.
    await dragMouse(at('V1', 197), at('V1', 177))
    expect(spansOnTrack('V1').slice(1)).toEqual([
      [120, 180],
      [240, 320],
    ])
  })
})

test('the trim tool slips what lies below the label and slides the clip by its label', async () => {
  await openTrimTool()
  // A slip of 10 frames to the left shows a later part of the source, 110 to 210, in the same
  // place.
  await dragMouse(at('V1', 150, 0.7), at('V1', 140, 0.7))
  expect(item('next')).toMatchObject({ from: 100, sourceStart: 110, sourceEnd: 210 })
  // Higher up is the label row, where the drag slides: the clip moves by 10 and the shot before it
  // grows to fill the space.
  await dragMouse(at('V1', 150, 0.15), at('V1', 160, 0.15))
  expect(spansOnTrack('V1').slice(0, 2)).toEqual([
    [0, 110],
    [110, 210],
  ])
})

test('the rate stretch gives another length and the speed that belongs to it', async () => {
  SelectionStore.getState().setActiveTool('rate-stretch')
  // Eighty frames are pressed into 40, so the speed doubles.
  await dragMouse(at('V1', 338), at('V1', 298))
  expect(item('later')).toMatchObject({ from: 260, durationInFrames: 40, speed: 2 })
})

test('the razor cuts a clip and its linked sound at the pointer', async () => {
  SelectionStore.getState().setActiveTool('razor')
  // A drag that ends where it began is a click, and the razor cuts on the click.
  await dragMouse(at('V1', 70), at('V1', 70))
  // Three clips on V1 become four. The poll gives the cut time to arrive.
  await expect.poll(() => spansOnTrack('V1').length).toBe(4)
  expect(spansOnTrack('A1')).toEqual([
    [0, 70],
    [70, 100],
  ])
  expect(steps()).toBe(1)
})

test('a fade is drawn out by its handle', async () => {
  // The handles are drawn while the clip is hovered, so the pointer has to be there before they
  // can be found.
  await moveMouse(at('V1', 300))
  const handle = clip('later').querySelector('[data-fade="in"]')!.getBoundingClientRect()
  const from = { x: handle.x + handle.width / 2, y: handle.y + handle.height / 2 }
  // Sixty pixels are 30 frames, and a fade is kept in seconds, hence 1.
  await dragMouse(from, { x: from.x + 60, y: from.y })
  expect(item('later').fadeIn).toBe(1)
  expect(steps()).toBe(1)
})

test('a fade over cuts is drawn on each piece, and held where it ends', async () => {
  // Two seconds are 60 frames, so the fade runs through the pieces 0 to 20 and 20 to 40 and ends
  // inside the one from 40 to 100.
  ItemsStore.getState()._updateItem('shot', { fadeIn: 2 })
  for (const cut of [40, 20]) splitItem('shot', cut)
  const drawn = () =>
    [...document.querySelectorAll('.quobrix-clip-fades')].map((fades) => fades.getAttribute('viewBox'))
  // Each view box begins where its piece begins within the fade, which makes the three drawings
  // one continuous curve.
  await expect.poll(() => drawn().sort()).toEqual(['0 0 20 100', '20 0 20 100', '40 0 60 100'])
  // The first two pieces lie wholly inside the fade, so its end cannot be held there.
  for (const frame of [10, 30]) {
    await moveMouse(at('V1', frame))
    expect(document.querySelector('[data-fade="in"]')).toBeNull()
  }
  await moveMouse(at('V1', 80))
  const handle = element('[data-fade="in"]').getBoundingClientRect()
  const from = { x: handle.x + handle.width / 2, y: handle.y + handle.height / 2 }
  // Thirty frames back, the fade ends at frame 30 in the second piece, so two pieces are left with
  // something to draw.
  await dragMouse(from, { x: from.x - 60, y: from.y })
  expect(item('shot').fadeIn).toBe(1)
  expect(drawn()).toHaveLength(2)
})

test('the volume line is pulled down after the pointer has rested on it', async () => {
  await moveMouse(at('A1', 50))
  const line = element('.quobrix-volume-line').getBoundingClientRect()
  const from = { x: line.x + line.width / 2, y: line.y + line.height / 2 }
  await moveMouse(from)
  // The line becomes active after a short rest of the pointer; a drag before that would not be
  // sure to take hold of it.
  await expect.poll(() => element('.quobrix-volume-line').dataset.active).toBeDefined()
  await dragMouse(from, { x: from.x, y: from.y + 10 })
  expect(item('sound').volume).toBeLessThan(-5)
  // The same press must neither move the clip nor select it.
  expect(item('sound').from).toBe(0)
  expect(SelectionStore.getState().selectedItemIds).toEqual([])
  // A click on the line, unlike a drag, does reach the clip beneath and selects it.
  element('.quobrix-volume-line').click()
  expect(SelectionStore.getState().selectedItemIds).toContain('sound')
})

test('an edge that the volume line crosses is trimmed, however long the pointer has rested there', async () => {
  await moveMouse(at('A1', 50))
  const line = element('.quobrix-volume-line').getBoundingClientRect()
  // Half a frame before the end is one pixel inside the clip, well within the edge zone.
  const edge = { x: at('A1', 99.5).x, y: line.y + line.height / 2 }
  await moveMouse(edge)
  // Gives the line time to become active, so that the edge is shown to win even then.
  await new Promise((resolve) => setTimeout(resolve, 250))
  await dragMouse(edge, { x: at('A1', 79.5).x, y: edge.y })
  expect(item('sound')).toMatchObject({ from: 0, durationInFrames: 80 })
})

test('a click right after a drag reaches what was pressed', async () => {
  const pressed = vi.fn()
  const button = document.body.appendChild(document.createElement('button'))
  button.addEventListener('click', pressed)
  const press = (target: Element, type: string) =>
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, clientX: 9, clientY: 9 }))
  // The press on the clip is released over the button, as at the end of a drag. A guard left
  // behind by it must not swallow the button's own click.
  press(clip('later'), 'pointerdown')
  press(button, 'pointerup')
  press(button, 'pointerdown')
  press(button, 'pointerup')
  button.click()
  button.remove()
  expect(pressed).toHaveBeenCalledOnce()
})

test('a locked track refuses presses, drags and the razor', async () => {
  const { tracks, setTracks } = ItemsStore.getState()
  // One track is locked; the edits below try a move, a trim and a cut on it.
  setTracks(tracks.map((track) => (track.id === 'V1' ? { ...track, locked: true } : track)))
  await nextFrame()
  await dragMouse(at('V1', 300), at('V1', 400))
  await dragMouse(at('V1', 262), at('V1', 250))
  SelectionStore.getState().setActiveTool('razor')
  await dragMouse(at('V1', 300), at('V1', 300))
  // Nothing is expected to happen, so there is no change to poll for; the pause lets a late cut
  // show itself.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(item('later')).toMatchObject({ from: 260, durationInFrames: 80 })
  expect(SelectionStore.getState().selectedItemIds).toEqual([])
  expect([steps(), clip('later').className]).toEqual([0, 'quobrix-clip cursor-not-allowed'])
})

test('clicks select with the linked clips, and with Shift one more or less', async () => {
  const selected = () => SelectionStore.getState().selectedItemIds
  await dragMouse(at('V1', 50), at('V1', 50))
  expect(selected()).toEqual(['shot', 'sound'])
  // Shift adds the title to the linked pair that the first click selected.
  await dragMouse(at('V2', 90), at('V2', 90), { modifier: 'shift' })
  await expect.poll(selected).toEqual(['shot', 'sound', 'title'])
  // Shift on one of the pair takes both out.
  await dragMouse(at('V1', 50), at('V1', 50), { modifier: 'shift' })
  await expect.poll(selected).toEqual(['title'])
})

test('a pair whose sound is let in early stays in step once the drag is over', async () => {
  // Unlinked for the trim, so that just the sound is shortened, from 100 frames to 81.
  useTimelineStore.setState({ linkedSelectionEnabled: false })
  ItemsStore.getState()._updateItems([
    ['shot', { mediaId: 'talk' }],
    ['sound', { mediaId: 'talk' }],
  ])
  await dragMouse(at('A1', 99), at('A1', 80))
  useTimelineStore.setState({ linkedSelectionEnabled: true })
  await expect.poll(() => spansOnTrack('A1')).toEqual([[0, 81]])
  await nextFrame()
  // The two still begin together; an end that differs does not put them out of step.
  expect(document.querySelector('.quobrix-clip-sync-badge')).toBeNull()
})

test('captions go to another track but keep the time of their clip, and the drag says so', async () => {
  // The captions belong to the shot through the clip id in their source, not through a linked
  // group.
  ItemsStore.getState()._addItems([
    makeClip('words', 'V2', 0, 50, {
      type: 'subtitle',
      source: { type: 'transcript', mediaId: 'talk', clipId: 'shot' },
      cues: [],
    }),
  ])
  await nextFrame()
  await moveMouse(at('V2', 25))
  // A drag along the time is refused even with Alt held, so there is neither a move nor a copy.
  await dragMouse(at('V2', 25), at('V2', 225), { modifier: 'alt' })
  expect([item('words').from, steps()]).toEqual([0, 0])
  // At its end, too, such a clip starts a move drag rather than a trim, and its length stays the
  // same.
  await dragMouse(at('V2', 49), at('V2', 30))
  expect([item('words').durationInFrames, steps()]).toEqual([50, 0])
})

// Each row gives the tool, the drag in frames and the height in the lane. The film runs from 260
// to 340, so 338 and 262 hold its edges and 300 its middle.
test.each([
  ['its end is trimmed', 'select', [338, 318], 0.6],
  ['its start is trimmed', 'select', [262, 282], 0.6],
  ['its end ripples', 'trim-edit', [338, 318], 0.6],
  ['its start ripples', 'trim-edit', [262, 282], 0.6],
  ['it slips', 'trim-edit', [300, 290], 0.7],
  ['it slides', 'trim-edit', [300, 310], 0.15],
  ['it is slowed down', 'rate-stretch', [338, 358], 0.6],
] as const)('the subtitles of a film lie where they will be while %s', async (_, tool, [from, to], share) => {
  const line = (id: string, startSeconds: number) => ({
    ...{ id, text: id, startSeconds, endSeconds: startSeconds + 1 },
  })
  // The clip uses 260 to 340 of its source, so a length of 1000 leaves room to slip and to stretch
  // an edge.
  ItemsStore.getState()._updateItem('later', { linkedGroupId: 'film', sourceDuration: 1000 })
  ItemsStore.getState()._addItems([
    makeClip('lines', 'V2', 270, 340, {
      ...{ type: 'subtitle', linkedGroupId: 'film', source: { type: 'subtitle-import' } },
      cues: [line('one', 0), line('two', 1.2)],
    } as ItemPatch),
  ])
  SelectionStore.getState().setActiveTool(tool)
  await nextFrame()
  const placeOf = ({ from, durationInFrames, cues }: TimelineItem) => ({ from, durationInFrames, cues })
  const before = placeOf(item('lines'))
  let shown: unknown
  await dragMouse(at('V1', from, share), at('V1', to, share), {
    // Taken at the last moment before the commit, through the same function that the view's
    // previews come from.
    beforeRelease() {
      shown = placeOf(previewedClip(item('lines')))
    },
  })
  // Without this the comparison below would also pass if neither the preview nor the edit had
  // touched the subtitles.
  expect(placeOf(item('lines'))).not.toEqual(before)
  expect(shown).toEqual(placeOf(item('lines')))
})

test('a double click opens a compound clip, and a title for typing', async () => {
  const doubleClick = async (place: { x: number; y: number }) => {
    // Real clicks come first, because opening a title works on the selected clip and the made-up
    // event selects nothing.
    await dragMouse(place, place)
    const init = { bubbles: true, clientX: place.x, clientY: place.y }
    document.elementFromPoint(place.x, place.y)!.dispatchEvent(new MouseEvent('dblclick', init))
  }
  await doubleClick(at('V2', 90))
  expect(WordsRequestStore.getState().itemId).toBe('title')
  ;(document.activeElement as HTMLElement).blur()
  createCompoundClip('Scene', ['next'])
  await nextFrame()
  await doubleClick(at('V1', 150))
  expect(CompositionNavigationStore.getState().activeCompositionId).not.toBeNull()
})

test('the menu joins a clip with the neighbour that the click was nearer to', async () => {
  SelectionStore.getState().setActiveTool('razor')
  // The clip from 100 to 200 becomes three, cut at 130 and 160.
  for (const frame of [130, 160]) await dragMouse(at('V1', frame), at('V1', frame))
  await expect.poll(() => spansOnTrack('V1').length).toBe(5)
  SelectionStore.getState().setActiveTool('select')
  // Frame 135 is 5 frames from the cut on the left and 25 from the one on the right, so the menu
  // offers the previous clip.
  const { x, y } = at('V1', 135)
  document
    .elementFromPoint(x, y)!
    .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: x, clientY: y }))
  await expect.element(page.getByRole('menuitem', { name: /Join with previous/ })).toBeVisible()
  expect(page.getByRole('menuitem', { name: /Join with next/ }).query()).toBeNull()
  await userEvent.click(page.getByRole('menuitem', { name: /Join with previous/ }))
  expect(spansOnTrack('V1').slice(1, 3)).toEqual([
    [100, 160],
    [160, 200],
  ])
})

test('a clip that a running edit brings into view is drawn there', async () => {
  // At two pixels a frame this lies 6000 pixels along, far outside the window of 1000, so it is
  // not drawn.
  ItemsStore.getState()._addItems([makeClip('far', 'V1', 3000, 3060)])
  await nextFrame()
  expect(clip('far')).toBeNull()
  // The preview moves it by 2640 frames to 360, which is in view, though the stored item stays at
  // 3000.
  EditModePreviewStore.setState({ trackPush: { shiftedIds: new Set(['far']), delta: -2640 } })
  await expect.poll(() => clip('far')?.getBoundingClientRect().left).toBeCloseTo(at('V1', 360).x, 0)
  EditModePreviewStore.getState().clear()
  await expect.poll(() => clip('far')).toBeNull()
})

test('videos are turned round once their copies are made, unless the person stops it', async () => {
  const conform = vi.spyOn(reverseConformService, 'conform')
  // A promise that never settles keeps the dialog open until Cancel is pressed.
  conform.mockReturnValueOnce(new Promise(() => {}))
  requestReverseItems(['shot'])
  await userEvent.click(page.getByRole('button', { name: 'Cancel' }))
  // Cancelling has to reach the work itself through its signal, and not just close the dialog.
  expect(conform.mock.lastCall![0].signal.aborted).toBe(true)
  expect(steps()).toBe(0)

  conform.mockRejectedValueOnce(new Error('No encoder'))
  requestReverseItems(['shot'])
  await expect
    .element(page.getByText('The copy could not be made. Without it the video may not play smoothly.'))
    .toBeVisible()
  await userEvent.click(page.getByRole('button', { name: 'Reverse without it' }))
  // The linked sound is turned round as well, and the two make one step.
  expect([item('shot').isReversed, item('sound').isReversed, steps()]).toEqual([true, true, 1])
  expect(page.getByRole('dialog').query()).toBeNull()
})

test('in a crowded row a painted clip can be dragged at once', async () => {
  // The usual timeline is already open from the setup and has to go before another takes its
  // place.
  root.unmount()
  document.body.replaceChildren()
  // Clips of two frames are 4 pixels wide and fill the lane up to frame 240. The index is named
  // like the helper for places and hides it inside this callback.
  const clips = Array.from({ length: 120 }, (_, at) => makeClip(`c${at}`, 'V1', at * 2, at * 2 + 2))
  await openTimeline({ items: [...clips, makeClip('free', 'V1', 300, 340)] })
  // So many clips are painted on a canvas, so none has an element that could take the press.
  expect(document.querySelectorAll('[data-track-id="V1"] [data-timeline-item]')).toHaveLength(0)
  const painted = () => {
    const canvas = element('.quobrix-row-canvas > canvas') as HTMLCanvasElement
    // A canvas may have more pixels than its width on the page, so places are scaled by this
    // before they are read.
    const ratio = canvas.width / canvas.offsetWidth
    const pixels = canvas.getContext('2d')!
    return [290, 320].map((frame) => pixels.getImageData(frame * PIXELS_PER_FRAME * ratio, 30, 1, 1).data[3])
  }
  // Frame 290 is in the gap before the free clip, so its alpha is 0; frame 320 is on the clip and
  // opaque.
  await expect.poll(painted).toEqual([0, 255])
  await dragMouse(at('V1', 320), at('V1', 350))
  expect(item('free').from).toBe(330)
})

async function openTrimTool(): Promise<void> {
  SelectionStore.getState().setActiveTool('trim-edit')
  // The clips have to be drawn with the new tool before the pointer gets there.
  await nextFrame()
}
