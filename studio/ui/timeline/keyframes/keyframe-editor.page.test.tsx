/*
 * Drives the keyframe editor in a real browser, inside the whole timeline panel, with mouse,
 * keyboard and buttons. Each test starts from the same two clips: "title", which begins at
 * timeline frame 100 and has keys, and "shot", which begins at 0 and has none. Results are mostly
 * read from the document stores, and the length of the undo stack shows whether a gesture was
 * stored as one step. The stores outlive a test, so the setup resets what the last one may have
 * left and the teardown unmounts the panel.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Keyframe } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { dragMouse, nextFrame } from '../clips/mouse-fixture'
import { TimelinePanel } from '../timeline-panel'
import { KeyframeEditorModeStore } from './editor-mode'
import { KeyframeEditorStore, KeyPreviewStore } from './editor-store'
import { frameToX, pixelsPerFrame } from './editor-view'
import { KeyframeClipboardStore } from './keyframe-clipboard'

/**
 * Made anew for each test and unmounted after it.
 */
let root: Root

/**
 * Tests compare this with fixed numbers, so it has to be zero once the setup is done.
 */
const steps = () => HistoryStore.getState().undoStack.length
/**
 * Only for clips that have a keyframe record: without one, reading its lanes throws.
 */
const keyframesOf = (itemId: string) => KeyframesStore.getState().getKeyframesForItem(itemId)!
/**
 * A missing lane reads as an empty list, so a property that lost its last key gives the same
 * result whether its lane is gone or empty.
 */
const laneOf = (property: string, itemId = 'title') =>
  keyframesOf(itemId).properties.find((lane) => lane.property === property)?.keyframes ?? []
const framesOf = (property: string, itemId?: string) => laneOf(property, itemId).map(({ frame }) => frame)
const keyButton = (property: string, id: string) => page.getByTestId(`row-keyframe-${property}-${id}`)

/**
 * The extra fields are spread last, so they can override the linear easing.
 */
const key = (id: string, frame: number, value: number, fields: Partial<Keyframe> = {}): Keyframe => ({
  id,
  frame,
  value,
  easing: 'linear',
  ...fields,
})

/**
 * In viewport coordinates, which the mouse helper takes.
 */
function centreOf(element: Element): { x: number; y: number } {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** By whole frames of the clip, up and down in pixels. */
async function dragKey(element: Element, frames: number, down = 0, modifier?: 'alt' | 'shift') {
  // The distance follows the current zoom: at 4 pixels a frame, 7 frames are 28 pixels. The
  // element is measured at the start of the drag, so it must already be drawn in its place.
  const from = centreOf(element)
  await dragMouse(from, { x: from.x + frames * pixelsPerFrame(), y: from.y + down }, { modifier })
}

// Buttons and fields are found by their English names, so the texts must be there before anything
// is rendered.
beforeAll(async () => {
  await startTranslation()
  await loadEditorTexts()
})
beforeEach(async () => {
  // A fixed size keeps the pixel layout the same from run to run.
  await page.viewport(1200, 640)
  const transform = { x: 0, y: 0, width: 400, height: 200, rotation: 0, opacity: 1 }
  // Because "title" starts at 100, frames of the clip and of the timeline differ, and mixing them
  // up shows. Its x and y have keys at the same frames, 10 and 40, which the position test needs
  // to join them.
  fillTimeline({
    items: [makeClip('title', 'V2', 100, 201, { transform }), makeClip('shot', 'V1', 0, 300, { transform })],
    keyframes: [
      {
        itemId: 'title',
        properties: [
          { property: 'opacity', keyframes: [key('fade', 0, 0), key('full', 20, 1), key('end', 60, 0.5)] },
          { property: 'rotation', keyframes: [key('level', 20, 0), key('tilted', 50, 45)] },
          { property: 'x', keyframes: [key('x0', 10, 0), key('x1', 40, 200)] },
          { property: 'y', keyframes: [key('y0', 10, 0), key('y1', 40, 100)] },
        ],
      },
    ],
  })
  // Snapping would pull a dragged key off the exact frame that a test expects.
  useTimelineStore.setState({ snapEnabled: false })
  // A clip chosen in an earlier test would otherwise still be preferred.
  KeyframeEditorStore.setState({ itemId: null, chosenItemId: null })
  KeyframeEditorModeStore.getState().setMode('dopesheet')
  KeyframeClipboardStore.setState({ keyframes: [], cut: null })
  SelectionStore.getState().selectItems(['title'])
  SelectionStore.setState({ editKeyframePanelOpen: true })
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { position: 'fixed', inset: '0' })
  root = createRoot(host)
  root.render(<TimelinePanel />)
  // The panel has to be up before its rows are filtered. The frame awaited afterwards lets the
  // shorter list settle, so that places measured next are right.
  await expect.element(keyButton('opacity', 'full')).toBeInTheDocument()
  KeyframeEditorStore.setState({ keyframedOnly: true })
  await nextFrame()
})
afterEach(() => {
  // React takes its tree down before the host is removed from the page.
  root.unmount()
  document.body.replaceChildren()
  SelectionStore.setState({ editKeyframePanelOpen: false })
  KeyframeEditorStore.setState({ keyframedOnly: false })
})

