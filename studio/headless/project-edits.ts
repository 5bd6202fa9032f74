import { existsSync } from 'node:fs'
import { type VideoKind, videoKindSchema } from '@quobrix/agent-core/fields'
import type { Project } from '@/document/records'
import { type Answer, type EngineRequest, serviceUrl, workspaceOf } from './engine-calls'
import { readProject, writeProject } from './files'
import { CliError, inlineJson, type Options, projectOutput, soundTrack } from './lib/engine-cli'
import { writeMadeFiles } from './lib/workspace'
import type { MadeFile } from './records'

/** The project of `--project` and where its edited form goes; `file` is absent for a project that was given as JSON. */
export function projectToEdit(options: Options): { project: Project; file?: string; out: string } {
  const argument = required(options, 'project')
  if (options.out !== undefined) required(options, 'out')
  if (inlineJson(argument, existsSync) === undefined) {
    const out = projectOutput(options, argument)
    return { project: readProject(argument), file: argument, out }
  }
  const { 'in-place': _, ...withoutPlace } = options
  return { project: readProject(argument), out: projectOutput(withoutPlace, argument) }
}

/** The edited project is written only once the page has answered. */
export function projectEdit(
  options: Options,
  input: Readonly<Record<string, unknown>>,
  summarize: (answer: Answer) => object = () => ({}),
): EngineRequest {
  const { project, file, out } = projectToEdit(options)
  return {
    input: { project, ...input },
    finish: async (answer) => ({
      out: await writeProject(out, answer.project as Project, file),
      ...summarize(answer),
    }),
  }
}

/** An edit that may make sounds, which go into the library. */
export function soundEdit(options: Options, args: object): EngineRequest {
  if (serviceUrl(options) === undefined) required(options, 'workspace')
  const { input, finish } = projectEdit(options, { args }, ({ summary, details, receipt }) => ({
    ...{ summary, details, receipt },
  }))
  return {
    input,
    finish: async (answer) => {
      const files = saveMadeFiles(options, answer.files as MadeFile[] | undefined)
      return { ...(await finish!(answer)), ...(files.length > 0 && { files }) }
    },
  }
}

/** A service has kept its files already. */
export function saveMadeFiles(
  options: Options,
  files: readonly MadeFile[] = [],
): readonly Pick<MadeFile, 'mediaId' | 'fileName'>[] {
  if (files.every(({ base64 }) => base64 === undefined)) return files
  required(options, 'workspace')
  return writeMadeFiles(workspaceOf(options)!, files)
}

/** The track that `--track` names. */
export function trackOption(options: Options): ReturnType<typeof soundTrack> | undefined {
  if (options.track === undefined) return undefined
  return soundTrack(readProject(required(options, 'project')), required(options, 'track'))
}

export function required(options: Options, key: string): string {
  const value = options[key]
  if (typeof value === 'string') return value
  throw new CliError('usage', `Pass --${key}.`)
}

export function kindOption({ kind }: Options): VideoKind | undefined {
  if (kind === undefined) return undefined
  const { data } = videoKindSchema.safeParse(kind)
  if (data) return data
  throw new CliError('usage', `--kind is one of ${videoKindSchema.options.join(', ')}.`)
}
