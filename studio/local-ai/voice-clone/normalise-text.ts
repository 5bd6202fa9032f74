/**
 * Rewrites a text, which may hold markup, as a single line for speech. Invisible characters go and
 * lines are joined first; then addresses, handles, file names and the like are swapped for
 * numbered placeholders, so that the rewriting of underscores, spaces, brackets, dashes and
 * repeated marks cannot touch them. The `spans` array, made anew for each call, carries the
 * originals from `protectSpans` to `restoreSpans`. The order of the steps matters, as several
 * patterns rely on what earlier ones left.
 */
const CJK = '\\u3400-\\u4dbf\\u4e00-\\u9fff\\u3040-\\u30ff'
const PLACEHOLDER = '___PROT\\d+___'
const WORD_RUN = '[A-Za-z0-9][A-Za-z0-9._/+:-]*'
/**
 * The lookahead asks for a letter, so a bare number is no Latin word: `中文English` gains a space,
 * `中文123` does not.
 */
const LATIN_WORD = `(?:${PLACEHOLDER}|(?=[A-Za-z0-9._/+:-]*[A-Za-z])${WORD_RUN})`

/** What stays as it was written, kind after kind: a later kind may hold an earlier one. */
const PROTECTED_SPANS = [
  /https?:\/\/[^\s，。！？；、）】》〉」』]+/g,
  /(?<![A-Za-z0-9_.+-])[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}(?![A-Za-z0-9_.-])/g,
  /(?<![A-Za-z0-9_])@[A-Za-z0-9_]{1,32}/g,
  /(?<![A-Za-z0-9_])[ur]\/[A-Za-z0-9_]+/g,
  /(?<![A-Za-z0-9_])#[^\s#]+/g,
  /(?<![A-Za-z0-9_])\.(?=[A-Za-z0-9._-]*[A-Za-z0-9])[A-Za-z0-9._-]+/g,
  // A name of a file, a unit, a word with a dash: GPT-4, km/h, e.g.
  new RegExp(`(?<![A-Za-z0-9_])(?=[A-Za-z0-9._/+:-]*[A-Za-z])(?=[A-Za-z0-9._/+:-]*[./+:-])${WORD_RUN}`, 'g'),
]

const FLOW_ARROW = /\s*(?:<[-=]+>|[-=]+>|<[-=]+|[→←↔⇒⇐⇔⟶⟵⟷⟹⟸⟺↦↤↪↩])\s*/g

const SPACING: readonly [RegExp, string][] = [
  [/[ \t\r\f\v]+/g, ' '],
  [new RegExp(`(?<=[${CJK}])\\s+(?=[${CJK}\\d])`, 'g'), ''],
  [new RegExp(`(?<=\\d)\\s+(?=[${CJK}])`, 'g'), ''],
  [new RegExp(`(?<=[${CJK}])(?=${LATIN_WORD})`, 'g'), ' '],
  [new RegExp(`(${LATIN_WORD})(?=[${CJK}])`, 'g'), '$1 '],
  [/ {2,}/g, ' '],
  [/\s+(?=[，。！？；：、”’」』】）》])/g, ''],
  [/(?<=[（【「『《“‘，。！？；：、])\s+/g, ''],
  [/\s+(?=[,.;!?])/g, ''],
  [/ {2,}/g, ' '],
]

const BRACKETS = [/\[([^[\]]+)\]/g, /\{([^{}]+)\}/g, /[【〖『「]([^】〗』」]+)[】〗』」]/g]

/** A title that stands by itself; within a sentence it keeps its marks. */
const LONE_TITLE = new RegExp(
  `(?<=^|[。！？!?；;]\\s*)《([^》]+)》(?=\\s*(?:${PLACEHOLDER}|[—–―-]{2,}|$|[。！？!?；;，,]))`,
  'g',
)

const REPEATED_MARKS: readonly [RegExp, string][] = [
  [/\.{3,}|…{2,}/g, '。'],
  [/[。．]{2,}/g, '。'],
  [/[，,]{2,}/g, '，'],
  [/[!！]{2,}/g, '！'],
  [/[?？]{2,}/g, '？'],
]

