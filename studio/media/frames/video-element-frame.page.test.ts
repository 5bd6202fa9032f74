/*
 * Draws a clip from a playing video element and tells by colour which way the picture took. The
 * element itself shows red, while a VideoFrame made during the test is white, so white means the
 * captured frame was drawn and red means the browser drew the element.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { SharedExtractorPool } from './extractor-pool'
import { openLayerDraw } from './layer-draw'
import { drawFromVideoElement } from './video-element-frame'
import { makeClip, makeVideoContext } from './video-layer-fixture'

const SIZE = { width: 64, height: 36 }

// Spies and stubbed globals are undone by separate calls.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** What the browser draws of it is red. */
async function playRedPicture(): Promise<HTMLVideoElement> {
  const canvas = Object.assign(document.createElement('canvas'), SIZE)
  const context = canvas.getContext('2d')!
  context.fillStyle = '#ff0000'
  const video = Object.assign(document.createElement('video'), {
    srcObject: canvas.captureStream(),
    muted: true,
  })
  // A captured stream gets a new frame when its canvas is painted, so painting goes on until the
  // element has a picture.
  const paint = () => context.fillRect(0, 0, SIZE.width, SIZE.height)
  paint()
  void video.play()
  await vi.waitFor(() => {
    paint()
    expect(video.readyState).toBeGreaterThanOrEqual(2)
  })
  return video
}

/** Its frames are captured as white ones of the given signal. */
function captureWhite(transfer: string): void {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Macintosh')
  const RealFrame = VideoFrame
  const init = {
    format: 'RGBX',
    codedWidth: 8,
    codedHeight: 4,
    timestamp: 0,
    colorSpace: { transfer, primaries: 'bt2020', matrix: 'rgb', fullRange: true },
  } as unknown as VideoFrameBufferInit
  const construct = () => new RealFrame(new Uint8Array(8 * 4 * 4).fill(255), init)
  // The proxy ignores what the caller passes and builds the white frame instead; all else about
  // the class stays real.
  vi.stubGlobal('VideoFrame', new Proxy(RealFrame, { construct }))
}

it.each([
  ['PQ as the decoders do', 'pq', [255, 255, 255]],
  ['other pictures as the browser does', 'bt709', [255, 0, 0]],
])('draws %s', async (_, transfer, expected) => {
  const video = await playRedPicture()
  captureWhite(transfer)
  // In preview nothing waits for the element, so it has to hold a picture already.
  const render = makeVideoContext(new SharedExtractorPool(), {
    renderMode: 'preview',
    videoElements: new Map([['clip', video]]),
  })
  const context = new OffscreenCanvas(SIZE.width, SIZE.height).getContext('2d')!
  const clip = makeClip('')
  const layer = await openLayerDraw(context, clip, clip.transform!, 0, render, 0, undefined)
  expect(await drawFromVideoElement(layer)).toBe(true)
  const drawn = [...context.getImageData(32, 18, 1, 1).data.subarray(0, 3)]
  // Leaves room for rounding in the colour conversion.
  for (const [at, value] of drawn.entries()) expect(Math.abs(value - expected[at]!)).toBeLessThan(6)
})
