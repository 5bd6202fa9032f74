/*
 * Brings web material into the library through the desktop program, either the media behind a link
 * or a page as pictures and a text map. Both ways check for the toolbelt, ask for approval, make
 * an output folder, run one job and import what it wrote there. The folder of a download is only a
 * stopover and is removed afterwards; that of a successful capture stays, because the receipt
 * points to the text map in it. The guard is checked around the job and after each single file is
 * read, before anything is imported.
 */
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import {
  captureFolderName,
  captureViewport,
  provenanceAttribution,
  TEXT_MAP_FILE,
  type TextMap,
  type ToolbeltJobAnswer,
  type ToolbeltJobRequest,
} from '@quobrix/desktop-bridge/toolbelt'
import { captureReceipt, captureTitle, fetchReceipt } from '@quobrix/desktop-bridge/web-receipts'
import type { EditGuard } from '@/base/abort-guard'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { newId } from '@/base/ids'
import { CurrentProjectStore } from '@/document/core/project-store'
import { encodeImageSequence } from '@/storage/library/image-sequences'
import { currentWorkspaceRoot } from '@/storage/session'
import { nativeEntryOf } from '@/storage/workspace/native-storage'
import { projectPath, splitFileName } from '@/storage/workspace/paths'
import {
  makeFolder,
  readDirectoryFiles,
  readWorkspaceFile,
  removeEntry,
} from '@/storage/workspace/workspace-files'
import { ToolCallError } from '../../core/errors'
import { fact } from '../../core/facts'
import type { HandlerContext, ToolResult } from '../../records'

type Link = NonNullable<ToolArgs<'import_assets'>['link']>
type Page = NonNullable<ToolArgs<'import_assets'>['page']>
/**
 * The requests that do work and write into a folder; a cancel only names the key of another job.
 */
type WorkRequest = Exclude<ToolbeltJobRequest, { op: 'cancel' }>
type WorkContext = Pick<HandlerContext, 'approve' | 'importAsset' | 'onProgress'>

const NEEDS_APP = 'Fetching links and capturing pages need the Quobrix Mac app.'
const KEEPS_SOURCE =
  'Adds library assets with their source. No timeline placement, transcription, upload, paid work or undo entry.'

/** Downloads the media behind a link into the library. */
export async function fetchLink(
  link: Link,
  projectId: string,
  guard: EditGuard,
  { approve, importAsset, onProgress }: WorkContext,
): Promise<ToolResult> {
  // Checked before approval, so the person isn't asked about a job that can't run. askToolbelt
  // checks again, as the bridge may have changed by then.
  assertToolbelt()
  const site = new URL(link.url).host
  await approve({
    summary: `Download ${link.audioOnly ? 'the sound' : 'media'} from ${site}`,
    details: [fact('address', `Download ${link.url}, at most 2 GiB.`, { url: link.url }), KEEPS_SOURCE],
  })
  // One key names both the job and its folder, so two downloads don't share a folder.
  const key = newId()
  const path = projectPath(projectId, 'authoring', '.quobrix', 'fetch', `fetch-${key}`)
  const root = currentWorkspaceRoot()
  try {
    onProgress(`Downloading from ${site}`)
    // The folder is made inside the try, so it is removed even if the job fails.
    const answer = await askToolbelt({ op: 'fetch', key, ...(await outputFolder(path)), ...link }, guard)
    if (answer.op !== 'fetch') throw refusalOf(answer)
    const { file, provenance } = answer
    const asset = await importFile([...path, file], provenanceAttribution(provenance), guard, importAsset)
    return withAssets(fetchReceipt(file, provenance, asset))
  } finally {
    // A failed clean-up is swallowed, as it would otherwise replace the result or the error that
    // came first.
    await removeEntry(root, path, { recursive: true }).catch(() => {})
  }
}

