import { entriesOf } from '@/base/entries-of'
import english from '@/locales/partials/en/agent-panel'
import type { useTranslate } from '@/ui/kit/use-translate'

const SENTENCES = entriesOf(english.agentPanel.said).map(([key, sentence]) => {
  const literal = sentence.replace(/[.*+?^$()|[\]\\]/g, '\\$&')
  return { key, pattern: new RegExp(`^${literal.replace(/\{\{(\w+)\}\}/g, '(?<$1>.+)')}$`) }
})

/** The session and the agents’ host write English. What they say often is shown in the language of the person. */
export function saidInEnglish(text: string, translate: ReturnType<typeof useTranslate>): string {
  for (const { key, pattern } of SENTENCES) {
    const match = pattern.exec(text)
    if (match) return translate(`agentPanel.said.${key}`, match.groups)
  }
  return text
}
