/*
 * Runs the whole clip inspector in a real browser against the real stores. The tests put clips on
 * the timeline, select some of them, work the fields as a user would, and then read the items, the
 * keyframes, the preview overrides and the undo stack. Selection alone decides what the panel
 * shows, since the component takes no props. The stores outlive a test, so the setup refills the
 * timeline and disarms automatic keys, and tests that change other shared state put it back
 * themselves.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { bindHotkey } from '@/base/hotkeys'
import { translate } from '@/base/translate'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, ItemTransform, TimelineItem } from '@/document/records'
import { AutoKeyingStore } from '@/editing/keys/auto-keyframes'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import '@/ui/kit/theme.css'
import { ClipInspector } from './clip-inspector'
import { requestWords, WordsRequestStore } from './words-request'

let root: Root

/**
 * Boxes share one size, so that tests about position need to look at x and y only.
 */
const box = (x: number, y = 0): ItemTransform => ({ x, y, width: 400, height: 300, rotation: 0, opacity: 1 })
/**
 * Looks the item up anew at each call, because an edit puts another object in the store. The id
 * must exist.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)!
const field = (name: string) => page.getByRole('spinbutton', { name, exact: true })
/**
 * Counts undo steps; an edit of many clips is expected to add just one.
 */
const steps = () => HistoryStore.getState().undoStack.length
/**
 * Waits for one turn of the timer, which lets work that was already queued run first.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 0))

/**
 * Frames count from the start of the clip and not of the timeline. They are written as object
 * keys, which are strings, so they are turned back into numbers.
 */
const keyed = (itemId: string, property: string, values: Record<number, number>): ItemKeyframes => ({
  itemId,
  properties: [
    {
      property,
      keyframes: Object.entries(values).map(([frame, value]) => ({
        id: `${property}-${frame}`,
        frame: Number(frame),
        value,
        easing: 'linear',
      })),
    },
  ],
})

/** Presses the field and moves the pointer sideways; the answer lets go. */
function dragField(name: string, pixels: number): () => void {
  // The handlers sit on the frame around the input, so the events are sent there.
  const element = field(name).element().closest('[data-slot="number-field"]')!
  const send = (type: string, clientX: number) =>
    element.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, pointerId: 1, clientX, clientY: 10 }),
    )
  // A synthetic pointer cannot be captured.
  element.setPointerCapture = () => {}
  // Only the distance matters. In the tests below 30 pixels turn a rotation of 0 into 30, so a
  // pixel stands for one degree.
  send('pointerdown', 100)
  send('pointermove', 100 + pixels)
  // Lets go where the pointer stopped, so the release adds no movement. A test that never calls
  // this leaves the drag open.
  return () => send('pointerup', 100 + pixels)
}

function show(...ids: string[]): void {
  SelectionStore.getState().selectItems(ids)
}

/** A section that was opened or closed stays so for later tests, and for the second try of this one. */
async function openSection(name: string): Promise<void> {
  const header = page.getByRole('button', { name, exact: true })
  await expect.element(header).toBeVisible()
  // Clicks only when the section is closed, since a click on an open one would close it.
  if (header.element().getAttribute('aria-expanded') === 'false') await userEvent.click(header)
}

beforeEach(async () => {
  await page.viewport(400, 1200)
  // The x values are chosen for the comparison of clips: b is 0.05 away from a, and c is 0.2 away.
  // Clip c also has rotation keys, from 0 at its start to 90 at its frame 50.
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, { transform: box(100) }),
      makeClip('b', 'V1', 100, 200, { transform: box(100.05, 40) }),
      makeClip('c', 'V1', 200, 300, { transform: box(100.2) }),
    ],
    keyframes: [keyed('c', 'rotation', { 0: 0, 50: 90 })],
  })
  // A row that one test told to key its changes would otherwise do so in the next.
  AutoKeyingStore.setState({ armed: new Set() })
  const host = document.body.appendChild(document.createElement('div'))
  // A fixed narrow width, so the layout does not depend on the page around it.
  Object.assign(host.style, { width: '284px', height: '1200px' })
  root = createRoot(host)
  root.render(<ClipInspector />)
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

