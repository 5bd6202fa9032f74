/*
 * Calls the registered checks in a real page and holds their answers to known pictures and values.
 * One harness and one set of checks serve all tests. The tests cover video decoding by several
 * routes, rendering of a small made-up timeline, text whose font arrives late, and the catalogue,
 * script and transition checks.
 */
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { makeTestVideo } from '@/media/media-fixture'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { installHarness } from '../page/install'
import { registerChecks } from './register'
import type { TimelineInput } from './render-probes'

const SIZE = { width: 160, height: 90 }

let quobrix: ReturnType<typeof registerChecks>

// The harness is installed before the checks are registered, and both before the first test.
beforeAll(() => {
  installHarness()
  quobrix = registerChecks()
})

it('gives the same colours by every way that a video is decoded', async () => {
  const probes = [
    { name: 'light', x: 10, y: 10 },
    { name: 'dark', x: 60, y: 10 },
  ]
  const film = await makeTestVideo({ ...SIZE, fps: 30, frames: 4, format: 'mp4' })
  const url = URL.createObjectURL(film)
  // The probes are given just the URL; the registry links it to the file.
  ObjectUrlRegistry.register(url, film)
  // Runs after a failed test too, so the entry doesn't stay for the tests that follow.
  onTestFinished(() => ObjectUrlRegistry.unregister(url))
  const request = { url, ...SIZE, probes, colorSpace: 'srgb' as const }
  const { probeDecodedPixels, probePrewarmPixels, probeProxyPixels, probePooledExtractorPixels } = quobrix
  const decoded = await probeDecodedPixels(request)
  // Makes sure that there is contrast to compare. Otherwise routes that all gave the same blank
  // picture would pass.
  expect(decoded.light![0] - decoded.dark![0]).toBeGreaterThan(150)
  for (const probe of [probePrewarmPixels, probeProxyPixels, probePooledExtractorPixels]) {
    const { light, dark } = await probe(request)
    // Both lists join light and dark in the same order, so equal positions hold the same channel
    // of the same probe.
    const distances = [...light!, ...dark!].map((value, at) =>
      Math.abs(value - [...decoded.light!, ...decoded.dark!][at]!),
    )
    // Small differences in rounding or colour conversion are let through.
    expect(Math.max(...distances)).toBeLessThan(4)
  }
})

/**
 * One red rectangle of 40 x 20 on a 96 x 64 picture, for 3 frames. Given fields replace whole
 * entries, so a new transform has to be complete.
 */
function makeTimeline(fields: Partial<TimelineItem>): TimelineInput {
  const item = {
    id: 'shape',
    type: 'shape',
    shapeType: 'rectangle',
    fillColor: '#ff0000',
    label: '',
    trackId: 'track',
    from: 0,
    durationInFrames: 3,
    transform: { x: 0, y: 0, width: 40, height: 20, rotation: 0, opacity: 1 },
    ...fields,
  } as TimelineItem
  const track = { ...createTrack({ tracks: [], kind: 'video', order: 0 }), id: 'track', items: [item] }
  return { tracks: [track], width: 96, height: 64, fps: 30 }
}

it('digests and probes frames of a timeline that is no project', async () => {
  const { renderFrameHashes, probeRenderPixels, measureLayerInk } = quobrix
  const still = await renderFrameHashes({ ...makeTimeline({}), pngFrames: [1] })
  expect(still.frames).toEqual([0, 1, 2])
  // Nothing moves, so all three frames share one digest.
  expect(new Set(still.sha256).size).toBe(1)
  expect(Object.keys(still.png)).toEqual(['1'])
  const live = makeTimeline({ fillColor: '#00ff00' }).tracks[0]!.items
  // The track still holds the red rectangle, so a different digest shows that the live green one
  // was drawn in its place.
  const edited = await renderFrameHashes({ ...makeTimeline({}), liveItems: live, frames: [0] })
  expect(edited.sha256[0]).not.toBe(still.sha256[0])

  const probes = [{ name: 'centre', x: 48, y: 32 }]
  // The shape starts at frame 1, so frame 0 shows opaque black and frame 1 the red of the
  // rectangle. The probe is the middle of the picture.
  const { pixels } = await probeRenderPixels({ ...makeTimeline({ from: 1 }), probes, frames: [0, 1] })
  expect(pixels).toEqual({ '0:centre': [0, 0, 0, 255], '1:centre': [255, 0, 0, 255] })
  const ink = await measureLayerInk({ ...makeTimeline({}), frames: [0] })
  expect(ink).toEqual({ layers: 1, bounded: 1, outside: [], warnings: [] })
})

it('finds text drawn anew once its font has come', async () => {
  const answer = await quobrix.checkLateFonts()
  const { fallbackVsExportLargest, fallbackVsRefreshedLargest, videoOnlyFrameCacheKept, ...others } = answer
  expect(fallbackVsExportLargest).toBeGreaterThan(100)
  // The refreshed picture has to be exactly as far from the fallback font as the export is.
  expect(fallbackVsRefreshedLargest).toBe(fallbackVsExportLargest)
  expect(videoOnlyFrameCacheKept).toBe(true)
  // Every other number of the answer must be 0, including any that is added later.
  expect(new Set(Object.values(others))).toEqual(new Set([0]))
})

it('shows what the studio has, and whether scripts keep to their limits here', async () => {
  // What isn't named here stays in the last object, which is used for the transition checks below.
  const {
    effectCatalog,
    expressionChecks,
    expressionBenchmark,
    lottieReaderChecks,
    solidChecks,
    ...transitions
  } = quobrix
  const checks = [...(await expressionChecks()), ...(await lottieReaderChecks()), ...(await solidChecks())]
  // Comparing the failed checks with an empty list shows their names and details when the test
  // fails.
  expect(checks.filter(({ ok }) => !ok)).toEqual([])
  expect(await expressionBenchmark({ expressions: 6, frames: 2 })).toMatchObject({ failures: 0 })
  expect(await effectCatalog({})).toContainEqual({
    id: 'gpu-saturation',
    category: 'color',
    pointwise: true,
    params: { amount: expect.objectContaining({ type: 'number', default: 1 }) },
  })
  // Pictures of a single pixel, so a whole result can be compared at once.
  const picture = (...pixel: number[]) => ({ width: 1, height: 1, data: pixel })
  const sides = { left: picture(255, 0, 0, 255), right: picture(0, 0, 255, 255) }
  const at = (presentation: string) =>
    transitions.transitionCanvasFrame({ ...sides, presentation, progress: 1 })
  // At progress 1 the fade has ended, so nothing of the left picture may remain.
  expect(await at('fade')).toEqual(sides.right)
  await expect(at('none')).rejects.toThrow('No canvas path for none')
  const [preset] = await transitions.transitionPresetEasing({ fps: 30, at: [0, 1] })
  // The easing has to keep both ends fixed: 0 stays 0 and 1 stays 1.
  expect(preset).toMatchObject({ overshoot: false, eased: [0, 1] })
})
