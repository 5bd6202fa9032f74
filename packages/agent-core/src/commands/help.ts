/*
 * Builds the help texts of the command line and ranks commands against a query of plain words.
 * Group listings, search results and full command help share the same path: fieldsOf gives a
 * command's fields, placeholder turns the JSON Schema node of a field into a short value hint, and
 * the callers join the lines into one text. What the JSON nodes don't give, such as the choices
 * that a search looks at and the kinds of a batch's entries, is read from the Zod schemas instead.
 * No state is kept between calls, and no command is run.
 */
import type { z } from 'zod'
import { getCapabilityInfo } from '../tools/catalogue'
import { describeSchema } from '../wording/describe-schema'
import { defOf, literalValues, tagsOf, unwrap } from '../wording/schema-tree'
import { findCommand, getCallable, getCommands } from './catalogue'
import { COMMAND_GROUPS } from './command-names'
import { type CommandRecord, fieldsOfSchema, operationsOf } from './command-record'
import { inCommandWords } from './command-rows'
import {
  type CommandField,
  fieldsOf,
  flagOf,
  itemKinds,
  type JsonSchemaNode,
  kebabCase,
  type SchemaKind,
  schemaKinds,
} from './flags'
import { type CommandLineResult, EXIT } from './host'
import { SEARCH_PHRASES, SEARCH_SYNONYMS, STOP_WORDS } from './search-words'

/**
 * Search results show more optional flags than a group listing does, since a group prints each of
 * its commands.
 */
const MAX_OPTIONAL_FLAGS = 6
const MAX_OPTIONAL_FLAGS_IN_GROUP = 3
/**
 * Further values are cut and shown as “|…”.
 */
const MAX_SHOWN_VALUES = 8
/**
 * An object hint past either of these two limits falls back to <json>.
 */
const MAX_HINT_KEYS = 6
const MAX_HINT_LENGTH = 72
/** Maxima from here on only stand for "any number". */
const UNBOUNDED = 1e9

/** Placeholders of flags that read otherwise in JSON. */
const ARGUMENT_VALUES = new Map([
  ['', 'true|false'],
  ['<a,b,…>', '<list>'],
])

const MAX_FOUND = 6
/** Only a hostile query is longer. */
const MAX_ASKED_WORDS = 100

/**
 * A Set keeps insertion order, so the groups appear in the order in which the catalogue first
 * names them.
 */
export function rootHelp(): string {
  const groups = [...new Set(getCommands().map(({ name }) => groupOf(name)))]
  const width = Math.max(...groups.map((group) => group.length)) + 2
  const lines = groups.map((group) => `  ${group.padEnd(width)}${aboutGroup(group)}`)
  return `quobrix edits the open video project.

  quobrix search <words>         finds commands: quobrix search trim clip
  quobrix help <group>           lists the commands of a group
  quobrix <command> --help       shows every flag of a command
  quobrix <command> --flag …     runs it and prints the result as JSON
  quobrix execute <json|@file>   runs {"command": …, "args": {…}}, or a list of such steps
  quobrix run_script             builds a whole scene from a script (quobrix docs sdk)
  quobrix check <scene.json>     checks a code layer's page before it is placed
  quobrix docs [topic]           shows the guides
  quobrix wait <id>              collects the answer of a command that was still running
  quobrix toolbelt               manages the outside tools
  quobrix studio                 opens the studio in a window of its own
  quobrix mcp                    serves search and execute over MCP

--sequence <name> works on another timeline than the open one.
--project <file> works on a project file instead, with the library that --workspace <folder> names.

Groups:
${lines.join('\n')}`
}

/** The help that the words ask for: of a command, else of a group. */
export function helpFor(words: readonly string[]): CommandLineResult {
  const found = findCommand(words)
  // Leftover words that start with a dash are ignored, so “clip trim --help” gives the same text
  // as “clip trim”; an empty rest passes too. Any other leftover word sends the lookup on to the
  // groups.
  if (found?.rest.every((word) => word.startsWith('-'))) {
    return { exit: EXIT.ok, text: commandHelp(found.command) }
  }
  // Only the first word counts for a group; the words after it are ignored.
  const group = groupHelp(words[0] ?? '')
  if (group) return { exit: EXIT.ok, text: group }
  const text = `No command or group "${words.join(' ')}". quobrix help lists the groups.`
  return { exit: EXIT.usage, text }
}

