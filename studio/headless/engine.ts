/*
 * Turns the words typed after `engine` into a text to print and an exit code. A command is
 * resolved and its options parsed, then it runs in one of four ways: as a verb, as a local look
 * into the project, as a transcript task, or as a plain request to the engine. If the project file
 * was changed meanwhile, the whole command is run again. Results and errors both end as one JSON
 * object, and tool names in its sentences are replaced by the commands a user types.
 */
import { inCommandWords } from '@quobrix/agent-core/commands/command-rows'
import { printJson } from '@quobrix/agent-core/wording/print-json'
import { lookUp } from '@/base/known-entries'
import { REQUESTS, VERB_RUNS } from './command-runs'
import { engineCall, runEngine, serviceUrl } from './engine-calls'
import { readProject, readText } from './files'
import { CliError } from './lib/cli-error'
import type { EngineCommand } from './lib/command-table'
import {
  engineCommandHelp,
  failureOutput,
  HELP_WORDS,
  helpOfGroup,
  helpText,
  type ParsedCommand,
  parseOptions,
  resolveCommand,
  verbArgs,
} from './lib/engine-cli'
import { storedTimelines } from './lib/project-media'
import { withProjectIds } from './lib/whole-ids'
import { OvertakenError, required } from './project-edits'
import type { EngineVerb } from './records'
import { captionsTask, speechCleanTask } from './transcripts'

type VerbCommand = EngineCommand & { verb: EngineVerb }

/** An `exitCode` other than 0 does not stand in the printed answer. */
type CommandResult = object & { exitCode?: number }

/**
 * Counts the first run too, so a command is repeated four times at most.
 */
const MAX_TRIES = 5

/** Where an answer speaks in sentences; the rest is data. */
const TOLD_FIELDS = ['summary', 'details', 'layout', 'findings']

/**
 * Typed by the task names of the command table, so a new name there doesn't compile until it has
 * an entry here.
 */
const TASKS: Record<NonNullable<EngineCommand['task']>, (parsed: ParsedCommand) => Promise<object>> = {
  captions: captionsTask,
  speech: speechCleanTask,
}

/** Runs the words after `engine`; a failure is an answer too. */
export async function runEngineCli(argv: readonly string[]): Promise<{ text: string; exitCode: number }> {
  let name = argv.slice(0, 2).join(' ')
  try {
    const [first, ...words] = argv
    if (first === undefined || HELP_WORDS.includes(first)) return { text: helpFor(words), exitCode: 0 }
    const { command, rest } = resolveCommand(argv)
    name = command.name
    // Looked for before the options are parsed, so help is shown even if the other options are
    // wrong or incomplete.
    if (rest.includes('--help')) return { text: engineCommandHelp(command), exitCode: 0 }
    // The exit code is taken out before printing. A check that ran and failed thus gives `ok:
    // true` with a code other than 0.
    const { exitCode = 0, ...result } = await runUntilWritten(command, parseOptions(command, rest))
    return { text: printJson({ ok: true, command: name, ...tellCommands(result) }), exitCode }
  } catch (error) {
    const { body, exitCode } = failureOutput(name, error)
    return { text: printJson(body), exitCode }
  }
}

/** Commands are named as they are typed, not as an agent in the studio calls them. */
function tellCommands(result: object): object {
  // Strings are translated, lists entry by entry, and of an object just its `message`: `{ message:
  // 'See verify_video.' }` becomes “See quobrix verify.” `Object(told)` lets null and numbers be
  // destructured too; they come back unchanged.
  const tell = (told: unknown): unknown => {
    if (typeof told === 'string') return inCommandWords(told)
    if (Array.isArray(told)) return told.map(tell)
    const { message } = Object(told)
    return typeof message === 'string' ? { ...Object(told), message: inCommandWords(message) } : told
  }
  const entries = Object.entries(result)
  return Object.fromEntries(
    entries.map(([field, value]) => [field, TOLD_FIELDS.includes(field) ? tell(value) : value]),
  )
}

function helpFor(words: readonly string[]): string {
  if (words.length === 0) return helpText()
  // Words that name no group must name a command; if they don't, `resolveCommand` throws and the
  // caller prints that as a failure.
  return helpOfGroup(words) ?? engineCommandHelp(resolveCommand(words).command)
}

/** An edit that another one has overtaken is made anew, on the project as it is then. */
async function runUntilWritten(command: EngineCommand, parsed: ParsedCommand): Promise<CommandResult> {
  for (let tries = 1; ; tries++) {
    try {
      // The `await` is needed: a promise returned without it would reject outside this `try`, and
      // nothing would be tried again. Each turn starts from the parsed words, so the project file
      // is read afresh.
      return await runCommand(command, parsed)
    } catch (error) {
      if (!(error instanceof OvertakenError) || tries === MAX_TRIES) throw error
    }
  }
}

async function runCommand(command: EngineCommand, parsed: ParsedCommand): Promise<CommandResult> {
  if (isVerb(command)) return runVerb(command, parsed)
  if (command.local) return inspectLayer(parsed)
  if (command.task) return TASKS[command.task](parsed)
  const request = lookUp(REQUESTS, command.name)(parsed)
  // A method chosen by the request wins over that of the table. The `!` relies on each command
  // that gets here having one or the other.
  return runEngine(request.method ?? command.method!, request, parsed)
}

function isVerb(command: EngineCommand): command is VerbCommand {
  return command.verb !== undefined
}

async function runVerb(command: VerbCommand, parsed: ParsedCommand): Promise<CommandResult> {
  const { name } = command.verb
  const { options } = parsed
  // Listing the voices makes nothing, so it skips the run and its arguments.
  if (name === 'generate' && options.list !== undefined) return engineCall(options, 'describeVoices', {})
  // Has to come before `verbArgs`, so that the arguments carry the text of the script and not its
  // file name.
  const given = name === 'apply' ? withScript(parsed) : parsed
  const runOf = lookUp(VERB_RUNS, name)
  const run = await runOf({
    ...given,
    ...verbArgs(command, given),
    optionNames: command.options,
  })
  // A run either names a method, which `runEngine` carries out, or brings a task of its own for
  // this process. Such a task is refused before it starts if a service is set, unless it is marked
  // as able to run beside one.
  if ('method' in run) return runEngine(run.method, run, parsed)
  if (!run.besideService && serviceUrl(options) !== undefined) {
    throw new CliError('usage', `engine ${name} runs locally; drop --service.`)
  }
  return run.task()
}

/** The argument names the script's file. */
function withScript({ options, positional }: ParsedCommand): ParsedCommand {
  const { source } = positional
  if (source === undefined) return { options, positional }
  // A copy, because a repeated command uses the same `parsed`: with the text written into it, the
  // second try would take the script for a file name.
  return { options, positional: { ...positional, source: readText(source, 'Script') } }
}

/** One layer as stored, whichever timeline holds it. */
function inspectLayer({ options, positional }: ParsedCommand): object {
  const project = readProject(required(positional, 'project'))
  const timelines = storedTimelines(project)
  // Completes a shortened id first, since the comparisons below want the whole one.
  const { itemId: id } = withProjectIds(project, { itemId: required(options, 'id') })
  const item = timelines.flatMap(({ items }) => items).find((candidate) => candidate.id === id)
  if (!item) throw new CliError('not_found', `No layer is called “${id}”.`)
  const keyframes = timelines.flatMap((timeline) => timeline.keyframes).find(({ itemId }) => itemId === id)
  // A layer without keyframes gives null, so the field is printed either way.
  return { item, keyframes: keyframes ?? null }
}
