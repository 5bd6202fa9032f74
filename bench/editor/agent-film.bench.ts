import { execFile } from 'node:child_process'
import { copyFile, mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { promisify } from 'node:util'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { afterAll, vi } from 'vitest'
import { homeOfTests } from '../../e2e/desktop-host'
import { keepTranscript } from '../../e2e/kept-transcript'
import { writeRequest } from '../../e2e/scripted-agent'
import { startStudio } from '../../e2e/studio'
import { runOnce } from '../run-once'
import { watchTasks } from './page-tasks'

/**
 * An hour of talk with 100 source files, cut by a scripted agent in the built studio. Aim: every call succeeds, its
 * answer has less than 30,000 characters, and none holds the page for over 50 ms of processor time.
 */
const [TALK, SHOT, PHOTO, THEME] = ['talk.mp4', 'shot.mp4', 'photo.png', 'theme.mp3'] as const
const COPIES = { [TALK]: 8, [SHOT]: 70, [PHOTO]: 21, [THEME]: 1 }
const TALK_SECONDS = 450
const SHOT_SECONDS = 6
const THEME_SECONDS = 120
const CUTS_OF_TALK = 20
const WORD_SECONDS = 0.4
const WORDS = 'um the boats leave the harbour at dawn and come home late.'.split(' ')

const run = promisify(execFile)
const ends: (() => Promise<void>)[] = []
const home = homeOfTests()
const studio = await startStudio()

runOnce('a film of an hour by tools alone', async () => {
  await makeFootage()
  const { page } = await studio.open()
  page.setDefaultTimeout(120_000)
  const longestTasks = await watchTasks(page)
  const agent = await writeRequest(page, home, (end) => ends.push(end))
  await page.getByText('Harbour trip · 1 media file').waitFor()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await agent.finish(await agent.startedRun(1))
  await page.getByRole('button', { name: 'Send', exact: true }).waitFor()
  await page.goto('/favicon.svg')
  await fillLibrary()
  await page.goto('/')
  await page
    .getByRole('link', { name: /Make a teaser/ })
    .first()
    .click()
  // What is written while the conversation loads is gone.
  await vi.waitFor(async () => {
    await page.getByPlaceholder('Ask for an edit').fill('Make a film of an hour')
    await page.getByRole('button', { name: 'Send', exact: true }).click({ timeout: 2000 })
  }, 120_000)
  const request = await agent.startedRun(2)

  const call = async <Data>(tool: ToolName, args: Record<string, unknown> = {}): Promise<Data> => {
    let data: unknown
    const startedAt = performance.now()
    let seconds = 0
    let size = 0
    const longest = await longestTasks(async () => {
      const { images: _, ...receipt } = await agent.callTool(request, tool, args)
      seconds = (performance.now() - startedAt) / 1000
      size = JSON.stringify(receipt).length
      data = receipt.data
    })
    const tasks = longest.map((ms) => Math.round(ms)).join(', ')
    console.info(`${tool.padEnd(24)}${seconds.toFixed(1)} s, ${size} characters, longest tasks ${tasks} ms`)
    return data as Data
  }
  const { assets } = await call<{ assets: { id: string; fileName: string }[] }>('read_project')
  const asset = (name: string) => assets.find(({ fileName }) => fileName === name)!.id
  const copiesOf = (name: keyof typeof COPIES) =>
    Array.from({ length: COPIES[name] }, (_, at) => asset(nameOfCopy(name, at)))
  await call('list_assets', { limit: 100 })
  await call('understand_media', { assetIds: copiesOf(SHOT).slice(0, 24) })
  await call('understand_media', { assetIds: [asset(THEME)] })
  await call('read_transcript', { target: { type: 'asset', assetId: asset(TALK) }, lines: true })

  const { newTracks } = await call<{ newTracks: { id: string }[] }>('edit_tracks', {
    operations: ['Titles', 'Shots', 'Talk', 'Voices'].map((name) => ({
      type: 'add',
      kind: name === 'Voices' ? 'audio' : 'video',
      name,
    })),
  })
  const [titles, shots, talk, voices] = newTracks.map(({ id }) => id)
  const clipIds: string[] = []
  const cut = TALK_SECONDS / CUTS_OF_TALK
  for (const assetId of copiesOf(TALK)) {
    const { clips } = await call<{ clips: { id: string; type: string }[] }>('assemble_ranges', {
      mode: 'append',
      target: { type: 'existing', trackId: talk },
      audio: { mode: 'linked', target: { type: 'existing', trackId: voices } },
      segments: Array.from({ length: CUTS_OF_TALK }, (_, at) => ({
        type: 'media',
        assetId,
        sourceRange: { startSeconds: at * cut, endSeconds: (at + 1) * cut - 0.5 },
      })),
    })
    clipIds.push(...clips.flatMap(({ id, type }) => (type === 'video' ? id : [])))
  }
  for (let first = 0; first < COPIES[SHOT]; first += 20) {
    await call('assemble_ranges', {
      mode: 'overwrite',
      atFrame: 600 + first * 1300,
      target: { type: 'existing', trackId: shots },
      audio: { mode: 'none' },
      segments: copiesOf(SHOT)
        .slice(first, first + 20)
        .map((assetId) => ({ type: 'media', assetId, sourceRange: { startSeconds: 1, endSeconds: 5 } })),
    })
  }
  await call('edit_timeline', {
    summary: 'Chapters',
    operations: Array.from({ length: COPIES[TALK] }, (_, at) => ({
      type: 'add_title',
      text: `Chapter ${at + 1}`,
      trackId: titles,
      atFrame: at * 13_200 + 10,
      durationFrames: 90,
    })),
  })
  await call('fit_music', { assetId: asset(THEME), durationFrames: 3000, role: 'bed' })
  for (const itemIds of [clipIds.slice(0, 100), clipIds.slice(100)]) {
    await call('add_captions', { itemIds, language: 'auto' })
  }
  await call('search_transcript', { query: 'harbour at dawn' })
  await call('read_project_snapshot')
  await call('inspect_layout', { frame: 60, report: true })
  await call('verify_video', { brief: { durationSeconds: 3600, kind: 'explainer' } })
})

afterAll(async () => {
  for (const end of ends) await end()
  await studio.close()
})

/** One file of each kind; the person brings the photo along. */
async function makeFootage(): Promise<void> {
  await mkdir(join(home, 'Harbour trip'))
  const film = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '40', '-pix_fmt', 'yuv420p']
  const voice = `aevalsrc='0.3*sin(180*2*PI*t)*lt(mod(t,4),3.2)':d=${TALK_SECONDS}`
  const beat = `aevalsrc='0.4*sin(660*PI*t)*exp(-6*mod(t,0.5))':d=${THEME_SECONDS}`
  const source = (...inputs: string[]) => inputs.flatMap((input) => ['-f', 'lavfi', '-i', input])
  await Promise.all([
    encode(TALK, [...source(`testsrc2=s=640x360:r=15:d=${TALK_SECONDS}`, voice), ...film, '-c:a', 'aac']),
    encode(SHOT, [...source(`testsrc2=s=640x360:r=30:d=${SHOT_SECONDS}`), ...film]),
    encode(PHOTO, [...source('color=c=teal:s=640x360'), '-frames:v', '1']),
    encode(THEME, source(beat)),
  ])
  await copyFile(join(home, PHOTO), join(home, 'Harbour trip', PHOTO))
}

