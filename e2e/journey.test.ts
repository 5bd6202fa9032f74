/*
 * Plays whole editing sessions in a real browser, with mouse and keys, from dropped footage to an
 * exported film. `beforeAll` makes the footage with ffmpeg, each test opens a project of its own,
 * and the timeline is checked by where its clips lie on the screen. `exportFilm` leaves `film.mp4`
 * in the shared folder, where `loudnessOfMusic` measures it afterwards. Clip positions are read at
 * a fixed scale, so tests that compare them must not zoom before they do.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import ffprobe from '@ffprobe-installer/ffprobe'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  addEffect,
  addMask,
  addText,
  dropFiles,
  middleOf,
  type Place,
  showsTime,
  startProject,
  studioOfTests,
} from './studio'

const run = promisify(execFile)
/**
 * The scale of a new project. Both `readScale` and `clipsOnTimeline` count with it, so a different
 * opening zoom would move every drop and every reading.
 */
const PIXELS_PER_SECOND = 100

const studio = studioOfTests()
let folder: string

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'journey-'))
  // These do not depend on each other and are encoded side by side. The sounds differ in pitch,
  // 330 for music, 150 for the voice and 440 in the films, so that `loudnessOfMusic` can later
  // tell them apart.
  await Promise.all([
    makeFilm('harbour.mp4', 'testsrc2', 4),
    makeFilm('market.mp4', 'smptehdbars', 3),
    encode('song.mp3', ['-f', 'lavfi', '-i', 'sine=f=330:d=6']),
    makeFilm('boats.mp4', 'testsrc2', 40),
    makeFilm('streets.mp4', 'smptehdbars', 40),
    encode('theme.mp3', ['-f', 'lavfi', '-i', 'sine=f=330:d=60']),
    encode('voice.wav', ['-f', 'lavfi', '-i', 'sine=f=150:d=10']),
  ])
  await writeFile(join(folder, 'lines.srt'), '1\n00:00:01,000 --> 00:00:04,000\nThe boats leave at dawn\n')
  // Has to wait for the two files that it joins. All streams of both inputs are kept and copied,
  // and the captions become a subtitle track inside `boats.mkv`.
  const inputs = ['boats.mp4', 'lines.srt'].flatMap((name) => ['-i', join(folder, name)])
  await encode('boats.mkv', [...inputs, '-map', '0', '-map', '1', '-c', 'copy', '-c:s', 'srt'])
})

afterAll(() => rm(folder, { recursive: true, force: true }))