/**
 * Answers undefined for a name without commands, which helpFor turns into a usage error.
 */
export function groupHelp(group: string): string | undefined {
  const commands = getCommands().filter(({ name }) => groupOf(name) === group)
  const [first] = commands
  if (!first) return undefined
  const about = COMMAND_GROUPS.get(group)
  return [
    `quobrix ${group}:${about ? ` ${about}` : ''}`,
    '',
    ...commands.flatMap((command) => listing(command, MAX_OPTIONAL_FLAGS_IN_GROUP)),
    '',
    `quobrix ${first.name} --help shows one command's flags in full.`,
  ].join('\n')
}

/** All that `execute` takes for a command that is named in full. */
export function argumentsHelp(name: string): string | undefined {
  // A leading “quobrix ” and a trailing “ --help” are cut off, so “quobrix clip trim --help” looks
  // up “clip trim”.
  const found = findCommand(name.replace(/^quobrix | --help$/g, '').split(' '))
  // The MCP search passes its whole query here, so leftover words must give undefined: then the
  // query was a wish in plain words and not the name of a command.
  if (!found || found.rest.length > 0) return undefined
  const { command } = found
  // JSON knows neither bare switches nor comma lists, so the empty placeholder of a boolean
  // becomes true|false and <a,b,…> becomes <list>. Fields keep their schema names here instead of
  // becoming flags.
  return [
    ...aboutCommand(command),
    ...['', `{"command": "${command.name}", "args": {…}} with these args:`],
    ...fieldLines(command, ({ name }, value) => `${name} ${ARGUMENT_VALUES.get(value) ?? value}`),
    ...operationLines(command),
    ...entryLines(command),
  ].join('\n')
}

export function commandHelp(command: CommandRecord): string {
  const has = (name: string) => fieldsOf(command).some((field) => field.name === name)
  // With 0 the signature shows the required flags alone and no “[+n more]”, because the full list
  // follows below it.
  const lines = [signature(command, 0), '', ...aboutCommand(command), '', 'Flags:']
  lines.push(...fieldLines(command, ({ name }, value) => `--${flagOf(name)} ${value || 'flag'}`))
  lines.push(...operationLines(command), ...entryLines(command))
  if (has('expectedRevision')) lines.push('', 'Left out, --revision is the editor’s current one.')
  if (command.effect === 'edit') {
    lines.push(`Each run is one Undo step${has('summary') ? '; --summary names it' : ''}.`)
  }
  lines.push('Values: lists as a,b or JSON; objects as JSON or @file.json; --args takes them all as JSON.')
  return lines.join('\n')
}

export function searchText(query: string, limit = MAX_FOUND): string {
  const found = searchCommands(query, limit)
  if (found.length === 0) {
    return `Nothing matches "${query}". Try other words, or quobrix help for the groups.`
  }
  const lines = found.flatMap((command) => listing(command, MAX_OPTIONAL_FLAGS))
  return [...lines, '', 'quobrix <command> --help shows every flag of one.'].join('\n')
}

