/*
 * Binds the page to the private storage of one headless document and hands out the same scope for
 * each later call with that id. The scope carries a check that throws as soon as an interactive
 * document is there or the session is closing.
 */
import type { StorageScope } from '@/storage/records'
import { hasInteractiveDocument, storageClosedError } from '@/storage/session'
import { isSessionClosing } from '@/storage/session-switch'
import { assertStorageSegment, createHeadlessScope } from '@/storage/workspace/storage-scope'

const HEADLESS_FOLDER = 'quobrix-studio-headless'

let bound: StorageScope | null = null

/** Private storage of one engine document, once a page. */
export function bindHeadlessStorage(documentId: string): StorageScope {
  // The name becomes a folder below, so a segment such as '..' is refused before anything is
  // bound.
  const id = `headless:${assertStorageSegment(documentId)}`
  if (hasInteractiveDocument()) throw new Error('Headless storage cannot access an interactive document')
  if (bound) {
    if (bound.id !== id) throw new Error('Storage is already bound; start a new document for another run')
    // An earlier binding is no pass: the session may have begun to close since.
    bound.assertCurrent()
    return bound
  }
  const assertCurrent = () => {
    if (hasInteractiveDocument() || isSessionClosing()) throw storageClosedError()
  }
  // Checked before the assignment, so that a refused call leaves nothing bound.
  assertCurrent()
  // It ends with the page, and the page's workers end with it.
  const { signal } = new AbortController()
  bound = createHeadlessScope(id, signal, assertCurrent, [HEADLESS_FOLDER, documentId])
  return bound
}
