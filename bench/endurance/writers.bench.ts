/*
 * Lets several writers edit one project at once and then compares the file with what they were
 * told. The first run has two windows and two command loops on the same file; the second has two
 * homes whose copies a loop keeps in step. Both go from project to project until EDITS are made,
 * and the writers of a project share one EditCount, which tells them when to stop and `check` what
 * to expect. Losses go to `faults`, figures to `rows`.
 */
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll } from 'vitest'
import { connectDesktop } from '../../e2e/desktop-host'
import { addText, startProject, startStudio } from '../../e2e/studio'
import { openTerminal } from '../../e2e/terminal'
import type { Project } from '../../studio/document/records'
import { atomicWriteFile } from '../../studio/headless/lib/lifecycle-store'
import { faults, runOnce } from '../run-once'

/**
 * Several write one project without pause. Aim: whatever was answered as done is in the file afterwards, and no other
 * version had to be kept, as they never change the same thing. It needs a build.
 */
const EDITS = Number(process.env.ENDURANCE_EDITS ?? 1000)
const EDITS_A_PROJECT = 200
const COMMANDS_AT_ONCE = 2
const KEY_PAUSE_MS = 300
const SYNC_PAUSE_MS = 3000
const SAVED_MS = 60_000

const terminal = openTerminal()
const studio = await startStudio()
/**
 * Whatever is opened adds its own ending here, and the hook runs them from the last back to the
 * first. A home is thus removed only after the desktop connection that uses it has ended.
 */
const ends = [studio.close, terminal.close]
const desk = await openComputer()
/**
 * The window shares the desk's home and so its files; the laptop gets a home of its own and sees
 * only copies.
 */
const [window, laptop] = [await openComputer(desk.home), await openComputer()]
const rows: string[] = []
let names = 0

runOnce(`${EDITS} edits by two windows and the command line`, async () => {
  for (let edits = 0; edits < EDITS; ) {
    const { name, file } = await makeProject()
    const other = await window.open(desk.page.url())
    const count = new EditCount()
    await Promise.all([
      press(desk.page, count),
      press(other, count),
      ...Array.from({ length: COMMANDS_AT_ONCE }, (_, worker) => command(file, worker, count)),
    ])
    await allSaved(desk.page, other)
    check(name, file, count)
    // Each writer looks at the count only before an edit. If all four pass at 199, the project
    // ends with 203.
    edits += count.all
  }
})

runOnce(`${EDITS} edits on two computers that keep a folder in step`, async () => {
  for (let edits = 0; edits < EDITS; ) {
    const { name, file } = await makeProject()
    // The copy keeps the name of the project's folder, so that the desk's address opens it on the
    // laptop too. It has to be there before the laptop goes to that address.
    const copy = join(laptop.projects(), dirname(file).split('/').at(-1)!, 'project.json')
    cpSync(dirname(file), dirname(copy), { recursive: true })
    const other = await laptop.open(desk.page.url())
    const count = new EditCount()
    const sync = keepInStep(file, copy)
    await Promise.all([press(desk.page, count), press(other, count)])
    // Leaves time for about four rounds of copying after the last edit. The copying goes on until
    // both windows have saved, as a late save must still reach the other side.
    await delay(4 * SYNC_PAUSE_MS)
    await allSaved(desk.page, other)
    await sync.stop()
    check(`${name} at the desk`, file, count)
    check(`${name} on the laptop`, copy, count)
    edits += count.all
  }
})

afterAll(async () => {
  console.info(rows.join('\n'))
  for (const end of ends.reverse()) await end()
})

class EditCount {
  presses = 0
  readonly titles: string[] = []
  refused = 0

  get all(): number {
    // Refused commands are left out, so they are made up for by further edits.
    return this.presses + this.titles.length
  }
}

/** With a window of its own. Browsers keep two of one profile from opening the same project. */
async function openComputer(home = makeHome()) {
  const films = join(home, 'Films')
  const { page } = await studio.open()
  await connectDesktop(page, { home, picks: [films] }, (end) => ends.push(end))
  await page.reload()
  await page.getByRole('button', { name: 'Choose' }).click()
  await page.getByText('What do you want to create today?').waitFor()
  return {
    home,
    page,
    projects(): string {
      const accounts = join(films, 'Quobrix Studio', 'accounts')
      // The account's folder is looked up on each call. It has to exist by then, or this throws.
      return join(accounts, readdirSync(accounts)[0]!, 'projects')
    },
    async open(address: string): Promise<Page> {
      await page.goto(address)
      // Selects the layer that `press` copies.
      await page.locator('[data-timeline-item]').first().click()
      return page
    },
  }
}

