/*
 * Runs the shader and GPU checks through the functions that registerChecks returns, on small
 * pictures and few frames to keep them short. The expectations are about states, counts and
 * ratios, because absolute times depend on the machine. The harness is installed once before all
 * tests, and the film test also uses it through window.
 */
import { beforeAll, expect, it } from 'vitest'
import { createTrack } from '@/document/core/tracks'
import type { TimelineItem } from '@/document/records'
import { loadShaderLibrary, shaderFromLibraryEntry } from '@/gpu/shaders/shader-library'
import { installHarness } from '../page/install'
import type { EngineRenderSettings, MediaEntry } from '../records'
import { registerChecks } from './register'

const SIZE = { width: 160, height: 90 }

let quobrix: ReturnType<typeof registerChecks>

beforeAll(() => {
  installHarness()
  quobrix = registerChecks()
})

it('tries a shader and times its frames', async () => {
  const entry = (await loadShaderLibrary()).find(({ id }) => id === 'silver-print')!
  // The second argument becomes the shader's id, so the probe runs under its own name and not as
  // the library's entry.
  const definition = shaderFromLibraryEntry(entry, 'probe')
  const answer = await quobrix.shaderAdmissionProbe({ definition, ...SIZE, mode: 'export', frames: 2 })
  expect(answer).toMatchObject({ report: { state: 'ready' }, lost: null, program: { state: 'ready' } })
  expect(answer.drawn).toHaveLength(2)
  // Every frame must have at least one observed submission. An empty list would mean that the
  // drawing went past the probe.
  for (const { submissions } of answer.drawn) expect(submissions.length).toBeGreaterThan(0)
})

it('measures the library', async () => {
  const size = { ...SIZE, thumbWidth: 64, thumbHeight: 36 }
  const ids = ['focus-band', 'ink-soak']
  const first = await quobrix.benchmarkShaderLibrary({ ids, ...size, frames: 1, time: 1 })
  // The checks come in the library's order, whatever the order of ids, so this relies on
  // focus-band standing before ink-soak there.
  const [blur, soak] = first.checks
  expect(first).toMatchObject({ lost: null, checks: [{ state: 'ready' }, { state: 'ready' }] })
  expect(first.passThrough['focus-band']).toBeGreaterThan(0.99)
  // The shapes come in the order of the scales, so these are 0.5 and 1. One decimal means that
  // their ratio may be off by less than 0.05.
  const [half, whole] = first.shapes['focus-band']!
  expect(half!.sigmaX / whole!.sigmaX).toBeCloseTo(1, 1)
  expect(soak!.ends!.every((likeness) => likeness > 0.99)).toBe(true)
  expect(soak!.change).toBeGreaterThan(0.02)

  // The first run's own picture becomes the reference, so the second run must draw nearly the same
  // pixels. No frames are timed this time.
  const references = { 'focus-band': blur!.png! }
  const again = await quobrix.benchmarkShaderLibrary({
    ids: ['focus-band'],
    ...size,
    frames: 0,
    time: 1,
    references,
  })
  expect(again.checks[0]!.adapterPsnr).toBeGreaterThan(40)
})

it('times imports', async () => {
  const source =
    'void mainImage(out vec4 color, in vec2 place) { color = vec4(place / iResolution.xy, 0.0, 1.0); }'
  const request = { dialect: 'shadertoy', source, canvas: SIZE } as const
  const answer = await quobrix.benchmarkShaderImport({ requests: [request], runs: 2, ...SIZE })
  expect(answer.admitted).toMatchObject([{ state: 'ready' }])
  expect(answer.importMs[0]!.slowest).toBeGreaterThanOrEqual(answer.translateMs[0]!.median)
  // Asking for no runs must still give an answer for each request, an error and not an empty list.
  const none = await quobrix.benchmarkShaderImport({ requests: [request], runs: 0, ...SIZE })
  expect(none.admitted).toEqual([{ state: 'error', code: 'gpu_required', warnings: [] }])
})

it('renders the same film when the GPU goes away in the middle', async () => {
  const project = window.quobrix.createProject({ name: 'A film', ...SIZE, backgroundColor: '#000000' })
  const track = createTrack({ tracks: [], kind: 'video', order: 0 })
  const item = {
    id: 'shape',
    type: 'shape',
    shapeType: 'rectangle',
    fillColor: '#ff0000',
    label: '',
    trackId: track.id,
    from: 0,
    durationInFrames: 60,
    transform: { x: 0, y: 0, ...SIZE, rotation: 0, opacity: 1 },
  } as TimelineItem
  const timeline = { tracks: [track], items: [item], transitions: [], keyframes: [] }
  const settings: EngineRenderSettings = {
    mode: 'video',
    codec: 'vp9',
    audioCodec: 'opus',
    container: 'webm',
    quality: 'high',
    resolution: SIZE,
    fps: 30,
    audioBitrate: 128_000,
  }
  const media: MediaEntry[] = []
  // The film has 60 frames, so the device goes away after about a third, with enough left to
  // notice that the render began again.
  const request = { project: { ...project, timeline }, media, settings, atFrame: 20 }
  const answer = await quobrix.checkShaderDeviceLoss(request as never)
  // Both flags are needed: without destroyed, nothing was interrupted and the comparison below
  // would prove nothing.
  expect(answer).toMatchObject({ destroyed: true, restarted: true })
  // Lengths are compared and not contents, so this asks for files of equal size, to within
  // base64's groups of three bytes.
  expect(answer.interrupted.length).toBe(answer.clean.length)
})

it('finds that this GPU draws, sorts and stops slow work', async () => {
  const checks = await quobrix.gpuSelfChecks()
  expect(checks.filter(({ ok }) => !ok)).toEqual([])
  // A check that was left out would not show in the filter above, only in the count.
  expect(checks).toHaveLength(4)
})

it('times effects that work in groups', async () => {
  const { frameMs, computeRatio, heavy, lost } = await quobrix.computeEffectBenchmark({ ...SIZE, frames: 2 })
  expect(lost).toBeNull()
  expect(Object.values(frameMs).every((ms) => ms > 0)).toBe(true)
  expect(computeRatio).toBeGreaterThan(0)
  expect(heavy.detail).toContain(heavy.state)
})
