/*
 * Tests the whole timeline panel in a browser page, from real layout to the stores. Each test
 * starts with the same four clips at 2 px per frame, acts by pointer or key, and reads the result
 * from the stores or from the elements on screen. The stores outlive a test, so the setup fills
 * them anew before the panel is rendered. Changes that arrive later are polled for or given a few
 * animation frames.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import '@/ui/kit/theme.css'
import { TimelinePanel } from './timeline-panel'

/** At this zoom a frame is as wide as the numbers say. */
const PIXELS_PER_FRAME = 2

let root: Root

/**
 * Waits for two animation frames, so that work which the first one triggers is done as well.
 */
const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
/**
 * The answer is taken to exist; a selector that finds nothing shows up as an error at its first
 * use.
 */
const element = (selector: string) => document.querySelector<HTMLElement>(selector)!
const scroller = () => element('[data-timeline-scroll-container]')
const header = (trackId: string) => element(`li[data-track-id="${trackId}"]`)
const lane = (trackId: string) => element(`#timeline-track-sections [data-track-id="${trackId}"]`)
const track = (id: string) => ItemsStore.getState().tracks.find((entry) => entry.id === id)!

/** Where a frame of a lane stands on the screen. */
function placeOf(trackId: string, at: number): { x: number; y: number } {
  const { top, height } = lane(trackId).getBoundingClientRect()
  const { left } = scroller().getBoundingClientRect()
  // Frame 50 stands 100 px right of the edge of the lanes while nothing is scrolled. The middle of
  // the lane's height is taken, which lies on its clips.
  return { x: left + at * PIXELS_PER_FRAME - scroller().scrollLeft, y: top + height / 2 }
}

/**
 * Presses at the first point, moves through the others and lets go at the last. With a single
 * point it is a press without any move, which is a click. All events are sent to the target
 * itself, whatever lies under their coordinates.
 */
async function drag(target: Element, ...points: { x: number; y: number }[]): Promise<void> {
  const send = (type: string, { x, y }: { x: number; y: number }) =>
    target.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        cancelable: true,
        pointerId: 1,
        clientX: x,
        clientY: y,
        buttons: 1,
      }),
    )
  send('pointerdown', points[0]!)
  for (const point of points.slice(1)) {
    send('pointermove', point)
    // Each move gets its own frames, so that work put off to an animation frame sees every point
    // and not just the last.
    await frame()
  }
  send('pointerup', points.at(-1)!)
  await frame()
}

beforeEach(async () => {
  await page.viewport(1000, 500)
  // V1 has a gap from 300 to 400, which several tests use. V2 holds one clip of 100 frames above
  // it.
  fillTimeline({
    items: [
      makeClip('title', 'V2', 100, 200),
      makeClip('shot', 'V1', 0, 300),
      makeClip('later', 'V1', 400, 3000),
      makeClip('music', 'A1', 0, 3000),
    ],
  })
  // A scroll position left by an earlier test would shift every place on the screen.
  useTimelineStore.setState({ scrollPosition: 0 })
  // Level 1 is 100 px a second. At 30 frames a second, 2 px per frame are 60 px a second, which is
  // level 0.6.
  TimelineZoomStore.getState().setLevel((PIXELS_PER_FRAME * 30) / 100)
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { position: 'fixed', inset: '0' })
  root = createRoot(host)
  root.render(<TimelinePanel />)
  // The panel renders later than the call, so the toolbar is waited for before anything is
  // measured.
  await expect.element(page.getByRole('toolbar')).toBeVisible()
  await frame()
})
// The root goes first, so that its effects are ended while their elements are still in the page.
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

