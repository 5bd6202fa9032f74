/*
 * Runs the studio's page against real folders on the disk and checks both sides: what the page
 * shows, and what lies in the account's folder. The films are made once in the first home, and the
 * second test copies them from there into its own. Each test connects its page to a home and
 * reloads it, because the desktop's storage is there only from the next load on. The array of
 * picks is shared with the host, so a path must be pushed before the click that asks for it.
 */
import { execFile } from 'node:child_process'
import { appendFile, copyFile, mkdir, readdir, readFile, rename, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { resolveMediaFile } from '../studio/headless/lib/workspace'
import { connectDesktop, homeOfTests } from './desktop-host'
import { addText, startProject, studioOfTests } from './studio'

/**
 * Each test has a home of its own, so the first entry among the accounts or projects of a home can
 * only come from that test.
 */
const studio = studioOfTests()
const home = homeOfTests()
const otherHome = homeOfTests()
const cardsHome = homeOfTests()
const films = join(home, 'Films')

beforeAll(async () => {
  // Noise: too large to be fetched whole.
  const picture = ['-f', 'lavfi', '-i', 'nullsrc=s=640x360:r=30:d=3,geq=random(1)*255:128:128']
  for (const name of ['harbour.mp4', 'market.mp4']) {
    await promisify(execFile)(ffmpeg.path, [
      ...['-v', 'error', ...picture, '-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-crf', '20'],
      join(home, name),
    ])
  }
  // Guards the premise of the tests: 2 ** 21 bytes are 2 MiB, and a smaller film might be read in
  // one go, which would leave reading in parts untried.
  expect((await stat(join(home, 'harbour.mp4'))).size).toBeGreaterThan(2 ** 21)
})

test('the desktop keeps projects in a folder, and films where they lie', async () => {
  const { page, messages } = await studio.open()
  // The host empties this array with each pick. Later paths have to be pushed into the same array,
  // since a new one would not reach it.
  const picks = [films]
  await connectDesktop(page, { home, picks })
  await page.reload()
  await page.getByRole('button', { name: 'Choose' }).click()
  await page.getByRole('button', { name: 'Widescreen 1920 × 1080' }).click()
  await page.getByLabel('Name', { exact: true }).fill('Harbour')
  await page.keyboard.press('Enter')

  picks.push(join(home, 'harbour.mp4'))
  await page.getByRole('button', { name: 'More ways to import' }).click()
  await page.getByRole('menuitem', { name: 'Import and leave the file where it is' }).click()
  const library = page.getByRole('listbox', { name: 'Assets' })
  await library.getByRole('option', { name: 'harbour.mp4' }).waitFor()
  const panel = (await page.getByRole('region', { name: 'Assets' }).first().boundingBox())!
  await drop(page, panel.x + panel.width / 2, panel.y + panel.height / 2, join(home, 'market.mp4'))
  await library.getByRole('option', { name: 'market.mp4' }).waitFor()

  await page.reload()
  await library.getByRole('option').nth(1).waitFor()
  const root = await accountFolder(home)
  const [project] = await readdir(join(root, 'projects'))
  expect(JSON.parse(await readFile(join(root, 'projects', project!, 'project.json'), 'utf8')).name).toBe(
    'Harbour',
  )
  // Each entry in the media folder is named by its id, and resolving it must lead to the film's
  // own place in the home, not to a copy within the workspace.
  const linked = (await readdir(join(root, 'media'))).map((id) => resolveMediaFile(root, id))
  expect(linked.sort()).toEqual([join(home, 'harbour.mp4'), join(home, 'market.mp4')])
  expect(messages).toEqual([])
})

test('films of two cards, which share their names, are found again in a folder that was moved', async () => {
  const shoot = join(cardsHome, 'Shoot')
  for (const [card, film] of Object.entries({ A: 'harbour.mp4', B: 'market.mp4' })) {
    await mkdir(join(shoot, card), { recursive: true })
    await copyFile(join(home, film), join(shoot, card, 'C0001.mp4'))
  }
  // Both films come from the same command and could be equal byte for byte. This appends an empty
  // "free" box of MP4: four bytes for its length, 8, and four for its name. The file of card B
  // becomes eight bytes longer and still plays, so the two can be told apart although both are
  // called C0001.mp4.
  await appendFile(join(shoot, 'B', 'C0001.mp4'), '\0\0\0\bfree')
  const { page } = await studio.open()
  const picks = [join(cardsHome, 'Films')]
  await connectDesktop(page, { home: cardsHome, picks })
  await page.reload()
  await page.getByRole('button', { name: 'Choose' }).click()
  await startProject(page, 'Harbour')
  for (const [at, card] of ['A', 'B'].entries()) {
    picks.push(join(shoot, card, 'C0001.mp4'))
    await page.getByRole('button', { name: 'More ways to import' }).click()
    await page.getByRole('menuitem', { name: 'Import and leave the file where it is' }).click()
    // The index grows with the cards: after A the first option must be there, after B the second.
    // Without this wait the next import could begin before the last is done.
    await page.getByRole('listbox', { name: 'Assets' }).getByRole('option').nth(at).waitFor()
  }
  const root = await accountFolder(cardsHome)
  const linked = async () => (await readdir(join(root, 'media'))).map((id) => resolveMediaFile(root, id))
  const before = await linked()

  const archive = join(cardsHome, 'Archive')
  await mkdir(archive)
  await rename(shoot, join(archive, 'Harbour shoot'))
  await page.reload()
  // The folder that is picked is the parent of the renamed one, so the films lie two levels below
  // it, as in "Harbour shoot/A/C0001.mp4".
  picks.push(archive)
  const notice = page.getByRole('listitem').filter({ hasText: '2 files cannot be found' })
  await notice.getByRole('button', { name: 'Locate…' }).click()
  await page.getByText('Relinked 2 files').waitFor()
  // Only the front of each path may change: "Shoot/A/C0001.mp4" becomes "Archive/Harbour
  // shoot/A/C0001.mp4". As the order is compared too, a mix-up of A and B would fail here.
  expect(await linked()).toEqual(before.map((path) => path?.replace(shoot, join(archive, 'Harbour shoot'))))
})

test('work stays in the page when its file is damaged, and one click writes it anew', async () => {
  const { page } = await studio.open()
  await connectDesktop(page, { home: otherHome, picks: [join(otherHome, 'Films')] })
  await page.reload()
  await page.getByRole('button', { name: 'Choose' }).click()
  await startProject(page, 'Market')
  await addText(page, 'Fish')
  await page.getByText('Saved', { exact: true }).waitFor()
  const projects = join(await accountFolder(otherHome), 'projects')
  const folder = join(projects, (await readdir(projects))[0]!)
  // Cut off in the middle, so it can't be parsed. The wait for "Saved" comes first, or the page's
  // own save could replace this text.
  await writeFile(join(folder, 'project.json'), '{"id":')

  await page.getByText('The damaged file stays beside it.').waitFor()
  await page.getByRole('button', { name: 'Not saved. Try again' }).click()
  await page.getByText('Saved', { exact: true }).waitFor()
  const { timeline } = JSON.parse(await readFile(join(folder, 'project.json'), 'utf8'))
  expect(timeline.items.map(({ text }: { text: string }) => text)).toEqual(['Fish'])
  // The broken text must survive the new save under another name, with its contents unchanged.
  const damaged = (await readdir(folder)).find((name) => name.startsWith('project.damaged-'))
  expect(await readFile(join(folder, damaged!), 'utf8')).toBe('{"id":')
})

async function accountFolder(home: string): Promise<string> {
  const accounts = join(home, 'Films', 'Quobrix Studio', 'accounts')
  return join(accounts, (await readdir(accounts))[0]!)
}

/** As from the person's file browser. */
async function drop(page: Page, x: number, y: number, file: string): Promise<void> {
  const devtools = await page.context().newCDPSession(page)
  const data = { items: [], files: [file], dragOperationsMask: 1 }
  // The browser takes a drop only after the drag has entered and moved over the target, so the
  // order matters.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await devtools.send('Input.dispatchDragEvent', { type, x, y, data })
  }
}
