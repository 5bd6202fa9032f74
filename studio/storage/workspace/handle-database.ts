/*
 * Opens the IndexedDB store that keeps file handles and runs work on it in transactions bound to a
 * scope. The connection is shared by the whole page, and a result is returned only after its
 * transaction has committed with the scope still current.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'

const DATABASE = 'quobrix-studio-handles-db'
const STORE = 'handles'

const log = createLogger('HandleDatabase')

let database: Promise<IDBDatabase> | null = null

/** One transaction of the handle store, given up when the scope closes. Those that only read run side by side. */
export async function withHandleStoreTransaction<T>(
  scope: EditGuard,
  work: (store: IDBObjectStore) => Promise<T>,
  mode: IDBTransactionMode = 'readwrite',
): Promise<T> {
  const open = await openDatabase()
  // The scope may have closed while the database opened, before the abort listener below was there
  // to notice.
  scope.assertCurrent()
  const transaction = open.transaction(STORE, mode)
  const finished = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error ?? scope.signal.reason)
  })
  // Keeps a rejection from counting as unhandled when `work` fails before anything awaits
  // `finished`.
  finished.catch(() => {})
  const abort = () => abortQuietly(transaction)
  scope.signal.addEventListener('abort', abort)
  try {
    // `work` should wait for nothing but requests of this store, since IndexedDB commits a
    // transaction that has none pending.
    const result = await work(transaction.objectStore(STORE))
    scope.assertCurrent()
    // Requests that succeed can still be lost when the commit fails, so the result waits for it.
    await finished
    scope.assertCurrent()
    return result
  } catch (error) {
    abort()
    await finished.catch(() => {})
    throw error
  } finally {
    scope.signal.removeEventListener('abort', abort)
  }
}

export function settleRequest<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

/** Opened once a page and kept open. */
function openDatabase(): Promise<IDBDatabase> {
  if (database) return database
  const request = indexedDB.open(DATABASE, 1)
  request.onupgradeneeded = () => {
    request.result.createObjectStore(STORE, { keyPath: 'key' }).createIndex('kind', 'kind')
  }
  request.onblocked = () => log.warn('Handles DB upgrade blocked — close other tabs.')
  const opening = settleRequest(request).then((opened) => {
    opened.onversionchange = () => log.warn('This connection is blocking a handles DB upgrade.')
    // The browser can close the connection by itself; the next call then opens a new one.
    opened.onclose = () => {
      database = null
    }
    return opened
  })
  database = opening
  // A failed opening is not kept, so a later call tries again.
  opening.catch(() => {
    database = null
  })
  return opening
}

function abortQuietly(transaction: IDBTransaction): void {
  try {
    transaction.abort()
  } catch {
    // It has already ended.
  }
}