describe('a number', () => {
  test('shows one value for clips that agree, and says when they differ', async () => {
    show('a', 'b')
    // 100 and 100.05 count as the same number, whereas 100 and 100.2 further down do not.
    await expect.element(field('Position X')).toHaveValue('100\u00a0px')
    await expect.element(field('Position Y')).toHaveAttribute('placeholder', 'Mixed')
    show('a', 'c')
    await expect.element(field('Position X')).toHaveAttribute('placeholder', 'Mixed')
  })

  test('is dragged in the preview alone and committed as one step for all clips', async () => {
    show('a', 'b')
    await expect.element(field('Rotation')).toBeVisible()
    const release = dragField('Rotation', 30)
    // During the drag the new value exists only as an override for each clip; the items keep their
    // 0 and the history stays empty.
    expect(PreviewOverrideStore.getState().preview).toEqual({
      a: { transform: { rotation: 30 } },
      b: { transform: { rotation: 30 } },
    })
    expect([item('a').transform?.rotation, steps()]).toEqual([0, 0])
    release()
    // The overrides are looked at after a timer turn and not right at the release.
    await settled()
    expect(PreviewOverrideStore.getState().preview).toEqual({})
    expect([item('a'), item('b')].map(({ transform }) => transform?.rotation)).toEqual([30, 30])
    expect(steps()).toBe(1)
    stepEditorHistory('undo')
    expect(item('b').transform?.rotation).toBe(0)
    await expect.element(field('Rotation')).toHaveValue('0°')
  })

  test('goes back when the drag is cancelled', async () => {
    show('a')
    await expect.element(field('Rotation')).toBeVisible()
    // The release is not used: Escape has to end the drag while the pointer is still down.
    dragField('Rotation', 30)
    await userEvent.keyboard('{Escape}')
    expect(PreviewOverrideStore.getState().preview).toEqual({})
    expect([item('a').transform?.rotation, steps()]).toEqual([0, 0])
    await expect.element(field('Rotation')).toHaveValue('0°')
  })

  test('with keys follows the playhead, and a change there becomes a key', async () => {
    show('c')
    // Clip c starts at 200, so this is its frame 25, halfway between the keys at 0 and 50: half of
    // 90 is 45.
    PlaybackStore.getState().setCurrentFrame(225)
    await expect.element(field('Rotation')).toHaveValue('45°')
    await userEvent.click(field('Rotation'))
    await userEvent.keyboard('10{Enter}')
    // The change adds a key between the two that were there, and the rotation stored on the item
    // itself stays 0.
    const keys = KeyframesStore.getState().getKeyframesForItem('c')!.properties[0]!.keyframes
    expect(keys.map(({ frame, value }) => [frame, value])).toEqual([
      [0, 0],
      [25, 10],
      [50, 90],
    ])
    expect(item('c').transform?.rotation).toBe(0)
  })

  test('without keys takes its first one by a change, once its row is told to', async () => {
    show('a')
    PlaybackStore.getState().setCurrentFrame(20)
    // The menu of the row arms this property. Without that, a change to a property without keys
    // goes to the item, as the drag test above shows.
    await userEvent.click(page.getByText('Rotation'), { button: 'right' })
    await userEvent.click(page.getByRole('menuitemcheckbox', { name: 'Key changes at the playhead' }))
    await userEvent.click(field('Rotation'))
    await userEvent.keyboard('15{Enter}')
    const keys = KeyframesStore.getState().getKeyframesForItem('a')!.properties[0]!.keyframes
    // Clip a starts at 0, so the playhead and the frame of the key are the same number.
    expect(keys).toMatchObject([{ frame: 20, value: 15 }])
  })

  test('that is being typed belongs to the clip that it was typed for', async () => {
    show('a')
    await userEvent.click(field('Rotation'))
    await userEvent.keyboard('70')
    // A press outside the field, sent by hand and followed at once by the new selection. Nothing
    // is awaited between the two, so the typed 70 must be committed to clip a before the panel
    // turns to b.
    document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    show('b')
    expect([item('a'), item('b')].map(({ transform }) => transform?.rotation)).toEqual([70, 0])
  })
})