describe('the view', () => {
  test('zooms with the frame under the pointer held in its place', async () => {
    scroller().scrollLeft = 400
    await frame()
    const { left } = scroller().getBoundingClientRect()
    // The inverse of the scale: scrolled by 400 at 60 px a second, x = 300 is frame 350.
    const frameAt = (x: number) =>
      ((scroller().scrollLeft + x) / TimelineZoomStore.getState().pixelsPerSecond) * 30
    const before = frameAt(300)
    // The wheel turned up with the control key zooms in. The pointer stays 300 px from the left
    // edge through all three turns.
    const turn = { deltaY: -100, ctrlKey: true, clientX: left + 300, bubbles: true, cancelable: true }
    for (let count = 0; count < 3; count++) {
      lane('V1').dispatchEvent(new WheelEvent('wheel', turn))
      await frame()
    }
    expect(TimelineZoomStore.getState().level).toBeGreaterThan(1)
    // With no decimals asked for, half a frame of difference is allowed.
    expect(frameAt(300)).toBeCloseTo(before, 0)
    const clip = element('[data-item-id="later"]').getBoundingClientRect()
    // The clip itself is measured too, as its element has to agree with the scale and the scroll
    // position. It begins at frame 400.
    expect(clip.left - left).toBeCloseTo(
      (400 / 30) * TimelineZoomStore.getState().pixelsPerSecond - scroller().scrollLeft,
      0,
    )
  })

  test('fits the whole timeline by key', async () => {
    await userEvent.keyboard('{Shift>}z{/Shift}')
    await expect.poll(() => element('[data-item-id="later"]')).not.toBeNull()
    const { right } = element('[data-item-id="later"]').getBoundingClientRect()
    const view = scroller().getBoundingClientRect()
    expect(right).toBeLessThanOrEqual(view.right)
    // The end has to lie in the last fifth of the view, so a timeline zoomed out too far fails as
    // well.
    expect(right).toBeGreaterThan(view.left + view.width * 0.8)
  })

  test('is kept with the project, and found again in another timeline', async () => {
    lane('V1').dispatchEvent(new WheelEvent('wheel', { deltaX: 700, bubbles: true, cancelable: true }))
    await expect.poll(() => useTimelineStore.getState().scrollPosition).toBe(700)
    // The other direction: a position set in the store, as by opening another timeline, has to
    // reach the element at once.
    useTimelineStore.getState().setScrollPosition(300)
    expect(scroller().scrollLeft).toBe(300)
  })

  test('scrubs on the ruler, and what was playing goes on', async () => {
    PlaybackStore.getState().play()
    const ruler = element('[data-timeline-ruler]')
    const { top } = ruler.getBoundingClientRect()
    const isPlaying = vi.fn()
    // Listens only after play was called, so a false that it hears comes from the drag.
    const release = PlaybackStore.subscribe((state) => isPlaying(state.isPlaying))
    // The x comes from the lane and the y from the ruler, as both share one horizontal scale.
    await drag(ruler, { ...placeOf('V1', 50), y: top + 4 }, { ...placeOf('V1', 120), y: top + 4 })
    release()
    expect(isPlaying).toHaveBeenCalledWith(false)
    // The pause lasted only as long as the drag.
    expect(PlaybackStore.getState().isPlaying).toBe(true)
    PlaybackStore.getState().pause()
    await frame()
    expect(PlaybackStore.getState().currentFrame).toBe(120)
    const { left, width } = element('.quobrix-playhead').getBoundingClientRect()
    // The middle of the playhead is compared, because its box is centred on the frame.
    expect(left + width / 2).toBeCloseTo(placeOf('V1', 120).x, 0)
  })
})

test('the player shows the playhead again once the timeline is gone', async () => {
  const { x, y } = placeOf('V1', 50)
  const init = { bubbles: true, clientX: x, clientY: y }
  lane('V1').dispatchEvent(new PointerEvent('pointermove', init))
  await expect.poll(() => PlaybackStore.getState().previewFrame).toBe(50)
  // Takes the panel away without a leave event from the pointer, so the panel has to clear the
  // preview frame by itself.
  root.render(null)
  await expect.poll(() => PlaybackStore.getState().previewFrame).toBeNull()
})

test('a choice in the menu of a clip gives the player back to the playhead', async () => {
  await userEvent.click(element('[data-item-id="shot"]'), { button: 'right', position: { x: 20, y: 20 } })
  // The click with the secondary button first leaves the player at the frame under the pointer.
  await expect.poll(() => PlaybackStore.getState().previewFrame).not.toBeNull()
  await userEvent.hover(page.getByRole('menuitem', { name: 'Create compound clip' }))
  // Pointing at an entry is enough; nothing has been chosen yet.
  await expect.poll(() => PlaybackStore.getState().previewFrame).toBeNull()
  await userEvent.keyboard('{Escape}')
})

