import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { NameKey } from '@/base/translate'

type FactOf<Key> = Key extends `agentFacts.${infer Name}` ? Name : never

/** A line of an approval that people read in their language; agents read the English sentence. */
export function fact(name: FactOf<NameKey>, english: string, values: Reason['values'] = {}): Reason {
  return { message: english, key: `agentFacts.${name}`, values }
}

export function englishLine(line: string | Reason): string {
  return typeof line === 'string' ? line : line.message
}
