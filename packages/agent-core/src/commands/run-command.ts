/*
 * Runs one command through the host and turns the outcome into text and an exit code. runCommand
 * completes the input, checks it against the tool's schema and makes the call; resultOf tells a
 * ready result, a waiting call and a receipt apart. A receipt is printed as JSON, with our own
 * sentences put into command words. Wrong input ends before the command's own call, though undo
 * and redo may read the history earlier.
 */
import { isRecord } from '../plain-data'
import type { ToolReceipt } from '../records'
import { tellSchemaIssues } from '../wording/issues'
import { printJson } from '../wording/print-json'
import { type Path, valueAtPath } from '../wording/schema-tree'
import { withOwnScene } from './check-scene'
import { type CommandRecord, commandCall, fieldsOfSchema } from './command-record'
import { inCommandWords } from './command-rows'
import { flagOf } from './flags'
import { type CallOutcome, type CommandLineHost, type CommandLineResult, EXIT, STATUS_EXIT } from './host'
import { parseToolArgs } from './tool-arguments'

/**
 * Maps a tool to the list in the history's data that holds its entries.
 */
const HISTORY_LISTS = new Map([
  ['undo_edit', 'undo'],
  ['redo_edit', 'redo'],
])

/** Fields of a receipt's data. */
const SENTENCES: ReadonlySet<string> = new Set([
  'hint',
  'layout',
  'message',
  'motion',
  'note',
  'notes',
  'observationRead',
  'reason',
  'suggestion',
  'warnings',
])

/** Runs one command on its input, which is checked before anything reaches the host. */
export async function runCommand(
  command: CommandRecord,
  input: Record<string, unknown>,
  host: CommandLineHost,
  sequence?: string,
): Promise<CommandLineResult> {
  const { name, tool } = command
  const list = HISTORY_LISTS.get(tool)
  let given = input
  // Undo and redo need an entry. Without one given, the first of the matching list is taken, for
  // example data.undo[0].entryId.
  if (list && input.entryId === undefined) {
    const history = await host.call('get_edit_history', { limit: 1 }, sequence)
    const isRead = 'receipt' in history && STATUS_EXIT[history.receipt.status] === EXIT.ok
    // A history call that fails or still waits is reported under this command's name.
    if (!isRead) return resultOf(name, history, host)
    const entryId = valueAtPath(history.receipt.data, [list, 0, 'entryId'])
    if (entryId === undefined) {
      const text = printJson({ ok: false, command: name, summary: `Nothing to ${name}.` })
      return { exit: EXIT.failed, text }
    }
    // A copy, so the caller's input stays as it was.
    given = { ...input, entryId }
  }
  const call = commandCall(command, given)
  const args = await withOwnScene(call.args, host)
  const { projectFiles, ...others } = args
  // A host that takes outside files gets projectFiles in the call, but the schema check leaves
  // them out.
  const problems = problemsOf(command, host.takesOutsideFiles ? others : args)
  if (problems.length > 0) {
    const advice = `quobrix ${name} --help lists its flags. Nothing ran.`
    return { exit: EXIT.usage, text: [...problems, advice].join('\n') }
  }
  return resultOf(name, await host.call(call.tool, args, sequence), host)
}

/** What a call came to, as one JSON object and its exit code. */
export async function resultOf(
  command: string,
  outcome: CallOutcome,
  host: CommandLineHost,
): Promise<CommandLineResult> {
  if ('result' in outcome) return outcome.result
  if ('waiting' in outcome) return waitingResult(outcome.waiting, outcome.progress)
  const { receipt } = outcome
  const exit = STATUS_EXIT[receipt.status]
  return { exit, text: printJson(await reportOf(command, receipt, exit === EXIT.ok, host)) }
}

function waitingResult(id: string, progress = 'on the person, or on long work'): CommandLineResult {
  const summary = `Still running: ${progress}. It goes on in the editor whatever you do; run quobrix wait ${id} until it answers, and do not start it again.`
  return { exit: EXIT.waiting, text: printJson({ ok: false, waiting: id, summary }) }
}

/**
 * Empty parts are left out of the report, since spreading false adds nothing. A host without
 * saveImages yields no images.
 */
async function reportOf(command: string, receipt: ToolReceipt, ok: boolean, host: CommandLineHost) {
  const { status, summary, revision, changedItemIds, data } = receipt
  const images = receipt.images ? ((await host.saveImages?.(receipt)) ?? []) : []
  return {
    ok,
    command,
    status,
    summary: inCommandWords(summary),
    revision,
    ...(changedItemIds.length > 0 && { changed: changedItemIds }),
    ...(data !== undefined && { data: tellInCommandWords(data) }),
    ...(images.length > 0 && { images }),
  }
}

/** Only in our own sentences: what the person named or wrote stays as it is. */
function tellInCommandWords(value: unknown, key = ''): unknown {
  if (typeof value === 'string') return SENTENCES.has(key) ? inCommandWords(value) : value
  // Entries of a list keep the key of the list, so each string in warnings counts as a sentence.
  // Fields of an object inside it go by their own names again.
  if (Array.isArray(value)) return value.map((entry) => tellInCommandWords(entry, key))
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [name, tellInCommandWords(entry, name)]),
  )
}

/** One line for each thing that is wrong with a call, in the flags of its command. */
function problemsOf(
  { toolSchema: schema, operation, argument }: CommandRecord,
  args: Record<string, unknown>,
): string[] {
  const fillsRevision = Object.hasOwn(fieldsOfSchema(schema), 'expectedRevision')
  // A missing revision is filled with 0 in the checked copy only, so that it is not reported; the
  // host gets the args without it.
  const input = fillsRevision && args.expectedRevision === undefined ? { ...args, expectedRevision: 0 } : args
  const parsed = parseToolArgs(schema, input)
  if (parsed.success) return []
  // Tells how many leading path parts to drop, because the user never typed them: operations, 0,
  // frames becomes frames.
  const omit = (path: Path) => {
    if (operation && path[0] === 'operations' && path[1] === 0) return 2
    return argument !== undefined && path[0] === argument ? 1 : 0
  }
  // Only a top-level field has a flag to name; a path with a dot or bracket gets the message
  // alone.
  return tellSchemaIssues(parsed.issues, { schema, input, omit }).map(({ field, message }) =>
    /^[^.[]+$/.test(field) ? `${message} (--${flagOf(field)})` : message,
  )
}
