/*
 * Checks the way from a render request to a saved file. The first tests call the single steps with
 * small partial projects and compare settings, size bounds, frame ranges, loudness, media and
 * paths. The last one starts the harness and a real browser with a tiny page that answers like the
 * engine, so that preparing, rendering, downloading and renaming run as one chain, once for each
 * way of serving files.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { Project } from '@/document/records'
import { startHarness } from './engine-input'
import { chromeArgsOfEnvironment, withHarnessPage } from './page-session'
import {
  assertHardwareGpuForJob,
  buildSettings,
  computeRange,
  outputPathForContainer,
  plannedOutput,
  prepareJob,
  renderJob,
} from './render-core'
import { makeFolder } from './workspace-fixture'

/**
 * Enough where a job is only prepared, because no page fetches these addresses.
 */
const urlOf = (id: string) => `served/${id}`
/**
 * The spread replaces `metadata` whole: a case that gives only `fps` loses 640 by 360, and
 * buildSettings falls back to 1920 by 1080.
 */
const projectOf = (fields: object) =>
  ({ metadata: { fps: 25, width: 640, height: 360 }, ...fields }) as Project

it.each([
  [{}, { mode: 'video', codec: 'avc', container: 'mp4', audioCodec: 'aac', fps: 25, quality: 'high' }],
  [{ codec: 'h265' }, { codec: 'hevc', container: 'mp4', audioCodec: 'aac' }],
  [{ codec: 'vp9' }, { container: 'webm', audioCodec: 'opus' }],
  [{ container: 'webm' }, { codec: 'vp9', audioCodec: 'opus' }],
  [
    { fps: 60, resolution: '100x50' },
    { fps: 60, resolution: { width: 100, height: 50 } },
  ],
  [
    { maxSize: 321, captions: 'off' },
    { resolution: { width: 320, height: 180 }, subtitleMode: 'off' },
  ],
  [{ audioOnly: true }, { mode: 'audio', container: 'mp3', audioCodec: 'mp3' }],
  [{ audioOnly: true, container: 'wav' }, { audioCodec: 'pcm-s16' }],
  [{ audioOnly: true, container: 'm4a' }, { audioCodec: 'aac' }],
  [{ out: 'a/film.webm' }, { codec: 'vp9', container: 'webm', audioCodec: 'opus' }],
  [{ out: 'film.MOV' }, { codec: 'avc', container: 'mov' }],
  [{ out: 'talk.wav' }, { mode: 'audio', container: 'wav', audioCodec: 'pcm-s16' }],
  [{ out: 'film.mp4', audioOnly: true }, { container: 'mp3' }],
  [
    { out: 'film.webm', container: 'mp4' },
    { codec: 'avc', container: 'mp4' },
  ],
  [
    { audioOnly: true, out: 'takes/song.M4A' },
    { container: 'm4a', audioCodec: 'aac' },
  ],
] as const)('makes settings of %j', (request, settings) => {
  // Rows name only what their request decides, since toMatchObject ignores other settings. The
  // sides 320 by 180 come from fitting 640 by 360 into 321.
  expect(buildSettings(projectOf({}), request)).toMatchObject(settings)
})

it('reckons how large a film may get before it is made', () => {
  // The clip starts at frame 1,500 and lasts 178,500, so the film ends at frame 180,000, which is
  // 7,200 seconds at 25 fps. The empty minute before it counts.
  const projectObject = projectOf({ timeline: { items: [{ from: 25 * 60, durationInFrames: 25 * 7140 }] } })
  const whole = { projectObject, out: 'film.mp4' }
  const part = { ...whole, inSec: 3600, duration: 10 }
  const [hours, seconds] = [whole, part].map((request) => plannedOutput(request).mostBytes) as [
    number,
    number,
  ]
  // The bound grows evenly with the frames: 180,000 against 250 gives 720.
  expect(hours / seconds).toBeCloseTo(720)
  // Of noise, in the best quality.
  expect(seconds).toBeGreaterThan(10 * 25 * 640 * 360 * 0.04)
})

