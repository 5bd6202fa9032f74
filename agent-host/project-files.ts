/*
 * Translates paths between a terminal, which may stand in any folder, and the editor, which knows
 * places in its project. `bringFiles` works on the arguments of a call and copies in what the
 * editor could not name; its caller must run `remove` afterwards. `tellWholePath` works on the
 * receipt and turns the editor's place into a full path. Both ask for the project's folder only
 * when there is something to translate.
 */
import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { copyFile, mkdir, rm, stat } from 'node:fs/promises'
import { basename, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { graphicResourceNameSchema } from '@quobrix/agent-core/graphics/records'
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { ToolReceipt } from '@quobrix/agent-core/records'
import { isInside } from './shell/folders'

interface BroughtFiles {
  args: Record<string, unknown>
  /** Takes the copies away, once the library has its own. */
  remove(): Promise<void>
}

/** Copies the `projectFiles` that a terminal names elsewhere into the project's folder, where the editor reads them. */
export async function bringFiles(
  args: Record<string, unknown>,
  cwd: string,
  projectFolder: () => Promise<string | undefined>,
): Promise<BroughtFiles | undefined> {
  const { projectFiles } = args
  // Without a list of files or a project the result is undefined, and the caller keeps its own
  // arguments.
  const project = Array.isArray(projectFiles) ? await projectFolder() : undefined
  if (project === undefined) return undefined
  // A new folder for each call, so `remove` cannot touch the copies of another.
  const folder = join(project, 'authoring', '.quobrix', 'import', randomUUID())
  const remove = () => rm(folder, { recursive: true, force: true })
  const bring = async (path: unknown, index: number): Promise<unknown> => {
    if (typeof path !== 'string') return path
    const file = resolve(cwd, path)
    if (!(await isFile(file))) {
      if (isAbsolute(path)) throw new Error(`There is no file ${path}.`)
      return path // it may lie in the project's folder
    }
    const pathOf = (inside: string) => relative(project, inside).split(sep).join('/')
    // A file already in the project is used where it lies, but only if its path also fits the
    // schema; otherwise it is copied like a foreign one.
    const isThere = isInside([project], file) && graphicResourceNameSchema.safeParse(pathOf(file)).success
    if (isThere) return pathOf(file)
    // The index keeps files of the same name apart. `my clip (1).mp4` at the first place becomes
    // `0/my-clip-1-.mp4`.
    const copy = join(folder, String(index), basename(file).replace(/[^\w@.-]+/g, '-'))
    await mkdir(join(folder, String(index)), { recursive: true })
    // Shares the disk blocks where the file system can, and copies normally elsewhere.
    await copyFile(file, copy, constants.COPYFILE_FICLONE)
    return pathOf(copy)
  }
  try {
    return {
      args: { ...args, projectFiles: await Promise.all((projectFiles as unknown[]).map(bring)) },
      remove,
    }
  } catch (error) {
    // One path that fails makes the whole call fail, so copies already made are of no use.
    await remove()
    throw error
  }
}

/** The editor tells where it saved a file by the place in its workspace, which a terminal does not know. */
export async function tellWholePath(
  receipt: ToolReceipt,
  projectFolder: () => Promise<string | undefined>,
): Promise<ToolReceipt> {
  const data = isRecord(receipt.data) ? receipt.data : {}
  const key = ['savedPath', 'relPath'].find((name) => typeof data[name] === 'string')
  // If the folder cannot be found, the receipt goes back unchanged rather than failing a call that
  // is already done.
  const project = key && (await projectFolder().catch(() => undefined))
  if (!project) return receipt
  const told = String(data[key])
  // With the project in `/disk/film`, `projects/film/a.mp4` becomes `/disk/film/a.mp4`. The
  // replacement is a function because a `$` in a plain string could be read as a pattern.
  const whole = told.replace(`projects/${basename(project)}`, () => project)
  return { ...receipt, summary: receipt.summary.replace(told, () => whole), data: { ...data, [key]: whole } }
}

async function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (info) => info.isFile(),
    () => false,
  )
}
