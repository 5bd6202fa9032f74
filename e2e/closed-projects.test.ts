import { expect, it } from 'vitest'
import { addText, startProject, studioOfTests } from './studio'

const studio = studioOfTests()

it('lets go of a project that was closed', async () => {
  const { page } = await studio.open()
  const devtools = await page.context().newCDPSession(page)
  const layer = page.locator('[data-timeline-item]')
  const countHeld = async () => {
    await devtools.send('HeapProfiler.collectGarbage')
    return (await devtools.send('Memory.getDOMCounters')).nodes
  }
  const closeProject = async () => {
    await layer.waitFor()
    await page.getByRole('button', { name: 'Close tab' }).click()
    await layer.waitFor({ state: 'detached' })
  }
  const openAndClose = async () => {
    await page
      .getByRole('link', { name: /Harbour/ })
      .first()
      .click()
    await closeProject()
  }
  await startProject(page, 'Harbour')
  await addText(page)
  await closeProject()
  // The first project brings what stays for the next ones.
  await openAndClose()
  const before = await countHeld()
  await openAndClose()
  await openAndClose()
  // What is still drawn or animated out may hold on a little longer.
  await expect.poll(countHeld).toBeLessThan(before + 100)
})