it('refuses a project that is out of range itself', () => {
  // Zero isn't nullish, so it doesn't fall back to 30 but reaches the check of the range.
  expect(() => buildSettings(projectOf({ metadata: { fps: 0 } }), {})).toThrow('Effective fps')
  expect(() => buildSettings(projectOf({ metadata: { width: 8.5 } }), {})).toThrow('Effective resolution')
})

it.each([
  [{}, { hasRange: false }],
  [{ inSec: 1.5 }, { hasRange: true, inPoint: 45 }],
  [
    { inSec: 1, duration: 2 },
    { hasRange: true, inPoint: 30, outPoint: 90 },
  ],
  [{ outSec: 1 }, { hasRange: true, inPoint: 0, outPoint: 30 }],
  [
    { inSec: 1, outSec: 1.01 },
    { hasRange: true, inPoint: 30, outPoint: 31 },
  ],
])('turns the seconds %j into frames', (request, range) => {
  // At 30 fps, 0.01 seconds is less than a frame, so the last row's out point is held one past its
  // in point.
  expect(computeRange(request, 30)).toEqual(range)
})

it.each([
  [{}, 'web', undefined, -16],
  [{ lufs: 'off' }, 'web', undefined, undefined],
  [{ kind: 'explainer' }, undefined, undefined, -16],
  [{ kind: 'promo' }, undefined, undefined, -14],
  [{ lufs: '-20' }, undefined, undefined, -20],
  [{}, undefined, undefined, undefined],
])('masters to %j, the project to %s', async (request, loudness, _, lufs) => {
  // Only `loudness` is set here, so rate and size come from the defaults of buildSettings.
  const projectObject = projectOf({ metadata: { loudness } })
  // The text "-20" has to be a number by the time loudnessSettings sees it, hence the way through
  // prepareJob and its validation.
  const { settings } = await prepareJob(makeFolder(), { ...request, projectObject }, urlOf)
  expect(settings.loudness?.integratedLufs).toBe(lufs)
})

it('takes the media of a range, whatever the rate of the file', async () => {
  // At the project's 25 fps the first clip fills seconds 0 to 2 and the second one seconds 2 to 4.
  const items = ['first', 'second'].map((mediaId, index) => ({
    id: mediaId,
    type: 'video',
    mediaId,
    from: index * 50,
    durationInFrames: 50,
  }))
  // Half a second from second 1 is frames 50 to 75 at the requested 50 fps. Taken for timeline
  // frames, these would hit the second clip, which starts at 50.
  const request = { projectObject: projectOf({ timeline: { items } }), fps: 50, inSec: 1, duration: 0.5 }
  const { missing } = await prepareJob(makeFolder(), request, urlOf)
  // The workspace is empty, so `missing` shows which media were looked for.
  expect(missing).toEqual(['first'])
})

it('names the file after the project, and by what it really is', async () => {
  const { outPath } = await prepareJob(makeFolder(), { projectObject: { name: 'My Film: Final!' } }, urlOf)
  // The default folder lies under the working directory, not under the workspace.
  expect(outPath).toBe(join(process.cwd(), 'headless/output/My_Film_Final_.mp4'))
  // A leading dot makes no extension, and neither does a dot in a folder's name.
  const saved = ['out/promo.mp4', 'out/promo', 'out/.hidden', 'out.1/promo'].map((path) =>
    outputPathForContainer(path, 'webm'),
  )
  expect(saved).toEqual(['out/promo.webm', 'out/promo.webm', 'out/.hidden.webm', 'out.1/promo.webm'])
})

