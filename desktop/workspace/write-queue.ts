/*
 * Writes files in steps through a temporary file in the target's own folder. Opening resolves the
 * target and hands out an id, under which writes and truncations run one after another. Closing
 * renames the temporary file over the target, while aborting removes it. The grants are asked
 * again before each step is queued and right before the rename.
 */
import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { copyFile, type FileHandle, open, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { NativeEntry } from '@quobrix/desktop-bridge/native-storage'
import type { GrantTable } from './grant-table'
import { refusal } from './storage-refusal'

interface OpenWrite {
  target: string
  /** Hidden beside the target, which stays whole until the end. */
  temporary: string
  file: FileHandle
  /** The step before the next one. */
  last: Promise<unknown>
}

/** The files that the page is writing. */
export class WriteQueue {
  private readonly writes = new Map<string, OpenWrite>()

  constructor(private readonly grants: GrantTable) {}

  async open(entry: NativeEntry, keepExistingData: boolean): Promise<string> {
    const target = await this.grants.resolve(entry, { toWrite: true, mayBeMissing: true })
    const id = randomUUID()
    const temporary = join(dirname(target), `.quobrix.${id}.tmp`)
    try {
      if (keepExistingData) {
        await copyFile(target, temporary, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL)
      }
      const file = await open(temporary, keepExistingData ? 'r+' : 'wx')
      this.writes.set(id, { target, temporary, file, last: Promise.resolve() })
      this.grants.assertCurrent()
    } catch (error) {
      await this.abort(id)
      await rm(temporary, { force: true })
      throw error
    }
    return id
  }

  write(id: string, position: number, data: Uint8Array): Promise<void> {
    return this.next(id, async ({ file }) => {
      for (let written = 0; written < data.byteLength; ) {
        const rest = data.byteLength - written
        // One call may take fewer bytes than it was given. With 10 bytes for position 100 of which
        // 6 are taken, the next turn writes the remaining 4 at 106.
        written += (await file.write(data, written, rest, position + written)).bytesWritten
      }
    })
  }

  truncate(id: string, size: number): Promise<void> {
    return this.next(id, ({ file }) => file.truncate(size))
  }

  /** The file takes the written content. */
  async close(id: string): Promise<void> {
    try {
      await this.next(id, async ({ file, temporary, target }) => {
        await file.sync()
        await file.close()
        this.grants.assertCurrent()
        await rename(temporary, target)
        this.writes.delete(id)
      })
    } finally {
      // After a successful rename the entry is gone and this does nothing. After a failure it
      // closes the handle and removes the temporary file.
      await this.abort(id)
    }
  }

  /** Drops what was written; an ended write is none of its business. */
  async abort(id: string): Promise<void> {
    const write = this.writes.get(id)
    if (!write) return
    // Taken out first, so that no further step can join, then the steps already queued end before
    // their handle is closed.
    this.writes.delete(id)
    await write.last.catch(() => {})
    await write.file.close().catch(() => {})
    await rm(write.temporary, { force: true })
  }

  async dispose(): Promise<void> {
    await Promise.allSettled(Array.from(this.writes.keys(), (id) => this.abort(id)))
  }

  private next(id: string, step: (write: OpenWrite) => Promise<void>): Promise<void> {
    this.grants.assertCurrent()
    const write = this.writes.get(id)
    if (!write) return Promise.reject(refusal())
    // A failed step rejects those queued behind it, so closing never renames a file that lacks a
    // write.
    const run = write.last.then(() => step(write))
    write.last = run
    return run
  }
}