// Each case brings a reader for its value, as one is stored in the transform and the other
// directly on the item.
test.each([
  ['a property', 'Rotation', ({ transform }: TimelineItem) => transform?.rotation],
  ['a plain field', 'Pitch', ({ audioPitchSemitones }: TimelineItem) => audioPitchSemitones],
])('%s of hundreds of clips never shows the old number again, until it is undone', async (_, name, read) => {
  // Enough clips to make a redraw slow, so that a stale number would have time to show.
  const ids = Array.from({ length: 600 }, (_, at) => `clip-${at}`)
  fillTimeline({
    items: ids.map((id, at) => makeClip(id, 'V1', at * 10, at * 10 + 10, { transform: box(0) })),
  })
  show(...ids)
  await expect.element(field(name)).toBeVisible()
  const input = field(name).element() as HTMLInputElement
  const shown: string[] = []
  // Notes the number at each change of the attribute. A look at the end alone would miss an old
  // value that flashed up in between.
  const note = new MutationObserver(() => shown.push(input.ariaValueNow ?? ''))
  note.observe(input, { attributes: true, attributeFilter: ['aria-valuenow'] })
  await userEvent.click(input)
  await userEvent.keyboard('7{Enter}')
  // Collapsing the 600 values into a set leaves a single 7 only if all clips took the edit.
  expect(new Set(ids.map((id) => read(item(id))))).toEqual(new Set([7]))
  // The panel has drawn the edit, and has been told that nothing is tried out any more.
  await new Promise((resolve) => setTimeout(resolve, 400))
  note.disconnect()
  // Exactly one change: neither a return to 0 nor a second write of 7.
  expect(shown).toEqual(['7'])
  stepEditorHistory('undo')
  await expect.element(input).toHaveAttribute('aria-valuenow', '0')
  // The panel must still follow the selection after an edit of that size.
  show('clip-3')
  await expect.element(page.getByRole('heading', { name: 'clip-3' })).toBeVisible()
})

test('the fields follow a layer that is dragged over the canvas, and stay where it was dropped', async () => {
  show('a')
  await expect.element(field('Position X')).toHaveValue('100')
  const { setTransformPreview, clearPreview } = PreviewOverrideStore.getState()
  // Stands in for a drag on the canvas: the override changes x, and the item still holds 100.
  setTransformPreview({ a: { x: 250 } })
  await expect.element(field('Position X')).toHaveValue('250')
  const shown: string[] = []
  const input = field('Position X').element() as HTMLInputElement
  const note = new MutationObserver(() => shown.push(input.value))
  note.observe(input, { attributes: true })
  // The item takes the new position before the override goes. The other way round, there would be
  // a moment in which 100 is the only value to show.
  ItemsStore.getState()._updateItemTransform('a', { x: 250 })
  clearPreview()
  await settled()
  note.disconnect()
  // Other attributes may change as well; what counts is that the field never held anything but
  // 250.
  expect(shown.filter((value) => value !== '250')).toEqual([])
})

// All three layers are 400 wide, so equal gaps put the middle one halfway between the outer two:
// (-500 + 700) / 2 = 100.
test('several layers take equal gaps, a keyed one by a key at the playhead', async () => {
  fillTimeline({
    items: [-500, -350, 700].map((x, at) => makeClip('abc'[at]!, `V${at}`, 0, 100, { transform: box(x) })),
    keyframes: [keyed('b', 'x', { 0: -350, 50: 0 })],
  })
  show('a', 'b')
  await expect.element(field('Position X')).toBeVisible()
  const button = page.getByRole('button', { name: 'Equal gaps from left to right' })
  // Two layers have only one gap between them, so there is nothing to even out.
  expect(button.query()).toBeNull()
  show('a', 'b', 'c')
  await userEvent.click(button)
  // The outer layers stay where they are, and only b moves.
  expect(['a', 'c'].map((id) => item(id).transform!.x)).toEqual([-500, 700])
  const [lane] = KeyframesStore.getState().getKeyframesForItem('b')!.properties
  // Layer b has keys for x, so the new position goes into its key and not into its transform.
  expect([lane!.keyframes[0]!.value, steps()]).toEqual([100, 1])
})

test('several clips share the canvas; those that lie over a large one are on the tracks above it', async () => {
  const source = { sourceWidth: 1920, sourceHeight: 1080 }
  // Each clip takes the name of its track as its id, so a track leads straight to its clip.
  fillTimeline({ items: ['V1', 'V2'].map((trackId) => makeClip(trackId, trackId, 0, 100, source)) })
  // The track with the lower order is the upper one.
  const [upper, lower] = ItemsStore.getState().tracks.toSorted((a, b) => a.order - b.order)
  const widthOn = (track: typeof upper) => item(track!.id).transform!.width
  show('V1')
  await expect.element(field('Rotation')).toBeVisible()
  const button = (name: 'row' | 'hero') =>
    page.getByRole('button', { name: translate(`editor.inspector.arrange.${name}`) })
  expect(button('row').query()).toBeNull()
  show('V1', 'V2')
  await userEvent.click(button('row'))
  // In a row the clip of the upper track goes to the left of the centre, where x is 0.
  expect(item(upper!.id).transform!.x).toBeLessThan(0)
  // To stand side by side, the clips shrink to less than half of their source width of 1920.
  expect([widthOn(upper) < 960, steps()]).toEqual([true, 1])
  await userEvent.click(button('hero'))
  // Now the sizes part: the lower clip is the large one, and the clip above it is less than a
  // third as wide.
  expect(widthOn(lower)).toBeGreaterThan(3 * widthOn(upper))
})

