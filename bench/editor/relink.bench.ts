/*
 * Times how long the studio takes to notice that the films of a project are gone, and to find them
 * again in a folder that is picked once. Two benchmarks, one in the desktop window and one in a
 * browser, start an empty project, leave the studio's page and write films and records behind its
 * back. Then relink opens the project, waits for the notice, picks the folder and prints both
 * times. Both benchmarks draw on the same made lists of films and records.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll } from 'vitest'
import { chooseFolder, lookInto, openStudioWindow } from '../../e2e/desktop-window'
import { startProject, startStudio } from '../../e2e/studio'
import type { MediaMetadata } from '../../studio/storage/records'
import { runOnce } from '../run-once'
import { describeFilm, findWorkspace } from './stored-project'

/**
 * Years of footage on a disk that has another name now, found again in one round. Aim: well below a minute. It needs a
 * build.
 */
const FILMS = Number(process.env.RELINKED_FILMS ?? 10_000)
/**
 * Film 150 and film 250 are both C0051.mp4 with 2,097,202 bytes, on Card 1 and on Card 2, so name
 * and size alone don't tell which is which.
 */
const FILMS_A_CARD = 100
/** More than the window fetches whole. */
const FILM_BYTES = 2 * 1024 * 1024
const SHOT_AT = 1_700_000_000
const MOST_MS = 600_000
const SAVED_MS = 3000

/**
 * Run from last to first: the browser's context closes before its profile folder is removed, and
 * the studio that was started first ends last.
 */
const ends: (() => Promise<void>)[] = []
afterAll(async () => {
  for (const end of ends.reverse()) await end()
}, MOST_MS)

/** Cameras count anew on each card, and fill their cards alike. */
const films = Array.from({ length: FILMS }, (_, at) => ({
  card: `Card ${Math.floor(at / FILMS_A_CARD)}`,
  size: FILM_BYTES + (at % FILMS_A_CARD),
  shotAt: SHOT_AT + at * 60,
  name: `C${String((at % FILMS_A_CARD) + 1).padStart(4, '0')}.mp4`,
}))
/**
 * Keeps the order of films, since both benchmarks pair the two lists by index. The time goes from
 * seconds to milliseconds here.
 */
const media = films.map(({ name, size, shotAt }, at): MediaMetadata => {
  const film = {
    id: `film-${at}`,
    fileName: name,
    fileSize: size,
    width: 1920,
    height: 1080,
    fps: 25,
    duration: 10,
  }
  // What stands after describeFilm replaces its values, so these records don't say that the film
  // lies in the workspace.
  return {
    ...describeFilm(film, SHOT_AT * 1000),
    storageType: 'handle',
    thumbnailId: undefined,
    fileLastModified: shotAt * 1000,
  }
})
const links = JSON.stringify({ mediaIds: media.map(({ id }) => ({ id, addedAt: 1 })) })

runOnce(`${FILMS} films, in the desktop window`, async () => {
  const { home, profile } = await openStudioWindow((end) => ends.push(end))
  const { page } = await lookInto(profile)
  await chooseFolder(page)
  await startProject(page, 'Archive')
  // The project's folder is looked up on the disk below. With none there yet, join would throw on
  // undefined.
  await page.waitForTimeout(SAVED_MS)
  // Stays on the same origin but leaves the studio, so that it doesn't run while its files change.
  await page.goto(new URL('/favicon.svg', page.url()).href)

  const accounts = join(home, 'Quobrix Studio', 'accounts')
  const root = join(accounts, readdirSync(accounts)[0]!)
  const projects = join(root, 'projects')
  writeFileSync(join(projects, readdirSync(projects)[0]!, 'media-links.json'), links)
  for (const [at, { card, name, size, shotAt }] of films.entries()) {
    const path = join(home, 'Disk', card, name)
    mkdirSync(join(home, 'Disk', card), { recursive: true })
    writeFileSync(path, '')
    // Gives the file its full size without writing 2 MB for each film. The time is set afterwards,
    // as truncating sets a new one.
    truncateSync(path, size)
    utimesSync(path, shotAt, shotAt)
    const folder = join(root, 'media', media[at]!.id)
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'metadata.json'), JSON.stringify(media[at]))
    // Holds the path from before the rename, so that after renameSync each of these links leads
    // nowhere.
    writeFileSync(join(folder, 'source.link.json'), JSON.stringify({ version: 1, path }))
  }
  renameSync(join(home, 'Disk'), join(home, 'Renamed disk'))
  await relink(page, 'desktop', async () => {
    await page.getByRole('button', { name: 'Choose', exact: true }).click()
  })
})