it('refuses GPU effects only on a software GPU, wherever they lie', () => {
  const effects = (enabled: boolean) => [{ id: 'a', type: 'video', effects: [{ enabled }] }]
  // The main timeline is empty; the effect lies only in a composition.
  const nested = { project: projectOf({ timeline: { items: [], compositions: [{ items: effects(true) }] } }) }
  expect(() => assertHardwareGpuForJob(nested, true)).toThrow(expect.objectContaining({ statusCode: 422 }))
  assertHardwareGpuForJob(nested, false)
  // An effect that is switched off doesn't count, even on a software GPU.
  assertHardwareGpuForJob({ project: projectOf({ timeline: { items: effects(false) } }) }, true)
})

describe('in a real browser', () => {
  afterEach(() => {
    vi.unstubAllEnvs()
  })

  /** Renders a text file in place of a film. */
  const page = `<!doctype html><script type="module">
    const links = new Map()
    window.quobrix = {
      ready: true,
      subjectMatteKeys: () => [],
      downloadUrl: (name) => links.get(name)?.href,
      async renderProject({ project, media, settings }) {
        const film = await (await fetch(media[0].url, { headers: { range: 'bytes=0-3' } })).text()
        const link = document.createElement('a')
        link.href = URL.createObjectURL(new Blob([project.name, ' ', film, ' ', String(crossOriginIsolated)]))
        link.download = 'film.webm'
        links.set('film.webm', link)
        link.click()
        return { fileName: 'film.webm', effectiveSettings: { ...settings, container: 'webm' }, warnings: [] }
      },
    }
  </script>`

  it.each(['server', 'routed'])('saves what the page renders (%s)', { timeout: 60_000 }, async (mode) => {
    vi.stubEnv('QUOBRIX_HARNESS', mode)
    vi.stubEnv('QUOBRIX_STUDIO_SOFTWARE_GPU', '1')
    const told = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
    // Only `clip` has a file, and its metadata calls the sound undecodable; `gone` exists only in
    // the timeline. So one job brings up both warnings.
    const workspace = makeFolder({
      'dist/headless.html': page,
      'media/clip/clip.mp4': '0123456789',
      'media/clip/metadata.json': { audioCodecSupported: false, audioCodec: 'dts', fileName: 'clip.mp4' },
    })
    const items = ['clip', 'gone'].map((mediaId) => ({ id: mediaId, type: 'video', mediaId }))
    const projectObject = { name: 'Film', timeline: { items } }
    const harness = await startHarness({ workspace, distDir: join(workspace, 'dist') })
    expect(harness.route !== undefined).toBe(mode === 'routed')
    try {
      const options = { ...harness, launchArgs: chromeArgsOfEnvironment() }
      await withHarnessPage(options, async (harnessPage) => {
        const request = { projectObject, out: join(workspace, 'out/film.mp4') }
        const job = await prepareJob(workspace, request, harness.mediaUrlOf)
        // The refusal leaves the job as it was, so the next call can render the same one.
        await expect(renderJob(harnessPage, job)).rejects.toMatchObject({ mediaIds: ['gone'] })

        const lines: string[] = []
        const result = await renderJob(harnessPage, job, {
          allowMissingMedia: true,
          onWarn: (line) => lines.push(line),
        })
        // The job asked for mp4, but the page reported webm, and the report decides.
        expect(result.outputPath).toBe(join(workspace, 'out/film.webm'))
        expect(lines).toEqual([
          '  WARNING [MISSING_MEDIA]: 1 media source(s) not found on disk: gone',
          '  WARNING [UNSUPPORTED_AUDIO]: Audio may be silent (codec not decodable headlessly): clip.mp4 (dts)',
        ])
      })
    } finally {
      await harness.closeServers()
      told.mockRestore()
    }
    // Neither the temporary sibling nor a film.mp4 may remain.
    expect(readdirSync(join(workspace, 'out'))).toEqual(['film.webm'])
    // "0123" are the four bytes the page asked for by range, and "true" says that the page was
    // cross-origin isolated.
    expect(readFileSync(join(workspace, 'out/film.webm'), 'utf8')).toBe('Film 0123 true')
  })
})
