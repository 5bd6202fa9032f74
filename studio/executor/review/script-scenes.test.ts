import { expect, it, vi } from 'vitest'
import type { Picture } from '../perception/backdrops'
import type { ReviewTimeline } from '../records'
import { makeLayer, makeView } from '../review-fixture'
import { checkNewLayers, measureNewLayers } from './script-scenes'

const outside = { transform: { x: 900, y: 0, width: 100, height: 50, rotation: 0, opacity: 1 } }
const view = makeView([
  makeLayer('badge', 'shape', outside),
  makeLayer('older', 'shape', { ...outside, trackId: 'V2' }),
])

function picture(value: number): Picture {
  return { data: new Uint8ClampedArray(32 * 18 * 4).fill(value), width: 32, height: 18 }
}

it('names each problem of the new layers once, where it was met first', () => {
  const lines = checkNewLayers(['badge'], { view })
  expect(lines).toEqual([
    'at frame 30: badge "badge" off_screen: lies outside the frame: move it into the picture, or remove it',
    expect.stringMatching(/^not measured here: whether 1 new layer show at all .*verify_video renders/),
  ])
})

it('tells a layer that no render shows, unless it showed at another frame', async () => {
  const layers = [makeLayer('ghost', 'shape'), makeLayer('seen', 'shape', { trackId: 'V2' })]
  const renderFrame = async (_frame: number, _edge: number, { items }: ReviewTimeline) =>
    picture(items.some((item) => item.id === 'seen') ? 200 : 0)
  const lines = await measureNewLayers(['ghost', 'seen'], { view: makeView(layers) }, renderFrame)
  expect(lines).toEqual([expect.stringMatching(/ghost "ghost" invisible: /)])
})

it('says so when it could not render', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const fail = () => Promise.reject(new Error('no GPU'))
  const lines = await measureNewLayers(['badge'], { view: makeView([makeLayer('badge', 'shape')]) }, fail)
  expect(lines).toEqual([expect.stringMatching(/^not measured here: whether its new layers show at all/)])
})
