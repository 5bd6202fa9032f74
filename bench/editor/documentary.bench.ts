/*
 * Takes one browser page through a long editing session on a stored film, handing each step under
 * its label to `measure`. The steps build on one another: a selection, an open menu, a zoom or a
 * panel left by one is what the next works on. That is why most edits are followed by an undo, and
 * why moving or dropping a step can break those after it. Where the mouse has to press is read
 * from the page during the step, often as an offset from the timeline ruler, and the helpers at
 * the end turn it into mouse and wheel input.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { FILM_SOURCES, makeDocumentary } from './documentary'
import { startStoredProject } from './stored-project'

/**
 * A film of two hours in the built studio. Aim: it opens in under 3 s, and nothing that people do all day holds the
 * page for over 50 ms of processor time.
 */
const { page, measure, rows, openProject } = await startStoredProject({
  name: 'Documentary',
  film: FILM_SOURCES,
  project: makeDocumentary,
})

/**
 * Locators are looked up anew at each use, so `clips.nth(3)` is the fourth clip in the page at
 * that moment, even after an edit has redrawn the timeline.
 */
const clips = page.locator('[data-timeline-item]')
const media = page.locator('[data-media-id]')
const ruler = page.locator('[data-timeline-ruler]')
/**
 * The exact name keeps out buttons whose longer names merely contain the word, and `first()` is
 * needed because Playwright refuses to click when several elements match.
 */
const panel = (name: string) => page.getByRole('button', { name, exact: true }).first()

measure('open', async () => {
  const startedAt = performance.now()
  await openProject()
  const clipsAt = performance.now()
  // Polls until the middle pixel of the preview has an alpha above 0. A canvas not yet drawn on is
  // transparent and a missing one gives `undefined`, so both keep it waiting, while an opaque
  // black picture ends the wait.
  await page.waitForFunction(() => {
    const screen = document.querySelector<HTMLCanvasElement>('canvas[data-preview-screen]')
    return screen?.getContext('2d')?.getImageData(screen.width / 2, screen.height / 2, 1, 1).data[3]
  })
  // Both times count from `startedAt`, so the second includes the first: clips at 1200 ms and a
  // picture 700 ms later give 1200 and 1900.
  const times = [clipsAt, performance.now()].map((time) => `${Math.round(time - startedAt)} ms`)
  rows.push(`open: clips after ${times[0]}, picture after ${times[1]}`)
  // Work that goes on after the first picture falls into these ten seconds and not into the next
  // step. The two times in the row are taken before the wait.
  await delay(10_000)
})
measure('select a clip', () => clips.nth(3).click())
measure('select all', () => page.keyboard.press('Control+a'))
measure('select none', () => page.keyboard.press('Escape'))
measure('drag a clip', () => drag(0.5, 60))
measure('undo', () => page.keyboard.press('Control+z'))
// At 0.99 of the width the press lands just inside the right edge, at 198 px on a clip 200 px
// wide, so the drag takes hold of the end and not of the whole clip.
measure('trim a clip', () => drag(0.99, -30))
measure('undo the trim', () => page.keyboard.press('Control+z'))
measure('zoom', () => turnWheel(0, 120, 'Control'))
measure('scroll', () => turnWheel(400, 0))
// One press and 20 moves of 30 px each, 8 px below the top of the ruler.
measure('scrub', async () => {
  const { x, y } = (await ruler.boundingBox())!
  await page.mouse.move(x + 100, y + 8)
  await page.mouse.down()
  await page.mouse.move(x + 700, y + 8, { steps: 20 })
  await page.mouse.up()
})
measure('split', () => page.keyboard.press('Control+k'))
measure('undo the split', () => page.keyboard.press('Control+z'))
// `fill` sets the whole text at once, so this is one search and not one for each letter. The next
// step has to lift it again, because the drop of all assets further down counts on the full list.
measure('search the assets', () => page.getByRole('searchbox').first().fill('shot 12'))
measure('show all assets again', () => page.getByRole('searchbox').first().fill(''))
for (const name of ['Captions', 'Text', 'Assets']) {
  measure(`open ${name}`, () => panel(name).click({ timeout: 5000 }))
}
// The click on the ruler comes first so that Control+A is meant for the timeline and not for the
// panel the loop opened last.
measure('select all with every panel visited', async () => {
  await ruler.click()
  await page.keyboard.press('Control+a')
})