/** As if all had been imported and the talks heard. */
async function fillLibrary(): Promise<void> {
  const films = join(home, 'Films')
  const files = (await readdir(films, { recursive: true })).map((path) => join(films, path))
  const linksPath = files.find((path) => basename(path) === 'media-links.json')!
  const library = dirname(dirname(files.find((path) => basename(path) === 'metadata.json')!))
  const links = JSON.parse(await readFile(linksPath, 'utf8'))
  const size = { width: 640, height: 360 }
  const video = { ...size, mimeType: 'video/mp4', codec: 'avc', videoCodecSupported: true }
  const sound = { audioCodec: 'aac', audioCodecSupported: true }
  const facts = {
    [TALK]: { ...video, ...sound, fps: 15, duration: TALK_SECONDS },
    [SHOT]: { ...video, fps: 30, duration: SHOT_SECONDS },
    [PHOTO]: { ...size, mimeType: 'image/png', codec: 'png', fps: 0, duration: 0 },
    [THEME]: {
      width: 0,
      height: 0,
      mimeType: 'audio/mpeg',
      codec: 'mp3',
      fps: 0,
      duration: THEME_SECONDS,
      audioCodec: 'mp3',
      audioCodecSupported: true,
    },
  }
  for (const name of [TALK, SHOT, PHOTO, THEME]) {
    const { size: fileSize } = await stat(join(home, name))
    // The person brought the first photo.
    for (let at = name === PHOTO ? 1 : 0; at < COPIES[name]; at++) {
      const [id, fileName, now] = [`${basename(name, extname(name))}-${at}`, nameOfCopy(name, at), Date.now()]
      const folder = join(library, id)
      await mkdir(folder)
      await copyFile(join(home, name), join(folder, fileName))
      const about = { id, fileName, fileSize, storageType: 'workspace', bitrate: 0, tags: [] }
      const medium = { ...about, ...facts[name], createdAt: now, updatedAt: now }
      await writeFile(join(folder, 'metadata.json'), JSON.stringify(medium))
      if (name === TALK) await rememberSpeech(folder, id)
      links.mediaIds.push({ id, addedAt: now })
    }
  }
  await writeFile(linksPath, JSON.stringify(links))
}

function nameOfCopy(name: string, at: number): string {
  const extension = extname(name)
  return at === 0 ? name : `${basename(name, extension)} ${at}${extension}`
}

async function rememberSpeech(folder: string, mediaId: string): Promise<void> {
  const words = Array.from({ length: Math.floor(TALK_SECONDS / WORD_SECONDS) }, (_, at) => ({
    text: WORDS[at % WORDS.length]!,
    start: at * WORD_SECONDS,
    end: (at + 0.9) * WORD_SECONDS,
  }))
  await keepTranscript(folder, mediaId, words)
}

function encode(name: string, options: string[]): Promise<unknown> {
  return run(ffmpeg.path, ['-v', 'error', ...options, join(home, name)])
}
