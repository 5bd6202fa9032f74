import type { NativeEntry, PickKind } from '@quobrix/desktop-bridge/native-storage'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { AccountScopeChangedError, currentAccount } from '../session'
import { freeFileName } from './exports'
import {
  connectStorageSession,
  handleOfEntry,
  hasNativeStorage,
  nativeStorageRequest,
} from './native-storage'
import { shareWithHost } from './page-files'

interface FolderQuestion {
  /** The browser opens each purpose in the folder that was picked for it last. */
  id: string
  mode: 'read' | 'readwrite'
  /** Above the desktop's dialog. */
  title: string
  startIn?: 'documents'
  /** The desktop answers the workspace that it finds or makes in the folder. */
  isWorkspace?: boolean
}

interface FileQuestion {
  id: string
  title: string
  multiple: boolean
  /** Extensions by MIME type. */
  accept: Record<string, string[]>
}

interface SaveQuestion {
  id: string
  startIn?: 'documents'
  suggestedName: string
  types?: { description: string; accept: Record<string, string[]> }[]
}

export interface SavePlace {
  file: FileSystemFileHandle
  /** Browsers keep it to themselves. */
  folder?: FileSystemDirectoryHandle
}

type RemovableFile = FileSystemFileHandle & { remove?(): Promise<void> }

/** The browser's own, which the DOM types lack. */
interface BrowserPickers {
  showDirectoryPicker?(options: Omit<FolderQuestion, 'title'>): Promise<FileSystemDirectoryHandle>
  showOpenFilePicker?(options: object): Promise<FileSystemFileHandle[]>
  showSaveFilePicker?(options: SaveQuestion): Promise<FileSystemFileHandle>
}

type DroppedItem = DataTransferItem & { getAsFileSystemHandle?(): Promise<FileSystemHandle | null> }

const log = createLogger('SystemPicker')

export function canPickFolder(): boolean {
  return hasNativeStorage() || browser().showDirectoryPicker !== undefined
}

export function canPickFiles(): boolean {
  return hasNativeStorage() || browser().showOpenFilePicker !== undefined
}

export function canPickSavePlace(): boolean {
  return hasNativeStorage() || browser().showSaveFilePicker !== undefined
}

/** Like the others it rejects with an `AbortError` when the person closes the dialog. */
export async function pickFolder(question: FolderQuestion): Promise<FileSystemDirectoryHandle> {
  const { title, isWorkspace, ...options } = question
  if (!hasNativeStorage()) {
    const { showDirectoryPicker } = browser()
    if (!showDirectoryPicker) throw new TextError(newReason('errors.noFolders'))
    return showDirectoryPicker(options)
  }
  const kind = isWorkspace ? 'workspace' : 'directory'
  const [folder] = await pickOnDesktop({ kind, mode: options.mode, title, multiple: false })
  return folder as FileSystemDirectoryHandle
}

export async function pickFiles(question: FileQuestion): Promise<FileSystemFileHandle[]> {
  const { id, title, multiple, accept } = question
  if (!hasNativeStorage()) {
    return browser().showOpenFilePicker!({ id, multiple, types: [{ description: title, accept }] })
  }
  const picked = await pickOnDesktop({ kind: 'file', mode: 'read', title, multiple })
  return picked as FileSystemFileHandle[]
}

/** On the desktop the person picks the folder; a file that is there already stays. */
export async function pickSavePlace(question: SaveQuestion): Promise<SavePlace> {
  if (!hasNativeStorage()) return { file: await browser().showSaveFilePicker!(question) }
  const { id, suggestedName } = question
  const folder = await pickFolder({ id, mode: 'readwrite', title: suggestedName })
  const taken = new Set<string>()
  for await (const name of folder.keys()) taken.add(name)
  const file = await folder.getFileHandle(freeFileName(suggestedName, taken), { create: true })
  return { file, folder }
}

/** Fills the chosen file. It was made when it was chosen, and does not stay empty where that fails. */
export async function writeToSavePlace<T>(
  { file, folder }: SavePlace,
  write: (stream: FileSystemWritableFileStream) => Promise<T>,
): Promise<T> {
  let stream: FileSystemWritableFileStream | undefined
  try {
    stream = await file.createWritable()
    return await write(stream)
  } catch (error) {
    await stream?.abort().catch(() => {}) // whoever wrote may have done so already
    const removeEmpty = async () => {
      if ((await file.getFile()).size > 0) return
      await (folder ? folder.removeEntry(file.name) : (file as RemovableFile).remove?.())
    }
    await removeEmpty().catch((failure) => log.warn('An empty file was left behind', failure))
    throw error
  }
}

/** Call it before the drop handler returns: the data is empty afterwards. Null when the browser gives no handles. */
export function readDroppedHandles(
  data: DataTransfer,
): Promise<PromiseSettledResult<FileSystemHandle | null>[]> | null {
  if (!('getAsFileSystemHandle' in DataTransferItem.prototype)) return null
  const items = Array.from(data.items, (item: DroppedItem) => ({
    file: hasNativeStorage() ? item.getAsFile() : null,
    handle: item.getAsFileSystemHandle!(),
  }))
  const handles = Promise.allSettled(items.map(({ handle }) => handle))
  return hasNativeStorage() ? linkOnDesktop(items, handles) : handles
}

/** A handle of the host outlives the window; one of the browser serves where a file has no path. */
async function linkOnDesktop(
  items: readonly { file: File | null }[],
  handles: Promise<PromiseSettledResult<FileSystemHandle | null>[]>,
): Promise<PromiseSettledResult<FileSystemHandle | null>[]> {
  const files = items.flatMap(({ file }) => (file ? [file] : []))
  const entries = await shareWithHost(files, async (key) => {
    const answer = await nativeStorageRequest({ op: 'link', session: await sessionId(), key })
    return answer as (NativeEntry | null)[]
  }).catch((error) => {
    log.warn('Dropped files will be copied', error)
    return []
  })
  const settled = await handles
  return items.map(({ file }, at) => {
    const entry = file && entries[files.indexOf(file)]
    return entry ? { status: 'fulfilled', value: handleOfEntry(entry) } : settled[at]!
  })
}

async function pickOnDesktop(question: {
  kind: PickKind
  mode: 'read' | 'readwrite'
  title: string
  multiple: boolean
}): Promise<FileSystemHandle[]> {
  const entries = await nativeStorageRequest({ op: 'pick', session: await sessionId(), ...question })
  const handles = (entries as NativeEntry[]).map(handleOfEntry)
  if (handles.length === 0) throw new DOMException('Nothing was chosen.', 'AbortError')
  return handles
}

async function sessionId(): Promise<string> {
  const account = currentAccount()
  if (!account) throw new AccountScopeChangedError()
  return (await connectStorageSession(account)).id
}

function browser(): BrowserPickers {
  return globalThis as BrowserPickers
}
