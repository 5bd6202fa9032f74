/*
 * Checks how an animation's size and length are read, which animation of an archive plays first,
 * and how its pictures are embedded. Archives are plain maps from path to bytes here, so no ZIP
 * file is needed.
 */
import { expect, it } from 'vitest'
import { inlineDotLottieImages, orderDotLottieAnimations, readLottieInfo } from './lottie-info'

/**
 * From frame 10 to frame 70 makes 60 frames, which last 2 seconds at 30 a second.
 */
const animation = { w: 200, h: 100, fr: 30, ip: 10, op: 70, layers: [] }
const bytes = (value: unknown) => new TextEncoder().encode(JSON.stringify(value))

it('reads size, rate and length', () => {
  const info = { width: 200, height: 100, frameRate: 30, totalFrames: 60, durationSeconds: 2 }
  expect(readLottieInfo(JSON.stringify(animation))).toEqual(info)
  // A missing `ip` counts as 0, and a length of 0 frames is raised to 1.
  expect(readLottieInfo({ ...animation, ip: undefined, op: 0 })?.totalFrames).toBe(1)
  expect(readLottieInfo({ ...animation, ip: 0, op: 10_000_000 })).not.toBeNull()
})

it.each<[string, string | object]>([
  ['too many frames', { ...animation, ip: 0, op: 10_000_001 }],
  ['no layers', { ...animation, layers: undefined }],
  ['a rate as text', { ...animation, fr: '30' }],
  ['no size', { ...animation, w: 0 }],
  ['no JSON', '{"w":'],
  ['no object', 'null'],
])('refuses an animation with %s', (_fault, json) => {
  expect(readLottieInfo(json)).toBeNull()
})

it('plays the wanted animation of an archive first, else that of its manifest', () => {
  // The last two must drop out: one lies a folder too deep, the other in a folder that holds no
  // animations.
  const paths = ['x/a/one.json', 'animations/two.json', 'animations/deep/no.json', 'states/no.json']
  const entries = new Map(paths.map((path) => [path, bytes({})]))
  expect(orderDotLottieAnimations(entries)).toEqual(['x/a/one.json', 'animations/two.json'])
  entries.set('manifest.json', bytes({ animations: [{ id: 'two' }] }))
  expect(orderDotLottieAnimations(entries)[0]).toBe('animations/two.json')
  expect(orderDotLottieAnimations(entries, 'one')[0]).toBe('x/a/one.json')
  // A manifest that is no JSON is passed over, which brings back the archive's own order.
  entries.set('manifest.json', new Uint8Array([1]))
  expect(orderDotLottieAnimations(entries)[0]).toBe('x/a/one.json')
})

it('puts the pictures of an archive into the animation', () => {
  const kept = { p: 'data:image/png;base64,AA==', u: '' }
  const lost = { p: 'lost.png' }
  const found = { p: 'Logo.PNG', u: 'other/', e: 0 }
  // `Logo.PNG` is found although its case and its folder differ from the archive's path.
  inlineDotLottieImages(
    { assets: [kept, lost, found] },
    new Map([['i/images/logo.png', new Uint8Array([1])]]),
  )
  expect(found).toEqual({ p: 'data:image/png;base64,AQ==', u: '', e: 1 })
  expect([kept.p, lost.p]).toEqual(['data:image/png;base64,AA==', 'lost.png'])
})
