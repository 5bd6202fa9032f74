/*
 * Remembers the folders and files that the person picked, for each account and workspace, so that
 * they can be reached again later. Each operation goes either to the registry of the desktop host
 * or to the IndexedDB handle store, as `hasNativeStorage` decides. A scope travels with it,
 * holding the account, perhaps a workspace, a signal and a check that is repeated after waits.
 * Records that are read count only if `belongsTo` finds them to be of that scope, and in the
 * browser their handles are also held in memory.
 */
import type {
  HandleRecordKind,
  NativeEntry,
  NativeHandleRecord,
} from '@quobrix/desktop-bridge/native-storage'
import { isWorkspaceId } from '@quobrix/desktop-bridge/workspace-markers'
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import type { Account, Workspace } from '../records'
import {
  AccountScopeChangedError,
  assertAccountCurrent,
  assertWorkspaceCurrent,
  currentAccount,
  currentWorkspace,
  WorkspaceScopeClosedError,
} from '../session'
import { activeWorkspaceTransition } from '../session-switch'
import { settleRequest, withHandleStoreTransaction } from './handle-database'
import {
  connectStorageSession,
  handleOfEntry,
  hasNativeStorage,
  nativeEntryOf,
  nativeStorageRequest,
} from './native-storage'

/** A folder or file that the person picked. The workspace record "current" points to the active one. */
export interface WorkspaceHandleRecord {
  kind: HandleRecordKind
  id: string
  /**
   * Compared in full on reading, so that one account does not get the handles of another.
   */
  owner: Pick<Account, 'userId' | 'realm' | 'key'>
  workspaceId: string
  handle: FileSystemDirectoryHandle | FileSystemFileHandle
  name: string
  pickedAt: number
  lastSeenSize?: number
  lastSeenMtime?: number
  /**
   * Set only on the record with the id "current", where it names the workspace that is active.
   */
  activeWorkspaceId?: string
}

/**
 * What a caller knows about a pick; `completeRecord` adds the owner and the workspace.
 */
type PickedHandle = Pick<
  WorkspaceHandleRecord,
  'kind' | 'id' | 'handle' | 'name' | 'pickedAt' | 'lastSeenSize' | 'lastSeenMtime'
>

/**
 * `workspaceId` is absent when the scope covers a whole account, which is enough for records of
 * workspaces but not for those of media or project folders.
 */
type HandleScope = EditGuard & { account: Account; workspaceId?: string }

const ACTIVE_WORKSPACE_ID = 'current'
/**
 * Sorts after ordinary characters, so a prefix followed by it closes the range of keys that begin
 * with the prefix.
 */
const LAST_KEY = '\uffff'

const log = createLogger('HandleRegistry')

/** The browser forgets what it may read with the last handle of a file, so one of each stays while the page lives. */
const heldHandles = new Map<string, FileSystemHandle>()

/** Remembers a project's folder or a medium's file for the open workspace. */
export function saveHandleRecord(record: PickedHandle, guard?: EditGuard): Promise<void> {
  return saveHandleRecords([record], guard)
}

/** Thousands at once: the browser takes its time for each transaction. */
export async function saveHandleRecords(records: readonly PickedHandle[], guard?: EditGuard): Promise<void> {
  // Workspaces need the pointer to the active one written with them, which this path does not do.
  // The check comes before any write, so a mixed list stores nothing.
  if (records.some(({ kind }) => kind === 'workspace')) {
    throw new Error('Use saveWorkspaceHandleRecord for workspaces.')
  }
  const scope = guardedScope(workspaceScope(), guard)
  await storeRecords(
    records.map((record) => completeRecord(record, scope, scope.workspaceId)),
    scope,
  )
}

/**
 * A workspace is looked up with the account alone, so this works before any workspace is open.
 * Other kinds throw without an open one.
 */
export async function getHandle(kind: HandleRecordKind, id: string): Promise<WorkspaceHandleRecord | null> {
  return readRecord(kind, id, kind === 'workspace' ? accountScope() : workspaceScope())
}

