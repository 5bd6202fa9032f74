/*
 * Films a white block crossing a still wall, lets `runObjectFill` remove it by its matte, and
 * checks that the returned colours hide the block when laid over it. `ballAt` ties the film, the
 * matte and the comparison together, so all three must take the place of the block from it.
 * Further runs expect a failure for a faint matte and a stop by signal.
 */
import { BufferTarget, CanvasSource, Mp4OutputFormat, Output, QUALITY_HIGH } from 'mediabunny'
import { expect, it } from 'vitest'
import { matteCanvas, receiveMattes } from '@/media/frames/stored-mattes'
import { encodeMatteChunk, type MatteManifest } from '@/storage/workspace/vision-format'
import { runObjectFill } from './object-fill'

const [WIDTH, HEIGHT, FPS, FRAMES] = [160, 96, 10, 35]
const BALL = 24

function ballAt(frame: number) {
  // The last frame, 34, puts the block at 110 to 134, still inside the width of 160.
  return { x: 8 + frame * 3, y: 40 }
}

function drawWall(context: OffscreenCanvasRenderingContext2D): void {
  const sky = context.createLinearGradient(0, 0, WIDTH, HEIGHT)
  sky.addColorStop(0, '#204080')
  sky.addColorStop(1, '#c08040')
  context.fillStyle = sky
  context.fillRect(0, 0, WIDTH, HEIGHT)
}

/** A white block that moves past a wall. */
async function filmBall(): Promise<Blob> {
  const target = new BufferTarget()
  const output = new Output({ format: new Mp4OutputFormat(), target })
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT)
  const context = canvas.getContext('2d')!
  const picture = new CanvasSource(canvas, { codec: 'avc', quality: QUALITY_HIGH })
  output.addVideoTrack(picture, { frameRate: FPS })
  await output.start()
  for (let frame = 0; frame < FRAMES; frame++) {
    drawWall(context)
    context.fillStyle = 'white'
    const { x, y } = ballAt(frame)
    context.fillRect(x, y, BALL, BALL)
    await picture.add(frame / FPS, 1 / FPS)
  }
  // The buffer of the target is read only after this, once the file is complete.
  await output.finalize()
  return new Blob([target.buffer!])
}

async function matteOfBall(value = 255) {
  const [width, height] = [WIDTH / 2, HEIGHT / 2]
  const manifest: MatteManifest = {
    start: 0,
    end: FRAMES / FPS,
    fps: FPS,
    frames: FRAMES,
    chunkFrames: 30,
    width,
    height,
    sourceWidth: WIDTH,
    sourceHeight: HEIGHT,
  }
  const frames = new Uint8Array(FRAMES * width * height)
  for (let frame = 0; frame < FRAMES; frame++) {
    const { x, y } = ballAt(frame)
    for (let row = y / 2; row < (y + BALL) / 2; row++) {
      const start = (frame * height + row) * width
      // Odd places are rounded outwards: in frame 1 the block spans 11 to 35, so matte columns 5
      // to 17 are filled.
      frames.fill(value, start + Math.floor(x / 2), start + Math.ceil((x + BALL) / 2))
    }
  }
  // Cuts after 30 frames, as `chunkFrames` says; the second chunk holds the remaining 5.
  const cut = 30 * width * height
  const chunks = await Promise.all([frames.slice(0, cut), frames.slice(cut)].map(encodeMatteChunk))
  return { manifest, chunks: chunks.map((chunk) => new Blob([chunk])) }
}

it('paints what is behind an object over it', async () => {
  const film = await filmBall()
  const chunks: Blob[] = []
  const steps: string[] = []
  const result = await runObjectFill(
    { file: film, matteKey: 'matte-object-ball', matte: await matteOfBall() },
    {
      signal: new AbortController().signal,
      onChunk: (index, bytes) => {
        // Kept by index, so the order of arrival does not matter.
        chunks[index] = new Blob([bytes])
      },
      onProgress: ({ done, total }) => steps.push(`${done}/${total}`),
    },
  )
  expect(steps).toEqual(['0/70', '10/70', '20/70', '30/70', '65/70', '70/70'])
  expect(result).toMatchObject({
    filledShare: 1,
    manifest: { matteKey: 'matte-object-ball', frames: FRAMES },
  })

  receiveMattes(new Map([['film/ball', { manifest: result.manifest, chunks }]]))
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d')!
  for (const frame of [0, 20, 34]) {
    const { canvas, manifest } = (await matteCanvas({ mediaId: 'film', key: 'ball' }, frame / FPS, 'colors'))!
    const { x, y } = ballAt(frame)
    drawWall(context)
    const wall = context.getImageData(x, y, BALL, BALL).data
    // The wall is read before the block is painted again, so the patch has a real block to hide.
    context.fillStyle = 'white'
    context.fillRect(x, y, BALL, BALL)
    const [left, top, width, height] = manifest.rect!
    context.drawImage(canvas, left * WIDTH, top * HEIGHT, width * WIDTH, height * HEIGHT)
    const seen = context.getImageData(x, y, BALL, BALL).data
    // Leaves room for lossy coding. White left showing would miss by at least 127, as the wall's
    // blue is 128 at most.
    expect(Math.max(...seen.map((value, at) => Math.abs(value - wall[at]!)))).toBeLessThan(14)
  }
})

it('fails for a matte without an object, and stops when asked', async () => {
  const film = await filmBall()
  const options = { signal: new AbortController().signal, onChunk: () => {}, onProgress: () => {} }
  const request = { file: film, matteKey: 'matte-object-ball', matte: await matteOfBall(96) }
  // Value 96 in place of 255 marks the same cells too faintly to count as an object.
  await expect(runObjectFill(request, options)).rejects.toThrow('The matte covers nothing to remove.')
  const stopped = new DOMException('Stopped', 'AbortError')
  // The signal is aborted before the call, and the very object given as its reason has to come
  // back.
  await expect(runObjectFill(request, { ...options, signal: AbortSignal.abort(stopped) })).rejects.toBe(
    stopped,
  )
})
