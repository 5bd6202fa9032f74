/**
 * Splits a shell command into simple commands without running it. `splitShellCommand` has
 * `tokenize` walk the text once, resolving quotes and marking words that the shell would change;
 * `segmentsOf` then groups the tokens at the operators and takes redirections out of the words.
 * Commands inside substitutions and brackets come back as raw text in `nested`, for the caller to
 * split in turn. Here-document bodies are collected apart, in the order of their `<<`, which is
 * how the two steps match them. A quote or bracket that doesn't close throws `Unreadable`, which
 * becomes undefined at the entry.
 */
export interface ShellWord {
  text: string
  /** The shell works a part of it out, so the text is not what the program gets. */
  isComputed: boolean
}

/** The folder in which the command runs. */
export const HERE: ShellWord = { text: '.', isComputed: false }

export interface ShellSegment {
  words: ShellWord[]
  /** Files that output redirections write. */
  redirects: ShellWord[]
  /** The operator before it. */
  joinedBy: string
  /** The text that it is given to read. */
  heredoc?: ShellWord
}

export interface ShellReading {
  segments: ShellSegment[]
  /** Commands inside the command: substitutions and groups. */
  nested: string[]
}

type Token = { kind: 'word'; word: ShellWord } | { kind: 'operator' | 'redirect'; text: string }

interface AwaitedBody {
  end: string
  isIndented: boolean
  /** Its end was quoted, so the shell fills nothing in. */
  isLiteral: boolean
}

/**
 * Longer signs come first, or `&&` would be read as two `&`.
 */
const OPERATOR = /^(?:&&|\|\||\|&|;;|[;|&\n])/
/**
 * Tried before `OPERATOR`, or the `&` of `&>` would end the command. No sign is longer than the
 * three characters that `tokenize` looks at.
 */
const REDIRECT = /^(?:&>>|&>|<<<|<<-|<<|<>|<&|<|>>|>\||>&|>)/
const OUTPUT = ['>', '>>', '>|', '&>', '&>>', '>&', '<>']

class Unreadable extends Error {}

/** The simple commands of a shell command; nothing when its quotes or brackets don't close. */
export function splitShellCommand(command: string): ShellReading | undefined {
  try {
    const { tokens, heredocs, nested } = tokenize(command)
    return { segments: segmentsOf(tokens, heredocs), nested }
  } catch (error) {
    if (error instanceof Unreadable) return undefined
    throw error
  }
}

function segmentsOf(tokens: readonly Token[], heredocs: ShellWord[]): ShellSegment[] {
  const segments: ShellSegment[] = []
  let segment: ShellSegment = { words: [], redirects: [], joinedBy: ';' }
  const finish = () => {
    if (segment.words.length + segment.redirects.length > 0) segments.push(segment)
  }
  // Reversed so that `pop` takes the next token from the front and `at(-1)` looks at the one after
  // it.
  const unread = [...tokens].reverse()
  for (let token = unread.pop(); token; token = unread.pop()) {
    if (token.kind === 'word') segment.words.push(token.word)
    else if (token.kind === 'operator') {
      finish()
      segment = { words: [], redirects: [], joinedBy: token.text }
    } else {
      // For `2>&1` the target is `1`, a stream and no file, so it is taken from the words but not
      // put among `redirects`.
      const target = unread.at(-1)?.kind === 'word' ? (unread.pop() as { word: ShellWord }).word : undefined
      if (token.text === '<<' || token.text === '<<-') segment.heredoc = heredocs.shift()
      else if (target && OUTPUT.includes(token.text) && !/^(\d+|-)$/.test(target.text)) {
        segment.redirects.push(target)
      } else if (target && token.text === '<<<') segment.heredoc = target
    }
  }
  finish()
  return segments
}

