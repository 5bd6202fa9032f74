/*
 * Turns a parsed command into a call of the harness page, or into a task that does the whole
 * command here. `VERB_RUNS` serves the verbs and `REQUESTS` the developer commands. For a page
 * call, options are checked and input files read while the call is built, so a misuse fails before
 * the page is asked. `finish` then gets the answer, writes what the command made and picks the
 * fields to print. Edits of a project file pass through `projectEdit` or `soundEdit`, and tools
 * called by name through `toolCall`.
 */
import { statSync } from 'node:fs'
import type { SourceSeconds } from '@quobrix/agent-core/fields'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { capabilityNames, effectOf } from '@quobrix/agent-core/tools/names'
import type { Project } from '@/document/records'
import { type EngineCall, type MethodAnswer, serviceUrl } from './engine-calls'
import { fileEvidence } from './file-evidence'
import { imageDataUrl, readJson, readProject, readText, writeJson, writeProject } from './files'
import { importFile } from './imports'
import { CliError } from './lib/cli-error'
import { EDIT_OPERATION_NAMES, layoutRequestSchema } from './lib/contract'
import {
  captionStyleOp,
  checkedRequest,
  EXIT_CODES,
  editOperations,
  jsonOption,
  listOption,
  numberOption,
  type Options,
  type ParsedCommand,
  presetSize,
  projectRequest,
  type verbArgs,
} from './lib/engine-cli'
import { projectCreateRequestSchema } from './lib/lifecycle-requests'
import { lookRequest } from './looks'
import {
  commitDocument,
  kindOption,
  projectEdit,
  required,
  saveMadeFiles,
  soundEdit,
  trackOption,
} from './project-edits'
import type { MadeFile, VideoBrief, WorkspaceFile } from './records'
import { renderProjectFile } from './render'
import { readToolFiles, writeToolFiles } from './tool-files'
import { transcribeMedia } from './transcripts'
import { voiceoverTask } from './voiceover'

/** A call of the harness page, or a task that runs the whole command. */
type EngineRun =
  | (EngineCall & { method: string })
  | {
      /**
       * Its checks run when the task is called, not when the verb is looked up: a bad source range
       * of `transcribe` fails in here.
       */
      task(): Promise<object>
      /** Whether it may run while an engine service is named. */
      besideService?: true
    }

/**
 * `routed.tool` picks the branch where a verb stands for several tools, and `routed.args` are the
 * arguments that go on to the tool; `args` are those of the verb itself.
 */
interface VerbCall extends ParsedCommand, ReturnType<typeof verbArgs> {
  /** The options of the verb, without the global ones. */
  optionNames: readonly string[]
}

/**
 * May be a promise, since `verify` has to examine the video before it knows its input.
 */
type VerbRun = (call: VerbCall) => EngineRun | Promise<EngineRun>

const NO_HISTORY = 'A project file keeps no undo steps: copy it before you try something.'

/** By the name of the verb. */
export const VERB_RUNS: ReadonlyMap<string, VerbRun> = new Map<string, VerbRun>([
  [
    'source',
    ({ args: { atFrame, offset, limit }, routed, positional, options }) => {
      const project = required(positional, 'project')
      if (routed.tool === 'get_edit_history') throw new CliError('usage', NO_HISTORY)
      if (routed.tool === 'read_transcript') {
        // `toolCall` looks for the file under `options.project`, but this verb takes it by
        // position, so it is copied over.
        return toolCall(routed.tool, engineArgs(routed.args), { ...options, project })
      }
      const input = { project: readProject(project), frame: atFrame, offset, limit }
      return { method: 'projectSnapshot', input }
    },
  ],
  ['look', (call) => lookRequest(call.routed, call)],
  ['verify', verify],
  [
    'docs',
    ({ args, routed, options }) => ({ method: 'describeSchema', input: docsTopic(args, routed, options) }),
  ],
  ['import', (call) => ({ task: () => importFile(call) })],
  ['transcribe', (call) => ({ task: () => transcribe(call), besideService: true })],
  ['generate', ({ options, args }) => ({ task: () => voiceoverTask(options, args), besideService: true })],
  [
    'music',
    ({ args, routed, options }) =>
      args.mode === 'make' ? makeMusic(routed.args, options) : fitMusic(routed.args, options),
  ],
  [
    'apply',
    ({ routed, options }) => {
      // Refused before the project file is read. The same two tools would otherwise go on to
      // `toolCall`.
      if (routed.tool === 'undo_edit' || routed.tool === 'redo_edit') {
        throw new CliError('usage', NO_HISTORY)
      }
      if (routed.tool !== 'run_script') return toolCall(routed.tool, engineArgs(routed.args), options)
      // Only these four go into the edit: other arguments, such as an expected revision, are left
      // behind.
      const { source, safeArea, kind, recipe } = routed.args as Record<string, unknown>
      const edit = projectEdit(
        options,
        { source, safeArea, kind, recipe },
        ({ itemIds, recipeId, leftOut, motion, layout }) => ({ itemIds, recipeId, leftOut, motion, layout }),
      )
      return { method: 'runScript', ...edit }
    },
  ],
  ['render', (call) => ({ task: () => renderProjectFile(call, call.optionNames) })],
])