test('constraints change one axis of the layers without a parent', async () => {
  // Clip b gets a parent, which takes it out of the reach of constraints although it is selected
  // too.
  const parent = {
    parentItemId: 'c',
    childLocalReference: box(0),
    childWorldReference: box(0),
    parentReference: box(0),
  }
  ItemsStore.getState()._updateItems([
    ['a', { constraints: { horizontal: 'left', vertical: 'top' } }],
    ['b', { transformParent: parent }],
  ])
  show('a', 'b')
  const choice = page.getByRole('combobox', { name: 'Horizontal' })
  // The choice reads Left and not mixed, because clip b has no say in it.
  await expect.element(choice).toHaveTextContent('Left')
  await userEvent.click(choice)
  await userEvent.click(page.getByRole('option', { name: /Scale/ }))
  // Only the horizontal axis changes: a keeps its vertical top, and b has no constraints even now.
  expect([item('a').constraints, item('b').constraints]).toEqual([
    { horizontal: 'scale', vertical: 'top' },
    undefined,
  ])
  expect(steps()).toBe(1)
})

test('a clip of twice the speed takes half as long; a ramp is made of keys alone', async () => {
  show('a')
  await openSection('Speed')
  await userEvent.click(field('Speed'))
  await userEvent.keyboard('200{Enter}')
  // The field is in percent and the item holds a factor: 200 becomes 2, and 100 frames become 50.
  expect(item('a')).toMatchObject({ speed: 2, durationInFrames: 50 })
  await userEvent.click(field('Speed ramp'))
  await userEvent.keyboard('3{Enter}')
  // No row was armed here, and still the value 3 lands in a key. The ramp has no plain value on
  // the item to fall back on.
  const [lane] = KeyframesStore.getState().getKeyframesForItem('a')!.properties
  expect(lane).toMatchObject({ property: 'speedRamp', keyframes: [{ frame: 0, value: 3 }] })
})

describe('effects', () => {
  test('are added, set, reset and taken away', async () => {
    // The menu is built from the registry, so the effects must be there before it opens.
    registerBuiltInEffects()
    show('a')
    await openSection('Effects')
    await userEvent.click(page.getByRole('button', { name: 'Add effect' }))
    await userEvent.hover(page.getByRole('menuitem', { name: 'Blur' }))
    await userEvent.click(page.getByRole('menuitem', { name: 'Gaussian Blur' }))
    const reset = page.getByRole('button', { name: 'Reset to defaults' })
    // A new effect has its default values, so there is nothing to reset until the radius is
    // changed.
    await expect.element(reset).toBeDisabled()
    await userEvent.fill(field('Radius'), '40')
    await userEvent.keyboard('{Enter}')
    expect(item('a').effects?.[0]?.effect.params.radius).toBe(40)
    await userEvent.click(reset)
    // Back to the default radius of 10, with the effect still in place.
    expect(item('a').effects?.[0]?.effect.params.radius).toBe(10)
    await userEvent.click(page.getByRole('button', { name: 'Remove effect' }))
    // Taking away the last effect leaves no list at all, not an empty one.
    expect(item('a').effects).toBeUndefined()
  })

  test('of colour lead to the colour page', async () => {
    registerBuiltInEffects()
    // Empty parameters are allowed; what the button needs is a type of the colour category.
    const effect = { type: 'gpu-effect', gpuEffectType: 'gpu-color-wheels', params: {} } as const
    ItemsStore.getState()._updateItems([['a', { effects: [{ id: 'e', enabled: true, effect }] }]])
    show('a')
    await openSection('Effects')
    await userEvent.click(page.getByRole('button', { name: 'Edit in Color' }))
    expect(EditorLayoutStore.getState().workspace).toBe('color')
    // The layout store is shared, so the workspace is put back for the tests that follow.
    EditorLayoutStore.getState().setWorkspace('edit')
  })

  test('stop to pulse with the sound', async () => {
    const effect = { type: 'gpu-effect', gpuEffectType: 'gpu-glow', params: {} } as const
    // The row for the pulse appears because of this flag, whatever the beats are.
    const audioPulse = {
      enabled: true,
      beats: [],
      durationFrames: 9,
      strength: 1,
      chroma: 0,
      glowColorBase: 0,
    }
    ItemsStore.getState()._updateItems([['a', { effects: [{ id: 'e', enabled: true, effect, audioPulse }] }]])
    show('a')
    await openSection('Effects')
    const remove = page.getByRole('button', { name: 'Remove beat pulse' })
    await userEvent.click(remove)
    // The pulse goes and the effect stays, with its id and its parameters.
    expect(item('a').effects).toEqual([{ id: 'e', enabled: true, effect }])
    expect(remove.query()).toBeNull()
  })
})

