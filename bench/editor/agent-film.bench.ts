/*
 * Plays a scripted agent through the whole making of a film and prints time, answer size and
 * longest page tasks for each call. A first short run brings a photo into the project; then the
 * library is filled on disk and the page loaded again. The second run proposes a plan, and the
 * third, started by approving it, cuts, titles, captions, checks and exports. Later calls use the
 * ids that earlier ones return, so the steps cannot change places.
 */
import { execFile } from 'node:child_process'
import { copyFile, mkdir, readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { promisify } from 'node:util'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { afterAll, expect, vi } from 'vitest'
import { homeOfTests } from '../../e2e/desktop-host'
import { keepTranscript } from '../../e2e/kept-transcript'
import { chooseRunMode, writeRequest } from '../../e2e/scripted-agent'
import { startStudio } from '../../e2e/studio'
import { runOnce } from '../run-once'
import { watchTasks } from './page-tasks'

/**
 * An hour of talk with 100 source files, made into a film by a scripted agent in the built studio: from the plan that
 * the person approves to the export. Aim: every call succeeds but for the two that are meant to be refused, its answer
 * has less than 30,000 characters, and none holds the page for over 50 ms of processor time.
 */
const [TALK, SHOT, PHOTO, THEME] = ['talk.mp4', 'shot.mp4', 'photo.png', 'theme.mp3'] as const
/**
 * How often each file stands in the library, 100 in all. Eight talks of 450 s make the hour.
 */
const COPIES = { [TALK]: 8, [SHOT]: 70, [PHOTO]: 21, [THEME]: 1 }
const TALK_SECONDS = 450
const SHOT_SECONDS = 6
const THEME_SECONDS = 120
/**
 * Twenty cuts of 22.4 s take 448 s, which just fits into a talk of 450 s.
 */
const CUTS_OF_TALK = 20
const WORD_SECONDS = 0.4
/** Cuts fall between words. */
const CUT_SECONDS = 56 * WORD_SECONDS
/**
 * Twelve words, repeated through the whole talk. The transcript search below looks for three of
 * them in a row.
 */
const WORDS = 'um the boats leave the harbour at dawn and come home late.'.split(' ')

const run = promisify(execFile)
/**
 * Clean-up steps handed over by the scripted agent; they run after the test, before the studio
 * closes.
 */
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
  // Leaves the studio for a plain image while the library changes on disk. Opening '/' afterwards
  // makes it start from the new files.
  await page.goto('/favicon.svg')
  await fillLibrary()
  await page.goto('/')
  await page
    .getByRole('link', { name: /Make a teaser/ })
    .first()
    .click()
  await chooseRunMode(page, 'Plan')
  await page.getByPlaceholder('Ask for an edit').fill('Make a film of an hour')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  // Reassigned when the plan is run. The call helper reads it at each use and so serves both runs.
  let request = await agent.startedRun(2)

  // Runs one tool and returns the data of its receipt. The size is that of the receipt as JSON
  // with the images taken out. Times, sizes and tasks are printed, not asserted, so missing an aim
  // does not fail the test here.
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

  // One chapter for each copy of the talk, in the order in which the talks are appended later.
  // Titles and scenes are matched to clips by this position.
  const chapters = copiesOf(TALK).map((assetId, at) => ({
    beat: `Chapter ${at + 1}`,
    seconds: TALK_SECONDS,
    visual: { kind: 'footage', description: 'The talk, with shots of the harbour', assetIds: [assetId] },
  }))
  const proposal = {
    type: 'propose_plan',
    title: 'Harbour talk',
    brief: { goal: 'The talk as a film', platform: 'youtube' },
    scenes: chapters,
    music: { source: 'library', assetId: asset(THEME) },
  }
  await call('organize_assets', { summary: 'Plan the film', operations: [proposal] })
  const canvas = {
    summary: 'As large as the footage',
    operations: [{ type: 'set_canvas', width: 640, height: 360 }],
  }
  // Not awaited yet: the answer comes only once Decline is clicked below, so waiting here would
  // block the test.
  const early = agent.tryTool(request, 'edit_timeline', canvas)
  await page.getByRole('button', { name: 'Decline' }).click()
  expect(await early).toMatchObject({ status: 'denied' })
  await agent.finish(request)
  await page.getByRole('button', { name: 'Run plan' }).click()
  // Run plan starts a new run. From here on calls must go to this request, as the former one is
  // finished.
  request = await agent.startedRun(3)
  const plan = await call<{ scenes: { id: string }[] }>('read_project', { plan: {} })

  // The same change that was declined before the plan was approved.
  await call('edit_timeline', canvas)
  const { newTracks } = await call<{ newTracks: { id: string }[] }>('edit_tracks', {
    operations: ['Titles', 'Shots', 'Talk', 'Voices'].map((name) => ({
      type: 'add',
      kind: name === 'Voices' ? 'audio' : 'video',
      name,
    })),
  })
  // Relies on the new tracks coming back in the order of the names above.
  const [titles, shots, talk, voices] = newTracks.map(({ id }) => id)
  const clipIds: string[] = []
  for (const assetId of copiesOf(TALK)) {
    const { clips } = await call<{ clips: { id: string; type: string }[] }>('assemble_ranges', {
      mode: 'append',
      target: { type: 'existing', trackId: talk },
      audio: { mode: 'linked', target: { type: 'existing', trackId: voices } },
      segments: Array.from({ length: CUTS_OF_TALK }, (_, at) => ({
        type: 'media',
        assetId,
        sourceRange: { startSeconds: at * CUT_SECONDS, endSeconds: (at + 1) * CUT_SECONDS - WORD_SECONDS },
      })),
    })
    // The linked sound comes back as clips too. Keeping the pictures alone gives 20 ids per
    // chapter, which the slices below count on.
    clipIds.push(...clips.flatMap(({ id, type }) => (type === 'video' ? id : [])))
  }
  // Batches of 20, 20, 20 and 10 shots start at frames 600, 26,600, 52,600 and 78,600. Each shot
  // is four seconds from the middle of its six.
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
  await call('organize_assets', {
    summary: 'All chapters are cut',
    operations: plan.scenes.map(({ id: sceneId }, at) => {
      // The second scene takes clips 20 to 39, the ones cut from the second talk.
      const itemIds = clipIds.slice(at * CUTS_OF_TALK, (at + 1) * CUTS_OF_TALK)
      return { type: 'mark_build', sceneId, status: 'ready', itemIds }
    }),
  })
  // A chapter of 440 s has 13,200 frames at 30 a second, so the third title starts at 26,410. The
  // track is a parameter because the titles are first tried on a track that is taken.
  const titlesOn = (trackId?: string) => ({
    summary: 'Chapters',
    operations: chapters.map(({ beat }, at) => ({
      type: 'add_title',
      text: beat,
      trackId,
      atFrame: at * 13_200 + 10,
      durationFrames: 90,
    })),
  })
  // The talk already fills this track, so the titles are refused with a hint to use another one.
  // tryTool hands back the refusal for the check.
  expect(await agent.tryTool(request, 'edit_timeline', titlesOn(talk))).toMatchObject({
    status: 'invalid',
    summary: expect.stringContaining('another track'),
  })
  const { clips: titleClips } = await call<{ clips: { id: string }[] }>('edit_timeline', titlesOn(titles))
  await call('fit_music', { assetId: asset(THEME), durationFrames: 3000, role: 'bed' })
  // All 160 clips get captions, in one call for 100 and one for the other 60.
  for (const itemIds of [clipIds.slice(0, 100), clipIds.slice(100)]) {
    await call('add_captions', { itemIds, language: 'auto' })
  }
  await call('search_transcript', { query: 'harbour at dawn' })
  await call('read_project_snapshot')
  await call('inspect_layout', { frame: 60, report: true })
  // 160 clips of 22 s each come to 3,520 s.
  const brief = { durationSeconds: 3520, kind: 'explainer' }
  // The titles pop in and out.
  expect(await call('verify_video', { brief })).toMatchObject({ warnings: 16 })
  const key = (frame: number, value: number) => ({ frame, value, easing: 'ease-out' })
  // Fades each title over its 90 frames: in by frame 12, out from 77 to 89, the last one. This
  // clears the 16 warnings, two for each of the eight titles, and the next check expects none.
  await call('finish_timeline', {
    summary: 'Chapters come and go',
    operations: titleClips.map(({ id: itemId }) => ({
      type: 'set_keyframes',
      itemId,
      property: 'opacity',
      keyframes: [key(0, 0), key(12, 1), key(77, 1), key(89, 0)],
    })),
  })
  expect(await call('verify_video', { brief })).toMatchObject({ passed: true, warnings: 0 })

  // Three seconds are enough to go through the export, and the first title, which starts at frame
  // 10, falls within them.
  const range = { fromFrame: 0, toFrame: 90 }
  const exported = { format: 'mp4', fileName: 'talk.mp4', range, maxSize: 320 }
  const { jobId } = await call<{ jobId: string }>('export_project', exported)
  // The export goes on after its call has returned a job id, so its state is asked every five
  // seconds for up to five minutes.
  await vi.waitFor(
    async () => expect(await call('get_export_job', { jobId })).toMatchObject({ status: 'completed' }),
    { timeout: 300_000, interval: 5000 },
  )
})

