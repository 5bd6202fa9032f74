/*
 * Puts animated titles over the documentary and measures how the Motion panel and the keyframe
 * editor cope with selecting, moving and changing their keys at once. `animateTitles` makes the
 * film before any step runs; the steps then share one page, and each bulk edit takes the selection
 * left by an earlier step. The undos bring the keys back for the next edit.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { FILM_SOURCES, makeDocumentary, makeTrack } from './documentary'
import { type StoredProject, startStoredProject } from './stored-project'

const TITLES = 500
/** In each of three rows. */
const LONG_KEYS = 12_000

/** The film of `documentary.bench.ts` with animated titles. Aim: the same. */
const { page, measure, openProject } = await startStoredProject({
  name: 'Documentary',
  film: FILM_SOURCES,
  project: animateTitles,
})

const motion = page.locator('[data-motion-panel]')
const editor = page.locator('.quobrix-keyframe-editor')

measure('open', async () => {
  await openProject()
  await delay(10_000)
})
measure('open Motion', () => page.keyboard.press('Shift+3'))
measure('select its keys', async () => {
  const { x, y, width, height } = (await motion.boundingBox())!
  // Starts near the lower right corner and ends 50 px below the top whatever the height: in a
  // panel 400 px high it goes from 370 up by 320.
  await drag(x + width - 30, y + height - 30, -900, 80 - height)
})
// Takes hold of a key that is already selected, so it finds nothing unless the marquee before it
// caught some.
measure('drag them', () => dragKey('.quobrix-motion-layer .quobrix-key[data-selected]', 10))
measure('undo', () => page.keyboard.press('Control+z'))
measure('delete them', () => page.keyboard.press('Delete'))
measure('undo', () => page.keyboard.press('Control+z'))
measure('back to Edit', () => page.keyboard.press('Shift+1'))
measure('open the keyframe editor', async () => {
  // The lane carries the id of its track, `long`, whose one title spans the film, so a click
  // anywhere along it meets that title. Its keys are the ones the editor then shows.
  await page.locator('.quobrix-track-lane[data-track-id=long]').click({ position: { x: 400, y: 36 } })
  await page.getByRole('button', { name: 'Show the keyframe editor' }).click()
})
// The sheet must come first: it has no opening step and counts on being in view, while the graph
// is opened by its button.
for (const mode of ['Sheet', 'Graph']) {
  if (mode === 'Graph')
    measure('open the graph', () => page.getByRole('button', { name: mode }).first().click())
  measure(`${mode}: select all keys`, async () => {
    await editor.locator('.quobrix-key').nth(20).click()
    await page.keyboard.press('Control+a')
  })
  measure(`${mode}: drag them`, () => dragKey('.quobrix-keyframe-editor .quobrix-key >> nth=20', 40))
  measure(`${mode}: undo`, () => page.keyboard.press('Control+z'))
  measure(`${mode}: zoom`, async () => {
    await editor.locator('.quobrix-keyframe-body').hover()
    await page.keyboard.down('Control')
    // Five turns one way and five back, so the wheel movement adds up to nothing.
    for (let step = 0; step < 10; step++) await page.mouse.wheel(0, step < 5 ? -120 : 120)
    await page.keyboard.up('Control')
  })
}
// Works on the keys selected in the last round of the loop.
measure('ease all keys', () => page.keyboard.press('F9'))
measure('undo', () => page.keyboard.press('Control+z'))
measure('cut all keys', () => page.keyboard.press('Control+x'))
measure('paste them', () => page.keyboard.press('Control+v'))
measure('undo', () => page.keyboard.press('Control+z'))

async function dragKey(selector: string, byPx: number): Promise<void> {
  const { x, y, width, height } = (await page.locator(selector).first().boundingBox())!
  // Presses the centre of the key, as the target is only a few pixels wide, and moves level, which
  // changes its time and not its row.
  await drag(x + width / 2, y + height / 2, byPx, 0)
}

async function drag(x: number, y: number, byX: number, byY: number): Promise<void> {
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + byX, y + byY, { steps: 20 })
  await page.mouse.up()
}

/** A layer over the whole film with thousands of keys, and hundreds of titles with a few. */
function animateTitles(fileSize: number): StoredProject {
  const film = makeDocumentary(fileSize)
  const timeline = film.project.timeline!
  // The transcript runs to the last frame, so this is 216,000.
  const end = Math.max(...timeline.items.map(({ from, durationInFrames }) => from + durationInFrames))
  // Each of the 500 titles gets a slot of 432 frames and fills 427 of them, which keeps neighbours
  // on the track five frames apart.
  const length = Math.floor(end / TITLES)
  const titles = Array.from({ length: TITLES }, (_, at) =>
    makeTitle(`title-${at}`, 'titles', at * length, length - 5),
  )
  return {
    ...film,
    project: {
      timeline: {
        ...timeline,
        tracks: [makeTrack('long', 'video', -2), makeTrack('titles', 'video', -1), ...timeline.tracks],
        items: [makeTitle('long', 'long', 0, end), ...titles, ...timeline.items],
        keyframes: [
          makeKeys('long', LONG_KEYS, end),
          ...titles.map(({ id }) => makeKeys(id, 10, length - 5)),
        ],
      },
    },
  }
}

function makeTitle(id: string, trackId: string, from: number, durationInFrames: number): TimelineItem {
  const transform = { x: 0, y: 0, width: 400, height: 80, rotation: 0, opacity: 1 }
  return { id, type: 'text', trackId, from, durationInFrames, label: id, text: id, transform } as TimelineItem
}

function makeKeys(itemId: string, count: number, frames: number): ItemKeyframes {
  // Spreads the keys evenly from frame 0, the last one short of the end. 12,000 keys over 216,000
  // frames lie 18 apart; ten over 427 fall on 0, 42, 85 and so on. With more keys than frames,
  // rounding down would put several on one frame.
  const keys = Array.from({ length: count }, (_, at) => ({
    frame: Math.floor((at * frames) / count),
    easing: 'linear' as const,
  }))
  // Position and opacity use the same frames, so the letter in the id is what tells their keys
  // apart. The values run in cycles, which makes neighbouring keys differ.
  const position = keys.map((key, at) => ({
    ...key,
    id: `${itemId}-p${at}`,
    value: { x: at % 200, y: at % 90 },
  }))
  const opacity = keys.map((key, at) => ({ ...key, id: `${itemId}-o${at}`, value: (at % 10) / 10 }))
  return {
    itemId,
    animationVersion: 2,
    properties: [{ property: 'opacity', keyframes: opacity }],
    vectorProperties: [{ property: 'position', keyframes: position }],
  }
}