/** Of thousands of media at once; null where there is none. */
export async function getMediaHandles(
  mediaIds: readonly string[],
): Promise<(WorkspaceHandleRecord | null)[]> {
  // Unlike `getHandle` in the browser, a failed transaction rejects here, so null means that there
  // is no fitting record and not that reading failed.
  const scope = workspaceScope()
  if (hasNativeStorage()) return Promise.all(mediaIds.map((id) => readRecord('media', id, scope)))
  const records = await withHandleStoreTransaction(
    scope,
    (store) =>
      Promise.all(
        mediaIds.map((id) =>
          settleRequest<WorkspaceHandleRecord | undefined>(store.get(recordKey('media', id, scope))),
        ),
      ),
    'readonly',
  )
  // `Promise.all` keeps the order of the ids, so the record at position 3 belongs to
  // `mediaIds[3]`.
  return records.map((record, at) => ownRecord(record, 'media', mediaIds[at]!, scope))
}

/** Remembers for the open workspace, too, what another one of the account remembers under this id. */
export async function adoptHandleRecord(
  kind: 'project-folder' | 'media',
  id: string,
  fromWorkspaceId: string,
): Promise<void> {
  const scope = workspaceScope()
  // Only the workspace id is swapped, so the key and the ownership check concern the other
  // workspace while the check for being current still concerns the open one. `completeRecord` then
  // replaces the workspace id, and the original record stays where it is.
  const record = await readRecord(kind, id, { ...scope, workspaceId: fromWorkspaceId })
  if (record) await storeRecords([completeRecord(record, scope, scope.workspaceId)], scope)
}

async function readRecord(
  kind: HandleRecordKind,
  id: string,
  scope: HandleScope,
): Promise<WorkspaceHandleRecord | null> {
  // Errors of the host reach the caller; only the browser path below turns a failed read into
  // null.
  if (hasNativeStorage()) {
    const record = await getNativeHandleRecord(kind, id, scope)
    scope.assertCurrent()
    return record && belongsTo(record, kind, id, scope) ? record : null
  }
  try {
    const record = await withHandleStoreTransaction(
      scope,
      (store) => settleRequest<WorkspaceHandleRecord | undefined>(store.get(recordKey(kind, id, scope))),
      'readonly',
    )
    return ownRecord(record, kind, id, scope)
  } catch (error) {
    // A scope that has closed must throw rather than look like a missing record. Any other failure
    // is logged and treated as nothing found.
    scope.assertCurrent()
    log.error(`getHandle(${kind}) failed`, error)
    return null
  }
}

/**
 * Reading also holds the handle, so a record read once in this page keeps its access even if the
 * caller drops it.
 */
function ownRecord(
  record: WorkspaceHandleRecord | undefined,
  kind: HandleRecordKind,
  id: string,
  scope: HandleScope,
): WorkspaceHandleRecord | null {
  if (!record || !belongsTo(record, kind, id, scope)) return null
  hold(record, scope)
  return record
}

export async function deleteHandleRecord(kind: 'project-folder' | 'media', id: string): Promise<void> {
  const scope = workspaceScope()
  if (hasNativeStorage()) return deleteNativeHandleRecord(kind, id, scope)
  const key = recordKey(kind, id, scope)
  await withHandleStoreTransaction(scope, (store) => settleRequest(store.delete(key)))
  // Let go only after the transaction has committed; if the delete fails, the record and its held
  // handle both stay.
  heldHandles.delete(key)
}

/** Newest first. */
export async function listWorkspaceHandles(account?: Account): Promise<WorkspaceHandleRecord[]> {
  const scope = accountScope(account)
  const records = hasNativeStorage()
    ? await listNativeHandleRecords(scope)
    : await withHandleStoreTransaction(scope, (store) => {
        // An empty id leaves the bare prefix: for the account key `k` the range runs from
        // `workspace/k/` to that prefix plus `LAST_KEY`.
        const first = recordKey('workspace', '', scope)
        return settleRequest<WorkspaceHandleRecord[]>(
          store.getAll(IDBKeyRange.bound(first, first + LAST_KEY)),
        )
      })
  scope.assertCurrent()
  // The pointer lies in the same range and repeats the active workspace, so it is dropped. Records
  // picked at 100 and 300 come out as 300, 100.
  return records
    .filter((record) => record.id !== ACTIVE_WORKSPACE_ID)
    .filter((record) => belongsTo(record, 'workspace', record.id, scope))
    .sort((one, other) => other.pickedAt - one.pickedAt)
}

