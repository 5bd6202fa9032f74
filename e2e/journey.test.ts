import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import ffprobe from '@ffprobe-installer/ffprobe'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startProject, studioOfTests } from './studio'

const run = promisify(execFile)
const PATIENCE = { timeout: 30_000 }
const PIXELS_PER_SECOND = 100

const studio = studioOfTests()
let folder: string

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'journey-'))
  await Promise.all([
    makeFilm('harbour.mp4', 'testsrc2', 4),
    makeFilm('market.mp4', 'smptehdbars', 3),
    encode('song.mp3', ['-f', 'lavfi', '-i', 'sine=f=330:d=6']),
  ])
}, 60_000)

afterAll(() => rm(folder, { recursive: true, force: true }))

test('a film is cut from footage, comes back after a reload, and is exported', {
  timeout: 400_000,
}, async () => {
  const { page, messages } = await openNewProject()
  const library = page.getByRole('listbox', { name: 'Assets' })
  await library.waitFor({ state: 'attached' })
  const panel = await middleOf(page.getByRole('region', { name: 'Assets' }).first())
  await dropFiles(page, panel, ['harbour.mp4', 'market.mp4', 'song.mp3'])
  await library.getByRole('option').nth(2).waitFor()
  const time = await readScale(page)
  await drag(page, library.getByRole('option', { name: 'harbour.mp4' }), {
    x: time(0) + 5,
    y: time.laneY + 40,
  })
  await shows(page, ['harbour.mp4 0–4', 'harbour.mp4 0–4'])

  // The keys mean the timeline at once, though the card was the last thing pressed.
  await page.keyboard.press('Shift+ArrowRight')
  await expect.poll(() => positionOf(page)).toBe('00:00:01:00')
  await page.keyboard.press('Control+k')
  await shows(page, ['harbour.mp4 0–1', 'harbour.mp4 1–4', 'harbour.mp4 0–1', 'harbour.mp4 1–4'])

  const harbour = page.locator('[data-timeline-item]', { hasText: 'harbour.mp4' }).nth(1)
  await drag(page, { x: time(4) - 8, y: time.laneY }, { x: time(3), y: time.laneY })
  await drag(page, library.getByRole('option', { name: 'market.mp4' }), { x: time(5), y: time.laneY })
  await page.locator('[data-timeline-item]', { hasText: 'market.mp4' }).first().waitFor()
  await drag(page, { x: time(6), y: time.laneY }, { x: time(4) + 4, y: time.laneY })
  const picture = ['harbour.mp4 0–1', 'harbour.mp4 1–3', 'market.mp4 3–6']
  await shows(page, [...picture, ...picture])

  await harbour.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Crossfade with next clip' }).click()
  await page.locator('[data-transition-id]').waitFor()
  await drag(page, library.getByRole('option', { name: 'song.mp3' }), { x: time(0) + 5, y: time.laneY + 150 })
  await shows(page, [...picture, ...picture, 'song.mp3 0–6'])

  await page.keyboard.press('Home')
  await page.getByRole('button', { name: 'Inspector' }).click()
  const frame = (await page.locator('.quobrix-viewer-picture').boundingBox())!
  const middle = { x: frame.x + frame.width / 2, y: frame.y + frame.height / 2 }
  await page.mouse.click(middle.x, middle.y)
  await drag(page, middle, { x: middle.x + 60, y: middle.y + 40 })
  const x = page.getByRole('spinbutton', { name: 'Position X' })
  await expect.poll(async () => Number(await x.inputValue()), PATIENCE).toBeGreaterThan(100)
  const corner = { x: frame.x + 60, y: frame.y + 40 }
  const moved = await x.inputValue()
  await drag(page, corner, { x: corner.x + 96, y: corner.y + 54 })
  await expect.poll(() => x.inputValue(), PATIENCE).not.toBe(moved)
  const scaled = await x.inputValue()
  await page.keyboard.press('Control+z')
  await expect.poll(() => x.inputValue(), PATIENCE).toBe(moved)
  await page.keyboard.press('Control+Shift+z')
  await expect.poll(() => x.inputValue(), PATIENCE).toBe(scaled)

  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  await page.getByRole('textbox', { name: 'Text' }).fill('Harbour at dawn')
  await page.mouse.click(time(2), time.rulerY)
  await expect.poll(() => positionOf(page), PATIENCE).toBe('00:00:02:00')
  await page.keyboard.press('Space')
  await expect.poll(() => positionOf(page), PATIENCE).not.toBe('00:00:02:00')
  await page.keyboard.press('k')

  const before = await clipsOnTimeline(page)
  await page.getByText('Saved', { exact: true }).waitFor()
  await page.reload()
  await page.getByTestId('editor-loading-veil').waitFor({ state: 'detached' })
  await page.locator('[data-timeline-item]').first().waitFor()
  await expect.poll(() => clipsOnTimeline(page), PATIENCE).toEqual(before)
  expect(await page.locator('[data-transition-id]').count()).toBe(1)

  const film = await exportFilm(page)
  expect(film.streams.map(({ codec_type }) => codec_type).sort()).toEqual(['audio', 'video'])
  expect(Number(film.format.duration)).toBeCloseTo(6, 0)
  expect(messages.filter((message) => /error|failed/i.test(message))).toEqual([])
})

