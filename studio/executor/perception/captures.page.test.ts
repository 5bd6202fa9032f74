/*
 * Runs the capture tools on a tiny project with two coloured boxes and checks what they share,
 * measure and encode. It needs a real browser page, because pictures are drawn and decoded for
 * their pixels. The project and timeline are filled once and shared by the tests, which only read
 * them.
 */
import { type CapabilityCall, evidenceImageSchema } from '@quobrix/agent-core/records'
import { beforeAll, expect, it } from 'vitest'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import type { Approval } from '../records'
import { makeLayer } from '../review-fixture'
import { encodeEvidencePicture } from './evidence-picture'
import { readFilmstrip, readLayerRender, readTimelineFrame } from './frame-tools'

const CANVAS = { width: 160, height: 90, fps: 30, colorBlending: 'srgb', textParentScale: 'scale' }

// Offsets are from the centre of the canvas, 80,45. The red box is thus centred on 100,55 and
// covers 80–120 by 45–65; the green one covers 40–80 by 35–55 and touches its left edge.
beforeAll(() => {
  const metadata = { ...CANVAS, backgroundColor: '#000080' }
  CurrentProjectStore.setState({ currentProject: { id: 'film', name: 'Film', metadata } as Project })
  const box = { width: 40, height: 20, rotation: 0, opacity: 1 }
  const red = { shapeType: 'rectangle', fillColor: '#ff0000', transform: { ...box, x: 20, y: 10 } } as const
  const green = { ...red, fillColor: '#00ff00', trackId: 'V2', transform: { ...box, x: -20, y: 0 } }
  fillTimeline({ items: [makeLayer('red-box', 'shape', red), makeLayer('green-box', 'shape', green)] })
})

/**
 * Approves every request and notes it in the given list, so a test can check what was asked.
 */
function contextOf(approvals: Approval[] = []) {
  return {
    signal: new AbortController().signal,
    assertCurrent() {},
    onProgress() {},
    async approve(request: Approval) {
      approvals.push(request)
    },
  }
}

function callWith(args: object): CapabilityCall {
  return { args, scope: { projectId: 'film' } } as CapabilityCall
}

/**
 * Goes through an image element to read pixels from the encoded picture, as a receiver would see
 * it.
 */
async function pixelsOf({ data, mimeType }: { data: string; mimeType: string }): Promise<ImageData> {
  const image = new Image()
  image.src = `data:${mimeType};base64,${data}`
  await image.decode()
  const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!
  context.drawImage(image, 0, 0)
  return context.getImageData(0, 0, image.width, image.height)
}

it('asks before it shares frames and lays them out on one sheet', async () => {
  const approvals: Approval[] = []
  const args = { frames: [0, 10, 20], cellSize: 96 }
  const { images, data, summary } = await readFilmstrip(callWith(args), contextOf(approvals))
  expect(approvals.map((request) => request.summary)).toEqual([
    'Share 3 timeline frames with the selected agent',
  ])
  expect(summary).toBe('Shared a labeled contact sheet of 3 frames.')
  // Sample numbers start at 1 while frames start at 0; the empty object lets the middle sample be
  // anything.
  expect(data).toMatchObject({ kind: 'filmstrip', samples: [{ index: 1, frame: 0 }, {}, { frame: 20 }] })
  expect(evidenceImageSchema.parse(images![0])).toMatchObject({ mimeType: 'image/jpeg' })
})

it('shares nothing when the person declines', async () => {
  // The rejection must reach the caller unchanged, instead of ending in a result with a picture.
  const context = { ...contextOf(), approve: () => Promise.reject(new Error('declined')) }
  await expect(readTimelineFrame(callWith({ frame: 0, maxSize: 128 }), context)).rejects.toThrow('declined')
})

it('measures a layer drawn alone on nothing', async () => {
  const args = { itemIds: ['red-box'], frame: 5, maxSize: 128, padding: 4 }
  const { images, data, summary } = await readLayerRender(callWith(args), contextOf())
  expect(summary).toBe('Rendered 1 layer alone at frame 5: 40×20 px at 80,45.')
  // Padding of 4 px on each side turns the 40×20 box at 80,45 into a crop of 48×28 at 76,41.
  expect(data).toMatchObject({
    measured: { left: 80, top: 45, width: 40, height: 20, x: 20, y: 10 },
    crop: { left: 76, top: 41, width: 48, height: 28 },
  })
  const { data: pixels, width } = await pixelsOf(images![0]!)
  // The crop's corner, 76,41 on the canvas, lies within the green box and on the navy background.
  // Empty pixels there show that both were left out.
  expect([...pixels.slice(0, 4)]).toEqual([0, 0, 0, 0])
  // Row 14, column 24 is the middle of the 48×28 crop; four bytes make a pixel.
  const middle = (14 * width + 24) * 4
  expect([...pixels.slice(middle, middle + 4)]).toEqual([255, 0, 0, 255])
})

// Noise hardly compresses, so it is a hard case for the size that the schema accepts. Both formats
// must pass and keep the 2:1 shape.
it('makes a picture of noise small enough to send', async () => {
  const canvas = new OffscreenCanvas(1800, 900)
  const context = canvas.getContext('2d')!
  const noise = context.createImageData(1800, 900)
  // `getRandomValues` refuses more than 65536 bytes at once, so the 6,480,000 bytes are filled in
  // pieces; `subarray` shortens the last one.
  for (let start = 0; start < noise.data.length; start += 65536) {
    crypto.getRandomValues(noise.data.subarray(start, start + 65536))
  }
  context.putImageData(noise, 0, 0)
  const { signal } = new AbortController()
  for (const type of ['image/png', 'image/jpeg'] as const) {
    const image = evidenceImageSchema.parse(await encodeEvidencePicture(canvas, 'Noise', signal, type))
    expect(image.width / image.height).toBeCloseTo(2, 1)
  }
})
