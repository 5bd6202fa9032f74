/*
 * Turns the issues of a zod parse into plain sentences with the same facts as fields. For each
 * issue, the place is worked out first from its path and the input, then the facts for its code
 * are put together with help from the schema at that place. Unknown fields can give several
 * sentences, and a union is narrowed to one alternative, whose own issues go through the same
 * steps again. Sentences collect in one shared `out` list, which is finally freed of repeats and
 * cut to the limit. `toToolIssue` then maps a told issue to the form for a refused tool call.
 */
import type { z } from 'zod'
import { counted } from './counted'
import { describeSchema, inWords, jsonText, kindOf, quote, valuesList } from './describe-schema'
import { nearestText } from './nearest-text'
import type { Path, SchemaNode } from './schema-tree'
import { commonTag, defOf, schemaAt, tagsOf, unwrap, valueAtPath } from './schema-tree'

type Issue = z.core.$ZodIssue
type IssueOf<Code extends Issue['code']> = Extract<Issue, { code: Code }>

/** A problem of an input in one plain sentence, with the same facts as fields. */
export interface ToldIssue {
  /**
   * The code of the zod issue; a wrong tag is told as `invalid_union`.
   */
  code: string
  /**
   * Dotted name without the parts left out by `omit`; empty when it stands for the input as a
   * whole.
   */
  field: string
  /** JSON pointer into the input. */
  pointer: string
  message: string
  /**
   * What the place takes, worded as in the sentence, so that `listOptionsOnce` can find and
   * replace it there.
   */
  expected?: string
  /**
   * The value as short JSON, its kind alone, or its size where a length was out of bounds.
   */
  given?: string
  suggestion?: string
  missing?: true
}

export interface TellingOptions {
  /**
   * Without it, sentences rest on what the issue itself carries, and unknown fields get no list of
   * options.
   */
  schema?: SchemaNode
  /** Left out, the sentences do without the given values. */
  input?: unknown
  /** False tells only the kind of a given value. */
  echo?: boolean
  /** How many leading parts of a path the field name leaves out. */
  omit?: (path: Path) => number
  /** Fields by the lower-case names under which callers also know them. */
  aliases?: ReadonlyMap<string, string>
  /**
   * The most sentences to return; 8 when left out.
   */
  limit?: number
}

/**
 * The options with their defaults filled in. It is not changed while telling: a union passes on a
 * copy with its own `scope`.
 */
interface TellingContext {
  schema?: SchemaNode
  input: unknown
  isInputKnown: boolean
  echo: boolean
  omit: (path: Path) => number
  aliases: ReadonlyMap<string, string>
  /** The alternative of a union whose issues are being told. */
  scope?: { path: Path; schema: SchemaNode | undefined }
}

/** Where an issue lies and what was given there. */
interface Place {
  /**
   * Stays whole even where `omit` shortens `field`, since the pointer and the schema lookup need
   * every part.
   */
  path: Path
  field: string
  subject: string
  pointer: string
  value: unknown
  given: string
  /**
   * True only when the input is known and has undefined here; a null counts as given.
   */
  isMissing: boolean
}

type Facts = Omit<ToldIssue, 'code' | 'field' | 'pointer'>

const MAX_TOLD_ISSUES = 8
/** How much of one issue is looked at: a hostile input has thousands of unknown fields. */
const MAX_PARTS_OF_ISSUE = 100
const MAX_LISTED_KEYS = 80
const MAX_NAME_LENGTH = 60
const MAX_GIVEN_LENGTH = 60
const MAX_TOOL_ISSUE_VALUES = 8
/** A shorter list of options is read faster than a pointer to it. */
const MIN_REPEATED_LENGTH = 80

/**
 * Stands in when no schema describes the place. A type that is not listed gets a plain "a" before
 * its name, as in "a date".
 */
const TYPE_NAMES = new Map([
  ['object', 'an object'],
  ['record', 'an object'],
  ['array', 'a list'],
  ['tuple', 'a list'],
  ['string', 'text'],
  ['number', 'a number'],
  ['int', 'a whole number'],
  ['boolean', 'true or false'],
  ['null', 'null'],
  ['undefined', 'nothing'],
])

