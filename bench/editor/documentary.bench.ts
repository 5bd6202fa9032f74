import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import { afterAll } from 'vitest'
import { startProject, startStudio } from '../../e2e/studio'
import { runOnce } from '../run-once'
import { FILM, FPS, makeDocumentary } from './documentary'
import { watchTasks } from './page-tasks'

/**
 * A film of two hours in the built studio. Aim: it opens in under 3 s, and nothing that people do all day holds the
 * page for over 50 ms of processor time.
 */
const NAME = 'Documentary'
const SETTLED_MS = 1500

const rows: string[] = []
const studio = await startStudio()
const { page } = await studio.open('/', { viewport: { width: 1600, height: 900 } })
const longestTasks = await watchTasks(page)
await startProject(page, NAME)
await page.waitForTimeout(SETTLED_MS)
await page.goto('/favicon.svg')
await storeDocumentary()
await page.goto('/')

const clips = page.locator('[data-timeline-item]')
const ruler = page.locator('[data-timeline-ruler]')
const panel = (name: string) => page.getByRole('button', { name, exact: true }).first()

measure('open', async () => {
  const startedAt = performance.now()
  await page
    .getByRole('link', { name: new RegExp(NAME) })
    .first()
    .click()
  await clips.first().waitFor()
  const clipsAt = performance.now()
  await page.waitForFunction(() => {
    const screen = document.querySelector<HTMLCanvasElement>('canvas[data-preview-screen]')
    return screen?.getContext('2d')?.getImageData(screen.width / 2, screen.height / 2, 1, 1).data[3]
  })
  const times = [clipsAt, performance.now()].map((time) => `${Math.round(time - startedAt)} ms`)
  rows.push(`open: clips after ${times[0]}, picture after ${times[1]}`)
  await delay(10_000)
})
measure('select a clip', () => clips.nth(3).click())
measure('select all', () => page.keyboard.press('Control+a'))
measure('select none', () => page.keyboard.press('Escape'))
measure('drag a clip', () => drag(0.5, 60))
measure('undo', () => page.keyboard.press('Control+z'))
measure('trim a clip', () => drag(0.99, -30))
measure('undo the trim', () => page.keyboard.press('Control+z'))
measure('zoom', () => turnWheel(0, 120, 'Control'))
measure('scroll', () => turnWheel(400, 0))
measure('scrub', async () => {
  const { x, y } = (await ruler.boundingBox())!
  await page.mouse.move(x + 100, y + 8)
  await page.mouse.down()
  await page.mouse.move(x + 700, y + 8, { steps: 20 })
  await page.mouse.up()
})
measure('split', () => page.keyboard.press('Control+k'))
measure('undo the split', () => page.keyboard.press('Control+z'))
measure('search the assets', () => page.getByRole('searchbox').first().fill('shot 12'))
measure('show all assets again', () => page.getByRole('searchbox').first().fill(''))
for (const name of ['Captions', 'Text', 'Assets']) {
  measure(`open ${name}`, () => panel(name).click({ timeout: 5000 }))
}
measure('select all with every panel visited', async () => {
  await ruler.click()
  await page.keyboard.press('Control+a')
})

afterAll(async () => {
  console.info(rows.join('\n'))
  await studio.close()
})

function measure(name: string, act: () => Promise<unknown>): void {
  runOnce(name, async () => {
    const longest = await longestTasks(async () => {
      await act().catch((error: Error) => rows.push(`${name}: ${error.message.split('\n')[0]}`))
      await delay(SETTLED_MS)
    })
    rows.push(`${name.padEnd(40)}longest tasks ${longest.map((ms) => Math.round(ms)).join(', ')} ms`)
  })
}

/** Presses the first clip in view at a share of its width. */
async function drag(share: number, byPx: number): Promise<void> {
  const { x, y, width, height } = (await clips.nth(3).boundingBox())!
  const [fromX, fromY] = [x + width * share, y + height / 2]
  await page.mouse.move(fromX, fromY)
  await page.mouse.down()
  await page.mouse.move(fromX + byPx, fromY, { steps: 20 })
  await page.mouse.up()
}

async function turnWheel(deltaX: number, deltaY: number, key?: string): Promise<void> {
  const { x, y, width } = (await ruler.boundingBox())!
  await page.mouse.move(x + width / 2, y + 100)
  if (key) await page.keyboard.down(key)
  for (let step = 0; step < 10; step++) await page.mouse.wheel(deltaX, step < 5 ? deltaY : -deltaY)
  if (key) await page.keyboard.up(key)
}

/** In place of the empty project, as if it had been cut there. */
async function storeDocumentary(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'documentary-'))
  const file = join(folder, 'film.mp4')
  const { seconds, width, height } = FILM
  const picture = ['-f', 'lavfi', '-i', `testsrc2=s=${width}x${height}:r=${FPS}:d=${seconds}`]
  const sound = ['-f', 'lavfi', '-i', `sine=f=440:d=${seconds}`, '-c:a', 'aac']
  const codec = ['-c:v', 'libx264', '-crf', '40', '-pix_fmt', 'yuv420p']
  execFileSync(ffmpeg.path, ['-v', 'error', ...picture, ...sound, ...codec, file])
  const film = readFileSync(file)
  rmSync(folder, { recursive: true })
  const documentary = makeDocumentary(film.length)
  await page.evaluate(
    async ({ film, documentary }) => {
      const { project, media } = JSON.parse(documentary)
      type Folder = FileSystemDirectoryHandle
      const findWorkspace = async (folder: Folder): Promise<Folder | undefined> => {
        for await (const [name, entry] of folder.entries()) {
          if (entry.kind !== 'directory') continue
          if (name === 'projects') return folder
          const found = await findWorkspace(entry as Folder)
          if (found) return found
        }
        return undefined
      }
      const write = async (folder: Folder, name: string, data: string | Blob) => {
        const stream = await (await folder.getFileHandle(name, { create: true })).createWritable()
        await stream.write(data)
        await stream.close()
      }
      const workspace = (await findWorkspace(await navigator.storage.getDirectory()))!
      const projects = await workspace.getDirectoryHandle('projects')
      for await (const [, entry] of projects.entries()) {
        const folder = entry as Folder
        const stored = await (await folder.getFileHandle('project.json')).getFile()
        const record = JSON.parse(await stored.text())
        await write(folder, 'project.json', JSON.stringify({ ...record, ...project, updatedAt: Date.now() }))
        const links = media.map(({ id }: { id: string }) => ({ id, addedAt: 1 }))
        await write(folder, 'media-links.json', JSON.stringify({ mediaIds: links }))
      }
      const bytes = new Blob([Uint8Array.from(atob(film), (char) => char.charCodeAt(0))])
      const library = await workspace.getDirectoryHandle('media', { create: true })
      const store = async (medium: { id: string; fileName: string }) => {
        const folder = await library.getDirectoryHandle(medium.id, { create: true })
        await write(folder, medium.fileName, bytes)
        await write(folder, 'metadata.json', JSON.stringify(medium))
      }
      for (let at = 0; at < media.length; at += 50) await Promise.all(media.slice(at, at + 50).map(store))
    },
    { film: film.toString('base64'), documentary: JSON.stringify(documentary) },
  )
}
