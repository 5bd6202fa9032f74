import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { type AtomicWrite, atomicWriteFile } from '@/headless/lib/lifecycle-store'
import { isMissingFile } from './storage-refusal'

const UNFINISHED_FILE = /^\.quobrix[-.][0-9a-f-]{36}\.tmp$/

/** The file holds the old record or the new one, whole. */
export async function writeJsonFileAtomic(
  path: string,
  value: unknown,
  options: Pick<AtomicWrite, 'beforeCommit' | 'flush'> = {},
): Promise<void> {
  await atomicWriteFile(path, Buffer.from(JSON.stringify(value, null, 2)), {
    ...options,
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

/** Undefined for a damaged file, too. */
export async function readIntactJson(path: string): Promise<unknown> {
  try {
    return await readJsonFile(path)
  } catch (error) {
    if (error instanceof SyntaxError) return undefined
    throw error
  }
}

/** What a write that was cut off left behind. */
export function isUnfinishedFile(name: string): boolean {
  return UNFINISHED_FILE.test(name)
}