export async function forgetWorkspaceHandle(workspaceId: string): Promise<void> {
  await forgetWorkspace(accountScope(), workspaceId)
}

/** Checked now; the session switch runs the answer once the old workspace is saved. */
export function prepareWorkspaceHandleChange(
  action: { select: Pick<Workspace, 'root' | 'workspaceId' | 'name'> } | { forget: string },
): () => Promise<void> {
  // Taken now rather than inside the returned function, so the change stays tied to the account
  // that asked for it. Bad input also throws here, before the switch has begun.
  const scope = outgoingScope()
  if ('forget' in action) {
    if (!isWorkspaceId(action.forget)) throw new Error('Invalid workspace identity.')
    return () => forgetWorkspace(scope, action.forget)
  }
  const { root, workspaceId, name } = action.select
  // `pickedAt` is the time of the choice, not of the later save, and it decides the place in
  // `listWorkspaceHandles`.
  const picked = { kind: 'workspace', id: workspaceId, handle: root, name, pickedAt: Date.now() } as const
  const record = completeRecord(picked, scope, workspaceId)
  return () => saveWorkspaceHandleRecord(record, scope)
}

/**
 * The host stores its own description of a file, not a handle object, so a handle that has no
 * native entry is refused before a session is asked for.
 */
export async function saveNativeHandleRecord(
  record: WorkspaceHandleRecord,
  scope: HandleScope,
): Promise<void> {
  const entry = nativeEntryOf(record.handle)
  if (!entry) {
    throw new DOMException(
      'Browser handles cannot be saved in native storage. Import the file again.',
      'NotAllowedError',
    )
  }
  const session = await sessionOf(scope)
  const { kind, id, workspaceId, name, pickedAt, lastSeenSize, lastSeenMtime } = record
  // The owner is left out because the session already stands for the account; `withHandle` puts it
  // back on reading.
  const stored: NativeHandleRecord = {
    kind,
    id,
    handle: entry,
    workspaceId,
    name,
    pickedAt,
    lastSeenSize,
    lastSeenMtime,
  }
  await nativeStorageRequest({ op: 'registry-save', session, record: stored })
}

export async function getNativeHandleRecord(
  kind: HandleRecordKind,
  id: string,
  scope: HandleScope,
): Promise<WorkspaceHandleRecord | null> {
  const session = await sessionOf(scope)
  const answer = await nativeStorageRequest({
    op: 'registry-get',
    session,
    kind,
    id,
    workspaceId: scope.workspaceId,
  })
  return answer ? withHandle(answer as NativeRecord, scope) : null
}

export async function deleteNativeHandleRecord(
  kind: HandleRecordKind,
  id: string,
  scope: HandleScope,
): Promise<void> {
  const session = await sessionOf(scope)
  await nativeStorageRequest({ op: 'registry-delete', session, kind, id, workspaceId: scope.workspaceId })
}

/**
 * Covers the whole account of the session. `listWorkspaceHandles` does the filtering by kind and
 * owner.
 */
export async function listNativeHandleRecords(scope: HandleScope): Promise<WorkspaceHandleRecord[]> {
  const session = await sessionOf(scope)
  const answer = await nativeStorageRequest({ op: 'registry-list', session })
  return (answer as NativeRecord[]).map((record) => withHandle(record, scope))
}

export async function forgetNativeWorkspace(workspaceId: string, scope: HandleScope): Promise<void> {
  const session = await sessionOf(scope)
  await nativeStorageRequest({ op: 'workspace-forget', session, workspaceId })
}

/**
 * A record as the host answers it: an entry in place of the handle, and perhaps no owner.
 */
