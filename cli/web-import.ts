/*
 * Turns a link or a web page into library assets that carry their source. Both ways make a folder
 * in the project, let the toolbelt fill it, and pass each file with its attribution to the
 * engine's `import` through `importWithSource`. A fetch folder is removed in the end, whereas that
 * of a successful capture stays, because the receipt points to the text map in it. Refusals come
 * back as outcomes; only an answer of the wrong kind is thrown here.
 */
import { mkdir, rm } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import {
  type Attribution,
  captureFolderName,
  captureViewport,
  provenanceAttribution,
  TEXT_MAP_FILE,
} from '@quobrix/desktop-bridge/toolbelt'
import { captureReceipt, captureTitle, fetchReceipt } from '@quobrix/desktop-bridge/web-receipts'
import { markUnfinished, settleUnfinished } from '@/headless/lib/unfinished-files'
import { loadProjectFile } from '@/headless/lib/workspace'
import { runEngineLineInService } from './engine-line'
import type { EngineOptions } from './engine-options'
import type { HeadlessToolbelt } from './settings'

export type Outcome = Pick<ToolReceipt, 'status' | 'summary' | 'data' | 'images'> &
  Partial<Pick<ToolReceipt, 'changedItemIds'>>

interface WebImport {
  projectFile: string
  engine: EngineOptions
  toolbelt: HeadlessToolbelt
}

type Link = NonNullable<ToolArgs<'import_assets'>['link']>
type Page = Partial<NonNullable<ToolArgs<'import_assets'>['page']>> & { url: string }

/** Brings the media behind a link into the library, with their source. */
export async function fetchLink(link: Link, { projectFile, engine, toolbelt }: WebImport): Promise<Outcome> {
  // Process id and time keep apart the folders of fetches that run side by side.
  const name = `fetch-${process.pid}-${Date.now()}`
  const folder = join(dirname(projectFile), 'authoring', '.quobrix', 'fetch', name)
  await mkdir(folder, { recursive: true })
  markUnfinished(folder)
  try {
    const answer = await toolbelt.perform({ op: 'fetch', ...link }, folder)
    if (answer.op !== 'fetch') return refusalOf(answer)
    const { file, provenance } = answer
    const { asset, refusal } = await importWithSource(
      join(folder, file),
      provenanceAttribution(provenance),
      engine,
    )
    if (!asset) return { status: 'error', summary: refusal }
    return { status: 'success', ...fetchReceipt(file, provenance, asset) }
  } finally {
    // The downloaded file goes too, so the import has to be over by now. The mark is settled last,
    // and thus covers the folder for as long as it exists.
    await rm(folder, { recursive: true, force: true })
    settleUnfinished(folder)
  }
}

/** The pictures of the page go into the library; its texts stay in the project. */
export async function capturePage(
  page: Page,
  { projectFile, engine, toolbelt }: WebImport,
): Promise<Outcome> {
  const projectFolder = dirname(projectFile)
  const { metadata } = loadProjectFile(projectFile).project
  // `||` rather than `??`: a width or height of 0 also falls back to 1920 or 1080.
  const size = captureViewport(metadata?.width || 1920, metadata?.height || 1080, page.width, page.height)
  const name = captureFolderName(page.url, String(Date.now()))
  const folder = join(projectFolder, 'authoring', 'captures', name)
  await mkdir(folder, { recursive: true })
  const { url, maxScreens = 6, scrollSeconds = 0 } = page
  const answer = await toolbelt.perform({ op: 'capture', url, maxScreens, scrollSeconds, ...size }, folder)
  if (answer.op !== 'capture') {
    // Only a capture that the toolbelt turns down loses its folder; when a later step returns a
    // failure, the folder stays.
    await rm(folder, { recursive: true, force: true })
    return refusalOf(answer)
  }

  const { textMap, provenance } = answer
  const title = captureTitle(provenance)
  const screens: object[] = []
  // Screens imported before the failure are not taken back, so the outcome names them: if the
  // third fails, `data.screens` holds the first two.
  const failed = (summary: string): Outcome => ({ status: 'error', summary, data: { screens } })
  for (const [index, { file, scrollY }] of textMap.screens.entries()) {
    const attribution = provenanceAttribution(provenance, `${title} (screen ${index + 1})`)
    const { asset, refusal } = await importWithSource(join(folder, file), attribution, engine)
    if (!asset) return failed(refusal)
    screens.push({ assetId: asset.assetId, file, scrollY })
  }
  let scrollVideo: object | null = null
  if (textMap.scroll) {
    const film = join(folder, 'scroll.mp4')
    const attribution = provenanceAttribution(provenance, `${title} (scroll)`)
    try {
      // In ffmpeg's pattern a percent sign starts a number, so those of the folder are doubled:
      // `50%` becomes `50%%`. The file name is joined afterwards, as its `%05d` has to stay: frame
      // 7 is `frame-00007.jpg`.
      const frames = join(folder, textMap.scroll.folder).replaceAll('%', '%%')
      await toolbelt.encodeFrames(join(frames, 'frame-%05d.jpg'), textMap.scroll.fps, film)
    } catch (error) {
      return failed((error as Error).message)
    }
    const { asset, refusal } = await importWithSource(film, attribution, engine)
    if (!asset) return failed(refusal)
    scrollVideo = { assetId: asset.assetId, durationSeconds: asset.duration ?? null }
  }

  // Relative and with forward slashes on each system, so the path doesn't depend on where the
  // project lies.
  const path = relative(projectFolder, join(folder, TEXT_MAP_FILE)).split(sep).join('/')
  return { status: 'success', ...captureReceipt(path, textMap, provenance, { screens, scrollVideo }) }
}

function refusalOf(answer: Awaited<ReturnType<HeadlessToolbelt['perform']>>): Outcome {
  // Callers come here with whatever isn't the answer to their request; anything but an error then
  // breaks the protocol.
  if (answer.op !== 'error') throw new Error(`The toolbelt answered "${answer.op}".`)
  const { refused, message } = answer
  return { status: refused ? 'invalid' : 'error', summary: message, data: { refused } }
}

async function importWithSource(
  file: string,
  attribution: Attribution,
  engine: EngineOptions,
): Promise<{ asset: Record<string, unknown>; refusal?: undefined } | { asset?: undefined; refusal: string }> {
  const words = ['import', file, '--attribution', JSON.stringify(attribution)]
  // What remains of the answer without `ok`, `command` and `error` is the asset, with fields such
  // as `assetId` and `duration`.
  const { ok, command: _, error, ...asset } = await runEngineLineInService(words, engine)
  return ok ? { asset } : { refusal: error?.message ?? 'The engine refused the import.' }
}
