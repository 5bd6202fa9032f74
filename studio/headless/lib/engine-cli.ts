/*
 * Turns the words typed after `engine` into a checked tool call, and errors into what the command
 * prints and exits with. A line passes through `resolveCommand`, `parseOptions` and, for commands
 * with a verb, `verbArgs`, in that order. Bad input is thrown as a `CliError`, whose code
 * `failureOutput` maps to an exit code. The help is built from the same command table and verb
 * fields that do the parsing, so both change together. The remaining functions read single
 * options, check edit operations and requests, and interpret answers of the harness page. Nothing
 * here keeps state between calls.
 */
import { createHash } from 'node:crypto'
import { inCommandWords } from '@quobrix/agent-core/commands/command-rows'
import { messageOf } from '@quobrix/agent-core/message-of'
import { nearest, tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import { z } from 'zod'
import type { Project } from '@/document/records'
import type { EngineVerb, FailureCode, VerbArgs } from '../records'
import { CliError } from './cli-error'
import { COMMANDS, cliFields, type EngineCommand, optionName } from './command-table'
import { editOpIssues } from './contract'
import { objectOf, VerbError } from './engine-verbs'
import { fieldValue, valueHint } from './option-values'
import { storedTimelines } from './project-media'

/**
 * The keys are also the test for a known code in `isFailureCode`, and `helpText` prints the
 * entries in this order. A code added to `FailureCode` needs its number here, or the type no
 * longer fits.
 */
export const EXIT_CODES: Readonly<Record<FailureCode, number>> = {
  usage: 2,
  not_found: 3,
  invalid_input: 4,
  script_failed: 5,
  invalid_project: 6,
  engine_failed: 7,
  service_unavailable: 8,
  checks_failed: 9,
}

/** By option name without its dashes; true for an option without a value. */
export type Options = Readonly<Record<string, string | true>>

export interface ParsedCommand {
  options: Options
  /** By argument name; one that was left out is absent. */
  positional: Readonly<Record<string, string>>
}

/** Every command takes them besides its own. */
const GLOBAL_OPTIONS = ['service', 'workspace', 'dist', 'harness-url', 'build', 'head'] as const

/** Frame sizes by the names of `project create`, in lower case. */
const PRESETS: ReadonlyMap<string, readonly [width: number, height: number]> = new Map([
  ['16:9', [1920, 1080]],
  ['9:16', [1080, 1920]],
  ['1:1', [1080, 1080]],
  ['4:5', [1080, 1350]],
  ['4k', [3840, 2160]],
])

/**
 * Counts issues and not operations, as one operation can bring several.
 */
const MAX_EDIT_ISSUES = 8

export const HELP_WORDS = ['help', '--help', '-h']

/** The first command whose words lead the line. */
export function resolveCommand(argv: readonly string[]): { command: EngineCommand; rest: string[] } {
  // The first match wins, so in `COMMANDS` a longer name has to stand before a shorter one that
  // begins it: `captions style` before `captions`, or `style` would be read as an argument.
  for (const command of COMMANDS) {
    const words = command.name.split(' ')
    if (words.every((word, index) => word === argv[index])) return { command, rest: argv.slice(words.length) }
  }
  const words = argv.slice(0, 2).filter((word) => !word.startsWith('--'))
  const [verb = ''] = words
  const typed = words.join(' ')
  const reason = typed ? `Unknown command “${typed}”.` : 'Name a command.'
  // Tried in order: a summary that begins with the first word, as `export` finds `render`, then
  // the name nearest to both words, then the one nearest to the first alone. The last helps where
  // the second word is a file, as in `edti ops.json`. Without any typed text there is no
  // suggestion.
  const meant = typed && (commandThatDoes(verb) ?? nearestCommand(typed) ?? nearestCommand(verb))
  throw new CliError('usage', `${reason} Run engine help.${meant ? ` Did you mean engine ${meant}?` : ''}`)
}

/** Summaries begin with what is done: "Export the video to a file." */
function commandThatDoes(word: string): string | undefined {
  // The space at the end asks for a whole word: `ex` doesn't match a summary that begins with
  // Export.
  const start = `${word.toLowerCase()} `
  return COMMANDS.find(({ summary }) => summary.toLowerCase().startsWith(start))?.name
}

function nearestCommand(typed: string): string | undefined {
  return nearest(
    typed,
    COMMANDS.map(({ name }) => name),
  )
}

/** An option takes the word after it as its value, unless that is an option too. */
export function parseOptions(command: EngineCommand, words: readonly string[]): ParsedCommand {
  const { name, args, optionalArgs } = command
  const allowed = new Set<string>([...command.options, ...GLOBAL_OPTIONS])
  const options = new Map<string, string | true>()
  const given: string[] = []
  // Reversed so that `pop` yields the words from left to right.
  const unread = [...words].reverse()
  // Compared with undefined because an empty word is an argument too and mustn't end the loop.
  for (let word = unread.pop(); word !== undefined; word = unread.pop()) {
    if (!word.startsWith('--')) {
      given.push(word)
      continue
    }
    const key = word.slice(2)
    if (!allowed.has(key)) throw new CliError('usage', tellUnknownOption(command, key))
    // At the end of the line `at(-1)` is undefined, so the comparison is false and the option
    // becomes true. A single dash marks no option: in `--lufs -14` the -14 is the value.
    const hasValue = unread.at(-1)?.startsWith('--') === false
    // A repeated option overwrites the earlier one. `??` keeps an empty text as the value, where
    // `||` would turn it into true.
    options.set(key, (hasValue ? unread.pop() : undefined) ?? true)
  }
  const extra = given[args.length]
  if (extra !== undefined) throw new CliError('usage', tellExtraArgument(command, extra))
  if (!optionalArgs && given.length < args.length) {
    throw new CliError('usage', `engine ${name} needs <${args[given.length]}>.`)
  }
  return {
    options: Object.fromEntries(options),
    positional: Object.fromEntries(given.map((word, index) => [args[index]!, word])),
  }
}

function tellUnknownOption({ name, args, options }: EngineCommand, key: string): string {
  // The ending is tried when no name is near: `video-fps` ends with `-fps`. One-letter options are
  // left out of that second try. `options` holds only the command's own, so the global ones are
  // neither suggested nor listed.
  const near =
    nearest(key, options) ?? options.find((option) => option.length > 1 && key.endsWith(`-${option}`))
  const advice = near === undefined ? '' : ` (did you mean --${near}?)`
  const taken = [...args.map((arg) => `<${arg}>`), ...options.map((option) => `--${option}`)]
  const known = taken.join(', ') || 'no options of its own'
  return `engine ${name} has no --${key} option${advice}. It takes ${known}.`
}

function tellExtraArgument({ name, args, options }: EngineCommand, word: string): string {
  if (/\.json$/i.test(word) && options.includes('project')) {
    return `Unexpected argument “${word}”. Pass the project as --project ${word}.`
  }
  const taken = args.map((arg) => `<${arg}>`).join(' ') || 'no argument without an option name'
  return `Unexpected argument “${word}”. engine ${name} takes ${taken}.`
}

/** The values of a verb's command line, checked, and the tool call that they make. */
export function verbArgs(
  command: EngineCommand & { verb: EngineVerb },
  { options, positional }: ParsedCommand,
): { args: VerbArgs; routed: ReturnType<EngineVerb['call']> } {
  const { verb } = command
  const names = cliFields(verb)
  // A field is read either from its place on the line or from its option, never from both. One
  // that wasn't given is left out, so that the schema itself tells what is missing.
  const values = names.flatMap((field) => {
    const option = optionName(field)
    const raw = command.args.includes(field) ? positional[field] : options[option]
    return raw === undefined ? [] : [[field, cliValue(verb.fields[field]!, raw, option)] as const]
  })
  const schema = z.strictObject(Object.fromEntries(names.map((field) => [field, verb.fields[field]!])))
  const input = Object.fromEntries(values)
  const checked = schema.safeParse(input)
  if (!checked.success) {
    const told = tellSchemaIssues(checked.error.issues, { schema, input })
    const lines = told.map(({ message }) => withOptionNames(message, command))
    throw new CliError('usage', lines.join('\n'))
  }
  try {
    // The schema judges each field by itself, while `call` can still refuse how they go together,
    // such as `--frames` beside `--frame`. A `VerbError` is therefore a mistake in the typed line
    // and becomes `usage`; any other error passes on unchanged.
    return { args: checked.data, routed: verb.call(checked.data) }
  } catch (error) {
    if (error instanceof VerbError) throw new CliError('usage', withOptionNames(error.message, command))
    throw error
  }
}

/** Names the verb's fields as they are typed. */
function withOptionNames(message: string, { verb, args }: EngineCommand & { verb: EngineVerb }): string {
  // Only names in backticks are replaced: `atFrame` becomes --at-frame, and a positional field
  // gets angle brackets. A field outside `cliFields` keeps its backticks.
  return cliFields(verb).reduce(
    (text, field) =>
      text.replaceAll(`\`${field}\``, args.includes(field) ? `<${field}>` : `--${optionName(field)}`),
    message,
  )
}

/** One raw value as the field takes it; ranges have a short form of their own. */
function cliValue(schema: z.ZodType, raw: string | true, option: string): unknown {
  // Text that begins with a brace is a JSON object and skips the short forms, so `0:90` and
  // `{"fromFrame":0,"toFrame":90}` end as the same range.
  if (typeof raw === 'string' && !/^\s*\{/.test(raw)) {
    // The field's schema decides which short form applies; the option's name serves only for the
    // error text.
    const shape = objectOf(schema).shape ?? {}
    if (Object.hasOwn(shape, 'fromFrame')) return rangeOption(raw, option)
    if (Object.hasOwn(shape, 'startSeconds')) return sourceRangeOption(raw, option)
  }
  return fieldValue(schema, raw)
}

function rangeOption(raw: string, key: string): { fromFrame: number; toFrame: number } {
  // `0:90` gives 0 and 90. Without a match the list is empty and both names are undefined, so a
  // bad form meets the same error as `90:30` or `30:30`.
  const [fromFrame, toFrame] = /^(\d+):(\d+)$/.exec(raw)?.slice(1).map(Number) ?? []
  if (fromFrame !== undefined && toFrame !== undefined && toFrame > fromFrame) return { fromFrame, toFrame }
  throw new CliError(
    'usage',
    `--${key} takes timeline frames as <from>:<to>, to after from (got ${JSON.stringify(raw)}): --${key} 0:180 samples frames 0 to 180, --count of them (12). Or pass the frames themselves: --frames 0,45,90.`,
  )
}

function sourceRangeOption(raw: string, key: string): { startSeconds: number; endSeconds: number } {
  const parts = /^(\d+(?:\.\d+)?),(\d+(?:\.\d+)?)$/.exec(raw)?.slice(1).map(Number) ?? []
  const [startSeconds, endSeconds] = parts
  if (startSeconds !== undefined && endSeconds !== undefined && endSeconds > startSeconds) {
    return { startSeconds, endSeconds }
  }
  throw new CliError('usage', `--${key} must be <from>,<to> seconds, with to after from.`)
}

/** What a failed command prints and exits with. */
export function failureOutput(command: string, error: unknown): { exitCode: number; body: object } {
  // An error that isn't a `CliError`, or whose code is outside the table, counts as
  // `engine_failed` and exits with 7.
  const code = error instanceof CliError && isFailureCode(error.code) ? error.code : 'engine_failed'
  const message = inCommandWords(messageOf(error))
  const details = error instanceof CliError ? error.details : undefined
  return {
    exitCode: EXIT_CODES[code],
    body: { ok: false, command, error: { code, message, ...(details !== undefined && { details }) } },
  }
}

function isFailureCode(code: unknown): code is FailureCode {
  // `in` would also accept inherited names such as `toString`, whose entry is a function and no
  // exit code.
  return typeof code === 'string' && Object.hasOwn(EXIT_CODES, code)
}

export function helpText(): string {
  const rows = COMMANDS.map(({ name, args, summary }) => ({
    usage: [name, ...args.map((arg) => `<${arg}>`)].join(' '),
    summary,
  }))
  // Two more than the longest usage, so every row keeps a gap of at least two spaces before its
  // summary.
  const width = Math.max(...rows.map(({ usage }) => usage.length)) + 2
  const exitCodes = Object.entries(EXIT_CODES).map(([name, code]) => `${code} ${name}`)
  return [
    'engine <command> [options]',
    '',
    ...rows.map(({ usage, summary }) => `  ${usage.padEnd(width)}${summary}`),
    '',
    'Every command prints one JSON object. Engine options: --service <url> uses a running',
    'headless service (QUOBRIX_SERVICE_PORT=<port> quobrix --serve); otherwise Chrome runs the harness in dist/',
    '(--dist <dir>, --build, --harness-url <url>, --workspace <dir> for media, --head).',
    `Exit codes: ${exitCodes.join(', ')}.`,
  ].join('\n')
}

/** That of all commands that begin with the word, where it is none itself. */
export function helpOfGroup([word, ...others]: readonly string[]): string | undefined {
  // The space asks for a whole word. Only that word alone gets the group's help: further words, or
  // a word that is a command itself, give undefined.
  const group = COMMANDS.filter(({ name }) => name.startsWith(`${word} `))
  if (others.length > 0 || COMMANDS.some(({ name }) => name === word) || group.length === 0) return undefined
  return group.map(engineCommandHelp).join('\n\n')
}

export function engineCommandHelp({
  name,
  args,
  optionalArgs,
  options,
  summary,
  notes = [],
  verb,
}: EngineCommand): string {
  const words = args.map((arg) => (optionalArgs ? `[${arg}]` : `<${arg}>`))
  const lines = [['engine', name, ...words, '[options]'].join(' '), '', summary]
  if (!verb) {
    if (options.length > 0) lines.push('', ...options.map((option) => `  --${option}`))
    if (notes.length > 0) lines.push('', ...notes)
    return lines.join('\n')
  }
  lines.push(verb.details, '', ...verbRows(verb, args))
  const appOnly = Object.entries(verb.appOnly).map(([field, note]) => `  ${field}: ${note}`)
  if (appOnly.length > 0) lines.push('', 'Only the app’s tool takes:', ...appOnly)
  return lines.join('\n')
}

/** A line for each option: its name, what it takes and, beside those, what it is for. */
function verbRows(verb: EngineVerb, args: readonly string[]): string[] {
  const fields = cliFields(verb).filter((field) => !args.includes(field))
  const notes = 'none' in verb.cli ? {} : (verb.cli.options ?? {})
  const rows = [
    ...fields.map((field) => [`--${optionName(field)} ${valueHint(verb.fields[field]!)}`, '']),
    ...Object.entries(notes).map(([option, note]) => [`--${option} `, note]),
  ] as [usage: string, note: string][]
  // With no rows this is -Infinity, but then no row is left to pad. Rows of fields have an empty
  // note and so end in spaces.
  const width = Math.max(...rows.map(([usage]) => usage.length)) + 2
  return rows.map(([usage, note]) => `  ${usage.padEnd(width)}${note}`)
}

/** The operations as they came, once every one of them passes. */
export function editOperations(ops: unknown, names: readonly string[]): object[] {
  if (!Array.isArray(ops)) throw new CliError('invalid_input', 'Operations are a JSON list.')
  // Names are checked over the whole list first, and the first unknown one ends it. After this
  // loop no entry is null, so `entry.op` below needs no guard.
  for (const [index, entry] of ops.entries()) {
    const op: unknown = entry?.op
    if (!names.includes(op as string)) {
      throw new CliError('invalid_input', tellUnknownOperation(index + 1, op, names))
    }
  }
  const issues = ops.flatMap((entry, index) =>
    editOpIssues(entry).map(({ message }) => `Operation ${index + 1} (${entry.op}): ${message}`),
  )
  if (issues.length > 0) throw new CliError('invalid_input', issues.slice(0, MAX_EDIT_ISSUES).join('\n'))
  return ops
}

function tellUnknownOperation(position: number, op: unknown, names: readonly string[]): string {
  const near = typeof op === 'string' ? nearest(op, names) : undefined
  const advice = near === undefined ? '' : ` (did you mean "${near}"?)`
  return `Operation ${position} is ${JSON.stringify(op)}, not an op engine apply takes${advice}: ${names.join(', ')}. These are the timeline's own edits, not an agent tool's operations: set a layer's fields with updateItem {id, updates} (a sound's fades are updates.audioFadeIn and audioFadeOut in seconds; colours, text and volume by their property names, as engine project inspect shows them).`
}

/** The project and the fields beside it, as the contract of the request takes them. */
export function projectRequest<Fields extends object>(
  schema: z.ZodType,
  project: Project,
  fields: Fields,
): Fields & { project: Project } {
  // The schema knows the project as `projectObject`, the caller as `project`. The parsed result is
  // dropped, so a default or conversion in the schema doesn't reach the returned value.
  checkedRequest(schema, { projectObject: project, ...fields })
  return { project, ...fields }
}

/** What the contract of a request refuses never opens a page. */
export function checkedRequest<Request>(schema: z.ZodType<Request>, input: object): Request {
  const { data, error } = schema.safeParse(input)
  if (!error) return data
  const told = tellSchemaIssues(error.issues, { schema, input })
  throw new CliError('invalid_input', told.map(({ message }) => message).join('\n'))
}

/** The one operation of `captions style`. */
export function captionStyleOp(options: Options): object {
  const ids = listOption(options, 'ids') ?? []
  if (ids.length === 0) {
    throw new CliError('usage', 'Pass --ids <clip,clip>: the clips whose captions change.')
  }
  // Pairs the operation's fields with their options: `--size 1.5` gives a `fontSizeMultiplier` of
  // 1.5. Undefined marks an option that wasn't given, so a 0 still counts as a change.
  const style = {
    centerYPercent: numberOption(options, 'center-y'),
    yPercent: numberOption(options, 'y'),
    xPercent: numberOption(options, 'x'),
    fontSizeMultiplier: numberOption(options, 'size'),
    recipeId: textOption(options, 'style'),
    color: textOption(options, 'color'),
    casing: textOption(options, 'casing'),
  }
  const changes = Object.entries(style).filter(([, value]) => value !== undefined)
  if (changes.length === 0) {
    throw new CliError(
      'usage',
      'Say what to change: --center-y <percent>, --style, --size, --color or --casing.',
    )
  }
  return { op: 'setCaptionStyle', ids, ...Object.fromEntries(changes) }
}

/** Tells whether a path now holds a new picture; `previous` is what lay there before. */
export function pictureReceipt(
  bytes: Uint8Array,
  previous?: Uint8Array,
): { digest: string; unchanged?: true; replaced?: string } {
  // Only a short label: the comparison below is made on all the bytes and doesn't rest on these 12
  // digits.
  const digest = createHash('sha256').update(bytes).digest('hex').slice(0, 12)
  if (!previous) return { digest }
  if (Buffer.from(bytes).equals(previous)) return { digest, unchanged: true }
  return {
    digest,
    replaced:
      'A different picture was at this path. An image viewer that read the path before may still show that one: write each look to a new file.',
  }
}

/** An option without a value reads as 1, an empty text as 0. */
export function numberOption(options: Options, key: string): number | undefined
export function numberOption(options: Options, key: string, fallback: number): number
export function numberOption(options: Options, key: string, fallback?: number): number | undefined {
  const raw = options[key]
  if (raw === undefined) return fallback
  const number = Number(raw)
  // Refuses `12px`, which reads as NaN, and also a value that overflows to infinity, such as
  // `1e999`.
  if (!Number.isFinite(number)) throw new CliError('usage', `--${key} must be a number.`)
  return number
}

export function jsonOption(options: Options, key: string): unknown {
  const raw = options[key]
  if (raw === undefined) return undefined
  try {
    // A bare option becomes the text true, which is valid JSON. A typed null gives null, so only
    // undefined means that the option is absent.
    return JSON.parse(String(raw))
  } catch {
    throw new CliError('usage', `--${key} must be JSON, for example '{"value": 42}'.`)
  }
}

/**
 * `a, ,b` gives a and b. An absent option gives undefined, but one with nothing between its commas
 * gives an empty list.
 */
export function listOption(options: Options, key: string): string[] | undefined {
  return textOption(options, key)
    ?.split(',')
    .map((part) => part.trim())
    .filter(Boolean)
}

function textOption(options: Options, key: string): string | undefined {
  const raw = options[key]
  return raw === undefined ? undefined : String(raw)
}

export function presetSize(name = '16:9'): readonly [width: number, height: number] {
  const size = PRESETS.get(name.toLowerCase())
  if (size) return size
  throw new CliError('usage', `--preset must be one of ${[...PRESETS.keys()].join(', ')}.`)
}

/** Where an edited project is written. */
export function projectOutput(options: Options, projectPath: string): string {
  // `--out` wins when both are given; the project's own path is returned only without it.
  const out = textOption(options, 'out')
  if (out !== undefined) return out
  if (options['in-place'] !== undefined) return projectPath
  throw new CliError('usage', 'Pass --out <file> for the edited project, or --in-place to overwrite it.')
}

/** The track for sounds that are placed by its name: the project's own, else a new one. */
export function soundTrack(
  project: Project,
  name: string,
): { target: { type: 'existing'; trackId: string } | { type: 'new'; name: string } } {
  const tracks = storedTimelines(project)[0]?.tracks ?? []
  // The name must match exactly, capitals included, and of several such tracks in the first
  // timeline the first is taken. A video track or a group of that name is passed over.
  const track = tracks.find(
    (candidate) => !candidate.isGroup && candidate.kind === 'audio' && candidate.name === name,
  )
  return { target: track ? { type: 'existing', trackId: track.id } : { type: 'new', name } }
}

/** The argument when it is JSON itself and not the name of a file. */
export function inlineJson(argument: string, exists: (file: string) => boolean): string | undefined {
  // The existence check gets the untrimmed argument. A file that exists wins, so one called
  // `[draft].json` is still read as a file.
  const text = argument.trim()
  return /^[[{]/.test(text) && !exists(argument) ? text : undefined
}

/** The failure that a method of the harness page answered, if it did. */
export function engineFailure(result: unknown): CliError | undefined {
  const answer = result as { ok?: unknown; code?: unknown; message?: string; issues?: unknown } | null
  // `typeof` says object for null too, which `?.` then lets through as no failure. Only an exact
  // false counts; a missing `ok` doesn't.
  if (typeof answer !== 'object' || answer?.ok !== false) return undefined
  const { code, message = 'The engine refused the request.', issues = [] } = answer
  return new CliError(isFailureCode(code) ? code : 'script_failed', message, { issues })
}

/** Here only what is handed to the page can be that deep. */
const TOO_DEEP = 'The project is nested too deeply to be read. Take an earlier copy of its file.'

/** What was thrown inside the page, without what the automation library puts around it. */
export function engineMessage(error: unknown): string {
  const text = messageOf(error)
  if (error instanceof RangeError && text.includes('call stack')) return TOO_DEEP
  // `page.evaluate: TypeError: No GPU.` leaves `No GPU.`, and then everything from the first
  // indented line that starts with `at` is cut. Further lines of the message itself stay.
  return text
    .replace(/^page\.evaluate: (?:\w*Error: )?/, '')
    .replace(/\r?\n\s+at .*$/s, '')
    .trim()
}
