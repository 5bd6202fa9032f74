/*
 * Follows projects between the browser's private storage and a chosen folder, and across a change
 * of their stored form. The picker is replaced inside the page by one that returns a directory of
 * the private storage, and the answers to permission requests are kept in session storage, which
 * outlives a reload but belongs to one tab. For the older form, the stored project files are
 * rewritten directly and read again after the studio has opened them. Functions handed to the page
 * run there, so they can't use anything else from this module.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { addText, showsTime, startProject, studioOfTests, turnAutosaveOff } from './studio'

const OLDER_VERSION = 12

const studio = studioOfTests()

test('projects move into a folder of the person, who is asked for it again after a restart and can go back', async () => {
  const { page, messages } = await studio.open()
  await page.addInitScript(offerFolder)
  // An init script takes effect with the next load, so the page has to be loaded again before the
  // picker is replaced.
  await page.reload()
  await startProject(page, 'Harbour')
  await page.getByRole('tab', { name: 'Home' }).click()

  // Looked up afresh at each wait, so one locator serves for every workspace the project is seen
  // in.
  const harbour = page.getByRole('link', { name: 'Open Harbour' })
  await place(page, 'This browser').click()
  await page.getByRole('checkbox', { name: 'Bring the project of this browser along' }).waitFor()
  await page.getByRole('button', { name: 'Choose a folder…' }).click()
  await place(page, 'Films').waitFor()
  await page.getByText('1 project is now in “Films”').waitFor()
  await harbour.waitFor()

  await answerWith(page, 'denied')
  await page.reload()
  await page.getByRole('button', { name: 'Allow access' }).click()
  await page.getByRole('alert').getByText('“Films” stays closed').waitFor()
  await answerWith(page, 'granted')
  await page.getByRole('button', { name: 'Allow access' }).click()
  await harbour.waitFor()

  await answerWith(page, 'granted')
  // The page isn't reloaded here: the notice has to come from the studio looking again when the
  // window gets the focus.
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await page.getByText('Studio may no longer use “Films”').waitFor()
  await page.getByRole('button', { name: 'Allow access' }).click()

  await place(page, 'Films').click()
  await page.getByRole('button', { name: 'Open This browser' }).click()
  await place(page, 'This browser').click()
  // The project was moved and not copied, so nothing is left in the browser's own workspace.
  await page.getByText('No recent projects').waitFor()
  await page.getByRole('button', { name: 'Open Films' }).click()
  await place(page, 'Films').waitFor()
  await harbour.waitFor()
  expect(messages).toEqual([])
})

test('an unsaved project in another tab is saved before the workspace changes', async () => {
  const { page } = await studio.open()
  // Set on the context, so the second tab opened below gets the picker too.
  await page.context().addInitScript(offerFolder)
  await turnAutosaveOff(page)
  await startProject(page, 'Harbour')
  // With autosave off, the text isn't saved by itself and would be lost if the other tab moved the
  // stored project alone.
  await addText(page)

  const other = await page.context().newPage()
  await other.goto('/projects')
  await place(other, 'This browser').click()
  await other.getByRole('button', { name: 'Choose a folder…' }).click()
  await place(other, 'Films').waitFor()
  // The first tab has to follow the change although the folder was chosen in the other one.
  await place(page, 'Films').waitFor()
  await page.getByRole('link', { name: 'Open Harbour' }).click()
  // The text is the only layer added, so a duration of five seconds shows that it was saved and
  // moved along.
  await showsTime(page, 'Duration', '00:00:05:00')
})

test('a browser without folders says so', async () => {
  const { page } = await studio.open()
  await page.evaluate(() => Reflect.deleteProperty(window, 'showDirectoryPicker'))
  await place(page, 'This browser').click()
  await page.getByRole('dialog').getByText('This browser can’t open folders').waitFor()
  // `count` doesn't wait, so it is asked only once the dialog shows its message.
  expect(await page.getByRole('button', { name: 'Choose a folder…' }).count()).toBe(0)
})

test('a project of an older studio is kept as it was when this one opens it', async () => {
  const { page } = await studio.open()
  await startProject(page, 'Harbour')
  const address = page.url()
  // The editor is left before the file is rewritten, so an open project can't be saved over the
  // older form.
  await page.goto('/projects')
  const [current] = await page.evaluate(storedVersions, null)
  await page.evaluate(storedVersions, OLDER_VERSION)
  await page.goto(address)
  // One stored project has become two: the untouched one in the older form and the one brought up
  // to date. The list is sorted, so the older number comes first.
  await expect.poll(() => page.evaluate(storedVersions, null)).toEqual([OLDER_VERSION, current])

  // A second load finds the project in the current form and must not keep another copy, hence the
  // count of one at the end.
  await page.reload()
  await page.getByRole('tab', { name: 'Harbour', selected: true }).waitFor()
  await page.getByRole('button', { name: 'Export' }).waitFor()
  await page.getByRole('tab', { name: 'Home' }).click()
  await page.getByRole('link', { name: 'Open Harbour', exact: true }).waitFor()
  expect(await page.getByRole('link', { name: /before the update/ }).count()).toBe(1)
})

function place(page: Page, name: string) {
  // The label contains the workspace in use, so finding the button also checks where the projects
  // are kept.
  return page.getByRole('button', { name: `Where your projects are kept: ${name}` })
}

/** Forgets the permission; from then on the browser gives this answer when the studio asks. */
function answerWith(page: Page, answer: PermissionState): Promise<void> {
  return page.evaluate((value) => {
    sessionStorage.setItem('permission', 'prompt')
    sessionStorage.setItem('answer', value)
  }, answer)
}