test('a click with Shift closes all sections, whatever they were, and the next opens them', async () => {
  show('a')
  // Asks the page again at each call, so a header that was replaced is not counted in its old
  // state.
  const headers = () => [...document.querySelectorAll('.quobrix-property-section-toggle')]
  const open = () => headers().filter((header) => header.getAttribute('aria-expanded') === 'true').length
  const transform = page.getByRole('button', { name: 'Transform' })
  await userEvent.click(transform, { modifiers: ['Shift'] })
  // Sections may start in any mix of open and closed; the first click closes them all and does not
  // flip each one.
  expect(open()).toBe(0)
  await userEvent.click(transform, { modifiers: ['Shift'] })
  expect(open()).toBe(headers().length)
})

test('words that are asked for open their section and are ready to be typed over', async () => {
  // Two lines of different design, to see whether each keeps its own when the words are replaced.
  const design = [{ fontSize: 60 }, { fontSize: 20, color: '#ff0000' }]
  const textSpans = ['Name', 'Role'].map((text, at) => ({ ...design[at], text }))
  fillTimeline({ items: [makeClip('title', 'V1', 0, 90, { type: 'text', text: 'Name\nRole', textSpans })] })
  show('title')
  // Closes the section first, so that the request has to open it.
  await page.getByRole('button', { name: 'Type', exact: true }).click()
  await expect.element(page.getByRole('textbox', { name: 'Text' })).not.toBeInTheDocument()
  WordsRequestStore.setState({ itemId: 'title' })
  await expect.element(page.getByRole('textbox', { name: 'Text' })).toHaveFocus()
  // Nothing is selected or deleted beforehand, so the typing must replace the old words. The last
  // Enter opens a third line that stays empty.
  await userEvent.keyboard('Dawn{Enter}Day{Enter}{Escape}')
  const typed = ['Dawn', 'Day'].map((text, at) => ({ ...design[at], text }))
  // The first line keeps size 60, and the second keeps size 20 and its colour. The empty third
  // line is not stored.
  expect(item('title')).toMatchObject({ text: 'Dawn\nDay', textSpans: typed })
})

test('what is typed before the words are shown is theirs, and Escape keeps it', async () => {
  const runCommand = vi.fn()
  // A command bound to a hotkey tells whether a letter meant for the text was taken as a shortcut.
  const release = bindHotkey('TOGGLE_SNAP', runCommand)
  fillTimeline({ items: [makeClip('title', 'V1', 0, 90, { type: 'text', text: 'Dusk' })] })
  requestWords('title', 'Text')
  // Typed while no text field is shown yet, so the request itself has to hold on to the letters.
  await userEvent.keyboard('Sails')
  show('title')
  // The waiting letters replace the old word, and what is typed next goes on after them.
  await expect.element(page.getByRole('textbox', { name: 'Text' })).toHaveValue('Sails')
  await userEvent.keyboard(' home{Escape}')
  // Escape ends the typing without throwing it away, and the command has not run once.
  expect([item('title'), runCommand.mock.calls.length]).toMatchObject([{ text: 'Sails home' }, 0])
  release()
})

test('what is typed for a layer that is not yet shown reaches it when the person goes on', async () => {
  // The label equals the text here, and it is expected to follow when the text changes.
  fillTimeline({ items: [makeClip('title', 'V1', 0, 90, { type: 'text', text: 'Dusk', label: 'Dusk' })] })
  requestWords('title', 'Text')
  // The clip is never selected, so no field exists to take the words; Escape must bring them to
  // the item all the same.
  await userEvent.keyboard('Sails{Escape}')
  expect(item('title')).toMatchObject({ text: 'Sails', label: 'Sails' })
})

test('a clip on a locked track is shown but takes no changes', async () => {
  ItemsStore.getState().setTracks(ItemsStore.getState().tracks.map((track) => ({ ...track, locked: true })))
  show('a')
  await expect.element(page.getByText('Unlock the track to change this clip.')).toBeVisible()
  // The field is still drawn with its value; an inert element around it keeps clicks and focus
  // away.
  expect(field('Rotation').element().closest('[inert]')).not.toBeNull()
})
