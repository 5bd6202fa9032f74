/*
 * Runs the library panel together with the real timeline in a browser page and checks what
 * presses, drops and searches do to the document stores. Before each test the timeline is filled
 * with the same clips and the zoom is fixed, so that a frame can be turned into a screen position.
 * The tests act through tiles found by their English names and then read the stores or the page.
 * Undo is used both to check that an action is one step and to clear the ground for the next one.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { applyPresets, presetApplicationsOf } from '@/animation/presets/apply-presets'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { TIMELINE_ITEM } from '@/editing/interaction/timeline-marks'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { TimelinePanel } from '@/ui/timeline/timeline-panel'
import { LibraryPanel } from './library-panel'

const PIXELS_PER_FRAME = 2

let root: Root

const tile = (name: string) => page.getByRole('button', { name, exact: true })
const item = (id: string) => ItemsStore.getState().itemById.get(id)
/**
 * A missing item and an item without effects both give an empty list.
 */
const effectsOf = (id: string) => item(id)?.effects?.map(({ effect }) => effect.gpuEffectType) ?? []
const texts = () => ItemsStore.getState().items.filter(({ type }) => type === 'text')
/**
 * A transition is named by the clip on the left of its cut.
 */
const cuts = () => TransitionsStore.getState().transitions.map(({ leftClipId }) => leftClipId)

/**
 * The key mounts a fresh panel for another page. The timeline is fixed right below the 400 pixels
 * of the panel, inside the viewport, because `dragTo` finds its target by screen position.
 */
function show(name: Parameters<typeof LibraryPanel>[0]['page']): void {
  root.render(
    <>
      <div className="quobrix-side-panel" style={{ width: 284, height: 400 }}>
        <LibraryPanel key={name} page={name} />
      </div>
      <div style={{ position: 'fixed', inset: '400px 0 0' }}>
        <TimelinePanel />
      </div>
    </>,
  )
}

async function pressEnterOn(name: string): Promise<void> {
  await expect.element(tile(name)).toBeVisible()
  // The tile is focused without a click, since a click would already add the entry.
  tile(name).element().focus()
  await userEvent.keyboard('{Enter}')
}

/** Lets go over that frame of the track. */
async function dragTo(name: string, trackId: string, frame: number): Promise<void> {
  await expect.element(tile(name)).toBeVisible()
  const lane = document.querySelector(`#timeline-track-sections [data-track-id="${trackId}"]`)!
  const { left, top } = lane.getBoundingClientRect()
  // Frame 150 lies 300 pixels right of the lane's left edge.
  const at = { clientX: left + frame * PIXELS_PER_FRAME, clientY: top + 20 }
  const clips = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
  // The end is exclusive: where one clip ends at frame 100 and the next begins there, frame 100
  // belongs to the next.
  const isClip = clips.some(({ from, durationInFrames }) => frame >= from && frame < from + durationInFrames)
  // A function, not a value, because the element at that point changes while the timeline is still
  // rendering.
  const under = () => document.elementFromPoint(at.clientX, at.clientY)!
  // The timeline shows a moment after the tile.
  await expect.poll(() => !!under().closest(TIMELINE_ITEM)).toBe(isClip)
  // One object serves the whole gesture, as in a real drag, so that what `dragstart` writes can be
  // found by the later events.
  const dataTransfer = new DataTransfer()
  const send = (type: string, target: Element) =>
    target.dispatchEvent(new DragEvent(type, { ...at, dataTransfer, bubbles: true, cancelable: true }))
  const source = tile(name).element()
  // Both elements are fetched before the first event, so a render during the drag can't redirect
  // the rest of the sequence.
  const target = under()
  send('dragstart', source)
  send('dragover', target)
  send('drop', target)
  send('dragend', source)
}

