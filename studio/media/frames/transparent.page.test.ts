/*
 * Encodes a short film that is red on the left and clear on the right, then has the extractor draw
 * a frame of it and reads the alpha on both sides. Meanwhile each worker that starts has its
 * address noted.
 */
import { BufferTarget, CanvasSource, Output, QUALITY_HIGH, WebMOutputFormat } from 'mediabunny'
import { expect, it } from 'vitest'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { VideoFrameExtractor } from './frame-extractor'

it('keeps the alpha of transparent films, without workers that the page forbids', async () => {
  const addresses: string[] = []
  // Set before anything is encoded or decoded, so that workers started by either are noted; they
  // still run as usual.
  globalThis.Worker = class extends Worker {
    constructor(address: string | URL, options?: WorkerOptions) {
      addresses.push(String(address))
      super(address, options)
    }
  }
  const canvas = new OffscreenCanvas(64, 64)
  const context = canvas.getContext('2d')!
  context.fillStyle = '#ff0000'
  context.fillRect(0, 0, 32, 64)
  const output = new Output({ format: new WebMOutputFormat(), target: new BufferTarget() })
  const source = new CanvasSource(canvas, { codec: 'vp9', quality: QUALITY_HIGH, alpha: 'keep' })
  output.addVideoTrack(source)
  await output.start()
  for (let frame = 0; frame < 3; frame++) await source.add(frame / 10, 0.1)
  await output.finalize()
  const film = new Blob([(output.target as BufferTarget).buffer!])
  const url = URL.createObjectURL(film)
  ObjectUrlRegistry.register(url, film)

  const extractor = new VideoFrameExtractor('clip', url)
  expect(await extractor.init()).toBe(true)
  expect(extractor.getCanBeTransparent()).toBe(true)
  const target = new OffscreenCanvas(64, 64).getContext('2d')!
  expect(await extractor.drawFrame(target, 0.1, 0, 0, 64, 64)).toBe(true)
  const alphaAt = (x: number) => target.getImageData(x, 32, 1, 1).data[3]!
  // Both places lie well away from the edge at 32, and the limits leave room for lossy
  // compression.
  expect(alphaAt(8)).toBeGreaterThan(250)
  expect(alphaAt(56)).toBeLessThan(12)
  // Without this, the next check would also pass if no worker had started.
  expect(addresses.length).toBeGreaterThan(0)
  expect(addresses.filter((address) => address.startsWith('blob:'))).toEqual([])
  extractor.dispose()
})
