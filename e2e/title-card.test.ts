/*
 * Builds one project through the studio's own controls and ends with the text of its exported
 * subtitles. A voice and a film with a subtitle track are encoded into a temporary folder before
 * the test, which drops them into the studio later. The steps depend on each other: the saved
 * preset carries the shape's effect to the text, and the layer placed last is the one whose sound
 * is shaped. Most waits are for something visible on the page, since the studio answers an action
 * only after a while.
 */
import { execFile } from 'node:child_process'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  addEffect,
  addMask,
  addText,
  dropFiles,
  middleOf,
  openSection,
  startProject,
  studioOfTests,
} from './studio'

const studio = studioOfTests()
let folder: string
const fileOf = (name: string) => join(folder, name)

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'title-card-'))
  await writeFile(fileOf('lines.srt'), '1\n00:00:00,500 --> 00:00:02,000\n<i>Far</i> away\n')
  // A failing encoder rejects the promise, so the setup stops there instead of leaving a test
  // without its files.
  const encode = (...options: string[]) => promisify(execFile)(ffmpeg.path, ['-v', 'error', ...options])
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=3']
  await encode('-f', 'lavfi', '-i', 'sine=f=150:d=3', fileOf('voice.wav'))
  // The subtitle file must be written before this call. Its one line runs from 0.5 to 2 seconds,
  // within the three seconds of picture.
  await encode(...picture, '-i', fileOf('lines.srt'), '-c:v', 'libx264', '-c:s', 'srt', fileOf('speech.mkv'))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

test('a title card is made wholly by hand, from a soft mask and moving letters to a shaped voice with subtitles', async () => {
  const { page, messages } = await studio.open()
  await startProject(page, 'Title card')
  const region = (name: string) => page.getByRole('region', { name, exact: true })
  const panel = (name: string) =>
    page.getByTestId('editor-panel-rail').getByRole('button', { name, exact: true })

  // A shape with a mask whose one corner is soft.
  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Rectangle' }).click()
  await panel('Inspector').click()
  await addMask(page, 'Rectangle')
  // Taken once from the mask's path and used again as the start of the brush stroke and of the
  // sketched motion.
  const middle = await middleOf(page.getByLabel('Points of the path'))
  // The mask leaves a tenth of the shape's box on each side.
  await page.mouse.click(middle.x - 34, middle.y - 34)
  const feather = page.getByLabel('Point 1', { exact: true })
  await feather.fill('80')
  await feather.press('Enter')
  // The field shows its unit after a no-break space; a plain space wouldn't match. Seeing the unit
  // tells that the typed number was taken over.
  await expect.poll(() => feather.inputValue()).toBe('80\u00a0px')

  // A stroke of the brush.
  await addEffect(page, 'Distort', 'Liquify')
  await page.getByRole('button', { name: 'Edit on the preview' }).first().click()
  // The drag must not begin before the brush is there to receive it.
  await page.getByRole('button', { name: 'Liquify brush' }).waitFor()
  await page.mouse.move(middle.x, middle.y)
  await page.mouse.down()
  // Ten moves of 3 pixels across and 6 down give the brush a path; a single move would be one
  // jump.
  await page.mouse.move(middle.x + 30, middle.y + 60, { steps: 10 })
  await page.mouse.up()

  // A path that is drawn while the film plays.
  await openSection(page, 'Behaviors')
  await page.getByRole('button', { name: 'Sketch motion' }).click()
  await page.getByRole('status').filter({ hasText: 'Drag the layer while it plays' }).waitFor()
  await page.mouse.move(middle.x, middle.y)
  await page.mouse.down()
  await page.mouse.move(middle.x + 75, middle.y)
  const position = page.getByLabel('Position', { exact: true })
  // The button stays down until playback has left zero, so the next move is made at a later time
  // than the first. Without this wait the whole drag could fall on one moment.
  await expect.poll(() => position.textContent()).not.toBe('00:00:00:00')
  await page.mouse.move(middle.x + 150, middle.y + 90)
  await page.mouse.up()
  await page.getByRole('button', { name: 'Sketch motion', pressed: false }).waitFor()

  // Its effects stay as a preset.
  await page.getByRole('button', { name: 'Save as preset' }).click()
  await page.getByRole('textbox', { name: 'Name of the preset' }).fill('Bent')
  await page.keyboard.press('Enter')
  // The next key is meant for the editor, so the dialog has to be gone before it is pressed.
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  // A text whose letters come one after another, with the same effects.
  await page.keyboard.press('End')
  await addText(page, 'Far away')
  await region('Effects').getByRole('button', { name: 'Add effect' }).click()
  await page.getByRole('menuitem', { name: 'Saved' }).click()
  await page.getByRole('menuitem', { name: 'Bent' }).click()
  // The effect's name among those of the text shows that the preset was applied, not merely chosen
  // from the menu.
  await region('Effects').getByText('Liquify', { exact: true }).waitFor()
  await panel('Effects').click()
  await page.getByText('Animations', { exact: true }).click()
  await page.getByRole('button', { name: 'Typewriter', exact: true }).click()

  // A voice with an equalizer and a reverb.
  await panel('Assets').click()
  await dropFiles(page, await middleOf(region('Assets').first()), [fileOf('voice.wav'), fileOf('speech.mkv')])
  const speech = page.getByRole('option', { name: 'speech.mkv' })
  // The order matters: the voice is placed last and so stays selected for the equalizer and the
  // reverb below.
  for (const name of ['speech.mkv', 'voice.wav']) {
    await page.getByRole('option', { name }).click()
    await page.keyboard.press('Enter')
    // Each is selected once it is placed.
    await page.getByRole('gridcell', { name }).first().waitFor()
  }
  await panel('Inspector').click()
  await openSection(page, 'Equalizer')
  // Looked for within its section, so a gain field elsewhere in the inspector can't be taken for
  // it.
  const gain = region('Equalizer').getByRole('spinbutton', { name: 'Gain', exact: true })
  await gain.fill('6')
  // Leaving the field commits the number; the poll then waits for it to come back with its unit.
  await gain.press('Tab')
  await expect.poll(() => gain.inputValue()).toBe('6\u00a0dB')
  await openSection(page, 'Audio effects')
  await region('Audio effects').getByRole('button', { name: 'Add effect' }).click()
  await page.getByRole('menuitem', { name: 'Reverb' }).click()
  await region('Audio effects').getByText('Reverb', { exact: true }).waitFor()

  // The subtitles of a film as captions, which are saved as a file.
  await panel('Assets').click()
  // `speech` is a locator and is looked up again here, so it still works after the panel was
  // switched away and back.
  await speech.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'subtitles' }).click()
  // The button counts the captions found, one for the single line written in the setup.
  await page.getByRole('dialog').getByRole('button', { name: '1 caption' }).click()
  await page.keyboard.press('Control+e')
  // The wait starts before the click, or a quick download could be over before anyone listens.
  const download = page.waitForEvent('download')
  await page.getByRole('dialog').getByRole('button', { name: 'SRT' }).click()
  const file = await download
  expect(file.suggestedFilename()).toBe('Title card.srt')
  // The times are checked for their form only. The italics must survive the way through film,
  // captions and file, and nothing may follow the text, not even a line break.
  expect(await readFile(await file.path(), 'utf8')).toMatch(
    /^1\n[\d:]+,\d{3} --> [\d:]+,\d{3}\n<i>Far<\/i> away$/,
  )
  expect(messages).toEqual([])
})