type NativeRecord = Omit<WorkspaceHandleRecord, 'handle' | 'owner'> & {
  handle: NativeEntry
  owner?: WorkspaceHandleRecord['owner']
}

/** The host keeps the records of one account apart, so a record without an owner is that account's. */
function withHandle(record: NativeRecord, scope: HandleScope): WorkspaceHandleRecord {
  // An owner that is present is kept as it is, so `belongsTo` can still turn down a record of
  // someone else.
  return { ...record, owner: record.owner ?? ownerOf(scope.account), handle: handleOfEntry(record.handle) }
}

/**
 * Connecting takes time, so the scope is checked again before the session id is handed out.
 * Requests to the host therefore start only for a scope that is still current.
 */
async function sessionOf(scope: HandleScope): Promise<string> {
  const { id } = await connectStorageSession(scope.account)
  scope.signal.throwIfAborted()
  scope.assertCurrent()
  return id
}

async function storeRecords(records: readonly WorkspaceHandleRecord[], scope: HandleScope): Promise<void> {
  if (hasNativeStorage()) {
    // These are separate requests, so some records may be saved although another fails. The
    // browser path below puts them into one transaction, which keeps all or none.
    await Promise.all(records.map((record) => saveNativeHandleRecord(record, scope)))
    scope.assertCurrent()
    return
  }
  await withHandleStoreTransaction(scope, (store) =>
    Promise.all(records.map((record) => settleRequest(store.put(keyed(record, scope))))),
  )
  // Held only after the commit, so that memory does not run ahead of the store.
  for (const record of records) hold(record, scope)
}

/** Saves the workspace and makes it the active one; the host does the second by itself. */
async function saveWorkspaceHandleRecord(record: WorkspaceHandleRecord, scope: HandleScope): Promise<void> {
  scope.assertCurrent()
  if (hasNativeStorage()) return storeRecords([record], scope)
  // For a workspace `w` under the account key `k`, the record goes to `workspace/k/w` and this
  // copy to `workspace/k/current` with `activeWorkspaceId` set to `w`. One transaction writes
  // both, so the pointer cannot name a workspace whose record was not saved.
  const pointer = { ...record, id: ACTIVE_WORKSPACE_ID, activeWorkspaceId: record.workspaceId }
  await withHandleStoreTransaction(scope, async (store) => {
    await settleRequest(store.put(keyed(record, scope)))
    await settleRequest(store.put(keyed(pointer, scope)))
  })
  hold(record, scope)
}

async function forgetWorkspace(scope: HandleScope, workspaceId: string): Promise<void> {
  scope.assertCurrent()
  if (hasNativeStorage()) {
    await forgetNativeWorkspace(workspaceId, scope)
    scope.assertCurrent()
    return
  }
  // Reading the pointer and deleting happen in one transaction, so no other write can make a
  // different workspace active in between.
  await withHandleStoreTransaction(scope, async (store) => {
    const pointerKey = recordKey('workspace', ACTIVE_WORKSPACE_ID, scope)
    const pointer = await settleRequest<WorkspaceHandleRecord | undefined>(store.get(pointerKey))
    scope.assertCurrent()
    await settleRequest(store.delete(recordKey('workspace', workspaceId, scope)))
    const isActive = pointer?.activeWorkspaceId === workspaceId
    // Forgetting a workspace that is not active leaves the pointer alone: with `w1` active,
    // forgetting `w2` removes only the record of `w2`.
    if (!pointer || !isActive || !belongsTo(pointer, 'workspace', ACTIVE_WORKSPACE_ID, scope)) return
    scope.assertCurrent()
    await settleRequest(store.delete(pointerKey))
  })
}

/**
 * Adds owner and workspace and refuses a record that could not be read back later, because it
 * would fail the same `belongsTo` check then. Owner or workspace already on the record, as when
 * adopting one, are overwritten.
 */
function completeRecord(
  record: PickedHandle,
  scope: HandleScope,
  workspaceId: string,
): WorkspaceHandleRecord {
  const complete = { ...record, owner: ownerOf(scope.account), workspaceId }
  // A workspace must have an id of the valid form; other kinds only need one that is not empty.
  const isValid = record.kind === 'workspace' ? isWorkspaceId(workspaceId) : record.id !== ''
  if (!isValid || !record.handle || !belongsTo(complete, record.kind, record.id, scope)) {
    throw new Error('Invalid workspace handle.')
  }
  return complete
}

