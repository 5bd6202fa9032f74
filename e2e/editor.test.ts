/*
 * Edits projects in the browser as a person does, with keys, pointer and menus, and checks mostly
 * through the timecodes, tabs and save state that the page shows. Many tests reload or open the
 * project again, to prove that a change was stored and not merely shown. Some change the project's
 * file behind the page's back, for which the helpers at the end find it in the browser's private
 * file system. Where the file is touched, the test waits for "Saved" first, so that a save still
 * under way can't interfere.
 */
import { text } from 'node:stream/consumers'
import type { JSHandle, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { addText, compose, showsTime, startProject, studioOfTests } from './studio'

const studio = studioOfTests()

test('a new project opens, is edited with keys, saves itself and comes back as it was', async () => {
  const { page, messages } = await studio.open()
  await startProject(page, 'Harbour')
  await addText(page)
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('ArrowRight')
  // One second and one frame: the arrow with Shift moves a second, the plain arrow a single frame.
  await showsTime(page, 'Position', '00:00:01:01')
  await showsTime(page, 'Duration', '00:00:05:00')

  // Undo takes the whole text away, so the duration falls to zero. Redo has to bring it back
  // before the save that the reload relies on.
  await page.keyboard.press('Control+z')
  await showsTime(page, 'Duration', '00:00:00:00')
  await page.keyboard.press('Control+Shift+z')
  await page.getByText('Saved', { exact: true }).waitFor()

  await page.reload()
  await page.getByRole('tab', { name: 'Harbour', selected: true }).waitFor()
  await showsTime(page, 'Position', '00:00:01:01')
  await showsTime(page, 'Duration', '00:00:05:00')
  expect(messages).toEqual([])
})

test('a project is renamed on its tab, and the export that is asked for while it opens has the new name', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Untitled')
  await addText(page)
  await page.getByRole('tab', { name: 'Untitled' }).dblclick()
  await page.keyboard.type('Harbour day')
  await page.keyboard.press('Enter')
  await page.getByRole('tab', { name: 'Harbour day' }).waitFor()
  await page.getByText('Saved', { exact: true }).waitFor()

  // The veil may go within a frame: the page itself presses the keys as soon as it stands.
  await page.addInitScript(() => {
    // Disconnects before it presses the keys, so that the export is asked for once, however often
    // the page changes afterwards.
    new MutationObserver((_, observer) => {
      if (!document.querySelector('[data-testid="editor-loading-veil"]')) return
      observer.disconnect()
      dispatchEvent(new KeyboardEvent('keydown', { key: 'e', code: 'KeyE', ctrlKey: true }))
    }).observe(document, { childList: true, subtree: true })
  })
  await page.reload()
  const name = page.getByRole('dialog', { name: 'Export' }).getByLabel('Name')
  // The field may be there before the project is read, so its value is polled. The old name
  // "Untitled" would mean that the export did not wait for the project.
  await expect.poll(() => name.inputValue()).toBe('Harbour day')
})

test('many open projects leave the buttons beside their tabs in a small window', async () => {
  const { page } = await studio.open('/', { viewport: { width: 1024, height: 640 } })
  await startProject(page, 'A day at the harbour')
  const tabs = page.getByRole('tab', { name: /^(A day|Untitled)/ })
  // Starts at 2 because the first project is already open. Waiting for each tab keeps a click from
  // being lost while the last project still opens.
  for (let count = 2; count <= 8; count++) {
    await page.getByRole('button', { name: 'New project' }).click()
    await expect.poll(() => tabs.count()).toBe(count)
  }
  const edgeOf = async (target: Locator) => target.boundingBox().then((box) => box!.x + box!.width)
  expect(await edgeOf(page.getByRole('button', { name: 'Export', exact: true }))).toBeLessThan(1024)
  const strip = page.locator('.quobrix-titlebar-tabs')
  // The last tab is the newest and the open one. Its right edge must lie within the strip, so the
  // strip has to scroll to it or shrink the tabs, and this can take a few frames.
  await expect.poll(async () => (await edgeOf(tabs.last())) <= (await edgeOf(strip))).toBe(true)
})

