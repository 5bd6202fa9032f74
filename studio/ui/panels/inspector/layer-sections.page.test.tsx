/*
 * Drives the inspector in a browser page and checks what its sections write to the item, keyframe,
 * history and preview stores. A test fills the timeline, selects layers and then works the
 * controls, which it finds by role and by their translated names. The stores are shared between
 * tests, while the panel is mounted afresh for each one. Many tests also count undo steps, to show
 * that an action on several layers or values is one step for the user.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { worldTransformOf } from '@/animation/values/parents'
import { newReason } from '@/base/text-error'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemTransform } from '@/document/records'
import { normalizeCamera } from '@/document/records/scene-3d'
import { depthJobFor } from '@/document/values/depth'
import { groupItemsInBox } from '@/editing/structure/groups'
import { openTransformResolver } from '@/editing/structure/parents'
import { RuntimeRegistry } from '@/local-ai/models/runtimes'
import type { LocalRuntimeRecord } from '@/local-ai/records'
import { DEPTH_RUNTIME } from '@/local-ai/vision/depth'
import { setVisionJobState, visionJobState } from '@/local-ai/vision/vision-states'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import '@/ui/kit/theme.css'
import { ClipInspector } from './clip-inspector'

let root: Root

/**
 * The size of 400 by 200 is the base of the percentages and distances that later tests expect.
 */
const box = (x = 0, fields: Partial<ItemTransform> = {}): ItemTransform => ({
  x,
  y: 0,
  width: 400,
  height: 200,
  rotation: 0,
  opacity: 1,
  ...fields,
})
/**
 * Gives each shape a track of its own, so that several can cover the same span. The fields are
 * spread last, which lets a test turn the shape into a camera, a light or a graphic.
 */
const shape = (id: string, fields: ItemPatch = {}) =>
  makeClip(id, `V-${id}`, 0, 100, {
    type: 'shape',
    mediaId: undefined,
    shapeType: 'rectangle',
    fillColor: '#ff0000',
    strokeWidth: 0,
    transform: box(),
    ...fields,
  })
/**
 * Reads the store anew on each call, so it has to be called again after an action. The assertion
 * only quiets the types: a removed item still gives undefined.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)!
/**
 * The expected counts take for granted that the history is empty when a test starts to act.
 */
const steps = () => HistoryStore.getState().undoStack.length
/**
 * Without the exact match, 'Shape' would also find the region 'Shape operators'.
 */
const section = (name: string) => page.getByRole('region', { name, exact: true })
const field = (of: string, name: string) => section(of).getByRole('spinbutton', { name, exact: true })
const toggle = (of: string, name: string) => section(of).getByRole('switch', { name, exact: true })

/**
 * Clicks the header only while the section is closed, since a click on an open one would close it.
 * The wait comes first because element() needs the header to be there already.
 */
async function open(name: string): Promise<void> {
  const header = section(name).getByRole('button', { name, exact: true })
  await expect.element(header).toBeVisible()
  if (header.element().getAttribute('aria-expanded') === 'false') await userEvent.click(header)
}

/**
 * Counts on the typed text replacing the old number after the click: 40 typed over 24 has to give
 * 40. Enter commits it.
 */
async function type(target: ReturnType<typeof field>, text: string): Promise<void> {
  await userEvent.click(target)
  await userEvent.keyboard(`${text}{Enter}`)
}

/**
 * The option is looked up in the whole page, as an open list need not be rendered inside its
 * section.
 */
async function choose(of: string, name: string, option: string): Promise<void> {
  await userEvent.click(section(of).getByRole('combobox', { name, exact: true }))
  await userEvent.click(page.getByRole('option', { name: option, exact: true }))
}

const show = (...ids: string[]) => SelectionStore.getState().selectItems(ids)

beforeEach(async () => {
  // The texts have to be loaded before the panel renders, because the tests find its controls by
  // their English names.
  await startTranslation()
  await loadEditorTexts()
  await page.viewport(400, 1400)
  // The mask test leaves canvas editing switched on, and that store outlives the panel.
  CanvasEditingStore.getState().stopEditing()
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { width: '284px', height: '1400px' })
  root = createRoot(host)
  root.render(<ClipInspector />)
})
afterEach(() => {
  // Unmounting comes first, so that effects clean up while their elements are still in the page.
  // Emptying the body then also removes the host.
  root.unmount()
  document.body.replaceChildren()
})

