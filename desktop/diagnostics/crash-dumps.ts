import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'

/** A dump is written while its program still stands. */
const MATCH_MS = 30_000
const DEEPEST_FOLDER = 2

/** The dump that was written nearest to the time in milliseconds, if any was then. */
export async function findCrashDump(folder: string, time: number): Promise<string | undefined> {
  let nearest: { path: string; distance: number } | undefined
  const visit = async (parent: string, depth: number): Promise<void> => {
    for (const entry of await readdir(parent, { withFileTypes: true }).catch(() => [])) {
      const path = join(parent, entry.name)
      if (entry.isDirectory() && depth < DEEPEST_FOLDER) await visit(path, depth + 1)
      if (!entry.isFile() || !entry.name.endsWith('.dmp')) continue
      const written = await stat(path).catch(() => undefined)
      const distance = Math.abs((written?.mtimeMs ?? Number.NaN) - time)
      if (distance <= MATCH_MS && !(nearest && nearest.distance <= distance)) nearest = { path, distance }
    }
  }
  await visit(folder, 0)
  return nearest?.path
}
