import type { ShellWord } from './tokens'

/** Print what they are told, or tell of the machine. */
const PRINTERS = new Set(
  'echo true false : basename dirname seq sleep pwd whoami id uname arch nproc uptime which type exit return break continue'.split(
    ' ',
  ),
)

const COMPARERS = new Set(['test', '[', '[['])
/** Takes a text for a sum, which may hold a command. */
const COUNTING = /^-(v|eq|ne|lt|le|gt|ge)$/

/** Read the files that they name and print what they find, whatever their options. */
const READERS = new Set(
  'ls cat head tail wc cut tr nl tac rev fold expand comm join paste column stat du df readlink realpath md5sum sha1sum sha256sum shasum cksum cmp diff od hexdump strings date grep egrep fgrep jq'.split(
    ' ',
  ),
)

/** Readers that can do more; with these options alone they don't. */
const READERS_WITH: Readonly<Record<string, RegExp>> = {
  file: /^(-[bikLz0]+|--(brief|mime(-type|-encoding)?))$/,
  rg: /^(-[a-zA-Z\d]+|--(?!pre|hostname-bin)[\w-]+(=.*)?)$/,
  sort: /^-([bdfghiMnRrVcCmsuz]+|k[\d.,a-zA-Z]+)$/,
  tree: /^-([adfilpsughDFC]+|L\d*)$/,
  ffprobe:
    /^-(v|loglevel|hide_banner|show_\w+|of|print_format|select_streams|i|count_(frames|packets)|read_intervals|pretty|unit|sexagesimal)$/,
}

/** Their first word is what they look for, no file. */
const SEEKERS = new Set(['grep', 'egrep', 'fgrep', 'rg', 'jq', 'sed', 'awk'])

/** Prints lines, or replaces text in what it prints. */
const SED_SCRIPT =
  /^((\d+|\$)(,(\d+|\$))?[pdq]|s([/|#,])(?:(?!\5)[^\\\n]|\\[^\n])*\5(?:(?!\5)[^\\\n]|\\[^\n])*\5[gpiI\d]*)$/
const AWK_THAT_ACTS = /[|>@]|system|getline|ARG|ENVIRON/

/** A protocol in place of a file. */
const ADDRESS = /^[a-z][\w+.-]*:/i

/** Whether the call leaves everything as it is and reads only what it may. */
export function isHarmlessCall(
  program: string,
  words: readonly ShellWord[],
  mayRead: (file: ShellWord) => boolean,
): boolean {
  if (PRINTERS.has(program)) return true
  if (program === 'printf') return !words[0]?.text.startsWith('-')
  if (COMPARERS.has(program)) return !words.some(({ text }) => COUNTING.test(text))
  const options = words.filter(({ text }) => /^-./.test(text))
  const others = words.filter(({ text }) => !/^-./.test(text))
  const files = SEEKERS.has(program) ? others.slice(1) : others
  const reads = [...files, ...options.flatMap(fileInOption)].every(mayRead)
  if (!reads || options.some(({ isComputed }) => isComputed)) return false
  const script = others[0]?.text ?? ''
  switch (program) {
    case 'sed':
      return options.every(({ text }) => /^-[nEr]+$/.test(text)) && SED_SCRIPT.test(script)
    case 'awk':
      return options.every(({ text }) => /^-F./.test(text)) && !AWK_THAT_ACTS.test(script)
    case 'uniq':
      return files.length < 2
    case 'ffprobe':
      if (files.some(({ text }) => ADDRESS.test(text))) return false
  }
  const known = Object.hasOwn(READERS_WITH, program) ? READERS_WITH[program] : undefined
  return READERS.has(program) || (known !== undefined && options.every(({ text }) => known.test(text)))
}

/** As in `--file=/etc/hosts` and `-f/etc/hosts`. */
export function fileInOption({ text, isComputed }: ShellWord): ShellWord[] {
  const file = text.startsWith('--') ? text.replace(/^[^=]*=?/, '') : text.slice(2)
  return /[/~]./.test(file) ? [{ text: file, isComputed }] : []
}