describe('shapes', () => {
  test('a dashed line is measured by its width and becomes solid again', async () => {
    fillTimeline({ items: [shape('a', { strokeWidth: 4 })] })
    show('a')
    await choose('Shape', 'Line', 'Dashed')
    // The line is 4 wide, so the dash is three widths, 12, and the gap two widths, 8.
    expect(item('a')).toMatchObject({ strokeDash: 12, strokeGap: 8 })
    await choose('Shape', 'Line', 'Solid')
    // A solid line has no dash fields at all, rather than fields set to zero.
    expect(item('a')).not.toHaveProperty('strokeDash')
    expect(item('a')).not.toHaveProperty('strokeGap')
    expect(steps()).toBe(2)
  })

  test('a click on the gradient adds a stop in the colour that shows there', async () => {
    const gradientStops = [
      { position: 0, color: '#000000' },
      { position: 100, color: '#ffffff' },
    ]
    fillTimeline({ items: [shape('a', { fillType: 'linear', gradientStops })] })
    show('a')
    await expect.element(section('Shape').getByRole('button', { name: 'Stop 2', exact: true })).toBeVisible()
    await userEvent.click(document.querySelector('.quobrix-gradient-bar')!)
    // The click lands in the middle of the bar, hence position 50. Halfway from 00 to ff is 127.5,
    // which rounds to 128, or 80 in hex.
    expect(item('a').gradientStops?.[1]).toEqual({ position: 50, color: '#808080' })
    await expect.element(field('Shape', 'Position')).toHaveValue('50\u00a0%')
    // The added stop sits between the two others, so it is now the second; deleting it must give
    // back the original list.
    await userEvent.click(section('Shape').getByRole('button', { name: 'Stop 2', exact: true }))
    await userEvent.keyboard('{Delete}')
    expect(item('a').gradientStops).toEqual(gradientStops)
  })

  test('an edit of an entry is meant for that entry of each shape, whose others stay', async () => {
    const stopsTo = (color: string) => [
      { position: 0, color: '#000000' },
      { position: 100, color },
    ]
    const star = {
      gradientStops: stopsTo('#0000ff'),
      extraFills: [{ color: '#111111' }, { color: '#222222' }],
    }
    // The circle has one extra fill where the star has two, so that a removal of the second has
    // nothing to remove here.
    const circle = { gradientStops: stopsTo('#ff0000'), extraFills: [{ color: '#333333', enabled: false }] }
    const fillType = 'linear' as const
    fillTimeline({ items: [shape('star', { fillType, ...star }), shape('circle', { fillType, ...circle })] })
    show('star', 'circle')
    await userEvent.click(page.getByRole('button', { name: 'Remove Fill 2', exact: true }))
    expect(item('star').extraFills).toEqual([{ color: '#111111' }])
    // A change that copied the star's list would replace the circle's fill and lose its enabled
    // flag.
    expect(item('circle').extraFills).toEqual(circle.extraFills)
    await userEvent.click(section('Shape').getByRole('button', { name: 'Stop 2', exact: true }))
    await userEvent.keyboard('{ArrowLeft}')
    // One arrow press moves the stop from 100 to 99 in both shapes, while each keeps its own
    // colour.
    for (const [id, color] of [
      ['star', '#0000ff'],
      ['circle', '#ff0000'],
    ] as const) {
      expect(item(id).gradientStops?.[1]).toEqual({ position: 99, color })
    }
  })

  test('an open path has a line but no fill', async () => {
    fillTimeline({ items: [shape('a', { shapeType: 'path', pathClosed: false })] })
    show('a')
    // Waiting for the stroke switch first proves that the section has rendered; the check for a
    // missing fill does not wait and would otherwise pass too early.
    await expect.element(toggle('Shape', 'Stroke')).toBeVisible()
    expect(toggle('Shape', 'Fill').query()).toBeNull()
  })

  test('several become one with parts, and one undo brings them back', async () => {
    const others = [shape('b', { transform: box(100) }), shape('c', { transform: box(0, { width: 200 }) })]
    fillTimeline({ items: [shape('a'), ...others] })
    show('a', 'b', 'c')
    await open('Shape operators')
    await userEvent.click(page.getByRole('button', { name: 'Combine 3 shapes' }))
    // The first shape stays and takes the others in as parts.
    expect(ItemsStore.getState().items.map(({ id }) => id)).toEqual(['a'])
    // Parts are measured in percent of the box that takes them in. The second shape is moved by
    // 100 of 400, so 25, at full width; the third is 200 of 400 wide, so 50.
    expect(item('a').shapeBooleans).toMatchObject([
      { operation: 'union', x: 25, width: 100 },
      { operation: 'union', x: 0, width: 50 },
    ])
    stepEditorHistory('undo')
    expect(ItemsStore.getState().items).toHaveLength(3)
  })

  test('nothing is combined into a shape while it has no width', async () => {
    // The width runs from 0 at frame 0 to 100 at frame 10.
    const grows = [0, 100].map((value) => ({
      id: `k${value}`,
      frame: value / 10,
      value,
      easing: 'linear' as const,
    }))
    fillTimeline({
      items: [shape('a'), shape('b')],
      keyframes: [{ itemId: 'a', properties: [{ property: 'width', keyframes: grows }] }],
    })
    show('a', 'b')
    await open('Shape operators')
    const combine = page.getByRole('button', { name: 'Combine 2 shapes' })
    // At frame 0 the width is 0, and a share of it cannot be worked out, so the button is not
    // offered.
    await expect.element(combine).not.toBeInTheDocument()
    PlaybackStore.getState().setCurrentFrame(5)
    await userEvent.click(combine)
    // At frame 5 the animated width is 50, and the other shape is 400 wide: 400 / 50 is 800
    // percent. The width of 400 stored on the item would have given 100.
    expect(item('a').shapeBooleans).toMatchObject([{ width: 800 }])
  })

  test('an operator with keys can be changed but not removed', async () => {
    const keyframes = [{ id: 'k', frame: 0, value: 10, easing: 'linear' as const }]
    // The lane names its operator by its place in the list, here 0, and not by an id.
    fillTimeline({
      items: [shape('a', { shapeOperators: [{ type: 'offset', amount: 10, join: 'round' }] })],
      keyframes: [{ itemId: 'a', properties: [{ property: 'shapeOperator:0:amount', keyframes }] }],
    })
    show('a')
    await open('Shape operators')
    // The join is round, so there is no miter to limit.
    expect(field('Shape operators', 'Miter limit').query()).toBeNull()
    await userEvent.click(page.getByRole('button', { name: 'Remove 1 · Offset' }))
    expect(item('a').shapeOperators).toHaveLength(1)
    await type(field('Shape operators', 'Amount'), '25')
    const [lane] = KeyframesStore.getState().getKeyframesForItem('a')!.properties
    // The edit changes the key at frame 0 from 10 to 25. Matching the whole array also proves that
    // no second key was added.
    expect(lane?.keyframes).toMatchObject([{ frame: 0, value: 25 }])
  })

  test('an outline with too much detail is said to be drawn in part', async () => {
    // A smooth zigzag with many ridges, offset afterwards, makes an outline beyond what the
    // drawing allows.
    const tangle = { type: 'zigZag', size: 500, ridges: 100, smooth: true } as const
    fillTimeline({ items: [shape('a', { shapeOperators: [tangle, { type: 'offset', amount: 10 }] })] })
    show('a')
    await open('Shape operators')
    await expect.element(section('Shape operators').getByText(/more detail than can be drawn/)).toBeVisible()
  })

  test('a repeater that is switched off keeps its numbers', async () => {
    fillTimeline({ items: [shape('a', { shapeRepeater: { copies: 7 } })] })
    show('a')
    await open('Shape operators')
    await userEvent.click(toggle('Shape operators', 'Repeater'))
    // Switching off adds a flag and leaves the copies alone. Switching on again removes the flag
    // instead of storing true.
    expect(item('a').shapeRepeater).toMatchObject({ copies: 7, enabled: false })
    await userEvent.click(toggle('Shape operators', 'Repeater'))
    await expect.element(field('Shape operators', 'Copies')).toHaveValue('7')
    expect(item('a').shapeRepeater).not.toHaveProperty('enabled')
  })
})