test('a film is cut from footage, comes back after a reload, and is exported', async () => {
  const { page, messages } = await openNewProject()
  const library = page.getByRole('listbox', { name: 'Assets' })
  // Asks only that the list is in the page, not that it can be seen, since it has no cards yet.
  await library.waitFor({ state: 'attached' })
  const panel = await middleOf(page.getByRole('region', { name: 'Assets' }).first())
  await dropFiles(page, panel, inFolder('harbour.mp4', 'market.mp4', 'song.mp3'))
  // The third card stands for all three files having been taken in.
  await library.getByRole('option').nth(2).waitFor()
  await page.getByRole('button', { name: 'Match project' }).click()
  const time = await readScale(page)
  await drag(page, library.getByRole('option', { name: 'harbour.mp4' }), {
    x: time(0) + 5,
    y: time.laneY + 40,
  })
  // A film shows up twice, once for its picture and once for its sound, so each edit has to appear
  // in both halves.
  await shows(page, ['harbour.mp4 0–4', 'harbour.mp4 0–4'])

  // The keys mean the timeline at once, though the card was the last thing pressed.
  await page.keyboard.press('Shift+ArrowRight')
  await expect.poll(() => positionOf(page)).toBe('00:00:01:00')
  await page.keyboard.press('Control+k')
  await shows(page, ['harbour.mp4 0–1', 'harbour.mp4 1–4', 'harbour.mp4 0–1', 'harbour.mp4 1–4'])

  const harbour = page.locator('[data-timeline-item]', { hasText: 'harbour.mp4' }).nth(1)
  // Takes the right edge of the second piece, 8 px inside its end, and pulls it from 4 s back to 3
  // s. The sound must be trimmed along with it.
  await drag(page, { x: time(4) - 8, y: time.laneY }, { x: time(3), y: time.laneY })
  await drag(page, library.getByRole('option', { name: 'market.mp4' }), { x: time(5), y: time.laneY })
  await page.locator('[data-timeline-item]', { hasText: 'market.mp4' }).first().waitFor()
  // The grip is inside the clip and the way is 196 px to the left. A clip that began at 5 s would
  // stop at 3.04 s, which reads as 3.05. The expected 3 therefore needs it to snap to the end of
  // its neighbour.
  await drag(page, { x: time(6), y: time.laneY }, { x: time(4) + 4, y: time.laneY })
  const picture = ['harbour.mp4 0–1', 'harbour.mp4 1–3', 'market.mp4 3–6']
  await shows(page, [...picture, ...picture])

  await harbour.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Crossfade with next clip' }).click()
  await page.locator('[data-transition-id]').waitFor()
  // Dropped far below the first lane. A song has no picture, so it adds one entry and not two.
  await drag(page, library.getByRole('option', { name: 'song.mp3' }), { x: time(0) + 5, y: time.laneY + 150 })
  await shows(page, [...picture, ...picture, 'song.mp3 0–6'])

  await page.keyboard.press('Home')
  await page.getByRole('button', { name: 'Inspector' }).click()
  const frame = (await page.locator('.quobrix-viewer-picture').boundingBox())!
  // Worked out once from the frame of the viewer, before the clip is moved within it.
  const middle = { x: frame.x + frame.width / 2, y: frame.y + frame.height / 2 }
  await page.mouse.click(middle.x, middle.y)
  await drag(page, middle, { x: middle.x + 60, y: middle.y + 40 })
  const x = page.getByRole('spinbutton', { name: 'Position X' })
  // The viewer shows the picture at a size of its own, so 60 px on the screen are not 60 in the
  // project. Only a clear move to the right is asked for.
  await expect.poll(async () => Number(await x.inputValue())).toBeGreaterThan(10)
  // The clip was moved by 60 and 40, and so was its upper left corner. Pulling that corner inwards
  // scales the clip, which changes its position too, and undo and redo can be followed by that one
  // field.
  const corner = { x: frame.x + 60, y: frame.y + 40 }
  const moved = await x.inputValue()
  await drag(page, corner, { x: corner.x + 96, y: corner.y + 54 })
  await expect.poll(() => x.inputValue()).not.toBe(moved)
  const scaled = await x.inputValue()
  await page.keyboard.press('Control+z')
  await expect.poll(() => x.inputValue()).toBe(moved)
  await page.keyboard.press('Control+Shift+z')
  await expect.poll(() => x.inputValue()).toBe(scaled)

  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  await page.getByRole('textbox', { name: 'Text' }).fill('Harbour at dawn')
  await page.mouse.click(time(2), time.rulerY)
  await expect.poll(() => positionOf(page)).toBe('00:00:02:00')
  await page.keyboard.press('Space')
  // The time only has to leave 00:00:02:00, because how far playback gets depends on the machine.
  await expect.poll(() => positionOf(page)).not.toBe('00:00:02:00')
  await page.keyboard.press('k')

  const before = await clipsOnTimeline(page)
  // A reload before the project is saved could lose the last edits, and the comparison after it
  // would fail for the wrong reason.
  await page.getByText('Saved', { exact: true }).waitFor()
  await page.reload()
  await page.getByTestId('editor-loading-veil').waitFor({ state: 'detached' })
  await page.locator('[data-timeline-item]').first().waitFor()
  await expect.poll(() => clipsOnTimeline(page)).toEqual(before)
  expect(await page.locator('[data-transition-id]').count()).toBe(1)

  const film = await exportFilm(page, '320 × 180')
  expect(film.streams.map(({ codec_type }) => codec_type).sort()).toEqual(['audio', 'video'])
  // With 0 digits `toBeCloseTo` allows less than half a second of difference, which leaves room
  // for the padding that audio and frame lengths bring.
  expect(Number(film.format.duration)).toBeCloseTo(6, 0)
  expect(messages.filter((message) => /error|failed/i.test(message))).toEqual([])
})

