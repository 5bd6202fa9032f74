import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** Holds `studio/`. The modules run from their sources there or from the bundle in `dist/`. */
export const ROOT = findRoot(dirname(fileURLToPath(import.meta.url)))

export const BUILT_PAGES = join(ROOT, 'studio', 'dist')
export const SKILL_PACK = join(ROOT, 'packages', 'agent-core', 'skill-pack')

const PROGRAMS = join(ROOT, 'dist')

export const QUOBRIX_PROGRAM = join(PROGRAMS, 'quobrix.js')
export const AGENT_HOST_PROGRAM = join(PROGRAMS, 'agent-host.js')
export const ENGINE_PROGRAM = join(PROGRAMS, 'engine.js')
/** What the two programs share. */
export const PROGRAM_MODULES = join(PROGRAMS, 'lib')

function findRoot(start: string): string {
  let folder = start
  while (!existsSync(join(folder, 'studio'))) {
    const parent = dirname(folder)
    if (parent === folder) return start
    folder = parent
  }
  return folder
}