test('a layer style starts from its defaults on all layers, and its numbers change together', async () => {
  fillTimeline({ items: [shape('a'), shape('b')] })
  show('a', 'b')
  await open('Layer styles')
  await userEvent.click(toggle('Layer styles', 'Drop shadow'))
  expect(item('b').layerStyles?.dropShadow).toMatchObject({ color: '#000000', size: 24, angle: 120 })
  await type(field('Layer styles', 'Size'), '40')
  expect([item('a'), item('b')].map(({ layerStyles }) => layerStyles?.dropShadow?.size)).toEqual([40, 40])
  // One step for the switch and one for the size, although each of them changed two layers.
  expect(steps()).toBe(2)
})

describe('links', () => {
  test('a layer follows another, takes a weight within its limits, and lets go', async () => {
    fillTimeline({ items: [shape('a'), shape('b')] })
    show('a')
    await open('Rig')
    await userEvent.click(page.getByRole('button', { name: 'Follow a layer' }))
    await userEvent.click(page.getByRole('menuitem', { name: 'b' }))
    expect(item('a').rig?.parents).toMatchObject([{ weight: 1 }])
    // The field carries the name of the followed layer. A weight of -5 is held at the lower limit,
    // 0.
    await type(field('Rig', 'b'), '-5')
    expect(item('a').rig?.parents).toMatchObject([{ weight: 0 }])
    await userEvent.click(page.getByRole('button', { name: 'Stop following b' }))
    // Removing the last link removes the whole rig, not just its entry.
    expect(item('a').rig).toBeUndefined()
  })

  test('the mode of a matte leaves a layer without one alone', async () => {
    const trackMatte = { itemId: 'm', mode: 'alpha' } as const
    fillTimeline({ items: [shape('a', { trackMatte }), shape('b'), shape('m')] })
    show('a', 'b')
    await open('Matte')
    await choose('Matte', 'Mode', 'Luma')
    // The second shape has no matte, and the shared edit must not create one for it.
    expect([item('a').trackMatte?.mode, item('b').trackMatte]).toEqual(['luma', undefined])
    expect(steps()).toBe(1)
  })

  test('a layer gets a mask by hand, with one point that is softer than the others', async () => {
    fillTimeline({ items: [shape('a')] })
    show('a')
    await open('Masks')
    await userEvent.click(page.getByRole('button', { name: 'Add mask' }))
    await userEvent.click(page.getByRole('menuitem', { name: 'Rectangle' }))
    const maskId = item('a').masks![0]!.id
    // Adding a mask also opens it for editing on the canvas, where single points can be selected.
    expect(CanvasEditingStore.getState().editing).toEqual({ kind: 'mask', itemId: 'a', maskId })
    await type(field('Masks', 'Feather'), '12')
    // Points are counted from 0 here and from 1 in the label, so index 2 is 'Point 3'.
    CanvasEditingStore.getState().selectVertices([2])
    // A point without a feather of its own shows that of the mask. The number and its unit are
    // joined by a no-break space.
    await expect.element(field('Masks', 'Point 3')).toHaveValue('12\u00a0px')
    await type(field('Masks', 'Point 3'), '12')
    // Typing the 12 that is already shown must not write anything: the two steps are the new mask
    // and its feather.
    expect(steps()).toBe(2)
    await type(field('Masks', 'Point 3'), '80')
    expect(item('a').masks![0]!.path.map(({ feather }) => feather)).toEqual([
      undefined,
      undefined,
      80,
      undefined,
    ])
    await userEvent.click(page.getByRole('button', { name: 'Use the mask’s feather' }))
    // The field is removed rather than set to 12, so the point follows later changes of the mask's
    // feather again.
    expect(item('a').masks![0]!.path[2]).not.toHaveProperty('feather')
    expect(steps()).toBe(4)
  })

  test('a pin is keyed with both of its places', async () => {
    fillTimeline({ items: [shape('a', { puppet: { pins: [{ id: 'p', x: 0.25, y: 0.5 }] } })] })
    PlaybackStore.getState().setCurrentFrame(10)
    show('a')
    await open('Puppet pins')
    const place = field('Puppet pins', 'Pin 1 X')
    // A pin's place is stored as a fraction and shown in percent: 0.25 reads 25.
    await expect.element(place).toHaveValue('25')
    await type(place, '30')
    await userEvent.click(place)
    // The key stays down, so the preview can be looked at before its release would end the edit.
    await userEvent.keyboard('{ArrowUp>}')
    const { keyframes: tried } = PreviewOverrideStore.getState().preview.a!
    // One press adds half a percent to 30, hence 0.305. The other place is previewed along with it
    // at its present 0.5.
    expect(tried!.properties.map(({ keyframes }) => keyframes[0]?.value)).toEqual([0.305, 0.5])
    // Escape comes while the arrow is still held, so the release that follows has nothing left to
    // commit.
    await userEvent.keyboard('{Escape}{/ArrowUp}')
    expect(PreviewOverrideStore.getState().preview).toEqual({})
    const lanes = KeyframesStore.getState().getKeyframesForItem('a')!.properties
    // Only the typed 30 was stored. The vertical place got its key in the same step, though it was
    // not edited.
    expect(lanes.map(({ property, keyframes }) => [property, keyframes[0]?.value])).toEqual([
      ['puppetPin:p:x', 0.3],
      ['puppetPin:p:y', 0.5],
    ])
    expect(steps()).toBe(1)
    await userEvent.click(page.getByRole('button', { name: 'Remove Pin 1' }))
    // With its last pin gone, the layer loses the whole puppet field, and the canvas no longer
    // holds a selected pin.
    expect([item('a').puppet, CanvasEditingStore.getState().selectedPinId]).toEqual([undefined, null])
  })
})