/** The pictures of the page go into the library; its texts stay in the project. */
export async function capturePage(
  { url, width, height, maxScreens, scrollSeconds }: Page,
  projectId: string,
  guard: EditGuard,
  { approve, importAsset, onProgress }: WorkContext,
): Promise<ToolResult> {
  assertToolbelt()
  const site = new URL(url).host
  await approve({
    summary: `Capture a page of ${site}`,
    details: [
      fact(
        'address',
        `Open ${url} in a private window and take at most ${maxScreens} screenshots${scrollSeconds > 0 ? ` and a scroll video of ${scrollSeconds} s` : ''}.`,
        { url },
      ),
      KEEPS_SOURCE,
    ],
  })
  const key = newId()
  const folder = ['authoring', 'captures', captureFolderName(url, key)]
  const path = projectPath(projectId, ...folder)
  const canvas = CurrentProjectStore.getState().currentProject?.metadata
  // Zero falls back like a missing value, so without a usable canvas the shape comes from 1920 by
  // 1080. A width or height from the call is passed along with it.
  const size = captureViewport(canvas?.width || 1920, canvas?.height || 1080, width, height)
  onProgress(`Capturing ${site}`)
  const answer = await askToolbelt(
    { op: 'capture', key, ...(await outputFolder(path)), url, maxScreens, scrollSeconds, ...size },
    guard,
  )
  if (answer.op !== 'capture') {
    // The folder was made before the job ran, so a job without a capture must not leave it behind.
    await removeEntry(currentWorkspaceRoot(), path, { recursive: true })
    throw refusalOf(answer)
  }

  const { textMap, provenance } = answer
  const title = captureTitle(provenance)
  const screens: object[] = []
  // Imports run one at a time, so progress counts up and the receipt lists the screens in the
  // order of the text map.
  for (const [index, { file, scrollY }] of textMap.screens.entries()) {
    onProgress(`Importing screenshot ${index + 1} of ${textMap.screens.length}`)
    const attribution = provenanceAttribution(provenance, `${title} (screen ${index + 1})`)
    const { assetId } = await importFile([...path, file], attribution, guard, importAsset)
    screens.push({ assetId, file, scrollY })
  }
  let scrollVideo: object | null = null
  if (textMap.scroll) {
    onProgress('Making the scroll video')
    const { data } = await withScrollVideo(path, textMap.scroll, (film) => {
      // Encoding takes time, so the guard is checked once more before the film goes into the
      // library.
      guard.assertCurrent()
      return importAsset(film, provenanceAttribution(provenance, `${title} (scroll)`))
    })
    // An unknown duration becomes null, so the receipt still has the field.
    const { assetId, durationSeconds = null } = (data as { asset: ImportedAsset }).asset
    scrollVideo = { assetId, durationSeconds }
  }
  // Relative to the project, unlike path, which projectPath has built for the workspace.
  const textMapPath = [...folder, TEXT_MAP_FILE].join('/')
  return withAssets(captureReceipt(textMapPath, textMap, provenance, { screens, scrollVideo }))
}

interface ImportedAsset {
  assetId: string
  durationSeconds?: number
}

function withAssets({ summary, data }: { summary: string; data: object }): ToolResult {
  // The two flags come last, so nothing in the receipt's data can override them.
  return { summary, data: { ...data, timelineChanged: false, undoable: false } }
}

function assertToolbelt(): void {
  if (!getDesktopBridge()?.toolbelt) throw new ToolCallError('denied', NEEDS_APP)
}

/** The folder as the host knows it. */
async function outputFolder(path: readonly string[]): Promise<Pick<WorkRequest, 'session' | 'out'>> {
  const entry = nativeEntryOf(await makeFolder(currentWorkspaceRoot(), path))
  // The host program can only write to a folder that it knows, so one without a native directory
  // entry is refused.
  if (entry?.kind !== 'directory') throw new ToolCallError('denied', NEEDS_APP)
  return { session: entry.session, out: { ...entry, kind: entry.kind } }
}

/** The job ends with the call. */
async function askToolbelt(
  request: WorkRequest,
  { signal, assertCurrent }: EditGuard,
): Promise<ToolbeltJobAnswer> {
  const bridge = getDesktopBridge()
  if (!bridge?.toolbelt) throw new ToolCallError('denied', NEEDS_APP)
  // A signal that has already aborted fires no further event, so the listener below would miss it.
  assertCurrent()
  // Sends the key of the running job; a cancel that fails is ignored, since the call is ending
  // anyway.
  const cancel = () => void bridge.toolbelt?.({ op: 'cancel', key: request.key }).catch(() => {})
  signal.addEventListener('abort', cancel, { once: true })
  try {
    return await bridge.toolbelt(request)
  } finally {
    signal.removeEventListener('abort', cancel)
    // Throws in place of the answer, or of the job's own error, if the call ended in the meantime.
    assertCurrent()
  }
}

function refusalOf(answer: ToolbeltJobAnswer): Error {
  // An answer of the wrong kind is an internal error, while one with op error becomes a tool error
  // with its message.
  if (answer.op !== 'error') return new Error(`The toolbelt answered "${answer.op}".`)
  const { refused, message } = answer
  return new ToolCallError(refused ? 'invalid' : 'error', message, { refused })
}

async function importFile(
  path: readonly string[],
  attribution: Parameters<HandlerContext['importAsset']>[1],
  guard: EditGuard,
  importAsset: HandlerContext['importAsset'],
): Promise<ImportedAsset> {
  const file = await readWorkspaceFile(currentWorkspaceRoot(), path)
  guard.assertCurrent()
  if (!file) throw new Error(`${path.at(-1)} is missing.`)
  const { data } = await importAsset(file, attribution)
  return (data as { asset: ImportedAsset }).asset
}

async function withScrollVideo<Result>(
  path: readonly string[],
  { folder, fps }: NonNullable<TextMap['scroll']>,
  use: (film: File) => Promise<Result>,
): Promise<Result> {
  // Takes every file of the folder as a frame and sorts by name, so the names must sort in playing
  // order.
  const frames = await readDirectoryFiles(currentWorkspaceRoot(), [...path, folder])
  const inOrder = frames.sort((one, other) => one.name.localeCompare(other.name)).map(({ blob }) => blob)
  // The film gets a fixed name but keeps the encoder's extension and type.
  return encodeImageSequence(inOrder, fps, (film) =>
    use(new File([film], `scroll${splitFileName(film.name).extension}`, { type: film.type })),
  )
}