/** What the developer commands send to their method of the harness page, by the name of the command. */
export const REQUESTS: ReadonlyMap<string, (parsed: ParsedCommand) => EngineCall> = new Map([
  [
    'project create',
    ({ options }: ParsedCommand): EngineCall => {
      const [width, height] = presetSize(optionalText(options, 'preset'))
      const name = optionalText(options, 'name') ?? 'Untitled'
      const fps = numberOption(options, 'fps', 30)
      const out = optionalText(options, 'out')
      // Asked before the page makes the project, so nothing is made in vain. A missing path gives
      // undefined instead of throwing, and a folder passes, as it isn't a file.
      if (out !== undefined && statSync(out, { throwIfNoEntry: false })?.isFile()) {
        throw new CliError('invalid_input', `${out} exists already, and may hold a film. Name a new file.`)
      }
      return {
        input: checkedRequest(projectCreateRequestSchema, { name, width, height, fps }),
        // Without `--out` the whole project is printed, else only what `writeJson` gives and the
        // id.
        finish: async (project) =>
          out === undefined ? { project } : { out: await writeJson(out, project), id: project.id },
      }
    },
  ],
  [
    'checkout',
    ({ options, positional }) => {
      const file = required(positional, 'project')
      const out = optionalText(options, 'out')
      // The fields of the project are themselves the input here, not a `project` among them as in
      // the other commands.
      return {
        input: { ...readProject(file) },
        finish: async (project) =>
          out === undefined
            ? { project }
            : { out: await writeProject(out, project as MethodAnswer & Project, file), id: project.id },
      }
    },
  ],
  [
    'commit',
    ({ options, positional }) => {
      const file = required(positional, 'document')
      const out = required(options, 'out')
      return {
        input: { project: readProject(file, 'Document') },
        // The project that is committed is the one that the page answers with, not the document as
        // it was read.
        finish: async ({ project }) => ({ out: await commitDocument(out, project as Project, file) }),
      }
    },
  ],
  [
    'compare',
    ({ options, positional }) => {
      const { reference, layer } = options
      // Exactly one of the two must be given: with neither both sides are true, with both they are
      // false, and either way they are equal.
      if ((reference === undefined) === (layer === undefined)) {
        throw new CliError('usage', 'Pass --reference <image> or --layer <id>.')
      }
      return {
        input: {
          ...frameOfProject({ options, positional }),
          itemIds: listOption(options, 'ids'),
          ...(reference === undefined
            ? { referenceItemId: required(options, 'layer') }
            : { referenceUrl: imageDataUrl(required(options, 'reference'), 'Reference') }),
        },
      }
    },
  ],
  [
    'validate',
    ({ positional }) => ({
      input: { project: readProject(required(positional, 'project')) },
      // An invalid project is a failure of the command, and the report goes along with the error
      // so that its findings aren't lost.
      finish(report) {
        if (report.valid) return report
        throw new CliError('invalid_project', 'The project is not valid.', report)
      },
    }),
  ],
  [
    'audio place',
    ({ options, positional }) =>
      soundEdit(options, {
        clips: readJson(required(positional, 'clips'), 'Clips'),
        ...(trackOption(options) ?? { target: { type: 'new' } }),
      }),
  ],
  [
    'shader',
    ({ options, positional }) =>
      projectEdit(
        options,
        {
          operations: readJson(required(positional, 'ops'), 'Operations'),
          ...(options.summary !== undefined && { summary: required(options, 'summary') }),
        },
        ({ receipt }) => ({ receipt }),
      ),
  ],
  [
    'graphic inputs',
    ({ options }) => {
      // An input that isn't named is left out, while `none` is sent as null, so the page can tell
      // the two apart: `--matte none --track t1` gives `{ matte: null, track: 't1' }`.
      const inputs = (['matte', 'track', 'words', 'beats'] as const)
        .filter((name) => options[name] !== undefined)
        .map((name) => [name, idOrNone(options, name)])
      const input = { itemId: required(options, 'id'), ...Object.fromEntries(inputs) }
      return projectEdit(options, input, ({ receipt }) => ({ receipt }))
    },
  ],
  [
    'graphic paint',
    ({ options }) => {
      // Without `--ids` the list is empty rather than absent.
      const input = { itemIds: listOption(options, 'ids') ?? [], graphicItemId: idOrNone(options, 'graphic') }
      return projectEdit(options, input, ({ receipt }) => ({ receipt }))
    },
  ],
  [
    'tool',
    ({ options, positional }) => {
      const args = readJson(required(positional, 'args'), 'Arguments') as MethodAnswer
      return toolCall(required(positional, 'tool'), args, options)
    },
  ],
  [
    'recipe rebuild',
    ({ options }) =>
      projectEdit(
        options,
        {
          recipeId: required(options, 'id'),
          values: jsonOption(options, 'values'),
          kind: kindOption(options),
          ...(options.source !== undefined && { source: readText(required(options, 'source'), 'Script') }),
        },
        ({ created, updated, removed, skipped, sounds, leftOut, motion, layout }) => ({
          created,
          updated,
          removed,
          skipped,
          sounds,
          leftOut,
          motion,
          layout,
        }),
      ),
  ],
  [
    'captions style',
    ({ options }) =>
      projectEdit(
        options,
        { ops: editOperations([captionStyleOp(options)], EDIT_OPERATION_NAMES) },
        ({ results }) => ({ ...(results as { detail?: object }[])[0]?.detail }),
      ),
  ],
  [
    'edit',
    ({ options, positional }) =>
      projectEdit(
        options,
        { ops: editOperations(readJson(required(positional, 'ops'), 'Operations'), EDIT_OPERATION_NAMES) },
        ({ applied, results }) => ({ applied, results }),
      ),
  ],
  ['bounds', (parsed) => ({ input: frameOfProject(parsed) })],
])