describe('3D', () => {
  test('a camera gets an orbit null once', async () => {
    const camera = normalizeCamera({ zoom: 1000 })
    fillTimeline({ items: [shape('c', { type: 'camera', shapeType: undefined, camera })] })
    show('c')
    const button = page.getByRole('button', { name: 'Add orbit null' })
    await userEvent.click(button)
    expect(item('c').transformParent).toBeDefined()
    // The camera now has a parent, so a second null cannot be added.
    await expect.element(button).toBeDisabled()
  })

  test('an ambient light has neither a direction nor shadows', async () => {
    const light = { lightType: 'spot' } as const
    fillTimeline({ items: [shape('l', { type: 'light', shapeType: undefined, light })] })
    show('l')
    // Seeing the cone angle on the spot light first proves that its later absence comes from the
    // change of type.
    await expect.element(field('Light', 'Cone Angle')).toBeVisible()
    await choose('Light', 'Type', 'Ambient')
    expect(item('l').light?.lightType).toBe('ambient')
    for (const gone of ['Cone Angle', 'Falloff Distance']) expect(field('Light', gone).query()).toBeNull()
    expect(toggle('Light', 'Casts shadows').query()).toBeNull()
  })

  test('an extruded shape has its own colour on the side, until it gets another', async () => {
    fillTimeline({ items: [shape('a')] })
    show('a')
    await open('Extrusion')
    await userEvent.click(toggle('Extrusion', 'Extrude'))
    // Extruding a flat shape also makes it a 3D layer.
    expect(item('a')).toMatchObject({ threeD: true, extrusion: { depth: 100 } })
    const side = section('Extrusion').getByRole('textbox', { name: 'Side color' })
    // No side colour is stored yet, so the field shows the fill of the shape, without its hash
    // sign.
    await expect.element(side).toHaveValue('ff0000')
    await userEvent.fill(side, '00ff00')
    await userEvent.keyboard('{Enter}')
    expect(item('a').extrusion?.sideColor).toBe('#00ff00')
  })
})