test('a compound clip whose contents became longer says so, and can be fitted to them', async () => {
  const { page, messages } = await studio.open()
  await startProject(page, 'Harbour')
  await addText(page, 'Dawn')
  await page.getByRole('gridcell', { name: 'Dawn, ' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Create compound clip' }).click()
  await page.getByRole('gridcell', { name: 'Compound Clip 1, ' }).dblclick()
  await page.getByRole('gridcell', { name: 'Dawn, ' }).waitFor()
  // Puts the second text after the first: 5 + 5 seconds make the contents 10 long, while the clip
  // in "Main" keeps its 5 until it is fitted.
  await page.keyboard.press('End')
  await addText(page, 'Noon')
  await page.getByRole('tab', { name: 'Main' }).click()
  await page.getByRole('button', { name: 'Fit the clip' }).click()
  await showsTime(page, 'Duration', '00:00:10:00')
  expect(messages).toEqual([])
})

test('a picture that is shown whole stays under the wheel, and with Control it grows about the pointer', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Large')
  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Solid' }).click()
  await page.getByRole('button', { name: 'Inspector' }).click()
  const scale = page.getByLabel('Scale', { exact: true }).first()
  // The layer is now larger than the frame, yet the picture as a whole still fits the viewer. That
  // is the case in which a plain wheel must not move anything.
  await scale.fill('250')
  await scale.press('Enter')
  const picture = page.locator('.quobrix-viewer-picture')
  const fitted = (await picture.boundingBox())!
  // A place well off the centre, at 0.8 of the width and 0.3 of the height. Growth about the
  // centre would shift these shares and be noticed.
  const pointer = { x: fitted.x + fitted.width * 0.8, y: fitted.y + fitted.height * 0.3 }
  await page.mouse.move(pointer.x, pointer.y)
  // Without Control this must do nothing. Had it moved the picture, the shares measured at the end
  // would be off.
  await page.mouse.wheel(200, 200)
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, -100)
  // The first step has to show before the second is sent, so that the second one starts from a
  // picture that has already grown.
  await expect.poll(async () => (await picture.boundingBox())!.width).toBeGreaterThan(fitted.width)
  await page.mouse.wheel(0, -100)
  await page.keyboard.up('Control')
  await expect.poll(async () => (await picture.boundingBox())!.width).toBeGreaterThan(fitted.width * 1.4)
  const { x, y, width, height } = (await picture.boundingBox())!
  // The same point of the picture must still be under the pointer, to within 0.005 of its width.
  expect((pointer.x - x) / width).toBeCloseTo(0.8, 2)
  expect((pointer.y - y) / height).toBeCloseTo(0.3, 2)
})

test('what is typed right after a text is added becomes its words and its name', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Title')
  await page.getByRole('button', { name: 'Add a layer' }).click()
  await page.getByRole('menuitem', { name: 'Text' }).click()
  // No click into the text comes before: adding the layer must itself have put the caret there, or
  // the letters would act as shortcuts.
  await page.keyboard.type('Harbour at dawn')
  await page.keyboard.press('Escape')
  await page.getByRole('gridcell', { name: 'Harbour at dawn, ' }).waitFor()
})

test('what was changed in the last moment is there when the project opens again', async () => {
  const { page, messages } = await studio.open()
  await startProject(page, 'First')
  await addText(page)
  // Leaves the first project without waiting for "Saved". Its text must be kept by the switch
  // itself.
  await page.getByRole('button', { name: 'New project' }).click()
  await page.getByRole('tab', { name: 'Untitled project', selected: true }).waitFor()
  // The new project is empty, so zero shows that the old one is really gone from the editor, and
  // the 5 seconds below are read anew.
  await showsTime(page, 'Duration', '00:00:00:00')
  await page.getByRole('tab', { name: 'First' }).click()
  await page.getByRole('tab', { name: 'First', selected: true }).waitFor()
  await showsTime(page, 'Duration', '00:00:05:00')
  expect(messages).toEqual([])
})

test('a project is edited in one tab at a time', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Twice')
  await addText(page)
  await page.getByText('Saved', { exact: true }).waitFor()
  // A page of the same context shares its storage, so both tabs mean the same project.
  const other = await page.context().newPage()
  await other.goto(page.url())
  await other.getByText('This project is open in another tab.').waitFor()

  // Closing the page frees the project without any further step, and the other tab can then take
  // it over.
  await page.close()
  await other.getByRole('button', { name: 'Retry' }).click()
  await showsTime(other, 'Duration', '00:00:05:00')
})

test('what another program does to the open project shows, and outlives the next save', async () => {
  const { page, messages } = await studio.open()
  await startProject(page, 'Shared')
  await addText(page)
  await page.getByText('Saved', { exact: true }).waitFor()

  // At 30 frames a second, frame 300 is second 10. The copied layer lasts 5 seconds, so the
  // project now ends at 15.
  await editProjectFile(page, 300)
  await showsTime(page, 'Duration', '00:00:15:00')
  await page.getByText('Saved', { exact: true }).waitFor()

  // Both write before either has seen the other.
  await page.keyboard.press('Home')
  await addText(page)
  await editProjectFile(page, 600)
  // "Saved" may still stand there from the save before. Waiting for the unsaved state first makes
  // sure that the next "Saved" belongs to this change.
  await page.getByText('Unsaved changes').waitFor()
  await page.getByText('Saved', { exact: true }).waitFor()
  // The copy at frame 600 starts at second 20 and ends at 25. If the page's save had won over the
  // file, the duration would still be 15.
  await showsTime(page, 'Duration', '00:00:25:00')
  await page.reload()
  await showsTime(page, 'Duration', '00:00:25:00')
  // The answer counts the layers before this call adds its own: two texts from the page and two
  // copies from outside, so neither side's work was lost.
  expect(await editProjectFile(page, 900)).toBe(4)
  expect(messages).toEqual([])
})