test('footage dropped on the timeline is cut down by keys alone', async () => {
  const { page } = await openNewProject()
  const time = await readScale(page)
  await dropFiles(page, { x: time(0) + 2, y: time.laneY }, inFolder('harbour.mp4', 'market.mp4'))
  // Picture and sound are expected to have the same clips, so the list is given once and doubled.
  const twice = (...clips: string[]) => shows(page, [...clips, ...clips])
  await twice('harbour.mp4 0–4', 'market.mp4 4–7')

  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('Control+k')
  // Removes the first second and closes the gap in one step: the film of 4 s becomes 3 s long, and
  // the next one moves from 4 to 3.
  await page.keyboard.press('Control+Delete')
  await twice('harbour.mp4 0–3', 'market.mp4 3–6')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Control+Delete')
  await twice('harbour.mp4 0–3')

  await page.keyboard.press('Home')
  await page.keyboard.press('Shift+ArrowRight')
  // The playhead is at 1 s, and the clip has already lost its first second, so the still shows
  // second 2 of the source, as its name says. It lasts two seconds and pushes the rest of the
  // picture from 1–3 to 3–5, while the sound stays whole at 0–3.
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

test('a minute of film gets a J-cut, a voice over lower music, an inset, colour and captions', {
  timeout: 180_000,
}, async () => {
  const { page, panel } = await openNewProject()
  const asset = (name: string) => page.getByRole('option', { name })
  const clip = (name: string, index = 0) => page.locator('[data-timeline-item]', { hasText: name }).nth(index)
  // Always counts from the start, one second for each key press, so it does not matter where the
  // playhead was before.
  const goTo = async (second: number) => {
    await page.keyboard.press('Home')
    for (let at = 0; at < second; at++) await page.keyboard.press('Shift+ArrowRight')
  }
  // The playhead is set first, because the chosen card is placed where it stands.
  const place = async (name: string, second: number) => {
    await goTo(second)
    await asset(name).click()
    await page.keyboard.press('Enter')
    await clip(name).waitFor()
  }
  // Expects the clip to have two entries beforehand, one of picture and one of sound, which the
  // cut turns into four.
  const cut = async (name: string, second: number) => {
    await goTo(second)
    await page.keyboard.press('Control+k')
    // Both halves of picture and sound.
    await clip(name, 3).waitFor()
  }
  const assets = await middleOf(page.getByRole('region', { name: 'Assets' }).first())
  await dropFiles(page, assets, inFolder('boats.mkv', 'streets.mp4', 'theme.mp3', 'voice.wav', 'market.mp4'))
  await page.getByRole('button', { name: 'Match project' }).click()
  await asset('voice.wav').waitFor()

  await place('boats.mkv', 0)
  await page.keyboard.press('Shift+Z')
  await cut('boats.mkv', 30)
  // Entry 1 is the picture after the cut. Its sound is linked to it and goes as well, which leaves
  // the boats from 0 to 30.
  await clip('boats.mkv', 1).click()
  await page.keyboard.press('Delete')
  await place('streets.mp4', 30)
  await cut('streets.mp4', 35)
  // The streets run from 30 to 70 at first. Five seconds are taken out and the gap is closed,
  // hence 65 s. Cutting at 60 and deleting the tail then gives the full minute.
  await page.keyboard.press('Control+Delete')
  await showsTime(page, 'Duration', '00:01:05:00')
  await cut('streets.mp4', 60)
  await clip('streets.mp4', 1).click()
  await page.keyboard.press('Delete')
  await showsTime(page, 'Duration', '00:01:00:00')
  await page.keyboard.press('Shift+Z')

  // The sound of the streets is heard before they are seen.
  const linked = page.getByRole('button', { name: 'Linked selection' })
  // Entry 0 is the picture of the streets, and entry 1 is the sound.
  const sound = (await clip('streets.mp4', 1).boundingBox())!
  // With the link switched off, only the start of the sound moves. It is switched on again
  // afterwards, so that the later steps treat both as one.
  await linked.click()
  const head = { x: sound.x + 1, y: sound.y + sound.height / 2 }
  await drag(page, head, { x: head.x - 50, y: head.y })
  await linked.click()
  const soundStart = async () => (await clip('streets.mp4', 1).boundingBox())!.x
  // Measured in pixels and against the former place, since the zoom was changed and the scale of a
  // new project no longer holds.
  await expect.poll(soundStart).toBeLessThan(sound.x - 20)
  await clip('streets.mp4').click()
  await page.keyboard.press('Shift+D')
  await page.locator('[data-transition-id]').waitFor()

  await place('theme.mp3', 0)
  await place('voice.wav', 10)
  await panel('Inspector').click()
  const lower = page.getByRole('switch', { name: 'Lower other sound under this voice' })
  await lower.click()
  // The field appears only once the switch has taken effect, so waiting for it confirms the click.
  await page.getByRole('spinbutton', { name: 'Lower by' }).waitFor()

  await panel('Assets').click()
  await place('market.mp4', 40)
  await panel('Inspector').click()
  // At 30 percent the market becomes an inset, and the streets remain visible around it.
  await page.getByRole('spinbutton', { name: 'Scale' }).fill('30')
  await page.keyboard.press('Enter')

  await clip('boats.mkv').click()
  await page.keyboard.press('Shift+2')
  await page.getByRole('spinbutton', { name: 'Saturation' }).fill('-100')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Shift+1')

  await panel('Text').click()
  await goTo(5)
  await page.getByRole('button', { name: 'Clean title' }).click()
  await page.keyboard.type('Harbour at dawn')
  await page.keyboard.press('Escape')
  await clip('Harbour at dawn').waitFor()

  await panel('Assets').click()
  await asset('boats.mkv').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'subtitles' }).click()
  // The button counts what the track holds; `lines.srt` has a single caption.
  await page.getByRole('dialog').getByRole('button', { name: '1 caption' }).click()

  const film = await exportFilm(page, '320 × 180')
  expect(Number(film.format.duration)).toBeCloseTo(60, 0)
  // The voice lies from 10 to 20 s, so the music is free at 5 to 8 s and lowered at 12 to 15 s. In
  // decibels the difference of the two is the amount by which it was lowered.
  expect((await loudnessOfMusic(5)) - (await loudnessOfMusic(12))).toBeGreaterThan(9)
})