/** What people write for an option that is named otherwise. */
const SYNONYMS = new Map([
  ['bottom', ['below', 'under', 'beneath', 'down', 'bottom-center', 'bottomcenter']],
  ['top', ['above', 'over', 'up', 'top-center', 'topcenter']],
  ['center', ['centre', 'middle', 'centered', 'centred', 'mid']],
  ['left', ['start', 'west']],
  ['right', ['end', 'east']],
  ['normal', ['400', 'regular', 'book']],
  ['medium', ['500']],
  ['semibold', ['600', 'demibold', 'semi-bold']],
  ['bold', ['700', '800', '900', 'heavy', 'black']],
])

/**
 * Shorter parts would occur in too many names to say anything about what was meant.
 */
const MIN_PART_LENGTH = 3

/** The codes whose message may be the schema author's own. */
const AUTHORED_CODES = ['invalid_type', 'invalid_value', 'too_big', 'too_small', 'invalid_format', 'custom']

/**
 * Openings of the validator's own messages. A message that starts otherwise is taken for the
 * schema author's and is shown in place of the composed sentence.
 */
const VALIDATOR_WORDING =
  /^(?:Invalid|Too (?:big|small)|Unrecognized key|Expected|Number must|String must|Array must|Required)/

/** One sentence for each problem that a schema found. */
export function tellSchemaIssues(issues: readonly Issue[], options: TellingOptions = {}): ToldIssue[] {
  const { schema, input, echo = true, omit = () => 0, aliases = new Map(), limit = MAX_TOLD_ISSUES } = options
  // Tests for the key, not the value: an `input` passed as undefined is known to be missing, while
  // one left out is merely unknown.
  const context = { schema, input, isInputKnown: 'input' in options, echo, omit, aliases }
  const told: ToldIssue[] = []
  for (const issue of issues) {
    // Spares the work on further issues. One issue can add many sentences at once, so the list is
    // still cut again at the end.
    if (told.length >= limit) break
    tellOne(issue, context, told)
  }
  const messages = told.map(({ message }) => message)
  const listed = new Map<string, string>()
  // Repeats go before the cut, so that they do not take the place of other problems. Long lists
  // are shortened last, because the pointer to another field would change the messages being
  // compared.
  return told
    .filter(({ message }, index) => messages.indexOf(message) === index)
    .slice(0, limit)
    .map((issue) => listOptionsOnce(issue, listed))
}

/** Points to the field for which the same long list of options stands already. `listed` has the fields by their lists. */
export function listOptionsOnce(issue: ToldIssue, listed: Map<string, string>): ToldIssue {
  const { expected = '', field, message } = issue
  const other = listed.get(expected)
  // A message written by the schema's author may not contain the list; there is then nothing to
  // replace, and the issue stays as it is.
  if (expected.length < MIN_REPEATED_LENGTH || !message.includes(expected)) return issue
  if (other === undefined) {
    // The first field keeps its full list, and later ones with the same list point to it: "`[1]`
    // takes what `[0]` takes".
    listed.set(expected, field)
    return issue
  }
  const same = `what ${ticked(other)} takes`
  // The replacement is a function because `$` has a special meaning in a replacement string, and
  // field names may contain it.
  return { ...issue, expected: same, message: message.replace(expected, () => same) }
}

/** Adds what is to be said of one issue. */
function tellOne(issue: Issue, context: TellingContext, out: ToldIssue[]): void {
  // The place is worked out once here and shared by the branches, so they agree on field, pointer
  // and given value.
  const place = placeOf(issue.path as Path, context)
  switch (issue.code) {
    case 'unrecognized_keys':
      tellUnknownFields(issue, place, context, out)
      return
    case 'invalid_union':
      tellUnion(issue, place, context, out)
      return
    default: {
      // Worked out even when an authored message follows, as that replaces the sentence alone and
      // keeps `expected` and `given`.
      const facts = factsOf(issue, place, context)
      const message = authoredMessage(issue, place, context)
      out.push(toldAt(issue.code, place, message === undefined ? facts : { ...facts, message }))
    }
  }
}

function placeOf(path: Path, context: TellingContext): Place {
  // `omit` sees the whole path and returns a count, so it can decide by what the path leads to.
  const field = fieldName(path.slice(context.omit(path)))
  const value = valueAtPath(context.input, path)
  return {
    path,
    field,
    subject: subjectOf(field),
    pointer: pointerFor(path),
    value,
    given: context.isInputKnown ? tellValue(value, context.echo) : 'something else',
    isMissing: context.isInputKnown && value === undefined,
  }
}

