/*
 * Gives the desktop host's storage the shape of the browser's File System Access handles, so that
 * workspace code can use either kind. A handle wraps an entry that the host answered, and its
 * methods send that entry back through `nativeStorageRequest`, which turns failures into
 * DOMExceptions. Two shared registries tie the sides together: one finds the entry behind a
 * handle, the other the live handle of an entry, and a move has to update both. Reading goes
 * through an address that is fetched or a file opened from disk, writing through a stream whose
 * chunks the host gathers until it closes.
 */
import {
  NATIVE_CHUNK_BYTES,
  type NativeEntry,
  type NativeFileAddress,
  type NativeStorageFailure,
  type NativeStorageRequest,
} from '@quobrix/desktop-bridge/native-storage'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { MIME_TYPE_BY_EXTENSION } from '../library/media-types'
import type { Account } from '../records'
import { currentAccount } from '../session'
import { shareWithHost } from './page-files'
import { splitFileName } from './paths'

export interface StorageConnection {
  /** Goes as `session` with every request. */
  id: string
  /**
   * Who the host says is signed in; `connect` holds these three fields against the account that
   * asked.
   */
  account: Pick<Account, 'key' | 'realm' | 'userId'>
}

/** Smaller ones come over faster than the window opens them. */
const MAX_FETCHED_BYTES = 1024 * 1024

/**
 * Holds the promise and not its result, so that callers who arrive while the connection is being
 * opened share it.
 */
let connection: { account: Account; opened: Promise<StorageConnection> } | null = null

/** True in the desktop build, where the host keeps the workspace. */
export function hasNativeStorage(): boolean {
  return getDesktopBridge() !== null
}

/** Rejects with the host's error under its name. */
export async function nativeStorageRequest(request: NativeStorageRequest): Promise<unknown> {
  const bridge = getDesktopBridge()
  if (!bridge) throw new DOMException('Native storage exists only in the desktop app.', 'NotSupportedError')
  try {
    // The `await` is needed: without it a rejection would leave the function past the catch,
    // unconverted.
    return await bridge.storage(request)
  } catch (error) {
    throw errorOfHost(error as NativeStorageFailure)
  }
}

/** Connects once an account; a failed connection is forgotten. */
export async function connectStorageSession(account: Account): Promise<StorageConnection> {
  // Compared by identity: a copy with the same fields, or an account that is no longer the current
  // one, is refused.
  if (account !== currentAccount()) throw accountChanged()
  if (!connection) {
    account.signal.throwIfAborted()
    const opened = connect(account)
    // Set without an `await` since the check above, so two calls can't both open a connection.
    connection = { account, opened }
    opened.catch(() => {
      // Forgets only its own attempt, never a newer one. The caller still gets the rejection,
      // through `connection.opened`.
      if (connection?.opened === opened) connection = null
    })
  }
  // A connection that is held isn't replaced: another account gets a refusal, not somebody else's
  // session.
  if (connection.account !== account) throw accountChanged()
  return connection.opened
}

export type FileState = Pick<NativeFileAddress, 'size' | 'lastModified' | 'version'>

/** Without reading any of the file. */
export async function fileStateOf(handle: FileSystemFileHandle): Promise<FileState> {
  if (handle instanceof NativeStorageFileHandle) return handle.address()
  const { size, lastModified } = await handle.getFile()
  // The browser has no version to offer, so one is made up: size 5 and time 7 give `5 7`. A change
  // that keeps both goes unnoticed.
  return { size, lastModified, version: `${size} ${lastModified}` }
}

/** The host's entry behind a handle; nothing for a handle of the browser's own kind. */
export function nativeEntryOf(handle: FileSystemHandle): NativeEntry | undefined {
  return entryByHandle.get(handle)
}

/** The handle of an entry that the host answered; one live handle an entry. */
export function handleOfEntry(entry: NativeEntry): FileSystemDirectoryHandle | FileSystemFileHandle {
  const known = handleByKey.get(keyOf(entry))?.deref()
  if (known) return known
  const handle =
    entry.kind === 'directory' ? new NativeStorageDirectoryHandle(entry) : new NativeStorageFileHandle(entry)
  rememberHandle(handle, entry)
  return handle
}

/**
 * Weak, so that knowing the entry doesn't keep a handle alive.
 */
const entryByHandle = new WeakMap<FileSystemHandle, NativeEntry>()
/**
 * The same entry has to give the same object while somebody holds it; the weak reference lets it
 * go afterwards.
 */