test('a frame drawn over the lanes selects what it touches, a click elsewhere nothing', async () => {
  const pane = element('#timeline-track-sections')
  // From frame 20 on V2 to frame 150 on V1 the frame touches the title, 100 to 200, and the shot,
  // 0 to 300. The later clip starts at 400 and stays out.
  await drag(pane, placeOf('V2', 20), placeOf('V1', 150))
  expect(SelectionStore.getState().selectedItemIds).toEqual(['title', 'shot'])
  // Frame 350 lies in the gap of V1, so this click meets no clip and clears the selection.
  await drag(pane, placeOf('V1', 350))
  expect(SelectionStore.getState().selectedItemIds).toEqual([])
})

describe('tracks', () => {
  test('a header that is dragged above another changes the places of their clips', async () => {
    const { left, bottom } = header('V1').getBoundingClientRect()
    const { top } = header('V2').getBoundingClientRect()
    // A point near the lower edge of the header and 80 px in, where the drag begins.
    const start = { x: left + 80, y: bottom - 20 }
    // A short move of 10 px comes first and the long one after it, to just below the upper edge of
    // the other header.
    await drag(header('V1'), start, { ...start, y: start.y - 10 }, { ...start, y: top + 5 })
    // The clips have changed tracks: V1 now holds the title, and V2 the two clips that were on V1.
    expect(spansOnTrack('V1')).toEqual([[100, 200]])
    expect(spansOnTrack('V2')).toHaveLength(2)
    // What the drag sets on the rows while it lasts must be gone, on the header and on the lane.
    for (const row of [header('V1'), lane('V1')]) {
      expect([row.style.transform, row.style.opacity, row.style.zIndex]).toEqual(['', '', ''])
    }
  })

  test('go past a locked track, which keeps its clips', async () => {
    fillTimeline({
      items: ['V3', 'V2', 'V1'].map((id) => makeClip(`on ${id}`, id, 0, 90)),
      tracks: { V2: { locked: true } },
    })
    // The rows of the new tracks have to be laid out before they are measured.
    await frame()
    const { left, bottom } = header('V1').getBoundingClientRect()
    const { top } = header('V3').getBoundingClientRect()
    const start = { x: left + 80, y: bottom - 20 }
    await drag(header('V1'), start, { ...start, y: start.y - 10 }, { ...start, y: top + 5 })
    const trackOf = (id: string) => ItemsStore.getState().itemById.get(id)!.trackId
    // V1 and V3 have exchanged their clips across V2, whose own clip did not move.
    expect(['on V1', 'on V2', 'on V3'].map(trackOf)).toEqual(['V3', 'V2', 'V1'])
  })

  test('are renamed in their place; Escape keeps the name', async () => {
    const name = page.getByRole('button', { name: 'V2', exact: true })
    await userEvent.dblClick(name)
    await userEvent.keyboard('Titles{Enter}')
    expect(track('V2').name).toBe('Titles')
    // The button is looked up by its new name, so this also checks that the header shows it.
    await userEvent.dblClick(page.getByRole('button', { name: 'Titles', exact: true }))
    await userEvent.keyboard('Other{Escape}')
    expect(track('V2').name).toBe('Titles')
  })

  test('are muted on their header, and locked in its menu', async () => {
    // The pointer goes onto the header first, then to the first button among its controls.
    await userEvent.hover(header('A1'))
    await userEvent.click(header('A1').querySelector('.quobrix-track-controls > button')!)
    expect(track('A1').muted).toBe(true)
    await userEvent.click(header('V2'), { button: 'right' })
    // Locking is the second entry of the menu, found by its place and not by its text.
    await userEvent.click(page.getByRole('menuitem').nth(1))
    expect(track('V2').locked).toBe(true)
    expect(lane('V2').dataset.locked).toBe('true')
    // The lock is the pressed control of this header, and pressing it again unlocks the track.
    await userEvent.click(header('V2').querySelector('.quobrix-track-controls > [aria-pressed="true"]')!)
    expect(track('V2').locked).toBe(false)
  })

  test('that are chosen together become a group, which is named at once', async () => {
    await userEvent.click(page.getByRole('button', { name: 'V2', exact: true }))
    // Shift adds to the choice, so both tracks are selected when the menu is opened on one of
    // them.
    await userEvent.click(page.getByRole('button', { name: 'V1', exact: true }), { modifiers: ['Shift'] })
    await userEvent.click(header('V1'), { button: 'right' })
    await userEvent.click(page.getByRole('menuitem', { name: 'Group tracks' }))
    // The field for the name has the focus without a click, so the typing below goes straight into
    // it.
    await expect.element(page.getByRole('textbox', { name: 'Track name' })).toHaveFocus()
    await userEvent.keyboard('Pictures{Enter}')
    const group = ItemsStore.getState().tracks.find((entry) => entry.isGroup)
    expect(group?.name).toBe('Pictures')
    // Both tracks have to point to the same group, the one that was just named.
    expect([track('V1').parentTrackId, track('V2').parentTrackId]).toEqual([group?.id, group?.id])
  })

  test('take another height, and the usual one by a double click', async () => {
    const handle = header('V2').querySelector('.quobrix-track-resize')!
    const { left, bottom } = header('V2').getBoundingClientRect()
    await drag(handle, { x: left, y: bottom }, { x: left, y: bottom + 30 })
    // The usual 64 px and the 30 of the drag. The lane is measured too, as it has to stay as tall
    // as its header.
    expect([track('V2').height, lane('V2').offsetHeight]).toEqual([94, 94])
    await userEvent.dblClick(handle)
    expect(track('V2').height).toBe(64)
  })
})

