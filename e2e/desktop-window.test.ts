/*
 * Starts the real desktop program and looks into its window through the browser's debugging port.
 * The first test covers what the window can do and how it recovers when its page crashes or its
 * browser is killed. The second changes one project from the terminal, the assistant and the page
 * in turn, and ends the host both abruptly and in good order. After each loss of browser or host
 * the test must look into the profile again, as its old connection is of no more use.
 */
import { once } from 'node:events'
import { access, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { chooseFolder, exitCode, lookInto, openStudioWindow } from './desktop-window'

const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test('the studio keeps its projects from a window of its own, which comes back when page or browser die', async () => {
  const { home, profile, host, start } = await openStudioWindow()
  let { browser, page } = await lookInto(profile)
  const abilities = await page.evaluate(async () => ({
    isIsolated: crossOriginIsolated,
    hasGpu: (await navigator.gpu.requestAdapter()) !== null,
    encodes: (await VideoEncoder.isConfigSupported({ codec: 'avc1.42001f', width: 640, height: 360 }))
      .supported,
  }))
  expect(abilities).toEqual({ isIsolated: true, hasGpu: true, encodes: true })

  const microphone = () =>
    page.evaluate(async () => (await navigator.permissions.query({ name: 'microphone' })).state)
  expect(await microphone()).toBe('denied')
  const record = () =>
    page.evaluate(() => navigator.mediaDevices.getUserMedia({ audio: true }).catch(() => {}))
  for (const [answer, state] of [
    ['Allow', 'granted'],
    ['Cancel', 'denied'],
  ] as const) {
    // Not awaited yet: the request settles only once the dialog is answered, so waiting here would
    // block the click that answers it.
    const recording = record()
    await page.getByRole('dialog', { name: 'Allow microphone recording?' }).waitFor()
    await page.getByRole('button', { name: answer }).click()
    await recording
    // The order of the answers matters. "Cancel" comes second and has to take back what "Allow"
    // granted, so the state goes from denied to granted and back to denied.
    expect(await microphone()).toBe(state)
  }

  await chooseFolder(page)
  await access(join(home, 'Quobrix Studio', 'accounts'))

  expect(await exitCode(start())).toBe(0) // a second start only shows the window of the first

  const devtools = await page.context().newCDPSession(page)
  const crash = page.waitForEvent('crash')
  // A crashed page may never answer this command, so its result is not awaited and its failure is
  // ignored. The listener for the crash is set up before, or the event could be missed.
  devtools.send('Page.crash').catch(() => {})
  await crash
  await browser.close()
  ;({ browser, page } = await lookInto(profile))
  expect(await page.evaluate(() => typeof quobrixDesktop?.storage)).toBe('function')

  const control = await browser.newBrowserCDPSession()
  const { processInfo } = await control.send('SystemInfo.getProcessInfo')
  // The file names the port of the browser that is about to die. With it gone, lookInto fails and
  // tries again until the new browser has written its own.
  await rm(join(profile, 'DevToolsActivePort'))
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
  ;({ browser, page } = await lookInto(profile))
  await page.getByText('What do you want to create today?').waitFor()

  host.kill('SIGTERM')
  expect(await exitCode(host)).toBe(0)
})

test('agent and terminal edit the project that is open in the window', async () => {
  const { home, profile, host, start, quobrix } = await openStudioWindow()
  let { page } = await lookInto(profile)
  await chooseFolder(page)
  expect(await quobrix('project', 'read')).toMatch(/^No project is open/)
  await page.getByRole('main').getByRole('button', { name: 'New project' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Create project' }).click()
  const request = page.getByRole('textbox', { name: 'Message to the assistant' })
  await request.waitFor()
  expect(await quobrix('track', 'add', '--kind', 'video', '--name', 'Titles')).toMatch(/"ok": true/)
  await page.getByText('Titles', { exact: true }).waitFor()
  expect(await quobrix('sequence', 'new', '--name', 'Teaser')).toMatch(/work in \\"Teaser\\"/)
  expect(await quobrix('run_script', '--source', "text('Soon', { name: 'Soon' })")).toMatch(/"ok": true/)
  expect(await quobrix('clip', 'list')).toMatch(/"label": "Soon"/)
  // Naming a sequence holds for this one call: "Main" is empty, and the next call without a name
  // finds "Soon" in "Teaser" again.
  expect(await quobrix('clip', 'list', '--sequence', 'Main')).toMatch(/"total": 0/)
  expect(await quobrix('clip', 'list')).toMatch(/"label": "Soon"/)
  const picture = join(home, 'my dot.png')
  await writeFile(picture, DOT, 'base64')
  expect(await quobrix('media', 'import', '--project-files', picture)).toMatch(/"status": "imported"/)

  await request.fill('edit')
  await request.press('Enter')
  await page.getByText('rm -rf media', { exact: true }).waitFor()
  // The refusal must not end the assistant's turn: its next command still has to appear.
  await page.getByRole('button', { name: 'Decline' }).click()
  await page.getByText('"command": "project save"').waitFor()

  await page.reload()
  // Polled, because the command line can reach the project only after the reloaded page has opened
  // it again.
  await expect.poll(() => quobrix('project', 'read')).toMatch(/ 1 track/)
  expect(await quobrix('track', 'add', '--kind', 'audio')).toMatch(/"ok": true/)
  // The kill follows right after the answer "ok", with no time for a later save. The second track
  // must be found by the next host all the same.
  host.kill('SIGKILL') // what was told as done is kept
  await once(host, 'exit')
  await rm(join(profile, 'DevToolsActivePort'))
  const next = start()
  ;({ page } = await lookInto(profile))
  await page.getByText('Untitled project').first().click()
  await expect.poll(() => quobrix('project', 'read')).toMatch(/ 2 tracks/)
  next.kill('SIGTERM')
  expect(await exitCode(next)).toBe(0)
  expect(await quobrix('project', 'read')).toMatch(/^Quobrix is not open/)
})