// Works on the selection the step before made; the selector takes the first library entry whose
// key starts with `look:`.
measure('a look on all', async () => {
  await panel('Effects').click()
  await page.locator('[data-library-entry^="look:"]').first().click()
})
measure('undo the look', () => page.keyboard.press('Control+z'))
measure('clip menu with all selected', () => clips.nth(3).click({ button: 'right' }))
// Needs the menu that the step before left open, just as `stop that` needs the Cancel button which
// appears after this click.
measure('look for filler words in all', () =>
  page.getByRole('menuitem', { name: 'Remove filler words…' }).click(),
)
measure('stop that', () => page.getByRole('button', { name: 'Cancel' }).click())
measure('make a compound clip of all', async () => {
  await clips.nth(3).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Create compound clip' }).click()
})
measure('undo the compound clip', () => page.keyboard.press('Control+z'))
measure('select none again', () => page.keyboard.press('Escape'))
measure('delete and close the gap', async () => {
  await clips.nth(3).click()
  await page.keyboard.press('Control+Delete')
})
measure('undo the deletion', () => page.keyboard.press('Control+z'))
measure('clip menu', () => clips.nth(3).click({ button: 'right' }))
measure('close the menu', () => page.keyboard.press('Escape'))
measure('copy and paste', async () => {
  await page.keyboard.press('Control+c')
  await page.keyboard.press('Control+v')
})
measure('undo the paste', () => page.keyboard.press('Control+z'))

