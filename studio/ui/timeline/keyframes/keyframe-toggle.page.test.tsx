/*
 * Mounts the keyframe buttons by themselves, without a timeline around them, and checks what they
 * say and what they store. Clips "a" and "b" meet at frame 100 under a crossfade, which gives a
 * stretch where no key may go, while "c" has its position keyed as one vector. The tests work by
 * moving the playhead in its store, pressing a button found by its exact name, and reading lanes
 * and undo steps.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HistoryStore } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import type { ItemKeyframes } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { GroupedKeyframeToggleButton, KeyframeToggleButton } from './keyframe-toggle'

let root: Root

const steps = () => HistoryStore.getState().undoStack.length
const toggle = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Reduced to pairs of frame and value, because new keys get ids that a test cannot know. A clip
 * without a record gives an empty list.
 */
const keysOf = (itemId: string, property: string) =>
  (KeyframesStore.getState().getKeyframesForItem(itemId)?.properties ?? [])
    .filter((lane) => lane.property === property)
    .flatMap((lane) => lane.keyframes.map(({ frame, value }) => [frame, value]))

/**
 * Only a vector lane and no scalar ones, so a button for x and y has to write into this lane.
 */
const moving: ItemKeyframes = {
  itemId: 'c',
  properties: [],
  vectorProperties: [
    {
      property: 'position',
      keyframes: [
        { id: 'start', frame: 0, value: { x: 0, y: 0 }, easing: 'linear' },
        { id: 'end', frame: 40, value: { x: 80, y: 40 }, easing: 'linear' },
      ],
    },
  ],
}

beforeAll(async () => {
  await startTranslation()
  await loadEditorTexts()
})
beforeEach(async () => {
  await page.viewport(600, 400)
  const transform = { x: 5, y: 6, width: 100, height: 100, rotation: 0, opacity: 1 }
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, { transform }),
      makeClip('b', 'V1', 100, 200, { transform }),
      makeClip('c', 'V2', 0, 150, { transform }),
    ],
    transitions: [makeCrossfade('a', 'b', 20)],
    keyframes: [moving],
  })
  PlaybackStore.getState().setCurrentFrame(20)
  const host = document.body.appendChild(document.createElement('div'))
  // Starting 400 pixels from the left leaves room for the expression popover, which opens on that
  // side.
  Object.assign(host.style, { position: 'fixed', inset: '100px 400px' })
  root = createRoot(host)
})
afterEach(() => {
  // A test that fails during playback must not leave it running for the next one.
  PlaybackStore.getState().pause()
  root.unmount()
  document.body.replaceChildren()
})

test('keys only the clips that have no key there yet, and takes all of them away together', async () => {
  // Written straight to the store, which adds no undo step: the 2 at the end are the click that
  // adds and the click that removes.
  KeyframesStore.getState()._addKeyframe('a', 'opacity', 20, 0.5)
  root.render(
    <KeyframeToggleButton
      itemIds={['a', 'c']}
      property="opacity"
      getCurrentValue={(id) => (id === 'a' ? 0.1 : 0.2)}
    />,
  )
  await userEvent.click(toggle('Add keyframe: Opacity'))
  // The reader offers 0.1 for "a", but its key keeps 0.5, which shows that an existing key is not
  // overwritten. Only "c" gets a new one.
  expect([keysOf('a', 'opacity'), keysOf('c', 'opacity')]).toEqual([[[20, 0.5]], [[20, 0.2]]])
  await userEvent.click(toggle('Remove keyframe: Opacity'))
  expect([keysOf('a', 'opacity'), keysOf('c', 'opacity'), steps()]).toEqual([[], [], 2])
})

test('says why no key can go there, and keeps still while it plays', async () => {
  root.render(<KeyframeToggleButton itemIds={['a', 'c']} property="opacity" />)
  await expect.element(toggle('Add keyframe: Opacity')).toBeEnabled()
  // Frame 95 lies in the crossfade of "a", yet the button stays enabled as long as playback runs.
  // The pause makes it look again.
  PlaybackStore.getState().play()
  PlaybackStore.getState().setCurrentFrame(95)
  await expect.element(toggle('Add keyframe: Opacity')).toBeEnabled()
  PlaybackStore.getState().pause()
  await expect.element(toggle('Keyframes blocked (transition region): Opacity')).toBeDisabled()
  // The last frame of "a" is 99. Although "c" still covers frame 100, one clip out of reach is
  // enough to block the pair.
  PlaybackStore.getState().setCurrentFrame(100)
  await expect.element(toggle('Playhead outside clip bounds: Opacity')).toBeDisabled()
})

test('a pair that is keyed as one vector gets one key with both values', async () => {
  root.render(
    <GroupedKeyframeToggleButton
      itemIds={['c']}
      entries={[
        { property: 'x', value: 40 },
        { property: 'y', value: 20 },
      ]}
      labels={{ add: 'Key position', remove: 'Unkey position' }}
    />,
  )
  await userEvent.click(toggle('Key position'))
  const keyframes = () => KeyframesStore.getState().getKeyframesForItem('c')!
  const frames = () => keyframes().vectorProperties![0]!.keyframes.map(({ frame, value }) => [frame, value])
  expect(frames()).toEqual([
    [0, { x: 0, y: 0 }],
    [20, { x: 40, y: 20 }],
    [40, { x: 80, y: 40 }],
  ])
  // No scalar lanes for x and y may appear beside the vector, and both values count as one step.
  expect([keyframes().properties, steps()]).toEqual([[], 1])
  await userEvent.click(toggle('Unkey position'))
  // The added key goes as a whole, which leaves the two it began with.
  expect([frames().length, steps()]).toEqual([2, 2])
})

test('Alt and a click open the expression of the property, which is stored once it works', async () => {
  root.render(<KeyframeToggleButton itemIds={['a']} property="rotation" />)
  await userEvent.click(toggle('Add keyframe: Rotation'), { modifiers: ['Alt'] })
  const source = page.getByRole('textbox', { name: 'Expression' })
  // A name that is not known must be reported and must keep the expression from being applied.
  await userEvent.fill(source, 'value + nothing')
  await expect.element(page.getByText('Expressions do not know the name “nothing”.')).toBeVisible()
  await expect.element(toggle('Apply')).toBeDisabled()
  await userEvent.fill(source, 'value + 15')
  // The preview shows the value before and after: the clip's rotation is 0, and 0 + 15 gives 15.
  await expect.element(page.getByText('0° → 15°')).toBeVisible()
  await userEvent.click(toggle('Apply'))
  // The Alt click opened the editor instead of adding a key, so no lane was made.
  expect(KeyframesStore.getState().getKeyframesForItem('a')).toMatchObject({
    properties: [],
    expressions: [{ targetProperty: 'rotation', source: 'value + 15', enabled: true }],
  })
  await expect.element(toggle('Edit expression')).toBeVisible()
})
