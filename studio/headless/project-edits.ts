/*
 * Reads the project that a command names, hands it out for editing and writes the result without
 * overwriting a change made in between. projectToEdit pairs the project with a write function;
 * projectEdit turns that pair into the input and finish of an engine call, and soundEdit adds the
 * saving of made files. An edit in place holds a file lock and compares the file with the text
 * read at the start, whereas commitDocument judges by the versions of the two documents.
 */
import { existsSync, realpathSync, statSync } from 'node:fs'
import { resolve } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { type VideoKind, videoKindSchema } from '@quobrix/agent-core/fields'
import { isMadeFrom, nextVersion } from '@/document/load/project-versions'
import type { Project } from '@/document/records'
import { type EngineCall, type MethodAnswer, serviceUrl } from './engine-calls'
import { parseProject, readProject, readText, writeProject } from './files'
import { CliError } from './lib/cli-error'
import { inlineJson, type Options, projectOutput, soundTrack } from './lib/engine-cli'
import { withFileLock } from './lib/file-lock'
import { findWorkspace, writeMadeFiles } from './lib/workspace'
import type { MadeFile } from './records'

export interface ProjectToEdit {
  project: Project
  /** Where its edited form goes. */
  out: string
  /** Answers the absolute path; fails when somebody else has changed the project meanwhile. */
  write(edited: Project): Promise<string>
}

/** The edit was made for a project that somebody else has changed meanwhile. */
export class OvertakenError extends CliError {}

/** The project of `--project`, a file or the JSON itself. */
export function projectToEdit(options: Options): ProjectToEdit {
  const argument = required(options, 'project')
  // Checked before anything is read, so an --out without a usable value fails at once.
  if (options.out !== undefined) required(options, 'out')
  const json = inlineJson(argument, existsSync)
  if (json !== undefined) {
    // JSON given on the command line has no file to go back to, so in-place is dropped before the
    // output is worked out. There is nothing to compare or lock either.
    const { 'in-place': _, ...withoutPlace } = options
    const out = projectOutput(withoutPlace, argument)
    return { project: parseProject(json), out, write: (edited) => writeProject(out, edited) }
  }
  const out = projectOutput(options, argument)
  const text = readText(argument, 'Project')
  // Compares the whole text, so a change of mere whitespace by somebody else also counts as a
  // change.
  const beforeCommit = () => {
    if (readText(argument, 'Project') === text) return
    const message = `${argument} was changed by somebody else during this edit. Nothing was written: run it again.`
    throw new OvertakenError('invalid_input', message)
  }
  const project = parseProject(text, argument)
  // Writing elsewhere leaves the source alone and needs neither lock nor comparison. Both paths
  // are resolved first, so film.json and ./film.json count as the same file.
  if (resolve(out) !== resolve(argument)) {
    return { project, out, write: (edited) => writeProject(out, edited, argument) }
  }
  // The lock is taken on the real path, so that edits reaching one file through different links
  // wait for each other.
  const file = realpathSync(argument)
  const write = (edited: Project) =>
    withFileLock(file, async () => {
      // The time stamp and the versions don't count as an edit: with 5 stored and 9 in the edited
      // form, nothing is written. The right side gets versions too, because a project without that
      // field would otherwise lack a key that is present as undefined on the left, and
      // isDeepStrictEqual tells those apart.
      const { updatedAt, versions } = project
      if (isDeepStrictEqual({ ...edited, updatedAt, versions }, { ...project, versions })) return resolve(out)
      // Spread last, so the fields of the next version win over whatever the edited form carries;
      // they derive from the project as it was read.
      return writeProject(out, { ...edited, ...nextVersion(project) }, argument, { beforeCommit })
    })
  return { project, out, write }
}

/** Writes a document that was checked out, unless somebody else has changed its project since. */
export async function commitDocument(out: string, document: Project, source: string): Promise<string> {
  // Without a regular file at the target there is no change to protect, and realpathSync below
  // would throw for a missing one.
  if (!statSync(out, { throwIfNoEntry: false })?.isFile()) return writeProject(out, document, source)
  return withFileLock(realpathSync(out), () => {
    // Read inside the lock, so another holder can't change the file between check and write.
    // Writing goes ahead when the file holds no readable project, holds one with another id, or
    // holds one that the document was made from. Only the same id without that descent is refused.
    const current = readIfProject(out)
    if (current?.id !== document.id || isMadeFrom(document, current)) {
      return writeProject(out, document, source)
    }
    const message = `${out} was changed by somebody else since this document was checked out. Nothing was written: check it out again, or name another file.`
    throw new CliError('invalid_input', message)
  })
}

/**
 * Any failure to read or parse becomes undefined, which commitDocument treats as a file without a
 * project to protect.
 */
function readIfProject(file: string): Project | undefined {
  try {
    return readProject(file)
  } catch {
    return undefined
  }
}

/** The edited project is written only once the page has answered. */
export function projectEdit(
  options: Options,
  input: Readonly<Record<string, unknown>>,
  summarize: (answer: MethodAnswer) => object = () => ({}),
): Required<Pick<EngineCall, 'input' | 'finish'>> {
  // The project is read here, when the call is put together; the time until finish runs is the
  // span in which somebody else may change it.
  const { project, write } = projectToEdit(options)
  return {
    input: { project, ...input },
    // The write is awaited before the summary is made, so a refused write rejects and no summary
    // comes out.
    finish: async (answer) => ({
      out: await write(answer.project as Project),
      ...summarize(answer),
    }),
  }
}

/** An edit that may make sounds, which go into the library. */
export function soundEdit(options: Options, args: object): EngineCall {
  // Asked for up front, so a missing library fails before the page does any work. With a service
  // the folder isn't demanded here.
  if (serviceUrl(options) === undefined) required(options, 'workspace')
  const { input, finish } = projectEdit(options, { args }, ({ summary, details, receipt }) => ({
    summary,
    details,
    receipt,
  }))
  return {
    input,
    finish: async (answer) => {
      // The files are saved first, so the project isn't written when saving its sounds has failed.
      const files = saveMadeFiles(options, answer.files as MadeFile[] | undefined)
      return { ...(await finish(answer)), ...(files.length > 0 && { files }) }
    },
  }
}

/** A service has kept its files already. */
export function saveMadeFiles(
  options: Options,
  files: readonly MadeFile[] = [],
): readonly Pick<MadeFile, 'mediaId' | 'fileName'>[] {
  // Also true for an empty list, so an edit that made no files needs no workspace.
  if (files.every(({ base64 }) => base64 === undefined)) return files
  return writeMadeFiles(requiredWorkspace(options), files)
}

/** The track that `--track` names. */
export function trackOption(options: Options): ReturnType<typeof soundTrack> | undefined {
  if (options.track === undefined) return undefined
  return soundTrack(readProject(required(options, 'project')), required(options, 'track'))
}

/**
 * Options may hold values other than strings, such as true for a bare flag; those count as missing
 * here.
 */
export function required(options: Options, key: string): string {
  const value = options[key]
  if (typeof value === 'string') return value
  throw new CliError('usage', `Pass --${key}.`)
}

/** The library folder, for what can't do without one. */
export function requiredWorkspace(options: Options): string {
  return findWorkspace(resolve(required(options, 'workspace')))
}

export function kindOption({ kind }: Options): VideoKind | undefined {
  if (kind === undefined) return undefined
  const { data } = videoKindSchema.safeParse(kind)
  if (data) return data
  throw new CliError('usage', `--kind is one of ${videoKindSchema.options.join(', ')}.`)
}