/** The commands that fit plain words, the best first. */
export function searchCommands(query: string, limit = MAX_FOUND): CommandRecord[] {
  // The cap bounds the work, as each asked word is looked up for each callable command.
  const asked = searchWords(query).slice(0, MAX_ASKED_WORDS)
  // A query made up of stop words alone finds nothing.
  if (asked.length === 0) return []
  // The spaces at both ends make a phrase match whole words only. The query is stemmed here, so
  // the phrases have to be written in stemmed form: “clips” in a query is compared as “clip”.
  const said = ` ${asked.map(stemOf).join(' ')} `
  const phrases = SEARCH_PHRASES.filter(([phrase]) => said.includes(` ${phrase} `))
  // A command without points is dropped even when the limit is not reached. On equal scores the
  // shorter name wins, and the stable sort leaves further ties in catalogue order.
  return getCallable()
    .map((command) => ({ command, score: scoreOf(command, asked, phrases) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.command.name.length - b.command.name.length)
    .slice(0, limit)
    .map(({ command }) => command)
}

/** The words of a text that a search looks at. */
export function searchWords(text: string): string[] {
  // Anything but ASCII letters and digits separates words, so “lower-third” gives two words and
  // “café” gives “caf”. Repeated words are kept and score again each time.
  return text
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter((word) => word && !STOP_WORDS.has(word))
}

/**
 * Sums the points of one command. For “clip trim” and the command of that name it is 4 for the
 * exact name and 6 for each word in it, so 16, provided neither is a stop word; matching phrases,
 * title, summary and flags add to that.
 */
function scoreOf(command: CommandRecord, asked: readonly string[], phrases: typeof SEARCH_PHRASES): number {
  const name = new Set(searchWords(command.name))
  const text = new Set(searchWords(`${command.title} ${command.summary}`).map(stemOf))
  const fields = fieldWords(command)
  let score = asked.join(' ') === command.name ? 4 : 0
  for (const [, commands] of phrases) {
    // The commands of a phrase are ordered: the first gets 10 points and the others 6. Several
    // matching phrases add up.
    const place = commands.indexOf(command.name)
    if (place >= 0) score += place === 0 ? 10 : 6
  }
  for (const word of asked) {
    const stem = stemOf(word)
    // The text is stored stemmed, but the name and the field words are not, so both forms of the
    // asked word are tried.
    const isIn = (words: ReadonlySet<string>) => words.has(word) || words.has(stem)
    if (isIn(name)) {
      // Half of all wishes begin with it.
      score += word === 'make' ? 2 : 6
    } else {
      // Synonyms count only for a word that is not in the name, so that no word is paid for twice.
      // A target is either a whole command name or one word of it, and the earliest match in the
      // list decides between 4 and 2 points.
      const targets = SEARCH_SYNONYMS.get(word) ?? SEARCH_SYNONYMS.get(stem) ?? []
      const place = targets.findIndex((target) => target === command.name || name.has(target))
      if (place >= 0) score += place === 0 ? 4 : 2
    }
    if (isIn(text)) score += 2
    if (isIn(fields)) score += 2
  }
  return score
}

/**
 * Takes off one final s from words of four letters or more: “clips” gives “clip”, “gas” stays.
 * “glass” becomes “glas”, which does no harm where both sides are stemmed.
 */
function stemOf(word: string): string {
  return word.length > 3 ? word.replace(/s$/, '') : word
}

/** The words of a command's flags and the values that they choose from. */
function fieldWords(command: CommandRecord): Set<string> {
  // The type field of an operation is left out, since the command itself already stands for that
  // one value.
  const fields = Object.entries(fieldsOfSchema(command.schema))
  return new Set(
    fields
      .filter(([name]) => !(command.operation && name === 'type'))
      .flatMap(([name, schema]) => [
        ...searchWords(kebabCase(name)),
        ...choicesOf(schema).map((value) => String(value).toLowerCase()),
      ]),
  )
}

/** Read off the schema itself: turning whole batches into JSON Schema would take most of a search's time. */
function choicesOf(schema: z.core.$ZodType): readonly unknown[] {
  const def = defOf(unwrap(schema))
  // Goes down into nested unions and gathers the literals of all their options.
  return def?.type === 'union' ? def.options.flatMap(choicesOf) : literalValues(schema)
}

function listing(command: CommandRecord, maxOptional: number): string[] {
  return [signature(command, maxOptional), `    ${command.summary}`]
}

/** The command with its required flags and some of the optional ones. */
function signature(command: CommandRecord, maxOptional: number): string {
  const fields = fieldsOf(command)
  // These two fields are also missing from the “more” count; commandHelp has sentences of its own
  // for them.
  const optional = fields.filter(
    ({ name, required }) => !required && name !== 'expectedRevision' && name !== 'summary',
  )
  // With nine optional flags and a maximum of six, six are shown, followed by “[+3 more]”.
  const left = maxOptional > 0 ? optional.length - maxOptional : 0
  return [
    `quobrix ${command.name}`,
    ...fields.filter(({ required }) => required).map(flagWithValue),
    ...optional.slice(0, maxOptional).map((field) => `[${flagWithValue(field)}]`),
    ...(left > 0 ? [`[+${left} more]`] : []),
  ].join(' ')
}

/**
 * A switch has an empty placeholder, and trimEnd removes the space that it would leave behind.
 */
function flagWithValue({ name, node }: CommandField): string {
  return `--${flagOf(name)} ${placeholder(node)}`.trimEnd()
}

function aboutCommand(command: CommandRecord): string[] {
  const description = describe(command)
  // A description that only repeats the summary is not printed twice.
  const hasMore = description && description !== command.summary
  return [command.summary, ...(hasMore ? ['', description] : [])]
}

/** `write` tells how a field is given, from the placeholder of its value. */
function fieldLines(command: CommandRecord, write: (field: CommandField, value: string) => string): string[] {
  // The JSON node and the Zod schema of a field are paired by name; notesOf copes with a missing
  // schema.
  const schemas = fieldsOfSchema(command.schema)
  return fieldsOf(command).map((field) => {
    const value = placeholder(field.node)
    return `  ${[write(field, value), ...notesOf(field, value, schemas[field.name])].join(' ')}`
  })
}

/** The operations of a batch, each with its fields and the command that tells more of it. */
function operationLines({ tool, operation, toolSchema }: CommandRecord): string[] {
  // Aliases are left out so that an operation is listed under its main name.
  const rows = getCommands().filter((row) => row.tool === tool && row.operation && !row.alias)
  // Only the batch command itself lists operations; a command for a single operation gets no such
  // section.
  if (operation || rows.length === 0) return []
  const lines = operationsOf(toolSchema).flatMap((schema) => {
    const type = tagsOf(schema, 'type')[0]
    // The type tag links a schema to its command. An operation without a command of its own is
    // skipped.
    const name = rows.find((row) => row.operation === type)?.name
    return name ? `  ${describeSchema(schema)?.replace('an object ', '')} (quobrix ${name} --help)` : []
  })
  return ['', 'Each operation is one of:', ...lines]
}

/** The kinds of entries of a list that has too many for its own line. */
function entryLines({ schema, operation }: CommandRecord): string[] {
  if (!operation) return []
  return Object.entries(fieldsOfSchema(schema)).flatMap(([name, field]) => {
    const list = defOf(unwrap(field))
    const entry = list?.type === 'array' ? defOf(unwrap(list.element)) : undefined
    // Only lists of a union that describeSchema shortens to this very text need the section; a
    // list that is spelled out on its own line would be told twice.
    if (entry?.type !== 'union' || describeSchema(field) !== 'a list of {…}') return []
    const kinds = entry.options.map((kind) => `  ${describeSchema(kind)?.replace('an object ', '')}`)
    return ['', `Each of the ${name} is one of:`, ...kinds]
  })
}

function notesOf(
  { node, required }: CommandField,
  value: string,
  schema: z.core.$ZodType | undefined,
): string[] {
  // Builds for example “(required, or null, 1–24)”. Null is mentioned only for required fields,
  // and a default of false, 0 or null is still shown because only undefined counts as none.
  const notes = [
    ...(required ? ['required'] : []),
    ...(required && schemaKinds(node).some(({ type }) => type === 'null') ? ['or null'] : []),
    ...(node.default === undefined ? [] : [`default ${JSON.stringify(node.default)}`]),
    ...rangeOf(node),
  ]
  // A placeholder tells too little of what goes into JSON.
  const description = node.description ?? (value.startsWith('<json') ? describeSchema(schema) : undefined)
  return [...(notes.length > 0 ? [`(${notes.join(', ')})`] : []), ...(description ? [description] : [])]
}

function rangeOf(node: JsonSchemaNode): string[] {
  const minimum = boundOf(node.minimum)
  const maximum = boundOf(node.maximum)
  const isBounded = minimum !== undefined || maximum !== undefined
  // A lone minimum of 0 gives “0–”. A maximum of 1e9 or more drops the whole note, so 1 to 1e9
  // shows no range at all.
  return isBounded && (maximum ?? 0) < UNBOUNDED ? [`${minimum ?? ''}–${maximum ?? ''}`] : []
}

/** Whole numbers without a bound are published with the largest safe one. */
function boundOf(bound: number | undefined): number | undefined {
  return bound !== undefined && Math.abs(bound) < Number.MAX_SAFE_INTEGER ? bound : undefined
}

/** What stands for a flag's value; nothing for a switch. */
function placeholder(node: JsonSchemaNode): string {
  // Null is left out here because notesOf tells it in words.
  const kinds = schemaKinds(node).filter(({ type }) => type !== 'null')
  const values = kinds.map(fixedValues)
  // Values are listed only when each kind has fixed ones; if one kind is open, the list would look
  // complete and is not. The length check is needed because every is true for an empty list.
  if (kinds.length > 0 && values.every((allowed) => allowed.length > 0)) {
    const allowed = values.flat()
    return `${allowed.slice(0, MAX_SHOWN_VALUES).join('|')}${allowed.length > MAX_SHOWN_VALUES ? '|…' : ''}`
  }
  // When several types are allowed, the order of these checks decides: object, array, integer,
  // number, then boolean. A boolean therefore counts as a switch only when none of the others is
  // allowed, and an unknown type reads as <text>.
  const ofType = (type: SchemaKind['type']) => kinds.filter((kind) => kind.type === type)
  if (ofType('object').length > 0) return objectHint(ofType('object'))
  if (ofType('array').length > 0) {
    // Objects can't be written between commas, so one item kind that is an object is enough to ask
    // for JSON.
    const holdsObjects = ofType('array')
      .flatMap(itemKinds)
      .some(({ type }) => type === 'object')
    return holdsObjects ? '<json list>' : '<a,b,…>'
  }
  if (ofType('integer').length > 0) return '<int>'
  if (ofType('number').length > 0) return '<n>'
  return ofType('boolean').length > 0 ? '' : '<text>'
}

function fixedValues({ enum: values, const: value }: SchemaKind): readonly unknown[] {
  return values ?? (value === undefined ? [] : [value])
}

/** The keys of small objects, such as {x,y?}. */
function objectHint(kinds: readonly SchemaKind[]): string {
  // Kinds without properties add no shape. If none has any, the hint stays empty and the last line
  // answers <json>.
  const shapes = kinds.flatMap(({ properties, required = [] }) =>
    properties ? [{ entries: Object.entries(properties), required }] : [],
  )
  if (shapes.some(({ entries }) => entries.length > MAX_HINT_KEYS)) return '<json>'
  const hint = shapes
    .map(({ entries, required }) => {
      const keys = entries.map(([key, node]) => {
        // A key with exactly one possible value shows it, such as {type:fade,frames?}. A property
        // schema may also be a plain boolean in JSON Schema, hence the check for an object.
        const [value, ...others] = typeof node === 'object' ? fixedValues(node as SchemaKind) : []
        if (value !== undefined && others.length === 0) {
          return `${key}:${typeof value === 'string' ? value : JSON.stringify(value)}`
        }
        return required.includes(key) ? key : `${key}?`
      })
      return `{${keys.join(',')}}`
    })
    .join('|')
  return hint && hint.length <= MAX_HINT_LENGTH ? hint : '<json>'
}

/** What the tool's description says of the command, in command words. */
function describe(command: CommandRecord): string {
  const description = inCommandWords(getCapabilityInfo(command.tool)?.description ?? '')
  // Splits after a full stop that is followed by white space; the lookbehind keeps the stop with
  // its sentence.
  const sentences = description.split(/(?<=\.)\s+/)
  const name = `quobrix ${command.name}`
  // Several commands can share a tool in this way, so only the sentences that name this one are
  // kept. There may be none, which leaves the summary to stand alone.
  if (command.argument || command.fixed) {
    return sentences.filter((sentence) => sentence.includes(name)).join(' ')
  }
  if (!command.operation) return description
  // The batch is the command of the same tool that has neither an operation nor an alias.
  const batch = getCommands().find(({ tool, operation, alias }) => {
    return tool === command.tool && !operation && !alias
  })
  // The space after the name keeps out commands whose names merely begin the same way, such as a
  // longer last word.
  return [
    `Part of quobrix ${batch?.name ?? command.tool}, which runs several edits as one Undo step.`,
    ...sentences.filter((sentence) => sentence.includes(`${name} `)),
  ].join(' ')
}

/**
 * A group without an entry of its own may be a single command of that name, whose summary then
 * serves.
 */
function aboutGroup(group: string): string {
  return COMMAND_GROUPS.get(group) ?? getCommands().find(({ name }) => name === group)?.summary ?? ''
}

/**
 * Cuts at the first space: “clip trim” belongs to “clip”, and “undo” is its own group.
 */
function groupOf(name: string): string {
  return name.replace(/ .*/, '')
}
