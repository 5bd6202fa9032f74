import { type JsonLimits, parseBoundedJson } from '@/assets/bounded-reading'
import type { ReaderError } from '@/assets/records'

/** What stands around a shader's code. Refusals say what to change in it, for whoever pasted it. */
export function parseImportJson(text: string, limits: JsonLimits): unknown {
  const { length } = new TextEncoder().encode(text)
  if (length > limits.maxLength) {
    throw new Error(`The JSON is ${length} bytes; the limit is ${limits.maxLength}.`)
  }
  try {
    return parseBoundedJson(text, limits)
  } catch (error) {
    const { code, cause } = error as ReaderError
    if (code === 'too_deep') throw new Error(`The JSON nests deeper than ${limits.maxDepth} levels.`)
    throw code === 'malformed' ? cause : error
  }
}
