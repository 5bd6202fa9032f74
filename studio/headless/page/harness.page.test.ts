/*
 * Calls the methods of window.quobrix in a real page, with a generated film whose pictures carry
 * their frame number, so that a test can read which frame was really drawn. The harness and the
 * film are set up once and shared; makeProject then probes the film and builds a fresh project for
 * the test that asks. Calls are handed the project and its media again, and an edit answers with a
 * new project that the next call has to be given. Mistakes of the caller come back as answers with
 * a code, while other errors are thrown, and the tests tell the two apart.
 */
import { ALL_FORMATS, BlobSource, Input, VideoSampleSink } from 'mediabunny'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { z } from 'zod'
import { exr } from '@/assets/exr-fixture'
import type { Project, TimelineItem } from '@/document/records'
import type { CheckSummary } from '@/executor/records'
import { makeTestPicture, makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { currentWorkspaceScope } from '@/storage/workspace/storage-scope'
import { encodeMatteChunk, storedResultId } from '@/storage/workspace/vision-format'
import type {
  EditAnswer,
  EngineRenderSettings,
  HarnessApi,
  MediaEntry,
  ProbedFile,
  ToolAnswer,
} from '../records'
import { installHarness, withRefusals } from './install'
import { blameRequest } from './request-error'

const SIZE = { width: 160, height: 90 }

/**
 * At 15 fps against the film's 30, a rendered file holds every second frame of the project, which
 * shows whether points are counted in frames of the file or of the project.
 */
const SETTINGS: EngineRenderSettings = {
  mode: 'video',
  codec: 'vp9',
  audioCodec: 'opus',
  container: 'webm',
  quality: 'high',
  resolution: SIZE,
  fps: 15,
  audioBitrate: 128_000,
}

let film: File

// The film lasts 60 / 30 = 2 seconds, so its last frame is 59. Other tests work out their expected
// numbers from this.
beforeAll(async () => {
  installHarness()
  film = await makeTestVideo({ ...SIZE, fps: 30, frames: 60, format: 'mp4', sound: true })
})

/**
 * Registers the file under its address for as long as the test runs. It has to be called from
 * within a test, since onTestFinished needs one to belong to.
 */
function serve(file: Blob): string {
  const url = URL.createObjectURL(file)
  ObjectUrlRegistry.register(url, file)
  onTestFinished(() => ObjectUrlRegistry.unregister(url))
  return url
}

async function makeProject(): Promise<{ project: EditAnswer['project']; media: MediaEntry[] }> {
  const url = serve(film)
  const { metadata } = (await window.quobrix.probeMedia({ url, fileName: 'film.mp4' })) as ProbedFile
  const media = [{ mediaId: 'film', url, metadata }]
  const created = window.quobrix.createProject({ name: 'A film', ...SIZE, backgroundColor: '#000000' })
  // Neither track nor frame is given, so the clip starts at the first free place and keeps its
  // full length. As the film has sound, an audio layer comes with it, which is why later tests
  // look for the video layer by type.
  const ops = [{ op: 'addClip', mediaId: 'film' }]
  const answer = (await window.quobrix.applyEdits({ project: created, media, ops })) as EditAnswer
  return { project: answer.project, media }
}

async function pictureOf(dataAddress: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = dataAddress
  await image.decode()
  return image
}

it('reads media as an import would, and leaves no copy behind', async () => {
  const { quobrix } = window
  const video = await quobrix.probeMedia({ url: serve(film), fileName: '../My film (1).mp4' })
  expect(video).toMatchObject({ mimeType: 'video/mp4', metadata: { ...SIZE, fps: 30, audioCodec: 'aac' } })
  const picture = await quobrix.probeMedia({ url: serve(await makeTestPicture(30, 20)), fileName: 'a.png' })
  expect(picture).toMatchObject({ mimeType: 'image/png', metadata: { width: 30, height: 20, duration: 0 } })

  const unknown = { url: serve(new Blob(['text'])), fileName: 'notes.txt' }
  expect(await quobrix.probeMedia(unknown)).toMatchObject({
    code: 'invalid_input',
    message: expect.stringContaining('Unsupported file type'),
  })
  // The name promises a video that the content isn't, so this gets past the file type and fails on
  // reading, unlike the text file above.
  const broken = { url: serve(new Blob(['text'])), fileName: 'cut off.mp4' }
  expect(await quobrix.probeMedia(broken)).toMatchObject({
    code: 'invalid_input',
    message: expect.stringContaining('cut off.mp4: This file is damaged'),
  })
  const line = [0, new Array<number>(12).fill(0)] as [number, number[]]
  const lights = exr({ blocks: [line, [1, line[1]]] }) as Uint8Array<ArrayBuffer>
  expect(await quobrix.probeMedia({ url: serve(new Blob([lights])), fileName: 'still.exr' })).toMatchObject({
    code: 'invalid_input',
    message: expect.stringContaining('Import this picture in the editor'),
  })
  const missing = { url: '/@fs/out-of-reach.mp4', fileName: 'a.mp4' }
  // A failed fetch is no refusal: the promise rejects. The text stops at 40 so that statuses such
  // as 403 and 404 both match.
  await expect(quobrix.probeMedia(missing)).rejects.toThrow('Media fetch failed: HTTP 40')
  // Looked up last, so that the probes that were refused or failed are covered as well as those
  // that went well.
  const root = await currentWorkspaceScope().getRoot()
  const left: string[] = []
  for await (const name of root.keys()) if (name.includes('probe')) left.push(name)
  expect(left).toEqual([])
})

it('draws a frame of a project as a picture and as a file', async () => {
  const { project, media } = await makeProject()
  // The picture is split off so that the remaining facts can be compared exactly. At 30 fps, 1.5
  // seconds is frame 45, and a width of 80 halves the height of 90 to 45.
  const { png, ...facts } = (await window.quobrix.frameImage({
    project,
    media,
    atSeconds: 1.5,
    width: 80,
  })) as {
    png: string
  }
  expect(facts).toEqual({ frame: 45, atSeconds: 1.5, width: 80, height: 45, warnings: [] })
  expect(readFrameNumber(await pictureOf(png))).toBe(45)

  const probes = [{ name: 'light', x: 10, y: 10 }]
  // Frame 1000 lies far behind the end and is brought back to the last one, 59, which the answer,
  // the file name and the picture itself all have to show.
  const grab = await window.quobrix.grabFrame({ project, media, frame: 1000, format: 'image/jpeg', probes })
  expect(grab).toMatchObject({ frame: 59, ...SIZE, format: 'image/jpeg', fileName: 'A film-59.jpg' })
  expect(grab.pixels.light![0]).toBeGreaterThan(200)
  const file = await (await fetch(window.quobrix.downloadUrl(grab.fileName)!)).blob()
  expect(readFrameNumber(await createImageBitmap(file))).toBe(59)
  expect(window.quobrix.redownload('never made.png')).toBe(false)
})

it('places a sound that it has just made by its hit', async () => {
  const made = await makeProject()
  const args = { kind: 'whoosh', atFrames: [30] }
  // The frame asked for is where the hit of the sound falls, and the receipt has to repeat it as
  // hitFrame.
  const edit = await window.quobrix.editorTool({ ...made, tool: 'generate_sfx', args })
  expect(edit).toMatchObject({ ok: true, receipt: { sounds: [{ hitFrame: 30 }] } })
})

it('draws what was worked out of the footage, steadied with it, and names what is missing', async () => {
  const made = await makeProject()
  const { media } = made
  const isFilm = ({ type }: TimelineItem) => type === 'video'
  const itemId = made.project.timeline!.items.find(isFilm)!.id
  const args = { operations: [{ type: 'set_depth', itemId, mode: 'matte' }] }
  const edit = await window.quobrix.editorTool({ ...made, tool: 'edit_footage', args })
  const { project, summary } = edit as ToolAnswer & { project: Project }
  expect(summary).toContain('worked out by the studio')
  // This is the layer inside the project that the edit returned, so what is set on it below
  // becomes part of the project for the calls that follow.
  const clip = project.timeline!.items.find(isFilm)
  const still = { frame: 0, x: 0, y: 0, angle: 0, scale: 1 }
  // From frame 30 on the camera has gone 40 px to the left.
  const path = [still, { ...still, frame: 30, x: 40 }]
  const record = { strength: 100, mode: 'locked', crop: 'none', mediaId: 'film', fps: 30, path } as const
  clip!.stabilization = { ...record, sourceWidth: SIZE.width, sourceHeight: SIZE.height }
  clip!.subjectMatte = { kind: 'person', cutOut: true }
  // Asked for after the cut-out is set on the clip, so that the project handed over already has
  // it.
  const places = window.quobrix.subjectMatteKeys(project)
  // One matte picture of 16 by 9 stands for the whole two seconds. One of its columns covers 160 /
  // 16 = 10 px of the film, so columns 8 to 11 are the pixels from 80 to 120.
  const manifest = {
    ...{ start: 0, end: 2, fps: 30, frames: 1, chunkFrames: 30 },
    ...{ width: 16, height: 9, sourceWidth: SIZE.width, sourceHeight: SIZE.height },
  }
  /** From 80 to 120 px of the film. */
  const subject = await encodeMatteChunk(
    Uint8Array.from({ length: 16 * 9 }, (_, at) => (at % 16 >= 8 && at % 16 < 12 ? 255 : 0)),
  )
  const chunks = [URL.createObjectURL(new Blob([subject]))]
  const subjectMattes = Object.fromEntries(
    places.map((place) => [storedResultId(place), { manifest, chunks }]),
  )
  // Steadying moves the picture 40 px to the left at frame 45, so the subject shows from 40 to 80
  // px. The probe at 60 must therefore be lit and those at 30 and 100 dark; were the matte or the
  // footage not moved, this pattern would change.
  const probes = [30, 60, 100].map((x) => ({ name: String(x), x, y: 10 }))
  const request = { project, media, frame: 45, probes }

  // Without the mattes the frame is still drawn, and the warnings name both results that are
  // lacking.
  const lacking = await window.quobrix.grabFrame(request)
  expect(lacking.warnings.map(({ message }) => message)).toEqual([
    'film.mp4: Its depth map has not been worked out yet.',
    'film.mp4: Its cut-out has not been worked out yet.',
  ])
  const whole = await window.quobrix.grabFrame({ ...request, subjectMattes })
  expect(whole.warnings).toEqual([])
  expect(Object.values(whole.pixels).map(([red]) => red > 15)).toEqual([false, true, false])
  // The same project also has to render without warnings when smartCopy is asked for.
  const settings = { ...SETTINGS, smartCopy: true }
  const film = await window.quobrix.renderProject({ project, media, settings, subjectMattes })
  expect(film).toMatchObject({ leftOut: [], warnings: [] })
})

it('renders a part of a project, its points counted in frames of the file', async () => {
  const { project, media } = await makeProject()
  // Points 8 to 14 are six frames at 15 fps, so 6 / 15 = 0.4 seconds. In the project they start at
  // frame 16 and go on in steps of two up to 26, as the end point itself is left out.
  const range = { renderWholeProject: false, inPoint: 8, outPoint: 14 }
  const summary = await window.quobrix.renderProject({ project, media, settings: SETTINGS, ...range })
  expect(summary).toMatchObject({ fileName: 'A film.webm', durationSeconds: 0.4, leftOut: [], warnings: [] })
  expect(summary.effectiveSettings).toMatchObject({ codec: 'vp9', audioCodec: 'opus', container: 'webm' })

  const blob = await (await fetch(window.quobrix.downloadUrl(summary.fileName)!)).blob()
  expect(blob.size).toBe(summary.fileSize)
  const input = new Input({ source: new BlobSource(blob), formats: ALL_FORMATS })
  expect(await input.getPrimaryAudioTrack()).not.toBeNull()
  const numbers: (number | null)[] = []
  for await (const sample of new VideoSampleSink((await input.getPrimaryVideoTrack())!).samples()) {
    numbers.push(readFrameNumber(sample.toCanvasImageSource()))
    // A decoded sample holds on to its frame until it is closed, so this is done as soon as the
    // number is read.
    sample.close()
  }
  input.dispose()
  expect(numbers).toEqual([16, 18, 20, 22, 24, 26])
})

it('judges the sound as the export masters it', async () => {
  const { project, media } = await makeProject()
  // Turns down the picture's layer and its sound alike. Mastering for social makes up for the 20
  // dB, so nothing is found; with loudness off the quiet mix is reported.
  for (const item of project.timeline!.items) item.volume = -20
  const findingsAt = async (loudness: 'social' | 'off') => {
    const judged = { ...project, metadata: { ...project.metadata, loudness } }
    const report = await window.quobrix.verifyProject({ project: judged, media, brief: {} })
    return (report as CheckSummary).findings.map(({ code }) => code)
  }
  expect(await findingsAt('social')).toEqual([])
  expect(await findingsAt('off')).toEqual(['loudness_off_target'])
})

it('passes a film that is as loud as its mix allows', async () => {
  const { project, media } = await makeProject()
  // The most that mastering adds leaves it 20 LU short.
  for (const item of project.timeline!.items) item.volume = -50
  // Handed in as evidence from outside, so that the test can watch whether verifyProject keeps its
  // severity or softens it.
  const found = { code: 'loudness_off_target', severity: 'fail', message: 'too quiet' } as const
  const severityAt = async (measured: number) => {
    const evidence = { mixFindings: [found], fileLoudness: { measured, target: -14 } }
    const report = await window.quobrix.verifyProject({ project, media, brief: {}, ...evidence })
    return (report as CheckSummary).findings.find(({ code }) => code === found.code)?.severity
  }
  // Renders just the sound to learn how loud this mix can get when the target is -14. A file
  // measured at that loudness gets a mere warning, but one 3 LU below it could have been louder
  // and still fails.
  const { reachedLufs } = await window.quobrix.renderProject({
    project,
    media,
    renderWholeProject: true,
    settings: { ...SETTINGS, mode: 'audio', loudness: { integratedLufs: -14, truePeakDbtp: -1 } },
  })
  expect(reachedLufs).toBeLessThan(-20)
  expect([await severityAt(reachedLufs!), await severityAt(reachedLufs! - 3)]).toEqual(['warn', 'fail'])
})

it('tells a delivered film of another length, and one that can not be compared', async () => {
  const { project, media } = await makeProject()
  const judge = async (seconds: number) => {
    // Codec and size differ from the render on purpose: with the right length nothing is found, so
    // these facts alone raise no finding.
    const fileVideo = { codec: 'h264', width: 64, height: 36, fps: 15, seconds }
    const report = await window.quobrix.verifyProject({
      project,
      media,
      brief: {},
      fileVideo,
      mixFindings: [],
    })
    const { findings, skipped } = report as CheckSummary
    return [findings.map(({ code }) => code), skipped.map(({ category }) => category)]
  }
  const { durationSeconds } = await window.quobrix.renderProject({
    project,
    media,
    renderWholeProject: true,
    settings: SETTINGS,
  })
  // No measurements of these two kinds are handed in, so they have to be listed as skipped and not
  // pass in silence.
  const unmeasured = ['clicks and hits', 'file pictures']
  expect(await judge(durationSeconds)).toEqual([[], unmeasured])
  expect(await judge(durationSeconds / 2)).toEqual([['file_length'], unmeasured])
})

it('renders in a codec that the browser has, and tells', async () => {
  const { project, media } = await makeProject()
  // Sets the override anew for a render of one frame, so the calls must be awaited one after
  // another. Without a second argument av1 is requested.
  const render = (supported: EngineRenderSettings['codec'][], codec: (typeof supported)[number] = 'av1') => {
    window.__quobrixSupportedCodecsOverride = supported
    const range = { renderWholeProject: false, inPoint: 0, outPoint: 1 }
    return window.quobrix.renderProject({ project, media, settings: { ...SETTINGS, codec }, ...range })
  }
  // The override lives on the window and would otherwise reach into the tests that follow.
  onTestFinished(() => {
    window.__quobrixSupportedCodecsOverride = undefined
  })
  const { effectiveSettings, warnings, fileName } = await render(['vp8'])
  expect(effectiveSettings).toMatchObject({ codec: 'vp8', container: 'webm' })
  expect(warnings).toMatchObject([{ code: 'CODEC_FALLBACK', details: { requestedCodec: 'av1' } }])
  expect(fileName).toBe('A film.webm')
  // Here avc is supported, but the settings ask for a webm file, which can't hold it, so vp9 is
  // taken.
  const unfit = await render(['avc', 'vp9'], 'avc')
  expect(unfit.effectiveSettings).toMatchObject({ codec: 'vp9', container: 'webm' })
  window.__quobrixSupportedCodecsOverride = ['avc']
  // The odd 65 × 37 is rounded up to 66 × 38. Point 31 at 15 fps is frame 62 of the project, whose
  // film ends at 60, hence two empty frames.
  const odd = await window.quobrix.renderProject({
    project,
    media,
    renderWholeProject: false,
    inPoint: 29,
    outPoint: 31,
    settings: { ...SETTINGS, codec: 'avc', container: 'mp4', resolution: { width: 65, height: 37 } },
  })
  expect(odd.effectiveSettings).toMatchObject({ codec: 'avc', resolution: { width: 66, height: 38 } })
  expect(odd.warnings).toMatchObject([
    { code: 'SIZE_ROUNDED' },
    { code: 'EMPTY_END', details: { emptyFrames: 2 } },
  ])
  // With no codec left to fall back on the render rejects, whereas the project without a timeline
  // below is answered as invalid input.
  await expect(render([])).rejects.toThrow('(requested av1; browser supports: none)')
  const empty = window.quobrix.createProject({ name: 'Empty' })
  expect(await window.quobrix.renderProject({ project: empty, settings: SETTINGS })).toMatchObject({
    code: 'invalid_input',
    message: 'Project has no timeline to render',
  })
})

it('names the fonts whose files are missing, and the voices that it has', async () => {
  const { project, media } = await makeProject()
  const font = {
    sha256: 'a',
    family: 'Gone',
    fileName: 'gone.woff2',
    style: 'normal',
    weight: { min: 400, max: 400 },
  }
  // The frame is drawn all the same; the missing font is told as a warning with what is needed to
  // find its file.
  const { warnings } = await window.quobrix.grabFrame({
    project: { ...project, fonts: [font as never] },
    media,
  })
  const details = { fonts: [{ sha256: 'a', family: 'Gone', fileName: 'gone.woff2' }] }
  expect(warnings).toMatchObject([{ code: 'FONT_MISSING', details }])
  expect(await window.quobrix.describeVoices({})).toMatchObject({ builtIn: [], cloned: [], onDevice: [] })
  expect(await window.quobrix.makeMusic({ args: { style: 'ambient', durationSeconds: 3 } })).toMatchObject({
    files: [{ mediaId: expect.any(String) }],
    data: { music: { finalHit: expect.any(Number) } },
  })
})

it('refuses to draw a medium that did not come with the call', async () => {
  const { project } = await makeProject()
  // The quotes are part of the search, so just strings that are exactly film change, such as the
  // medium's id, and a name like film.mp4 stays.
  const moved = JSON.parse(JSON.stringify(project).replaceAll('"film"', '"elsewhere"'))
  expect(await window.quobrix.frameImage({ project: moved })).toMatchObject({
    ok: false,
    code: 'not_found',
    message: expect.stringContaining('--workspace'),
  })
})

it('refuses what a schema does not take, and throws its own faults', async () => {
  const schema = z.object({ name: z.string() })
  // Three ways to fail: an error thrown at once, a promise that rejects, and a TypeError inside
  // blameRequest. The first two are schema errors and become refusals, and the last must come out
  // as it is.
  const failing = {
    downloadUrl: () => schema.parse({}).name,
    probeMedia: () => schema.parseAsync({ name: 3 }),
    redownload: () => blameRequest(() => (undefined as unknown as Project).name),
  }
  const { downloadUrl, probeMedia, redownload } = withRefusals(failing as unknown as HarnessApi)
  const refusal = { ok: false, code: 'invalid_input', message: expect.stringContaining('`name`') }
  expect(downloadUrl('')).toEqual(refusal)
  expect(await probeMedia({ url: '', fileName: '' })).toEqual(refusal)
  expect(() => redownload('')).toThrow(TypeError)
})
