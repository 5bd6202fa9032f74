import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { HandleRecordKind, NativeHandleRecord, PickKind } from '@quobrix/desktop-bridge/native-storage'
import type { WorkspaceLocation } from './account-workspaces'
import type { Grant } from './grant-table'
import { readIntactJson, readJsonFile, writeJsonFileAtomic } from './json-file'

export interface KnownWorkspaces {
  workspaces: Record<string, WorkspaceLocation>
  /** The one that the account used last. */
  currentId?: string
  /** Where the person picked last, for the next time. */
  lastFolders?: Partial<Record<PickKind, string>>
}

/** A picked folder or file of a workspace, with its place on disk. */
export type PickedPlace = Omit<NativeHandleRecord, 'handle'> & { place: Grant }

/** What one account picked, in a folder of its own: one file for its workspaces, and one for each other place. */
export class WorkspaceRegistry {
  private readonly folder: string
  private pending: Promise<unknown> = Promise.resolve()

  constructor(
    registryDirectory: string,
    accountKey: string,
    private readonly assertCurrent: () => void,
  ) {
    this.folder = join(registryDirectory, accountKey)
  }

  async read(): Promise<KnownWorkspaces> {
    const known = (await readJsonFile(this.workspacesFile)) as KnownWorkspaces | undefined
    return known ?? { workspaces: {} }
  }

  update(change: (known: KnownWorkspaces) => void): Promise<void> {
    return this.queue(async () => {
      const known = await this.read()
      change(known)
      await writeJsonFileAtomic(this.workspacesFile, known, { beforeCommit: this.assertCurrent })
    })
  }

  async find(kind: HandleRecordKind, id: string, workspaceId: string): Promise<PickedPlace | undefined> {
    return (await readIntactJson(this.fileOf(kind, id, workspaceId))) as PickedPlace | undefined
  }

  save(picked: PickedPlace, workspaceId: string): Promise<void> {
    const file = this.fileOf(picked.kind, picked.id, workspaceId)
    // Media have a link in the workspace, too, which tells the same.
    const options = { beforeCommit: this.assertCurrent, flush: picked.kind !== 'media' }
    return this.queue(() => writeJsonFileAtomic(file, picked, options))
  }

  delete(kind: HandleRecordKind, id: string, workspaceId: string): Promise<void> {
    return this.queue(() => rm(this.fileOf(kind, id, workspaceId), { force: true }))
  }

  /** Once all that was begun has reached the disk. */
  async settle(): Promise<void> {
    await this.pending
  }

  private get workspacesFile(): string {
    return join(this.folder, 'workspaces.json')
  }

  /** Ids come from the page and may hold anything. */
  private fileOf(kind: HandleRecordKind, id: string, workspaceId: string): string {
    const key = createHash('sha256')
      .update(JSON.stringify([kind, workspaceId, id]))
      .digest('hex')
    return join(this.folder, `${key}.json`)
  }

  private queue(task: () => Promise<void>): Promise<void> {
    const run = this.pending.then(() => {
      this.assertCurrent()
      return task()
    })
    this.pending = run.catch(() => {})
    return run
  }
}
