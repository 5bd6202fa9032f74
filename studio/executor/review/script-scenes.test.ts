/*
 * Runs the checks of new layers on small made-up timelines, with flat pictures in place of real
 * renders. The cases cover how problems are merged and worded, and what is told when a layer never
 * shows or a render fails.
 */
import { expect, it, vi } from 'vitest'
import type { Picture } from '../perception/backdrops'
import type { ReviewTimeline, SceneLayer } from '../records'
import { makeLayer, makeView } from '../review-fixture'
import { checkNewLayers, checkScriptScene, measureNewLayers } from './script-scenes'

/**
 * Both shapes lie outside the frame, but only the badge is passed as new, so the older one must
 * not be reported.
 */
const outside = { transform: { x: 900, y: 0, width: 100, height: 50, rotation: 0, opacity: 1 } }
const view = makeView([
  makeLayer('badge', 'shape', outside),
  makeLayer('older', 'shape', { ...outside, trackId: 'V2' }),
])

function picture(value: number): Picture {
  return { data: new Uint8ClampedArray(32 * 18 * 4).fill(value), width: 32, height: 18 }
}

it('counts the tracks that a scene takes, not its layers', () => {
  // At a spacing of 60 the thirteen titles start on frames 0 to 720; at 0 they all start together
  // and each needs its own track.
  const notesOf = (spacing: number) => {
    const layers = Array.from({ length: 13 }, (_, at) => {
      const item = makeLayer(`title${at}`, 'text', { from: at * spacing, text: 'Hello' })
      return { node: item.id, item } as SceneLayer
    })
    const scene = { itemIds: {}, compositions: [], keyframes: [], vectorKeyframes: [], discreteKeyframes: [] }
    const driven = { behaviours: [], expressions: [], transitions: [], edits: [], controls: [] }
    const canvas = { width: 320, height: 180, fps: 30, backgroundColor: '#000000' }
    return checkScriptScene({ ...scene, ...driven, layers }, canvas, 0).join()
  }
  expect(notesOf(60)).not.toContain('many_tracks')
  expect(notesOf(0)).toContain('many_tracks')
})

it('names each problem of the new layers once, where it was met first', () => {
  // Without measures the badge counts as unmeasured, which adds the second line.
  const lines = checkNewLayers(['badge'], { view })
  expect(lines).toEqual([
    'at frame 30: badge "badge" off_screen: lies outside the frame: move it into the picture, or remove it',
    expect.stringMatching(/^not measured here: whether 1 new layer show at all .*verify_video renders/),
  ])
})

it('tells a layer that no render shows, unless it showed at another frame', async () => {
  const layers = [makeLayer('ghost', 'shape'), makeLayer('seen', 'shape', { trackId: 'V2' })]
  // Brightness depends only on whether "seen" is among the items, so "ghost" never changes a
  // pixel.
  const renderFrame = async (_frame: number, _edge: number, { items }: ReviewTimeline) =>
    picture(items.some((item) => item.id === 'seen') ? 200 : 0)
  const lines = await measureNewLayers(['ghost', 'seen'], { view: makeView(layers) }, renderFrame)
  expect(lines).toEqual([expect.stringMatching(/ghost "ghost" invisible: /)])
})

it('says so when it could not render', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Every render rejects, yet a line is still expected; its wording without a number is the one
  // for a count that isn't finite.
  const fail = () => Promise.reject(new Error('no GPU'))
  const lines = await measureNewLayers(['badge'], { view: makeView([makeLayer('badge', 'shape')]) }, fail)
  expect(lines).toEqual([expect.stringMatching(/^not measured here: whether its new layers show at all/)])
})