describe('keys in their rows', () => {
  test('are dragged together in one step, as far as a neighbour lets them', async () => {
    await userEvent.click(keyButton('opacity', 'full'))
    await userEvent.click(keyButton('rotation', 'level'), { modifiers: ['Shift'] })
    await dragKey(keyButton('opacity', 'full').element(), 7)
    // Both chosen keys stood at 20 and went to 27, stored as a single step.
    expect([framesOf('opacity'), framesOf('rotation'), steps()]).toEqual([[0, 27, 60], [27, 50], 1])
    // Now 60 more frames are asked for. The rotation key has a neighbour at 50 and stops at 49,
    // after 22 frames, and the opacity key stops with it although its own neighbour is only at 60.
    await dragKey(keyButton('opacity', 'full').element(), 60)
    expect([framesOf('opacity'), framesOf('rotation')]).toEqual([
      [0, 49, 60],
      [49, 50],
    ])
    // Two drags were made, so two steps lead back.
    stepEditorHistory('undo')
    stepEditorHistory('undo')
    expect([framesOf('opacity'), framesOf('rotation')]).toEqual([
      [0, 20, 60],
      [20, 50],
    ])
  })

  test('are moved, cut and pasted by the thousand, each in one step', async () => {
    // The keys to come lie at 2000 to 4999, so the clip has to be longer first. Neither this write
    // nor the next one adds an undo step, as the count of 1 after the drag shows.
    ItemsStore.getState()._updateItems([['title', { durationInFrames: 10_000 }]])
    const keyframes = Array.from({ length: 3000 }, (_, at) => key(`k${at}`, 2000 + at, at % 7))
    KeyframesStore.getState()._replaceLaneKeyframes('title', {
      kind: 'scalar',
      property: 'rotation',
      keyframes,
    })
    // Keys this dense are drawn as group marks, each standing for several of them.
    const drawn = () => [
      ...document.querySelectorAll('[data-testid^=row-keyframe-rotation][data-shape=group]'),
    ]
    // Polled, because a row of more than 2000 keys is drawn a moment after the edit.
    await expect.poll(() => drawn().length).toBeGreaterThan(1)
    // The click brings the focus into the editor, but it picks only the keys of one mark; the
    // store then selects all 3000.
    await userEvent.click(drawn()[1]!)
    KeyframeEditorStore.getState().selectKeys(keyframes.map(({ id }) => id))
    await dragKey(drawn()[1]!, 1000)
    await expect.poll(() => framesOf('rotation')[0]).toBeGreaterThan(2500)
    const moved = framesOf('rotation')
    // The exact landing frame is left open. The first and last key must still be 2999 frames
    // apart, so the lane was neither squeezed nor cut short.
    expect([moved.at(-1)! - moved[0]!, steps()]).toEqual([2999, 1])
    // Waits until the drag preview has been cleared before the keyboard takes over.
    await expect.poll(() => KeyPreviewStore.getState().frames).toBeNull()

    await userEvent.keyboard('{Control>}x{/Control}')
    PlaybackStore.getState().setCurrentFrame(100)
    await userEvent.keyboard('{Control>}v{/Control}')
    // The playhead at 100 is the clip's first frame, so the earliest key lands on 0. Cut and paste
    // add one step between them, which makes two with the drag.
    await expect.poll(() => framesOf('rotation')[0]).toBe(0)
    expect([framesOf('rotation').length, steps()]).toEqual([3000, 2])
    // What was pasted is selected afterwards.
    expect(KeyframeEditorStore.getState().selectedIds.size).toBe(3000)
  })

  test('leave a copy with Alt, and stay where they were after Escape', async () => {
    // The key at 20 stays and its copy stands ten frames on, at 30, with the same value.
    await dragKey(keyButton('opacity', 'full').element(), 10, 0, 'alt')
    expect(laneOf('opacity').map(({ frame, value }) => [frame, value])).toEqual([
      [0, 0],
      [20, 1],
      [30, 1],
      [60, 0.5],
    ])
    // Measured after the first drag, as the place to compare with later.
    const from = centreOf(keyButton('opacity', 'end').element())
    // Escape comes while the button is still down, so the release that follows must store nothing:
    // the step count stays at 1.
    await dragMouse(
      from,
      { x: from.x + 40, y: from.y },
      { beforeRelease: () => userEvent.keyboard('{Escape}') },
    )
    expect([framesOf('opacity'), steps()]).toEqual([[0, 20, 30, 60], 1])
    // The key must also be drawn back at its old place, to within half a pixel.
    expect(centreOf(keyButton('opacity', 'end').element()).x).toBeCloseTo(from.x, 0)
  })

  test('of a frame around them are selected, and Delete takes them, not the clip', async () => {
    const from = centreOf(keyButton('opacity', 'full').element())
    const to = centreOf(keyButton('rotation', 'tilted').element())
    // The frame reaches a little beyond both keys, and taking the smaller and larger y makes it
    // work whichever row is on top.
    await dragMouse(
      { x: from.x - 12, y: Math.min(from.y, to.y) - 8 },
      { x: to.x + 12, y: Math.max(from.y, to.y) + 8 },
    )
    await userEvent.keyboard('{Delete}')
    // Inside the frame were opacity 20 and rotation 20 and 50. Opacity 0 and 60 lie to the left
    // and right of it.
    expect([framesOf('opacity'), framesOf('rotation')]).toEqual([[0, 60], []])
    expect([ItemsStore.getState().itemById.has('title'), steps()]).toEqual([true, 1])
    // A press without movement on a clip takes the focus out of the editor, after which the same
    // key deletes the clip.
    const clip = centreOf(document.querySelector('[data-item-id="shot"]')!)
    await dragMouse(clip, clip)
    await userEvent.keyboard('{Delete}')
    expect(ItemsStore.getState().items.map(({ id }) => id)).toEqual(['title'])
  })

  test('are copied to another clip at the playhead; cut ones move there', async () => {
    await userEvent.click(keyButton('opacity', 'full'))
    await userEvent.click(keyButton('opacity', 'end'), { modifiers: ['Shift'] })
    await userEvent.click(page.getByRole('button', { name: 'Cut selected keyframes' }))
    // Cut keys stay where they are until they are pasted.
    expect(framesOf('opacity')).toEqual([0, 20, 60])
    SelectionStore.getState().selectItems(['shot'])
    PlaybackStore.getState().setCurrentFrame(30)
    await userEvent.click(page.getByRole('button', { name: 'Move keyframes from the clipboard' }))
    // The gap of 40 between frames 20 and 60 is kept, starting from the playhead at 30, so they
    // land on 30 and 70. Taking them from one clip and giving them to the other is one step.
    expect([framesOf('opacity'), framesOf('opacity', 'shot'), steps()]).toEqual([[0], [30, 70], 1])
    // After the move the clipboard still holds the keys, now as a plain copy. From 280 the second
    // would land on 320, past the end of the clip, and is held at its last frame, 299.
    PlaybackStore.getState().setCurrentFrame(280)
    await userEvent.click(page.getByRole('button', { name: 'Paste keyframes' }))
    expect(framesOf('opacity', 'shot')).toEqual([30, 70, 280, 299])
  })

  test('are stretched by the ends of their strip', async () => {
    await userEvent.click(keyButton('opacity', 'full'))
    await userEvent.click(keyButton('opacity', 'end'), { modifiers: ['Shift'] })
    await userEvent.click(keyButton('rotation', 'tilted'), { modifiers: ['Shift'] })
    await dragKey(page.getByRole('button', { name: 'Stretch to the last key' }).element(), 20)
    // The chosen keys span 20 to 60. Pulling the end to 80 stretches 40 frames to 60, a factor of
    // 1.5 about frame 20, so rotation goes from 50 to 20 + 30 × 1.5 = 65. The unselected key at 0
    // stays.
    expect([framesOf('opacity'), framesOf('rotation'), steps()]).toEqual([[0, 20, 80], [20, 65], 1])
  })

  test('of a position keep both axes together, until these are separated', async () => {
    // Only the y key is pulled, yet x has to come along: both lanes become one vector lane whose
    // second key moves from 40 to 45.
    await dragKey(keyButton('y', 'y1').element(), 5)
    const { vectorProperties, properties } = keyframesOf('title')
    expect(vectorProperties![0]!.keyframes).toMatchObject([
      { frame: 10, value: { x: 0, y: 0 } },
      { frame: 45, value: { x: 200, y: 100 } },
    ])
    expect(properties.map(({ property }) => property)).toEqual(['opacity', 'rotation'])
    // The joined keys have other ids, so they are found by pattern. The dragged key must have
    // stayed selected through the change.
    const selected = page.getByTestId(/row-keyframe-y-.*:y/).elements()[1]!
    expect(selected.getAttribute('aria-pressed')).toBe('true')
    await userEvent.click(selected, { button: 'right' })
    await userEvent.click(page.getByRole('menuitemcheckbox', { name: 'Separate X and Y' }))
    // Once separated, y moves from 45 to 50 alone and x stays at 45.
    await dragKey(page.getByTestId(/row-keyframe-y-/).elements()[1]!, 5)
    expect([framesOf('x'), framesOf('y')]).toEqual([
      [10, 45],
      [10, 50],
    ])
  })
})