afterAll(async () => {
  for (const end of ends) await end()
  await studio.close()
})

/** One file of each kind; the person brings the photo along. */
async function makeFootage(): Promise<void> {
  await mkdir(join(home, 'Harbour trip'))
  // Quick, coarse encoding; the footage only has to be valid, not good to look at.
  const film = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '40', '-pix_fmt', 'yuv420p']
  // A tone of 180 Hz that sounds for 3.2 s and rests for 0.8 s in every four, like speech with
  // pauses.
  const voice = `aevalsrc='0.3*sin(180*2*PI*t)*lt(mod(t,4),3.2)':d=${TALK_SECONDS}`
  // A 330 Hz tone that is struck anew every half second and dies away, which makes 120 beats a
  // minute.
  const beat = `aevalsrc='0.4*sin(660*PI*t)*exp(-6*mod(t,0.5))':d=${THEME_SECONDS}`
  const source = (...inputs: string[]) => inputs.flatMap((input) => ['-f', 'lavfi', '-i', input])
  await Promise.all([
    encode(TALK, [...source(`testsrc2=s=640x360:r=15:d=${TALK_SECONDS}`, voice), ...film, '-c:a', 'aac']),
    encode(SHOT, [...source(`testsrc2=s=640x360:r=30:d=${SHOT_SECONDS}`), ...film]),
    encode(PHOTO, [...source('color=c=teal:s=640x360'), '-frames:v', '1']),
    encode(THEME, source(beat)),
  ])
  // Has to wait for the encoding above, as it copies the finished photo into the folder 'Harbour
  // trip'.
  await copyFile(join(home, PHOTO), join(home, 'Harbour trip', PHOTO))
}

