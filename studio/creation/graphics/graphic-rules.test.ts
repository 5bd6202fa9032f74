/*
 * Checks the rules of graphics that need no rendered page: the wording of errors, the limits of a
 * frame request, the lookup of scene files and the arithmetic of motion. Each test calls one
 * helper directly with small values, and a stub stands in where an element is needed.
 */
import { expect, it } from 'vitest'
import { makeScene } from '@/storage/workspace/scene-fixture'
import { buildGraphicFrameRequest } from './frame-request'
import { GraphicSceneError, graphicFrameError } from './graphic-errors'
import { createGraphicMotion } from './graphic-motion'
import { makeResourceResolver } from './page/scene-resources'
import { SCENE_BASE_URL } from './scene-address'

it('tells the agent of a failure without addresses and folders', () => {
  const error = new GraphicSceneError(
    'Bad https://a.example/x?key=1 and blob:null/12-34 in /home/ann/film.js\n with data:image/png;base64,AAAA...',
  )
  expect(graphicFrameError(3, error)).toMatchObject({
    status: 'invalid',
    message:
      'Graphic source error: Frame 3: Bad [resource] and [resource] in [local path]  with data:image/png,…. Correct the source and retry; the existing clip is unchanged.',
  })
})

it('asks only for frames and inputs that the scene has', () => {
  const scene = makeScene()
  // The fixture has 60 frames at 30 a second. Frame 59.5 is still inside and falls at about 1.983
  // seconds of 2, while 60 is already outside.
  expect(buildGraphicFrameRequest(scene, 59.5, {})).toMatchObject({ time: 59.5 / 30, duration: 2 })
  for (const frame of [-1, 60, Number.NaN]) {
    expect(() => buildGraphicFrameRequest(scene, frame, {})).toThrow('outside its declared duration')
  }
  const background = { width: 1, height: 1, data: new ArrayBuffer(4) }
  expect(() => buildGraphicFrameRequest(scene, 0, {}, background)).toThrow('did not declare')
  const reading = makeScene({ backgroundInput: 'composition' })
  expect(buildGraphicFrameRequest(reading, 0, {}, background).background).toEqual(background)
  // Two pixels by one need 8 bytes at four a pixel, but the buffer holds 4.
  expect(() => buildGraphicFrameRequest(reading, 0, {}, { ...background, width: 2 })).toThrow('exactly one')
})

it.each([
  ['assets/a.png', 'blob:a.png'],
  ['/a.png#top', 'blob:a.png#top'],
  ['https://web.example/a.png#x', 'blob:a.png'],
  ['none.png', 'none.png'],
  ['https://other.example/a.png', 'https://other.example/a.png'],
  ['data:,x', 'data:,x'],
])('finds the file behind %s', (reference, url) => {
  const urlOf = (name: string) => (name === 'a.png' ? 'blob:a.png' : undefined)
  const resolve = makeResourceResolver(urlOf, new Map([['https://web.example/a.png', 'a.png']]))
  expect(resolve(reference, SCENE_BASE_URL)).toBe(url)
})

it('moves scenes by their time alone', () => {
  const motion = createGraphicMotion()
  // Start 2 and duration 1 give 0 before the start, 0.5 at 2.5 and 1 from 3 on.
  expect([1, 2.5, 9].map((time) => motion.progress(time, 2, 1))).toEqual([0, 0.5, 1])
  expect(() => motion.progress(0, 0, 0)).toThrow('positive duration')
  // The text has four visible characters, though the flag and the accented b take several code
  // units each. A progress of 0.6 reaches 2.4 of them, so two whole ones are shown.
  expect(motion.text('a🇫🇷b́d', 0.6, 0, 1)).toBe('a🇫🇷')
  const states = [
    { id: 'one', frame: 0 },
    { id: 'two', frame: 30 },
  ]
  expect([29, 30].map((frame) => motion.state(states, frame))).toEqual(['one', 'two'])
  // The remaining state begins at frame 30, so nothing holds at frame 5.
  expect(motion.state(states.slice(1), 5)).toBeNull()

  const element = { animate: () => ({ pause() {}, currentTime: null }) } as unknown as Element
  const added = Array.from({ length: 256 }, () => motion.animate(element, [], { start: 2, duration: 1 }))
  expect(() => motion.animate(element, [], { start: 0, duration: 1 })).toThrow('Too many')
  // 2.5 seconds lie half a second after the start, and animations count in milliseconds, hence 500
  // for all 256.
  motion.seek(2.5)
  expect(new Set(added.map(({ currentTime }) => currentTime))).toEqual(new Set([500]))
})