const handleByKey = new Map<string, WeakRef<FileSystemDirectoryHandle | FileSystemFileHandle>>()
const collectedHandles = new FinalizationRegistry<string>((key) => {
  // The key may have a new handle by the time the old one is collected, so it goes only when
  // nothing alive is behind it.
  if (!handleByKey.get(key)?.deref()) handleByKey.delete(key)
})

export class NativeStorageHandle<Kind extends NativeEntry['kind'] = NativeEntry['kind']> {
  /**
   * Not fixed: `move` replaces it. Methods take it into a local first, so one request speaks of
   * one entry throughout.
   */
  entry: NativeEntry

  constructor(entry: NativeEntry) {
    this.entry = entry
    entryByHandle.set(this as FileSystemHandle, entry)
  }

  get kind(): Kind {
    return this.entry.kind as Kind
  }

  get name(): string {
    return this.entry.name
  }

  async queryPermission(options: { mode?: 'read' | 'readwrite' } = {}): Promise<PermissionState> {
    const { entry } = this
    const mode = options.mode ?? 'read'
    return (await nativeStorageRequest({
      op: 'permission',
      session: entry.session,
      entry,
      mode,
    })) as PermissionState
  }

  /**
   * This handle goes on standing for the file. With a `basis` the target has to be still that version of it, or still
   * missing.
   */
  async move(parent: FileSystemDirectoryHandle, name: string, basis?: string | null): Promise<void> {
    const target = nativeEntryOf(parent)
    // Thrown before the host is asked, since a browser handle has no entry to send.
    if (!target) throw new DOMException('Move must stay inside native storage', 'NotAllowedError')
    const { entry } = this
    const moved = await nativeStorageRequest({
      op: 'move',
      session: entry.session,
      entry,
      parent: target,
      name,
      basis,
    })
    // Done only after the host has moved it, so a refused move leaves the handle as it was. If the
    // old key stayed, a new file at the old path would get this handle, which now stands for
    // another place.
    handleByKey.delete(keyOf(entry))
    this.entry = moved as NativeEntry
    const handle = this as unknown as FileSystemDirectoryHandle | FileSystemFileHandle
    entryByHandle.set(handle, this.entry)
    // Takes the new key even if another handle was known under it. The registration under the old
    // key remains, which is why the cleanup looks for a live handle first.
    rememberHandle(handle, this.entry)
  }

  /** The host never prompts. */
  requestPermission(options?: { mode?: 'read' | 'readwrite' }): Promise<PermissionState> {
    return this.queryPermission(options)
  }

  async isSameEntry(handle: FileSystemHandle): Promise<boolean> {
    const other = nativeEntryOf(handle)
    if (!other) return false
    const { entry } = this
    return (await nativeStorageRequest({ op: 'same', session: entry.session, entry, other })) === true
  }
}

export class NativeStorageDirectoryHandle
  extends NativeStorageHandle<'directory'>
  implements FileSystemDirectoryHandle
{
  async getDirectoryHandle(
    name: string,
    options: FileSystemGetDirectoryOptions = {},
  ): Promise<FileSystemDirectoryHandle> {
    return (await this.child(name, 'directory', options.create)) as FileSystemDirectoryHandle
  }

  async getFileHandle(name: string, options: FileSystemGetFileOptions = {}): Promise<FileSystemFileHandle> {
    return (await this.child(name, 'file', options.create)) as FileSystemFileHandle
  }

  /** Whether it is there shows when it is used: asking first would double the ways to the host. */
  below(path: readonly string[], kind: 'directory'): FileSystemDirectoryHandle
  below(path: readonly string[], kind: 'file'): NativeStorageFileHandle
  below(path: readonly string[], kind: NativeEntry['kind']): FileSystemHandle {
    const { entry } = this
    const name = path.at(-1)
    // Makes the entry without asking the host: `['a', 'project.json']` below `['projects']` gets
    // the path `['projects', 'a', 'project.json']` and the name `project.json`. An empty path
    // gives the folder itself.
    return name === undefined ? this : handleOfEntry({ ...entry, path: [...entry.path, ...path], kind, name })
  }

  async removeEntry(name: string, options: FileSystemRemoveOptions = {}): Promise<void> {
    const { entry } = this
    const recursive = options.recursive === true
    await nativeStorageRequest({ op: 'remove', session: entry.session, entry, name, recursive })
  }

  async resolve(possibleDescendant: FileSystemHandle): Promise<string[] | null> {
    const other = nativeEntryOf(possibleDescendant)
    if (!other) return null
    const { entry } = this
    return (await nativeStorageRequest({ op: 'resolve', session: entry.session, entry, other })) as
      | string[]
      | null
  }

  async *entries(): AsyncGenerator<[string, FileSystemDirectoryHandle | FileSystemFileHandle], undefined> {
    const { entry } = this
    // The whole list comes in one answer when the first item is asked for; what changes during the
    // loop doesn't show.
    const children = await nativeStorageRequest({ op: 'list', session: entry.session, entry })
    for (const child of children as NativeEntry[]) yield [child.name, handleOfEntry(child)]
  }

  async *keys(): AsyncGenerator<string, undefined> {
    for await (const [name] of this.entries()) yield name
  }

  async *values(): AsyncGenerator<FileSystemDirectoryHandle | FileSystemFileHandle, undefined> {
    for await (const [, handle] of this.entries()) yield handle
  }

  [Symbol.asyncIterator](): AsyncGenerator<
    [string, FileSystemDirectoryHandle | FileSystemFileHandle],
    undefined
  > {
    return this.entries()
  }

  private async child(
    name: string,
    kind: NativeEntry['kind'],
    create = false,
  ): Promise<FileSystemDirectoryHandle | FileSystemFileHandle> {
    const { entry } = this
    const child = await nativeStorageRequest({
      op: 'child',
      session: entry.session,
      entry,
      name,
      kind,
      create,
    })
    // Built from the host's answer, so that a child that is already known comes back as the same
    // object.
    return handleOfEntry(child as NativeEntry)
  }
}

