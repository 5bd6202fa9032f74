import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import type { Account, Workspace, WorkspaceFileScope, WorkspaceScope } from './records'

export class AccountScopeChangedError extends TextError {
  override name = 'AccountScopeChangedError'
  constructor() {
    super(newReason('errors.accountChanged'))
  }
}

export class WorkspaceScopeClosedError extends TextError {
  override name = 'WorkspaceScopeClosedError'
  constructor() {
    super(newReason('errors.workspaceClosed'))
  }
}

/** For private storage and its jobs, once their session has ended. */
export function storageClosedError(): DOMException {
  return new DOMException('Storage job cancelled or session closed', 'AbortError')
}

/** The errors that pass through even where other failures are absorbed. */
export function isScopeError(error: unknown): boolean {
  return error instanceof AccountScopeChangedError || error instanceof WorkspaceScopeClosedError
}

const LOCAL_REALM = 'local'
/** Of the engine's page, where nobody signs in. */
export const HEADLESS_REALM = 'headless'

const log = createLogger('Session')

let account: Account | null = null
let workspace: Workspace | null = null
let accountEnd = new AbortController()
let workspaceEnd = new AbortController()

const listeners = new Set<() => void>()
const scopeByFolder = new WeakMap<FileSystemDirectoryHandle, WorkspaceFileScope>()

/** The person is signed in: by the hosted service, or as the local account of this browser profile. */
export function openAccount(identity: Pick<Account, 'userId' | 'realm' | 'key'>): Account {
  if (account && !account.signal.aborted && account.key === identity.key) return account
  closeSession()
  accountEnd = new AbortController()
  account = {
    userId: identity.userId,
    realm: identity.realm,
    key: identity.key,
    signal: accountEnd.signal,
  }
  notifySessionListeners()
  return account
}

export function openWorkspace(location: Pick<Workspace, 'root' | 'workspaceId' | 'name'>): Workspace {
  if (!account) throw new AccountScopeChangedError()
  assertAccountCurrent(account)
  closeWorkspace()
  workspaceEnd = new AbortController()
  const opened: Workspace = {
    root: location.root,
    workspaceId: location.workspaceId,
    name: location.name,
    account,
    signal: workspaceEnd.signal,
  }
  workspace = opened
  scopeByFolder.set(opened.root, {
    lockKey: `workspace:${account.key}:${opened.workspaceId}`,
    signal: opened.signal,
    assertCurrent: () => assertWorkspaceCurrent(opened),
  })
  notifySessionListeners()
  return opened
}

export function closeWorkspace(): void {
  workspaceEnd.abort(new WorkspaceScopeClosedError())
}

/** Ends everything that works for the open account and workspace. The account's record stays, aborted. */
export function closeSession(): void {
  if (!account || account.signal.aborted) return
  closeWorkspace()
  accountEnd.abort(new AccountScopeChangedError())
  notifySessionListeners()
}

/** Told when an account or workspace opens or closes. */
export function subscribeSession(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** The signed-in account. */
export function currentAccount(): Account | null {
  return account
}

/** The account with which the hosted service can be asked; the local one of this browser profile is unknown there. */
export function hostedAccount(): Account | null {
  const isHosted = ![undefined, LOCAL_REALM, HEADLESS_REALM].includes(account?.realm)
  return isHosted && !account?.signal.aborted ? account : null
}

export function assertAccountCurrent(expected: Account, signal?: AbortSignal): void {
  signal?.throwIfAborted()
  if (expected !== account || expected.signal.aborted) throw new AccountScopeChangedError()
}

export function currentWorkspace(): Workspace | null {
  return workspace?.signal.aborted ? null : workspace
}

export function assertWorkspaceCurrent(expected: Workspace): void {
  if (expected !== workspace || expected.signal.aborted || expected.account !== account) {
    throw new WorkspaceScopeClosedError()
  }
}

export function currentWorkspaceRoot(): FileSystemDirectoryHandle {
  const open = currentWorkspace()
  if (!open) throw new WorkspaceScopeClosedError()
  assertWorkspaceCurrent(open)
  return open.root
}

/** A scope of what is open now; it also ends with `signal`. */
export function openWorkspaceScope(signal?: AbortSignal): WorkspaceScope {
  const open = currentWorkspace()
  if (!open) throw new WorkspaceScopeClosedError()
  return {
    account: open.account,
    workspaceId: open.workspaceId,
    signal: signal ? AbortSignal.any([open.signal, signal]) : open.signal,
    assertCurrent() {
      assertWorkspaceCurrent(open)
      signal?.throwIfAborted()
    },
  }
}

/** The scope that the file functions take: it checks the workspace, then the guard. */
export function workspaceFileScope(
  root: FileSystemDirectoryHandle = currentWorkspaceRoot(),
  guard?: Partial<EditGuard>,
): WorkspaceFileScope {
  const scope = scopeByFolder.get(root) ?? scopeOfUnownedFolder(root)
  scope.assertCurrent()
  if (!guard?.signal && !guard?.assertCurrent) return scope
  return {
    lockKey: scope.lockKey,
    signal: guard.signal ? AbortSignal.any([scope.signal, guard.signal]) : scope.signal,
    assertCurrent() {
      scope.assertCurrent()
      guard.signal?.throwIfAborted()
      guard.assertCurrent?.()
    },
  }
}

/** For a workspace that is still being set up: the file functions take `folder` as a root while the task runs. */
export async function accountRootScope<T>(
  folder: FileSystemDirectoryHandle,
  owner: Account,
  task: (scope: WorkspaceFileScope) => Promise<T>,
): Promise<T> {
  const earlier = scopeByFolder.get(folder)
  const scope: WorkspaceFileScope = {
    lockKey: `account:${owner.key}`,
    signal: owner.signal,
    assertCurrent: () => assertAccountCurrent(owner),
  }
  scope.assertCurrent()
  scopeByFolder.set(folder, scope)
  try {
    return await task(scope)
  } finally {
    if (earlier) scopeByFolder.set(folder, earlier)
    else scopeByFolder.delete(folder)
  }
}

/** True in the studio page, where somebody signed in; false in the harness page and in workers. */
export function hasInteractiveDocument(): boolean {
  return account !== null && account.realm !== HEADLESS_REALM
}

/** A worker gets its folder from the page, which ends the worker with the workspace. */
function scopeOfUnownedFolder(root: FileSystemDirectoryHandle): WorkspaceFileScope {
  if (hasInteractiveDocument()) throw new WorkspaceScopeClosedError()
  return { lockKey: `folder:${root.name}`, signal: new AbortController().signal, assertCurrent() {} }
}

/** To be called when the session begins to close, too. */
export function notifySessionListeners(): void {
  for (const listener of listeners) {
    try {
      listener()
    } catch (error) {
      log.warn('Could not notify an account listener', error)
    }
  }
}
