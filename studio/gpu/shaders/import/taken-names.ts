import { WGSL_WORDS } from '@/document/values/shader-names'
import { WGSL_BUILT_INS } from '../wgsl-names'

/** Words of WGSL that mean something in GLSL as well. */
const SHARED_WORDS: ReadonlySet<string> = new Set(
  `break case const continue default discard do else false for if return struct switch true while
  attribute enable highp layout lowp mediump mod noperspective precision require smooth varying`.split(/\s+/),
)

/** Kept by the translator's GLSL and by no other. */
const TRANSLATOR_WORDS: ReadonlySet<string> = new Set(['buffer', 'sample', 'sampler'])

/** Free names on a web page that the code can't have here. */
export function isTakenWord(name: string): boolean {
  return TRANSLATOR_WORDS.has(name) || (WGSL_WORDS.has(name) && !SHARED_WORDS.has(name))
}

export function ownName(name: string): string {
  return `${name}_own`
}

/** How a global of the code is called that is declared around it. */
export function globalName(name: string): string {
  return isTakenWord(name) || WGSL_BUILT_INS.has(name) ? ownName(name) : name
}