describe('graphics and footage', () => {
  test('a control of a graphic is kept as set by hand', async () => {
    const controls = [{ id: 'wide', kind: 'boolean', label: 'Wide', default: false }] as const
    const scene = { projectId: 'p', revision: 'r', width: 1920, height: 1080, fps: 30, controls }
    fillTimeline({
      items: [
        shape('g', { type: 'graphic', shapeType: undefined, scene, values: {} } as unknown as ItemPatch),
      ],
    })
    show('g')
    await userEvent.click(toggle('Graphic controls', 'Wide'))
    // The id is noted beside the value, which marks the control as set by hand.
    expect(item('g')).toMatchObject({ values: { wide: true }, editedControls: ['wide'] })
    expect(steps()).toBe(1)
  })

  test('a film that is selected with its sound and captions has the sections of a single layer', async () => {
    const linkedGroupId = 'film'
    fillTimeline({
      items: [
        makeClip('v', 'V1', 0, 100, { linkedGroupId }),
        makeClip('s', 'A1', 0, 100, { linkedGroupId }),
        makeClip('c', 'V2', 0, 100, {
          linkedGroupId,
          type: 'subtitle',
          cues: [],
          source: { type: 'subtitle-import' },
        }),
      ],
    })
    // Three items are selected, but they share one link, so the panel must treat them as one
    // layer.
    show('v', 'c', 's')
    for (const name of ['Masks', 'Stabilization', 'Behaviors', 'Cut-out']) {
      await expect.element(section(name)).toBeVisible()
    }
  })

  test('without a person finder, only a picked object can be cut out', async () => {
    fillTimeline({ items: [makeClip('v', 'V1', 0, 100, { transform: box() })] })
    show('v')
    await open('Cut-out')
    await expect.element(toggle('Cut-out', 'Show only the subject')).toBeDisabled()
    await choose('Cut-out', 'Cut-out', 'Person')
    // Choosing a person writes nothing while nothing can find one, so the switch has no subject to
    // show.
    expect(item('v').subjectMatte).toBeUndefined()
    // Sets the picked object straight in the store, in place of a pick on the canvas.
    ItemsStore.getState()._updateItem('v', { subjectMatte: { kind: 'object', point: [0.5, 0.5] } })
    await userEvent.click(toggle('Cut-out', 'Show only the subject'))
    // The result may be written some time after the click, so the check is repeated until it
    // holds.
    await vi.waitFor(() => expect(item('v').subjectMatte).toMatchObject({ kind: 'object', cutOut: true }))
  })

  test('a depth map tells how much of its model has come, and can be tried again', async () => {
    const film = makeClip('v', 'V1', 0, 100, { transform: box(), depth: { mode: 'fog' } })
    fillTimeline({ items: [film] })
    // The state has to be set for the very job that the panel looks up for this clip, or the
    // section would not show it.
    const job = depthJobFor(film, 30)!
    setVisionJobState(job, { state: 'working', done: 0 })
    const model = { id: DEPTH_RUNTIME, state: 'loading', loadingPhase: 'downloading', estimatedBytes: 50 }
    RuntimeRegistry.registerRuntime(model as LocalRuntimeRecord)
    show('v')
    RuntimeRegistry.updateRuntime(DEPTH_RUNTIME, { loadedBytes: 20 })
    // 20 of an estimated 50 bytes is 40 percent; with 30 it becomes 60.
    await expect.element(section('Depth map')).toHaveTextContent('Downloading the depth model · 40%')
    RuntimeRegistry.updateRuntime(DEPTH_RUNTIME, { loadedBytes: 30 })
    await expect.element(section('Depth map')).toHaveTextContent('Downloading the depth model · 60%')

    setVisionJobState(job, { state: 'failed', error: newReason('errors.modelStalled') })
    await userEvent.click(section('Depth map').getByRole('button', { name: 'Try again' }))
    // Trying again clears the failed state of the job.
    expect(visionJobState(job)).toBeUndefined()
  })
})