/** Brings a text into the form that the model reads well: no marks of a markup, one line, clear pauses. */
export function normalizeTtsText(text: string | null | undefined): string {
  const spans: string[] = []
  // Arrows go before spans are protected: in `A->B` the run `A-` would otherwise be kept as a word
  // with a dash, and the arrow would no longer match.
  const visible = protectSpans(joinLines(removeInvisible(text ?? '')).replace(FLOW_ARROW, '，'), spans)
  // A placeholder is matched first and put back whole, so only underscores outside one turn into
  // spaces.
  const withoutUnderscores = visible.replace(new RegExp(`(${PLACEHOLDER})|_`, 'g'), (_, span) => span ?? ' ')
  const punctuated = replaceRepeatedMarks(replaceStructure(spaceWords(withoutUnderscores)))
  // Spacing runs again because new marks leave spaces behind: `wait ... now` becomes `wait。 now`,
  // then `wait。now`. Spans return before the ending is checked, since the last `_` of a
  // placeholder counts as punctuation and would keep `。` away.
  return restoreSpans(spaceWords(punctuated), spans)
    .split('\n')
    .map((line) => endWithPunctuation(line.trim()))
    .join('\n')
    .trim()
}

/**
 * Line ends are unified first: `\r` is a control character, and the last pattern removes all of
 * category C except newline and tab, so a lone `\r` would vanish without breaking the line.
 */
function removeInvisible(text: string): string {
  return text
    .replace(/\r\n?/g, '\n')
    .replaceAll('\u3000', ' ')
    .replace(/[^\P{C}\n\t]/gu, '')
}

/**
 * Markers are stripped from the outside in, so `> * item two` loses its quote mark, then its
 * bullet. The last line is left without a closing mark here; the caller adds it at the end.
 */
function joinLines(text: string): string {
  const lines = text
    .replace(/\[([^[\]]+)\]\((https?:\/\/[^)\s]+)\)/g, '$1 $2')
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .map((line) =>
      line
        .replace(/^#{1,6}\s+/, '')
        .replace(/^>\s+/, '')
        .replace(/^[-*+]\s+/, '')
        .replace(/^\d+[.)]\s+/, ''),
    )
  return lines.map((line, index) => (index < lines.length - 1 ? endWithPunctuation(line) : line)).join('')
}

function protectSpans(text: string, spans: string[]): string {
  const protect = (span: string) => `___PROT${spans.push(span) - 1}___`
  return PROTECTED_SPANS.reduce((rest, kind) => rest.replace(kind, protect), text)
}

/** The last first, as it may hold earlier ones. */
function restoreSpans(text: string, spans: readonly string[]): string {
  // The replacement is a function so that `$&` or `$1` inside a span is inserted literally.
  return spans.reduceRight((rest, span, index) => rest.replaceAll(`___PROT${index}___`, () => span), text)
}

function spaceWords(text: string): string {
  return replaceAll(text, SPACING).trim()
}

function replaceStructure(text: string): string {
  return BRACKETS.reduce((rest, pair) => rest.replace(pair, (_, inner: string) => `"${inner.trim()}"`), text)
    .replace(LONE_TITLE, '$1')
    .replace(FLOW_ARROW, '，')
    .replace(/\s*[—–―-]{2,}\s*/g, '。')
}

function replaceRepeatedMarks(text: string): string {
  return replaceAll(text, REPEATED_MARKS).replace(/[!?！？]{2,}/g, (marks) =>
    /[?？]/.test(marks) ? (/[!！]/.test(marks) ? '？！' : '？') : '！',
  )
}

function replaceAll(text: string, replacements: readonly [RegExp, string][]): string {
  return replacements.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text)
}

function endWithPunctuation(line: string): string {
  if (line === '') return ''
  // Closers are set aside only for the test: `"important"` still gets its `。`, while `"Hi."` stays
  // as it is.
  const withoutClosers = line.replace(/[\s"')\]}）】》〉」』”’]+$/, '')
  return /\p{P}$/u.test(withoutClosers) ? line : `${line}。`
}