function tokenize(command: string) {
  const tokens: Token[] = []
  const nested: string[] = []
  const heredocs: ShellWord[] = []
  const awaitedBodies: AwaitedBody[] = []
  let word: ShellWord | undefined
  let hasQuotes = false
  let at = 0

  const add = (text: string, isComputed = false) => {
    // Adding even an empty text starts a word, so `''` is still an argument.
    word ??= { text: '', isComputed: false }
    word.text += text
    word.isComputed ||= isComputed
  }
  const finishWord = () => {
    if (!word) return
    // The word after `<<` is the end mark; its body comes only after the line, so it waits until
    // then.
    const before = tokens.at(-1)
    if (before?.kind === 'redirect' && before.text.startsWith('<<') && before.text !== '<<<') {
      awaitedBodies.push({ end: word.text, isIndented: before.text === '<<-', isLiteral: hasQuotes })
    }
    tokens.push({ kind: 'word', word })
    word = undefined
    hasQuotes = false
  }
  /** Takes a substitution that begins here; its command is read by itself. */
  const takeSubstitution = (): boolean => {
    const rest = command.slice(at)
    // In `$((1+2))` the inner bracket closes right before another `)`, so it is a sum; in `$((a);
    // b)` it doesn't, and that is a command with a group.
    const isSum = rest.startsWith('$((') && command[closing(command, at + 2)] === ')'
    if (isSum) {
      const end = closing(command, at + 1)
      nested.push(...substitutionsIn(command.slice(at + 3, end - 2)))
      at = end
    } else if (/^(?:\$|[<>])\(/.test(rest)) {
      const end = closing(command, at + 1)
      nested.push(command.slice(at + 2, end - 1))
      at = end
    } else if (rest.startsWith('`')) {
      const end = command.indexOf('`', at + 1)
      if (end < 0) throw new Unreadable()
      nested.push(command.slice(at + 1, end))
      at = end + 1
    } else if (/^\$[\w{?@*#!$-]/.test(rest)) {
      // Only the sign is passed: `$HOME/x` keeps its name as text, marked as computed.
      at += 1
    } else return false
    add('$', true)
    return true
  }

  while (at < command.length) {
    const char = command[at]!
    const rest = command.slice(at, at + 3)
    // Holds for the word under way and is lost once a new one begins without quotes; `finishWord`
    // reads it for the end mark.
    hasQuotes = (hasQuotes && word !== undefined) || /['"\\]/.test(char)
    if (char === '\\') {
      if (at + 1 >= command.length) throw new Unreadable()
      if (command[at + 1] !== '\n') add(command[at + 1]!)
      at += 2
    } else if (char === "'") {
      const end = command.indexOf("'", at + 1)
      if (end < 0) throw new Unreadable()
      add(command.slice(at + 1, end))
      at = end + 1
    } else if (rest.startsWith("$'")) {
      // Its escapes can spell anything.
      at = closingEscaped(command, at + 2, "'")
      add('$', true)
    } else if (rest.startsWith('$"')) {
      at++
    } else if (char === '"') {
      at++
      add('')
      while (command[at] !== '"') {
        if (at >= command.length) throw new Unreadable()
        if (command[at] === '\\') {
          add(command[at + 1] ?? '')
          at += 2
        } else if (/[$`]/.test(command[at]!) && takeSubstitution()) continue
        else add(command[at++]!)
      }
      at++
    } else if (/^[<>]\(/.test(rest) || /[$`]/.test(char)) {
      if (!takeSubstitution()) add(command[at++]!)
    } else if (char === '#' && !word) {
      // Stops before the line break, which still has to end the command and start the waiting
      // bodies.
      const end = command.indexOf('\n', at)
      at = end < 0 ? command.length : end
    } else if (char === '(') {
      finishWord()
      const end = closing(command, at)
      const group = command.slice(at + 1, end - 1)
      if (group.trim()) nested.push(group)
      // The name of a function, whose body follows.
      else if (tokens.at(-1)?.kind === 'word') tokens.splice(-1, 1, { kind: 'operator', text: ';' })
      at = end
    } else if (char === ')') {
      // Nothing here opened it, as in the pattern of a `case`, so the whole command is given up.
      throw new Unreadable()
    } else if (REDIRECT.test(rest)) {
      if (word && /^\d+$/.test(word.text)) word = undefined // the number of the stream
      finishWord()
      const [text] = REDIRECT.exec(rest)!
      tokens.push({ kind: 'redirect', text })
      at += text.length
    } else if (OPERATOR.test(rest)) {
      finishWord()
      const [text] = OPERATOR.exec(rest)!
      tokens.push({ kind: 'operator', text })
      at += text.length
      // The bodies begin after this line break. `finishWord` has run by now, so the last end mark
      // is in the queue, and `splice` empties it so that each body is read once.
      if (text === '\n') at = takeHeredocs(command, at, awaitedBodies.splice(0), heredocs, nested)
    } else if (/[ \t]/.test(char)) {
      finishWord()
      at++
    } else {
      // `{a,b}` becomes several words, while `{}` and a lone `{` stay as they are.
      add(char, char === '{' && /[^\s}]/.test(command[at + 1] ?? ' '))
      at++
    }
  }
  finishWord()
  return { tokens, nested, heredocs }
}

/** Where the text goes on after the next quote that no backslash hides. */
function closingEscaped(command: string, from: number, quote: string): number {
  for (let at = from; at < command.length; at++) {
    if (command[at] === '\\') at++
    else if (command[at] === quote) return at + 1
  }
  throw new Unreadable()
}

/** Where the text goes on after the bracket that closes the one here. */
function closing(command: string, open: number): number {
  let depth = 0
  for (let at = open; at < command.length; at++) {
    const char = command[at]!
    if (char === '\\') at++
    else if (char === "'") {
      at = command.indexOf(char, at + 1)
      if (at < 0) break
    } else if (char === '"') at = closingEscaped(command, at + 1, char) - 1
    else if (char === '(') depth++
    else if (char === ')' && --depth === 0) return at + 1
  }
  throw new Unreadable()
}

/** The commands that the shell runs to fill in a text between double quotes. */
function substitutionsIn(text: string): string[] {
  // Between double quotes, single quotes, brackets and `#` are plain text, and only substitutions
  // are found. Inner double quotes turn into blanks, or they would end the text early.
  return tokenize(`"${text.replaceAll('"', ' ')}"`).nested
}

function takeHeredocs(
  command: string,
  start: number,
  awaited: readonly AwaitedBody[],
  heredocs: ShellWord[],
  nested: string[],
): number {
  let at = start
  for (const { end, isIndented, isLiteral } of awaited) {
    const lines: string[] = []
    for (;;) {
      // Without its end mark the body runs to the end of the command.
      if (at >= command.length) break
      const lineEnd = command.indexOf('\n', at)
      const line = command.slice(at, lineEnd < 0 ? undefined : lineEnd)
      at = lineEnd < 0 ? command.length : lineEnd + 1
      // The tabs are dropped only for this comparison; `lines` keeps them.
      if ((isIndented ? line.replace(/^\t+/, '') : line) === end) break
      lines.push(line)
    }
    const text = lines.join('\n')
    heredocs.push({ text, isComputed: !isLiteral && /[$`]/.test(text) })
    if (!isLiteral) nested.push(...substitutionsIn(text))
  }
  return at
}
