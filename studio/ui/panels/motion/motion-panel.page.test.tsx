/*
 * Runs the whole motion panel in a real browser page and drives it with mouse and keyboard. `open`
 * fills the timeline, renders the panel and waits for the first key; a test then drags or clicks
 * and compares the stores, the undo stack and the drawn elements. The stores outlive a single
 * test, so the panel's filter, folding and key selection are reset before each one. Key frames
 * count from the start of their layer, which matters for `title`, as it starts at frame 10.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { installNoticePresenter } from '@/base/notices'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { ItemKeyframes, Keyframe, TimelineItem } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { dragMouse, nextFrame } from '@/ui/timeline/clips/mouse-fixture'
import { keyframeIdsOf } from '@/ui/timeline/keyframes/key-marquee'
import { MotionKeysStore } from './motion-keys'
import { MotionPanel } from './motion-panel'
import { MotionPanelStore } from './motion-panel-store'
import { motionScale } from './motion-scale'

let root: Root
let shownNotices: string[]

const transform = { x: 0, y: 0, width: 400, height: 200, rotation: 0, opacity: 1 }
const layer = (id: string, trackId: string, from: number, end: number) =>
  makeClip(id, trackId, from, end, { type: 'image', transform })
const key = (frame: number, value: number): Keyframe => ({ id: `k${frame}`, frame, value, easing: 'linear' })

/**
 * One user action should add one entry, so tests compare this number to show that nothing was
 * split up or written in vain.
 */
const steps = () => HistoryStore.getState().undoStack.length
const parentOf = (id: string) =>
  ItemsStore.getState().itemById.get(id)?.transformParent?.parentItemId || undefined
/**
 * One list of frames per lane, scalar lanes first and then vector lanes. For `title` as filled
 * below this gives opacity [0, 20, 60] and position [0, 20].
 */
const framesOf = (itemId: string) => {
  const { properties, vectorProperties = [] } = KeyframesStore.getState().getKeyframesForItem(itemId)!
  return [...properties, ...vectorProperties].map(({ keyframes }) => keyframes.map(({ frame }) => frame))
}
const rowOf = (id: string) => document.querySelector<HTMLElement>(`[data-motion-layer-item-id="${id}"]`)!
/**
 * A position key is found under `x`, the first number of its vector, because both numbers share
 * that lane.
 */
const keyOf = (id: string, property: string, keyframeId: string) =>
  rowOf(id).querySelector<HTMLElement>(
    `[data-motion-property="${property}"][data-motion-keyframe-id="${keyframeId}"]`,
  )!