test('a motion piece of keyed shapes, a drawn path, moving letters and a solid before a camera is exported', {
  timeout: 180_000,
}, async () => {
  const { page, panel } = await openNewProject()
  const side = page.getByTestId('editor-side-panel-slot')
  await panel('Shapes').click()
  await side.getByRole('button', { name: 'Star' }).click()
  await panel('Inspector').click()
  await side.getByRole('button', { name: 'Add keyframe: Rotation' }).click()
  await page.keyboard.press('Shift+ArrowRight')
  await side.getByRole('spinbutton', { name: 'Rotation' }).fill('90')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Home')
  // Back at the first keyframe the value must be 0° again. If 90 had been set for the whole clip,
  // it would still stand here.
  await expect.poll(() => side.getByRole('spinbutton', { name: 'Rotation' }).inputValue()).toBe('0°')

  await panel('Shapes').click()
  await side.getByRole('button', { name: 'Draw a shape' }).click()
  const { x, y } = await middleOf(page.locator('.quobrix-viewer-picture'))
  // Offsets from the middle of the picture. The fourth click is on the first point again and
  // closes the triangle.
  for (const [right, down] of [
    [-80, 60],
    [0, -70],
    [80, 60],
    [-80, 60],
  ] as const) {
    await page.mouse.click(x + right, y + down)
  }
  await expect.poll(() => page.getByRole('gridcell').count()).toBe(2)
  await panel('Inspector').click()
  await addMask(page, 'Rectangle')
  await addEffect(page, 'Blur', 'Gaussian Blur')
  await side.getByRole('button', { name: 'Add keyframe: Gaussian Blur: Radius' }).click()
  await page.keyboard.press('Shift+ArrowRight')
  await side.getByRole('spinbutton', { name: 'Radius' }).fill('30')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Home')
  // The radius at the start is not compared with a fixed number, only with the 30 of the second
  // keyframe.
  await expect.poll(() => side.getByRole('spinbutton', { name: 'Radius' }).inputValue()).not.toMatch(/^30/)

  await addText(page, 'Tide')
  await side.getByRole('button', { name: 'Add animator' }).click()
  await side.getByRole('textbox', { name: 'Name' }).waitFor()
  await side.getByRole('combobox', { name: 'Blend' }).click()
  await page.getByRole('option', { name: 'Screen', exact: true }).click()
  // The list has to be gone before Control+a is pressed, so that the key selects the clips and
  // does not go to an open list.
  await page.getByRole('listbox').waitFor({ state: 'detached' })

  await page.keyboard.press('Control+a')
  await page.getByRole('gridcell', { name: 'Tide' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Create compound clip' }).click()
  // Star, drawn shape and text are now one clip. With the torus and the camera there are three
  // again further down.
  await expect.poll(() => page.getByRole('gridcell').count()).toBe(1)

  await panel('Shapes').click()
  await side.getByRole('button', { name: '3D', exact: true }).click()
  await side.getByRole('button', { name: 'Torus' }).click()
  await side.getByRole('button', { name: 'Camera' }).click()
  await expect.poll(() => page.getByRole('gridcell').count()).toBe(3)

  // One of its five seconds.
  await page.keyboard.press('Home')
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('o')
  const film = await exportFilm(page, '854 × 480')
  expect(Number(film.format.duration)).toBeCloseTo(1, 0)
})

test('footage that the browser has locked since yesterday is told at once, and one answer opens it', async () => {
  const { page } = await openNewProject()
  const assets = page.getByRole('listbox', { name: 'Assets' }).getByRole('option')
  const names = ['harbour.mp4', 'market.mp4']
  await dropFiles(
    page,
    await middleOf(page.getByRole('region', { name: 'Assets' }).first()),
    inFolder(...names),
  )
  await assets.nth(1).waitFor()
  await page.getByText('Saved', { exact: true }).waitFor()
  // Playwright runs this in the page at every load from now on, before the scripts of the page
  // itself. The editor therefore never sees the unlocked functions after the reload.
  await page.addInitScript(lockFootage)
  await page.reload()
  const notice = (text: string) => page.locator('[data-sonner-toast]', { hasText: text })
  await notice('2 files need your permission again').waitFor()

  const time = await readScale(page)
  const harbour = assets.filter({ hasText: 'harbour.mp4' })
  const place = () => drag(page, harbour, { x: time(0) + 5, y: time.laneY })
  await place()
  await notice('1 file needs your permission again').waitFor()
  // The first attempt was not granted, so nothing may have been placed.
  expect(await clipsOnTimeline(page)).toEqual([])
  // Takes the place of the person who agrees. The locked page looks this answer up the next time
  // it asks for permission.
  await page.evaluate(() => sessionStorage.setItem('answer', 'granted'))
  // The same drag again, this time with the answer `granted`. One answer must also free the other
  // file, which is why no `No access` may remain.
  await place()
  await shows(page, ['harbour.mp4 0–4', 'harbour.mp4 0–4'])
  await expect.poll(() => page.getByText('No access').count()).toBe(0)
})

test('footage chosen at home is placed although the page is loaded anew as the editor opens', async () => {
  const { page } = await studio.open()
  await page.getByRole('button', { name: 'Transcript' }).click()
  await dropFiles(
    page,
    await middleOf(page.getByText('Drop a video or audio file here')),
    inFolder('market.mp4'),
  )
  await page.getByRole('button', { name: 'Transcribe' }).click()
  await page.waitForURL('**/editor/*')
  // Reloads as soon as the address has changed, so the file chosen at home must reach the editor
  // by a way that survives the loss of the page's memory.
  await page.reload()
  await shows(page, ['market.mp4 0–3', 'market.mp4 0–3'])
})

async function openNewProject() {
  const opened = await studio.open()
  const { page } = opened
  await startProject(page, 'Harbour')
  await page.locator('[data-timeline-ruler]').waitFor()
  const rail = page.getByTestId('editor-panel-rail')
  // `panel` looks only inside the rail, because a button with the same name may exist elsewhere in
  // the page.
  return { ...opened, panel: (name: string) => rail.getByRole('button', { name }) }
}

/** As after a restart of the browser, which asks the person before linked files are read. */
function lockFootage(): void {
  let permission = 'prompt'
  // Kept before it is replaced below, since an unlocked file still has to be read the ordinary
  // way.
  const { getFile } = FileSystemFileHandle.prototype
  // Films alone are locked; handles with other names are read as usual. The permission is held
  // once for the page, so a single grant opens every film.
  const isLocked = ({ name }: FileSystemHandle) => name.endsWith('.mp4') && permission !== 'granted'
  Object.assign(FileSystemHandle.prototype, {
    async queryPermission(this: FileSystemHandle) {
      return isLocked(this) ? permission : 'granted'
    },
    async requestPermission() {
      // Without a stored answer the state stays `prompt`, as if the person had closed the question
      // without agreeing.
      permission = sessionStorage.getItem('answer') ?? 'prompt'
      return permission
    },
  })
  FileSystemFileHandle.prototype.getFile = async function () {
    // The kind of error that browsers raise for a handle without permission, so the editor meets
    // the same failure as in real use.
    if (isLocked(this)) throw new DOMException('Not allowed', 'NotAllowedError')
    return getFile.call(this)
  }
}

async function drag(page: Page, from: Locator | Place, to: Place): Promise<void> {
  // A place has an `x` of its own and a locator has none, which tells the two apart. A locator is
  // turned into its middle.
  const start = 'x' in from ? from : await middleOf(from)
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  // Goes in two legs of four steps each, so that the page gets a series of moves between press and
  // release. A single jump could be taken for a click or miss the targets on the way.
  await page.mouse.move((start.x + to.x) / 2, (start.y + to.y) / 2, { steps: 4 })
  await page.mouse.move(to.x, to.y, { steps: 4 })
  await page.mouse.up()
}

/** Where times lie on the screen, at the scale that a new project begins with. */
async function readScale(page: Page) {
  const ruler = (await page.locator('[data-timeline-ruler]').boundingBox())!
  const rulerY = ruler.y + ruler.height / 2
  // A function that also carries two heights: with the ruler at x = 200, `time(3)` is 500, and
  // `time.laneY` is the height to drop at. The values are taken once, so scrolling or zooming
  // makes them stale.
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
  // The callback runs in the browser and cannot see the constants of this file, so the scale is
  // handed in as an argument.
  return page.evaluate((scale) => {
    const origin = document.querySelector('[data-timeline-ruler]')!.getBoundingClientRect().x
    return Array.from(document.querySelectorAll('[data-timeline-item]'), (clip) => {
      const { left, right } = clip.getBoundingClientRect()
      // Rounded to twentieths of a second, which is 5 px: an edge at 301 px reads as 3, one at 304
      // px as 3.05. Uneven pixels are forgiven, a clip that failed to snap is not.
      const [start, end] = [left, right].map((x) => Math.round(((x - origin) / scale) * 20) / 20)
      return `${clip.textContent} ${start}–${end}`
    })
  }, PIXELS_PER_SECOND)
}

async function shows(page: Page, clips: string[]): Promise<void> {
  // Asks again until the list matches, because the timeline follows an edit with some delay. The
  // order is that of the elements in the page.
  await expect.poll(() => clipsOnTimeline(page)).toEqual(clips)
}

/**
 * The part of ffprobe's JSON that is asked for below. The duration comes as text and has to be
 * turned into a number before it is compared.
 */
interface Probe {
  streams: { codec_type: string }[]
  format: { duration: string }
}

async function exportFilm(page: Page, size: string): Promise<Probe> {
  await page.keyboard.press('Control+e')
  const dialog = page.getByRole('dialog', { name: 'Export' })
  await dialog.getByLabel('Size').click()
  await page.getByRole('option', { name: size }).click()
  await dialog.getByLabel('Frame rate').click()
  await page.getByRole('option', { name: '24 fps' }).click()
  await dialog.getByRole('button', { name: 'Export', exact: true }).click()
  // The export goes on while the dialog is closed. Pressing Home then shows that the editor still
  // obeys the keys meanwhile.
  await dialog.getByRole('button', { name: 'Keep editing' }).click()
  await page.keyboard.press('Home')
  await expect.poll(() => positionOf(page)).toBe('00:00:00:00')

  const save = page.getByRole('button', { name: 'Save a copy…' })
  // A timeout of 0 means no limit in Playwright, since the length of an export depends on the
  // machine. The timeout of the test still ends the wait.
  await save.waitFor({ timeout: 0 })
  // Listening starts before the click, because a download that began earlier than that would be
  // missed.
  const download = page.waitForEvent('download')
  await save.click()
  // The name comes from the project, so this helper works only for projects called `Harbour`.
  expect((await download).suggestedFilename()).toBe('Harbour.mp4')
  // Each export overwrites the one before, so `loudnessOfMusic` always measures the latest film.
  const film = join(folder, 'film.mp4')
  await (await download).saveAs(film)
  // Decodes every frame, and complains about the first that is broken.
  const { stderr } = await run(ffmpeg.path, ['-v', 'error', '-i', film, '-f', 'null', '-'])
  // ffmpeg can report a damaged frame and still end with success, so the silence of its error
  // output is what counts.
  expect(stderr).toBe('')
  const { stdout } = await run(ffprobe.path, [
    ...['-v', 'error', '-of', 'json'],
    ...['-show_entries', 'stream=codec_type:format=duration', film],
  ])
  return JSON.parse(stdout)
}

/** Of the exported film, in dB, over three seconds. */
async function loudnessOfMusic(from: number): Promise<number> {
  // A band 20 Hz wide around 330 lets the music through and holds back the voice at 150 and the
  // films at 440.
  const music = 'bandpass=f=330:width_type=h:w=20,volumedetect'
  const input = ['-ss', String(from), '-t', '3', '-i', join(folder, 'film.mp4')]
  // `volumedetect` writes its result to the error output as plain information, so `-v error`, used
  // elsewhere here, would hide it.
  const { stderr } = await run(ffmpeg.path, [...input, '-vn', '-af', music, '-f', 'null', '-'])
  // If the value is missing, this gives NaN, and a comparison with NaN fails the test.
  return Number(/mean_volume: (\S+) dB/.exec(stderr)?.[1])
}

function makeFilm(name: string, pattern: string, seconds: number): Promise<unknown> {
  // Every film has the same size and 30 fps, so the clips in a test differ only in pattern and
  // length.
  const picture = ['-f', 'lavfi', '-i', `${pattern}=s=320x180:r=30:d=${seconds}`]
  const sound = ['-f', 'lavfi', '-i', `sine=f=440:d=${seconds}`, '-c:a', 'aac']
  return encode(name, [...picture, ...sound, '-c:v', 'libx264', '-pix_fmt', 'yuv420p'])
}

function inFolder(...names: string[]): string[] {
  return names.map((name) => join(folder, name))
}

function encode(name: string, options: string[]): Promise<unknown> {
  // `-y` overwrites without a question, which nobody could answer here. A failed encoding rejects
  // the promise and so stops `beforeAll`.
  return run(ffmpeg.path, ['-v', 'error', '-y', ...options, join(folder, name)])
}
