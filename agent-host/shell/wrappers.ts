import type { ShellWord } from './tokens'

interface WrapperOptions {
  /** Options that stand alone or hold their value. */
  whole?: RegExp
  /** Options that take the next word as their value. */
  valued?: RegExp
}

/** Programs that run another one. */
const WRAPPERS: Readonly<Record<string, WrapperOptions>> = {
  env: { whole: /^(-[i0v]+|-u.+|--unset=.*|--ignore-environment)$/, valued: /^(-u|--unset)$/ },
  command: { whole: /^-[pvV]$/ },
  builtin: {},
  exec: { whole: /^-[cl]+$/, valued: /^-a$/ },
  nohup: {},
  nice: { whole: /^(-n?-?\d+|--adjustment=.*)$/, valued: /^(-n|--adjustment)$/ },
  time: { whole: /^-[plv]+$/, valued: /^-f$/ },
  timeout: {
    whole: /^(-[fpv]+|-[ks].+|--(signal|kill-after)=.*|--(foreground|preserve-status|verbose))$/,
    valued: /^(-[ks]|--signal|--kill-after)$/,
  },
  caffeinate: { whole: /^-[dimsu]+$/, valued: /^-[tw]$/ },
  xargs: {
    whole: /^(-[0rtpx]+|-[IJLnPsdE].+|--(null|no-run-if-empty|max-args=.*))$/,
    valued: /^-[IJLnPsdE]$/,
  },
}

export function isWrapper(program: string): boolean {
  return Object.hasOwn(WRAPPERS, program)
}

/** The words of the command that a wrapper runs; nothing when one of its options is not known. */
export function wrappedCommand(wrapper: string, words: readonly ShellWord[]): ShellWord[] | undefined {
  const { whole, valued } = WRAPPERS[wrapper] ?? {}
  let at = 0
  while (/^-./.test(words[at]?.text ?? '')) {
    const option = words[at++]!.text
    if (option === '--') break
    if (valued?.test(option)) at++
    else if (!whole?.test(option)) return undefined
  }
  return words.slice(wrapper === 'timeout' ? at + 1 : at) // after how long it may take
}