/** Those that an engine service answers too. */
const SERVED_TOOLS: ReadonlyMap<string, string> = new Map([
  ['fit_music', 'fitMusic'],
  ['place_audio', 'placeAudio'],
])

/**
 * Builds the page's call for one tool on a project file. A name that isn't among the known ones is
 * still sent on, but it counts as no edit and gets no workspace files. `finish` wraps the one of
 * the edit, so files are stored before the project that may refer to them.
 */
function toolCall(name: string, given: MethodAnswer, options: Options): EngineCall & { method: string } {
  const tool = capabilityNames.find((known) => known === name)
  const projectFile = required(options, 'project')
  const project = readProject(projectFile)
  const place = { project, projectFile, options }
  // The track target comes after the given arguments, so it replaces their `target`; when it is
  // undefined the given one stays.
  const request = {
    tool: name,
    args: { ...given, ...trackTarget(options, given.target as SoundTarget | undefined) },
    sequence: optionalText(options, 'sequence'),
    ...(tool && project.id && { workspaceFiles: readToolFiles(tool, given, place) }),
  }
  const isEdit = tool !== undefined && effectOf(tool) === 'edit'
  // An edit brings its own input and `finish` from `projectEdit`. A tool that only reads gets the
  // project beside its request, and its answer goes straight to `toolReport`.
  const { input, finish = toolReport } = isEdit
    ? projectEdit(options, request, toolReport)
    : { input: { ...request, project } }
  // `fit_music` and `place_audio` have methods of their own, and every other name goes to
  // `editorTool`.
  return {
    method: SERVED_TOOLS.get(name) ?? 'editorTool',
    input,
    // The project names what lies in the library by then.
    async finish({ files, written = [], ...answer }) {
      // `files` and `written` are split from the answer above, so their raw form doesn't reach the
      // report. What was saved is printed under `files`, and only if there is something.
      const made = saveMadeFiles(options, files as MadeFile[])
      writeToolFiles(written as WorkspaceFile[], place)
      return { ...(await finish(answer)), ...(made.length > 0 && { files: made }) }
    },
  }
}

/**
 * Drops the whole project from what is printed, and `ok` with it.
 */
function toolReport({ ok: _, project: __, ...report }: MethodAnswer): object {
  return report
}

interface SoundTarget {
  type?: string
  name?: string
}

