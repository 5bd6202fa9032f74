/*
 * Makes three edits by hand on one text layer: a mask whose first point is softened, a stroke of
 * the Liquify brush, and a motion sketched by dragging while the film plays. All of them aim from
 * the same middle point, measured once from the box of the mask's path. The messages collected
 * from the page must still be empty at the end.
 */
import { expect, test } from 'vitest'
import { addEffect, addMask, addText, openSection, startProject, studioOfTests } from './studio'

const studio = studioOfTests()

test('a layer gets a mask with one soft corner, strokes of a brush, and a path that is drawn while the film plays', async () => {
  const { page, messages } = await studio.open()
  await startProject(page, 'Title card')
  await addText(page)

  await addMask(page, 'Rectangle')
  const points = (await page.getByLabel('Points of the path').boundingBox())!
  const middle = { x: points.x + points.width / 2, y: points.y + points.height / 2 }
  // The mask leaves a tenth of the text's box on each side.
  await page.mouse.click(middle.x - 195, middle.y - 41)
  const feather = page.getByLabel('Point 1', { exact: true })
  await feather.fill('80')
  await feather.press('Enter')
  // The field puts a no-break space before its unit, so an ordinary space here would never match.
  await expect.poll(() => feather.inputValue()).toBe('80\u00a0px')

  await addEffect(page, 'Distort', 'Liquify')
  await page.getByRole('button', { name: 'Edit on the preview' }).first().click()
  await page.getByRole('button', { name: 'Liquify brush' }).waitFor()
  await page.mouse.move(middle.x, middle.y)
  await page.mouse.down()
  await page.mouse.move(middle.x + 30, middle.y + 60, { steps: 10 })
  await page.mouse.up()

  await openSection(page, 'Behaviors')
  await page.getByRole('button', { name: 'Sketch motion' }).click()
  await page.getByRole('status').filter({ hasText: 'Drag the layer while it plays' }).waitFor()
  await page.mouse.move(middle.x, middle.y)
  await page.mouse.down()
  await page.mouse.move(middle.x + 75, middle.y)
  const position = page.getByLabel('Position', { exact: true })
  // The pointer rests, still pressed, until the timecode has left zero. Only then does it go on to
  // the second place, so that part of the drag falls within playback.
  await expect.poll(() => position.textContent(), { timeout: 20_000 }).not.toBe('00:00:00:00')
  await page.mouse.move(middle.x + 150, middle.y + 90)
  await page.mouse.up()
  await page.getByRole('button', { name: 'Sketch motion', pressed: false }).waitFor()
  expect(messages).toEqual([])
})