function toldAt(code: string, { field, pointer }: Place, facts: Facts): ToldIssue {
  return { code, field, pointer, ...facts }
}

function factsOf(
  issue: Exclude<Issue, IssueOf<'unrecognized_keys' | 'invalid_union'>>,
  place: Place,
  context: TellingContext,
): Facts {
  const { subject, given, value } = place
  switch (issue.code) {
    case 'invalid_type': {
      const type = TYPE_NAMES.get(issue.expected) ?? `a ${issue.expected}`
      // The schema says more than the issue: for 1.5 in `count` it gives "a whole number from 1 to
      // 12", where the type alone gives "a whole number".
      return takes(place, describeSchema(schemaFor(context, place.path)) ?? type)
    }
    case 'invalid_value':
      return takes(place, valuesList(issue.values), suggestFor(value, issue.values))
    case 'too_big':
    case 'too_small': {
      const expected = boundOf(issue)
      // A text or list is told by its length, as in "got 4 characters"; a number has no size here
      // and is shown itself.
      const size = sizeOf(value, issue.origin) ?? given
      return { message: `${subject} takes ${expected}; got ${size}.`, expected, given: size }
    }
    case 'invalid_format': {
      const isPattern = issue.format === 'regex'
      const expected = isPattern ? `text matching ${issue.pattern ?? 'its pattern'}` : `a ${issue.format}`
      return { message: `${subject} takes ${expected}; got ${given}.`, expected, given }
    }
    case 'custom':
      return { message: `${subject} is not valid here; got ${given}.`, given }
    default: {
      // Codes without a case of their own still get a sentence, with the description added only
      // where the schema has one.
      const expected = describeSchema(schemaFor(context, place.path))
      const description = expected ? `: it takes ${expected}` : ''
      return {
        message: `${subject} is not valid (${issue.code})${description}; got ${given}.`,
        ...(expected && { expected }),
        given,
      }
    }
  }
}

/** "`mode` takes "add" or "none"; got "ad" (did you mean "add"?)." */
function takes({ subject, given, isMissing }: Place, expected: string, suggestion?: string): Facts {
  // A missing field gets neither "got" nor a suggestion, as there is no value to compare.
  if (isMissing) {
    return { message: `${subject} is missing: it takes ${expected}.`, expected, given, missing: true }
  }
  const hint = suggestion === undefined ? '' : ` (did you mean ${quote(suggestion)}?)`
  return {
    message: `${subject} takes ${expected}; got ${given}${hint}.`,
    expected,
    given,
    ...(suggestion !== undefined && { suggestion }),
  }
}

/** The message that a schema's author wrote, which stands in for the composed sentence. */
function authoredMessage(issue: Issue, { field, subject, given }: Place, context: TellingContext) {
  if (!AUTHORED_CODES.includes(issue.code) || !isAuthored(issue.message)) return undefined
  const message = issue.message.trim()
  // Adds the given value unless the message has it already. A custom check may concern several
  // fields together, so its message stands alone.
  const showsGiven = context.isInputKnown && issue.code !== 'custom' && !message.includes(given)
  // For the input as a whole the field is empty and the prefix falls away; otherwise the result
  // reads like "`link`: a full link Got "x"."
  return `${field && `${subject}: `}${message}${showsGiven ? ` Got ${given}.` : ''}`
}

function isAuthored(message: string): boolean {
  return message.trim() !== '' && !VALIDATOR_WORDING.test(message)
}

function boundOf(issue: IssueOf<'too_big' | 'too_small'>): string {
  const isMaximum = issue.code === 'too_big'
  // Made text first because a limit can be a bigint, and the test for the singular then compares
  // with '1'.
  const limit = String(isMaximum ? issue.maximum : issue.minimum)
  // Compares with false, so that a limit that says nothing on the matter reads as inclusive.
  const isExclusive = issue.inclusive === false
  const words = isMaximum ? (isExclusive ? 'less than' : 'at most') : isExclusive ? 'more than' : 'at least'
  const noun = issue.origin === 'string' ? 'character' : /^(?:array|set)$/.test(issue.origin) ? 'item' : ''
  // A maximum of 3 for a text gives "at most 3 characters"; a number has no noun and gives "at
  // most 12".
  return `${words} ${limit}${noun && ` ${noun}${limit === '1' ? '' : 's'}`}`
}

