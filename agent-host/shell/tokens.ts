export interface ShellWord {
  text: string
  /** The shell works a part of it out, so the text is not what the program gets. */
  isComputed: boolean
}

export interface ShellSegment {
  words: ShellWord[]
  /** Files that output redirections write. */
  redirects: ShellWord[]
  /** The operator before it. */
  joinedBy: string
  heredoc?: string
}

export interface ShellReading {
  segments: ShellSegment[]
  /** Commands inside the command: substitutions and groups. */
  nested: string[]
}

type Token = { kind: 'word'; word: ShellWord } | { kind: 'operator' | 'redirect'; text: string }

const OPERATOR = /^(?:&&|\|\||\|&|;;|[;|&\n])/
const REDIRECT = /^(?:&>>|&>|<<<|<<-|<<|<>|<&|<|>>|>\||>&|>)/
const OUTPUT = ['>', '>>', '>|', '&>', '&>>', '>&', '<>']

class Unreadable extends Error {}

/** The simple commands of a shell command; nothing when its quotes or brackets don't close. */
export function splitShellCommand(command: string): ShellReading | undefined {
  try {
    const { tokens, nested, heredocs } = tokenize(command)
    return { segments: segmentsOf(tokens, heredocs), nested }
  } catch (error) {
    if (error instanceof Unreadable) return undefined
    throw error
  }
}

function segmentsOf(tokens: readonly Token[], heredocs: string[]): ShellSegment[] {
  const segments: ShellSegment[] = []
  let segment: ShellSegment = { words: [], redirects: [], joinedBy: ';' }
  const finish = () => {
    if (segment.words.length > 0 || segment.redirects.length > 0) segments.push(segment)
  }
  const unread = [...tokens].reverse()
  for (let token = unread.pop(); token; token = unread.pop()) {
    if (token.kind === 'word') segment.words.push(token.word)
    else if (token.kind === 'operator') {
      finish()
      segment = { words: [], redirects: [], joinedBy: token.text }
    } else {
      const target = unread.at(-1)?.kind === 'word' ? (unread.pop() as { word: ShellWord }).word : undefined
      if (token.text === '<<' || token.text === '<<-') segment.heredoc = heredocs.shift()
      else if (target && OUTPUT.includes(token.text) && !/^(\d+|-)$/.test(target.text)) {
        segment.redirects.push(target)
      }
    }
  }
  finish()
  return segments
}

function tokenize(command: string) {
  const tokens: Token[] = []
  const nested: string[] = []
  const heredocs: string[] = []
  const awaitedBodies: { end: string; isIndented: boolean }[] = []
  let word: ShellWord | undefined
  let at = 0

  const add = (text: string, isComputed = false) => {
    word ??= { text: '', isComputed: false }
    word.text += text
    word.isComputed ||= isComputed
  }
  const finishWord = () => {
    if (!word) return
    const before = tokens.at(-1)
    if (before?.kind === 'redirect' && before.text.startsWith('<<') && before.text !== '<<<') {
      awaitedBodies.push({ end: word.text, isIndented: before.text === '<<-' })
    }
    tokens.push({ kind: 'word', word })
    word = undefined
  }
  /** Takes a substitution that begins here; its command is read by itself. */
  const takeSubstitution = (): boolean => {
    const rest = command.slice(at)
    if (rest.startsWith('$((')) {
      at = closing(command, at + 1)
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
      at += 1
    } else return false
    add('$', true)
    return true
  }

  while (at < command.length) {
    const char = command[at]!
    const rest = command.slice(at, at + 3)
    if (char === '\\') {
      if (at + 1 >= command.length) throw new Unreadable()
      if (command[at + 1] !== '\n') add(command[at + 1]!)
      at += 2
    } else if (char === "'") {
      const end = command.indexOf("'", at + 1)
      if (end < 0) throw new Unreadable()
      add(command.slice(at + 1, end))
      at = end + 1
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
    } else if (/^[<>]\(/.test(rest) || (/[$`]/.test(char) && !/^\$['"]/.test(rest))) {
      if (!takeSubstitution()) add(command[at++]!)
    } else if (char === '#' && !word) {
      const end = command.indexOf('\n', at)
      at = end < 0 ? command.length : end
    } else if (char === '(') {
      finishWord()
      const end = closing(command, at)
      nested.push(command.slice(at + 1, end - 1))
      at = end
    } else if (char === ')') {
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
      if (text === '\n') at = takeHeredocs(command, at, awaitedBodies.splice(0), heredocs)
    } else if (/\s/.test(char)) {
      finishWord()
      at++
    } else {
      // Braces become several words, which may lead elsewhere.
      add(char, char === '{' && /[^\s}]/.test(command[at + 1] ?? ' '))
      at++
    }
  }
  finishWord()
  return { tokens, nested, heredocs }
}

/** Where the text goes on after the bracket that closes the one here. */
function closing(command: string, open: number): number {
  let depth = 0
  for (let at = open; at < command.length; at++) {
    const char = command[at]!
    if (char === '\\') at++
    else if (char === "'" || char === '"') {
      at = command.indexOf(char, at + 1)
      if (at < 0) break
    } else if (char === '(') depth++
    else if (char === ')' && --depth === 0) return at + 1
  }
  throw new Unreadable()
}

function takeHeredocs(
  command: string,
  start: number,
  awaited: readonly { end: string; isIndented: boolean }[],
  heredocs: string[],
): number {
  let at = start
  for (const { end, isIndented } of awaited) {
    const lines: string[] = []
    for (;;) {
      if (at >= command.length) break
      const lineEnd = command.indexOf('\n', at)
      const line = command.slice(at, lineEnd < 0 ? undefined : lineEnd)
      at = lineEnd < 0 ? command.length : lineEnd + 1
      if ((isIndented ? line.replace(/^\t+/, '') : line) === end) break
      lines.push(line)
    }
    heredocs.push(lines.join('\n'))
  }
  return at
}