test('the settings of a recipe make its layers anew', async () => {
  // The width comes from a parameter whose fallback, 100, equals the control's default, so a typed
  // value shows up in the new layer.
  const source = "rect({ id: 'plate', width: param('width', 100), fill: param('tint', '#ff0000') })"
  const recipe = {
    version: 1 as const,
    name: 'Plate',
    source,
    values: {},
    layers: { plate: 'plate' },
    controls: [
      { kind: 'number' as const, id: 'width', label: 'Width', default: 100, min: 0, max: 200 },
      { kind: 'color' as const, id: 'tint', label: 'Tint', default: '#ff0000' },
    ],
  }
  const group = makeClip('group', 'V-group', 0, 100, { type: 'controller', mediaId: undefined, recipe })
  // The recipe's layers entry points to this item by its id, so the rebuild changes it in place.
  const plate = shape('plate', { ownership: { madeByAgent: { callId: 'call' } } })
  fillTimeline({ items: [group, plate] })
  show('group')
  await open('Plate')
  await type(field('Plate', 'Width'), '150')
  // The layers are rebuilt after the commit, so the new width has to be waited for.
  await vi.waitFor(() => expect(item('plate').transform).toMatchObject({ width: 150 }))
  expect(item('group')).toMatchObject({ recipe: { values: { width: 150 } } })
  // The stored setting and the changed layer are undone together.
  expect(steps()).toBe(1)
})