/**
 * Undefined for numbers, sets and other values, where the caller falls back to the given value.
 */
function sizeOf(value: unknown, origin: string): string | undefined {
  if (typeof value === 'string' && origin === 'string') return counted(value.length, 'character')
  return Array.isArray(value) ? counted(value.length, 'item') : undefined
}

function tellUnknownFields(
  issue: IssueOf<'unrecognized_keys'>,
  { path, field, subject }: Place,
  context: TellingContext,
  out: ToldIssue[],
): void {
  // The issue's path leads to the record that holds the unknown keys, so the options are those of
  // that record.
  const options = fieldNames(schemaFor(context, path))
  const start = field ? `${subject} has` : 'There is'
  const listed = inWords(options.slice(0, MAX_LISTED_KEYS).map(ticked), 'and')
  for (const name of issue.keys.slice(0, MAX_PARTS_OF_ISSUE)) {
    const alias = context.aliases.get(name.toLowerCase())
    // An alias counts only if this record has the field it stands for; otherwise the closest of
    // the real options is looked for.
    const meant = alias !== undefined && options.includes(alias) ? alias : nearest(name, options)
    const advice = isAuthored(issue.message)
      ? `. ${issue.message}`
      : meant !== undefined
        ? `; did you mean ${ticked(meant)}?`
        : `${listed && `; the options are ${listed}`}.`
    out.push(
      toldAt(issue.code, placeOf([...path, name], context), {
        message: `${start} no ${ticked(name)} option${advice}`,
        ...(options.length > 0 && { expected: options.join(', ') }),
        ...(meant !== undefined && { suggestion: meant }),
      }),
    )
  }
}

/** The fields that a record lets its caller choose; a fixed tag is none. */
function fieldNames(schema: SchemaNode | undefined): string[] {
  const def = schema && defOf(unwrap(schema))
  if (def?.type !== 'object') return []
  // A literal field has one possible value and is no choice, so an image layer lists `assetId` but
  // not `type`.
  return Object.keys(def.shape).filter((name) => defOf(unwrap(def.shape[name]!))?.type !== 'literal')
}

/**
 * Tries the tag first, then how deep the value got. Only when neither singles out an alternative
 * is the union described as a whole.
 */
function tellUnion(
  issue: IssueOf<'invalid_union'>,
  place: Place,
  context: TellingContext,
  out: ToldIssue[],
): void {
  const { path, value } = place
  if (issue.discriminator !== undefined) {
    // The issue of a discriminated union lies at the tag, so the union itself is one part up the
    // path.
    const tagged = schemaFor(context, path.slice(0, -1))
    out.push(wrongTag(place, tagged ? tagsOf(tagged, issue.discriminator) : []))
    return
  }
  // Looked up with `resolve` off, since the union with all its options is needed here and not the
  // one that fits the value.
  const union = schemaFor(context, path, false)
  const def = union && defOf(unwrap(union))
  const alternatives = def?.type === 'union' ? def.options : []
  // A plain union may also have a field that serves as a tag in its alternatives, though its issue
  // names none.
  const tagField = commonTag(alternatives)
  const tag = tagField === undefined ? undefined : valueAtPath(value, [tagField])
  if (tagField !== undefined && tag !== undefined) {
    const matching = [...alternatives.keys()].filter((index) =>
      tagsOf(alternatives[index]!, tagField).includes(tag),
    )
    // A tag that fits no alternative is the real mistake, so the tag is told and the issues of the
    // alternatives are left out.
    if (matching.length === 0) {
      const tags = alternatives.flatMap((alternative) => tagsOf(alternative, tagField))
      out.push(wrongTag(placeOf([...path, tagField], context), tags))
      return
    }
    // Several alternatives can share a tag. When depth does not decide between them, the first is
    // told, as the tag has already narrowed the choice.
    const meant = furthest(issue, value, matching) ?? matching[0]!
    tellAlternative(issue, meant, alternatives, path, context, out)
    return
  }
  const deepest = furthest(issue, value, [...issue.errors.keys()])
  if (deepest === undefined) {
    // No alternative stands out, so the sentence names them all: "`size` takes text or a number;
    // got true."
    out.push(toldAt(issue.code, place, takes(place, describeSchema(union) ?? 'another kind of value')))
  } else {
    tellAlternative(issue, deepest, alternatives, path, context, out)
  }
}

