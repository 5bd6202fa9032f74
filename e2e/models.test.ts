/*
 * Follows downloads of local models through a stop, a damaged file and a reload. serveTinyModels
 * hands the tests two live objects: faults makes a named file hang or arrive damaged, and asked
 * lists the files requested. The tests set a fault, start a download, then empty both and start
 * again, so that asked shows where the new attempt begins.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { homeOfTests } from './desktop-host'
import { writeRequest } from './scripted-agent'
import { startProject, studioOfTests } from './studio'
import { FFMPEG } from './terminal'
import { serveTinyModels } from './tiny-model-hub'

const studio = studioOfTests()
const home = homeOfTests()

test('an agent hears at once that models are missing, and finds footage once the person has them', async () => {
  const folder = join(home, 'Harbour trip')
  mkdirSync(folder)
  const film = ['-f', 'lavfi', '-i', 'color=red:s=64x36:r=5:d=2', '-pix_fmt', 'yuv420p']
  execFileSync(FFMPEG, ['-v', 'error', ...film, join(folder, 'boats.mp4')])
  const { page } = await studio.open()
  const { faults, asked } = await serveTinyModels(page.context())
  const agent = await writeRequest(page, home)
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  const run = await agent.startedRun(1)
  const { assets } = (await agent.callTool(run, 'read_project', {})).data as { assets: { id: string }[] }
  // Called with the models missing, during the download and after it, to see the agent's answer
  // change.
  const analyze = () => agent.tryTool(run, 'analyze_media', { assetIds: assets.map(({ id }) => id) })

  const dialog = page.getByRole('dialog', { name: 'Local AI' })
  expect(await analyze()).toMatchObject({
    status: 'error',
    summary: expect.stringContaining('Download them'),
  })
  faults.set('merges.txt', 'never answers')
  await dialog.getByRole('button', { name: /^Download/ }).click()
  // The request must be out before the next call, or the download might not be running yet.
  await expect.poll(() => asked).toContain('merges.txt')
  expect(await analyze()).toMatchObject({ summary: expect.stringContaining('still being downloaded') })
  await dialog.getByRole('button', { name: 'Stop' }).click()

  faults.clear()
  faults.set('vision_model_quantized.onnx', 'damages')
  // Emptied in place, since new requests are added to this same array.
  asked.length = 0
  await dialog.getByRole('button', { name: /^Download/ }).click()
  await dialog.getByText('did not pass verification').waitFor()
  expect(asked[0]).toBe('merges.txt')
  faults.clear()
  asked.length = 0
  await dialog.getByRole('button', { name: /^Download/ }).click()
  await dialog.getByRole('button', { name: 'Done' }).click()
  // Only the damaged file is fetched again; what arrived whole in the attempt before is kept.
  expect(asked).toEqual(['vision_model_quantized.onnx'])
  expect(await analyze()).toMatchObject({ status: 'success' })
})

test('the download of further voices goes on after a reload', async () => {
  const { page } = await studio.open()
  const { faults, asked } = await serveTinyModels(page.context())
  await page.reload()
  await startProject(page, 'Spoken')
  faults.set('moss_audio_tokenizer_encode.data', 'never answers')
  await askForVoices(page)
  await expect.poll(() => asked).toContain('moss_audio_tokenizer_encode.data')

  await page.reload()
  faults.clear()
  // The list lives in the test and outlasts the reload, so old requests must go before the first
  // new one is read.
  asked.length = 0
  await askForVoices(page)
  await page.getByRole('combobox', { name: 'Voice' }).getByText('Anna').waitFor()
  expect(asked[0]).toBe('moss_audio_tokenizer_encode.data')
})

/**
 * Needs an open project. A reload closes the menus, so the whole way to the voices is walked again
 * each time.
 */
async function askForVoices(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Generate speech' }).click()
  await page.getByRole('combobox', { name: 'Voice' }).click()
  await page.getByRole('option', { name: 'Download more voices' }).click()
}