test('a row follows the one that its spiral is dragged to, but none in a circle', async () => {
  const row = (property: string) => document.querySelector<HTMLElement>(`[data-link-property="${property}"]`)!
  const link = async (from: string, to: string) => {
    const spiral = row(from).querySelector('.quobrix-keyframe-tools > button')!
    await dragMouse(centreOf(spiral), centreOf(row(to)))
  }
  // The row whose spiral is dragged becomes the target, and the row it is dropped on the source.
  await link('rotation', 'opacity')
  // This link would close a circle, so it must leave the list as it was.
  await link('opacity', 'rotation')
  expect(keyframesOf('title').propertyLinks).toEqual([
    {
      type: 'link',
      targetProperty: 'rotation',
      sourceItemId: 'title',
      sourceProperty: 'opacity',
      enabled: true,
      timeOffsetFrames: 0,
    },
  ])
})

describe('the way to the next key', () => {
  test('comes to rest with F9, until it gets an easing', async () => {
    await userEvent.click(keyButton('opacity', 'fade'))
    await userEvent.click(keyButton('opacity', 'full'), { modifiers: ['Shift'] })
    await userEvent.keyboard('{F9}')
    // The second key is checked, since it was eased on both of its sides.
    expect(laneOf('opacity')[1]!.temporalEase).toMatchObject({ in: { speed: 0 }, out: { speed: 0 } })
    // Clicking another key first takes the selection off the pair, so that the easing goes to
    // "fade" alone.
    await userEvent.click(keyButton('opacity', 'end'))
    await userEvent.click(keyButton('opacity', 'fade'))
    await userEvent.click(page.getByRole('button', { name: 'Set interpolation to Ease out' }))
    const [fade, full] = laneOf('opacity')
    expect(fade).toMatchObject({ easing: 'ease-out', temporalEase: { in: { speed: 0 } } })
    // An easing rules the whole stretch between two keys, so it clears the speeds at both ends of
    // it: the way out of the first and the way into the second. The way into the first belongs to
    // another stretch and is kept.
    expect([fade!.temporalEase!.out, full!.temporalEase!.in]).toEqual([undefined, undefined])
  })

  test('takes presets and their settings', async () => {
    await userEvent.click(keyButton('opacity', 'fade'))
    await userEvent.click(page.getByRole('button', { name: 'Easing presets' }))
    await userEvent.click(page.getByRole('button', { name: 'Overshoot Out' }))
    const overshoot = page.getByRole('spinbutton', { name: 'Overshoot' })
    await userEvent.fill(overshoot, '3')
    // Enter confirms the typed number.
    await userEvent.keyboard('{Enter}')
    expect(laneOf('opacity')[0]).toMatchObject({
      easing: 'ease-out-back',
      easingConfig: { type: 'ease-out-back', params: { overshoot: 3 } },
    })
  })
})