function wrongTag(place: Place, tags: readonly unknown[]): ToldIssue {
  const { value } = place
  // Only a text gets a suggestion; any other value as a tag is not a slip in spelling.
  const suggestion = typeof value === 'string' ? nearest(value, tags.map(String)) : undefined
  return toldAt('invalid_union', place, takes(place, valuesList([...new Set(tags)]), suggestion))
}

function tellAlternative(
  issue: IssueOf<'invalid_union'>,
  index: number,
  alternatives: readonly SchemaNode[],
  path: Path,
  context: TellingContext,
  out: ToldIssue[],
): void {
  // From here on, schemas are looked up in this alternative instead of the whole union. For a
  // union within a union, the inner scope replaces the outer one.
  const scoped = { ...context, scope: { path, schema: alternatives[index] } }
  for (const inner of issue.errors[index]?.slice(0, MAX_PARTS_OF_ISSUE) ?? []) {
    // Paths inside a union's errors start at the union, so its own path is put in front before
    // they are told like any other issue.
    tellOne({ ...inner, path: [...path, ...inner.path] }, scoped, out)
  }
}

/** The one of these alternatives that the value got deepest into; none when several did equally well. */
function furthest(
  issue: IssueOf<'invalid_union'>,
  value: unknown,
  alternatives: readonly number[],
): number | undefined {
  // One depth for each alternative, in the order of `issue.errors`; `alternatives` holds indexes
  // into that same order. An alternative counts by its furthest issue.
  const depths = issue.errors.map((issues) =>
    issues.reduce((depth, inner) => Math.max(depth, reachOf(inner, value)), 0),
  )
  // The leading 0 keeps the result finite when there are no alternatives, as `Math.max` of nothing
  // is -Infinity.
  const deepest = Math.max(0, ...alternatives.map((index) => depths[index]!))
  // Depth 0 means that the value did not get inside any alternative, so none is a better guess
  // than the others.
  if (deepest === 0) return undefined
  const candidates = alternatives.filter((index) => depths[index] === deepest)
  // Among equally deep alternatives, the one with the fewest issues is closest to what was meant;
  // if that is still a tie, none is chosen.
  const fewest = Math.min(...candidates.map((index) => issue.errors[index]!.length))
  const best = candidates.filter((index) => issue.errors[index]!.length === fewest)
  return best.length === 1 ? best[0] : undefined
}

function reachOf(issue: Issue, value: unknown): number {
  const path = issue.path as Path
  // A single allowed value is a literal, most likely a tag. Failing it speaks against the
  // alternative, however deep it lies.
  const isWrongTag = issue.code === 'invalid_value' && issue.values.length === 1
  // A list that ends too early has got no further by the entry it lacks.
  const isMissingEntry = typeof path.at(-1) === 'number' && valueAtPath(value, path) === undefined
  return isWrongTag || isMissingEntry ? 0 : path.length
}

function schemaFor({ schema, input, scope }: TellingContext, path: Path, resolve = true) {
  // With no scope set, or a path outside it, the lookup starts from the whole schema.
  if (scope?.path.every((part, index) => path[index] === part)) {
    // Inside the scope, both the path and the input are taken relative to the union, so that they
    // still match each other.
    const inner = path.slice(scope.path.length)
    return scope.schema && schemaAt(scope.schema, inner, valueAtPath(input, scope.path), resolve)
  }
  return schema && schemaAt(schema, path, input, resolve)
}

/**
 * A smaller form with its own codes, in which a field that has nothing to say is mostly left out.
 */
export interface ToolIssue {
  code: string
  pointer: string
  message: string
  expected?: string
  suggestion?: string
  /** What to write instead. */
  hint?: string
}

