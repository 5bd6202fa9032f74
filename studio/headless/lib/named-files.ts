import { randomUUID } from 'node:crypto'
import type { FileResolver } from './loopback-server'

/** Files as the page is told of them. */
export interface NamedFiles {
  nameOf(id: string): string
  /** The file behind a name. */
  find: FileResolver
}

/**
 * Every program and user of this machine reaches a loopback server. So nothing is served but what the page was told
 * of, under a name that nobody else can guess.
 */
export function nameFiles(fileOf: FileResolver): NamedFiles {
  const idByName = new Map<string, string>()
  return {
    nameOf(id) {
      const name = randomUUID()
      idByName.set(name, id)
      return name
    },
    find(name) {
      const id = idByName.get(name)
      return id === undefined ? undefined : fileOf(id)
    },
  }
}
