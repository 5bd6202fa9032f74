/*
 * Puts a ready project into the browser's private storage and gives benchmarks a page from which
 * to open it. startStoredProject lets the studio itself create an empty project, leaves the
 * studio's page, makes the film with ffmpeg, has storeProject fill the project and its media
 * library, and loads the studio again. The film comes before the records, since they hold its
 * size. The benchmarks then share that one page and one table of rows.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import type { JSHandle, Page } from 'playwright-core'
import { afterAll } from 'vitest'
import type { Project } from '@/document/records'
import type { MediaMetadata, TranscriptEnvelope } from '@/storage/records'
import { startProject, startStudio } from '../../e2e/studio'
import { SETTLED_MS, startTable } from './page-tasks'

export interface StoredProject {
  project: Pick<Project, 'timeline'>
  media: MediaMetadata[]
  transcripts?: TranscriptEnvelope[]
}

type FilmFacts = 'id' | 'fileName' | 'fileSize' | 'width' | 'height' | 'fps' | 'duration'

/** As an import leaves it: the studio examines later what a record lacks. */
export function describeFilm(film: Pick<MediaMetadata, FilmFacts>, importedAt: number): MediaMetadata {
  return {
    ...film,
    mimeType: 'video/mp4',
    storageType: 'workspace',
    codec: 'avc',
    bitrate: 0,
    audioCodec: 'aac',
    audioCodecSupported: true,
    videoCodecSupported: true,
    fpsMeasured: true,
    sourceColor: null,
    thumbnailId: `thumbnail of ${film.id}`,
    tags: [],
    createdAt: importedAt,
    updatedAt: importedAt,
  }
}

/**
 * The sources are whole inputs with their -i, so they go before the codecs, which ffmpeg applies
 * to the output named after them. A high crf keeps the file small. When ffmpeg fails, execFileSync
 * throws and no film is returned.
 */
export function makeFilm(sources: readonly string[]): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'film-'))
  const file = join(folder, 'film.mp4')
  const codecs = ['-c:v', 'libx264', '-crf', '40', '-pix_fmt', 'yuv420p', '-c:a', 'aac']
  execFileSync(ffmpeg.path, ['-v', 'error', ...sources, ...codecs, file])
  const film = readFileSync(file)
  rmSync(folder, { recursive: true })
  return film
}

/** The built studio before it opens a project that lies in it already, with a table that is printed at the end. */
export async function startStoredProject({
  name,
  film,
  project,
  height = 900,
}: {
  name: string
  /** What ffmpeg makes the film of. */
  film: readonly string[]
  project(fileSize: number): StoredProject
  height?: number
}) {
  const studio = await startStudio()
  const { page } = await studio.open('/', { viewport: { width: 1600, height } })
  const { rows, measure } = await startTable(page)
  await startProject(page, name)
  // Gives the studio time to write the new project: storeProject reads its project.json and
  // rejects if the folder lacks one.
  await page.waitForTimeout(SETTLED_MS)
  // The same origin and so the same private storage, but without the studio running and writing to
  // it.
  await page.goto('/favicon.svg')
  const bytes = makeFilm(film)
  await storeProject(page, bytes, project(bytes.length))
  await page.goto('/')
  // Set after the setup, so that it holds for what the benchmarks do.
  page.setDefaultTimeout(20_000)
  afterAll(async () => {
    console.info(rows.join('\n'))
    await studio.close()
  })
  return {
    page,
    rows,
    measure,
    /** Until its first clips show. */
    async openProject() {
      // The name serves as a pattern, so it may be just a part of the link's text. A dot or
      // bracket in it would count as regular expression syntax.
      await page
        .getByRole('link', { name: new RegExp(name) })
        .first()
        .click()
      await page.locator('[data-timeline-item]').first().waitFor()
    },
  }
}

/** The one in the browser's private storage. */
export function findWorkspace(page: Page): Promise<JSHandle<FileSystemDirectoryHandle>> {
  return page.evaluateHandle(async () => {
    type Folder = FileSystemDirectoryHandle
    // Goes depth first, and the first folder that holds a projects folder wins: for a/b/projects
    // that is b. The caller gets a handle to an object in the page, which is lost at the next
    // navigation.
    const find = async (folder: Folder): Promise<Folder | undefined> => {
      for await (const [name, entry] of folder.entries()) {
        if (entry.kind !== 'directory') continue
        if (name === 'projects') return folder
        const found = await find(entry as Folder)
        if (found) return found
      }
      return undefined
    }
    return (await find(await navigator.storage.getDirectory()))!
  })
}

/** In place of the one empty project, as if it had been cut there. All media have the same film. */
async function storeProject(page: Page, film: Buffer, stored: StoredProject): Promise<void> {
  await page.evaluate(
    async ({ workspace, film, stored }) => {
      const { project, media, transcripts = [] } = JSON.parse(stored)
      type Folder = FileSystemDirectoryHandle
      const write = async (folder: Folder, name: string, data: string | Blob) => {
        const stream = await (await folder.getFileHandle(name, { create: true })).createWritable()
        await stream.write(data)
        await stream.close()
      }
      const projects = await workspace.getDirectoryHandle('projects')
      for await (const [, entry] of projects.entries()) {
        const folder = entry as Folder
        const stored = await (await folder.getFileHandle('project.json')).getFile()
        const record = JSON.parse(await stored.text())
        // Later values win: other fields that the studio wrote stay, while the timeline and the
        // time of change are replaced.
        await write(folder, 'project.json', JSON.stringify({ ...record, ...project, updatedAt: Date.now() }))
        const links = media.map(({ id }: { id: string }) => ({ id, addedAt: 1 }))
        await write(folder, 'media-links.json', JSON.stringify({ mediaIds: links }))
      }
      // atob gives one character for each byte, with codes from 0 to 255, so each code goes back
      // into one byte. The one Blob is written for all media.
      const bytes = new Blob([Uint8Array.from(atob(film), (char) => char.charCodeAt(0))])
      const canvas = new OffscreenCanvas(320, 180)
      canvas.getContext('2d')!.fillRect(0, 0, 160, 90)
      const thumbnail = await canvas.convertToBlob({ type: 'image/webp' })
      const library = await workspace.getDirectoryHandle('media', { create: true })
      const store = async (medium: { id: string; fileName: string }) => {
        const folder = await library.getDirectoryHandle(medium.id, { create: true })
        await write(folder, medium.fileName, bytes)
        await write(folder, 'thumbnail.jpg', thumbnail)
        await write(folder, 'metadata.json', JSON.stringify(medium))
      }
      // Limits how many files are open at once: 120 media go in batches of 50, 50 and 20.
      for (let at = 0; at < media.length; at += 50) await Promise.all(media.slice(at, at + 50).map(store))
      for (const transcript of transcripts) {
        // Looked up without creating it, so a transcript needs a medium that was stored above, or
        // this rejects. The file ends up in cache/ai inside that medium's folder.
        let folder = await library.getDirectoryHandle(transcript.mediaId)
        for (const name of ['cache', 'ai']) folder = await folder.getDirectoryHandle(name, { create: true })
        await write(folder, 'transcript.json', JSON.stringify(transcript))
      }
    },
    { workspace: await findWorkspace(page), film: film.toString('base64'), stored: JSON.stringify(stored) },
  )
}
