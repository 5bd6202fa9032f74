import { expect, it } from 'vitest'
import { addText, startProject, studioOfTests } from './studio'

const studio = studioOfTests()

it('lets go of a project that was closed', async () => {
  const { page } = await studio.open()
  const devtools = await page.context().newCDPSession(page)
  const layer = page.locator('[data-timeline-item]')
  const countHeld = async () => {
    await devtools.send('HeapProfiler.collectGarbage')
    return devtools.send('Memory.getDOMCounters')
  }
  const closeProject = async () => {
    await page.getByRole('button', { name: 'Close tab' }).click()
    await layer.waitFor({ state: 'detached' })
  }
  await startProject(page, 'Harbour')
  await addText(page)
  const counts: number[] = []
  for (let round = 0; round < 4; round++) {
    await layer.waitFor()
    await closeProject()
    // What is still drawn or animated out may hold on a little longer.
    await page.waitForTimeout(2000)
    counts.push((await countHeld()).nodes)
    await page
      .getByRole('link', { name: /Harbour/ })
      .first()
      .click()
  }
  // The first project brings what stays for the next ones.
  expect(counts[3]! - counts[1]!).toBeLessThan(100)
})