measure('fit the timeline', () => page.keyboard.press('Shift+Z'))
// Takes the thumb at its centre and lets go 90 px right of its left edge, so a thumb 16 px wide
// travels 82 px.
measure('zoom in with the slider', async () => {
  const { x, y, width, height } = (await page.locator('.quobrix-timeline-zoom [role=slider]').boundingBox())!
  await dragMouse([x + width / 2, y + height / 2], [x + 90, y + height / 2])
})
measure('fit it once more', () => page.keyboard.press('Shift+Z'))
measure('zoom step', () => page.keyboard.press('='))
measure('fit the timeline again', () => page.keyboard.press('Shift+Z'))
// Pulls from the lower right to the middle of the ruler's width. Only with the whole film fitted
// into view, as the step before leaves it, does this cover about half of it; the deletion that
// follows works on what is caught here.
measure('drag a marquee', async () => {
  const { x, y, width } = (await ruler.boundingBox())!
  await page.mouse.move(x + width - 5, y + 150)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + 60, { steps: 20 })
  await page.mouse.up()
})
measure('select half, delete and close the gaps', () => page.keyboard.press('Control+Delete'))
measure('undo', () => page.keyboard.press('Control+z'))
measure('select all, fitted', () => page.keyboard.press('Control+a'))
// `makeDocumentary` starts a clip at frame 0 of each picture and sound track, so in the fitted
// timeline a press 1 px from the left edge can meet one. All clips must still be selected from the
// step before.
measure('drag all to another track', async () => {
  const { x, y } = (await ruler.boundingBox())!
  await dragMouse([x + 1, y + 150], [x + 60, y + 100])
})
measure('undo', () => page.keyboard.press('Control+z'))
measure('open the keyframe editor', () =>
  page.getByRole('button', { name: 'Show the keyframe editor' }).first().click(),
)
measure('close it', () => page.getByRole('button', { name: 'Hide the keyframe editor' }).first().click())
measure('duplicate all', () => page.keyboard.press('Control+d'))
measure('undo', () => page.keyboard.press('Control+z'))
measure('cut all', () => page.keyboard.press('Control+x'))
measure('undo', () => page.keyboard.press('Control+z'))
measure('select none, fitted', () => page.keyboard.press('Escape'))
// Pulls the third handle down by 39 px. No undo follows, so later steps run with the changed
// height.
measure('change the height of a track', async () => {
  const { x, y, width } = (await page.locator('.quobrix-track-resize').nth(2).boundingBox())!
  await page.mouse.move(x + width / 2, y + 1)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + 40, { steps: 20 })
  await page.mouse.up()
})
measure('hide the side panel', () => page.keyboard.press('Control+b'))
measure('show the side panel', () => page.keyboard.press('Control+b'))
measure('open Color', () => page.keyboard.press('Shift+2'))
measure('pick a clip in Color', () => page.locator('.quobrix-clip-tile').nth(4).click())
// The wheel acts on whatever lies under the mouse, hence the hover before it.
measure('scroll the clips of Color', async () => {
  await page.locator('.quobrix-clip-tile').nth(4).hover()
  for (let step = 0; step < 10; step++) await page.mouse.wheel(400, 0)
})
measure('open Motion', () => page.keyboard.press('Shift+3'))
measure('select all layers', () => page.keyboard.press('Control+a'))
measure('scroll the layers', async () => {
  await page.getByTestId('motion-layer-scroll-area').hover()
  for (let step = 0; step < 10; step++) await page.mouse.wheel(0, 4000)
})
measure('select no layer', () => page.keyboard.press('Escape'))
measure('back to Edit', () => page.keyboard.press('Shift+1'))
measure('open the export dialog', () => page.getByRole('button', { name: 'Export', exact: true }).click())
measure('close the export dialog', () => page.keyboard.press('Escape'))
measure('new sequence', () => page.locator('.quobrix-sequence-new').click())
// The steps from here on need the film and not the empty sequence just made.
measure('back to the film', () => page.getByRole('tab', { name: 'Main' }).click())
measure('open Canvas', () => panel('Canvas').click())
measure('clear the caches', async () => {
  await page.getByText('Media upkeep').click()
  await page.getByRole('button', { name: 'Clear caches' }).click()
  await page.locator('.quobrix-upkeep-outcome').waitFor({ timeout: 120_000 })
})
measure('open Layers', () => panel('Layers').click())
measure('open Inspector', () => panel('Inspector').click())
measure('inspect all', async () => {
  await ruler.click()
  await page.keyboard.press('Control+a')
})
measure('change the volume of all', () =>
  page.getByRole('slider', { name: 'Volume', exact: true }).first().press('ArrowLeft'),
)
measure('undo the volume', () => page.keyboard.press('Control+z'))
measure('drop all assets on the timeline', async () => {
  await panel('Assets').click()
  await media.first().click()
  await page.keyboard.press('Control+a')
  const { x, y } = (await media.first().boundingBox())!
  const ruled = (await ruler.boundingBox())!
  await dragMouse([x + 40, y + 30], [ruled.x + 500, ruled.y + 150])
  // One clip for each medium: the number in this text is `MEDIA` in `documentary.ts`, and the two
  // must change together.
  await page.getByText('1500 clips selected').waitFor()
})
measure('undo the drop', () => page.keyboard.press('Control+z'))
measure('replace a medium', async () => {
  await media.first().click({ button: 'right' })
  await page.getByText('Replace in the film').click()
})
// Escape goes first because the step before ends on a click and closes nothing itself. This step
// ends with the click too and doesn't wait for the proxies.
measure('make proxies of all media', async () => {
  await page.keyboard.press('Escape')
  await media.first().click()
  await page.keyboard.press('Control+a')
  await media.first().click({ button: 'right' })
  await page.getByText('Make proxy').click()
})

/** Presses the first clip in view at a share of its width. */
async function drag(share: number, byPx: number): Promise<void> {
  // A share of 0.5 presses the middle and one near 1 the right end. `boundingBox` gives null for
  // an element that isn't visible, and the step then fails here.
  const { x, y, width, height } = (await clips.nth(3).boundingBox())!
  const [fromX, fromY] = [x + width * share, y + height / 2]
  await dragMouse([fromX, fromY], [fromX + byPx, fromY])
}

/**
 * The 20 steps make the page handle a run of mouse moves, as with a hand, where a single jump
 * would cost it just one.
 */
async function dragMouse(from: [x: number, y: number], to: [x: number, y: number]): Promise<void> {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 20 })
  await page.mouse.up()
}

/**
 * Turns ten times at the middle of the ruler's width, 100 px below its top. `deltaY` changes sign
 * halfway, so a zoom of five turns in is followed by five out, while `deltaX` adds up: 400 moves
 * 4000 px in all. The key is held during all ten turns.
 */
async function turnWheel(deltaX: number, deltaY: number, key?: string): Promise<void> {
  const { x, y, width } = (await ruler.boundingBox())!
  await page.mouse.move(x + width / 2, y + 100)
  if (key) await page.keyboard.down(key)
  for (let step = 0; step < 10; step++) await page.mouse.wheel(deltaX, step < 5 ? deltaY : -deltaY)
  if (key) await page.keyboard.up(key)
}
