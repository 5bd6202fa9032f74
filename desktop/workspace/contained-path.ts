import { lstat, realpath } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { isContained } from '@/headless/lib/http-security'
import { isMissingFile, refusal } from './storage-refusal'

const FORBIDDEN = process.platform === 'win32' ? /[\\/:\0]/ : /[\\/\0]/

/** One name of a file or folder, with no way into another folder. */
export function isEntryName(name: string): boolean {
  return name !== '' && name !== '.' && name !== '..' && !FORBIDDEN.test(name)
}

/**
 * The path below the base, every link before its last name followed. A way out, also through a link, is refused, and
 * so is a base that is no real path any more.
 */
export async function containedPath(
  base: string,
  names: readonly string[],
  { mayBeMissing = false } = {},
): Promise<string> {
  if (!names.every(isEntryName)) throw refusal()
  const path = join(base, ...names)
  const [root, { target, missing }] = await Promise.all([realpath(base), targetOf(path)])
  if (root !== base || !isContained(base, target)) throw refusal()
  if (missing && !mayBeMissing) throw missing
  if (target === path) return path
  const folder = await realpath(dirname(path))
  if (!isContained(base, folder)) throw refusal()
  return join(folder, basename(path))
}

/** Where the path leads, or would lead: nobody learns what is missing outside. */
async function targetOf(path: string): Promise<{ target: string; missing?: unknown }> {
  try {
    return { target: await realpath(path) }
  } catch (missing) {
    if (!isMissingFile(missing)) throw missing
    // Whoever wrote to a link to nowhere would make a file there.
    if (await isLink(path)) throw refusal()
    const { target } = await targetOf(dirname(path))
    return { target: join(target, basename(path)), missing }
  }
}

async function isLink(path: string): Promise<boolean> {
  return lstat(path).then(
    (stats) => stats.isSymbolicLink(),
    () => false,
  )
}
