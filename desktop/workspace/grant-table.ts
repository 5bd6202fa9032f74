import { randomUUID } from 'node:crypto'
import type { NativeEntry } from '@quobrix/desktop-bridge/native-storage'
import { containedPath } from './contained-path'
import { refusal } from './storage-refusal'

export interface Grant {
  /** A real path. */
  root: string
  kind: NativeEntry['kind']
  isWritable: boolean
}

/** The folders and files that one account scope may reach, by ids that say nothing of the disk. */
export class GrantTable {
  private readonly grants = new Map<string, Grant>()
  private readonly idByPlace = new Map<string, string>()

  constructor(
    private readonly session: string,
    /** Throws once the scope has closed. */
    readonly assertCurrent: () => void,
  ) {}

  /** The entry shown to the page; a second grant of the same place answers the same one. */
  add(grant: Grant, name: string): NativeEntry {
    this.assertCurrent()
    const place = `${grant.isWritable ? 'write' : 'read'}:${grant.root}`
    const id = this.idByPlace.get(place) ?? randomUUID()
    this.idByPlace.set(place, id)
    this.grants.set(id, grant)
    return { session: this.session, grant: id, path: [], kind: grant.kind, name }
  }

  grantOf({ session, grant: id }: Pick<NativeEntry, 'session' | 'grant'>): Grant {
    this.assertCurrent()
    const grant = session === this.session ? this.grants.get(id) : undefined
    if (!grant) throw refusal()
    return grant
  }

  /** The path on disk. A link at its end is not followed, but has to point into the grant as well. */
  async resolve(
    entry: Pick<NativeEntry, 'session' | 'grant' | 'path'>,
    { toWrite = false, mayBeMissing = false } = {},
  ): Promise<string> {
    const { root, kind, isWritable } = this.grantOf(entry)
    if ((toWrite && !isWritable) || (kind === 'file' && entry.path.length > 0)) throw refusal()
    const path = await containedPath(root, entry.path, { mayBeMissing })
    this.assertCurrent()
    return path
  }
}
