/*
 * Takes one project on a round trip: it is exported to a zip, imported from that zip into a
 * folder, and deleted together with the unpacked files. The pickers are replaced by functions over
 * the browser's private storage, so the page and the test can both reach what was saved. A damaged
 * copy is tried before the good one, in the same dialog. The steps build on each other, because
 * the import needs the exported bytes and the deletion needs the imported project.
 */
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { addText, dropFiles, middleOf, studioOfTests } from './studio'

const PICTURE = fileURLToPath(new URL('../studio/public/favicon.svg', import.meta.url))

const studio = studioOfTests()

test('a project leaves as one file and opens again in a folder', async () => {
  const { page, messages } = await studio.open('/projects')
  // The pickers are windows of the system: these answer as a person would, in the browser's own storage.
  await page.addInitScript(() => {
    const disk = () => navigator.storage.getDirectory()
    Object.assign(window, {
      showSaveFilePicker: async (options: { suggestedName: string }) =>
        (await disk()).getFileHandle(options.suggestedName, { create: true }),
      showDirectoryPicker: async () => (await disk()).getDirectoryHandle('Films', { create: true }),
    })
  })
  // Init scripts run only in documents loaded after they were added, so without this reload the
  // page would keep its own pickers.
  await page.reload()
  const newProject = page.getByRole('main').getByRole('button', { name: 'New project' })
  await newProject.click()
  await page.getByRole('dialog').getByLabel('Name').fill('Harbour')
  await page.keyboard.press('Enter')
  await page.getByRole('tab', { name: 'Harbour', selected: true }).waitFor()
  await addText(page)
  await page.getByRole('button', { name: 'Assets', exact: true }).click()
  await dropFiles(page, await middleOf(page.getByRole('region', { name: 'Assets' }).first()), [PICTURE])
  // A locator is looked up anew at each use, so this one also finds the picture in the imported
  // project later on.
  const picture = page.getByRole('listbox', { name: 'Assets' }).getByRole('option')
  await picture.waitFor()
  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByRole('link', { name: 'Projects', exact: true }).click()
  // Home offers the same menu until the page of projects has come.
  await page.getByPlaceholder('Search projects').waitFor()
  await page.getByRole('button', { name: 'More about Harbour' }).click()
  await page.getByRole('menuitem', { name: 'Export project…' }).click()
  await page.getByText('“Harbour” was exported').waitFor()

  const bundle = await page.evaluate(async () => {
    const disk = await navigator.storage.getDirectory()
    const file = await (await disk.getFileHandle('Harbour.quobrix.zip')).getFile()
    // Results of `evaluate` are serialized on their way to the test, so the bytes travel as plain
    // numbers and `choose` makes a Buffer of them again.
    return [...new Uint8Array(await file.arrayBuffer())]
  })
  // A page that has opened no project yet.
  await page.goto('/')
  await newProject.click()
  await page.getByRole('button', { name: 'Open an exported project…' }).click()
  const dialog = page.getByRole('dialog', { name: 'Open an exported project' })
  const choose = (bytes: number[]) =>
    dialog.getByLabel('Project file').setInputFiles({
      name: 'Harbour.quobrix.zip',
      mimeType: 'application/zip',
      buffer: Buffer.from(bytes),
    })
  // Byte 100 becomes byte 0, while the directory at the end of the zip still holds the old
  // offsets, each now 100 too high.
  await choose(bundle.slice(100))
  await dialog.getByRole('button', { name: 'Choose folder…' }).click()
  await dialog.getByText('Films', { exact: true }).waitFor()
  await dialog.getByRole('button', { name: 'Import project' }).click()
  await dialog.getByRole('alert').getByText('Harbour.quobrix.zip: The archive is damaged.').waitFor()
  // `splice(0)` empties the array as it reads it, so the failure expected here doesn't count in
  // the check for silence below.
  expect(messages.splice(0).join()).toContain('Import failed:')

  await choose(bundle)
  await dialog.getByRole('button', { name: 'Import project' }).click()
  await page.waitForURL('**/editor/*')
  await page.getByRole('tab', { name: 'Harbour', selected: true }).waitFor()
  await page.getByRole('button', { name: 'Text', exact: true }).first().waitFor()
  await picture.waitFor()
  expect(messages).toEqual([])

  await page.goto('/projects')
  // Two projects are called Harbour by now, and Playwright refuses to click a locator that matches
  // two elements.
  await page.getByRole('button', { name: 'More about Harbour' }).first().click()
  await page.getByRole('menuitem', { name: 'Move to trash' }).click()
  await page.getByText('“Harbour” was moved to the trash').waitFor()
  await page.getByRole('link', { name: 'Projects', exact: true }).click()
  await page.getByRole('button', { name: 'Trash' }).click()
  await page.getByRole('button', { name: 'Delete for good' }).click()
  await page.getByRole('checkbox', { name: /unpacked into “Harbour”/ }).waitFor()
  // The box is waited for but not clicked, so the empty folder below depends on the state in which
  // it appears.
  await page.getByRole('button', { name: 'Delete for good' }).click()
  await page.getByText('The trash is empty.').waitFor()
  const unpacked = await page.evaluate(async () => {
    const disk = await navigator.storage.getDirectory()
    const names: string[] = []
    // Without `create`, this rejects if Films itself is gone: the chosen folder has to outlive
    // what was unpacked into it.
    for await (const name of (await disk.getDirectoryHandle('Films')).keys()) names.push(name)
    return names
  })
  expect(unpacked).toEqual([])
})
