/*
 * Keeps texts by name in one JSON file, which is read anew at each call, so nothing is cached
 * between them. A write reads all entries, changes one and replaces the whole file; two stores
 * writing the same file at once could lose an entry.
 */
import { closeSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { isRecord } from '@quobrix/agent-core/plain-data'

/** Texts by name, as the sign-in client wants to keep them. */
export interface TextStore {
  getItem(key: string): string | null
  setItem(key: string, value: string): void
}

/** A file of values that come here encrypted. One that can't be read is reported, never replaced. */
export class SignInStore implements TextStore {
  constructor(private readonly file: string) {}

  getItem(key: string): string | null {
    return this.read().get(key) ?? null
  }

  setItem(key: string, value: string): void {
    if (typeof value !== 'string') throw new Error('Invalid encrypted auth value')
    const values = Object.fromEntries(this.read().set(key, value))
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 })
    // Written beside the target and then renamed over it, so a crash halfway leaves the old file
    // whole.
    const unfinished = `${this.file}.tmp`
    const handle = openSync(unfinished, 'w', 0o600)
    try {
      writeFileSync(handle, JSON.stringify(values))
      // The content has to be on the disk before the rename makes it count.
      fsyncSync(handle)
    } finally {
      closeSync(handle)
    }
    renameSync(unfinished, this.file)
  }

  private read(): Map<string, string> {
    try {
      const content: unknown = JSON.parse(readFileSync(this.file, 'utf8'))
      const entries = Object.entries(isRecord(content) ? content : {})
      return new Map(entries.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
    } catch (cause) {
      // A missing file is an empty store; other failures must not pass for one, or the next write
      // would wipe the entries.
      if ((cause as NodeJS.ErrnoException).code === 'ENOENT') return new Map()
      throw new Error('Could not read the encrypted desktop sign-in store', { cause })
    }
  }
}
