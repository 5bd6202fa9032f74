import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { atomicWriteFile } from '@/headless/lib/lifecycle-store'
import { isMissingFile } from './storage-refusal'

const UNFINISHED_FILE = /^\.quobrix[-.][0-9a-f-]{36}\.tmp$/

/** The file holds the old record or the new one, whole. A failing `beforeRename` keeps the old one. */
export async function writeJsonFileAtomic(
  path: string,
  value: unknown,
  beforeRename?: () => void,
): Promise<void> {
  await atomicWriteFile(path, Buffer.from(JSON.stringify(value, null, 2)), {
    beforeCommit: beforeRename,
    temporary: join(dirname(path), `.quobrix-${randomUUID()}.tmp`),
  })
}

/** Undefined when the file is missing; damaged JSON throws. */
export async function readJsonFile(path: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(path, 'utf8'))
  } catch (error) {
    if (isMissingFile(error)) return undefined
    throw error
  }
}

/** What a write that was cut off left behind. */
export function isUnfinishedFile(name: string): boolean {
  return UNFINISHED_FILE.test(name)
}