/** The issue as the data of a refused tool call; `names` are further fields that may have been meant. */
export function toToolIssue(
  issue: Issue,
  told: ToldIssue,
  names: readonly string[],
  missing: boolean,
): ToolIssue {
  const { pointer, message, expected, suggestion } = told
  switch (issue.code) {
    case 'unrecognized_keys': {
      // The bare name after the last dot: `layers[0].src` gives "src".
      const own = told.field.slice(told.field.lastIndexOf('.') + 1)
      // The caller's names are tried only when the schema's own options gave no suggestion, so
      // they never replace a closer fit.
      const other = suggestion === undefined ? nearest(own, names) : undefined
      return {
        code: 'unknown_field',
        pointer,
        message: other ? message.replace(/\.$/, ` (did you mean ${ticked(other)}?).`) : message,
        ...(expected !== undefined && { expected }),
        ...((suggestion ?? other) && { suggestion: suggestion ?? other }),
      }
    }
    case 'invalid_type':
      // The caller decides whether the field counts as missing; the code follows that, whatever
      // the message says.
      return { code: missing ? 'missing' : 'wrong_type', pointer, message, expected }
    case 'invalid_value':
      // Here `expected` is a short list of bare values, at most eight, while the message keeps its
      // quoted wording.
      return {
        code: missing ? 'missing' : 'not_allowed',
        pointer,
        message,
        expected: issue.values.slice(0, MAX_TOOL_ISSUE_VALUES).map(String).join(', '),
        ...(suggestion !== undefined && { suggestion }),
      }
    case 'too_big':
      return { code: 'too_big', pointer, message, expected: `<= ${issue.maximum}` }
    case 'too_small':
      return { code: 'too_small', pointer, message, expected: `>= ${issue.minimum}` }
    default:
      return { code: 'invalid', pointer, message, ...(expected !== undefined && { expected }) }
  }
}

/** The one option to suggest for a wrong name. */
export function nearest(word: string, candidates: readonly string[]): string | undefined {
  const probe = word.toLowerCase().trim()
  // Goes from candidate to synonyms, so a word is suggested only if it is allowed here: "700"
  // gives "bold" where `bold` is an option.
  const synonym = candidates.find((candidate) => SYNONYMS.get(candidate)?.includes(probe))
  // Synonyms come first, then close spelling, then a shared part, from the surest guess to the
  // loosest.
  return synonym ?? nearestText(word, candidates, 1) ?? onlyRelative(probe, candidates)
}

/** `wrap` means `textWrap` where no other name has that part. */
function onlyRelative(probe: string, candidates: readonly string[]): string | undefined {
  const holds = (whole: string, part: string) => part.length >= MIN_PART_LENGTH && whole.includes(part)
  // The containment works both ways: `imageLayers` holds `layers`, and `textWrap` holds `wrap`.
  // Taking two results is enough to see whether the match is the only one.
  const [found, another] = candidates.filter((candidate) => {
    const name = candidate.toLowerCase()
    return holds(name, probe) || holds(probe, name)
  })
  return another === undefined ? found : undefined
}

function suggestFor(value: unknown, allowed: readonly unknown[]): string | undefined {
  // Numbers count too, since 700 can stand for a named weight; lists, objects and booleans get no
  // suggestion.
  const isNamed = typeof value === 'string' || typeof value === 'number'
  return isNamed ? nearest(String(value), allowed.map(String)) : undefined
}

function fieldName(path: Path): string {
  // Indexes stand in brackets without a dot, so ['layers', 0, 'type'] becomes "layers[0].type".
  // Long names are cut to keep the sentence short.
  return path
    .map((part, index) =>
      typeof part === 'number' ? `[${part}]` : (index > 0 ? '.' : '') + part.slice(0, MAX_NAME_LENGTH),
    )
    .join('')
}

function pointerFor(path: Path): string {
  // The tilde must be escaped before the slash, or the one in a fresh "~1" would be escaped again.
  // `a/b` becomes "a~1b".
  return path.map((part) => `/${String(part).replaceAll('~', '~0').replaceAll('/', '~1')}`).join('')
}

function subjectOf(field: string): string {
  return field ? `\`${field}\`` : 'The input'
}

function ticked(name: string): string {
  // Cut because an unknown field's name comes from the input and can be of any length.
  return `\`${name.slice(0, MAX_NAME_LENGTH)}\``
}

function tellValue(value: unknown, echo: boolean): string {
  if (!echo) return kindOf(value)
  // The start of a long text shows the same and needs no megabytes of JSON.
  const text = jsonText(typeof value === 'string' ? value.slice(0, MAX_GIVEN_LENGTH) : value)
  // A value that JSON cannot hold, such as a circular one, is told by its kind instead of failing
  // the whole report.
  if (text === undefined) return kindOf(value)
  return text.length > MAX_GIVEN_LENGTH ? `${text.slice(0, MAX_GIVEN_LENGTH - 3)}…` : text
}