/**
 * The key alone is not relied on: kind, id and all three parts of the owner must match. The
 * workspace is compared except for workspace records, since an account scope has none to compare
 * with.
 */
function belongsTo(
  record: WorkspaceHandleRecord,
  kind: HandleRecordKind,
  id: string,
  scope: HandleScope,
): boolean {
  const { userId, realm, key } = scope.account
  return (
    record.kind === kind &&
    record.id === id &&
    record.owner?.userId === userId &&
    record.owner.realm === realm &&
    record.owner.key === key &&
    (kind === 'workspace' || record.workspaceId === scope.workspaceId)
  )
}

/** All workspace records of an account lie in one range of keys. */
function recordKey(kind: HandleRecordKind, id: string, scope: HandleScope): string {
  // With the account key `k` and the open workspace `w`, a medium `m` gets `media/k/w/m`, while
  // the workspace itself gets `workspace/k/w`. The same medium id can thus have a record in each
  // workspace.
  const owner = kind === 'workspace' ? scope.account.key : `${scope.account.key}/${scope.workspaceId}`
  return `${kind}/${owner}/${id}`
}

/**
 * The store takes its key from the `key` property. It is computed anew here, so an adopted record
 * does not keep the key of the workspace it came from.
 */
function keyed(record: WorkspaceHandleRecord, scope: HandleScope): WorkspaceHandleRecord & { key: string } {
  return { ...record, key: recordKey(record.kind, record.id, scope) }
}

/**
 * The pointer is held under the key of the workspace it names, so it and that workspace's own
 * record share one place. A newer handle replaces the older one there.
 */
function hold({ kind, id, activeWorkspaceId, handle }: WorkspaceHandleRecord, scope: HandleScope): void {
  heldHandles.set(recordKey(kind, activeWorkspaceId ?? id, scope), handle)
}

function ownerOf({ userId, realm, key }: Account): WorkspaceHandleRecord['owner'] {
  return { userId, realm, key }
}

/**
 * The current account stands in only when the argument is left out.
 */
function accountScope(account: Account | null = currentAccount()): HandleScope {
  if (!account) throw new AccountScopeChangedError()
  return { account, signal: account.signal, assertCurrent: () => assertAccountCurrent(account) }
}

/**
 * The workspace is captured once, so later checks ask about this one and not about whichever is
 * open by then.
 */
function workspaceScope(): HandleScope & { workspaceId: string } {
  const workspace = currentWorkspace()
  if (!workspace) throw new WorkspaceScopeClosedError()
  return {
    account: workspace.account,
    workspaceId: workspace.workspaceId,
    signal: workspace.signal,
    assertCurrent: () => assertWorkspaceCurrent(workspace),
  }
}

/** For an action that runs while its workspace closes. */
function outgoingScope(): HandleScope {
  const { account } = accountScope()
  // Outside a switch there is nothing to cancel, so a signal that does not abort takes its place.
  const signal = activeWorkspaceTransition()?.signal ?? new AbortController().signal
  return {
    account,
    signal,
    assertCurrent() {
      // The workspace is deliberately not checked, as it is expected to be closing. A changed
      // account or a cancelled switch still ends the action.
      if (account !== currentAccount() || account.signal.aborted || signal.aborted) {
        throw new Error('The outgoing workspace has closed.')
      }
    },
  }
}

/**
 * Narrows a scope by the caller's own guard: either signal aborts the work, and both checks must
 * pass. The rest, such as the workspace id, is carried over.
 */
function guardedScope<Scope extends HandleScope>(scope: Scope, guard?: EditGuard): Scope {
  if (!guard) return scope
  return {
    ...scope,
    signal: AbortSignal.any([scope.signal, guard.signal]),
    assertCurrent() {
      scope.assertCurrent()
      guard.assertCurrent()
    },
  }
}