runOnce(`${FILMS} films, in a browser`, async () => {
  const studio = await startStudio()
  ends.push(studio.close)
  const profile = mkdtempSync(join(tmpdir(), 'relink-'))
  ends.push(async () => rmSync(profile, { recursive: true, force: true, maxRetries: 20 }))
  const { page } = await studio.open('/', { profile })
  ends.push(() => page.context().close())
  // Takes effect from the next navigation on. Disk is looked up when the picker is called, so it
  // may be created after this.
  await page.addInitScript(() => {
    const showDirectoryPicker = async () =>
      (await navigator.storage.getDirectory()).getDirectoryHandle('Disk')
    Object.assign(window, { showDirectoryPicker })
  })
  await startProject(page, 'Archive')
  await page.waitForTimeout(SAVED_MS)
  await page.goto('/favicon.svg')
  // storeFilms runs in the page and can't reach the values of this module, so it gets them all as
  // its argument.
  await page.evaluate(storeFilms, { workspace: await findWorkspace(page), films, media, links })
  await relink(page, 'browser', async () => {})
})

/** In private storage, where nobody says when a file was written. */
async function storeFilms(stored: {
  workspace: FileSystemDirectoryHandle
  films: typeof films
  media: typeof media
  links: string
}): Promise<void> {
  type Folder = FileSystemDirectoryHandle
  const write = async (folder: Folder, name: string, data: string | Uint8Array<ArrayBuffer>) => {
    const file = await folder.getFileHandle(name, { create: true })
    const stream = await file.createWritable()
    await stream.write(data)
    await stream.close()
    return file.getFile()
  }
  const storage = await navigator.storage.getDirectory()
  for await (const project of (await stored.workspace.getDirectoryHandle('projects')).values()) {
    await write(project as Folder, 'media-links.json', stored.links)
  }
  const library = await stored.workspace.getDirectoryHandle('media', { create: true })
  const disk = await storage.getDirectoryHandle('Disk', { create: true })
  const store = async ({ card, name, size }: (typeof films)[number], at: number) => {
    // FILM_BYTES is a multiple of 1024, so this makes 1 to 100 bytes: 51 for film 250. The record
    // takes on this size, and the time that the written file tells.
    const film = new Uint8Array((size % 1024) + 1)
    const { lastModified } = await write(await disk.getDirectoryHandle(card, { create: true }), name, film)
    const medium = { ...stored.media[at]!, fileSize: film.length, fileLastModified: lastModified }
    const folder = await library.getDirectoryHandle(medium.id, { create: true })
    await write(folder, 'metadata.json', JSON.stringify(medium))
  }
  // No more than 50 films are written at once. Adding index to at keeps film and record paired:
  // index 3 of the second batch is film 53.
  for (let at = 0; at < stored.films.length; at += 50) {
    await Promise.all(stored.films.slice(at, at + 50).map((film, index) => store(film, at + index)))
  }
}

async function relink(page: Page, place: string, pick: () => Promise<void>): Promise<void> {
  await page.goto(new URL('/', page.url()).href)
  const times = [performance.now()]
  await page
    .getByRole('link', { name: /Archive/ })
    .first()
    .click()
  const notice = page.getByRole('listitem').filter({ hasText: 'cannot be found' })
  const locate = notice.getByRole('button', { name: 'Locate…' })
  await locate.waitFor({ timeout: MOST_MS })
  times.push(performance.now())
  await locate.click()
  await pick()
  // The text is looked up anew until no match is left, so one remaining notice keeps the clock
  // running.
  await page.getByText('cannot be found').first().waitFor({ state: 'detached', timeout: MOST_MS })
  times.push(performance.now())
  // Each time less the one before it: 1000, 5200 and 30,200 ms give 4.2 s and 25.0 s. As slice
  // drops the first time, times[at] is the earlier one.
  const [missed, found] = times.slice(1).map((time, at) => `${((time - times[at]!) / 1000).toFixed(1)} s`)
  console.log(`${place}: missed after ${missed}, found again after ${found}`)
}
