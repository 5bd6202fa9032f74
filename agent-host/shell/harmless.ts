import { HERE, type ShellWord } from './tokens'

/** Print what they are told, or tell of the machine. */
const PRINTERS = new Set(
  'echo true false : basename dirname seq sleep pwd whoami id uname arch nproc uptime which type exit return break continue'.split(
    ' ',
  ),
)

const COMPARERS = new Set(['test', '[', '[['])
/** Takes a text for a sum, which may hold a command. */
const COUNTING = /^-(v|eq|ne|lt|le|gt|ge)$/
const COMPARING = /^(-[b-np-uw-zA-Z]|[!=]?=)$/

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
/** Unless such an option tells it. */
const PATTERN_IN_OPTION = /^(-[^-]*[ef]|--(reg|files?(=|$)))/

/** Without a file, they may look at all that lies in the folder. */
const WANDERERS = new Set(['ls', 'du', 'tree', 'grep', 'egrep', 'fgrep', 'rg'])

/** Prints lines, or replaces text in what it prints. */
const SED_SCRIPT =
  /^((\d+|\$)(,(\d+|\$))?[pdq]|s([/|#,])(?:(?!\5)[^\\\n]|\\[^\n])*\5(?:(?!\5)[^\\\n]|\\[^\n])*\5[gpiI\d]*)$/
const AWK_THAT_ACTS = /[|>@]|system|getline|ARG|ENVIRON/
/** Modules may lie anywhere. */
const JQ_WITH_MODULES = /^-[^-]*f|^--from|\b(import|include)\b/

/** A protocol in place of a file. */
const ADDRESS = /^[a-z][\w+.-]*:/i

/** Whether it does no harm however many words a text becomes. */
export function takesAnyWords(program: string): boolean {
  return PRINTERS.has(program) || program === 'printf' || program === '[['
}

/** Whether the call leaves everything as it is and reads only what it may. */
export function isHarmlessCall(
  program: string,
  words: readonly ShellWord[],
  mayRead: (file: ShellWord) => boolean,
): boolean {
  if (PRINTERS.has(program)) return true
  if (program === 'printf') return !words[0]?.isComputed && !words[0]?.text.startsWith('-')
  if (COMPARERS.has(program)) {
    // Elsewhere than beside a comparison, a text can be one itself.
    const isCompared = (at: number) =>
      [at - 1, at + 1].some((beside) => COMPARING.test(words[beside]?.text ?? ''))
    const isPlain = words.every(({ isComputed }, at) => !isComputed || isCompared(at))
    return !words.some(({ text }) => COUNTING.test(text)) && (program === '[[' || isPlain)
  }
  // What is filled in can be an option or a script.
  if (words.some(({ isComputed }) => isComputed)) return false
  const options = words.filter(({ text }) => /^-./.test(text))
  const others = words.filter(({ text }) => !/^-./.test(text))
  const hasPattern = /grep|^rg$/.test(program) && options.some(({ text }) => PATTERN_IN_OPTION.test(text))
  const files = SEEKERS.has(program) && !hasPattern ? others.slice(1) : others
  const looksAround = WANDERERS.has(program) && files.length === 0
  const reads = [...(looksAround ? [HERE] : files), ...options.flatMap(fileInOption)].every(mayRead)
  if (!reads) return false
  const script = others[0]?.text ?? ''
  switch (program) {
    case 'sed':
      return options.every(({ text }) => /^-[nEr]+$/.test(text)) && SED_SCRIPT.test(script)
    case 'awk':
      return options.every(({ text }) => /^-F./.test(text)) && !AWK_THAT_ACTS.test(script)
    case 'jq':
      return !words.some(({ text }) => JQ_WITH_MODULES.test(text))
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