test('a value typed in a row goes to its selected keys, else to the playhead', async () => {
  const field = page.getByRole('spinbutton', { name: 'Opacity' })
  await userEvent.click(keyButton('opacity', 'full'))
  await userEvent.click(keyButton('opacity', 'end'), { modifiers: ['Shift'] })
  await userEvent.fill(field, '30')
  await userEvent.keyboard('{Enter}')
  // The field shows percent, so 30 is stored as 0.3, in both selected keys. The first key was not
  // selected and keeps its 0.
  expect(laneOf('opacity').map(({ value }) => value)).toEqual([0, 0.3, 0.3])
  KeyframeEditorStore.getState().selectKeys([])
  // With nothing selected the value goes to the playhead: 140 on the timeline is frame 40 of the
  // clip, where a new key appears.
  PlaybackStore.getState().setCurrentFrame(140)
  await userEvent.fill(field, '90')
  await userEvent.keyboard('{Enter}')
  expect(laneOf('opacity').map(({ frame, value }) => [frame, value])).toContainEqual([40, 0.9])
})

test('the ruler takes the playhead to a frame of the clip', async () => {
  // Frames are measured from the ruler's left edge, and 8 pixels down is inside its strip.
  const { left, top } = document.querySelector('.quobrix-keyframe-ruler')!.getBoundingClientRect()
  const place = { x: left + frameToX(50), y: top + 8 }
  await dragMouse(place, place)
  expect(PlaybackStore.getState().currentFrame).toBe(150)
  // Pressed at 50 and released at 70, the playhead ends on 100 + 70.
  await dragMouse(place, { x: left + frameToX(70), y: top + 8 })
  expect(PlaybackStore.getState().currentFrame).toBe(170)
})

test('the graph takes a key to another value and frame in one step', async () => {
  KeyframeEditorStore.setState({ activeProperty: 'opacity' })
  KeyframeEditorModeStore.getState().setMode('graph')
  const full = page.getByTestId('graph-keyframe-opacity-full')
  await expect.element(full).toBeVisible()
  await nextFrame()
  // The heights of the keys with values 1 and 0 give the pixels that one whole unit takes.
  const [top, bottom] = ['full', 'fade'].map(
    (id) => centreOf(page.getByTestId(`graph-keyframe-opacity-${id}`).element()).y,
  )
  // Ten frames to the right and half a unit down: from frame 20 and value 1 to frame 30 and 0.5.
  await dragKey(full.element(), 10, (bottom! - top!) / 2)
  const [, moved] = laneOf('opacity')
  expect(moved!.frame).toBe(30)
  // Pixels are coarser than values, so a deviation below 0.05 is accepted.
  expect(moved!.value).toBeCloseTo(0.5, 1)
  expect(steps()).toBe(1)
})