export class NativeStorageFileHandle extends NativeStorageHandle<'file'> implements FileSystemFileHandle {
  async address(): Promise<NativeFileAddress> {
    const { entry } = this
    return (await nativeStorageRequest({
      op: 'read',
      session: entry.session,
      entry,
    })) as NativeFileAddress
  }

  /** What players and decoders read piece by piece: the file, else its local address with byte ranges. */
  async source(): Promise<File | string> {
    const address = await this.address()
    // A file of exactly 1048576 bytes is still fetched; one byte more and it is opened from disk.
    if (address.size <= MAX_FETCHED_BYTES) return this.fetchFile(address)
    return (await this.openFromDisk()) ?? address.url
  }

  /** The same as that of `getFile`, in one way to the host for a small file. */
  async text(): Promise<string> {
    const { entry } = this
    const text = await nativeStorageRequest({ op: 'text', session: entry.session, entry })
    // `??` and not `||`: an empty text is a valid answer, and only null or undefined takes the
    // longer way.
    return (text as string | null) ?? (await this.getFile()).text()
  }

  async getFile(): Promise<File> {
    const address = await this.address()
    const isLarge = address.size > MAX_FETCHED_BYTES
    // A large file that can't be opened from disk is fetched after all and then lies in memory,
    // where `source` would hand out the address.
    return (isLarge && (await this.openFromDisk())) || this.fetchFile(address)
  }

  /** A file like one that the person picked: nothing of it is in memory. Null where the window can't open files. */
  private async openFromDisk(): Promise<File | null> {
    const { entry } = this
    // Serves only to receive a `File`, the way a file picker would fill it.
    const field = document.createElement('input')
    field.type = 'file'
    try {
      await shareWithHost(field, (key) =>
        nativeStorageRequest({ op: 'open', session: entry.session, entry, key }),
      )
    } catch (error) {
      // This one failure means that the window can't open files: the field stays empty and the
      // result is null. Others are passed on.
      if ((error as Error).name !== 'NotSupportedError') throw error
    }
    return field.files?.[0] ?? null
  }

  private async fetchFile({ url, lastModified }: NativeFileAddress): Promise<File> {
    // The content behind an address can change, so the browser's cache must not answer.
    const response = await fetch(url, { cache: 'no-store' })
    // A failed answer carries the host's failure as JSON, and becomes the same kind of error as a
    // refused request.
    if (!response.ok) throw errorOfHost(await response.json())
    // `.MP4` becomes `mp4`, the form the table is asked for. An unknown extension leaves the file
    // without a type.
    const extension = splitFileName(this.name).extension.slice(1).toLowerCase()
    const type = MIME_TYPE_BY_EXTENSION.get(extension)
    return new File([await response.blob()], this.name, { lastModified, type })
  }

  async createWritable(options: FileSystemCreateWritableOptions = {}): Promise<FileSystemWritableFileStream> {
    const { entry } = this
    const keepExistingData = options.keepExistingData === true
    const id = await nativeStorageRequest({
      op: 'write-open',
      session: entry.session,
      entry,
      keepExistingData,
    })
    return openNativeWritableFileStream(entry.session, id as string)
  }

  async createSyncAccessHandle(): Promise<never> {
    throw new DOMException('Sync handles belong to the scoped OPFS worker backend.', 'NotSupportedError')
  }
}