/** A new track of a name that the project has already is that one. */
function trackTarget(options: Options, { type, name }: SoundTarget = {}): object | undefined {
  // Acts as if `--track` had been given with the name: `{ type: 'new', name: 'Music' }` asks
  // `trackOption` for the track "Music". Other targets, and new ones without a name, give
  // undefined and stay as they were.
  return type === 'new' && name !== undefined ? trackOption({ ...options, track: name }) : undefined
}

/**
 * Checks a project and, with `--video`, its rendered film too. The film is examined here, before
 * the page is called, and what was found goes into the input beside the project.
 */
async function verify({ args, routed, options, positional }: VerbCall): Promise<EngineRun> {
  const project = readProject(required(positional, 'project'))
  const { brief = {} } = routed.args as { brief?: VideoBrief }
  const evidence =
    options.video === undefined
      ? undefined
      : await fileEvidence(required(options, 'video'), brief, project.metadata?.loudness)
  // Failed checks don't throw, unlike those of `validate`: the report is printed and carries the
  // exit code. Only an explicit `passed: false` counts as failed.
  return {
    method: 'verifyProject',
    input: { project, brief, safeArea: args.safeArea, waivers: args.waivers, ...evidence },
    // The text tells the findings again.
    finish: ({ text: _, ...report }) =>
      report.passed === false ? { ...report, exitCode: EXIT_CODES.checks_failed } : report,
  }
}

async function transcribe({ args, options }: VerbCall): Promise<object> {
  const { assetId, sourceRange, refresh } = args as {
    assetId: string
    sourceRange?: SourceSeconds
    refresh?: boolean
  }
  const range = sourceRange && { start: sourceRange.startSeconds, end: sourceRange.endSeconds }
  // An empty range is refused like a reversed one: 4 to 4 fails as 4 to 3 does. No range at all
  // passes on as undefined.
  if (range && range.end <= range.start) {
    throw new CliError('usage', '--source-range ends after it starts.')
  }
  return transcribeMedia(options, assetId, { force: refresh, range })
}

/**
 * The first that is given wins: a property, then a tool, then the list of caption styles, then the
 * item type.
 */
function docsTopic(args: VerbCall['args'], { tool }: VerbCall['routed'], options: Options): MethodAnswer {
  if (options.property !== undefined) return { property: required(options, 'property') }
  if (options.tool !== undefined) return { tool: required(options, 'tool') }
  return tool === 'list_caption_styles' ? { captions: true } : { type: args.itemType }
}

function makeMusic(args: object, options: Options): EngineRun {
  // The verb covers making and fitting, so options that belong to fitting are refused here instead
  // of being ignored.
  if (options.track !== undefined || options.project !== undefined) {
    throw new CliError('usage', 'engine music make makes a file; --track and --project fit one.')
  }
  // Asked before any music is made, since the made file has to be saved somewhere. With a service
  // named, the folder isn't demanded here.
  if (serviceUrl(options) === undefined) required(options, 'workspace')
  return {
    method: 'makeMusic',
    input: { args: engineArgs(args) },
    finish({ summary, files, data }) {
      // Only the first file is reported; if none was saved, `assetId` is undefined.
      const [file] = saveMadeFiles(options, files as MadeFile[])
      return { summary, assetId: file?.mediaId, music: (data as { music?: unknown })?.music }
    },
  }
}

/**
 * The track of the options is spread last, so it wins over a field of the same name in the
 * arguments.
 */
function fitMusic(args: object, options: Options): EngineRun {
  return { method: 'fitMusic', ...soundEdit(options, { ...engineArgs(args), ...trackOption(options) }) }
}

/** A project file has no revision to check. */
function engineArgs({ expectedRevision: _, ...args }: { expectedRevision?: unknown }): MethodAnswer {
  return withoutGaps(args)
}

/**
 * Takes the moment as a frame or in seconds. Neither is turned into the other here: both go on as
 * given, undefined when absent, to be checked against the layout schema.
 */
function frameOfProject({ options, positional }: ParsedCommand): MethodAnswer {
  const place = { frame: numberOption(options, 'frame'), atSeconds: numberOption(options, 'at') }
  return projectRequest(layoutRequestSchema, readProject(required(positional, 'project')), place)
}

/**
 * The word `none` stands for null, so an item whose id is "none" can't be named.
 */
function idOrNone(options: Options, key: string): string | null {
  const id = required(options, key)
  return id === 'none' ? null : id
}

/**
 * An option given without a value is `true`, not undefined, so it goes to `required` instead of
 * passing for absent.
 */
function optionalText(options: Options, key: string): string | undefined {
  return options[key] === undefined ? undefined : required(options, key)
}