beforeEach(async () => {
  // The language must be stored before the translation starts, because the tests look tiles up by
  // their English names.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  // The effect entries are read from the registry when the panel renders, so it must be filled
  // before `show`.
  registerBuiltInEffects()
  await page.viewport(1000, 800)
  // On V1 the clips meet at frames 100 and 200 and end at 300, which leaves the track free from
  // there on. `first` and `sound` are linked as one take.
  fillTimeline({
    items: [
      makeClip('first', 'V1', 0, 100, { linkedGroupId: 'take' }),
      makeClip('sound', 'A1', 0, 100, { linkedGroupId: 'take' }),
      makeClip('second', 'V1', 100, 200),
      makeClip('third', 'V1', 200, 300),
    ],
  })
  // `dragTo` counts on the same scale: 2 * 30 / 100 sets the level to 0.6. Changing one without
  // the other would make the drops land on wrong frames.
  TimelineZoomStore.getState().setLevel((PIXELS_PER_FRAME * 30) / 100)
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  // React takes its tree down first, while its nodes are still in the page.
  root.unmount()
  document.body.replaceChildren()
})

test('a title comes to the playhead by Enter, and where it is dropped', async () => {
  PlaybackStore.getState().setCurrentFrame(40)
  show('text')
  await pressEnterOn('Lower third')
  expect(texts()).toMatchObject([{ from: 40, textStylePresetId: 'lower-third' }])
  expect(SelectionStore.getState().selectedItemIds).toEqual([texts()[0]!.id])
  stepEditorHistory('undo')
  expect(texts()).toEqual([])

  // Frame 150 lies inside `second`, so the title keeps its time but must go to another track.
  await dragTo('Clean title', 'V1', 150)
  await expect.poll(() => texts()[0]?.from).toBe(150)
  expect(texts()[0]?.trackId).not.toBe('V1')
  stepEditorHistory('undo')

  // Frame 340 is past the last clip, so here V1 itself can take the title.
  await dragTo('Clean title', 'V1', 340)
  await expect.poll(texts).toMatchObject([{ trackId: 'V1', from: 340, textStylePresetId: 'clean-title' }])
  stepEditorHistory('undo')
  expect(texts()).toEqual([])
})

test('an effect goes onto the selected clips, onto the one it is dropped on, or becomes a layer', async () => {
  show('effects')
  SelectionStore.getState().selectItems(['first', 'second'])
  await pressEnterOn('Saturation')
  expect([effectsOf('first'), effectsOf('second')]).toEqual([['gpu-saturation'], ['gpu-saturation']])
  stepEditorHistory('undo')
  expect(effectsOf('first')).toEqual([])

  // Frame 250 lies in `third`, which was not selected: the drop goes by the clip under the
  // pointer.
  await dragTo('Saturation', 'V1', 250)
  await expect.poll(() => effectsOf('third')).toEqual(['gpu-saturation'])
  stepEditorHistory('undo')
  expect(effectsOf('third')).toEqual([])

  // With nothing selected, the same press makes an adjustment layer.
  SelectionStore.getState().clearSelection()
  await pressEnterOn('Saturation')
  expect(ItemsStore.getState().items.at(-1)).toMatchObject({
    type: 'adjustment',
    effects: [{ effect: { gpuEffectType: 'gpu-saturation' } }],
  })
})

test('a transition finds the cut that is meant', async () => {
  show('transitions')
  // The playhead stands in `second`, 80 frames after the cut at 100 and 20 before the one at 200.
  // The nearer cut is meant, and its left clip is `second`.
  PlaybackStore.getState().setCurrentFrame(180)
  await pressEnterOn('Iris open')
  expect(cuts()).toEqual(['second'])
  expect(TransitionsStore.getState().transitions[0]).toMatchObject({ presetId: 'transition:iris-open' })
  stepEditorHistory('undo')
  expect(cuts()).toEqual([])

  // Frame 96 is still in `first`, four frames before the cut at 100.
  await dragTo('Iris open', 'V1', 96)
  await expect.poll(cuts).toEqual(['first'])
  stepEditorHistory('undo')
  expect(cuts()).toEqual([])
})

