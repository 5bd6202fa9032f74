/*
 * Answers the storage requests of the desktop bridge from maps in memory, so that native handles
 * can be tested without a desktop host. A request is logged first and then handled by its `op`;
 * files and folders are kept apart, each under its path joined with slashes. Written bytes gather
 * in a pending write and reach the file map at `write-close`, so until then a reader sees the old
 * content. Tests look into the maps and the log directly, or replace `storage` to make one
 * operation fail.
 */
import type { NativeEntry, NativeStorageRequest } from '@quobrix/desktop-bridge/native-storage'
import { lastOf, lookUp } from '@/base/known-entries'

interface MemoryFile {
  bytes: Uint8Array
  lastModified: number
}

/** For tests: the desktop host's native storage, in memory. Refusals carry a name and a message, as the host's do. */
export class MemoryHost {
  readonly files = new Map<string, MemoryFile>()
  /**
   * The root has the empty path and is there from the start.
   */
  readonly folders = new Set<string>([''])
  readonly requests: NativeStorageRequest[] = []
  readonly records: Record<string, unknown>[] = []
  account = { userId: 'me', realm: 'local', key: 'a'.repeat(64) }
  private readonly writes = new Map<string, { path: string; bytes: Uint8Array }>()

  readonly root: NativeEntry = { session: 's', grant: 'g', path: [], kind: 'directory', name: 'root' }

  async storage(request: NativeStorageRequest): Promise<unknown> {
    // Logged before it is handled, so a request that is then refused counts as well.
    this.requests.push(request)
    switch (request.op) {
      case 'connect':
        return { id: 's', account: this.account }
      case 'permission':
        return request.mode === 'read' ? 'granted' : 'prompt'
      case 'same':
        return pathOf(request.entry) === pathOf(request.other)
      case 'child': {
        const path = [...request.entry.path, request.name]
        const key = path.join('/')
        const known = request.kind === 'file' ? this.files.has(key) : this.folders.has(key)
        if (!known && !request.create) throw refusal('NotFoundError')
        if (!known && request.kind === 'file') this.put(key, new Uint8Array())
        if (request.kind === 'directory') this.folders.add(key)
        return { ...request.entry, path, kind: request.kind, name: request.name }
      }
      case 'list': {
        // `parentOf('')` is the empty string too: without the first test the root would be listed
        // as its own child.
        const isChild = (key: string) => key !== '' && parentOf(key) === pathOf(request.entry)
        const child = (kind: NativeEntry['kind']) => (key: string) => {
          const path = key.split('/')
          return { ...request.entry, path, kind, name: lastOf(path) }
        }
        return [
          ...[...this.folders].filter(isChild).map(child('directory')),
          ...[...this.files.keys()].filter(isChild).map(child('file')),
        ]
      }
      case 'remove': {
        const key = [...request.entry.path, request.name].join('/')
        if (!this.files.delete(key) && !this.folders.delete(key)) throw refusal('NotFoundError')
        for (const kept of [this.files, this.folders]) {
          // The slash protects neighbours: removing `a` takes `a/b` along but leaves `ab`. The
          // keys are copied first because entries go during the loop.
          for (const path of [...kept.keys()]) if (path.startsWith(`${key}/`)) kept.delete(path)
        }
        return undefined
      }
      case 'read': {
        const file = this.files.get(pathOf(request.entry))
        if (!file) throw refusal('NotFoundError')
        // A byte becomes a percent sign and two hex digits, 10 for example `%0a`, so binary
        // content survives the URL. The answer bears no `size`: `getFile` then finds `undefined >
        // MAX_FETCHED_BYTES` false and fetches this address.
        const url = `data:application/octet-stream,${Array.from(file.bytes, (byte) => `%${byte.toString(16).padStart(2, '0')}`).join('')}`
        return { url, lastModified: file.lastModified }
      }
      case 'write-open': {
        const id = String(this.writes.size)
        const path = pathOf(request.entry)
        // With `keepExistingData` this is the file's own array. Chunks and truncation replace it
        // by a copy from `resized` before they change anything, so an aborted write leaves the
        // file as it was.
        const bytes = request.keepExistingData ? lookUp(this.files, path).bytes : new Uint8Array()
        this.writes.set(id, { path, bytes })
        return id
      }
      case 'write-chunk': {
        const write = lookUp(this.writes, request.id)
        // Three bytes and a chunk of two at position 4 give an end of 6: the content grows to six
        // bytes, with a zero at index 3.
        const end = request.position + request.data.byteLength
        write.bytes = resized(write.bytes, Math.max(write.bytes.byteLength, end))
        write.bytes.set(request.data, request.position)
        return undefined
      }
      case 'write-truncate': {
        const write = lookUp(this.writes, request.id)
        write.bytes = resized(write.bytes, request.size)
        return undefined
      }
      case 'write-close': {
        const write = lookUp(this.writes, request.id)
        this.put(write.path, write.bytes)
        return undefined
      }
      case 'write-abort':
        this.writes.delete(request.id)
        return undefined
      case 'move': {
        const from = pathOf(request.entry)
        const path = [...request.parent.path, request.name]
        this.files.set(path.join('/'), lookUp(this.files, from))
        this.files.delete(from)
        return { ...request.entry, path, name: request.name }
      }
      case 'resolve':
        return request.other.path.slice(request.entry.path.length)
      case 'registry-save':
        this.records.push({ ...request.record })
        return undefined
      case 'registry-get':
        return this.records.find((record) => record.kind === request.kind && record.id === request.id) ?? null
      case 'registry-list':
        return this.records
      // `text` ends here as well: the undefined answer sends the file handle's `text` on to
      // `getFile`.
      default:
        return undefined
    }
  }

  text(path: string): string | undefined {
    const file = this.files.get(path)
    return file && new TextDecoder().decode(file.bytes)
  }

  private put(path: string, bytes: Uint8Array): void {
    // A fixed time keeps results independent of the clock.
    this.files.set(path, { bytes, lastModified: 7 })
  }
}

/**
 * A plain object and no DOMException, so `errorOfHost` has to convert it before checks such as
 * `isMissing` recognise it.
 */
export function refusal(name: string): { name: string; message: string } {
  return { name, message: 'Refused.' }
}

function pathOf(entry: NativeEntry): string {
  return entry.path.join('/')
}

function parentOf(path: string): string {
  return path.split('/').slice(0, -1).join('/')
}

/**
 * Returns a copy even when the size stays the same. Growth is filled with zeros; a smaller size
 * cuts the end off.
 */
function resized(bytes: Uint8Array, size: number): Uint8Array {
  const copy = new Uint8Array(size)
  copy.set(bytes.subarray(0, size))
  return copy
}