test('captions are corrected word by word as they are composed, and saved as a subtitle file', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Spoken')
  await addText(page)
  await page.getByText('Saved', { exact: true }).waitFor()
  const cues = [
    { id: 'a', startSeconds: 0.5, endSeconds: 2, text: '<i>Far</i> away' },
    { id: 'b', startSeconds: 3, endSeconds: 4, text: '花火' },
  ]
  // The changes turn the copy of the text into a caption layer at second 10. The times of its cues
  // count from the start of the layer.
  await editProjectFile(page, 300, { type: 'subtitle', source: { type: 'subtitle-import' }, cues })
  await showsTime(page, 'Duration', '00:00:15:00')

  await page.getByRole('button', { name: 'Captions', exact: true }).click()
  await page.getByRole('radio', { name: 'Whole project' }).click()
  await page.getByRole('button', { name: 'Caption settings for 花火' }).click()
  await page.getByRole('button', { name: 'Edit caption text' }).click()
  await page.getByRole('textbox', { name: 'Caption phrase text' }).press('End')
  // The Escape that goes with the first word may neither close the field nor drop the word, since
  // the saved caption has to read 花火大会です.
  await compose(page, 'たいかい', '大会', 'Escape')
  await compose(page, 'です', 'です')
  await page.getByRole('button', { name: 'Save', exact: true }).click()

  await page.getByRole('button', { name: 'Export', exact: true }).click()
  // Listens before the click, because the download could start before a later listener is in
  // place.
  const download = page.waitForEvent('download')
  await page.getByRole('dialog').getByRole('button', { name: 'SRT' }).click()
  const file = await download
  expect(file.suggestedFilename()).toBe('Spoken.srt')
  // Cue times are moved by the layer's start: 0.5 seconds within a layer at second 10 become
  // 00:00:10,500. The italics stay, and the corrected words are in the file.
  expect(await text(await file.createReadStream())).toBe(
    '1\n00:00:10,500 --> 00:00:12,000\n<i>Far</i> away\n\n2\n00:00:13,000 --> 00:00:14,000\n花火大会です',
  )
})

test('a project whose file vanished is written anew on request', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Lost')
  await addText(page)
  await page.getByText('Saved', { exact: true }).waitFor()
  await (await findProject(page)).evaluate((folder) => folder.removeEntry('project.json'))
  // Deleting the layer gives the page something to save, and only then does it find that the file
  // is gone. The duration of zero at the end proves that the new file holds this last state.
  await page.keyboard.press('Delete')
  await page.getByText('The file of the project “Lost” is gone.').waitFor()
  await page.getByRole('button', { name: 'Not saved. Try again' }).click()
  await page.getByText('Saved', { exact: true }).waitFor()
  await page.reload()
  await page.getByRole('tab', { name: 'Lost', selected: true }).waitFor()
  await showsTime(page, 'Duration', '00:00:00:00')
})

/** Adds a copy of the first layer at a frame, as the command line does. Answers how many layers there were. */
async function editProjectFile(page: Page, from: number, changes: object = {}): Promise<number> {
  return (await findProject(page)).evaluate(
    async (folder, changed) => {
      const file = await folder.getFileHandle('project.json')
      // Begins empty so that the loop reads at least once. Text that can't be parsed counts as
      // empty too, and is read again until a cover is named.
      let project = JSON.parse('{}')
      // The cover comes after the first save. A file that is replaced meanwhile can't be read to its end.
      while (!project.thumbnailId) project = await (await file.getFile()).text().then(JSON.parse, () => ({}))
      const { items } = project.timeline
      const count = items.length
      // The order of the spreads matters: the copy gets an id of its own, and the start and the
      // other changes then override what came from the first layer.
      items.push({ ...items[0], id: crypto.randomUUID(), ...changed })
      // What is written goes to the file only when the stream is closed, so the page never reads
      // half a project.
      const stream = await file.createWritable()
      await stream.write(JSON.stringify(project, null, 2))
      await stream.close()
      return count
    },
    { from, ...changes },
  )
}

/** The folder of the only project. */
function findProject(page: Page): Promise<JSHandle<FileSystemDirectoryHandle>> {
  return page.evaluateHandle(async () => {
    const folders = [await navigator.storage.getDirectory()]
    // The list grows while it is walked: folders found on the way are appended and visited later,
    // level by level. The first project.json ends the search, so with several projects the answer
    // would depend on their order.
    for (const folder of folders) {
      for await (const [name, handle] of folder.entries()) {
        if (name === 'project.json') return folder
        if (handle.kind === 'directory') folders.push(handle as FileSystemDirectoryHandle)
      }
    }
    throw new Error('There is no project')
  })
}