/** A folder picker needs a person: a folder of the browser's private storage stands in for one of the disk. */
function offerFolder(): void {
  const permission = () => sessionStorage.getItem('permission') ?? 'granted'
  const isPicked = ({ name }: FileSystemHandle) => name.length === 64
  Object.assign(window, {
    // The directory is created on the first pick and found again on later ones, with what was
    // stored in it.
    showDirectoryPicker: async () =>
      (await navigator.storage.getDirectory()).getDirectoryHandle('Films', { create: true }),
  })
  // Set on the prototype, so handles the studio gets back after a reload have these methods as
  // well.
  Object.assign(FileSystemHandle.prototype, {
    async queryPermission(this: FileSystemHandle) {
      return isPicked(this) ? permission() : 'granted'
    },
    async requestPermission() {
      // The answer becomes the stored permission and stays so until `answerWith` resets it.
      sessionStorage.setItem('permission', sessionStorage.getItem('answer') ?? 'granted')
      return permission()
    },
  })
}

/** In what form each project is stored; all of them get that of `version` first. */
async function storedVersions(version: number | null): Promise<number[]> {
  const versions: number[] = []
  const visit = async (folder: FileSystemDirectoryHandle): Promise<void> => {
    for await (const handle of folder.values()) {
      if (handle.kind === 'directory') await visit(handle as FileSystemDirectoryHandle)
      if (handle.name !== 'project.json') continue
      const file = handle as FileSystemFileHandle
      const project = JSON.parse(await (await file.getFile()).text())
      // With a version given, that number is reported and the file is then rewritten; with null
      // the stored number is reported and nothing is written.
      versions.push(version ?? project.schemaVersion)
      if (version === null) continue
      const stream = await file.createWritable()
      const timeline = { tracks: [], items: [] }
      // The order of the spread decides: an empty timeline is used only if the project has none of
      // its own, while the given version replaces the stored one.
      await stream.write(JSON.stringify({ timeline, ...project, schemaVersion: version }))
      // The new contents reach the file only when the stream is closed.
      await stream.close()
    }
  }
  await visit(await navigator.storage.getDirectory())
  // Compared as numbers; the default order is that of text and would put 12 before 9.
  return versions.sort((a, b) => a - b)
}