test('names the layers of an animation whose expressions are not played, beside its words', async () => {
  const words = { nm: 'Headline', ty: 5, t: { d: { k: [{ s: { t: 'Hello' } }] } } }
  // In a Lottie property, x holds an expression. This layer has one and no words, while the other
  // has words and no expression.
  const moving = { nm: 'Lamp', ty: 4, ks: { p: { k: [0, 0], x: 'wiggle(2, 30)' } } }
  const file = { w: 100, h: 100, fr: 30, ip: 0, op: 60, layers: [words, moving] }
  // A data address keeps the whole animation in the test; as the clip has no media id, this source
  // is what gets read.
  const src = `data:application/json,${encodeURIComponent(JSON.stringify(file))}`
  const lottie = { type: 'lottie' as const, mediaId: undefined, src, transform: box() }
  fillTimeline({ items: [makeClip('a', 'V1', 0, 100, lottie)] })
  show('a')
  await expect.element(page.getByText('The expressions of this animation are not played: Lamp')).toBeVisible()
  // The row and the field inside it are both given this label, so more than one element can match.
  await expect.element(section('Text').getByLabelText('Headline').first()).toBeVisible()
})

test('a group gets a box, and places its layers in one step', async () => {
  fillTimeline({ items: [shape('a'), shape('b', { transform: box(300, { y: 90 }) })] })
  const canvas = { width: 1920, height: 1080, fps: 30 }
  const group = groupItemsInBox({ childItemIds: ['a', 'b'], frame: 0, canvas }).group!
  // Grouping has been done by code, and its step must not count among those of the panel.
  HistoryStore.getState().clearHistory()
  show(group.id)
  // Compares places on the canvas with all parents applied, as the stored transform of a grouped
  // layer alone may not tell where it appears.
  const placeOf = (id: string) =>
    worldTransformOf(
      item(id),
      openTransformResolver(0, canvas, (other) => item(other)),
    )
  await userEvent.click(toggle('Group', 'Fill'))
  expect(item(group.id).groupStyle?.fillColor).toBeDefined()
  await choose('Group', 'Layout', 'Column')
  // With no gap yet, the second layer starts right below the first, which is 200 high.
  expect(placeOf('b').y - placeOf('a').y).toBeCloseTo(200)
  await type(field('Group', 'Gap'), '40')
  // The gap adds to that height: 200 + 40.
  expect(placeOf('b').y - placeOf('a').y).toBeCloseTo(240)
  expect(placeOf('b').x).toBeCloseTo(placeOf('a').x)
  // Fill, layout and gap make one step each; the layers that were moved add none of their own.
  expect(steps()).toBe(3)
  stepEditorHistory('undo')
  // Undoing the gap also moves the layers back, from 240 apart to 200.
  expect(placeOf('b').y - placeOf('a').y).toBeCloseTo(200)
})