test('footage dropped on the timeline is cut down by keys alone', async () => {
  const { page } = await openNewProject()
  const time = await readScale(page)
  await dropFiles(page, { x: time(0) + 2, y: time.laneY }, ['harbour.mp4', 'market.mp4'])
  const twice = (...clips: string[]) => shows(page, [...clips, ...clips])
  await twice('harbour.mp4 0–4', 'market.mp4 4–7')

  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('Control+k')
  await page.keyboard.press('Control+Delete')
  await twice('harbour.mp4 0–3', 'market.mp4 3–6')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Control+Delete')
  await twice('harbour.mp4 0–3')

  await page.keyboard.press('Home')
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('Shift+F')
  await shows(page, [
    'harbour.mp4 0–1',
    'freeze-frame-harbour.mp4-2.000s.png 1–3',
    'harbour.mp4 3–5',
    'harbour.mp4 0–3',
  ])
  await page.keyboard.press('Control+z')
  await twice('harbour.mp4 0–3')
})

async function openNewProject() {
  const opened = await studio.open()
  const { page } = opened
  page.setDefaultTimeout(PATIENCE.timeout)
  await startProject(page, 'Harbour')
  await page.locator('[data-timeline-ruler]').waitFor()
  return opened
}

type Place = { x: number; y: number }

/** As from the person's desktop. */
async function dropFiles(page: Page, { x, y }: Place, names: string[]): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const data = { items: [], files: names.map((name) => join(folder, name)), dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await devtools.send('Input.dispatchDragEvent', { type, x, y, data })
  }
}

async function drag(page: Page, from: Locator | Place, to: Place): Promise<void> {
  const start = 'x' in from ? from : await middleOf(from)
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  await page.mouse.move((start.x + to.x) / 2, (start.y + to.y) / 2, { steps: 4 })
  await page.mouse.move(to.x, to.y, { steps: 4 })
  await page.mouse.up()
}

async function middleOf(target: Locator): Promise<Place> {
  const { x, y, width, height } = (await target.boundingBox())!
  return { x: x + width / 2, y: y + height / 2 }
}

/** Where times lie on the screen, at the scale that a new project begins with. */
async function readScale(page: Page) {
  const ruler = (await page.locator('[data-timeline-ruler]').boundingBox())!
  const rulerY = ruler.y + ruler.height / 2
  return Object.assign((seconds: number) => ruler.x + seconds * PIXELS_PER_SECOND, {
    rulerY,
    /** Of the first lane. */
    laneY: ruler.y + ruler.height + 32,
  })
}

/** Of the playhead, as a time code. */
function positionOf(page: Page): Promise<string | null> {
  return page.getByLabel('Position', { exact: true }).textContent()
}

/** As a person reads them: name, start and end in seconds. */
function clipsOnTimeline(page: Page): Promise<string[]> {
  return page.evaluate((scale) => {
    const origin = document.querySelector('[data-timeline-ruler]')!.getBoundingClientRect().x
    return Array.from(document.querySelectorAll('[data-timeline-item]'), (clip) => {
      const { left, right } = clip.getBoundingClientRect()
      const [start, end] = [left, right].map((x) => Math.round(((x - origin) / scale) * 20) / 20)
      return `${clip.textContent} ${start}–${end}`
    })
  }, PIXELS_PER_SECOND)
}

async function shows(page: Page, clips: string[]): Promise<void> {
  await expect.poll(() => clipsOnTimeline(page), PATIENCE).toEqual(clips)
}

interface Probe {
  streams: { codec_type: string }[]
  format: { duration: string }
}

async function exportFilm(page: Page): Promise<Probe> {
  await page.keyboard.press('Control+e')
  const dialog = page.getByRole('dialog', { name: 'Export' })
  await dialog.getByLabel('Size').click()
  await page.getByRole('option', { name: '854 × 480' }).click()
  await dialog.getByLabel('Frame rate').click()
  await page.getByRole('option', { name: '24 fps' }).click()
  await dialog.getByRole('button', { name: 'Export', exact: true }).click()
  await dialog.getByRole('button', { name: 'Keep editing' }).click()
  await page.keyboard.press('Home')
  await expect.poll(() => positionOf(page), PATIENCE).toBe('00:00:00:00')

  const save = page.getByRole('button', { name: 'Save a copy…' })
  await save.waitFor({ timeout: 240_000 })
  const download = page.waitForEvent('download')
  await save.click()
  expect((await download).suggestedFilename()).toBe('Harbour.mp4')
  const film = join(folder, 'film.mp4')
  await (await download).saveAs(film)
  // Decodes every frame, and complains about the first that is broken.
  const { stderr } = await run(ffmpeg.path, ['-v', 'error', '-i', film, '-f', 'null', '-'])
  expect(stderr).toBe('')
  const { stdout } = await run(ffprobe.path, [
    ...['-v', 'error', '-of', 'json'],
    ...['-show_entries', 'stream=codec_type:format=duration', film],
  ])
  return JSON.parse(stdout)
}

function makeFilm(name: string, pattern: string, seconds: number): Promise<unknown> {
  const picture = ['-f', 'lavfi', '-i', `${pattern}=s=320x180:r=30:d=${seconds}`]
  const sound = ['-f', 'lavfi', '-i', `sine=f=440:d=${seconds}`, '-c:a', 'aac']
  return encode(name, [...picture, ...sound, '-c:v', 'libx264', '-pix_fmt', 'yuv420p'])
}

function encode(name: string, options: string[]): Promise<unknown> {
  return run(ffmpeg.path, ['-v', 'error', '-y', ...options, join(folder, name)])
}