describe('markers', () => {
  test('come by key at the playhead and go with the pointer', async () => {
    PlaybackStore.getState().setCurrentFrame(60)
    await userEvent.keyboard('m')
    const [marker] = MarkersStore.getState().markers
    expect(marker?.frame).toBe(60)
    // Snapping could pull the marker to something nearby, while the test expects exactly frame 95.
    useTimelineStore.getState().setSnapEnabled(false)
    const flag = element(`[data-marker-id="${marker!.id}"]`)
    await drag(flag, placeOf('V1', 60), placeOf('V1', 95))
    useTimelineStore.getState().setSnapEnabled(true)
    expect(MarkersStore.getState().markers[0]?.frame).toBe(95)
    // Dragging a marker also selects it.
    expect(SelectionStore.getState().selectedMarkerId).toBe(marker!.id)
  })

  test('are drawn where they are in view, and their panel steps to the others', async () => {
    const markers = [60, 2900].map((at) => ({ id: `at ${at}`, frame: at, color: '#ff0000' }))
    MarkersStore.setState({ markers })
    // At 2 px per frame the markers stand at 120 and 5800 px. The page is 1000 px wide, so only
    // the first gets an element.
    await expect.poll(() => document.querySelectorAll('[data-marker-id]').length).toBe(1)
    await userEvent.dblClick(element('[data-marker-id="at 60"]'))
    await userEvent.click(page.getByRole('button', { name: 'Next marker' }))
    // The next marker is selected although it had no element when the button was pressed.
    expect(SelectionStore.getState().selectedMarkerId).toBe('at 2900')
    await frame()
    // The panel stays open while the marker it belongs to changes.
    await expect.element(page.getByRole('dialog', { name: 'Markers' })).toBeVisible()
    await userEvent.keyboard('{Escape}')
  })
})

test('a crowded lane is painted, and its clips can be picked and have their menu all the same', async () => {
  // Each clip is 9 frames long with a gap of one frame after it.
  const clips = Array.from({ length: 300 }, (_, at) => makeClip(`clip ${at}`, 'V1', at * 10, at * 10 + 9))
  fillTimeline({ items: clips })
  // Level 0.1 is 10 px a second, which leaves 3 px for each clip. The lane then shows a canvas and
  // no clip elements.
  TimelineZoomStore.getState().setLevel(0.1)
  const drawn = () => lane('V1').querySelectorAll('[data-item-id]').length
  await expect.poll(drawn).toBe(0)
  expect(lane('V1').querySelector('canvas')).not.toBeNull()
  // Frame 1205 stands at about 402 px. It lies within clip 120, which runs from 1200 to 1209.
  const position = { x: (1205 * 10) / 30, y: 30 }
  await userEvent.click(lane('V1'), { position })
  expect(SelectionStore.getState().selectedItemIds).toEqual(['clip 120'])

  // With all clips selected, the menu opened on one of them has to act on the whole selection.
  SelectionStore.getState().selectItems(clips.map(({ id }) => id))
  await userEvent.click(lane('V1'), { position, button: 'right' })
  // The pattern leaves out an entry that goes on with "and" after the word Delete.
  await userEvent.click(page.getByRole('menuitem', { name: /^Delete(?! and)/ }))
  await expect.poll(() => ItemsStore.getState().items).toEqual([])
})