test('an animation is put onto all selected films, also when one has it already', async () => {
  show('animations')
  SelectionStore.getState().selectItems(['first', 'sound'])
  await expect.element(tile('Typewriter')).toHaveAttribute('aria-disabled', 'true')
  // The refused Typewriter must not lead the list, since groups that are refused throughout are
  // moved to the end.
  const firstTile = document.querySelector('[data-library-entry]')
  expect(firstTile?.getAttribute('aria-disabled')).toBe('false')
  await pressEnterOn('Slide in left')
  await expect.element(tile('Slide in left')).toHaveAttribute('aria-pressed', 'true')
  await expect.element(tile('In, in use')).toBeVisible()
  SelectionStore.getState().selectItems(['first', 'sound', 'second'])
  // The focus is still on the same tile, so Enter repeats it for the larger selection.
  await userEvent.keyboard('{Enter}')
  const looksOf = (id: string) =>
    presetApplicationsOf(item(id)!, KeyframesStore.getState().getKeyframesForItem(id)).length
  // `first` had the animation already and must neither lose it nor get it twice.
  expect([looksOf('first'), looksOf('second')]).toEqual([1, 1])
})

test('the animations of a clip are listed by when they begin, and taken off there', async () => {
  show('animations')
  SelectionStore.getState().selectItems(['second'])
  // The one at the end is applied first, so the expected order can't come from the order of
  // applying.
  applyPresets(['motion:fade-out', 'motion:fade-in'].map((presetId) => ({ itemId: 'second', presetId })))
  const list = page.getByRole('region', { name: 'Animations' }).getByRole('listitem')
  const looks = () => list.elements().map((row) => row.textContent)
  // `second` begins at frame 100, which is 3 seconds and 10 frames at 30 frames per second. It
  // ends at frame 200, or 00:06:20, and the fade out begins within that last second.
  await expect
    .poll(looks)
    .toEqual([expect.stringContaining('00:03:10'), expect.stringMatching(/^Fade out.*00:06:/)])
  await userEvent.click(tile('Remove Fade in'))
  await expect.poll(looks).toHaveLength(1)
  expect(
    presetApplicationsOf(item('second')!, KeyframesStore.getState().getKeyframesForItem('second')),
  ).toHaveLength(1)
})

test('a shape takes the fill that is dropped on it, and keeps its other settings', async () => {
  const plate = { type: 'shape', fillColor: '#ff0000', strokeWidth: 3 } as object
  fillTimeline({ items: [makeClip('plate', 'V1', 0, 100, plate)] })
  show('shapes')
  await dragTo('Gradient', 'V1', 50)
  await expect.poll(() => item('plate')).toMatchObject({ fillType: 'linear', strokeWidth: 3 })
  // Still one item: the fill changed the shape and added no layer.
  expect(ItemsStore.getState().items).toHaveLength(1)
  stepEditorHistory('undo')
  // Undo takes the property away again; it doesn't leave it behind with an empty value.
  expect(item('plate')).not.toHaveProperty('fillType')
})

test('a search looks through the whole library, and arrow keys walk over what it found', async () => {
  show('shapes')
  await userEvent.fill(page.getByRole('searchbox'), 'glass')
  await expect.element(tile('Glass Pebbles')).toBeVisible()
  await userEvent.fill(page.getByRole('searchbox'), 'blur')
  const found = () => [...document.querySelectorAll<HTMLElement>('[data-library-entry]')]
  // More than three kinds of picture show that the matches come from several pages.
  await expect.poll(() => new Set(found().map(({ dataset }) => dataset.picture)).size).toBeGreaterThan(3)
  found()[0]!.focus()
  await userEvent.keyboard('{ArrowRight}{ArrowDown}')
  // Right leads from index 0 to 1. One more step in list order would end at 2, so a higher index
  // proves that Down went by rows.
  expect(found().indexOf(document.activeElement as HTMLElement)).toBeGreaterThan(2)
  await userEvent.fill(page.getByRole('searchbox'), 'xylophone')
  await expect.element(page.getByText('Nothing found for “xylophone”.')).toBeVisible()
})