function centreOf(element: Element): { x: number; y: number } {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** By whole frames. */
async function dragBy(element: Element, frames: number, beforeRelease?: () => Promise<void>): Promise<void> {
  // The distance is turned into pixels at the present zoom, so a test can speak of frames whatever
  // the width of the panel.
  const from = centreOf(element)
  await dragMouse(from, { x: from.x + frames * motionScale.pixelsPerFrame(), y: from.y }, { beforeRelease })
}

async function selectAround(from: Element, to: Element): Promise<void> {
  const [start, end] = [centreOf(from), centreOf(to)]
  // The margins make the press land beside the first key. Pressed on the key itself, the mouse
  // would drag that key instead of drawing a marquee.
  await dragMouse({ x: start.x - 12, y: start.y - 9 }, { x: end.x + 12, y: end.y + 9 })
}

async function open(items: TimelineItem[], keyframes: ItemKeyframes[] = []): Promise<void> {
  // `title` and `badge` get these keys in every test; layers added by a test bring theirs through
  // `keyframes`.
  fillTimeline({
    items,
    keyframes: [
      {
        itemId: 'title',
        properties: [{ property: 'opacity', keyframes: [key(0, 0), key(20, 1), key(60, 0.5)] }],
        vectorProperties: [
          {
            property: 'position',
            keyframes: [
              { id: 'p0', frame: 0, value: { x: 0, y: 0 }, easing: 'linear' },
              { id: 'p20', frame: 20, value: { x: 100, y: 50 }, easing: 'linear' },
            ],
          },
        ],
      },
      { itemId: 'badge', properties: [{ property: 'rotation', keyframes: [key(10, 0), key(40, 90)] }] },
      ...keyframes,
    ],
  })
  root.render(<MotionPanel />)
  // Key buttons appear some time after the render, and the helpers above need them to measure
  // positions.
  await expect.poll(() => document.querySelector('[data-motion-keyframe-id]')).not.toBeNull()
  await nextFrame()
}

beforeAll(async () => {
  await startTranslation()
  await loadEditorTexts()
})
beforeEach(async () => {
  await page.viewport(1200, 640)
  shownNotices = []
  installNoticePresenter(({ title }) => shownNotices.push(title))
  // With snapping on, a drag could end on a nearby key or edge instead of the exact frame that a
  // test expects.
  useTimelineStore.setState({ snapEnabled: false })
  MotionKeysStore.getState().select([])
  MotionPanelStore.setState({ filter: 'keyframed', unfoldedLayers: {}, expandedGroups: {} })
  // The host fills the viewport, which gives the panel a fixed size to scroll and lay out in.
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { position: 'fixed', inset: '0' })
  root = createRoot(host)
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

const LAYERS = [layer('title', 'V3', 10, 110), layer('badge', 'V2', 0, 100), layer('back', 'V1', 0, 200)]

describe('keys of several layers', () => {
  test('are dragged in one step, without a row being drawn again on the way', async () => {
    await open(LAYERS)
    // The marquee spans frames 30 to 40 of the timeline. It catches both keys of `title` at its
    // own frame 20, opacity and position, and the key of `badge` at 40.
    await selectAround(keyOf('title', 'x', 'p20'), keyOf('badge', 'rotation', 'k40'))
    const held = keyOf('title', 'x', 'p20')
    const { left } = held.style
    await dragBy(held, 15, async () => {
      // Before the release the store and the `left` style are unchanged; a transform alone moves
      // the key on the screen.
      expect([framesOf('title')[1], held.style.left]).toEqual([[0, 20], left])
      expect(held.style.transform).toContain('translateX')
    })
    // The three caught keys move by 15, from 20 to 35 and from 40 to 55, and the others stay.
    expect([framesOf('title'), framesOf('badge'), steps()]).toEqual([
      [
        [0, 35, 60],
        [0, 35],
      ],
      [[10, 55]],
      1,
    ])
    // Once the new frame is stored the transform has to go, or the key would be shifted twice.
    expect(held.style.transform).toBe('')
    stepEditorHistory('undo')
    // A single undo brings back the keys of both layers.
    expect([framesOf('title')[0], framesOf('badge')]).toEqual([[0, 20, 60], [[10, 40]]])
  })

  test('show as one where many lie close together, and move as one', async () => {
    await open(LAYERS)
    // Eighty keys on neighbouring frames, 0 to 79, too close together for a button each.
    const keyframes = Array.from({ length: 80 }, (_, frame) => key(frame, frame))
    KeyframesStore.getState()._replaceLaneKeyframes('badge', {
      kind: 'scalar',
      property: 'rotation',
      keyframes,
    })
    const drawn = () => rowOf('badge').querySelectorAll<HTMLElement>('.quobrix-key[data-shape=group]')
    await expect.poll(() => drawn().length).toBeGreaterThan(1)
    const last = [...drawn()].at(-1)!
    // How many keys the last button stands for depends on the zoom, so the number is read from the
    // button.
    const count = keyframeIdsOf(last).length
    await dragBy(last, 10)
    // Only the keys of the last button move. If it held 5, frames 75 to 79 would become 85 to 89.
    const frames = keyframes.map(({ frame }) => (frame < 80 - count ? frame : frame + 10))
    expect([framesOf('badge')[0], steps()]).toEqual([frames, 1])
  })

  test('stay where they were after Escape', async () => {
    await open(LAYERS)
    await selectAround(keyOf('title', 'x', 'p20'), keyOf('badge', 'rotation', 'k40'))
    // Taken after the selection was made, so the comparison covers the selected look of the keys
    // as well.
    const before = document.querySelector('.quobrix-motion')!.innerHTML
    await dragBy(keyOf('title', 'x', 'p20'), 15, async () => userEvent.keyboard('{Escape}'))
    expect([framesOf('title')[0], steps()]).toEqual([[0, 20, 60], 0])
    expect(document.querySelector('.quobrix-motion')!.innerHTML).toBe(before)
  })

  test('are spread by the ends of their range, and by the arrow keys there', async () => {
    await open(LAYERS)
    await selectAround(keyOf('title', 'x', 'p0'), keyOf('badge', 'rotation', 'k40'))
    // Two opacity keys and two position keys of `title`, and both keys of `badge`.
    expect(MotionKeysStore.getState().selected.size).toBe(6)
    const end = page.getByRole('slider', { name: 'Retime from the last keyframe' })
    await dragBy(end.element(), 30)
    // The range runs from timeline frame 10 to 40, and its end goes to 70, so distances from frame
    // 10 double. The keys of `title` at timeline frame 30 land on 50, which is 40 within the
    // layer. Its opacity key at 60 was not selected and stays.
    expect([framesOf('title'), framesOf('badge'), steps()]).toEqual([
      [
        [0, 40, 60],
        [0, 40],
      ],
      [[10, 70]],
      1,
    ])
    ;(end.element() as HTMLElement).focus()
    // The arrow key moves the end by one frame, from 70 to 69, as an undo step of its own.
    await userEvent.keyboard('{ArrowLeft}')
    expect([framesOf('badge'), steps()]).toEqual([[[10, 69]], 2])
  })

  test('are eased and removed together', async () => {
    await open(LAYERS)
    await selectAround(keyOf('title', 'x', 'p20'), keyOf('badge', 'rotation', 'k40'))
    await userEvent.click(page.getByRole('button', { name: 'Set interpolation to Ease out' }))
    const { properties, vectorProperties } = KeyframesStore.getState().getKeyframesForItem('title')!
    // The second key of each lane is the one inside the marquee; scalar and vector lanes must both
    // take the easing.
    expect([properties[0]!.keyframes[1]!.easing, vectorProperties![0]!.keyframes[1]!.easing]).toEqual([
      'ease-out',
      'ease-out',
    ])
    await userEvent.keyboard('{Delete}')
    expect([framesOf('title'), framesOf('badge'), steps()]).toEqual([[[0, 60], [0]], [[10]], 2])
    // Delete belongs to the keys while some are selected, so all three layers remain.
    expect(ItemsStore.getState().items).toHaveLength(3)
  })
})

test('a double click in a lane adds a key with the value that it has there', async () => {
  await open(LAYERS)
  const lane = keyOf('title', 'x', 'p20').parentElement!
  // Timeline frame 20 is frame 10 of `title`. That is halfway between (0, 0) at 0 and (100, 50) at
  // 20, hence (50, 25). The 15 px down is the middle of a lane.
  await userEvent.dblClick(lane, { position: { x: motionScale.frameToX(20), y: 15 } })
  const [positions] = KeyframesStore.getState().getKeyframesForItem('title')!.vectorProperties!
  expect(positions!.keyframes[1]).toMatchObject({ frame: 10, value: { x: 50, y: 25 } })
})

describe('a layer', () => {
  const whipOf = (id: string) => rowOf(id).querySelector('.quobrix-motion-whip')!
  const nameOf = (id: string) => rowOf(id).querySelector('.quobrix-motion-name')!

  test('follows the one that its whip is dragged to, at the frame on the screen, but none in a circle', async () => {
    await open(LAYERS)
    PlaybackStore.getState().setCurrentFrame(30)
    await dragMouse(centreOf(whipOf('title')), centreOf(nameOf('back')))
    expect([parentOf('title'), steps()]).toEqual(['back', 1])
    // `title` already follows `back`, so the reverse link would close a circle. This drag and the
    // next one, onto the layer itself, must each end in a notice.
    await dragMouse(centreOf(whipOf('back')), centreOf(nameOf('title')))
    await dragMouse(centreOf(whipOf('title')), centreOf(nameOf('title')))
    expect(shownNotices).toEqual([
      'This parent link would create a circular dependency.',
      'A layer cannot parent itself.',
    ])
    // Refused links leave no undo step behind.
    expect([parentOf('back'), steps()]).toEqual([undefined, 1])

    // A click on the whip with Control held removes the parent and counts as one step.
    await userEvent.click(whipOf('title'), { modifiers: ['Control'] })
    expect([parentOf('title'), steps()]).toEqual([undefined, 2])
  })

  test('takes its parent from a list, too', async () => {
    await open(LAYERS)
    // Every row without a parent has a button of this name; the first belongs to `title`, the top
    // layer.
    await userEvent.click(page.getByRole('button', { name: 'Parent: None' }).first())
    await userEvent.click(page.getByRole('menuitemradio', { name: 'badge' }))
    expect(parentOf('title')).toBe('badge')
    await userEvent.click(page.getByRole('button', { name: 'Parent: badge' }))
    await userEvent.click(page.getByRole('menuitemradio', { name: 'None' }))
    expect(parentOf('title')).toBeUndefined()
  })

  test('stays where it was moved to when its axes are unlinked', async () => {
    await open(LAYERS)
    const keyframes = [{ id: 's0', frame: 0, value: { x: 100, y: 100 }, easing: 'linear' as const }]
    const scale = {
      itemId: 'badge',
      properties: [],
      vectorProperties: [{ property: 'scale' as const, keyframes }],
    }
    // The button for the axes comes with the lane of a keyed scale, so `badge` is given one.
    KeyframesStore.getState().setKeyframes([scale])
    const unlink = page.getByRole('button', { name: /^Unlink .* axes$/ })
    await expect.element(unlink).toBeVisible()
    // Moved after the keys were set: an unlink that wrote back an earlier transform would return
    // `x` to 0.
    updateItem('badge', { transform: { ...transform, x: 40 } })
    await userEvent.click(unlink)
    const badge = ItemsStore.getState().itemById.get('badge')!
    expect(badge.transform).toEqual({ ...transform, x: 40, aspectRatioLocked: false })
  })

  test('is copied with its keys onto a track of its own', async () => {
    await open(LAYERS)
    await userEvent.click(nameOf('title'), { button: 'right' })
    await userEvent.click(page.getByRole('menuitem', { name: 'Duplicate' }))
    const { items, tracks } = ItemsStore.getState()
    // The copy is the last item in the store, and its track has order 3, behind the orders 0 to 2
    // of the others.
    const copy = items.at(-1)!
    expect(copy).toMatchObject({ label: 'title', from: 10 })
    expect(tracks.find(({ id }) => id === copy.trackId)).toMatchObject({ name: 'V3 copy', order: 3 })
    expect([framesOf(copy.id), steps()]).toEqual([framesOf('title'), 1])
  })
})

test.each([40, 300])('a copy that comes to lie below %i others is brought into view', async (count) => {
  await open([
    ...LAYERS,
    ...Array.from({ length: count }, (_, at) => layer(`layer${at}`, `V${at + 10}`, 0, 100)),
  ])
  SelectionStore.getState().selectItems(['title'])
  await userEvent.keyboard('{Control>}d{/Control}')
  const copy = ItemsStore.getState().items.at(-1)!
  const area = page.getByTestId('motion-layer-scroll-area').element()
  // `title` is the top layer and its copy goes to the bottom, so the list has to scroll.
  await expect.poll(() => area.scrollTop).toBeGreaterThan(0)
  const { bottom } = area.getBoundingClientRect()
  // The row may not be drawn yet, in which case the poll tries again. One pixel is allowed for
  // rounding.
  await expect.poll(() => rowOf(copy.id)?.getBoundingClientRect().bottom).toBeLessThanOrEqual(bottom + 1)
})

// Layers with keys are unfolded by default and so have higher rows, which is why both kinds are
// tried.
test.each([
  ['still', []],
  ['animated', [{ property: 'opacity', keyframes: [key(0, 0), key(20, 1)] }]],
])(
  'of many %s layers only those near the view are drawn; one with the focus stays',
  async (_, properties) => {
    const many = Array.from({ length: 300 }, (_, at) => layer(`layer${at}`, `V${at + 10}`, 0, 100))
    await open(
      [...LAYERS, ...many],
      many.map(({ id }) => ({ itemId: id, properties })),
    )
    // Of 303 layers fewer than 120 have a row element at all, and fewer than 60 of those have
    // content.
    expect(document.querySelectorAll('[data-motion-layer-item-id]').length).toBeLessThan(120)
    expect(document.querySelectorAll('.quobrix-motion-name').length).toBeLessThan(60)
    const name = rowOf('title').querySelector<HTMLElement>('.quobrix-motion-name')!
    // The focus must keep this row alive when it is scrolled out of view, or keyboard input would
    // lose its target.
    name.focus()
    const area = page.getByTestId('motion-layer-scroll-area').element()
    area.scrollTop = area.scrollHeight
    await expect.poll(() => rowOf('layer299')?.children.length).toBeGreaterThan(0)
    // `badge` is next to `title` but without focus, so its row has been emptied.
    expect([rowOf('badge').children.length, name.isConnected]).toEqual([0, true])
    // Without the focus nothing holds the row any longer, and its content goes too.
    name.blur()
    await expect.poll(() => name.isConnected).toBe(false)
  },
)