test('transitions of a crowded lane are painted with its clips, and can be picked under the pointer', async () => {
  // These clips touch, unlike those of the test before, because a transition needs a cut between
  // two clips.
  const clips = Array.from({ length: 300 }, (_, at) => makeClip(`clip ${at}`, 'V1', at * 10, at * 10 + 10))
  fillTimeline({ items: clips })
  // The clips without the first one are walked, so the index names the clip before: index 0 joins
  // clip 0 and clip 1. That makes 299 transitions.
  const fades = clips.slice(1).map(({ id }, at) => makeCrossfade(`clip ${at}`, id, 4))
  TransitionsStore.getState().setTransitions(fades)
  TimelineZoomStore.getState().setLevel(0.5)
  const boxes = () => lane('V1').querySelectorAll('[data-transition-id]').length
  await expect.poll(boxes).toBe(0)
  // At level 0.5 a second is 50 px wide, so frame 300 stands at 500 px. That is the cut between
  // clip 29 and clip 30.
  await userEvent.hover(lane('V1'), { position: { x: (300 * 50) / 30, y: 30 } })
  // Elements exist only near the pointer, two of the 299, and the one at the cut can then be
  // clicked.
  await expect.poll(boxes).toBe(2)
  await userEvent.click(element('[data-transition-id="clip 29-clip 30"] span'))
  expect(SelectionStore.getState().selectedTransitionIds).toEqual(['clip 29-clip 30'])
})

test('clips are copied, pasted at the playhead and duplicated by key', async () => {
  SelectionStore.getState().selectItems(['title'])
  PlaybackStore.getState().setCurrentFrame(500)
  await userEvent.keyboard('{Control>}c{/Control}{Control>}v{/Control}')
  await userEvent.keyboard('{Control>}d{/Control}')
  // The title is 100 frames long. It is pasted at the playhead, 500 to 600, and the duplicate
  // follows right after the pasted clip.
  expect(spansOnTrack('V2')).toEqual([
    [100, 200],
    [500, 600],
    [600, 700],
  ])
  // Only the newest clip is still selected, so one of the three goes.
  await userEvent.keyboard('{Delete}')
  expect(spansOnTrack('V2')).toHaveLength(2)
})

test('a gap is closed by a secondary click on it', async () => {
  const { x, y } = placeOf('V1', 350)
  // A contextmenu event is sent by hand because the point has to fall in the gap, at frame 350.
  lane('V1').dispatchEvent(
    new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: x, clientY: y }),
  )
  // No name is given, which works as long as the menu of a gap holds a single entry.
  await userEvent.click(page.getByRole('menuitem'))
  // The later clip moves forward by the 100 frames of the gap and keeps its length of 2600.
  expect(spansOnTrack('V1')).toEqual([
    [0, 300],
    [300, 2900],
  ])
})

test('the scroll bar shows where clips and markers lie in the whole timeline', async () => {
  MarkersStore.setState({ markers: [{ id: 'm', frame: 350, color: '#ff0000' }] })
  const strip = document.querySelector<HTMLCanvasElement>('.quobrix-overview-strip')!
  // The strip shows the full scroll width on its own width, so a frame is scaled down by the same
  // ratio. One pixel is read, a third of the way down.
  const pixelAt = (frame: number) => {
    const x = Math.floor((frame * PIXELS_PER_FRAME * strip.width) / scroller().scrollWidth)
    return [...strip.getContext('2d')!.getImageData(x, Math.floor(strip.height / 3), 1, 1).data]
  }
  // The marker stands in the gap of V1, so its red is not mixed with the colour of a clip on that
  // track.
  await expect.poll(() => pixelAt(352)).toEqual([255, 0, 0, 255])
  // Frame 1000 lies in a clip and is fully painted, while 330 lies in the gap and leaves the strip
  // clear at this height.
  expect(pixelAt(1000)[3]).toBe(255)
  expect(pixelAt(330)[3]).toBe(0)
})

test('who is seen in a clip can be cut out in the Mac app alone, and the menu says so', async () => {
  await userEvent.click(element('[data-item-id="shot"]'), { button: 'right' })
  // Accepts the key of the message as well as its English text, so the test holds with or without
  // loaded translations.
  const row = page.getByRole('menuitem', { name: /needsMacApp|needs the Mac app/ })
  // The entry is shown but cannot be chosen, so the menu still tells what it needs.
  await expect.element(row).toHaveAttribute('aria-disabled', 'true')
  await userEvent.keyboard('{Escape}')
})