/** As if all had been imported and the talks heard. */
async function fillLibrary(): Promise<void> {
  const films = join(home, 'Films')
  const files = (await readdir(films, { recursive: true })).map((path) => join(films, path))
  // Both files exist only because the first run has already brought a photo into a project. They
  // show where the links and the media folders lie.
  const linksPath = files.find((path) => basename(path) === 'media-links.json')!
  // Two levels up from a medium's metadata, since each medium has a folder of its own in the
  // library.
  const library = dirname(dirname(files.find((path) => basename(path) === 'metadata.json')!))
  const links = JSON.parse(await readFile(linksPath, 'utf8'))
  const size = { width: 640, height: 360 }
  const video = { ...size, mimeType: 'video/mp4', codec: 'avc', videoCodecSupported: true }
  const sound = { audioCodec: 'aac', audioCodecSupported: true }
  // Written out by hand in place of what an import would find in the files; they have to agree
  // with the options in makeFootage.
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
      // The second talk gets the id 'talk-1' and the file name 'talk 1.mp4'. Ids stay unique
      // because the four base names differ.
      const [id, fileName, now] = [`${basename(name, extname(name))}-${at}`, nameOfCopy(name, at), Date.now()]
      const folder = join(library, id)
      await mkdir(folder)
      await copyFile(join(home, name), join(folder, fileName))
      const about = { id, fileName, fileSize, storageType: 'workspace', bitrate: 0, tags: [] }
      const medium = { ...about, ...facts[name], createdAt: now, updatedAt: now }
      await writeFile(join(folder, 'metadata.json'), JSON.stringify(medium))
      // Only the talks get a transcript, which the script later reads, captions and searches.
      if (name === TALK) await rememberSpeech(folder, id)
      links.mediaIds.push({ id, addedAt: now })
    }
  }
  // Written once at the end, when every linked medium has its folder and metadata.
  await writeFile(linksPath, JSON.stringify(links))
}

/**
 * Copy 0 keeps the plain name and later ones get a number: 'shot.mp4', 'shot 1.mp4', 'shot 2.mp4'.
 * Both the library and the lookup by file name use this, so they must not differ.
 */
function nameOfCopy(name: string, at: number): string {
  const extension = extname(name)
  return at === 0 ? name : `${basename(name, extension)} ${at}${extension}`
}

async function rememberSpeech(folder: string, mediaId: string): Promise<void> {
  const words = Array.from({ length: Math.floor(TALK_SECONDS / WORD_SECONDS) }, (_, at) => ({
    text: WORDS[at % WORDS.length]!,
    start: (at + 0.05) * WORD_SECONDS,
    end: (at + 0.95) * WORD_SECONDS,
  }))
  await keepTranscript(folder, mediaId, words)
}

/**
 * Writes to the home folder of the tests. The promise rejects when ffmpeg exits with an error,
 * which stops the test before it uses a broken file.
 */
function encode(name: string, options: string[]): Promise<unknown> {
  return run(ffmpeg.path, ['-v', 'error', ...options, join(home, name)])
}
