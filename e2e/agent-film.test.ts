/*
 * Takes a folder of generated media through a whole film: an agent proposes a plan, a person
 * approves it, and the agent cuts, titles, captions, checks and exports it. The test plays the
 * agent by calling the tools one by one, and ids from each receipt feed the later calls. The first
 * check is meant to find faults, which are then mended until the second one passes. The numbers
 * fit together at 30 frames a second: 4 seconds, 120 frames, two shots of 60.
 */
import { execFile } from 'node:child_process'
import { mkdir, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { beforeAll, expect, test } from 'vitest'
import { homeOfTests } from './desktop-host'
import { keepTranscript } from './kept-transcript'
import { chooseRunMode, writeRequest } from './scripted-agent'
import { studioOfTests } from './studio'

const run = promisify(execFile)
const WORDS = 'The boats leave'.split(' ')

const studio = studioOfTests()
const home = homeOfTests()

beforeAll(async () => {
  await mkdir(join(home, 'Harbour trip'))
  // Shared by both films. The mandelbrot source has no end of its own and needs the extra limit of
  // 3 seconds, while the test pattern states its length itself.
  const film = ['-vf', 'eq=brightness=0.3', '-c:v', 'libx264', '-pix_fmt', 'yuv420p']
  await Promise.all([
    encode('boats.mp4', 'testsrc2=s=640x360:r=30:d=3', film),
    encode('market.mp4', 'mandelbrot=s=640x360:r=30', ['-t', '3', ...film]),
    encode('voice.wav', 'sine=f=180:d=1.5', []),
    encode('theme.mp3', "aevalsrc='0.4*sin(660*PI*t)*exp(-6*mod(t,0.5))':d=20", []),
  ])
})

test('an agent makes a film of a folder by its tools alone, from the plan to the checked file', {
  timeout: 120_000,
}, async () => {
  const { page } = await studio.open()
  const agent = await writeRequest(page, home)
  await page.getByText('Harbour trip · 4 media files').waitFor()
  await chooseRunMode(page, 'Plan')
  await page.getByRole('button', { name: 'Send', exact: true }).click()

  let request = await agent.startedRun(1)
  // Reads the request at the time of the call, so that once it is reassigned below, the same
  // helper speaks for the second run.
  const call = (tool: ToolName, args: Record<string, unknown> = {}) => agent.callTool(request, tool, args)
  const { assets } = dataOf<{ assets: { id: string; fileName: string }[] }>(await call('read_project'))
  const asset = (name: string) => assets.find(({ fileName }) => fileName === name)!.id
  const log = dataOf<{ lines: string[] }>(await call('understand_media'))
  // The tone of theme.mp3 starts afresh every 0.5 seconds, and 60 / 0.5 gives 120 beats a minute.
  expect(log.lines.join('\n')).toMatch(/^theme\.mp3 20\.0s · 120 BPM/m)

  const scene = (beat: string, file: string, onScreenText = '') => ({
    beat,
    onScreenText,
    seconds: 2,
    visual: { kind: 'footage', description: beat, assetIds: [asset(file)] },
  })
  await call('organize_assets', {
    summary: 'Plan the teaser',
    operations: [
      {
        type: 'propose_plan',
        title: 'Harbour trip',
        brief: { goal: 'A teaser of our trip', platform: 'youtube', lengthSeconds: 4 },
        scenes: [scene('Boats', 'boats.mp4', 'Harbour'), scene('Market', 'market.mp4')],
        music: { source: 'library', assetId: asset('theme.mp3') },
      },
    ],
  })
  const canvas = {
    summary: 'A small canvas',
    operations: [{ type: 'set_canvas', width: 640, height: 360 }],
  }
  // Not awaited here, because the call stays open until the person decides. Awaiting it before the
  // press on Decline would block the test.
  const early = agent.tryTool(request, 'edit_timeline', canvas)
  await page.getByRole('button', { name: 'Decline' }).click()
  expect(await early).toMatchObject({ status: 'denied' })
  await agent.finish(request)
  await page.getByRole('button', { name: 'Run plan' }).click()
  request = await agent.startedRun(2)
  const plan = dataOf<{ approved: boolean; scenes: { id: string; start: number; end: number }[] }>(
    await call('read_project', { plan: {} }),
  )
  // Two scenes of 2 seconds each, laid end to end, finish at 2 and 4.
  expect(plan).toMatchObject({ approved: true, scenes: [{ end: 2 }, { end: 4 }] })

  await call('edit_timeline', canvas)
  const music = await call('fit_music', { assetId: asset('theme.mp3'), durationFrames: 120, role: 'bed' })
  // At 120 beats a minute, a bar of four beats lasts 2 seconds, or 60 frames, so bars begin at 0
  // and 60.
  expect(music.data).toMatchObject({ barFrames: [0, 60] })
  // Each range is 1.9 seconds, or 57 frames. Cutting on bars has to bring the shots to the 60
  // frames expected below.
  const shot = (name: string) => ({
    type: 'media',
    assetId: asset(name),
    sourceRange: { startSeconds: 0.5, endSeconds: 2.4 },
  })
  const cut = await call('assemble_ranges', {
    mode: 'append',
    target: { type: 'new', name: 'Pictures' },
    cutOn: 'bars',
    segments: [shot('boats.mp4'), shot('market.mp4')],
  })
  const shots = dataOf<{ clips: { id: string; fromFrame: number }[] }>(cut).clips
  expect(shots).toMatchObject([
    { fromFrame: 0, durationFrames: 60 },
    { fromFrame: 60, durationFrames: 60 },
  ])
  // Scenes and clips are paired by their index, which works because the segments were given in the
  // order of the scenes.
  for (const [index, { id }] of plan.scenes.entries()) {
    const build = { type: 'mark_build', sceneId: id, status: 'ready', itemIds: [shots[index]!.id] }
    await call('organize_assets', { summary: 'A scene is ready', operations: [build] })
  }

  const added = await call('edit_tracks', { operations: [{ type: 'add', kind: 'video', name: 'Titles' }] })
  const trackId = dataOf<{ newTracks: { id: string }[] }>(added).newTracks[0]!.id
  const titled = await call('edit_timeline', {
    summary: 'The title',
    operations: [{ type: 'add_title', text: 'Harbour', trackId, atFrame: 5, durationFrames: 50 }],
  })
  const [itemId] = titled.changedItemIds
  // The voice file is a plain tone without words, so a transcript has to be in place before
  // captions are asked for.
  await rememberSpeech(asset('voice.wav'))
  const voice = await call('place_audio', {
    target: { type: 'new', name: 'Voice' },
    clips: [{ assetId: asset('voice.wav'), atFrame: 65, role: 'voice' }],
  })
  const itemIds = voice.changedItemIds
  await call('add_captions', { itemIds, language: 'auto' })
  const { asset: hit } = dataOf<{ asset: { assetId: string } }>(await call('generate_sfx', { kind: 'click' }))
  const accent = {
    target: { type: 'new', name: 'Accents' },
    clips: [{ assetId: hit.assetId, alignTo: { itemId, event: 'land' } }],
  }
  // The title simply appears at this point, which leaves the sound no moment to align to. The same
  // call is repeated once the title fades in.
  expect(await agent.tryTool(request, 'place_audio', accent)).toMatchObject({
    status: 'invalid',
    summary: expect.stringContaining('has no entrance to land on'),
  })

  const brief = { durationSeconds: 4 }
  const first = dataOf<Report>(await call('verify_video', { brief }))
  // Other findings may be there as well; only these have to be among them.
  expect(first.findings.map((finding) => [finding.code, finding.itemId])).toEqual(
    expect.arrayContaining([
      ...['low_contrast', 'pops_in', 'pops_out'].map((code) => [code, itemId]),
      ['caption_contrast', itemIds[0]],
    ]),
  )
  const key = (frame: number, value: number) => ({ frame, value, easing: 'ease-out' })
  // Frames count from the start of the title. It lasts 50 frames, so 49 is its last one, where it
  // has faded out again.
  const keyframes = [key(0, 0), key(10, 1), key(40, 1), key(49, 0)]
  await call('finish_timeline', {
    summary: 'The title reads, comes and goes',
    operations: [
      { type: 'set_text_style', itemIds: [itemId], style: { color: '#ffffff', backgroundColor: '#000000' } },
      { type: 'set_keyframes', itemId, property: 'opacity', keyframes },
    ],
  })
  expect((await call('place_audio', accent)).data).toMatchObject({ sounds: [{ hitFrame: 14 }] })
  const { styles } = dataOf<{ styles: { id: string; description: string }[] }>(
    await call('list_caption_styles'),
  )
  // Picks the style by what its description promises, so the test holds no recipe id.
  const recipeId = styles.find(({ description }) => description.includes('reads over any picture'))!.id
  await call('edit_timeline', {
    summary: 'Captions on a plate',
    operations: [{ type: 'set_caption_style', itemIds, recipeId }],
  })
  // The same brief as before, so that only the changes in between can turn the result.
  const last = dataOf<Report>(await call('verify_video', { brief }))
  expect(last.passed).toBe(true)

  const range = { fromFrame: 0, toFrame: 120 }
  const exported = await call('export_project', {
    format: 'mp4',
    fileName: 'harbour.mp4',
    range,
    maxSize: 320,
  })
  const { jobId } = dataOf<{ jobId: string }>(exported)
  // Exporting goes on after its tool call has returned, so the job is asked until it's done. The
  // 640 by 360 canvas, limited to 320 on its longer side, comes out as 320 by 180.
  await expect
    .poll(async () => (await call('get_export_job', { jobId })).data, { timeout: 60_000 })
    .toMatchObject({ status: 'completed', outputSize: { width: 320, height: 180 } })
})

interface Report {
  passed: boolean
  findings: { code: string; itemId?: string }[]
}

/**
 * A plain cast without a check: the caller names the shape it expects, and the assertions after it
 * find a wrong one.
 */
function dataOf<Data>({ data }: ToolReceipt): Data {
  return data as Data
}

async function rememberSpeech(assetId: string): Promise<void> {
  const files = await readdir(join(home, 'Films'), { recursive: true })
  // The project's folder name isn't known in advance, so the asset is looked up by the end of its
  // path, media and then its id.
  const folder = join(home, 'Films', files.find((path) => path.endsWith(join('media', assetId)))!)
  // Words start at 0, 0.4 and 0.8 seconds and last 0.35 each. The last ends at 1.15, within the
  // 1.5 seconds of the voice file.
  const words = WORDS.map((text, index) => ({ text, start: index * 0.4, end: index * 0.4 + 0.35 }))
  await keepTranscript(folder, assetId, words)
}

function encode(name: string, source: string, options: string[]): Promise<unknown> {
  const input = ['-v', 'error', '-f', 'lavfi', '-i', source]
  return run(ffmpeg.path, [...input, ...options, join(home, 'Harbour trip', name)])
}