/** The file takes the written content when the stream closes. */
function openNativeWritableFileStream(session: string, id: string): FileSystemWritableFileStream {
  // Shared by all writes of this stream. The stream runs them one after another, so they don't
  // disturb each other's position.
  let position = 0

  const writeData = async (data: BufferSource | Blob | string) => {
    // Through a Blob, text turns into UTF-8 and is counted in bytes, and a large source is read
    // one piece at a time. Empty content sends no request.
    const content = data instanceof Blob ? data : new Blob([data as BlobPart])
    for (let start = 0; start < content.size; start += NATIVE_CHUNK_BYTES) {
      const slice = await content.slice(start, start + NATIVE_CHUNK_BYTES).arrayBuffer()
      await nativeStorageRequest({ op: 'write-chunk', session, id, position, data: new Uint8Array(slice) })
      // Moves on only when the host has taken the piece.
      position += slice.byteLength
    }
  }

  const runChunk = async (chunk: FileSystemWriteChunkType) => {
    if (!isWriteCommand(chunk)) return writeData(chunk)
    if (chunk.type === 'seek') position = chunk.position ?? position
    if (chunk.type === 'truncate') {
      const size = chunk.size ?? 0
      await nativeStorageRequest({ op: 'write-truncate', session, id, size })
      // From position 8, a cut to 3 leaves it at 3; growing to 10 leaves it at 8.
      position = Math.min(position, size)
    }
    if (chunk.type === 'write') {
      // Without `data` the command only moves the position.
      position = chunk.position ?? position
      if (chunk.data !== undefined && chunk.data !== null) await writeData(chunk.data)
    }
  }

  const stream = new WritableStream<FileSystemWriteChunkType>({
    async write(chunk) {
      try {
        await runChunk(chunk)
      } catch (error) {
        // A failed write puts the stream in its error state, after which `close` no longer runs,
        // so the host is told here to drop the pending content. Should that fail too, the first
        // error is still the one reported.
        await nativeStorageRequest({ op: 'write-abort', session, id }).catch(() => {})
        throw error
      }
    },
    async close() {
      await nativeStorageRequest({ op: 'write-close', session, id })
    },
    async abort() {
      await nativeStorageRequest({ op: 'write-abort', session, id })
    },
  })
  // The lock is given back even after a failure, or neither the next write nor `close` could use
  // the stream. Wait for each call: a second one during the first rejects because the stream is
  // locked.
  const write = async (chunk: FileSystemWriteChunkType) => {
    const writer = stream.getWriter()
    try {
      await writer.write(chunk)
    } finally {
      writer.releaseLock()
    }
  }
  return Object.assign(stream, {
    write,
    seek: (to: number) => write({ type: 'seek', position: to }),
    truncate: (size: number) => write({ type: 'truncate', size }),
  })
}

function isWriteCommand(chunk: FileSystemWriteChunkType): chunk is WriteParams {
  // A Blob has a `type` of its own, its MIME type, and would pass for a command if it weren't
  // ruled out first.
  return typeof chunk === 'object' && !(chunk instanceof Blob) && 'type' in chunk
}

function rememberHandle(handle: FileSystemDirectoryHandle | FileSystemFileHandle, entry: NativeEntry): void {
  handleByKey.set(keyOf(entry), new WeakRef(handle))
  // Registers the key, not the handle, since a strong reference here would keep the handle from
  // being collected.
  collectedHandles.register(handle, keyOf(entry))
}

function keyOf(entry: NativeEntry): string {
  // As JSON, `['a/b']` and `['a', 'b']` stay different. The kind belongs to the key because a path
  // can be asked for as a file and as a folder.
  return JSON.stringify([entry.session, entry.grant, entry.path, entry.kind])
}

async function connect(account: Account): Promise<StorageConnection> {
  const answer = await nativeStorageRequest({ op: 'connect', expectedUserId: account.userId })
  const opened = answer as StorageConnection
  const { key, realm, userId } = opened.account
  // The answer is checked as well, in all three fields, so a host signed in as somebody else never
  // becomes the connection.
  if (key !== account.key || realm !== account.realm || userId !== account.userId) throw accountChanged()
  return opened
}

function errorOfHost({ name, message, key, values }: NativeStorageFailure): DOMException {
  // A real DOMException, because `isMissing` tests for that class and the name; the host's `key`
  // and `values` ride along as extra properties.
  return Object.assign(new DOMException(message, name), { key, values })
}

function accountChanged(): DOMException {
  return new DOMException('Account changed', 'NotAllowedError')
}
