/*
 * Lets several workers import damaged copies of an exported project through the real dialogs,
 * counts which opened and which were refused, and gathers in faults what went wrong. Each worker
 * exports its own bundle and first imports it whole, so a refusal that has nothing to do with
 * damage shows up by itself. The workers share the counters without a lock, as each change is made
 * in one go between two awaits.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { unzipSync, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { afterAll } from 'vitest'
import { addText, dropFiles, middleOf, startProject, startStudio } from '../../e2e/studio'
import { FFMPEG } from '../../e2e/terminal'
import { faults, runOnce } from '../run-once'
import { damage, FILES, random, report, SEED } from './torture'

/**
 * Exported projects with flipped bits or cut off, opened as a person does. Aim: each opens, or is refused with a
 * sentence that names it and leaves nothing in the folder. It needs a build.
 */
const LONGEST_IMPORT_MS = 60_000
/** People at work side by side, as a page mostly waits. */
const PEOPLE = 3
const NOTE_EVERY = 100
const NAME = 'Harbour.quobrix.zip'

const folder = mkdtempSync(join(tmpdir(), 'quobrix-torture-'))
const boat = join(folder, 'boat.mp4')
// Ten frames of 64 × 36 keep the bundle small and each import short.
execFileSync(FFMPEG, ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=64x36:r=10:d=1', boat])

const studio = await startStudio()
const outcomes = { opened: 0, refused: 0 }
let begun = 0
let slowestMs = 0

runOnce(`${FILES} damaged bundles with seed ${SEED}`, async () => {
  await Promise.all(Array.from({ length: PEOPLE }, work))
})

afterAll(async () => {
  // Tells the final figures, as the last regular note may lie up to 99 bundles back.
  note()
  await studio.close()
  rmSync(folder, { recursive: true })
})

async function work(): Promise<void> {
  const { page } = await studio.open()
  page.context().setDefaultTimeout(LONGEST_IMPORT_MS)
  // The pickers are windows of the system: these answer as a person would, in the browser's own storage.
  await page.context().addInitScript(() => {
    const disk = () => navigator.storage.getDirectory()
    // Both pickers answer with fixed names, which exportProject and foldersOf look up again in the
    // same storage.
    Object.assign(window, {
      showSaveFilePicker: async () => (await disk()).getFileHandle('bundle', { create: true }),
      showDirectoryPicker: async () => (await disk()).getDirectoryHandle('Films', { create: true }),
    })
  })
  // An init script runs only when a document loads, so the page that is already open needs a
  // reload to get the pickers.
  await page.reload()
  const bundle = await exportProject(page)
  await openDialog(page)
  const problem = await importBundle(page, bundle)
  if (problem !== undefined) faults.push(`refused undamaged: ${problem}`)
  await openDialog(page)
  while (begun < FILES) {
    // Taken right after the check, with no await between them, so no two workers get the same
    // number and no more than FILES are begun.
    const count = ++begun
    const startedAt = performance.now()
    try {
      const problem = await importBundle(page, random() < 0.5 ? damage(bundle) : damageOneFile(bundle))
      outcomes[problem === undefined ? 'opened' : 'refused']++
      // An opened bundle leads away to the editor, so the dialog must be opened anew. After a
      // refusal it still stands there and takes the next file.
      if (problem === undefined) await openDialog(page)
      else if (!problem.includes(NAME)) faults.push(`${count} isn't named: ${problem}`)
    } catch (error) {
      // A timeout ends up here as well. It may come before an outcome was counted, so opened and
      // refused together can fall short of begun.
      faults.push(`${count}: ${(error as Error).message.split('\n').slice(0, 3).join(' ')}`)
      await openDialog(page)
    }
    slowestMs = Math.max(slowestMs, performance.now() - startedAt)
    if (count % NOTE_EVERY === 0) note()
  }
  await page.context().close()
}

async function exportProject(page: Page): Promise<Uint8Array> {
  await startProject(page, 'Harbour')
  await addText(page)
  await page.getByRole('button', { name: 'Assets', exact: true }).click()
  await dropFiles(page, await middleOf(page.getByRole('region', { name: 'Assets' }).first()), [boat])
  await page.getByRole('listbox', { name: 'Assets' }).getByRole('option').waitFor()
  // Leaving the page before this could export the project without the boat.
  await page.getByText('Saved', { exact: true }).waitFor()
  await page.goto('/projects')
  await page.getByRole('button', { name: 'More about Harbour' }).click()
  await page.getByRole('menuitem', { name: 'Export project…' }).click()
  await page.getByText('“Harbour” was exported').waitFor()
  const bytes = await page.evaluate(async () => {
    const disk = await navigator.storage.getDirectory()
    const file = await (await disk.getFileHandle('bundle')).getFile()
    // The bytes leave the page as a plain list of numbers and become a byte array again outside.
    return [...new Uint8Array(await file.arrayBuffer())]
  })
  return Uint8Array.from(bytes)
}

async function openDialog(page: Page): Promise<void> {
  await page.goto('/')
  await page.getByRole('main').getByRole('button', { name: 'New project' }).click()
  await page.getByRole('button', { name: 'Open an exported project…' }).click()
  const dialog = page.getByRole('dialog', { name: 'Open an exported project' })
  await dialog.getByRole('button', { name: 'Choose folder…' }).click()
  await dialog.getByText('Films', { exact: true }).waitFor()
}

/** Answers why the file was refused. */
async function importBundle(page: Page, bytes: Uint8Array): Promise<string | undefined> {
  const dialog = page.getByRole('dialog', { name: 'Open an exported project' })
  // Earlier imports have left their folders in Films, so only the difference tells: 5 before and 6
  // after means that the refused bundle left one.
  const before = await foldersOf(page)
  const file = { name: NAME, mimeType: 'application/zip', buffer: Buffer.from(bytes) }
  await dialog.getByLabel('Project file').setInputFiles(file)
  await dialog.getByRole('button', { name: 'Import project' }).click()
  const refusal = dialog.getByRole('alert')
  // Whichever shows first decides, the alert or the editor's timeline. If neither comes, the wait
  // throws after LONGEST_IMPORT_MS.
  await refusal.or(page.locator('[data-timeline-scroll-container]')).first().waitFor()
  if (!(await refusal.isVisible())) return undefined
  const left = (await foldersOf(page)) - before
  if (left > 0) faults.push(`a refused bundle left ${left} folders`)
  return refusal.innerText()
}

function foldersOf(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const disk = await navigator.storage.getDirectory()
    let count = 0
    // A directory handle tells no count, so its names are walked through.
    for await (const _name of (await disk.getDirectoryHandle('Films')).keys()) count++
    return count
  })
}

/** Packed anew, so that the archive's own sums are right and what reads the file meets the damage. */
function damageOneFile(bundle: Uint8Array): Uint8Array {
  const files = unzipSync(bundle)
  const names = Object.keys(files)
  // With 5 names, a draw of 0.5 gives 2.5 and so index 2.
  const name = names[Math.floor(random() * names.length)]!
  // The damaged entry comes after the spread and so replaces the whole one of that name. Level 0
  // stores the files without compressing them.
  return zipSync({ ...files, [name]: damage(files[name]!) }, { level: 0 })
}

function note(): void {
  const { opened, refused } = outcomes
  report(`${begun} bundles: ${opened} opened, ${refused} refused; slowest ${Math.round(slowestMs)} ms`)
}