function makeHome(): string {
  const home = realpathSync(mkdtempSync(join(tmpdir(), 'quobrix-writers-')))
  mkdirSync(join(home, 'Films'))
  ends.push(async () => rmSync(home, { recursive: true, force: true }))
  return home
}

async function makeProject(): Promise<{ name: string; file: string }> {
  const { page, projects } = desk
  const name = `Film ${++names}`
  await page.getByRole('tab', { name: 'Home' }).click()
  await startProject(page, name)
  await addText(page, 'window')
  // The word may still stand there from before the text was added, so the wait for it starts
  // later.
  await delay(SYNC_PAUSE_MS)
  await page.getByText('Saved', { exact: true }).waitFor()
  const files = readdirSync(projects()).map((id) => join(projects(), id, 'project.json'))
  // The folders don't tell the project's name, so each file is read. The counter keeps names apart
  // within a run.
  return { name, file: files.find((path) => read(path).name === name)! }
}

/** Each time one more layer on a track of its own. */
async function press(page: Page, count: EditCount): Promise<void> {
  await page.keyboard.press('Control+c')
  while (count.all < EDITS_A_PROJECT) {
    await page.keyboard.press('Control+v')
    count.presses++
    await delay(KEY_PAUSE_MS)
  }
}

async function command(file: string, worker: number, count: EditCount): Promise<void> {
  for (let at = 0; count.all < EDITS_A_PROJECT; at++) {
    // `at` moves on after a refusal too, so no text comes twice and `check` can look for each by
    // itself. The third try of worker 1 is `command 1-2`, from frame 12.
    const text = `command ${worker}-${at}`
    const ops = JSON.stringify([{ op: 'addText', text, from: at * 6, durationInFrames: 6 }])
    const { output } = await terminal.engine('edit', ops, '--project', file, '--in-place')
    if (output.ok) count.titles.push(text)
    else count.refused++
  }
}

/** As programs do that copy the newer of two files over the older one. */
function keepInStep(one: string, other: string) {
  let isOver = false
  const run = async () => {
    while (!isOver) {
      await delay(SYNC_PAUSE_MS)
      // The later time of change comes first; with equal times `one` counts as the newer.
      const [newer, older] = [one, other].sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs) as [
        string,
        string,
      ]
      const bytes = readFileSync(newer)
      // Equal files are left alone. Writing them anyway would give the older one a new time, and
      // the two would be copied back and forth for ever.
      if (!bytes.equals(readFileSync(older))) await atomicWriteFile(older, bytes)
    }
  }
  const running = run()
  return {
    async stop(): Promise<void> {
      // The loop sees this only at its next turn, so a pause that has begun still ends in a
      // comparison. Awaiting it makes sure that no copy is written while `check` reads.
      isOver = true
      await running
    },
  }
}

/** What others wrote last comes into a window within two looks at the file. */
async function allSaved(...pages: Page[]): Promise<void> {
  for (let look = 0; look < 2; look++) {
    await delay(5000)
    for (const page of pages) await page.getByText('Saved', { exact: true }).waitFor({ timeout: SAVED_MS })
  }
}

function check(name: string, file: string, count: EditCount): void {
  const texts = (read(file).timeline?.items ?? []).map((item) => item.text)
  const lost = count.titles.filter((title) => !texts.includes(title))
  if (lost.length > 0) faults.push(`${name}: lost of ${count.titles.length} commands: ${lost}`)
  // One of these texts was added by makeProject. After 150 presses 151 are expected, and one too
  // many is as much a fault as one too few.
  const own = texts.filter((text) => text === 'window').length - 1
  if (own !== count.presses) faults.push(`${name}: of ${count.presses} edits in windows ${own} are there`)
  const projects = dirname(dirname(file))
  // Another version is known by the project's name followed by a bracket. The space before it
  // keeps `Film 1` from matching `Film 10`.
  const copies = readdirSync(projects).filter((id) =>
    read(join(projects, id, 'project.json')).name.startsWith(`${read(file).name} (`),
  )
  if (copies.length > 0) faults.push(`${name}: ${copies.length} other versions`)
  rows.push(
    `${name}: ${count.presses} edits in windows, ${count.titles.length} by commands, ${count.refused} refused`,
  )
}

function read(file: string): Project {
  return JSON.parse(readFileSync(file, 'utf8'))
}
