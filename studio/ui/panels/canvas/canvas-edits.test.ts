/*
 * Checks the canvas edits against the real document stores, with only the project's saving
 * replaced. Each test fills the timeline, makes one or more changes and reads the stores back; two
 * of them also undo to see that a single step restores both the settings and the clips.
 */
import { beforeEach, expect, test } from 'vitest'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { documentPorts } from '@/document/load/ports'
import type { Project } from '@/document/records'
import { canChangeFrameRate, changeProjectSettings, changeSceneSettings } from './canvas-edits'

const metadata = { width: 1920, height: 1080, fps: 30, colorBlending: 'linear', textParentScale: 'scale' }
/**
 * Read from the store at each call, because a change puts a new project there.
 */
const size = () => {
  const { width, height } = CurrentProjectStore.getState().currentProject!.metadata
  return [width, height]
}
const cardPlace = () => ItemsStore.getState().itemById.get('card')!.transform!.x

beforeEach(() => {
  // Stands in for the saving of the project and answers with what the store holds.
  documentPorts.updateProject = async () => CurrentProjectStore.getState().currentProject!
  fillTimeline({ items: [] })
  CurrentProjectStore.setState({
    currentProject: { id: 'film', name: 'Film', metadata } as Project,
  })
})

test('layers follow another frame by their constraints, in one undo step', () => {
  const transform = { x: 860, y: 0, width: 200, height: 100, rotation: 0, opacity: 1 }
  const constraints = { horizontal: 'right', vertical: 'center' } as const
  fillTimeline({ items: [makeClip('card', 'V1', 0, 90, { type: 'shape', transform, constraints })] })
  changeProjectSettings({ width: 1080, height: 1080 })
  // The card's x counts from the middle of the frame. At 1920 wide its right edge lies at 860 +
  // 100 = 960, the frame's edge; at 1080 that edge is at 540, so x becomes 540 - 100 = 440.
  expect([size(), cardPlace()]).toEqual([[1080, 1080], 440])
  stepEditorHistory('undo')
  expect([size(), cardPlace()]).toEqual([[1920, 1080], 860])
})

test('a size that cannot be worked with changes nothing', () => {
  changeProjectSettings({ width: 8 })
  expect(size()).toEqual([1920, 1080])
})

test('the frame rate is free until the first clip', () => {
  expect(canChangeFrameRate()).toBe(true)
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 90)] })
  expect(canChangeFrameRate()).toBe(false)
})

test('clips stay at their moments when the project takes the rate of its first film', () => {
  fillTimeline({ items: [makeClip('shot', 'V1', 30, 90, { sourceStart: 10, sourceEnd: 70 })] })
  changeProjectSettings({ fps: 25 })
  expect(useTimelineStore.getState().fps).toBe(25)
  // Frames on the timeline scale by 25 / 30: the start goes from 30 to 25 and the length from 60
  // to 50. The source start stays at 10, since it counts in the source's own 30 frames per second.
  const taken = { from: 25, durationInFrames: 50, sourceStart: 10, sourceFps: 30 }
  expect(ItemsStore.getState().itemById.get('shot')).toMatchObject(taken)
  stepEditorHistory('undo')
  expect(useTimelineStore.getState().fps).toBe(30)
  expect(ItemsStore.getState().itemById.get('shot')).toMatchObject({ from: 30, durationInFrames: 60 })
})

test('an open compound clip has a 3D scene of its own', () => {
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 90)] })
  createCompoundClip('Card', ['shot'])
  const shown = () => CompositionsStore.getState().compositions[0]!
  // Nothing is open yet, so this goes to the project; after entering the clip the same call writes
  // to the clip, and neither may pick up the other's value.
  changeSceneSettings({ exposure: 1 })
  CompositionNavigationStore.getState().enterComposition(shown().id)
  changeSceneSettings({ toneMapping: 'aces' })
  expect(shown().scene3d).toEqual({ toneMapping: 'aces' })
  expect(CurrentProjectStore.getState().currentProject!.metadata.scene3d).toEqual({ exposure: 1 })
})
