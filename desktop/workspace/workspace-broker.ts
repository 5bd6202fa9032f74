/*
 * Stands between the page and the disk: the page names a file by session, grant and path, and the
 * grants of the one open scope turn that into a real path. `connect` opens the scope once the host
 * confirms the user, `handle` checks and dispatches requests, `read` serves bytes at addresses
 * that `addressOf` made, and `reset` closes everything. The scope gathers what has to end
 * together: grants, writes, registry, agents and leases. A sign-out can fall into any await, so
 * longer work checks afterwards that its scope is still current. Agents get in only after the page
 * has fetched the 'current' workspace.
 */
import { randomUUID } from 'node:crypto'
import { type BigIntStats, existsSync } from 'node:fs'
import { lstat, mkdir, open, readFile, realpath, rmdir, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import type { AgentScope } from '@quobrix/agent-core/records'
import type { AgentWorkspaceRoots } from '@quobrix/desktop-bridge/agent-host-protocol'
import {
  type AccountOwner,
  accountKey,
  NATIVE_TEXT_BYTES,
  type NativeEntry,
  type NativeFileAddress,
  type NativeHandleRecord,
  type NativeStorageRequest,
} from '@quobrix/desktop-bridge/native-storage'
import { newReason } from '@/base/text-error'
import type { DesktopShell } from '../shell/desktop-shell'
import type { PageFiles } from '../shell/page-files'
import {
  ensureAccountWorkspace,
  readPersonalWorkspaceManifest,
  type WorkspaceLocation,
} from './account-workspaces'
import { containedPath } from './contained-path'
import { answerEntryRequest, versionOf } from './entry-requests'
import { respondWithFailure, respondWithFile } from './file-response'
import { GrantTable } from './grant-table'
import { findLinkedSource, removeSourceLink, writeSourceLink } from './source-links'
import { isMissingFile, refusal, StorageError, storageErrorOf } from './storage-refusal'
import { storageRequestSchema } from './storage-request'
import { type PickedPlace, WorkspaceRegistry } from './workspace-registry'
import { WriteQueue } from './write-queue'

export interface WorkspaceBrokerOptions {
  /** Whom the host itself knows as signed in. */
  verifyUser(): Promise<string | null>
  /**
   * Goes into the account key together with the user id.
   */
  realm: string
  /** Where it is kept what the accounts picked. */
  registryDirectory: string
  /** The addresses of files begin with it; `read` answers them. */
  fileAddress: string
  pickPaths: DesktopShell['pickPaths']
  /** Those of the open window, where the shell can tell them. */
  pageFiles?(): PageFiles | undefined
}

interface AccountScope {
  /** Goes as `session` with every request of the page. */
  id: string
  account: AccountOwner
  /** Aborted when the scope closes; ends the streams of files too. */
  controller: AbortController
  /** Aborted when the agents' workspace closes. */
  agents: AbortController
  grants: GrantTable
  writes: WriteQueue
  registry: WorkspaceRegistry
  /** What lets go of each workspace that is open. */
  leases: Map<string, () => Promise<void>>
}

type Connection = Pick<AccountScope, 'id' | 'account'>

/**
 * Stands in for an id in 'registry-get', so the page can ask for the last saved workspace without
 * knowing which it is.
 */
const CURRENT = 'current'
const PRIVATE_FOLDER = 0o700

/** The disk as one signed-in account may see it. Whatever the page holds of an earlier account reaches nothing. */
export class WorkspaceBroker {
  /**
   * Raised by each reset. An `open` that began under a lower number gives up instead of creating a
   * scope.
   */
  private generation = 0
  private scope: AccountScope | null = null
  /**
   * Shared by calls that arrive while the user is still being verified.
   */
  private connecting: { userId: string; opened: Promise<Connection> } | null = null
  /** The teardown of closed scopes. */
  private cleanup: Promise<unknown> = Promise.resolve()

  constructor(private readonly options: WorkspaceBrokerOptions) {}

  /** Answers a request of the page; rejects with a `name` and `message` for it. */
  async handle(request: unknown): Promise<unknown> {
    const known = storageRequestSchema.safeParse(request)
    if (!known.success)
      throw new StorageError('TypeError', { message: 'The host does not know this storage request.' })
    try {
      // The await matters: without it a rejection would pass by this catch and reach the page
      // untranslated.
      return await this.answer(known.data)
    } catch (error) {
      throw storageErrorOf(error)
    }
  }

  /** Answers a request for the address of a file. */
  async read(request: Request): Promise<Response> {
    if (request.method !== 'GET' && request.method !== 'HEAD') return new Response(null, { status: 405 })
    try {
      // With a `fileAddress` whose path is '/files/', '/files/s1/g1/clips/a%20b.mov' gives session
      // 's1', grant 'g1' and the names 'clips' and 'a%20b.mov'. A missing session becomes '',
      // which no scope has as its id.
      const [session = '', grant = '', ...names] = new URL(request.url).pathname
        .slice(new URL(this.options.fileAddress).pathname.length)
        .split('/')
      // Decoding comes after the split, so 'a%2Fb' remains one name, 'a/b', for the grant to
      // judge, and does not become two steps of a path.
      const path = names.filter(Boolean).map(decodeName)
      const { grants, controller } = this.current(session)
      const file = await grants.resolve({ session, grant, path })
      return await respondWithFile(request, file, {
        signal: controller.signal,
        assertCurrent: grants.assertCurrent,
      })
    } catch (error) {
      return respondWithFailure(error)
    }
  }

  async connect(userId: string): Promise<Connection> {
    if (this.scope) {
      const { id, account } = this.scope
      if (account.userId !== userId) throw refusal()
      return { id, account }
    }
    if (!this.connecting) {
      const connecting = { userId, opened: this.open(userId) }
      // Set before the first await, so a second call in the same turn finds it and does not open
      // another scope.
      this.connecting = connecting
      const end = () => {
        // A reset and a new connect may have put another opening here, which must stay.
        if (this.connecting === connecting) this.connecting = null
      }
      // Runs after failure too, so the next call tries afresh. `finally` would pass the rejection
      // on to a promise that nobody handles.
      connecting.opened.then(end, end)
    }
    const { userId: connectingId, opened } = this.connecting
    if (connectingId !== userId) {
      // Another user waits for the running opening and is refused whatever its outcome; its
      // failure does not let them in.
      await opened.catch(() => {})
      throw refusal()
    }
    return opened
  }

  /** Nobody is signed in any more. Settles when all that was open has closed. */
  async reset(): Promise<void> {
    const closed = this.scope
    // This and the next two lines run before any await, so `current` refuses the old session at
    // once, while the teardown is still going on.
    this.generation++
    this.scope = null
    this.connecting = null
    if (closed) {
      closed.controller.abort(refusal())
      closed.agents.abort(refusal())
      // Chained to earlier teardowns, and `open` waits for the chain: no new scope starts while
      // old writes are being disposed of. The chain must not reject, or later connects would fail
      // with it; hence allSettled.
      this.cleanup = this.cleanup.then(async () => {
        await Promise.allSettled([closed.writes.dispose(), closed.registry.settle()])
        // Comes last, so the drive counts as in use until writes and registry are done.
        await releaseLeases(closed)
      })
    }
    await this.cleanup
  }

  current(scopeId: string): AccountScope {
    if (this.scope?.id !== scopeId) throw refusal()
    return this.scope
  }

  /** Throws unless the account is signed in and its workspace open; the signal ends with that. */
  authorizeAgent(accountKey: string, workspaceId: string): AbortSignal {
    const { scope } = this
    // Without a scope the left side is undefined and differs from the key, so past this line
    // `scope` is set.
    if (scope?.account.key !== accountKey || !scope.leases.has(workspaceId)) throw refusal()
    return scope.agents.signal
  }

  /**
   * Checks from the outside in: the account and the open workspace, its record, the manifest in
   * its folder, then the project. The agent works in the project, writes in 'authoring' and reads
   * the workspace's media.
   */
  async agentWorkspace({
    accountKey,
    workspaceId,
    projectId,
  }: Pick<AgentScope, 'accountKey' | 'workspaceId' | 'projectId'>): Promise<AgentWorkspaceRoots> {
    const signal = this.authorizeAgent(accountKey, workspaceId)
    // No await lies between the check and this line, so the scope cannot be gone.
    const { account, registry } = this.scope!
    const location = (await registry.read()).workspaces[workspaceId]
    if (!location) throw refusal()
    await assertWorkspace(location, account)
    const { root } = location
    const project = await containedPath(root, ['projects', projectId])
    // The path is not needed; the call is made because it throws when there is no such file, and a
    // folder without it is no project.
    await containedPath(project, ['project.json'])
    const authoring = await containedPath(project, ['authoring'], { mayBeMissing: true })
    await mkdir(authoring, { recursive: true, mode: PRIVATE_FOLDER })
    // A recursive mkdir also succeeds where a link to a folder lies. lstat does not follow the
    // link, so that case is refused.
    if (!(await lstat(authoring)).isDirectory()) throw refusal()
    const media = await containedPath(root, ['media'], { mayBeMissing: true })
    // The signal stays aborted even if the same workspace was closed and opened again meanwhile,
    // which the check after it would accept.
    signal.throwIfAborted()
    this.authorizeAgent(accountKey, workspaceId)
    return { cwd: project, writableRoots: [authoring], readableRoots: [media] }
  }

  /** Where the host itself writes for the page, as downloads do. */
  async resolveFolder(session: string, folder: NativeEntry): Promise<string> {
    return this.current(session).grants.resolve(folder, { toWrite: true })
  }

  private async open(userId: string): Promise<Connection> {
    // Taken before the first await, so a reset during any of the following steps shows as a
    // difference.
    const { generation } = this
    await this.cleanup
    const { verifyUser, realm, registryDirectory } = this.options
    const knownId = await verifyUser()
    const key = await accountKey(realm, userId)
    // No await follows before the scope is set, so a reset cannot slip in between this check and
    // the assignment.
    if (knownId !== userId || generation !== this.generation) throw refusal()
    const id = randomUUID()
    // Bound to this id: it throws once the scope is closed, even when another has opened since.
    const assertCurrent = () => void this.current(id)
    const grants = new GrantTable(id, assertCurrent)
    this.scope = {
      id,
      account: { userId, realm, key },
      controller: new AbortController(),
      agents: new AbortController(),
      grants,
      writes: new WriteQueue(grants),
      registry: new WorkspaceRegistry(registryDirectory, key, assertCurrent),
      leases: new Map(),
    }
    return { id, account: this.scope.account }
  }

  private async answer(request: NativeStorageRequest): Promise<unknown> {
    // The one request without a session, since it is what hands one out.
    if (request.op === 'connect') return this.connect(request.expectedUserId)
    const scope = this.current(request.session)
    const { grants, writes, registry } = scope
    switch (request.op) {
      case 'read':
        return this.addressOf(scope, request.entry)
      case 'text':
        return readText(scope, request.entry)
      case 'open':
        return this.placeInPage(scope, request.entry, request.key)
      case 'write-open':
        return writes.open(request.entry, request.keepExistingData)
      case 'write-chunk':
        return writes.write(request.id, request.position, request.data)
      case 'write-truncate':
        return writes.truncate(request.id, request.size)
      case 'write-close':
        return writes.close(request.id)
      case 'write-abort':
        return writes.abort(request.id)
      case 'registry-save':
        return this.saveRecord(scope, request.record)
      case 'registry-get':
        return this.findRecord(scope, request)
      case 'registry-delete':
        return this.deleteRecord(scope, request)
      case 'registry-list': {
        const { workspaces } = await registry.read()
        const records = Object.values(workspaces).map((location) => this.workspaceRecord(scope, location))
        // A workspace whose folder now holds another one rejects. It is left out, and the others
        // are still listed.
        return (await Promise.allSettled(records)).flatMap((record) =>
          record.status === 'fulfilled' ? record.value : [],
        )
      }
      case 'workspace-forget':
        return registry.update((known) => {
          // Only the record goes; the files stay where they are.
          delete known.workspaces[request.workspaceId]
          if (known.currentId === request.workspaceId) known.currentId = undefined
        })
      case 'pick':
        return this.pick(scope, request)
      case 'link':
        return this.linkFiles(scope, request.key)
      default:
        return answerEntryRequest(grants, request)
    }
  }

  private async addressOf({ id, grants }: AccountScope, entry: NativeEntry): Promise<NativeFileAddress> {
    const stats = await fileStats(await grants.resolve(entry))
    // Each name is encoded by itself, so a '/' within one cannot pass for a separator when `read`
    // splits the address.
    const path = [id, entry.grant, ...entry.path].map(encodeURIComponent).join('/')
    return {
      url: this.options.fileAddress + path,
      lastModified: Number(stats.mtimeMs),
      size: Number(stats.size),
      version: versionOf(stats),
    }
  }

  private async placeInPage({ grants }: AccountScope, entry: NativeEntry, key: string): Promise<void> {
    const path = await realpath(await grants.resolve(entry))
    await fileStats(path)
    await this.pageFiles().place(key, path)
  }

  private async pick(
    scope: AccountScope,
    { kind, mode, title, multiple }: Extract<NativeStorageRequest, { op: 'pick' }>,
  ): Promise<NativeEntry[]> {
    const { pickPaths } = this.options
    const { grants, account, registry } = scope
    const startIn = (await registry.read()).lastFolders?.[kind]
    const paths = await pickPaths({ kind: kind === 'file' ? 'file' : 'folder', title, multiple, startIn })
    const [first] = paths
    // Nothing was picked, so the remembered folder stays as it was.
    if (!first) return []
    await registry.update((known) => {
      // Remembers the parent, separately for each kind: after '/data/Films' the next dialog of
      // that kind starts in '/data'. Of several picked paths the first decides.
      known.lastFolders = { ...known.lastFolders, [kind]: dirname(first) }
    })
    if (kind !== 'workspace') {
      return Promise.all(paths.map((path) => this.grantPicked(scope, path, mode === 'readwrite')))
    }
    // The grant covers the account's own folder, not the whole folder that was picked, and is
    // writable whatever `mode` says.
    const { root, name } = await ensureAccountWorkspace(first, account, grants.assertCurrent)
    return [grants.add({ root, kind: 'directory', isWritable: true }, name)]
  }

  /** The page was given these files, so it may read them; with their paths it can do so again tomorrow. */
  private async linkFiles(scope: AccountScope, key: string): Promise<(NativeEntry | null)[]> {
    const paths = await this.pageFiles().pathsOf(key)
    // A file without a path yields null in its place, so the answers keep the order of the page's
    // files.
    return Promise.all(paths.map((path) => (path ? this.grantPicked(scope, path, false) : null)))
  }

  private async grantPicked(
    { grants }: AccountScope,
    path: string,
    isWritable: boolean,
  ): Promise<NativeEntry> {
    // Links are resolved before the grant is made, so it stands for the real place.
    const root = await realpath(path)
    const kind = (await stat(root)).isDirectory() ? 'directory' : 'file'
    // The root of a disk has an empty basename; '/' is then its own name.
    return grants.add({ root, kind, isWritable }, basename(path) || path)
  }

  private pageFiles(): PageFiles {
    const files = this.options.pageFiles?.()
    if (!files) throw new StorageError('NotSupportedError', newReason('errors.windowWithoutFiles'))
    return files
  }

  private async saveRecord(scope: AccountScope, record: NativeHandleRecord): Promise<void> {
    const { account, grants, registry } = scope
    const { handle, workspaceId = '', ...facts } = record
    // Both come from the grant and not from the request, so saving a record cannot turn a readable
    // place into a writable one.
    const { kind, isWritable } = grants.grantOf(handle)
    const root = await realpath(await grants.resolve(handle))
    if (record.kind === 'workspace') {
      const location = { root, name: record.name, workspaceId, pickedAt: record.pickedAt }
      // The folder has to bear the id that the page names; otherwise a record could point to a
      // different workspace.
      await assertWorkspace(location, account)
      return registry.update((known) => {
        for (const [id, before] of Object.entries(known.workspaces)) {
          if (before.root === root) delete known.workspaces[id] // as on a drive that was erased since
        }
        known.workspaces[workspaceId] = location
        known.currentId = workspaceId
      })
    }
    const workspace = (await registry.read()).workspaces[workspaceId]
    if (!workspace) throw refusal()
    // With an empty path the handle is the granted place itself, whose kind the grant knows. For
    // an entry below it, the kind in the handle counts.
    const place = { root, kind: handle.path.length > 0 ? handle.kind : kind, isWritable }
    await registry.save({ ...facts, workspaceId, place }, workspaceId)
    // The link lies inside the workspace and travels with it, so `findMovedMedium` can find the
    // file where the registry has no usable path.
    if (record.kind === 'media') await writeSourceLink(workspace.root, record.id, root)
  }

  private async findRecord(
    scope: AccountScope,
    { kind, id, workspaceId = '' }: Extract<NativeStorageRequest, { op: 'registry-get' }>,
  ): Promise<object | null> {
    const { grants, registry } = scope
    if (kind === 'workspace') {
      const { workspaces, currentId = '' } = await registry.read()
      const location = workspaces[id === CURRENT ? currentId : id]
      return location ? this.workspaceRecord(scope, location, id === CURRENT) : null
    }
    const known = await registry.find(kind, id, workspaceId)
    // True both without a record, as on another computer, and when the recorded file is gone.
    const isLost = kind === 'media' && !(known && existsSync(known.place.root))
    // If the search finds nothing, the old record still counts, so the page gets the handle of a
    // missing file rather than no medium.
    const picked = (isLost && (await this.findMovedMedium(scope, id, workspaceId, known))) || known
    if (!picked) return null
    // `place` holds a path of the disk and stays here; the page gets a fresh grant for it.
    const { place, ...record } = picked
    return { ...record, handle: grants.add(place, basename(place.root)) }
  }

  /** After the workspace has come to another place or computer, together with its footage. */
  private async findMovedMedium(
    { registry }: AccountScope,
    id: string,
    workspaceId: string,
    known: PickedPlace | undefined,
  ): Promise<PickedPlace | undefined> {
    const workspace = (await registry.read()).workspaces[workspaceId]
    const source = workspace && (await findLinkedSource(workspace.root, id))
    if (!source) return undefined
    const root = await realpath(source)
    const place = { root, kind: 'file', isWritable: false } as const
    // The order decides: an earlier record keeps its `pickedAt` and other facts, while the fields
    // after the spread replace its old name and place.
    const found = {
      pickedAt: Date.now(),
      ...known,
      kind: 'media',
      id,
      workspaceId,
      name: basename(root),
      place,
    } as const
    await registry.save(found, workspaceId)
    // Registry and link now both name the new place, so the next lookup succeeds without a search.
    await writeSourceLink(workspace.root, id, root)
    return found
  }

  private async deleteRecord(
    { registry }: AccountScope,
    { kind, id, workspaceId = '' }: Extract<NativeStorageRequest, { op: 'registry-delete' }>,
  ): Promise<void> {
    // Read before the deletion, because the folder to remove is known only from the record.
    const picked = await registry.find(kind, id, workspaceId)
    await registry.delete(kind, id, workspaceId)
    // A project was unpacked there; with something in it the folder stays.
    if (kind === 'project-folder' && picked?.place.isWritable) await rmdir(picked.place.root).catch(() => {})
    const workspace = (await registry.read()).workspaces[workspaceId]
    // A link left behind would bring the medium back at the next 'registry-get'.
    if (kind === 'media' && workspace) await removeSourceLink(workspace.root, id)
  }

  /** A folder that is gone, as with its drive, keeps its record: the person learns what is missing. */
  private async workspaceRecord(
    scope: AccountScope,
    location: WorkspaceLocation,
    isCurrent = false,
  ): Promise<object> {
    const { root, name, workspaceId, pickedAt } = location
    const { account, grants } = scope
    try {
      await assertWorkspace(location, account)
      // Only the current workspace opens to agents; listing the others must not close it. If its
      // folder is missing, the check before has thrown and no lease is taken.
      if (isCurrent) await lease(scope, location)
    } catch (error) {
      if (!isMissingFile(error)) throw error
    }
    return {
      kind: 'workspace',
      id: isCurrent ? CURRENT : workspaceId,
      owner: account,
      workspaceId,
      handle: grants.add({ root, kind: 'directory', isWritable: true }, name),
      name,
      pickedAt,
      ...(isCurrent && { activeWorkspaceId: workspaceId }),
    }
  }
}

/** Opens the workspace to agents, in place of the one before. Its drive counts as in use until then. */
async function lease(scope: AccountScope, { root, workspaceId }: WorkspaceLocation): Promise<void> {
  // Fetching the same workspace again leaves its agents running.
  if (scope.leases.has(workspaceId)) return
  // Opened before the previous workspace is touched, so a failure here leaves that one open. On
  // Windows the lease holds no folder.
  const folder = process.platform === 'win32' ? undefined : await open(root)
  const before = scope.agents
  if (scope.leases.size > 0) {
    // An aborted controller cannot be used again, so the next workspace gets its own. The first
    // one takes the controller that the scope was made with.
    scope.agents = new AbortController()
    before.abort(refusal())
    await releaseLeases(scope)
  }
  scope.leases.set(workspaceId, async () => folder?.close())
}

async function releaseLeases({ leases }: AccountScope): Promise<void> {
  const releases = [...leases.values()]
  // Emptied before the wait, so `authorizeAgent` refuses at once while the folders are still
  // closing.
  leases.clear()
  await Promise.allSettled(releases.map((release) => release()))
}

/**
 * The manifest on the disk decides, not the record: after a drive was swapped, the same path may
 * hold another workspace. Errors of reading pass through, and `workspaceRecord` relies on that to
 * recognise a missing folder.
 */
async function assertWorkspace(
  { root, workspaceId }: WorkspaceLocation,
  account: AccountOwner,
): Promise<void> {
  const manifest = await readPersonalWorkspaceManifest(root, account)
  if (manifest.workspaceId !== workspaceId) throw refusal()
}

async function readText({ grants }: AccountScope, entry: NativeEntry): Promise<string | null> {
  const path = await grants.resolve(entry)
  // A text above the limit is answered with null and not cut short. The size is a bigint, which
  // compares correctly with a plain number.
  if ((await fileStats(path)).size > NATIVE_TEXT_BYTES) return null
  const bytes = await readFile(path)
  // The account may have signed out during the read; its text must not go out after that.
  grants.assertCurrent()
  // Decodes as UTF-8 without failing: invalid bytes become replacement characters, and a leading
  // byte order mark is dropped.
  return new TextDecoder().decode(bytes)
}

async function fileStats(path: string): Promise<BigIntStats> {
  const stats = await stat(path, { bigint: true })
  // Folders and devices end here, so callers can count on a regular file.
  if (!stats.isFile()) throw new StorageError('TypeMismatchError', newReason('errors.otherEntry'))
  return stats
}

/** A "/" or ".." that was encoded shows only now. */
function decodeName(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    // A malformed part such as '%' or '%ff' makes decoding throw, and is answered like any other
    // forbidden path.
    throw refusal()
  }
}
